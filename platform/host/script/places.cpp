// Variables, members, elements: what scripts read and assign.
#include <exception>

#include "platform/host/edit/hold.h"
#include "platform/host/edit/scripted_change.h"
#include "platform/host/script/global_table.h"
#include "platform/host/script/running.h"
#include "platform/host/script/script_error.h"
#include "platform/host/script/wrapper.h"

Scope::Variable* Scope::find(Name* name) {
    for (Variable& variable : variables) {
        if (variable.name == name) return &variable;
    }
    return nullptr;
}

// An alias passes the value on to the place it stands for, while a plain variable is overwritten.
// An unknown name becomes a new local, even if a global has the same name.
void Scope::set(Name* name, Value* value) {
    Variable* variable = find(name);
    if (!variable) {
        variables.push_back({name, value, nullptr});
    } else if (variable->alias) {
        variable->alias->write(value);
    } else {
        variable->value = value;
    }
}

// Adds the entry without looking for an older one. find() returns the first match, so the name
// must not be in this scope yet.
void Scope::set_alias(Name* name, const Place& place) {
    variables.push_back({name, nullptr, std::make_unique<Place>(place)});
}

Place variable_place(Name* name) {
    if (Scope* scope = running().scope) {
        Scope::Variable* variable = scope->find(name);
        // Handing out the target instead of the alias keeps chains flat: an alias made from
        // another alias points directly at the final place.
        if (variable && variable->alias) return *variable->alias;
        // A name known nowhere becomes a local place, so that writing to it can create the
        // variable. The place keeps a bare pointer to the scope and must not be used after the
        // scope is gone.
        if (variable || !find_global(name)) return {.kind = Place::LOCAL, .name = name, .scope = scope};
    }
    return {.kind = Place::GLOBAL, .name = name};
}

static Value* read_global(Name* name) {
    ScriptGlobal* global = find_global(name);
    if (!global) throw RuntimeError("unknown word: ", name->text());
    return global->value();
}

Value* read_variable(Name* name) {
    Scope::Variable* variable = running().scope ? running().scope->find(name) : nullptr;
    if (!variable) return read_global(name);
    return variable->alias ? variable->alias->read() : variable->value;
}

void write_variable(Name* name, Value* value) {
    // Names that the table calls fixed go to it even inside a function. Any other name is written
    // to the current scope and hides a global of that name from then on.
    if (running().scope && !GlobalTable::instance().is_fixed(name)) {
        running().scope->set(name, value);
    } else {
        GlobalTable::instance().assign(name, value);
    }
}

Value* Place::read() const {
    switch (kind) {
        case LOCAL: {
            Scope::Variable* variable = scope->find(name);
            // The variable may not exist yet when the place was made for an unknown name. Reading
            // then falls back to the globals, which raises the error if there is none either.
            return variable ? variable->value : read_global(name);
        }
        case GLOBAL: return read_global(name);
        case MEMBER: {
            Value* args[] = {name};
            return object->get_property(args, 1);
        }
        case ELEMENT: return read_element(object, index);
    }
    return &undefined;
}

void Place::write(Value* value) const {
    switch (kind) {
        case LOCAL: return scope->set(name, value);
        case GLOBAL: return GlobalTable::instance().assign(name, value);
        case MEMBER: {
            // set_property() expects the value before the name, while get_property() above takes
            // the name first.
            Value* args[] = {value, name};
            const ScriptedChange step(name->text());
            object->set_property(args, 2);
            return;
        }
        case ELEMENT: return write_element(object, index, value);
    }
}

// The position that an index counts, from 0.
static int position(Value* index, int count) {
    // Number::as_int() cuts off fractions, so 2.7 counts as 2 and gives position 1. Zero and
    // negative indexes are errors; they do not count from the end.
    const int i = index->as_int();
    if (i < 1 || i > count) throw RuntimeError("index out of range: ", index);
    return i - 1;
}

Value* read_element(Value* object, Value* index) {
    if (auto* array = dynamic_cast<Array*>(object)) return array->at(position(index, array->count()));
    // The index goes to the track unconverted, since the track itself decides what it accepts. The
    // components below come back as new values, detached from the object they were read from.
    if (auto* track = dynamic_cast<TrackValue*>(object)) return track->getSubAnim(&index, 1);
    if (auto* value = dynamic_cast<Point2Value*>(object)) return new Float(value->point[position(index, 2)]);
    if (auto* value = dynamic_cast<Point3Value*>(object)) return new Float(value->point[position(index, 3)]);
    if (auto* value = dynamic_cast<QuatValue*>(object)) return new Float(value->quat[position(index, 4)]);
    if (auto* value = dynamic_cast<Matrix3Value*>(object)) {
        return new Point3Value(value->matrix.Row(position(index, 4)));
    }
    if (auto* value = dynamic_cast<TSInterval*>(object)) {
        return TSTime::intern(position(index, 2) == 0 ? value->interval.Start() : value->interval.End());
    }
    if (auto* value = dynamic_cast<BitArrayValue*>(object)) {
        // The elements are the numbers of the set bits. With bits 0, 4 and 6 set, index 2 makes
        // before 1; bit 0 lowers it to 0, and bit 4 returns 5. The loop needs no bound because
        // position() has made sure that enough bits are set.
        int before = position(index, value->bits.CountSet());
        for (int i = 0;; ++i) {
            if (value->bits.Test(i) && before-- == 0) return new Integer(i + 1);
        }
    }
    throw RuntimeError("has no elements: ", object);
}

void write_element(Value* object, Value* index, Value* value) {
    // Assignment never extends an array: an index beyond the count is an error here too.
    if (auto* array = dynamic_cast<Array*>(object)) return array->put(position(index, array->count()), value);
    auto* track = dynamic_cast<TrackValue*>(object);
    if (!track) throw RuntimeError("its elements cannot be assigned: ", object);
    track->set_sub_anim(index, value);
}

UndoStep::UndoStep(std::string text)
    : text(std::move(text)), depth(theHold.Depth()), errors(std::uncaught_exceptions()) {
    // The depth was taken before this call, so the step's own hold lies at depth + 1.
    theHold.Begin();
}

// The operation inside may have accepted this step already, or left holds of its own open above it.
UndoStep::~UndoStep() {
    // Comparing with the count from the constructor, rather than with zero, also works for a step
    // made while another exception is being handled by a destructor.
    if (std::uncaught_exceptions() == errors) {
        theHold.CloseTo(depth, text.c_str());
    } else {
        // On failure the holds above the step are closed first, so that Cancel() meets the step's
        // own hold. If that one has been accepted already, the depth is lower and nothing is
        // cancelled.
        theHold.CloseTo(depth + 1, "");
        if (theHold.Depth() == depth + 1) theHold.Cancel();
    }
}
