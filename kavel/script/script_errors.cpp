/*
 * Turns text ids into script errors and printed warnings. The Raise functions throw and so end the
 * primitive, while Warn writes a line and returns. The answer functions pair such a warning with
 * the boolean that the script receives.
 */
#include "kavel/script/script_errors.h"

#include <filesystem>
#include <string>

#include "kavel/plugin/filled_text.h"
#include "kavel/script/resources.h"
#include "platform/host/base/cstr.h"
#include "platform/host/script/parser.h"
#include "platform/host/script/script_thread.h"
#include "platform/windows/runtime.h"

namespace kavel {

void RaiseError(int textId) {
    throw RuntimeError(GetText(textId));
}

void RaiseError(int textId, Value* value) {
    throw RuntimeError(GetText(textId).c_str(), value);
}

void RaiseTypeError(int textId, Value* value) {
    throw TypeError(GetText(textId).c_str(), value);
}

void Warn(int textId) {
    script_thread().output->write((GetText(textId) + "\n").c_str());
}

void Warn(int textId, Value* value) {
    script_thread().output->write((GetText(textId) + printed(value) + "\n").c_str());
}

Value* FileAnswer(bool succeeded, Value* fileName) {
    if (succeeded) return &true_value;
    std::error_code whyNot;
    // The file is looked at only after a failure, to choose the message. The overload with an
    // error code doesn't throw for file system errors, and a path that can't be examined isn't
    // not_found, so it counts as failed.
    const bool isMissing =
        std::filesystem::status(PathWithSlashes(fileName->as_file_name()), whyNot).type() ==
        std::filesystem::file_type::not_found;
    Warn(isMissing ? text::FileMissing : text::FileFailed, fileName);
    return &false_value;
}

Value* SavedFileAnswer(bool succeeded, Value* fileName) {
    if (!succeeded) Warn(text::FileNotSaved, fileName);
    return boolean(succeeded);
}

Value* NumberAnswer(bool isThere, Value* number) {
    if (!isThere) Warn(text::IndexOutOfRange, number);
    return boolean(isThere);
}

void RaiseDeletedRig() {
    throw RuntimeError(get_deleted_obj_err_message(), "Kavel");
}

// The sentence is joined in a fixed order, and no spaces are added here, so the texts have to
// bring their own and suit that order.
void RaiseOutOfRange(const char* name, const char* low, const char* high) {
    throw RuntimeError(GetText(text::ValueOf) + name + GetText(text::LiesBetween) + low + GetText(text::And) +
                       high);
}

void RaiseTooSmall(const char* name, const char* low) {
    throw RuntimeError(GetText(text::ValueOf) + name + GetText(text::IsAtLeast) + low);
}

void RaiseTooLarge(const char* name, const char* high) {
    throw RuntimeError(GetText(text::ValueOf) + name + GetText(text::IsAtMost) + high);
}

// The bound itself is refused here, whereas RaiseTooSmall names the least value that is allowed.
void RaiseNotAbove(const char* name, const char* low) {
    throw RuntimeError(GetText(text::ValueOf) + name + GetText(text::IsAbove) + low);
}

}  // namespace kavel
