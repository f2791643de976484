// Numbers that name classes, interfaces and files.
#pragma once

#include <array>
#include <compare>
#include <cstdint>

// Ordered by a, then by b, so it can serve as a key in sorted containers.
struct Class_ID {
    uint32_t a = 0, b = 0;

    constexpr Class_ID() = default;
    constexpr Class_ID(uint32_t a, uint32_t b) : a(a), b(b) {}
    constexpr auto operator<=>(const Class_ID&) const = default;
};

// Same shape as Class_ID but a type of its own, so the compiler refuses one where the other is
// expected.
struct Interface_ID {
    uint32_t a = 0, b = 0;

    constexpr Interface_ID() = default;
    constexpr Interface_ID(uint32_t a, uint32_t b) : a(a), b(b) {}
    constexpr auto operator<=>(const Interface_ID&) const = default;
};

// All zero means "no file".
struct AssetId {
    std::array<uint8_t, 16> bytes{};

    constexpr bool IsNone() const { return *this == AssetId(); }
    constexpr auto operator<=>(const AssetId&) const = default;
};

// Deleting the copies also removes the implicit moves, so a derived class can by default be
// neither copied nor moved.
class NonCopyable {
  public:
    NonCopyable() = default;
    NonCopyable(const NonCopyable&) = delete;
    NonCopyable& operator=(const NonCopyable&) = delete;
};
