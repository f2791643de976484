/*
 * Turns a link's place in a limb into its role by table.
 */
#include "kavel/engine/keys/part_ids.h"

namespace kavel {

// An arm ignores hasHorseLink. Link 3 of a leg is EndLink with it, NoLink without.
LinkRole LinkRoleOfIndex(int link, bool isLeg, bool hasHorseLink) {
    constexpr LinkRole kArm[] = {ClavicleLink, UpperLink, LowerLink, EndLink};
    constexpr LinkRole kHorseLeg[] = {UpperLink, LowerLink, HorseLink, EndLink};
    constexpr LinkRole kLeg[] = {UpperLink, LowerLink, EndLink, NoLink};
    if (link < 0) return NoLimb;
    if (link > 3) return NoLink;
    return !isLeg ? kArm[link] : hasHorseLink ? kHorseLeg[link] : kLeg[link];
}

}  // namespace kavel
