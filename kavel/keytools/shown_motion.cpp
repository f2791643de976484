/*
 * Announces a rig's changed motion and redraws at the current time; a separate call refreshes a
 * part's curve labels.
 */
#include "kavel/keytools/shown_motion.h"

#include "kavel/curves/curve_handler.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/master/change_notification.h"

namespace kavel {

void RelabelPartCurves(KavMaster& rig, int part) {
    for (int link = 0, count = CountAllLinks(rig, part); link < count; ++link) {
        const KavSlaveControl* control = GetTrackControl(rig, part, link);
        // Links without a controller and controllers without a curve handler have no label to
        // refresh.
        if (control && control->curveHandler) control->curveHandler->RefreshCurveLabel();
    }
}

void ShowChangedMotion(KavMaster& rig) {
    TellRigChanged(rig, RigChange::Motion);
    if (Interface* host = GetCOREInterface()) host->Redraw(host->GetTime());
}

}  // namespace kavel
