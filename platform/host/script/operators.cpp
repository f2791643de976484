/*
 * Does the arithmetic of scripts on finished values. calculate chooses by the types of its
 * operands: a string on the left joins text, two integers or a sum with a time are computed in
 * whole numbers, and the rest goes through amount as double and ends as a Float. Results that do
 * not fit raise a script error instead of wrapping around.
 */
#include "platform/host/script/operators.h"

#include <cmath>
#include <limits>

#include "platform/host/script/script_error.h"
#include "platform/host/script/value.h"

double amount(Value* value) {
    auto* number = dynamic_cast<Number*>(value);
    return number ? number->number() : value->as_float();
}

static double calculated(double a, char sign, double b) {
    switch (sign) {
        case '+': return a + b;
        case '-': return a - b;
        case '*': return a * b;
    }
    if (b == 0) throw RuntimeError("division by zero");
    return a / b;
}

template <class Int>
static Int in_range(Int result, Int lowest, Int highest) {
    // Put as a negation so that NaN, for which both comparisons are false, is refused too.
    if (!(result >= lowest && result <= highest)) throw RuntimeError("the result is out of range");
    return result;
}

// Any two ints fit: their product has 63 bits.
static int calculated(int a, char sign, int b) {
    if (sign == '/' && b == 0) throw RuntimeError("division by zero");
    // In 64 bits even -2147483648 / -1 is computed properly and then refused as out of range.
    // Integers divide without a remainder: 7 / 2 gives 3.
    const int64_t wide = a;
    const int64_t result = sign == '+'   ? wide + b
                           : sign == '-' ? wide - b
                           : sign == '*' ? wide * b
                                         : wide / b;
    using Limits = std::numeric_limits<int>;
    return static_cast<int>(in_range<int64_t>(result, Limits::min(), Limits::max()));
}

Value* calculate(Value* left, char sign, Value* right) {
    // Only the left side decides: "a" + 1 gives "a1", but 1 + "a" is treated as numbers.
    if (auto* text = dynamic_cast<String*>(left); text && sign == '+') {
        return new String(text->text + printed(right));
    }
    if (left->class_tag == &Integer_class && right->class_tag == &Integer_class) {
        return new Integer(calculated(left->as_int(), sign, right->as_int()));
    }
    const bool isTime = left->class_tag == &TSTime_class || right->class_tag == &TSTime_class;
    // A time that is multiplied or divided falls through and gives a Float.
    if (isTime && (sign == '+' || sign == '-')) {
        return TSTime::intern(calculated(left->as_time(), sign, right->as_time()));
    }
    constexpr double largest = std::numeric_limits<float>::max();
    return new Float(
        static_cast<float>(in_range(calculated(amount(left), sign, amount(right)), -largest, largest)));
}

Value* negative(Value* value) {
    // Subtracting from 0 brings the range check along: the lowest integer has no positive
    // counterpart and raises an error.
    if (value->class_tag == &Integer_class) return new Integer(calculated(0, '-', value->as_int()));
    if (value->class_tag == &TSTime_class) return TSTime::intern(calculated(0, '-', value->as_time()));
    return new Float(static_cast<float>(-amount(value)));
}
