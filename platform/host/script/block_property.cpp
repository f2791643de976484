/*
 * Lets scripts read and set the parameters in an object's parameter blocks by name, converting by
 * each parameter's declared type. A search over the blocks yields a pair of block and definition,
 * and each read or write goes back to the block with the definition's id, so no value is kept
 * here. Tables are read as fresh arrays and refuse writing. After a search by name, ask exists()
 * first: the other methods follow the definition without checking it.
 */
#include "platform/host/script/block_property.h"

#include "platform/host/controllers/control.h"
#include "platform/host/scene/node.h"
#include "platform/host/scene/param_block.h"
#include "platform/host/script/script_error.h"
#include "platform/host/script/wrapper.h"

static bool is_table(const ParamDef& definition) {
    return definition.tableSize > 0 || (definition.flags & ParamDef::VARIABLE_SIZE) != 0 ||
           definition.type == ParamType::NodeTable || definition.type == ParamType::TargetTable;
}

std::vector<BlockProperty> BlockProperty::all(Animatable* owner) {
    std::vector<BlockProperty> found;
    for (int i = 0; i < owner->ParamBlockCount(); ++i) {
        IParamBlock2* block = owner->ParamBlockAt(i);
        if (!block) continue;
        for (const ParamDef& definition : block->Description()->Parameters()) {
            // Parameters without a name are skipped, so name() gives a non-empty text for whatever
            // is found here.
            if (definition.name && *definition.name) found.push_back(BlockProperty(block, &definition));
        }
    }
    return found;
}

BlockProperty::BlockProperty(Animatable* owner, const Name* name) {
    for (const BlockProperty& candidate : all(owner)) {
        // Interned names are compared by address. A null name matches nothing and leaves both
        // pointers null.
        if (name && Name::intern(candidate.name()) == name) {
            *this = candidate;
            // The first match wins, in the order of the blocks and then of their parameters.
            return;
        }
    }
}

const char* BlockProperty::name() const {
    return definition->name;
}

const char* BlockProperty::type_word() const {
    // Asked before the type, because a table of floats also has the type Float and would otherwise
    // be called "float".
    if (is_table(*definition)) return "array";
    switch (definition->type) {
        case ParamType::Float: return "float";
        case ParamType::Int:
        case ParamType::Radio: return "integer";
        case ParamType::OnOff: return "boolean";
        case ParamType::Text:
        case ParamType::FileName: return "string";
        case ParamType::Time: return "time";
        case ParamType::Node: return "node";
        default: return "value";
    }
}

Value* BlockProperty::read() const {
    if (!is_table(*definition)) return read_entry(0);
    const int count = block->Count(definition->id);
    auto* array = new Array(count);
    for (int i = 0; i < count; ++i) array->append(read_entry(i));
    return array;
}

Value* BlockProperty::read_entry(int i) const {
    const int id = definition->id;
    switch (definition->type) {
        case ParamType::Float: return new Float(block->Float(id, i));
        case ParamType::Int:
        case ParamType::Radio: return new Integer(block->Int(id, i));
        case ParamType::OnOff: return boolean(block->Int(id, i) != 0);
        case ParamType::Text:
        case ParamType::FileName: return new String(block->Text(id, i));
        case ParamType::Time: return TSTime::intern(block->Int(id, i));
        case ParamType::Node:
        case ParamType::NodeTable: return TAVONode::intern(block->Node(id, i));
        case ParamType::Target:
        case ParamType::TargetTable: {
            ReferenceTarget* target = block->Target(id, i);
            // A controller is a target too, so it is tried first; otherwise it would come out as a
            // plain object value.
            if (auto* control = dynamic_cast<Control*>(target)) return TAVOControl::intern(control);
            return ObjectValue::intern(target);
        }
        default: return &undefined;
    }
}

void BlockProperty::write(Value* value) const {
    if (is_table(*definition)) throw RuntimeError("can only be read: ", definition->name);
    const int id = definition->id;
    switch (definition->type) {
        case ParamType::Float: return block->Set(id, value->as_float());
        case ParamType::Int:
        case ParamType::Radio: return block->Set(id, value->as_int());
        case ParamType::OnOff: return block->Set(id, value->as_bool() ? 1 : 0);
        case ParamType::Text: return block->Set(id, value->as_text());
        case ParamType::FileName: return block->Set(id, value->as_file_name());
        case ParamType::Time: return block->Set(id, value->as_time());
        case ParamType::Node: return block->Set(id, value->as_node());
        // Targets end up here as well: they can be read but not set.
        default: throw RuntimeError("can only be read: ", definition->name);
    }
}
