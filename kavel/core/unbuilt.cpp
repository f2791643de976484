// Operations of this folder that are not built yet. Each disappears from here when it is.
#include "platform/windows/unbuilt.h"
#include "kavel/core/key_track.h"

namespace kavel {

KeySegment KeyTrack::GetLinkTrackSegment(int, int) const {
    Unbuilt("KeyTrack::GetLinkTrackSegment");
    return {};
}

}  // namespace kavel
