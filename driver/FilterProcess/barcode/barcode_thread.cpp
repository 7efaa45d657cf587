#include "driver/FilterProcess/barcode/barcode_thread.h"
#include "driver/log/driver_log.h"
#include <atomic>
#include <mutex>
#include <tuple>
#include <vector>

namespace {
constexpr UINT KOR_WM_READBARCODE = WM_APP;     // brings a Parcel of a BARCODE_REQUEST
constexpr UINT KOR_WM_QUITBARCODE = WM_APP + 1; // brings the exit code
constexpr DWORD StartLimit = 5000, ReadLimit = 60000, EndLimit = 5000, PollInterval = 100; // milliseconds

// A share of something on its way to the other thread, as a plain address
template <class Content> using Parcel = std::unique_ptr<std::shared_ptr<Content>>;
template <class Content> Parcel<Content> Wrap(std::shared_ptr<Content> share) {
    return std::make_unique<std::shared_ptr<Content>>(std::move(share));
}
template <class Content> std::shared_ptr<Content> Unwrap(void* address) {
    return *Parcel<Content>(static_cast<std::shared_ptr<Content>*>(address));
}

CHandleHolder NewEvent() {
    const HANDLE event = CreateEventA(nullptr, TRUE, FALSE, nullptr);
    return event ? CHandleHolder(event) : CHandleHolder();
}

void ProcessBarcode(BARCODE_REQUEST& request) {
    WriteDriverLog("ProcessBarcode start");
    request.nResult = request.detector.Detect(*request.pImage->GetHeader());
    WriteDriverLog("ProcessBarcode end");
}

// Threads that have outlived their drivers. They run this module's code, so it stays until they have ended.
class LateThreads {
public:
    static void Add(CHandleHolder thread) {
        static LateThreads all;
        const std::lock_guard lock(all.m_Lock);
        all.m_Threads.push_back(std::move(thread));
    }
    ~LateThreads() {
        for (const CHandleHolder& thread : m_Threads) WaitForSingleObject(thread.Get(), INFINITE);
    }

private:
    std::mutex m_Lock;
    std::vector<CHandleHolder> m_Threads;
};
} // namespace

struct BarcodeThread::Shared {
    CHandleHolder hBarcodeReady = NewEvent();
    std::atomic<bool> bQuit = false; // for a thread that had no queue when it was told
    std::atomic<int> nOpenRequests = 0;
};

unsigned BarcodeThread::Run(void* parcel) {
    const std::shared_ptr<Shared> shared = Unwrap<Shared>(parcel);
    SetThreadLogName("BARCODE ");
    WriteDriverLog("BarcodeThread start");
    WriteDriverLog("CoInitialize");
    const HRESULT com = CoInitialize(nullptr);
    if (com < 0) WriteDriverLogF("CoInitialize failed. 0x%08x", unsigned(com));
    MSG message{};
    PeekMessageA(&message, nullptr, WM_USER, WM_USER, PM_NOREMOVE); // makes the queue
    WriteDriverLog("BarcodeThread ready");
    SetEvent(shared->hBarcodeReady.Get());
    if (shared->bQuit && shared->nOpenRequests == 0) PostQuitMessage(0);

    while (GetMessageA(&message, nullptr, 0, 0) > 0) {
        WriteDriverLogF("BarcodeThread process message %08x", message.message);
        if (message.message == KOR_WM_QUITBARCODE) PostQuitMessage(int(message.wParam));
        if (message.message != KOR_WM_READBARCODE) continue;
        const auto request = Unwrap<BARCODE_REQUEST>(reinterpret_cast<void*>(message.lParam));
        ProcessBarcode(*request);
        --shared->nOpenRequests;
        SetEvent(request->hDone.Get());
    }
    WriteDriverLog("CoUninitialize");
    if (com >= 0) CoUninitialize();
    WriteDriverLog("BarcodeThread end");
    ClearThreadLogName();
    return unsigned(message.wParam);
}

BarcodeThread::BarcodeThread() : m_pShared(std::make_shared<Shared>()) {
    if (m_pShared->hBarcodeReady.IsInvalid()) return;
    WriteDriverLog("Create barcode thread and wait...");
    Parcel<Shared> parcel = Wrap(m_pShared);
    const auto thread =
        reinterpret_cast<HANDLE>(_beginthreadex(nullptr, 0, Run, parcel.get(), 0, &m_dwBarcodeThreadId));
    if (!thread) {
        WriteDriverLog("Fail to create barcode thread");
        return;
    }
    std::ignore = parcel.release();
    m_hBarcodeThread.Attach(thread);
    WaitForSingleObject(m_pShared->hBarcodeReady.Get(), StartLimit);
    WriteDriverLog("barcode thread ready");
}

// Only the library can hold the thread up. Ended by force, it might keep a lock of the whole process.
BarcodeThread::~BarcodeThread() {
    if (m_hBarcodeThread.IsInvalid()) return;
    WriteDriverLog("Post KOR_WM_QUITBARCODE and wait...");
    m_pShared->bQuit = true;
    PostThreadMessageA(m_dwBarcodeThreadId, KOR_WM_QUITBARCODE, 0, 0);
    const DWORD limit = m_pShared->nOpenRequests > 0 ? EndLimit : INFINITE;
    if (WaitForSingleObject(m_hBarcodeThread.Get(), limit) == WAIT_TIMEOUT) {
        WriteDriverLog("timeout and terminate barcode thread");
        LateThreads::Add(std::move(m_hBarcodeThread));
    }
    WriteDriverLog("complete barcode thread and restart");
}

std::optional<int> BarcodeThread::Read(const std::shared_ptr<BARCODE_REQUEST>& request,
                                       const std::function<bool()>& givesUp) {
    request->nResult = 0;
    request->hDone = NewEvent();
    if (m_hBarcodeThread.IsInvalid() || request->hDone.IsInvalid()) return 0;
    WriteDriverLog("Post KOR_WM_READBARCODE and wait...");
    const DWORD start = GetTickCount();
    Parcel<BARCODE_REQUEST> parcel = Wrap(request);
    ++m_pShared->nOpenRequests;
    if (!PostThreadMessageA(m_dwBarcodeThreadId, KOR_WM_READBARCODE, 0, reinterpret_cast<LPARAM>(parcel.get()))) {
        --m_pShared->nOpenRequests;
        return 0;
    }
    std::ignore = parcel.release();
    while (WaitForSingleObject(request->hDone.Get(), PollInterval) == WAIT_TIMEOUT) {
        if (GetTickCount() - start < ReadLimit && !givesUp()) continue;
        WriteDriverLog("timeout");
        return {};
    }
    WriteDriverLog("complete bardetect");
    return request->nResult;
}
