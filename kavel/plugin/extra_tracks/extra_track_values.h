// What an extra track of a node says, and whether it counts.
#pragma once

#include <cmath>

#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/extra_tracks/sub_anim_evaluation.h"
#include "kavel/plugin/extra_tracks/sub_anim_options.h"
#include "kavel/plugin/extra_tracks/track_queries.h"
#include "kavel/plugin/master/master.h"
#include "platform/host/controllers/control.h"

namespace kavel {

inline bool HasEntries(Control* track) {
    constexpr int FREE_SLOTS = 2;
    return track && track->NumSubs() > FREE_SLOTS;
}

// What an extra track says at a time. One without entries says nothing.
template <class Value>
struct TrackValue {
    TrackValue(Control* track, int t) {
        if (!HasEntries(track)) return;
        isAnimated = IsAnimOrSubAnimAnimated(track) || HasSubAnimFailingCheck(track);
        Interval valid = Interval::AllTime();
        track->GetValue(t, &value, valid, METHOD_ABSOLUTE);
    }

    Value value;
    bool isAnimated = false;
};

inline bool IsIdentity(const Quat& q) {
    constexpr float NEARLY = 0.0001f;
    return std::abs(q.x) < NEARLY && std::abs(q.y) < NEARLY && std::abs(q.z) < NEARLY &&
           std::abs(q.w - 1) < NEARLY;
}

inline bool IsRigPosed(const KavMaster& master) {
    return subAnimOptions.enableSubAnims && master.evaluation.extraTrackEnable && !master.life.beingCreated &&
           master.records.record && !master.records.record->figureMode;
}

// Whether a track turns or moves its node now.
inline bool Counts(const KavMaster& master, const Control* track) {
    return track && OnlyExtraTrack::Allows(master, track);
}

}  // namespace kavel
