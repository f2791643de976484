/*
 * Lets scripts call the functions of published interfaces by name. Reading a member of a
 * PublishedValue gives a PublishedFunction, and applying that evaluates the arguments, converts
 * them to the declared types, dispatches the call and converts the result back. Both objects keep
 * names instead of interface pointers and look the interface up whenever they are used, so they
 * can outlive it. parameter_of() and value_of() are the two directions of the type conversion and
 * should be extended together.
 */
#include "platform/host/script/published_value.h"

#include "platform/host/core/published.h"
#include "platform/host/script/builtin_arguments.h"
#include "platform/host/script/parser.h"
#include "platform/host/script/script_error.h"
#include "platform/host/script/script_thread.h"
#include "platform/host/script/wrapper.h"

PublishedValue::PublishedValue(Name* name) : name(name) {
    // Shares its tag with InterfaceValue, which wraps an interface pointer. The tag alone does not
    // tell which of the two C++ classes an object has.
    class_tag = &InterfaceValue_class;
}

void PublishedValue::sprin1(CharStream* stream) {
    stream->write("<Interface ");
    stream->write(name->text());
    stream->write(">");
}

// Null stands for a missing interface as well as for an unknown function, so callers report both
// alike.
static const FPFunction* find_function(Name* interfaceName, const char* name) {
    FPStaticInterface* interface = FindPublishedInterface(interfaceName->text());
    return interface ? interface->FindFunction(name) : nullptr;
}

Value* PublishedValue::get_property(Value** args, int) {
    const FPFunction* function = find_function(name, args[0]->as_text());
    if (!function) throw PropertyError(this, args[0]);
    // Reading the member does not call anything yet; the call happens in apply().
    return new PublishedFunction(name, function->name);
}

std::string usage_of(const FPStaticInterface& interface, const FPFunction& function) {
    std::string usage = std::string(interface.InternalName()) + "." + function.name;
    // Empty parentheses mark a call without arguments, since the bare name would only read the
    // member. Two parameters give "name.function first second".
    if (function.parameters.empty()) usage += "()";
    for (const FPParameter& parameter : function.parameters) usage += std::string(" ") + parameter.name;
    return usage;
}

Value* PublishedValue::showProperties(Value** args, int count) {
    CharStream& stream = property_stream(args, count);
    const FPStaticInterface* interface = FindPublishedInterface(name->text());
    // An interface that is gone lists nothing and is no error here, unlike in get_property().
    if (!interface) return &ok;
    for (const FPFunction& function : interface->Functions()) {
        const std::string usage = usage_of(*interface, function);
        // Cuts off the interface name before the dot: "name.function()" is listed as
        // ".function()".
        stream.write(("  " + usage.substr(usage.find('.')) + " : " + function.purpose + "\n").c_str());
    }
    return &ok;
}

Value* PublishedValue::getPropNames(Value**, int) {
    auto* names = new Array(0);
    if (const FPStaticInterface* interface = FindPublishedInterface(name->text()))
        for (const FPFunction& function : interface->Functions()) names->append(Name::intern(function.name));
    return names;
}

static FPInterface::Value parameter_of(Value* value, ParamType type) {
    FPInterface::Value parameter;
    // Fills only the field that belongs to the type; the others keep their defaults. A value that
    // does not fit raises an error in its own conversion.
    parameter.type = type;
    switch (type) {
        case ParamType::Float: parameter.real = value->as_float(); break;
        case ParamType::Int:
        case ParamType::Radio: parameter.number = value->as_int(); break;
        case ParamType::OnOff: parameter.number = value->as_bool() ? 1 : 0; break;
        case ParamType::Time: parameter.number = value->as_time(); break;
        case ParamType::Text: parameter.text = value->as_text(); break;
        case ParamType::FileName: parameter.text = value->as_file_name(); break;
        case ParamType::Node: parameter.node = value->as_node(); break;
        case ParamType::Controller: parameter.controller = value->as_controller(); break;
        case ParamType::Range: parameter.range = value->as_interval(); break;
        case ParamType::NodeTable:
        case ParamType::NodeTableByReference: {
            // Only a real array will do; a single node is not taken as a table of one. The nodes
            // are copied, so changes that the function makes to a table passed by reference do not
            // reach the script's array.
            auto* nodes = dynamic_cast<Array*>(value);
            if (!nodes) throw ConversionError(value, "Array");
            for (int i = 0; i < nodes->count(); ++i) {
                INode* node = nodes->at(i)->as_node();
                parameter.nodes.Append(1, &node);
            }
            break;
        }
        case ParamType::TimeTable: {
            auto* times = dynamic_cast<Array*>(value);
            if (!times) throw ConversionError(value, "Array");
            for (int i = 0; i < times->count(); ++i) {
                const int time = times->at(i)->as_time();
                parameter.times.Append(1, &time);
            }
            break;
        }
        // Types without a case cannot be passed by a script. The error arises before the function
        // has been called.
        default: throw ConversionError(value, "a published type");
    }
    return parameter;
}

