// What script values that stand for a record have in common: tables of its properties, and the checks of
// arguments.
#pragma once

#include <string>

#include "kavel/plugin/resource_texts.h"
#include "kavel/script/resources.h"
#include "kavel/script/rig_value.h"
#include "kavel/script/script_errors.h"
#include "platform/host/base/cstr.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/script/parser.h"

namespace kavel {

inline Value* Frames(int ticks) {
    return new Integer(ticks / GetTicksPerFrame());
}

template <class Wrapper>
Wrapper& Expect(const char* operation, Value* value, ValueMetaClass& c) {
    if (value->class_tag != &c) throw TypeError(operation, value, &c);
    return static_cast<Wrapper&>(*value);
}

// Scripts count from 1, in whole numbers.
inline int IndexArgument(const char* usage, Value* index) {
    return Expect<Integer>(usage, index, Integer_class).as_int() - 1;
}

// Of a function on a value, which scripts count too.
inline void ExpectArguments(const char* operation, int expected, int count) {
    if (count != expected) throw ArgCountError(operation, expected + 1, count + 1);
}

inline void PrintDeleted(CharStream* stream, const char* word) {
    stream->write((std::string("<") + word + LoadResourceCStr(text::Gone).Data()).c_str());
}

// A property of a record: how it is shown, read and written. Without `set` it can only be read.
template <class Record, class Read = const Record>
struct Property {
    Name* const* name;
    const char* type;
    const char* purpose;
    Value* (*get)(Read&);
    void (*set)(Record&, Value*);
};

// Null without one of that name.
template <class Property, std::size_t n>
const Property* FindProperty(const Property (&table)[n], Value* name) {
    for (const Property& property : table)
        if (name == *property.name) return &property;
    return nullptr;
}

template <class Record, class Read, std::size_t n>
std::vector<ShownProperty> Show(const Property<Record, Read> (&table)[n]) {
    std::vector<ShownProperty> shown;
    for (const Property<Record, Read>& property : table)
        shown.push_back({*property.name, property.type, property.purpose, property.get && !property.set});
    return shown;
}

}  // namespace kavel
