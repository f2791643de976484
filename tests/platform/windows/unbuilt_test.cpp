/*
 * Checks that a name given twice to Unbuilt reaches stderr in one line only.
 */
#include "platform/windows/unbuilt.h"

#include <gtest/gtest.h>

TEST(Unbuilt, TellsEachNameOnce) {
    testing::internal::CaptureStderr();
    Unbuilt("First");
    Unbuilt("Second");
    Unbuilt("First");
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "not built yet: First\nnot built yet: Second\n");
}
