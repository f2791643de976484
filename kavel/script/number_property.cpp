/*
 * Converts between script values and plain doubles by kind of number, and checks ranges whose
 * bounds are text, so that the bound compared is also the one a message shows.
 */
#include "kavel/script/number_property.h"

#include <cmath>
#include <cstdlib>

#include "kavel/script/script_errors.h"
#include "platform/host/script/value.h"

namespace kavel {

Value* NumberToValue(NumberKind kind, double number) {
    if (kind == NumberKind::Whole || kind == NumberKind::Ticks) return new Integer(static_cast<int>(number));
    if (kind == NumberKind::Decimal) return new Float(static_cast<float>(number));
    return boolean(number != 0);
}

double ValueToNumber(NumberKind kind, Value* value) {
    // Setting takes a time or a plain number, though reading gives an Integer.
    if (kind == NumberKind::Ticks)
        return value->class_tag == &TSTime_class ? value->as_time() : value->as_int();
    if (kind == NumberKind::Whole) return value->as_int();
    return kind == NumberKind::Decimal ? value->as_float() : value->as_bool();
}

void ExpectInRange(const char* name, double number, const char* low, const char* high) {
    if (!low) return;
    // NaN and infinity fail even without an upper bound. strtof stops at a suffix, so "0.01f"
    // reads as 0.01.
    const bool isHighEnough = std::isfinite(number) && number >= std::strtof(low, nullptr);
    if (!high) {
        if (!isHighEnough) RaiseTooSmall(name, low);
    } else if (!isHighEnough || number > std::strtof(high, nullptr)) {
        RaiseOutOfRange(name, low, high);
    }
}

float TwistBiasArgument(Value* value) {
    const float bias = value->as_float();
    ExpectInRange("bias", bias, "0.0", "1.0");
    return bias;
}

}  // namespace kavel
