// Built-in functions: generics, texts, arrays, and the values that have no literal.
#include <cmath>
#include <cstdio>
#include <memory>

#include "platform/host/script/builtin_arguments.h"
#include "platform/host/script/function.h"
#include "platform/host/script/parser.h"
#include "platform/host/script/running.h"
#include "platform/host/script/script_error.h"
#include "platform/host/script/script_thread.h"
#include "platform/host/script/wrapper.h"
#include "platform/windows/new_file.h"
#include "platform/windows/runtime.h"

void expect_arguments(const char* name, int expected, Value** args, int count) {
    // Keywords and their values don't count, so a call with an extra `to:` still passes.
    const int given = positional_count(args, count);
    if (given != expected) throw ArgCountError(name, expected, given);
}

INode* node_argument(Value* value) {
    INode* node = value->as_node();
    if (!node) throw ConversionError(value, "Node");
    return node;
}

Control* controller_argument(Value* value) {
    // A wrapper must confirm that its object still exists before it is asked for the controller.
    if (auto* wrapper = dynamic_cast<TAVOWrapper*>(value)) wrapper->check_alive();
    Control* control = value->as_controller();
    if (!control) throw ConversionError(value, "Controller");
    return control;
}

Array* array_argument(Value* value) {
    auto* array = dynamic_cast<Array*>(value);
    if (!array) throw ConversionError(value, "Array");
    return array;
}

CharStream& property_stream(Value** args, int count) {
    Value* to = _get_key_arg_or_default(args, count, n_to, script_thread().output);
    auto* stream = dynamic_cast<CharStream*>(to);
    if (!stream) throw TypeError("to", to, &CharStream_class);
    return *stream;
}

// With a count of 3, the number 1 gives 0 and 3 gives 2, while 0 and 4 are errors. With a count of
// 0 every number is refused.
int index_argument(Value* value, int count) {
    const int i = value->as_int();
    if (i < 1 || i > count) throw RuntimeError("index out of range: ", value);
    return i - 1;
}

namespace {

constexpr int LONGEST_RANGE = 10'000'000;
// The highest number that bitArray accepts. The set grows up to its highest number, so a single
// large entry decides how much memory it takes.
constexpr int LARGEST_BIT = 1'000'000;

// Hands the call to one operation of every value.
class ValueGeneric : public Generic {
  public:
    ValueGeneric(const char* name, Value::Operation operation, const char* arguments, const char* purpose)
        : Generic(name, {arguments, purpose}), operation(operation) {}

    // The arguments arrive unevaluated. They are evaluated from left to right, keywords included,
    // then the first becomes the value whose operation runs and the rest become that operation's
    // arguments.
    Value* apply(Value** args, int count, CallContext*) override {
        // Without a first value there is nothing to call the operation on. Further arguments are
        // left for the operation itself to check.
        if (count < 1) throw ArgCountError(name(), 1, count);
        ValueFrame evaluated(count);
        for (int i = 0; i < count; ++i) evaluated[i] = args[i]->eval();
        return (evaluated[0]->*operation)(evaluated.values() + 1, count - 1);
    }

