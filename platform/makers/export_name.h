// A function of a library, by name and type. The library's header lists them; its stand-in and its wrapper in the
// driver both go by that list, so the compiler checks that they agree, and the driver still has to look each one up.
#pragma once

template <class Function> struct ExportName {
    using Pointer = Function*;
    const char* name;
};

template <const auto& Name> using ExportPointer = typename decltype(ExportName{Name})::Pointer;
