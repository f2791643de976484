/*
 * Looks up the track controller of standard and xtra parts; any other part id gives null.
 */
#include "kavel/keytools/part_controllers.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/slave_control.h"

namespace kavel {

Control* GetPartController(KavMaster& rig, int part, int link) {
    return IsStandardPartId(part) || IsXtraId(part) ? GetTrackControl(rig, part, link) : nullptr;
}

}  // namespace kavel
