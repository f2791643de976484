// A box and a camera, with files of their animation and a mixer that plays them.
#pragma once

#include <functional>
#include <numbers>

#include "kavel/hostmixer/host_mixers.h"
#include "kavel/hostmixer/tavo_mixer_manager.h"
#include "kavel/mixer/window/mixer_main.h"
#include "platform/host/controllers/keyed_controllers.h"
#include "platform/host/core/class_desc.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/edit/animate.h"
#include "platform/host/files/anim_files.h"
#include "platform/host/files/scene_stream.h"
#include "tests/fixtures/plugin_test.h"

namespace kavel {

// A frame is 160 ticks, so kEnd is 1600, the tick of frame 10, where a clip from SaveClip that
// starts at 0 has its last key.
inline constexpr int kFrame = 160, kEnd = 10 * kFrame;
inline constexpr Class_ID kLensClass(0x4C656E73, 1);

// What a camera shows: it has one plain number, its field of view.
class Lens : public DummyObject {
  public:
    // The reference goes while the object is still a Lens. In the base destructor, virtual calls
    // no longer reach the SetReference below.
    ~Lens() override { DeleteAllRefsFromMe(); }
    Class_ID ClassID() override { return kLensClass; }
    int NumRefs() override { return 1; }
    ReferenceTarget* GetReference(int i) override { return i == 0 ? view : nullptr; }
    void SetReference(int i, ReferenceTarget* target) override {
        // The cast is unchecked, so slot 0 must be given a Control or null. Other slots are
        // ignored.
        if (i == 0) view = static_cast<Control*>(target);
    }
    int NumSubs() override { return 1; }
    // The index is ignored and the controller itself is returned, which LensOf relies on to reach
    // the field of view.
    Animatable* SubAnim(int) override { return view; }
    CStr SubAnimName(int) override { return "Field of View"; }

    Control* view = nullptr;
};
inline HostClassDesc lensClass("Lens", SUPER_CLASS_DUMMY, kLensClass,
                               []() -> ReferenceTarget* { return new Lens; });

// T must be the type that the controller writes, because GetValue gets only an untyped pointer:
// Point3 for a place, Quat for a rotation, ScaleValue for a scale and float for a single axis.
template <class T>
T Read(Control* control, int t) {
    T value{};
    Interval valid = Interval::AllTime();
    control->GetValue(t, &value, valid, METHOD_ABSOLUTE);
    return value;
}

// Get and the constants of MixedObjects fill this by position, so the order of the fields matters
// and a new one must be added there too.
struct Scene {
    Point3 box;          // its place
    float turn, size;    // about z, in degrees; along all axes
    float cameraX, pan;  // single axes, the second in degrees
    float view;          // a plain number
};

// Set writes a Scene to the controllers of both objects and Get reads one back. SaveMotion turns
// such scenes into a file, AddClip puts the file on a track of the mixer, and ExpectScene compares
// what the objects then show.
class MixedObjects : public PluginTest {
  protected:
    // Position and rotation of the camera get controllers with one float track for each axis,
    // since Axis takes their sub-animations as single controls.
    MixedObjects() {
        auto* const lens = new Lens;
        camera = core->NewNode(lens);
        camera->SetName("Camera");
        // The host sets the slot through SetReference and registers the link, which a plain
        // assignment to view would not do.
        lens->ReplaceReference(0, CreateInterpFloat());
        camera->Controller()->SetPositionPart(CreatePositionXYZ());
        camera->Controller()->SetRotationPart(CreateEulerXYZ());
    }

    // The turn goes in negated and Get negates it again, so the same Scene comes back. Angles are
    // given in degrees and stored in radians.
    void Set(const Scene& scene, int t) {
        constexpr float kDegree = std::numbers::pi_v<float> / 180;
        // The type of the value is deduced, so each argument must already have the type its
        // controller reads through the untyped pointer.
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
        // Angles above half a turn are taken the short way round: 315 degrees about z becomes -45
        // and is returned as a turn of 45. Without this step it would read -315.
        if (angle > std::numbers::pi_v<float>) angle -= 2 * std::numbers::pi_v<float>;
        // Multiplying by axis.z settles the sign when the axis points down: 90 degrees about (0,
        // 0, -1) gives 90, as -90 about (0, 0, 1) does. One axis of the scale is enough, since Set
        // writes the same size to all three.
        return {Read<Point3>(box->Controller()->PositionPart(), t),
                -angle * axis.z * kDegrees,
                Read<ScaleValue>(box->Controller()->ScalePart(), t).s.x,
                Read<float>(Axis(camera->Controller()->PositionPart(), 0), t),
                Read<float>(Axis(camera->Controller()->RotationPart(), 2), t) * kDegrees,
                Read<float>(LensOf(camera), t)};
    }
    static Control* Axis(Control* control, int i) { return static_cast<Control*>(control->SubAnim(i)); }
    static Control* LensOf(INode* node) { return static_cast<Control*>(node->NodeObject()->SubAnim(0)); }

