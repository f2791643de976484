/*
 * Defines how a script value behaves when its class adds nothing, and the constants and names that
 * other code compares by address. Generic functions call virtual methods here, and most defaults
 * raise an error naming the method, property or conversion that is lacking. Property access goes
 * from a name through a table to a read or write accessor, which is virtual again. The n_ names
 * are filled from the name table while the program loads, and are null before that.
 */
#include "platform/host/script/value.h"

#include <unordered_map>

#include "platform/host/script/function.h"
#include "platform/host/script/parser.h"
#include "platform/host/script/script_error.h"

ValueMetaClass Value_class("Value");
ValueMetaClass ValueMetaClass_class("Class");
ValueMetaClass Undefined_class("Undefined");
ValueMetaClass Ok_class("Ok");
ValueMetaClass Marker_class("Marker");
ValueMetaClass Boolean_class("Boolean");
ValueMetaClass Name_class("Name");

Constant true_value(&Boolean_class, "true");
Constant false_value(&Boolean_class, "false");
Constant undefined(&Undefined_class, "undefined");
Constant ok(&Ok_class, "ok");
Constant unsupplied(&Marker_class, "unsupplied");
Constant keyarg_marker(&Marker_class, "keywords");

std::string printed(Value* value) {
    StringStream stream;
    value->sprin1(&stream);
    return stream.text();
}

void Value::sprin1(CharStream* stream) {
    stream->write("<");
    stream->write(class_tag->class_name());
    stream->write(">");
}

// Knows no ancestor but Value. A class with a base in between has to override this, or isKindOf
// and superClassOf miss that base.
bool Value::is_kind_of(ValueMetaClass* c) {
    return c == class_tag || c == &Value_class;
}

// The names behind the accessors.
namespace {

struct Accessor {
    Name* name;
    Value* (Value::*read)();
    Value* (Value::*write)(Value*);
};

// The table is local so that it is built at the first call; at file level it would be filled
// before the n_ names further down and hold nulls.
const Accessor* find_accessor(Value* name) {
    static const Accessor accessors[] = {
        {n_bias, &Value::read_bias, &Value::write_bias},
        {n_continuity, &Value::read_continuity, &Value::write_continuity},
        {n_easeFrom, &Value::read_easeFrom, &Value::write_easeFrom},
        {n_easeTo, &Value::read_easeTo, &Value::write_easeTo},
        {n_rotation, &Value::read_rotation, &Value::write_rotation},
        {n_selected, &Value::read_selected, &Value::write_selected},
        {n_tension, &Value::read_tension, &Value::write_tension},
        {n_time, &Value::read_time, &Value::write_time},
        {n_type, &Value::read_type, &Value::write_type},
        {n_x, &Value::read_x, &Value::write_x},
        {n_y, &Value::read_y, &Value::write_y},
        {n_z, &Value::read_z, &Value::write_z},
    };
    for (const Accessor& accessor : accessors) {
        if (accessor.name == name) return &accessor;
    }
    return nullptr;
}

// The receiver is not in count, so one is added to both figures: classOf with one argument too
// many reports 1 expected and 2 given.
void need_arguments(const char* operation, int expected, int count) {
    if (count != expected) throw ArgCountError(operation, expected + 1, count + 1);
}

}  // namespace

Value* Value::get_property(Value** args, int count) {
    // The member pointer still dispatches virtually: a Point2Value answers x through its own
    // read_x, while z ends in the default below and raises.
    if (const Accessor* accessor = find_accessor(args[0])) return (this->*accessor->read)();
    throw PropertyError(this, args[0]);
}

Value* Value::set_property(Value** args, int count) {
    const Accessor* accessor = find_accessor(args[1]);
    if (!accessor) throw PropertyError(this, args[1]);
    (this->*accessor->write)(args[0]);
    return args[0];
}

