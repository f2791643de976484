// Extra tracks that came with a clip's file play with the clip.
#include <cmath>

#include "kavel/files/motions/motion_file.h"
#include "kavel/files/motions/motion_file_info.h"
#include "kavel/files/motions/motion_loading.h"
#include "kavel/files/resources.h"
#include "kavel/mixer/commands/clip_adding.h"
#include "kavel/mixer/commands/mixer_commands.h"
#include "kavel/mixer/mixer.h"
#include "kavel/mixer/resources.h"
#include "kavel/mixer/sources/reservoir.h"
#include "kavel/mixer/sources/source_saving.h"
#include "kavel/mixer/window/displayed_rigs.h"
#include "kavel/mixer/window/mixer_main.h"
#include "kavel/mixer/window/mixer_window.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/extra_tracks/sub_anims.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/modes/figure_mode.h"
#include "kavel/plugin/modes/motion_modes.h"
#include "platform/host/controllers/keyed_controllers.h"
#include "platform/host/controllers/list_controller.h"
#include "platform/host/edit/animate.h"
#include "platform/host/edit/hold.h"
#include "platform/windows/dialog.h"
#include "platform/windows/user.h"
#include "tests/fixtures/rig_test.h"

namespace {

using namespace kavel;

using ClipExtraTracks = RigTest;

// Extra position, rotation and scale tracks are keyed on one rig, saved with its motion, and
// loaded as a clip on two others. The values recorded from the first rig are then the yardstick
// after each thing done to the mix: growing a rig, copying a mixdown, cloning, saving as played,
// undoing and reopening the scene.
TEST_F(ClipExtraTracks, PlayWithTheClip) {
    constexpr int kSpineLink = 1, kTimes[] = {0, 400, 800}, kLater = 8000;
    // METHOD_ABSOLUTE makes the track write its own value into place instead of applying it on top
    // of what is there, so the result is the bare offset, whatever pose the link has.
    const auto extraOf = [&](KavMaster& rig, int t) {
        auto* const control = GetPartController(rig, part::Spine, kSpineLink);
        Point3 place;
        Interval valid = Interval::AllTime();
        control->subAnims->positionTrack->GetValue(t, &place, valid, METHOD_ABSOLUTE);
        return place;
    };
    const std::string file = testing::TempDir() + "clip_extra_tracks.kav", scene = file + ".tavo";
    KavMaster& actor = MakeMovingRig();
    const std::unique_ptr<Control> track(CreateInterpPosition()), turning(CreateInterpRotation()),
        sizing(CreateInterpScale());
    actor.CreatePosSubAnims(track.get(), false);
    actor.CreateRotSubAnims(turning.get(), false);
    actor.CreateScaleSubAnims(sizing.get(), false);
    {
        const AnimateScope animate(true);
        auto* const control = GetPartController(actor, part::Spine, kSpineLink);
        // The z of each offset also gives its time and the other two values. (0, 0, 0) goes to
        // time 0 with no turn and size 1. (0, 3, 8) goes to time 800 with size 1 + 8 / 16 = 1.5
        // and a turn whose z is 8 / 32 = 0.25; its w is the root of 1 - 64 / 1024, which keeps the
        // quaternion at unit length.
        for (Point3 offset : {Point3(0, 0, 0), Point3(0, 3, 8)}) {
            Quat turn(0, 0, offset.z / 32, std::sqrt(1 - offset.z * offset.z / 1024));
            control->subAnims->positionTrack->SetValue(int(offset.z) * 100, &offset);
            control->subAnims->rotationTrack->SetValue(int(offset.z) * 100, &turn);
            // What no key can hold.
            GetPartController(actor, part::RightArm, 0)
                ->subAnims->positionTrack->SetValue(int(offset.z) * 100, &offset);
            ScaleValue size(Point3(1 + offset.z / 16, 1, 1));
            GetPartController(actor, part::RightArm, 2)
                ->subAnims->scaleTrack->SetValue(int(offset.z) * 100, &size);
        }
    }
    // The values are copied out while the actor's scene still exists; after the reset below they
    // are all that is left to compare with. The check on the last one makes sure that the
    // comparisons are not just between zeros.
    std::vector<Point3> expected;
    for (const int t : kTimes) expected.push_back(extraOf(actor, t));
    EXPECT_EQ(expected[2], Point3(0, 3, 8));
    ASSERT_TRUE(actor.SaveKavFile(file.c_str(), true, true, nullptr, nullptr));
    core->ResetScene();

    KavMaster *rig = &MakeRig(), *second = &MakeRig();
    // Counted once both rigs are there, so a node left behind by loading the clips shows up as a
    // difference, here and again in the opened scene at the end.
    const std::size_t nodes = SceneTree::Nodes().size();
    for (KavMaster* actor : {rig, second}) {
        ShowKavelInMixer(GetMixerMain(), *actor);
        MXtrack& track = *actor->sources.mixer->trackgroups[0]->tracks[0];
        // The clip goes to the selected track. The selection is cleared at the end of each turn,
        // so that the second file does not land on the first rig's track as well.
        track.selected = 1;
        // The answer to the file dialog has to be set up before the call that opens it. The
        // callback presses the button for loading tracks on the dialog's panel.
        User::ChooseFile({file}, 1,
                         [](HWND panel) { EXPECT_TRUE(User::Press(panel, motion_open_panel::LoadTracks)); });
        ASSERT_TRUE(AddClipFilesToTrack(GetMixerMain()));
        track.selected = 0;
    }
    EXPECT_EQ(SceneTree::Nodes().size(), nodes);
    // The two rig pointers are captured by reference, so once they are set to the rigs of the
    // opened scene, the same lambda checks those. It also looks at time 8000, behind the clip,
    // where the last value has to hold.
    const auto expectTracks = [&](const char* what) {
        for (KavMaster* actor : {rig, second}) {
            for (int i = 0; i < 3; ++i)
                EXPECT_LT(Length(extraOf(*actor, kTimes[i]) - expected[i]), 0.01f)
                    << what << " at " << kTimes[i];
            EXPECT_LT(Length(extraOf(*actor, kLater) - expected[2]), 0.01f) << what << ", behind the clip";
        }
    };
    expectTracks("added");
    EXPECT_TRUE(GetReservoir().motionGroups.at(0)->hasHostAnims);
    // The rig becomes half as tall again, yet the same offsets are expected afterwards: they are
    // not scaled with the height of the rig that plays the clip.
    EnterFigureMode(*rig);
    rig->SetHeight(rig->GetHeight() * 1.5f, 1);
    ExitFigureMode(*rig, false);
    EnterMixerMode(*rig, true);
    expectTracks("grown");
    ExitMixerMode(*rig, false);
    // Outside mixer mode the rig plays its own motion, and the clip's tracks must not leak into
    // it. This zero also gives the copy below something to change.
    EXPECT_EQ(extraOf(*rig, 800), Point3()) << "the rig's own motion has none";
    ASSERT_TRUE(rig->sources.mixer->Mixdown(1, 0, 6, 0, 2.9f));
    // The rig is still out of mixer mode here, so the values read next come from its own motion
    // and show that the copy brought the tracks along.
    rig->sources.mixer->CopyMixdownToKavel();
    for (int i = 0; i < 3; ++i) EXPECT_LT(Length(extraOf(*rig, kTimes[i]) - expected[i]), 0.01f) << "copied";
    // The link's position track is a list of controllers, and its last entry is the one asked for
    // a replacement. That replacement has to give the clip's values when evaluated by itself,
    // without the list or the mixer mode. The unique_ptr takes ownership of it.
    Control* const list = GetPartController(*rig, part::Spine, kSpineLink)->subAnims->positionTrack;
    auto* const entries = static_cast<IListControl*>(list->GetInterface(IListControl::INTERFACE_ID));
    auto* const entry = static_cast<Control*>(list->SubAnim(entries->Count() - 1));  // plays the clips
    auto* const own = static_cast<IUnReplaceableControl*>(entry->GetInterface(INTERFACE_UNREPLACEABLE));
    ASSERT_TRUE(own);
    const std::unique_ptr<Control> stored(own->BakeReplacement());
    ASSERT_TRUE(stored) << "for an animation file, while no mix is shown";
    Point3 place;
    Interval valid = Interval::AllTime();
    stored->GetValue(800, &place, valid, METHOD_ABSOLUTE);
    EXPECT_LT(Length(place - expected[2]), 0.01f);
    // Undo takes back the latest step, which has to be the copy of the mixdown. An undoable step
    // added between the copy and this line would be taken back in its place.
    theHold.Undo();
    EXPECT_EQ(extraOf(*rig, 800), Point3()) << "copy taken back";
    EnterMixerMode(*rig, true);
    expectTracks("mixed again");
    // The clone is made inside an open hold so that Cancel can remove it again; the node count at
    // the end depends on that. The clone is expected as the last rig in the scene's list.
    theHold.Begin();
    INodeTab parts;
    rig->CollectSystemNodes(parts, 0);
    core->CloneNodes(parts);
    EXPECT_LT(Length(extraOf(*CollectSceneRigs().back(), 800) - expected[2]), 0.01f)
        << "a copy plays the mix, too";
    theHold.Cancel();

    // The motion as it plays has what they do, though the file that takes its place has no tracks.
    const auto handAt = [&](int t) { return rig->GetNode(part::RightArm, 3)->WorldMatrix(t).Translation(); };
    std::vector<Point3> played;
    for (int t : kTimes) played.push_back(handAt(t));
    // With the extra tracks switched off the hand has to be somewhere else, or the comparison
    // after saving would prove nothing. One offset of (0, 3, 8) is only about 8.5 long, so a
    // distance above 10 takes more than a single offset.
    rig->SetEnableSubAnims(false);
    EXPECT_GT(Length(handAt(800) - played[2]), 10);
    rig->SetEnableSubAnims(true);
    MXtrack& mixed = *rig->sources.mixer->trackgroups[0]->tracks[0];
    // The menu command works on the selected clip, so the clip is selected first and the name of
    // the new file is ready before the command asks for it.
    mixed.rowA[0]->selected = 1;
    User::ChooseFile({testing::TempDir() + "clip_as_played.kav"});
    HandleCommand(GetMixerMain(), mixer_menu::SaveMotionAsPlayed);
    EXPECT_EQ(extraOf(*rig, 800), Point3()) << "saved as played";
    // The hand is allowed to be off by 1 here, against 0.01 for the tracks, because the effect of
    // the tracks now has to come from the motion's own keys.
    for (int i = 0; i < 3; ++i) EXPECT_LT(Length(handAt(kTimes[i]) - played[i]), 1) << kTimes[i];
    theHold.Undo();
    expectTracks("taken back");

    // Its file keeps them when it is saved, and so does one of the motion as it fits a rig.
    RsvrFileGroup& group = *GetReservoir().motionGroups.at(0);
    // The header is read before the loop, because the first turn writes over this very file.
    // Without the count being above zero, two files without any controllers would pass as equal.
    MotionFileInfo before;
    ReadMotionFileHeader(file.c_str(), before);
    EXPECT_GT(before.controllers.size(), 0u);
    const std::string ofRig = testing::TempDir() + "clip_extra_tracks_of_rig.kav";
    // The first turn saves the group under its own path, with no source given; the second saves
    // the group's first source under a new path. Both have to keep the number of controllers and
    // of frames.
    for (const std::string& path : {file, ofRig}) {
        User::ChooseFile({path});
        User::AnswerBox(IDYES);
        EXPECT_EQ(SaveSourceWithDialog(group, path == file ? nullptr : group.sources.at(0).get()), path);
        MotionFileInfo saved;
        ReadMotionFileHeader(path.c_str(), saved);
        EXPECT_EQ(saved.controllers.size(), before.controllers.size()) << path;
        EXPECT_EQ(saved.preview.frameCount, before.preview.frameCount) << path;
    }
    ASSERT_TRUE(core->SaveScene(scene.c_str()));
    ASSERT_TRUE(core->OpenScene(scene.c_str()));
    // Opening a scene replaces the rigs, so both pointers are fetched anew before expectTracks
    // follows them. The rigs are expected in the order in which they were made.
    rig = CollectSceneRigs().at(0);
    second = CollectSceneRigs().at(1);
    expectTracks("opened");
    EXPECT_EQ(SceneTree::Nodes().size(), nodes);
}

// Tracks of xtras are matched by name and not by position. In the file the ear is the first xtra,
// while on the rig that loads it the arrow has that place and the ear comes second. Matched by
// position, the offset would go to the arrow and the ear would read zero.
TEST_F(ClipExtraTracks, OfXtrasFindTheirNamesakes) {
    const std::string file = testing::TempDir() + "ear.kav";
    const auto makeRig = [&](std::initializer_list<const char*> xtras) -> KavMaster& {
        KavMaster& rig = MakeRig();
        EnterFigureMode(rig);
        for (const char* name : xtras) rig.CreateXtra(1, name);
        ExitFigureMode(rig, false);
        return rig;
    };
    const auto extraOf = [](KavMaster& rig, int part, int t = 0) {
        Point3 place;
        Interval valid = Interval::AllTime();
        GetPartController(rig, part, 0)->subAnims->positionTrack->GetValue(t, &place, valid, METHOD_ABSOLUTE);
        return place;
    };
    KavMaster& actor = makeRig({"ear"});
    const std::unique_ptr<Control> track(CreateInterpPosition());
    actor.CreatePosSubAnims(track.get(), false);
    {
        const AnimateScope animate(true);
        Point3 offset(0, 3, 8);
        GetPartController(actor, part::FirstXtra, 0)->subAnims->positionTrack->SetValue(0, &offset);
    }
    ASSERT_TRUE(actor.SaveKavFile(file.c_str(), true, true, nullptr, nullptr));

    KavMaster& rig = makeRig({"ear", "arrow"});  // the second comes first
    ShowKavelInMixer(GetMixerMain(), rig);
    rig.sources.mixer->trackgroups[0]->tracks[0]->selected = 1;
    User::ChooseFile({file}, 1,
                     [](HWND panel) { EXPECT_TRUE(User::Press(panel, motion_open_panel::LoadTracks)); });
    ASSERT_TRUE(AddClipFilesToTrack(GetMixerMain()));
    EXPECT_LT(Length(extraOf(rig, part::FirstXtra + 1) - Point3(0, 3, 8)), 0.01f);

    // They end with the clip where it goes over into one without any.
    const std::string plain = testing::TempDir() + "no_ear.kav";
    ASSERT_TRUE(MakeWalkingRig().SaveKavFile(plain.c_str(), false, false, nullptr, nullptr));
    MXtrack& mixed = *rig.sources.mixer->trackgroups[0]->tracks[0];
    // On a transition track the second clip goes to row B and overlaps the end of the first. At
    // its own end it plays alone, and since its file was saved without tracks, the ear has to be
    // back at zero instead of holding its last offset.
    mixed.SetTrackType(kTransitionTrack);
    ASSERT_TRUE(mixed.AppendClip(plain.c_str(), 0, 0));
    EXPECT_EQ(extraOf(rig, part::FirstXtra + 1, mixed.rowB.at(0)->globend), Point3());
}

// An extra offset on the body must lower the body without dragging along feet that stand on the
// ground. The places of the left foot are recorded before the offset is set, and are compared with
// the raw mix and then with a mixdown.
TEST_F(ClipExtraTracks, OfTheBodyLeaveStandingFeet) {
    const std::string file = testing::TempDir() + "standing_feet.kav";
    ASSERT_TRUE(MakeWalkingRig().SaveKavFile(file.c_str(), false, false, nullptr, nullptr));
    KavMaster& rig = MakeRig();
    ShowKavelInMixer(GetMixerMain(), rig);
    rig.sources.mixer->trackgroups[0]->tracks[0]->selected = 1;
    User::ChooseFile({file}, 1);
    ASSERT_TRUE(AddClipFilesToTrack(GetMixerMain()));
    EnterMixerMode(rig, false);

    // The standing times are out of order on purpose of the check: a foot's place must depend on
    // the time asked for, not on the time evaluated before it.
    constexpr int kSwinging = 3360, kStanding[] = {1600, 0, 2400};
    const auto placeOf = [&rig](int part, int link, int t) {
        return rig.GetNode(part, link)->WorldMatrix(t).Translation();
    };
    std::vector<Point3> feet;
    for (int t : kStanding) feet.push_back(placeOf(part::LeftLeg, 2, t));
    const std::unique_ptr<Control> track(CreateInterpPosition());
    rig.CreatePosSubAnims(track.get(), false);
    const Point3 centre = placeOf(part::Horizontal, 0, 0);
    Point3 lower(0, 2, -8);
    GetPartController(rig, part::Horizontal, 0)->subAnims->positionTrack->SetValue(0, &lower);
    for (int i = 0; i < 3; ++i) {
        // The result is not used. Evaluating a time at which the foot swings, right before each
        // standing time, shows whether anything from that pose carries over into the next.
        placeOf(part::LeftLeg, 2, kSwinging);
        EXPECT_LT(Length(placeOf(part::LeftLeg, 2, kStanding[i]) - feet[i]), 0.1f) << kStanding[i];
    }
    // Feet that stay put would also be found if the offset did nothing, so the body itself has to
    // have moved by exactly that offset.
    EXPECT_LT(Length(placeOf(part::Horizontal, 0, 0) - centre - lower), 0.1f);

    ASSERT_TRUE(rig.sources.mixer->Mixdown(0, 1, 6, 0, 2.9f));
    rig.sources.mixer->SetMode(Mixer::MixdownMode);
    for (int i = 0; i < 3; ++i)
        EXPECT_LT(Length(placeOf(part::LeftLeg, 2, kStanding[i]) - feet[i]), 0.1f) << "with few keys, " << i;
}

// The filter takes the body's own tracks, the pelvis and the legs out of the trackgroup, so the
// clip moves only what is above the hips. A mixdown that made up for the spine's offset of 5 by
// moving the body would shift the hips, which have to stay within 0.01 of the raw mix.
TEST_F(ClipExtraTracks, OfASpineDontPushABodyThatNoClipMoves) {
    KavMaster& rig = MakeWalkingRig(4);
    const std::string file = testing::TempDir() + "above_the_hips.kav";
    ASSERT_TRUE(MakeMovingRig().SaveKavFile(file.c_str(), false, false, nullptr, nullptr));
    const std::unique_ptr<Control> track(CreateInterpPosition());
    rig.CreatePosSubAnims(track.get(), false);
    Point3 ahead(5, 0, 0);
    GetPartController(rig, part::Spine, 0)->subAnims->positionTrack->SetValue(0, &ahead);
    Mixer& mixer = *rig.sources.mixer;
    // This rig is not shown in the mixer window, so the test puts in the trackgroup itself. The
    // filter has to be set on this group, the one that gets the clip.
    mixer.InsertTrackgroup(0);
    for (int part :
         {part::Horizontal, part::Vertical, part::Turn, part::Pelvis, part::LeftLeg, part::RightLeg})
        mixer.trackgroups[0]->filter.Set(part, 0);
    ASSERT_TRUE(mixer.trackgroups[0]->tracks[0]->AppendClip(file.c_str(), 1, 0));
    EnterMixerMode(rig, false);
    const auto hips = [&] { return rig.GetNode(part::Pelvis, 0)->WorldMatrix(1600).Translation(); };
    const Point3 mixed = hips();
    ASSERT_TRUE(mixer.Mixdown(1, 0, 6, 0, 2.9f));
    mixer.SetMode(Mixer::MixdownMode);
    EXPECT_LT(Length(hips() - mixed), 0.01f);
}

// A hand is planted from frame 5 to frame 10 while an extra track moves the spine, the arm itself
// or a thigh. The rig with the clip has to put its feet and that hand where the recorded rig has
// them, through the mix, a mixdown, a baked file, a merge and a reopened scene.
TEST_F(ClipExtraTracks, LeaveWhatTheClipHoldsInPlace) {
    constexpr int FIRST_PLANTED = 5, LAST_PLANTED = 10;  // frames
    for (int moved : {part::Spine, part::RightArm, part::LeftLeg}) {
        const bool isLonger = moved == part::LeftLeg;  // the thigh of a leg that walks on
        core->ResetScene();
        KavMaster& actor = MakeWalkingRig();
        // A frame is 160 units of time, so the planted keys are at 800 and 1600.
        for (int t : {160 * FIRST_PLANTED, 160 * LAST_PLANTED})
            actor.SetPlantedKey(t, actor.GetNode(part::RightArm, 2));
        const std::unique_ptr<Control> track(isLonger ? CreateInterpScale() : CreateInterpPosition());
        isLonger ? actor.CreateScaleSubAnims(track.get(), false)
                 : actor.CreatePosSubAnims(track.get(), false);
        KavelSubAnims& tracks = *GetPartController(actor, moved, 0)->subAnims;
        // The offsets are (0, 0, 0) at time 0, (5, 2, 8) at 1600 and (10, 4, 0) at 3200, so they
        // change throughout the time the hand is planted. The scale is 1.2 at all three times,
        // which makes the thigh longer without animating it.
        for (int i = 0; i < 3; ++i) {
            const AnimateScope animate(true);
            Point3 offset(5.0f * float(i), 2.0f * float(i), i == 1 ? 8.0f : 0);
            ScaleValue size;
            size.s.x = 1.2f;
            if (isLonger)
                tracks.scaleTrack->SetValue(1600 * i, &size);
            else
                tracks.positionTrack->SetValue(1600 * i, &offset);
        }
        const std::string file = testing::TempDir() + "held_with_" + std::to_string(moved) + ".kav";
        ASSERT_TRUE(actor.SaveKavFile(file.c_str(), true, false, nullptr, nullptr));

        KavMaster& rig = MakeRig();
        EnterFigureMode(rig);  // whose pose is none of the clip's
        ShowKavelInMixer(GetMixerMain(), rig);
        rig.sources.mixer->trackgroups[0]->tracks[0]->selected = 1;
        User::ChooseFile({file}, 1,
                         [](HWND panel) { EXPECT_TRUE(User::Press(panel, motion_open_panel::LoadTracks)); });
        ASSERT_TRUE(AddClipFilesToTrack(GetMixerMain()));
        EnterMixerMode(rig, false);
        // Adds three places for each frame from 0 to 50: left foot, right foot, right hand. The
        // place of the hand at frame f is therefore at index 3 * f + 2, which the check of the
        // planted frames relies on.
        const auto walk = [](KavMaster& rig) {
            std::vector<Point3> places;
            for (int t = 0; t <= 8000; t += 160)
                for (auto [part, link] :
                     {std::pair(part::LeftLeg, 2), {part::RightLeg, 2}, {part::RightArm, 3}})
                    places.push_back(rig.GetNode(part, link)->WorldMatrix(t).Translation());
            return places;
        };
        const std::vector<Point3> expected = walk(actor);
        const auto expectSame = [&](const char* what, KavMaster& rig, float tolerance) {
            const std::vector<Point3> found = walk(rig);
            for (std::size_t i = 0; i < found.size(); ++i)
                EXPECT_LT(Length(found[i] - expected[i]), tolerance)
                    << what << " with " << moved << ", " << i;
        };
        expectSame("mix", rig, 0.1f);
        ASSERT_TRUE(rig.sources.mixer->Mixdown(0, 0, 6, 0, 2.9f));
        rig.sources.mixer->SetMode(Mixer::MixdownMode);
        const std::vector<Point3> few = walk(rig);  // what is free goes with the body
        // Runs from index 3 * 5 + 2 = 17 to 3 * 10 + 2 = 32, the hand at the six planted frames.
        for (int hand = 3 * FIRST_PLANTED + 2; hand <= 3 * LAST_PLANTED + 2; hand += 3)
            EXPECT_LT(Length(few[hand] - expected[hand]), 1.5f) << "few keys with " << moved << ", " << hand;
        // Back to the raw mix, so that the comparison after baking sees the new clip and not the
        // mixdown made above.
        rig.sources.mixer->SetMode(Mixer::RawMix);
        User::ChooseFile({file + "as_played.kav"});
        MXtrackgroup& group = *rig.sources.mixer->trackgroups[0];
        ASSERT_TRUE(rig.sources.mixer->BakeClipToFile(group, *group.tracks[0]->rowA[0]));
        expectSame("as played", rig, 1.5f);
        // The clip with its tracks has to be back before the scene is saved, or the merged scene
        // would be checked with the baked file instead.
        theHold.Undo();
        const std::string scene = file + ".tavo";
        ASSERT_TRUE(core->SaveScene(scene.c_str()));
        core->ResetScene();
        ASSERT_TRUE(core->MergeScene(scene.c_str()));
        // The saved scene holds the actor first and the rig with the mix second. References to the
        // rigs from before the reset are no longer usable; the expected places are plain values
        // and stay valid.
        KavMaster& merged = *CollectSceneRigs().at(1);
        expectSame("merged", merged, 0.1f);

        // No mixdown is made on the merged rig before this, so the copy relies on what came with
        // the scene file. Leaving mixer mode then makes the rig play its own motion, which the
        // next save and open have to preserve.
        merged.sources.mixer->CopyMixdownToKavel();
        ExitMixerMode(merged, true);
        ASSERT_TRUE(core->SaveScene(scene.c_str()));
        ASSERT_TRUE(core->OpenScene(scene.c_str()));
        expectSame("opened with its own copy", *CollectSceneRigs().at(1), 1.5f);

        // Without the tracks it plays as on a rig that loads the file so.
        core->ResetScene();
        KavMaster &loaded = MakeRig(), &mixed = MakeRig();
        mixed.sources.mixer->InsertTrackgroup(0);
        ASSERT_TRUE(
            LoadMotionFile(loaded, file.c_str(), {.hasHostObjects = false, .promptMode = ReportNothing}));
        ASSERT_TRUE(mixed.sources.mixer->trackgroups[0]->tracks[0]->AppendClip(file.c_str(), 0, 0));
        EnterMixerMode(mixed, false);
        ASSERT_TRUE(core->SaveScene(scene.c_str()));
        // The first turn compares the rigs as they are, then opens the saved scene, and the second
        // turn compares what was opened. The rigs are looked up inside the loop because opening
        // replaces them.
        for (const char* what : {"mixed without tracks", "opened without tracks"}) {
            const std::vector<Point3> alone = walk(*CollectSceneRigs().at(0)),
                                      found = walk(*CollectSceneRigs().at(1));
            for (std::size_t i = 0; i < found.size(); ++i)
                EXPECT_LT(Length(found[i] - alone[i]), 0.1f) << what << " with " << moved << ", " << i;
            ASSERT_TRUE(core->OpenScene(scene.c_str()));
        }
    }
}

// No key can hold them.
TEST_F(ClipExtraTracks, GiveLinksTheirSizesInATransitionThatBecomesAClip) {
    // The scale of one arm link grows from 1 at time 0 to 1 + 4800 / 4800 = 2 at time 4800. The
    // same file is loaded twice on a transition track, and the clip made from the transition has
    // to reproduce the link's length at each frame.
    const std::string file = testing::TempDir() + "growing_arm.kav";
    KavMaster& actor = MakeMovingRig();
    const std::unique_ptr<Control> sizing(CreateInterpScale());
    actor.CreateScaleSubAnims(sizing.get(), false);
    {
        const AnimateScope animate(true);
        for (const int t : {0, 4800}) {
            ScaleValue size(Point3(1 + float(t) / 4800, 1, 1));
            GetPartController(actor, part::RightArm, 2)->subAnims->scaleTrack->SetValue(t, &size);
        }
    }
    ASSERT_TRUE(actor.SaveKavFile(file.c_str(), true, false, nullptr, nullptr));
    KavMaster& rig = MakeRig();
    ShowKavelInMixer(GetMixerMain(), rig);
    MXtrack& track = *rig.sources.mixer->trackgroups[0]->tracks[0];
    track.tracktype = kTransitionTrack;
    track.selected = 1;
    for (int clip = 0; clip < 2; ++clip) {
        User::ChooseFile({file}, 1,
                         [](HWND panel) { EXPECT_TRUE(User::Press(panel, motion_open_panel::LoadTracks)); });
        ASSERT_TRUE(AddClipFilesToTrack(GetMixerMain()));
    }
    EnterMixerMode(rig, false);
    // The distance between the origins of two neighbouring links gives the length of the first,
    // wherever the arm is and however it is turned.
    const auto forearmAt = [&rig](int t) {
        return Length(rig.GetNode(part::RightArm, 3)->WorldMatrix(t).Translation() -
                      rig.GetNode(part::RightArm, 2)->WorldMatrix(t).Translation());
    };
    ASSERT_EQ(track.rowA.size(), 1u);
    ASSERT_EQ(track.rowB.size(), 1u);
    const ClipTransitionTimes times(*track.rowA[0], *track.rowB[0]);
    ASSERT_GT(times.length, 0);
    std::vector<float> played;
    for (int t = 0; t <= times.length; t += 160) played.push_back(forearmAt(times.start + t));
    // The length has to change by more than 1 over the transition; otherwise a clip that had lost
    // the sizes could still pass.
    ASSERT_GT(std::abs(played.front() - played.back()), 1);
    ASSERT_TRUE([&] {
        User::ChooseFile({testing::TempDir() + "transition.kav"});
        return rig.sources.mixer->BakeTransitionToFile(*rig.sources.mixer->trackgroups[0], track,
                                                       *track.rowA[0], *track.rowB[0]);
    }());
    // Row B's first clip is looked up only after the baking, as the new clip now has that place.
    // It starts one frame ahead of the recorded samples, so sample 0 is compared at its start +
    // 160, sample 1 at its start + 320, and so on.
    const MXclip& after = *track.rowB[0];
    for (size_t i = 0; i < played.size(); ++i)
        EXPECT_NEAR(forearmAt(after.globstart + 160 * (int(i) + 1)), played[i], 0.1f) << i;
}

// A mix without clips still shows the extra offsets, and opening the scene must not apply them a
// second time. The offset is about 121 long, so a repeated one would put the head far outside the
// tolerance of 0.01.
TEST_F(ClipExtraTracks, MovePartsWithoutClipsOnceInAnOpenedScene) {
    const std::string scene = testing::TempDir() + "empty_mix.scene";
    KavMaster& rig = MakeRig();
    OpenWindow(GetMixerMain(), core->MainWindow(), &rig);
    EnterMixerMode(rig, false);
    const std::unique_ptr<Control> track(CreateInterpPosition());
    Point3 away(40, 30, 110);
    // The value is set before the track is handed to the rig, unlike in the other tests, so that
    // the offset is not limited to one link set afterwards. The check on the head's height
    // confirms that it took effect.
    track->SetValue(0, &away);
    rig.CreatePosSubAnims(track.get(), false);
    const Point3 head = rig.GetNode(part::Head, 0)->WorldMatrix(0).Translation();
    ASSERT_GT(head.z, 250);
    ASSERT_TRUE(core->SaveScene(scene.c_str()));
    core->ResetScene();
    ASSERT_TRUE(core->OpenScene(scene.c_str()));
    // Redrawing evaluates the opened scene once before the head is read, so an offset added again
    // by a further evaluation would show up too.
    core->RedrawAll();
    KavMaster& opened = *CollectSceneRigs().at(0);
    EXPECT_TRUE(opened.modes.mixerMode);
    EXPECT_LT(Length(opened.GetNode(part::Head, 0)->WorldMatrix(0).Translation() - head), 0.01f);
}

}  // namespace
