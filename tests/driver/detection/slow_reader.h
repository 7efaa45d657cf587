// A barcode library that takes more than its minute for the first image, and then waits until the test lets it go
#pragma once
#include "platform/makers/korbar.h"
#include "platform/testing.h"
#include <future>

class SlowReader {
public:
    explicit SlowReader(DWORD milliseconds = 60000) : m_Takes(milliseconds) {
        s_pOne = this;
        const HMODULE library = LoadLibraryA((platform::SharedFiles + std::string("\\") + korbar::FileName).c_str());
        m_pDetect = reinterpret_cast<decltype(m_pDetect)>(GetProcAddress(library, korbar::KorBarDetectBarcodeA.name));
        FreeLibrary(library);
        platform::ReplaceExport(korbar::FileName, korbar::KorBarDetectBarcodeA.name, platform::Export(Detect));
    }
    SlowReader(const SlowReader&) = delete;
    ~SlowReader() { CloseHandle(m_hThread); }

    void WaitUntilBusy() { m_Busy.get_future().wait(); }
    void LetGo() { m_Free.set_value(); }
    void WaitForItsThread() { WaitForSingleObject(m_hThread, INFINITE); }

private:
    static int Detect(const korbar::Request* request, korbar::Result* result) {
        SlowReader& self = *s_pOne;
        if (!self.m_hThread) {
            DuplicateHandle(nullptr, GetCurrentThread(), nullptr, &self.m_hThread, 0, FALSE, 0);
            const std::future<void> free = self.m_Free.get_future();
            self.m_Busy.set_value();
            platform::Advance(self.m_Takes);
            free.wait();
        }
        return self.m_pDetect(request, result); // on the image that it was given so long ago
    }

    static inline SlowReader* s_pOne;
    const DWORD m_Takes;
    ExportPointer<korbar::KorBarDetectBarcodeA> m_pDetect;
    HANDLE m_hThread = nullptr;
    std::promise<void> m_Busy, m_Free;
};
