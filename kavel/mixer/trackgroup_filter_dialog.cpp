/*
 * Answers a request to edit a trackgroup's filter with false, changing nothing.
 */
#include "kavel/mixer/mixer.h"

namespace kavel {

bool Mixer::EditTrackgroupFilter(MXtrackgroup&) {
    return false;
}

}  // namespace kavel
