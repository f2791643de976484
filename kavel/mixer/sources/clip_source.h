// What clips play. Clips, undo and the reservoir share a source; a file that is read again puts a new motion
// in place of the old one, which undo keeps.
#pragma once

#include <filesystem>
#include <memory>
#include <string>

#include "kavel/mixer/mixer_interface.h"
#include "kavel/motionflow/snippet.h"
#include "platform/host/scene/references.h"

namespace kavel {

using SharedMotion = std::shared_ptr<SkeletonRecord>;

class MasterTavoClip;

// From start to end.
struct ClipSpan {
    int start = 0;
    int end = 0;
};

// The animation of host objects that was read for a source: one clip of a master. It goes with its last user.
struct HostClip {
    HostClip(MasterTavoClip& master, int index);
    ~HostClip();
    HostClip(const HostClip&) = delete;
    HostClip& operator=(const HostClip&) = delete;
    MasterTavoClip* Master() const;  // null once it is gone

    const int index;

  private:
    WeakReference master;
};

struct BaseRsvrClip {
    virtual ~BaseRsvrClip() = default;
    virtual bool GetTimeRange(ClipSpan& range) const = 0;
    virtual SkeletonRecord* Motion() const { return nullptr; }  // of a rig
    virtual bool HasAnimation() const = 0;                      // it was read
    void NoteReading();
    bool WasFileWrittenSince() const;  // it was read, or was missing

    std::string name;  // at most 63 bytes, unique in the reservoir
    AssetUser file;
    AssetUser mapFile;  // of host objects
    int selected = 0;
    int unloaded = 0;                         // its file is missing
    std::filesystem::file_time_type written;  // the file, as it was read
    std::shared_ptr<HostClip> hostClip;       // null without one
    int HostClipIndex() const { return hostClip ? hostClip->index : -1; }
};

struct RsvrClip : BaseRsvrClip {
    bool GetTimeRange(ClipSpan& range) const override;
    SkeletonRecord* Motion() const override { return motion.get(); }
    bool HasAnimation() const override { return motion != nullptr; }
    bool FitsFigure(const SkeletonRecord& figure) const;

    SharedMotion motion;
};

// Of host objects. It moves those of one mixer. When the file's objects are gone from there, or have other
// names, it has no clip of the master, but still its time.
struct TavoRsvrClip : BaseRsvrClip {
    bool GetTimeRange(ClipSpan& range) const override;
    bool HasAnimation() const override { return !unloaded; }
    MasterTavoClip* ClipMaster() const;  // null once the mixer is gone
    Interval SpanInFile() const;         // when it plays there; empty when nobody knows

    WeakReference clipMaster;
    Interval formerSpan;  // in the file, while it has no clip; see MasterTavoClip::AddClip
};

}  // namespace kavel
