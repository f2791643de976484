// How scripts hear of what they did wrong. Values and names that belong to a message stand at its end.
#pragma once

#include "platform/host/script/script_error.h"

class Value;

namespace kavel {

[[noreturn]] void RaiseError(int textId);  // RuntimeError
[[noreturn]] void RaiseError(int textId, Value* value);
[[noreturn]] void RaiseTypeError(int textId, Value* value);
[[noreturn]] void RaiseDeletedRig();

// A line for whoever reads what scripts print; the script goes on.
void Warn(int textId);
void Warn(int textId, Value* value);

// Whether a file was read, or written. Scripts seldom look at the answer, so a failure is also told.
Value* FileAnswer(bool succeeded, Value* fileName);
Value* SavedFileAnswer(bool succeeded, Value* fileName);

// The same answer for what a number stands for: a trackgroup, a clip, a copy.
Value* NumberAnswer(bool isThere, Value* number);

// The bounds as people write them.
[[noreturn]] void RaiseOutOfRange(const char* name, const char* low, const char* high);
[[noreturn]] void RaiseTooSmall(const char* name, const char* low);
[[noreturn]] void RaiseTooLarge(const char* name, const char* high);
[[noreturn]] void RaiseNotAbove(const char* name, const char* low);

}  // namespace kavel
