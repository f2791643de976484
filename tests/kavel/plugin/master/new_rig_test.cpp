/*
 * Creates rigs through CreateNewKavel and checks that the skeleton record matches the arguments. A
 * test names just the values that differ from the defaults in Wanted; Make passes them on by
 * position, keeps the master and returns its record.
 */
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/rig/structure_params.h"
#include "kavel/plugin/master/master.h"
#include "tests/fixtures/plugin_test.h"

namespace {

using namespace kavel;

struct Wanted {
    int arms = 1, tail = 0, fingers = 5, calfTwists = 0, prop1 = 0;
};

class NewRig : public PluginTest {
  protected:
    SkeletonRecord& Make(const Wanted& wanted) {
        IKavMaster* made =
            CreateNewKavel(180, 0, Point3(10, 20, 0), wanted.arms, 1, 1, 4, 3, wanted.tail, 0, 0,
                           wanted.fingers, 3, 5, 3, 0.2f, wanted.prop1, 0, 1, 0, 0, 0, wanted.calfTwists, 0);
        // The conversion goes down in two steps, from the base interface to the newest one and
        // from there to the master that implements it.
        master = static_cast<KavMaster*>(static_cast<IKavMaster12*>(made));
        return *master->records.record;
    }
    KavMaster* master = nullptr;  // the scene owns it
};

TEST_F(NewRig, HasTheStructureThatWasAskedFor) {
    const SkeletonRecord& rig = Make({.tail = 5, .calfTwists = 2, .prop1 = 1});
    EXPECT_EQ(master->life.beingCreated, 0);
    EXPECT_EQ(GetLinkCount(rig, part::Spine), 4);
    EXPECT_EQ(GetLinkCount(rig, part::Tail), 5);
    EXPECT_EQ(GetDigitCount(rig, part::LeftFingers), 5);
    // The three props are passed as prop1, 0 and 1, so the first and third exist.
    EXPECT_EQ(rig.propExists[0], 1);
    EXPECT_EQ(rig.propExists[1], 0);
    EXPECT_EQ(rig.propExists[2], 1);
    EXPECT_EQ(rig.props[0].second.posSpace, 2) << "in the right hand";
    EXPECT_EQ(rig.twistsOn, 1);
    EXPECT_EQ(master->NumTwistPoses(part::LeftArm), 6) << "by which its upper arms twist";
}

TEST_F(NewRig, KeepsTheFingersInMindThatItHasNoArmsFor) {
    const SkeletonRecord& rig = Make({.arms = 0});
    EXPECT_EQ(GetLinkCount(rig, part::LeftArm), 0);
    EXPECT_EQ(GetDigitCount(rig, part::LeftFingers), 0);
    // The five fingers asked for are remembered although there is no hand to carry them.
    EXPECT_EQ(rig.creationDigits[0], 5);
    EXPECT_EQ(structureParams.fingers, 5);
    EXPECT_EQ(rig.twistsOn, 0);
}

}  // namespace
