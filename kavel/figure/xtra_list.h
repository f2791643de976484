// The Xtras of the rig that is shown, in its order; before a rig exists, the template for the next one.
#pragma once

#include <string>
#include <vector>

namespace kavel {

struct XtraListRecord {
    std::string name;
    int linkCount = 1;
    int parentPart = 13;
    int parentLink = 0;
    int side = 0;  // 0 no partner, 1 left, 2 right
    int oppositeIndex = 0;
    int treeLevel = 1;
    bool selected = false;  // in the panel's list
};

struct XtraList {
    std::vector<XtraListRecord> xtras;  // at most 200
    int current = -1;
    int attachState = 0;  // a parent is being picked
    int selectNodes = 1;  // the list and the selected nodes follow each other
};

XtraList& GetXtraList();  // made on first use

}  // namespace kavel
