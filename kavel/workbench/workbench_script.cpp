/*
 * Offers the workbench's window and curve settings to scripts, and turns the nodes and frames of
 * script calls into tracks and whole numbers. One global object describes its functions by number,
 * name, result and parameters; a call reaches Dispatch with such a number and goes on to the
 * method that belongs to it. The methods keep no state of their own: they read curveDisplay, or
 * hand the call on to free functions of the workbench.
 */
#include <algorithm>
#include <cmath>
#include <map>

#include "kavel/plugin/controllers/rig_tracks.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/keying/keyable_parts.h"
#include "kavel/plugin/keying/part_keying.h"
#include "kavel/plugin/master/master.h"
#include "kavel/workbench/curve_display.h"
#include "kavel/workbench/display_modes.h"
#include "kavel/workbench/window/workbench_window.h"
#include "kavel/workbench/workbench_interfaces.h"

namespace kavel {

std::vector<KavSlaveControl*> CollectTracksOfNodes(const NodeTab& nodes) {
    std::vector<KavSlaveControl*> tracks;
    for (int i = 0; i < nodes.Count(); ++i) {
        for (KavSlaveControl* track : CollectNodeTracks(nodes[i])) {
            // The first place of a track counts: if one node yields s and t and the next t and u,
            // the result is s, t, u.
            if (std::find(tracks.begin(), tracks.end(), track) == tracks.end()) tracks.push_back(track);
        }
    }
    return tracks;
}

std::vector<KavSlaveControl*> CollectTracksToChange(const NodeTab& nodes) {
    std::vector<KavSlaveControl*> tracks = CollectTracksOfNodes(nodes);
    std::map<KavMaster*, bool> mayChange;  // asked once, so that each rig tells once
    std::erase_if(tracks, [&](const KavSlaveControl* track) {
        // The false only holds the place until the answer is there. With three tracks of one rig
        // and two of another, the block below runs twice, not five times. Each track needs a
        // master, which is dereferenced there.
        const auto [rig, isNew] = mayChange.try_emplace(track->master, false);
        // The mixer matters only if keying is allowed at all; otherwise the second question isn't
        // asked.
        if (isNew) rig->second = MayKeyInCurrentMode(*track->master, true) && !IsMovedByMixer(*track->master);
        return !rig->second;
    });
    return tracks;
}

int WholeFrames(float frames) {
    constexpr float kMost = 1e6f;
    // The limits come before the cast, because a float beyond the range of int has no defined
    // conversion. Clamping wouldn't catch a NaN, hence the test. The cast cuts towards zero: 2.9
    // gives 2, -2.9 gives -2, while 5e9 ends at 1000000.
    return std::isnan(frames) ? 0 : int(std::clamp(frames, -kMost, kMost));
}

namespace {

// Short names for the table below. A function marked OnOff leaves its answer in result.number.
constexpr ParamType None = ParamType::Nothing, OnOff = ParamType::OnOff;

class WorkBench : public IWorkBench2 {
  public:
    WorkBench();
    int Dispatch(int function, int, Value& result, Values& parameters) override;

