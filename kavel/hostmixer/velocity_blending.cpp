/*
 * Works out where nodes go when a transition mixes the speeds of two clips instead of their
 * places. CaptureVelocityBlendValues first spreads the settings over the clips of a track, then
 * Capture notes each velocity blend's place just before and at the end of every transition.
 * PlaceAt builds on these notes: inside a transition it adds up steps from the first one,
 * afterwards it carries the clip's own motion on from the second. Nodes that stay beside a
 * velocity blend are placed relative to it. The notes live in the clip settings, so capturing has
 * to come before asking.
 */
#include "kavel/hostmixer/velocity_blending.h"

#include <algorithm>
#include <numbers>

#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/hostmixer/clip_association.h"
#include "kavel/hostmixer/track_controllers.h"
#include "platform/host/base/euler.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

enum Turn { Yaw, Pitch, Roll };
// Rotation switches are stored by turn and position switches by axis, so only rotations need this
// table. A switched off Pitch, for example, concerns the angle about y.
constexpr Turn kTurnOfAxis[] = {Roll, Pitch, Yaw};  // about x, y and z

SourceMoment MomentOf(const MXclip& clip, int time) {
    return {clip.source ? clip.source->HostClipIndex() : -1, time};
}

// The extra turn that the user asked for, as far as the transition is done. Pitch turns the other way round.
Quat ExtraTurn(const ClipTransitionSettings& settings, float share) {
    const auto angle = [&](Turn turn) {
        constexpr float kDegree = std::numbers::pi_v<float> / 180;
        // Only the value 1 brings the extra angle. AllOn takes any value but 0 as following, so an
        // axis can follow the motion without an extra turn. With 90 degrees and a share of 0.5,
        // the angle is 45 degrees, about 0.785 radians.
        return settings.rotation.on[turn] == 1 ? settings.angles[turn] * kDegree * share : 0.0f;
    };
    Quat turn;
    turn.SetEuler(angle(Roll), -angle(Pitch), angle(Yaw));
    return turn;
}

bool AllOn(const AxisSwitches& follows) {
    return std::ranges::all_of(follows.on, [](int on) { return on != 0; });
}

// Axes that don't follow the motion are those of the plain heading.
Quat WithPlainAxes(const Quat& heading, const Quat& plain, const AxisSwitches& follows) {
    // Skips the way through Euler angles when there is nothing to replace.
    if (AllOn(follows)) return heading;
    constexpr int kOrder = 0;
    EulerAngles angles;
    float plainAngles[3];
    QuatToEuler(heading, angles.Floats(), kOrder);
    // One rotation has many sets of Euler angles. The heading's angles go in as starting values
    // for the plain ones, because single axes of the two sets are mixed below and have to fit
    // together.
    Store(angles, plainAngles);
    ContinuousQuatToEuler(plain, plainAngles, kOrder);
    for (int axis = 0; axis < 3; ++axis)
        if (!follows.on[kTurnOfAxis[axis]]) angles[axis] = plainAngles[axis];
    return EulerAnglesToQuat(kOrder, angles);
}

Point3 WithPlainAxes(Point3 place, const Point3& plain, const AxisSwitches& follows) {
    for (int axis = 0; axis < 3; ++axis)
        if (!follows.on[axis]) place[axis] = plain[axis];
    return place;
}

NodePlace Between(const BlendNode::Pair& pair, float weight) {
    return {pair.from.position * (1 - weight) + pair.to.position * weight,
            BlendQuat(pair.from.rotation, pair.to.rotation, weight)};
}

// Of the transition. Where the clips overlap by more than it has room for, it has no length.
int EndOf(const MXclip& from, const MXclip& to) {
    // With from at 0 and transInpt 40, and to at 30 with prevTransOutpt 20, the transition runs
    // from 40 to 50. With prevTransOutpt 5 the sum is 35, and the end stays at 40.
    return std::max(from.globstart + from.transInpt, to.globstart + to.prevTransOutpt);
}

