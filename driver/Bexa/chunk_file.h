// A file of one header word and of records, each with a type and a fraction as its name
#pragma once
#include "KorClassLib/bytes.h"
#include "KorClassLib/kor_file.h"
#include "KorClassLib/rational.h"

class CChunkFile : public CKorFile {
public:
#pragma pack(push, 1)
    struct RecordHeader { // its data follow
        unsigned char type = 0;
        int numerator = 0, denominator = 0;
        DWORD size = 0;
    };
#pragma pack(pop)
    static_assert(sizeof(RecordHeader) == 13);

    using CKorFile::CKorFile;
    HANDLE DoOpen() override;

    DWORD GetHeader() const { return m_dwHeader; } // 0 in a new file
    bool WriteHeader(DWORD value);
    bool StartAnew(DWORD header); // without records

    // The walk. A record that does not end inside the file ends it, as the end of the file does.
    bool Rewind();
    bool Next();
    bool Find(unsigned char type, RationalPair name); // the first such; 1200/2 is 600/1
    bool ReadData(Bytes buffer);                      // of the current record; false: none, or more than fit

    bool ReadRecord(Bytes buffer, unsigned char type, RationalPair name);
    bool AppendRecord(ConstBytes data, unsigned char type, RationalPair name); // over a damaged end
    bool DeleteRecord(unsigned char type, RationalPair name);
    bool ReplaceRecord(ConstBytes data, unsigned char type, RationalPair name);

private:
    bool ReadRecordHeader(DWORD offset);
    DWORD GetDataOffset() const { return m_dwOffset + sizeof m_Current; }

    DWORD m_dwHeader = 0;
    RecordHeader m_Current;
    DWORD m_dwOffset = 0; // of the current record; after the last, where the next one belongs
};
