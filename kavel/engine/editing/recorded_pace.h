// A recorded body has less time between two events of its gait that came near to each other. It rises and
// sinks no faster than it ever did, so that it doesn't leap there: a shorter hop is a lower one.
#pragma once

namespace kavel {

struct VerticalKeyList;

class RecordedPace {
  public:
    explicit RecordedPace(const VerticalKeyList& former);

    // Once the keys have their new times.
    void Keep(VerticalKeyList& list) const;

  private:
    float fastest = 0;  // in leg lengths per tick
};

}  // namespace kavel
