// A rig's mixer: motion clips on tracks, blended into one motion.
#pragma once

class Interval;

namespace kavel {

class KavMaster;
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

    KavMaster* master;
    int dirty = 0;         // the mix changed since it was last played
    int rigRangeUsed = 0;  // paths of the nodes cover the rig's own motion

    SkeletonRecord* GetCurrentAnimation();  // the mix as the rig shows it
    void ComputeInterval(Interval& range, bool includeSelected);
};

}  // namespace kavel
