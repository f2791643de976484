// Extra tracks change what the rig's own animation gives its nodes.
#include "kavel/plugin/extra_tracks/sub_anims.h"
#include <functional>

#include "kavel/engine/editing/footstep_update.h"
#include "kavel/plugin/controllers/part_controls.h"

#include "kavel/engine/rig/footprint_geometry.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/keying/chosen_com_tracks.h"
#include "kavel/plugin/keying/part_keying.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/modes/figure_mode.h"
#include "kavel/plugin/modes/mode_switches.h"
#include "kavel/plugin/modes/motion_modes.h"
#include "kavel/plugin/resources.h"
#include "kavel/plugin/transforms/held_keys.h"
#include "kavel/plugin/transforms/whole_rig_moves.h"
#include "kavel/ui/motion_conversions.h"
#include "platform/host/controllers/keyed_controllers.h"
#include "platform/host/controllers/list_controller.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/edit/hold.h"
#include "tests/fixtures/rig_image.h"
#include "tests/fixtures/rig_test.h"
#include "tests/fixtures/seen_motion.h"
#include "tests/kavel/plugin/extra_tracks/sub_anims.h"

namespace {

using namespace kavel;

// Sets values on extra tracks and reads from the nodes' world matrices how far the rig moved,
// turned or stretched. The tracks are created first, since a value needs a track to go into. It is
// then set through the rig's methods or straight on a part's list. Where a test sets evalValid to
// 0, the next reading poses the rig anew, which shows changes that come too late or are added
// twice. Other tests take the tracks through layers, files, figure mode, undo and the options
// dialog.
TEST_F(SubAnims, ResizeTheLimbsOfAllLayers) {
    rig.SetPlantedKey(0, rig.GetNode(part::LeftLeg, 2));
    rig.CreateScaleSubAnims(scale.get(), true);
    rig.SetScaleSubAnim(ScaleValue(Point3(1.2f, 1, 1)), 0, rig.GetNode(part::LeftLeg, 0));
    const Point3 knee = Place(part::LeftLeg, 1), foot = Place(part::LeftLeg, 2);
    rig.CreateLayer(1, "above");
    EXPECT_LT(Length(Place(part::LeftLeg, 1) - knee), 0.1f);
    EXPECT_LT(Length(Place(part::LeftLeg, 2) - foot), 0.1f);
}

TEST_F(SubAnims, BringAHandWhereItIsWantedOnATurnedRigInPlace) {
    // The rig faces elsewhere and is shown in place, so the scene's directions and its own differ
    // when the wanted place is turned into a track value.
    RotateWholeRig(rig, QFromAngAxis(1, Point3(0, 0, 1)));
    rig.EnterMode(ModeInPlace, 0);
    rig.CreatePosSubAnims(position.get(), true);
    const Point3 wanted = Place(part::RightArm, 3) + Point3(5, -3, 4);
    // With true as the last argument the point is a place in the world. With false, as in other
    // tests, it is an offset to what the rig's animation gives.
    rig.SetPosSubAnim(wanted, 0, rig.GetNode(part::RightArm, 3), true);
    EXPECT_LT(Length(Place(part::RightArm, 3) - wanted), 0.1f);
}

TEST_F(SubAnims, MoveAHandInTheScenesDirectionsWhenItsCartTurns) {
    INode* cart = AddBox("Cart", {0, 0, 0});
    cart->Attach(rig.GetNode(part::Horizontal, 0), true);
    rig.CreatePosSubAnims(position.get(), true);
    rig.SetPosSubAnim(Point3(5, -3, 4), 0, rig.GetNode(part::RightArm, 3), false);
    Place(part::RightArm, 3);  // it is posed before the cart turns
    // Nearly a quarter turn, so an offset that turned along with the cart would point somewhere
    // quite different.
    cart->SetWorldMatrix(0, RotateZMatrix(1.5f));
    const Point3 atOnce = Place(part::RightArm, 3);
    Place(part::RightArm, 3, 1600);  // and has to be posed anew after this
    EXPECT_LT(Length(Place(part::RightArm, 3) - atOnce), 0.01f);
}

// The motion goes to a file and back into the same rig, so callers compare the rig with what it
// did before. An ASSERT that fails in here ends this function, not the test that called it.
void SaveAndLoad(KavMaster& rig) {
    const std::string file = testing::TempDir() + "own.kav";
    ASSERT_TRUE(rig.SaveKavFile(file.c_str(), false, false, nullptr, nullptr));
    ASSERT_TRUE(rig.LoadStpFile(file.c_str(), true, false, false, false, false, false, false, false, false,
                                false, nullptr, nullptr));
}

TEST_F(SubAnims, BendAWalkAlikeFromFilesAndBelowLayers) {
    KavMaster& walker = MakeWalkingRig();
    walker.CreateRotSubAnims(rotation.get(), true);
    walker.SetRotSubAnim(QFromAngAxis(0.5f, Point3(0.6f, 0.8f, 0)), 0, walker.GetNode(part::Spine, 0), false);
    // The hand is planted while the spine is already bent, so the keys hold it where the bent body
    // put it.
    for (const int frame : {20, 30})
        walker.SetPlantedKey(frame * GetTicksPerFrame(), walker.GetNode(part::LeftArm, 3));
    const SeenMotion before(walker);
    SaveAndLoad(walker);
    // If loading solved the held hand without the bend, or took the bend into the keys and still
    // added the track, the motion would differ.
    ExpectScaled(SeenMotion(walker), before, 1, 0.1f);
    walker.CreateLayer(1, "above");
    // Compared with the motion from before the file, so what loading and the layer change together
    // has to stay within the limit.
    ExpectScaled(SeenMotion(walker), before, 1, 0.1f);
}

TEST_F(SubAnims, MoveHeldLegsAtOnceAndNotAtTheNextEdit) {
    KavMaster& walker = MakeWalkingRig();
    walker.CreatePosSubAnims(position.get(), false);
    // Nothing at 0 and (10, 0, 9) at 1600, so where the leg begins moves while its foot is held.
    for (int t : {0, 1600})
        walker.SetPosSubAnim(Point3(t ? 10 : 0, 0, t ? 9 : 0), t, walker.GetNode(part::LeftLeg, 0), false);
    // Sampled straight after the track was set. If the legs took the track in only when their keys
    // are solved, this motion would differ from the one below.
    const SeenMotion before(walker);
    UpdateAllIKObjectKeys(walker);  // as every edit of the body does
    ExpectScaled(SeenMotion(walker), before, 1, 0.01f);
}

// Farther away than an arm reaches.
TEST_F(SubAnims, LeaveHandsHeldInFiles) {
    rig.CreatePosSubAnims(position.get(), true);
    // An offset of 150 units, made of 90 along and 120 up.
    rig.SetPosSubAnim(Point3(90, 0, 120), 0, rig.GetNode(part::Spine, 0), false);
    rig.SetPlantedKey(0, rig.GetNode(part::LeftArm, 3));
    SaveAndLoad(rig);
    // The hold has to survive loading even though the arm can't reach that far.
    EXPECT_TRUE(rig.GetIKActive(0, part::LeftArm));
}

// The keys of a foot on the ground are solved for where its leg begins with the track, those of one in the
// air without.
TEST_F(SubAnims, MoveALegAsBeforeWhateverMakesItsKeysAnew) {
    const auto scaleFigure = [](KavMaster& walker, float ratio) {
        EnterFigureMode(walker);
        // The height is set inside figure mode, and leaving that mode is what brings the rig's
        // motion back at the new size.
        walker.SetHeight(ratio * walker.GetHeight(), 1);
        ExitFigureMode(walker, false);
    };
    const auto moveFootstep = [](KavMaster& walker, float way) {
        FootprintTrack& footsteps = walker.records.record->footsteps;
        footsteps.positions[4].x += way;
        // The order matters: the matrices are made from the positions and the motion from the
        // footsteps, so each step needs the one before. The rig is told last, when all of it fits
        // together.
        RebuildFootstepMatrices(footsteps);
        UpdateFootstepMotion(*walker.records.record, 4, 4);
        TellRigChanged(walker, RigChange::Motion);
    };
    // Each edit either comes back to where it began, as 1.1 and 1 / 1.1 do for the height, or
    // keeps the same motion in another form. The walk should look as before after any of them.
    const std::function<void(KavMaster&)> edits[] = {
        [](KavMaster& walker) { ConvertToFreeForm(walker); },
        [&](KavMaster& walker) { scaleFigure(walker, 1.1f), scaleFigure(walker, 1 / 1.1f); },
        [&](KavMaster& walker) { moveFootstep(walker, 5), moveFootstep(walker, -5); },
        [](KavMaster& walker) {
            const std::string file = testing::TempDir() + "segment.kav";
            ASSERT_TRUE(walker.SaveKavFileSegment(file.c_str(), 0, 60 * GetTicksPerFrame(), 1, false, false,
                                                  nullptr, nullptr));
            ASSERT_TRUE(walker.LoadStpFile(file.c_str(), true, false, false, false, false, false, false,
                                           false, false, false, nullptr, nullptr));
        },
    };
    for (const auto& edit : edits) {
        SCOPED_TRACE(&edit - edits);
        KavMaster& walker = MakeWalkingRig();
        walker.CreatePosSubAnims(position.get(), false);
        // The right leg begins about 19 units away from where the keys alone would have it.
        walker.SetPosSubAnim(Point3(7, -9, 15), 0, walker.GetNode(part::RightLeg, 0), false);
        const SeenMotion before(walker);
        edit(walker);
        // The limit leaves room for small changes from solving anew, but is far below the 19 units
        // by which the leg was moved.
        ExpectScaled(SeenMotion(walker), before, 1, 1.5f);
    }
}

TEST_F(SubAnims, AreThoseThatThePartHas) {
    struct Case {
        int part;
        std::vector<std::string> names;
    };
    // Names are compared as a list, so their order is checked along with their number.
    const Case CASES[] = {{part::Turn, {"Rotation"}},
                          {part::Horizontal, {"Position"}},
                          {part::Vertical, {}},
                          {part::Spine, {"Scale", "Rotation", "Position"}}};
    for (const Case& expected : CASES) {
        KavelSubAnims& tracks = TracksOf(expected.part);
        std::vector<std::string> names;
        for (int i = 0; i < tracks.NumSubs(); ++i) {
            // An index below NumSubs has to lead to a track, since the host asks for them by
            // number.
            EXPECT_NE(tracks.SubAnim(i), nullptr);
            names.push_back(tracks.SubAnimName(i).Data());
        }
        EXPECT_EQ(names, expected.names) << expected.part;
    }
}

// A position track that counts the pages it has open.
struct TrackWithPage : Control {
    // The count belongs to the test and is kept by reference, so it has to outlive this track.
    explicit TrackWithPage(int& open) : open(open) {}
    unsigned SuperClassID() override { return SUPER_CLASS_POSITION; }
    Class_ID ClassID() override { return Class_ID(0x1234, 1); }
    void GetClassName(CStr& name) override { name = "Track with page"; }
    int NumRefs() override { return 0; }
    // Opening and closing have to come in pairs. A page closed twice would take the count below 0,
    // one left open would keep it above.
    void BeginEditParams(IObjParam*, unsigned, Animatable*) override { ++open; }
    void EndEditParams(IObjParam*, unsigned, Animatable*) override { --open; }
    int& open;
};

TEST_F(SubAnims, ShowTheirPagesWhileTheirNodeIsSelected) {
    int open = 0;
    Control& list = *TracksOf(part::Spine).positionTrack;
    // The list takes the track in its last slot, behind the entries that it has.
    list.AssignController(new TrackWithPage(open), list.NumSubs() - 1);
    constexpr int MOTION_TASK = 4;
    HostUser::ShowTask(MOTION_TASK);
    // The motion task is shown and the tracks' pages are switched on, but without a selected node
    // no page opens yet.
    rig.SetManipSubAnims(true);
    EXPECT_EQ(open, 0) << "nothing is selected";
    core->Select(rig.GetNode(part::Spine, 0));
    EXPECT_EQ(open, 1);
    core->ClearSelection();
    EXPECT_EQ(open, 0);
    rig.SetManipSubAnims(false);
}

TEST_F(SubAnims, StretchLinksOverTime) {
    rig.CreateScaleSubAnims(scale.get(), false);
    // Measured before the tracks have values, so the lengths below are compared with the figure's
    // own.
    const Point3 hip = Place(part::LeftLeg, 0), knee = Place(part::LeftLeg, 1);
    const Matrix3 still = rig.GetNode(part::RightLeg, 1)->WorldMatrix(0);
    const float size = rig.GetKavelScale(0, rig.GetNode(part::LeftLeg, 0)).s.x;
    for (int t : {0, 1600}) {
        // The link is as long as ever at 0 and twice as long at 1600.
        rig.SetScaleSubAnim(ScaleValue(Point3(t ? 2 : 1, 1, 1)), t, rig.GetNode(part::LeftLeg, 0));
    }
    // Asked from the last time to the first, so a scale left over from a later time would show.
    for (int t : {1600, 800, 0}) {
        // At 800 this is 1.5: a thigh 40 units long would have to measure 60.
        const float stretch = 1 + t / 1600.0f;
        EXPECT_NEAR(rig.GetKavelScale(t, rig.GetNode(part::LeftLeg, 0)).s.x, size * stretch, 0.01f) << t;
        EXPECT_NEAR(Length(Place(part::LeftLeg, 1, t) - hip), Length(knee - hip) * stretch, 0.01f) << t;
        // The object on the node shows it, the nodes below don't inherit it.
        EXPECT_NEAR(Length(rig.GetNode(part::LeftLeg, 0)->WorldMatrix(t).Row(0)), stretch, 0.001f) << t;
        EXPECT_NEAR(Length(rig.GetNode(part::LeftLeg, 1)->WorldMatrix(t).Row(0)), 1, 0.001f) << t;
    }
    // The other leg shares the figure but not the track.
    EXPECT_TRUE(rig.GetNode(part::RightLeg, 1)->WorldMatrix(1600).Equals(still, 0.001f));

    // Switching the tracks off has to count at once, and at 1600, where the stretch was greatest.
    TracksOf(part::LeftLeg).SetScaleSubAnimParam(false);
    EXPECT_NEAR(Length(Place(part::LeftLeg, 1, 1600) - hip), Length(knee - hip), 0.01f) << "switched off";
}

TEST_F(SubAnims, MoveWhereALimbBegins) {
    rig.CreatePosSubAnims(position.get(), false);
    const Point3 hip = Place(part::LeftLeg, 0), other = Place(part::RightLeg, 0);
    rig.SetPosSubAnim(Point3(0, 5, 0), 0, rig.GetNode(part::LeftLeg, 0), false);
    // Only the left leg moves, as the track sits where that limb begins and not in the pelvis
    // above it.
    EXPECT_NEAR(Length(Place(part::LeftLeg, 0) - hip), 5, 0.01f);
    EXPECT_NEAR(Length(Place(part::RightLeg, 0) - other), 0, 0.01f);
    rig.SetPosSubAnim(Point3(9, 9, 9), 0, rig.GetNode(part::Horizontal, 0), false);
    EXPECT_NEAR(Length(Place(part::RightLeg, 0) - other), 0, 0.01f) << "the centre of mass has none to set";

    // No key holds where a limb begins: the track can't be collapsed.
    rig.SetPosSubAnim(Point3(0, 15, 0), 1600, rig.GetNode(part::LeftLeg, 0), false);
    rig.CollapseAllPosSubAnims(true, false);
    // Halfway between 5 at 0 and 15 at 1600 the track gives 10. The offset is still there in full
    // after the collapse, neither lost nor doubled.
    EXPECT_NEAR(Length(Place(part::LeftLeg, 0, 800) - hip), 10, 0.01f);
    TracksOf(part::LeftLeg).SetPosSubAnimParam(false);
    for (int t : {0, 800}) EXPECT_NEAR(Length(Place(part::LeftLeg, 0, t) - hip), 0, 0.01f) << "switched off";
}

TEST_F(SubAnims, MoveNodesAsFarInProportionOnAFigureThatWasResized) {
    rig.CreatePosSubAnims(position.get(), false);
    rig.SetPosSubAnim(Point3(0, 0, 10), 0, rig.GetNode(part::RightArm, 3), false);
    // Measures what the track adds by itself: it reads the place with the track, switches it off,
    // reads again and switches it back on. The size of the figure and the pose drop out.
    const auto way = [&] {
        const Point3 moved = Place(part::RightArm, 3);
        TracksOf(part::RightArm, 3).SetPosSubAnimParam(false);
        const float length = Length(moved - Place(part::RightArm, 3));
        TracksOf(part::RightArm, 3).SetPosSubAnimParam(true);
        return length;
    };
    EXPECT_NEAR(way(), 10, 0.01f);
    // The edit is in effect again when this returns, which the measurement below relies on.
    ExpectUndoable(rig, [&] {
        EnterFigureMode(rig);
        rig.SetHeight(rig.GetHeight() / 2, 1);
        ExitFigureMode(rig, true);
    });
    // Half the height gives half the way: 10 * 1/2 = 5.
    EXPECT_NEAR(way(), 5, 0.01f);
}

TEST_F(SubAnims, ScaleAnEditedPoseAsItsOwnTimeDoes) {
    rig.CreateScaleSubAnims(scale.get(), false);
    INode* hand = rig.GetNode(part::LeftArm, 3);
    // The scale is 1.1 at 0 and 2 at 1600, so the two times can't be mistaken for one another.
    for (int t : {0, 1600}) rig.SetScaleSubAnim(ScaleValue(Point3(t ? 2 : 1.1f, 1, 1)), t, hand);
    ASSERT_TRUE(HostUser::Click(rig.GetNode(part::Spine, 1)));
    HostUser::Drag(Interface::TOOL_ROTATE, {Point3(0, 0.4f, 0)});  // without a key
    const Matrix3 before = hand->WorldMatrix(0);
    // Poses the rig at another time in between. The edited pose has no key to be made from again,
    // so coming back must give it the scale of time 0, not the one used here.
    hand->WorldMatrix(1600);
    EXPECT_TRUE(hand->WorldMatrix(0).Equals(before, 1e-4f));
}

TEST_F(SubAnims, MoveALinkOnceThatTurnsToo) {
    EnterFigureMode(rig);
    // The extra chain has to exist before the tracks are created, so that its links get some too.
    ASSERT_TRUE(rig.CreateXtra(2, "Wing"));
    ExitFigureMode(rig, false);
    rig.CreatePosSubAnims(position.get(), false);
    rig.CreateRotSubAnims(rotation.get(), false);
    for (int part : {int(part::LeftLeg), int(part::LeftArm), int(part::Spine), XtraIndexToId(0)}) {
        SCOPED_TRACE(part);
        INode* node = rig.GetNode(part, 0);
        const Point3 before = Place(part, 0);
        rig.SetPosSubAnim(Point3(1, 4, 2), 0, node, false);
        rig.evaluation.evalValid = 0;
        const Point3 moved = Place(part, 0);
        // Makes sure that the track moves the node at all, as the checks below would pass on one
        // that stands still.
        EXPECT_GT(Length(moved - before), 1);
        rig.SetRotSubAnim(QFromAngAxis(0.1f, Point3(0, 0, 1)), 0, node, false);
        rig.evaluation.evalValid = 0;
        // A link turns about its own origin, so the turn must leave its place alone. If the offset
        // were added again along with the turn, it would show here.
        EXPECT_NEAR(Length(Place(part, 0) - moved), 0, 0.01f);
        const Quat turned(node->WorldMatrix(0));
        // Now the move is taken away and the turn stays, which shows that neither depends on the
        // other.
        rig.SetPosSubAnim(Point3(0, 0, 0), 0, node, false);
        rig.evaluation.evalValid = 0;
        float angle = 0;
        Point3 axis;
        AngAxisFromQ(Quat(node->WorldMatrix(0)) * Inverse(turned), angle, axis);
        // Two quaternions of opposite sign give angles at both ends of the circle. One of 6.28
        // means a turn of about 0.003, so the shorter way round is taken.
        EXPECT_NEAR(std::min(angle, 6.2831853f - angle), 0, 0.01f) << "turned by the move";
        // Back to no turn, so the next part starts on a rig that this one doesn't bend.
        rig.SetRotSubAnim(Quat(), 0, node, false);
        rig.evaluation.evalValid = 0;
    }
}

TEST_F(SubAnims, TurnLinksWithAllThatHangsFromThem) {
    rig.CreateRotSubAnims(rotation.get(), false);
    struct Case {
        int part, link, below;
    };
    for (Case turned : {Case{part::LeftArm, 1, 2}, Case{part::RightArm, 1, 2}, Case{part::LeftLeg, 0, 1},
                        Case{part::Spine, 1, 2}}) {
        SCOPED_TRACE(turned.part);
        INode* node = rig.GetNode(turned.part, turned.link);
        INode* below = rig.GetNode(turned.part, turned.below);
        const Matrix3 before = node->WorldMatrix(0), end = below->WorldMatrix(0);
        const Quat turn = QFromAngAxis(0.3f, Point3(0, 0, 1));
        rig.SetRotSubAnim(turn, 0, node, false);
        // The second round poses the rig again from the same keys. If the first had left its turn
        // in them, the angle would be 0.6 instead of 0.3.
        for (int again : {1, 2}) {
            rig.evaluation.evalValid = 0;  // adds nothing twice
            const Matrix3 now = node->WorldMatrix(0);
            float angle = 0;
            Point3 axis;
            AngAxisFromQ(Quat(now) * Inverse(Quat(before)), angle, axis);
            EXPECT_NEAR(std::min(angle, 6.2831853f - angle), 0.3f, 0.01f) << "asked " << again;
            EXPECT_NEAR(Length(now.Translation() - before.Translation()), 0, 0.05f);
            // The inverse of the old matrix gives the lower node's place as seen from the turned
            // link, and the new matrix brings it back into the world. The lower node has to be
            // there, carried along stiffly.
            const Point3 carried = end.Translation() * Inverse(before) * now;
            EXPECT_NEAR(Length(below->WorldMatrix(0).Translation() - carried), 0, 0.05f);
        }
        rig.SetRotSubAnim(Quat(), 0, node, false);
        rig.evaluation.evalValid = 0;
        // With the turn gone the old pose must return, so nothing of it may have stayed in the
        // rig.
        EXPECT_TRUE(node->WorldMatrix(0).Equals(before, 0.01f));
    }
}

TEST_F(SubAnims, CountAsSoonAsTheyHaveEntries) {
    INode* node = rig.GetNode(part::Spine, 1);
    const Matrix3 plain = node->WorldMatrix(0);  // the tracks are known to be empty
    // Poses the rig anew on each call, so the answer depends on what the tracks hold now and not
    // on the last pose.
    const auto isTurned = [&] {
        rig.evaluation.evalValid = 0;
        return !node->WorldMatrix(0).Equals(plain, 0.01f);
    };
    const auto makeTurn = [] {
        Control* entry = CreateInterpRotation();
        Quat turn = QFromAngAxis(0.3f, Point3(0, 0, 1));
        entry->SetValue(0, &turn);
        return entry;
    };
    KavelSubAnims& tracks = TracksOf(part::Spine, 1);
    theHold.Begin();
    // The entry goes straight into the list, past the rig's methods, so the rig has to notice by
    // itself that the track is no longer empty.
    tracks.rotationTrack->ReplaceReference(0, makeTurn());
    theHold.Accept("entry");
    EXPECT_TRUE(isTurned());
    theHold.Undo();
    // The rig has to notice on undo and redo too. An answer kept from the step before would be
    // wrong each time.
    EXPECT_FALSE(isTurned());
    theHold.Redo();
    EXPECT_TRUE(isTurned());
    theHold.Undo();
    EXPECT_FALSE(isTurned());

    Control* other = CreateRotationList();
    // Filled before the rig has it: a list that belongs to no part changes nothing.
    other->ReplaceReference(0, makeTurn());
    EXPECT_FALSE(isTurned());
    tracks.ReplaceReference(2, other);
    // The new list had its entry before it came here, so putting it in place has to be enough to
    // make it count.
    EXPECT_TRUE(isTurned());
}

TEST_F(SubAnims, BringANodeToAPlaceInTheWorld) {
    rig.CreateRotSubAnims(rotation.get(), false);
    rig.CreatePosSubAnims(position.get(), false);
    struct Link {
        int part, link;
    };
    INode* cart = AddBox("Cart", {10, 0, 0});
    // The rig hangs from a cart that is moved and turned, so places in the world differ from those
    // seen from what it hangs on.
    cart->SetWorldMatrix(0, RotateZMatrix(0.7f));
    cart->Attach(rig.GetNode(part::Horizontal, 0), false);
    for (Link moved :
         {Link{part::RightArm, 1}, Link{part::LeftArm, 3}, Link{part::RightLeg, 0}, Link{part::LeftLeg, 2},
          Link{part::Spine, 2}, Link{part::Head, 0}, Link{part::Pelvis, 0}, Link{part::LeftFingers, 3}}) {
        INode* node = rig.GetNode(moved.part, moved.link);
        // The goal is 0.2 radians away from the present turn, about a slanted axis, so a mistake
        // about the order of turns can't hide.
        const Quat goal = Quat(node->WorldMatrix(0)) * QFromAngAxis(0.2f, Normalize(Point3(1, 2, -3)));
        rig.SetRotSubAnim(goal, 0, node, true);
        rig.evaluation.evalValid = 0;
        const Matrix3 turned(goal);
        Matrix3 now = node->WorldMatrix(0);
        // The goal is a turn alone, so the place is taken out before the matrices are compared.
        now.ClearTranslation();
        EXPECT_TRUE(now.Equals(turned, 0.01f)) << moved.part << " " << moved.link;
    }
    for (Link moved : {Link{part::LeftArm, 3}, Link{part::LeftArm, 0}, Link{part::RightArm, 0},
                       Link{part::RightLeg, 0}, Link{part::Spine, 0}, Link{part::Neck, 0}}) {
        // The turns set above are still in effect, so the places have to be reached with the links
        // turned.
        const Point3 place = Place(moved.part, moved.link) + Point3(-3, 2, 1);
        rig.SetPosSubAnim(place, 0, rig.GetNode(moved.part, moved.link), true);
        EXPECT_NEAR(Length(Place(moved.part, moved.link) - place), 0, 0.05f)
            << moved.part << " " << moved.link;
    }
}

TEST_F(SubAnims, LeaveTheRigInItsPlaceInMoveAllMode) {
    rig.CreatePosSubAnims(position.get(), false);
    Point3 offset(0, 0, 10);
    // Set on the track itself, so no method of the rig has worked on its pose since.
    GetPartController(rig, part::Head, 0)->subAnims->positionTrack->SetValue(0, &offset);
    const Point3 centre = Place(part::Horizontal, 0);
    rig.EnterMode(ModeMoveAll, 0);
    // Goes back and forth between two frames and poses the head each time. An offset of 10 that
    // got into the rig's place would move the centre with every round.
    for (int frame : {1, 0, 1}) {
        EXPECT_NEAR(Length(Place(part::Horizontal, 0, frame * GetTicksPerFrame()) - centre), 0, 0.01f);
        Place(part::Head, 0, frame * GetTicksPerFrame());
    }
}

TEST_F(SubAnims, MoveTheCentreOfMass) {
    auto* control = GetPartController(rig, part::Horizontal, 0);
    rig.CreatePosSubAnims(position.get(), false);
    const Point3 centre = Place(part::Horizontal, 0), head = Place(part::Head, 0);
    Point3 offset(7, -3, 4);
    // SetPosSubAnim doesn't move the centre of mass, so the value goes straight to the track.
    control->subAnims->positionTrack->SetValue(0, &offset);
    // Posing the rig may not disturb which tracks the user has chosen, so a choice is made here
    // and looked up again at the end.
    comTrackSelection.trackMask = COMTurn;
    for (int again : {1, 2}) {
        rig.evaluation.evalValid = 0;
        EXPECT_NEAR(Length(Place(part::Horizontal, 0) - centre - offset), 0, 0.05f) << "asked " << again;
        // The head follows by the same offset, as the whole body hangs from the centre of mass.
        EXPECT_NEAR(Length(Place(part::Head, 0) - head - offset), 0, 0.05f);
    }
    EXPECT_EQ(comTrackSelection.trackMask, COMTurn);  // as the user chose
}

// They neither sink into the ground nor jump where they lift off.
TEST_F(SubAnims, LeaveFeetOnTheirWayWhileTheyLowerTheBody) {
    KavMaster& walker = MakeWalkingRig(6);
    const auto places = [&walker](int part, int link) {
        std::vector<Point3> found;
        // Eighty samples, from 0 to 12640, so feet are seen on the ground, lifting off and in the
        // air.
        for (int t = 0; t < 12800; t += 160)
            found.push_back(walker.GetNode(part, link)->WorldMatrix(t).Translation());
        return found;
    };
    const std::vector<Point3> body = places(part::Horizontal, 0), left = places(part::LeftLeg, 2),
                              right = places(part::RightLeg, 2);
    auto* control = GetPartController(walker, part::Horizontal, 0);
    walker.CreatePosSubAnims(position.get(), false);
    Point3 offset(0, 0, -8);
    control->subAnims->positionTrack->SetValue(0, &offset);
    walker.evaluation.evalValid = 0;
    const auto farthest = [&](int part, int link, const std::vector<Point3>& before, const Point3& by) {
        const std::vector<Point3> now = places(part, link);
        float most = 0;
        // The way that is expected is taken off first. What is left is the error, 0 for a foot
        // that stays and for a body that sinks by just 8.
        for (size_t i = 0; i < now.size(); ++i) most = std::max(most, Length(now[i] - before[i] - by));
        return most;
    };
    // The body has to sink by the whole offset, or the feet would stay in place for the wrong
    // reason.
    EXPECT_LT(farthest(part::Horizontal, 0, body, offset), 0.1f);
    const auto expectFeetAsBefore = [&](float tolerance) {
        EXPECT_LT(farthest(part::LeftLeg, 2, left, Point3(0, 0, 0)), tolerance);
        EXPECT_LT(farthest(part::RightLeg, 2, right, Point3(0, 0, 0)), tolerance);
    };
    expectFeetAsBefore(0.1f);
    // Keys know nothing of that.
    for (int part : {part::Horizontal, part::LeftLeg, part::RightLeg}) {
        SCOPED_TRACE(part);
        core->SetTime(38 * 160);
        // The new key is made from the lowered rig but may not hold the lowering, since the track
        // would then add it a second time.
        SetPartKeyNow(walker, {.part = part, .link = part == part::Horizontal ? 0 : 2});
        // The limit stays far below the 8 units that the body sinks, so feet that went down with
        // it would still be noticed.
        expectFeetAsBefore(1.5f);  // a new key bends its swing a little
    }
}

// A mix without tracks leaves the rig as it stands.
TEST_F(SubAnims, MoveTheCentreOfMassOfAMixOnce) {
    auto* control = GetPartController(rig, part::Horizontal, 0);
    rig.CreatePosSubAnims(position.get(), false);
    const Point3 centre = Place(part::Horizontal, 0);
    Point3 offset(7, -3, 4);
    control->subAnims->positionTrack->SetValue(0, &offset);
    EnterMixerMode(rig, false);
    // Comes back to 0 at the end. If posing the mix left the offset in the rig, later rounds would
    // be off by another one.
    for (int t : {0, 800, 1600, 0})
        EXPECT_NEAR(Length(Place(part::Horizontal, 0, t) - centre - offset), 0, 0.05f) << t;
}

TEST_F(SubAnims, ShowTheirOptions) {
    KavelSubAnims& tracks = TracksOf(part::Horizontal);
    // Starts from a known state, so pressing the box has to switch it on.
    tracks.SetKeepParam(false);
    // This sets up what happens in the dialog, which EditTrackParams opens further down. The
    // presses therefore run during that call.
    User::InDialog(extra_tracks_dialog::Dialog, [&](HWND dialog) {
        EXPECT_FALSE(User::Press(dialog, extra_tracks_dialog::RotationCounts))
            << "the horizontal track has no rotation";
        EXPECT_FALSE(User::Press(dialog, extra_tracks_dialog::CollapseRotationToo));
        EXPECT_TRUE(User::Press(dialog, extra_tracks_dialog::KeepKeys));
        EXPECT_TRUE(tracks.GetKeepParam()) << "counts at once";
        // The change is a step of its own that can be undone while the dialog is still open.
        theHold.Undo();
        EXPECT_FALSE(tracks.GetKeepParam());
        theHold.Redo();
        EXPECT_TRUE(User::Press(dialog, 1));
    });
    tracks.EditTrackParams(0, nullptr, "", nullptr, core, 0);
    const size_t shown = User::log.size();
    // The dialog is the one entry in the log, so this also shows that it was opened.
    EXPECT_EQ(shown, 1u);
    TracksOf(part::Vertical).EditTrackParams(0, nullptr, "", nullptr, core, 0);
    EXPECT_EQ(User::log.size(), shown) << "the vertical track has no extra tracks";
}

TEST_F(SubAnims, AreAddedOnceWhereAKindIsMissing) {
    rig.CreatePosSubAnims(position.get(), true);
    rig.CreatePosSubAnims(position.get(), true);
    // Two of the list's subs aren't entries, so they are taken off.
    const auto count = [&] { return TracksOf(part::Head).positionTrack->NumSubs() - 2; };
    // With true a track is added just where none of its kind is there yet, so the second call does
    // nothing.
    EXPECT_EQ(count(), 1);
    rig.CreatePosSubAnims(position.get(), false);
    // With false another one is added even though the list has one of this kind.
    EXPECT_EQ(count(), 2);
    rig.CreatePosSubAnims(scale.get(), false);
    // A scale controller doesn't fit into a position list and is left out.
    EXPECT_EQ(count(), 2);
}

}  // namespace
