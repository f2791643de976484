/*
 * Connects script values with a rig's motion flow. A value keeps only a controller and an id, and
 * the shared base turns the controller into the live flow, raising an error when the rig is gone.
 * The methods of the flow value check their arguments, act on the flow and then run the refreshes
 * that the change needs. A clip or script that is to be deleted or made active is also checked
 * against this flow, since it may belong to another rig. Positions count from 1 in scripts and
 * from 0 in the flow, so they are shifted on the way in and out.
 */
#include "kavel/script/clips/motion_flow_values.h"

#include <algorithm>

#include "kavel/motionflow/moflow.h"
#include "kavel/motionflow/shared_flow.h"
#include "kavel/motionflow/windows/graph_view.h"
#include "kavel/plugin/interface/master_interface.h"
#include "kavel/script/resources.h"
#include "kavel/script/script_arguments.h"
#include "kavel/script/script_errors.h"
#include "kavel/script/script_names.h"
#include "kavel/script/script_rig.h"
#include "kavel/script/value_properties.h"
#include "platform/host/controllers/control.h"
#include "platform/host/script/parser.h"
#include "platform/host/script/script_thread.h"

namespace kavel {

ValueMetaClass TSMoFlowClass("MoFlow");
ValueMetaClass TSScriptClass("MoFlowScript");
ValueMetaClass TSSnippetClass("MoFlowSnippet");
ValueMetaClass TSTransitionClass("MoFlowTransition");
ValueMetaClass TSTranInfoClass("MoFlowTranInfo");

// ---- What all of them share.

FlowValue::FlowValue(ValueMetaClass& c, Control* controller, int id)
    : TSKavelRootClass(c, controller), controller(controller), id(id) {}

// The null for a deleted rig is meant for callers that must not raise, such as the printing of a
// script.
MoFlow* FlowValue::FindFlow() {
    if (is_deleted()) return nullptr;
    return static_cast<MoFlow*>(FindRig(target()).GetMoFlow());
}

MoFlow& FlowValue::Flow() {
    // Has to run before the dereference below, because FindFlow gives null for a deleted rig.
    CheckRig();
    return *FindFlow();
}

void FlowValue::PutUndo() {
    Flow().PutUndo(0, 0);
}

Snippet& FlowValue::ExpectOwnClip(const char* operation, Value* value) {
    Snippet& clip = Expect<TSSnippet>(operation, value, TSSnippetClass).Get();
    // The clip can exist and still belong to another rig's flow; its index in this one is then
    // negative.
    if (Flow().GetSnippetIndex(&clip) < 0) RaiseError(text::IndexOutOfRange, value);
    return clip;
}

int FlowValue::Position(Value* value, int count) {
    const int position = value->as_int();
    // With a count of 3, the numbers 1 to 3 become 0 to 2, while 0 and 4 raise an error. A count
    // of 0 refuses every number.
    if (position < 1 || position > count) RaiseError(text::IndexOutOfRange, value);
    return position - 1;
}

// Dialogs are not part of this: a method that changes what they show calls RefreshDialogs as well.
void FlowValue::ShowChanges() {
    Flow().ShowChanges();
    UpdateMotionFlowGraph();
    script_thread().request_redraw();
}

void FlowValue::RaiseDeleted() {
    throw RuntimeError(get_deleted_obj_err_message(), error_class_name());
}

// The other value is expected to have the same class as this one. Both operators go through here,
// so a class with more to compare overrides this method alone and they stay opposites.
bool FlowValue::IsSame(Value* other, const char* operation) {
    const auto& same = Expect<FlowValue>(operation, other, *class_tag);
    return same.controller == controller && same.id == id;
}

Value* FlowValue::equal(Value** args, int) {
    return boolean(IsSame(args[0], "="));
}

Value* FlowValue::not_equal(Value** args, int) {
    return boolean(!IsSame(args[0], "!="));
}

// ---- The flow.

static std::vector<ShownProperty> FlowProperties() {
    // This list serves the help and the listing only. get_property and set_property compare the
    // names themselves, so a new property has to be added there too.
    return {{names::activeScript, "mfscript", "The script that plays in `motionMode`."},
            {names::scripts, "array, read-only", "All scripts."},
            {names::selSnippets, "bitArray", "The numbers of the clips that are selected in the graph."},
            {names::snippets, "array, read-only", "All clips, the newest first."},
            {names::startFrame, "int", "The first frame of the active script.", true},
            {names::endFrame, "int", "Its last frame.", true}};
}
static const ReferenceChapter flowHelp("A motion flow (rig.motionFlow)",
                                       [] { return Describe(FlowProperties()); });

Value* TSMoFlow::intern(Control* controller) {
    FindRig(controller);
    return Intern<TSMoFlow>(TSMoFlowClass, controller);
}

void TSMoFlow::sprin1(CharStream* stream) {
    // Has to come first, as the name printed below is asked of the controller.
    if (is_deleted()) return PrintDeleted(stream, "MoFlow");
    CStr name;
    controller->GetClassName(name);
    stream->format("#%s MotionFlow", name.Data());
}

std::vector<ShownProperty> TSMoFlow::ListProperties() {
    // Called for its check alone: a deleted rig raises an error instead of giving a list.
    Flow();
    return FlowProperties();
}

Value* TSMoFlow::get_property(Value** args, int count) {
    MoFlow& flow = Flow();
    Value* name = args[0];
    if (name == names::activeScript)
        return flow.activeScript ? static_cast<Value*>(new TSScript(controller, flow.activeScript->id))
                                 : &undefined;
    if (name == names::selSnippets) return new BitArrayValue(flow.GetSelSnippets());
    if (name == names::startFrame) return Frames(flow.GetStartFrame());
    if (name == names::endFrame) return Frames(flow.GetEndFrame());
    if (name == names::scripts) {
        auto* scripts = new Array(flow.NumScripts());
        for (const auto& script : flow.scripts) scripts->append(new TSScript(controller, script->id));
        return scripts;
    }
    if (name != names::snippets) return Value::get_property(args, count);
    auto* clips = new Array(flow.NumSnippets());
    for (const auto& clip : flow.Clips()) clips->append(new TSSnippet(controller, clip->id));
    return clips;
}

Value* TSMoFlow::set_property(Value** args, int count) {
    MoFlow& flow = Flow();
    Value *value = args[0], *name = args[1];
    if (name == names::activeScript) {
        Script& script = Expect<TSScript>("<moflow>.activeScript", value, TSScriptClass).Get();
        if (flow.GetScriptIndex(&script) < 0) RaiseError(text::IndexOutOfRange, value);  // of another rig
        flow.SetActiveScript(&script);
        flow.RefreshDialogs();
    } else if (name == names::selSnippets) {
        BitArray selection = value->as_bitarray();
        // Fits a selection of another length to the clips: with 5 clips, one of 3 bits becomes 5
        // long.
        selection.Resize(flow.NumSnippets(), true);
        flow.SetSelSnippets(selection);
    } else if (name == names::scripts || name == names::snippets || name == names::startFrame ||
               name == names::endFrame) {
        RaiseError(text::ReadOnly, name);
    } else {
        // Leaves at once, so the refresh below runs only for the two properties that are set here.
        return Value::set_property(args, count);
    }
    ShowChanges();
    return value;
}

Value* TSMoFlow::loadMoFlowFile(Value** args, int count) {
    constexpr int kAskUser = 3;
    const int positional = positional_count(args, count);
    // The error counts the flow itself as an argument: a call without a file name reports 1 given
    // where 2 are expected.
    if (positional != 1) throw ArgCountError("loadMoFlowFile", 2, positional + 1);
    MoFlow& flow = Flow();
    Value* quiet = _get_key_arg(args, count, n_quiet);
    // Without the keyword the file is loaded quietly.
    if (quiet == &unsupplied) quiet = &true_value;
    if (quiet->class_tag != &Boolean_class) throw TypeError("loadMoFlowFile quiet:", quiet, &Boolean_class);
    // While the flow uses shared clips, no file is loaded: the script gets a warning and false,
    // not an error.
    if (flow.sharedFlow) {
        Warn(text::ClipsAreShared);
        return &false_value;
    }
    const bool isLoaded = flow.LoadMoFlowFile(args[0]->as_text(), quiet == &true_value, 1, kAskUser) != 0;
    ShowChanges();
    return FileAnswer(isLoaded, args[0]);
}

Value* TSMoFlow::save(Value** args, int count) {
    ExpectArguments("saveMoFlowFile", 1, count);
    return SavedFileAnswer(Flow().SaveMoFlowFile(args[0]->as_text()), args[0]);
}

Value* TSMoFlow::loadSnippetFiles(Value**, int count) {
    ExpectArguments("loadSnippetFiles", 0, count);
    MoFlow& flow = Flow();
    flow.PutUndo(1, 0);  // with the motions that the clips had
    GlobalMoFlow* const shared = flow.sharedFlow;
    // The two loaders answer the opposite way: LoadClipsAnew gives true when all went well,
    // LoadSnippetFiles when it did not, hence the negation.
    const bool isDone = shared ? shared->LoadClipsAnew() : !flow.LoadSnippetFiles(true, 1, true);
    // A flow without clips has no files to miss, so it gets no warning.
    if (!isDone && flow.NumSnippets() > 0) Warn(text::ClipFilesMissing);
    ShowChanges();
    return &ok;
}

Value* TSMoFlow::addScript(Value** args, int count) {
    ExpectArguments("addScript", 1, count);
    MoFlow& flow = Flow();
    const int index = flow.AddScript(args[0]->as_text(), 0);
    flow.RefreshDialogs();
    // AddScript gives an index, which can shift when another script is deleted, so the value is
    // made with the id instead.
    return new TSScript(controller, flow.GetScript(index)->id);
}

Value* TSMoFlow::deleteScript(Value** args, int count) {
    ExpectArguments("deleteScript", 1, count);
    MoFlow& flow = Flow();
    // A script value can come from another rig, so its index is checked before it is removed. A
    // number goes through Position: 2 deletes the script at index 1.
    if (args[0]->class_tag == &TSScriptClass) {
        Script& script = static_cast<TSScript*>(args[0])->Get();
        if (flow.GetScriptIndex(&script) < 0) RaiseError(text::IndexOutOfRange, args[0]);
        flow.RemoveScript(&script);
    } else {
        flow.DeleteScript(Position(args[0], flow.NumScripts()));
    }
    flow.RefreshDialogs();
    ShowChanges();
    return &ok;
}

Value* TSMoFlow::getScriptIndex(Value** args, int count) {
    ExpectArguments("getScriptIndex", 1, count);
    Script& script = Expect<TSScript>("getScriptIndex <mfscript>", args[0], TSScriptClass).Get();
    // A script of another flow raises no error here: an index of -1 comes out as 0.
    return new Integer(Flow().GetScriptIndex(&script) + 1);
}

Value* TSMoFlow::getSnippetIndex(Value** args, int count) {
    ExpectArguments("getSnippetIndex", 1, count);
    Snippet& clip = Expect<TSSnippet>("getSnippetIndex <mfscript>", args[0], TSSnippetClass).Get();
    return new Integer(Flow().GetSnippetIndex(&clip) + 1);
}

Value* TSMoFlow::computeAnimation(Value** args, int count) {
    const int positional = positional_count(args, count);
    if (positional != 0) throw ArgCountError("computeAnimation", 1, positional + 1);
    // Only a warning: the computation below is still called.
    if (!Flow().activeScript) Warn(text::NoActiveScript);
    Flow().ComputeAnimation(BooleanKeyword(args, count, n_redraw, true),
                            BooleanKeyword(args, count, names::incGlobals, false));
    return &ok;
}

Value* TSMoFlow::newSnippet(Value** args, int count) {
    const int positional = positional_count(args, count);
    if (positional != 2) throw ArgCountError("newSnippet", 3, positional + 1);
    MoFlow& flow = Flow();
    const Point2 place = args[1]->as_point2();
    const bool loads = BooleanKeyword(args, count, n_load, true);
    const bool redraws = BooleanKeyword(args, count, n_redraw, true);
    // The conversion to int drops the fraction, so a place of 10.7 becomes 10. Loading the motion
    // is a step of its own, which lets load:false add the clip without it.
    Snippet* clip = flow.NewSnippet(args[0]->as_file_name(), int(place.x), int(place.y), false, false);
    if (loads) FileAnswer(flow.LoadSnippetMotion(*clip), args[0]);
    if (redraws) flow.UpdateGraph();
    return new TSSnippet(controller, clip->id);
}

// The scripts that play the clip go with it.
Value* TSMoFlow::deleteSnippet(Value** args, int count) {
    ExpectArguments("deleteSnippet", 1, count);
    MoFlow& flow = Flow();
    PutUndo();
    Snippet* clip = args[0]->class_tag == &TSSnippetClass
                        ? &ExpectOwnClip("deleteSnippet", args[0])
                        : flow.GetSnippet(Position(args[0], flow.NumSnippets()));
    // Each flow that shares the clips can have scripts that play this one, so all of them are
    // searched.
    const std::vector<MoFlow*> sharers = flow.Sharers();
    for (MoFlow* sharer : sharers) {
        std::vector<bool> plays;
        // One flag for each script, in their order: if only the second of three plays the clip,
        // the flags are false, true, false. A sharer without a true flag is left as it is.
        for (const auto& script : sharer->scripts) plays.push_back(script->IncludesSnippet(clip));
        if (std::find(plays.begin(), plays.end(), true) != plays.end())
            sharer->DeleteAffectedScripts(plays, 0);
    }
    // Comes after the scripts are dealt with, because their items point to clips and the search
    // above compares with this pointer.
    flow.DeleteSnippet(clip);
    flow.MarkActiveTransitions(0);
    for (MoFlow* sharer : sharers) sharer->RefreshDialogs();
    ShowChanges();
    return &ok;
}

}  // namespace kavel
