/*
 * Runs a change to key times as one undoable step and compares the times before and after to
 * decide whether that step is kept. When a hold is already open, the change joins it, and
 * accepting or cancelling is left to whoever opened it.
 */
#include "kavel/script/key_time_edit.h"

#include <vector>

#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/footsteps/resources.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "kavel/script/script_rig.h"
#include "platform/host/controllers/control.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/edit/hold.h"

namespace kavel {

namespace {

// And the ends of footsteps, which may be moved alone.
std::vector<int> TimesOf(Control& controller) {
    std::vector<int> times;
    for (int i = 0; i < controller.NumKeys(); ++i) times.push_back(controller.GetKeyTime(i));
    const SkeletonRecord* record = static_cast<KavMaster&>(FindRig(&controller)).records.record;
    // A rig may have no record; then only the keys count.
    for (int i = 0; record && i < record->footsteps.count; ++i)
        times.push_back(record->footsteps.EntryOf(i).End());
    return times;
}

}  // namespace

void EditKeyTimes(Control& controller, const std::function<void()>& change) {
    const int now = GetCOREInterface()->GetTime();
    // Must be read before Begin, after which Holding would be true in either case.
    const bool isOwnStep = !theHold.Holding();
    const std::vector<int> former = TimesOf(controller);
    if (isOwnStep) theHold.Begin();
    const RefusableEdit edit(static_cast<KavMaster&>(FindRig(&controller)));
    controller.MouseCycleStarted(now);
    change();
    controller.MouseCycleCompleted(now);
    if (!isOwnStep) return;
    // An offset of 0 also leaves all times equal, so it adds no undo step.
    if (TimesOf(controller) == former)
        theHold.Cancel();  // refused, and told so
    else
        theHold.Accept(LoadResourceCStr(text::LegMoves).Data());
}

}  // namespace kavel
