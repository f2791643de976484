#include "kavel/script/key_values.h"

#include "kavel/core/part_ids.h"
#include "kavel/footsteps/footprint_control.h"
#include "kavel/plugin/rig_key_record.h"
#include "kavel/script/script_errors.h"
#include "kavel/script/script_names.h"
#include "kavel/script/script_rig.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/script/parser.h"
#include "platform/host/script/script_thread.h"

namespace kavel {

ValueMetaClass TSKavelKeyClass("KavelKey");
ValueMetaClass TSKavelFSKeyClass("KavelFSKey");

// ---- What both kinds share.

KeyValue::KeyValue(ValueMetaClass& c, Control* controller, int key) : controller(controller), key(key) {
    class_tag = &c;
    hold_target(controller);
}

template <class Wrapper>
Value* KeyValue::Intern(ValueMetaClass& c, Control* controller, int key) {
    const auto word = reinterpret_cast<uintptr_t>(controller);
    TAVOWrapper*& kept = wrapper_cache[wrapper_cache_slot(&c, {word, static_cast<uintptr_t>(key)})];
    if (kept && !kept->deleted && kept->class_tag == &c) {
        auto* value = static_cast<Wrapper*>(kept);
        if (value->controller == controller && value->key == key) return value;
    }
    kept = new Wrapper(controller, key);
    return kept;
}

void KeyValue::CheckRig() {
    check_alive();
    ScriptRig rig(controller);
}

IKeyControl& KeyValue::Read(KeyRecord& record) {
    CheckRig();
    auto* keys = static_cast<IKeyControl*>(controller->GetInterface(INTERFACE_KEYS));
    if (!keys) RaiseError(TextNoKeys, TAVOControl::intern(controller));
    if (key >= keys->CountKeys()) RaiseError(TextKeyGone, TAVOControl::intern(controller));
    keys->ReadKey(key, &record);
    return *keys;
}

void KeyValue::TellChange() {
    controller->NotifyDependents(Interval::AllTime(), PART_ALL, MESSAGE_CHANGED);
    script_thread().request_redraw();
}

Value* KeyValue::IsSelected() {
    CheckRig();
    return boolean(controller->KeySelected(key));
}

void KeyValue::Select(Value* value) {
    CheckRig();
    if (value->class_tag != &Boolean_class) throw TypeError("<key>.selected", value, &Boolean_class);
    controller->SelectKey(key, value == &true_value);
}

Value* KeyValue::copy(Value**, int) {
    CheckRig();
    return this;
}

Value* KeyValue::delete_value(Value**, int count) {
    CheckRig();
    if (count != 0) throw ArgCountError("delete", 1, count + 1);
    if (key >= controller->NumKeys()) RaiseError(TextKeyGone, TAVOControl::intern(controller));
    controller->RemoveKeyAt(key);
    TellChange();
    return &ok;
}

Value* KeyValue::showProperties(Value** args, int count) {
    Value* to = _get_key_arg(args, count, n_to);
    CharStream* stream = to == &unsupplied ? script_thread().output : dynamic_cast<CharStream*>(to);
    if (!stream) RaiseTypeError(TextNoStream, to);
    for (const ShownProperty& property : ListProperties())
        stream->format("  .%s : %s\n", property.name->text(), property.type);
    return &ok;
}

Value* KeyValue::getPropNames(Value**, int) {
    auto* all = new Array(10);
    for (const ShownProperty& property : ListProperties()) all->append(property.name);
    return all;
}

void KeyValue::sprin1(CharStream* stream) {
    if (is_deleted()) {
        stream->write("<deleted key>");
        return;
    }
    CStr name;
    controller->GetClassName(name);
    stream->format("#%s key(%d @ %gf)", name.Data(), key + 1,
                   static_cast<double>(controller->GetKeyTime(key)) / GetTicksPerFrame());
}

// ---- Keys of body parts.

namespace {

// Which keys have a property.
enum KeyKind { AnyKey, LimbKeys, HeadKeys, VerticalKeys, HorizontalKeys, TurnKeys, PropKeys };

KeyKind KindOf(int part) {
    if (part >= part::LeftArm && part <= part::RightToes) return LimbKeys;
    if (part >= part::Prop1 && part <= part::Prop3) return PropKeys;
    return part == part::Head         ? HeadKeys
           : part == part::Vertical   ? VerticalKeys
           : part == part::Horizontal ? HorizontalKeys
           : part == part::Turn       ? TurnKeys
                                      : AnyKey;
}

template <class Record>
struct KeyProperty {
    Name* const* name;
    const char* type;
    Value* (*get)(const Record& key);
    void (*set)(Record& key, Value* value);  // null: only read
    KeyKind kind = AnyKey;
};

using K = RigKeyRecord;

Value* KindName(const K& key) {
    switch (KindOf(key.part)) {
        case LimbKeys:
            return names::body;
        case HeadKeys:
            return names::head;
        case VerticalKeys:
            return n_vertical;
        case HorizontalKeys:
            return n_horizontal;
        case TurnKeys:
            return names::turning;
        case PropKeys:
            return names::prop;
        default:
            return names::kavel;
    }
}

Value* Pivots(const K& key) {
    const auto& limb = key.payload.limb;
    auto* pivots = new Array(limb.pivotCount);
    for (int i = 0; i < limb.pivotCount; ++i)
        pivots->append(new Point3Value(limb.pivots[i][0], limb.pivots[i][1], limb.pivots[i][2]));
    return pivots;
}

void SetPivot(K& key, Value* value) {
    const int number = value->as_int();
    if (number < 1) RaiseError(TextNoPivot, value);
    key.payload.limb.pivot = number - 1;
}

void SetTurn(K& key, Value* value) {
    const Quat turn = value->as_quat();
    key.payload.turn[0] = turn.x;
    key.payload.turn[1] = turn.y;
    key.payload.turn[2] = turn.z;
    key.payload.turn[3] = turn.w;
}

#define FLOAT_FIELD(field) \
    [](const K& k) -> Value* { return new Float(k.field); }, [](K& k, Value* v) { k.field = v->as_float(); }
#define INT_FIELD(field) \
    [](const K& k) -> Value* { return new Integer(k.field); }, [](K& k, Value* v) { k.field = v->as_int(); }

constexpr KeyProperty<K> keyProperties[] = {
    {&n_tension, "float", FLOAT_FIELD(tension)},
    {&n_continuity, "float", FLOAT_FIELD(continuity)},
    {&n_bias, "float", FLOAT_FIELD(bias)},
    {&n_easeTo, "float", FLOAT_FIELD(easeTo)},
    {&n_easeFrom, "float", FLOAT_FIELD(easeFrom)},
    {&n_type, "name", KindName, nullptr},
    {&names::ikBlend, "float", FLOAT_FIELD(payload.limb.ikBlend), LimbKeys},
    {&names::ikSpace, "int", [](const K& k) -> Value* { return new Integer(k.payload.limb.ikSpace != 0); },
     [](K& k, Value* v) { k.payload.limb.ikSpace = v->as_int() ? 2 : 0; }, LimbKeys},
    {&names::ikAnkleTension, "float", FLOAT_FIELD(payload.limb.ankleTension), LimbKeys},
    {&names::ikJoinedPivot, "boolean", [](const K& k) { return boolean(k.payload.limb.joinedPivot); },
     [](K& k, Value* v) { k.payload.limb.joinedPivot = v->as_bool(); }, LimbKeys},
    {&names::ikPivotIndex, "int", [](const K& k) -> Value* { return new Integer(k.payload.limb.pivot + 1); },
     SetPivot, LimbKeys},
    {&names::ikNumPivots, "int", [](const K& k) -> Value* { return new Integer(k.payload.limb.pivotCount); },
     nullptr, LimbKeys},
    {&names::ikPivots, "array, read-only", Pivots, nullptr, LimbKeys},
    {&names::headBlend, "float", FLOAT_FIELD(payload.head.targetBlend), HeadKeys},
    {&n_z, "float", FLOAT_FIELD(payload.vertical.z), VerticalKeys},
    {&names::dynamicsBlend, "float", FLOAT_FIELD(payload.vertical.dynamicsBlend), VerticalKeys},
    {&names::ballisticTension, "float", FLOAT_FIELD(payload.vertical.ballisticTension), VerticalKeys},
    {&n_x, "float", FLOAT_FIELD(payload.horizontal.x), HorizontalKeys},
    {&n_y, "float", FLOAT_FIELD(payload.horizontal.y), HorizontalKeys},
    {&names::balanceFactor, "float", FLOAT_FIELD(payload.horizontal.balanceFactor), HorizontalKeys},
    {&n_rotation, "quat",
     [](const K& k) -> Value* {
         const float* turn = k.payload.turn;
         return new QuatValue(Quat(turn[0], turn[1], turn[2], turn[3]));
     },
     SetTurn, TurnKeys},
    {&names::posSpace, "int", INT_FIELD(payload.prop.posSpace), PropKeys},
    {&names::rotSpace, "int", INT_FIELD(payload.prop.rotSpace), PropKeys},
};
#undef FLOAT_FIELD
#undef INT_FIELD

template <class Record, size_t N>
const KeyProperty<Record>* Find(const KeyProperty<Record> (&table)[N], Value* name) {
    for (const auto& property : table) {
        if (name == *property.name) return &property;
    }
    return nullptr;
}

}  // namespace

Value* TSKavelKey::intern(Control* controller, int key) {
    return Intern<TSKavelKey>(TSKavelKeyClass, controller, key);
}

Value* TSKavelKey::get_property(Value** args, int count) {
    if (args[0] == n_time) {
        CheckRig();
        return TSTime::intern(controller->GetKeyTime(key));
    }
    if (args[0] == n_selected) return IsSelected();
    const auto* property = Find(keyProperties, args[0]);
    if (!property) return Value::get_property(args, count);
    RigKeyRecord record{};
    Read(record);
    if (property->kind != AnyKey && property->kind != KindOf(record.part)) throw PropertyError(this, args[0]);
    return property->get(record);
}

Value* TSKavelKey::set_property(Value** args, int count) {
    Value* value = args[0];
    if (args[1] == n_selected) {
        Select(value);
        return value;
    }
    const auto* property = Find(keyProperties, args[1]);
    if (!property && args[1] != n_time) return Value::set_property(args, count);
    if (property && !property->set) RaiseError(TextReadOnly, args[1]);
    RigKeyRecord record{};
    IKeyControl& keys = Read(record);
    if (!property) {
        record.time = value->as_time();
    } else {
        if (property->kind != AnyKey && property->kind != KindOf(record.part))
            throw PropertyError(this, args[1]);
        property->set(record, value);
    }
    keys.WriteKey(key, &record);
    TellChange();
    return value;
}

std::vector<KeyValue::ShownProperty> TSKavelKey::ListProperties() {
    RigKeyRecord record{};
    Read(record);
    std::vector<ShownProperty> shown = {{n_time, "time"}, {n_selected, "boolean"}};
    for (const auto& property : keyProperties) {
        if (property.kind == AnyKey || property.kind == KindOf(record.part))
            shown.push_back({*property.name, property.type});
    }
    return shown;
}

// ---- Footsteps.

namespace {

using F = FootstepKey;

constexpr KeyProperty<F> footstepProperties[] = {
    {&n_time, "time", [](const F& k) { return TSTime::intern(k.time); },
     [](F& k, Value* v) { k.time = v->as_time(); }},
    {&names::duration, "time", [](const F& k) { return TSTime::intern(k.duration); },
     [](F& k, Value* v) { k.duration = v->as_time(); }},
    {&n_selected, "boolean", nullptr, nullptr},  // not in the record
    {&names::edgeSel, "int", [](const F& k) -> Value* { return new Integer(k.edges); },
     [](F& k, Value* v) { k.edges = v->as_int(); }},
    {&n_active, "boolean", [](const F& k) { return boolean(k.active); }, nullptr},
    {&n_transform, "matrix3", [](const F& k) -> Value* { return new Matrix3Value(k.matrix); },
     [](F& k, Value* v) { k.matrix = v->as_matrix3(); }},
    {&names::side, "name", [](const F& k) -> Value* { return k.side == 1 ? n_left : n_right; }, nullptr},
};

}  // namespace

Value* TSKavelFSKey::intern(Control* controller, int footstep) {
    return Intern<TSKavelFSKey>(TSKavelFSKeyClass, controller, footstep);
}

Value* TSKavelFSKey::get_property(Value** args, int count) {
    if (args[0] == n_selected) return IsSelected();
    const auto* property = Find(footstepProperties, args[0]);
    if (!property) return Value::get_property(args, count);
    FootstepKey record;
    Read(record);
    return property->get(record);
}

Value* TSKavelFSKey::set_property(Value** args, int count) {
    Value* value = args[0];
    if (args[1] == n_selected) {
        Select(value);
    } else {
        const auto* property = Find(footstepProperties, args[1]);
        if (!property) return Value::set_property(args, count);
        FootstepKey record;
        IKeyControl& keys = Read(record);
        if (!property->set) RaiseError(TextReadOnly, args[1]);
        property->set(record, value);
        keys.WriteKey(key, &record);
    }
    TellChange();
    return value;
}

std::vector<KeyValue::ShownProperty> TSKavelFSKey::ListProperties() {
    FootstepKey record;
    Read(record);
    std::vector<ShownProperty> shown;
    for (const auto& property : footstepProperties) shown.push_back({*property.name, property.type});
    return shown;
}

// The rig's motion follows its footsteps.
void TSKavelFSKey::TellChange() {
    if (auto* footsteps = static_cast<IKavFootStep*>(controller->GetInterface(IKavFootStep::INTERFACE_ID)))
        footsteps->UpdateFootsteps(script_time());
    KeyValue::TellChange();
}

}  // namespace kavel
