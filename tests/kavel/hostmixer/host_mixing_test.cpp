// Clips of a box and a camera become one motion, which a calculation on paper gives as well.
#include <functional>
#include <numbers>

#include "kavel/hostmixer/host_mixers.h"
#include "kavel/hostmixer/tavo_mixer_manager.h"
#include "kavel/mixer/clip_replacement.h"
#include "kavel/mixer/mixer_main.h"
#include "platform/host/controllers/keyed_controllers.h"
#include "platform/host/core/class_desc.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/edit/animate.h"
#include "platform/host/files/anim_files.h"
#include "platform/host/files/scene_stream.h"
#include "tests/fixtures/plugin_test.h"

namespace {

using namespace kavel;

constexpr int kFrame = 160, kEnd = 10 * kFrame;
constexpr Class_ID kLensClass(0x4C656E73, 1);

// What a camera shows: it has one plain number, its field of view.
class Lens : public DummyObject {
  public:
    ~Lens() override { DeleteAllRefsFromMe(); }
    Class_ID ClassID() override { return kLensClass; }
    int NumRefs() override { return 1; }
    ReferenceTarget* GetReference(int i) override { return i == 0 ? view : nullptr; }
    void SetReference(int i, ReferenceTarget* target) override {
        if (i == 0) view = static_cast<Control*>(target);
    }
    int NumSubs() override { return 1; }
    Animatable* SubAnim(int) override { return view; }
    CStr SubAnimName(int) override { return "Field of View"; }

    Control* view = nullptr;
};
HostClassDesc lensClass("Lens", SUPER_CLASS_DUMMY, kLensClass, []() -> ReferenceTarget* { return new Lens; });

template <class T>
T Read(Control* control, int t) {
    T value{};
    Interval valid = Interval::AllTime();
    control->GetValue(t, &value, valid, METHOD_ABSOLUTE);
    return value;
}

struct Scene {
    Point3 box;          // its place
    float turn, size;    // about z, in degrees; along all axes
    float cameraX, pan;  // single axes, the second in degrees
    float view;          // a plain number
};

class HostMixing : public PluginTest {
  protected:
    HostMixing() {
        auto* const lens = new Lens;
        camera = core->NewNode(lens);
        camera->SetName("Camera");
        lens->ReplaceReference(0, CreateInterpFloat());
        camera->Controller()->SetPositionPart(CreatePositionXYZ());
        camera->Controller()->SetRotationPart(CreateEulerXYZ());
    }

    void Set(const Scene& scene, int t) {
        constexpr float kDegree = std::numbers::pi_v<float> / 180;
        const auto set = [&](Control* track, auto value) { track->SetValue(t, &value); };
        set(box->Controller()->PositionPart(), scene.box);
        set(box->Controller()->RotationPart(), QFromAngAxis(-scene.turn * kDegree, Point3(0, 0, 1)));
        set(box->Controller()->ScalePart(), ScaleValue(Point3(1, 1, 1) * scene.size));
        set(Axis(camera->Controller()->PositionPart(), 0), scene.cameraX);
        set(Axis(camera->Controller()->RotationPart(), 2), scene.pan * kDegree);
        set(LensOf(camera), scene.view);
    }
    Scene Get(int t) {
        constexpr float kDegrees = 180 / std::numbers::pi_v<float>;
        float angle = 0;
        Point3 axis;
        AngAxisFromQ(Read<Quat>(box->Controller()->RotationPart(), t), angle, axis);
        if (angle > std::numbers::pi_v<float>) angle -= 2 * std::numbers::pi_v<float>;
        return {Read<Point3>(box->Controller()->PositionPart(), t),
                -angle * axis.z * kDegrees,
                Read<ScaleValue>(box->Controller()->ScalePart(), t).s.x,
                Read<float>(Axis(camera->Controller()->PositionPart(), 0), t),
                Read<float>(Axis(camera->Controller()->RotationPart(), 2), t) * kDegrees,
                Read<float>(LensOf(camera), t)};
    }
    static Control* Axis(Control* control, int i) { return static_cast<Control*>(control->SubAnim(i)); }
    static Control* LensOf(INode* node) { return static_cast<Control*>(node->NodeObject()->SubAnim(0)); }

