// Objects that the user puts into a mixer, and takes out of it.
#include <filesystem>

#include "kavel/hostmixer/host_object_choice.h"
#include "kavel/hostmixer/resources.h"
#include "kavel/mixer/window/mixer_layout.h"
#include "kavel/mixer/window/mixer_window.h"
#include "kavel/mixer/window/picking.h"
#include "platform/host/edit/hold.h"
#include "platform/host/files/assets.h"
#include "platform/host/host_user.h"
#include "platform/windows/dialog.h"
#include "platform/windows/user.h"
#include "platform/windows/window.h"
#include "tests/kavel/hostmixer/mixed_objects.h"

namespace {

using namespace kavel;

// Drives mixers of scene objects the way a user would and checks what the scene then plays. The
// fixture adds two readers to MixedObjects, whose box, camera and core the tests share. An answer
// to a dialog is mostly prepared first, with PickNodes or InDialog, and the command that opens the
// dialog comes after it. Many tests sample the motion before a change, then change objects, names,
// tracks or files, and compare the same frames again. Undoing, or saving and opening the scene, is
// often the last step, as the mix has to survive these too.
class MixerObjects : public MixedObjects {
  protected:
    // A null node gives an empty name rather than being left out, so a hole in the mixer's list
    // shows up in a comparison. The order is that of the mixer, which clip settings refer to by
    // index.
    std::vector<std::string> Names() {
        INodeTab nodes;
        TheMixer().GetNodes(nodes);
        std::vector<std::string> names;
        for (INode* node : nodes) names.push_back(node ? node->Name() : "");
        return names;
    }
    // Gives an empty string where nothing was logged, so that a missing message fails a comparison
    // instead of reading from an empty log.
    static std::string LastText() { return User::log.empty() ? "" : User::log.back().text; }
};

using Strings = std::vector<std::string>;

TEST_F(MixerObjects, AreChosenByTheUser) {
    box->Attach(AddBox("Lid", Point3()), true);
    // The camera is selected first and the box added to it, yet the suggested name is expected to
    // be that of the box, because the lid hangs from it.
    core->ClearSelection();
    core->Select(camera);
    core->Select(box, false);

    // An empty choice ends in a message and adds no mixer: the count is one after the next, filled
    // choice.
    HostUser::PickNodes({});
    AddHostObjectMixer(GetMixerMain());
    EXPECT_EQ(LastText(), "No object is chosen.");
    HostUser::PickNodes({"Box", "Camera"});
    AddHostObjectMixer(GetMixerMain());
    ASSERT_EQ(TheTavoMixerManager.NumTavoMixers(), 1);
    EXPECT_STREQ(TheMixer().GetName(), "Box") << "it has the lid";
    TheMixer().SetName("Toys");
    theHold.Undo();
    EXPECT_STREQ(TheMixer().GetName(), "Box");
    theHold.Redo();
    EXPECT_STREQ(TheMixer().GetName(), "Toys");
    // Takes the new name back once more, so that "Box" is in use when the second mixer asks for it
    // below.
    theHold.Undo();
    EXPECT_EQ(Names(), Strings({"Box", "Camera"}));

    // What lies in a mixer isn't offered for another one.
    HostUser::PickNodes({"Box", "Lid"}, "Box");
    AddHostObjectMixer(GetMixerMain());
    EXPECT_EQ(LastText(), "Another mixer has this name.");
    // With a free name the same choice is accepted. The undo below then takes the whole new mixer
    // away in one step.
    HostUser::PickNodes({"Box", "Lid"}, "Other");
    AddHostObjectMixer(GetMixerMain());
    ASSERT_EQ(TheTavoMixerManager.NumTavoMixers(), 2);
    theHold.Undo();
    EXPECT_EQ(TheTavoMixerManager.NumTavoMixers(), 1);
}

TEST_F(MixerObjects, ComeAndGo) {
    // Saved before the lid exists, so the clips have no keys for it.
    const std::string move = SaveClip("objects.tva", start, end);
    INode* const lid = AddBox("Lid", Point3(3, 3, 3));
    // Clip settings store places in this list: box 0, lid 1, camera 2. They have to be renumbered
    // whenever the list changes, which the checks below follow.
    INodeTab nodes = Nodes({box, lid, camera});
    ASSERT_TRUE(TheTavoMixerManager.AddTavoMixer(nodes, "Props"));
    MXclip& clip = AddClip(0, move);
    AddClip(1, move);
    TheMixer().trackgroups[1]->SetTavoFilter(Nodes({camera}));
    // Stored as 1 and 2. Once the box has left, the same two objects are 0 and 1.
    clip.SetVelocityBlends(Nodes({lid, camera}));
    clip.SetSubBlendNodes(Nodes({box}));  // beside the lid
    const std::vector<Scene> mixed = Frames(kEnd);

    // The box leaves with the mix as keys, and another object comes.
    TheMixer().selected = 1;
    HostUser::PickNodes({"Lid", "Camera"}, "Rest", true);
    EditSelectedHostObjectMixer(GetMixerMain());
    EXPECT_STREQ(TheMixer().GetName(), "Rest");
    EXPECT_EQ(Names(), Strings({"Lid", "Camera"}));
    ExpectFrames(mixed, "without the box");
    // More than one key shows that the motion was written into the box's own controller, not just
    // its last place.
    EXPECT_GT(box->Controller()->PositionPart()->NumKeys(), 1);
    EXPECT_EQ(clip.settings.velocityBlends, std::vector<int>({0, 1}));
    EXPECT_TRUE(clip.settings.subBlendNodes.empty());

    // The lid leaves and the box returns, behind the camera. Of the velocity blends {lid 0, camera
    // 1} the lid's entry goes, and the camera's becomes 0.
    nodes = Nodes({camera, box});
    TheMixer().SetNodes(nodes, 0);
    EXPECT_EQ(Names(), Strings({"Camera", "Box"}));
    ExpectFrames(mixed, "with the box again");
    EXPECT_EQ(clip.settings.velocityBlends, std::vector<int>({0}));
    // An object that has left must not keep a controller that is still tied to the mixer.
    EXPECT_EQ(lid->Controller()->PositionPart()->GetInterface(INTERFACE_MIX_SLAVE), nullptr);
    INodeTab driven;
    TheMixer().trackgroups[1]->GetTavoFilter(driven);
    // The filter named the camera alone. The box that came in later is added to it, which makes
    // two.
    EXPECT_EQ(driven.Count(), 2) << "new objects are driven";

    // Choosing nothing while editing removes the mixer itself, and one undo has to bring it back
    // with the same motion.
    HostUser::PickNodes({});
    EditSelectedHostObjectMixer(GetMixerMain());
    EXPECT_EQ(TheTavoMixerManager.NumTavoMixers(), 0);
    theHold.Undo();
    ASSERT_EQ(TheTavoMixerManager.NumTavoMixers(), 1);
    ExpectFrames(mixed, "undone");
}

// The lid has the first keys of the file.
TEST_F(MixerObjects, KeepTheirTimesWithoutTheFirstOne) {
    INode* const lid = AddBox("Lid", Point3(3, 3, 3));
    INodeTab nodes = Nodes({box, camera, lid});
    const std::string file = testing::TempDir() + "first_keys.tva",
                      scene = testing::TempDir() + "first_keys.tavo";
    {
        // Keys are set only while this scope lives. The lid's first key is at frame -4, four
        // frames before those of the box and camera, so the file starts with an object that is
        // about to leave.
        const AnimateScope keys(true);
        Set(start, 0);
        Set(end, kEnd);
        for (const int frame : {-4, 2}) lid->Move(frame * kFrame, Matrix3(), Point3(0, 0, 5));
    }
    auto* const files = static_cast<IAnimationFiles*>(GetCOREInterface(ANIMATION_FILES_INTERFACE));
    ASSERT_TRUE(files->Save(file.c_str(), nodes));
    ASSERT_TRUE(TheTavoMixerManager.AddTavoMixer(nodes, "Props"));
    AddClip(0, file);
    const std::vector<Scene> mixed = Frames(kEnd);
    // If the clip took its start from the objects that are left, it would begin at frame 0 instead
    // of -4, and all motion would shift by four frames.
    nodes = Nodes({box, camera});
    TheMixer().SetNodes(nodes, 0);
    ExpectFrames(mixed, "without the lid");
    ASSERT_TRUE(core->SaveScene(scene.c_str()));
    ASSERT_TRUE(core->OpenScene(scene.c_str()));
    // Opening a scene replaces its nodes, so the old pointers have to be looked up again by name
    // before the next reading.
    box = core->FindNode("Box");
    camera = core->FindNode("Camera");
    ExpectFrames(mixed, "opened without it");
}

// The second clip moves the camera alone, which is deleted. The clip keeps its place, and cuts the first one
// short.
TEST_F(MixerObjects, LeaveTheirClipsWhereTheyAre) {
    const std::string both = SaveClip("with_camera.tva", start, end),
                      path = testing::TempDir() + "without_camera.tavo",
                      mix = testing::TempDir() + "without_camera.mix";
    // Under another name the box is saved as "Other", so this file has nothing for a "Box". The
    // name is put back before the mixer is made.
    box->SetName("Other");
    const std::string only = SaveClip("camera_alone.tva", start, end);
    box->SetName("Box");
    MakeMixer();
    MXtrack& track = *TheMixer().trackgroups[0]->tracks[0];
    track.SetTrackType(kTransitionTrack);
    for (const std::string& file : {both, only, only})
        ASSERT_TRUE(track.AppendTavoClip(file.c_str(), nullptr, 0));
    track.rowB[0]->MoveClip(-4 * kFrame);
    // Reads the box's x at frames 0 to 20. It finds the node by name each time, as the scene is
    // opened anew between calls.
    const auto places = [&] {
        std::vector<float> along;
        for (int frame = 0; frame <= 20; ++frame)
            along.push_back(
                Read<Point3>(core->FindNode("Box")->Controller()->PositionPart(), frame * kFrame).x);
        return along;
    };
    // The reference is taken after the deletion. From here on the second and third clips move
    // nothing in the scene, but still have to hold their times.
    camera->Delete(0, false);
    const std::vector<float> left = places();
    ASSERT_LT(left.back(), 90);
    // The second round saves what the first one opened, which shows losses that appear only when
    // loaded data is written again.
    for (const char* what : {"opened", "saved and opened again"}) {
        ASSERT_TRUE(core->SaveScene(path.c_str()));
        ASSERT_TRUE(core->OpenScene(path.c_str()));
        EXPECT_EQ(places(), left) << what;
    }
    ASSERT_TRUE(TheMixer().SaveMixFile(mix.c_str()));
    ASSERT_TRUE(TheMixer().LoadMixFile(mix.c_str(), 1));
    EXPECT_EQ(places(), left) << "from a mix file";
    EXPECT_FALSE(TheMixer().UsesMissingSource());
}

// What a trackgroup drives is chosen in a dialog.
TEST_F(MixerObjects, AreChosenForATrackgroup) {
    INode* const lid = AddBox("Lid", Point3());
    box->Attach(lid, true);
    core->AddNamedSet("Views", Nodes({camera}));
    INodeTab nodes = Nodes({box, lid, camera});
    ASSERT_TRUE(TheTavoMixerManager.AddTavoMixer(nodes, "Props"));
    MXtrackgroup& group = *TheMixer().trackgroups[0];
    const auto chosen = [&] {
        INodeTab driven;
        group.GetTavoFilter(driven);
        Strings names;
        for (INode* node : driven) names.push_back(node->Name());
        return names;
    };
    // The uses build on each other, as the group keeps its filter in between. Inverting {Box, Lid}
    // out of three objects leaves {Camera}. The pattern "l*" finds "Lid" whatever the case, and
    // the set "Views" holds the camera.
    const std::vector<std::pair<std::function<void(HWND)>, Strings>> uses = {
        {[](HWND dialog) {
             User::SavePicture(dialog, testing::TempDir() + "node_picker.png");
             User::Press(dialog, objects_dialog::None);
             // With subtrees on, choosing the line of the box alone also takes the lid that hangs
             // from it.
             User::Press(dialog, objects_dialog::Subtrees);
             User::Select(dialog, objects_dialog::List, {0});
         },
         {"Box", "Lid"}},
        {[](HWND dialog) { User::Press(dialog, objects_dialog::Invert); }, {"Camera"}},
        {[](HWND dialog) { HostUser::Return(dialog, objects_dialog::Pattern, "l*"); }, {"Lid"}},
        {[](HWND dialog) { User::Select(dialog, objects_dialog::SelectionSets, {0}); }, {"Camera"}},
    };
    for (const auto& [use, expected] : uses) {
        User::InDialog(trackgroup_objects_dialog::Dialog, [&](HWND dialog) {
            use(dialog);
            User::Press(dialog, IDOK);
        });
        EXPECT_TRUE(TheMixer().EditTrackgroupFilter(group));
        EXPECT_EQ(chosen(), expected);
    }
    // No handler waits for the dialog now, so it closes without OK, and the call reports that
    // nothing was changed.
    EXPECT_FALSE(TheMixer().EditTrackgroupFilter(group)) << "closed";
}

// Clips know the tracks of their objects by name.
TEST_F(MixerObjects, CanBeRenamed) {
    const std::string folder = testing::TempDir() + "renamed/";
    // Whatever an earlier run left here would be counted by maps() below.
    std::filesystem::remove_all(folder);
    std::filesystem::create_directories(folder);
    const std::string move = SaveClip("renamed/move.tva", start, end),
                      rest = SaveClip("renamed/rest.tva", other, end);
    MakeMixer();
    AddClip(0, move);
    // A weight of a quarter lets both files show in the mix, so a track lost from either one
    // changes the frames.
    AddClip(1, rest).weightCurve.SetWeightAtTime(0.25f, 0);
    TheMixer().SetDirty(true);
    const std::vector<Scene> mixed = Frames(kEnd);
    // Counts what lies beside the clips. Two clip files are in use, so an accepted rename is
    // expected to leave two such files.
    const auto maps = [&] {
        int count = 0;
        for (const auto& file : std::filesystem::directory_iterator(folder))
            count += file.path().extension() != ".tva";
        return count;
    };
    const std::string scene = folder + "scene.tavo";
    // The scene lies in the counted folder and is therefore removed after opening. Nodes are
    // fetched by their place in the mixer, since their names are what changes here.
    const auto reopen = [&] {
        ASSERT_TRUE(core->SaveScene(scene.c_str()));
        ASSERT_TRUE(core->OpenScene(scene.c_str()));
        std::filesystem::remove(scene);
        ASSERT_EQ(TheTavoMixerManager.NumTavoMixers(), 1);
        INodeTab nodes;
        TheMixer().GetNodes(nodes);
        box = nodes[0];
        camera = nodes[1];
    };

    User::log.clear();
    AddBox("Lid", Point3())->SetName("Cover");
    EXPECT_TRUE(User::log.empty()) << "of no mixer";
    box->SetName("Crate");  // the dialog is closed
    ASSERT_EQ(User::log.size(), 1u);
    EXPECT_EQ(maps(), 0);
    User::InDialog(renamed_objects_dialog::Dialog, [](HWND dialog) {
        User::SavePicture(dialog, testing::TempDir() + "renamed.png");
        User::Press(dialog, renamed_objects_dialog::DontAskAgain);
        User::Press(dialog, IDOK);
    });
    // The box was renamed without an accepted answer. The frames after reopening match for it too,
    // so this answer has to cover both objects. It also stops the question for the renames that
    // follow.
    camera->SetName("Eye");
    EXPECT_EQ(maps(), 2);
    reopen();
    ExpectFrames(mixed, "opened");

    // Once more, which the user takes back. The objects exchange their names.
    theHold.Begin();
    box->SetName("Third");
    camera->SetName("Crate");
    box->SetName("Eye");
    theHold.Accept("Rename");
    reopen();
    ExpectFrames(mixed, "exchanged");
    box->SetName("Crate");
    theHold.Begin();
    box->SetName("Barrel");
    theHold.Accept("Rename");
    // Undo has to take back what the clips know of the rename as well, or they would look for
    // "Barrel".
    theHold.Undo();
    EXPECT_STREQ(box->Name(), "Crate");
    reopen();
    ExpectFrames(mixed, "undone");
}

// The host lists the files of clips, and its user may choose others.
// Each mixer plays what the file has for its own objects.
TEST_F(MixerObjects, TakeClipsFromOtherMixers) {
    const std::string file = SaveClip("of_both.tva", start, end);
    MixerMain& editor = GetMixerMain();
    OpenWindow(editor, GetCOREInterface()->MainWindow(), nullptr);
    // Each mixer gets one object, while the file holds both. The clip dragged from the first to
    // the second must then move the camera instead of the box.
    for (INode* node : {box, camera}) {
        INodeTab nodes = Nodes({node});
        ASSERT_TRUE(TheTavoMixerManager.AddTavoMixer(nodes, node->Name()));
    }
    const auto trackOf = [&](int mixer) -> MXtrack& {
        return *static_cast<TavoMixer&>(*TheTavoMixerManager.GetNthTavoMixer(mixer))
                    .trackgroups[0]
                    ->tracks[0];
    };
    ASSERT_TRUE(trackOf(0).AppendTavoClip(file.c_str(), nullptr, 0));
    // The mouse positions come from the row rectangles, which are valid only after a layout with
    // the new clip.
    UpdateLayout(editor, true);
    editor.view.scrollOriginX = -40;
    editor.view.pixelsPerTick = 0.1f;
    GetCOREInterface()->SetTime(-10 * kFrame);
    ProcessMessages();
    const auto mouse = [&](int message, const MXtrack& track) {
        const RECT& row = track.rowA.rect;
        User::Mouse(editor.windows.trackPane, message, TimeToScreenX(kEnd / 2), (row.top + row.bottom) / 2);
    };
    mouse(WM_MOUSEMOVE, trackOf(0));
    mouse(WM_LBUTTONDOWN, trackOf(0));
    mouse(WM_MOUSEMOVE, trackOf(1));
    mouse(WM_LBUTTONUP, trackOf(1));
    ASSERT_EQ(trackOf(1).rowA.size(), 1u);
    EXPECT_TRUE(trackOf(0).rowA.empty());
    EXPECT_NEAR(Get(kEnd / 2).cameraX, middle.cameraX, 0.001f);
    theHold.Undo();
    EXPECT_NEAR(Get(kEnd / 2).box.x, middle.box.x, 0.01f);
}

TEST_F(MixerObjects, PlayFilesThatTheHostKnows) {
    const std::string move = SaveClip("listed.tva", start, end), rest = SaveClip("listed2.tva", other, other);
    MakeMixer();
    AddClip(0, move);
    // With flags 0 the enumeration hands over file names, with LIST_ACCESSORS an accessor for each
    // use of a file. An empty next only lists; otherwise each accessor is asked to take that file.
    class Listing : public AssetEnumCallback {
      public:
        void TakeFile(const AssetUser& asset) override { files.push_back(asset.FileName()); }
        void TakeAccessor(IAssetAccessor& accessor) override {
            clients.push_back(accessor.GetAssetClientDesc());
            if (!next.empty()) isTaken = accessor.SetAsset(IAssetManager::Get().AssetFor(next.c_str()));
        }
        Strings files, clients;
        std::string next;
        bool isTaken = false;
    } listing;
    GetTavoMotionClipMaster()->EnumAuxFiles(listing, 0);
    EXPECT_EQ(listing.files, Strings({move}));
    // A file that doesn't exist is refused, and the clip goes on with the one it had.
    listing.next = testing::TempDir() + "no_such.tva";
    GetTavoMotionClipMaster()->EnumAuxFiles(listing, LIST_ACCESSORS);
    EXPECT_EQ(listing.clients, Strings({"Props"}));
    EXPECT_FALSE(listing.isTaken);
    ExpectScene(middle, kEnd / 2, "as before");
    // This file has the same scene at both ends, so the middle of the clip shows it unchanged.
    listing.next = rest;
    GetTavoMotionClipMaster()->EnumAuxFiles(listing, LIST_ACCESSORS);
    EXPECT_TRUE(listing.isTaken);
    ExpectScene(other, kEnd / 2, "another file");
}

}  // namespace
