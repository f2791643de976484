// Built-in functions for controllers and their keys.
#include <algorithm>
#include <cstddef>
#include <memory>

#include "platform/host/controllers/control.h"
#include "platform/host/core/class_desc.h"
#include "platform/host/script/builtin_arguments.h"
#include "platform/host/script/running.h"
#include "platform/host/script/script_error.h"
#include "platform/host/script/script_thread.h"
#include "platform/host/script/wrapper.h"

namespace {

Value* new_instance(Value** args, int count) {
    expect_arguments("newInstance", 1, args, count);
    auto* c = dynamic_cast<TAVOClass*>(args[0]);
    // Only a class value is accepted; an instance is not taken as a hint to its class.
    if (!c) throw ConversionError(args[0], "Class");
    PluginCall call;
    ReferenceTarget* made = ClassDirectory::Get().NewObject(c->super_id(), c->id());
    if (!made) throw RuntimeError("cannot be made: ", c);
    // Decides the wrapper: a controller becomes a TAVOControl, anything else that the class makes
    // an ObjectValue.
    auto* control = dynamic_cast<Control*>(made);
    auto* value =
        static_cast<TrackValue*>(control ? TAVOControl::intern(control) : ObjectValue::intern(made));
    value->own_target();
    return value;
}

Value* is_animated(Value** args, int count) {
    expect_arguments("isAnimated", 1, args, count);
    return boolean(controller_argument(args[0])->IsAnimated());
}

int keys_of(Control* control) {
    // A negative answer from NumKeys counts as no keys. With -1, keyCount gives 0 and the
    // functions that take a key's number get 0 as their limit.
    return std::max(0, control->NumKeys());
}

Value* key_count(Value** args, int count) {
    expect_arguments("keyCount", 1, args, count);
    return new Integer(keys_of(controller_argument(args[0])));
}

Value* key_time(Value** args, int count) {
    expect_arguments("keyTime", 2, args, count);
    Control* control = controller_argument(args[0]);
    // The number is checked against the same count that keyCount reports, before the controller is
    // asked for the time.
    return TSTime::intern(control->GetKeyTime(index_argument(args[1], keys_of(control))));
}

Value* make_key(Value** args, int count) {
    expect_arguments("makeKey", 2, args, count);
    Control* control = controller_argument(args[0]);
    // Read before the undo step begins, so a value that is no time leaves no step behind.
    const int time = args[1]->as_time();
    UndoStep step("Add Key");
    control->AddNewKey(time, ADD_INTERPOLATED);
    script_thread().request_redraw();
    return &ok;
}

Value* copy_key(Value** args, int count) {
    expect_arguments("copyKey", 3, args, count);
    Control* to = controller_argument(args[0]);
    Control* from = controller_argument(args[1]);
    const int i = index_argument(args[2], keys_of(from));
    auto* target = static_cast<IKeyControl*>(to->GetInterface(INTERFACE_KEYS));
    auto* source = static_cast<IKeyControl*>(from->GetInterface(INTERFACE_KEYS));
    // Comes first because the next test already uses `source`. A missing target is reported there,
    // together with the other mismatches.
    if (!source) throw MissingMethodError("copyKey", args[1]);
    // The key travels as a raw record that one controller writes and the other reads, so class and
    // record size must both agree. `!target` stands in front to guard the call of its KeySize.
    if (!target || to->ClassID() != from->ClassID() || target->KeySize() != source->KeySize()) {
        throw RuntimeError("its keys are of another kind: ", args[0]);
    }
    // At least a whole KeyRecord, even if the controller names a smaller size.
    const size_t size = std::max<size_t>(source->KeySize(), sizeof(KeyRecord));
    // Units of max_align_t give the record the alignment that any ordinary key type needs, and the
    // extra unit makes up for the division rounding down. With units of 16 bytes, a size of 40
    // gets 40 / 16 + 1 = 3 units, which are 48 bytes. The room starts zeroed.
    auto room = std::make_unique<std::max_align_t[]>(size / sizeof(std::max_align_t) + 1);
    auto* record = reinterpret_cast<KeyRecord*>(room.get());
    // Opened after all checks, so that a refused copy leaves no step.
    UndoStep step("Copy Key");
    source->ReadKey(i, record);
    target->AppendKey(record);
    script_thread().request_redraw();
    return &ok;
}

Value* clear_keys(Value** args, int count) {
    expect_arguments("clearKeys", 1, args, count);
    Control* control = controller_argument(args[0]);
    UndoStep step("Delete Keys");
    control->DeleteKeys(KEYS_ALL);
    // The undo step is still open here; an error from this call takes the deletion back.
    control->MouseCycleCompleted(script_time());  // tells when they stay
    script_thread().request_redraw();
    return &ok;
}

// The host has no constraint controllers and no custom attributes. Scripts that handle them still find the
// words.
class MissingFunction : public Function {
  public:
    explicit MissingFunction(const char* name, const char* structName = nullptr)
        : Function(name, structName, {}) {}
    // The arguments arrive unevaluated, so the first is evaluated here for the message to show its
    // value. Without arguments the message names `undefined`. The call always ends in an error.
    Value* apply(Value** args, int count, CallContext*) override {
        throw MissingMethodError(name(), count > 0 ? args[0]->eval() : &undefined);
    }
};

// These are not in the table below, so the chapter of the reference doesn't list them. The last
// one belongs to the struct custAttributes, the others to none.
MissingFunction missing[] = {
    MissingFunction("targetCount"),  MissingFunction("targetNode"),
    MissingFunction("targetWeight"), MissingFunction("addTarget"),
    MissingFunction("removeTarget"), MissingFunction("getDefSource", "custAttributes"),
};

// Unlike the missing functions above, this one answers: a script that asks for definitions gets
// `undefined` and can go on. Only a wrong number of arguments is an error.
Value* get_defs(Value** args, int count) {
    expect_arguments("getDefs", 1, args, count);
    return &undefined;
}

// The second column names the struct that a function belongs to; getDefs is the only one here with
// a struct. READS_ONLY marks the rows whose functions leave keys and scene as they are.
Primitive functions[] = {
    {"newInstance", nullptr, new_instance, 0, "class",
     "A new controller of that class: `newInstance (classOf box.controller)`."},
    {"isAnimated", nullptr, is_animated, Primitive::READS_ONLY, "controller",
     "Whether it has keys, or something below it has. Most parts of a rig say so without keys, too."},
    {"keyCount", nullptr, key_count, Primitive::READS_ONLY, "controller", "How many keys it has."},
    {"keyTime", nullptr, key_time, Primitive::READS_ONLY, "controller number",
     "The time of a key; keys count from 1."},
    {"makeKey", nullptr, make_key, 0, "controller time",
     "Adds a key with the value that the motion has there."},
    {"copyKey", nullptr, copy_key, 0, "to from number",
     "Copies a key onto another controller of the same class."},
    {"clearKeys", nullptr, clear_keys, 0, "controller", "Deletes all keys of a controller."},
    {"getDefs", "custAttributes", get_defs, Primitive::READS_ONLY, "value",
     "Nothing: this host has no custom attributes."},
};

// Stands after the table, whose rows it points to.
const ReferenceChapter help("Controllers and their tracks", functions);

}  // namespace