    void Open() override { OpenWorkbenchWindow(); }
    // The qualifier is needed here and in the other toggles: without it the name would mean the
    // method itself, which would call itself without end.
    void ToggleShowX() override { kavel::ToggleShowX(); }
    int GetShowX() override { return curveDisplay.showX; }
    void ToggleShowY() override { kavel::ToggleShowY(); }
    int GetShowY() override { return curveDisplay.showY; }
    void ToggleShowZ() override { kavel::ToggleShowZ(); }
    int getShowZ() override { return curveDisplay.showZ; }
    void ToggleLayerEdit() override { kavel::ToggleLayerEdit(); }
    int GetLayerEdit() override { return curveDisplay.layerEdit; }
    void ToggleDrawDuringMove() override { kavel::ToggleDrawDuringMove(); }
    int GetDrawDuringMove() override { return curveDisplay.drawDuringMove; }
    void ToggleLimit180() override { kavel::ToggleLimit180(); }
    int GetLimit180() override { return curveDisplay.Limit180; }
    void ShowQuatCurve() override { SetCurveKind(CURVES_ROTATION); }
    void ShowPosCurve() override { SetCurveKind(CURVES_POSITION); }
    void ShowAngSpeedCurve() override { SetCurveKind(CURVES_ANGULAR_SPEED); }
    void ShowAngAccelCurve() override { SetCurveKind(CURVES_ANGULAR_ACCELERATION); }
    void ShowAngJerkCurve() override { SetCurveKind(CURVES_ANGULAR_JERK); }
    void ShowPosSpeedCurve() override { SetCurveKind(CURVES_POSITION_SPEED); }
    void ShowPosAccelCurve() override { SetCurveKind(CURVES_POSITION_ACCELERATION); }
    void ShowPosJerkCurve() override { SetCurveKind(CURVES_POSITION_JERK); }
    void PosCurveToWorld() override { SetPositionSpaceWorld(); }
    void PosCurveToKavRoot() override { SetPositionSpaceRigRoot(); }
    void PosCurveToThisNode(INode* node) override { SetPositionSpaceNode(node); }
    // The orders are numbered as their names sort, from XYZ as 0 to ZYX as 5. These are not the
    // function numbers, by which XZY is 24 and XYZ is 29.
    void ShowQuatXYZ() override { SetRotationOrder(0); }
    void ShowQuatXZY() override { SetRotationOrder(1); }
    void ShowQuatYXZ() override { SetRotationOrder(2); }
    void ShowQuatYZX() override { SetRotationOrder(3); }
    void ShowQuatZXY() override { SetRotationOrder(4); }
    void ShowQuatZYX() override { SetRotationOrder(5); }
};

// Dispatch goes by the number that starts a row, not by the row's place: ShowQuatXYZ stands before
// ShowQuatXZY, yet has 29. A new function therefore needs a free number, the same here and in a
// case there, and its result type and parameters must fit what that case writes and reads.
WorkBench::WorkBench()
    : IWorkBench2(
          WORKBENCH_INTERFACE, "KavWorkBench",
          {{0,
            "ToggleShowX",
            None,
            {},
            "Shows or hides the x curves. These functions change what curves show, never the motion."},
           {1, "GetShowX", OnOff, {}, "Whether x curves are shown."},
           {2, "ToggleShowY", None, {}, "Shows or hides the y curves."},
           {3, "GetShowY", OnOff, {}, "Whether they are shown."},
           {4, "ToggleShowZ", None, {}, "Shows or hides the z curves."},
           {5, "getShowZ", OnOff, {}, "Whether they are shown."},
           {6, "ToggleLayerEdit", None, {}, "Lets drags reshape curves between two handles, or key by key."},
           {7, "GetLayerEdit", OnOff, {}, "Whether they reshape them between handles."},
           {8,
            "ToggleDrawDuringMove",
            None,
            {},
            "Lets the rig follow while a curve is dragged, or afterwards."},
           {9, "GetDrawDuringMove", OnOff, {}, "Whether it does."},
           {10, "ToggleLimit180", None, {}, "Lets angles jump at 180 degrees, or go on."},
           {11, "GetLimit180", OnOff, {}, "Whether they jump."},
           {12, "ShowQuatCurve", None, {}, "Shows rotations."},
           {13, "ShowPosCurve", None, {}, "Shows places."},
           {14, "ShowAngSpeedCurve", None, {}, "Shows how fast parts turn."},
           {15, "ShowAngAccelCurve", None, {}, "Shows how fast that changes."},
           {16, "ShowAngJerkCurve", None, {}, "Shows how suddenly."},
           {17, "ShowPosSpeedCurve", None, {}, "Shows how fast parts move."},
           {18, "ShowPosAccelCurve", None, {}, "Shows how fast that changes."},
           {19, "ShowPosJerkCurve", None, {}, "Shows how suddenly."},
           {20, "PosCurveToWorld", None, {}, "Shows places in the world,"},
           {21, "PosCurveToKavRoot", None, {}, "relative to the rig's root,"},
           {22, "PosCurveToThisNode", None, {{"relativeToNode", ParamType::Node}}, "or relative to a node."},
           {23, "Open", None, {}, "Opens the workbench's window."},
           {29, "ShowQuatXYZ", None, {}, "Shows rotations as angles in this order of axes."},
           {24, "ShowQuatXZY", None, {}, "The same in this order."},
           {25, "ShowQuatYXZ", None, {}, "The same in this order."},
           {26, "ShowQuatYZX", None, {}, "The same in this order."},
           {27, "ShowQuatZXY", None, {}, "The same in this order."},
           {28, "ShowQuatZYX", None, {}, "The same in this order."}}) {}

// Functions without a result leave it as it came in. For example, 25 calls ShowQuatYXZ, which sets
// rotation order 2.
int WorkBench::Dispatch(int function, int, Value& result, Values& parameters) {
    switch (function) {
        // Here the plain name means the method, which in turn calls the function of that name in
        // kavel.
        case 0: ToggleShowX(); break;
        case 1: result.number = GetShowX(); break;
        case 2: ToggleShowY(); break;
        case 3: result.number = GetShowY(); break;
        case 4: ToggleShowZ(); break;
        case 5: result.number = getShowZ(); break;
        case 6: ToggleLayerEdit(); break;
        case 7: result.number = GetLayerEdit(); break;
        case 8: ToggleDrawDuringMove(); break;
        case 9: result.number = GetDrawDuringMove(); break;
        case 10: ToggleLimit180(); break;
        case 11: result.number = GetLimit180(); break;
        case 12: ShowQuatCurve(); break;
        case 13: ShowPosCurve(); break;
        case 14: ShowAngSpeedCurve(); break;
        case 15: ShowAngAccelCurve(); break;
        case 16: ShowAngJerkCurve(); break;
        case 17: ShowPosSpeedCurve(); break;
        case 18: ShowPosAccelCurve(); break;
        case 19: ShowPosJerkCurve(); break;
        case 20: PosCurveToWorld(); break;
        case 21: PosCurveToKavRoot(); break;
        // The one case that reads parameters. Its row declares a single node, so index 0 is the
        // whole list.
        case 22: PosCurveToThisNode(parameters[0].node); break;
        case 23: Open(); break;
        case 24: ShowQuatXZY(); break;
        case 25: ShowQuatYXZ(); break;
        case 26: ShowQuatYZX(); break;
        case 27: ShowQuatZXY(); break;
        case 28: ShowQuatZYX(); break;
        case 29: ShowQuatXYZ(); break;
        // A number without a row ends here; nothing is called, and result stays untouched.
        default: return NO_SUCH_FUNCTION;
    }
    return HANDLED;
}

// Its constructor runs with the other globals of the library and hands the table to the base
// class. The name is local to this file.
WorkBench workBench;

}  // namespace
}  // namespace kavel
