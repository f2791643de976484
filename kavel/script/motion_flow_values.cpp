/*
 * Gives scripts values that stand for a rig's motion flow and for the clips, transitions, ways and
 * scripts in it. A value keeps the rig's controller and, below the flow itself, an id; a way also
 * has an index. Get looks the object up anew at each use and raises an error when it is gone,
 * while printing shows the loss as text. Ways, clips and scripts have tables of getters and
 * setters that serve reading, writing and the help alike. A typical change finds its object, calls
 * PutUndo, alters the data and then refreshes what is shown.
 */
#include "kavel/script/motion_flow_values.h"

#include <cstring>

#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/motionflow/graph_view.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/plugin/interface/master_interface.h"
#include "kavel/plugin/resource_texts.h"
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

namespace {

constexpr int kAskUser = 3;

int Ticks(Value* frames) {
    // Flow objects count in ticks, scripts in frames: at 160 ticks per frame, 30 becomes 4800.
    // Setters convert here, getters pass through Frames.
    return frames->as_int() * KavGetTicksPerFrame();
}

// Both ends are allowed: 0 and 100 pass, 101 raises an error with the given name. The setters call
// this before they store, so a refused value changes nothing.
int Percent(Value* value, const char* name) {
    const int percent = value->as_int();
    if (percent < 0 || percent > 100) RaiseOutOfRange(name, "0", "100");
    return percent;
}

// Positions count from 1.
int Position(Value* value, int count) {
    const int position = value->as_int();
    // With a count of 3, 1 becomes 0 and 3 becomes 2, while 0 and 4 raise an error. A count of 0
    // or less lets no position pass, which insertSnippet relies on.
    if (position < 1 || position > count) RaiseError(text::IndexOutOfRange, value);
    return position - 1;
}

}  // namespace

// ---- What all of them share.

FlowValue::FlowValue(ValueMetaClass& c, Control* controller, int id)
    : TSKavelRootClass(c, controller), controller(controller), id(id) {}

// Returns null for a deleted value rather than raising an error, so that the sprin1 methods can
// print something for it.
MoFlow* FlowValue::FindFlow() {
    if (is_deleted()) return nullptr;
    return static_cast<MoFlow*>(FindRig(target()).GetMoFlow());
}

MoFlow& FlowValue::Flow() {
    // Has to come first: FindFlow gives null for a deleted value, and the next line needs a flow.
    CheckRig();
    return *FindFlow();
}

void FlowValue::PutUndo() {
    Flow().PutUndo(0, 0);
}

// Three checks in a row: the value is of the clip class, its clip still exists, and that clip
// belongs to this flow. The last one matters because a clip of another rig passes the first two.
Snippet& FlowValue::ExpectOwnClip(const char* operation, Value* value) {
    Snippet& clip = Expect<TSSnippet>(operation, value, TSSnippetClass).Get();
    if (Flow().GetSnippetIndex(&clip) < 0) RaiseError(text::IndexOutOfRange, value);
    return clip;
}

void FlowValue::ShowChanges() {
    Flow().ShowChanges();
    UpdateMotionFlowGraph();
}

void FlowValue::RaiseDeleted() {
    throw RuntimeError(get_deleted_obj_err_message(), error_class_name());
}

bool FlowValue::IsSame(Value* other, const char* operation) {
    // `*class_tag` demands that the other value be of this value's own class. Reading `snippets`
    // twice creates two sets of objects; they compare as equal because the controller and the id
    // count, not the address.
    const auto& same = Expect<FlowValue>(operation, other, *class_tag);
    return same.controller == controller && same.id == id;
}

Value* FlowValue::equal(Value** args, int) {
    return boolean(IsSame(args[0], "="));
}

Value* FlowValue::not_equal(Value** args, int) {
    return boolean(!IsSame(args[0], "!="));
}

// ---- One way in which a transition can go.

