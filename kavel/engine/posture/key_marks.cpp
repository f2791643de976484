/*
 * Decides at which times a baked motion needs a key and prepares the first key of each part's
 * track for it. MarkBakeKeys goes through the parts of a record and asks MarkKeyAcrossRange about
 * two source clips and the layers above them. The mark, keyHere, is only ever raised there, so it
 * has to be cleared before the first clip is asked.
 */
#include "kavel/engine/posture/key_marks.h"

#include "kavel/engine/keys/key_record_operations.h"
#include "kavel/engine/keys/key_track.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {
namespace {

// Copies into key 0 of the track, so both tracks need at least one key.
void TakeKey(const KeyTrack& clip, KeyTrack& track, int time) {
    if (clip.GetNumKeys() > 0 && track.GetNumKeys() > 0)
        track.CopyKeyFrom(clip, 0, clip.FindKeyAtOrBeforeTime(time));
}

}  // namespace

void CarryLimbState(const LimbKeyRecord& from, LimbKeyRecord& to) {
    to.ikBlend = from.ikBlend;
    to.ikAnkleTension = from.ikAnkleTension;
    to.ikSpace = from.ikSpace;
    CopyPivotChoice(from, to);
    to.ikJoinedPivot = from.ikJoinedPivot;
}

void MarkBakeKeys(const SkeletonRecord& from, int fromTime, const SkeletonRecord& to, int toTime,
                  const SkeletonRecord& posture, SkeletonRecord& record) {
    for (int part = -1; NextPartId(record, part);) {
        KeyTrack* track = GetPartKeyTrack(record, part);
        if (!track || !GetPartKeyTrack(from, part) || !GetPartKeyTrack(to, part) || !PartExists(from, part))
            continue;
        track->keyHere = 0;
        // The order matters: both calls write the same key 0, and where both clips have keys, the
        // values of from replace those of to.
        MarkKeyAcrossRange(to, part, *track, toTime, toTime - 1);
        MarkKeyAcrossRange(from, part, *track, fromTime, fromTime - 1);
        if (!track->keyHere) continue;
        // Arms and legs also take their IK state from the posture, but only where a key was
        // marked.
        if (part <= part::RightArm || part == part::LeftLeg || part == part::RightLeg)
            CarryLimbState(GetLimbRecordOfPart(posture, part)->current,
                           GetLimbRecordOfPart(record, part)->current);
    }
    if (record.horizontalKeys.track->keyHere) record.balanceFactor = posture.balanceFactor;
    if (record.verticalKeys.track->keyHere) {
        record.verticalCurrent.dynamicsBlend = posture.verticalCurrent.dynamicsBlend;
        record.verticalCurrent.ballisticTension = posture.verticalCurrent.ballisticTension;
    }
}

void MarkKeyAcrossRange(const SkeletonRecord& clip, int part, KeyTrack& track, int time, int before) {
    for (const SkeletonRecord* layer = &clip; layer; layer = layer->layerAbove) {
        const KeyTrack* keys = GetPartKeyTrack(*layer, part);
        const bool isBase = layer == &clip;
        if (!keys || keys->GetNumKeys() == 0 || !(isBase || layer->layerActive)) continue;
        const int now = keys->FindKeyAtOrBeforeTime(time);
        // A key counts when it lies after before and no later than time. The lookup gives index 0
        // before the first key as well as on it, so reaching that key needs its own test: with it
        // at 100, times 99 and 100 both give 0.
        const bool isCrossed =
            now > keys->FindKeyAtOrBeforeTime(before) ||
            (now == 0 && before < keys->GetFirstKeyTime() && time >= keys->GetFirstKeyTime());
        if (isCrossed) track.keyHere = 1;
        // The base always hands over its key, crossed or not. A layer does so only when crossed,
        // and then replaces what the levels below it gave.
        if (isBase || isCrossed) TakeKey(*keys, track, time);
    }
}

}  // namespace kavel
