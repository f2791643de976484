// Keeps only the keys that a motion needs: first those where it turns, then those without which it would
// stray too far from what it was.
#pragma once

#include <functional>
#include <vector>

#include "kavel/mocap/mocap_import.h"

namespace kavel {

struct SkeletonRecord;

// Poses a limb of the target as it will be seen, when more than the target's keys has a part in that.
using LimbPoser = std::function<void(int part, int time)>;

struct KeyReductionJob {
    const SkeletonRecord& reference;  // the same motion with a key in every frame
    const KeyReduction* parts;        // by CapturePart
    bool onFootsteps = false;         // their keys stay
    const int* range = nullptr;       // first and last time; null: all keys
    MocapImport* import = nullptr;    // shows the progress; the spine follows its capture, if it has one
    bool keepsKeys = false;  // none is dropped, only those come back that the motion needs; fingers may stray
    LimbPoser poseHeldLimb = {};  // null: by the keys alone
};

// The body and its limbs. False when the user stopped it.
bool ReduceKeys(SkeletonRecord& target, const KeyReductionJob& job);

// What else a rig may have: tail, ponytails, Xtras and props, by their part ids.
struct AppendageReduction {
    int part;
    KeyReduction settings;  // the tolerance in degrees
};
void ReduceChainAndPropKeys(SkeletonRecord& target, const SkeletonRecord& reference,
                            const std::vector<AppendageReduction>& parts, const int* range);

// Adds keys to a motion that has some of the reference's, wherever it would stray from it: of the limbs, or
// of all else. A mix would get keys all over for what its fingers do on the way: they may stray more.
void PutBackMissingKeys(SkeletonRecord& target, const SkeletonRecord& reference, bool ofLimbs);

// The same for a rig's own keys, of whatever motion. The capture import then has the motion as it was in
// place of a capture.
struct RigReduction {
    const KeyReduction* parts;  // by CapturePart
    std::vector<AppendageReduction> appendages;
    const int* range = nullptr;
    LimbPoser poseHeldLimb = {};
};
void ReduceRigKeys(SkeletonRecord& rig, const SkeletonRecord& everyFrame, const RigReduction& reduction);

}  // namespace kavel
