// Which links of a part, or which of its link tracks. Both are numbered from 0, but not alike: the links of
// fingers and toes count digit by digit, link after link, while a digit has one link track, behind those of
// its limb. Each has a type of its own, so that the one is never taken for the other.
#pragma once

#include <algorithm>
#include <bit>
#include <cstdint>

namespace kavel {

template <typename Numbered>
class NumberSet {
  public:
    constexpr NumberSet() = default;
    static constexpr NumberSet Only(int number) {
        return FromBits(number >= 0 && number < 32 ? std::uint32_t(1) << number : 0);
    }
    static constexpr NumberSet First(int count) {
        return count < 1 ? NumberSet() : FromBits(~std::uint32_t(0) >> (32 - std::min(count, 32)));
    }
    static constexpr NumberSet All() { return FromBits(~std::uint32_t(0)); }

    // As files have it: bit n for number n.
    static constexpr NumberSet FromBits(std::uint32_t bits) {
        NumberSet set;
        set.bits = bits;
        return set;
    }
    constexpr std::uint32_t Bits() const { return bits; }

    constexpr explicit operator bool() const { return bits != 0; }
    constexpr bool Has(int number) const { return bits & Only(number).bits; }
    constexpr bool Meets(NumberSet other) const { return bits & other.bits; }
    constexpr int Lowest() const { return std::countr_zero(bits); }     // 32: none
    constexpr int Highest() const { return std::bit_width(bits) - 1; }  // -1: none
    constexpr bool operator==(const NumberSet&) const = default;

    constexpr NumberSet operator|(NumberSet other) const { return FromBits(bits | other.bits); }
    constexpr NumberSet operator&(NumberSet other) const { return FromBits(bits & other.bits); }
    constexpr NumberSet operator-(NumberSet other) const { return FromBits(bits & ~other.bits); }
    constexpr NumberSet& operator|=(NumberSet other) { return *this = *this | other; }
    constexpr NumberSet& operator&=(NumberSet other) { return *this = *this & other; }
    constexpr NumberSet& operator-=(NumberSet other) { return *this = *this - other; }

  private:
    std::uint32_t bits = 0;
};

using LinkSet = NumberSet<struct LinkNumber>;

// Of a chain each link has one, of the neck and the head the head's is the last. Of a limb each link has one
// and, behind them, each digit, or all digits one together.
using LinkTrackSet = NumberSet<struct LinkTrackNumber>;

constexpr LinkTrackSet LinkTrackBit(int linkTrack) {
    return LinkTrackSet::Only(linkTrack);
}
constexpr void SetLinkTrackBit(LinkTrackSet* mask, int linkTrack) {
    *mask |= LinkTrackBit(linkTrack);
}

}  // namespace kavel
