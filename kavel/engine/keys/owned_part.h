// A part that lies behind a pointer and yet belongs to its owner: copied with it, and gone with it.
#pragma once

#include <memory>

namespace kavel {

template <typename T>
class OwnedPart : public std::unique_ptr<T> {
  public:
    using std::unique_ptr<T>::unique_ptr;
    OwnedPart() = default;
    OwnedPart(std::unique_ptr<T>&& part) : std::unique_ptr<T>(std::move(part)) {}
    OwnedPart(OwnedPart&&) = default;
    OwnedPart& operator=(OwnedPart&&) = default;
    OwnedPart(const OwnedPart& other) : std::unique_ptr<T>() { *this = other; }
    // The part stays where it is and takes the other's value.
    OwnedPart& operator=(const OwnedPart& other) {
        if (!other) {
            this->reset();
        } else {
            if (!*this) this->reset(new T);
            **this = *other;
        }
        return *this;
    }
};

}  // namespace kavel
