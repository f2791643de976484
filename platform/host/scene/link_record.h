// The undo record of a node that came, went or was linked elsewhere.
#pragma once

#include "platform/host/edit/hold.h"

class INode;

// Made after the change. Keeps all nodes concerned, and their places among the children.
class LinkRecord : public RestoreObj {
  public:
    LinkRecord(INode* node, INode* from, int fromPlace);  // from: the old parent, null for a new node
    ~LinkRecord() override;
    void Restore(int isUndo) override;
    void Redo() override;

  private:
    void Put(INode* parent, int place);

    INode* node;
    INode* from;
    INode* to;
    int fromPlace;
    int toPlace;
};
