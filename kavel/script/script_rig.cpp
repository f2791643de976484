/*
 * Leads from a script's argument to the master of its rig and guards what is done with it. Each
 * constructed ScriptRig has passed FindRig, which throws when there is no rig, so the methods use
 * the master without a null test. The guards return or throw; TellWithoutSelection only warns and
 * leaves the decision to its caller.
 */
#include "kavel/script/script_rig.h"

#include "kavel/footsteps/footprint_control.h"
#include "kavel/plugin/filled_text.h"
#include "kavel/plugin/interface/master_interface.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/modes/mode_switches.h"
#include "kavel/script/resources.h"
#include "kavel/script/rig_properties.h"
#include "kavel/script/script_arguments.h"
#include "kavel/script/script_errors.h"
#include "platform/host/controllers/control.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/scene/node.h"
#include "platform/host/script/wrapper.h"

namespace kavel {

IKavMaster12& FindRig(Animatable* object) {
    // A null object and one without a rig end in the same error; a master that exists but is
    // marked deleted gets its own.
    IKavMaster12* master = object ? IKavMaster12::GetKavMaster12Interface(*object) : nullptr;
    if (!master) RaiseError(text::NoRig);
    if (master->IsKavelDeleted()) RaiseDeletedRig();
    return *master;
}

[[noreturn]] static void RaiseWrongMode(int wayOut, int modes) {
    throw RuntimeError(GetText(text::WrongMode) + GetText(wayOut) + ModePropertyName(modes));
}

ScriptRig::ScriptRig(Control* controller) : controller(controller), master(&FindRig(controller)) {}

ScriptRig ScriptRig::OfController(Value* argument) {
    return ScriptRig(ControllerArgument(argument));
}

ScriptRig ScriptRig::OfNode(Value* argument) {
    INode* node = NodeArgument(argument);
    // A node without a controller hands null to FindRig and so raises the error for no rig.
    ScriptRig rig(node->Controller());
    rig.node = node;
    return rig;
}

ScriptRig ScriptRig::OfNodeOrController(Value* argument) {
    return argument->class_tag == &TAVONode_class ? OfNode(argument) : OfController(argument);
}

void ScriptRig::RefuseInModes(int modes) const {
    // Only the offending modes are kept: with ModeFigure active and ModeFigure | ModeMixer
    // refused, the message is made from ModeFigure alone.
    if (const int wrong = master->GetActiveModes() & modes) RaiseWrongMode(text::LeaveMode, wrong);
}

void ScriptRig::RefuseWhileKeysRest() const {
    // The downcast is unchecked and relies on the master being a KavMaster. Motion flow mode is
    // refused only while a flow drives the rig.
    const bool isMoved = IsDrivenByMotionFlow(static_cast<KavMaster&>(*master));
    RefuseInModes(isMoved ? ModeFootstep | ModeMotionFlow : ModeFootstep);
}

void ScriptRig::RequireMode(int mode) const {
    // One active bit is enough if several are given.
    if (!(master->GetActiveModes() & mode)) RaiseWrongMode(text::NeedMode, mode);
}

IKavMasterInternal& ScriptRig::Internal() const {
    void* internal = controller->GetInterface(IKavMasterInternal::INTERFACE_ID);
    if (!internal) RaiseError(text::NoRig);
    return *static_cast<IKavMasterInternal*>(internal);
}

void ScriptRig::RefuseHiddenFootsteps() const {
    auto* footsteps = dynamic_cast<FootprintControl*>(controller);
    // A controller of another class leaves the cast null and passes, as do footsteps that have an
    // editable track.
    if (footsteps && !footsteps->EditableTrack()) RefuseInModes(ModeMotionFlow | ModeMixer);
}

void ScriptRig::RefuseWhenLocked() const {
    if (Internal().IsBaseWithLayersAndSwitches()) RaiseError(text::EditLocked);
}

void ScriptRig::RefuseOnUpperLayer() const {
    if (Internal().IsUpperLayerActive()) RaiseError(text::UpperLayer);
}

bool ScriptRig::TellWithoutSelection() const {
    Interface* host = GetCOREInterface();
    int part, link;
    // The first selected node that has a part in this rig ends the search; an empty selection goes
    // straight to the warning.
    for (int i = 0; i < host->SelectedCount(); ++i)
        if (master->GetIdLink(host->SelectedNode(i), part, link)) return false;
    Warn(text::NoPartSelected);
    return true;
}

}  // namespace kavel
