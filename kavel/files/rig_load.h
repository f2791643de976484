// What every load of a file into a rig has around it.
#pragma once

#include <memory>

#include "kavel/engine/rig/adapt_locks.h"
#include "kavel/plugin/window_helpers.h"

namespace kavel {

class KavMaster;
struct FlowState;
struct SkeletonRecord;

// Lives as long as the load. All of it can be undone in one step, and is taken back unless it succeeds. The
// keys that the user locked against changes of footsteps are open meanwhile, and extra tracks rest. In mixer
// mode the rig's own motion takes the place of the mix as long. The rig's flow stays, with its way through
// the scene.
class RigLoad {
  public:
    RigLoad(KavMaster& master, bool waitCursor, bool undo, unsigned undoFlags = 0);
    ~RigLoad();
    RigLoad(const RigLoad&) = delete;
    RigLoad& operator=(const RigLoad&) = delete;

    void Succeed();  // from here on the flow may change again: its clips fit a new figure

  private:
    void ShowOwnMotion();
    void ShowMixAgain();
    void KeepFlow();

    KavMaster& master;
    const bool undo;
    const WaitCursor cursor;
    bool succeeded = false;
    int formerLocks[AdaptLockCount];
    int formerExtraTracks;
    int formerReading;
    int formerMixerMode = 0;
    SkeletonRecord* mix = nullptr;
    std::unique_ptr<const FlowState> flow;  // of a rig with a script
};

// A motion goes into the base layer, which is the current one meanwhile. Afterwards the rig shows all of it:
// a rig that has as many layers as before is at the same one again, any other at the uppermost.
class LoadIntoBase {
  public:
    explicit LoadIntoBase(KavMaster& master);
    ~LoadIntoBase();
    LoadIntoBase(const LoadIntoBase&) = delete;
    LoadIntoBase& operator=(const LoadIntoBase&) = delete;

  private:
    KavMaster& master;
    const int formerLayer;
    const int formerCount;
};

// Brings everything that shows the rig up to date, and the record that was loaded. quiet: but for the panel,
// the time range and the tracks of the centre of mass.
void AfterLoadRefresh(KavMaster& master, SkeletonRecord& record, bool quiet);

}  // namespace kavel
