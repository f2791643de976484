// Sets and removes keys of parts, and of the selection where part or link is negative.
#pragma once

#include <vector>

#include "kavel/engine/keys/number_set.h"
#include "kavel/engine/keys/part_ids.h"

class INode;

namespace kavel {

class KavMaster;

struct KeyCommand {
    int part = -1;                 // negative: the selected ones
    int link = -1;                 // negative: the chosen ones
    std::vector<int> others = {};  // tracks of the same node, keyed from the same posture
    bool removes = false;
    bool wholeChains = false;  // all links of a chain, from one posture, as in the link modes
    bool snaps = false;        // on an upper layer: the key adds nothing to the layers below
    bool withUndo = false;     // as a step of its own
    bool tells = true;
};
bool SetPartKey(KavMaster& rig, int t, const KeyCommand& command);  // false: refused
bool IsMovedByMixer(const KavMaster& rig);  // then it says so: nobody would see keys that are set now
bool SetPartKeyNow(KavMaster& rig, const KeyCommand& command = {});  // and shows it
// After an edit on a page or in the views, which has a step of undo: false when the posture may not be keyed.
bool KeyPartsAt(KavMaster& rig, int t, int part, int link);
bool KeySelectedParts(KavMaster& rig, int part = -1, int link = -1);  // and shows it
bool GetNodePartLink(KavMaster& rig, INode* node, int& part, int& link);
void BuildLinkSelectionMasks(KavMaster& rig, const int (&selection)[part::StandardCount][kMaxLinks],
                             LinkTrackSet (&masks)[part::StandardCount]);
bool AreBothSidesSelected(KavMaster& rig);
bool IsLinkEditRoot(KavMaster& rig, int part, int link);

}  // namespace kavel
