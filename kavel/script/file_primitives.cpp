// A rig's other files, and the dialogs that a script can open: figures, footsteps, layers, capture, copies.

#include "kavel/files/dialogs/file_dialogs.h"
#include "kavel/files/motions/motion_saving.h"
#include "kavel/files/resources.h"
#include "kavel/plugin/interface/master_interface.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/modes/mode_switches.h"
#include "kavel/script/resources.h"
#include "kavel/script/rig_primitive.h"
#include "kavel/script/script_arguments.h"
#include "kavel/script/script_errors.h"
#include "kavel/script/script_rig.h"
#include "platform/host/edit/hold.h"

namespace kavel {
namespace {

// The modes are bit masks joined with |, so one RefuseInModes call can turn away all three. The
// layer, capture and talent functions below use this set, and adjustTalentPose adds ModeMixer to
// it.
constexpr int kAnyEditMode = ModeFigure | ModeFootstep | ModeMotionFlow;

Value* displayPrefsDlg(Value** args, int count) {
    ExpectCount(__func__, 1, count);
    return boolean(ScriptRig::OfController(args[0])->DisplayPrefsDlg());
}

// Arguments after the rig are accepted and ignored, because only a minimum is checked. The answer
// is ok whatever happens in the dialog, so a script can't learn from it whether a file was loaded.
Value* loadKavFileDlg(Value** args, int count) {
    ExpectAtLeast(__func__, 1, count);
    const ScriptRig rig = ScriptRig::OfController(args[0]);
    // Motion flow mode stands in the way only when IsDrivenByMotionFlow holds for this rig;
    // otherwise the dialog opens in that mode, too. The test needs the plugin's own class, hence
    // the cast from the interface.
    if (IsDrivenByMotionFlow(static_cast<KavMaster&>(*rig))) rig.RefuseInModes(ModeMotionFlow);
    rig.RefuseWhenLocked();
    rig->LoadFileDlg();
    return &ok;
}

Value* saveKavFileDlg(Value** args, int count) {
    ExpectAtLeast(__func__, 1, count);
    // A hold that is still open is ended before the dialog comes up, and Holding() keeps End()
    // from being called without one. It isn't opened again afterwards, so code that runs around
    // this call can't count on its hold being there still.
    if (theHold.Holding()) theHold.End();
    ScriptRig::OfController(args[0])->SaveFileDlg();
    return &ok;
}

// The third argument of the loads below, which may only be #noRedraw.
bool RedrawArgument(Value** args, int count, int errorText) {
    // The callers have limited count to 2 or 3 before, so the result is true exactly when no
    // option was given. With a rig and a file, count is 2 and the view is redrawn; with #noRedraw
    // behind them, count is 3 and the result is false. Anything else in third place raises
    // errorText.
    if (count > 2 && args[2] != n_noRedraw) RaiseTypeError(errorText, args[2]);
    return count == 2;
}

Value* loadStpFile(Value** args, int count) {
    ExpectBetween(__func__, 2, 3, count);
    const ScriptRig rig = ScriptRig::OfController(args[0]);
    // Footstep mode is left out on purpose of kAnyEditMode's wider set: footsteps can be loaded
    // while they are being edited.
    rig.RefuseInModes(ModeFigure | ModeMotionFlow);
    rig.RefuseWhenLocked();
    const bool redraw = RedrawArgument(args, count, text::NoFootstepLoadOption);
    // Only the name and the redraw flag come from the script. The other switches are all passed as
    // false and both pointers as null, so a new option for scripts has to be put into the right
    // place of this list.
    const int isLoaded = rig->LoadStpFile(args[1]->as_file_name(), redraw, false, false, false, false, false,
                                          false, false, false, false, nullptr, nullptr);
    return FileAnswer(isLoaded, args[1]);
}

// The shared body of the three figure loads, which differ only in the interface method they pass
// as load. The name comes in as primitive because __func__ would be "LoadFigure" here, and a
// script's author would read that in the message about a wrong count.
Value* LoadFigure(const char* primitive, Value** args, int count,
                  int (IKavMaster12::*load)(const char* fileName, bool redraw, bool showMessages)) {
    ExpectBetween(primitive, 2, 3, count);
    const ScriptRig rig = ScriptRig::OfController(args[0]);
    rig.RequireMode(ModeFigure);
    rig.RefuseWhenLocked();
    rig.RefuseOnUpperLayer();
    const bool redraw = RedrawArgument(args, count, text::NoFigureLoadOption);
    // Unary * binds tighter than .*, so this takes the method on the interface behind rig; the
    // outer parentheses are needed because a call binds tighter still. showMessages is false, and
    // FileAnswer turns the result into the script's answer.
    return FileAnswer((*rig.*load)(args[1]->as_file_name(), redraw, false), args[1]);
}

Value* loadFigFile(Value** args, int count) {
    return LoadFigure(__func__, args, count, &IKavMaster12::LoadFigFile);
}

Value* loadFigNoTwists(Value** args, int count) {
    return LoadFigure(__func__, args, count, &IKavMaster12::LoadFigNoTwists);
}

Value* loadFigJustTwists(Value** args, int count) {
    return LoadFigure(__func__, args, count, &IKavMaster12::LoadFigJustTwists);
}

// Saving asks for figure mode as the loads do, but not for an unlocked rig or the base layer.
Value* saveFigFile(Value** args, int count) {
    ExpectCount(__func__, 2, count);
    const ScriptRig rig = ScriptRig::OfController(args[0]);
    rig.RequireMode(ModeFigure);
    return SavedFileAnswer(rig->SaveFigFile(args[1]->as_file_name()), args[1]);
}

Value* saveStpFile(Value** args, int count) {
    ExpectCount(__func__, 2, count);
    const ScriptRig rig = ScriptRig::OfController(args[0]);
    rig.RefuseInModes(ModeFigure | ModeMotionFlow);
    // Without a record that has footsteps the function warns, answers false and never gets to
    // SaveStpFile, so no file is begun. The mode check stands before this, so in figure or motion
    // flow mode the script hears of the mode first.
    if (!GetRecordWithFootsteps(static_cast<KavMaster&>(*rig))) {
        Warn(text::NoFootstepsToSave);
        return &false_value;
    }
    return SavedFileAnswer(rig->SaveStpFile(args[1]->as_file_name()), args[1]);
}

Value* saveKavelAnimationLayer(Value** args, int count) {
    ExpectCount(__func__, 3, count);
    const ScriptRig rig = ScriptRig::OfController(args[0]);
    rig.RefuseInModes(kAnyEditMode);
    const int layer = args[2]->as_int();
    // Both ends of the range count: with NumLayers() at 2, the numbers 0, 1 and 2 pass, while -1
    // and 3 are answered through NumberAnswer before the file name is even converted.
    // loadKavelAnimationLayer keeps the same range.
    if (layer < 0 || layer > rig->NumLayers()) return NumberAnswer(false, args[2]);
    return SavedFileAnswer(rig->SaveKavelAnimationLayer(args[1]->as_file_name(), layer), args[1]);
}

Value* loadKavelAnimationLayer(Value** args, int count) {
    ExpectCount(__func__, 3, count);
    const ScriptRig rig = ScriptRig::OfController(args[0]);
    rig.RefuseInModes(kAnyEditMode);
    const int layer = args[2]->as_int();
    if (layer < 0 || layer > rig->NumLayers()) return NumberAnswer(false, args[2]);
    return FileAnswer(rig->LoadKavelAnimationLayer(args[1]->as_file_name(), layer), args[1]);
}

// loadMocapFile rig "take.qmr" #prompt #noRedraw
Value* loadMocapFile(Value** args, int count) {
    ExpectBetween(__func__, 2, 4, count);
    // The options may come in either order, as each is compared with both names. They are read
    // before the rig is looked up, so a wrong option is reported ahead of a wrong mode or a locked
    // rig.
    bool redraw = true, prompt = false;
    for (int i = 2; i < count; ++i) {
        if (args[i] == n_prompt) {
            prompt = true;
        } else if (args[i] == n_noRedraw) {
            redraw = false;
        } else {
            RaiseTypeError(text::NoCaptureLoadOption, args[i]);
        }
    }
    const ScriptRig rig = ScriptRig::OfController(args[0]);
    rig.RefuseInModes(kAnyEditMode);
    rig.RefuseWhenLocked();
    rig.RefuseOnUpperLayer();
    const char* fileName = args[1]->as_file_name();
    // The one #prompt option sets both of the last two parameters. The method gives an int, which
    // is made a bool here for the test below.
    const bool isLoaded = rig->LoadMocapFile(fileName, redraw, prompt, prompt) != 0;
    // A quiet false is given only if the user was prompted and the file is there. A missing file
    // goes on to FileAnswer even with #prompt, and so does each failure without it.
    if (!isLoaded && prompt && FileExists(fileName))
        return &false_value;  // the user cancelled, or was told why
    return FileAnswer(isLoaded, args[1]);
}

// This is the one function here that also refuses mixer mode. It has no result to pass on, so ok
// tells only that the checks were passed.
Value* adjustTalentPose(Value** args, int count) {
    ExpectCount(__func__, 1, count);
    const ScriptRig rig = ScriptRig::OfController(args[0]);
    rig.RefuseInModes(kAnyEditMode | ModeMixer);
    rig.RefuseWhenLocked();
    rig.RefuseOnUpperLayer();
    rig->AdjustTalentPose();
    return &ok;
}

// These four once said ok to everything. Scripts may compare with that, so only a failure tells anything
// else.
Value* OkUnlessFailed(Value* answer) {
    // The comparison is by address, so it relies on success being the shared true_value object.
    // Any other answer is passed through as it is.
    return answer == &true_value ? &ok : answer;
}

Value* saveTalentFigFile(Value** args, int count) {
    ExpectCount(__func__, 2, count);
    const ScriptRig rig = ScriptRig::OfController(args[0]);
    rig.RefuseInModes(kAnyEditMode);
    return OkUnlessFailed(SavedFileAnswer(rig->SaveTalentFigFile(args[1]->as_file_name()), args[1]));
}

Value* saveTalentPoseFile(Value** args, int count) {
    ExpectCount(__func__, 2, count);
    const ScriptRig rig = ScriptRig::OfController(args[0]);
    rig.RefuseInModes(kAnyEditMode);
    return OkUnlessFailed(SavedFileAnswer(rig->SaveTalentPoseFile(args[1]->as_file_name()), args[1]));
}

// No mode, lock or layer is checked for copies, in contrast to the loads that change the rig's
// figure or motion.
Value* loadCopyPasteFile(Value** args, int count) {
    ExpectCount(__func__, 2, count);
    return OkUnlessFailed(
        FileAnswer(ScriptRig::OfController(args[0])->LoadCopyPasteFile(args[1]->as_file_name()), args[1]));
}

Value* saveCopyPasteFile(Value** args, int count) {
    ExpectCount(__func__, 2, count);
    return OkUnlessFailed(SavedFileAnswer(
        ScriptRig::OfController(args[0])->SaveCopyPasteFile(args[1]->as_file_name()), args[1]));
}

// Each row ties a script name to its function. The two must be spelled alike, because the
// functions give __func__ to the argument checks: renaming only one would make messages speak of a
// name that scripts don't know.
RigPrimitive primitives[] = {
    {"displayPrefsDlg", "kavel", displayPrefsDlg, 0, "rig", "Opens the dialog for how rigs are drawn."},
    {"loadKavFileDlg", "kavel", loadKavFileDlg, 0, "rig",
     "Opens the dialog that loads a motion, in figure mode a figure."},
    {"saveKavFileDlg", "kavel", saveKavFileDlg, 0, "rig", "Opens the dialog that saves it."},
    {"loadStpFile", "kavel", loadStpFile, 0, "rig \"file\" #noRedraw", "Loads footsteps alone."},
    {"loadFigFile", "kavel", loadFigFile, 0, "rig \"file\" #noRedraw",
     "Loads a figure: proportions and structure. In figure mode. A rig whose body has no key goes to where "
     "the figure was saved: move it back, or key its root node before."},
    {"loadFigNoTwists", "kavel", loadFigNoTwists, 0, "rig \"file\" #noRedraw",
     "The same, but the twist poses stay as they are."},
    {"loadFigJustTwists", "kavel", loadFigJustTwists, 0, "rig \"file\" #noRedraw",
     "Loads the twist poses alone."},
    {"saveFigFile", "kavel", saveFigFile, 0, "rig \"file\"", "Saves the figure. In figure mode."},
    {"saveStpFile", "kavel", saveStpFile, 0, "rig \"file\"",
     "Saves the footsteps. Only a name that ends with `.stp` can be loaded again."},
    {"saveKavelAnimationLayer", "kavel", saveKavelAnimationLayer, 0, "rig \"file\" number",
     "Saves one layer; the name is as for `saveKavFile`."},
    {"loadKavelAnimationLayer", "kavel", loadKavelAnimationLayer, 0, "rig \"file\" number",
     "Loads a file of a single layer into a layer that the rig has."},
    {"loadMocapFile", "kavel", loadMocapFile, 0, "rig \"file\" #prompt #noRedraw",
     "Loads a recorded motion (.bvh, .qmr or a motion file) with the settings of `mocap`. The rig takes on "
     "the performer's size and proportions. With #prompt the conversion dialog comes first."},
    {"adjustTalentPose", "kavel", adjustTalentPose, 0, "rig",
     "Takes what the posture differs from the recorded one as a correction for whole recordings. Hands and "
     "feet are turned by it, but stay at their recorded places."},
    {"saveTalentFigFile", "kavel", saveTalentFigFile, 0, "rig \"file\"", "Saves the performer's figure."},
    {"saveTalentPoseFile", "kavel", saveTalentPoseFile, 0, "rig \"file\"", "Saves the correction."},
    {"loadCopyPasteFile", "kavel", loadCopyPasteFile, 0, "rig \"file\"", "Loads collections of copies."},
    {"saveCopyPasteFile", "kavel", saveCopyPasteFile, 0, "rig \"file\"", "Saves the current collection."},
};

// This stays below the table: objects of one file are constructed from top to bottom, so the rows
// are complete when the chapter receives them.
const ReferenceChapter help("Figures, footsteps, recordings", primitives);

}  // namespace
}  // namespace kavel
