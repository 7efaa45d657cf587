// The maker's image libraries: loaded by name, each behind a small class of the driver
#pragma once
#include "driver/FilterProcess/image_request.h"
#include "KorClassLib/image_info.h"
#include "platform/windows.h"
#include <string>

class CFilterLibrary {
public:
    CFilterLibrary() = default;
    CFilterLibrary(const CFilterLibrary&) = delete;
    ~CFilterLibrary();
    void Load(const std::string& name); // tells the user and throws PixError::NoLibrary when it is missing
    bool IsLoaded() const { return m_hModule != nullptr; }
    // PixError::IllegalLibrary when a required one is missing
    template <class Function> Function GetProc(const char* name, bool required = true) const {
        return reinterpret_cast<Function>(FindProc(name, required));
    }

private:
    FARPROC FindProc(const char* name, bool required) const;
    HMODULE m_hModule = nullptr;
    std::string m_szName;
};

// What a detector or filter wants to look at: its own image, if the page's requests hold one, else the page itself
class CFilterRequest {
public:
    virtual ~CFilterRequest() = default;
    virtual bool IsRequired() const { return false; }
    virtual ImageRequest GetParam() const { return {}; }
    virtual int GetTagId() const { return 0; }
    CImageInfo* GetFilterImage(CFilterParams* requests, CImageInfo* page) const;
};

// A filter takes a page whole with Process, or in bands of lines: Start, Continue for each further one, Finish for the
// last.
class CFilter : public CFilterRequest {
public:
    explicit CFilter(const std::string& library = "KORIP.DLL");
    virtual int Start(CImageInfo& /*destination*/, CImageInfo& /*source*/) { return 0; }
    virtual int Continue(CImageInfo& /*destination*/, CImageInfo& /*source*/) { return 0; }
    virtual int Finish(CImageInfo& /*destination*/, CImageInfo& /*source*/) { return 0; }
    virtual int Process(CImageInfo& /*destination*/, CImageInfo& /*source*/) { return 0; }

protected:
    void ThrowLibraryError() const; // the failure of the last call, if any
    CFilterLibrary m_Library;

private:
    int (*m_pGetLastError)();
};
