#include "kavel/engine/posture/key_marks.h"

#include "kavel/engine/keys/key_track.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {
namespace {

void TakeKey(const KeyTrack& clip, KeyTrack& track, int time) {
    if (clip.GetNumKeys() > 0 && track.GetNumKeys() > 0)
        track.CopyKeyFrom(clip, 0, clip.FindKeyAtOrBeforeTime(time));
}

}  // namespace

void CarryLimbState(const LimbKeyRecord& from, LimbKeyRecord& to) {
    to.ikBlend = from.ikBlend;
    to.ikAnkleTension = from.ikAnkleTension;
    to.ikSpace = from.ikSpace;
    to.pivotLink = from.pivotLink;
    to.pivotDigit = from.pivotDigit;
    to.solePivot = from.solePivot;
    to.digitPivot = from.digitPivot;
    to.ikJoinedPivot = from.ikJoinedPivot;
}

void MarkBakeKeys(const SkeletonRecord& from, const SkeletonRecord& to, SkeletonRecord& record, int fromTime,
                  int toTime) {
    for (int part = -1; NextPartId(record, part);) {
        const KeyTrack* source = GetPartKeyTrack(from, part);
        const KeyTrack* destination = GetPartKeyTrack(to, part);
        KeyTrack* track = GetPartKeyTrack(record, part);
        if (!source || !destination || !track || !PartExists(from, part)) continue;
        track->keyHere = source->HasKeyAtTime(fromTime) || destination->HasKeyAtTime(toTime);
        TakeKey(*source, *track, fromTime);
        if (!track->keyHere) continue;
        if (part <= part::RightArm || part == part::LeftLeg || part == part::RightLeg)
            CarryLimbState(GetLimbRecordOfPart(from, part)->current,
                           GetLimbRecordOfPart(record, part)->current);
    }
    if (record.horizontalKeys.track->keyHere) record.balanceFactor = from.balanceFactor;
    if (record.verticalKeys.track->keyHere) {
        record.verticalCurrent.dynamicsBlend = from.verticalCurrent.dynamicsBlend;
        record.verticalCurrent.ballisticTension = from.verticalCurrent.ballisticTension;
    }
    for (int i = 0; i < 3; ++i)
        if (from.propExists[i] && record.propExists[i]) record.props[i].current = from.props[i].current;
}

void MarkKeyAcrossRange(const KeyTrack& clip, KeyTrack& track, int time, int before) {
    if (clip.GetNumKeys() == 0) return;
    const int now = clip.FindKeyAtOrBeforeTime(time);
    if (now > clip.FindKeyAtOrBeforeTime(before) ||
        (now == 0 && before < clip.GetFirstKeyTime() && time >= clip.GetFirstKeyTime()))
        track.keyHere = 1;
    TakeKey(clip, track, time);
}

}  // namespace kavel
