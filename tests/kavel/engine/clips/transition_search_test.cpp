/*
 * Checks which feet the search takes for planted, given a clip at two neighbouring frames. A
 * generated run must yield planted feet only where the ball is low, and a figure on its head must
 * yield none for the foot tested.
 */
#include "kavel/engine/clips/transition_search.h"

#include "kavel/engine/clips/held_feet.h"
#include "kavel/engine/gait/footstep_generation.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "platform/host/core/scene_time.h"
#include "tests/fixtures/gaits.h"
#include "tests/fixtures/rig_test.h"

namespace {

using namespace kavel;

using TransitionSearch = RigTest;

// The same clip fills both places of each pair, as if it went over into itself. Each moment also
// names the frame before it, so frames t - 2 to t are used.
std::array<bool, 2> GetPlantedFeetAt(int t, SkeletonRecord& clip) {
    const int frame = GetTicksPerFrame();
    const ClipMoment before = {&clip, t - frame, t - 2 * frame}, now = {&clip, t, t - frame};
    ClipFeet clipFeet;
    return GetPlantedFeet(clipFeet, {before, before}, {now, now});
}

TEST_F(TransitionSearch, TakesNoFootThatFliesForOneThatStands) {
    SkeletonRecord& runner = *MakeRig().records.record;
    SetFootsteps(runner, Running, 8);
    GenerateFootstepAnimation(runner);
    constexpr int kFrame = 160;
    int standing = 0;
    for (int t = 20 * kFrame; t < 80 * kFrame; t += kFrame) {
        const std::array<bool, 2> stands = GetPlantedFeetAt(t, runner);
        Point balls[2];
        GetFootPivotPositions(runner, t, balls);
        for (int foot = 0; foot < 2; ++foot) {
            if (stands[foot]) {
                EXPECT_LT(balls[foot].y, 2) << "frame " << t / kFrame;
            }
            standing += stands[foot];
        }
    }
    // Without this the height check would also pass if no foot were ever found planted.
    EXPECT_GT(standing, 10);
}

TEST_F(TransitionSearch, TakesNoFootOfAHandstandForOneThatStands) {
    SkeletonRecord& rig = *MakeRig().records.record;
    EXPECT_TRUE(GetPlantedFeetAt(0, rig)[0]);
    SetTurn(rig.comMatrix, EulerToMatrix(0, 0, kPi));
    EXPECT_FALSE(GetPlantedFeetAt(0, rig)[0]);
}

}  // namespace
