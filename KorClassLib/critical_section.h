// The driver's lock: its owner may enter it again
#pragma once
#include <mutex>

class CCritSec : public std::recursive_mutex {
public:
    void Enter() { lock(); }
    void Leave() { unlock(); }
};
using CCritSecLock = std::lock_guard<CCritSec>;
