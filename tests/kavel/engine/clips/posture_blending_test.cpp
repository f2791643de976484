#include "kavel/engine/clips/posture_blending.h"

#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "tests/fixtures/rig_test.h"

namespace {

using namespace kavel;

using PostureBlending = RigTest;

TEST_F(PostureBlending, PutsASmallerRigOnItsFeetOrHands) {
    SkeletonRecord& clip = *MakeRig().records.record;
    SkeletonRecord& child = *MakeRig({.height = 100}).records.record;
    for (float turn : {0.0f, kPi}) {
        for (SkeletonRecord* record : {&clip, &child}) SetTurn(record->comMatrix, EulerToMatrix(0, 0, turn));
        const Stance wanted = MeasureStance(clip, true);
        BlendPartPosture(part::Vertical, clip, clip, 1, child);
        StandAsHigh(wanted, child);
        EXPECT_NEAR(MeasureStance(child, true).lowest, wanted.lowest, 0.01f) << turn;
    }
}

// Clips of rigs with a horse link go on naming its pose when they are fitted to a figure without one.
TEST_F(PostureBlending, TakesHorseLinksOnlyFromLegsThatHaveOne) {
    SkeletonRecord& clip = *MakeRig().records.record;
    SkeletonRecord& horse = *MakeRig({.legLinks = 4}).records.record;
    const auto getAnkle = [&](float named) {
        clip.legs[0].current.joint[HorseAnkle] = named;
        BlendPartPosture(part::RightLeg, clip, clip, 1, horse);
        return horse.legs[0].current.endPosition;
    };
    EXPECT_LT(Distance(getAnkle(0.5f), getAnkle(-0.5f)), 0.001f);
}

}  // namespace
