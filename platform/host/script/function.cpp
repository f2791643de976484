/*
 * Keeps the script's global names and the functions, structs and scene classes behind them. A
 * Function queues itself in GlobalTable when constructed, and the queue is moved into the name
 * entries and structs only when a lookup or a listing needs it. Lookups go through find(), which
 * turns to published interfaces if no entry holds a value, and assign() refuses entries marked as
 * fixed. Names assigned by scripts are recorded apart, so that they can be dropped while the
 * registered functions stay.
 */
#include "platform/host/script/function.h"

#include <algorithm>
#include <cctype>

#include "platform/host/core/class_desc.h"
#include "platform/host/core/published.h"
#include "platform/host/scene/animatable.h"
#include "platform/host/script/builtin_arguments.h"
#include "platform/host/script/global_table.h"
#include "platform/host/script/parser.h"
#include "platform/host/script/script_error.h"
#include "platform/host/script/script_thread.h"

ValueMetaClass Function_class("Function");
ValueMetaClass Generic_class("Generic");
ValueMetaClass Primitive_class("Primitive");
ValueMetaClass StructValue_class("Struct");
TAVOSuperClass tavowrapper_class("TAVOWrapper", 0);
TAVOSuperClass matrix3_controller("Matrix3Controller", TRANSFORM_SUPER_CLASS);

Function::Function(const char* name, FunctionHelp help) : Function(name, nullptr, help) {}

// Only the pointer is stored at this point, as the derived part of the object is not built yet;
// name() is called later, in settle(). Derived constructors run afterwards and overwrite class_tag
// with their own class.
Function::Function(const char* name, const char* structName, FunctionHelp help)
    : functionName(name), structName(structName), help(help) {
    class_tag = &Function_class;
    GlobalTable::instance().add(this, structName);
}

Function::Function(const char* name, Unregistered) : functionName(name) {
    class_tag = &Function_class;
}

// The table holds plain pointers, so a function must leave it before it dies. An unregistered one
// matches no entry there, even if a registered function has the same name.
Function::~Function() {
    GlobalTable::instance().remove(this);
}

// Null arguments mean that there is no help, and empty ones a call without arguments: for b in
// struct a, "" gives "a.b()" and "x y" gives "a.b x y".
std::string Function::usage() const {
    if (!help.arguments) return "";
    const std::string owner = structName ? std::string(structName) + "." : "";
    return owner + functionName + (*help.arguments ? std::string(" ") + help.arguments : "()");
}

Value* Function::apply(Value**, int, CallContext*) {
    throw MissingMethodError("apply", this);
}

void Function::sprin1(CharStream* stream) {
    stream->write("<");
    stream->write(class_tag->class_name());
    stream->write(" ");
    stream->write(name());
    stream->write(">");
}

bool Function::is_kind_of(ValueMetaClass* c) {
    return c == &Function_class || Value::is_kind_of(c);
}

Generic::Generic(const char* name, FunctionHelp help) : Function(name, help) {
    class_tag = &Generic_class;
}

bool Generic::is_kind_of(ValueMetaClass* c) {
    return c == &Generic_class || Function::is_kind_of(c);
}

Primitive::Primitive(const char* name, const char* structName, Body body, unsigned short,
                     const char* arguments, const char* purpose)
    : Function(name, structName, {arguments, purpose}), body(body) {
    class_tag = &Primitive_class;
}

// The body receives values, not code. Arguments are evaluated from left to right, and if one of
// them throws, the body is not called.
Value* Primitive::apply(Value** args, int count, CallContext*) {
    ValueFrame evaluated(count);
    for (int i = 0; i < count; ++i) evaluated[i] = args[i]->eval();
    return body(evaluated.values(), count);
}

void define_struct_global(const char* property, const char* structName, Value* (*getter)(),
                          Value* (*setter)(Value*), const char* purpose) {
    GlobalTable::instance().add_property(property, structName, getter, setter, purpose);
}

bool is_function(Value* value) {
    return dynamic_cast<Function*>(value) != nullptr;
}

ScriptGlobal* find_global(Name* name) {
    return GlobalTable::instance().find(name);
}

StructValue::StructValue(Name* name) : name(name) {
    class_tag = &StructValue_class;
}

void StructValue::sprin1(CharStream* stream) {
    stream->write("<Struct ");
    stream->write(name->text());
    stream->write(">");
}

// A function is returned as it is, without being called; a setting is read afresh through its
// getter.
Value* StructValue::get_property(Value** args, int) {
    auto member = members.find(args[0]);
    if (member == members.end()) throw PropertyError(this, args[0]);
    return member->second.function ? member->second.function : member->second.getter();
}