namespace {

constexpr Property<TranInfo> wayProperties[] = {
    {&names::sourceStart, "int", "Frame of the first clip at which the transition begins.",
     [](const TranInfo& t) { return Frames(t.sourceStart); },
     [](TranInfo& t, Value* v) { t.sourceStart = Ticks(v); }},
    {&names::destStart, "int", "Frame of the second clip at which it begins.",
     [](const TranInfo& t) { return Frames(t.destStart); },
     [](TranInfo& t, Value* v) { t.destStart = Ticks(v); }},
    {&names::sourceState, "boolean", "Whether the first clip goes on moving meanwhile, else it stands.",
     [](const TranInfo& t) { return boolean(t.sourceState); },
     [](TranInfo& t, Value* v) { t.sourceState = v->as_bool(); }},
    {&names::destState, "boolean", "The same for the second clip.",
     [](const TranInfo& t) { return boolean(t.destState); },
     [](TranInfo& t, Value* v) { t.destState = v->as_bool(); }},
    {&n_length, "int", "Its length in frames.", [](const TranInfo& t) { return Frames(t.length); },
     [](TranInfo& t, Value* v) { t.length = Ticks(v); }},
    {&n_angle, "float", "How far the second clip is turned to the right, in degrees.",
     [](const TranInfo& t) -> Value* { return new Float(t.angle); },
     [](TranInfo& t, Value* v) { t.angle = v->as_float(); }},
    {&n_easeFrom, "float", "How slowly it leaves the first clip, from 0 to 1.",
     [](const TranInfo& t) -> Value* { return new Float(t.easeFrom); },
     [](TranInfo& t, Value* v) { t.easeFrom = v->as_float(); }},
    {&n_easeTo, "float", "How slowly it comes to the second, from 0 to 1.",
     [](const TranInfo& t) -> Value* { return new Float(t.easeTo); },
     [](TranInfo& t, Value* v) { t.easeTo = v->as_float(); }},
    {&names::note, "string", "A note.", [](const TranInfo& t) -> Value* { return new String(t.note); },
     [](TranInfo& t, Value* v) {
         // strncpy writes no closing zero when the text is too long, so the next line sets it. In
         // an array of 8, "abcdefghij" would be kept as "abcdefg".
         std::strncpy(t.note, v->as_text(), sizeof t.note - 1);
         t.note[sizeof t.note - 1] = 0;
     }},
    {&names::probability, "int", "How likely a random motion takes this way, in percent.",
     [](const TranInfo& t) -> Value* { return new Integer(t.probability); },
     [](TranInfo& t, Value* v) { t.probability = Percent(v, "probability"); }},
};

const ReferenceChapter wayHelp("A way of a transition (transition.tranInfos)",
                               [] { return Describe(Show(wayProperties)); });

}  // namespace

Value* TSTranInfo::superClassOf(Value**, int count) {
    ExpectArguments("superClassOf", 0, count);
    return &Value_class;
}

// Null when the flow or the transition is gone, and also when the index is past the end because
// ways were deleted. The size becomes an int so that both sides of the comparison are signed.
Transition* TSTranInfo::FindTransition() {
    MoFlow* flow = FindFlow();
    Transition* transition = flow ? flow->Clips().GetTransitionById(id) : nullptr;
    return transition && index < int(transition->tranInfos.size()) ? transition : nullptr;
}

TranInfo& TSTranInfo::Get() {
    // Separates a missing rig from a missing way, as FindTransition returns null for both.
    CheckRig();
    Transition* transition = FindTransition();
    if (!transition) RaiseError(text::NoSuchWay);
    return transition->tranInfos[index];
}

void TSTranInfo::sprin1(CharStream* stream) {
    if (is_deleted()) return PrintDeleted(stream, "TranInfo");
    if (!FindTransition()) {
        stream->write(LoadResourceCStr(text::NoSuchWayPrinted).Data());
        return;
    }
    // Whole-number division follows: at 160 ticks per frame, 4830 prints as 30, the remainder
    // being dropped.
    const int frame = KavGetTicksPerFrame();
    stream->format("MoFlowTranInfo : [%i, %i]", Get().sourceStart / frame, Get().destStart / frame);
}

Value* TSTranInfo::get_property(Value** args, int count) {
    const TranInfo& way = Get();
    const auto* property = FindProperty(wayProperties, args[0]);
    return property ? property->get(way) : Value::get_property(args, count);
}

