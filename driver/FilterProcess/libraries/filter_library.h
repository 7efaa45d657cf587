// The maker's image libraries: loaded by name, each behind a small class of the driver
#pragma once
#include "driver/FilterProcess/image_request.h"
#include "KorClassLib/image_info.h"
#include "platform/makers/korip.h"
#include "platform/windows.h"
#include <string>

std::string SystemErrorText(DWORD error); // empty: the system has none

class CFilterLibrary {
public:
    explicit CFilterLibrary(const char* name); // tells the user and throws PixError::NoLibrary when it is missing
    CFilterLibrary(const CFilterLibrary&) = delete;
    ~CFilterLibrary();

    // Tells the user and throws PixError::IllegalLibrary when a required one is missing
    template <class Function> Function* GetProc(ExportName<Function> function, bool required = true) const {
        return reinterpret_cast<Function*>(FindProc(function.name, required));
    }

private:
    FARPROC FindProc(const char* name, bool required) const;

    const char* const m_szName;
    HMODULE m_hModule;
};

// A required export as a member of a wrapper: bound when the wrapper is built, called like a function.
//     Import<korip::MedianFunc> MedianFunc{m_Library};
template <const auto& Name> class Import {
public:
    explicit Import(const CFilterLibrary& library) : m_pFunction(library.GetProc(Name)) {}
    operator ExportPointer<Name>() const { return m_pFunction; }

private:
    const ExportPointer<Name> m_pFunction;
};

// A filter takes a page whole with Process, or in bands of lines: Start, Continue for each further one, Finish for the
// last.
class CFilter : public CFilterRequest {
public:
    // The class name is for the log; without one the object only keeps its library loaded.
    explicit CFilter(const char* className = nullptr, const char* library = korip::FileName);
    ~CFilter() override;

    virtual int Start(CImageInfo& /*destination*/, CImageInfo& /*source*/) { return 0; }
    virtual int Continue(CImageInfo& /*destination*/, CImageInfo& /*source*/) { return 0; }
    virtual int Finish(CImageInfo& /*destination*/, CImageInfo& /*source*/) { return 0; }
    virtual int Process(CImageInfo& /*destination*/, CImageInfo& /*source*/) { return 0; }
    int Run(CImageInfo& destination, CImageInfo& source, int flags); // the one of the four that a step's flags ask for

    // A count of lines, for whoever drives the filter
    int GetLevel() const { return m_lLevel; }
    int SetLevel(int level) { return m_lLevel = level; }
    int AddLevel(int lines) { return SetLevel(GetLevel() + lines); }

protected:
    void ThrowLibraryError() const; // the failure of the last call, if any

    // Calls a filter of korip, and throws when it failed
    template <class Function, class Record>
    int Call(const Function& filter, CImageInfo& destination, CImageInfo& source, Record& record) const {
        const int result = filter(destination.GetHeader(), source.GetHeader(), &record);
        ThrowLibraryError();
        return result;
    }

    const CFilterLibrary m_Library;

private:
    const char* const m_szClassName;
    const ExportPointer<korip::IpGetLastError> m_pGetLastError; // null: the library tells no errors
    int m_lLevel = 0;
};

// The detectors of korip all want the same small copy of the page.
class CDetectBase : public CFilterRequest {
public:
    bool IsRequired() const override { return true; }
    ImageRequest GetParam() const override { return BiLevelRequest(100); }

protected:
    const CFilterLibrary m_Library{korip::FileName};
};