// The value comes first and the name second. A member without a setter is read-only, and that
// includes the functions, which settle() enters without one.
Value* StructValue::set_property(Value** args, int) {
    auto member = members.find(args[1]);
    if (member == members.end()) throw PropertyError(this, args[1]);
    if (!member->second.setter) throw RuntimeError("cannot be assigned: ", args[1]);
    member->second.setter(args[0]);
    return args[0];
}

// The functions by name, then the settings in their order.
std::vector<std::pair<Value*, StructValue::Member>> StructValue::sorted_members() const {
    std::vector<std::pair<Value*, Member>> sorted(members.begin(), members.end());
    std::ranges::sort(sorted, [](const auto& a, const auto& b) {
        // Functions compare by text, a function precedes a setting, and two settings compare by
        // place. The mixed case has to be decided before the places, which mean nothing for
        // functions.
        if (a.second.function && b.second.function)
            return std::string(a.first->as_text()) < b.first->as_text();
        if (a.second.function || b.second.function) return a.second.function != nullptr;
        return a.second.place < b.second.place;
    });
    return sorted;
}

Value* StructValue::showProperties(Value** args, int count) {
    CharStream& stream = property_stream(args, count);
    for (const auto& [member, held] : sorted_members()) {
        const auto* function = dynamic_cast<Function*>(held.function);
        const std::string usage = function ? function->usage() : "";
        // Cuts off the owner: "a.b x" is shown as "b x". Without a dot, find() gives npos, and
        // npos + 1 wraps to 0, which keeps the whole text.
        const std::string shown = usage.empty() ? member->as_text() : usage.substr(usage.find('.') + 1);
        stream.write(
            ("  ." + shown + " : " + (function ? function->purpose() : held.purpose) + "\n").c_str());
    }
    return &ok;
}

Value* StructValue::getPropNames(Value**, int) {
    auto* names = new Array(static_cast<int>(members.size()));
    for (const auto& [member, held] : sorted_members()) names->append(member);
    return names;
}

std::vector<StructValue*> GlobalTable::all_structs() {
    // Structs known only from queued functions do not exist until the queue is settled.
    settle();
    std::vector<StructValue*> all;
    for (const auto& [name, value] : structs) all.push_back(value.get());
    return all;
}

GlobalTable& GlobalTable::instance() {
    // Created at first use and not deleted, so static functions in other source files can register
    // before main and leave the table at exit, whatever the order of their construction.
    static auto* table = new GlobalTable;
    return *table;
}

void GlobalTable::add(Function* function, const char* structName) {
    waiting.push_back({function, structName});
}

void GlobalTable::remove(Function* function) {
    auto is_it = [&](const Registration& registration) { return registration.function == function; };
    // A function still in the queue has not reached the name entries or structs, so there is
    // nothing more to undo.
    if (std::erase_if(waiting, is_it) > 0) return;
    Name* name = Name::intern(function->name());
    if (name->global && name->global->held == function) name->global->held = nullptr;
    for (auto& [structName, value] : structs) {
        auto member = value->members.find(name);
        if (member != value->members.end() && member->second.function == function)
            value->members.erase(member);
    }
}

void GlobalTable::add_property(const char* property, const char* structName, Value* (*getter)(),
                               Value* (*setter)(Value*), const char* purpose) {
    StructValue& owner = struct_value(structName);
    // Taken before the insertion. Functions already in the struct count as well, so places may
    // have gaps; only their order matters.
    const int place = static_cast<int>(owner.members.size());
    owner.members[Name::intern(property)] = {nullptr, getter, setter, purpose, place};
}

// Names are interned as late as possible: the first spelling is the one that stays.
void GlobalTable::settle() {
    // The queue is emptied before the loop, so a registration made meanwhile would join the next
    // round and not disturb this iteration.
    std::vector<Registration> registrations;
    registrations.swap(waiting);
    for (const Registration& registration : registrations) {
        Name* name = Name::intern(registration.function->name());
        if (registration.structName) {
            struct_value(registration.structName).members[name] = {registration.function};
        } else {
            ScriptGlobal& entry = global(name);
            entry.held = registration.function;
            entry.fixed = true;
        }
    }
}

ScriptGlobal& GlobalTable::global(Name* name) {
    if (!name->global) name->global = new ScriptGlobal;  // stays with the name, since C++ code may hold it
    return *name->global;
}