    // A file with keys for the frames given; the objects are as before.
    std::string SaveMotion(const char* name, const std::vector<int>& frames,
                           const std::function<Scene(int)>& at) {
        // Keys made from here on are recorded, and Cancel takes them back. The file has to be
        // saved in between, while they still exist.
        theHold.Begin();
        {
            const AnimateScope keys(true);
            for (const int frame : frames) Set(at(frame), frame * kFrame);
        }
        const std::string path = testing::TempDir() + name;
        auto* const files = static_cast<IAnimationFiles*>(GetCOREInterface(ANIMATION_FILES_INTERFACE));
        EXPECT_TRUE(files->Save(path.c_str(), Nodes({box, camera})));
        theHold.Cancel();
        return path;
    }
    // From one state to the other in ten frames.
    std::string SaveClip(const char* name, const Scene& start, const Scene& end, int at = 0) {
        // The time is in ticks and should be a whole frame, as the division drops the rest. For
        // 800 the keys fall on frames 5 and 15.
        const int first = at / kFrame;
        return SaveMotion(name, {first, first + 10}, [&](int frame) { return frame == first ? start : end; });
    }
    TavoMixer& MakeMixer() {
        INodeTab nodes = Nodes({box, camera});
        EXPECT_TRUE(TheTavoMixerManager.AddTavoMixer(nodes, "Props"));
        return TheMixer();
    }
    // Takes the mixer at index 0 without a check, so MakeMixer has to come before this and
    // AddClip.
    TavoMixer& TheMixer() { return static_cast<TavoMixer&>(*TheTavoMixerManager.GetNthTavoMixer(0)); }
    // Trackgroups are added until the index exists: with one present, index 2 needs two more. The
    // clip goes on the first track of its group, and the reference returned is the last one in row
    // A.
    MXclip& AddClip(int trackgroup, const std::string& file) {
        TavoMixer& mixer = TheMixer();
        while (mixer.NumTrackgroups() <= trackgroup) mixer.InsertTrackgroup(mixer.NumTrackgroups());
        MXtrack& track = *mixer.trackgroups[trackgroup]->tracks[0];
        EXPECT_TRUE(track.AppendTavoClip(file.c_str(), nullptr, 0));
        return *track.rowA.back();
    }
    // The trace names the frame in each failure, so one call in a long loop can be told from the
    // next. The place is compared by distance, the rest value by value.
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
    // The last time is in ticks and is included, so Frames(kEnd) gives 11 scenes, for frames 0 to
    // 10.
    std::vector<Scene> Frames(int last) {
        std::vector<Scene> frames;
        for (int t = 0; t <= last; t += kFrame) frames.push_back(Get(t));
        return frames;
    }
    // Entry i is expected at frame i, which matches the list that Frames makes.
    void ExpectFrames(const std::vector<Scene>& expected, const char* what) {
        for (std::size_t i = 0; i < expected.size(); ++i) ExpectScene(expected[i], int(i) * kFrame, what);
    }

    // None of the scenes below has the box at x = 7, so a box that was not moved is noticed.
    INode* box = AddBox("Box", Point3(7, 0, 0));
    INode* camera = nullptr;
    const Scene start{{0, 0, 0}, 0, 1, 0, 0, 30};
    const Scene end{{100, 0, 0}, 90, 2, 10, 40, 60};
    // Halfway from start to end in each value: the view, for example, is (30 + 60) / 2 = 45.
    const Scene middle{{50, 0, 0}, 45, 1.5f, 5, 20, 45};
    // Differs from the three scenes above in each field, so a mix-up of clips shows in all of
    // them.
    const Scene other{{0, 40, 0}, -45, 3, 20, 60, 90};
};

}  // namespace kavel
