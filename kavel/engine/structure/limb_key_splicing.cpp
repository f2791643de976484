#include "kavel/engine/structure/limb_key_splicing.h"

#include <algorithm>
#include <climits>
#include <cmath>

#include "kavel/engine/keys/footstep_periods.h"
#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/limb_record.h"
#include "kavel/engine/rig/part_accessors.h"

namespace kavel {
namespace {

constexpr int kRoom = 3 * kGaitFrame;  // of a foot that swings, until it comes down
constexpr double kMuchSooner = 0.6;
constexpr int kLongest = 30 * kGaitFrame;  // of a swing: a foot that was in the air for longer did more

// The first key from a place on with a phase; without one the last key.
int FindPhase(const LimbKeyList& list, int i, int phase) {
    const int last = int(list.records.size()) - 1;
    while (i < last && list.records[i].footstepPhase != phase) ++i;
    return i;
}

// The first key that a copied foot brings along: it comes down with it, or is posed freely before that.
int FindFirstCopiedKey(const LimbKeyList& source) {
    const int touchDown = FindPhase(source, 0, TouchDown);
    for (int i = 0; i < touchDown; ++i)
        if (source.track->keys[i].footstepPeriodKind == InFreeFormPeriod) return i;
    return touchDown;
}

// Whether the knee would bend faster from a key to the next one than that of a runner.
bool Snaps(const LimbKeyList& list, int key) {
    constexpr float kFastest = 0.5f;  // in a thirtieth of a second
    const auto knee = [&list](int i) { return list.records[i].joint[ElbowOrKnee]; };
    const int duration = list.track->keys[key + 1].time - list.track->keys[key].time;
    return duration > 0 && std::abs(knee(key + 1) - knee(key)) > kFastest * float(duration) / kGaitFrame;
}

}  // namespace

int FindLimbKeySpliceIndex(const LimbKeyList& list, int time) {
    if (list.records.empty()) return 0;
    const int key = list.track->FindKeyAtOrBeforeTime(time);
    const bool comesDown = list.records[key].footstepPhase == TouchDown && list.track->keys[key].time >= time;
    if (comesDown) return key;  // else it may stand on a footstep that stays
    const int inAir = FindPhase(list, key, InAir);
    if (list.records[inAir].footstepPhase != InAir) return inAir + 1;
    const int touchDown = FindPhase(list, inAir, TouchDown);
    const bool isOnFootstep = list.records[touchDown].footstepPhase == TouchDown &&
                              list.track->keys[touchDown].footstepPeriodKind == OnFootstep;
    return isOnFootstep ? touchDown : touchDown + 1;
}

void SpliceLimbKeysAt(const LimbKeyList& source, LimbKeyList& destination, int offset) {
    if (!destination.records.empty() && destination.records.back().footstepPhase == OnGround)
        destination.records.Edit(destination.records.size() - 1).footstepPhase = LiftOff;
    int place = FindLimbKeySpliceIndex(destination, offset);
    int first = FindFirstCopiedKey(source);
    const auto timeOf = [&](int i) { return destination.track->keys[i].time; };
    const auto isInAir = [](const LimbKeyList& list, int i) {
        return list.records[i].footstepPhase == InAir;
    };
    int lifted = place - 1;
    while (lifted > 0 && isInAir(destination, lifted)) --lifted;
    // A foot that came down nowhere goes on as the copied one does, as far as that came from a footstep. One
    // that came from nowhere itself would take it back there.
    const bool cameDown = place < int(destination.records.size());
    const bool wasLifted = lifted >= 0 && !isInAir(destination, lifted);
    const auto comesFromNowhere = [&source](int i) {
        return source.track->keys[i].footstepPeriodKind == BeforeFirstOfSide;
    };
    if (!cameDown && first > 0 && !(wasLifted && comesFromNowhere(first - 1))) --first;
    const auto isOnItsWay = [&source](int i) {
        return source.records[i].footstepPhase == InAir &&
               source.track->keys[i].footstepPeriodKind == AfterFootstep &&
               source.track->keys[i].footstepPeriodLength <= kLongest;
    };
    while (!cameDown && first > 0 && isOnItsWay(first) && isOnItsWay(first - 1)) --first;
    // The foot may still stand while the copied one is in the air. Its swing then has less time.
    const int count = int(source.records.size()), touchDown = FindPhase(source, first, TouchDown);
    const auto copiedTime = [&, liftOff = lifted < 0 ? INT_MIN : timeOf(lifted)](int i) {
        const Key& key = source.track->keys[i];
        const int time = key.time + offset;
        if (i >= touchDown || key.footstepPeriodKind != AfterFootstep || key.footstepPeriodLength > kLongest)
            return time;
        const int former = time - int(key.footstepFraction * float(key.footstepPeriodLength));
        const int left = source.track->keys[touchDown].time + offset - liftOff;
        return former >= liftOff ? time : liftOff + int(key.footstepFraction * float(left));
    };
    while (lifted >= 0 && first < count && isInAir(source, first) && copiedTime(first) <= timeOf(lifted))
        ++first;
    int formerEnd = cameDown ? timeOf(place) : -1;
    // What was posed freely from then on is gone with the footsteps around it.
    for (int i = lifted + 1; i < place; ++i) {
        const bool isFree = destination.track->keys[i].footstepPeriodKind == InFreeFormPeriod;
        if (!isFree || timeOf(i) < offset) continue;
        place = i;
        formerEnd = -1;
    }
    if (first < count && isInAir(source, first)) {
        // Half the way to a footstep that is gone is one to anywhere. Of a way to none, nothing stays.
        int latest = -1;
        if (cameDown && lifted >= 0)
            latest = std::min(copiedTime(first) - 1, (timeOf(lifted) + formerEnd) / 2);
        while (place > lifted + 1 && timeOf(place - 1) > latest) --place;
    }
    destination.TruncateKeys(place);
    for (int i = first; i < count; ++i) destination.AppendKey(source, i, copiedTime(i));
    if (place == 0 || place >= int(destination.records.size())) return;

    // What was posed freely keeps its times: the foot goes on from there.
    int posed = place - 1;
    while (posed > lifted && destination.track->keys[posed].footstepPeriodKind != InFreeFormPeriod) --posed;
    if (posed > lifted) {
        while (place > posed + 1 && timeOf(place) - timeOf(place - 1) < kRoom) destination.DeleteKey(--place);
        return;
    }

    // The swing that now ends sooner keeps its keys. One that came down nowhere is half over at its last key.
    const int start = timeOf(lifted);
    const int former = formerEnd < 0 ? 2 * (timeOf(place - 1) - start) : formerEnd - start;
    const double ratio = double(timeOf(place) - start) / std::max(former, 1);
    const int left = timeOf(place) - timeOf(place - 1);
    if (left <= 0 || (ratio < 1 && left < kRoom))
        for (int i = lifted + 1; i < place; ++i)
            destination.track->SetKeyTime(i, start + int((timeOf(i) - start) * ratio));
    // Keys of a swing that ends much sooner would crowd, and the foot rush from one to the next. So would
    // those of one that had no time before. They are made anew.
    const int swing = timeOf(place) - start;
    const int kept = place - 1 - lifted;
    const bool isHasty =
        swing > 0 && (swing / (kept + 1) < kRoom || timeOf(place - 1) - start < kept * kRoom);
    if ((ratio < kMuchSooner && isHasty) || (ratio > 1 / kMuchSooner && former < 2 * kRoom))
        while (place > lifted + 1) destination.DeleteKey(--place);
    // A foot that stands longer than it did skips the keys that its leg can't reach in time.
    while (lifted + 2 < int(destination.records.size()) && isInAir(destination, lifted + 1) &&
           Snaps(destination, lifted)) {
        destination.DeleteKey(lifted + 1);
        place = std::max(place - 1, lifted + 1);
    }
    // Without a swing the foot doesn't stay where it was either.
    if (lifted == place - 1) destination.records.Edit(place).ikJoinedPivot = 0;
}

void ExtractLimbKeysInRange(const LimbKeyList& source, LimbKeyList& destination, int from, int firstStep,
                            int to) {
    destination.Clear();
    bool hasComeDown = false;
    for (int i = 0; i < int(source.records.size()); ++i) {
        const int time = source.track->keys[i].time;
        const bool isOnGround = source.records[i].footstepPhase < InAir;
        const bool isOfFormerStep = firstStep > from && time < firstStep && isOnGround;
        if (time < from || time > to || isOfFormerStep) continue;
        // Where a motion begins, a foot may stand before its first key. Elsewhere it has to come down.
        const bool comesDown = isOnGround && !hasComeDown && firstStep >= from && time >= firstStep;
        if (comesDown) {
            destination.AppendKey(source, i, firstStep - from);
            destination.records.Edit(destination.records.size() - 1).footstepPhase = TouchDown;
            hasComeDown = true;
        }
        if (!comesDown || time > firstStep) destination.AppendKey(source, i, time - from);
    }
}

void AppendLimbKeysShifted(LimbKeyList& destination, const LimbKeyList& source, const Vec& offset) {
    const std::size_t former = destination.records.size();
    destination.AppendKeys(source);
    for (std::size_t i = former; i < destination.records.size(); ++i) {
        LimbKeyRecord& key = destination.records.Edit(i);
        for (float* place : {key.ikTarget.Floats(), key.firstPivot.Floats(), key.secondPivot.Floats()})
            Store(LoadVec(place) + offset, place);
    }
}

void ClearLimbLinkKeys(SkeletonRecord& record, int id, LinkTrackSet linkTracks) {
    LimbRecord* owner = GetLimbRecordOfPart(record, id);
    if (!owner || !owner->keys.track) return;
    LimbKeyList& list = owner->keys;
    if (!list.track->separateTracks) return list.Clear();

    // The links of a limb that is held are keyed together.
    int limb = 0, digits = 0;
    GetLimbGroupParts(id, &limb, &digits);
    LinkTrackSet held = linkTracks;
    if (!GetSeparateTracks(record, digits)) {
        if (GetSeparateTracks(record, limb)) held = list.track->GetAllLinkTracksMask();
    } else if (MaskHasLimbLinks(record, limb, linkTracks)) {
        held = GetLimbLinkTracks(record, limb);
    }
    for (int i = 0; i < int(list.records.size());) {
        const bool isGone = list.track->IsKeyInLinkTracks(i, linkTracks) &&
                            list.DeleteKeyLinks(i, IsNearZero(list.records[i].ikBlend) ? linkTracks : held);
        if (!isGone) ++i;
    }
}

}  // namespace kavel
