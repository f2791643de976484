/*
 * Evaluates the keys of the centre of mass between their times, and edits the key lists where
 * motions are joined or keys make way for new ones. A time first becomes a key parameter;
 * FindSegment turns that into the keys around it and a fraction, and the track's type then picks
 * Bezier or TCB interpolation. The interpolating functions write nothing outside the keys, so a
 * caller who needs a value there sets it beforehand. Keys come and go through the list's own
 * calls, after which positions, phases and locks are adjusted here.
 */
#include "kavel/engine/posture/centre_of_mass_keys.h"

#include <algorithm>

#include "kavel/engine/keys/interpolation.h"
#include "kavel/engine/keys/key_lists.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/rig/adapt_locks.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {
namespace {

// The keys around a key parameter. False outside the keys.
bool FindSegment(const KeyTrack& track, float keyParameter, KeySegment& segment) {
    const int last = track.GetNumKeys() - 1;
    // The negated test also turns away a NaN. The last key has a segment of its own, up to last +
    // 1; with no keys that bound is 0 and nothing passes.
    if (!(keyParameter >= 0) || keyParameter >= float(last + 1)) return false;
    const int i = int(keyParameter);
    // At the ends the outer neighbours fall together with the end keys. Of four keys, parameter
    // 2.25 gives 1, 2, 3 and 3 with fraction 0.25.
    segment.previous = std::max(i - 1, 0);
    segment.first = i;
    segment.second = std::min(i + 1, last);
    segment.following = std::min(i + 2, last);
    segment.fraction = keyParameter - float(i);
    return true;
}

float ParameterAt(const KeyTrack& track, int time) {
    return float(track.GetEasedKeyParameter(time, true));
}

void AddToPositions(HorizontalKeyList& list, std::size_t first, const Vec& offset) {
    for (std::size_t i = first; i < list.records.size(); ++i)
        for (int c = 0; c < 3; ++c) list.records.Edit(i).position[c] += offset[c];
}

}  // namespace

// The path on the ground

void EvaluateHorizontalAtTime(const HorizontalKeyList& list, float keyParameter, Vec& position) {
    KeySegment s;
    if (!list.track || !FindSegment(*list.track, keyParameter, s)) return;
    const auto key = [&list](int i) -> const Point& { return list.records[i].position; };
    if (list.track->type == 1) {
        // Curves show the depth as -z, and so do its handles.
        position.x =
            InterpolateKeysBezierEx(*list.track, key(s.first)[0], key(s.second)[0], 0, 0, s, false, 1);
        position.z =
            InterpolateKeysBezierEx(*list.track, key(s.first)[2], key(s.second)[2], 0, 1, s, false, -1);
        return;
    }
    const Vec point = InterpolateTCBVector(*list.track, key(s.previous), key(s.first), key(s.second),
                                           key(s.following), 0, s);
    position.x = point.x;
    position.z = point.z;
}

Point GetHorizontalPositionAtTime(const HorizontalKeyList& list, int time) {
    Point out;
    if (list.track) EvaluateHorizontalAtTime(list, ParameterAt(*list.track, time), out);
    return out;
}

void RemoveReplaceableHorizontalKeys(HorizontalKeyList& list, TurnKeyList& turnList, int first, int last,
                                     const FootprintTrack& footsteps) {
    constexpr int kReplaceable = 1;
    // The last key of the path stays, whatever range is asked for.
    last = std::min(last, int(list.records.size()) - 2);
    // Runs backwards, since a deletion moves the later keys down and a forward run would skip one.
    for (int i = last; i >= std::max(first, 0); --i) {
        if (list.records[i].supportState != kReplaceable) continue;
        // Taken before the deletion, after which i no longer stands for this key.
        const int time = list.track->keys[i].time;
        if (!adaptLocks[AdaptLockHorizontal] && !footsteps.IsInFreeFormPeriod(time)) list.DeleteKey(i);
        if (!adaptLocks[AdaptLockTurn] && turnList.track->HasKeyAtTime(time))
            turnList.DeleteKey(turnList.track->FindKeyAtOrBeforeTime(time));
    }
}

void AppendHorizontalKeys(HorizontalKeyList& list, const HorizontalKeyList& source, const Vec& offset) {
    // The former length is the index of the first appended key, so the offset leaves the older
    // ones where they are.
    const std::size_t former = list.records.size();
    list.AppendKeys(source);
    AddToPositions(list, former, offset);
}

void InsertHorizontalKeysAt(const HorizontalKeyList& source, HorizontalKeyList& list, int time,
                            const Vec& offset) {
    const int inserted = list.InsertKeysAt(source, time);
    AddToPositions(list, inserted, offset);
}

// The height

