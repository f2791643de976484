/*
 * Finds, tests and exchanges controllers in the host's tracks, and measures how far two of them
 * differ. Searches upwards use callbacks whose answer steers the host: CONTINUE goes on, SKIP
 * leaves out what depends on this object, STOP ends the walk. ListedTracks and HostWalk hold
 * something of the host's for as long as they live and give it back in their destructors.
 */
#include "kavel/hostmixer/track_controllers.h"

#include <cmath>

#include "kavel/engine/math/values.h"
#include "kavel/hostmixer/slave_controllers.h"
#include "kavel/hostmixer/value_blending.h"
#include "platform/host/base/euler.h"
#include "platform/host/controllers/list_controller.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

// A wire that follows a controller: the first one that is met.
class FindWire : public DependentEnumProc {
  public:
    explicit FindWire(Control& controller) : controller(controller) {}
    int proc(ReferenceMaker* maker) override {
        // The walk starts with the controller itself and has to go on past it. Everything else
        // gets SKIP, so only direct dependents are asked.
        if (maker == &controller) return CONTINUE;
        found = static_cast<IWireControl*>(maker->GetInterface(INTERFACE_WIRE));
        return found ? STOP : SKIP;
    }
    IWireControl* found = nullptr;

  private:
    Control& controller;
};

class CollectNodes : public DependentEnumProc {
  public:
    int proc(ReferenceMaker* maker) override {
        auto* const node = dynamic_cast<INode*>(maker);
        if (!node) return CONTINUE;
        nodes.push_back(node);
        // Whatever depends on the node is left out, or nodes that merely refer to it would be
        // collected too.
        return SKIP;
    }
    std::vector<INode*> nodes;
};

Control* AsControl(Animatable* track) {
    return track ? static_cast<Control*>(track->GetInterface(INTERFACE_CONTROL)) : nullptr;
}

Control* SubController(Animatable& owner, int i) {
    // A list or layer with nothing active may give an index outside the range, which ends in null
    // here.
    return i >= 0 && i < owner.NumSubs() ? AsControl(owner.SubAnim(i)) : nullptr;
}

IListControl* AsList(Control& control) {
    return static_cast<IListControl*>(control.GetInterface(IListControl::INTERFACE_ID));
}

}  // namespace

void ReplaceInTrack(Animatable& parent, int subNum, Control& now, Control* next) {
    // The wire has to be found while the old controller still stands in the track. After
    // AssignController that one may be gone, so only the answer in follows is used.
    FindWire wires(now);
    now.DoEnumDependents(&wires);
    const bool follows = wires.found && wires.found->GetWiredControl() == &now;
    parent.AssignController(next, subNum);
    if (follows) wires.found->SetWiredControl(next);
}

bool IsMixableLeafController(Animatable* track) {
    Control* const control = AsControl(track);
    // The kind may be one without a factory; InstallSlaves leaves such tracks out later.
    return control && FindSlaveKind(control->SuperClassID()) && control->IsLeaf();
}

Control* GetActiveListController(IListControl& list) {
    // Goes down through nested lists. If entry 2 is active and is itself a list with entry 0
    // active, the answer is entry 0 of the inner one. A missing entry on the way gives null.
    for (IListControl* inner = &list; inner && inner->Owner();) {
        Control* const entry = SubController(*inner->Owner(), inner->Active());
        if (!entry) return nullptr;
        inner = AsList(*entry);
        if (!inner || !inner->Owner()) return entry;
    }
    return nullptr;
}

Control* GetActiveLayerController(Control& control, ILayerControl& layers) {
    Control* const layer = SubController(control, layers.Active());
    IListControl* const list = layer ? AsList(*layer) : nullptr;
    return list ? GetActiveListController(*list) : layer;
}

Quat EulerAnglesToQuat(int order, const EulerAngles& angles) {
    // EulerToMatrix takes a plain array that it may write to, and angles is const.
    float copy[3] = {angles[0], angles[1], angles[2]};
    Matrix3 rotation;
    EulerToMatrix(copy, rotation, order);
    return Quat(rotation);
}

void AccumulateControllerDifference(Control& a, int timeA, Control& b, int timeB, DifferenceSums& sums) {
    // Also keeps std::get below from throwing, as both values then hold the same type.
    if (a.SuperClassID() != b.SuperClassID()) return;
    const TrackNumbers valueA = ReadController(a, timeA), valueB = ReadController(b, timeB);
    const auto addDistance = [&](const Point3& from, const Point3& to) {
        // The squared distance: points that differ by (3, 4, 0) add 25.
        sums.pointSum += LengthSquared(from - to);
        ++sums.pointCount;
    };
    if (const auto* number = std::get_if<float>(&valueA)) {
        sums.floatSum += std::abs(*number - std::get<float>(valueB));
        ++sums.floatCount;
    } else if (const auto* point = std::get_if<Point3>(&valueA)) {
        addDistance(*point, std::get<Point3>(valueB));
    } else if (const auto* scale = std::get_if<ScaleValue>(&valueA)) {
        // Only the scale factors are compared, not the axes they work along.
        addDistance(scale->s, std::get<ScaleValue>(valueB).s);
    } else if (const auto* rotation = std::get_if<Quat>(&valueA)) {
        // Equal rotations add 0, a quarter turn apart adds about 0.29, and a half turn adds 1.
        sums.rotationSum += 1 - std::abs((*rotation / std::get<Quat>(valueB)).w);  // q and -q are one turn
        ++sums.rotationCount;
    }
}

std::vector<INode*> NodesOfController(ReferenceTarget& controller) {
    CollectNodes walk;
    controller.DoEnumDependents(&walk);
    return walk.nodes;
}

ListedTracks::ListedTracks(const std::vector<INode*>& nodes) {
    auto* const files = static_cast<IAnimationFiles*>(GetCOREInterface(ANIMATION_FILES_INTERFACE));
    INodeTab table;
    table.Append(int(nodes.size()), nodes.data());
    if (files) lists = files->Tracks(table, false, true, false);
}

ListedTracks::~ListedTracks() {
    auto* const files = static_cast<IAnimationFiles*>(GetCOREInterface(ANIMATION_FILES_INTERFACE));
    if (files) files->FreeTracks(lists);
}

HostWalk::HostWalk() : state(static_cast<IWalkSwitch*>(GetCOREInterface(WALK_SWITCH_INTERFACE))) {
    if (!state) return;
    // The former state is kept so that walks can nest: an inner one puts back "off", and only the
    // outermost turns the switch on again, if it was on.
    wasOn = state->IsOn();
    state->TurnOn(false);
}

HostWalk::~HostWalk() {
    if (state) state->TurnOn(wasOn);
}

}  // namespace kavel
