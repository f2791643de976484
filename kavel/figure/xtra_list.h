// The Xtras of the rig that is shown, in its order; before a rig exists, the template for the next one.
#pragma once

#include <string>
#include <vector>

class INode;

namespace kavel {

class KavMaster;

struct XtraListRecord {
    std::string name;
    int linkCount = 1;
    int parentPart = 13;
    int parentLink = 0;
    int side = 0;  // 0 no partner, 1 left, 2 right
    int oppositeIndex = 0;
    int treeLevel = 1;
    bool selected = false;        // in the panel's list
    const INode* node = nullptr;  // the first of its links, only to know it again
};

struct XtraList {
    std::vector<XtraListRecord> xtras;  // at most 200
    int current = -1;
    int selectNodes = 1;       // the list and the selected nodes follow each other
    int symmetric = 0;         // who selects one selects its partner too
    int resetOrientation = 1;  // an attached Xtra turns as its new parent suggests
};

XtraList& GetXtraList();  // made on first use

// Whether it lists the Xtras of this rig: of the one in the panel, or one that is made from it.
bool IsXtraListOf(const KavMaster& rig);
// For who edits a rig's Xtras: the list, or one that nobody sees when it is another rig's.
XtraList& GetXtraListOf(const KavMaster& rig);
// Every entry anew from the rig. Who was selected stays so, wherever it is now; who is new, as its nodes are.
void RefillXtraList(KavMaster& rig);

}  // namespace kavel
