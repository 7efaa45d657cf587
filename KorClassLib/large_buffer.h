// The bytes of a page: in memory up to a limit, from then on in a temporary file
#pragma once
#include "KorClassLib/handle_holder.h"
#include <string>

class CLargeBuffer {
public:
    CLargeBuffer(); // in the user's temporary folder
    ~CLargeBuffer();
    CLargeBuffer(const CLargeBuffer&) = delete;
    CLargeBuffer& operator=(const CLargeBuffer&) = delete;

    // False: no file can be made there; the data then has to fit into memory.
    bool SetTempPath(const std::string& folder);
    void SetMemoryLimit(unsigned bytes) { m_dwLimit = bytes; }
    unsigned GetMemoryLimit() const { return m_dwLimit; }

    // A failure throws and leaves position, size and data as they were.
    void Write(const void* data, unsigned count, bool rewind = false); // rewind: back to the start afterwards
    void Read(void* buffer, unsigned count);
    unsigned SetPointer(long long distance, unsigned method = FILE_BEGIN); // answers the new position
    unsigned GetPointer() const { return m_dwOffset; }
    unsigned GetSize() const { return m_dwSize; }

    void Clear();                                    // no data, position 0; memory and file are kept for the next page
    void Reset();                                    // the same, but gives memory and file space back
    void AttachMemory(void* address, unsigned size); // reads the caller's memory, which stays the caller's
    void SpillToFile(unsigned bytes);                // when so many bytes would not fit into memory

private:
    unsigned GetMemoryRoom() const;
    void CommitMemory(unsigned size);
    void ReleaseMemory();
    void CloseFile();
    void MoveFilePointer(unsigned position);
    void WriteFileAt(unsigned position, const unsigned char* data, unsigned count);
    void EmptyFile();

    unsigned char* m_lpPointer = nullptr;
    unsigned m_dwBlockSize = 0; // bytes of address space behind m_lpPointer
    unsigned m_dwCommitted = 0; // of these, bytes that can be used
    bool m_bReserved = false;   // the block is ours
    bool m_bFileMode = false;   // the data is in the file
    unsigned m_dwOffset = 0;
    unsigned m_dwSize = 0;
    unsigned m_dwLimit = 0x500000;
    CHandleHolder m_hFile;
    std::string m_szFileName;
};
