// Copies all keys of a part to another rig, on demand mirrored onto the other side of the body.
#pragma once

namespace kavel {

class KavMaster;
struct SkeletonRecord;

// The centre of mass keeps its side. With a master its IK objects are asked.
void CopyPartTrack(SkeletonRecord& destination, const SkeletonRecord& source, int part, bool mirror,
                   KavMaster* master);

}  // namespace kavel
