#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/slave_control.h"

namespace kavel {

Control* KavMaster::GetPartController(int part, int link) {
    return IsStandardPartId(part) || IsXtraId(part) ? GetTrackControl(*this, part, link) : nullptr;
}

}  // namespace kavel
