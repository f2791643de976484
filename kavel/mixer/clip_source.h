// What clips play. Clips, undo and the reservoir share a source; a file that is read again puts a new motion
// in place of the old one, which undo keeps.
#pragma once

#include <memory>
#include <string>

#include "kavel/mixer/mixer_interface.h"
#include "kavel/motionflow/snippet.h"

namespace kavel {

using SharedMotion = std::shared_ptr<SkeletonRecord>;

struct BaseRsvrClip {
    virtual ~BaseRsvrClip() = default;
    virtual bool GetTimeRange(ClipSpan& range) const = 0;
    virtual SkeletonRecord* Motion() const { return nullptr; }  // of a rig

    std::string name;  // at most 63 bytes, unique in the reservoir
    AssetUser file;
    AssetUser mapFile;  // of host objects
    int selected = 0;
    int unloaded = 0;  // its file is missing
};

struct RsvrClip : BaseRsvrClip {
    bool GetTimeRange(ClipSpan& range) const override;
    SkeletonRecord* Motion() const override { return motion.get(); }
    bool FitsFigure(const SkeletonRecord& figure) const;  // by its legs

    SharedMotion motion;
};

}  // namespace kavel