    // From one state to the other in ten frames, in a file; the objects are as before.
    std::string SaveClip(const char* name, const Scene& start, const Scene& end, int at = 0) {
        theHold.Begin();
        {
            const AnimateScope keys(true);
            Set(start, at);
            Set(end, at + kEnd);
        }
        const std::string path = testing::TempDir() + name;
        auto* const files = static_cast<IAnimationFiles*>(GetCOREInterface(ANIMATION_FILES_INTERFACE));
        EXPECT_TRUE(files->Save(path.c_str(), Nodes({box, camera})));
        theHold.Cancel();
        return path;
    }
    TavoMixer& MakeMixer() {
        INodeTab nodes = Nodes({box, camera});
        EXPECT_TRUE(TheTavoMixerManager.AddTavoMixer(nodes, "Props"));
        return TheMixer();
    }
    TavoMixer& TheMixer() { return static_cast<TavoMixer&>(*TheTavoMixerManager.GetNthTavoMixer(0)); }
    MXclip& AddClip(int trackgroup, const std::string& file) {
        TavoMixer& mixer = TheMixer();
        while (mixer.NumTrackgroups() <= trackgroup) mixer.InsertTrackgroup(mixer.NumTrackgroups());
        MXtrack& track = *mixer.trackgroups[trackgroup]->tracks[0];
        EXPECT_TRUE(track.AppendTavoClip(file.c_str(), nullptr, 0));
        return *track.rowA.back();
    }
    void ExpectScene(const Scene& expected, int t, const char* what) {
        SCOPED_TRACE(std::string(what) + " at frame " + std::to_string(t / kFrame));
        const Scene seen = Get(t);
        EXPECT_LT(Length(seen.box - expected.box), 0.01f)
            << seen.box.x << " " << seen.box.y << " " << seen.box.z;
        EXPECT_NEAR(seen.turn, expected.turn, 0.05f);
        EXPECT_NEAR(seen.size, expected.size, 0.001f);
        EXPECT_NEAR(seen.cameraX, expected.cameraX, 0.001f);
        EXPECT_NEAR(seen.pan, expected.pan, 0.01f);
        EXPECT_NEAR(seen.view, expected.view, 0.001f);
    }
    std::vector<Scene> Frames(int last) {
        std::vector<Scene> frames;
        for (int t = 0; t <= last; t += kFrame) frames.push_back(Get(t));
        return frames;
    }
    void ExpectFrames(const std::vector<Scene>& expected, const char* what) {
        for (std::size_t i = 0; i < expected.size(); ++i) ExpectScene(expected[i], int(i) * kFrame, what);
    }

