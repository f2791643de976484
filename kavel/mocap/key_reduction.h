// Keeps only the keys that a motion needs. The reference is the same motion with a key in every frame.
#pragma once

namespace kavel {

class MocapImport;
struct KeyReduction;
struct SkeletonRecord;

struct KeyReductionJob {
    const SkeletonRecord& reference;
    const KeyReduction* parts;      // by CapturePart; the lengths are those of the target
    bool onFootsteps = false;       // their keys stay
    const int* range = nullptr;     // first and last time; null: all keys
    MocapImport* import = nullptr;  // shows the progress; the spine follows its capture, if it has one
};

// False when the user stopped it.
bool ReduceKeys(SkeletonRecord& target, const KeyReductionJob& job);

}  // namespace kavel