// These defaults raise the same PropertyError as an unknown name. A class supports a property by
// overriding its accessors, and a read-only one by overriding the read alone.
Value* Value::read_bias() {
    throw PropertyError(this, n_bias);
}
Value* Value::read_continuity() {
    throw PropertyError(this, n_continuity);
}
Value* Value::read_easeFrom() {
    throw PropertyError(this, n_easeFrom);
}
Value* Value::read_easeTo() {
    throw PropertyError(this, n_easeTo);
}
Value* Value::read_rotation() {
    throw PropertyError(this, n_rotation);
}
Value* Value::read_selected() {
    throw PropertyError(this, n_selected);
}
Value* Value::read_tension() {
    throw PropertyError(this, n_tension);
}
Value* Value::read_time() {
    throw PropertyError(this, n_time);
}
Value* Value::read_type() {
    throw PropertyError(this, n_type);
}
Value* Value::read_x() {
    throw PropertyError(this, n_x);
}
Value* Value::read_y() {
    throw PropertyError(this, n_y);
}
Value* Value::read_z() {
    throw PropertyError(this, n_z);
}
Value* Value::write_bias(Value*) {
    throw PropertyError(this, n_bias);
}
Value* Value::write_continuity(Value*) {
    throw PropertyError(this, n_continuity);
}
Value* Value::write_easeFrom(Value*) {
    throw PropertyError(this, n_easeFrom);
}
Value* Value::write_easeTo(Value*) {
    throw PropertyError(this, n_easeTo);
}
Value* Value::write_rotation(Value*) {
    throw PropertyError(this, n_rotation);
}
Value* Value::write_selected(Value*) {
    throw PropertyError(this, n_selected);
}
Value* Value::write_tension(Value*) {
    throw PropertyError(this, n_tension);
}
Value* Value::write_time(Value*) {
    throw PropertyError(this, n_time);
}
Value* Value::write_type(Value*) {
    throw PropertyError(this, n_type);
}
Value* Value::write_x(Value*) {
    throw PropertyError(this, n_x);
}
Value* Value::write_y(Value*) {
    throw PropertyError(this, n_y);
}
Value* Value::write_z(Value*) {
    throw PropertyError(this, n_z);
}

Value* Value::copy(Value**, int) {
    throw MissingMethodError("copy", this);
}
Value* Value::delete_value(Value**, int) {
    throw MissingMethodError("delete", this);
}
Value* Value::save(Value**, int) {
    throw MissingMethodError("save", this);
}
Value* Value::get(Value**, int) {
    throw MissingMethodError("get", this);
}
Value* Value::getSubAnim(Value**, int) {
    throw MissingMethodError("getSubAnim", this);
}
Value* Value::getSubAnimName(Value**, int) {
    throw MissingMethodError("getSubAnimName", this);
}
Value* Value::getSubAnimNames(Value**, int) {
    throw MissingMethodError("getSubAnimNames", this);
}
Value* Value::numsubs(Value**, int) {
    throw MissingMethodError("numsubs", this);
}
Value* Value::showProperties(Value**, int) {
    throw MissingMethodError("showProperties", this);
}
Value* Value::getPropNames(Value**, int) {
    throw MissingMethodError("getPropNames", this);
}

Value* Value::classOf(Value**, int count) {
    need_arguments("classOf", 0, count);
    return class_tag;
}

// A class object stores no base, so two candidates are tried through is_kind_of. The test against
// class_tag keeps a base from being given as its own superclass.
Value* Value::superClassOf(Value**, int count) {
    need_arguments("superClassOf", 0, count);
    for (ValueMetaClass* base : {&Generic_class, &Function_class}) {
        if (class_tag != base && is_kind_of(base)) return base;
    }
    return &Value_class;
}

Value* Value::isKindOf(Value** args, int count) {
    need_arguments("isKindOf", 1, count);
    auto* c = dynamic_cast<ValueMetaClass*>(args[0]);
    if (!c) throw ConversionError(args[0], "Class");
    return boolean(is_kind_of(c));
}

Value* Value::equal(Value** args, int) {
    return boolean(args[0] == this);
}

// Calls the virtual equal, so a class that compares by content needs no override here. Any result
// but true_value counts as unequal.
Value* Value::not_equal(Value** args, int count) {
    return boolean(equal(args, count) != &true_value);
}

// A lacking conversion raises instead of giving zero or null, which the caller could not tell from
// a real result.
int Value::as_int() {
    throw ConversionError(this, "Integer");
}
float Value::as_float() {
    throw ConversionError(this, "Float");
}
bool Value::as_bool() {
    throw ConversionError(this, "Boolean");
}
const char* Value::as_text() {
    throw ConversionError(this, "String");
}
const char* Value::as_file_name() {
    throw ConversionError(this, "String");
}
int Value::as_time() {
    throw ConversionError(this, "Time");
}
Interval Value::as_interval() {
    throw ConversionError(this, "Interval");
}
Point2 Value::as_point2() {
    throw ConversionError(this, "Point2");
}
Point3 Value::as_point3() {
    throw ConversionError(this, "Point3");
}
Quat Value::as_quat() {
    throw ConversionError(this, "Quaternion");
}
Matrix3 Value::as_matrix3() {
    throw ConversionError(this, "Matrix3");
}
BitArray& Value::as_bitarray() {
    throw ConversionError(this, "BitArray");
}
INode* Value::as_node() {
    throw ConversionError(this, "Node");
}
Control* Value::as_controller() {
    throw ConversionError(this, "Controller");
}

