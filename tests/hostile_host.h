// Messages with anything that they can carry, right or wrong
#pragma once
#include "sdklib/driver_entry.h"
#include <algorithm>
#include <cstdio>
#include <functional>
#include <memory>
#include <random>
#include <set>
#include <string>
#include <vector>

namespace hostile {
enum Kind { Any, Setting, Text, Buffer, Module, Flag, Writer, Reader };
struct Message {
    int number;
    Kind first = Any, second = Any;
    bool isRare = false;
}; // -1: any number
constexpr Message Messages[] = {
    {0x104, Text, Any},
    {0x110, Module},
    {0x112, Any, Buffer},
    {0x120},
    {0x121},
    {0x122},
    {0x123},
    {0x124},
    {0x125},
    {0x126},
    {0x129},
    {0x130},
    {0x200},
    {0x220, Any, Buffer},
    {0x310, Setting, Buffer},
    {0x311, Setting, Buffer},
    {0x312, Setting, Buffer},
    {0x314, Setting, Buffer},
    {0x315, Setting, Buffer},
    {0x320, Setting, Text},
    {0x321, Setting, Any},
    {0x322, Setting, Buffer},
    {0x323, Setting, Flag},
    {0x330, Setting, Buffer},
    {0x331, Setting, Buffer},
    {0x332, Setting, Buffer},
    {0x333, Setting, Buffer},
    {0x340, Setting},
    {0x342, Setting, Buffer},
    {0x343, Setting},
    {0x344, Setting},
    {0x345, Setting},
    {0x346, Text, Text, true},
    {0x347, Text, Text, true},
    {0x348, Writer, Text},
    {0x349, Reader, Text},
    {0x362, Setting, Buffer},
    {0x363, Setting, Buffer},
    {0x410, Setting, Buffer},
    {0x411, Setting, Buffer},
    {0x412, Setting, Buffer},
    {0x413, Setting, Buffer},
    {0x414, Setting, Buffer},
    {0x415, Setting, Buffer},
    {0x510, Any, Any, true},
    {0x511, Any, Buffer},
    {0x512, Any, Buffer},
    {0x513, Any, Buffer},
    {0x520},
    {0x521},
    {0x522},
    {0x523},
    {0x531},
    {0x532},
    {0x533},
    {0x600},
    {0x602, Any, Buffer},
    {0x603},
    {0x604, Flag, Buffer},
    {0x606},
    {0x607, Setting},
    {0x608, Setting},
    {0x609, Setting},
    {0x60A, Setting},
    {0x656, Setting, Buffer},
    {0x657, Any, Text},
    {-1},
};
// What a good host sends for a page
constexpr int Road[] = {0x511, 0x604, 0x512, 0x513, 0x603, 0x602, 0x602, 0x602, 0x533, 0x532, 0x531};
constexpr bool IsErrorCode(int code) { return code <= -4400 && code > -5000; } // of the interface
} // namespace hostile

// Sends them in an order that its seed fixes.
class HostileHost {
public:
    using Prepare = std::function<void(SDKDriverBaseC& newDriver)>;
    // Some settings hold an address of the host, which a driver has to trust.
    HostileHost(unsigned seed, std::set<int> trustedSettings, Prepare prepare)
        : m_Random(seed), m_Trusted(std::move(trustedSettings)), m_Prepare(std::move(prepare)) {
        Create();
        Call(0x520, 0, 0);
        for (int index = 0, id = 0; Call(0x310, index << 16, Address(&id)) == 0; ++index) m_Ids.push_back(id);
    }
    ~HostileHost() { Call(0x530, 0, 0); }

