// Lines of one bit a pixel. Bit 0 of a line is the highest bit of its first byte.
#pragma once
#include <cstddef>

void SetBitColumn(unsigned char* line, long x, long stride, long count); // the same bit in so many lines
void ClearBitColumn(unsigned char* line, long x, long stride, long count);
void SetBitRun(unsigned char* line, long first, long count);
void ClearBitRun(unsigned char* line, long first, long count);
inline void SetBits(unsigned char* line, long count) { SetBitRun(line, 0, count); }

void CopyBitsAt(unsigned char* target, long targetBit, const unsigned char* source, long sourceBit, long count);
inline void CopyBits(unsigned char* target, long targetBit, const unsigned char* source, long count) {
    CopyBitsAt(target, targetBit, source, 0, count);
}

// Shifts: positive toward the end, negative toward the start; what becomes free is 0.
void ShiftBytes(unsigned char* bytes, long shift, long count);
void ShiftBits(unsigned char* bytes, long shift, long count);                      // count in bytes
void MoveLineBytes(unsigned char* lines, long offset, long lineBytes, long count); // each line from the offset on
void ShiftLineBits(unsigned char* lines, long bits, long lineBytes, long count);   // each line toward its start

void ReverseBits(unsigned char* bytes, long count); // within each byte
void MirrorBitBlocks(unsigned char* bytes, long total, long blockSize);

void AndBytes(unsigned char* target, const unsigned char* source, long count);
void OrBytes(unsigned char* target, const unsigned char* source, long count);
void XorBytes(unsigned char* target, const unsigned char* source, long count);
void MaskBytes(unsigned char* pixels, const unsigned char* mask, long count); // a set bit makes the pixel 0
long CountBits(const unsigned char* line, long count);
