// What other plug-ins call to make a rig, and to choose the side of its next footstep.
#include <algorithm>

#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/rig/structure_params.h"
#include "kavel/engine/structure/figure_pose.h"
#include "kavel/engine/structure/skeleton_structure.h"
#include "kavel/figure/rig_nodes.h"
#include "kavel/footsteps/creation_settings.h"
#include "kavel/keytools/twist_pose_defaults.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/motion_range.h"
#include "kavel/plugin/master/node_tables.h"
#include "kavel/plugin/transforms/node_object_scales.h"
#include "kavel/ui/euler_settings.h"
#include "platform/host/core/scene_time.h"

namespace kavel {

// The order matters: the record is made and hung on the master first, then the nodes are built,
// then the posture is worked out, and dependents are told once that is done. The steps after the
// record read it through the master or take it directly. The caller gets the master as a plain
// pointer.
IKavMaster* CreateNewKavel(float height, float angle, const Point3& position, int arms, int trianglePelvis,
                           int neckLinks, int spineLinks, int legLinks, int tailLinks, int ponytail1Links,
                           int ponytail2Links, int fingers, int fingerLinks, int toes, int toeLinks,
                           float ankleAttach, int prop1, int prop2, int prop3, int forearmTwistLinks,
                           int upperarmTwistLinks, int thighTwistLinks, int calfTwistLinks,
                           int horseTwistLinks) {
    // Only the five twist counts are limited here; the others go in as given. A count of -2
    // becomes 0, and one above kMaxSmallLinks becomes kMaxSmallLinks, which is also the length of
    // a row in the table of twist nodes.
    const auto within = [](int links) { return std::clamp(links, 0, kMaxSmallLinks); };
    StructureParams structure = {.height = height,
                                 .ankleAttach = ankleAttach,
                                 .arms = arms,
                                 .trianglePelvis = trianglePelvis,
                                 .spineLinks = spineLinks,
                                 .neckLinks = neckLinks,
                                 .legLinks = legLinks,
                                 .tailLinks = tailLinks,
                                 .pony1Links = ponytail1Links,
                                 .pony2Links = ponytail2Links,
                                 .fingers = fingers,
                                 .fingerLinks = fingerLinks,
                                 .toes = toes,
                                 .toeLinks = toeLinks,
                                 .props = {prop1, prop2, prop3},
                                 .forearmTwistLinks = within(forearmTwistLinks),
                                 .upperarmTwistLinks = within(upperarmTwistLinks),
                                 .thighTwistLinks = within(thighTwistLinks),
                                 .calfTwistLinks = within(calfTwistLinks),
                                 .horseTwistLinks = within(horseTwistLinks)};
    // One mark for all five kinds, taken from the limited counts: it is off for counts of -1, 0,
    // 0, 0 and 0, and on as soon as one of them stays above 0.
    structure.twistLinks = structure.forearmTwistLinks || structure.upperarmTwistLinks ||
                           structure.thighTwistLinks || structure.calfTwistLinks || structure.horseTwistLinks;

    auto* master = new KavMaster(0);
    InitFootstepTimingDefaults();
    const Vec place = {position.x, position.y, position.z};
    auto* record = new SkeletonRecord(place, angle, structure, true, false);
    // Must come before anything that asks the master for link counts, as GetPartLinkCount gives 0
    // while there is no record.
    master->records.record = record;
    record->footsteps.timeBase = GetTicksPerFrame();
    record->trianglePelvis = trianglePelvis;
    TakeLastTwistPoses(*record);

    KeepCreationCounts(*record, structure);
    // Pointers to members let one loop copy nine counts into the shared structureParams, which
    // isn't part of this rig. The twist counts arrive there already limited.
    for (const auto count :
         {&StructureParams::twistLinks, &StructureParams::forearmTwistLinks,
          &StructureParams::upperarmTwistLinks, &StructureParams::thighTwistLinks,
          &StructureParams::calfTwistLinks, &StructureParams::horseTwistLinks, &StructureParams::fingers,
          &StructureParams::fingerLinks, &StructureParams::toeLinks})
        structureParams.*count = structure.*count;

    BuildRigNodes(*master, GetCOREInterface());
    master->SetAnkleAttach(ankleAttach);
    // Cleared once the nodes have been built. CollectSceneRigs looks at this mark for a rig
    // without a centre node: while it is set, such a rig doesn't force a walk through the whole
    // scene.
    master->life.beingCreated = 0;

    EvaluatePosture(*record, 0);
    // Legs and arms are both LimbRecords and keep their foot or hand in the same field, so one
    // loop serves all four. It stands between the posture at time 0 and the forward kinematics.
    for (LimbRecord* limb : {&record->legs[1], &record->legs[0], &record->arms[0], &record->arms[1]}) {
        UpdateHandFootBaseMatrix(limb->hand, record->scaledDisplay);
    }
    RunForwardKinematics(*record, true);
    UpdateAllNodeObjectScales(*master, true);
    StoreFigurePose(*record);
    // Sent for all times and all parts, after the posture, the object scales and the figure pose
    // have been brought up to date.
    master->NotifyDependents(Interval::AllTime(), PART_ALL, MESSAGE_CHANGED);
    SyncLinkTrackCounts(*master);
    // The link count comes from the record, and a rig without a tail is left as it is.
    if (GetPartLinkCount(*master, part::Tail) > 0) master->SetSeparateTracks(part::Tail, 1);
    InitPropRecords(*record);
    ApplyStoredEulerSettings(*master);
    return master;
}

// The side is kept in the shared creation settings, not in a rig, so it is the same whichever rig
// is selected.
int GetFSAddSide() {
    return GetFootstepCreationSettings().nextSide;
}

void SetFSAddSide(int side) {
    GetFootstepCreationSettings().nextSide = side;
}

}  // namespace kavel
