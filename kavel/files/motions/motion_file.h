// Motion files: all layers of a rig, its figure, and on demand host objects that belong to it.
#pragma once

namespace kavel {

class HostObjectAnims;
struct IKObjectPlaces;
struct MotionFileInfo;
struct SkeletonRecord;

// The figure of the motion file that was read last.
SkeletonRecord& GetFileFigureRecord();

// Without a path both use FileStream as the caller has opened it, for a scene or a file of copies. What is
// null is left out. False when something could not be written.
bool WriteMotionFile(SkeletonRecord& record, const char* path, HostObjectAnims* hostObjects,
                     const MotionFileInfo* info, const IKObjectPlaces* places);

constexpr int kAllLayers = -1;
struct MotionReading {
    int layer = kAllLayers;     // else the file's only layer goes into that one
    bool asksFrameRate = true;  // of a file that was made at another one; else the last answer counts
};
// The rig gets as many layers as the file has, and stands on its base layer then; its own figure stays. False
// when the file cannot be used: the rig is then as it was.
bool ReadMotionFile(SkeletonRecord& record, const char* path, HostObjectAnims* hostObjects,
                    IKObjectPlaces* places, const MotionReading& how = {});

// What the file tells about itself; its motion stays unread. False when it tells nothing because it is too
// old, no motion file or damaged; true also for a file without such a header. Afterwards FileVersion is that
// of the file, the newest one after false.
bool ReadMotionFileHeader(const char* path, MotionFileInfo& info);

}  // namespace kavel
