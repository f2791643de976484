/*
 * Binds the numbers of a pose record to the x, y and z of curves and converts them both ways.
 * GetCurrentPose and GetKeyPose find a part's record and pass it on as a variant; the ShownValues
 * constructor visits it and keeps pointers to the floats of one link, with their signs. Getters
 * and setters then work straight on the record, so a ShownValues must not outlive it and sees
 * whatever is written there later. SetAngles also rebuilds the link's rotation, while SetRotation
 * updates the kept angles just in Euler mode.
 */
#include "kavel/curves/shown_values.h"

#include <algorithm>
#include <type_traits>

#include "kavel/engine/keys/key_record_operations.h"
#include "kavel/engine/math/euler_angles.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/master/master.h"
#include "kavel/workbench/curve_display.h"

namespace kavel {
namespace {

// Null for a key outside the list, so -1 or an index past the end may be passed.
template <typename Record>
Record* KeyOf(KeyList<Record>& list, int key) {
    return key >= 0 && key < int(list.records.size()) ? &list.records.Edit(key) : nullptr;
}

// The part's present pose and its keys, of which `pick` chooses one.
template <typename Pick>
PartPose PickPose(SkeletonRecord& record, int part, Pick pick) {
    if (part == part::Head || part == part::Neck) return pick(record.headCurrent, record.headKeys);
    if (LimbRecord* limb = GetLimbRecordOfPart(record, part)) return pick(limb->current, limb->keys);
    if (ChainRecord* chain = GetChainRecord(record, part)) return pick(chain->current, chain->keys);
    if (part == part::Pelvis) return pick(record.pelvisCurrent, record.pelvisKeys);
    if (part == part::Turn) return pick(record.turnCurrent, record.turnKeys);
    if (part == part::Vertical) return pick(record.verticalCurrent, record.verticalKeys);
    if (part == part::Horizontal) return pick(record.horizontalCurrent, record.horizontalKeys);
    if (IsPropPartId(part)) {
        PropRecord& prop = record.props[part - part::Prop1];
        return pick(prop.current, prop.keys);
    }
    // No part matched. The null needs a type that is one of the variant's alternatives, and
    // whoever visits the pose has to test for it.
    return static_cast<LimbKeyRecord*>(nullptr);
}

}  // namespace

bool IsEulerCurveTrack(KavSlaveControl& track) {
    if (track.UsesEulerCurves()) return true;
    const SkeletonRecord* record = track.master ? track.master->records.record : nullptr;
    if (!record) return false;
    if (IsToesPartId(track.part)) {
        const int links = GetLinkCount(*record, track.part);
        // The first link of each toe keeps a full rotation, the others one angle. With 3 links to
        // a toe, link 3 gives 0 and is no Euler track, link 4 gives 1 and is. Testing links > 0
        // first guards the division.
        return links > 0 && track.link % links != 0;
    }
    if (!IsLimbPartId(track.part)) return false;
    const LinkRole role = GetPartLinkRole(*record, track.part, track.link);
    return role == LowerLink || role == ClavicleLink || role == HorseLink;
}

bool HasRotationSamples(KavSlaveControl& track) {
    return !IsComPositionPart(track.part);
}

PartPose GetCurrentPose(SkeletonRecord& record, int part) {
    return PickPose(record, part, [](auto& current, auto&) { return &current; });
}

PartPose GetKeyPose(SkeletonRecord& record, int part, int key) {
    return PickPose(record, part, [key](auto&, auto& keys) { return KeyOf(keys, key); });
}

bool IsLegMovedByItsEnd(const SkeletonRecord& record, int part, int link) {
    // Without a layer below, the leg's own values are shown. The end link stays out too, as
    // SetLegTurnsOnLayer writes no difference for it.
    if (!record.layerBelow || (part != part::LeftLeg && part != part::RightLeg)) return false;
    const LinkRole role = GetPartLinkRole(record, part, link);
    return role == UpperLink || role == LowerLink || role == HorseLink;
}

void SetLegTurnsOnLayer(const LimbKeyRecord& shown, const LimbKeyRecord& below, int eulerOrder,
                        LimbKeyRecord& offset) {
    offset.upperRotation = DiffKeyRotation(shown.upperRotation, below.upperRotation);
    for (const int angle : {ElbowOrKnee, HorseAnkle})
        offset.joint[angle] = shown.joint[angle] - below.joint[angle];
    // The angles are derived from the new difference, with the offset's former angles as
    // reference, so upperRotation must be set first.
    const Rotation& turn = offset.upperRotation;
    offset.upperEuler =
        QuatToEulerOrdered(Quat(turn.x, turn.y, turn.z, turn.w), offset.upperEuler, eulerOrder);
}

// ---- One link.

ShownValues::ShownValues(const SkeletonRecord& record, int part, int link, const PartPose& pose) {
    int order = 0;
    isInEulerMode = GetPartRotationSettings(record, part, &order) > 0;
    const auto takeLink = [&](float* rotationOfLink, float* eulersOfLink, RotationAxes axesOfLink) {
        rotation = rotationOfLink;
        axes = axesOfLink;
        if (eulersOfLink) SetEulerAngles(eulersOfLink, order);
    };
    const auto takeChain = [&](ChainKeyRecord& chain) {
        if (link >= 0 && link < kMaxChainLinks)
            takeLink(chain.rotations[link].Floats(), chain.eulers + 3 * link, RotationAxes::Chain);
    };
    const auto takeDigit = [&](LimbKeyRecord& limb) {
        int digit = 0, ofDigit = 0;
        SplitLinkIndex(record, part, link, &digit, &ofDigit);
        if (digit < 0 || digit >= kMaxDigits || ofDigit < 0 || ofDigit >= kMaxDigitLinks) return;
        DigitRecord::Link& shown = limb.pose.digits[digit].links[ofDigit];
        // A finger keeps a rotation and angles for each link. A toe has a rotation at its first
        // link, without angles, and past that just a bend about z.
        if (IsFingersPartId(part) || ofDigit == 0)
            takeLink(shown.rotation.Floats(), IsFingersPartId(part) ? shown.angles.Floats() : nullptr,
                     RotationAxes::Own);
        else
            angles[2].value = &shown.angles[2];
    };
    const auto takeLimb = [&](LimbKeyRecord& limb) {
        switch (GetPartLinkRole(record, part, link)) {
            case UpperLink:
                return takeLink(limb.upperRotation.Floats(), limb.upperEuler.Floats(), RotationAxes::Limb);
            case EndLink:
                for (int axis = 0; axis < 3; ++axis) {
                    // From record axes to node axes: a pivot of (1, 2, 3) is shown as (1, -3, 2).
                    constexpr int COMPONENTS[] = {0, 2, 1};
                    position[axis] = {&limb.firstPivot[COMPONENTS[axis]], axis == 1 ? -1.0f : 1.0f};
                }
                return takeLink(limb.pose.rotation.Floats(), limb.pose.euler.Floats(), RotationAxes::Limb);
            case LowerLink: angles[2].value = &limb.joint[ElbowOrKnee]; break;
            case HorseLink: angles[2].value = &limb.joint[HorseAnkle]; break;
            // Two turns, about y and z. As no rotation is bound, GetRotation composes one from
            // these angles.
            case ClavicleLink:
                angles[1].value = &limb.clavicle[1];
                angles[2].value = &limb.clavicle[0];
                break;
            default: break;
        }
    };
    const auto take = [&](auto* of) {
        using Record = std::remove_pointer_t<decltype(of)>;
        // A null pose leaves all pointers null, and the getters and setters skip what is not
        // bound.
        if (!of) return;
        if constexpr (std::is_same_v<Record, LimbKeyRecord>) {
            IsDigitPartId(part) ? takeDigit(*of) : takeLimb(*of);
        } else if constexpr (std::is_same_v<Record, ChainKeyRecord>) {
            takeChain(*of);
            // Of an Xtra, the first link alone has a place. Swap and sign match
            // RotationAxes::Chain: a base of (1, 2, 3) is shown as (2, 1, -3).
            if (IsXtraId(part) && link == 0) {
                position[0].value = &of->base[1];
                position[1].value = &of->base[0];
                position[2] = {&of->base[2], -1};
            }
        } else if constexpr (std::is_same_v<Record, HeadKeyRecord>) {
            part == part::Neck ? takeChain(of->neck)
                               : takeLink(of->rotation.Floats(), of->euler.Floats(), RotationAxes::Chain);
        } else if constexpr (std::is_same_v<Record, PelvisKeyRecord>) {
            takeLink(of->rotation.Floats(), of->euler.Floats(), RotationAxes::Chain);
        } else if constexpr (std::is_same_v<Record, TurnKeyRecord>) {
            takeLink(of->rotation.Floats(), of->eulers, RotationAxes::Turn);
        } else if constexpr (std::is_same_v<Record, VerticalKeyRecord>) {
            position[2].value = &of->height;
            bodyHeight = &of->comHeight;
        } else if constexpr (std::is_same_v<Record, HorizontalKeyRecord>) {
            position[0].value = &of->position[0];
            position[1] = {&of->position[2], -1};
        } else {
            takeLink(of->rotations[0].Floats(), nullptr, RotationAxes::Own);
        }
    };
    std::visit(take, pose);
}

// Each axis finds the angle that turns about it, as the tangents of the keys do.
void ShownValues::SetEulerAngles(float* kept, int order) {
    // Slot 0 reads kept[1], slot 1 reads kept[0], and slot 2 reads kept[2] with its sign flipped.
    // Which of x, y and z a slot turns about depends on the Euler order, so the axis is looked up
    // for each slot.
    constexpr int SWAPPED[] = {1, 0, 2};
    eulers = kept;
    eulerOrder = order;
    for (int slot = 0; slot < 3; ++slot) {
        const EulerComponent shown = ReorderEulerComponents(slot, order);
        angles[shown.axis] = {&kept[SWAPPED[slot]], float(slot == 2 ? -shown.sign : shown.sign)};
    }
}

Quat ShownValues::GetRotation() const {
    if (!rotation) {  // a joint that only bends
        const Point3 bend = GetAngles() * kRadiansPerDegree;
        return QFromAngAxis(bend.x, {1, 0, 0}) * QFromAngAxis(bend.y, {0, 1, 0}) *
               QFromAngAxis(bend.z, {0, 0, 1});
    }
    const float* q = rotation;
    // SetRotation holds the inverse of each case, so change both switches together. Limb and Chain
    // are their own inverses. Turn is not: a stored (0.1, 0.2, 0.3) is shown as (0.1, -0.3, 0.2),
    // and it takes (x, z, -y) to get the stored numbers back.
    switch (axes) {
        case RotationAxes::Limb: return {-q[0], q[1], -q[2], q[3]};
        case RotationAxes::Chain: return {q[1], q[0], -q[2], q[3]};
        case RotationAxes::Turn: return {q[0], -q[2], q[1], q[3]};
        default: return {q[0], q[1], q[2], q[3]};
    }
}

void ShownValues::SetRotation(const Quat& q) {
    if (!rotation) return;
    const auto store = [this](float x, float y, float z) {
        rotation[0] = x;
        rotation[1] = y;
        rotation[2] = z;
    };
    switch (axes) {
        case RotationAxes::Limb: store(-q.x, q.y, -q.z); break;
        case RotationAxes::Chain: store(q.y, q.x, -q.z); break;
        case RotationAxes::Turn: store(q.x, q.z, -q.y); break;
        default: store(q.x, q.y, q.z);
    }
    rotation[3] = q.w;
    // Reads back the four components, so they must all be stored by now. Outside Euler mode the
    // kept angles stay as they were.
    if (eulers && isInEulerMode)
        Store(QuatToEulerOrdered(Quat(rotation[0], rotation[1], rotation[2], rotation[3]), LoadVec(eulers),
                                 eulerOrder),
              eulers);
}

Point3 ShownValues::GetAngles() const {
    Point3 degrees;
    for (int axis = 0; axis < 3; ++axis)
        if (angles[axis].value) degrees[axis] = angles[axis].sign * *angles[axis].value * kDegreesPerRadian;
    return degrees;
}

void ShownValues::SetAngles(const Point3& degrees, const float reference[4]) {
    // Where a link keeps eulers, the angles point into them, so this loop must run before the
    // rotation is rebuilt from them.
    for (int axis = 0; axis < 3; ++axis)
        if (angles[axis].value) *angles[axis].value = angles[axis].sign * degrees[axis] * kRadiansPerDegree;
    if (!eulers || !rotation) return;
    // Copied first, so the reference may be the very rotation that Store overwrites.
    const Rotation former = {reference[0], reference[1], reference[2], reference[3]};
    Store(EulerToQuatAligned(former, LoadVec(eulers), eulerOrder), rotation);
}

Point3 ShownValues::GetPosition() const {
    Point3 place;
    for (int axis = 0; axis < 3; ++axis)
        if (position[axis].value) place[axis] = position[axis].sign * *position[axis].value;
    return place;
}

void ShownValues::SetPosition(const Point3& place) {
    // Has to precede the loop, which overwrites the old height. The body keeps its distance: with
    // a height of 10 and a comHeight of 11, a place.z of 12 adds 2 and leaves 12 and 13.
    if (bodyHeight) *bodyHeight += place.z - *position[2].value;
    for (int axis = 0; axis < 3; ++axis)
        if (position[axis].value) *position[axis].value = position[axis].sign * place[axis];
}

}  // namespace kavel
