// What of a copy is pasted, and where each part of it goes.
#pragma once

#include <vector>

#include "kavel/engine/keys/number_set.h"
#include "platform/host/base/tab.h"

namespace kavel {

struct SkeletonRecord;

struct PastedPart {
    int source;  // in the copy
    int target;  // in the rig: on the other side, or another Xtra
    LinkSet links;
};

enum OppositeMode : int { SameSide, OppositeSide, OntoXtras };

enum PasteMode : int {
    DefaultKeys,       // smooth ones without eases
    CopiedKeys,        // as the copied parts moved; limbs are held as they were in the copy
    InterpolatedKeys,  // new keys as their neighbours, others stay
};

struct PasteOptions {
    int oppositeMode = SameSide;
    const INodeTab* targets = nullptr;  // nodes of those Xtras
    int pasteMode = DefaultKeys;
    bool horizontal = false, vertical = false, turn = false;  // the tracks of the centre of mass
    bool byVelocity = false;  // of postures: the body goes on as the rig moves

    bool Includes(int part) const;
    bool IncludeAny(const std::vector<PastedPart>& parts) const;
    bool Mirrors() const { return oppositeMode == OppositeSide; }
};

// Its posture.
void PastePart(SkeletonRecord& record, const SkeletonRecord& source, const PastedPart& part,
               const PasteOptions& options);

}  // namespace kavel