StructValue& GlobalTable::struct_value(const char* text) {
    Name* name = Name::intern(text);
    std::unique_ptr<StructValue>& value = structs[name];
    if (!value) value.reset(::new StructValue(name));
    ScriptGlobal& entry = global(name);
    entry.held = value.get();
    // Claims the name for the struct at each call, replacing a value that a script may have
    // assigned to it.
    entry.fixed = true;
    return *value;
}

// An entry that holds a value hides a published interface of the same name. The interface is
// looked up again each time, so a cached entry is returned only while its name is still found.
ScriptGlobal* GlobalTable::find(Name* name) {
    if (!waiting.empty()) settle();
    if (name->global && name->global->held) return name->global;
    if (!FindPublishedInterface(name->text())) return nullptr;
    std::unique_ptr<Published>& entry = published[name];
    if (!entry) {
        entry = std::make_unique<Published>(name);
        entry->global.held = &entry->value;
        entry->global.fixed = true;
    }
    return &entry->global;
}

bool GlobalTable::is_fixed(Name* name) {
    ScriptGlobal* entry = find(name);
    return entry && entry->fixed;
}

void GlobalTable::assign(Name* name, Value* value) {
    if (is_fixed(name)) throw RuntimeError("cannot be assigned: ", name->text());
    ScriptGlobal& entry = global(name);
    // The check above has already settled the queue, so new built-in names are protected too. An
    // empty entry may still be marked as fixed by a function since removed, hence the reset.
    // Assigning x = 1 records x; a following x = 2 only replaces the value.
    if (!entry.held) {
        entry.fixed = false;
        assigned.push_back(name);
    }
    entry.held = value;
}

void GlobalTable::list_held(std::vector<Value*>& held) {
    for (Name* name : assigned) held.push_back(name->global->held);
}

void GlobalTable::drop_script_globals() {
    for (Name* name : assigned) {
        // A name that a script assigned may have been claimed since by a function or struct, and
        // then it keeps its value. Further down, structs lose their settings but keep their
        // functions.
        if (!name->global->fixed) name->global->held = nullptr;
    }
    assigned.clear();
    for (auto& [name, value] : structs) {
        std::erase_if(value->members, [](const auto& member) { return !member.second.function; });
    }
}

// The classes of scene objects, the newest last.
static std::vector<TAVOClass*>& scene_classes() {
    static auto* classes = new std::vector<TAVOClass*>;
    return *classes;
}

TAVOClass::TAVOClass(const char* name, Class_ID id, unsigned superId, TAVOSuperClass* super,
                     std::initializer_list<ClassProperty> properties)
    : ValueMetaClass(name), classId(id), superId(superId), superClass(super), list(properties) {
    scene_classes().push_back(this);
}

TAVOClass::~TAVOClass() {
    // The list holds plain pointers, and of() would otherwise read a destroyed class.
    std::erase(scene_classes(), this);
}

const char* ClassProperty::type_word() const {
    switch (type) {
        case INTEGER: return "integer";
        case BOOLEAN: return "boolean";
        case STRING: return "string";
        case TIME: return "time";
        case NODE: return "node";
        case FLOAT: return "float";
        default: return "value";
    }
}

// Compares interned names by pointer, interning the listed ones only at lookup. Null means that
// the class itself lists no such property.
const ClassProperty* TAVOClass::find(Name* property) const {
    for (const ClassProperty& candidate : list) {
        if (Name::intern(candidate.name) == property) return &candidate;
    }
    return nullptr;
}

TAVOClass* TAVOClass::of(Animatable* object) {
    if (!object) return nullptr;
    const Class_ID id = object->ClassID();
    const unsigned superId = object->SuperClassID();
    // Searches from the newest, so a later class with the same two ids takes precedence over an
    // earlier one.
    for (auto c = scene_classes().rbegin(); c != scene_classes().rend(); ++c) {
        if ((*c)->id() == id && (*c)->super_id() == superId) return *c;
    }

    CStr ownName;
    object->GetClassName(ownName);
    std::string name = ownName.Data();
    if (ClassDesc* descriptor = ClassDirectory::Get().Find(superId, id)) name = descriptor->ClassName();
    for (char& c : name) {
        // Makes the name a single word: "Target Light" becomes "Target_Light". The cast is needed
        // because isalnum is undefined for negative char values.
        if (!std::isalnum(static_cast<unsigned char>(c))) c = '_';
    }
    // Each string has its own allocation, so its c_str() stays valid when the vector grows. The
    // constructor adds the new class to scene_classes(), where the loop above finds it next time.
    static auto* names = new std::vector<std::unique_ptr<std::string>>;
    names->push_back(std::make_unique<std::string>(name));
    return ::new TAVOClass(names->back()->c_str(), id, superId, nullptr, {});  // one per class, for good
}
