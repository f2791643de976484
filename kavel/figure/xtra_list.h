// The Xtras of the rig that is shown, in its order; before a rig exists, the template for the next one.
#pragma once

#include <string>
#include <vector>

namespace kavel {

struct SkeletonRecord;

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
    int attachState = 0;       // a parent is being picked
    int selectNodes = 1;       // the list and the selected nodes follow each other
    int symmetric = 0;         // who selects one selects its partner too
    int resetOrientation = 1;  // an attached Xtra turns as its new parent suggests
};

XtraList& GetXtraList();  // made on first use

// Every entry anew from the rig, except which are selected.
void RefillXtraList(const SkeletonRecord& record);

}  // namespace kavel
