// What the lists of keys of all parts have in common while they are reduced.
#pragma once

#include <array>
#include <cmath>

#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/key_tangents.h"
#include "kavel/mocap/key_significance.h"
#include "kavel/mocap/reduced_keys.h"
#include "platform/host/core/scene_time.h"

namespace kavel {

inline constexpr float kRadians = 0.017453292f;  // of a degree
inline constexpr int RECENTLY = 4;               // frames: keys where the motion turns are farther apart

// The squared cosine of half the angle. Blended rotations are a little shorter than 1.
inline double Likeness(const Rotation& a, const Rotation& b) {
    const double dot = Dot(a, b);
    return dot * dot / (Dot(a, a) * Dot(b, b));
}
inline float AngleOfLikeness(double likeness) {
    return 2 * float(ClampedAcos(std::sqrt(likeness)));
}
inline float AngleBetween(const Rotation& a, const Rotation& b) {
    return AngleOfLikeness(Likeness(a, b));
}

inline bool IsExtremum(float before, float value, float after) {
    return (value - before) * (after - value) < 0;
}

// One list of the target and of the reference, and what they say of a part.
template <typename List>
class PartKeys : public ReducedListKeys<List> {
  public:
    PartKeys(SkeletonRecord& target, List& list, const List& reference, int part)
        : ReducedListKeys<List>(list, reference), target(target), part(part) {}

    void PutBack(int time, int linkTrack) override {
        List& list = this->list;
        if (list.track->HasKeyAtTime(time))
            list.records.Edit(list.track->FindKeyAtOrBeforeTime(time)) = this->Reference(time);
        else
            list.InsertKeyAtTime(this->Reference(time), time);
        FinishNewKey(time);
    }
    // Curves between angles bend by tangents, which look to both sides.
    void MakeContinuous() override {
        if (this->list.track->type == 1) RecomputePartTangents(target, part, false);
    }

  protected:
    // It starts with the handles of another one.
    void FinishNewKey(int time) {
        const KeyTrack& track = *this->list.track;
        if (track.type == 1)
            RecomputeLinkKeyTangentsAtTime(target, part, track.GetAllLinkTracksMask(),
                                           track.FindKeyAtOrBeforeTime(time), true);
    }
    int TimeOf(int key) { return this->Track().keys[key].time; }
    bool IsRecent(int time, int lastKept, int frames = RECENTLY) const {
        return lastKept >= time - frames * GetTicksPerFrame();
    }
    // False too near the ends of the reference.
    bool HasSurroundings(int time) const {
        const int key = this->ReferenceKey(time);
        return key >= kTurningFrames && key + kTurningFrames < int(this->reference.records.size());
    }
    // The reference so many frames away.
    const auto& Near(int time, int frames) const {
        return this->reference.records[this->ReferenceKey(time) + frames];
    }
    template <typename Get>
    bool Turns(int time, Get rotationOf) const {
        std::array<const float*, 2 * kTurningFrames + 1> rotations;
        for (int i = 0; i < int(rotations.size()); ++i)
            rotations[i] = rotationOf(Near(time, i - kTurningFrames));
        return IsRotationTurningPoint(rotations);
    }
    // Footsteps alone would have a key here.
    bool HasFootstepKey(const KeyTrack& (*trackOf)(const SkeletonRecord&), int time) const {
        return target.scratch && trackOf(*target.scratch).HasKeyAtTime(time);
    }
    static const KeyTrack& HorizontalTrack(const SkeletonRecord& record) {
        return *record.horizontalKeys.track;
    }
    static const KeyTrack& TurnTrack(const SkeletonRecord& record) { return *record.turnKeys.track; }

    SkeletonRecord& target;
    const int part;
};

}  // namespace kavel
