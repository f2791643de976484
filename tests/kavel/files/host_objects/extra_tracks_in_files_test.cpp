// The extra tracks of a rig go with its motion, too.
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/mixer/mixer.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/extra_tracks/sub_anims.h"
#include "platform/host/controllers/keyed_controllers.h"
#include "platform/host/edit/animate.h"
#include "platform/host/files/anim_files.h"
#include "platform/host/script/parser.h"
#include "platform/host/script/script_thread.h"
#include "tests/fixtures/rig_image.h"
#include "tests/fixtures/rig_test.h"
#include "tests/fixtures/seen_motion.h"
#include "tests/kavel/files/host_objects/host_objects.h"
#include "tests/kavel/files/whole_file.h"

namespace {

using namespace kavel;

// Follows extra tracks, which add to the motion of single links, through motion files. The first
// test moves a spine link with one, saves the rig, loads it elsewhere without objects and compares
// the link's places; then it switches the track off and saves again. The other two look at rigs of
// another size and at a rig that loads its own file. File, scene and time steps come from
// HostObjects. Places must be recorded before the scene is reset, as the old rig is gone
// afterwards.
TEST_F(HostObjects, LeaveExtraTracksToThemselves) {
    constexpr int SPINE_LINK = 1;
    KavMaster& actor = MakeMovingRig();
    // It is a pattern for the tracks of the rig and stays in the hands of the test, which frees it
    // at the end.
    const std::unique_ptr<Control> track(CreateInterpPosition());
    actor.CreatePosSubAnims(track.get(), false);
    {
        // Inside this scope a value that is set becomes a key. The braces end it before anything
        // is saved or loaded.
        const AnimateScope animate(true);
        Control* control = GetPartController(actor, part::Spine, SPINE_LINK);
        // The height of the offset also gives its time: 0 is set at tick 0 and 8 at tick 800.
        for (Point3 offset : {Point3(0, 0, 0), Point3(0, 3, 8)})
            static_cast<KavSlaveControl*>(control)->subAnims->positionTrack->SetValue(int(offset.z) * 100,
                                                                                      &offset);
    }
    AddBox("Hat", {0, 0, 200}, actor.GetNode(part::Head, 0));
    const auto look = [](KavMaster& rig) {
        std::vector<Matrix3> places;
        for (int t : kTimes) places.push_back(rig.GetNode(part::Spine, SPINE_LINK)->WorldMatrix(t));
        return places;
    };
    const std::vector<Matrix3> before = look(actor);
    ASSERT_TRUE(actor.SaveKavFile(file.c_str(), true, true, nullptr, nullptr));
    core->ResetScene();

    KavMaster& rig = MakeRig();
    // Counted after the rig was made, so that whatever the load adds to the scene shows up.
    const std::size_t nodes = SceneTree::Nodes().size();
    ExpectStepUndoable(rig, [&] {
        EXPECT_TRUE(rig.LoadStpFile(file.c_str(), true, true, false, false, false, false, false, false, false,
                                    true, nullptr, nullptr));
    });
    const std::vector<Matrix3> now = look(rig);
    for (std::size_t i = 0; i < now.size(); ++i)
        EXPECT_TRUE(now[i].Equals(before[i], 0.05f)) << "at " << kTimes[i];
    EXPECT_EQ(SceneTree::Nodes().size(), nodes) << "no hat, and no helper";

    // Nor do they count elsewhere when they are switched off here.
    GetPartController(rig, part::Spine, SPINE_LINK)->subAnims->SetPosSubAnimParam(false);
    // A second reference is needed, because without the extra track the link goes elsewhere than
    // before.
    const std::vector<Matrix3> alone = look(rig);
    ASSERT_TRUE(rig.SaveKavFile(file.c_str(), true, false, nullptr, nullptr));
    KavMaster& other = MakeRig();
    ASSERT_TRUE(other.LoadStpFile(file.c_str(), true, true, false, false, false, false, false, false, false,
                                  true, nullptr, nullptr));
    // The last of the times is compared, tick 1600, which lies beyond the last key of the extra
    // track.
    EXPECT_TRUE(look(other).back().Equals(alone.back(), 0.05f));
}

TEST_F(HostObjects, BringExtraPositionsInTheSizeOfTheRig) {
    KavMaster& actor = MakeMovingRig();
    const std::unique_ptr<Control> track(CreateInterpPosition());
    actor.CreatePosSubAnims(track.get(), false);
    // An offset at the hand on a free-form motion; it has to shrink with the rig below just as the
    // motion does.
    actor.SetPosSubAnim({10, 5, 30}, 0, actor.GetNode(part::RightArm, 3), false);
    ASSERT_TRUE(actor.SaveKavFile(file.c_str(), true, false, nullptr, nullptr));
    KavMaster& rig = MakeRig({.height = 18});
    ASSERT_TRUE(rig.LoadStpFile(file.c_str(), true, true, false, false, false, false, false, false, false,
                                true, nullptr, nullptr));
    // 18 is a tenth of 180, hence the factor. An offset taken over in its old size would be ten
    // times too large here.
    ExpectScaled(SeenMotion(rig), SeenMotion(actor), 0.1f, 0.01f);
}

TEST_F(HostObjects, LeaveExtraPositionsOutOfTheFigure) {
    run_script(("file = \"" + file + "\"").c_str());
    // The hat's position controller serves as the pattern here. The offset then moves the spine,
    // and the place it reaches is the reference.
    run_script(
        "rig = (kavel.createNew 180 0 [0, 0, 0]).controller\n"
        "hat = newBox [9, 9, 9]; attach hat (kavel.getNode rig #head)\n"
        "kavel.createPosSubAnims rig hat.controller[1] false\n"
        "kavel.setPosSubAnim rig [1, -4, 3] (kavel.getNode rig #spine) false");
    INode* spine = core->FindNode("Kavel01 Spine");
    const Point3 before = spine->WorldMatrix(0).Translation();
    // The rig loads its own file, with the offset still on it. If the offset went into the figure
    // as well, the spine would be moved twice.
    run_script(
        "kavel.saveKavFile rig file #saveTavoObjects #saveSubAnimControllers\n"
        "kavel.loadKavFile rig file #loadTavoObjects #loadSubAnimControllers");
    EXPECT_LT(Length(spine->WorldMatrix(0).Translation() - before), 0.01f);
}

}  // namespace
