// Curves keep their samples, and take those anew that an edit made stale. Whoever edits the rig, they show
// what it does.
#include <functional>
#include <map>
#include <utility>
#include <vector>

#include "kavel/curves/curve_handler.h"
#include "kavel/curves/value_curve.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/workbench/curve_display.h"
#include "platform/host/edit/animate.h"
#include "platform/host/host_user.h"
#include "platform/host/scene/node.h"
#include "platform/host/track_view/track_view.h"
#include "tests/fixtures/rig_image.h"
#include "tests/fixtures/rig_test.h"

namespace kavel {
namespace {

// Edits a rig as a user or another tool would, then checks that the curves which kept their
// samples show what fresh ones show. Look brings the curves up to date and copies their shown
// values. ExpectCurrent does so, marks these tracks stale and looks again, so any difference is a
// change that an edit failed to mark. For that to prove something, a test has to look once before
// its edit, while the curves can still be left with old samples.
constexpr unsigned ONLY = SELECT_ON | SELECT_CLEAR_FIRST;

class StaleCurves : public RigTest {
  protected:
    ~StaleCurves() override { curveDisplay = {}; }

    using Shown = std::map<std::pair<int, int>, std::vector<float>>;  // of each track, by part and link
    // Asking for the extents brings a curve up to date, so its samples are read only after that.
    // Tracks that give none are left out. Values of the shown axes lie side by side: with two
    // shown, sample k fills the entries 2k and 2k + 1.
    static Shown Look(KavMaster& rig) {
        Shown shown;
        ForEachLink(rig, [&](int part, int link) {
            KavSlaveControl* track = GetTrackControl(rig, part, link);
            float low = 0, high = 0;
            if (!track || !track->GetFCurveExtents(PlainDimension(), low, high, 0)) return;
            const auto& curve = static_cast<ValueBaseCurve&>(*track->curveHandler->GetCurve());
            for (const Point3& sample : curve.samples.samples)
                for (int axis = 0; axis < 3; ++axis)
                    if (curve.IsShown(axis)) shown[{part, link}].push_back(sample[axis]);
        });
        return shown;
    }
    static void ExpectCurrent(KavMaster& rig, const std::string& when) {
        // This first look must come before the states are set, for it holds what the edit's own
        // marks led to. The second look then samples the same tracks in full.
        const Shown shown = Look(rig);
        for (const auto& [track, values] : shown)
            GetTrackControl(rig, track.first, track.second)->curveHandler->state = SAMPLES_STALE;
        for (const auto& [track, now] : Look(rig)) {
            const std::vector<float>& before = shown.at(track);
            ASSERT_EQ(before.size(), now.size()) << when << ": part " << track.first;
            float most = 0;
            for (size_t i = 0; i < now.size(); ++i) most = std::max(most, std::abs(now[i] - before[i]));
            EXPECT_LT(most, 0.02f) << when << ": part " << track.first << " link " << track.second;
        }
    }
};

TEST_F(StaleCurves, KeepTheirGhostsUntilTheyChangeThemselves) {
    KavMaster& rig = MakeWalkingRig(4);
    KavSlaveControl& spine = *GetTrackControl(rig, part::Spine, 1);
    // The track is drawn before the question, so the answer belongs to a curve that has been shown
    // since the last edit.
    const auto isGhostThere = [&spine] {
        HostUser::SaveTrackPicture(&spine, Interval(0, 9600), true, ::testing::TempDir() + "ghost.png");
        return spine.curveHandler->HasShownGhost();
    };
    // The matrix stands on the left, so the node turns about its own x axis and stays in its
    // place. The scope makes this a key at the time of the part's second key.
    const auto turn = [&rig](int part, int link) {
        const AnimateScope setsKeys(true);
        INode* const node = rig.GetNode(part, link);
        const int t = GetTrackControl(rig, part, link)->GetKeyTime(1);
        node->SetWorldMatrix(t, RotateXMatrix(0.3f) * node->WorldMatrix(t));
    };
    EXPECT_FALSE(isGhostThere());
    // The order of the turns matters: the ghost outlives the first change of the spine, which it
    // is there to be compared with, and a change of the head, but not the second change of the
    // spine itself.
    spine.curveHandler->CreateGhostCurves();
    turn(part::Spine, 1);
    EXPECT_TRUE(isGhostThere());
    turn(part::Head, 0);
    EXPECT_TRUE(isGhostThere());
    turn(part::Spine, 1);
    EXPECT_FALSE(isGhostThere());
}

TEST_F(StaleCurves, ShowWhatWasEditedElsewhere) {
    for (int kind : {CURVES_ROTATION, CURVES_POSITION}) {
        SCOPED_TRACE(kind);
        curveDisplay.curveKind = kind;
        KavMaster& rig = MakeWalkingRig(4, {.fingers = 1, .fingerLinks = 1, .toes = 1, .toeLinks = 1});
        INode *hand = rig.GetNode(part::LeftArm, 3), *spine = rig.GetNode(part::Spine, 1);
        KavSlaveControl& pelvis = *GetTrackControl(rig, part::Pelvis, 0);
        const int t = GetTrackControl(rig, part::LeftArm, 0)->GetKeyTime(1);
        const auto lean = [&] {
            const AnimateScope setsKeys(true);
            spine->SetWorldMatrix(t, RotateXMatrix(0.3f) * spine->WorldMatrix(t));
        };
        const struct {
            const char* name;
            std::function<void()> run;
        } edits[] = {
            {"a hand is moved",
             [&] {
                 const AnimateScope setsKeys(true);
                 hand->Move(t, Matrix3(), {3, 2, 5});
             }},
            {"the spine leans", lean},
            {"time is taken out",
             [&] {
                 pelvis.DeleteTime({t / 3, t / 2}, 0);
             }},
            {"a layer is added, and leans",
             [&] {
                 // Both calls share one undo step, so a single Undo must take back the layer as
                 // well as the lean.
                 rig.CreateLayer(1, "Lean");
                 lean();
             }},
        };
        for (const auto& [name, run] : edits) {
            // Gives the curves current samples that the edit can make stale. Without it they would
            // be sampled for the first time afterwards, and a missed mark would go unseen.
            Look(rig);
            theHold.Begin();
            run();
            theHold.Accept(name);
            ExpectCurrent(rig, name);
            // Also puts the rig back for the next edit in the list.
            theHold.Undo();
            ExpectCurrent(rig, std::string("undone: ") + name);
        }
    }
}

// The links of an arm that have keys of their own are dragged together, whichever of them the user took.
TEST_F(StaleCurves, OfLinksThatAreDraggedAlongFollowAtTheEnd) {
    // Curves aren't redrawn while the drag goes on, so they have to catch up when it ends.
    curveDisplay.drawDuringMove = false;
    KavMaster& rig = MakeMovingRig();
    theHold.Begin();
    rig.SetSeparateTracks(part::LeftFingers, 1);
    theHold.Accept("");
    Look(rig);
    KavSlaveControl& finger = *GetTrackControl(rig, part::LeftFingers, 1);
    HostUser::ClickTrack(&finger, 0, ONLY);
    HostUser::DragKeys(&finger, {GetTicksPerFrame(), 5 * GetTicksPerFrame()});
    // The steps of 1 and 5 frames are both counted from the start, so the key at 0 ends at 5
    // frames and not at 6.
    EXPECT_EQ(finger.GetKeyTime(0), 5 * GetTicksPerFrame());
    ExpectCurrent(rig, "dragged");
}

TEST_F(StaleCurves, OfAFingerFollowTheArmThatItTakesAlong) {
    curveDisplay.curveKind = CURVES_POSITION;
    KavMaster& rig = MakeMovingRig();
    KavSlaveControl& finger = *GetTrackControl(rig, part::LeftFingers, 0);
    theHold.Begin();
    rig.SetSeparateTracks(part::LeftArm, 1);
    // Interpolated keys take the values that the motion has there already, so the drag below is
    // the edit that bends it, with keys close before the one that is moved.
    finger.AddNewKey(TicksPerSecond / 3, ADD_INTERPOLATED);
    finger.AddNewKey(TicksPerSecond / 2, ADD_INTERPOLATED);
    theHold.Accept("");
    Look(rig);
    HostUser::ClickTrack(&finger, TicksPerSecond, ONLY);
    HostUser::DragValues(&finger, {-6});
    ExpectCurrent(rig, "moved");
}

// Every kind of track, through the curve's own road: one undo step, and all curves are right again.
TEST_F(StaleCurves, AreEditedInOneStepOnEveryTrack) {
    struct Case {
        const char* name;
        // A function, so that the rig is built when its case is reached.
        std::function<KavMaster&()> make;
    } const cases[] = {
        {"four leg links, a tail and a prop",
         [this]() -> KavMaster& {
             return MakeMovingRig(
                 {.legLinks = 4, .tailLinks = 2, .fingers = 2, .toes = 1, .props = {1, 0, 0}});
         }},
        {"links with keys of their own",
         [this]() -> KavMaster& {
             KavMaster& rig = MakeMovingRig({.fingers = 1, .toes = 1});
             theHold.Begin();
             for (int part : {part::LeftArm, part::LeftLeg, part::Spine}) rig.SetSeparateTracks(part, 1);
             theHold.Accept("");
             return rig;
         }},
    };
    for (const auto& [name, make] : cases) {
        SCOPED_TRACE(name);
        KavMaster& rig = make();
        Look(rig);
        ForEachLink(rig, [&](int part, int link) {
            KavSlaveControl* track = GetTrackControl(rig, part, link);
            // Leaves out tracks without a curve and links beyond the second; the return ends only
            // this link's turn.
            if (!track || !track->curveHandler->GetCurve() || link > 1) return;
            SCOPED_TRACE("part " + std::to_string(part) + " link " + std::to_string(link));
            HostUser::ClickTrack(track, track->GetKeyTime(1), ONLY);
            ExpectStepUndoable(rig, [&] { HostUser::DragValues(track, {-4, -9}); });
        });
        // Checked once, after the edits of the whole rig, so a mark missed on one track must not
        // be covered by a later edit either.
        ExpectCurrent(rig, "edited");
    }
}

}  // namespace
}  // namespace kavel
