#include "kavel/curves/shown_values.h"

#include "kavel/engine/rig/part_accessors.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/master/master.h"
#include "kavel/workbench/curve_display.h"

namespace kavel {

bool IsEulerCurveTrack(KavSlaveControl& track) {
    if (track.UsesEulerCurves()) return true;
    const SkeletonRecord* record = track.master ? track.master->records.record : nullptr;
    if (!record) return false;
    if (IsToesPartId(track.part)) {
        const int links = GetLinkCount(*record, track.part);
        return links > 0 && track.link % links != 0;
    }
    if (!IsLimbPartId(track.part)) return false;
    const LinkRole role = GetPartLinkRole(*record, track.part, track.link);
    return role == LowerLink || role == ClavicleLink || role == HorseLink;
}

bool HasRotationCurveTrack(KavSlaveControl& track) {
    const int part = track.part;
    if (IsLimbPartId(part)) {
        const SkeletonRecord* record = track.master ? track.master->records.record : nullptr;
        const LinkRole role = record ? GetPartLinkRole(*record, part, track.link) : NoLimb;
        return role == UpperLink || role == EndLink;
    }
    return IsFingersPartId(part) || IsChainPartId(part) || part == part::Head || part == part::Pelvis ||
           IsBodyTrackPartId(part);
}

bool HasRotationSamples(KavSlaveControl& track) {
    return !IsComPositionPart(track.part);
}

}  // namespace kavel
