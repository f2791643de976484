// Values of the script language: numbers, texts, names, arrays and whatever else a script can hold.
//
// C++ code hands values round as plain pointers. Values made with `new` belong to the collector, which runs
// only between two top-level expressions; static ones and members of others never do. So a value may be kept
// in a plain variable until the next script run, and in a ValueFrame (script_thread.h) beyond that.
//
// The class of a value is the address in `class_tag`. Names are one object per text. Both are compared by
// address.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <vector>

#include "platform/host/base/bit_array.h"
#include "platform/host/base/interval.h"
#include "platform/host/base/matrix3.h"
#include "platform/host/base/points.h"
#include "platform/host/base/quat.h"

class CharStream;
class Control;
class FPInterface;
class INode;
class Name;
class ScriptGlobal;
class ValueMetaClass;

class Value {
  public:
    // One signature for all that generic functions call. The receiver is not among the arguments; keyword
    // arguments are, and count.
    using Operation = Value* (Value::*)(Value** args, int count);

    Value();
    virtual ~Value();
    Value(const Value&) = delete;
    Value& operator=(const Value&) = delete;
    static void* operator new(std::size_t size);
    static void operator delete(void* memory);

    ValueMetaClass* class_tag;

    virtual Value* eval() { return this; }       // compiled code computes; everything else is finished
    virtual void sprin1(CharStream* stream);     // writes the printed form
    virtual bool is_kind_of(ValueMetaClass* c);  // own class, or Value
    virtual ValueMetaClass* local_base_class() { return class_tag; }
    virtual bool comparable_with(Value* other) { return true; }  // asked before ==
    virtual void list_held(std::vector<Value*>& held) {}  // appends the values that this one keeps alive

    // Properties. get_property: the name; set_property: the new value, then the name; gives the new value.
    // The defaults send the names of the accessors below there, and know no others.
    virtual Value* get_property(Value** args, int count);
    virtual Value* set_property(Value** args, int count);

    // What the built-in generic functions call.
    virtual Value* copy(Value** args, int count);
    virtual Value* delete_value(Value** args, int count);
    virtual Value* save(Value** args, int count);
    virtual Value* get(Value** args, int count);
    virtual Value* getSubAnim(Value** args, int count);
    virtual Value* getSubAnimName(Value** args, int count);
    virtual Value* getSubAnimNames(Value** args, int count);
    virtual Value* numsubs(Value** args, int count);
    virtual Value* showProperties(Value** args, int count);
    virtual Value* getPropNames(Value** args, int count);
    virtual Value* classOf(Value** args, int count);
    virtual Value* superClassOf(Value** args, int count);
    virtual Value* isKindOf(Value** args, int count);
    virtual Value* equal(Value** args, int count);      // identity
    virtual Value* not_equal(Value** args, int count);  // the reverse of equal

    virtual Value* read_bias();
    virtual Value* read_continuity();
    virtual Value* read_easeFrom();
    virtual Value* read_easeTo();
    virtual Value* read_rotation();
    virtual Value* read_selected();
    virtual Value* read_tension();
    virtual Value* read_time();
    virtual Value* read_type();
    virtual Value* read_x();
    virtual Value* read_y();
    virtual Value* read_z();
    virtual Value* write_bias(Value* value);
    virtual Value* write_continuity(Value* value);
    virtual Value* write_easeFrom(Value* value);
    virtual Value* write_easeTo(Value* value);
    virtual Value* write_rotation(Value* value);
    virtual Value* write_selected(Value* value);
    virtual Value* write_tension(Value* value);
    virtual Value* write_time(Value* value);
    virtual Value* write_type(Value* value);
    virtual Value* write_x(Value* value);
    virtual Value* write_y(Value* value);
    virtual Value* write_z(Value* value);

    // Conversions. One that a class lacks raises a ConversionError. Numbers and times stand for each other: a
    // number is a count of frames. Texts hold during the call.
    virtual int as_int();
    virtual float as_float();
    virtual bool as_bool();
    virtual const char* as_text();
    virtual const char* as_file_name();
    virtual int as_time();  // ticks
    virtual Interval as_interval();
    virtual Point2 as_point2();
    virtual Point3 as_point3();
    virtual Quat as_quat();
    virtual Matrix3 as_matrix3();
    virtual BitArray& as_bitarray();
    virtual INode* as_node();          // `undefined` gives null
    virtual Control* as_controller();  // `undefined` and a deleted controller give null

