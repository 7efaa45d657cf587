// A colour page of A4 at 300 dpi on its way from the scan thread to the host's buffer, against a copy of its bytes
#include "bench/bench.h"
#include "KorClassLib/throw_error.h"
#include "sdklib/dispatch/pix_messages.h"
#include "sdklib/driver_base.h"
#include <algorithm>
#include <cstring>

namespace {

constexpr size_t LineBytes = 2480 * 3, PageBytes = LineBytes * 3508;
constexpr size_t ReadBytes = (1 << 20) / LineBytes * LineBytes; // the driver reads whole lines, up to 1 MiB
constexpr size_t HostBytes = 65'535;

class PageDriver : public SDKDriverBaseC {
public:
    PageDriver() {
        m_lScanAheadWindows = 5;
        m_dwQueueByteLimit = 64 << 20;
    }
    std::span<const ModelTableEntry> GetModelParameterTable() const override { return {}; }
    void ScanPageStart(int) override { m_Sent = 0; }
    void ScanForwardTags(int) override {}
    void ScanReadDataFirst(MsgPtr& message, int flags) override { ScanReadData(message, flags); }
    void ScanReadData(MsgPtr& message, int) override {
        const size_t count = std::min(ReadBytes, PageBytes - m_Sent);
        if (count == 0) ThrowError(PixError::EndOfZone);
        auto data = std::make_unique<SDKMsgDataC>(count);
        std::memcpy(data->GetData().data(), &page[m_Sent], count); // as the connection delivers it
        m_Sent += count;
        message = std::move(data);
    }
    std::vector<unsigned char> page = std::vector<unsigned char>(PageBytes, 0x5A);

private:
    size_t m_Sent = 0;
};

double Measure(bool throughFilterThread) {
    PageDriver driver;
    driver.m_bUseAdditionalFilterThread = throughFilterThread;
    std::vector<unsigned char> host(PageBytes, 1);
    InstanceRecord record{};
    const double ratio = bench::Ratio(
        [&] {
            driver.StartPage(true);
            for (size_t got = 0; got < PageBytes;)
                got += driver.PutData(Bytes(host).subspan(got, std::min(HostBytes, PageBytes - got)));
            driver.EndLevel(record, PixDrv::EndStack, 0, 0);
        },
        [&] { std::memcpy(host.data(), driver.page.data(), PageBytes); });
    return host == driver.page ? ratio : 1e9;
}

[[maybe_unused]] const bool registered = bench::Add("scan.page", 3, [] { return Measure(false); }) &&
                                         bench::Add("scan.page.filtered", 3, [] { return Measure(true); });

} // namespace
