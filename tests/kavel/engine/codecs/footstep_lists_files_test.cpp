/*
 * Writes step and contact lists to the shared tape, reads them back, and then damages the same
 * values to see them refused. ReadWholeAndBroken does the work for both kinds of list and takes
 * the writer, the reader and an element comparison as arguments. A refused list must clear the
 * tape's good flag and leave the result empty, not partly filled.
 */
#include <gtest/gtest.h>

#include "kavel/engine/keys/foot_contact.h"
#include "kavel/engine/keys/step_lists.h"
#include "tests/kavel/engine/codecs/record_tape.h"

namespace kavel {
namespace {

// Reads back what was written, then only parts of it, then an impossible count.
template <typename List, typename Write, typename Read, typename Expect>
void ReadWholeAndBroken(const List& list, Write write, Read read, Expect expectSame) {
    Tape() = {};
    write(list);
    // A copy, because the loops below cut and overwrite the values on the tape itself.
    const std::vector values = Tape().values;
    // Starts with one element, so that a reader which appends instead of replacing is caught by
    // the size check.
    List back(1);
    Tape().Rewind();
    read(back);
    EXPECT_TRUE(Tape().good);
    EXPECT_EQ(Tape().place, values.size());
    ASSERT_EQ(back.size(), list.size());
    for (size_t i = 0; i < list.size(); ++i) expectSame(back[i], list[i]);

    for (size_t length = 0; length < values.size(); ++length) {
        Tape().values.assign(values.begin(), values.begin() + length);
        Tape().Rewind();
        // The list is made non-empty again for each length; otherwise the check for emptiness
        // would pass without the reader clearing anything.
        back.resize(1);
        read(back);
        EXPECT_FALSE(Tape().good) << length;
        EXPECT_TRUE(back.empty()) << length;
    }
    for (int count : {-1, 2000000000}) {
        Tape().values = values;
        // The count comes first on the tape. Two billion elements are far more than the values
        // that follow could fill.
        Tape().values[0] = count;
        Tape().Rewind();
        read(back);
        EXPECT_FALSE(Tape().good) << count;
        EXPECT_TRUE(back.empty());
    }
}

TEST(FootstepListsInFiles, StepsComeBackOrAreRefused) {
    ReadWholeAndBroken(StepList{{0, 320, 1}, {480, 640, 0}}, WriteSideStepList, ReadSideStepList,
                       [](const StepEntry& a, const StepEntry& b) {
                           EXPECT_EQ(a.start, b.start);
                           EXPECT_EQ(a.duration, b.duration);
                           EXPECT_EQ(a.step, b.step);
                       });
}

TEST(FootstepListsInFiles, ContactsComeBackOrAreRefused) {
    ReadWholeAndBroken(FootContactList{{10, 1, -2, 0, {1, 2, 3, 1}}, {20, 2, 4, 3, {4, 5, 6, 1}}},
                       WriteFootContactSampleList, ReadFootContactSampleList,
                       [](const FootContact& a, const FootContact& b) {
                           EXPECT_EQ(a.time, b.time);
                           EXPECT_EQ(a.footstep, b.footstep);
                           EXPECT_EQ(a.pivot, b.pivot);
                           EXPECT_EQ(a.toeLink, b.toeLink);
                           for (int i = 0; i < 4; ++i) EXPECT_EQ(a.position[i], b.position[i]);
                       });
}

}  // namespace
}  // namespace kavel
