/*
 * Changes the scene's time for an edit and, while a step is being held, first saves the poses that
 * would be lost and then a record that lets undo and redo follow the change.
 */
#include "kavel/plugin/undo/edit_time.h"

#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/transforms/present_pose.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/edit/hold.h"

namespace kavel {
namespace {

class EditTimeRest : public RestoreObj {
  public:
    EditTimeRest(int before, int after) : before(before), after(after) {}

    void Restore(int) override { Go(after, before); }
    void Redo() override { Go(before, after); }

  private:
    // The time is compared when the callback runs, not when it is handed over. After an edit that
    // went from 10 to 25, undo returns to 10 only if 25 is still shown.
    static void Go(int from, int to) {
        theHold.WhenRestored([from, to] {
            if (GetCOREInterface()->GetTime() == from) GetCOREInterface()->SetTime(to);
        });
    }

    const int before, after;
};

}  // namespace

void GoToTimeOfEdit(int time) {
    const int former = GetShownTime();
    if (theHold.Holding() && time != former) {
        // Poses without keys are lost at another time, also those of rigs that aren't edited.
        for (KavMaster* rig : CollectSceneRigs())
            if (ShowsEditedPose(*rig) || rig->evaluation.presentPose) SaveUndo(*rig, 0);
        theHold.Put(new EditTimeRest(former, time));
    }
    GetCOREInterface()->SetTime(time);
}

}  // namespace kavel
