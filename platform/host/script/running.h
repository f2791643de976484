// What the interpreter knows while scripts run.
#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "platform/host/script/value.h"

class Scope;

// Something that can be assigned. Its object and index are evaluated already.
struct Place {
    enum Kind { LOCAL, GLOBAL, MEMBER, ELEMENT };
    Kind kind;
    Name* name = nullptr;     // LOCAL, GLOBAL, MEMBER
    Scope* scope = nullptr;   // LOCAL
    Value* object = nullptr;  // MEMBER, ELEMENT
    Value* index = nullptr;   // ELEMENT

    Value* read() const;
    void write(Value* value) const;
};

// The variables of one call of a function.
class Scope {
  public:
    struct Variable {
        Name* name;
        Value* value;
        std::unique_ptr<Place> alias;  // another name for a place outside the function
    };

    Variable* find(Name* name);
    void set(Name* name, Value* value);
    void set_alias(Name* name, const Place& place);

  private:
    std::vector<Variable> variables;
};

struct Running {
    std::optional<int> time;      // of the innermost time context
    Scope* scope = nullptr;       // of the function that runs; null at the top level
    int calls = 0;                // functions that are nested now
    Value* lastResult = nullptr;  // of the last top-level expression, spared by the collector
    bool macroRecording = true;
};

Running& running();

// Changes one member of the running state and puts it back, also after an error.
template <class T>
class Changed {
  public:
    Changed(T& place, T value) : place(place), before(std::move(place)) { place = std::move(value); }
    ~Changed() { place = std::move(before); }
    Changed(const Changed&) = delete;
    Changed& operator=(const Changed&) = delete;

  private:
    T& place;
    T before;
};

Value* evaluate_text(const char* text);  // as a script of its own; its errors are those of the calling line

Place variable_place(
    Name* name);  // where an assignment to that word goes, unless the word has a place already
Value* read_variable(Name* name);  // an error for an unknown word
void write_variable(Name* name, Value* value);

Value* read_element(Value* object, Value* index);  // object[index]
void write_element(Value* object, Value* index, Value* value);

// One undo step around a change that a script makes; part of the step that is open, if any. An error takes
// the change back.
class UndoStep {
  public:
    explicit UndoStep(std::string text);
    ~UndoStep();
    UndoStep(const UndoStep&) = delete;
    UndoStep& operator=(const UndoStep&) = delete;

  private:
    std::string text;
    int depth;
    int errors;  // in flight when the step began
};
