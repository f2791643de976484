// The files that a rig in the scene depends on.
#include "kavel/motionflow/moflow.h"
#include "kavel/plugin/master/master.h"
#include "platform/host/files/assets.h"

namespace kavel {

void KavMaster::EnumAuxFiles(AssetEnumCallback& callback, unsigned flags) {
    if (flags & LIST_ACTIVE_ONLY && Flags() & FLAG_NO_FILES) return;
    sources.moflow->EnumAuxFiles(callback, flags);
}

}  // namespace kavel
