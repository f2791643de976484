/*
 * Stands in for the functions through which codecs read and write single values, and keeps the
 * values in one shared tape. Writes append at the end, whatever the place of reading is, while
 * reads go forward from that place. Version and the sign of failure also live in the tape, so a
 * test clears it first and rewinds it before it reads back what it wrote.
 */
#include "tests/kavel/engine/codecs/record_tape.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <string>

#include "kavel/engine/keys/record_io.h"

namespace kavel {

RecordTape& Tape() {
    static RecordTape tape;
    return tape;
}

namespace {

template <typename Number>
void Take(Number* value) {
    RecordTape& tape = Tape();
    // Past the last value the tape counts as bad until it is rewound, and the caller's variable
    // keeps what it held.
    if (tape.place == tape.values.size()) tape.good = false;
    if (!tape.good) return;
    const auto* found = std::get_if<Number>(&tape.values[tape.place++]);
    if (found)
        *value = *found;
    else
        ADD_FAILURE() << "value " << tape.place - 1 << " is of another kind";
}

}  // namespace

int CurrentFileVersion() {
    return Tape().version;
}

bool RecordsAreGood() {
    return Tape().good;
}

void RefuseRecords() {
    Tape().good = false;
}

void RecordReadInt(int* value) {
    Take(value);
}

void RecordWriteInt(int value) {
    Tape().values.emplace_back(value);
}

void RecordReadBool(int* value) {
    Take(value);
}

void RecordWriteBool(int value) {
    Tape().values.emplace_back(value);
}

void RecordReadFloat(float* value) {
    Take(value);
}

void RecordWriteFloat(float value) {
    // In text mode 0.1234567 is stored as 0.123457.
    Tape().values.emplace_back(Tape().text ? std::strtof(std::to_string(value).c_str(), nullptr) : value);
}

void RecordReadQuat(float value[4]) {
    for (int i = 0; i < 4; ++i) Take(value + i);
}

void RecordWriteQuat(const float value[4]) {
    for (int i = 0; i < 4; ++i) RecordWriteFloat(value[i]);
}

// The codecs of the library write here, not to its own stream.
TEST(RecordTape, ReplacesTheStream) {
    Tape() = {};
    RecordWriteInt(3);
    EXPECT_EQ(Tape().values.size(), 1u);
}

}  // namespace kavel
