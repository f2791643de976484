// Undo of what comes into a list of the scene, or leaves it. The list lies in a parameter block, which
// records its own changes; but a merged scene brings another block in its place, of which those records know
// nothing.
#pragma once

#include "platform/host/edit/hold.h"
#include "platform/host/scene/param_block.h"

namespace kavel {

class ListedRest : public RestoreObj {
  public:
    struct List {
        IParamBlock2* (*findBlock)();  // the present one
        void (*setListed)(ReferenceTarget& entry, bool isListed);
    };
    // To be put before the list changes.
    static void Put(const List& list, ReferenceTarget& entry, bool comes) {
        if (theHold.Holding()) theHold.Put(new ListedRest(list, entry, comes));
    }
    ~ListedRest() override { entry.ReleaseFromUndo(); }

    void Restore(int) override { SetListed(!comes); }
    void Redo() override { SetListed(comes); }

  private:
    ListedRest(const List& list, ReferenceTarget& entry, bool comes)
        : list(list), block(list.findBlock()), entry(entry), comes(comes) {
        entry.KeepForUndo();
    }
    void SetListed(bool isListed) {
        IParamBlock2* const present = list.findBlock();
        if (present && present != block.Get()) list.setListed(entry, isListed);
    }

    const List list;
    const WeakReference block;
    ReferenceTarget& entry;
    const bool comes;
};

}  // namespace kavel