void EvaluateVerticalPair(const VerticalKeyList& list, float keyParameter, float* comHeight, float* height) {
    KeySegment s;
    if (!list.track || !FindSegment(*list.track, keyParameter, s)) return;
    const SegmentShape shape(*list.track, 0, s);
    const auto interpolate = [&](float VerticalKeyRecord::*field) {
        const auto key = [&](int i) { return list.records[i].*field; };
        if (list.track->type == 1)
            return InterpolateKeysBezier(*list.track, key(s.first), key(s.second), 0, 2, s, false);
        return InterpolateTCB(shape, key(s.previous), key(s.first), key(s.second), key(s.following));
    };
    *comHeight = interpolate(&VerticalKeyRecord::comHeight);
    *height = interpolate(&VerticalKeyRecord::height);
}

void EvaluateVerticalAtTime(SkeletonRecord& record, const VerticalKeyList& list, VerticalKeyRecord& out,
                            int time) {
    if (list.records.empty()) {
        record.verticalCurrent.comHeight = record.comMatrix.origin.y;
        return;
    }
    const float parameter = ParameterAt(*list.track, time);
    const int i = list.track->FindKeyAtOrBeforeTime(time);
    const VerticalKeyRecord& key = list.records[i];
    const VerticalKeyRecord& next = list.records[std::min(i + 1, int(list.records.size()) - 1)];
    const float fraction = parameter - float(i);

    // The tension holds from key to key, while the blend eases over to the next key and the reach
    // goes there in a straight line.
    out.ballisticTension = key.ballisticTension;
    out.dynamicsBlend = CosineEaseLerp(fraction, key.dynamicsBlend, next.dynamicsBlend);
    if (!record.freeForm && record.footsteps.count > 0)
        for (int side = 0; side < 2; ++side) {
            const LimbKeyList& leg = record.legs[side].keys;
            if (leg.records.size() < 2) continue;
            // The phase comes from the leg's own key at or before the time, the reach from the
            // vertical keys.
            const int legKey = leg.track->FindKeyAtOrBeforeTime(time);
            out.reach[side] = float(Lerp(key.reach[side], next.reach[side], fraction));
            out.phase[side] =
                FootstepStateAtTime(leg.records[legKey].footstepPhase, leg.track->keys[legKey].time, time);
        }
    // Stands after the loop because it overrides the phases found there.
    if (IsFreeFormAtTime(record, time)) out.phase[0] = out.phase[1] = InAir;
    EvaluateVerticalPair(list, parameter, &out.comHeight, &out.height);
}

void UpdateVerticalKeyMarks(VerticalKeyList& list) {
    const int count = int(list.records.size());
    // True when one foot touches down or lifts off while the other is in the air or does the same.
    // LiftOff with InAir counts; LiftOff with OnGround does not, as the other foot still stands. A
    // touchdown at the first key has no flight before it and is left out.
    const auto leavesGround = [](int i, int phase, int other) {
        return ((phase == TouchDown && i > 0) || phase == LiftOff) && (other == InAir || other == phase);
    };
    for (int i = 0; i < count; ++i) {
        const auto& phase = list.records[i].phase;
        const int isLocked =
            i < count - 1 && (leavesGround(i, phase[0], phase[1]) || leavesGround(i, phase[1], phase[0]));
        // Written for each key, so a lock from an earlier run goes when it no longer applies. The
        // last key is never locked.
        list.track->keys.Set(i, &Key::footstepLocked, isLocked);
    }
}

void InsertVerticalKeysAt(const VerticalKeyList& source, VerticalKeyList& list, int time) {
    int former[2] = {-1, -1};
    if (!list.records.empty())
        for (int side = 0; side < 2; ++side) {
            int& phase = list.records.Edit(list.records.size() - 1).phase[side];
            // A foot that stood at the end of the former motion now lifts off there. The phase is
            // a reference, so the key itself changes, and the join below starts from the new
            // value.
            if (phase == OnGround) phase = LiftOff;
            former[side] = phase;
        }
    const std::size_t inserted = list.InsertKeysAt(source, time);
    if (former[0] >= 0 && inserted < list.records.size())
        for (int side = 0; side < 2; ++side) {
            int& phase = list.records.Edit(inserted).phase[side];
            phase = CombineFootStates(former[side], phase);
        }
    // Old locks go as well as inserted ones; UpdateVerticalKeyMarks works them out again from the
    // phases.
    for (Key& key : list.track->keys.EditAll()) key.footstepLocked = 0;
}

int CombineFootStates(int a, int b) {
    constexpr int kPhases = 4;
    // Rows are a, columns b: 0 with 2 gives 3, and 2 with 0 gives 1. Only 2 with 2 gives 2, and a
    // b of 3 gives 3 in every row.
    constexpr int kCombined[kPhases][kPhases] = {{0, 0, 3, 3}, {1, 1, 1, 3}, {1, 1, 2, 3}, {0, 0, 3, 3}};
    if (a < 0 || a >= kPhases || b < 0 || b >= kPhases) return a;
    return kCombined[a][b];
}

}  // namespace kavel
