// A set of bits, one for each key, footstep, link or clip. Up to 32 bits need no memory of their own.
// An index out of range reads clear, and writing it does nothing.
#pragma once

#include <cstdint>

class BitArray {
  public:
    explicit BitArray(int size = 0);  // all clear
    BitArray(const BitArray& from);
    BitArray(BitArray&& from) noexcept;
    BitArray& operator=(BitArray from) noexcept;
    ~BitArray();

    void Resize(int size, bool keep = false);  // keep holds the bits below size, otherwise all are clear
    int Size() const { return size_; }

    void Set(int i) {
        if (Has(i)) Words()[i / 32] |= uint32_t(1) << i % 32;
    }
    void Clear(int i) {
        if (Has(i)) Words()[i / 32] &= ~(uint32_t(1) << i % 32);
    }
    bool Test(int i) const { return Has(i) && Words()[i / 32] >> i % 32 & 1; }

    void SetAll();
    void ClearAll();
    int CountSet() const;
    bool AnySet() const;

  private:
    bool Has(int i) const { return i >= 0 && i < size_; }
    bool Inline() const { return size_ <= 32; }
    int WordCount() const { return Inline() ? 1 : (size_ - 1) / 32 + 1; }
    uint32_t* Words() { return Inline() ? &word_ : words_; }
    void ClearBeyondSize();
    void Swap(BitArray& b) noexcept;
    const uint32_t* Words() const { return Inline() ? &word_ : words_; }

    int size_ = 0;
    union {
        uint32_t word_ = 0;
        uint32_t* words_;
    };
};
