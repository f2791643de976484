/*
 * Holds a KeptPosture for each given clip whose motion is being edited, until the object dies.
 */
#include "kavel/motionflow/edited_clips.h"

#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/kept_posture.h"
#include "kavel/motionflow/clip_list.h"

namespace kavel {

KeptClipPoses::KeptClipPoses(const ClipList& clips) {
    for (const auto& clip : clips) Keep(*clip);
}

KeptClipPoses::KeptClipPoses(const Snippet& one, const Snippet& other) {
    Keep(one);
    if (&other != &one) Keep(other);
}

// Defined here, where KeptPosture is a complete type; the header only declares it.
KeptClipPoses::~KeptClipPoses() = default;

void KeptClipPoses::Keep(const Snippet& clip) {
    SkeletonRecord* motion = clip.motion.get();
    if (motion && motion->clipEditActive) kept.push_back(std::make_unique<KeptPosture>(*motion));
}

}  // namespace kavel