TransitionState AloneWith(MXclip& clip, const SourceTime& at) {
    // Equal from and to mean that no transition is going on, which the functions here test for.
    // The weight can stay unset, since Between gives the same place for any weight when both sides
    // are equal.
    return {.from = &clip, .to = &clip, .fromTime = at, .toTime = at, .toStep = at};
}

int PositionOf(const std::vector<int>& list, int value) {
    const auto place = std::find(list.begin(), list.end(), value);
    return place == list.end() ? -1 : int(place - list.begin());
}

}  // namespace

// A transition goes by the settings of the clip it leaves. A clip that plays alone goes by those
// of the clip before it. With clips A, B, C: from B to C gives B, B alone gives A, and A alone
// gives null.
MXclip* FindSettingsClip(const MXtrack& track, const TransitionState& state) {
    if (state.from != state.to) return state.from;
    for (std::size_t i = 1; i < track.transitions.size(); ++i)
        if (track.transitions[i].clip == state.from) return track.transitions[i - 1].clip;
    return nullptr;
}

TransitionBlending::TransitionBlending(const MasterTavoClip& master, const MXtrack& track)
    : master(master), track(track) {}

INode* TransitionBlending::InSceneAt(int index) const {
    const ClipAssociation* const group = master.Association();
    return group ? group->GetNode(index) : nullptr;
}

// Builds each node once for each clip it leaves, and remembers failures too. Entries are held by
// pointer, so a returned node stays valid while known grows; PlaceBy relies on this when it asks
// for a parent as well.
const BlendNode* TransitionBlending::NodeAt(int index, const MXclip& from) {
    for (const auto& entry : known)
        if (entry->index == index && entry->from == &from) return entry->node ? &*entry->node : nullptr;
    Known& entry = *known.emplace_back(std::make_unique<Known>(index, &from));
    if (INode* const node = InSceneAt(index))
        entry.node.emplace(master, *node,
                           MomentOf(from, from.GlobalToSourceTime(from.globstart + from.transInpt).time));
    // A node that isn't moved counts as missing, so callers get null for it and leave it alone.
    if (entry.node && !entry.node->IsMoved()) entry.node.reset();
    return entry.node ? &*entry.node : nullptr;
}

std::vector<int> TransitionBlending::NodesAt(const TransitionState& at) const {
    std::vector<int> nodes;
    const auto add = [&](const MXclip* clip) {
        if (!clip) return;
        for (const std::vector<int>* list : {&clip->settings.velocityBlends, &clip->settings.subBlendNodes})
            for (const int index : *list)
                if (PositionOf(nodes, index) < 0) nodes.push_back(index);
    };
    add(FindSettingsClip(track, at));
    // During a transition, nodes of the one before count too, since PlaceAt still leads them from
    // where that one left them.
    if (at.from != at.to) add(FindSettingsClip(track, AloneWith(*at.from, at.fromTime)));
    return nodes;
}

std::optional<NodePlace> TransitionBlending::PlaceAt(int index, int t) {
    const TransitionState at = track.GetTransitionStateAtTime(t);
    if (!at.from) return {};
    // The settings of the current transition come first. Only if they don't place the node does
    // the transition before have a say, and only while another one is going on.
    const std::optional<NodePlace> place = PlaceBy(FindSettingsClip(track, at), index, at, t);
    if (place || at.from == at.to) return place;
    // It goes over like any track, but from where the transition before has left it.
    const std::optional<NodePlace> left = PlaceLeft(index, *at.from, at.fromTime, t);
    if (!left) return {};
    const NodePlace to = PlainPlace(*NodeAt(index, *at.from), AloneWith(*at.to, at.toTime));
    return Between({*left, to}, at.weight);
}

std::optional<NodePlace> TransitionBlending::PlaceLeft(int index, MXclip& clip, const SourceTime& at, int t) {
    // Treating the clip as playing alone leads PlaceBy to the captured end of the transition
    // before, never into PlaceInTransition. PlaceInTransition calls this itself, and the recursion
    // ends here for that reason.
    const TransitionState before = AloneWith(clip, at);
    return PlaceBy(FindSettingsClip(track, before), index, before, t);
}

