// How a rig's body goes through the clips of a transition track.
#pragma once

namespace kavel {

struct SkeletonRecord;
class Mixer;
class MXtrack;
class MXtrackgroup;

// Works out the track's path, and where its clips lie on it. The record is posed on the way.
void BuildTrackPath(Mixer& mixer, SkeletonRecord& mix, MXtrackgroup& trackgroup, MXtrack& track);

}  // namespace kavel
