#include "kavel/files/part_euler_settings.h"

namespace kavel {
namespace {

// Parts that share a rotation track.
constexpr int kCoupled[][3] = {{part::LeftLeg, part::LeftToes, part::LeftToes},
                               {part::RightLeg, part::RightToes, part::RightToes},
                               {part::Head, part::Neck, part::Neck},
                               {part::Vertical, part::Horizontal, part::Turn}};

void Store(int id, int value, int (&parts)[part::StandardCount], int (&xtras)[kMaxXtras]) {
    if (value == -1) return;
    if (IsXtraId(id)) xtras[XtraIdToIndex(id)] = value;
    if (!IsStandardPartId(id)) return;
    parts[id] = value;
    for (const int(&group)[3] : kCoupled)
        if (id == group[0] || id == group[1] || id == group[2])
            for (int coupled : group) parts[coupled] = value;
}

}  // namespace

void SetPartEulerSettings(int id, int active, int order) {
    PartEulerSettings& settings = partEulerSettings;
    Store(id, active, settings.active, settings.xtraActive);
    Store(id, order, settings.order, settings.xtraOrder);
}

}  // namespace kavel
