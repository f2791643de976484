#include "kavel/keytools/shown_motion.h"
#include "kavel/keytools/part_controllers.h"

#include "kavel/curves/curve_handler.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/trajectories/trajectories.h"

namespace kavel {

void InvalidatePartCurves(KavMaster& rig, int part, bool relabel) {
    for (int link = 0, count = CountAllLinks(rig, part); link < count; ++link) {
        auto* control = static_cast<KavSlaveControl*>(GetPartController(rig, part, link));
        if (!control || !control->curveHandler) continue;
        if (relabel) control->curveHandler->RefreshCurveLabel();
        control->curveHandler->Invalidate();
    }
}

void ShowChangedMotion(KavMaster& master) {
    master.evaluation.evalValid = 0;
    InvalidatePart(master, part::Horizontal, 0);
    UpdateSelectedTrajectories(master);
    for (int part = -1; NextPartId(*master.records.record, part);)
        if (part != part::Footprints) InvalidatePartCurves(master, part, false);
    TellChanged(GetNodeControl(master, part::Horizontal, 0));
    if (Interface* host = GetCOREInterface()) host->Redraw(host->GetTime());
}

}  // namespace kavel
