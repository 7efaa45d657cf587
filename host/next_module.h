// Stands behind the driver in the chain of modules: the driver tells its next module what each page looks like.
#pragma once
#include "host/driver.h"
#include <functional>

namespace host {

// A setting with its value, or BarDataReady: the settings before it described a barcode.
struct Told {
    Message message;
    int tag = 0;
    double number = 0;
    std::string text;
};

class NextModule {
public:
    NextModule(Driver& driver, std::function<void(const Told&)> listen);
    NextModule(const NextModule&) = delete;
    ~NextModule(); // the driver has no next module then

private:
    static int Receive(InstanceRecord* self, int message, intptr_t parameter1, intptr_t parameter2);
    Driver& m_Driver;
    const std::function<void(const Told&)> m_Listen;
};

constexpr int LargestBlock = 0xFFFF; // that a host can ask for
// Appends the next block of the open zone. Answers its size, or the driver's error: EndOfZone behind the last one.
int ReadBlock(Driver& driver, std::vector<unsigned char>& data);

} // namespace host
