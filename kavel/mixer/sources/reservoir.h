// Every clip source of the scene. Clips of one file share what was read, as long as their rigs have the same
// legs: a source holds the motion as it fits one figure.
#pragma once

#include <algorithm>
#include <vector>

#include "kavel/files/dialogs/file_dialogs.h"
#include "kavel/mixer/sources/clip_source.h"

namespace kavel {

// How a motion file is read for clips. Each combination makes sources of its own.
struct ClipLoadOptions {
    int loadOption1 = 1;  // the feet come down to the ground
    int loadOption2 = 0;  // host objects: asked for, but never kept apart
    int loadOption3 = 0;  // extra tracks
};

// A file that sources were made from.
struct SourceFile {
    AssetUser file;
    int selected = 0;  // in the reservoir window
};

// The sources that were made from one motion file.
struct RsvrFileGroup : SourceFile, ClipLoadOptions {
    // extraTracks: only one whose extra tracks, if it has any, are in that master.
    std::shared_ptr<RsvrClip> FindSourceForFigure(const SkeletonRecord& figure,
                                                  const MasterTavoClip* extraTracks = nullptr) const;
    void RemoveSource(const BaseRsvrClip& source);

    int hasHostAnims = 0;  // the file has host objects or extra tracks
    SharedMotion figure;   // the file's own; null until it was read
    std::vector<std::shared_ptr<RsvrClip>> sources;
};

template <class Group>
bool HasOldSource(const Group& group) {
    return std::any_of(group.sources.begin(), group.sources.end(),
                       [](const auto& source) { return source->WasFileWrittenSince(); });
}

// Those that were made from one animation file of the host.
struct TavoRsvrFileGroup : SourceFile {
    std::shared_ptr<TavoRsvrClip> FindSource(const MasterTavoClip& master, const AssetUser& mapFile) const;

    std::vector<std::shared_ptr<TavoRsvrClip>> sources;
};

class Reservoir {
  public:
    // Reads the file when no source of it fits the figure, and for all of its sources when it was written
    // since. Null without a motion; the other form then gives a source that waits for its file. formerEnd:
    // see LoadClipMotion.
    std::shared_ptr<RsvrClip> FindOrAddMotionSource(const AssetUser& file, const SkeletonRecord& figure,
                                                    const ClipLoadOptions& options, int promptMode,
                                                    int formerEnd = 0);
    std::shared_ptr<RsvrClip> FindOrAddUnloadedMotionSource(const AssetUser& file,
                                                            const SkeletonRecord& figure,
                                                            const ClipLoadOptions& options);
    // The same motion for another figure. Null when its file can't be read, or is gone from here.
    std::shared_ptr<RsvrClip> ReacquireMotionSource(const BaseRsvrClip& source, const SkeletonRecord& figure,
                                                    const MasterTavoClip* extraTracks = nullptr);

    RsvrFileGroup* FindMotionGroup(const AssetUser& file, const ClipLoadOptions& options) const;
    RsvrFileGroup* FindGroupOfMotionSource(const BaseRsvrClip& source) const;
    RsvrFileGroup& AddMotionGroup(const AssetUser& file, const ClipLoadOptions& options);

    // Reads the file again, for all sources. A file that can't be read leaves them as they are.
    bool ReloadMotionGroup(RsvrFileGroup& group, int promptMode, int formerEnd = 0);
    // They play another one from now on, and are named after it on demand.
    bool RelinkMotionGroup(RsvrFileGroup& group, const AssetUser& file, bool renames);
    // All sources of a file that was written since, however it is read for them.
    void KeepUpWithMotionFile(const AssetUser& file, int promptMode, int formerEnd = 0);
    // Without a source only to know the file's figure.
    bool LoadMotionIntoSource(RsvrFileGroup& group, RsvrClip* source, int promptMode, int formerEnd = 0);

    bool IsMotionSourceNameFree(const std::string& name) const;
    std::string NewMotionSourceName(const RsvrFileGroup& group) const;
    bool IsMotionFileNameFree(const std::string& path) const;
    std::string MakeNumberedFileName(const std::string& folder, const std::string& base) const;

    bool HasMotionSources() const;

    // Of host objects: each source moves those of one mixer, by the names of their tracks or through a map.
    // The first form reads the file, and answers null when that fails. formerSpan: see
    // MasterTavoClip::AddClip.
    std::shared_ptr<TavoRsvrClip> FindOrAddTavoSource(const AssetUser& file, const AssetUser& mapFile,
                                                      MasterTavoClip& master, int promptMode,
                                                      const Interval& formerSpan = {});
    std::shared_ptr<TavoRsvrClip> FindOrAddUnloadedTavoSource(const AssetUser& file, const AssetUser& mapFile,
                                                              MasterTavoClip& master);
    // The clip that another file gives to the same objects; null when that can't be read.
    std::shared_ptr<BaseRsvrClip> FindOrAddTavoSourceLike(const AssetUser& file, const BaseRsvrClip& former);
    TavoRsvrFileGroup* FindTavoGroup(const AssetUser& file) const;
    TavoRsvrFileGroup& FindOrAddTavoGroup(const AssetUser& file);
    bool ReloadTavoGroup(TavoRsvrFileGroup& group, bool relinked);
    void ReloadTavoSources(MasterTavoClip& master);  // its objects are others now
    bool LoadTavoAnimationIntoSource(TavoRsvrFileGroup& group, BaseRsvrClip& source, int promptMode = AskUser,
                                     const Interval& formerSpan = {});
    std::string NewTavoSourceName(const TavoRsvrFileGroup& group) const;

    void Clear() {
        motionGroups.clear();
        tavoGroups.clear();
    }

    int renameOnRelink = 1;  // sources are named after their new file
    std::string saveFolder;  // where sources are saved as motion files
    std::vector<std::unique_ptr<RsvrFileGroup>> motionGroups;
    std::vector<std::unique_ptr<TavoRsvrFileGroup>> tavoGroups;

  private:
    std::shared_ptr<RsvrClip> AddMotionSource(RsvrFileGroup& group, const SkeletonRecord& figure,
                                              int promptMode, int formerEnd = 0);
    std::shared_ptr<RsvrClip> MakeSource(const RsvrFileGroup& group, const SkeletonRecord& figure) const;
};
Reservoir& GetReservoir();

// All of the reservoir at one moment, for undo. What was read from files is shared, not copied.
class ReservoirState {
  public:
    explicit ReservoirState(const Reservoir& reservoir);
    void RestoreTo(Reservoir& reservoir) const;

  private:
    template <class Group, class Clip>
    struct Kept {
        void Take(const std::vector<std::unique_ptr<Group>>& live);
        void PutBack(std::vector<std::unique_ptr<Group>>& live) const;

        struct Source {
            std::shared_ptr<Clip> source;
            Clip fields;
        };
        std::vector<Group> groups;
        std::vector<Source> sources;
    };
    Kept<RsvrFileGroup, RsvrClip> motions;
    Kept<TavoRsvrFileGroup, TavoRsvrClip> hostAnimations;
};

void RefreshKavelsUsingSource(const BaseRsvrClip& source);  // its motion is another one now

}  // namespace kavel
