// Evaluation of compiled code.
#include <pthread.h>

#include <algorithm>
#include <cstdint>
#include <cstring>

#include "platform/host/edit/animate.h"
#include "platform/host/edit/scripted_change.h"
#include "platform/host/script/code.h"
#include "platform/host/script/global_table.h"
#include "platform/host/script/operators.h"
#include "platform/host/script/parser.h"
#include "platform/host/script/script_error.h"
#include "platform/host/script/script_thread.h"

namespace {

// This counts calls of script functions only, while check_stack measures the stack itself. Endless
// recursion ends in a script error at whichever limit is met first.
constexpr int DEEPEST_CALL = 1000;

// Leaves the function; caught by its apply.
struct Return {
    // Return has no base class, so the handlers for ScriptError in Code::eval and TryCode let it
    // pass: a return inside a try body leaves the function and does not run the handler.
    Value* value;
};

// Expressions nest on the processor's stack. What is left of it must serve the C++ code that a script calls.
void check_stack() {
    // Worked out once, from the stack of the thread that evaluates first. The limit says nothing
    // about the stack of another thread.
    static const uintptr_t lowest = [] {
        constexpr size_t reserve = 1 << 20;
        pthread_attr_t attributes;
        void* start = nullptr;
        size_t size = 0;
        // With a limit of 0 no address lies below it, so the check never fires and only
        // DEEPEST_CALL still bounds recursion.
        if (pthread_getattr_np(pthread_self(), &attributes) != 0) return uintptr_t(0);
        pthread_attr_getstack(&attributes, &start, &size);
        pthread_attr_destroy(&attributes);
        // The stack grows down towards start, so the limit lies 1 MiB above it: of an 8 MiB stack,
        // expressions may use about 7.
        return reinterpret_cast<uintptr_t>(start) + reserve;
    }();
    if (reinterpret_cast<uintptr_t>(__builtin_frame_address(0)) < lowest) {
        throw RuntimeError("expressions and calls are nested too deeply");
    }
}

}  // namespace

Running& running() {
    // Never deleted, so the state stays valid while static objects are destroyed at exit.
    static auto* state = new Running;
    return *state;
}

Value* Code::eval() {
    try {
        // Inside the try, so that an error about nesting gets a place in the script like any
        // other.
        check_stack();
        return compute();
    } catch (ScriptError& error) {
        // The rethrown error passes every enclosing eval, so locate is called from the innermost
        // expression outwards, by each one that knows its line.
        if (origin.line > 0) error.locate(origin.file ? *origin.file : "", origin.line);
        throw;
    }
}

std::optional<Place> VariableCode::place() {
    return variable_place(name);
}

std::optional<Place> MemberCode::place() {
    // The object is evaluated here, and the place keeps the result. Later reads and writes through
    // the place do not run the expression again.
    return Place{.kind = Place::MEMBER, .name = name, .object = object->eval()};
}

std::optional<Place> ElementCode::place() {
    Value* from = object->eval();
    return Place{.kind = Place::ELEMENT, .object = from, .index = index->eval()};
}

Value* AssignmentCode::compute() {
    if (auto* variable = dynamic_cast<VariableCode*>(target.get())) {
        Value* result = value->eval();
        write_variable(variable->name, result);
        return result;
    }
    // Whatever the target needs is evaluated before the value: in `a[i] = f()`, first a, then i,
    // then f. A plain variable, above, has nothing to evaluate beforehand.
    const std::optional<Place> place = target->place();
    Value* result = value->eval();
    place->write(result);
    return result;
}

void CallCode::add_argument(CodePtr argument) {
    // The plain pointer is taken before the move gives the argument away; owned keeps it alive for
    // as long as arguments points to it.
    arguments.push_back(argument.get());
    owned.push_back(std::move(argument));
}

void CallCode::add_keyword(Name* name, CodePtr argument) {
    // The marker goes in once, before the first keyword; each keyword then adds its name and its
    // value. `f a k:1` becomes a, marker, k, 1.
    if (!hasKeywords) arguments.push_back(&keyarg_marker);
    hasKeywords = true;
    arguments.push_back(name);
    add_argument(std::move(argument));
}

