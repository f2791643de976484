/*
 * Copies a posture part by part and link by link, with the centre of mass tracks either copied
 * like the rest or joined to the destination's motion by velocity. The legs' footstep state is set
 * aside before the loop and put back after it, since copying a leg may overwrite it.
 */
#include "kavel/engine/structure/posture_paste.h"

#include "kavel/engine/rig/all_links.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/part_copies.h"
#include "kavel/engine/structure/velocity_paste.h"

namespace kavel {

void CopyPostureAllParts(SkeletonRecord& destination, const SkeletonRecord& source, bool mirror, int time,
                         bool horizontal, bool vertical, bool turn, bool byVelocity) {
    // Where the legs stand on their footsteps is not part of the posture.
    struct FootstepState {
        int phase, gait;
    } former[2];
    for (int i = 0; i < 2; ++i)
        former[i] = {destination.legs[i].current.footstepPhase, destination.legs[i].current.gait};

    // The destination decides which parts and links are visited, so the source's extra ones are
    // not asked for.
    for (int id = -1; NextPartId(destination, id);) {
        const bool isCom = id == part::Horizontal || id == part::Vertical || id == part::Turn;
        if ((id == part::Horizontal && !horizontal) || (id == part::Vertical && !vertical) ||
            (id == part::Turn && !turn))
            continue;
        for (int link = 0; link < CountAllLinks(destination, id); ++link) {
            // Only centre of mass tracks go by velocity; the time is used nowhere else.
            if (isCom && byVelocity)
                PasteWithVelocity(destination, source, id, link, horizontal, vertical, turn, mirror, time);
            else
                CopyPartPosture(destination, source, id, link, mirror);
        }
    }
    for (int i = 0; i < 2; ++i) {
        destination.legs[i].current.footstepPhase = former[i].phase;
        destination.legs[i].current.gait = former[i].gait;
    }
}

}  // namespace kavel
