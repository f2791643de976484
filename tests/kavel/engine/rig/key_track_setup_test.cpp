#include "kavel/engine/rig/key_track_setup.h"

#include <gtest/gtest.h>

#include "kavel/engine/rig/skeleton_record.h"
#include "platform/host/core/scene_time.h"

namespace kavel {
namespace {

// The frame rate of a file is not the host's. The path of motion flow has no times of its own until it is
// built.
TEST(KeyTrackSetup, OnlyKeysOfPartsFollowTheFrameRate) {
    SkeletonRecord rig(true, false);
    const int frame = GetTicksPerFrame();
    rig.footsteps.timeBase = 2 * frame;
    rig.pelvisKeys.InsertKey(PelvisKeyRecord(), 0, 7 * frame);
    for (int i = 0; i < 3; ++i) rig.redirectedPath.InsertKey(HorizontalKeyRecord(), i, i);

    RescaleKeyTimesToTicksPerFrame(rig);
    EXPECT_EQ(rig.pelvisKeys.track->keys[0].time, 3 * frame);
    rig.pelvisKeys.track->keys.Edit(0).time += frame / 2;
    SnapKeyTimesToFrames(rig);
    EXPECT_EQ(rig.pelvisKeys.track->keys[0].time, 4 * frame);
    for (int i = 0; i < 3; ++i) EXPECT_EQ(rig.redirectedPath.track->keys[i].time, i);
}

}  // namespace
}  // namespace kavel