// What people read of a function names its keywords. Others would be passed over in silence.
void CallCode::tell_unknown_keywords(const Function& called) {
    // Remembering the function keeps a call inside a loop from repeating its message on every
    // round. Without a usage text there is nothing to compare with.
    if (!hasKeywords || checkedFor == &called || called.usage().empty()) return;
    checkedFor = &called;
    const std::string known = called.usage() + " " + called.purpose();
    // The first name follows the marker: for a, marker, k, 1 this gives 2. Steps of two then pass
    // over the values.
    const size_t keywords = std::ranges::find(arguments, &keyarg_marker) - arguments.begin() + 1;
    for (size_t i = keywords; i < arguments.size(); i += 2) {
        const std::string keyword = arguments[i]->as_text();
        // The blank or backquote in front and the colon behind make it match whole words, so
        // `ink:` is not found in `link:`. Case does not matter.
        const bool isKnown = strcasestr(known.c_str(), (" " + keyword + ":").c_str()) ||
                             strcasestr(known.c_str(), ("`" + keyword + ":").c_str());
        if (!isKnown)
            script_thread().output->write(("Not an option, and ignored: " + keyword + ":\n").c_str());
    }
}

Value* CallCode::compute() {
    Value* callee = function->eval();
    auto* called = dynamic_cast<Function*>(callee);
    if (!called) throw RuntimeError("not a function: ", callee);
    const int count = static_cast<int>(arguments.size());
    try {
        // A script function opens no ScriptedChange of its own. The C++ functions that its body
        // calls come through here themselves and get theirs.
        if (dynamic_cast<ScriptFunction*>(called)) return called->apply(arguments.data(), count, nullptr);
        tell_unknown_keywords(*called);
        const ScriptedChange step(called->name());
        return called->apply(arguments.data(), count, nullptr);
    } catch (ArgCountError& error) {
        error.show_usage(called->usage());
        throw;
    }
}

Value* PointCode::compute() {
    // There is room for three, so the parser must not give more parts.
    float numbers[3] = {};
    for (size_t i = 0; i < parts.size(); ++i) numbers[i] = parts[i]->eval()->as_float();
    if (parts.size() == 2) return new Point2Value(numbers[0], numbers[1]);
    return new Point3Value(numbers[0], numbers[1], numbers[2]);
}

Value* ArrayCode::compute() {
    auto* array = new Array(static_cast<int>(items.size()));
    for (const CodePtr& item : items) array->append(item->eval());
    return array;
}

Value* ChainCode::compute() {
    Value* result = first->eval();
    // Strictly left to right, without precedence: 10 - 4 - 3 gives 3. A product within a sum has
    // to be an operand of its own.
    for (const Step& step : steps) result = calculate(result, step.sign, step.operand->eval());
    return result;
}

Value* LogicCode::compute() {
    for (const CodePtr& condition : conditions) {
        // An `or` ends at the first true condition, an `and` at the first false one, and the rest
        // are not evaluated. Without conditions, `or` gives false and `and` gives true.
        if (condition->eval()->as_bool() == isOr) return boolean(isOr);
    }
    return boolean(!isOr);
}

Value* NegativeCode::compute() {
    return negative(operand->eval());
}

Value* ComparisonCode::compute() {
    Value* a = left->eval();
    Value* b = right->eval();
    switch (relation) {
        // Values that cannot be compared are simply unequal; neither equal nor not_equal is called
        // for them.
        case EQUAL: return a->comparable_with(b) ? a->equal(&b, 1) : &false_value;
        case NOT_EQUAL: return a->comparable_with(b) ? a->not_equal(&b, 1) : &true_value;
        case LESS: return boolean(amount(a) < amount(b));
        case GREATER: return boolean(amount(a) > amount(b));
        case AT_MOST: return boolean(amount(a) <= amount(b));
        case AT_LEAST: return boolean(amount(a) >= amount(b));
    }
    return &undefined;
}

