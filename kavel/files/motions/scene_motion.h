// The motion and figure of one record among the chunks of a scene object.
#pragma once

class ILoad;
class ISave;

namespace kavel {

class KavMaster;
struct SkeletonRecord;

// copying: the record is that of a copy.
bool WriteMotionToScene(SkeletonRecord& record, ISave& save, bool copying);

// Takes the chunk that is open, if it belongs to a motion; the caller leaves it. recordDone: it was the
// record's last one. The master is that of a rig in the scene, or null.
struct SceneMotionChunk {
    bool handled = false;
    bool recordDone = false;
    bool failed = false;  // its content makes no sense
};
SceneMotionChunk ReadMotionFromScene(KavMaster* master, SkeletonRecord& record, ILoad& load);

}  // namespace kavel
