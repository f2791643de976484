// Turns what a rig shows into keys: the motion of a script of clips, of the mixer or of a clip.
#pragma once

namespace kavel {

class KavMaster;
class MXclip;
class MXtrack;
class MXtrackgroup;
struct SkeletonRecord;

struct BakeOptions {
    int mode = 0;                // where the motion comes from; 0: what the rig shows
    bool keyEveryFrame = false;  // of every part
    bool applyMoveAll = false;
    MXtrackgroup* trackgroup = nullptr;  // whose parts count
    MXtrack* track = nullptr;
    MXclip* clip = nullptr;
};

// False when the user stopped it; the destination then holds the keys made so far.
bool BakeMotionSourceToKeys(SkeletonRecord& source, KavMaster& master, SkeletonRecord& destination, int start,
                            int end, const BakeOptions& options);

// Keeps planted feet in place where one clip goes over into the next: of the master's script, or of a track
// of the mixer. The window is counted in frames.
void FixLegsAcrossClipTransitions(KavMaster& master, SkeletonRecord& record, MXtrack* track, bool mixer,
                                  int window);

}  // namespace kavel
