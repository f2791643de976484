// A rig's mixer: motion clips on tracks, blended into one motion.
#pragma once

#include "kavel/engine/posture/source_time.h"

class Interval;

namespace kavel {

class KavMaster;
class MXclip;
class MXtrack;
class MXtrackgroup;
struct SkeletonRecord;

class IMixer {
  public:
    virtual ~IMixer() = default;
};

class IMixer8 : public IMixer {};

class Mixer : public IMixer8 {
  public:
    explicit Mixer(KavMaster* master = nullptr) : master(master) {}

    void EvaluatePosture(int t);  // poses the rig from the mix or its mixdown
    // The mix itself, into its own record; a track, into the record given; a clip, in the clip's record.
    // subAnims: with the extra tracks of the rig's nodes.
    void EvaluateMix(int t, bool refresh, bool subAnims);
    void EvaluateTransitionTrack(int t, MXtrackgroup& trackgroup, MXtrack& track, SkeletonRecord& mix,
                                 bool subAnims);
    SourceTime EvaluateClipAtTime(MXclip& clip, int t, bool subAnims);

    // The rig's figure, when it begins to show the mix, and when the figure changed.
    void CopyFigureFrom(const SkeletonRecord& record);
    void RefitSourcesToFigure();  // each clip takes the source that fits best

    KavMaster* master;
    int dirty = 0;         // the mix changed since it was last played
    int rigRangeUsed = 0;  // paths of the nodes cover the rig's own motion

    SkeletonRecord* GetCurrentAnimation();  // the mix as the rig shows it
    void ComputeInterval(Interval& range, bool includeSelected);
};

// Tells the mix which parts of the trackgroup have a key in the clip between the two times, and how the clip
// holds the limbs.
void CarryClipKeyState(MXtrackgroup& trackgroup, const SkeletonRecord& clip, SkeletonRecord& mix,
                       const SourceTime& at);

}  // namespace kavel