static Value* value_of(const FPInterface::Value& result, ParamType type) {
    switch (type) {
        case ParamType::Float: return new Float(result.real);
        case ParamType::Int:
        case ParamType::Radio: return new Integer(result.number);
        case ParamType::OnOff: return boolean(result.number != 0);
        case ParamType::Time: return TSTime::intern(result.number);
        case ParamType::Text:
        case ParamType::FileName: return new String(result.text);
        case ParamType::Node: return TAVONode::intern(result.node);
        case ParamType::Controller: return TAVOControl::intern(result.controller);
        case ParamType::Range: return new TSInterval(result.range.Start(), result.range.End());
        case ParamType::NodeTable:
        case ParamType::NodeTableByReference: {
            // The count only reserves room, so the nodes are appended.
            auto* nodes = new Array(result.nodes.Count());
            for (INode* node : result.nodes) nodes->append(TAVONode::intern(node));
            return nodes;
        }
        case ParamType::TimeTable: {
            auto* times = new Array(result.times.Count());
            for (int time : result.times) times->append(TSTime::intern(time));
            return times;
        }
        // Covers Nothing and result types that have no script value here: the script gets ok
        // instead of an error.
        default: return &ok;
    }
}

PublishedFunction::PublishedFunction(Name* interfaceName, const char* name)
    : Function(name, UNREGISTERED), interfaceName(interfaceName) {}

Value* PublishedFunction::apply(Value** args, int count, CallContext*) {
    // Not checked by itself: find_function() repeats this lookup, and a function found there means
    // that the interface exists.
    FPStaticInterface* interface = FindPublishedInterface(interfaceName->text());
    const FPFunction* function = find_function(interfaceName, name());
    if (!function) throw MissingMethodError(name(), this);

    // The frame keeps the evaluated arguments until the function returns, so they are still there
    // during the dispatch. They are evaluated before they are counted, which means that their side
    // effects happen even when the number is wrong.
    ValueFrame evaluated(count);
    for (int i = 0; i < count; ++i) evaluated[i] = args[i]->eval();
    const int expected = static_cast<int>(function->parameters.size());
    if (count != expected) {
        ArgCountError error(name(), expected, count);
        error.show_usage(usage_of(*interface, *function));
        throw error;
    }
    FPInterface::Values parameters;
    for (int i = 0; i < count; ++i) {
        // All arguments are converted before the dispatch, so a bad last argument cannot leave the
        // work half done.
        parameters.push_back(parameter_of(evaluated[i], function->parameters[i].type));
    }

    FPInterface::Value result;
    result.type = function->result;
    PluginCall call;
    // The function was in the interface's list, but the dispatcher may still not know its id. The
    // script sees the same error as for a missing function.
    if (interface->Dispatch(function->id, script_time(), result, parameters) ==
        FPInterface::NO_SUCH_FUNCTION) {
        throw MissingMethodError(name(), this);
    }
    // Only records the request. The redraw follows once the outermost expression has finished, so
    // a loop of many such calls redraws once.
    if (function->result == ParamType::Nothing) script_thread().request_redraw();  // it has done something
    return value_of(result, function->result);
}
