// What a rig holds in a segment of its motion.
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "platform/host/edit/animate.h"
#include "platform/host/files/anim_files.h"
#include "platform/windows/runtime.h"
#include "tests/fixtures/figure.h"
#include "tests/fixtures/rig_test.h"
#include "tests/kavel/files/host_objects/host_objects.h"
#include "tests/kavel/files/whole_file.h"

namespace {

using namespace kavel;

// Each box is measured against the rig's Horizontal node, first in the actor's scene and then in
// an emptied one, where the boxes can only have come from the file. START becomes time 0 there, so
// what was seen at 760 has to turn up at 280.
TEST_F(HostObjects, OfASegmentBeginWithIt) {
    constexpr int START = 480, END = 1600, STEP = 280;
    const char* const names[] = {"Staff", "Gem", "Lamp", "Cart"};
    const auto look = [&](KavMaster& rig, int start) {
        std::vector<Matrix3> places;
        // This gives five times, 480 to 1600 or 0 to 1120, and so 5 * 4 = 20 matrices, with the
        // four names together for each time.
        for (int t = start; t <= start + END - START; t += STEP)
            for (const char* name : names)
                places.push_back(core->FindNode(name)->WorldMatrix(t) *
                                 Inverse(rig.GetNode(part::Horizontal, 0)->WorldMatrix(t)));
        return places;
    };
    for (const int keyPerFrame : {0, 1}) {
        KavMaster& actor = MakeActor();
        // Taken before the reset, because look finds the boxes by name in whatever scene is open.
        const std::vector<Matrix3> places = look(actor, START);
        ASSERT_TRUE(
            actor.SaveKavFileSegment(file.c_str(), START, END, keyPerFrame, false, true, nullptr, nullptr));
        core->ResetScene();
        KavMaster& rig = MakeRig();
        ASSERT_TRUE(Load(rig));
        const std::vector<Matrix3> now = look(rig, 0);
        // Entry 9 is names[1], the Gem, at 280 * 2 = 560 of the loaded motion.
        for (std::size_t i = 0; i < now.size(); ++i)
            EXPECT_TRUE(now[i].Equals(places[i], 0.3f))
                << names[i % 4] << " at " << STEP * (i / 4) << ", keys in every frame " << keyPerFrame;
        // The next pass makes boxes with the same names, and FindNode is given nothing but a name.
        core->ResetScene();
    }
}

// The cart carries the rig along while the post stands still, so the right hand keeps its distance
// from the post only if it is held there.
TEST_F(HostObjects, AreStillHeldWhereASegmentBegins) {
    constexpr int START = 400, END = 1600;
    KavMaster& actor = MakeStandingRig();
    INode* cart = AddBox("Cart", {0, 0, 0});
    cart->Attach(actor.GetNode(part::Horizontal, 0), true);
    actor.GetNode(part::RightArm, 0)->Controller()->ReplaceReference(1, AddBox("Post", {40, -20, 100}));
    UpdateIKObjectMatrices(actor, 0);
    HoldEnd(*actor.records.record, part::RightArm);
    // START, at 400, lies between these two keys, so the segment begins where none was set.
    for (int time : {0, END}) KeyAllParts(*actor.records.record, time);
    actor.evaluation.evalValid = 0;
    {
        const AnimateScope animate(true);
        cart->Move(0, Matrix3(), {0, 0, 0});
        cart->Move(END, Matrix3(), {16, 12, 0});
    }
    // From the post to the hand. A difference can be compared between scenes wherever the rig
    // stands.
    const auto reach = [this](KavMaster& rig, int t) {
        return rig.GetNode(part::RightArm, 3)->WorldMatrix(t).Translation() -
               core->FindNode("Post")->WorldMatrix(t).Translation();
    };
    const Point3 before = reach(actor, START);
    reach(actor, END);  // the rig is posed elsewhere when it is saved
    const std::string everyFrame = TemporaryFolder() + "/every_frame.kav";
    ASSERT_TRUE(actor.SaveKavFileSegment(file.c_str(), START, END, 0, false, true, nullptr, nullptr));
    ASSERT_TRUE(actor.SaveKavFileSegment(everyFrame.c_str(), START, END, 1, false, true, nullptr, nullptr));
    // The braces hold copies of both names, so the loop can set file, which Load reads, without
    // changing what comes next.
    for (const std::string& saved : {file, everyFrame}) {
        file = saved;
        core->ResetScene();
        KavMaster& rig = MakeRig();
        ASSERT_TRUE(Load(rig));
        EXPECT_LT(Length(reach(rig, 0) - before), 0.1f) << saved;
    }
}

// What a hand holds is elsewhere when a segment begins earlier. No key of it draws the hand there.
TEST_F(HostObjects, LeaveHandsAloneInASegmentOfTheirOwnRig) {
    // The segment begins three frames before the first planted key, which comes to lie at 960 -
    // 480 = 480 once loaded.
    constexpr int START = 480, HELD = 960, END = 1600, FRAME = 160;
    KavMaster& actor = MakeStandingRig();
    INode* const tray = AddBox("Tray", {30, 20, 110});
    core->Select(actor.GetNode(part::LeftArm, 3));
    actor.SetOsObject(tray);
    HoldEnd(*actor.records.record, part::LeftArm);
    KeyAllParts(*actor.records.record, 0);
    {
        const AnimateScope animate(true);
        // The tray goes down by 3 at 0, up by 3 at 160, down again at 320 and so on, so a hand
        // drawn to it at a wrong time shows.
        for (int t = 0; t <= END; t += FRAME) tray->Move(t, Matrix3(), {0.5f, 0, t % 320 ? 3.0f : -3.0f});
    }
    for (int t : {HELD, END}) actor.SetPlantedKey(t, actor.GetNode(part::LeftArm, 3));
    const auto handAt = [&](int t) { return actor.GetNode(part::LeftArm, 3)->WorldMatrix(t).Translation(); };
    std::vector<Point3> places;
    // Eight places, noted now because the file is loaded onto this same rig and replaces its
    // motion.
    for (int t = START; t <= END; t += FRAME) places.push_back(handAt(t));
    ASSERT_TRUE(actor.SaveKavFileSegment(file.c_str(), START, END, 0, false, false, nullptr, nullptr));
    ASSERT_TRUE(actor.LoadStpFile(file.c_str(), true, true, false, false, false, false, false, false, false,
                                  false, nullptr, nullptr));
    // places[3] was seen at 960 and is expected at 480, though the tray is still in the scene with
    // its own motion.
    for (std::size_t i = 0; i < places.size(); ++i)
        EXPECT_LT(Length(handAt(int(i) * FRAME) - places[i]), 0.5f) << "frame " << i;
}

}  // namespace