std::optional<NodePlace> TransitionBlending::PlaceBy(const MXclip* from, int index, const TransitionState& at,
                                                     int t) {
    const BlendNode* const node = from ? NodeAt(index, *from) : nullptr;
    if (!node) return {};
    const ClipTransitionSettings& settings = from->settings;
    const int blend = PositionOf(settings.velocityBlends, index);
    // Velocity comes first if a node stands in both lists. The size check keeps out blends for
    // which Capture hasn't made room yet.
    if (blend >= 0 && blend < int(settings.blendPositionsAfter.size()))
        return at.from != at.to ? PlaceInTransition(*node, *from, blend, t)
                                : PlaceAfterTransition(*node, *from, blend, at);
    const int sub = PositionOf(settings.subBlendNodes, index);
    const int parent = sub < 0 ? -1 : settings.FindSubBlendParent(sub);
    if (parent < 0) return {};
    // FindSubBlendParent gives a position in velocityBlends; the node index has to be read from
    // there.
    const int parentIndex = settings.velocityBlends[parent];
    if (InSceneAt(index)->IsBelow(InSceneAt(parentIndex)))
        return {};  // it is linked to it, and goes along anyway
    const BlendNode* const parentNode = NodeAt(parentIndex, *from);
    const std::optional<NodePlace> parentPlace = PlaceBy(from, parentIndex, at, t);
    if (!parentNode || !parentPlace) return {};
    return PlaceBeside(*node, *parentNode, *parentPlace, *from, at);
}

NodePlace TransitionBlending::PlainPlace(const BlendNode& node, const TransitionState& at) const {
    return Between(node.PlaceIn(MomentOf(*at.from, at.fromTime.time), MomentOf(*at.to, at.toTime.time)),
                   at.weight);
}

// Step by step from the beginning of the transition, up to a part of the last one. Steps are as long at every
// frame rate of the scene, and so is the way.
NodePlace TransitionBlending::PlaceInTransition(const BlendNode& node, const MXclip& from, int blend, int t) {
    const ClipTransitionSettings& settings = from.settings;
    const Quat start = node.Heading(settings.blendRotationsBefore[blend]);
    // Axes that don't follow the motion go over from where the transition before has left them.
    const auto plainBetween = [&](BlendNode::Pair pair, const TransitionState& at, int sourceTime) {
        // The plain place matters only if some axis doesn't follow the motion. With all of them
        // on, WithPlainAxes ignores it, and the search is spared.
        if (!AllOn(settings.position) || !AllOn(settings.rotation))
            if (const auto left =
                    PlaceLeft(settings.velocityBlends[blend], *at.from, {.time = sourceTime}, t))
                pair.from = *left;
        return Between(pair, at.weight);
    };
    const auto headingOf = [&](const Quat& turned, const NodePlace& plain, float weight) {
        // The heading is the captured start, turned by what the clips have turned so far and by
        // the extra turn due at this weight.
        return WithPlainAxes(turned * start * ExtraTurn(settings, weight), node.Heading(plain.rotation),
                             settings.rotation);
    };
    Point3 place = settings.blendPositionsBefore[blend];
    Quat turned;
    const TransitionState now = track.GetTransitionStateAtTime(t);
    const int entered = from.globstart + from.transInpt, end = EndOf(from, *now.to);
    // Begins one kGaitFrame early, exactly where Capture noted the start. If kGaitFrame were 10,
    // entered 100 and t 125, the steps would be 90 to 100, 100 to 110, 110 to 120 and 120 to 125.
    for (int last = entered - kGaitFrame; last < t; last += kGaitFrame) {
        const int next = std::min(last + kGaitFrame, t);
        TransitionState at = track.GetTransitionStateAtTime(next, next - last);
        // Up to there the first clip moves it alone, also where it is cut off.
        at.weight =
            last < entered ? 0 : track.GetTransitionStateAtTime(std::min(last + kGaitFrame, end)).weight;
        const BlendNode::Pair was =
            node.PlaceIn(MomentOf(*at.from, at.fromTime.before), MomentOf(*at.to, at.toStep.before));
        const BlendNode::Pair is =
            node.PlaceIn(MomentOf(*at.from, at.fromTime.time), MomentOf(*at.to, at.toStep.time));
        const Quat heading = headingOf(turned, plainBetween(was, at, at.fromTime.before), at.weight);
        const auto stepOf = [&](const NodePlace& first, const NodePlace& second) {
            // Turns a clip's step from the clip's own heading into the mixed one. A clip that goes
            // 5 straight ahead moves the node 5 straight ahead, wherever the clip itself was
            // facing.
            return (second.position - first.position) *
                   Matrix3(Inverse(node.Heading(first.rotation)) * heading);
        };
        // Steps are mixed, not places: 4 from the first clip and 8 from the second make 5 at
        // weight 0.25.
        place += stepOf(was.from, is.from) * (1 - at.weight) + stepOf(was.to, is.to) * at.weight;
        // Updated after the step, so that each step uses the heading from its beginning. The new
        // turn goes in front of those collected before.
        turned = BlendQuat(is.from.rotation * Inverse(was.from.rotation),
                           is.to.rotation * Inverse(was.to.rotation), at.weight) *
                 turned;
    }
    // The steps have their own weights, but the final heading and the axes that don't follow need
    // the state at t itself.
    const NodePlace plain =
        plainBetween(node.PlaceIn(MomentOf(*now.from, now.fromTime.time), MomentOf(*now.to, now.toTime.time)),
                     now, now.fromTime.time);
    return {WithPlainAxes(place, plain.position, settings.position),
            node.FromHeading(headingOf(turned, plain, now.weight))};
}

