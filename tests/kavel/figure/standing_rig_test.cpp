// Where the nodes of a rig are in the scene, and that they stay there when another part changes.
#include <random>

#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/figure/arms_and_digits.h"
#include "kavel/figure/link_counts.h"
#include "kavel/figure/xtra_chains.h"
#include "tests/fixtures/figure.h"
#include "tests/fixtures/rig_test.h"

namespace {

using namespace kavel;

class StandingRig : public RigTest {
  protected:
    // What the node shows, in the world.
    Box3 BoxOf(INode* node) {
        Box3 box;
        ViewExp* view = core->ActiveView();
        node->NodeObject()->GetWorldBoundBox(core->GetTime(), node, view, box);
        core->ReleaseView(view);
        return box;
    }
};

// Facing the viewer of the front view: along -y, so that its left is at greater x.
TEST_F(StandingRig, IsUprightOnItsGround) {
    const Point3 place(30, -20, 7);
    constexpr float HEIGHT = 180, TO_FRONT = -1.5707f;
    KavMaster& rig = MakeRig({.height = HEIGHT, .tailLinks = 2}, place, TO_FRONT);
    auto at = [&](int part, int link) { return PlaceOf(rig.GetNode(part, link)); };

    const float sole =
        std::min(BoxOf(rig.GetNode(part::LeftLeg, 2)).Min().z, BoxOf(rig.GetNode(part::RightLeg, 2)).Min().z);
    EXPECT_NEAR(sole, place.z, 0.02f * HEIGHT);
    EXPECT_NEAR(BoxOf(rig.GetNode(part::Head, 0)).Max().z, place.z + HEIGHT, 0.05f * HEIGHT);
    EXPECT_NEAR(at(part::Pelvis, 0).x, place.x, 1);
    EXPECT_GT(at(part::LeftArm, 3).x, place.x);
    EXPECT_LT(at(part::RightArm, 3).x, place.x);
    EXPECT_LT(at(part::LeftToes, 0).y, at(part::LeftLeg, 2).y) << "toes in front";
    EXPECT_GT(at(part::Tail, 1).y, at(part::Pelvis, 0).y) << "the tail behind";
    EXPECT_LT(at(part::LeftLeg, 2).z, at(part::LeftLeg, 1).z);
    EXPECT_LT(at(part::LeftLeg, 1).z, at(part::LeftLeg, 0).z);
}

TEST_F(StandingRig, KeepsTheMotionOfPartsThatDoNotChange) {
    const int ALL[] = {part::LeftArm, part::RightArm, part::LeftLeg, part::RightLeg,
                       part::Head,    part::Spine,    part::Prop1};
    struct {
        const char* what;
        std::function<void(KavMaster&)> apply;
    } const CHANGES[] = {
        {"tail", [](KavMaster& rig) { SetPartLinkCount(rig, part::Tail, 5, true); }},
        {"ponytail", [](KavMaster& rig) { SetPartLinkCount(rig, part::Pony1, 3, true); }},
        {"twists", [](KavMaster& rig) { SetPartLinkCount(rig, part::LeftCalfTwist, 2, true); }},
        {"fingers",
         [](KavMaster& rig) { SetDigitStructure(rig, part::LeftFingers, 3, 2, true, false, false); }},
        {"toes", [](KavMaster& rig) { SetDigitStructure(rig, part::LeftToes, 3, 1, true, false, false); }},
        {"another prop", [](KavMaster& rig) { SetPartLinkCount(rig, part::Prop2, 1, true); }},
        {"an extra chain",
         [](KavMaster& rig) {
             rig.records.record->figureMode = 1;
             AddXtraChain(rig, 3, part::Head, 0);
             rig.records.record->figureMode = 0;
         }},
    };
    for (const auto& [what, apply] : CHANGES) {
        SCOPED_TRACE(what);
        KavMaster& rig = MakeRig({.tailLinks = 2, .props = {1, 0}});
        SkeletonRecord& record = *rig.records.record;
        record.freeForm = record.footsteps.allFreeForm = 1;
        std::mt19937 random(1);
        for (int time : {0, 1600}) {
            PoseAtRandom(record, random);
            KeyAllParts(record, time);
        }
        rig.evaluation.evalValid = 0;
        auto motion = [&] {
            std::vector<Point3> places;
            for (int time : {0, 480, 1600}) {
                for (int part : ALL) places.push_back(rig.GetNode(part, 0)->WorldMatrix(time).Translation());
                for (int part : {part::LeftArm, part::RightLeg})
                    places.push_back(rig.GetNode(part, 2)->WorldMatrix(time).Translation());
            }
            return places;
        };
        const auto former = motion();
        apply(rig);
        const auto now = motion();
        for (size_t i = 0; i < former.size(); ++i) EXPECT_LT(Length(now[i] - former[i]), 0.05f) << i;
    }
}

}  // namespace
