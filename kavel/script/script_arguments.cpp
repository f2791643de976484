/*
 * Checks and converts the arguments of primitives before a rig is touched. Count checks and most
 * converters throw, so their callers can go on without a test. ChoiceArgument and IsOfClass print
 * a warning and return instead, and their callers must look at the answer.
 */
#include "kavel/script/script_arguments.h"

#include <algorithm>
#include <cstdlib>

#include "kavel/files/section_io.h"
#include "kavel/script/resources.h"
#include "kavel/script/script_errors.h"
#include "platform/host/base/tab.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/script/wrapper.h"

namespace kavel {

void ExpectCount(const char* primitive, int expected, int count) {
    if (count != expected) throw ArgCountError(primitive, expected, count);
}

void ExpectPositional(const char* primitive, int expected, Value** args, int count) {
    // Keywords are left out of this number: `getNode rig part link:2` gives 2 here, while its
    // plain count is higher.
    const int given = positional_count(args, count);
    if (given != expected) throw ArgCountError(primitive, expected, given);
}

void ExpectAtLeast(const char* primitive, int least, int count) {
    if (count < least) throw ArgCountError(primitive, least, count);
}

void ExpectBetween(const char* primitive, int least, int most, int count) {
    if (count < least || count > most) throw ArgCountError(primitive, least, count);
}

bool BooleanKeyword(Value** args, int count, Name* keyword, bool otherwise) {
    Value* value = _get_key_arg(args, count, keyword);
    // Only an omitted keyword takes the default; one given as false still goes through as_bool.
    return value == &unsupplied ? otherwise : value->as_bool();
}

int ChoiceArgument(Value* value, std::span<Name* const* const> choices) {
    // Each choice is the address of a name variable, read at the time of the call, and the match
    // is by identity. With the Euler orders, `#yzx` is found third and gives 2.
    const auto chosen = std::ranges::find_if(choices, [value](Name* const* name) { return *name == value; });
    if (chosen != choices.end()) return int(chosen - choices.begin());
    Warn(text::UnknownChoice, value);
    return -1;
}

Control* ControllerArgument(Value* value) {
    if (value->class_tag == &TAVONode_class) RaiseTypeError(text::ControllerNotNode, value);
    Control* controller = value->as_controller();
    auto* wrapper = dynamic_cast<TAVOWrapper*>(value);
    // Tested before the null check, so a wrapper whose object is gone is reported as deleted and
    // not as a failed conversion.
    if (wrapper && wrapper->is_deleted()) RaiseDeletedRig();
    if (!controller) throw ConversionError(value, "Controller");
    return controller;
}

INode* NodeArgument(Value* value) {
    if (dynamic_cast<TAVOControl*>(value)) RaiseTypeError(text::NodeNotController, value);
    INode* node = value->as_node();
    if (!node) throw ConversionError(value, "Node");
    return node;
}

bool IsOfClass(Value* value, const ValueMetaClass& wanted) {
    if (value->class_tag == &wanted) return true;
    Warn(text::NoTextOrArray, value);
    return false;
}

INodeTab NodesOfArray(const Array& array) {
    INodeTab nodes;
    for (int i = 0; i < array.count(); ++i) {
        // The class is checked first, so an element of another class is never converted and can't
        // raise an error.
        INode* const node = array.at(i)->class_tag == &TAVONode_class ? array.at(i)->as_node() : nullptr;
        if (node) nodes.Append(1, &node);
    }
    return nodes;
}

bool IsInteger(Value* value) {
    const ValueMetaClass* c = value->class_tag;
    return c == &Integer_class || c == &WideInteger_class || c == &PointerInteger_class;
}

bool IsTimeLike(Value* value) {
    const ValueMetaClass* c = value->class_tag;
    return IsInteger(value) || c == &Float_class || c == &DoubleFloat_class || c == &TSTime_class;
}

int TimeArgument(Value* value) {
    if (!IsTimeLike(value)) RaiseTypeError(text::NoTime, value);
    return value->as_time();
}

int FrameArgument(Value* value) {
    // The product is made in 64 bits because it can leave the range of int: 20,000,000 frames of
    // 160 ticks would be 3,200,000,000. It is narrowed only after the limit test.
    const int64_t ticks = int64_t(value->as_int()) * GetTicksPerFrame();
    if (std::abs(ticks) > kLatestTime) throw ConversionError(value, "Time");
    return int(ticks);
}

}  // namespace kavel
