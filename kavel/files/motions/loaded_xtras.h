// Extra chains have numbers, which are others in a file: a rig's take the motion of their namesakes.
#pragma once

#include <memory>
#include <vector>

#include "kavel/engine/rig/chain_record.h"

namespace kavel {

class HostObjectAnims;
struct SkeletonRecord;

// A file is read by the numbers of its own Xtras. What the rig's had before is kept until they are known.
class FormerXtras {
  public:
    explicit FormerXtras(SkeletonRecord& base);
    // Those without keys stay as they are.
    void RestorePoses(SkeletonRecord& base) const;
    void RestoreKeys(SkeletonRecord& base) const;

  private:
    struct Xtra {
        ChainKeyRecord pose;
        ChainKeyList keys;
    };
    std::vector<std::vector<Xtra>> layers;  // from the base up
};

// The file's motion on the figure that it brought. Few loads need it: it is only read then.
class MotionOnOwnFigure {
  public:
    explicit MotionOnOwnFigure(const char* path) : path(path) {}
    ~MotionOnOwnFigure();
    MotionOnOwnFigure(const MotionOnOwnFigure&) = delete;
    MotionOnOwnFigure& operator=(const MotionOnOwnFigure&) = delete;

    SkeletonRecord* Read();  // null: it can't be

  private:
    const char* const path;
    std::unique_ptr<SkeletonRecord> file;
    bool isRead = false;
};

// The rig's Xtras take the keys of their namesakes, and those that the file doesn't have keep theirs.
void TakeXtrasByName(SkeletonRecord& base, const FormerXtras& former, HostObjectAnims& table,
                     MotionOnOwnFigure& motion, int layer);

}  // namespace kavel
