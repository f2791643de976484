// Times are plain ints of ticks. An interval of times includes both ends.
#pragma once

#include <cstdint>
#include <limits>

constexpr int TicksPerSecond = 4800;
constexpr int EarliestTime = std::numeric_limits<int>::min();
constexpr int LatestTime = std::numeric_limits<int>::max();

class Interval {
  public:
    constexpr Interval() = default;                                       // no time at all
    constexpr Interval(int start, int end) : start_(start), end_(end) {}  // stored as given
    static constexpr Interval AllTime() { return {EarliestTime, LatestTime}; }

    constexpr int Start() const { return start_; }
    constexpr int End() const { return end_; }
    constexpr int64_t Length() const { return IsEmpty() ? 0 : int64_t(end_) - start_; }  // 0 for one instant
    // Holds no time: never set, or the start lies after the end.
    constexpr bool IsEmpty() const { return start_ > end_ || end_ == EarliestTime; }
    constexpr bool InInterval(int t) const { return !IsEmpty() && start_ <= t && t <= end_; }
    constexpr bool operator==(const Interval&) const = default;

    void Set(int start, int end) { *this = Interval(start, end); }
    void SetStart(int start) { start_ = start; }
    void SetEnd(int end) { end_ = end; }
    void SetEmpty() { *this = Interval(); }
    void SetInstant(int t) { *this = Interval(t, t); }
    void SetAllTime() { *this = AllTime(); }

    // Widens to hold the other as well.
    Interval& operator+=(const Interval& b) {
        if (b.IsEmpty()) return *this;
        if (IsEmpty()) return *this = b;
        if (b.start_ < start_) start_ = b.start_;
        if (b.end_ > end_) end_ = b.end_;
        return *this;
    }
    Interval& operator+=(int t) { return *this += Interval(t, t); }

    // Narrows to what both hold.
    Interval& operator&=(const Interval& b) {
        if (b.start_ > start_) start_ = b.start_;
        if (b.end_ < end_) end_ = b.end_;
        if (IsEmpty()) SetEmpty();
        return *this;
    }
    Interval operator&(const Interval& b) const { return Interval(*this) &= b; }

  private:
    int start_ = EarliestTime, end_ = EarliestTime;
};

// Tells where a time goes when keys are moved. Made on the stack by who moves them.
class TimeMap {
  public:
    virtual ~TimeMap() = default;
    virtual int MapTime(int t) = 0;
    virtual int UnmapTime(int t) { return t; }
};