// The address of ValueMetaClass_class is valid before that object is constructed, so class objects
// in different files can be made in any order. ValueMetaClass_class gets itself as its class.
ValueMetaClass::ValueMetaClass(const char* scriptClassName) : scriptClassName(scriptClassName) {
    class_tag = &ValueMetaClass_class;
}

void ValueMetaClass::sprin1(CharStream* stream) {
    stream->write(scriptClassName);
}

Constant::Constant(ValueMetaClass* c, const char* text) : text(text) {
    class_tag = c;
}

void Constant::sprin1(CharStream* stream) {
    stream->write(text);
}

// Only constants of Boolean_class convert. For undefined, ok and the markers the base raises, so
// undefined is an error here and not false.
bool Constant::as_bool() {
    if (class_tag == &Boolean_class) return this == &true_value;
    return Value::as_bool();
}

INode* Constant::as_node() {
    return this == &undefined ? nullptr : Value::as_node();
}

Control* Constant::as_controller() {
    return this == &undefined ? nullptr : Value::as_controller();
}

// Names live as long as the process: they stay out of the collector's hands, and the table outlives every
// plug-in.
Name* Name::intern(const char* text) {
    // Built at the first call, so static objects elsewhere may intern names before this file's own
    // statics are ready.
    static auto* names = new std::unordered_map<std::string, Name*>;
    if (!text) text = "";
    std::string key = text;
    for (char& c : key) {
        // Only A to Z are folded: easeFrom and EASEFROM share the key easefrom, while accented
        // capitals stay apart from their small letters.
        if (c >= 'A' && c <= 'Z') c += 'a' - 'A';
    }
    Name*& name = (*names)[key];
    // The variable refers into the map, so this assignment also stores the name. The leading ::
    // bypasses Value's own operator new.
    if (!name) name = ::new Name(text);
    return name;
}

Name::Name(const char* text) : spelling(text) {
    class_tag = &Name_class;
}

void Name::sprin1(CharStream* stream) {
    stream->write("#");
    stream->write(text());
}

#define PREDEFINED(text) Name* const n_##text = Name::intern(#text)
// Const alone would make each pointer private to this file; the extern declaration in the header
// lets others link to it. A name interned earlier elsewhere keeps that spelling.
PREDEFINED(active);
PREDEFINED(allKeys);
PREDEFINED(angle);
PREDEFINED(append);
PREDEFINED(bias);
PREDEFINED(continuity);
PREDEFINED(easeFrom);
PREDEFINED(easeTo);
PREDEFINED(horizontal);
PREDEFINED(interpolate);
PREDEFINED(left);
PREDEFINED(length);
PREDEFINED(load);
PREDEFINED(name);
PREDEFINED(noRedraw);
PREDEFINED(pos);
PREDEFINED(prompt);
PREDEFINED(quiet);
PREDEFINED(redraw);
PREDEFINED(right);
PREDEFINED(rightToLeft);
PREDEFINED(rotation);
PREDEFINED(run);
PREDEFINED(scale);
PREDEFINED(select);
PREDEFINED(selected);
PREDEFINED(selection);
PREDEFINED(slide);
PREDEFINED(start);
PREDEFINED(tension);
PREDEFINED(time);
PREDEFINED(to);
PREDEFINED(transform);
PREDEFINED(type);
PREDEFINED(vertical);
PREDEFINED(x);
PREDEFINED(y);
PREDEFINED(z);
#undef PREDEFINED

// One positional argument, the marker, a name and a value make count 4, and the result is 1. Code
// that checks how many positional arguments it got needs this figure, not count.
int positional_count(Value** args, int count) {
    for (int i = 0; i < count; ++i) {
        if (args[i] == &keyarg_marker) return i;
    }
    return count;
}

Value* _get_key_arg_or_default(Value** args, int count, Name* name, Value* otherwise) {
    // With the marker at 1 and count 4, i starts at 2 and the value is args[3]. Without a marker i
    // starts at count + 1 and the loop does not run. A last name without a value is not looked at,
    // and of duplicates the first wins.
    for (int i = positional_count(args, count) + 1; i + 1 < count; i += 2) {
        if (args[i] == name) return args[i + 1];
    }
    return otherwise;
}

// unsupplied is not undefined, so the caller can tell a missing keyword from one given as
// undefined.
Value* _get_key_arg(Value** args, int count, Name* name) {
    return _get_key_arg_or_default(args, count, name, &unsupplied);
}
