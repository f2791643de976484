// Figure files change a rig's figure, its nodes and what it does afterwards.
#include <map>

#include "kavel/engine/rig/adapt_locks.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/figure/link_counts.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/modes/figure_mode.h"
#include "platform/windows/runtime.h"
#include "tests/fixtures/gait_checks.h"
#include "tests/fixtures/rig_image.h"
#include "tests/fixtures/rig_test.h"
#include "tests/fixtures/seen_motion.h"

namespace {

using namespace kavel;

// Saves the figure of one rig, loads it into another of a different build and compares the two
// node by node. PlacesOf collects where the nodes are and ExpectSameFigure sets two such maps
// against each other. The figures are loaded while the rig is in figure mode, and several tests
// then leave that mode to see whether the new figure and the motion last. The tests write to the
// same path, so a model has to be saved before the rig loads.
class FigureFiles : public RigTest {
  protected:
    // All nodes, by part and link, from the floor where the rig stands.
    std::map<std::pair<int, int>, Point3> PlacesOf(KavMaster& rig) {
        std::map<std::pair<int, int>, Point3> places;
        // Places are taken from the pelvis, so rigs that stand apart can still be compared.
        const Point3 hips = rig.GetNode(part::Pelvis, 0)->WorldMatrix(0).Translation();
        ForEachLink(rig, [&](int part, int link) {
            // The footprints aren't part of the figure, and links without a node are passed over.
            INode* node = part == part::Footprints ? nullptr : rig.GetNode(part, link);
            if (node) places[{part, link}] = node->WorldMatrix(0).Translation() - hips;
        });
        return places;
    }
    void ExpectSameFigure(KavMaster& rig, KavMaster& wanted) {
        const auto found = PlacesOf(rig), expected = PlacesOf(wanted);
        // With equal sizes and every expected link found, neither rig can have a node that the
        // other lacks.
        ASSERT_EQ(found.size(), expected.size());
        for (const auto& [link, place] : expected) {
            ASSERT_TRUE(found.contains(link)) << link.first << " " << link.second;
            // The tolerance goes with the size: a rig 180 high may be off by less than 0.018.
            EXPECT_LT(Length(found.at(link) - place), 1e-4f * wanted.GetHeight())
                << link.first << " " << link.second;
        }
    }

    const std::string file = TemporaryFolder() + "/figure.fig";
};

TEST_F(FigureFiles, ReplaceTheFigureOfAnyOther) {
    const RigStructure BUILDS[] = {
        {.height = 150, .arms = 0, .toes = 1, .toeLinks = 1},
        {.height = 200, .spineLinks = 3, .legLinks = 4, .tailLinks = 5, .horseTwists = 2},
        {.neckLinks = 3,
         .ponytailLinks = {2, 3},
         .fingers = 3,
         .fingerLinks = 2,
         .props = {1, 0, 1},
         .forearmTwists = 3},
    };
    for (int i = 0; i < 3; ++i) {
        SCOPED_TRACE(i);
        // Build 0 takes the figure of 1, 1 that of 2, and 2 that of 0, so parts have to appear as
        // well as vanish.
        KavMaster &rig = MakeRig(BUILDS[i]), &model = MakeRig(BUILDS[(i + 1) % 3]);
        EnterFigureMode(model);
        ASSERT_TRUE(model.SaveFigFile(file.c_str()));
        EnterFigureMode(rig);
        // Set by hand, to see that loading leaves the lock as the user had it.
        adaptLocks[AdaptLockTurn] = 1;
        ExpectStepUndoable(rig, [&] { EXPECT_TRUE(rig.LoadFigFile(file.c_str(), true, false)); });
        EXPECT_EQ(adaptLocks[AdaptLockTurn], 1);
        ExpectSameFigure(rig, model);
        // The figure must also hold outside figure mode, where it was compared first.
        ExitFigureMode(rig, true);
        ExpectSameFigure(rig, model);
    }
}

TEST_F(FigureFiles, TellWhereNewPartsHang) {
    KavMaster &rig = MakeRig(), &model = MakeRig({.height = 1.8f});
    ASSERT_TRUE(model.SaveFigFile(file.c_str()));
    EnterFigureMode(rig);
    ASSERT_TRUE(rig.LoadFigFile(file.c_str(), true, false));
    EnterFigureMode(model);
    // Tail and ponytails are set to two links on both rigs after the load. They can only match if
    // the file also told the rig where these parts belong.
    for (KavMaster* master : {&rig, &model})
        for (int part : {part::Tail, part::Pony1, part::Pony2}) SetPartLinkCount(*master, part, 2, true);
    ExpectSameFigure(rig, model);
}

TEST_F(FigureFiles, LetTheRigWalkOnItsNewLegs) {
    for (const RigStructure& build :
         {RigStructure{.height = 120}, RigStructure{.height = 240, .legLinks = 4}}) {
        // A walking rig takes shorter legs first and then longer ones with four links; its
        // footsteps have to suit them afterwards.
        KavMaster &rig = MakeWalkingRig(), &model = MakeRig(build);
        ASSERT_TRUE(model.SaveFigFile(file.c_str()));
        EnterFigureMode(rig);
        ASSERT_TRUE(rig.LoadFigNoTwists(file.c_str(), false, false));
        ExitFigureMode(rig, true);
        EXPECT_NEAR(rig.GetHeight(), model.GetHeight(), 0.01f);
        ExpectSoundGait(*rig.records.record);
    }
    KavMaster &rig = MakeWalkingRig(), &model = MakeRig({.height = 120});
    rig.ConvertToFreeForm(false);
    // Recorded before the load, since the rig's motion changes with its figure.
    const SeenMotion wanted(rig);
    ASSERT_TRUE(model.SaveFigFile(file.c_str()));
    EnterFigureMode(rig);
    ASSERT_TRUE(rig.LoadFigFile(file.c_str(), true, false));
    ExitFigureMode(rig, true);
    // The rig shrinks from 180 to 120, so its motion is wanted at two thirds of the size.
    ExpectScaled(SeenMotion(rig), wanted, 120 / 180.f, 0.1f);
}

TEST_F(FigureFiles, BringTheirTwistsAlone) {
    // The model is only 90 high, so a rig that took more than the twists would give itself away by
    // its height.
    KavMaster &rig = MakeRig({.forearmTwists = 2}), &model = MakeRig({.height = 90, .forearmTwists = 2});
    model.SetTwistBias(part::LeftForearmTwist, 0.25f);
    ASSERT_TRUE(model.SaveFigFile(file.c_str()));
    EnterFigureMode(rig);
    const float height = rig.GetHeight();
    ASSERT_TRUE(rig.LoadFigJustTwists(file.c_str(), true, false));
    EXPECT_EQ(rig.GetHeight(), height);
    EXPECT_NEAR(rig.GetTwistBias(part::LeftForearmTwist), 0.25f, 1e-5f);
}

}  // namespace
