// Lines of one bit a pixel. Bit 0 of a line is the highest bit of its first byte.
#pragma once
#include <cstddef>

void SetBitColumn(unsigned char* line, int x, int stride, int count); // the same bit in so many lines
void ClearBitColumn(unsigned char* line, int x, int stride, int count);
void SetBitRun(unsigned char* line, int first, int count);
void ClearBitRun(unsigned char* line, int first, int count);
inline void SetBits(unsigned char* line, int count) { SetBitRun(line, 0, count); }

void CopyBitsAt(unsigned char* target, int targetBit, const unsigned char* source, int sourceBit, int count);
inline void CopyBits(unsigned char* target, int targetBit, const unsigned char* source, int count) {
    CopyBitsAt(target, targetBit, source, 0, count);
}

// Shifts: positive toward the end, negative toward the start; what becomes free is 0.
void ShiftBytes(unsigned char* bytes, int shift, int count);
void ShiftBits(unsigned char* bytes, int shift, int count);                     // count in bytes
void MoveLineBytes(unsigned char* lines, int offset, int lineBytes, int count); // each line from the offset on
void ShiftLineBits(unsigned char* lines, int bits, int lineBytes, int count);   // each line toward its start

void ReverseBits(unsigned char* bytes, int count); // within each byte
void MirrorBitBlocks(unsigned char* bytes, int total, int blockSize);

void AndBytes(unsigned char* target, const unsigned char* source, int count);
void OrBytes(unsigned char* target, const unsigned char* source, int count);
void XorBytes(unsigned char* target, const unsigned char* source, int count);
void MaskBytes(unsigned char* pixels, const unsigned char* mask, int count); // a set bit makes the pixel 0
int CountBits(const unsigned char* line, int count);
