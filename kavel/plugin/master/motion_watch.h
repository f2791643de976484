// Finds out what of something that was worked out from a rig's motion is out of date.
#pragma once

#include <array>
#include <memory>
#include <vector>

#include "kavel/engine/keys/changed_times.h"
#include "platform/host/scene/references.h"

class INode;

namespace kavel {

class KavMaster;
class LayersCopy;

// Objects of the scene. It hears when one changes or goes.
class SceneWatch : public ReferenceMaker {
  public:
    ~SceneWatch() override { DeleteAllRefsFromMe(); }

    // Since the last call: these are others, or one of them has changed.
    bool HasChanged(const std::vector<ReferenceTarget*>& now);

    int NumRefs() override { return int(watched.size()); }
    ReferenceTarget* GetReference(int i) override;
    void SetReference(int i, ReferenceTarget* target) override;
    int NotifyRefChanged(Interval changed, ReferenceTarget* target, unsigned part, int message) override;

  protected:
    std::vector<ReferenceTarget*> watched;  // null in the places of those that went

  private:
    bool isChanged = true;
};

// Tells who keeps something that was worked out from a rig's motion what of it is out of date. It compares
// the rig with what it was: no edit, undo or file can be forgotten, and nothing is done while nobody asks.
class MotionWatch {
  public:
    explicit MotionWatch(KavMaster& master);
    ~MotionWatch();

    // The times at which the rig may move otherwise than when this was asked last, at first all.
    // `measuredFrom`: nodes that the keeper's values depend on, too.
    ChangedTimes FindChanges(const std::vector<INode*>& measuredFrom = {});

  private:
    struct Surroundings {
        int frameTicks = 0, extraTracks = 0, source = 0, layer = 0;
        unsigned told = 0;
        std::array<float, 12> place{};
        bool operator==(const Surroundings&) const = default;
    };
    Surroundings LookAround() const;

    KavMaster& master;
    std::unique_ptr<LayersCopy> known;
    Surroundings surroundings;
    SceneWatch scene;
};

}  // namespace kavel
