/*
 * Finds the slaves of a master clip that together hold the position and rotation of one node, and
 * converts between their values and whole places of the node. The BlendNode constructor collects
 * the slaves and, where they sit below the node's own controllers, measures what those controllers
 * add to them. PlaceIn then reads the slaves' tracks at two moments, WholePlace and FromWholePlace
 * put the addition on and take it off, and ValueFor splits a place into the number each slave
 * needs. All of it works on the slaves chosen at construction.
 */
#include "kavel/hostmixer/blend_slaves.h"

#include <algorithm>
#include <utility>

#include "kavel/hostmixer/master_clip.h"
#include "kavel/hostmixer/track_controllers.h"
#include "kavel/hostmixer/value_blending.h"
#include "platform/host/base/euler.h"
#include "platform/host/controllers/list_controller.h"
#include "platform/host/edit/animate.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

// The position in these arrays is the axis number: AxisOf returns it, and it indexes points,
// angles and the bits of seen.
constexpr int kPositionAxes[] = {TRACK_POSITION_X, TRACK_POSITION_Y, TRACK_POSITION_Z};
constexpr int kRotationAxes[] = {TRACK_ROTATION_X, TRACK_ROTATION_Y, TRACK_ROTATION_Z};

// -1: the slave holds all of them.
int AxisOf(const SlaveControl& slave, const int (&axes)[3]) {
    for (int i = 0; i < 3; ++i)
        if (slave.slaveFlags & axes[i]) return i;
    return -1;
}

Control* PartOf(INode& node, Control* (Control::*part)()) {
    Control* const controller = node.Controller();
    return controller ? (controller->*part)() : nullptr;
}

// Of a list or of layers only the active entry counts.
bool FindActiveEntry(Control* part, Control*& active) {
    // False means that the part is no list and has no layers, so SlavesOfPart doesn't filter by
    // entry.
    if (!part) return false;
    if (auto* list = static_cast<IListControl*>(part->GetInterface(IListControl::INTERFACE_ID))) {
        active = GetActiveListController(*list);
        return true;
    }
    if (auto* layers = static_cast<ILayerControl*>(part->GetInterface(ILayerControl::INTERFACE_ID))) {
        active = GetActiveLayerController(*part, *layers);
        return true;
    }
    return false;
}

// What a node has there is one slave, or one for each of the three axes.
std::vector<SlaveControl*> SlavesOfPart(const MasterTavoClip& master, const INode& node, Control* part,
                                        int flag, const int (&axes)[3], unsigned superClass,
                                        ReferenceTarget*& parent) {
    std::vector<SlaveControl*> found;
    std::vector<ReferenceTarget*> parents;
    Control* active = nullptr;
    const bool hasEntries = FindActiveEntry(part, active);
    for (size_t i = 0; i < master.slaves.size(); ++i) {
        SlaveControl* const slave = master.slaves[i];
        if (!slave || slave->node != &node || !(slave->slaveFlags & flag)) continue;
        // A slave with the whole value is itself the active entry; a slave for one axis hangs
        // below it, so its parent is compared. slaves and slaveParents run in step, index by
        // index.
        if (hasEntries && slave != active && master.slaveParents[i] != active) continue;
        found.push_back(slave);
        parents.push_back(master.slaveParents[i]);
    }
    parent = parents.empty() ? nullptr : parents[0];
    // A single slave counts only if it holds the whole value. One lone axis falls through and ends
    // as an empty result.
    if (found.size() == 1 && found[0]->SuperClassID() == superClass) return found;
    int seen = 0;
    // Collects one bit for each axis. X, Y and Z give 1 + 2 + 4 = 7, while three slaves of which
    // two hold X give less and are turned down.
    for (SlaveControl* slave : found)
        if (slave->SuperClassID() == SUPER_CLASS_FLOAT && AxisOf(*slave, axes) >= 0)
            seen |= 1 << AxisOf(*slave, axes);
    // Three angles make a rotation only within one controller. Positions may come from three
    // different parents, since their axes are independent.
    const bool isOneController = std::count(parents.begin(), parents.end(), parent) == 3;
    if (found.size() == 3 && seen == 7 && (isOneController || flag == TRACK_POSITION)) return found;
    return {};
}

}  // namespace