Value* TSTranInfo::set_property(Value** args, int count) {
    // The setter works on a copy, so when it raises an error, as Percent does for 150, the way
    // keeps all its values.
    TranInfo changed = Get();
    PutUndo();
    const auto* property = FindProperty(wayProperties, args[1]);
    if (!property) return Value::set_property(args, count);
    property->set(changed, args[0]);
    Get() = changed;
    Transition& transition = *FindTransition();
    // Only the way in use is handed on to the transition; a change to another stays in tranInfos.
    if (index == transition.currentTranInfo) transition.InfoToTransition(index);
    transition.UpdateUI(false);
    ShowChanges();
    return args[0];
}

std::vector<ShownProperty> TSTranInfo::ListProperties() {
    Get();
    return Show(wayProperties);
}

bool TSTranInfo::IsSame(Value* other, const char* operation) {
    // Compares the ways themselves, not their controller, id and index. So two ways at different
    // places can be equal, and both must still exist.
    return Get() == Expect<TSTranInfo>(operation, other, TSTranInfoClass).Get();
}

// ---- A transition.

static std::vector<ShownProperty> TransitionProperties() {
    // The trailing `true` stands, here and in FlowProperties, at properties that set_property
    // refuses as read-only. A plain list serves here because reading and writing are coded by hand
    // below.
    return {{names::fromSnippet, "MoFlowSnippet", "The clip that it leaves."},
            {names::toSnippet, "MoFlowSnippet", "The clip that it leads to."},
            {n_active, "boolean", "Whether the active script uses it.", true},
            {n_selected, "boolean", "Whether it is selected in the graph."},
            {names::tranInfos, "array, read-only", "The ways in which it can go."}};
}
static const ReferenceChapter transitionHelp("A transition of a motion flow",
                                             [] { return Describe(TransitionProperties()); });

Transition& TSTransition::Get() {
    Transition* transition = Flow().Clips().GetTransitionById(id);
    if (!transition) RaiseDeleted();
    return *transition;
}

void TSTransition::sprin1(CharStream* stream) {
    MoFlow* flow = FindFlow();
    const Transition* transition = flow ? flow->Clips().GetTransitionById(id) : nullptr;
    if (!transition) return PrintDeleted(stream, "Transition");
    // A transition can lack a clip on either side; the missing one prints as an empty name, as in
    // `walk -> `.
    const auto nameOf = [](const Snippet* clip) { return clip ? clip->clipName.c_str() : ""; };
    stream->format("MoFlowTransition : %s -> %s", nameOf(transition->fromSnippet),
                   nameOf(transition->toSnippet));
}

Value* TSTransition::get_property(Value** args, int count) {
    const Transition& transition = Get();
    const auto clipValue = [&](const Snippet* clip) {
        return clip ? TSSnippet::intern(controller, clip->id) : static_cast<Value*>(&undefined);
    };
    if (args[0] == names::fromSnippet) return clipValue(transition.fromSnippet);
    if (args[0] == names::toSnippet) return clipValue(transition.toSnippet);
    if (args[0] == n_active) return boolean(transition.active);
    if (args[0] == n_selected) return boolean(transition.selected);
    if (args[0] != names::tranInfos) return Value::get_property(args, count);
    // Each value keeps the transition's id and the position i, nothing of the way itself. It
    // therefore stands for whatever way is at that position later on.
    auto* ways = new Array(int(transition.tranInfos.size()));
    for (int i = 0; i < int(transition.tranInfos.size()); ++i)
        ways->append(new TSTranInfo(controller, id, i));
    return ways;
}

// The arguments are the other way round than in get_property: args[0] is the value and args[1] the
// name.
Value* TSTransition::set_property(Value** args, int count) {
    Transition& transition = Get();
    PutUndo();
    Value* value = args[0];
    if (args[1] == names::fromSnippet) {
        // ExpectOwnClip raises its error before the assignment, so a refused clip leaves the
        // transition pointing where it did.
        transition.fromSnippet = &ExpectOwnClip("<tranistion>.fromSnippet", value);
    } else if (args[1] == names::toSnippet) {
        transition.toSnippet = &ExpectOwnClip("<tranistion>.toSnippet", value);
    } else if (args[1] == n_selected) {
        transition.selected = value->as_bool();
    } else if (args[1] == n_active || args[1] == names::tranInfos) {
        RaiseError(text::ReadOnly, args[1]);
    } else {
        return Value::set_property(args, count);
    }
    transition.UpdateUI(false);
    ShowChanges();
    return value;
}

std::vector<ShownProperty> TSTransition::ListProperties() {
    Get();
    return TransitionProperties();
}

