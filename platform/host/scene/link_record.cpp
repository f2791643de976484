/*
 * Undoes and redoes a node's linking by putting it back under one of two remembered parents at its
 * remembered place. A null parent means the node is out of the scene.
 */
#include "platform/host/scene/link_record.h"

#include "platform/host/edit/selection.h"
#include "platform/host/scene/node.h"

LinkRecord::LinkRecord(INode* node, INode* from, int fromPlace)
    : node(node),
      from(from),
      to(node->Parent()),
      fromPlace(fromPlace),
      toPlace(to ? SceneTree::PlaceOf(node) : -1) {
    // Restore and Redo use these raw pointers later, so all three are kept until the destructor
    // releases them.
    for (INode* kept : {node, from, to})
        if (kept) kept->KeepForUndo();
}

LinkRecord::~LinkRecord() {
    for (INode* kept : {to, from, node})
        if (kept) kept->ReleaseFromUndo();
}

void LinkRecord::Restore(int) {
    Put(from, fromPlace);
}
void LinkRecord::Redo() {
    Put(to, toPlace);
}

void LinkRecord::Put(INode* parent, int place) {
    if (!parent) DropFromSelection(node);
    SceneTree::Link(node, parent, place);
    node->SetAlive(parent != nullptr);
}
