/*
 * Gives an Xtra its key track as soon as it is constructed.
 */
#include "kavel/engine/rig/chain_record.h"

namespace kavel {

XtraRecord::XtraRecord() {
    keys.track = NewKeyTrack(0, true, 0, 0, 0);
}

}  // namespace kavel
