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

// A foot may dip into the ground as it lands. The one that stands doesn't sink with it, or it would leap up
// with the landing.
TEST_F(PostureBlending, KeepsAStandingFootUpWhileTheOtherOneDips) {
    SkeletonRecord& blend = *MakeRig().records.record;
    Stance standing = MeasureStance(blend);
    standing.body -= 5;
    Stance landing = standing;
    landing.feet[0] -= 2;
    blend.comMatrix.origin.y -= 5;  // with both feet
    KeepFeetOverGround(0.5f, standing, landing, blend);
    const Stance found = MeasureStance(blend);
    EXPECT_NEAR(found.feet[0], landing.feet[0], 0.1f);
    EXPECT_NEAR(found.feet[1], standing.feet[1], 0.1f);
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
