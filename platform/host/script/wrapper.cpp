/*
 * Gives scripts values that stand for host objects: controllers and other reference targets. A
 * wrapper refers to its object and learns from a message when it is deleted; operations that need
 * the object check this first and raise. The intern functions look in wrapper_cache before making
 * a value, so an object tends to keep one wrapper, though equality does not rely on it. A
 * controller's properties are sought in its class, then in parameter blocks, then among Value's
 * accessors.
 */
#include "platform/host/script/wrapper.h"

#include "platform/host/controllers/control.h"
#include "platform/host/edit/hold.h"
#include "platform/host/scene/cloning.h"
#include "platform/host/script/block_property.h"
#include "platform/host/script/builtin_arguments.h"
#include "platform/host/script/parser.h"
#include "platform/host/script/running.h"
#include "platform/host/script/script_error.h"
#include "platform/host/script/script_thread.h"

ValueMetaClass TAVOControl_class("Controller");
ValueMetaClass ObjectValue_class("Object");

TAVOWrapper* wrapper_cache[WRAPPER_CACHE_SIZE];

TAVOWrapper::TAVOWrapper() {
    class_tag = &tavowrapper_class;
}

TAVOWrapper::~TAVOWrapper() {
    SuspendedHold noUndo;  // a value that goes is no edit
    DeleteAllRefsFromMe();
}

// holds records that there should be a target. With held null, it lets is_deleted tell a wrapper
// that lost its object from one that was given none, which does not count as deleted.
void TAVOWrapper::hold_target(ReferenceTarget* target) {
    SuspendedHold noUndo;
    holds = target != nullptr;
    ReplaceReference(0, target);
}

bool TAVOWrapper::is_deleted() {
    return deleted != 0 || (holds && (!held || !held->IsAlive()));
}

const char* TAVOWrapper::error_class_name() {
    return class_tag->class_name();
}

void TAVOWrapper::check_alive() {
    if (is_deleted()) throw RuntimeError(get_deleted_obj_err_message(), error_class_name());
}

bool TAVOWrapper::is_kind_of(ValueMetaClass* c) {
    return c == &tavowrapper_class || Value::is_kind_of(c);
}

// The base is called for its argument check only; its result is dropped.
Value* TAVOWrapper::superClassOf(Value** args, int count) {
    Value::superClassOf(args, count);
    return &tavowrapper_class;
}

void TAVOWrapper::SetReference(int i, ReferenceTarget* newTarget) {
    if (i == 0) held = newTarget;
}

// A message about another object must not mark this wrapper. Once deleted is set, cached refuses
// the wrapper, so a new object at the same address gets a new one.
int TAVOWrapper::NotifyRefChanged(Interval, ReferenceTarget* about, unsigned, int message) {
    if (message == MESSAGE_TARGET_DELETED && about == held) deleted = 1;
    return REFERENCE_SUCCEEDED;
}

// Folds the upper half into the lower so that high address bits count too: a k of 0x00120034
// becomes 0x00120026 before the mask. The mask reaches all slots only if the cache size is a power
// of two. Different objects may share a slot; cached tells them apart.
int wrapper_cache_slot(const ValueMetaClass* c, std::initializer_list<uintptr_t> hashWords) {
    auto k = static_cast<uint32_t>(reinterpret_cast<uintptr_t>(c));
    for (uintptr_t word : hashWords) k ^= static_cast<uint32_t>(word);
    return ((k >> 16) ^ k) & (WRAPPER_CACHE_SIZE - 1);
}

int sub_anim_slot(Animatable* owner, Value* index) {
    const int count = owner->NumSubs();
    if (index->class_tag == &Name_class || index->class_tag == &String_class) {
        Name* name = Name::intern(index->as_text());
        for (int i = 0; i < count; ++i) {
            if (Name::intern(owner->SubAnimName(i).Data()) == name) return i;
        }
        throw RuntimeError("no track of that name: ", index);
    }
    // Scripts count from 1: with three tracks, 1 gives slot 0, 3 gives slot 2, and 0 or 4 raise. A
    // float is cut toward zero first, so 2.9 gives slot 1.
    const int i = index->as_int();
    if (i < 1 || i > count) throw RuntimeError("index out of range: ", index);
    return i - 1;
}

