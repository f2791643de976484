// Numbers, texts, points and the like: how they print, compare and convert.
#include <charconv>
#include <cmath>
#include <limits>

#include "platform/host/core/scene_time.h"
#include "platform/host/script/parser.h"
#include "platform/host/script/script_error.h"

// Constructors put the address of one of these objects into class_tag. The texts can differ from
// the C++ names: TSTime is "Time" and QuatValue is "Quaternion".
ValueMetaClass Integer_class("Integer");
ValueMetaClass WideInteger_class("WideInteger");
ValueMetaClass PointerInteger_class("PointerInteger");
ValueMetaClass Float_class("Float");
ValueMetaClass DoubleFloat_class("DoubleFloat");
ValueMetaClass String_class("String");
ValueMetaClass TSTime_class("Time");
ValueMetaClass TSInterval_class("Interval");
ValueMetaClass Point2Value_class("Point2");
ValueMetaClass Point3Value_class("Point3");
ValueMetaClass QuatValue_class("Quaternion");
ValueMetaClass Matrix3Value_class("Matrix3");
ValueMetaClass BitArrayValue_class("BitArray");
ValueMetaClass Array_class("Array");
ValueMetaClass InterfaceValue_class("Interface");

namespace {

// The fewest digits that give the same number again, with a point: "12.0".
template <class Real>
std::string real_text(Real value) {
    if (std::isnan(value)) return "nan";
    if (std::isinf(value)) return value < 0 ? "-inf" : "inf";
    double size = std::fabs(value);
    // Very small and very large numbers switch to an exponent, so 1e9 prints as "1e+09" and not as
    // a row of zeros. Zero is named separately because it lies below the lower limit.
    bool plain = size == 0 || (size >= 1e-4 && size < 1e9);
    char text[64];
    // Called with the original type, not with the double above: a float 0.1 prints as "0.1",
    // whereas its double form would show the digits of the rounding error.
    auto end = std::to_chars(text, text + sizeof text, value,
                             plain ? std::chars_format::fixed : std::chars_format::scientific);
    std::string result(text, end.ptr);
    if (plain && result.find('.') == std::string::npos) result += ".0";
    return result;
}

std::string time_text(int ticks) {
    int frame = GetTicksPerFrame();
    // Only whole frames are written in frames, so no precision is lost. With 160 ticks to a frame,
    // 480 becomes "3f" and 500 stays "500t".
    return ticks % frame == 0 ? std::to_string(ticks / frame) + "f" : std::to_string(ticks) + "t";
}

std::string point_text(const Point3& p) {
    return "[" + real_text(p.x) + ", " + real_text(p.y) + ", " + real_text(p.z) + "]";
}

// A text as one writes it.
std::string quoted(const std::string& text) {
    // Escapes quotes, backslashes, line feeds and tabs; other characters pass unchanged.
    std::string result = "\"";
    for (char c : text) {
        switch (c) {
            case '"': result += "\\\""; break;
            case '\\': result += "\\\\"; break;
            case '\n': result += "\\n"; break;
            case '\t': result += "\\t"; break;
            default: result += c;
        }
    }
    return result + "\"";
}

void write(CharStream* stream, const std::string& text) {
    stream->write(text.c_str());
}

}  // namespace

int Number::as_int() {
    double whole = std::trunc(number());
    constexpr double lowest = std::numeric_limits<int>::min(), highest = std::numeric_limits<int>::max();
    // Written as a negation so that nan, which fails every comparison, is rejected as well. The
    // check must come before the cast, whose result is undefined outside the range of int.
    // Fractions are cut toward zero: -2.7 becomes -2.
    if (!(whole >= lowest && whole <= highest)) throw ConversionError(this, "Integer");
    return static_cast<int>(whole);
}

int Number::as_time() {
    // A plain number counts frames. With 160 ticks to a frame, 1.5 gives 240; anything between two
    // ticks goes to the nearer one.
    double ticks = std::round(number() * GetTicksPerFrame());
    if (!(ticks >= EarliestTime && ticks <= LatestTime)) throw ConversionError(this, "Time");
    return static_cast<int>(ticks);
}

Value* Number::equal(Value** args, int) {
    // Different classes of numbers compare by their amount. A value that is no number is unequal,
    // not an error.
    auto* other = dynamic_cast<Number*>(args[0]);
    return boolean(other && number() == other->number());
}

Integer::Integer(int value) : value(value) {
    class_tag = &Integer_class;
}
void Integer::sprin1(CharStream* stream) {
    write(stream, std::to_string(value));
}

WideInteger::WideInteger(int64_t value) : value(value) {
    class_tag = &WideInteger_class;
}
void WideInteger::sprin1(CharStream* stream) {
    write(stream, std::to_string(value));
}

PointerInteger::PointerInteger(intptr_t value) : value(value) {
    class_tag = &PointerInteger_class;
}
void PointerInteger::sprin1(CharStream* stream) {
    write(stream, std::to_string(value));
}

Float::Float(float value) : value(value) {
    class_tag = &Float_class;
}
void Float::sprin1(CharStream* stream) {
    write(stream, real_text(value));
}

DoubleFloat::DoubleFloat(double value) : value(value) {
    class_tag = &DoubleFloat_class;
}
void DoubleFloat::sprin1(CharStream* stream) {
    write(stream, real_text(value));
}

TSTime::TSTime(int ticks) : ticks(ticks) {
    class_tag = &TSTime_class;
}
Value* TSTime::intern(int ticks) {
    // Makes a new object at each call despite the name, so equal times cannot be recognised by
    // comparing pointers.
    return new TSTime(ticks);
}
void TSTime::sprin1(CharStream* stream) {
    write(stream, time_text(ticks));
}
bool TSTime::as_bool() {
    return Value::as_bool();
}
double TSTime::number() const {
    // The cast keeps parts of a frame: 240 ticks at 160 per frame are 1.5, where integer division
    // would give 1.
    return static_cast<double>(ticks) / GetTicksPerFrame();
}

