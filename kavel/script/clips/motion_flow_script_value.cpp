// The script value of one of a motion flow's scripts: a row of clips.
#include "kavel/script/clips/motion_flow_values.h"

#include <cstring>

#include "kavel/motionflow/moflow.h"
#include "kavel/script/resources.h"
#include "kavel/script/script_errors.h"
#include "kavel/script/script_names.h"
#include "kavel/script/value_properties.h"

namespace kavel {
namespace {

// Reading, writing and listing all use this table. A row with no getter is one that get_property
// builds as an array itself; a row with no setter makes set_property raise the read-only error.
constexpr Property<Script> scriptProperties[] = {
    {&names::startFrame, "timevalue", "When the script begins.",
     [](const Script& s) { return TSTime::intern(s.startFrame); },
     [](Script& s, Value* v) { s.startFrame = v->as_time(); }},
    {&names::snippets, "array, read-only", "The clips in their order.", nullptr, nullptr},
    {&n_name, "string", "Its name.", [](const Script& s) -> Value* { return new String(s.name.c_str()); },
     [](Script& s, Value* v) {
         // strnlen stops at kMaxScriptNameLength, so a longer name is cut there and a shorter one
         // is taken whole.
         const char* name = v->as_text();
         s.name.assign(name, strnlen(name, kMaxScriptNameLength));
     }},
    {&names::startPos, "point3", "Where the rig begins.",
     [](const Script& s) -> Value* { return new Point3Value(s.startPos); },
     [](Script& s, Value* v) { s.startPos = v->as_point3(); }},
    {&names::startRot, "float", "How far its motion is turned to the left, in degrees.",
     [](const Script& s) -> Value* { return new Float(s.startRot); },
     [](Script& s, Value* v) { s.startRot = v->as_float(); }},
    {&names::tranIndices, "array, read-only",
     "For each clip, the number of the way that the transition from it takes.", nullptr, nullptr},
};

const ReferenceChapter scriptHelp("A script of a motion flow",
                                  [] { return Describe(Show(scriptProperties)); });

// Past the end it gives null, so KeepWay can compare "no clip follows" like any clip.
const Snippet* ClipAt(const Script& script, int position) {
    return position < int(script.items.size()) ? script.items[position].snippet : nullptr;
}

// An item's way belongs to the transition into the clip that follows: with another one it takes the first.
void KeepWay(Script& script, int position, const Snippet* formerNext) {
    // When X comes between A and B, A is followed by X instead of B and its way goes back to 0. If
    // X is the same clip as B, the way stays. Position -1, before the first item, is passed over.
    if (position >= 0 && ClipAt(script, position + 1) != formerNext) script.items[position].tranIndex = 0;
}

}  // namespace

Script& TSScript::Get() {
    for (const auto& script : Flow().scripts)
        if (script->id == id) return *script;
    RaiseDeleted();
}

void TSScript::sprin1(CharStream* stream) {
    // Goes through FindFlow and not Get, so that printing a deleted script writes a note instead
    // of raising an error.
    if (MoFlow* flow = FindFlow())
        for (const auto& script : flow->scripts)
            if (script->id == id) return stream->format("MoFlowScript: #%s", script->name.c_str());
    PrintDeleted(stream, "Script");
}

Value* TSScript::get_property(Value** args, int count) {
    const Script& script = Get();
    const auto* property = FindProperty(scriptProperties, args[0]);
    if (!property) return Value::get_property(args, count);
    if (property->get) return property->get(script);
    auto* list = new Array(int(script.items.size()));
    for (const ScriptItem& item : script.items) {
        // An item without a clip stays undefined in the list, which keeps the entries of both
        // arrays in step with the items.
        Value* shown = &undefined;
        if (args[0] == names::tranIndices) {
            shown = new Integer(item.tranIndex + 1);
        } else if (item.snippet) {
            shown = new TSSnippet(controller, item.snippet->id);
        }
        list->append(shown);
    }
    return list;
}

Value* TSScript::set_property(Value** args, int count) {
    Script& script = Get();
    // Has to come before the setter, or the undo record would hold the new value. In a write
    // args[0] is the value and args[1] the name; in a read args[0] is the name.
    PutUndo();
    const auto* property = FindProperty(scriptProperties, args[1]);
    if (!property) return Value::set_property(args, count);
    if (!property->set) RaiseError(text::ReadOnly, args[1]);
    property->set(script, args[0]);
    Flow().RefreshDialogs();
    ShowChanges();
    return args[0];
}

std::vector<ShownProperty> TSScript::ListProperties() {
    Get();
    return Show(scriptProperties);
}

// Addition, insertion and deletion all end here, after the row and its ways are settled, because
// the transitions are made from them.
void TSScript::Finish() {
    Flow().EndAnyClipEdit();  // of an item that has another place now
    Get().MakeTransitions();  // it may be made active later
    Flow().ActivateTransitions();
    Flow().RefreshDialogs();
    ShowChanges();
}

Value* TSScript::Inserted(int position) {
    Script& script = Get();
    const int clip = script.items[position].snippet->id;
    // The new item has pushed the former follower one place on, to position + 1; for an item at
    // the end that is null.
    KeepWay(script, position - 1, ClipAt(script, position + 1));
    Finish();
    return new TSSnippet(controller, clip);
}

Value* TSScript::addSnippet(Value** args, int count) {
    ExpectArguments("addSnippet", 1, count);
    Script& script = Get();
    Snippet& clip = ExpectOwnClip("addSnippet", args[0]);
    PutUndo();
    return Inserted(script.AddSnippet(&clip));
}

// Nothing is inserted before the last item.
Value* TSScript::insertSnippet(Value** args, int count) {
    ExpectArguments("insertSnippet", 2, count);
    Script& script = Get();
    Snippet& clip = ExpectOwnClip("insertSnippet", args[0]);
    PutUndo();
    // With 4 items the numbers 1 to 3 are taken and become 0 to 2; with one item or none, each
    // number raises an error.
    return Inserted(script.InsertSnippet(Position(args[1], int(script.items.size()) - 1), &clip));
}

Value* TSScript::deleteSnippet(Value** args, int count) {
    ExpectArguments("deleteSnippet", 1, count);
    Script& script = Get();
    PutUndo();
    int position = 0;
    // A clip can stand in the row more than once. Given as a value, its first place is deleted; a
    // number picks the exact one.
    if (args[0]->class_tag == &TSSnippetClass) {
        const Snippet& clip = static_cast<TSSnippet*>(args[0])->Get();
        while (position < int(script.items.size()) && script.items[position].snippet != &clip) ++position;
        if (position == int(script.items.size())) RaiseError(text::IndexOutOfRange, args[0]);
    } else {
        position = Position(args[0], int(script.items.size()));
    }
    // Taken before the deletion, for afterwards this position holds the next clip. When B leaves
    // A, B, C, A is followed by C and its way goes to 0; in A, B, B it keeps its way.
    const Snippet* former = ClipAt(script, position);
    script.DeleteSnippet(position);
    KeepWay(script, position - 1, former);
    Finish();
    return &ok;
}

}  // namespace kavel
