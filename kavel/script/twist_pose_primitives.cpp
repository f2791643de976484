// Stored twists of the arms and of the legs. Poses count from 1 in scripts; both sides share them.
#include <climits>

#include "kavel/plugin/interface/master_interface.h"
#include "kavel/plugin/modes/mode_switches.h"
#include "kavel/script/number_property.h"
#include "kavel/script/resources.h"
#include "kavel/script/rig_primitive.h"
#include "kavel/script/script_arguments.h"
#include "kavel/script/script_errors.h"
#include "kavel/script/script_rig.h"

namespace kavel {
namespace {

// Only arms and legs have poses; the rig refuses every other part.
int PartOf(const ScriptRig& rig) {
    int part, link;
    // The link is dropped, so any node of an arm reaches the poses of the whole arm. A node
    // without ids gives -1, which callers pass on without a test, leaving the refusal to the rig.
    return rig->GetIdLink(rig.node, part, link) ? part : -1;
}

// Warns and supplies the result in one step, so that a failing primitive can end with `return
// NoPose(...)`. SetPoseValue uses it for the warning alone and drops the result.
Value* NoPose(Value* node) {
    Warn(text::NoTwistPose, node);
    return &undefined;
}

// The index of a pose. A number that is none stays none.
int PoseArgument(Value* value) {
    const int number = value->as_int();
    // Subtracting 1 from INT_MIN would overflow, which is undefined for a signed int. It becomes
    // -1 instead, the same index that the number 0 gives, while the number 1 gives index 0.
    return number == INT_MIN ? -1 : number - 1;
}

// The common start of the primitives that change poses, except for setTwistPoseName. The refusals
// come before the remaining arguments are converted and before the rig is altered.
ScriptRig RigToChange(Value* node) {
    const ScriptRig rig = ScriptRig::OfNode(node);
    rig.RefuseInModes(ModeMixer);
    rig.RefuseWhenLocked();
    rig.RefuseOnUpperLayer();
    return rig;
}

Value* numTwistPoses(Value** args, int count) {
    ExpectCount(__func__, 1, count);
    const ScriptRig rig = ScriptRig::OfNode(args[0]);
    return new Integer(rig->NumTwistPoses(PartOf(rig)));
}

// From the limb as it is.
Value* createTwistPose(Value** args, int count) {
    ExpectCount(__func__, 1, count);
    const ScriptRig rig = RigToChange(args[0]);
    const int part = PartOf(rig);
    // Leaving here on failure also protects the index below: with no poses at all, the count minus
    // 1 would be -1.
    if (!rig->CreateTwistPose(part)) return NoPose(args[0]);
    // The new pose is taken to be the last one: if there are three after creation, index 2 is
    // applied. The count has to be asked again after CreateTwistPose, not before.
    rig->ApplyTwistPose(part, rig->NumTwistPoses(part) - 1, false);
    rig->RefreshRollouts();
    return &ok;
}

// Overwrites a pose that exists, where createTwistPose adds one. The index is converted once and
// used for both calls, so the pose that is stored is the pose that is applied.
Value* setTwistPose(Value** args, int count) {
    ExpectCount(__func__, 2, count);
    const ScriptRig rig = RigToChange(args[0]);
    const int part = PartOf(rig);
    const int pose = PoseArgument(args[1]);
    if (!rig->SetTwistPose(part, pose)) return NoPose(args[0]);
    rig->ApplyTwistPose(part, pose, false);
    rig->RefreshRollouts();
    return &ok;
}

Value* deleteTwistPose(Value** args, int count) {
    ExpectCount(__func__, 2, count);
    const ScriptRig rig = RigToChange(args[0]);
    // A refusal ends in the warning and `undefined`, with the rollouts left as they were. No pose
    // is applied after a deletion, unlike after creating or setting one.
    if (!rig->DeleteTwistPose(PartOf(rig), PoseArgument(args[1]))) return NoPose(args[0]);
    rig->RefreshRollouts();
    return &ok;
}

// Of arms and legs, whatever the node.
Value* setDefaultTwistPoses(Value** args, int count) {
    ExpectCount(__func__, 1, count);
    const ScriptRig rig = RigToChange(args[0]);
    // No result is looked at, so once the refusals in RigToChange are passed the script gets `ok`.
    rig->SetDefaultTwistPoses(PartOf(rig));
    rig->RefreshRollouts();
    return &ok;
}

// Also on an upper layer.
Value* setTwistPoseName(Value** args, int count) {
    ExpectCount(__func__, 3, count);
    const ScriptRig rig = ScriptRig::OfNode(args[0]);
    // These two checks are written out because RigToChange would also refuse on an upper layer,
    // where naming is allowed.
    rig.RefuseInModes(ModeMixer);
    rig.RefuseWhenLocked();
    const int pose = PoseArgument(args[1]);
    if (!rig->SetTwistPoseName(PartOf(rig), pose, args[2]->as_text())) return NoPose(args[0]);
    rig->RefreshRollouts();
    return &ok;
}

// The changed pose is shown on both sides. The rig also accepts the number of a pose that there isn't.
Value* SetPoseValue(const char* primitive, Value** args, int count, float (*convert)(Value*),
                    bool (IKavMaster8::*set)(int limb, int pose, float value)) {
    // The name comes from the caller, since `__func__` in this function would report SetPoseValue
    // to the script's user instead of the primitive that was called.
    ExpectCount(primitive, 3, count);
    const ScriptRig rig = RigToChange(args[0]);
    const int part = PartOf(rig);
    const int pose = PoseArgument(args[1]);
    // Converted before the setter runs, so a value that cannot be converted leaves the pose
    // unchanged.
    const float value = convert(args[2]);
    if (!(*rig.*set)(part, pose, value)) return NoPose(args[0]);
    // With three poses, the number 5 becomes index 4: the setter may accept it, but there is
    // nothing to apply, so the script gets a warning. The result is still `ok` and the rollouts
    // are refreshed, because the setter did succeed.
    if (pose >= 0 && pose < rig->NumTwistPoses(part))
        rig->ApplyTwistPose(part, pose, true);
    else
        NoPose(args[0]);
    rig->RefreshRollouts();
    return &ok;
}

Value* setTwistPoseTwist(Value** args, int count) {
    // The lambda captures nothing, which lets it convert to the plain function pointer that
    // SetPoseValue expects. `__func__` stands outside its body and so names this primitive.
    return SetPoseValue(
        __func__, args, count, [](Value* twist) { return twist->as_float(); },
        &IKavMaster8::SetTwistPoseTwist);
}

Value* setTwistPoseBias(Value** args, int count) {
    // Differs from the twist in its converter: the bias goes through TwistBiasArgument and not
    // through a bare as_float.
    return SetPoseValue(__func__, args, count, TwistBiasArgument, &IKavMaster8::SetTwistPoseBias);
}

Value* getTwistPoseName(Value** args, int count) {
    ExpectCount(__func__, 2, count);
    const ScriptRig rig = ScriptRig::OfNode(args[0]);
    const char* name = rig->GetTwistPoseName(PartOf(rig), PoseArgument(args[1]));
    // A null name gives `undefined` without a warning, unlike in the functions that change poses.
    // The cast gives both branches of the conditional one type.
    return name ? static_cast<Value*>(Name::intern(name)) : &undefined;
}

Value* getTwistPoseTwist(Value** args, int count) {
    ExpectCount(__func__, 2, count);
    const ScriptRig rig = ScriptRig::OfNode(args[0]);
    // No check is made here that the pose exists: whatever number the rig answers is returned,
    // with no warning.
    return new Float(rig->GetTwistPoseTwist(PartOf(rig), PoseArgument(args[1])));
}

Value* getTwistPoseBias(Value** args, int count) {
    ExpectCount(__func__, 2, count);
    const ScriptRig rig = ScriptRig::OfNode(args[0]);
    return new Float(rig->GetTwistPoseBias(PartOf(rig), PoseArgument(args[1])));
}

// Each function checks its own argument count, so a changed usage text needs the matching
// ExpectCount changed too.
RigPrimitive primitives[] = {
    {"numTwistPoses", "kavel", numTwistPoses, Primitive::READS_ONLY, "node",
     "How many twist poses the limb has. They say how its twist links turn in a posture."},
    {"createTwistPose", "kavel", createTwistPose, 0, "node", "Makes one from the limb as it is."},
    {"setTwistPose", "kavel", setTwistPose, 0, "node number",
     "Takes the limb's present posture into a pose; poses count from 1."},
    {"deleteTwistPose", "kavel", deleteTwistPose, 0, "node number", "Deletes one."},
    {"setDefaultTwistPoses", "kavel", setDefaultTwistPoses, 0, "node",
     "Gives arms and legs the poses of a new rig."},
    {"setTwistPoseName", "kavel", setTwistPoseName, 0, "node number \"name\"", "Names one."},
    {"setTwistPoseTwist", "kavel", setTwistPoseTwist, 0, "node number degrees",
     "How far the links twist in that pose."},
    {"setTwistPoseBias", "kavel", setTwistPoseBias, 0, "node number bias",
     "Towards which end of the limb the twist goes, from 0 to 1."},
    {"getTwistPoseName", "kavel", getTwistPoseName, Primitive::READS_ONLY, "node number", "Its name."},
    {"getTwistPoseTwist", "kavel", getTwistPoseTwist, Primitive::READS_ONLY, "node number",
     "Its twist in degrees."},
    {"getTwistPoseBias", "kavel", getTwistPoseBias, Primitive::READS_ONLY, "node number", "Its bias."},
};

// Defined after the table it refers to, so that the table is initialised first.
const ReferenceChapter help("Twist poses", primitives);

}  // namespace
}  // namespace kavel
