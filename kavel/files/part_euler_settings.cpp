/*
 * Finds the rotation choice of a part and carries a change over to the parts coupled with it.
 */
#include "kavel/files/part_euler_settings.h"

namespace kavel {
namespace {

// Parts that share a rotation track.
constexpr int kCoupled[][3] = {{part::LeftLeg, part::LeftToes, part::LeftToes},
                               {part::RightLeg, part::RightToes, part::RightToes},
                               {part::Head, part::Neck, part::Neck},
                               {part::Vertical, part::Horizontal, part::Turn}};

}  // namespace

PartEulerSettings::Choice* PartEulerSettings::Find(int part) {
    if (IsStandardPartId(part)) return &parts[part];
    return IsXtraId(part) ? &xtras[XtraIdToIndex(part)] : nullptr;
}

void SetPartEulerSettings(int part, int active, int order) {
    const auto store = [active, order](int id) {
        // An id without a choice gives null here, and the change is dropped silently.
        PartEulerSettings::Choice* choice = partEulerSettings.Find(id);
        if (choice && active != -1) choice->isEuler = active;
        if (choice && order != -1) choice->order = order;
    };
    store(part);
    // A pair fills its group of three by naming the second part twice; storing there again changes
    // nothing.
    for (const int(&group)[3] : kCoupled)
        if (part == group[0] || part == group[1] || part == group[2])
            for (int coupled : group) store(coupled);
}

}  // namespace kavel
