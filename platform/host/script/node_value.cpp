// Nodes as scripts see them.
#include <span>

#include "platform/host/controllers/control.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/edit/selection.h"
#include "platform/host/scene/node.h"
#include "platform/host/scene/object.h"
#include "platform/host/script/builtin_arguments.h"
#include "platform/host/script/parser.h"
#include "platform/host/script/running.h"
#include "platform/host/script/script_error.h"
#include "platform/host/script/script_thread.h"
#include "platform/host/script/wrapper.h"

ValueMetaClass TAVONode_class("Node");

namespace {

// One row serves reading, writing, the lists of properties and the reference chapter, so a new
// property needs nothing but a row in node_properties.
struct NodeProperty {
    Name* name;
    const char* type;
    const char* purpose;
    Value* (*read)(INode*);
    void (*write)(INode*, Value*);  // null: read only
};

Value* children(INode* node) {
    // A new array on each read; changing it links or unlinks no nodes.
    auto* array = new Array(node->ChildCount());
    for (int i = 0; i < node->ChildCount(); ++i) array->append(TAVONode::intern(node->Child(i)));
    return array;
}

void select(INode* node, Value* value) {
    if (value->as_bool()) {
        GetCOREInterface()->Select(node, false, false);
    } else {
        GetCOREInterface()->Deselect(node, false);
    }
}

// Leaves the tracks of rotation and scale alone.
void move_to(INode* node, Value* value) {
    const Point3 place = value->as_point3();
    // Move gets a distance, not a target: a node at (1,0,0) that is sent to (4,0,0) moves by
    // (3,0,0). Both places are in the world, at the script's time.
    node->Move(script_time(), Matrix3(), place - node->WorldMatrix(script_time()).Translation());
}

// Nodes that belong to a system keep the controller that it gave them.
void set_controller(INode* node, Value* value) {
    Control* control = value->as_controller();
    // Controllers of position, rotation or other kinds are refused here, before the node is
    // touched.
    if (!control || control->SuperClassID() != SUPER_CLASS_TRANSFORM)
        throw ConversionError(value, "Transform");
    // A node without a controller takes any transform controller.
    if (node->Controller() && !node->Controller()->IsReplaceable())
        throw RuntimeError("its controller cannot be replaced: ", node->Name());
    node->SetController(control);
}

std::span<const NodeProperty> node_properties() {
    // Built on the first call and kept, so the span and pointers to its rows stay valid.
    static const NodeProperty properties[] = {
        {Name::intern("handle"), "integer", "A number that no other node of the scene has; read-only.",
         [](INode* node) -> Value* { return new Integer(node->Handle()); }, nullptr},
        {Name::intern("parent"), "node",
         "What it is linked to; `undefined` at the top. Read-only: see `attach`.",
         [](INode* node) {
             // The scene's root is kept from scripts: a node directly below it reads as
             // `undefined`, like one without a parent.
             INode* parent = node->Parent();
             return parent && !parent->IsRoot() ? TAVONode::intern(parent) : &undefined;
         },
         nullptr},
        {Name::intern("children"), "array", "The nodes that are linked to it; read-only.", children, nullptr},
        {Name::intern("controller"), "controller",
         "What moves it. That of a rig's root stands for the whole rig.",
         [](INode* node) { return TAVOControl::intern(node->Controller()); }, set_controller},
        {Name::intern("object"), "object", "Its shape; read-only.",
         [](INode* node) { return ObjectValue::intern(node->NodeObject()); }, nullptr},
        {n_name, "string", "Its name.", [](INode* node) -> Value* { return new String(node->Name()); },
         [](INode* node, Value* value) { node->SetName(value->as_text()); }},
        {n_selected, "boolean", "Whether it is selected.",
         [](INode* node) { return boolean(node->Selected()); }, select},
        {Name::intern("position"), "point3", "Where it is in the world, at the script's time.",
         [](INode* node) -> Value* {
             // Read at the same time at which move_to writes, so writing back a position that was
             // just read moves nothing.
             return new Point3Value(node->WorldMatrix(script_time()).Translation());
         },
         move_to},
        {n_transform, "matrix3",
         "Its axes and place in the world. Nodes of a rig are turned by `kavel.setTransform`.",
         [](INode* node) -> Value* { return new Matrix3Value(node->WorldMatrix(script_time())); },
         [](INode* node, Value* value) { node->SetWorldMatrix(script_time(), value->as_matrix3()); }},
    };
    return properties;
}

const NodeProperty* find_property(Value* name) {
    for (const NodeProperty& property : node_properties()) {
        // Compares addresses, which works because names are interned. A string with the same
        // letters finds nothing.
        if (property.name == name) return &property;
    }
    return nullptr;
}

const ReferenceChapter help("Nodes", [] {
    std::vector<PropertyHelp> shown;
    // Taken from the table itself, so the reference lists exactly the properties that scripts can
    // reach.
    for (const NodeProperty& property : node_properties())
        shown.push_back({property.name->text(), property.type, property.purpose});
    return shown;
});

}  // namespace

