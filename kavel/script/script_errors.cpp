#include "kavel/script/script_errors.h"

#include <string>

#include "kavel/plugin/resource_texts.h"
#include "platform/host/base/cstr.h"

namespace kavel {
namespace {

std::string Text(int id) {
    return LoadResourceCStr(id).Data();
}

}  // namespace

void RaiseError(int textId) {
    throw RuntimeError(Text(textId));
}

void RaiseError(int textId, Value* value) {
    throw RuntimeError(Text(textId).c_str(), value);
}

void RaiseTypeError(int textId, Value* value) {
    throw TypeError(Text(textId).c_str(), value);
}

void RaiseDeletedRig() {
    throw RuntimeError(get_deleted_obj_err_message(), "Kavel");
}

void RaiseOutOfRange(const char* name, const char* low, const char* high) {
    throw RuntimeError(Text(TextValueOf) + name + Text(TextLiesBetween) + low + Text(TextAnd) + high);
}

void RaiseTooSmall(const char* name, const char* low) {
    throw RuntimeError(Text(TextValueOf) + name + Text(TextIsAtLeast) + low);
}

void RaiseTooLarge(const char* name, const char* high) {
    throw RuntimeError(Text(TextValueOf) + name + Text(TextIsAtMost) + high);
}

void RaiseNotAbove(const char* name, const char* low) {
    throw RuntimeError(Text(TextValueOf) + name + Text(TextIsAbove) + low);
}

}  // namespace kavel
