// An object that a library makes, and that only the library may end
#pragma once
#include "driver/FilterProcess/libraries/filter_library.h"
#include "KorClassLib/throw_error.h"
#include <memory>

template <class Object> class LibraryObject {
public:
    // PixError::NoMemory when the export gives none
    LibraryObject(const CFilterLibrary& library, ExportName<Object*()> create) : m_pObject(library.GetProc(create)()) {
        if (!m_pObject) ThrowError(PixError::NoMemory);
    }
    Object* operator->() const { return m_pObject.get(); }
    Object& operator*() const { return *m_pObject; }

private:
    struct Release {
        void operator()(Object* object) const { object->Release(); }
    };
    const std::unique_ptr<Object, Release> m_pObject;
};
