// A rig's layers of animation, limbs that keep their place over other motion, and the motion-capture buffer.
//
// Layer 0 is the base.
#include <algorithm>

#include "kavel/engine/keys/part_ids.h"
#include "kavel/plugin/interface/master_interface.h"
#include "kavel/plugin/modes/mode_switches.h"
#include "kavel/script/resources.h"
#include "kavel/script/rig_primitive.h"
#include "kavel/script/script_arguments.h"
#include "kavel/script/script_errors.h"
#include "kavel/script/script_rig.h"
#include "platform/host/script/wrapper.h"

namespace kavel {
namespace {

// Common course of the two commands that use the capture buffer; `take` is the method of the rig's
// master that does the work. `primitive` is the caller's name for argument errors. Modes and lock
// are tested first, so a refused call leaves the rig untouched.
Value* TakeFromBuffer(const char* primitive, Value** args, int count, int (IKavMaster::*take)(),
                      bool ontoSelection) {
    ExpectCount(primitive, 1, count);
    const ScriptRig rig = ScriptRig::OfController(args[0]);
    rig.RefuseInModes(ModeFigure | ModeMotionFlow | ModeMixer);
    rig.RefuseWhenLocked();
    const bool isTaken = (*rig.*take)();
    // Failure gives a warning and `false`, not an error. A paste first asks
    // `TellWithoutSelection`, and if that answers true the warning about a missing capture is left
    // out. Converting does not depend on the selection, so it skips that question.
    if (!isTaken && !(ontoSelection && rig.TellWithoutSelection())) Warn(text::NoCapture);
    return boolean(isTaken);
}

// `__func__` is the C++ name of the function. Here and below it must equal the name in the table,
// or argument errors would name a command that scripts do not know.
Value* convertFromBuffer(Value** args, int count) {
    return TakeFromBuffer(__func__, args, count, &IKavMaster::ConvertFromBuffer, false);
}

Value* pasteFromBuffer(Value** args, int count) {
    return TakeFromBuffer(__func__, args, count, &IKavMaster::PasteFromBuffer, true);
}

// Both limits are allowed. Callers choose them by what the command can work on: in a rig with 2
// layers, reading and naming take 0 to 2, deleting takes 1 to 2 because the base cannot go, and
// creating takes 1 to 3.
int LayerArgument(Value* number, int lowest, int highest) {
    const int layer = number->as_int();
    if (layer < lowest || layer > highest) RaiseError(text::IndexOutOfRange, number);
    return layer;
}

Value* numLayers(Value** args, int count) {
    ExpectCount(__func__, 1, count);
    return new Integer(ScriptRig::OfController(args[0])->NumLayers());
}

// In modes that show something else than the layers, these stay as they are.
void RefuseUnless(bool isDone, const ScriptRig& rig) {
    // The calls that change layers return nothing used here, so callers compare the rig before and
    // after and pass the result. Only after a failure are the modes looked at, to name the one in
    // the way; if it is none of these, the general message follows.
    if (isDone) return;
    rig.RefuseInModes(ModeFigure | ModeFootstep | ModeMotionFlow | ModeBuffer | ModeMixer);
    RaiseError(text::WrongMode);
}

// createLayer rig index "name"
Value* createLayer(Value** args, int count) {
    ExpectCount(__func__, 3, count);
    const ScriptRig rig = ScriptRig::OfController(args[0]);
    // The old count is kept for the comparison below. One more than it is allowed, which puts the
    // new layer on top.
    const int layers = rig->NumLayers(), layer = LayerArgument(args[1], 1, layers + 1);
    rig->CreateLayer(layer, args[2]->as_text());
    // Must come before the update, so that a failed attempt raises its error and does not refresh
    // the rig as if a layer had come.
    RefuseUnless(rig->NumLayers() > layers, rig);
    rig->UpdateAfterLayerChange();
    return &ok;
}

Value* deleteLayer(Value** args, int count) {
    ExpectCount(__func__, 2, count);
    const ScriptRig rig = ScriptRig::OfController(args[0]);
    const int layers = rig->NumLayers();
    // In a rig without layers the range is 1 to 0, which no number meets, so the call ends with an
    // error before anything is deleted.
    rig->DeleteLayer(LayerArgument(args[1], 1, layers));
    RefuseUnless(rig->NumLayers() < layers, rig);
    rig->UpdateAfterLayerChange();
    return &ok;
}

// The layer above goes into the given one.
Value* collapseAtLayer(Value** args, int count) {
    ExpectCount(__func__, 2, count);
    const ScriptRig rig = ScriptRig::OfController(args[0]);
    const int layer = LayerArgument(args[1], 0, rig->NumLayers());
    // The uppermost layer passes the range check but has nothing above it, so it gets a message of
    // its own. With 2 layers, 0 and 1 can be collapsed, 2 ends here and 3 is out of range.
    if (layer == rig->NumLayers()) RaiseError(text::NoLayerAbove, args[1]);
    // Unlike creating and deleting, a collapse that fails only warns and gives `false`, so the
    // script goes on.
    const bool isCollapsed = rig->CollapseAtLayer(layer);
    isCollapsed ? rig->UpdateAfterLayerChange() : Warn(text::LayersNotCollapsed);
    return boolean(isCollapsed);
}

Value* getLayerActive(Value** args, int count) {
    ExpectCount(__func__, 2, count);
    const ScriptRig rig = ScriptRig::OfController(args[0]);
    return boolean(rig->GetLayerActive(LayerArgument(args[1], 0, rig->NumLayers())));
}

Value* setLayerActive(Value** args, int count) {
    ExpectCount(__func__, 3, count);
    const ScriptRig rig = ScriptRig::OfController(args[0]);
    const int layer = LayerArgument(args[1], 0, rig->NumLayers());
    // The base is accepted too, as number 0. Nothing is compared afterwards, so `ok` says that the
    // call was made, not that the layer changed.
    rig->SetLayerActive(layer, args[2]->as_bool());
    rig->UpdateAfterLayerChange();
    return &ok;
}

Value* getLayerName(Value** args, int count) {
    ExpectCount(__func__, 2, count);
    const ScriptRig rig = ScriptRig::OfController(args[0]);
    return new String(rig->GetLayerName(LayerArgument(args[1], 0, rig->NumLayers())));
}

Value* setLayerName(Value** args, int count) {
    ExpectCount(__func__, 3, count);
    const ScriptRig rig = ScriptRig::OfController(args[0]);
    const int layer = LayerArgument(args[1], 0, rig->NumLayers());
    rig->SetLayerName(layer, args[2]->as_text());
    rig->UpdateAfterLayerChange();
    return &ok;
}

Value* getCurrentLayer(Value** args, int count) {
    ExpectCount(__func__, 1, count);
    // The master counts the base as -1 and the first layer as 0, so 1 is added to get the script's
    // numbers.
    return new Integer(ScriptRig::OfController(args[0])->GetCurrentLayer() + 1);
}

Value* setCurrentLayer(Value** args, int count) {
    ExpectCount(__func__, 2, count);
    const ScriptRig rig = ScriptRig::OfController(args[0]);
    const int layer = LayerArgument(args[1], 0, rig->NumLayers());
    if (rig->GetCurrentLayer() + 1 == layer) return &ok;  // a pose without keys stays
    // The master's setter takes the script's number, though its getter gives one less. After 2 is
    // set, `GetCurrentLayer` should give 1, and the next line adds 1 before it compares. Take care
    // to keep this difference when either call is changed.
    rig->SetCurrentLayer(layer);
    RefuseUnless(rig->GetCurrentLayer() + 1 == layer, rig);
    rig->UpdateAfterLayerChange();
    return &ok;
}

// The part of a node, which must belong to a limb or its digits; -1 otherwise.
int LimbPartOf(const ScriptRig& rig) {
    // Both are filled by `GetIdLink`, so its result must be tested before `part` is compared. The
    // range is one run of ids, from the left arm to the right toes, as for the limb keys of
    // `kavel.getKey`.
    int part, link;
    const bool isLimb =
        rig->GetIdLink(rig.node, part, link) && part >= part::LeftArm && part <= part::RightToes;
    return isLimb ? part : -1;
}

Value* getLimbRetargetState(Value** args, int count) {
    ExpectPositional(__func__, 1, args, count);
    const ScriptRig rig = ScriptRig::OfNode(args[0]);
    const int limb = LimbPartOf(rig);
    // A node that is no limb gives `undefined` without a warning, so a script can use this to ask
    // whether a node belongs to one.
    return limb < 0 ? &undefined : boolean(rig->GetLimbRetargetState(limb));
}

Value* setLimbRetargetState(Value** args, int count) {
    ExpectPositional(__func__, 2, args, count);
    const ScriptRig rig = ScriptRig::OfNode(args[0]);
    const int limb = LimbPartOf(rig);
    // Only a warning, so a loop over many nodes is not stopped by one of the spine or head.
    if (limb < 0) {
        Warn(text::NoLimb, args[0]);
        return &undefined;
    }
    rig->SetLimbRetargetState(limb, args[1]->as_bool());
    return &ok;
}

Value* getRetargetRefKav(Value** args, int count) {
    ExpectPositional(__func__, 1, args, count);
    return TAVONode::intern(ScriptRig::OfController(args[0])->GetRetargetRefKav());
}

// setRetargetRefKav rig node: `undefined` for none.
Value* setRetargetRefKav(Value** args, int count) {
    ExpectPositional(__func__, 2, args, count);
    const ScriptRig rig = ScriptRig::OfController(args[0]);
    rig.RefuseInModes(ModeMixer);
    // The rig itself decides whether the node will do. If it declines, the script gets a warning
    // and `false`.
    const bool isChosen = rig->SetRetargetRefKav(args[1]->as_node());
    if (!isChosen) Warn(text::NoOtherRig, args[1]);
    return boolean(isChosen);
}

// Looks at the four whole limbs and not at ids of digits. It only warns: both callers go on with
// the retargeting.
void TellUnlessLimbChosen(const ScriptRig& rig) {
    constexpr int LIMBS[] = {part::LeftArm, part::RightArm, part::LeftLeg, part::RightLeg};
    const auto isChosen = [&](int limb) { return rig->GetLimbRetargetState(limb) != 0; };
    if (std::ranges::none_of(LIMBS, isChosen)) Warn(text::NoRetargetedLimb);
}

Value* RetargetToBaseLayer(Value** args, int count) {
    ExpectPositional(__func__, 2, args, count);
    const ScriptRig rig = ScriptRig::OfController(args[0]);
    // Each branch does no more than warn. The call below is made in either case, also with the
    // base current or no limb chosen.
    rig.Internal().IsUpperLayerActive() ? TellUnlessLimbChosen(rig) : Warn(text::NeedUpperLayer);
    rig->RetargetToBaseLayer(args[1]->as_bool());
    return &ok;
}

Value* RetargetToReferenceKavel(Value** args, int count) {
    ExpectPositional(__func__, 2, args, count);
    const ScriptRig rig = ScriptRig::OfController(args[0]);
    // Without a reference rig there is nothing to follow, so it returns before the call, with a
    // warning and `ok` instead of an error.
    if (!rig->GetRetargetRefKav()) {
        Warn(text::NoReferenceRig);
        return &ok;
    }
    if (rig.Internal().IsUpperLayerActive())  // on the base the whole motion is copied
        TellUnlessLimbChosen(rig);
    rig->RetargetToReferenceKavel(args[1]->as_bool());
    return &ok;
}

// Each row has the name, its struct, the function, flags, arguments and the text for the
// reference. The queries carry `READS_ONLY` and the rest 0; a query that starts to change the rig
// must lose that flag.
RigPrimitive primitives[] = {
    {"convertFromBuffer", "kavel", convertFromBuffer, 0, "rig",
     "Converts the capture that was loaded last once more, with the settings of `mocap` as they are now."},
    {"pasteFromBuffer", "kavel", pasteFromBuffer, 0, "rig",
     "Pastes the recorded posture of the script's time onto the selected parts, within `animate:true` with "
     "keys."},
    {"numLayers", "kavel", numLayers, Primitive::READS_ONLY, "rig", "How many layers lie above the base."},
    {"createLayer", "kavel", createLayer, 0, "rig number \"name\"",
     "Adds a layer, which becomes the current one: keys that are set from now on lie there and add to what "
     "is below. The base has number 0."},
    {"deleteLayer", "kavel", deleteLayer, 0, "rig number", "Deletes a layer."},
    {"collapseAtLayer", "kavel", collapseAtLayer, 0, "rig number",
     "Makes the layer above part of this one: with 0 the first layer goes into the base. Call "
     "`RetargetToBaseLayer` before if feet or hands left their places."},
    {"getLayerActive", "kavel", getLayerActive, Primitive::READS_ONLY, "rig number",
     "Whether a layer counts when the rig shows it."},
    {"setLayerActive", "kavel", setLayerActive, 0, "rig number on", "Switches a layer on or off."},
    {"getLayerName", "kavel", getLayerName, Primitive::READS_ONLY, "rig number", "Its name."},
    {"setLayerName", "kavel", setLayerName, 0, "rig number \"name\"", "Gives it another name."},
    {"getCurrentLayer", "kavel", getCurrentLayer, Primitive::READS_ONLY, "rig",
     "The layer on which keys are set; 0 is the base. The rig shows the layers up to it, not those above."},
    {"setCurrentLayer", "kavel", setCurrentLayer, 0, "rig number",
     "Chooses it: the rig shows the layers up to it. Footsteps, modes and held limbs belong to the base: "
     "make "
     "it current first, and afterwards the uppermost one again."},
    {"getLimbRetargetState", "kavel", getLimbRetargetState, Primitive::READS_ONLY, "node",
     "Whether the limb keeps its place when layers are retargeted; at first none does."},
    {"setLimbRetargetState", "kavel", setLimbRetargetState, 0, "node on",
     "Chooses that for an arm or leg. One that holds on to an object (`osObject`) always does, and takes no keys on "
     "layers."},
    {"getRetargetRefKav", "kavel", getRetargetRefKav, Primitive::READS_ONLY, "rig",
     "The other rig whose hands and feet this one follows."},
    {"setRetargetRefKav", "kavel", setRetargetRefKav, 0, "rig node",
     "Chooses that rig by one of its nodes; `undefined` for none. With the base current, its motion is "
     "copied."},
    {"RetargetToBaseLayer", "kavel", RetargetToBaseLayer, 0, "rig keysOnly",
     "Puts hands and feet back where they are on the base. Needed after a layer moved the hips or spine: "
     "feet would go through the ground or slide. Call it again after an edit below. Works on limbs that "
     "`setLimbRetargetState` chose, with true only where their keys hold them."},
    {"RetargetToReferenceKavel", "kavel", RetargetToReferenceKavel, 0, "rig keysOnly",
     "Puts hands and feet where the other rig has them, of the chosen limbs."},
};

// Made from the table above, so a new row brings its own help. It must stay below the table,
// because objects of one source file are initialised in the order in which they are defined.
const ReferenceChapter help("Layers and held limbs", primitives);

}  // namespace
}  // namespace kavel
