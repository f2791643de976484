/*
 * Lets scripts read and change the parameters of a row of footsteps as properties of a value. One
 * table links each property name to a kind and to a member of MultFprintParams; reading, writing,
 * listing and the reference text all go through it. The value holds only a pointer to the
 * parameters, so a change is seen at once through each value with the same pointer, and it is what
 * addMultipleFootprints later hands to the rig.
 */
#include "kavel/script/footstep_parameters_value.h"

#include "kavel/footsteps/creation_settings.h"
#include "kavel/script/rig_value.h"
#include "kavel/script/script_names.h"
#include "platform/host/script/parser.h"
#include "platform/host/script/script_error.h"

namespace kavel {

ValueMetaClass TSMultFprintParamsClass("MultipleFSParams");

namespace {

using Row = MultFprintParams;

// The kind decides how a parameter is converted and is also the index into kindNames, so both
// lists must keep the same order: Duration is 2 and gives "Time".
enum Kind { Count, Size, Duration, Switch };
constexpr const char* kindNames[] = {"int", "float", "Time", "boolean"};

// Exactly one of whole and size is set in a row: size for the kind Size, whole for the other
// three, since times and switches are stored as int. The name is held by the address of its
// pointer and read at each lookup, which lets the table be constexpr.
struct Parameter {
    Name* const* name;
    Kind kind;
    const char* purpose;
    int Row::*whole = nullptr;
    float Row::*size = nullptr;
};

constexpr Parameter table[] = {
    {&names::numFootsteps, Count, "How many footsteps are added.", &Row::numFootsteps},
    {&names::paramStrideWidth, Size, "How far left and right are apart, in pelvis widths.", nullptr,
     &Row::paramStrideWidth},
    {&names::paramStrideLength1, Size, "Length of the first stride, in leg lengths.", nullptr,
     &Row::paramStrideLength1},
    {&names::actualStrideHeight1, Size, "How far the first footstep lies above the one before, in units.",
     nullptr, &Row::actualStrideHeight1},
    {&names::cycle1, Duration, "Time from the first footstep to the next, with `autoTiming`.", &Row::cycle1},
    {&names::paramStrideLength2, Size, "Length of the last stride, with `interpTiming`.", nullptr,
     &Row::paramStrideLength2},
    {&names::actualStrideHeight2, Size, "Height of the last one, with it, too.", nullptr,
     &Row::actualStrideHeight2},
    {&names::cycle2, Duration, "Time of the last one, with both.", &Row::cycle2},
    {&names::autoTiming, Switch,
     "Finds times that suit the strides and fill the cycles; else the gait has its own.", &Row::autoTiming},
    {&names::interpTiming, Switch, "Goes from the first values to the last, step by step.",
     &Row::interpTiming},
    {&names::alternate, Switch, "Whether runs and jumps change feet.", &Row::alternate},
    {&names::multiInsertInTime, Switch, "Adds them at the present time instead of the end.",
     &Row::multiInsertInTime},
};

const Parameter* Find(Value* name) {
    for (const Parameter& parameter : table) {
        if (name == *parameter.name) return &parameter;
    }
    return nullptr;
}

}  // namespace

// Neither pointer is copied, so the parameters and the text must outlive the value. The class_tag
// is what IsSame and addMultipleFootprints test before they cast.
TSMultFprintParams::TSMultFprintParams(MultFprintParams* parameters, const char* gaitName, int gait)
    : parameters(parameters), gaitName(gaitName), gait(gait) {
    class_tag = &TSMultFprintParamsClass;
}

Value* TSMultFprintParams::get_property(Value** args, int count) {
    const Parameter* parameter = Find(args[0]);
    if (!parameter) return Value::get_property(args, count);
    if (parameter->kind == Size) return new Float(parameters->*parameter->size);
    // Size has to be dealt with before this line, because whole is null in those rows and reading
    // through a null member pointer is undefined.
    const int whole = parameters->*parameter->whole;
    if (parameter->kind == Duration) return TSTime::intern(whole);
    return parameter->kind == Switch ? boolean(whole) : new Integer(whole);
}

Value* TSMultFprintParams::set_property(Value** args, int count) {
    const Parameter* parameter = Find(args[1]);
    if (!parameter) return Value::set_property(args, count);
    Value* value = args[0];
    // The host passes the new value first and the name second, the other way round from reading.
    // Each conversion runs before the assignment, so one that raises an error leaves the old
    // number. Ranges aren't checked here; addMultipleFootprints has the whole row validated.
    if (parameter->kind == Size) {
        parameters->*parameter->size = value->as_float();
    } else {
        parameters->*parameter->whole = parameter->kind == Duration ? value->as_time()
                                        : parameter->kind == Switch ? value->as_bool()
                                                                    : value->as_int();
    }
    return value;
}

static std::vector<ShownProperty> ListProperties() {
    std::vector<ShownProperty> shown;
    for (const Parameter& parameter : table)
        shown.push_back({*parameter.name, kindNames[parameter.kind], parameter.purpose});
    return shown;
}

// The chapter gets a function instead of a list, so the name pointers aren't read while this
// object is being constructed.
static const ReferenceChapter help("A row of footsteps (kavel.getMultipleFSParams)",
                                   [] { return Describe(ListProperties()); });

Value* TSMultFprintParams::showProperties(Value** args, int count) {
    return ShowProperties(ListProperties(), args, count);
}

Value* TSMultFprintParams::getPropNames(Value**, int) {
    return PropertyNames(ListProperties());
}

// Compares addresses, not numbers: two rows with equal settings still differ if they are stored
// apart. A value of another class raises an error instead of counting as unequal.
bool TSMultFprintParams::IsSame(const char* operation, Value* other) const {
    if (other->class_tag != &TSMultFprintParamsClass)
        throw TypeError(operation, other, &TSMultFprintParamsClass);
    return static_cast<TSMultFprintParams*>(other)->parameters == parameters;
}

Value* TSMultFprintParams::equal(Value** args, int) {
    return boolean(IsSame("=", args[0]));
}

Value* TSMultFprintParams::not_equal(Value** args, int) {
    return boolean(!IsSame("!=", args[0]));
}

void TSMultFprintParams::sprin1(CharStream* stream) {
    stream->write((std::string("MultFprintParams : ") + gaitName).c_str());
}

}  // namespace kavel