  private:
    friend class Collector;
    Value* previous = nullptr;  // neighbours among the collector's values; null for all others
    Value* next = nullptr;
    unsigned reachedBy = 0;  // the collection that last reached this value
};

std::string printed(Value* value);  // the printed form

// The class object of one value class. Made by static objects while a library loads: it keeps only the
// address of the name.
class ValueMetaClass : public Value {
  public:
    explicit ValueMetaClass(const char* scriptClassName);
    const char* class_name() const { return scriptClassName; }
    void sprin1(CharStream* stream) override;

  private:
    const char* scriptClassName;
};

extern ValueMetaClass Value_class;
extern ValueMetaClass ValueMetaClass_class;
extern ValueMetaClass Undefined_class;
extern ValueMetaClass Ok_class;
extern ValueMetaClass Marker_class;
extern ValueMetaClass Boolean_class;
extern ValueMetaClass Name_class;
extern ValueMetaClass Integer_class;
extern ValueMetaClass WideInteger_class;
extern ValueMetaClass PointerInteger_class;
extern ValueMetaClass Float_class;
extern ValueMetaClass DoubleFloat_class;
extern ValueMetaClass String_class;
extern ValueMetaClass TSTime_class;
extern ValueMetaClass TSInterval_class;
extern ValueMetaClass Point2Value_class;
extern ValueMetaClass Point3Value_class;
extern ValueMetaClass QuatValue_class;
extern ValueMetaClass Matrix3Value_class;
extern ValueMetaClass BitArrayValue_class;
extern ValueMetaClass Array_class;
extern ValueMetaClass InterfaceValue_class;

// A text of which there is one object. Letter case is ignored; the text is that of the first spelling.
class Name : public Value {
  public:
    static Name* intern(const char* text);

    const char* text() const { return spelling.c_str(); }
    void sprin1(CharStream* stream) override;
    const char* as_text() override { return text(); }
    const char* as_file_name() override { return text(); }

  private:
    friend class GlobalTable;
    explicit Name(const char* text);
    std::string spelling;
    ScriptGlobal* global = nullptr;  // what the name stands for as a word, null when nothing
};

// Names that exist from the start, compared by C++ code without interning them.
using PredefinedName = Name* const;
extern PredefinedName n_active, n_allKeys, n_angle, n_append, n_bias, n_continuity, n_easeFrom, n_easeTo,
    n_horizontal, n_interpolate, n_left, n_length, n_load, n_name, n_noRedraw, n_pos, n_prompt, n_quiet,
    n_redraw, n_right, n_rightToLeft, n_rotation, n_run, n_scale, n_select, n_selected, n_selection, n_slide,
    n_start, n_tension, n_time, n_to, n_transform, n_type, n_vertical, n_x, n_y, n_z;

// A value that exists once and is compared by address.
class Constant : public Value {
  public:
    Constant(ValueMetaClass* c, const char* text);
    void sprin1(CharStream* stream) override;
    bool as_bool() override;
    INode* as_node() override;
    Control* as_controller() override;

  private:
    const char* text;
};

extern Constant true_value;
extern Constant false_value;
extern Constant undefined;
extern Constant ok;
extern Constant unsupplied;     // in place of a keyword argument that was not given
extern Constant keyarg_marker;  // stands before the keyword arguments

inline Value* boolean(bool on) {
    return on ? &true_value : &false_value;
}

// Keyword arguments follow the positional ones: the marker, then pairs of name and value, all counted. Those
// that nobody reads are ignored.
Value* _get_key_arg(Value** args, int count, Name* name);  // unsupplied when absent
Value* _get_key_arg_or_default(Value** args, int count, Name* name, Value* otherwise);
int positional_count(Value** args, int count);

