#include "kavel/motionflow/moflow.h"

#include "kavel/ui/record_placement.h"

namespace kavel {

void MoFlow::AttachToMaster(KavMaster& owner) {
    master = &owner;
    SaveRecordMatrixToMaster(owner);
    editing = 0;
}

}  // namespace kavel
