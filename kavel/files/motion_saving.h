// What the saving of a rig's motion needs to know beforehand.
#pragma once

#include "kavel/plugin/master/master.h"
#include "platform/host/base/interval.h"

namespace kavel {

class KavMaster;
struct SkeletonRecord;

// From the first to the last moment of what the rig shows. 0 to 0 without a motion.
Interval GetMotionRange(KavMaster& master);
// A stretch of it, which lies inside.
Interval ClampToMotion(KavMaster& master, int start, int end);

// The layer file of an upper layer is read or written: it holds neither host objects nor extra tracks.
bool IsLayerFileOperation();

// The rig's own base layer, whatever it shows; null when that has no footsteps.
const SkeletonRecord* GetRecordWithFootsteps(const KavMaster& rig);

// Motion, footstep and capture files.
int SaveMotionSegment(KavMaster& rig, const char* path, int start, int end, int keyPerFrame);
int SaveMotionWithHostObjects(KavMaster& rig, const char* path);

}  // namespace kavel