    INode* box = AddBox("Box", Point3(7, 0, 0));
    INode* camera = nullptr;
    const Scene start{{0, 0, 0}, 0, 1, 0, 0, 30};
    const Scene end{{100, 0, 0}, 90, 2, 10, 40, 60};
    const Scene middle{{50, 0, 0}, 45, 1.5f, 5, 20, 45};
    const Scene other{{0, 40, 0}, -45, 3, 20, 60, 90};
};

TEST_F(HostMixing, BlendsWarpsAndLayersClips) {
    const std::string move = SaveClip("host_move.tva", start, end),
                      rest = SaveClip("host_rest.tva", other, other);
    MakeMixer();
    MXclip& clip = AddClip(0, move);
    EXPECT_EQ(clip.orgend, kEnd);
    ExpectScene(start, 0, "one clip");
    ExpectScene(middle, kEnd / 2, "one clip");
    ExpectScene(end, kEnd, "one clip");
    ExpectScene(end, 3 * kEnd, "after the clip");

    // Half of another clip above it.
    MXclip& above = AddClip(1, rest);
    above.SetGlobalEnd(2 * kEnd);
    above.weightCurve.keys.clear();
    above.weightCurve.defaultWeight = 0.5f;
    TheMixer().SetDirty(true);
    const Scene half{{25, 20, 0}, 0, 2.25f, 12.5f, 40, 67.5f};
    ExpectScene(half, kEnd / 2, "two layers");

    // One object alone: the other one keeps to the lower layer.
    TheMixer().trackgroups[1]->SetTavoFilter(Nodes({camera}));
    ExpectScene({middle.box, middle.turn, middle.size, half.cameraX, half.pan, half.view}, kEnd / 2,
                "filter");
    TheMixer().trackgroups[1]->tracks[0]->SetMute(1);

    // Half as fast, and then bent: the middle is shown after a quarter.
    clip.SetGlobalEnd(2 * kEnd);
    ExpectScene(middle, kEnd, "half speed");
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
    track.SetTrackType(kTransitionTrack);
    ASSERT_TRUE(track.AppendTavoClip(move.c_str(), nullptr, 0));
    ASSERT_TRUE(track.AppendTavoClip(rest.c_str(), nullptr, 0));

    // From frame 4 to frame 6 of the first clip, in whose middle both count the same.
    MXclip &from = *track.rowA[0], &to = *track.rowB[0];
    to.SetGlobalEnd(2 * kEnd);
    to.MoveClip(4 * kFrame - to.globstart);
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

TEST_F(HostMixing, GivesBackWhatItTook) {
    const std::string move = SaveClip("host_back.tva", start, end, 5 * kFrame);
    {
        const AnimateScope keys(true);
        Set(other, 0);
        Set(start, 3 * kFrame);
        Set(end, 8 * kFrame);
    }
    const std::vector<Scene> own = Frames(kEnd);
    MakeMixer();
    AddClip(0, move);
    const std::vector<Scene> mixed = Frames(kEnd);
    ExpectScene(start, 0, "a clip that began later in its file");

    theHold.Begin();
    GetTavoMotionClipMaster()->RemoveClipAssociation(*TheMixer().owner, false);
    theHold.Accept("Remove");
    ExpectFrames(own, "taken out");
    EXPECT_EQ(box->Controller()->PositionPart()->NumKeys(), 3);
    theHold.Undo();
    ExpectFrames(mixed, "undone");
    theHold.Redo();
    ExpectFrames(own, "redone");
    theHold.Undo();

    TheTavoMixerManager.RemoveNthTavoMixer(0, 1, 0);
    EXPECT_EQ(TheTavoMixerManager.NumTavoMixers(), 0);
    EXPECT_GT(box->Controller()->PositionPart()->NumKeys(), 1);
    ExpectFrames(mixed, "baked");
    theHold.Undo();
    ExpectFrames(mixed, "mixed again");
}

TEST_F(HostMixing, GoesWithTheScene) {
    const std::string move = SaveClip("host_scene.tva", start, end),
                      rest = SaveClip("host_scene2.tva", other, end);
    const std::string path = testing::TempDir() + "host_mix.tavo";
    MakeMixer();
    AddClip(0, move);
    AddClip(1, rest).weightCurve.SetWeightAtTime(0.25f, 0);
    TheMixer().SetDirty(true);
    const std::vector<Scene> mixed = Frames(kEnd);
    ASSERT_TRUE(core->SaveScene(path.c_str()));
    ASSERT_TRUE(core->OpenScene(path.c_str()));
    ASSERT_EQ(TheTavoMixerManager.NumTavoMixers(), 1);
    box = core->FindNode("Box");
    camera = core->FindNode("Camera");
    EXPECT_STREQ(TheMixer().GetName(), "Props");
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
    ASSERT_TRUE(core->SaveScene(path.c_str()));
    ASSERT_TRUE(core->OpenScene(path.c_str()));
    EXPECT_EQ(TheTavoMixerManager.NumTavoMixers(), 2);
    box = core->FindNode("Box");
    camera = core->FindNode("Camera");
    ExpectFrames(mixed, "opened again");
    core->ResetScene();
    EXPECT_EQ(TheTavoMixerManager.NumTavoMixers(), 0);
}

TEST_F(HostMixing, TakesEachEditBackAndDoesItAgain) {
    const std::string move = SaveClip("host_undo.tva", start, end),
                      rest = SaveClip("host_undo2.tva", other, end);
    const std::string mix = testing::TempDir() + "host_undo.mix",
                      missing = testing::TempDir() + "no_such.tva";
    MakeMixer();
    const std::vector<std::pair<const char*, std::function<int()>>> edits = {
        {"clip", [&] { return AddClip(0, move).globend; }},
        {"clip above", [&] { return AddClip(1, rest).globend; }},
        {"weight", [&] { return TheMixer().trackgroups[1]->tracks[0]->rowA[0]->SetWeight(0, 0.25f) + 1; }},
        {"other file",
         [&] {
             MXclip& clip = *TheMixer().trackgroups[0]->tracks[0]->rowA[0];
             return clip.LoadTavoAnimationFile(1, rest.c_str(), nullptr);
         }},
        {"saved, cleared and loaded",
         [&] {
             EXPECT_TRUE(TheMixer().SaveMixFile(mix.c_str()));
             TheMixer().ClearMixer();
             theHold.Undo();
             return TheMixer().LoadMixFile(mix.c_str(), 1);
         }},
        {"less", [&] { return TheMixer().DeleteTrackgroup(1); }},
    };
    std::vector<std::vector<Scene>> states{Frames(kEnd)};
    for (const auto& [what, edit] : edits) {
        EXPECT_TRUE(edit()) << what;
        states.push_back(Frames(kEnd));
    }
    EXPECT_FALSE(TheMixer().trackgroups[0]->tracks[0]->AppendTavoClip(missing.c_str(), nullptr, 0));
    for (std::size_t i = edits.size(); i-- > 1;) {
        theHold.Undo();
        ExpectFrames(states[i], (std::string("without ") + edits[i].first).c_str());
    }
    for (std::size_t i = 1; i < edits.size(); ++i) {
        theHold.Redo();
        ExpectFrames(states[i + 1], (std::string("again ") + edits[i].first).c_str());
    }
}

TEST_F(HostMixing, TakesFilesThatTheUserChooses) {
    const std::string move = SaveClip("host_chosen.tva", start, end),
                      rest = SaveClip("host_chosen2.tva", other, other);
    MXtrack& track = *MakeMixer().trackgroups[0]->tracks[0];
    track.selected = 1;
    EXPECT_FALSE(GetMixerMain().AddClipFilesToTrack()) << "nothing was chosen";
    HostUser::PickAnimationFiles({move, rest});
    ASSERT_TRUE(GetMixerMain().AddClipFilesToTrack());
    ASSERT_EQ(track.rowA.size(), 2u);
    ExpectScene(middle, kEnd / 2, "chosen");

    track.rowA[0]->selected = 1;
    EXPECT_TRUE(ReplaceSelectedTavoClipSources(GetMixerMain(), ClipAlone, track.rowA[1]->source->file));
    ExpectScene(other, kEnd / 2, "replaced");
}

TEST_F(HostMixing, EndsWithItsLastObject) {
    const std::string move = SaveClip("host_last.tva", start, end);
    MakeMixer();
    AddClip(0, move);
    camera->Delete(0, false);
    EXPECT_EQ(TheTavoMixerManager.NumTavoMixers(), 1);
    const Point3 place = Read<Point3>(box->Controller()->PositionPart(), kEnd / 2);
    EXPECT_LT(Length(place - middle.box), 0.01f);

    theHold.Begin();
    box->Delete(0, false);
    theHold.Accept("Delete");
    EXPECT_EQ(TheTavoMixerManager.NumTavoMixers(), 0);
    theHold.Undo();
    ASSERT_EQ(TheTavoMixerManager.NumTavoMixers(), 1);
    EXPECT_EQ(Read<Point3>(box->Controller()->PositionPart(), kEnd / 2), place);
}

}  // namespace
