// What the saving of a rig's motion needs to know beforehand.
#pragma once

#include <vector>

#include "kavel/files/host_objects/track_choices.h"
#include "kavel/files/motions/motion_file.h"
#include "platform/host/base/interval.h"
#include "platform/host/base/tab.h"

namespace kavel {

class KavMaster;
struct SkeletonRecord;

// From the first to the last moment of what the rig shows. 0 to 0 without a motion.
Interval GetMotionRange(KavMaster& master);
// A stretch of it, which lies inside.
Interval ClampToMotion(KavMaster& master, int start, int end);

// The rig's own base layer, whatever it shows; null when that has no footsteps.
const SkeletonRecord* GetRecordWithFootsteps(const KavMaster& rig);

// Motion, footstep and capture files.
int SaveMotionSegment(KavMaster& rig, const char* path, int start, int end, int keyPerFrame);
// With what the rig's table of host objects has. With a layer that one alone.
int SaveMotionWithHostObjects(KavMaster& rig, const char* path, int layer = kAllLayers);

// What travels along, unless the file is an upper layer's: all, or only what is listed.
struct Companions {
    bool hostObjects = false;
    bool extraTracks = false;
    const INodeTab* listedObjects = nullptr;
    const std::vector<NodeTrack>* listedTracks = nullptr;
};
int SaveMotionForScripts(KavMaster& rig, const char* path, const Companions& companions,
                         int layer = kAllLayers);

}  // namespace kavel
