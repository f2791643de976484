// What is left to do with a motion that was just read.
#pragma once

#include <functional>

namespace kavel {

class KavMaster;
struct SkeletonRecord;

// Around the motions of a scene: before its first chunk, and after each record.
void ResetFileVersionForSceneLoad();
bool FinishSceneLoad(SkeletonRecord& record);  // false: there is no motion

// Derives what files don't hold. Of new files the leg keys stay as they were read, but for their places on
// the footsteps: otherwise rounding would change them from save to save.
void DeriveFromFootsteps(SkeletonRecord& record, const std::function<void()>& derive);

// True when some part has keys.
bool AddKeysToAllLinkTracks(SkeletonRecord& record);
bool RecordHasKeys(const SkeletonRecord& record);

// Poses the rig of a master anew and tells everyone.
void AfterMotionLoadUpdate(KavMaster& master);

}  // namespace kavel