// Either part may come back empty, which means that the node has no complete set of slaves for it.
BlendSlaves CollectBlendSlaves(const MasterTavoClip& master, INode& node) {
    BlendSlaves slaves;
    ReferenceTarget* parent = nullptr;
    slaves.positions = SlavesOfPart(master, node, PartOf(node, &Control::PositionPart), TRACK_POSITION,
                                    kPositionAxes, SUPER_CLASS_POSITION, parent);
    slaves.rotations = SlavesOfPart(master, node, PartOf(node, &Control::RotationPart), TRACK_ROTATION,
                                    kRotationAxes, SUPER_CLASS_ROTATION, parent);
    // With one whole rotation, or none, there are no angles to combine and euler stays unset.
    if (slaves.rotations.size() != 3) return slaves;
    slaves.euler = dynamic_cast<Control*>(parent);
    if (!slaves.euler || !slaves.euler->GetInterface(INTERFACE_EULER)) slaves.rotations.clear();
    return slaves;
}

BlendNode::BlendNode(const MasterTavoClip& master, INode& node, const SourceMoment& entered)
    : master(master), slaves(CollectBlendSlaves(master, node)) {
    Control* const position = PartOf(node, &Control::PositionPart);
    Control* const rotation = PartOf(node, &Control::RotationPart);
    Control* const turning = slaves.euler               ? slaves.euler
                             : slaves.rotations.empty() ? rotation
                                                        : slaves.rotations[0];
    // Where the slaves are the node's own controllers, or there are none, nothing can be added to
    // them, and the costly detour below is spared.
    if (turning == rotation && (slaves.positions.empty() || slaves.positions[0] == position)) return;
    // Its controllers answer with what the slaves hold: for a moment that is what the clip says.
    const AnimateScope noKeys(false);
    // Owns the real controllers while the temporary ones stand in for them.
    std::vector<std::pair<SlaveControl*, std::unique_ptr<Control>>> held;
    // Goes through all slaves of the node, not just the chosen ones, because the others can also
    // take part in what its controllers answer.
    for (SlaveControl* slave : master.slaves) {
        if (!slave || slave->node != &node || !slave->valueController) continue;
        std::unique_ptr<Control> then = CloneController(*slave->valueController);
        if (!then) continue;
        // Without keys the clone holds the one value written next, whatever time it is read at.
        then->DeleteKeys(KEYS_ALL);
        const TrackNumbers numbers = NumbersOf(*slave, entered);
        // Index 0 is the empty alternative: the clip has no track for this slave, so its rest
        // value is used.
        WriteController(*then, 0, numbers.index() == 0 ? slave->restValue : numbers);
        held.emplace_back(slave, std::exchange(slave->valueController, std::move(then)));
    }
    // Has to run between the exchange and the return of the real controllers, as it reads through
    // the temporary ones.
    FindAdded(node);
    for (auto& [slave, controller] : held) slave->valueController = std::move(controller);
}

void BlendNode::FindAdded(INode& node) {
    const int t = master.cacheTime;
    Control *const position = PartOf(node, &Control::PositionPart), *const rotation =
                                                                        PartOf(node, &Control::RotationPart);
    if (rotation && !slaves.rotations.empty()) {
        Control* const own = slaves.euler ? slaves.euler : slaves.rotations[0];
        // Chosen so that the slaves' own rotation times addedTurn gives the rotation of the whole
        // controller.
        if (own != rotation) addedTurn = Inverse(ReadValue<Quat>(*own, t)) * ReadValue<Quat>(*rotation, t);
    }
    if (position && !slaves.positions.empty() && slaves.positions[0] != position) {
        Point3 own;
        for (SlaveControl* slave : slaves.positions) {
            const int axis = AxisOf(*slave, kPositionAxes);
            if (slaves.positions.size() == 1)
                own = ReadValue<Point3>(*slave, t);
            else
                own[axis] = ReadValue<float>(*slave, t);
        }
        // If the slaves say (1, 0, 0) and the whole controller (1, 0, 5), then addedWay is (0, 0,
        // 5).
        addedWay = ReadValue<Point3>(*position, t) - own;
    }
}

