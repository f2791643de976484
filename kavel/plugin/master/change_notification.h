// One way to say that a rig changed. Whoever edits a rig calls it once, when the edit is whole. The rig is posed
// by its keys again, rigs that follow it solve theirs, the host hears of every node, and then the listeners.
//
// Curves and paths need nobody to tell them: they look for themselves at what they were sampled from.
#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

enum class RigChange {
    Pose,       // only what it shows now, which has no key yet and stays
    Motion,     // what it does at other times, too: keys, footsteps, layers, what it follows
    Structure,  // also its links, tracks or modes: the track view lists its tracks anew
};
void TellRigChanged(KavMaster& rig, RigChange change);
void TellRigRestored(KavMaster& rig, RigChange change);  // undo and redo: it has its pose already

unsigned CountToldChanges();  // of all rigs

// For tools that show something of a rig. A listener may ask the rig for anything, and must not edit it. It is
// called for every rig that changed, whether shown or not, and once for each edit that a greater one is made of:
// so better note what is out of date, and show it at the next redraw.
using RigListener = void (*)(KavMaster& rig, RigChange change);
void ListenToRigs(RigListener listener);

// Telling the host and the open pages what changed.
void NotifyAllControllersChanged(KavMaster& rig);
void NotifyControllersStructureChanged(KavMaster& rig);
void NotifyPartControllerChanged(KavMaster& rig, int part);
void UpdateAfterMotionChange(KavMaster& rig, int redraw);
void FinishControllerMouseCycles(KavMaster& rig);
void EnterFreeForm(KavMaster& rig);
void LeaveFreeFormWithoutKeys(KavMaster& rig);
void RefreshKeyInfo(KavMaster& rig, int part, int link);
void RefreshPartKeyInfo(KavMaster& rig, int part, int mode);
void RefreshAllKeyInfo(KavMaster& rig);
void CloseKeyInfoDialogs(KavMaster& rig);

}  // namespace kavel