// Everything that counts: compared by content, converted to each other.
class Number : public Value {
  public:
    int as_int() override;  // toward zero; an error beyond its range
    float as_float() override { return static_cast<float>(number()); }
    bool as_bool() override { return number() != 0; }
    int as_time() override;
    Value* equal(Value** args, int count) override;
    virtual double number() const = 0;  // a time's frames
};

class Integer : public Number {
  public:
    explicit Integer(int value);
    void sprin1(CharStream* stream) override;
    int as_int() override { return value; }
    double number() const override { return value; }
    const int value;
};

class WideInteger : public Number {
  public:
    explicit WideInteger(int64_t value);
    void sprin1(CharStream* stream) override;
    double number() const override { return static_cast<double>(value); }
    const int64_t value;
};

class PointerInteger : public Number {
  public:
    explicit PointerInteger(intptr_t value);
    void sprin1(CharStream* stream) override;
    double number() const override { return static_cast<double>(value); }
    const intptr_t value;
};

class Float : public Number {
  public:
    explicit Float(float value);
    void sprin1(CharStream* stream) override;
    double number() const override { return value; }
    const float value;
};

class DoubleFloat : public Number {
  public:
    explicit DoubleFloat(double value);
    void sprin1(CharStream* stream) override;
    double number() const override { return value; }
    const double value;
};

class TSTime : public Number {
  public:
    static Value* intern(int ticks);
    void sprin1(CharStream* stream) override;
    bool as_bool() override;
    int as_time() override { return ticks; }
    double number() const override;
    const int ticks;

  private:
    explicit TSTime(int ticks);
};

class String : public Value {
  public:
    explicit String(const char* text);
    explicit String(const std::string& text) : String(text.c_str()) {}
    void sprin1(CharStream* stream) override;  // bare
    const char* as_text() override { return text.c_str(); }
    const char* as_file_name() override { return text.c_str(); }
    Value* equal(Value** args, int count) override;
    const std::string text;
};

class TSInterval : public Value {
  public:
    TSInterval(int start, int end);  // ticks
    void sprin1(CharStream* stream) override;
    Interval as_interval() override { return interval; }
    const Interval interval;
};

class Point2Value : public Value {
  public:
    explicit Point2Value(const Point2& point);
    Point2Value(float x, float y);
    void sprin1(CharStream* stream) override;
    Value* read_x() override;
    Value* read_y() override;
    Value* equal(Value** args, int count) override;
    Point2 as_point2() override { return point; }
    const Point2 point;
};

class Point3Value : public Value {
  public:
    explicit Point3Value(const Point3& point);
    Point3Value(float x, float y, float z);
    void sprin1(CharStream* stream) override;
    Value* read_x() override;
    Value* read_y() override;
    Value* read_z() override;
    Value* equal(Value** args, int count) override;
    Point3 as_point3() override { return point; }
    const Point3 point;
};

class QuatValue : public Value {
  public:
    explicit QuatValue(const Quat& quat);
    void sprin1(CharStream* stream) override;
    Quat as_quat() override { return quat; }
    const Quat quat;
};

class Matrix3Value : public Value {
  public:
    explicit Matrix3Value(const Matrix3& matrix);
    void sprin1(CharStream* stream) override;
    Matrix3 as_matrix3() override { return matrix; }
    const Matrix3 matrix;
};

// Positions count from 1 in scripts, from 0 in the bits.
class BitArrayValue : public Value {
  public:
    explicit BitArrayValue(const BitArray& bits);
    void sprin1(CharStream* stream) override;
    BitArray& as_bitarray() override { return bits; }
    BitArray bits;
};

// Shared, not copied: what is appended is seen by everybody who holds the array.
class Array : public Value {
  public:
    explicit Array(int room);
    void append(Value* value) { items.push_back(value); }
    int count() const { return static_cast<int>(items.size()); }
    Value* at(int i) const { return items[i]; }  // from 0
    void put(int i, Value* value) { items[i] = value; }
    void sprin1(CharStream* stream) override;
    void list_held(std::vector<Value*>& held) override;
    Value* get_property(Value** args, int count) override;

  private:
    std::vector<Value*> items;
};

// Holds a published interface, which stays its library's.
class InterfaceValue : public Value {
  public:
    explicit InterfaceValue(FPInterface* interface);
    FPInterface* const interface;
};
