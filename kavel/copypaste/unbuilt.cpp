// Operations of this folder that are not built yet. Each disappears from here when it is.
#include "platform/windows/unbuilt.h"

#include "kavel/copypaste/copy_collection.h"
#include "kavel/copypaste/copy_pictures.h"
#include "kavel/copypaste/copy_records.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/master/master.h"

namespace kavel {

void KavMaster::UpdateCopyPasteRollout(bool refresh) {
    Unbuilt("KavMaster::UpdateCopyPasteRollout");
}

void ClearThumbnailImages() {
    Unbuilt("ClearThumbnailImages");
}

}  // namespace kavel
