// The rig's own motion on its own figure, as long as this lives: what samples or writes its keys would
// otherwise count the extra tracks twice.
#pragma once

#include <optional>

#include "kavel/plugin/extra_tracks/sub_anim_evaluation.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/transforms/held_keys.h"
#include "kavel/plugin/transforms/post_mat_manager.h"
#include "kavel/plugin/transforms/shown_pose.h"
#include "kavel/plugin/undo/rig_undo.h"

namespace kavel {

class WithoutExtraTracks {
  public:
    explicit WithoutExtraTracks(KavMaster& master)
        : master(master),
          before(master.evaluation.extraTrackEnable),
          wasScaled(master.evaluation.subAnimsScaled) {
        SaveUndo(master, 0);  // first of all: what follows drops a pose without keys
        master.evaluation.extraTrackEnable = 0;
        if (master.evaluation.subAnimsScaled)
            RestoreLinkDimensions(*master.evaluation.postMatrices, *master.records.record, master);
        ForgetPose(master);
    }
    ~WithoutExtraTracks() {
        master.evaluation.extraTrackEnable = before;
        master.evaluation.subAnimsScaled =
            wasScaled;  // in case somebody puts the posture back that there was
        ForgetPose(master);
    }
    WithoutExtraTracks(const WithoutExtraTracks&) = delete;
    WithoutExtraTracks& operator=(const WithoutExtraTracks&) = delete;

  private:
    KavMaster& master;
    int before;
    int wasScaled;
};

// The same, with the keys of held hands and feet solved for that figure: they are bent for the places from
// which these reach with the tracks. Afterwards they are solved with them again, when the rig is posed.
class KeysWithoutExtraTracks {
  public:
    explicit KeysWithoutExtraTracks(KavMaster& master) : master(master) {
        if (!HasExtraTracks(master)) return;
        ownFigure.emplace(master);
        LetHeldKeysWait(master);
        UpdateAllIKObjectKeys(master);
    }
    ~KeysWithoutExtraTracks() {
        if (ownFigure) LetHeldKeysWait(master);
    }
    KeysWithoutExtraTracks(const KeysWithoutExtraTracks&) = delete;
    KeysWithoutExtraTracks& operator=(const KeysWithoutExtraTracks&) = delete;

  private:
    KavMaster& master;
    std::optional<WithoutExtraTracks> ownFigure;  // none without tracks
};

}  // namespace kavel
