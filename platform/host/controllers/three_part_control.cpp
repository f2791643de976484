#include "platform/host/controllers/three_part_control.h"

#include "platform/host/scene/cloning.h"

bool ServesAs(Control* control, unsigned superClass) {
    auto isPosition = [](unsigned id) {
        return id == SUPER_CLASS_POSITION || id == SUPER_CLASS_POINT3 || id == SUPER_CLASS_POSITION_OTHER;
    };
    unsigned own = control->SuperClassID();
    return own == superClass || (isPosition(own) && isPosition(superClass));
}

bool ThreePartControl::AnnouncesChanges() {
    for (Control* part : parts_) {
        if (part && !part->AnnouncesChanges()) return false;
    }
    return true;
}

Interval ThreePartControl::GetTimeRange(unsigned flags) {
    Interval range;
    for (Control* part : parts_) {
        if (part) range += part->GetTimeRange(flags);
    }
    return range;
}

void ThreePartControl::RescaleWorldUnits(float factor) {
    for (Control* part : parts_) {
        if (part) part->RescaleWorldUnits(factor);
    }
}

void ThreePartControl::SetReference(int i, ReferenceTarget* target) {
    if (i < 0 || i >= 3) return;
    auto* part = dynamic_cast<Control*>(target);
    if (!target || (part && ServesAs(part, kind_.parts[i].superClass))) parts_[i] = part;
}

void ThreePartControl::CloneParts(ThreePartControl* clone, RemapDir& remap) {
    for (int i = 0; i < 3; ++i) clone->ReplaceReference(i, remap.CloneRef(parts_[i]));
}
