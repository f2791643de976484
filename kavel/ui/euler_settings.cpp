/*
 * Switches parts between quaternion and Euler rotation keys and changes their axis order, for one
 * part of a rig or for every part the selection touches. The setters of KavMaster share one path:
 * test the part, save undo, note the choice for later rigs, convert the record through
 * SetPartRotationMode, then tell the rest of the program. The selection functions run those
 * setters on each selected node inside one undo step. ApplyStoredEulerSettings sends the noted
 * choices through the same setters, so a rig gets them under the same tests.
 */
#include "kavel/ui/euler_settings.h"
#include "kavel/keytools/shown_motion.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/undo/rig_undo.h"

#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/rotation_mode.h"
#include "kavel/files/part_euler_settings.h"
#include "kavel/plugin/command_texts.h"
#include "kavel/plugin/keying/node_keys.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/ui/resources.h"
#include "kavel/workbench/window/workbench_window.h"
#include "platform/host/edit/hold.h"

namespace kavel {
namespace {

// Goes in place of an order, or in SetEulerOrder of a mode, when that value is to stay as it is.
constexpr int KEEP = -1;

bool IsOrder(int order) {
    return order >= 0 && order < 6;
}

// Between its keys the part turns another way.
void TellRotationModeChanged(KavMaster& master, int part) {
    RelabelPartCurves(master, part);
    int partner = -1;
    // Clearing the bit of value 2 finds the partner: 6 gives 4, while 4 gives itself.
    if (IsFingersPartId(part) || IsToesPartId(part)) partner = part & ~2;
    if (part == part::Head || part == part::Neck) partner = part == part::Head ? part::Neck : part::Head;
    if (IsBodyTrackPartId(part)) partner = part == part::Horizontal ? part::Vertical : part::Horizontal;
    if (partner >= 0) RelabelPartCurves(master, partner);
    FollowPartBetweenKeys(master, part);
    TellRigChanged(master, RigChange::Motion);
}

bool MaySwitch(KavMaster& master, int part) {
    // The record is tested first because PartExists dereferences it.
    return master.records.record && !master.IsBaseWithLayersAndSwitches() && !master.IsUpperLayerActive() &&
           IsEulerCapablePart(part) && PartExists(*master.records.record, part);
}

// Each node's own rig changes its part.
template <class Switch>
bool SwitchSelection(KavMaster& master, Switch switchPart) {
    Interface* host = GetCOREInterface();
    bool changed = false;
    // One hold spans all the rigs, so a single undo takes back the whole selection's change.
    theHold.Begin();
    for (int i = 0; i < host->SelectedCount(); ++i) {
        int part = 0, link = 0;
        KavMaster* rig = GetMasterPartLink(host->SelectedNode(i), &part, &link);
        if (!rig || (!IsStandardPartId(part) && !IsXtraId(part))) continue;
        // Of the three body tracks only turn passes IsEulerCapablePart, so a node of any of them
        // is switched through turn.
        if (IsBodyTrackPartId(part)) part = part::Turn;
        if (!switchPart(*rig, part)) continue;
        changed = true;
    }
    // A setter may have saved undo data and then failed; cancelling drops that too and leaves no
    // empty step.
    if (!changed) {
        theHold.Cancel();
        return false;
    }
    AcceptUndo(text::ChangeRotationKeys);
    UpdateWorkbenchButtons();
    host->Redraw(host->GetTime());
    return true;
}

}  // namespace

bool IsEulerCapablePart(int part) {
    if (IsXtraId(part)) return true;
    return IsStandardPartId(part) && !IsToesPartId(part) && part != part::Vertical &&
           part != part::Horizontal && part != part::Footprints && part < part::Prop1;
}

bool KavMaster::GetEulerActive(int part) {
    int order = 0;
    return records.record && GetPartRotationSettings(*records.record, part, &order) != 0;
}

int KavMaster::GetEulerOrder(int part) {
    int order = -1;
    if (records.record) GetPartRotationSettings(*records.record, part, &order);
    // Without a record the answer is -1, the same value as KEEP.
    return order;
}

bool KavMaster::SetEulerActive(int part, int order) {
    if (!MaySwitch(*this, part) || (order != KEEP && !IsOrder(order))) return false;
    SaveUndo(*this, 0);
    // Resolved before the choice is noted, so that a real order is stored and not the placeholder.
    if (order == KEEP) order = GetEulerOrder(part);
    SetPartEulerSettings(part, 1, order);
    if (!SetPartRotationMode(*records.record, part, 1, order)) return false;
    TellRotationModeChanged(*this, part);
    return true;
}

bool KavMaster::SetQuaternionActive(int part) {
    if (!MaySwitch(*this, part)) return false;
    SaveUndo(*this, 0);
    SetPartEulerSettings(part, 0, KEEP);
    if (!SetPartRotationMode(*records.record, part, 0, KEEP)) return false;
    TellRotationModeChanged(*this, part);
    return true;
}

bool KavMaster::SetEulerOrder(int part, int order) {
    if (!MaySwitch(*this, part) || !IsOrder(order)) return false;
    SaveUndo(*this, 0);
    partEulerSettings.Find(part)->order = order;
    // Naming the mode makes the keys' angles those of the new order.
    const int mode = GetEulerActive(part) ? 1 : KEEP;
    if (!SetPartRotationMode(*records.record, part, mode, order)) return false;
    TellRotationModeChanged(*this, part);
    return true;
}

void ApplyStoredEulerSettings(KavMaster& master) {
    if (!master.records.record) return;
    for (int part = -1; NextPartId(*master.records.record, part);) {
        // A copy, since the setters below write to the same table.
        const PartEulerSettings::Choice choice = *partEulerSettings.Find(part);
        const int order = IsOrder(choice.order) ? choice.order : 0;  // the file may hold anything
        // A quaternion part gets its order too, ready for a later switch that keeps the order. A
        // stored order of 9 becomes 0.
        choice.isEuler ? master.SetEulerActive(part, order) : master.SetEulerOrder(part, order);
    }
}

bool SetSelectionEulerActive(KavMaster& master, int order) {
    return SwitchSelection(master,
                           [order](KavMaster& rig, int part) { return rig.SetEulerActive(part, order); });
}

bool SetSelectionQuaternionActive(KavMaster& master) {
    return SwitchSelection(master, [](KavMaster& rig, int part) { return rig.SetQuaternionActive(part); });
}

}  // namespace kavel
