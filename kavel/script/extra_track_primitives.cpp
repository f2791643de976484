// Extra tracks, which are added to what a rig's own keys say: making, setting and collapsing them.
#include "kavel/plugin/interface/master_interface.h"
#include "kavel/script/resources.h"
#include "kavel/script/rig_primitive.h"
#include "kavel/script/script_arguments.h"
#include "kavel/script/script_errors.h"
#include "kavel/script/script_rig.h"
#include "platform/host/script/script_thread.h"

namespace kavel {
namespace {

// createPosSubAnims rig controller onlyIfMissing: a copy for each part.
Value* CreateTracks(const char* primitive, Value** args, int count,
                    void (IKavMaster::*create)(Control* controller, bool onlyIfMissing)) {
    // Shared body of the three functions that create tracks. They pass their own __func__ along,
    // so an error about the count names the primitive that the script called and not this helper.
    ExpectCount(primitive, 3, count);
    const ScriptRig rig = ScriptRig::OfController(args[0]);
    Control* controller = args[1]->as_controller();
    // Without a controller there is nothing to copy for the parts. RaiseError has to leave here,
    // because the next statement passes the pointer on.
    if (!controller) RaiseError(text::NoController, args[1]);
    (*rig.*create)(controller, args[2]->as_bool());
    return &ok;
}

// Positions, rotations and scales differ in the method alone, so the three master methods must
// keep one signature.
Value* createPosSubAnims(Value** args, int count) {
    return CreateTracks(__func__, args, count, &IKavMaster::CreatePosSubAnims);
}

Value* createRotSubAnims(Value** args, int count) {
    return CreateTracks(__func__, args, count, &IKavMaster::CreateRotSubAnims);
}

Value* createScaleSubAnims(Value** args, int count) {
    return CreateTracks(__func__, args, count, &IKavMaster::CreateScaleSubAnims);
}

// setPosSubAnim rig position node inWorld
Value* setPosSubAnim(Value** args, int count) {
    ExpectCount(__func__, 4, count);
    const ScriptRig rig = ScriptRig::OfController(args[0]);
    // The arguments are converted one by one into locals, before the rig is changed. This also
    // fixes which of several bad arguments is told first.
    const Point3 position = args[1]->as_point3();
    INode* node = NodeArgument(args[2]);
    const bool inWorld = args[3]->as_bool();
    // script_time() is the time that the script works at, which can differ from the time slider:
    // inside "at time 10" the position is set for frame 10.
    rig->SetPosSubAnim(position, script_time(), node, inWorld);
    return &ok;
}

// setRotSubAnim rig rotation node inWorld
Value* setRotSubAnim(Value** args, int count) {
    ExpectCount(__func__, 4, count);
    const ScriptRig rig = ScriptRig::OfController(args[0]);
    // Read as a quaternion, where setPosSubAnim reads a point. The remaining arguments and their
    // order are the same.
    const Quat rotation = args[1]->as_quat();
    INode* node = NodeArgument(args[2]);
    const bool inWorld = args[3]->as_bool();
    rig->SetRotSubAnim(rotation, script_time(), node, inWorld);
    return &ok;
}

// setScaleSubAnim rig factors node
Value* setScaleSubAnim(Value** args, int count) {
    ExpectCount(__func__, 3, count);
    const ScriptRig rig = ScriptRig::OfController(args[0]);
    // Three factors along the axes, so [1, 1, 2] doubles the third. No rotation of those axes can
    // be given.
    const ScaleValue scale(args[1]->as_point3());
    INode* node = NodeArgument(args[2]);
    // Scales have no inWorld argument, hence the count of 3 where positions and rotations expect
    // 4.
    rig->SetScaleSubAnim(scale, script_time(), node);
    return &ok;
}

// collapsePosSubAnims rig everyFrame keepTracks node: what the tracks add goes into the rig's keys.
Value* collapsePosSubAnims(Value** args, int count) {
    ExpectCount(__func__, 4, count);
    const ScriptRig rig = ScriptRig::OfController(args[0]);
    // Declared in this order, the two are converted in this order. Written into the call below,
    // with the node, the compiler could choose which comes first.
    const bool everyFrame = args[1]->as_bool(), keep = args[2]->as_bool();
    // The node is converted last, when both booleans are already known to be good.
    rig->CollapsePosSubAnims(everyFrame, keep, NodeArgument(args[3]));
    return &ok;
}

Value* collapseRotSubAnims(Value** args, int count) {
    ExpectCount(__func__, 4, count);
    const ScriptRig rig = ScriptRig::OfController(args[0]);
    // Keep the order of the two when changing this: everyFrame comes first in the script and in
    // the method, and a swap of two booleans would compile without a word.
    const bool everyFrame = args[1]->as_bool(), keep = args[2]->as_bool();
    rig->CollapseRotSubAnims(everyFrame, keep, NodeArgument(args[3]));
    return &ok;
}

// Takes no node, because it covers all parts at once; the count is therefore one less than in
// collapsePosSubAnims.
Value* collapseAllPosSubAnims(Value** args, int count) {
    ExpectCount(__func__, 3, count);
    const ScriptRig rig = ScriptRig::OfController(args[0]);
    const bool everyFrame = args[1]->as_bool();
    // One conversion is left inside the call, so its order is settled without a second local.
    rig->CollapseAllPosSubAnims(everyFrame, args[2]->as_bool());
    return &ok;
}

Value* collapseAllRotSubAnims(Value** args, int count) {
    ExpectCount(__func__, 3, count);
    const ScriptRig rig = ScriptRig::OfController(args[0]);
    const bool everyFrame = args[1]->as_bool();
    // The second boolean says whether the tracks are kept, as in collapseRotSubAnims.
    rig->CollapseAllRotSubAnims(everyFrame, args[2]->as_bool());
    return &ok;
}

// The name in an entry and the name of its function have to agree, since the errors take theirs
// from __func__. The argument texts mirror the counts: three for creating, scaling and collapsing
// all, four for the others.
RigPrimitive primitives[] = {
    {"createPosSubAnims", "kavel", createPosSubAnims, 0, "rig controller onlyIfMissing",
     "Gives every part an extra track that is added to its position: a copy of the controller."},
    {"createRotSubAnims", "kavel", createRotSubAnims, 0, "rig controller onlyIfMissing",
     "The same for rotations."},
    {"createScaleSubAnims", "kavel", createScaleSubAnims, 0, "rig controller onlyIfMissing",
     "The same for sizes."},
    {"setPosSubAnim", "kavel", setPosSubAnim, 0, "rig [x, y, z] node inWorld",
     "Sets the node's extra position at the script's time, or with true the place in the world that the node "
     "gets by it. Inner links of chains and upper arms have none; the body's can only be dragged, with "
     "`manipSubAnims`."},
    {"setRotSubAnim", "kavel", setRotSubAnim, 0, "rig quat node inWorld",
     "Sets its extra rotation; the body's, too, can only be dragged."},
    {"setScaleSubAnim", "kavel", setScaleSubAnim, 0, "rig [x, y, z] node",
     "Sets its extra scale, as factors."},
    {"collapseAllPosSubAnims", "kavel", collapseAllPosSubAnims, 0, "rig everyFrame keepTracks",
     "Makes the extra positions of all parts part of the rig's keys, at these or in every frame."},
    {"collapseAllRotSubAnims", "kavel", collapseAllRotSubAnims, 0, "rig everyFrame keepTracks",
     "The same for rotations."},
    {"collapsePosSubAnims", "kavel", collapsePosSubAnims, 0, "rig everyFrame keepTracks node",
     "The same for one node's position."},
    {"collapseRotSubAnims", "kavel", collapseRotSubAnims, 0, "rig everyFrame keepTracks node",
     "The same for one node's rotation."},
};

// Stands below the table because it is built from it, and initialisation runs from top to bottom
// within a file.
const ReferenceChapter help("Extra tracks", primitives);

}  // namespace
}  // namespace kavel