// Controllers are tried first, as they are reference targets too and would pass the second cast. A
// null track stays null through both casts and comes back as undefined.
static Value* track_value(Animatable* track) {
    if (auto* control = dynamic_cast<Control*>(track)) return TAVOControl::intern(control);
    return ObjectValue::intern(dynamic_cast<ReferenceTarget*>(track));
}

TrackValue::~TrackValue() {
    if (ReferenceMaker* object = owned.Get()) object->AsTarget()->ReleaseFromUndo();
}

// Balanced by ReleaseFromUndo in the destructor. owned is kept apart from the target so that
// wrappers which did not go through here release nothing.
void TrackValue::own_target() {
    target()->MarkKept();
    target()->KeepForUndo();
    owned = WeakReference(target());
}

Animatable* TrackValue::animatable() {
    check_alive();
    return target();
}

Value* TrackValue::get_property(Value** args, int count) {
    Animatable* object = animatable();
    auto* name = dynamic_cast<Name*>(args[0]);
    auto* control = dynamic_cast<Control*>(object);
    // Class properties win over block parameters of the same name. They are looked up for
    // controllers only, and a key that is no Name leaves name null and skips the search.
    const ClassProperty* property = control && name ? TAVOClass::of(object)->find(name) : nullptr;
    if (property) {
        Interval validity = Interval::AllTime();
        return property->get(control, name, script_time(), validity);
    }
    const BlockProperty parameter(object, name);
    return parameter.exists() ? parameter.read() : Value::get_property(args, count);
}

Value* TrackValue::set_property(Value** args, int count) {
    Animatable* object = animatable();
    auto* name = dynamic_cast<Name*>(args[1]);
    auto* control = dynamic_cast<Control*>(object);
    const ClassProperty* property = control && name ? TAVOClass::of(object)->find(name) : nullptr;
    if (property) {
        property->set(control, name, script_time(), args[0]);
        return args[0];
    }
    const BlockProperty parameter(object, name);
    // Tested before the undo step opens, so that an unknown name raises without one.
    if (!parameter.exists()) return Value::set_property(args, count);
    UndoStep step("Parameter");
    parameter.write(args[0]);
    script_thread().request_redraw();
    return args[0];
}

static void need_arguments(const char* operation, int expected, int count) {
    if (count != expected) throw ArgCountError(operation, expected + 1, count + 1);
}

Value* TrackValue::getSubAnim(Value** args, int count) {
    need_arguments("getSubAnim", 1, count);
    Animatable* owner = animatable();
    return track_value(owner->SubAnim(sub_anim_slot(owner, args[0])));
}

Value* TrackValue::getSubAnimName(Value** args, int count) {
    need_arguments("getSubAnimName", 1, count);
    Animatable* owner = animatable();
    return Name::intern(owner->SubAnimName(sub_anim_slot(owner, args[0])).Data());
}

Value* TrackValue::getSubAnimNames(Value** args, int count) {
    need_arguments("getSubAnimNames", 0, count);
    Animatable* owner = animatable();
    auto* names = new Array(owner->NumSubs());
    for (int i = 0; i < owner->NumSubs(); ++i) names->append(Name::intern(owner->SubAnimName(i).Data()));
    return names;
}

Value* TrackValue::numsubs(Value** args, int count) {
    need_arguments("numsubs", 0, count);
    return new Integer(animatable()->NumSubs());
}

void TrackValue::set_sub_anim(Value* index, Value* controller) {
    Animatable* owner = animatable();
    const int slot = sub_anim_slot(owner, index);
    // Slot and controller are both resolved before the step opens, so a wrong index or type raises
    // without one. undefined passes a null controller on.
    Control* control = controller->as_controller();
    UndoStep step("Assign Controller");
    if (!owner->AssignController(control, slot)) throw RuntimeError("cannot be assigned there: ", controller);
    script_thread().request_redraw();
}

Value* TrackValue::showProperties(Value** args, int count) {
    Animatable* object = animatable();
    CharStream& stream = property_stream(args, count);
    for (const ClassProperty& property : TAVOClass::of(object)->properties())
        stream.format("  .%s : %s\n", property.name, property.type_word());
    for (const BlockProperty& parameter : BlockProperty::all(object)) {
        stream.format("  .%s : %s\n", parameter.name(), parameter.type_word());
    }
    return &ok;
}

