// Making and changing footsteps, and turning them into free form and back.
#include <utility>

#include "kavel/engine/rig/footprint_geometry.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/footsteps/creation_settings.h"
#include "kavel/footsteps/footstep_commands.h"
#include "kavel/footsteps/footstep_rows.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/plugin/interface/master_interface.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/modes/mode_switches.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "kavel/script/footstep_parameters_value.h"
#include "kavel/script/resources.h"
#include "kavel/script/rig_primitive.h"
#include "kavel/script/script_arguments.h"
#include "kavel/script/script_errors.h"
#include "kavel/script/script_names.h"
#include "kavel/script/script_rig.h"
#include "platform/host/script/script_error.h"
#include "platform/host/script/script_thread.h"

namespace kavel {
namespace {

// Pi divided by 180. Scripts give degrees, BendFootprints is given radians.
constexpr float kRadians = 0.0174532924f;

// Footsteps are changed in footstep mode, on the base layer.
ScriptRig RigOnFootsteps(Value* argument) {
    const ScriptRig rig = ScriptRig::OfController(argument);
    // Mode, lock and layer are checked in this order, so a script in the wrong mode hears of that
    // first. The callers rely on the checks and don't repeat them.
    rig.RequireMode(ModeFootstep);
    rig.RefuseWhenLocked();
    rig.RefuseOnUpperLayer();
    return rig;
}

// The same lock and layer checks without one for the mode: the row dialog and both conversions
// aren't bound to footstep mode.
ScriptRig EditableRig(Value* argument) {
    const ScriptRig rig = ScriptRig::OfController(argument);
    rig.RefuseWhenLocked();
    rig.RefuseOnUpperLayer();
    return rig;
}

Value* multipleFSDlg(Value** args, int count) {
    ExpectCount(__func__, 1, count);
    const ScriptRig rig = EditableRig(args[0]);
    // A rig in free form has no footsteps to add to, so this is an error before the dialog opens.
    if (static_cast<KavMaster&>(*rig).records.record->freeForm) RaiseError(text::NeedFootsteps);
    rig->MultipleFSDlg();
    return &ok;
}

// addFootprint rig matrix append:true
Value* addFootprint(Value** args, int count) {
    ExpectPositional(__func__, 2, args, count);
    const ScriptRig rig = RigOnFootsteps(args[0]);
    const Matrix3 place = WithoutScale(args[1]->as_matrix3());
    // Turns the script's place into one relative to the rig's motion frame at the script's time.
    // If that frame is only moved by [100, 0, 0], a place at [130, 20, 0] becomes [30, 20, 0].
    // Scale was taken out before, so that only position and rotation go into the product.
    const Matrix3 footprint = place * Inverse(GetMotionFrame(static_cast<KavMaster&>(*rig), script_time()));
    const bool append = BooleanKeyword(args, count, n_append, true);
    // The position is passed twice, alone and as part of the matrix, so both must come from the
    // same converted footprint. The method's result becomes the script's true or false.
    const bool isAdded = rig->AddFootprint(footprint.Translation(), 0, footprint, append);
    return boolean(isAdded);
}

// addMultipleFootprints rig parameters: in the gait that the parameters are for. All of them or none.
Value* addMultipleFootprints(Value** args, int count) {
    ExpectCount(__func__, 2, count);
    const ScriptRig rig = RigOnFootsteps(args[0]);
    // The cast below is unchecked, so the class must be tested first. This also comes before any
    // setting is changed.
    if (args[1]->class_tag != &TSMultFprintParamsClass) {
        throw TypeError(__func__, args[1], &TSMultFprintParamsClass);
    }
    auto* row = static_cast<TSMultFprintParams*>(args[1]);
    // The rig's gait is kept here and set again at the end, so adding a row of runs doesn't leave
    // a walking rig in the run gait. The row's gait is set before the validation, so check and
    // creation both work with it.
    const int gait = rig->GetFSGaitMode();
    rig->SetFSGaitMode(row->gait);
    // Only the dialog can choose that of the last footstep: here the row's own strides tell.
    FootstepTiming& endTiming = GetFootstepCreationSettings().endTiming;
    // std::exchange hands back the chosen timing and leaves an empty one in its place. endTiming
    // has to be a reference: with a copy, the shared settings would keep the dialog's choice.
    const FootstepTiming chosen = std::exchange(endTiming, {});
    const bool fits = ValidateMultipleFootprints(static_cast<KavMaster&>(*rig), *row->parameters);
    if (fits) rig->AddMultipleFootprints(*row->parameters);
    // Timing and gait are put back whether or not the row fitted. An early return added between
    // the exchange and this line would leave the changed settings behind.
    endTiming = chosen;
    rig->SetFSGaitMode(gait);
    return fits ? &ok : &false_value;
}

// getMultipleFSParams #walk
Value* getMultipleFSParams(Value** args, int count) {
    ExpectCount(__func__, 1, count);
    // Both arrays are in the order of the gait numbers, which begin with 1 while the index begins
    // with 0: #run is found at 1, so it gets gait 2 and the name "Run". A reordering of one array
    // alone would mix up gaits and names.
    constexpr Name* const* GAITS[] = {&names::walk, &n_run, &names::jump};
    constexpr const char* GAIT_NAMES[] = {"Walk", "Run", "Jump"};
    const int choice = ChoiceArgument(args[0], GAITS);
    // A negative choice means that no gait matched, and it must not get to the array below.
    if (choice < 0) return &undefined;
    return new TSMultFprintParams(GetMultFprintParams(choice + 1), GAIT_NAMES[choice], choice + 1);
}

Value* newFootprintKeys(Value** args, int count) {
    ExpectCount(__func__, 1, count);
    RigOnFootsteps(args[0])->NewFootprintKeys();
    return &ok;
}

Value* convertToFreeForm(Value** args, int count) {
    ExpectPositional(__func__, 1, args, count);
    const ScriptRig rig = EditableRig(args[0]);
    rig->ConvertToFreeForm(BooleanKeyword(args, count, names::keyPerFrame, false));
    return &ok;
}

Value* convertToFootSteps(Value** args, int count) {
    ExpectPositional(__func__, 1, args, count);
    const ScriptRig rig = EditableRig(args[0]);
    // The two keywords have opposite defaults: without any, the steps are flattened and no key per
    // frame is made. ConvertToFootSteps takes keyPerFrame first, although the script's help names
    // the same order only for the keywords, which may be given by name.
    const bool flattenToZ = BooleanKeyword(args, count, names::flattenToZ, true);
    rig->ConvertToFootSteps(BooleanKeyword(args, count, names::keyPerFrame, false), flattenToZ);
    return &ok;
}

// The motion that the rig's motion flow shows becomes its own.
Value* unifyMotion(Value** args, int count) {
    ExpectCount(__func__, 1, count);
    const ScriptRig rig = ScriptRig::OfController(args[0]);
    rig.RequireMode(ModeMotionFlow);
    // Motion flow mode can be on together with figure or footstep mode, so requiring the one
    // doesn't rule out the others.
    rig.RefuseInModes(ModeFigure | ModeFootstep);
    // Without an active script this only warns; the call below is still made and the answer is ok.
    if (!static_cast<MoFlow*>(rig->GetMoFlow())->activeScript) Warn(text::NoActiveScript);
    rig->UnifyMotion();
    return &ok;
}

// An empty selection isn't an error. It gives a warning, the rig is returned all the same, and the
// bending or scaling that follows is still called.
ScriptRig RigWithSelectedFootsteps(Value* argument) {
    const ScriptRig rig = RigOnFootsteps(argument);
    if (!HasSelectedFootsteps(static_cast<KavMaster&>(*rig))) Warn(text::NoFootstepsSelected);
    return rig;
}

// bendFootprints rig degrees
Value* bendFootprints(Value** args, int count) {
    ExpectCount(__func__, 2, count);
    const ScriptRig rig = RigWithSelectedFootsteps(args[0]);
    // The angle is converted once for all: 9 degrees become about 0.157.
    rig->BendFootprints(args[1]->as_float() * kRadians);
    return &ok;
}

// scaleFootprints rig percent
Value* scaleFootprints(Value** args, int count) {
    ExpectCount(__func__, 2, count);
    const ScriptRig rig = RigWithSelectedFootsteps(args[0]);
    // Percent becomes a factor: 150 gives 1.5, and 100 gives 1.
    rig->ScaleFootprints(args[1]->as_float() * 0.01f);
    return &ok;
}

// Only getMultipleFSParams is marked READS_ONLY, as it merely hands out a value. The others open a
// dialog or change the rig, and have 0 there.
RigPrimitive primitives[] = {
    {"multipleFSDlg", "kavel", multipleFSDlg, 0, "rig", "Opens the dialog for a row of footsteps."},
    {"addFootprint", "kavel", addFootprint, 0, "rig matrix append:true",
     "Adds a footstep at that place, after the last one, or with `append:false` after those that have begun "
     "by the script's time. False where none fits between them and the next."},
    {"addMultipleFootprints", "kavel", addMultipleFootprints, 0, "rig parameters",
     "Adds a row of footsteps, as `getMultipleFSParams` gives and you changed it. They are selected then. "
     "False where they find no place."},
    {"getMultipleFSParams", "kavel", getMultipleFSParams, Primitive::READS_ONLY, "gait",
     "The parameters of rows for `#walk`, `#run` or `#jump`. They are kept for the next row."},
    {"newFootprintKeys", "kavel", newFootprintKeys, 0, "rig",
     "Makes the motion for footsteps that have none. A rig moves only after this."},
    {"convertToFreeForm", "kavel", convertToFreeForm, 0, "rig keyPerFrame:false",
     "Drops the footsteps and keeps the motion, as keys that can be edited freely."},
    {"convertToFootSteps", "kavel", convertToFootSteps, 0, "rig keyPerFrame:false flattenToZ:true",
     "Finds footsteps in a free motion; with `flattenToZ` they lie on the ground. What comes before the "
     "first one or after the last, such as a fall, isn't shown until `convertToFreeForm`: the rig stands "
     "still."},
    {"unifyMotion", "kavel", unifyMotion, 0, "rig",
     "Makes what the motion flow plays the rig's own motion, in free form and with the settings of its "
     "dialog; in `motionMode`."},
    {"bendFootprints", "kavel", bendFootprints, 0, "rig degrees",
     "Bends the path of the selected footsteps, to the left. The angle counts for each footstep: ten of them "
     "with 9 turn by 90 degrees."},
    {"scaleFootprints", "kavel", scaleFootprints, 0, "rig percent",
     "Makes the strides between selected footsteps longer or shorter; 100 changes nothing."},
};

const ReferenceChapter help("Footsteps", primitives);

}  // namespace
}  // namespace kavel
