// What goes wrong in a script. The errors pass through frames of the plug-in and end at the interpreter's
// `try`, at the runner of the script, or at the C++ code that called a function. They copy their texts and
// keep the printed form of values; the pieces of a text are joined with nothing between.
#pragma once

#include <exception>
#include <string>

class Name;
class Value;
class ValueMetaClass;

class ScriptError : public std::exception {
  public:
    const char* text() const { return description.c_str(); }  // the whole description
    const char* what() const noexcept override { return description.c_str(); }

    // Where the innermost expression that failed stands; the interpreter adds it. Line 0: not known.
    const std::string& file() const { return place; }
    int line() const { return lineNumber; }
    void locate(const std::string& file, int line);  // the first call counts

  protected:
    explicit ScriptError(std::string description) : description(std::move(description)) {}
    void append(const std::string& more) { description += more; }

  private:
    std::string description;
    std::string place;
    int lineNumber = 0;
};

class RuntimeError : public ScriptError {
  public:
    explicit RuntimeError(const char* text);
    explicit RuntimeError(const std::string& text) : RuntimeError(text.c_str()) {}
    RuntimeError(const char* text, const char* more);
    RuntimeError(const char* text, Value* value);
};

class TypeError : public ScriptError {
  public:
    TypeError(const char* name, Value* value, ValueMetaClass* expected);  // of what got the value
    TypeError(const char* text, Value* value);
};

class ArgCountError : public ScriptError {
  public:
    ArgCountError(const char* name, int expected, int given);
    void show_usage(const std::string& usage);  // of the function that was called; the first call counts

  private:
    bool isShown = false;
};

class ConversionError : public ScriptError {
  public:
    ConversionError(Value* value, const char* wanted);
};

class MissingMethodError : public ScriptError {
  public:
    MissingMethodError(const char* name, Value* value);
};

class PropertyError : public ScriptError {
  public:
    PropertyError(Value* value, Value* name);
};

class DebuggerRefusalError : public ScriptError {
  public:
    explicit DebuggerRefusalError(const char* text);
};

// The first half of deleted-object errors; ends in its own separator. The class's word follows.
const char* get_deleted_obj_err_message();
