// Whether a part keys its rotations as quaternions or as Euler angles, and in which order.
#include "kavel/engine/keys/part_ids.h"
#include "kavel/plugin/interface/master_interface.h"
#include "kavel/plugin/modes/mode_switches.h"
#include "kavel/script/rig_primitive.h"
#include "kavel/script/script_arguments.h"
#include "kavel/script/script_names.h"
#include "kavel/script/script_rig.h"

namespace kavel {
namespace {

// The position in this table is the order number that the rig's Euler calls take and return, so
// the rows must keep their places: `#yzx` is 2. It holds the addresses of the name variables, not
// their values, since those are null until InternScriptNames has run.
constexpr Name* const* axisOrders[] = {&names::xyz, &names::xzy, &names::yzx,
                                       &names::yxz, &names::zxy, &names::zyx};

int AxisOrderOf(Value* name) {
    return ChoiceArgument(name, axisOrders);
}

constexpr int kNoPart = -1;

// Nodes without a part of their own are told before the rig's mode.
int PartToRead(const ScriptRig& rig) {
    int part, link;
    if (!rig->GetIdLink(rig.node, part, link)) return kNoPart;
    rig.RefuseInModes(ModeMotionFlow | ModeMixer);
    return part;
}

// The refusals throw, so a caller goes on only with a rig that may be edited now. A node without a
// part gives kNoPart before any of them. Vertical and Horizontal both come out as Turn.
int PartToChange(const ScriptRig& rig) {
    int part, link;
    if (!rig->GetIdLink(rig.node, part, link)) return kNoPart;
    rig.RefuseInModes(ModeFigure | ModeFootstep | ModeMotionFlow | ModeMixer);
    rig.RefuseWhenLocked();
    rig.RefuseOnUpperLayer();
    // The turn track has the rotation of the centre of mass.
    return part == part::Vertical || part == part::Horizontal ? part::Turn : part;
}

// The rollouts are refreshed only when the rig reports a change; otherwise the script gets false.
Value* Changed(const ScriptRig& rig, bool isChanged) {
    if (!isChanged) return &false_value;
    rig->RefreshRollouts();
    return &ok;
}

Value* getEulerActive(Value** args, int count) {
    ExpectPositional(__func__, 1, args, count);
    const ScriptRig rig = ScriptRig::OfNode(args[0]);
    const int part = PartToRead(rig);
    if (part == kNoPart) return &undefined;
    return boolean(rig->GetEulerActive(part));
}

Value* getEulerOrder(Value** args, int count) {
    ExpectPositional(__func__, 1, args, count);
    const ScriptRig rig = ScriptRig::OfNode(args[0]);
    const int part = PartToRead(rig);
    if (part == kNoPart) return &undefined;
    const int order = rig->GetEulerOrder(part);
    // The number indexes the six rows of axisOrders, so 0 to 5 are the only ones that may reach
    // the next line.
    if (order < 0 || order > 5) return &undefined;
    return *axisOrders[order];
}

Value* setEulerActive(Value** args, int count) {
    ExpectPositional(__func__, 2, args, count);
    const ScriptRig rig = ScriptRig::OfNode(args[0]);
    const int part = PartToChange(rig);
    // This stands after PartToChange, so an error about mode or lock comes before the warning
    // about an unknown order. Both results are tested together afterwards, so a wrong order is
    // told even for a node without a part.
    const int order = AxisOrderOf(args[1]);
    if (part == kNoPart || order < 0) return &undefined;
    return Changed(rig, rig->SetEulerActive(part, order));
}

Value* setQuaternionActive(Value** args, int count) {
    ExpectPositional(__func__, 1, args, count);
    const ScriptRig rig = ScriptRig::OfNode(args[0]);
    const int part = PartToChange(rig);
    if (part == kNoPart) return &undefined;
    return Changed(rig, rig->SetQuaternionActive(part));
}

// Takes the same path as setEulerActive and differs only in the last call, which is given the same
// part and order.
Value* setEulerOrder(Value** args, int count) {
    ExpectPositional(__func__, 2, args, count);
    const ScriptRig rig = ScriptRig::OfNode(args[0]);
    const int part = PartToChange(rig);
    const int order = AxisOrderOf(args[1]);
    if (part == kNoPart || order < 0) return &undefined;
    return Changed(rig, rig->SetEulerOrder(part, order));
}

RigPrimitive primitives[] = {
    {"getEulerActive", "kavel", getEulerActive, Primitive::READS_ONLY, "node",
     "Whether the part's keys are Euler angles."},
    {"getEulerOrder", "kavel", getEulerOrder, Primitive::READS_ONLY, "node", "The order of their axes."},
    {"setEulerActive", "kavel", setEulerActive, 0, "node order",
     "Keeps the part's rotations as Euler angles: `#xyz`, `#xzy`, `#yzx`, `#yxz`, `#zxy` or `#zyx`."},
    {"setQuaternionActive", "kavel", setQuaternionActive, 0, "node",
     "Keeps them as quaternions. New rigs follow the last choice for each part."},
    {"setEulerOrder", "kavel", setEulerOrder, 0, "node order", "Changes the order of the axes."},
};

// No other code here uses this object; constructing it with the table is its whole use. It has to
// follow the table, since objects in one source file are initialized in the order of their
// definitions.
const ReferenceChapter help("Euler angles", primitives);

}  // namespace
}  // namespace kavel
