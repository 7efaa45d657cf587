// A flag that is up until the scope ends
#pragma once
#include <atomic>

class RaisedFlag {
public:
    explicit RaisedFlag(std::atomic<bool>& flag) : m_Flag(flag), m_bBefore(flag.exchange(true)) {}
    RaisedFlag(const RaisedFlag&) = delete;
    ~RaisedFlag() { m_Flag = m_bBefore; }

private:
    std::atomic<bool>& m_Flag;
    const bool m_bBefore;
};
