// Script values of a motion flow's clips, and of the transitions between them.
#include "kavel/script/clips/motion_flow_values.h"

#include <algorithm>
#include <cstring>

#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/script/number_property.h"
#include "kavel/script/resources.h"
#include "kavel/script/script_arguments.h"
#include "kavel/script/script_errors.h"
#include "kavel/script/script_names.h"
#include "kavel/script/value_properties.h"
#include "platform/host/core/scene_time.h"

namespace kavel {
namespace {

// Both ends are allowed: 0 and 100 pass, -1 and 101 raise an error that names the property.
// Callers assign only the result, so a refused number changes nothing.
int Percent(Value* value, const char* name) {
    const int percent = value->as_int();
    if (percent < 0 || percent > 100) RaiseOutOfRange(name, "0", "100");
    return percent;
}

// The bounds go in as text, and both 0 and 1 belong to the range.
float Ease(Value* value, const char* name) {
    const float ease = value->as_float();
    ExpectInRange(name, ease, "0", "1");
    return ease;
}

}  // namespace

// ---- One way in which a transition can go.

namespace {

// get_property and set_property find these by name. The setters work on a copy of the way, so they
// may write before they check. Times are held in ticks and reach scripts as frames, through Frames
// and FrameArgument.
constexpr Property<TranInfo> wayProperties[] = {
    {&names::sourceStart, "int", "Frame of the first clip at which the transition begins.",
     [](const TranInfo& t) { return Frames(t.sourceStart); },
     [](TranInfo& t, Value* v) { t.sourceStart = FrameArgument(v); }},
    {&names::destStart, "int", "Frame of the second clip at which it begins.",
     [](const TranInfo& t) { return Frames(t.destStart); },
     [](TranInfo& t, Value* v) { t.destStart = FrameArgument(v); }},
    {&names::sourceState, "boolean", "Whether the first clip goes on moving meanwhile, else it stands.",
     [](const TranInfo& t) { return boolean(t.sourceState); },
     [](TranInfo& t, Value* v) { t.sourceState = v->as_bool(); }},
    {&names::destState, "boolean", "The same for the second clip.",
     [](const TranInfo& t) { return boolean(t.destState); },
     [](TranInfo& t, Value* v) { t.destState = v->as_bool(); }},
    {&n_length, "int", "Its length in frames.", [](const TranInfo& t) { return Frames(t.length); },
     [](TranInfo& t, Value* v) {
         // Written first and checked afterwards, which is fine only because t is a copy: a length
         // of -5 raises an error before set_property stores the copy. The null limit means that
         // there is no upper one.
         t.length = FrameArgument(v);
         ExpectInRange("length", t.length, "0", nullptr);
     }},
    {&n_angle, "float", "How far the second clip is turned to the right, in degrees.",
     [](const TranInfo& t) -> Value* { return new Float(t.angle); },
     [](TranInfo& t, Value* v) { t.angle = v->as_float(); }},
    {&n_easeFrom, "float", "How slowly it leaves the first clip, from 0 to 1.",
     [](const TranInfo& t) -> Value* { return new Float(t.easeFrom); },
     [](TranInfo& t, Value* v) { t.easeFrom = Ease(v, "easeFrom"); }},
    {&n_easeTo, "float", "How slowly it comes to the second, from 0 to 1.",
     [](const TranInfo& t) -> Value* { return new Float(t.easeTo); },
     [](TranInfo& t, Value* v) { t.easeTo = Ease(v, "easeTo"); }},
    {&names::note, "string", "A note.", [](const TranInfo& t) -> Value* { return new String(t.note); },
     [](TranInfo& t, Value* v) {
         // strncpy writes no final zero when the text fills the space, so the last byte is set by
         // hand. A longer note is cut to one character less than the array holds.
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

// Null in three cases: the flow is gone, the transition is gone, or it has too few ways for this
// index. With 2 ways, an index of 2 gives null. sprin1 can therefore call it without risking an
// error.
Transition* TSTranInfo::FindTransition() {
    MoFlow* flow = FindFlow();
    Transition* transition = flow ? flow->Clips().GetTransitionById(id) : nullptr;
    return transition && index < int(transition->tranInfos.size()) ? transition : nullptr;
}

// Returns a reference into the transition's list of ways, so fetch it anew after ways were added
// or deleted. A way has no id of its own: the value knows the transition's id and a position, and
// stands for whatever way is at that position now.
TranInfo& TSTranInfo::Get() {
    CheckRig();
    Transition* transition = FindTransition();
    if (!transition) RaiseError(text::NoSuchWay);
    return transition->tranInfos[index];
}

void TSTranInfo::sprin1(CharStream* stream) {
    if (is_deleted()) return PrintDeleted(stream, "TranInfo");
    // The rig is still there, but the way isn't, so a text of its own is written. After this test
    // Get can't fail for want of the way.
    if (!FindTransition()) {
        stream->write(LoadResourceCStr(text::NoSuchWayPrinted).Data());
        return;
    }
    // Scripts count in frames and the record in ticks: with 160 ticks to a frame, a start of 1600
    // prints as 10.
    const int frame = GetTicksPerFrame();
    stream->format("MoFlowTranInfo : [%i, %i]", Get().sourceStart / frame, Get().destStart / frame);
}

Value* TSTranInfo::get_property(Value** args, int count) {
    const TranInfo& way = Get();
    const auto* property = FindProperty(wayProperties, args[0]);
    return property ? property->get(way) : Value::get_property(args, count);
}

// Changes a copy, stores it only once the setter has accepted the value, then brings the
// transition and the display up to date. args[0] is the value, args[1] the name.
Value* TSTranInfo::set_property(Value** args, int count) {
    // A copy, not a reference: a setter that raises an error leaves the way in the flow as it was.
    TranInfo changed = Get();
    // Must precede the first change, so that undo can bring back the old state.
    PutUndo();
    const auto* property = FindProperty(wayProperties, args[1]);
    if (!property) return Value::set_property(args, count);
    property->set(changed, args[0]);
    Get() = changed;
    Transition& transition = *FindTransition();
    // The transition has the settings of its current way in use as well, so a change to that way
    // is passed on to it. Other ways are only stored: with currentTranInfo at 0, a change to way 1
    // skips this.
    if (index == transition.currentTranInfo) transition.InfoToTransition(index);
    transition.UpdateUI(false);
    ShowChanges();
    return args[0];
}

std::vector<ShownProperty> TSTranInfo::ListProperties() {
    // Called only for its check, so that a value whose way is gone raises an error instead of
    // listing properties.
    Get();
    return Show(wayProperties);
}

// Compares contents, not identity: two different ways with equal settings count as the same.
// Either value raises an error if its way is gone.
bool TSTranInfo::IsSame(Value* other, const char* operation) {
    return Get() == Expect<TSTranInfo>(operation, other, TSTranInfoClass).Get();
}

// ---- A transition.

static std::vector<ShownProperty> TransitionProperties() {
    // This list only describes. get_property and set_property below compare the names themselves,
    // so a new property needs a change in all three places.
    return {{names::fromSnippet, "MoFlowSnippet", "The clip that it leaves."},
            {names::toSnippet, "MoFlowSnippet", "The clip that it leads to."},
            {n_active, "boolean", "Whether the active script uses it.", true},
            {n_selected, "boolean", "Whether it is selected in the graph."},
            {names::tranInfos, "array, read-only", "The ways in which it can go."}};
}
static const ReferenceChapter transitionHelp("A transition of a motion flow",
                                             [] { return Describe(TransitionProperties()); });

// Looks the transition up by id at each call and raises an error once it is deleted. sprin1
// repeats the search without Get, because it has to print a text in that case.
Transition& TSTransition::Get() {
    Transition* transition = Flow().Clips().GetTransitionById(id);
    if (!transition) RaiseDeleted();
    return *transition;
}

void TSTransition::sprin1(CharStream* stream) {
    MoFlow* flow = FindFlow();
    const Transition* transition = flow ? flow->Clips().GetTransitionById(id) : nullptr;
    if (!transition) return PrintDeleted(stream, "Transition");
    // Either clip may be null, and then its name prints as nothing.
    const auto nameOf = [](const Snippet* clip) { return clip ? clip->clipName.c_str() : ""; };
    stream->format("MoFlowTransition : %s -> %s", nameOf(transition->fromSnippet),
                   nameOf(transition->toSnippet));
}

Value* TSTransition::get_property(Value** args, int count) {
    const Transition& transition = Get();
    // A missing clip reads as undefined, so scripts can test for it. The cast gives both branches
    // of the conditional the same type.
    const auto clipValue = [&](const Snippet* clip) {
        return clip ? TSSnippet::intern(controller, clip->id) : static_cast<Value*>(&undefined);
    };
    if (args[0] == names::fromSnippet) return clipValue(transition.fromSnippet);
    if (args[0] == names::toSnippet) return clipValue(transition.toSnippet);
    if (args[0] == n_active) return boolean(transition.active);
    if (args[0] == n_selected) return boolean(transition.selected);
    if (args[0] != names::tranInfos) return Value::get_property(args, count);
    // The array is made anew at each reading and holds positions, not copies of the ways. Adding
    // to it or removing from it doesn't change the transition; addTranInfo and deleteTranInfo do
    // that.
    auto* ways = new Array(int(transition.tranInfos.size()));
    for (int i = 0; i < int(transition.tranInfos.size()); ++i)
        ways->append(new TSTranInfo(controller, id, i));
    return ways;
}

// Each branch either changes one member and goes on to the update at the end, or leaves the
// function. Names that exist but can't be set raise ReadOnly, while unknown names go to the base
// class.
Value* TSTransition::set_property(Value** args, int count) {
    Transition& transition = Get();
    PutUndo();
    Value* value = args[0];
    if (args[1] == names::fromSnippet) {
        // ExpectOwnClip returns a reference, so the pointer stored is to the clip itself and not
        // to the script's value.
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
    // NewTranInfo returns the position of the new way, which is all that the value needs besides
    // the transition's id.
    return new TSTranInfo(controller, id, transition.NewTranInfo());
}

// The only function here whose numbers begin with 0.
Value* TSTransition::deleteTranInfo(Value** args, int count) {
    ExpectArguments("deleteTranInfo", 1, count);
    Transition& transition = Get();
    PutUndo();
    const int index = args[0]->as_int();
    // Since numbers begin with 0 here, a transition with 3 ways accepts 0 to 2.
    if (index < 0 || index >= int(transition.tranInfos.size())) RaiseError(text::IndexOutOfRange, args[0]);
    Flow().DeleteTranInfo(transition, index);
    // Counted after the deletion, so it is the last position that still exists: with 3 ways
    // before, it is 1.
    const int last = int(transition.tranInfos.size()) - 1;
    // Makes a neighbour the current way. Deleting way 2 selects way 1. Deleting way 0 keeps the
    // current number if that still exists; with currentTranInfo at 2 and last at 1, min gives 1.
    transition.ShiftTranInfo(index > 0 ? index - 1 : std::min(transition.currentTranInfo, last), 0);
    transition.UpdateUI(false);
    ShowChanges();
    return &ok;
}

// ---- A clip.

namespace {

// Nothing plays beyond its motion, nor would it come back from a file.
int TimeInClip(const Snippet& clip, Value* value) {
    // The limits come from the motion, so only a loaded clip has them: with a motion from frame 0
    // to 100, 120 becomes 100. A clip that isn't loaded takes the time as given.
    const int time = FrameArgument(value);
    return clip.loaded ? std::clamp(time, GetMotionStartTime(*clip.motion), GetMotionEndTime(*clip.motion))
                       : time;
}

// Unlike the setters of a way, these write to the clip itself, so a check has to come before the
// first write. An entry without a getter is answered by get_property, and one without a setter is
// refused by set_property.
constexpr Property<Snippet> clipProperties[] = {
    {&n_start, "int", "The first frame that plays. Transitions that lead into the clip stay where they are.",
     [](const Snippet& c) { return Frames(c.start); },
     [](Snippet& c, Value* v) {
         c.start = TimeInClip(c, v);
         // With start at 50 and end at 40, end moves to 50, so that a loaded clip never ends
         // before it begins.
         if (c.loaded) c.end = std::max(c.end, c.start);  // one end takes the other along
     }},
    {&names::end, "int", "The last frame that plays. Transitions that leave the clip stay where they are.",
     [](const Snippet& c) { return Frames(c.end); },
     [](Snippet& c, Value* v) {
         // The mirror of start: with end set to 20 and start at 30, start moves to 20.
         c.end = TimeInClip(c, v);
         if (c.loaded) c.start = std::min(c.start, c.end);
     }},
    {&names::clipName, "string", "Its name.",
     [](const Snippet& c) -> Value* { return new String(c.clipName.c_str()); },
     [](Snippet& c, Value* v) {
         const char* name = v->as_text();
         // strnlen stops at the limit, so a longer name is cut to kMaxClipNameLength characters.
         c.clipName.assign(name, strnlen(name, kMaxClipNameLength));
     }},
    {&names::fileName, "string", "Its motion file. `loadSnippetFiles` reads another one.",
     [](const Snippet& c) -> Value* { return new String(c.fileName.FileName()); },
     [](Snippet& c, Value* v) { c.fileName = IAssetManager::Get().AssetFor(v->as_file_name()); }},
    {&n_pos, "point2", "Its place in the graph, in pixels.",
     [](const Snippet& c) -> Value* { return new Point2Value(Point2(float(c.posX), float(c.posY))); },
     [](Snippet& c, Value* v) {
         const Point2 place = v->as_point2();
         // The fraction is dropped before the test, so 12.9 becomes 12, and -0.5 becomes 0 and
         // passes, while -1 raises the error. SetPos comes last, so a refused place leaves the
         // clip where it was.
         const int x = int(place.x), y = int(place.y);
         if (x < 0 || y < 0) throw RuntimeError("<mfsnippet>.pos cannot have -ve coordinate values");
         c.SetPos(x, y);
     }},
    {&n_active, "boolean", "Whether it plays.", [](const Snippet& c) { return boolean(c.active); },
     [](Snippet& c, Value* v) { c.active = v->as_bool(); }},
    {&names::transitions, "array, read-only", "The transitions that leave it.", nullptr, nullptr},
    {&names::randomStartProbability, "int",
     "How likely a random motion begins with it, in percent, if the graph marks it as a start.",
     [](const Snippet& c) -> Value* { return new Integer(c.randomStartProbability); },
     [](Snippet& c, Value* v) { c.randomStartProbability = Percent(v, "randomStartProbability"); }},
};

const ReferenceChapter clipHelp("A clip of a motion flow", [] { return Describe(Show(clipProperties)); });

}  // namespace

Value* TSSnippet::intern(Control* controller, int id) {
    return Intern<TSSnippet>(TSSnippetClass, controller, id);
}

// Searches the flow's clips by id at each call, so a deleted clip raises an error instead of
// leaving a dangling reference. sprin1 does its own search, as it prints a text for that case.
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
    // Only transitions has no getter in the table, because its values need the controller, which
    // the table's functions don't get. They are built below from the ids of the transitions.
    if (property->get) return property->get(clip);
    auto* transitions = new Array(int(clip.transitions.size()));
    for (const auto& transition : clip.transitions)
        transitions->append(new TSTransition(controller, transition->id));
    return transitions;
}

Value* TSSnippet::set_property(Value** args, int count) {
    Snippet& clip = Get();
    // Checked here because the setter in the table sees only the clip, not the others of the flow.
    // An empty name is refused with the same error as one in use, and this happens before PutUndo,
    // so a refused name records no undo.
    if (args[1] == names::clipName) {  // scripts of the flow are saved with the names of their clips
        const char* name = args[0]->as_text();
        if (!*name || !Flow().Clips().IsClipNameFree(clip, name)) RaiseError(text::ClipNameTaken, args[0]);
    }
    PutUndo();
    const auto* property = FindProperty(clipProperties, args[1]);
    if (!property) return Value::set_property(args, count);
    // Of the table's entries this concerns transitions alone; they change through addTransition
    // and the two functions that delete.
    if (!property->set) RaiseError(text::ReadOnly, args[1]);
    property->set(clip, args[0]);
    clip.UpdateUI();
    ShowChanges();
    return args[0];
}

std::vector<ShownProperty> TSSnippet::ListProperties() {
    // Serves only to raise an error for a deleted clip before the list is given.
    Get();
    return Show(clipProperties);
}

namespace {

// Before it is deleted: another one between its clips has ways of its own.
void ForgetWays(MoFlow& flow, const Transition& transition) {
    // Goes through the scripts of all flows that Sharers names, not just this one. Each item whose
    // transition to the next is the given one has its choice of way set back to 0, the first.
    // Transitions are compared by address, so this has to run while the transition still exists.
    for (const MoFlow* sharer : flow.Sharers())
        for (const auto& script : sharer->scripts)
            for (int i = 0; i < int(script->items.size()); ++i)
                if (script->GetTransitionFrom(i) == &transition) script->items[i].tranIndex = 0;
}

}  // namespace

Value* TSSnippet::addTransition(Value** args, int count) {
    ExpectArguments("addTransition", 2, count);
    Snippet& clip = Get();
    PutUndo();
    Snippet& destination = ExpectOwnClip("addTransition", args[0]);
    clip.AddTransition(&destination, args[1]->as_bool());
    ShowChanges();
    // The new transition is looked up by its destination, and the value gets its id, by which
    // TSTransition finds it later.
    return new TSTransition(controller, clip.GetTransitionTo(&destination)->id);
}

Value* TSSnippet::deleteTransition(Value** args, int count) {
    ExpectArguments("deleteTransition", 1, count);
    Snippet& clip = Get();
    PutUndo();
    // Position makes an index that counts from 0 out of the script's number and is given the size
    // as its limit. The index is used for the list without another test.
    const int index = Position(args[0], int(clip.transitions.size()));
    // Must come before DeleteTransition, which leaves no transition to compare the scripts' items
    // with.
    ForgetWays(Flow(), *clip.transitions[index]);
    clip.DeleteTransition(index);
    ShowChanges();
    return &ok;
}

Value* TSSnippet::deleteTransitionsTo(Value** args, int count) {
    ExpectArguments("deleteTransitionsTo", 1, count);
    Snippet& clip = Get();
    PutUndo();
    const Snippet& destination = Expect<TSSnippet>("deleteTransitionsTo", args[0], TSSnippetClass).Get();
    // GetTransitionTo gives null if no transition leads there, and then no script has a way to
    // forget. The deletion below is still called, and the answer is ok in either case.
    if (const Transition* transition = clip.GetTransitionTo(&destination)) ForgetWays(Flow(), *transition);
    clip.DeleteTransitionsTo(&destination);
    ShowChanges();
    return &ok;
}

}  // namespace kavel
