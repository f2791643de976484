// Scenes with rigs come back as they were saved.
#include <algorithm>
#include <random>
#include <utility>
#include <vector>

#include "kavel/engine/gait/footstep_generation.h"
#include "kavel/engine/keying/key_setting.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/files/motions/motion_saving.h"
#include "kavel/footsteps/creation_settings.h"
#include "kavel/footsteps/footstep_copy.h"
#include "kavel/mixer/mixer.h"
#include "kavel/plugin/master/node_tables.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/modes/buffer_mode.h"
#include "kavel/plugin/modes/figure_mode.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "kavel/plugin/transforms/whole_rig_moves.h"
#include "platform/host/controllers/control.h"
#include "platform/host/edit/animate.h"
#include "platform/host/files/scene_stream.h"
#include "tests/fixtures/damage.h"
#include "tests/fixtures/figure.h"
#include "tests/fixtures/gait_checks.h"
#include "tests/fixtures/gaits.h"
#include "tests/fixtures/rig_image.h"
#include "tests/kavel/plugin/master/rig_scene.h"

namespace kavel {
namespace {

// MakeRichRig gives a rig that uses most of what a scene has to store, and ExpectToComeBack sends
// whatever is in the scene through a file three times. Tests that need a finer look save and open
// by themselves and compare places, images or settings.
class SavedRigs : public RigScene {
  protected:
    // With every kind of part. A hand holds on to a moving box, the head looks at it and nods in a layer of
    // its own, and a link of the spine has a key for itself.
    KavMaster& MakeRichRig() {
        KavMaster& rig = MakeMovingRig({.neckLinks = 2,
                                        .legLinks = 4,
                                        .tailLinks = 3,
                                        .ponytailLinks = {2, 1},
                                        .fingerLinks = 2,
                                        .props = {1, 1},
                                        .forearmTwists = 2});
        SkeletonRecord& record = *rig.records.record;
        // The Xtra is added in figure mode, which is left again before any key is set.
        EnterFigureMode(rig);
        EXPECT_TRUE(rig.CreateXtra(3, "Antenna"));
        ExitFigureMode(rig, true);
        // The box starts where the hand is at time 0, so taking hold of it there asks for no jump.
        INode* box = AddBox("Box", rig.GetNode(part::LeftArm, 3)->WorldMatrix(0).Translation());
        for (int part : {part::LeftArm, part::Head})
            rig.GetNode(part, 0)->Controller()->ReplaceReference(1, box);
        // The order matters: the places of the followed objects, then the posture, then the links
        // from it, and only then the hold, which is taken from the posture as it stands. The keys
        // at time 0 come last and store the result.
        UpdateIKObjectMatrices(rig, 0);
        EvaluatePosture(record, 0);
        RunForwardKinematics(record, true);
        HoldEnd(record, part::LeftArm);
        KeyAllParts(record, 0);
        {
            // Within this block the animate button is on, so the move becomes motion of the box
            // instead of shifting it for all times.
            AnimateScope animate(true);
            box->Move(TicksPerSecond, Matrix3(), Point3(5, 3, -4));
        }
        // Separate tracks come first, as the bit in the next call picks the track of link 1 alone.
        rig.SetSeparateTracks(part::Spine, 1);
        SetPartKeyAtTime(record, part::Spine, TicksPerSecond / 2, SetKeyAndUpdate, LinkTrackBit(1));
        // The keys were set on the record and not through the rig, so its evaluation is marked as
        // out of date.
        rig.evaluation.evalValid = 0;

        rig.CreateLayer(1, "Nod");
        rig.UpdateAfterLayerChange();
        INode* head = rig.GetNode(part::Head, 0);
        const Quat nod = QFromAngAxis(0.5f, Point3(0, 1, 0));
        // The nod of half a radian is put on top of the rotation that the head has at time 0, and
        // keyed in the layer just made.
        rig.SetKavelRotation(nod * rig.GetKavelRotation(0, head, 0), 0, head, 1);
        return rig;
    }

