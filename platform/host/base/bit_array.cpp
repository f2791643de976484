#include "platform/host/base/bit_array.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <utility>

BitArray::BitArray(const BitArray& from) : BitArray(from.size_) {
    std::copy_n(from.Words(), WordCount(), Words());
}

BitArray::BitArray(BitArray&& from) noexcept {
    *this = std::move(from);
}

BitArray& BitArray::operator=(BitArray from) noexcept {
    std::swap(size_, from.size_);
    uint32_t* words = nullptr;  // holds either form of the union
    std::memcpy(&words, &words_, sizeof(words));
    std::memcpy(&words_, &from.words_, sizeof(words));
    std::memcpy(&from.words_, &words, sizeof(words));
    return *this;
}

BitArray::~BitArray() {
    if (!Inline()) delete[] words_;
}

void BitArray::Resize(int size, bool keep) {
    size = std::max(size, 0);
    BitArray old;
    std::swap(size_, old.size_);
    if (old.Inline()) {
        old.word_ = word_;
    } else {
        old.words_ = words_;
    }
    word_ = 0;
    if (size > 32) {
        words_ = new uint32_t[(size - 1) / 32 + 1]();
    }
    size_ = size;
    if (!keep) return;
    std::copy_n(old.Words(), std::min(WordCount(), old.WordCount()), Words());
    if (int used = size % 32; used || size == 0) Words()[WordCount() - 1] &= (uint32_t(1) << used) - 1;
}

void BitArray::SetAll() {
    if (size_ == 0) return;
    std::fill_n(Words(), WordCount(), ~uint32_t(0));
    if (int used = size_ % 32) Words()[WordCount() - 1] = (uint32_t(1) << used) - 1;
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