Value* TSTransition::addTranInfo(Value**, int count) {
    ExpectArguments("addTranInfo", 0, count);
    Transition& transition = Get();
    PutUndo();
    return new TSTranInfo(controller, id, transition.NewTranInfo());
}

// The only function here whose numbers begin with 0.
Value* TSTransition::deleteTranInfo(Value** args, int count) {
    ExpectArguments("deleteTranInfo", 1, count);
    Transition& transition = Get();
    PutUndo();
    const int index = args[0]->as_int();
    // Checked by hand because Position would take 1 off: with three ways, 0 to 2 pass here.
    if (index < 0 || index >= int(transition.tranInfos.size())) RaiseError(text::IndexOutOfRange, args[0]);
    Flow().DeleteTranInfo(transition, index);
    // Asks for the way before the deleted one: 2 gives 1, and 0 stays 0, as there is no position
    // -1.
    transition.ShiftTranInfo(index > 0 ? index - 1 : 0, 0);
    transition.UpdateUI(false);
    ShowChanges();
    return &ok;
}

// ---- A clip.

namespace {

// A setter gets the clip itself, not a copy, so one that can fail has to check before it stores. A
// row with neither getter nor setter is answered by get_property and refused by set_property.
constexpr Property<Snippet> clipProperties[] = {
    {&n_start, "int", "The first frame that plays.", [](const Snippet& c) { return Frames(c.start); },
     [](Snippet& c, Value* v) { c.start = Ticks(v); }},
    {&names::end, "int", "The last frame that plays.", [](const Snippet& c) { return Frames(c.end); },
     [](Snippet& c, Value* v) { c.end = Ticks(v); }},
    {&names::clipName, "string", "Its name.",
     [](const Snippet& c) -> Value* { return new String(c.clipName.c_str()); },
     [](Snippet& c, Value* v) {
         // A longer name is cut, not refused: with a limit of 4, "walking" would become "walk".
         // strnlen also stops looking at the limit.
         const char* name = v->as_text();
         c.clipName.assign(name, strnlen(name, kMaxClipNameLength));
     }},
    {&names::fileName, "string", "Its motion file.",
     [](const Snippet& c) -> Value* { return new String(c.fileName.FileName()); },
     [](Snippet& c, Value* v) { c.fileName = IAssetManager::Get().AssetFor(v->as_file_name()); }},
    {&n_pos, "point2", "Its place in the graph, in pixels.",
     [](const Snippet& c) -> Value* { return new Point2Value(Point2(float(c.posX), float(c.posY))); },
     [](Snippet& c, Value* v) {
         const Point2 place = v->as_point2();
         // The fraction is dropped towards zero before the test, so -0.5 becomes 0 and passes,
         // while -1 is refused. Both coordinates are tested before either is stored.
         const int x = int(place.x), y = int(place.y);
         if (x < 0 || y < 0) throw RuntimeError("<mfsnippet>.pos cannot have -ve coordinate values");
         c.SetPos(x, y);
     }},
    {&n_active, "boolean", "Whether it is loaded and can play.",
     [](const Snippet& c) { return boolean(c.active); },
     [](Snippet& c, Value* v) { c.active = v->as_bool(); }},
    {&names::transitions, "array, read-only", "The transitions that leave it.", nullptr, nullptr},
    {&names::randomStartProbability, "int", "How likely a random motion begins with it, in percent.",
     [](const Snippet& c) -> Value* { return new Integer(c.randomStartProbability); },
     [](Snippet& c, Value* v) { c.randomStartProbability = Percent(v, "randomStartProbability"); }},
};

const ReferenceChapter clipHelp("A clip of a motion flow", [] { return Describe(Show(clipProperties)); });

}  // namespace

Value* TSSnippet::intern(Control* controller, int id) {
    return Intern<TSSnippet>(TSSnippetClass, controller, id);
}

Snippet& TSSnippet::Get() {
    Snippet* clip = Flow().Clips().GetSnippetById(id);
    if (!clip) RaiseDeleted();
    return *clip;
}

void TSSnippet::sprin1(CharStream* stream) {
    MoFlow* flow = FindFlow();
    const Snippet* clip = flow ? flow->Clips().GetSnippetById(id) : nullptr;
    if (!clip) return PrintDeleted(stream, "Snippet");
    stream->format("MoFlowSnippet : #%s", clip->clipName.c_str());
}

