/*
 * Fills and clones the three part slots; a target of the wrong kind leaves the slot as it was, a
 * null one empties it.
 */
#include "platform/host/controllers/three_part_control.h"

#include "platform/host/scene/cloning.h"

void ThreePartControl::SetReference(int i, ReferenceTarget* target) {
    if (i < 0 || i >= 3) return;
    auto* part = dynamic_cast<Control*>(target);
    if (!target || (part && ServesAs(part, kind_.parts[i].superClass))) parts_[i] = part;
}

void ThreePartControl::CloneParts(ThreePartControl* clone, RemapDir& remap) {
    for (int i = 0; i < 3; ++i) clone->ReplaceReference(i, remap.CloneRef(parts_[i]));
}