    // Answers what was no answer: neither a result nor one of the interface's error codes.
    std::vector<std::string> Send(int count) {
        std::vector<std::string> wrong;
        for (int i = 0; i < count; ++i) {
            const hostile::Message& message = Next();
            if (message.isRare && !OneIn(100)) continue;
            int number = message.number;
            if (number < 0 && Find(number = Number() & 0xFFFF)) continue;
            if (number == 0x510 || number == 0x530 || OneIn(300)) {
                Call(0x530, 0, 0);
                Create();
                continue;
            }
            const intptr_t parameter1 = Make(message.first), parameter2 = Make(message.second);
            const int result = Call(number, parameter1, parameter2);
            const int code = result >> 16 == -1 ? result : result >> 16;
            if (result >= 0 || hostile::IsErrorCode(code)) continue;
            char text[80];
            std::snprintf(text, sizeof text, "%x (%zx, %zx) -> %x", number, parameter1, parameter2, result);
            wrong.push_back(text);
        }
        return wrong;
    }
    int Call(int message, intptr_t parameter1, intptr_t parameter2) {
        return PixMain(m_pRecord, message, parameter1, parameter2);
    }

private:
    // Now and then it makes another step towards a page, so that all states of a scan occur.
    const hostile::Message& Next() {
        if (!OneIn(4)) return Pick(hostile::Messages);
        const int step = hostile::Road[m_Step++ % std::size(hostile::Road)];
        return *Find(step);
    }
    static const hostile::Message* Find(int number) { // null: unknown
        const auto* const found = std::ranges::find(hostile::Messages, number, &hostile::Message::number);
        return found == std::end(hostile::Messages) ? nullptr : found;
    }
    void Create() {
        ModuleRecord creation{PixMain};
        PixMain(nullptr, 0x510, 0, Address(&creation));
        m_pRecord = creation.instance;
        m_Prepare(*m_pRecord->driver);
        if (!OneIn(10)) Call(0x520, 0, 0);
    }
    static intptr_t Address(const void* memory) { return reinterpret_cast<intptr_t>(memory); }
    bool OneIn(int count) { return m_Random() % count == 0; }
    template <class Item, size_t Count> const Item& Pick(const Item (&list)[Count]) { return list[m_Random() % Count]; }

    int Number() {
        static constexpr int Edges[] = {0, 1, -1, 2, 0x7FFFFFFF, -0x7FFFFFFF - 1, 0xFFFF, 0x10000, 0xFFFE, 256};
        return OneIn(2) ? Pick(Edges) : static_cast<int>(m_Random());
    }
    int SettingAndIndex() {
        int id = OneIn(20) || m_Ids.empty() ? Number() & 0xFFFF : m_Ids[m_Random() % m_Ids.size()];
        if (m_Trusted.contains(id)) id = 0;
        const int index = OneIn(2) ? 0 : OneIn(2) ? m_Random() % 8 : Number() & 0xFFFF;
        return static_cast<int>(static_cast<unsigned>(index) << 16 | id);
    }
    intptr_t WrongAddress() {
        static constexpr int Nowhere[] = {0, 1, 0xFFF, -1, -4096};
        return Pick(Nowhere);
    }
    intptr_t Make(hostile::Kind kind) {
        using namespace hostile;
        static const char* const Texts[] = {
            "",    "1",      "-1",         "A3",        "Letter",         "99999999999999999999",   "8 1/2 in",
            "1/0", "%s%n%d", "a=b\r\n[c]", "..\\..\\x", "Orvik TQ-7730X", "Orvik TQ-3410 on SCSI 3"};
        switch (kind) {
        case Setting: return SettingAndIndex();
        case Flag: return OneIn(8) ? Number() : int(m_Random() % 300);
        case Text: return OneIn(10) ? WrongAddress() : OneIn(10) ? Address(m_LongText.c_str()) : Address(Pick(Texts));
        case Buffer:
            for (int i = 0; i < 4; ++i) m_Buffer[i] = Number();
            return OneIn(10) ? WrongAddress() : Address(m_Buffer.data());
        case Module: return OneIn(4) ? WrongAddress() : Address(&Pick(m_Modules));
        case Writer: return OneIn(4) ? 0 : Address(reinterpret_cast<void*>(Write));
        case Reader: return OneIn(4) ? 0 : Address(reinterpret_cast<void*>(Read));
        default: return Number();
        }
    }

    static int Write(const char*, const char* key, const char*, const char*) { return *key == 'S' ? -4512 : 0; }
    static int Read(const char*, const char* key, const char*, char* value, int size, const char*) {
        return std::snprintf(value, size, "%s", *key % 2 ? "7 8 x" : "");
    }
    static int NextModule(InstanceRecord*, int message, intptr_t, intptr_t) { return message % 16 == 3 ? Refused : 0; }
    static constexpr int Refused = -4501;

    std::mt19937 m_Random;
    const std::set<int> m_Trusted;
    const Prepare m_Prepare;
    std::vector<int> m_Ids;
    InstanceRecord* m_pRecord = nullptr;
    size_t m_Step = 0;
    std::vector<int> m_Buffer = std::vector<int>(0x4000 + 4); // as much as a message can ask for
    const std::string m_LongText = std::string(5000, 'x');
    ModuleRecord m_Modules[3] = {
        {}, {NextModule, 0, nullptr, 0}, {NextModule, 0, reinterpret_cast<InstanceRecord*>(this), 0}};
};