Value* TSSnippet::get_property(Value** args, int count) {
    const Snippet& clip = Get();
    const auto* property = FindProperty(clipProperties, args[0]);
    if (!property) return Value::get_property(args, count);
    // `transitions` is the one row without a getter, so no name is tested below; a second such row
    // would need that, as in TSScript::get_property.
    if (property->get) return property->get(clip);
    // The array follows the clip's own order, so a place in it, counted from 1, is what
    // deleteTransition takes. It is built for this one reading and does not follow later changes.
    auto* transitions = new Array(int(clip.transitions.size()));
    for (const auto& transition : clip.transitions)
        transitions->append(new TSTransition(controller, transition->id));
    return transitions;
}

Value* TSSnippet::set_property(Value** args, int count) {
    Snippet& clip = Get();
    PutUndo();
    const auto* property = FindProperty(clipProperties, args[1]);
    if (!property) return Value::set_property(args, count);
    if (!property->set) RaiseError(text::ReadOnly, args[1]);
    property->set(clip, args[0]);
    clip.UpdateUI();
    ShowChanges();
    return args[0];
}

std::vector<ShownProperty> TSSnippet::ListProperties() {
    Get();
    return Show(clipProperties);
}

Value* TSSnippet::addTransition(Value** args, int count) {
    ExpectArguments("addTransition", 2, count);
    Snippet& clip = Get();
    PutUndo();
    Snippet& destination = ExpectOwnClip("addTransition", args[0]);
    clip.AddTransition(&destination, args[1]->as_bool());
    UpdateMotionFlowGraph();
    return new TSTransition(controller, clip.GetTransitionTo(&destination)->id);
}

Value* TSSnippet::deleteTransition(Value** args, int count) {
    ExpectArguments("deleteTransition", 1, count);
    Snippet& clip = Get();
    PutUndo();
    clip.DeleteTransition(Position(args[0], int(clip.transitions.size())));
    ShowChanges();
    return &ok;
}

Value* TSSnippet::deleteTransitionsTo(Value** args, int count) {
    ExpectArguments("deleteTransitionsTo", 1, count);
    Snippet& clip = Get();
    PutUndo();
    clip.DeleteTransitionsTo(&Expect<TSSnippet>("deleteTransitionsTo", args[0], TSSnippetClass).Get());
    ShowChanges();
    return &ok;
}

// ---- A script.

namespace {

// The start is a time value and is stored as it comes, with no conversion through Ticks as for
// clips. Two rows lack a getter; get_property tells them apart by name.
constexpr Property<Script> scriptProperties[] = {
    {&names::startFrame, "timevalue", "When the script begins.",
     [](const Script& s) { return TSTime::intern(s.startFrame); },
     [](Script& s, Value* v) { s.startFrame = v->as_time(); }},
    {&names::snippets, "array, read-only", "The clips in their order.", nullptr, nullptr},
    {&n_name, "string", "Its name.", [](const Script& s) -> Value* { return new String(s.name.c_str()); },
     [](Script& s, Value* v) {
         const char* name = v->as_text();
         s.name.assign(name, strnlen(name, kMaxScriptNameLength));
     }},
    {&names::startPos, "point3", "Where the rig begins.",
     [](const Script& s) -> Value* { return new Point3Value(s.startPos); },
     [](Script& s, Value* v) { s.startPos = v->as_point3(); }},
    {&names::startRot, "float", "Which way it faces then, in degrees.",
     [](const Script& s) -> Value* { return new Float(s.startRot); },
     [](Script& s, Value* v) { s.startRot = v->as_float(); }},
    {&names::tranIndices, "array, read-only",
     "For each clip, the number of the way that the transition from it takes.", nullptr, nullptr},
};

const ReferenceChapter scriptHelp("A script of a motion flow",
                                  [] { return Describe(Show(scriptProperties)); });

}  // namespace

Script& TSScript::Get() {
    // Scripts are searched by id, one after another. RaiseDeleted ends in a throw, which is why no
    // return follows it.
    for (const auto& script : Flow().scripts)
        if (script->id == id) return *script;
    RaiseDeleted();
}

