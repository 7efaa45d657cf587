// What the driver tells its next module, and the data that it hands out
#include "host/next_module.h"
#include <algorithm>

namespace host {

NextModule::NextModule(Driver& driver, std::function<void(const Told&)> listen)
    : m_Driver(driver), m_Listen(std::move(listen)) {
    driver.SetNextModule({Receive, 0, reinterpret_cast<InstanceRecord*>(this), 0});
}

NextModule::~NextModule() {
    const ModuleRecord none{};
    m_Driver.Ask(Message::SetNextModule, reinterpret_cast<intptr_t>(&none));
}

int NextModule::Receive(InstanceRecord* self, int number, intptr_t parameter1, intptr_t parameter2) {
    const auto& listen = reinterpret_cast<NextModule*>(self)->m_Listen;
    const int tag = int(parameter1 & 0xFFFF);
    switch (const auto message = Message(number)) {
    case Message::NewStack:
    case Message::NewPage:
    case Message::NewZone: // each level has a module of its own: here always this one
        *reinterpret_cast<ModuleRecord*>(parameter2) = {Receive, 0, self, 0};
        break;
    case Message::SetLong: listen({message, tag, double(int(parameter2))}); break;
    case Message::SetRational:
        if (const auto value = reinterpret_cast<const int*>(parameter2); value[1])
            listen({message, tag, double(value[0]) / double(value[1])});
        break;
    case Message::SetText: listen({message, tag, 0, reinterpret_cast<const char*>(parameter2)}); break;
    case Message::BarDataReady: listen({message}); break;
    default: break;
    }
    return 0;
}

int ReadBlock(Driver& driver, std::vector<unsigned char>& data) {
    const size_t filled = data.size();
    data.resize(filled + LargestBlock);
    const int answer = driver.Ask(Message::Data, LargestBlock, data.data() + filled);
    data.resize(filled + size_t(std::max(answer, 0)));
    return answer;
}

} // namespace host
