// The host's text: owns a copy of what it is given. Comparison is exact.
#pragma once

#include <string>

class CStr {
  public:
    CStr() = default;
    CStr(const char* text) : text_(text ? text : "") {}

    const char* Data() const { return text_.c_str(); }
    int Length() const { return static_cast<int>(text_.size()); }
    bool IsEmpty() const { return text_.empty(); }

    CStr& operator+=(const CStr& b) {
        text_ += b.text_;
        return *this;
    }
    friend CStr operator+(CStr a, const CStr& b) { return a += b; }
    friend bool operator==(const CStr& a, const CStr& b) { return a.text_ == b.text_; }

  private:
    std::string text_;
};