void TSScript::sprin1(CharStream* stream) {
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
    // Both list properties have one entry for each item, so the same place in `snippets` and
    // `tranIndices` concerns the same item. An item without a clip shows as undefined, which keeps
    // the places in step.
    auto* list = new Array(int(script.items.size()));
    for (const ScriptItem& item : script.items) {
        Value* shown = &undefined;
        if (args[0] == names::tranIndices) {
            // Counted from 1 for scripts, so a tranIndex of 0 shows as 1. This differs from
            // deleteTranInfo, which takes the same way as 0.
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

void TSScript::Finish() {
    // Adding, inserting and deleting an item all end here. ActivateTransitions runs first, so that
    // the dialogs and the graph are refreshed after it and show its result.
    Flow().ActivateTransitions();
    Flow().RefreshDialogs();
    ShowChanges();
}

Value* TSScript::Inserted(int position) {
    // The id is taken before Finish, so the returned value does not depend on what that does to
    // the items.
    const int clip = Get().items[position].snippet->id;
    Finish();
    return new TSSnippet(controller, clip);
}

Value* TSScript::addSnippet(Value** args, int count) {
    ExpectArguments("addSnippet", 1, count);
    Script& script = Get();
    // Checked before PutUndo, so a refused clip leaves no undo record.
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
    // One less than the number of items is the limit: with four items, 1 to 3 pass and become 0 to
    // 2, and 4 raises an error. With one item or none, nothing passes.
    return Inserted(script.InsertSnippet(Position(args[1], int(script.items.size()) - 1), &clip));
}

Value* TSScript::deleteSnippet(Value** args, int count) {
    ExpectArguments("deleteSnippet", 1, count);
    Script& script = Get();
    PutUndo();
    int position = 0;
    // Takes a clip or a position. For a clip that occurs more than once, as in A B A, only the
    // first place is deleted: A gives position 0.
    if (args[0]->class_tag == &TSSnippetClass) {
        // Get returns the flow's own object, so the loop can compare addresses. Reaching the end
        // of the items means that the script does not play this clip.
        const Snippet& clip = static_cast<TSSnippet*>(args[0])->Get();
        while (position < int(script.items.size()) && script.items[position].snippet != &clip) ++position;
        if (position == int(script.items.size())) RaiseError(text::IndexOutOfRange, args[0]);
    } else {
        position = Position(args[0], int(script.items.size()));
    }
    script.DeleteSnippet(position);
    Finish();
    return &ok;
}

// ---- The flow.

static std::vector<ShownProperty> FlowProperties() {
    return {{names::activeScript, "mfscript", "The script that plays in `motionMode`."},
            {names::scripts, "array, read-only", "All scripts."},
            {names::selSnippets, "bitArray", "The numbers of the clips that are selected in the graph."},
            {names::snippets, "array, read-only", "All clips."},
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
    if (is_deleted()) return PrintDeleted(stream, "MoFlow");
    CStr name;
    controller->GetClassName(name);
    stream->format("#%s MotionFlow", name.Data());
}

std::vector<ShownProperty> TSMoFlow::ListProperties() {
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
        // Gives one bit to each clip, whatever the script sent: with five clips, a selection of 2
        // or of 90 bits ends up 5 long.
        selection.Resize(flow.NumSnippets(), true);
        flow.SetSelSnippets(selection);
    } else if (name == names::scripts || name == names::snippets || name == names::startFrame ||
               name == names::endFrame) {
        RaiseError(text::ReadOnly, name);
    } else {
        return Value::set_property(args, count);
    }
    UpdateMotionFlowGraph();
    return value;
}

Value* TSMoFlow::loadMoFlowFile(Value** args, int count) {
    const int positional = positional_count(args, count);
    // positional_count leaves the keywords out. The numbers in the error include the flow itself:
    // with no file name it reports 1 where 2 are needed.
    if (positional != 1) throw ArgCountError("loadMoFlowFile", 2, positional + 1);
    MoFlow& flow = Flow();
    Value* quiet = _get_key_arg(args, count, n_quiet);
    // Left out, `quiet` counts as true. It is filled in before the class test, so that test sees a
    // boolean in this case too.
    if (quiet == &unsupplied) quiet = &true_value;
    if (quiet->class_tag != &Boolean_class) throw TypeError("loadMoFlowFile quiet:", quiet, &Boolean_class);
    const bool isLoaded = flow.LoadMoFlowFile(args[0]->as_text(), quiet == &true_value, 1, kAskUser) != 0;
    UpdateMotionFlowGraph();
    return FileAnswer(isLoaded, args[0]);
}

Value* TSMoFlow::save(Value** args, int count) {
    ExpectArguments("saveMoFlowFile", 1, count);
    return FileAnswer(Flow().SaveMoFlowFile(args[0]->as_text()), args[0]);
}

Value* TSMoFlow::loadSnippetFiles(Value**, int count) {
    ExpectArguments("loadSnippetFiles", 0, count);
    // The flow is asked directly, since PutUndo of this class passes 0 for the first argument.
    Flow().PutUndo(1, 0);  // with the motions that the clips had
    Flow().LoadSnippetFiles(true, 1, true);
    UpdateMotionFlowGraph();
    return &ok;
}

Value* TSMoFlow::addScript(Value** args, int count) {
    ExpectArguments("addScript", 1, count);
    MoFlow& flow = Flow();
    const int index = flow.AddScript(args[0]->as_text(), 0);
    flow.RefreshDialogs();
    // AddScript returns an index, which can shift as scripts are deleted; the value keeps the
    // script's id instead.
    return new TSScript(controller, flow.GetScript(index)->id);
}

Value* TSMoFlow::deleteScript(Value** args, int count) {
    ExpectArguments("deleteScript", 1, count);
    MoFlow& flow = Flow();
    if (args[0]->class_tag == &TSScriptClass) {
        Script& script = static_cast<TSScript*>(args[0])->Get();
        if (flow.GetScriptIndex(&script) < 0) RaiseError(text::IndexOutOfRange, args[0]);
        flow.RemoveScript(&script);
    } else {
        flow.DeleteScript(Position(args[0], flow.NumScripts()));
    }
    flow.RefreshDialogs();
    return &ok;
}

Value* TSMoFlow::getScriptIndex(Value** args, int count) {
    ExpectArguments("getScriptIndex", 1, count);
    Script& script = Expect<TSScript>("getScriptIndex <mfscript>", args[0], TSScriptClass).Get();
    // One is added to match the positions that deleteScript takes, so the first script gives 1. An
    // index of -1 comes out as 0, which is no position.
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
    Flow().ComputeAnimation(BooleanKeyword(args, count, n_redraw, true),
                            BooleanKeyword(args, count, names::incGlobals, false));
    return &ok;
}

Value* TSMoFlow::newSnippet(Value** args, int count) {
    const int positional = positional_count(args, count);
    if (positional != 2) throw ArgCountError("newSnippet", 3, positional + 1);
    MoFlow& flow = Flow();
    const Point2 place = args[1]->as_point2();
    // The place is cut to whole pixels: (10.9, 20.2) becomes 10 and 20. Loading and redrawing take
    // place unless their keywords say otherwise.
    const Snippet* clip = flow.NewSnippet(args[0]->as_file_name(), int(place.x), int(place.y),
                                          BooleanKeyword(args, count, n_load, true),
                                          BooleanKeyword(args, count, n_redraw, true));
    return new TSSnippet(controller, clip->id);
}

// The scripts that play the clip go with it.
Value* TSMoFlow::deleteSnippet(Value** args, int count) {
    ExpectArguments("deleteSnippet", 1, count);
    MoFlow& flow = Flow();
    PutUndo();
    // Both forms end in a clip of this flow: a value is checked by ExpectOwnClip, and a position
    // is limited by the number of clips.
    Snippet* clip = args[0]->class_tag == &TSSnippetClass
                        ? &ExpectOwnClip("deleteSnippet", args[0])
                        : flow.GetSnippet(Position(args[0], flow.NumSnippets()));
    // Goes backwards because deleting a script moves the later ones down: counting up, after
    // deleting 1 the former 2 would be at 1 and be skipped. The scripts go before the clip, as
    // IncludesSnippet still needs it and their items point to it.
    for (int i = flow.NumScripts() - 1; i >= 0; --i)
        if (flow.GetScript(i)->IncludesSnippet(clip)) flow.DeleteScript(i);
    flow.DeleteSnippet(clip);
    flow.RefreshDialogs();
    ShowChanges();
    return &ok;
}

}  // namespace kavel
