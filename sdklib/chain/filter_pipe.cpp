#include "sdklib/chain/filter_pipe.h"
#include "KorClassLib/throw_error.h"
#include "platform/isis.h"
#include "platform/module_exports.h"
#include "sdklib/debug_log.h"
#include "sdklib/dispatch/pix_messages.h"
#include "sdklib/driver_base.h"
#include <algorithm>

namespace {
constexpr int NotHere = 4; // what the runtime wants to hear to its questions
constexpr size_t PieceSize = 4096;

// The runtime's record of an instance. A module's own data lie behind its fixed part.
struct PipeInstance {
    int words1[4];
    int fixedSize;
    int words2[15];
    PipeInstance* source; // another instance of the same pipe
    SDKDriverBaseC*& Driver() { return *reinterpret_cast<SDKDriverBaseC**>(reinterpret_cast<char*>(this) + fixedSize); }
};
static_assert(sizeof(void*) != 4 || (offsetof(PipeInstance, fixedSize) == 16 && offsetof(PipeInstance, source) == 80));

template <class Message, class... Values> void Put(SDKDriverBaseC* driver, Values... values) {
    if (driver) driver->m_qDriver.PutBuffer(std::make_unique<Message>(values...));
}

void PutData(SDKDriverBaseC* driver, ConstBytes bytes) {
    while (driver && !bytes.empty()) {
        const ConstBytes piece = bytes.first(std::min(bytes.size(), PieceSize));
        auto data = std::make_unique<SDKMsgDataC>(piece.size());
        std::ranges::copy(piece, data->GetData().begin());
        driver->m_qDriver.PutBuffer(std::move(data));
        bytes = bytes.subspan(piece.size());
    }
}

// True: the message ends here, with the result.
bool Handle(PipeInstance& instance, int message, intptr_t parameter1, intptr_t parameter2, int& result) {
    const int low = parameter1 & 0xFFFF; // a tag's id, or a count of bytes
    const auto log = [](const char* name) { SDKDebugPrint(FilterLog, "FiltMini::PIX_DRV_%s\n", name); };
    switch (message) {
    case PixDrv::GetModule: *reinterpret_cast<HMODULE*>(parameter2) = platform::DriverModule(); return true;
    case PixDrv::PipeQuestion1:
    case PixDrv::PipeQuestion2:
    case PixDrv::PipeQuestion3:
    case PixDrv::PipeQuestion4: result = NotHere; return true;
    case PixDrv::SetAscii:
        log("SET_ASCII");
        Put<SDKMsgTagAsciiC>(instance.Driver(), low, reinterpret_cast<const char*>(parameter2));
        break;
    case PixDrv::SetLong:
        Put<SDKMsgTagLongC>(instance.Driver(), low, static_cast<int>(parameter2));
        log("SET_LONG");
        break;
    case PixDrv::SetRational:
        log("SET_RATIONAL");
        Put<SDKMsgTagRatC>(instance.Driver(), low, *reinterpret_cast<const RationalPair*>(parameter2));
        break;
    case PixDrv::NewZone:
        log("NZONE");
        Put<SDKMsgWindowStartC>(instance.Driver());
        break;
    case PixDrv::StartDriver:
        log("SDRIVER");
        instance.Driver() = reinterpret_cast<SDKDriverBaseC*>(parameter2);
        break;
    case PixDrv::StartStack:
    case PixDrv::StartPage:
    case PixDrv::StartZone:
        if (instance.source) instance.Driver() = instance.source->Driver();
        break;
    case PixDrv::EndDriver: log("EDRIVER"); break;
    case PixDrv::EndPage: log("EPAGE"); break;
    case PixDrv::NextPage:
        log("NEXTPAGE");
        Put<SDKMsgNextPageC>(instance.Driver());
        break;
    case PixDrv::Data:
        log("DATA");
        PutData(instance.Driver(), {reinterpret_cast<const unsigned char*>(parameter2), static_cast<size_t>(low)});
        break;
    case PixDrv::BarDataReady:
        log("BARDATAREADY");
        Put<SDKMsgBardataReadyC>(instance.Driver());
        break;
    }
    return false;
}
} // namespace

int FiltMini(InstanceRecord* record, int message, intptr_t parameter1, intptr_t parameter2) {
    message &= 0xFFFF;
    try {
        int result = 0;
        if (Handle(*reinterpret_cast<PipeInstance*>(record), message, parameter1, parameter2, result)) return result;
    } catch (...) { // the runtime knows no exceptions
        return CaughtError();
    }
    return isis::DefaultHandler(record, message, parameter1, parameter2);
}