TAVONode::TAVONode(INode* node) {
    class_tag = &TAVONode_class;
    hold_target(node);
}

Value* TAVONode::intern(INode* node) {
    // Callers may pass a null node on, such as a missing parent or child, and get a value that
    // scripts can test.
    if (!node) return &undefined;
    // A reference into the cache, so the assignment at the end replaces what the slot held.
    TAVOWrapper*& slot =
        wrapper_cache[wrapper_cache_slot(&TAVONode_class, {reinterpret_cast<uintptr_t>(node)})];
    // The address alone proves little, since a new node may be given the address of a deleted one.
    // A wrapper that fails any of these tests is replaced, so one node can come to have two
    // wrappers.
    if (slot && !slot->deleted && slot->class_tag == &TAVONode_class && slot->target() == node) return slot;
    return slot = new TAVONode(node);
}

INode* TAVONode::node() {
    check_alive();
    return static_cast<INode*>(target());
}

void TAVONode::sprin1(CharStream* stream) {
    // Asked before node() is, so that a wrapper whose node is gone can still be printed.
    if (is_deleted()) return stream->write("<deleted Node>");
    stream->write("<Node ");
    stream->write(node()->Name());
    stream->write(">");
}

Value* TAVONode::equal(Value** args, int) {
    auto* other = dynamic_cast<TAVONode*>(args[0]);
    // Two wrappers of one living node are equal. A deleted one equals only itself, and a value of
    // another kind gives a null cast and so false.
    return boolean(other == this ||
                   (other && !is_deleted() && !other->is_deleted() && other->target() == target()));
}

Value* TAVONode::showProperties(Value** args, int count) {
    // Called only for its check that the node still exists.
    node();
    CharStream& stream = property_stream(args, count);
    for (const NodeProperty& property : node_properties())
        stream.format("  .%s : %s\n", property.name->text(), property.type);
    return &ok;
}

Value* TAVONode::getPropNames(Value**, int) {
    node();
    auto* names = new Array(0);
    for (const NodeProperty& property : node_properties()) names->append(property.name);
    return names;
}

Value* TAVONode::get_property(Value** args, int count) {
    // Comes first, so a deleted node is noticed even when the property is unknown.
    INode* of = node();
    const NodeProperty* property = find_property(args[0]);
    return property ? property->read(of) : Value::get_property(args, count);
}

Value* TAVONode::set_property(Value** args, int count) {
    INode* of = node();
    // Here the name is the second argument and the value the first; get_property has the name
    // first.
    const NodeProperty* property = find_property(args[1]);
    if (!property) return Value::set_property(args, count);
    if (!property->write) throw RuntimeError("can only be read: ", args[1]);
    // Opened only after the refusals above, so an attempt to write a read-only property starts no
    // undo step.
    UndoStep step("Change Node");
    property->write(of, args[0]);
    script_thread().request_redraw();
    return args[0];
}

Value* TAVONode::delete_value(Value**, int count) {
    // The node itself is not in count, but the message includes it: two arguments too many are
    // told as 3 instead of 1.
    if (count != 0) throw ArgCountError("delete", 1, count + 1);
    // Fetched before the undo step opens, so a wrapper that is already deleted starts none.
    INode* gone = node();
    UndoStep step("Delete");
    DeleteWithSystems({gone}, script_time());
    script_thread().request_redraw();
    return &ok;
}
