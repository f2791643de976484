// What the codecs of sections share. Everything goes through FileStream.
#pragma once

#include <cstdint>
#include <span>

#include "kavel/engine/keys/io_processor.h"

namespace kavel {

template <typename WriteValues>
void WriteTagged(std::uint16_t tag, WriteValues writeValues) {
    FileStream.WriteTag(tag);
    writeValues();
    FileStream.EndTag();
}
inline void WriteTagged(std::uint16_t tag) {
    WriteTagged(tag, [] {});
}

inline int ReadInt() {  // 0 at the end of the data
    int value = 0;
    FileStream.ReadInt(&value);
    return value;
}

// A count beyond what there can be fails the file.
inline int ReadCount(int most) {
    const int count = ReadInt();
    if (count >= 0 && count <= most) return count;
    FileStream.SetFailed();
    return 0;
}

// Ticks, either way. No motion comes near it, and sums of two such times still are numbers.
constexpr int kLatestTime = 1'000'000'000;

// Each value by itself, as text one a line.
inline void WriteInts(std::span<const int> values) {
    for (int value : values) FileStream.WriteInt(value);
}
inline void ReadInts(std::span<int> values) {
    for (int& value : values) FileStream.ReadInt(&value);
}
inline void WriteFloats(std::span<const float> values) {
    for (float value : values) FileStream.WriteFloat(value);
}
inline void ReadFloats(std::span<float> values) {
    for (float& value : values) FileStream.ReadFloat(&value);
}

}  // namespace kavel
