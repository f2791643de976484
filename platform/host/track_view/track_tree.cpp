/*
 * Keeps a tree in which each node refers to named controllers, its items, and to child nodes. Both
 * share one numbering of references, items first and child nodes after them, so adding or removing
 * an item shifts the number of every child. Additions make an empty slot and fill it through
 * ReplaceReference; removals go through DeleteReference, and a deletion message drops entries by
 * pointer.
 */
#include "platform/host/track_view/track_tree.h"

#include <algorithm>

#include "platform/host/controllers/control.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/edit/hold.h"

// The tree itself is no edit: undo never takes away what the plug-in hung up for the whole scene.

ITrackViewNode* CreateITrackViewNode(bool hidden) {
    return new ITrackViewNode(hidden);
}

ITrackViewNode* Interface::TrackViewRoot() {
    static auto* root = new ITrackViewNode(false);  // answers to the very end
    return root;
}

ITrackViewNode::~ITrackViewNode() {
    DeleteAllRefsFromMe();
}

void ITrackViewNode::AddNode(ITrackViewNode* node, const char* nodeName, Class_ID nodeId) {
    if (!node) return;
    node->name = nodeName ? nodeName : "";
    node->id = nodeId;
    SuspendedHold noRecord;
    // SetReference ignores numbers outside the present slots, so the slot must exist before the
    // reference is made. It is taken away again if that fails.
    nodes.push_back(nullptr);
    if (!ReplaceReference(NumRefs() - 1, node)) nodes.pop_back();
}

ITrackViewNode* ITrackViewNode::FindNode(Class_ID wanted) {
    auto found =
        std::find_if(nodes.begin(), nodes.end(), [&](ITrackViewNode* node) { return node->id == wanted; });
    return found == nodes.end() ? nullptr : *found;
}

ITrackViewNode* ITrackViewNode::Node(int i) {
    return i >= 0 && i < NodeCount() ? nodes[i] : nullptr;
}

void ITrackViewNode::RemoveNode(int i) {
    if (i < 0 || i >= NodeCount()) return;
    SuspendedHold noRecord;
    PluginCall call;
    ITrackViewNode* node = nodes[i];
    // Empties the branch from the inside before letting go of the node itself.
    node->Clear();
    // Children are numbered after the items: with 3 items, child 1 is reference 4.
    DeleteReference(ItemCount() + i);
    // Erasing at i could hit a neighbour if a deletion message had already removed the entry.
    std::erase(nodes, nullptr);
}

void ITrackViewNode::RemoveNode(Class_ID wanted) {
    for (int i = 0; i < NodeCount(); ++i) {
        // Returns at the first match, as the indices have shifted by then.
        if (nodes[i]->id == wanted) return RemoveNode(i);
    }
}

void ITrackViewNode::AddItem(Control* controller, const char* itemName, Class_ID itemId, int position) {
    if (!controller) return;
    SuspendedHold noRecord;
    // Negative or too large positions append: with 3 items, 7 becomes 3.
    if (position < 0 || position > ItemCount()) position = ItemCount();
    items.insert(items.begin() + position, {nullptr, itemName ? itemName : "", itemId});
    if (!ReplaceReference(position, controller)) items.erase(items.begin() + position);
}

bool ITrackViewNode::HasItem(Class_ID wanted) const {
    return std::any_of(items.begin(), items.end(), [&](const ItemEntry& item) { return item.id == wanted; });
}

Control* ITrackViewNode::Item(int i) const {
    return i >= 0 && i < ItemCount() ? items[i].controller : nullptr;
}

const char* ITrackViewNode::ItemName(int i) const {
    return i >= 0 && i < ItemCount() ? items[i].name.c_str() : "";
}

Class_ID ITrackViewNode::ItemId(int i) const {
    return i >= 0 && i < ItemCount() ? items[i].id : Class_ID();
}

void ITrackViewNode::RemoveItem(int i) {
    if (i < 0 || i >= ItemCount()) return;
    SuspendedHold noRecord;
    PluginCall call;
    DeleteReference(i);
    items.erase(items.begin() + i);
}

void ITrackViewNode::Clear() {
    SuspendedHold noRecord;
    PluginCall call;
    while (!items.empty()) {
        Control* controller = items.back().controller;
        // Tells after DeleteThis whether the controller still exists, so the reference is dropped
        // only for a living one.
        WeakReference life(controller);
        if (controller) controller->DeleteThis();  // the message of its end removes the item
        // Reached for an empty slot or when no message removed the item; popping it here keeps the
        // loop from running forever.
        if (!items.empty() && items.back().controller == controller) {
            if (life.Get()) DeleteReference(ItemCount() - 1);
            items.pop_back();
        }
    }
    while (!nodes.empty()) RemoveNode(NodeCount() - 1);
}

ReferenceTarget* ITrackViewNode::GetReference(int i) {
    return i < ItemCount() ? static_cast<ReferenceTarget*>(Item(i)) : Node(i - ItemCount());
}

// Null or an object of the wrong type empties the slot but leaves it in place, so the numbering
// holds until the caller erases it.
void ITrackViewNode::SetReference(int i, ReferenceTarget* target) {
    if (i < 0 || i >= NumRefs()) return;
    if (i < ItemCount()) {
        items[i].controller = dynamic_cast<Control*>(target);
    } else {
        nodes[i - ItemCount()] = dynamic_cast<ITrackViewNode*>(target);
    }
}

int ITrackViewNode::NotifyRefChanged(Interval, ReferenceTarget* target, unsigned, int message) {
    if (message == MESSAGE_TARGET_DELETED) {
        std::erase_if(items, [&](const ItemEntry& item) { return item.controller == target; });
        std::erase(nodes, target);
    }
    return REFERENCE_SUCCEEDED;
}