bool BlendNode::Has(const SlaveControl& slave) const {
    for (const auto* part : {&slaves.positions, &slaves.rotations})
        if (std::find(part->begin(), part->end(), &slave) != part->end()) return true;
    return false;
}

// Asks only the first position slave, so there must be one.
bool BlendNode::IsIn(int clip) const {
    return slaves.positions[0]->TrackInClip(clip) >= 0;
}

int BlendNode::EulerOrder() const {
    return static_cast<IEulerControl*>(slaves.euler->GetInterface(INTERFACE_EULER))->EulerOrder();
}

// ---- Values

TrackNumbers BlendNode::NumbersOf(const SlaveControl& slave, const SourceMoment& at) const {
    // A missing clip or track gives empty numbers, which callers recognise by index 0.
    const TavoClip* const clip = master.Clip(at.clip);
    Control* const track = clip ? clip->Track(slave.TrackInClip(at.clip)) : nullptr;
    return track ? ReadController(*track, at.time) : TrackNumbers();
}

BlendNode::Pair BlendNode::PlaceIn(const SourceMoment& from, const SourceMoment& to) const {
    Pair pair;
    const auto read = [&](const SlaveControl& slave, auto take) {
        TrackNumbers first = NumbersOf(slave, from), second = NumbersOf(slave, to);
        // A side without a track borrows the value of the other, so this slave doesn't move
        // between the two. If both lack one, both get the rest value.
        if (first.index() == 0) first = second.index() == 0 ? slave.restValue : second;
        if (second.index() == 0) second = first;
        take(pair.from, pair.fromAngles.Floats(), first);
        take(pair.to, pair.toAngles.Floats(), second);
    };
    for (const SlaveControl* slave : slaves.positions)
        read(*slave, [&](NodePlace& place, float*, const TrackNumbers& numbers) {
            if (const auto* whole = std::get_if<Point3>(&numbers)) place.position = *whole;
            if (const auto* one = std::get_if<float>(&numbers))
                place.position[AxisOf(*slave, kPositionAxes)] = *one;
        });
    for (const SlaveControl* slave : slaves.rotations)
        read(*slave, [&](NodePlace& place, float* angle, const TrackNumbers& numbers) {
            if (const auto* whole = std::get_if<Quat>(&numbers)) place.rotation = *whole;
            if (const auto* one = std::get_if<float>(&numbers)) angle[AxisOf(*slave, kRotationAxes)] = *one;
        });
    // Waits until all three angles are read, since the rotation depends on them together.
    if (slaves.euler) {
        pair.from.rotation = EulerAnglesToQuat(EulerOrder(), pair.fromAngles);
        pair.to.rotation = EulerAnglesToQuat(EulerOrder(), pair.toAngles);
    }
    return pair;
}

TrackNumbers BlendNode::ValueFor(const SlaveControl& slave, const NodePlace& place,
                                 const float (&near)[3]) const {
    const bool isPosition = slave.slaveFlags & TRACK_POSITION;
    const int axis = isPosition ? AxisOf(slave, kPositionAxes) : AxisOf(slave, kRotationAxes);
    if (isPosition) return axis < 0 ? TrackNumbers(place.position) : TrackNumbers(place.position[axis]);
    if (axis < 0) return place.rotation;
    // A copy of the angles to stay near, because the conversion overwrites them. All three are
    // worked out even though one slave takes only its own axis.
    float angles[3] = {near[0], near[1], near[2]};
    ContinuousQuatToEuler(place.rotation, angles, EulerOrder());
    return angles[axis];
}

// ---- The whole node

Matrix3 BlendNode::WholePlace(const NodePlace& place) const {
    return Matrix3(Heading(place.rotation)) * TranslationMatrix(place.position + addedWay);
}

// Undoes WholePlace: the translation loses addedWay again, so the result is in terms of the slaves
// and can go to ValueFor.
NodePlace BlendNode::FromWholePlace(const Matrix3& place) const {
    return {place.Translation() - addedWay, FromHeading(Quat(place))};
}

}  // namespace kavel
