// Clips of a box and a camera become one motion, which a calculation on paper gives as well.
#include <functional>

#include "kavel/mixer/commands/clip_adding.h"
#include "kavel/mixer/sources/clip_replacement.h"
#include "kavel/mixer/sources/reservoir.h"
#include "platform/host/controllers/list_controller.h"
#include "tests/kavel/hostmixer/mixed_objects.h"

namespace {

using namespace kavel;

using HostMixing = MixedObjects;

TEST_F(HostMixing, BlendsWarpsAndLayersClips) {
    // The second clip has the same scene at both ends, so it stands still: stretching it changes
    // how long it lasts, not what it shows.
    const std::string move = SaveClip("host_move.tva", start, end),
                      rest = SaveClip("host_rest.tva", other, other);
    MakeMixer();
    MXclip& clip = AddClip(0, move);
    EXPECT_EQ(clip.orgend, kEnd);
    ExpectScene(start, 0, "one clip");
    ExpectScene(middle, kEnd / 2, "one clip");
    ExpectScene(end, kEnd, "one clip");
    // Behind its end a clip holds its last scene.
    ExpectScene(end, 3 * kEnd, "after the clip");

    // Half of another clip above it.
    MXclip& above = AddClip(1, rest);
    above.SetGlobalEnd(2 * kEnd);
    // Without keys the default weight holds for the whole length of the clip.
    above.weightCurve.keys.clear();
    above.weightCurve.defaultWeight = 0.5f;
    // The weight was written straight into the fields, so the mixer has to be told that its result
    // is out of date.
    TheMixer().SetDirty(true);
    // With a weight of 0.5 above a full clip, the values lie midway between the middle of the
    // first clip and the resting scene.
    const Scene half{{25, 20, 0}, 0, 2.25f, 12.5f, 40, 67.5f};
    ExpectScene(half, kEnd / 2, "two layers");

    // One object alone: the other one keeps to the lower layer.
    TheMixer().trackgroups[1]->SetTavoFilter(Nodes({camera}));
    // The box values are those of the lower clip alone, the camera values those of the blend.
    ExpectScene({middle.box, middle.turn, middle.size, half.cameraX, half.pan, half.view}, kEnd / 2,
                "filter");
    // Muting takes the upper layer out, so the speed checks below see the first clip by itself.
    TheMixer().trackgroups[1]->tracks[0]->SetMute(1);

    // Half as fast, and then bent: the middle is shown after a quarter.
    clip.SetGlobalEnd(2 * kEnd);
    ExpectScene(middle, kEnd, "half speed");
    // The clip is now 2 * kEnd long. A warp is put at its half, kEnd, and then moved to kEnd / 2,
    // so the scene that belonged to the half appears after a quarter. The warp has to be
    // initialized before one can be inserted.
    clip.InitializeTimeWarp();
    ASSERT_TRUE(clip.InsertWarpAtOrgTime(kEnd));
    ASSERT_TRUE(clip.SetTwWarpTime(1, kEnd / 2));
    ExpectScene(middle, kEnd / 2, "time warp");
}

TEST_F(HostMixing, GoesOverFromClipToClip) {
    const std::string move = SaveClip("host_from.tva", start, end),
                      rest = SaveClip("host_to.tva", other, other);
    MakeMixer();
    MXtrack& track = *TheMixer().trackgroups[0]->tracks[0];
    // The type is set before the clips are appended, because it decides where they go: here the
    // second lands in rowB, while on a plain track both end up in rowA.
    track.SetTrackType(kTransitionTrack);
    ASSERT_TRUE(track.AppendTavoClip(move.c_str(), nullptr, 0));
    ASSERT_TRUE(track.AppendTavoClip(rest.c_str(), nullptr, 0));

    // From frame 4 to frame 6 of the first clip, in whose middle both count the same.
    MXclip &from = *track.rowA[0], &to = *track.rowB[0];
    to.SetGlobalEnd(2 * kEnd);
    // MoveClip takes a distance and not a place, hence the subtraction of the present start.
    to.MoveClip(4 * kFrame - to.globstart);
    // The transition opens at frame 4 of the first clip. Its end is counted from the start of the
    // second clip, which lies at frame 4, so 2 frames there mean frame 6 of the scene.
    from.prevTransOutpt = 0;
    from.transInpt = 4 * kFrame;
    to.prevTransOutpt = 2 * kFrame;
    TheMixer().SetDirty(true);
    ExpectScene({{20, 0, 0}, 18, 1.2f, 2, 8, 36}, 2 * kFrame, "before the transition");
    ExpectScene({{25, 20, 0}, 0, 2.25f, 12.5f, 40, 67.5f}, 5 * kFrame, "its middle");
    ExpectScene(other, 6 * kFrame, "its end");
    ExpectScene(other, 9 * kFrame, "behind it");

    // Baked, it plays the same.
    const std::vector<Scene> mixed = Frames(kEnd);
    TheTavoMixerManager.RemoveNthTavoMixer(0, 1, 0);
    ExpectFrames(mixed, "baked");
}

// The transition that was found lets the mix end between two frames.
TEST_F(HostMixing, IsBakedAsItPlays) {
    const std::string move = SaveClip("host_bake_move.tva", start, end),
                      back = SaveClip("host_bake_back.tva", other, start);
    // Makes a mixer, fills it, records what it plays, bakes it and compares. Baking also removes
    // the mixer, so the next call starts without one and index 0 is right again.
    const auto expectBaked = [&](const char* what, auto fill) {
        MakeMixer();
        fill();
        TheMixer().SetDirty(true);
        Interval range;
        TheMixer().GetMixerInterval(range);
        // Two frames beyond the end are recorded too, so the scene that is held behind the mix is
        // part of the comparison.
        const std::vector<Scene> mixed = Frames(range.End() + 2 * kFrame);
        TheTavoMixerManager.RemoveNthTavoMixer(0, 1, 0);
        ExpectFrames(mixed, what);
    };
    expectBaked("clips that touch", [&] {
        AddClip(0, move);
        AddClip(0, back);
    });
    // Moved by half its length, the upper clip goes on after the lower one has ended, and the mix
    // changes from two layers to one on the way.
    expectBaked("a clip above that ends last", [&] {
        AddClip(0, move);
        AddClip(1, back).MoveClip(kEnd / 2);
    });
    // The lower clip is still there but muted, so it must not show through as the weight of the
    // upper one falls to 0 at kEnd.
    expectBaked("a clip that fades above a muted track", [&] {
        AddClip(0, back);
        TheMixer().trackgroups[0]->tracks[0]->SetMute(1);
        AddClip(1, move).SetWeightAtTime(kEnd, 0);
    });
}

TEST_F(HostMixing, GoesIntoCopiesOfItsObjects) {
    const std::string move = SaveClip("host_copied.tva", start, end),
                      next = SaveClip("host_copied2.tva", other, middle);
    MXtrack& track = *MakeMixer().trackgroups[0]->tracks[0];
    track.SetTrackType(kTransitionTrack);
    ASSERT_TRUE(track.AppendTavoClip(move.c_str(), nullptr, 0));
    ASSERT_TRUE(track.AppendTavoClip(next.c_str(), nullptr, 3 * kFrame));
    // This is read before the cloning, because the fixture's box is replaced by its copy in the
    // next step and later reads go to the copy.
    const std::vector<Scene> mixed = Frames(3 * kEnd);
    box = core->CloneNodes(Nodes({box}))[0];
    // The copy's position has no tie to the mixer any more, yet it must play the same motion by
    // itself.
    EXPECT_EQ(box->Controller()->PositionPart()->GetInterface(INTERFACE_MIX_SLAVE), nullptr);
    ExpectFrames(mixed, "copied");
}

TEST_F(HostMixing, GivesBackWhatItTook) {
    const std::string move = SaveClip("host_back.tva", start, end, 5 * kFrame);
    {
        // Keys are set while this object lives, so the block keeps the animating mode away from
        // the rest of the test.
        const AnimateScope keys(true);
        Set(other, 0);
        Set(start, 3 * kFrame);
        Set(end, 8 * kFrame);
    }
    // The objects' own motion is recorded before the mixer takes over their controllers; it is the
    // measure for what comes back.
    const std::vector<Scene> own = Frames(kEnd);
    MakeMixer();
    AddClip(0, move);
    const std::vector<Scene> mixed = Frames(kEnd);
    ExpectScene(start, 0, "a clip that began later in its file");

    // The removal is held as one step, which the Undo and Redo calls below take back and repeat as
    // a whole.
    theHold.Begin();
    GetTavoMotionClipMaster()->RemoveClipAssociation(*TheMixer().owner, false);
    theHold.Accept("Remove");
    ExpectFrames(own, "taken out");
    // These are the keys set at frames 0, 3 and 8: the original controller is back, not a baked
    // copy of the mix.
    EXPECT_EQ(box->Controller()->PositionPart()->NumKeys(), 3);
    theHold.Undo();
    ExpectFrames(mixed, "undone");
    theHold.Redo();
    ExpectFrames(own, "redone");
    // The mixer has to be there again before it can be baked.
    theHold.Undo();

    TheTavoMixerManager.RemoveNthTavoMixer(0, 1, 0);
    EXPECT_EQ(TheTavoMixerManager.NumTavoMixers(), 0);
    // Baking leaves the mixed motion behind as keys, so the frames stay the same without a mixer.
    EXPECT_GT(box->Controller()->PositionPart()->NumKeys(), 1);
    ExpectFrames(mixed, "baked");
    theHold.Undo();
    ExpectFrames(mixed, "mixed again");
}

// Another plug-in mixes an object's place alone: its own rotation stays, whatever the file has for it.
TEST_F(HostMixing, LeavesTracksThatAreNotMixed) {
    const std::string move = SaveClip("host_place.tva", start, end);
    // The pointer is kept to show at the end that the rotation has the very same controller, not
    // just the same values.
    Control* const rotation = box->Controller()->RotationPart();
    auto* const files = static_cast<IAnimationFiles*>(GetCOREInterface(ANIMATION_FILES_INTERFACE));
    Tab<NodeAndAnims*> lists = files->Tracks(Nodes({box}), false, false, false);
    // Only the position track of the box is left in the list, so the mixer is made for that alone.
    std::erase_if(lists[0]->tracks,
                  [](const XMLAnimTreeEntry& track) { return track.GetType() != TRACK_POSITION; });
    ASSERT_TRUE(TheTavoMixerManager.AddTavoMixer(lists, "Place"));
    // The lists are handed back after the mixer was made from them, and not before.
    files->FreeTracks(lists);
    ASSERT_TRUE(TheMixer().trackgroups[0]->tracks[0]->AppendTavoClip(move.c_str(), nullptr, 0));
    EXPECT_LT(Length(Get(kEnd).box - end.box), 0.01f);
    EXPECT_EQ(box->Controller()->RotationPart(), rotation);
}

TEST_F(HostMixing, GoesWithTheScene) {
    const std::string move = SaveClip("host_scene.tva", start, end),
                      rest = SaveClip("host_scene2.tva", other, end);
    const std::string path = testing::TempDir() + "host_mix.tavo";
    MakeMixer();
    AddClip(0, move);
    // The curve takes the weight first and then the time, while SetWeightAtTime of the clip, used
    // in IsBakedAsItPlays, takes the time first.
    AddClip(1, rest).weightCurve.SetWeightAtTime(0.25f, 0);
    TheMixer().SetDirty(true);
    const std::vector<Scene> mixed = Frames(kEnd);
    ASSERT_TRUE(core->SaveScene(path.c_str()));
    ASSERT_TRUE(core->OpenScene(path.c_str()));
    ASSERT_EQ(TheTavoMixerManager.NumTavoMixers(), 1);
    // Opening a scene replaces its nodes, so the fixture's pointers have to be looked up again
    // before any frame is read.
    box = core->FindNode("Box");
    camera = core->FindNode("Camera");
    EXPECT_STREQ(TheMixer().GetName(), "Props");
    // Finding the mixer through the camera shows that it is tied to the nodes that were just
    // loaded.
    EXPECT_EQ(TheTavoMixerManager.GetTavoMixer(camera), &TheMixer());
    ExpectFrames(mixed, "opened");

    // A merged scene brings its own mixer, and the one that was there goes on.
    ASSERT_TRUE(core->MergeScene(path.c_str(), Interface::MERGE_ALONGSIDE));
    ASSERT_EQ(TheTavoMixerManager.NumTavoMixers(), 2);
    ExpectFrames(mixed, "merged");
    // Where the objects stay those of the scene, so does their mixer.
    ASSERT_TRUE(core->MergeScene(path.c_str(), Interface::MERGE_SKIP));
    EXPECT_EQ(TheTavoMixerManager.NumTavoMixers(), 2);
    ExpectFrames(mixed, "merged again");
    // A track that is put into a list has another name, under which no file knows it.
    Control *const transform = box->Controller(), *const list = CreatePositionList();
    // The position controller goes into the list before the list takes its place. The other way
    // round, PositionPart would return the list itself.
    ASSERT_TRUE(list->AssignController(transform->PositionPart(), list->NumSubs() - 1));
    ASSERT_TRUE(transform->AssignController(list, 0));
    ExpectFrames(mixed, "in a list");
    ASSERT_TRUE(core->SaveScene(path.c_str()));
    ASSERT_TRUE(core->OpenScene(path.c_str()));
    EXPECT_EQ(TheTavoMixerManager.NumTavoMixers(), 2);
    box = core->FindNode("Box");
    camera = core->FindNode("Camera");
    ExpectFrames(mixed, "opened again");
    // A reset has to take both mixers away, the opened one and the merged one.
    core->ResetScene();
    EXPECT_EQ(TheTavoMixerManager.NumTavoMixers(), 0);
}

// The merged scene brings a list of mixers, which takes the place of the one that the steps before it
// changed.
TEST_F(HostMixing, ComesAndGoesByUndoAfterAnotherSceneWasMerged) {
    const std::string move = SaveClip("merged.tva", start, end), path = testing::TempDir() + "merged.tavo";
    INodeTab nodes = Nodes({AddBox("Lid", Point3())});
    TheTavoMixerManager.AddTavoMixer(nodes, "Lids");
    ASSERT_TRUE(core->SaveScene(path.c_str()));
    // The file now holds a mixer called Lids, and the scene no longer does. Clearing the undo
    // steps lets the history begin with the mixer made next, so undoing everything cannot bring
    // this one back.
    TheTavoMixerManager.RemoveNthTavoMixer(0, 0, 0);
    theHold.ClearUndo();

    MakeMixer();
    AddClip(0, move);
    const std::vector<Scene> mixed = Frames(kEnd);
    TheTavoMixerManager.RemoveNthTavoMixer(0, 0, 0);
    ASSERT_TRUE(core->MergeScene(path.c_str(), Interface::MERGE_ALONGSIDE));
    // Joins the names in the order of the manager, with a space after each, so one comparison
    // checks number, order and names.
    const auto names = [] {
        std::string all;
        for (int i = 0; i < TheTavoMixerManager.NumTavoMixers(); ++i)
            all += std::string(TheTavoMixerManager.GetNthTavoMixer(i)->GetName()) + " ";
        return all;
    };
    EXPECT_EQ(names(), "Lids ");
    // One step back reaches the deletion of Props. The merged mixer stays, so the restored one has
    // to join the new list behind it.
    theHold.Undo();
    EXPECT_EQ(names(), "Lids Props ");
    ExpectFrames(mixed, "undone");
    // Undo returns false when nothing is left, which takes the scene back to before Props was
    // made.
    while (theHold.Undo()) {
    }
    EXPECT_EQ(names(), "Lids ") << "before it was made";
    while (theHold.Redo()) {
    }
    // The names match those at the other end of the history, as Props is missing both before it
    // was made and after it was deleted. The added messages tell the two apart.
    EXPECT_EQ(names(), "Lids ") << "deleted again";
    theHold.Undo();
    ExpectFrames(mixed, "redone and undone");
    ASSERT_TRUE(core->SaveScene(path.c_str()));
    ASSERT_TRUE(core->OpenScene(path.c_str()));
    box = core->FindNode("Box");
    camera = core->FindNode("Camera");
    ExpectFrames(mixed, "opened");
}

TEST_F(HostMixing, TakesEachEditBackAndDoesItAgain) {
    const std::string move = SaveClip("host_undo.tva", start, end),
                      rest = SaveClip("host_undo2.tva", other, end),
                      third = SaveClip("host_undo3.tva", end, other);
    const std::string mix = testing::TempDir() + "host_undo.mix",
                      missing = testing::TempDir() + "no_such.tva";
    MakeMixer();
    // The edits run in this order, and each builds on those before it. They return non-zero for
    // success. They reach tracks and clips from the mixer anew instead of keeping pointers, which
    // an undo or a load could make stale.
    const std::vector<std::pair<const char*, std::function<int()>>> edits = {
        {"clip", [&] { return AddClip(0, move).globend; }},
        {"clip above", [&] { return AddClip(1, rest).globend; }},
        {"weight", [&] { return TheMixer().trackgroups[1]->tracks[0]->rowA[0]->SetWeight(0, 0.25f) + 1; }},
        {"objects of a trackgroup",
         [&] {
             TheMixer().trackgroups[1]->SetTavoFilter(Nodes({camera}));
             return 1;
         }},
        {"other file",
         [&] {
             MXclip& clip = *TheMixer().trackgroups[0]->tracks[0]->rowA[0];
             return clip.LoadTavoAnimationFile(1, third.c_str(), nullptr);
         }},
        {"saved, cleared and loaded",
         [&] {
             EXPECT_TRUE(TheMixer().SaveMixFile(mix.c_str()));
             TheMixer().ClearMixer();
             // The clearing is undone at once, so that loading is the one step this edit leaves
             // and a single Undo takes it back below.
             theHold.Undo();
             return TheMixer().LoadMixFile(mix.c_str(), 1);
         }},
        {"less", [&] { return TheMixer().DeleteTrackgroup(1); }},
    };
    // Entry 0 is the scene before any edit, and entry i + 1 the one after edit i. The number of
    // files in the reservoir is noted the same way.
    std::vector<std::vector<Scene>> states{Frames(kEnd)};
    std::vector<std::size_t> files{0};
    for (const auto& [what, edit] : edits) {
        EXPECT_TRUE(edit()) << what;
        states.push_back(Frames(kEnd));
        files.push_back(GetReservoir().tavoGroups.size());
    }
    // An append that fails must not leave an undo step, or the first Undo below would take that
    // back instead of the last edit.
    EXPECT_FALSE(TheMixer().trackgroups[0]->tracks[0]->AppendTavoClip(missing.c_str(), nullptr, 0));
    // With seven edits, i runs from 6 down to 1. Undoing edit i must bring back states[i], and the
    // reservoir must have let go of a file that came with that edit. The first clip stays.
    for (std::size_t i = edits.size(); i-- > 1;) {
        theHold.Undo();
        ExpectFrames(states[i], (std::string("without ") + edits[i].first).c_str());
        EXPECT_EQ(GetReservoir().tavoGroups.size(), files[i]) << edits[i].first;
    }
    for (std::size_t i = 1; i < edits.size(); ++i) {
        theHold.Redo();
        // Redoing edit i leads to the state after it, which is entry i + 1.
        ExpectFrames(states[i + 1], (std::string("again ") + edits[i].first).c_str());
    }
}

TEST_F(HostMixing, FilesKnowObjectsByTheirNames) {
    const std::string move = SaveClip("host_names.tva", start, end),
                      mix = testing::TempDir() + "host_names.mix";
    MakeMixer();
    AddClip(0, move);
    TheMixer().trackgroups[0]->SetTavoFilter(Nodes({camera}));
    TheMixer().trackgroups[0]->tracks[0]->rowA[0]->SetVelocityBlends(Nodes({box}));
    ASSERT_TRUE(TheMixer().SaveMixFile(mix.c_str()));

    GetTavoMotionClipMaster()->DeleteAllClipAssociations(false, 0);
    // The new mixer lists the same objects with the camera first. A file that knew them by
    // position could confuse the two, so the filter and the velocity blend are each given a
    // different object.
    GetTavoMotionClipMaster()->CreateClipAssociation("Other order", Nodes({camera, box}));
    ASSERT_TRUE(TheMixer().LoadMixFile(mix.c_str(), 1));
    INodeTab driven, blended;
    TheMixer().trackgroups[0]->GetTavoFilter(driven);
    TheMixer().trackgroups[0]->tracks[0]->rowA[0]->GetVelocityBlends(blended);
    ASSERT_EQ(driven.Count(), 1);
    EXPECT_EQ(driven[0], camera);
    ASSERT_EQ(blended.Count(), 1);
    EXPECT_EQ(blended[0], box);
}

TEST_F(HostMixing, TakesFilesThatTheUserChooses) {
    const std::string move = SaveClip("host_chosen.tva", start, end),
                      rest = SaveClip("host_chosen2.tva", other, other);
    MXtrack& track = *MakeMixer().trackgroups[0]->tracks[0];
    // The command adds to selected tracks, so the track has to be selected first.
    track.selected = 1;
    EXPECT_FALSE(AddClipFilesToTrack(GetMixerMain())) << "nothing was chosen";
    // This stands in for the user's answer to the file dialog.
    HostUser::PickAnimationFiles({move, rest});
    ASSERT_TRUE(AddClipFilesToTrack(GetMixerMain()));
    ASSERT_EQ(track.rowA.size(), 2u);
    ExpectScene(middle, kEnd / 2, "chosen");

    // Just the first clip is selected. It gets the file of the second, which stands still, so the
    // scene at its middle turns from middle to other.
    track.rowA[0]->selected = 1;
    EXPECT_TRUE(ReplaceSelectedTavoClipSources(GetMixerMain(), ClipAlone, track.rowA[1]->source->file));
    ExpectScene(other, kEnd / 2, "replaced");
}

TEST_F(HostMixing, EndsWithItsLastObject) {
    const std::string move = SaveClip("host_last.tva", start, end);
    MakeMixer();
    AddClip(0, move);
    camera->Delete(0, false);
    // Without undo steps nothing has to keep the deleted camera any longer, so the renaming below
    // must not come upon it in the mixer.
    theHold.ClearUndo();
    box->SetName("Crate");  // looks through all that are mixed
    EXPECT_EQ(TheTavoMixerManager.NumTavoMixers(), 1);
    // The position is read directly, because a whole Scene also contains values of the camera,
    // which is gone.
    const Point3 place = Read<Point3>(box->Controller()->PositionPart(), kEnd / 2);
    EXPECT_LT(Length(place - middle.box), 0.01f);

    theHold.Begin();
    // With its last object the mixer goes as well. Both belong to the same held step, so one Undo
    // has to restore the box together with its mix.
    box->Delete(0, false);
    theHold.Accept("Delete");
    EXPECT_EQ(TheTavoMixerManager.NumTavoMixers(), 0);
    theHold.Undo();
    ASSERT_EQ(TheTavoMixerManager.NumTavoMixers(), 1);
    EXPECT_EQ(Read<Point3>(box->Controller()->PositionPart(), kEnd / 2), place);
}

}  // namespace
