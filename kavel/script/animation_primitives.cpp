// Clearing and mirroring a rig's animation, and taking the twist out of its chains.
#include "kavel/engine/keys/part_ids.h"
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

Value* clearAllAnimation(Value** args, int count) {
    // Checked before args[0] is read. __func__ passes on the C++ name, so the function has to be
    // named like its entry in the table below.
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
    rig.TellWithoutSelection();
    rig->ClearSelectedAnimation();
    return &ok;
}

// What both ways of mirroring need first: any of three modes, a lock or an upper layer stops them
// before the motion is touched.
ScriptRig RigToMirror(Value* argument) {
    const ScriptRig rig = ScriptRig::OfController(argument);
    rig.RefuseInModes(ModeFigure | ModeMotionFlow | ModeMixer);
    rig.RefuseWhenLocked();
    rig.RefuseOnUpperLayer();
    return rig;
}

Value* mirror(Value** args, int count) {
    ExpectCount(__func__, 1, count);
    // The returned rig is a temporary that lives to the end of the statement, and so through the
    // whole of Mirror.
    RigToMirror(args[0])->Mirror();
    return &ok;
}

Value* mirrorInPlace(Value** args, int count) {
    ExpectCount(__func__, 1, count);
    RigToMirror(args[0])->MirrorInPlace();
    return &ok;
}

// The chain that a node belongs to; -1 for other parts, which are told before anything else.
int ChainToUntwist(const ScriptRig& rig, Value* node) {
    // Both are set by GetIdLink and read only after it has answered true. The link isn't used,
    // since any link stands for its whole chain.
    int part, link;
    if (!rig->GetIdLink(rig.node, part, link) || !IsChainPartId(part)) {
        Warn(text::ChainsOnly, node);
        return -1;
    }
    // Comes after the test of the part, so a node outside the chains of a locked rig gets the
    // warning and -1, not the refusal.
    rig.RefuseWhenLocked();
    return part;
}

Value* zeroTwist(Value** args, int count) {
    ExpectCount(__func__, 1, count);
    const ScriptRig rig = ScriptRig::OfNode(args[0]);
    const int chain = ChainToUntwist(rig, args[0]);
    // The warning has been given by then; the script gets undefined instead of ok, and can test
    // for it.
    if (chain < 0) return &undefined;
    rig->ZeroTwist(chain);
    return &ok;
}

Value* zeroAll(Value** args, int count) {
    ExpectCount(__func__, 1, count);
    const ScriptRig rig = ScriptRig::OfNode(args[0]);
    const int chain = ChainToUntwist(rig, args[0]);
    if (chain < 0) return &undefined;
    rig->ZeroAll(chain);
    return &ok;
}

// smoothTwist node bias
Value* smoothTwist(Value** args, int count) {
    ExpectCount(__func__, 2, count);
    const ScriptRig rig = ScriptRig::OfNode(args[0]);
    const int chain = ChainToUntwist(rig, args[0]);
    if (chain < 0) return &undefined;
    // The bias is read only once the node has been accepted, so a wrong node is told first,
    // whatever the second argument is.
    rig->SmoothTwist(chain, TwistBiasArgument(args[1]));
    return &ok;
}

RigPrimitive primitives[] = {
    {"clearAllAnimation", "kavel", clearAllAnimation, 0, "rig",
     "Deletes all keys and footsteps, and lets go of what the rig follows: see `osObject` and `headObject`."},
    {"clearSelectedAnimation", "kavel", clearSelectedAnimation, 0, "rig",
     "Deletes all keys of the parts that are selected."},
    {"mirror", "kavel", mirror, 0, "rig",
     "Mirrors the whole motion, left to right; the path turns the other way, too."},
    {"mirrorInPlace", "kavel", mirrorInPlace, 0, "rig",
     "Mirrors the whole motion, but leaves the rig where it is and heads."},
};

// They work at the time slider, also within another time of the script.
Primitive chainPrimitives[] = {
    {"zeroTwist", "kavel", zeroTwist, 0, "node",
     "Takes the twist out of the spine, neck, tail, ponytail or extra chain that the node belongs to, at the "
     "time slider."},
    {"zeroAll", "kavel", zeroAll, 0, "node", "Straightens that chain wholly."},
    {"smoothTwist", "kavel", smoothTwist, 0, "node bias",
     "Spreads the twist between that chain's ends over its links: evenly with a bias of 0.5, else towards "
     "one end."},
};

// These are named nowhere else: their constructors take the tables when the library is loaded.
// They stand behind the tables because objects of one file are set up in the order of their
// definitions.
const ReferenceChapter help("Animation as a whole", primitives);
const ReferenceChapter chainHelp("Twist of chains", chainPrimitives);

}  // namespace
}  // namespace kavel
