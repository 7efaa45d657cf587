// Runs of bytes that belong to somebody else
#pragma once
#include <span>

using Bytes = std::span<unsigned char>;
using ConstBytes = std::span<const unsigned char>;
