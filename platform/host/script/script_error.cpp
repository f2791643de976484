/*
 * Puts together the descriptions of script errors. The constructors turn values into text at once,
 * so an error can outlive the value it tells about. On its way out an error can gain a place and,
 * for a wrong argument count, the usage of the function.
 */
#include "platform/host/script/script_error.h"

#include "platform/host/script/value.h"

void ScriptError::locate(const std::string& file, int line) {
    if (lineNumber != 0) return;
    place = file;
    lineNumber = line;
}

RuntimeError::RuntimeError(const char* text) : ScriptError(text) {}
RuntimeError::RuntimeError(const char* text, const char* more) : ScriptError(std::string(text) + more) {}
RuntimeError::RuntimeError(const char* text, Value* value) : ScriptError(text + printed(value)) {}

TypeError::TypeError(const char* name, Value* value, ValueMetaClass* expected)
    : ScriptError(std::string(name) + ": " + printed(value) + " (expected: " + expected->class_name() + ")") {
}
TypeError::TypeError(const char* text, Value* value) : ScriptError(text + printed(value)) {}

ArgCountError::ArgCountError(const char* name, int expected, int given)
    : ScriptError(std::string(name) + " expects " + std::to_string(expected) +
                  (expected == 1 ? " argument, not " : " arguments, not ") + std::to_string(given)) {}

void ArgCountError::show_usage(const std::string& usage) {
    if (!isShown && !usage.empty()) append(": " + usage);
    // Set even for an empty usage, so that a function further out can't append its own.
    isShown = true;
}

ConversionError::ConversionError(Value* value, const char* wanted)
    : ScriptError("cannot convert " + printed(value) + " to " + wanted) {}

MissingMethodError::MissingMethodError(const char* name, Value* value)
    : ScriptError(std::string("no ") + name + " for " + printed(value)) {}

PropertyError::PropertyError(Value* value, Value* name)
    : ScriptError("no property " + printed(name) + " in " + printed(value)) {}

DebuggerRefusalError::DebuggerRefusalError(const char* text) : ScriptError(text) {}

const char* get_deleted_obj_err_message() {
    return "the object was deleted: ";
}
