// Stored twists of the arms and of the legs. Poses count from 1 in scripts; both sides share them.
#include <climits>

#include "kavel/plugin/interface/master_interface.h"
#include "kavel/script/rig_primitive.h"
#include "kavel/script/script_arguments.h"
#include "kavel/script/script_rig.h"

namespace kavel {
namespace {

// Only arms and legs have poses; the rig refuses every other part.
int PartOf(const ScriptRig& rig) {
    int part, link;
    return rig->GetIdLink(rig.node, part, link) ? part : -1;
}

// The index of a pose. A number that is none stays none.
int PoseArgument(Value* value) {
    const int number = value->as_int();
    return number == INT_MIN ? -1 : number - 1;
}

ScriptRig RigToChange(Value* node) {
    const ScriptRig rig = ScriptRig::OfNode(node);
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
    if (!rig->CreateTwistPose(part)) return &undefined;
    rig->ApplyTwistPose(part, rig->NumTwistPoses(part) - 1, false);
    rig->RefreshRollouts();
    return &ok;
}

Value* setTwistPose(Value** args, int count) {
    ExpectCount(__func__, 2, count);
    const ScriptRig rig = RigToChange(args[0]);
    const int part = PartOf(rig);
    const int pose = PoseArgument(args[1]);
    if (!rig->SetTwistPose(part, pose)) return &undefined;
    rig->ApplyTwistPose(part, pose, false);
    rig->RefreshRollouts();
    return &ok;
}

Value* deleteTwistPose(Value** args, int count) {
    ExpectCount(__func__, 2, count);
    const ScriptRig rig = RigToChange(args[0]);
    if (!rig->DeleteTwistPose(PartOf(rig), PoseArgument(args[1]))) return &undefined;
    rig->RefreshRollouts();
    return &ok;
}

// Of arms and legs, whatever the node.
Value* setDefaultTwistPoses(Value** args, int count) {
    ExpectCount(__func__, 1, count);
    const ScriptRig rig = RigToChange(args[0]);
    rig->SetDefaultTwistPoses(PartOf(rig));
    rig->RefreshRollouts();
    return &ok;
}

// Also on an upper layer.
Value* setTwistPoseName(Value** args, int count) {
    ExpectCount(__func__, 3, count);
    const ScriptRig rig = ScriptRig::OfNode(args[0]);
    rig.RefuseWhenLocked();
    const int pose = PoseArgument(args[1]);
    if (!rig->SetTwistPoseName(PartOf(rig), pose, args[2]->as_text())) return &undefined;
    rig->RefreshRollouts();
    return &ok;
}

// The changed pose is shown on both sides. The rig accepts any number, so it is told only of poses that
// exist.
Value* SetPoseValue(const char* primitive, Value** args, int count,
                    bool (IKavMaster8::*set)(int limb, int pose, float value)) {
    ExpectCount(primitive, 3, count);
    const ScriptRig rig = RigToChange(args[0]);
    const int part = PartOf(rig);
    const int pose = PoseArgument(args[1]);
    const float value = args[2]->as_float();
    if (!(*rig.*set)(part, pose, value)) return &undefined;
    if (pose >= 0 && pose < rig->NumTwistPoses(part)) rig->ApplyTwistPose(part, pose, true);
    rig->RefreshRollouts();
    return &ok;
}

Value* setTwistPoseTwist(Value** args, int count) {
    return SetPoseValue(__func__, args, count, &IKavMaster8::SetTwistPoseTwist);
}

Value* setTwistPoseBias(Value** args, int count) {
    return SetPoseValue(__func__, args, count, &IKavMaster8::SetTwistPoseBias);
}

Value* getTwistPoseName(Value** args, int count) {
    ExpectCount(__func__, 2, count);
    const ScriptRig rig = ScriptRig::OfNode(args[0]);
    const char* name = rig->GetTwistPoseName(PartOf(rig), PoseArgument(args[1]));
    return name ? static_cast<Value*>(Name::intern(name)) : &undefined;
}

Value* getTwistPoseTwist(Value** args, int count) {
    ExpectCount(__func__, 2, count);
    const ScriptRig rig = ScriptRig::OfNode(args[0]);
    return new Float(rig->GetTwistPoseTwist(PartOf(rig), PoseArgument(args[1])));
}

Value* getTwistPoseBias(Value** args, int count) {
    ExpectCount(__func__, 2, count);
    const ScriptRig rig = ScriptRig::OfNode(args[0]);
    return new Float(rig->GetTwistPoseBias(PartOf(rig), PoseArgument(args[1])));
}

RigPrimitive primitives[] = {
    {"numTwistPoses", "kavel", numTwistPoses, Primitive::READS_ONLY},
    {"createTwistPose", "kavel", createTwistPose, 0},
    {"setTwistPose", "kavel", setTwistPose, 0},
    {"deleteTwistPose", "kavel", deleteTwistPose, 0},
    {"setDefaultTwistPoses", "kavel", setDefaultTwistPoses, 0},
    {"setTwistPoseName", "kavel", setTwistPoseName, 0},
    {"setTwistPoseTwist", "kavel", setTwistPoseTwist, 0},
    {"setTwistPoseBias", "kavel", setTwistPoseBias, 0},
    {"getTwistPoseName", "kavel", getTwistPoseName, Primitive::READS_ONLY},
    {"getTwistPoseTwist", "kavel", getTwistPoseTwist, Primitive::READS_ONLY},
    {"getTwistPoseBias", "kavel", getTwistPoseBias, Primitive::READS_ONLY},
};

}  // namespace
}  // namespace kavel
