/*
 * Moves the root matrix of a record into the master and back. The two calls belong in pairs: a
 * second save before the restore would keep the matrix that was already reset, and lose the
 * placement.
 */
#include "kavel/ui/record_placement.h"

#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/master/master.h"

namespace kavel {

void SaveRecordMatrixToMaster(KavMaster& master) {
    if (!master.records.record) return;
    master.records.savedPlacement = master.records.record->rootMatrix;
    master.records.record->rootMatrix = Matrix();
}

void CopyMasterMatrixToCore(KavMaster& master) {
    if (master.records.record) master.records.record->rootMatrix = master.records.savedPlacement;
}

}  // namespace kavel