// The clip's own motion, from where the transition has left the node.
NodePlace TransitionBlending::PlaceAfterTransition(const BlendNode& node, const MXclip& from, int blend,
                                                   const TransitionState& at) const {
    const ClipTransitionSettings& settings = from.settings;
    // A clip that was held until then may have been cut to, and is further on.
    const int left = at.to->GlobalToSourceTime(EndOf(from, *at.to)).time;
    // The clamp keeps the moment inside the trimmed part of the clip.
    const SourceMoment then = MomentOf(*at.to, std::clamp(left, at.to->trimstart, at.to->trimend)),
                       now = MomentOf(*at.to, at.toTime.time);
    const BlendNode::Pair pair = node.PlaceIn(then, now);
    const Quat& turned = settings.blendRotationsAfter[blend];
    // The clip may face another way than the node did when the transition ended. Its motion since
    // then is turned by that difference.
    const Matrix3 aside(Inverse(node.Heading(pair.from.rotation)) * node.Heading(turned));
    const Point3 place =
        settings.blendPositionsAfter[blend] + (pair.to.position - pair.from.position) * aside;
    // Only the turn since the end of the transition is added to the captured rotation. At that
    // very moment it is nil, so the node goes on without a jump.
    return {WithPlainAxes(place, pair.to.position, settings.position),
            pair.to.rotation * Inverse(pair.from.rotation) * turned};
}

