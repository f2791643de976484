// The controllers of a rig's nodes, by part and link. Links of fingers and toes count over all digits.
#pragma once

#include "kavel/engine/rig/part_accessors.h"
#include "kavel/plugin/master/master.h"

namespace kavel {

class KavSlaveControl;

Control* GetNodeControl(KavMaster& master, int part, int link);  // null without a node
// The one that shows a part's keys; each track of the centre of mass has its own.
KavSlaveControl* GetTrackControl(KavMaster& master, int part, int link);
// The same; null for parts that have no track of their own, as twist links.
KavSlaveControl* GetPartController(KavMaster& master, int part, int link);

int CountAllLinks(KavMaster& master, int part);

// Every link that the rig's structure has, with a node or without.
template <typename Action>
void ForEachLink(KavMaster& master, Action action) {
    if (!master.records.record) return;
    for (int part = -1; NextPartId(*master.records.record, part);) {
        for (int link = 0, count = CountAllLinks(master, part); link < count; ++link) action(part, link);
    }
}

// Tells the controller's dependents that it changed at all times. Without a controller nothing happens.
void TellChanged(Control* control);

}  // namespace kavel
