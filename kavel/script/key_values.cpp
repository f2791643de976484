/*
 * Lets scripts read and change single keys of a rig's body parts and footsteps. A property access
 * reads the key into a local record, looks the name up in a table of getters and setters, and
 * converts between script values and fields. A setter changes only that record, and the track is
 * touched when the record is written back, so an error before that leaves the key as it was.
 * Dependents are told after a write. The same tables supply the reference chapters and the
 * property lists, so a new row shows up in all of these.
 */
#include "kavel/script/key_values.h"

#include <algorithm>

#include "kavel/engine/keys/part_ids.h"
#include "kavel/footsteps/footprint_control.h"
#include "kavel/footsteps/footstep_commands.h"
#include "kavel/plugin/controllers/rig_key_record.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "kavel/script/key_time_edit.h"
#include "kavel/script/number_property.h"
#include "kavel/script/resources.h"
#include "kavel/script/script_errors.h"
#include "kavel/script/script_names.h"
#include "kavel/script/script_rig.h"
#include "kavel/script/value_properties.h"
#include "kavel/ui/panel_refresh.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/script/parser.h"
#include "platform/host/script/script_thread.h"

namespace kavel {

ValueMetaClass TSKavelKeyClass("KavelKey");
ValueMetaClass TSKavelFSKeyClass("KavelFSKey");

// ---- What both kinds share.

KeyValue::KeyValue(ValueMetaClass& c, Control* controller, int key)
    : RigValue(c, controller), controller(controller), key(key) {}

// Fills the caller's record and hands back the interface, so that a setter can write through the
// same one. `ReadKey` gets a pointer to the base type only: the caller must pass the record type
// that fits this track, `RigKeyRecord` for body parts and `FootstepKey` for footsteps.
IKeyControl& KeyValue::Read(KeyRecord& record) {
    CheckRig();
    auto* keys = static_cast<IKeyControl*>(controller->GetInterface(INTERFACE_KEYS));
    if (!keys) RaiseError(text::NoKeys, TAVOControl::intern(controller));
    // Indices start at 0: in a track of 5 keys, 4 is the last that passes and 5 raises the error.
    if (key >= keys->CountKeys()) RaiseError(text::KeyGone, TAVOControl::intern(controller));
    keys->ReadKey(key, &record);
    return *keys;
}

// Checks the class itself instead of converting, so a number or `undefined` is an error here.
// After that the comparison with the one true value is enough. It does not look whether the key
// exists; both callers have done `Read` before.
void KeyValue::Select(Value* value) {
    if (value->class_tag != &Boolean_class) throw TypeError("<key>.selected", value, &Boolean_class);
    controller->SelectKey(key, value == &true_value);
}

// A value whose rig is deleted can still be printed: the test comes before the controller is used,
// and a fixed text is written instead of an error.
void KeyValue::sprin1(CharStream* stream) {
    if (is_deleted()) {
        stream->write(LoadResourceCStr(text::DeletedKey).Data());
        return;
    }
    CStr name;
    controller->GetClassName(name);
    // Shows the key's number from 1 and its time in frames. With 160 ticks in a frame, index 0 at
    // 880 ticks is printed as `key(1 @ 5.5f)`; without the cast the division would drop the half
    // frame.
    stream->format("#%s key(%d @ %gf)", name.Data(), key + 1,
                   static_cast<double>(controller->GetKeyTime(key)) / GetTicksPerFrame());
}

// Call it after the write, not before, as dependents may ask for the new value at once. The
// interval is all time, since moving or changing one key also alters the motion between it and its
// neighbours.
static void TellChange(Control& controller) {
    controller.NotifyDependents(Interval::AllTime(), PART_ALL, MESSAGE_CHANGED);
}

// ---- Keys of body parts.

namespace {

// Which keys have a property.
enum KeyKind { AnyKey, LimbKeys, HeadKeys, VerticalKeys, HorizontalKeys, TurnKeys, PropKeys };

// Relies on the part ids of arms, legs and their digits lying in one run from `LeftArm` to
// `RightToes`. An id put into that run counts as a limb. Parts that match nothing here get
// `AnyKey`, and so have only the properties that all keys share.
KeyKind KindOf(int part) {
    if (part >= part::LeftArm && part <= part::RightToes) return LimbKeys;
    if (IsPropPartId(part)) return PropKeys;
    return part == part::Head         ? HeadKeys
           : part == part::Vertical   ? VerticalKeys
           : part == part::Horizontal ? HorizontalKeys
           : part == part::Turn       ? TurnKeys
                                      : AnyKey;
}

// One row of a property table. The name is held by the address of its variable, which is a
// constant even though the name itself is not, and this lets the tables be `constexpr`. `get` may
// be null as well, for values that `get_property` answers before it uses the table.
template <class Record>
struct KeyProperty {
    Name* const* name;
    const char* type;
    const char* purpose;
    Value* (*get)(const Record& key);
    void (*set)(Record& key, Value* value);  // null: only read
    // Rows that leave this out hold for each key of the track.
    KeyKind kind = AnyKey;
};

using K = RigKeyRecord;

// Getter of `type`. A kind added to `KeyKind` needs a case here, or its keys will call themselves
// `#kavel`.
Value* KindName(const K& key) {
    switch (KindOf(key.part)) {
        case LimbKeys: return names::body;
        case HeadKeys: return names::head;
        case VerticalKeys: return n_vertical;
        case HorizontalKeys: return n_horizontal;
        case TurnKeys: return names::turning;
        case PropKeys: return names::prop;
        default: return names::kavel;
    }
}

// Builds a new array at each call, so a script that changes the array or its points does not
// change the key.
Value* Pivots(const K& key) {
    const auto& limb = key.payload.limb;
    auto* pivots = new Array(limb.pivotCount);
    for (int i = 0; i < limb.pivotCount; ++i)
        pivots->append(new Point3Value(limb.pivots[i][0], limb.pivots[i][1], limb.pivots[i][2]));
    return pivots;
}

// Scripts count pivots from 1, the record from 0: with 4 pivots, 1 to 4 pass and 3 is stored as 2.
// The upper limit is at least 1, so that the 1 which the getter gives for a key without pivots can
// be set again.
void SetPivot(K& key, Value* value) {
    const int number = value->as_int();
    if (number < 1 || number > std::max(1, key.payload.limb.pivotCount)) RaiseError(text::NoPivot, value);
    key.payload.limb.pivot = number - 1;
}

// The order x, y, z, w must stay the same as in the getter of `rotation`, which hands the four
// numbers to `Quat` by position.
void SetTurn(K& key, Value* value) {
    const Quat turn = value->as_quat();
    key.payload.turn[0] = turn.x;
    key.payload.turn[1] = turn.y;
    key.payload.turn[2] = turn.z;
    key.payload.turn[3] = turn.w;
}

// Serves both `posSpace` and `rotSpace`. The name is only for the range check; which field is
// filled is decided by the row that calls this.
int PropSpace(const char* name, Value* value) {
    const int space = value->as_int();
    ExpectInRange(name, space, "0", "3");
    return space;
}

// Expands to two table entries, getter and setter, with the comma between them. The field may be a
// path, such as `payload.limb.ikBlend`.
#define FLOAT_FIELD(field) \
    [](const K& k) -> Value* { return new Float(k.field); }, [](K& k, Value* v) { k.field = v->as_float(); }

// The order of rows is the order in the reference and in property lists. `time` and `selected` are
// no rows, as the methods below treat them on their own. `ikSpace` is not stored as it is given:
// any number but 0 becomes 2 in the record and is read back as 1.
constexpr KeyProperty<K> keyProperties[] = {
    {&n_tension, "float", "How sharply the motion turns at the key, from 0 to 50; 25 is normal.",
     FLOAT_FIELD(tension)},
    {&n_continuity, "float", "How smoothly it goes on, from 0 to 50; 25 is normal.", FLOAT_FIELD(continuity)},
    {&n_bias, "float", "Whether it swings out before or behind the key, from 0 to 50; 25 is neither.",
     FLOAT_FIELD(bias)},
    {&n_easeTo, "float", "How much it slows down towards the key, from 0 to 50.", FLOAT_FIELD(easeTo)},
    {&n_easeFrom, "float", "How slowly it leaves it, from 0 to 50.", FLOAT_FIELD(easeFrom)},
    {&n_type, "name",
     "What kind of part it belongs to: `#body` for limbs, `#vertical`, `#horizontal`, `#turning`, `#head`, "
     "`#prop` or `#kavel`. The properties below belong to some kinds only.",
     KindName, nullptr},
    {&names::ikBlend, "float", "Limbs: 1 holds the hand or foot in its place, 0 lets the joints rule.",
     FLOAT_FIELD(payload.limb.ikBlend), LimbKeys},
    {&names::ikSpace, "int", "Limbs: 0 holds it to the body, 1 to the world or an object.",
     [](const K& k) -> Value* { return new Integer(k.payload.limb.ikSpace != 0); },
     [](K& k, Value* v) { k.payload.limb.ikSpace = v->as_int() ? 2 : 0; }, LimbKeys},
    {&names::ikAnkleTension, "float",
     "Legs: how firmly the ankle is held near the ground while the knee moves, from 0 to 1.",
     FLOAT_FIELD(payload.limb.ankleTension), LimbKeys},
    {&names::ikJoinedPivot, "boolean",
     "Limbs: the pivot stays where it was at the key before, as for planted feet.",
     [](const K& k) { return boolean(k.payload.limb.joinedPivot); },
     [](K& k, Value* v) { k.payload.limb.joinedPivot = v->as_bool(); }, LimbKeys},
    {&names::ikPivotIndex, "int", "Limbs: the number of the point about which the hand or foot turns.",
     [](const K& k) -> Value* { return new Integer(k.payload.limb.pivot + 1); }, SetPivot, LimbKeys},
    {&names::ikNumPivots, "int", "Limbs: how many such points there are.",
     [](const K& k) -> Value* { return new Integer(k.payload.limb.pivotCount); }, nullptr, LimbKeys},
    {&names::ikPivots, "array, read-only", "Limbs: where these points are at the key.", Pivots, nullptr,
     LimbKeys},
    {&names::headBlend, "float", "Head: how much it looks at its target (`headObject`), from 0 to 1.",
     FLOAT_FIELD(payload.head.targetBlend), HeadKeys},
    {&n_z, "float", "Height of the body.", FLOAT_FIELD(payload.vertical.z), VerticalKeys},
    {&names::dynamicsBlend, "float", "Height: 1 lets gravity shape flight, 0 leaves it to the keys.",
     FLOAT_FIELD(payload.vertical.dynamicsBlend), VerticalKeys},
    {&names::ballisticTension, "float",
     "Height: how tightly the body springs before and after a flight, from 0 to 1.",
     FLOAT_FIELD(payload.vertical.ballisticTension), VerticalKeys},
    {&n_x, "float", "Place of the body.", FLOAT_FIELD(payload.horizontal.x), HorizontalKeys},
    {&n_y, "float", "Place of the body.", FLOAT_FIELD(payload.horizontal.y), HorizontalKeys},
    {&names::balanceFactor, "float", "Place: how much the hips give way when the spine bends, from 0 to 2.",
     FLOAT_FIELD(payload.horizontal.balanceFactor), HorizontalKeys},
    {&n_rotation, "quat", "Rotation of the body.",
     [](const K& k) -> Value* {
         const float* turn = k.payload.turn;
         return new QuatValue(Quat(turn[0], turn[1], turn[2], turn[3]));
     },
     SetTurn, TurnKeys},
    {&names::posSpace, "int",
     "Props: what the place belongs to from this key on: 0 the world, 1 the body, 2 the right hand, 3 the "
     "left hand.",
     [](const K& k) -> Value* { return new Integer(k.payload.prop.posSpace); },
     [](K& k, Value* v) { k.payload.prop.posSpace = PropSpace("posSpace", v); }, PropKeys},
    {&names::rotSpace, "int", "Props: the same for the rotation.",
     [](const K& k) -> Value* { return new Integer(k.payload.prop.rotSpace); },
     [](K& k, Value* v) { k.payload.prop.rotSpace = PropSpace("rotSpace", v); }, PropKeys},
};
#undef FLOAT_FIELD

// Tells whether a key has the property: `tension` fits all, while `headBlend` asked of an arm key
// compares `HeadKeys` with `LimbKeys` and fails. The record must have been read, since the kind
// comes from its part.
bool Has(const K& key, const KeyProperty<K>& property) {
    return property.kind == AnyKey || property.kind == KindOf(key.part);
}

// Time and selection are put in by hand because the table lacks them. A row without a setter is
// marked as read-only.
const ReferenceChapter keyHelp("A key (kavel.getKey)", [] {
    std::vector<ShownProperty> shown = {{n_time, "time", "When it is. It can be moved."},
                                        {n_selected, "boolean", "Whether it is selected."}};
    for (const auto& property : keyProperties)
        shown.push_back({*property.name, property.type, property.purpose, !property.set});
    return Describe(shown);
});

}  // namespace

Value* TSKavelKey::intern(Control* controller, int key) {
    return Intern<TSKavelKey>(TSKavelKeyClass, controller, key);
}

// The value holds nothing but a controller and an index, both constant, so one object can serve as
// its own copy.
Value* TSKavelKey::copy(Value**, int) {
    CheckRig();
    return this;
}

// Keys behind the deleted one move down: with 5 keys, deleting index 2 turns 3 and 4 into 2 and 3.
// A script that deletes several by index should go from the last to the first.
Value* TSKavelKey::delete_value(Value**, int count) {
    RigKeyRecord record{};
    Read(record);
    // The key itself counts as an argument, so one value too many is reported as 2 where 1 was
    // expected.
    if (count != 0) throw ArgCountError("delete", 1, count + 1);
    controller->RemoveKeyAt(key);
    script_thread().request_redraw();
    return &ok;
}

Value* TSKavelKey::get_property(Value** args, int count) {
    if (args[0] == n_time) {
        CheckRig();
        return TSTime::intern(controller->GetKeyTime(key));
    }
    const auto* property = FindProperty(keyProperties, args[0]);
    // Names that are neither in the table nor `selected` go to the base class before the key is
    // read, so they do not depend on its still being there.
    if (!property && args[0] != n_selected) return Value::get_property(args, count);
    RigKeyRecord record{};
    Read(record);
    // Without a row the name can only be `selected` here, as the others have left above.
    if (!property) return boolean(controller->KeySelected(key));
    if (!Has(record, *property)) throw PropertyError(this, args[0]);
    return property->get(record);
}

// Here `args[0]` is the value and `args[1]` the name, while `get_property` has the name in
// `args[0]`. Unknown and read-only names are turned away before the key is read.
Value* TSKavelKey::set_property(Value** args, int count) {
    Value* value = args[0];
    const bool isTime = args[1] == n_time, isSelection = args[1] == n_selected;
    const auto* property = FindProperty(keyProperties, args[1]);
    if (!property && !isTime && !isSelection) return Value::set_property(args, count);
    if (property && !property->set) RaiseError(text::ReadOnly, args[1]);

    RigKeyRecord record{};
    IKeyControl& keys = Read(record);
    // Selection is kept by the controller and not in the record, so there is nothing to write
    // back.
    if (isSelection) {
        Select(value);
        return value;
    }
    if (isTime) {
        // Converted before the edit begins, so that a wrong value does not open one. Sorting may
        // give this index to another key: with keys at 0, 10 and 20, moving index 0 to 15 leaves
        // 10, 15 and 20, and this value then stands for the key at 10.
        record.time = value->as_time();
        EditKeyTimes(*controller, [&] {
            keys.WriteKey(key, &record);
            keys.SortKeys();
        });
    } else {
        // The kind must be checked before the setter runs, because it would otherwise fill a
        // payload field that belongs to another kind of part.
        if (!Has(record, *property)) throw PropertyError(this, args[1]);
        // How limbs are held belongs to the base layer, hence the test for these rows alone;
        // `tension` and the like pass without it.
        if (property->kind == LimbKeys) ScriptRig(controller).RefuseOnUpperLayer();
        property->set(record, value);
        keys.WriteKey(key, &record);
    }
    TellChange(*controller);
    // `isTime` has to come first: `time` has no row, so `property` is null then.
    if (isTime || property->kind == AnyKey) script_thread().request_redraw();
    return value;
}

// The list depends on the part: a head key shows `headBlend` but not `ikBlend`.
std::vector<ShownProperty> TSKavelKey::ListProperties() {
    RigKeyRecord record{};
    Read(record);
    std::vector<ShownProperty> shown = {{n_time, "time"}, {n_selected, "boolean"}};
    for (const auto& property : keyProperties)
        if (Has(record, property)) shown.push_back({*property.name, property.type});
    return shown;
}

// ---- Footsteps.

namespace {

using F = FootstepKey;

// No row names a kind, as all footsteps have the same properties. `time` and `selected` have no
// getter, so `get_property` must answer them before it calls one. `selected` has no setter either
// and must be handled before the test for read-only names.
constexpr KeyProperty<F> footstepProperties[] = {
    {&n_time, "time", "When the foot comes down.", nullptr, [](F& k, Value* v) { k.time = v->as_time(); }},
    {&names::duration, "time", "How long it stands.", [](const F& k) { return TSTime::intern(k.duration); },
     [](F& k, Value* v) { k.duration = v->as_time(); }},
    {&n_selected, "boolean", "Whether the footstep is selected.", nullptr, nullptr},  // is not in the record
    {&names::edgeSel, "int",
     "Which of its ends are selected in the track view: 0 none, 1 start, 2 end, 3 both.",
     [](const F& k) -> Value* { return new Integer(k.edges); },
     [](F& k, Value* v) { k.edges = v->as_int(); }},
    {&n_active, "boolean", "Whether it has keys already: see `newFootprintKeys`.",
     [](const F& k) { return boolean(k.active); }, nullptr},
    {&n_transform, "matrix3", "Its axes and place in the world.",
     [](const F& k) -> Value* { return new Matrix3Value(k.matrix); },
     [](F& k, Value* v) { k.matrix = v->as_matrix3(); }},
    {&names::side, "name", "`#left` or `#right`.",
     [](const F& k) -> Value* { return k.side == 1 ? n_left : n_right; }, nullptr},
};

// Asks for a getter too before it marks a row as read-only. `active` has a getter alone and is
// marked; `selected` has neither but can be set, and a test of the setter alone would mark it
// wrongly.
const ReferenceChapter footstepHelp("A footstep (kavel.getKey of the footsteps' controller)", [] {
    std::vector<ShownProperty> shown;
    for (const auto& property : footstepProperties)
        shown.push_back({*property.name, property.type, property.purpose, property.get && !property.set});
    return Describe(shown);
});

}  // namespace

Value* TSKavelFSKey::intern(Control* controller, int footstep) {
    return Intern<TSKavelFSKey>(TSKavelFSKeyClass, controller, footstep);
}

// Reads the footstep only for the errors of `Read`, so a copy of one that is gone fails, unlike
// the copy of a body key.
Value* TSKavelFSKey::copy(Value**, int) {
    FootstepKey record;
    Read(record);
    return this;
}

Value* TSKavelFSKey::delete_value(Value**, int count) {
    FootstepKey record;
    Read(record);
    if (count != 0) throw ArgCountError("delete", 1, count + 1);
    ScriptRig(controller).RefuseHiddenFootsteps();
    ScriptRig(controller).RefuseWhenLocked();
    // The cast is not checked: values of this class must be made with the footsteps' controller.
    // `DeleteFootstep` gives 0 when it is done, otherwise the id of the message to raise.
    if (const int refusal = DeleteFootstep(*static_cast<FootprintControl*>(controller)->master, key))
        RaiseError(refusal);
    Refresh();
    return &ok;
}

Value* TSKavelFSKey::get_property(Value** args, int count) {
    FootstepKey record;
    Read(record);
    // These two must stay ahead of the table, where their getters are null.
    if (args[0] == n_time) return TSTime::intern(controller->GetKeyTime(key));
    if (args[0] == n_selected) return boolean(controller->KeySelected(key));
    const auto* property = FindProperty(footstepProperties, args[0]);
    // Brings the place from the rig's frame into the world. If the frame is a shift by 100 along
    // x, a footstep stored at x = 10 is read as 110. Only the local record changes.
    record.matrix = record.matrix * GetFrame();
    return property ? property->get(record) : Value::get_property(args, count);
}

Value* TSKavelFSKey::set_property(Value** args, int count) {
    FootstepKey record;
    IKeyControl& keys = Read(record);
    Value* value = args[0];
    // Ends here without the checks for hidden or overlapping footsteps, since selecting moves
    // nothing.
    if (args[1] == n_selected) {
        Select(value);
        UpdateFootstepSelectionButtons(*static_cast<FootprintControl*>(controller)->master);
        TellChange(*controller);
        script_thread().request_redraw();
        return value;
    }
    const auto* property = FindProperty(footstepProperties, args[1]);
    if (!property) return Value::set_property(args, count);
    if (!property->set) RaiseError(text::ReadOnly, args[1]);
    ScriptRig(controller).RefuseHiddenFootsteps();
    // Keeps the matrix in both forms, as stored and as the script sees it. The setter works on the
    // second, so that `transform` is set in world space, as it is read.
    const Matrix3 frame = GetFrame(), inRig = record.matrix, shown = inRig * frame;
    record.matrix = shown;
    property->set(record, value);
    // If the setter left the matrix alone, the stored one goes back bit for bit; going through the
    // frame and its inverse would add a little rounding at each change of `duration`. Otherwise it
    // is brought back: with a frame shifted by 100, a new x of 130 is stored as 30.
    record.matrix = record.matrix.Equals(shown, 0) ? inRig : record.matrix * Inverse(frame);
    // Comes before the write, with the changed record, so a refused time, duration or place leaves
    // the track as it was.
    if (!KeepsFootstepsApart(*static_cast<FootprintControl*>(controller), key, record))
        RaiseError(text::FootstepsWouldOverlap);
    keys.WriteKey(key, &record);
    Refresh();
    return value;
}

// The record is read only to raise an error when the footstep is gone; the list is the same for
// all.
std::vector<ShownProperty> TSKavelFSKey::ListProperties() {
    FootstepKey record;
    Read(record);
    std::vector<ShownProperty> shown;
    for (const auto& property : footstepProperties) shown.push_back({*property.name, property.type});
    return shown;
}

// Footsteps are kept where the rig's motion was made. It may have been moved since, or be carried.
Matrix3 TSKavelFSKey::GetFrame() {
    // Asked for the script's time, so one footstep of a carried rig can have different world
    // places at different times.
    return GetMotionFrame(*static_cast<FootprintControl*>(controller)->master, script_time());
}

// The rig's motion follows its footsteps.
void TSKavelFSKey::Refresh() {
    // The motion is brought up to date before dependents are told, or they could evaluate the old
    // one. A controller without this interface skips that step but still tells them.
    if (auto* footsteps = static_cast<IKavFootStep*>(controller->GetInterface(IKavFootStep::INTERFACE_ID)))
        footsteps->UpdateFootsteps(script_time());
    TellChange(*controller);
    script_thread().request_redraw();
}

}  // namespace kavel
