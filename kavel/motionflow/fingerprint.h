// A number that tells whether something is still what it was: values that differ give another one.
#pragma once

#include <bit>
#include <cstdint>

namespace kavel {

struct SkeletonRecord;

class Fingerprint {
  public:
    template <class... Values>
    void Add(Values... values) {
        (AddOne(values), ...);
    }
    std::uint64_t Value() const { return print; }

  private:
    void AddOne(std::uint64_t value) { print = (print ^ value) * 1099511628211u; }
    void AddOne(int value) { AddOne(std::uint64_t(std::uint32_t(value))); }
    void AddOne(float value) { AddOne(std::uint64_t(std::bit_cast<std::uint32_t>(value))); }

    std::uint64_t print = 14695981039346656037u;
};

// What keeps a rig's feet in place where one clip goes over into another.
void AddBodyAndLegs(Fingerprint& print, const SkeletonRecord& rig);

}  // namespace kavel
