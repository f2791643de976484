// One way to say that a rig changed. Whoever edits a rig calls it once, when the edit is whole. The rig is
// posed by its keys again, rigs that follow it solve theirs, the host hears of every node, and then the
// listeners. Who asks or draws before gets the rig as it was. Curves and paths need nobody to tell them: they
// look for themselves at what they were sampled from.
#pragma once

namespace kavel {

class KavMaster;

enum class RigChange {
    Motion,     // keys, footsteps, layers, the figure, what it follows
    Structure,  // also its links, tracks or modes: the track view lists its tracks anew
};
void TellRigChanged(KavMaster& rig, RigChange change);
// Of one that shows the right pose already: it was restored, or has been keyed.
void TellPosedRigChanged(KavMaster& rig, RigChange change);

void TellMotionSourceChanged(KavMaster& master);  // also those who look at its footsteps

unsigned CountToldChanges();  // of all rigs

// For tools that show something of a rig. A listener may ask the rig for anything, and must not edit it. It
// is called for every rig that changed, whether shown or not, and once for each edit that a greater one is
// made of: so better note what is out of date, and show it at the next redraw.
using RigListener = void (*)(KavMaster& rig, RigChange change);
void ListenToRigs(RigListener listener);

// Telling the host alone, for what isn't an edit of the rig: it looks different, or is about to be edited
// again.
void RedrawNow();
void TellCentreOfMassChanged(KavMaster& master);
void NotifyAllControllersChanged(KavMaster& rig);
void NotifyControllersStructureChanged(KavMaster& rig);
void FinishControllerMouseCycles(KavMaster& rig);

void EnterFreeForm(KavMaster& rig);
void LeaveFreeFormWithoutKeys(KavMaster& rig);

}  // namespace kavel