// Where it is beside its parent in both clips, carried to where the parent is. A clip that lacks one of them
// goes on with what the clip before has left.
NodePlace TransitionBlending::PlaceBeside(const BlendNode& node, const BlendNode& parent,
                                          const NodePlace& parentPlace, const MXclip& leaving,
                                          const TransitionState& at) const {
    const bool isOver = at.from == at.to;
    // Afterwards at no longer knows the clip that was left, so the state at the end of the
    // transition supplies it. The weight is then 1, and the first clip counts only where the
    // second lacks the node.
    const TransitionState left = isOver ? track.GetTransitionStateAtTime(EndOf(leaving, *at.to)) : at;
    const float weight = isOver ? 1 : at.weight;
    const SourceMoment from = MomentOf(*left.from, left.fromTime.time), to = MomentOf(*at.to, at.toTime.time);
    const BlendNode::Pair own = node.PlaceIn(from, to), others = parent.PlaceIn(from, to);
    const Matrix3 first = node.WholePlace(own.from) * Inverse(parent.WholePlace(others.from));
    const Matrix3 second =
        node.IsIn(to.clip) ? node.WholePlace(own.to) * Inverse(parent.WholePlace(others.to)) : first;
    // Mixes the offset from the parent rather than places in the world, so the node keeps its
    // distance even though the parent goes its own way.
    const Matrix3 beside =
        Matrix3(BlendQuat(Quat(first), Quat(second), weight)) *
        TranslationMatrix(first.Translation() * (1 - weight) + second.Translation() * weight);
    return node.FromWholePlace(beside * parent.WholePlace(parentPlace));
}

// ---- At the ends of transitions

void TransitionBlending::Capture() {
    for (std::size_t i = 0; i + 1 < track.transitions.size(); ++i) {
        MXclip &from = *track.transitions[i].clip, &to = *track.transitions[i + 1].clip;
        ClipTransitionSettings& settings = from.settings;
        const std::size_t count = settings.velocityBlends.size();
        // Makes room before any place is asked for, as PlaceBy checks the size. Nodes that NodeAt
        // doesn't give keep these empty values, which holds the lists in step with velocityBlends.
        for (auto* positions : {&settings.blendPositionsBefore, &settings.blendPositionsAfter})
            positions->assign(count, Point3());
        for (auto* rotations : {&settings.blendRotationsBefore, &settings.blendRotationsAfter})
            rotations->assign(count, Quat());
        const auto note = [&](int t, std::vector<Point3>& positions, std::vector<Quat>& rotations) {
            for (std::size_t k = 0; k < count; ++k) {
                const int index = settings.velocityBlends[k];
                const BlendNode* const node = NodeAt(index, from);
                if (!node) continue;
                const auto own = PlaceAt(index, t);
                // A node that no transition has moved so far has no place of its own, so the mixed
                // place of the clips is taken.
                const NodePlace place = own ? *own : PlainPlace(*node, track.GetTransitionStateAtTime(t));
                positions[k] = place.position;
                rotations[k] = place.rotation;
            }
        };
        // Noted first, because PlaceInTransition starts from these values. For the same reason
        // transitions are taken in playing order: the start of one may rest on the noted end of
        // the one before.
        note(from.globstart + from.transInpt - kGaitFrame, settings.blendPositionsBefore,
             settings.blendRotationsBefore);
        note(EndOf(from, to), settings.blendPositionsAfter, settings.blendRotationsAfter);
    }
}

// Clips without settings of their own take those of the clip before, or of the first one that has some. The
// last clip has no transition out of it.
void MasterTavoClip::CaptureVelocityBlendValues(MXtrack& track) {
    std::vector<MXclip*> played;
    for (const MXtrack::PlayedClip& entry : track.transitions) played.push_back(entry.clip);
    if (played.size() < 2) return;
    const auto isOwn = [](const MXclip* clip) { return clip->settings.isSet != 0; };
    // The search leaves out the last clip, so settings found only there are not spread.
    const auto first = std::find_if(played.begin(), played.end() - 1, isOwn);
    if (first != played.end() - 1) {
        // Clips before the first one with settings take that one's. If only B and D of A to E have
        // their own, A and C take those of B, and E takes those of D.
        const MXclip* source = *first;
        for (MXclip* clip : played) {
            if (isOwn(clip)) {
                source = clip;
                continue;
            }
            clip->settings.Assign(source->settings);
            // The mark makes the copy count as the clip's own, so a later run leaves it alone. The
            // last clip doesn't get it here.
            if (clip != played.back()) clip->settings.isSet = 1;
        }
    }
    TransitionBlending(*this, track).Capture();
}

}  // namespace kavel
