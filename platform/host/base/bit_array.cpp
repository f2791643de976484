/*
 * Keeps bits in 32-bit words, either in the one word inside the object or in an array that it
 * owns. The size alone decides which form the union holds, so both must change together. Bits
 * beyond the size stay clear, which lets counting and testing go over whole words.
 */
#include "platform/host/base/bit_array.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <utility>

BitArray::BitArray(int size) : size_(std::max(size, 0)) {
    if (!Inline()) words_ = new uint32_t[WordCount()]();
}

BitArray::BitArray(const BitArray& from) : BitArray(from.size_) {
    std::copy_n(from.Words(), WordCount(), Words());
}

// Starts as an empty inline array, which the swap then leaves in the source.
BitArray::BitArray(BitArray&& from) noexcept {
    Swap(from);
}

BitArray& BitArray::operator=(BitArray from) noexcept {
    Swap(from);
    return *this;
}

void BitArray::Swap(BitArray& b) noexcept {
    std::swap(size_, b.size_);
    uint32_t* words = nullptr;  // holds either form of the union
    std::memcpy(&words, &words_, sizeof(words));
    std::memcpy(&words_, &b.words_, sizeof(words));
    std::memcpy(&b.words_, &words, sizeof(words));
}

BitArray::~BitArray() {
    if (!Inline()) delete[] words_;
}

void BitArray::Resize(int size, bool keep) {
    BitArray resized(size);
    if (keep) {
        std::copy_n(Words(), std::min(WordCount(), resized.WordCount()), resized.Words());
        resized.ClearBeyondSize();
    }
    *this = std::move(resized);
}

void BitArray::ClearBeyondSize() {
    // With 40 bits the mask for the second word is 255. Sizes such as 32 or 64 fill their last
    // word and need no mask; size 0 still has one word, which becomes 0.
    if (size_ % 32 || size_ == 0) Words()[WordCount() - 1] &= (uint32_t(1) << size_ % 32) - 1;
}

void BitArray::SetAll() {
    std::fill_n(Words(), WordCount(), ~uint32_t(0));
    ClearBeyondSize();
}

void BitArray::ClearAll() {
    std::fill_n(Words(), WordCount(), 0);
}

int BitArray::CountSet() const {
    int count = 0;
    for (int i = 0; i < WordCount(); ++i) count += std::popcount(Words()[i]);
    return count;
}

bool BitArray::AnySet() const {
    return std::any_of(Words(), Words() + WordCount(), [](uint32_t word) { return word != 0; });
}