    void ExpectToComeBack() {
        const Places before = WherePlaced();
        SaveAndOpen();
        ExpectSamePlaces(before, WherePlaced());
        // The bytes are compared from this file on. The first one came from a rig that had never
        // been opened and may differ.
        const std::string second = SaveAndOpen();
        ExpectSamePlaces(before, WherePlaced());
        EXPECT_TRUE(second == SaveAndOpen()) << "bytes change from save to save";
    }
};

TEST_F(SavedRigs, StandingRigComesBack) {
    MakeRig({}, {10, 20, 0}, 1);
    ExpectToComeBack();
}

TEST_F(SavedRigs, MovingRigComesBack) {
    MakeMovingRig();
    ExpectToComeBack();
}

TEST_F(SavedRigs, WalkingRigComesBack) {
    MakeWalkingRig();
    ExpectToComeBack();
}

TEST_F(SavedRigs, RigsOfAllKindsComeBackTogether) {
    MoveWholeRig(MakeRichRig(), {30, -20, 0});
    MakeRig({.arms = 0, .toes = 1, .toeLinks = 1}, {100, 0, 0}, 0.5f);
    MakeWalkingRig();
    // A height of almost nothing, yet not zero: anything that divides by the height is put to the
    // test.
    MakeRig({.height = 1e-7f}, {200, 0, 0});
    ExpectToComeBack();
}

// A foot that was turned as it came down leaves the ground where it did, whatever is keyed afterwards, and a
// key that only holds a pose leads to the next one by its own tension. A clip's file is read in the middle of
// the scene.
TEST_F(SavedRigs, FollowTheirFootstepsAsBefore) {
    Places expected;
    // The same edits are made twice: first in one go, which sets the expected places, then with a
    // save and an opening in the middle. The later edits must have the same effect on the opened
    // rig, so it has to bring along more than its visible motion.
    for (const bool isOpened : {false, true}) {
        core->ResetScene();
        KavMaster* rig = &MakeRig({.height = 120, .toes = 1, .toeLinks = 1});
        SetFootsteps(*rig->records.record, Running, 4);
        GenerateFootstepAnimation(*rig->records.record);
        const std::string clip = testing::TempDir() + "clip.kav";
        // The clip's file is the rig's own motion, written before the turns below, so both rounds
        // make it alike.
        rig->SaveKavFile(clip.c_str(), false, false, nullptr, nullptr);
        rig->sources.mixer->InsertTrackgroup(0);
        rig->sources.mixer->trackgroups[0]->tracks[0]->AppendClip(clip.c_str(), 0, 0);
        INode* thigh = rig->GetNode(part::LeftLeg, 0);
        core->SetTime(0);
        rig->SetKavelRotation(Quat(-0.22f, -0.14f, -0.23f, 0.94f) * rig->GetKavelRotation(0, thigh, 0), 0,
                              thigh, 1);
        // The second time is just two frames after the first, so how the motion leads from one key
        // to the next shows between them.
        const int keyed = TicksPerSecond / 2, posed = keyed + 2 * GetTicksPerFrame();
        // Keys the spine as it already is: this key only holds the pose.
        rig->SetKavelRotation(rig->GetKavelRotation(keyed, rig->GetNode(part::Spine, 0), 0), keyed,
                              rig->GetNode(part::Spine, 0), 1);
        if (isOpened) SaveAndOpen();
        // Opening replaces the rigs, so the pointer is fetched again. Node pointers from before,
        // such as the thigh, are not used any more from here on.
        rig = CollectSceneRigs().front();
        rig->SetKavelRotation(
            Quat(0, 0.3f, 0, 0.95f) * rig->GetKavelRotation(posed, rig->GetNode(part::Spine, 0), 0), posed,
            rig->GetNode(part::Spine, 0), 1);
        // Keys the body where it already is. The places may still change, as a key can alter the
        // motion around it.
        rig->SetKavelPosition(rig->GetKavelPosition(TicksPerSecond / 3, rig->GetNode(part::Horizontal, 0)),
                              TicksPerSecond / 3, rig->GetNode(part::Horizontal, 0), true);
        // The round without opening comes first, so the expectation is there when the second one
        // ends.
        if (!isOpened) expected = WherePlaced();
    }
    ExpectSamePlaces(expected, WherePlaced());
}

// They have no part in the motion until then.
TEST_F(SavedRigs, GoOntoNewFootstepsAsBefore) {
    // Three ways to the same keys: the rig stays as it is, goes through a scene file, or goes
    // through a motion file.
    enum Road { Kept, InScene, InMotionFile };
    const std::string motion = testing::TempDir() + "new_footsteps.kav";
    Places expected;
    for (const Road road : {Kept, InScene, InMotionFile}) {
        core->ResetScene();
        KavMaster* rig = &MakeWalkingRig(5);
        rig->AddMultipleFootprints(*GetMultFprintParams(Running));
        if (road == InScene) SaveAndOpen();
        // Fetched anew on every road, as the one through the scene leaves the former pointer
        // without its rig.
        rig = CollectSceneRigs().front();
        if (road == InMotionFile) {
            ASSERT_TRUE(rig->SaveKavFile(motion.c_str(), false, false, nullptr, nullptr));
            // The rig loads back the motion it has just written.
            ASSERT_TRUE(rig->LoadStpFile(motion.c_str(), true, false, false, false, false, false, false,
                                         false, false, false, nullptr, nullptr));
        }
        // The new footsteps must still be waiting after each road. If they had been lost or
        // activated, the next call would have nothing to do.
        EXPECT_TRUE(rig->records.record->footsteps.HasInactiveFootsteps());
        rig->NewFootprintKeys();
        // The kept rig comes first and sets the expectation; its own comparison is trivial.
        if (road == Kept) expected = WherePlaced();
        ExpectSamePlaces(expected, WherePlaced());
    }
}

// Where footsteps are edited, only keys that nobody posed are made anew.
TEST_F(SavedRigs, KnowWhoPosedThem) {
    KavMaster& rig = MakeRig({.height = 120});
    SetFootsteps(*rig.records.record, Running, 4);
    GenerateFootstepAnimation(*rig.records.record);
    // Looks the rig up on each call, so it can be used before and after the scene is opened.
    const auto countOf = [](int part, PosedBy poser) {
        const KeyTrack& track = *GetPartKeyTrack(*CollectSceneRigs().front()->records.record, part);
        return std::ranges::count(track.keys, poser, &Key::posedBy);
    };
    struct {
        int part, link;
        // Tells whether keying a part in the very rotation it shows already counts as posing it.
        // For the leg and the turn it does not.
        bool isHeld = true;  // where it is keyed as it is
    } const nodes[] = {{part::LeftLeg, 2, false}, {part::RightArm, 1}, {part::Spine, 1},
                       {part::Head, 0},           {part::Pelvis, 0},   {part::Turn, 0, false}};
    const int swinging = TicksPerSecond / 3;
    for (const auto [part, link, isHeld] : nodes) {
        SCOPED_TRACE(part);
        INode* node = rig.GetNode(part, link);
        const Quat shown = rig.GetKavelRotation(swinging, node, 0);
        // The rotation is unchanged here, so the count is 1 or 0 as isHeld says. The next one
        // really turns the part, and then the key is the animator's in each case. It is still one
        // key, as both are set at the same time.
        rig.SetKavelRotation(shown, swinging, node, 1);
        EXPECT_EQ(countOf(part, PosedBy::Animator), isHeld ? 1 : 0);
        rig.SetKavelRotation(Quat(0, 0.2f, 0, 0.98f) * shown, swinging, node, 1);
        EXPECT_EQ(countOf(part, PosedBy::Animator), 1);
    }
    // One key is marked as recorded by hand, so that a second kind of poser has to come through
    // the file too.
    rig.records.record->horizontalKeys.track->keys.Set(0, &Key::posedBy, PosedBy::Recording);
    SaveAndOpen();
    EXPECT_EQ(countOf(part::Horizontal, PosedBy::Recording), 1);
    for (const auto [part, link, isHeld] : nodes) {
        EXPECT_EQ(countOf(part, PosedBy::Animator), 1);
        // A mark lost on the way would leave the count above at 0, and an unknown poser would show
        // here.
        EXPECT_EQ(countOf(part, PosedBy::Unknown), 0);
    }
}

// Also while the figure is changed, which can be undone afterwards.
TEST_F(SavedRigs, ComeBackInFigureMode) {
    KavMaster& rig = MakeWalkingRig();
    // Taken before the mode begins, as the motion that has to be back when it ends.
    const Places walking = WherePlaced();
    EnterFigureMode(rig);
    // Taken within the mode, so the undo further down is compared with the figure as it was before
    // its height grew by 1.3.
    const RigImage before(rig);
    theHold.Begin();
    rig.SetHeight(rig.GetHeight() * 1.3f, 1);
    theHold.Accept("Height");
    const Places figure = WherePlaced();
    ASSERT_TRUE(core->SaveScene(path.c_str())) << SceneFileError();
    // Saving must leave the rig on screen as it is, still with the new height.
    ExpectSamePlaces(figure, WherePlaced(), 0.2f);

    // The step made before saving must still be there and lead to the old figure.
    EXPECT_TRUE(theHold.Undo());
    ExpectSame(before, RigImage(rig));
    ExitFigureMode(rig, true);
    ExpectSamePlaces(walking, WherePlaced());

    // The file was written before the undo, so it holds the taller figure and the mode.
    ASSERT_TRUE(core->OpenScene(path.c_str())) << SceneFileError();
    KavMaster& opened = *CollectSceneRigs().front();
    EXPECT_TRUE(opened.records.record->figureMode);
    ExpectSamePlaces(figure, WherePlaced(), 0.2f);
    ExitFigureMode(opened, true);
    // The opened rig has the new height and its old footsteps, so the places of the walk differ,
    // and it is checked for a sound gait instead.
    ExpectSoundGait(*opened.records.record);
}

TEST_F(SavedRigs, ShowTheirMotionBesideOneInFigureMode) {
    EnterFigureMode(MakeRig());
    // The hand is remembered by its name, because opening the scene replaces the node.
    const std::string hand = MakeMovingRig().GetNode(part::LeftArm, 3)->Name();
    const auto place = [&] {
        // Asks for the scene's current time on each call. The opened scene must thus also stand at
        // the time at which it was saved.
        return core->FindNode(hand.c_str())->WorldMatrix(core->GetTime()).Translation();
    };
    core->SetTime(TicksPerSecond / 2);
    const Point3 before = place();
    ASSERT_TRUE(core->SaveScene(path.c_str()));
    ASSERT_TRUE(core->OpenScene(path.c_str()));
    EXPECT_LT(Length(place() - before), 0.01f);
}

// The mode hides footsteps and extra tracks until it ends. Saving ends neither.
TEST_F(SavedRigs, ShowWhatTheyShowedBeforeFigureMode) {
    constexpr int BONES_AND_FOOTSTEPS = 1 | 4 | 8;
    KavMaster& rig = MakeWalkingRig();
    rig.SetDisplaySettings(BONES_AND_FOOTSTEPS);
    EnterFigureMode(rig);
    ASSERT_FALSE(rig.GetEnableSubAnims());
    ASSERT_TRUE(core->SaveScene(path.c_str()));
    // Saving may have to look past the mode, but the mode has to be in force again afterwards.
    EXPECT_FALSE(rig.GetEnableSubAnims());

    ASSERT_TRUE(core->OpenScene(path.c_str()));
    KavMaster& opened = *CollectSceneRigs().front();
    // The settings are those the user chose, although the footsteps are hidden at this moment. The
    // two are stored apart, and leaving the mode shows the footsteps again.
    EXPECT_EQ(opened.GetDisplaySettings(), BONES_AND_FOOTSTEPS);
    EXPECT_TRUE(opened.GetNode(part::Footprints, 0)->Hidden());
    ExitFigureMode(opened, true);
    EXPECT_FALSE(opened.GetNode(part::Footprints, 0)->Hidden());
    EXPECT_TRUE(opened.GetEnableSubAnims());
}

TEST_F(SavedRigs, KeepWhatTheUserChose) {
    constexpr int OBJECTS = 2;
    KavMaster* rig = &MakeWalkingRig();
    rig->CreateLayer(1, "above");
    rig->SetDisplaySettings(OBJECTS);  // no footsteps
    // Set while the new layer is the current one. The check further down, after the change to
    // layer 0, finds 0 there: the type belongs to the layer.
    rig->SetDynamicsType(1);
    rig->AddPrefClip("a run", 30);
    // A negative number, which has to come back with its sign.
    rig->AddPrefClip("a fall", -100);
    // The second round starts from the rig that the first one opened, and saves it in figure mode.
    for (const bool isFigure : {false, true}) {
        if (isFigure) EnterFigureMode(*rig);
        SaveAndOpen();
        rig = CollectSceneRigs().front();
        if (isFigure) ExitFigureMode(*rig, true);
        EXPECT_EQ(rig->GetDisplaySettings(), OBJECTS);
        EXPECT_TRUE(rig->GetNode(part::Footprints, 0)->Hidden());
        EXPECT_EQ(rig->GetDynamicsType(), 1);
        ASSERT_EQ(rig->NumPrefClips(), 2);
        EXPECT_STREQ(rig->GetPrefClip(1), "a fall");
        EXPECT_EQ(rig->GetPrefClipProb(1), -100);
    }
    rig->SetCurrentLayer(0);
    EXPECT_EQ(rig->GetDynamicsType(), 0);
    for (const int mode : {ModeMixer, ModeInPlaceX}) rig->EnterMode(mode, 0);
    SaveAndOpen();
    rig = CollectSceneRigs().front();
    // The mask leaves other modes out of the comparison: just these two must be on.
    EXPECT_EQ(rig->GetActiveModes() & (ModeMixer | ModeInPlaceX), ModeMixer | ModeInPlaceX);
}

TEST_F(SavedRigs, StandWhereTheBaseHasThemBelowALayer) {
    KavMaster& rig = MakeRig();
    rig.CreateLayer(1, "Upper");
    INode* body = rig.GetNode(part::Horizontal, 0);
    // Two keys in the layer above the base move the body along x, by a hundredth of the time: 0 at
    // the first one and TicksPerSecond / 100 at the second.
    for (const int time : {0, TicksPerSecond})
        rig.SetKavelPosition(Point3(float(time) / 100, 0, 96), time, body, true);
    // Saving happens at the second key, where the layer has moved the body away from the origin.
    core->SetTime(TicksPerSecond);
    ExpectToComeBack();
}

TEST_F(SavedRigs, KeepAPoseWithoutKeys) {
    KavMaster& rig = MakeMovingRig();
    INode *arm = rig.GetNode(part::LeftArm, 1), *hand = rig.GetNode(part::LeftArm, 3);
    const Point3 keyed = PlaceOf(hand);
    // The last argument is 0, so no key is set. The pose is what the rig shows now, and the next
    // evaluation from keys would lose it.
    rig.SetKavelRotation(QFromAngAxis(0.5f, Point3(0, 1, 0)) * rig.GetKavelRotation(0, arm, 0), 0, arm, 0);
    const Point3 posed = PlaceOf(hand);
    // Makes sure that the turn moved the hand visibly. Otherwise the checks with 1e-3 below would
    // also pass with the pose lost.
    ASSERT_GT(Length(posed - keyed), 5);
    const auto expectPosed = [&](const char* file) {
        EXPECT_LT(Length(PlaceOf(hand) - posed), 1e-3f) << file;
    };
    const std::string folder = core->Folder(Interface::FOLDER_TEMPORARY);
    ASSERT_TRUE(core->SaveScene((folder + "/posed.tavo").c_str()));
    expectPosed("scene");
    // A motion file and a part of one go through the rig as well, and like the scene they may not
    // cost it the pose.
    ASSERT_TRUE(SaveMotionWithHostObjects(rig, (folder + "/posed.kav").c_str()));
    expectPosed("motion");
    ASSERT_TRUE(SaveMotionSegment(rig, (folder + "/part.kav").c_str(), 0, TicksPerSecond / 2, 0));
    expectPosed("part of the motion");
}

TEST_F(SavedRigs, KeepHipsWithoutKeys) {
    for (const bool walks : {false, true}) {
        SCOPED_TRACE(walks);
        core->ResetScene();
        KavMaster& rig = walks ? MakeWalkingRig() : MakeRig();
        INode* hips = rig.GetNode(part::Pelvis, 0);
        // With no key left for the hips, the turn set next is all that says how they stand.
        rig.records.record->pelvisKeys.Clear();
        rig.SetKavelRotation(QFromAngAxis(0.4f, Point3(1, 0, 0)) * rig.GetKavelRotation(0, hips, 0), 0, hips,
                             0);
        ExpectToComeBack();
    }
}

// The figure's height is negative then.
TEST_F(SavedRigs, ComeBackWithTheirHeadsBelowTheirFeet) {
    KavMaster& rig = MakeRig();
    EnterFigureMode(rig);
    // Moves the neck to 50 below the origin, and the head along with it. The check of the height
    // confirms that this has turned its sign.
    rig.SetKavelPosition(Point3(0, 0, -50), 0, rig.GetNode(part::Neck, 0), 0);
    ExitFigureMode(rig, true);
    ASSERT_LT(rig.GetHeight(), 0);
    ExpectToComeBack();
}

TEST_F(SavedRigs, KeepTheirPropsWithoutArms) {
    KavMaster& rig = MakeRig({.props = {1}});
    EnterFigureMode(rig);
    rig.SetArms(0);
    ExitFigureMode(rig, true);
    // Without this check the test would pass with the arms still there. The prop remains and has
    // to find its place without them.
    ASSERT_EQ(GetPartLinkCount(rig, part::LeftArm), 0);
    ExpectToComeBack();
    EXPECT_FALSE(CollectSceneRigs().front()->GetTriangleNeck()) << "where the arms go when they come again";
}

TEST_F(SavedRigs, StandOnLegsThatOnlyTheHorseLinkHasMoved) {
    INode* horseLink = MakeRig({.height = 170, .legLinks = 4}).GetNode(part::LeftLeg, 2);
    // The first three rows are the axes and the last is the place: a quarter turn about z, with
    // the link at (25, 8, 85).
    Matrix3 turned(Point3(0, 1, 0), Point3(-1, 0, 0), Point3(0, 0, 1), Point3(25, 8, 85));
    horseLink->SetWorldMatrix(0, turned);
    const Places moved = WherePlaced();
    ASSERT_TRUE(core->SaveScene(path.c_str()));
    // Checks saving by itself first, so a failure here is not put down to opening.
    ExpectSamePlaces(moved, WherePlaced());
    ExpectToComeBack();
}

TEST_F(SavedRigs, MoveInAnotherSceneAsInTheirOwn) {
    MakeRichRig();
    MakeWalkingRig();
    // Collects what the merged scene must hold: first the two rigs that are saved, later the
    // host's own.
    Places expected = WherePlaced();
    ASSERT_TRUE(core->SaveScene(path.c_str())) << SceneFileError();
    core->ResetScene();
    // Renamed so that none of its nodes has the name of a merged one. The places are kept by name,
    // and merge() would leave out a name that is already there.
    MakeMovingRig().SetRootName("Host", true);
    expected.merge(WherePlaced());
    ASSERT_TRUE(core->MergeScene(path.c_str(), Interface::MERGE_ALONGSIDE)) << SceneFileError();
    ExpectSamePlaces(expected, WherePlaced());
}

// The merge leaves out what the scene has. A tail alone is no rig.
TEST_F(SavedRigs, LeaveARigOfTheSameNameAsItIs) {
    // Differs from the rig in the scene by height and tail, so anything taken over from it would
    // show.
    MakeMovingRig({.height = 150, .tailLinks = 3});
    ASSERT_TRUE(core->SaveScene(path.c_str())) << SceneFileError();
    core->ResetScene();
    KavMaster& rig = MakeWalkingRig();
    const RigImage before(rig);
    const Places places = WherePlaced();
    ASSERT_TRUE(core->MergeScene(path.c_str(), Interface::MERGE_SKIP)) << SceneFileError();
    ExpectSame(before, RigImage(rig));
    Places after = WherePlaced();
    // The walking rig has no tail, so the file's tail nodes meet no namesake and come in. They are
    // left out of the comparison.
    std::erase_if(after, [](const auto& node) { return node.first.find("Tail") != std::string::npos; });
    ExpectSamePlaces(places, after);
    // One rig, and the same object as before the merge.
    EXPECT_EQ(CollectSceneRigs(), std::vector<KavMaster*>{&rig});
}

TEST_F(SavedRigs, AreWholeWhereOnlyAPartWasSelected) {
    KavMaster& rig = MakeRig();
    SkeletonRecord& record = *rig.records.record;
    // Taken before the box is added, so the box is not among the expected places. Holding on to it
    // must not move the rig either.
    const Places before = WherePlaced();
    INode* held = AddBox("Held", {20, 30, 90});
    rig.GetNode(part::LeftArm, 0)->Controller()->ReplaceReference(1, held);
    UpdateIKObjectMatrices(rig, 0);
    HoldEnd(record, part::LeftArm);
    KeyAllParts(record, 0);
    // Just the head is selected. The file must still hold the whole rig.
    core->Select(rig.GetNode(part::Head, 0));
    ASSERT_TRUE(core->SaveSelected(path.c_str()));
    ASSERT_TRUE(core->OpenScene(path.c_str()));
    ExpectSamePlaces(before, WherePlaced());
}

TEST_F(SavedRigs, LeaveTheModesOfTheSceneThatTheyJoin) {
    // The name tells the guest's nodes from the others, and the comparison at the end sorts them
    // out by it.
    MakeMovingRig().SetRootName("Guest", true);
    ASSERT_TRUE(core->SaveScene(path.c_str()));
    core->ResetScene();
    KavMaster &walker = MakeWalkingRig(), &figure = MakeRig();
    const Places before = WherePlaced();
    FootprintTrack& footsteps = walker.records.record->footsteps;
    // Step 1 is selected with its start and its end, so that there is something to copy, which the
    // buffer mode then shows.
    footsteps.startSelected.Set(1);
    footsteps.endSelected.Set(1);
    CopySelectedFootsteps(walker);
    EnterBufferMode(walker);
    EnterFigureMode(figure);
    ASSERT_TRUE(core->MergeScene(path.c_str(), Interface::MERGE_ALONGSIDE)) << SceneFileError();
    // The figure's mode must outlast the merge, and leaving it must work as if no guest had come.
    EXPECT_FALSE(figure.GetEnableSubAnims());
    ExitFigureMode(figure, true);
    EXPECT_TRUE(figure.GetEnableSubAnims());
    ExitBufferMode(*CollectSceneRigs().back());
    Places after = WherePlaced();
    // With both modes ended, the two rigs of the scene have to be where they were before.
    std::erase_if(after, [](const auto& node) { return node.first.starts_with("Guest"); });
    ExpectSamePlaces(before, after);
}

// Whatever a scene holds of its rigs: each opens whole, or the user is told that it is damaged.
TEST_F(SavedRigs, DamagedRigsAreRefused) {
    const Class_ID master = MakeRichRig().ClassID();
    MakeWalkingRig();
    ASSERT_TRUE(core->SaveScene(path.c_str()));
    const std::string good = Bytes();
    // Its objects point into the string above, which stays unchanged in memory while the file is
    // overwritten in each round.
    const SceneContents whole = ContentsOf(good);
    std::vector<int> rigs, others;
    for (int i = 0; i < int(whole.objects.size()); ++i) {
        const StoredObject& object = whole.objects[i];
        // Leaves out nodes and objects with fewer than eight bytes of data. The rest is split into
        // rigs and others, so that the rounds can aim at either.
        if (object.data.size() < 8 || object.IsNode()) continue;
        (object.type.id == master ? rigs : others).push_back(i);
    }
    std::mt19937 random(5);
    for (int i = 0; i < 40; ++i) {
        // Every fourth round hits another object, which makes 10 of the 40. The other 30 hit a
        // rig.
        const std::vector<int>& from = i % 4 == 0 ? others : rigs;
        SceneContents scene = whole;
        StoredObject& object = scene.objects[from[random() % from.size()]];
        std::vector<uint8_t> data(object.data.begin(), object.data.end());
        // Making the message is what damages the data, so this line can't be dropped as mere
        // tracing. It has to come before the object is pointed to the data.
        SCOPED_TRACE(Damage(data, random) + " in class " + std::to_string(object.type.id.a));
        object.data = data;
        Write(scene);
        User::Reset();
        ASSERT_TRUE(core->OpenScene(path.c_str())) << SceneFileError();
        // Counts the rigs that have a record. From here to the end of the round the name hides the
        // scene of the same name.
        std::size_t whole = 0;
        for (KavMaster* rig : CollectSceneRigs()) whole += rig->records.record != nullptr;
        // Two rigs were saved, so each one that did not open whole has to be made up for by a
        // message: one whole rig and one message are enough, one whole rig and silence are not.
        EXPECT_GE(whole + User::log.size(), 2u);
        // The result is not used: the call makes the nodes be evaluated, and what is left of the
        // scene must bear that, and saving as well.
        WherePlaced();
        EXPECT_TRUE(core->SaveScene(path.c_str())) << SceneFileError();
    }
}

// A scene file may be put together wrongly: whoever refers to an object of another kind does not take it.
TEST_F(SavedRigs, ReferencesToOtherKindsAreNotTaken) {
    MakeMovingRig({.props = {1, 0}});
    ASSERT_TRUE(core->SaveScene(path.c_str()));
    const std::string good = Bytes();
    SceneContents scene = ContentsOf(good);
    std::mt19937 random(7);
    core->SetQuiet(true);
    core->HoldRedraw();
    // Each round sends one reference to a random object. Nothing is compared; opening and
    // evaluating have to come through.
    for (int i = 0; i < 150; ++i) {
        StoredObject& object = scene.objects[random() % scene.objects.size()];
        if (object.references.empty()) continue;
        int32_t& reference = object.references[random() % object.references.size()];
        // The former number is put back at the end of the round, so that there is one wrong
        // reference at a time.
        const int32_t former = std::exchange(reference, int32_t(random() % scene.objects.size()));
        Write(scene);
        // The host may refuse the file. If it opens it, the nodes are evaluated too, as a wrong
        // object may do harm only when it is used.
        if (core->OpenScene(path.c_str())) WherePlaced();
        reference = former;
    }
    core->ReleaseRedraw();
}

}  // namespace
}  // namespace kavel