  private:
    Value::Operation operation;
};

// Each row ties a script name to a member of Value. The member behind "delete" has a longer name
// because `delete` is a reserved word in C++.
ValueGeneric generics[] = {
    {"copy", &Value::copy, "value", "A copy of a controller or key."},
    {"delete", &Value::delete_value, "value",
     "Deletes a node (of a rig: the rig), a key, or what else can be deleted."},
    {"save", &Value::save, "value \"file\"", "Saves a motion flow, like `saveMoFlowFile`."},
    {"get", &Value::get, "value", "Nothing in this host."},
    {"getSubAnim", &Value::getSubAnim, "value index",
     "A track below a controller or object, by its number from 1 or its name."},
    {"getSubAnimName", &Value::getSubAnimName, "value index", "The name of that track."},
    {"getSubAnimNames", &Value::getSubAnimNames, "value",
     "The names of all tracks below a controller or object."},
    {"numsubs", &Value::numsubs, "value", "How many tracks lie below it."},
    {"showProperties", &Value::showProperties, "value to:stream",
     "Lists what can be read and set there: of a node, a controller, a key, a clip, or of `kavel`, `mocap`, "
     "`themixer` and `KavFilter`. With `to:` into a stringStream."},
    {"getPropNames", &Value::getPropNames, "value", "The same names as an array."},
    {"classOf", &Value::classOf, "value", "Its class."},
    {"superClassOf", &Value::superClassOf, "value", "The class above that."},
    {"isKindOf", &Value::isKindOf, "value class", "Whether it belongs to the class."},
};

// `print "% of %" 3 10 20` writes "3 of 10 20": the first two numbers fill the marks, and the
// third finds none and is added after a space.
Value* print(Value** args, int count) {
    const int given = positional_count(args, count);
    if (given < 1) throw ArgCountError("print", 1, given);
    Value* to = _get_key_arg_or_default(args, count, n_to, script_thread().output);
    auto* stream = dynamic_cast<CharStream*>(to);
    if (!stream) throw TypeError("to", to, &CharStream_class);

    std::string line = printed(args[0]);
    // Only a text in first position has its % signs filled. With any other first value the search
    // is off from the start, and all further values are appended.
    size_t place = args[0]->class_tag == &String_class ? 0 : std::string::npos;
    for (int i = 1; i < given; ++i) {
        const std::string text = printed(args[i]);
        // Once no % is left, the place stays at npos and the remaining values are appended without
        // another search.
        if (place != std::string::npos) place = line.find('%', place);
        if (place == std::string::npos) {
            line += " " + text;
        } else {
            line.replace(place, 1, text);
            // The search goes on behind the inserted text, so a % inside a value, as in "50%", is
            // not filled by the next one.
            place += text.size();
        }
    }
    stream->write((line + "\n").c_str());
    return &ok;
}

Value* class_name(Value** args, int count) {
    expect_arguments("className", 1, args, count);
    // What classOf gives need not be a class value; without one there is no name to return.
    auto* c = dynamic_cast<ValueMetaClass*>(args[0]->classOf(nullptr, 0));
    if (!c) throw MissingMethodError("className", args[0]);
    return Name::intern(c->class_name());
}

// Changes the given array itself and returns ok, not the array.
Value* append(Value** args, int count) {
    expect_arguments("append", 2, args, count);
    array_argument(args[0])->append(args[1]);
    return &ok;
}

Value* position_of(Value** args, int count) {
    expect_arguments("positionOf", 2, args, count);
    Array* array = array_argument(args[0]);
    for (int i = 0; i < array->count(); ++i) {
        Value* item = array->at(i);
        // Values that can't be compared with the item are passed over before equal is called. Of
        // several equal items the first one counts.
        if (args[1]->comparable_with(item) && args[1]->equal(&item, 1)->as_bool()) return new Integer(i + 1);
    }
    return new Integer(0);
}

Value* contains(Value** args, int count) {
    expect_arguments("contains", 2, args, count);
    // Upper and lower case differ, and an empty part is found in every text.
    return boolean(std::string(args[0]->as_text()).find(args[1]->as_text()) != std::string::npos);
}

Value* range(Value** args, int count) {
    expect_arguments("range", 2, args, count);
    // In 64 bits neither the difference of two distant ints nor the step past the largest int
    // overflows, so the check below holds and the loop ends.
    const int64_t first = args[0]->as_int(), last = args[1]->as_int();
    // Checked before the array is made. `range 1 10000000` has a difference of 9999999 and just
    // passes.
    if (last - first >= LONGEST_RANGE) throw RuntimeError("the range is too long");
    // `range 1 3` asks for 3 - 1 + 1 = 3 places. When last is below first the array stays empty,
    // which is no error.
    auto* array = new Array(static_cast<int>(last < first ? 0 : last - first + 1));
    for (int64_t i = first; i <= last; ++i) array->append(new Integer(static_cast<int>(i)));
    return array;
}

Value* evaluate(Value** args, int count) {
    expect_arguments("evaluate", 1, args, count);
    return evaluate_text(args[0]->as_text());
}

Value* write_file(Value** args, int count) {
    expect_arguments("writeFile", 2, args, count);
    const char* path = args[0]->as_file_name();
    const std::string text = args[1]->as_text();
    // A failed write becomes a script error, so a script that goes on after this call knows that
    // the file was written.
    if (!WriteWholeFile(path, text.data(), text.size())) throw RuntimeError("cannot be written: ", path);
    return &ok;
}

Value* make_interval(Value** args, int count) {
    expect_arguments("interval", 2, args, count);
    return new TSInterval(args[0]->as_time(), args[1]->as_time());
}

Value* make_quat(Value** args, int count) {
    expect_arguments("quat", 4, args, count);
    return new QuatValue(
        Quat(args[0]->as_float(), args[1]->as_float(), args[2]->as_float(), args[3]->as_float()));
}

Value* make_matrix3(Value** args, int count) {
    expect_arguments("matrix3", 4, args, count);
    return new Matrix3Value(
        Matrix3(args[0]->as_point3(), args[1]->as_point3(), args[2]->as_point3(), args[3]->as_point3()));
}

// Numbers count from 1 in the script and from 0 in the set: an array of 1 and 5 sets bits 0 and 4.
// A number given twice sets the same bit again, and an empty array gives an empty set.
Value* make_bit_array(Value** args, int count) {
    expect_arguments("bitArray", 1, args, count);
    Array* positions = array_argument(args[0]);
    BitArray bits;
    for (int i = 0; i < positions->count(); ++i) {
        const int bit = index_argument(positions->at(i), LARGEST_BIT);
        // Grows only when the bit lies past the end, so a small number after a large one doesn't
        // shorten the set.
        if (bit >= bits.Size()) bits.Resize(bit + 1, true);
        bits.Set(bit);
    }
    return new BitArrayValue(bits);
}

Value* make_string_stream(Value** args, int count) {
    expect_arguments("stringStream", 1, args, count);
    return new StringStream(args[0]->as_text());
}

// READS_ONLY stands at the functions that only look at their arguments or make a new value. Those
// that write, change an array or run a script have 0, and evaluate is among them because its text
// can do anything a script can.
Primitive functions[] = {
    {"print", nullptr, print, 0, "value ... to:stream",
     "Writes a line. Each % in a text is replaced by the next of the other values; what is left of them "
     "follows."},
    {"className", nullptr, class_name, Primitive::READS_ONLY, "value", "The name of its class: `#Node`."},
    {"append", nullptr, append, 0, "array value", "Adds the value at the end of the array."},
    {"positionOf", nullptr, position_of, Primitive::READS_ONLY, "array value",
     "Where the value stands in the array, from 1; 0 when it isn't there."},
    {"contains", nullptr, contains, Primitive::READS_ONLY, "text part",
     "Whether the text contains the part."},
    {"range", nullptr, range, Primitive::READS_ONLY, "first last",
     "An array of the whole numbers from first to last, for `for i in range 1 3 { }`."},
    {"evaluate", nullptr, evaluate, 0, "text", "Runs a text as a script and gives its last value."},
    {"writeFile", nullptr, write_file, 0, "\"file\" text", "Writes a text file."},
    {"interval", nullptr, make_interval, Primitive::READS_ONLY, "start end",
     "A range of time: `interval 0f 90f`."},
    {"quat", nullptr, make_quat, Primitive::READS_ONLY, "x y z w", "A rotation as a quaternion."},
    {"matrix3", nullptr, make_matrix3, Primitive::READS_ONLY, "x y z place",
     "A transform from its three axes and its place, each a point."},
    {"bitArray", nullptr, make_bit_array, Primitive::READS_ONLY, "array",
     "The set of the numbers in the array."},
    {"stringStream", nullptr, make_string_stream, Primitive::READS_ONLY, "text",
     "A text that can be written to and read like a file. Its `.text` is all of it."},
};

// Both chapters are built from the tables above and must stay below them, since objects in one
// source file are initialised in the order of their definitions.
const ReferenceChapter genericsHelp("Any value", generics);
const ReferenceChapter functionsHelp("Values and texts", functions);

}  // namespace