// Null becomes the empty text, because a std::string must not be built from a null pointer.
String::String(const char* text) : text(text ? text : "") {
    class_tag = &String_class;
}
void String::sprin1(CharStream* stream) {
    // Prints the bare text without quotes. Quotes appear only around texts inside an array.
    write(stream, text);
}
Value* String::equal(Value** args, int) {
    auto* other = dynamic_cast<String*>(args[0]);
    return boolean(other && text == other->text);
}

TSInterval::TSInterval(int start, int end) : interval(start, end) {
    class_tag = &TSInterval_class;
}
void TSInterval::sprin1(CharStream* stream) {
    write(stream, "(interval " + time_text(interval.Start()) + " " + time_text(interval.End()) + ")");
}

Point2Value::Point2Value(const Point2& point) : point(point) {
    class_tag = &Point2Value_class;
}
// Delegates to the constructor above, which leaves a single place that sets the class tag.
Point2Value::Point2Value(float x, float y) : Point2Value(Point2(x, y)) {}
void Point2Value::sprin1(CharStream* stream) {
    write(stream, "[" + real_text(point.x) + ", " + real_text(point.y) + "]");
}
Value* Point2Value::read_x() {
    // The script gets a copy of the component; the point does not change with it.
    return new Float(point.x);
}
Value* Point2Value::read_y() {
    return new Float(point.y);
}
Value* Point2Value::equal(Value** args, int) {
    auto* other = dynamic_cast<Point2Value*>(args[0]);
    return boolean(other && point == other->point);
}

Point3Value::Point3Value(const Point3& point) : point(point) {
    class_tag = &Point3Value_class;
}
Point3Value::Point3Value(float x, float y, float z) : Point3Value(Point3(x, y, z)) {}
void Point3Value::sprin1(CharStream* stream) {
    write(stream, point_text(point));
}
Value* Point3Value::read_x() {
    return new Float(point.x);
}
Value* Point3Value::read_y() {
    return new Float(point.y);
}
Value* Point3Value::read_z() {
    return new Float(point.z);
}
Value* Point3Value::equal(Value** args, int) {
    auto* other = dynamic_cast<Point3Value*>(args[0]);
    return boolean(other && point == other->point);
}

QuatValue::QuatValue(const Quat& quat) : quat(quat) {
    class_tag = &QuatValue_class;
}
void QuatValue::sprin1(CharStream* stream) {
    write(stream, "(quat " + real_text(quat.x) + " " + real_text(quat.y) + " " + real_text(quat.z) + " " +
                      real_text(quat.w) + ")");
}

Matrix3Value::Matrix3Value(const Matrix3& matrix) : matrix(matrix) {
    class_tag = &Matrix3Value_class;
}
void Matrix3Value::sprin1(CharStream* stream) {
    write(stream, "(matrix3 " + point_text(matrix.Row(0)) + " " + point_text(matrix.Row(1)) + " " +
                      point_text(matrix.Row(2)) + " " + point_text(matrix.Row(3)) + ")");
}

BitArrayValue::BitArrayValue(const BitArray& bits) : bits(bits) {
    class_tag = &BitArrayValue_class;
}
void BitArrayValue::sprin1(CharStream* stream) {
    std::string text;
    for (int i = 0; i < bits.Size(); ++i) {
        // Bits count from 0 here and from 1 in scripts: bits 0 and 4 print as "(bitArray #[1,
        // 5])". read_element() uses the same numbering.
        if (bits.Test(i)) text += (text.empty() ? "" : ", ") + std::to_string(i + 1);
    }
    write(stream, "(bitArray #[" + text + "])");
}

Array::Array(int room) {
    class_tag = &Array_class;
    // Room only reserves memory. The array starts with no elements, so callers have to append
    // rather than put by index.
    if (room > 0) items.reserve(room);
}

// An array may hold itself: what is being printed already, or lies very deep, prints as dots.
void Array::sprin1(CharStream* stream) {
    constexpr size_t deepest = 50;
    // Shared by the nested calls: it lists the arrays now being printed, outermost first. 51
    // levels are written out, and an array below them becomes dots, which also limits the
    // recursion.
    static auto* open = new std::vector<const Array*>;
    for (const Array* array : *open) {
        if (array == this || open->size() > deepest) return write(stream, "#[...]");
    }
    // The destructor removes the entry even when printing an element throws. An entry left behind
    // would make that array print as dots from then on.
    struct Opened {
        explicit Opened(const Array* array) { open->push_back(array); }
        ~Opened() { open->pop_back(); }
    } opened(this);
    write(stream, "#[");
    for (int i = 0; i < count(); ++i) {
        if (i > 0) write(stream, ", ");
        // With quotes, the text "1, 2" remains distinguishable from two numbers.
        if (auto* text = dynamic_cast<String*>(at(i))) {
            write(stream, quoted(text->text));
        } else {
            at(i)->sprin1(stream);
        }
    }
    write(stream, "]");
}

void Array::list_held(std::vector<Value*>& held) {
    // Appends to the list and keeps what others have put there. An element held twice is listed
    // twice.
    held.insert(held.end(), items.begin(), items.end());
}

Value* Array::get_property(Value** args, int count) {
    static Name* const countName = Name::intern("count");
    // Names are interned, so comparing pointers is enough. The parameter count hides the method,
    // hence this->.
    if (args[0] == countName) return new Integer(this->count());
    return Value::get_property(args, count);
}

InterfaceValue::InterfaceValue(FPInterface* interface) : interface(interface) {
    class_tag = &InterfaceValue_class;
}
