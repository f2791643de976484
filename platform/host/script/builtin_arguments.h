// What the built-in functions ask of their arguments.
#pragma once

#include "platform/host/script/value.h"

class CharStream;
class Control;
class INode;

// An error unless that many positional arguments came. Keywords that nobody reads are ignored.
void expect_arguments(const char* name, int expected, Value** args, int count);

// Never null: an error instead, also for `undefined` and for what was deleted.
INode* node_argument(Value* value);
Control* controller_argument(Value* value);
Array* array_argument(Value* value);

// Where showProperties writes: the stream after `to:`, or that of scripts.
CharStream& property_stream(Value** args, int count);

// The position that a number counts from 1, from 0 on.
int index_argument(Value* value, int count);
