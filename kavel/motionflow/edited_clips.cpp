#include "kavel/motionflow/edited_clips.h"

#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/motionflow/clip_list.h"

namespace kavel {

KeptClipPoses::KeptClipPoses(const ClipList& clips) {
    for (const auto& clip : clips) Keep(*clip);
}

KeptClipPoses::KeptClipPoses(const Snippet& one, const Snippet& other) {
    Keep(one);
    if (&other != &one) Keep(other);
}

void KeptClipPoses::Keep(const Snippet& clip) {
    SkeletonRecord* motion = clip.motion.get();
    if (!motion || !motion->clipEditActive) return;
    kept.push_back({motion, std::make_unique<SkeletonRecord>(true, false)});
    CopyStructureAndPosture(*kept.back().posture, *motion, true);
}

KeptClipPoses::~KeptClipPoses() {
    for (const Kept& clip : kept) CopyStructureAndPosture(*clip.motion, *clip.posture, true);
}

}  // namespace kavel
