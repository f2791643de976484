// What keys held at their times, for an edit that gives them other times, or puts others in their place.
#pragma once

#include <iterator>
#include <map>

namespace kavel {

template <typename Value>
class ValuesByTime {
  public:
    // Beside a time, and how far that is on the way from one to the other. Before the first one and behind
    // the last one both are that.
    struct Neighbours {
        const Value &before, &after;
        float part;
    };

    Value& operator[](int time) { return values[time]; }
    bool IsEmpty() const { return values.empty(); }
    const Value* Find(int time) const {
        const auto found = values.find(time);
        return found == values.end() ? nullptr : &found->second;
    }
    Neighbours Around(int time) const {  // not when it is empty
        const auto next = values.lower_bound(time);
        const auto after = next == values.end() ? std::prev(next) : next;
        const auto before = after->first <= time || after == values.begin() ? after : std::prev(after);
        const int length = after->first - before->first;
        return {before->second, after->second, length > 0 ? float(time - before->first) / float(length) : 0};
    }

  private:
    std::map<int, Value> values;
};

}  // namespace kavel
