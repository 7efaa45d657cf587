// A library of the maker that the driver can do without, whole or in part
#pragma once
#include "KorClassLib/shared_library.h"
#include "platform/makers/export_name.h"

class OptionalLibrary {
public:
    explicit OptionalLibrary(const char* name) : m_hModule(LoadSharedLibrary(name)) {}
    OptionalLibrary(const OptionalLibrary&) = delete;
    ~OptionalLibrary() {
        if (m_hModule) FreeLibrary(m_hModule);
    }

    template <class Function> Function* Find(ExportName<Function> function) const { // null: it is missing
        return FindFunction<Function*>(m_hModule, function.name);
    }

private:
    const HMODULE m_hModule;
};

// An export, called like a function. One that is missing does nothing, and answers 0 or what it was given for that.
template <const auto& Name, int WhenMissing = 0> class OptionalImport {
public:
    explicit OptionalImport(const OptionalLibrary& library) : m_pFunction(library.Find(Name)) {}
    explicit operator bool() const { return m_pFunction != nullptr; }

    template <class... Arguments> auto operator()(Arguments... arguments) const {
        using Result = decltype(m_pFunction(arguments...));
        if (m_pFunction) return m_pFunction(arguments...);
        if constexpr (WhenMissing != 0)
            return Result(WhenMissing);
        else
            return Result();
    }

private:
    const ExportPointer<Name> m_pFunction;
};
