/*
 * Gives the script values that stand for parts of a rig their common behaviour: the check that
 * they still lead to a rig, comparison, and the listing of properties. A derived class supplies
 * its list through ListProperties, and the free functions turn that list into printed lines, an
 * array of names or rows for the reference.
 */
#include "kavel/script/rig_value.h"

#include "kavel/script/resources.h"
#include "kavel/script/script_errors.h"
#include "kavel/script/script_rig.h"
#include "platform/host/script/parser.h"
#include "platform/host/script/script_thread.h"

namespace kavel {

// showProperties value pattern to:stream. The pattern chooses nothing.
Value* ShowProperties(const std::vector<ShownProperty>& properties, Value** args, int count,
                      const char* before) {
    // The text is dropped; the conversion is made only for the error it can raise.
    if (positional_count(args, count) > 0) args[0]->as_text();
    Value* to = _get_key_arg(args, count, n_to);
    // Without `to:` the thread's own output is used. A value that is no stream leaves the cast
    // null and ends in the type error below.
    auto* stream = to == &unsupplied ? script_thread().output : dynamic_cast<CharStream*>(to);
    if (!stream) RaiseTypeError(text::NoStream, to);
    for (const ShownProperty& property : properties)
        stream->format("%s%s : %s\n", before, property.name->text(), property.type);
    return &ok;
}

std::vector<PropertyHelp> Describe(const std::vector<ShownProperty>& properties) {
    std::vector<PropertyHelp> described;
    for (const ShownProperty& property : properties)
        described.push_back({property.name->text(), property.type, property.purpose});
    for (size_t i = 0; i < properties.size(); ++i) {
        std::string& type = described[i].type;
        // The search keeps the words from standing twice: "integer" becomes "integer, read-only",
        // which would then stay as it is.
        if (properties[i].isReadOnly && type.find("read-only") == std::string::npos) type += ", read-only";
    }
    return described;
}

Value* PropertyNames(const std::vector<ShownProperty>& properties) {
    auto* names = new Array(int(properties.size()));
    for (const ShownProperty& property : properties) names->append(property.name);
    return names;
}

RigValue::RigValue(ValueMetaClass& c, ReferenceTarget* target) {
    class_tag = &c;
    hold_target(target);
}

void RigValue::CheckRig() {
    check_alive();
    // Called for its errors alone; the rig it returns isn't needed.
    FindRig(target());
}

Value* RigValue::equal(Value** args, int) {
    auto* other = dynamic_cast<RigValue*>(args[0]);
    // A deleted value equals only itself, because identity is tested apart from this and the words
    // are compared only while both are there.
    const bool areThere = other && !is_deleted() && !other->is_deleted();
    return boolean(other == this || (areThere && other->class_tag == class_tag && other->words == words));
}

Value* RigValue::showProperties(Value** args, int count) {
    return ShowProperties(ListProperties(), args, count);
}

Value* RigValue::getPropNames(Value**, int) {
    return PropertyNames(ListProperties());
}

}  // namespace kavel
