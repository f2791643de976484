/*
 * Defines the functions that scripts call on motion flows, mixers, clips and copies, and the
 * fallbacks for values that don't support them. A call enters KavelGeneric::apply, which evaluates
 * the arguments, checks the first one's base class and calls the stored operation on it. An
 * override in the value's class then does the work; without one, the fallback raises an error.
 * Fallbacks and function objects are both generated from KAVEL_GENERICS.
 */
#include "kavel/script/generics.h"

#include "platform/host/script/parser.h"
#include "platform/host/script/script_error.h"
#include "platform/host/script/script_thread.h"

namespace kavel {

ValueMetaClass TSKavelRootClassClass("TSKavelRootClass");
ValueMetaClass KavelGenericClass("KavelGeneric");

// The quotes tell that the value is of a right kind, but not of the one that the function is for.
#define DEFINE_OPERATION(name, arguments, purpose)       \
    Value* TSKavelRootClass::name(Value**, int) {        \
        throw MissingMethodError("\"" #name "\"", this); \
    }
KAVEL_GENERICS(DEFINE_OPERATION)
#undef DEFINE_OPERATION

Value* TSKavelRootClass::save(Value**, int) {
    // The method is called save, but scripts know it as saveMoFlowFile, so the message uses that
    // name.
    throw MissingMethodError("\"saveMoFlowFile\"", this);
}

void TSKavelRootClass::sprin1(CharStream* stream) {
    stream->write("TSKavelRootClass\n");
}

Value* TSKavelRootClass::numsubs(Value**, int) {
    return new Integer(0);
}

Value* TSKavelRootClass::getSubAnim(Value**, int) {
    return &undefined;
}

Value* TSKavelRootClass::getSubAnimName(Value**, int) {
    return &undefined;
}

Value* TSKavelRootClass::getSubAnimNames(Value**, int) {
    return new Array(1);
}

Value* TSKavelRootClass::get(Value**, int) {
    return &undefined;
}

KavelGeneric::KavelGeneric(const char* name, Operation operation, FunctionHelp help)
    : Generic(name, help), operation(operation) {
    class_tag = &KavelGenericClass;
}

Value* KavelGeneric::apply(Value** args, int count, CallContext*) {
    // This comes before any argument is evaluated, so a refused call has no side effects.
    if (script_thread().debugger_thread)
        throw DebuggerRefusalError((std::string("Method not available from debugger: ") + name()).c_str());
    if (count < 1) throw ArgCountError("Generic apply", 1, count);
    ValueFrame evaluated(count);
    for (int i = 0; i < count; ++i) evaluated[i] = args[i]->eval();
    // This check makes the cast below valid. Its message has the name without quotes, unlike that
    // of the fallbacks.
    if (evaluated[0]->local_base_class() != &TSKavelRootClassClass)
        throw MissingMethodError(name(), evaluated[0]);
    auto* receiver = static_cast<TSKavelRootClass*>(evaluated[0]);
    return (receiver->*operation)(evaluated.values() + 1, count - 1);
}

namespace {

#define MAKE_GENERIC(name, arguments, purpose) \
    KavelGeneric(#name, &TSKavelRootClass::name, {arguments, purpose}),
// Each generated entry ends with its own comma, so the last one can follow directly.
KavelGeneric generics[] = {
    KAVEL_GENERICS(MAKE_GENERIC)  //
    KavelGeneric("saveMoFlowFile", &TSKavelRootClass::save, {"flow \"file\"", "Saves a motion flow."})};
#undef MAKE_GENERIC

const ReferenceChapter help("Motion flows, mixers, clips and copies", generics);

}  // namespace
}  // namespace kavel
