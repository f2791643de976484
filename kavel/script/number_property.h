// Settings that scripts know as numbers or switches, and the range that some must keep to.
#pragma once

class Value;

namespace kavel {

enum class NumberKind { Whole, Decimal, Switch, Ticks };  // the last: a number of them, or a time

Value* NumberToValue(NumberKind kind, double number);
double ValueToNumber(NumberKind kind, Value* value);

// Both bounds are allowed, and written as messages show them. Null: there is none; the upper one needs a
// lower.
void ExpectInRange(const char* name, double number, const char* low, const char* high);

// Which end of a chain or limb its twist goes to.
float TwistBiasArgument(Value* value);

}  // namespace kavel
