// In this program the single values of codecs go to a tape instead of a file. A test can count them, cut the
// tape short, and pretend an older version. Numbers keep their kind: one that is read as another fails the
// test.
#pragma once

#include <cstddef>
#include <variant>
#include <vector>

namespace kavel {

struct RecordTape {
    std::vector<std::variant<int, float>> values;
    std::size_t place = 0;  // of the next value to be read
    int version = 52;
    bool text = false;  // floats keep six decimals
    bool good = true;

    void Rewind() {
        place = 0;
        good = true;
    }
};

RecordTape& Tape();

}  // namespace kavel
