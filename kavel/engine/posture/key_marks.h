// While a motion that is put together from clips is baked into keys: which parts have a key at a time, on any
// of a clip's layers.
#pragma once

namespace kavel {

struct KeyTrack;
struct LimbKeyRecord;
struct SkeletonRecord;

// A part of the record has a key now when one of the clips has one at its time. The key lies then in the
// record's track as the first one, and limbs are held as the first clip holds them, whose posture is given.
void MarkBakeKeys(const SkeletonRecord& from, int fromTime, const SkeletonRecord& to, int toTime,
                  const SkeletonRecord& posture, SkeletonRecord& record);

void CarryLimbState(const LimbKeyRecord& from, LimbKeyRecord& to);  // how its end is held

// The same for one part of a clip that may play faster than its frames: any key between the two times counts.
void MarkKeyAcrossRange(const SkeletonRecord& clip, int part, KeyTrack& track, int time, int before);

}  // namespace kavel
