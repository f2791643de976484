#include "kavel/engine/keys/part_ids.h"

#include "kavel/engine/posture/limb_kinematics.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {

bool NextPartId(const SkeletonRecord& record, int& id) {
    ++id;
    if (id < part::StandardCount) return true;
    if (id == part::StandardCount) id = part::FirstXtra;
    return XtraIdToIndex(id) < int(record.xtras.size());
}

const LimbRecord* GetLimbRecordOfPart(const SkeletonRecord& record, int id) {
    const int side = id & 1 ? 0 : 1;  // records begin with the right limb, ids with the left
    if (IsArmGroupPartId(id)) return &record.arms[side];
    if (IsLegGroupPartId(id)) return &record.legs[side];
    return nullptr;
}

LimbRecord* GetLimbRecordOfPart(SkeletonRecord& record, int id) {
    return const_cast<LimbRecord*>(GetLimbRecordOfPart(static_cast<const SkeletonRecord&>(record), id));
}

LinkRole LinkRoleOfIndex(int link, bool isLeg, bool hasHorseLink) {
    constexpr LinkRole kArm[] = {ClavicleLink, UpperLink, LowerLink, EndLink};
    constexpr LinkRole kHorseLeg[] = {UpperLink, LowerLink, HorseLink, EndLink};
    constexpr LinkRole kLeg[] = {UpperLink, LowerLink, EndLink, NoLink};
    if (link < 0) return NoLimb;
    if (link > 3) return NoLink;
    return !isLeg ? kArm[link] : hasHorseLink ? kHorseLeg[link] : kLeg[link];
}

LinkRole GetPartLinkRole(const SkeletonRecord& record, int id, int link) {
    const LimbRecord* limb = GetLimbRecordOfPart(record, id);
    if (!limb) return NoLimb;
    const bool isLeg = IsLegLimb(*limb);
    return LinkRoleOfIndex(link, isLeg, isLeg && limb->hasExtraLink == 1);
}

}  // namespace kavel
