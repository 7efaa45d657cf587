// Commands and their data as named fields, most significant byte first.
//     inline constexpr CommandLayout ReadImageCDB{"ReadCDB", {Byte("OperationCode", 0x28), Triple("TransferLength")}};
//     Command<ReadImageCDB> cdb;
//     cdb.Set<"TransferLength">(length); // a name that the layout lacks does not compile
// Several layouts share a text name: it serves traces only, never to find a layout.
#pragma once
#include "KorClassLib/bytes.h"
#include <bit>
#include <cstddef>
#include <string_view>
#include <vector>

enum class CMDType { Byte = 1, Word, Triple, Dword, Container, Bits, Area };

struct SDKCmdFieldC {
    CMDType type;
    const char* name;
    int size; // 0 for bits, which lie in the container before them
    unsigned initial = 0;
    unsigned char mask = 0;
    int offset = 0; // set by the layout

    int Shift() const { return std::countr_zero(mask); }
};

constexpr SDKCmdFieldC Byte(const char* name, unsigned initial = 0) { return {CMDType::Byte, name, 1, initial}; }
constexpr SDKCmdFieldC Word(const char* name, unsigned initial = 0) { return {CMDType::Word, name, 2, initial}; }
constexpr SDKCmdFieldC Triple(const char* name, unsigned initial = 0) { return {CMDType::Triple, name, 3, initial}; }
constexpr SDKCmdFieldC Dword(const char* name, unsigned initial = 0) { return {CMDType::Dword, name, 4, initial}; }
constexpr SDKCmdFieldC Container() { return {CMDType::Container, "bitfield", 1}; }
constexpr SDKCmdFieldC Area(const char* name, int size) { return {CMDType::Area, name, size}; } // of zeros

consteval SDKCmdFieldC Bits(const char* name, unsigned char mask, unsigned initial = 0) {
    const unsigned run = mask >> std::countr_zero(mask);
    if (mask == 0 || (run & (run + 1)) != 0) throw "the bits of a mask lie side by side";
    return {CMDType::Bits, name, 0, initial, mask};
}

template <std::size_t Count> struct CommandLayout {
    const char* name;
    SDKCmdFieldC fields[Count]{};
    int length = 0;

    consteval CommandLayout(const char* layoutName, const SDKCmdFieldC (&list)[Count]) : name(layoutName) {
        bool inContainer = false;
        for (std::size_t i = 0; i < Count; ++i) {
            const bool bits = list[i].type == CMDType::Bits;
            if (bits && !inContainer) throw "bits follow their container";
            inContainer = bits || list[i].type == CMDType::Container;
            fields[i] = list[i];
            fields[i].offset = bits ? length - 1 : length;
            length += list[i].size;
        }
    }
};

// What the execution of commands needs to know of any command or data
class SDKCmdC {
public:
    const char* GetName() const { return m_Name; }
    std::size_t GetLength() const { return m_Buffer.size(); }
    Bytes GetBuffer() { return m_Buffer; }
    ConstBytes GetBuffer() const { return m_Buffer; }
    void CopyFrom(ConstBytes bytes);  // as much as both hold
    void DumpCdb(int category) const; // every field, into the framework's debug log

protected:
    SDKCmdC(const char* name, std::span<const SDKCmdFieldC> fields, int length);
    unsigned GetField(const SDKCmdFieldC& field) const;
    void SetField(const SDKCmdFieldC& field, unsigned value); // bits that do not fit are dropped

private:
    const char* m_Name;
    std::span<const SDKCmdFieldC> m_Fields;
    std::vector<unsigned char> m_Buffer;
};

template <std::size_t Size> struct CommandFieldName {
    char text[Size];
    consteval CommandFieldName(const char (&name)[Size]) {
        for (std::size_t i = 0; i < Size; ++i) text[i] = name[i];
    }
};

template <const auto& Layout> class Command : public SDKCmdC {
public:
    Command() : Command(Layout.name) {}
    // Where one layout serves several purposes, the traces tell which.
    explicit Command(const char* name) : SDKCmdC(name, Layout.fields, Layout.length) {}

    template <CommandFieldName Name> void Set(unsigned value) { SetField(Number<Name>(), value); }
    template <CommandFieldName Name> int Get() const { return static_cast<int>(GetField(Number<Name>())); }
    template <CommandFieldName Name> Bytes GetBytes() {
        return GetBuffer().subspan(Find<Name>().offset, Find<Name>().size);
    }
    template <CommandFieldName Name> ConstBytes GetBytes() const {
        return GetBuffer().subspan(Find<Name>().offset, Find<Name>().size);
    }

private:
    template <CommandFieldName Name> static consteval const SDKCmdFieldC& Find() {
        for (const SDKCmdFieldC& field : Layout.fields)
            if (field.type != CMDType::Container && std::string_view(field.name) == Name.text) return field;
        throw "the layout has no field of this name";
    }
    template <CommandFieldName Name> static consteval const SDKCmdFieldC& Number() {
        if (Find<Name>().type == CMDType::Area) throw "this field holds bytes, not a number";
        return Find<Name>();
    }
};