Value* TrackValue::getPropNames(Value** args, int count) {
    Animatable* object = animatable();
    auto* names = new Array(10);
    for (const ClassProperty& property : TAVOClass::of(object)->properties()) {
        names->append(Name::intern(property.name));
    }
    for (const BlockProperty& parameter : BlockProperty::all(object))
        names->append(Name::intern(parameter.name()));
    return names;
}

// Gives the class of the object, not of the wrapper, whose class_tag says just Controller or
// Object.
Value* TrackValue::classOf(Value** args, int count) {
    need_arguments("classOf", 0, count);
    return TAVOClass::of(animatable());
}

Value* TrackValue::superClassOf(Value** args, int count) {
    need_arguments("superClassOf", 0, count);
    TAVOSuperClass* super = TAVOClass::of(animatable())->super();
    return super ? super : &tavowrapper_class;
}

// Tries the object's class and superclass, then leaves the rest to Value, which raises when the
// argument is no class and otherwise asks is_kind_of about the wrapper.
Value* TrackValue::isKindOf(Value** args, int count) {
    need_arguments("isKindOf", 1, count);
    TAVOClass* c = TAVOClass::of(animatable());
    if (args[0] == c || (c->super() && args[0] == c->super())) return &true_value;
    return Value::isKindOf(args, count);
}

// Printing has to work for a deleted object too, so this asks is_deleted instead of going through
// animatable, which raises.
void TrackValue::sprin1(CharStream* stream) {
    if (is_deleted()) {
        stream->format("<deleted %s>", error_class_name());
    } else {
        stream->format("<%s>", TAVOClass::of(target())->class_name());
    }
}

// Compares targets, because an object can have two wrappers once another has taken its cache slot.
// A deleted wrapper equals only itself.
Value* TrackValue::equal(Value** args, int) {
    auto* other = dynamic_cast<TrackValue*>(args[0]);
    return boolean(other == this ||
                   (other && !is_deleted() && !other->is_deleted() && other->target() == target()));
}

// The value of that class for the object, when it still has its slot.
static TAVOWrapper* cached(ValueMetaClass* c, ReferenceTarget* object, TAVOWrapper**& slot) {
    // Set even on a miss, so that the caller can store its new wrapper there.
    slot = &wrapper_cache[wrapper_cache_slot(c, {reinterpret_cast<uintptr_t>(object)})];
    TAVOWrapper* wrapper = *slot;
    // The class is compared as well, since all wrapper classes share the cache and one object may
    // have a wrapper of each.
    const bool fits = wrapper && !wrapper->deleted && wrapper->class_tag == c && wrapper->target() == object;
    return fits ? wrapper : nullptr;
}

TAVOControl::TAVOControl(Control* control) {
    class_tag = &TAVOControl_class;
    hold_target(control);
}

Value* TAVOControl::intern(Control* control, int) {
    if (!control) return &undefined;
    TAVOWrapper** slot;
    if (TAVOWrapper* wrapper = cached(&TAVOControl_class, control, slot)) return wrapper;
    // The wrapper that had the slot stays usable for whoever holds it; it is just not found here
    // any more.
    return *slot = new TAVOControl(control);
}

Control* TAVOControl::control() {
    check_alive();
    // The cast holds because the constructor takes nothing but a Control.
    return static_cast<Control*>(target());
}

Control* TAVOControl::as_controller() {
    return is_deleted() ? nullptr : control();
}

Value* TAVOControl::copy(Value**, int count) {
    need_arguments("copy", 0, count);
    DefaultRemapDir remap;
    PluginCall call;
    auto* clone = dynamic_cast<Control*>(control()->Clone(remap));
    if (!clone) throw RuntimeError("cannot be copied: ", this);
    // clone is not null here, so intern cannot give undefined and the cast holds. The value then
    // keeps the fresh clone through own_target.
    auto* value = static_cast<TAVOControl*>(intern(clone));
    value->own_target();
    return value;
}

ObjectValue::ObjectValue(ReferenceTarget* object) {
    class_tag = &ObjectValue_class;
    hold_target(object);
}

// A controller passed here gets an ObjectValue, not a TAVOControl; track_value chooses between the
// two.
Value* ObjectValue::intern(ReferenceTarget* object) {
    if (!object) return &undefined;
    TAVOWrapper** slot;
    if (TAVOWrapper* wrapper = cached(&ObjectValue_class, object, slot)) return wrapper;
    return *slot = new ObjectValue(object);
}
