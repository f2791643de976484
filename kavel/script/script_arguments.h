// What primitives ask of their arguments before anything else.
//
// A count error names the primitive: give `__func__`, since its function bears the name that scripts use.
// Keyword arguments count, except where they are allowed.
#pragma once

#include <span>

class Array;
class Control;
class INode;
class Name;
class Value;
class ValueMetaClass;
template <class T>
class Tab;
using INodeTab = Tab<INode*>;

namespace kavel {

void ExpectCount(const char* primitive, int expected, int count);
void ExpectPositional(const char* primitive, int expected, Value** args, int count);  // then any keywords
void ExpectAtLeast(const char* primitive, int least, int count);
void ExpectBetween(const char* primitive, int least, int most, int count);

bool BooleanKeyword(Value** args, int count, Name* keyword, bool otherwise);

// The number of a name among its choices, from 0. Any other value is told, and gives -1.
int ChoiceArgument(Value* value, std::span<Name* const* const> choices);

// Never null: anything else is an error, and so is what was deleted.
Control* ControllerArgument(Value* value);
INode* NodeArgument(Value* value);

// Whether it is of that class, String or Array. Anything else is told.
bool IsOfClass(Value* value, const ValueMetaClass& wanted);
INodeTab NodesOfArray(const Array& array);  // what is no node in it is passed over

bool IsInteger(Value* value);
bool IsTimeLike(Value* value);    // a time, or a number, which counts frames
int TimeArgument(Value* value);   // in ticks; a type error unless time-like
int FrameArgument(Value* value);  // a whole one, in ticks

}  // namespace kavel
