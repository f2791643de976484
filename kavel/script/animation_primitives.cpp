// Clearing and mirroring a rig's animation, and taking the twist out of its chains.
#include "kavel/engine/keys/part_ids.h"
#include "kavel/plugin/interface/master_interface.h"
#include "kavel/script/rig_primitive.h"
#include "kavel/script/script_arguments.h"
#include "kavel/script/script_rig.h"
#include "kavel/ui/mode_switches.h"

namespace kavel {
namespace {

Value* clearAllAnimation(Value** args, int count) {
    ExpectCount(__func__, 1, count);
    const ScriptRig rig = ScriptRig::OfController(args[0]);
    rig.RefuseWhenLocked();
    rig->ClearAllAnimation();
    return &ok;
}

Value* clearSelectedAnimation(Value** args, int count) {
    ExpectCount(__func__, 1, count);
    const ScriptRig rig = ScriptRig::OfController(args[0]);
    rig.RefuseWhenLocked();
    rig->ClearSelectedAnimation();
    return &ok;
}

ScriptRig RigToMirror(Value* argument) {
    const ScriptRig rig = ScriptRig::OfController(argument);
    rig.RefuseInModes(ModeFigure | ModeMotionFlow | ModeMixer);
    rig.RefuseWhenLocked();
    rig.RefuseOnUpperLayer();
    return rig;
}

Value* mirror(Value** args, int count) {
    ExpectCount(__func__, 1, count);
    RigToMirror(args[0])->Mirror();
    return &ok;
}

Value* mirrorInPlace(Value** args, int count) {
    ExpectCount(__func__, 1, count);
    RigToMirror(args[0])->MirrorInPlace();
    return &ok;
}

// The chain that a node belongs to; -1 for other parts, which are told before anything else.
int ChainToUntwist(const ScriptRig& rig) {
    int part, link;
    if (!rig->GetIdLink(rig.node, part, link) || !IsChainPartId(part)) return -1;
    rig.RefuseWhenLocked();
    return part;
}

Value* zeroTwist(Value** args, int count) {
    ExpectCount(__func__, 1, count);
    const ScriptRig rig = ScriptRig::OfNode(args[0]);
    const int chain = ChainToUntwist(rig);
    if (chain < 0) return &undefined;
    rig->ZeroTwist(chain);
    return &ok;
}

Value* zeroAll(Value** args, int count) {
    ExpectCount(__func__, 1, count);
    const ScriptRig rig = ScriptRig::OfNode(args[0]);
    const int chain = ChainToUntwist(rig);
    if (chain < 0) return &undefined;
    rig->ZeroAll(chain);
    return &ok;
}

// smoothTwist node bias
Value* smoothTwist(Value** args, int count) {
    ExpectCount(__func__, 2, count);
    const ScriptRig rig = ScriptRig::OfNode(args[0]);
    const int chain = ChainToUntwist(rig);
    if (chain < 0) return &undefined;
    rig->SmoothTwist(chain, args[1]->as_float());
    return &ok;
}

RigPrimitive primitives[] = {
    {"clearAllAnimation", "kavel", clearAllAnimation, 0},
    {"clearSelectedAnimation", "kavel", clearSelectedAnimation, 0},
    {"mirror", "kavel", mirror, 0},
    {"mirrorInPlace", "kavel", mirrorInPlace, 0},
    {"zeroTwist", "kavel", zeroTwist, 0},
    {"zeroAll", "kavel", zeroAll, 0},
    {"smoothTwist", "kavel", smoothTwist, 0},
};

}  // namespace
}  // namespace kavel
