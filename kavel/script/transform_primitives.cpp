// Where a rig's nodes are, and how they are moved. Setting takes the same road as a drag in a viewport.
#include "kavel/engine/keys/part_ids.h"
#include "kavel/plugin/interface/master_interface.h"
#include "kavel/script/number_property.h"
#include "kavel/script/resources.h"
#include "kavel/script/rig_primitive.h"
#include "kavel/script/script_arguments.h"
#include "kavel/script/script_errors.h"
#include "kavel/script/script_names.h"
#include "kavel/script/script_rig.h"
#include "platform/host/script/script_thread.h"
#include "platform/host/script/wrapper.h"

namespace kavel {
namespace {

// The node that is meant: the first argument unless the keyword `limb` names another.
INode* TargetNode(const ScriptRig& rig, Value* limb) {
    // The test is on the address of the shared `unsupplied` marker, so leaving the keyword out
    // differs from passing some value with it. The rig stays the one found from the first argument
    // in either case.
    return limb == &unsupplied ? rig.node : NodeArgument(limb);
}

// Their places follow from others, but for what the figure allows.
bool HangsFromOthers(const ScriptRig& rig, INode* node) {
    int part, link;
    // A node without ids in this rig counts as free, so MoveNode gives no warning for it. `part`
    // and `link` are read only after this call has succeeded.
    if (!rig->GetIdLink(node, part, link)) return false;
    const bool isClavicle = (part == part::LeftArm || part == part::RightArm) && link == 0;
    // An extra chain is free at its first link and hangs from there on: link 0 gives false, link 2
    // gives true. In the other chain parts even link 0 hangs.
    return part == part::Head || part == part::Pelvis || isClavicle || IsTwistLinkId(part) ||
           (IsChainPartId(part) && (link > 0 || !IsXtraId(part)));
}

// Sets the place, then reads it back to see whether the rig obeyed. The warning is a message and
// undoes nothing. It needs all three: a hanging part, an unchanged position, and a request far
// enough from the old place to matter.
void MoveNode(const ScriptRig& rig, INode* node, const Point3& place, bool setKey) {
    // For a rig 70 units high the limit is 0.07 units. Asking a part to go where it already is
    // gives a distance of 0 and no warning.
    constexpr float NOTICED = 0.001f;  // of the rig's height
    // Must be read before the set call, or there is nothing left to compare the outcome with.
    const Point3 former = rig->GetKavelPosition(script_time(), node);
    rig->SetKavelPosition(place, script_time(), node, setKey);
    if (HangsFromOthers(rig, node) && rig->GetKavelPosition(script_time(), node) == former &&
        Length(place - former) > NOTICED * rig->GetHeight())
        Warn(text::OnlyTurned, TAVONode::intern(node));
}

// getTransform node kind limb:node
Value* getTransform(Value** args, int count) {
    ExpectPositional(__func__, 2, args, count);
    const ScriptRig rig = ScriptRig::OfNode(args[0]);
    Value* kind = args[1];
    INode* node = TargetNode(rig, _get_key_arg(args, count, names::limb));
    // Kinds are compared by address, which works because equal names are one interned object.
    if (kind == n_pos) return new Point3Value(rig->GetKavelPosition(script_time(), node));
    if (kind == n_rotation) return new QuatValue(rig->GetKavelRotation(script_time(), node, 0));
    if (kind == n_scale) return new Point3Value(rig->GetKavelScale(script_time(), node).s);
    RaiseError(text::NoTransformKind, kind);
}

// setTransform node kind value setKey limb:node
Value* setTransform(Value** args, int count) {
    ExpectPositional(__func__, 4, args, count);
    const ScriptRig rig = ScriptRig::OfNode(args[0]);
    rig.RefuseWhileKeysRest();
    rig.RefuseWhenLocked();
    Value* kind = args[1];
    Value* value = args[2];
    Value* limb = _get_key_arg(args, count, names::limb);
    const bool setKey = args[3]->as_bool();
    INode* node = TargetNode(rig, limb);
    // The value is converted inside the branch, once the kind is known, so an unknown kind is
    // reported without trying the value as a point or a quat.
    if (kind == n_pos) {
        MoveNode(rig, node, value->as_point3(), setKey);
    } else if (kind == n_rotation) {
        rig->SetKavelRotation(value->as_quat(), script_time(), node, setKey);
    } else if (kind == n_scale) {
        const Point3 size = value->as_point3();
        // All three components are checked before the scale is set, so a bad z does not leave x
        // and y already changed.
        for (int i = 0; i < 3; ++i) ExpectInRange("#scale", size[i], "0", nullptr);
        rig->SetKavelScale(0, ScaleValue(size), script_time(), node);
    } else {
        RaiseError(text::NoTransformKind, kind);
    }
    return &ok;
}

// The usage text and the number given to ExpectPositional describe the same arguments, so change
// them together.
RigPrimitive primitives[] = {
    {"getTransform", "kavel", getTransform, Primitive::READS_ONLY, "node kind limb:node",
     "`#pos`, `#rotation` or `#scale` of a part in the world, at the script's time. A scale is the part's "
     "size in units: x is the length of a link, the height of a foot."},
    {"setTransform", "kavel", setTransform, 0, "node kind value setKey limb:node",
     "Moves or turns a part: `#pos` with a point, `#rotation` with a quat, both in the world. `#scale` takes "
     "the part's size in units, not a factor, and works in figure mode or on an extra scale track, with or "
     "without `type:#absolute`. The last argument sets a key. A hand or foot takes its limb along."},
};

// Stands below the table because static objects of one file are initialised in the order of their
// definitions.
const ReferenceChapter help("Moving parts", primitives);

}  // namespace
}  // namespace kavel