Value* BlockCode::compute() {
    Value* result = &undefined;
    for (const CodePtr& expression : expressions) result = expression->eval();
    return result;
}

Value* IfCode::compute() {
    if (condition->eval()->as_bool()) return then->eval();
    return otherwise ? otherwise->eval() : &undefined;
}

Value* WhileCode::compute() {
    Value* result = &undefined;
    while (condition->eval()->as_bool()) result = body->eval();
    return result;
}

Value* ForCode::compute() {
    Value* value = array->eval();
    auto* items = dynamic_cast<Array*>(value);
    if (!items) throw ConversionError(value, "Array");
    std::vector<Value*> walked;  // as it was at the start
    // The body may add to the array or empty it without changing which items are visited.
    items->list_held(walked);
    Value* result = &undefined;
    for (Value* item : walked) {
        write_variable(variable, item);
        result = body->eval();
    }
    return result;
}

Value* TryCode::compute() {
    std::string text;
    try {
        return body->eval();
    } catch (const ScriptError& error) {
        text = error.text();
    }
    // The handler runs after the catch block, outside the try, so an error of its own goes to the
    // surrounding code.
    if (variable) write_variable(variable, new String(text));
    return handler->eval();
}

Value* WithinCode::compute() {
    // All options are evaluated before any of them takes effect, so the expression for undo or
    // animate still runs at the old time. Without a time, the current one is set again.
    std::optional<int> at = running().time;
    std::optional<std::string> step;
    std::optional<bool> recording;
    if (time) at = time->eval()->as_time();
    if (undo) step = undo->eval()->as_text();
    if (animate) recording = animate->eval()->as_bool();

    Changed timeContext(running().time, at);
    // Stays empty unless asked for, as does the one for animate. They end in reverse order:
    // animate, undo, time.
    std::optional<UndoStep> undoContext;
    if (step) undoContext.emplace(*step);
    std::optional<AnimateScope> animateContext;
    if (recording) animateContext.emplace(*recording);
    return body->eval();
}

Value* ReturnCode::compute() {
    throw Return{value ? value->eval() : &ok};
}

Value* FunctionCode::compute() {
    for (const FunctionBody::Parameter& parameter : body->parameters) {
        if (GlobalTable::instance().is_fixed(parameter.name)) {
            throw RuntimeError("cannot be a parameter: ", parameter.name->text());
        }
    }
    auto* function = new ScriptFunction(body);
    // The function becomes a global even when its definition runs inside another function.
    GlobalTable::instance().assign(body->name, function);
    return function;
}

ScriptFunction::ScriptFunction(std::shared_ptr<const FunctionBody> body)
    : Function(body->name->text(), UNREGISTERED), body(std::move(body)) {}

Value* ScriptFunction::apply(Value** args, int count, CallContext*) {
    const int expected = static_cast<int>(body->parameters.size());
    if (count != expected) throw ArgCountError(name(), expected, count);
    if (running().calls >= DEEPEST_CALL) throw RuntimeError("calls are nested too deeply: ", name());

    Collector::Pause pause;
    // Filled while running().scope is still the caller's, so the arguments are evaluated among the
    // caller's variables. The switch comes after the loop.
    Scope scope;
    for (int i = 0; i < count; ++i) {
        const FunctionBody::Parameter& parameter = body->parameters[i];
        // An alias needs an argument that has a place. A finished value from C++ code, or an
        // expression without a place, is passed by value instead.
        auto* code = parameter.isAlias ? dynamic_cast<Code*>(args[i]) : nullptr;
        if (std::optional<Place> place = code ? code->place() : std::nullopt) {
            scope.set_alias(parameter.name, *place);
        } else {
            scope.set(parameter.name, args[i]->eval());
        }
    }

    const auto kept = body;  // the function may be defined anew meanwhile
    Changed calls(running().calls, running().calls + 1);
    Changed locals(running().scope, &scope);
    try {
        return kept->block->eval();
    } catch (const Return& result) {
        return result.value;
    }
}
