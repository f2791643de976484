/*
 * Puts restore objects on the host's hold, so that changes to copies can be undone and redone.
 * Each keeps the state from its construction, which therefore has to come before the change, and
 * takes a second one at the moment of undo, which redo shows again. Both kinds ask the panel to
 * refresh after they have put a state back.
 */
#include "kavel/copypaste/copy_undo.h"

#include "kavel/copypaste/copy_collection.h"
#include "kavel/copypaste/copy_collections.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "kavel/ui/panel_refresh.h"
#include "platform/host/edit/hold.h"

namespace kavel {
namespace {

// Keeps an id instead of a pointer, since the collection may be gone by the time of an undo;
// without a match nothing happens.
class CopyPasteRest : public RestoreObj {
  public:
    CopyPasteRest(const CopyCollection& collection, int typeMask)
        : collectionId(collection.id), typeMask(typeMask) {
        before.TakeFrom(collection, typeMask);
    }

    void Restore(int isUndo) override {
        CopyCollection* collection = FindCollectionById(collectionId);
        if (!collection) return;
        // The later state can only be read here, as the constructor runs before the change, and it
        // has to be taken before Show overwrites it. A cancelled hold passes zero, and nothing is
        // kept for redo.
        if (isUndo) after.TakeFrom(*collection, typeMask);
        Show(*collection, before);
    }
    void Redo() override {
        if (CopyCollection* collection = FindCollectionById(collectionId)) Show(*collection, after);
    }

  private:
    struct State {
        void TakeFrom(const CopyCollection& collection, int types) {
            for (int type = 0; type < CopyTypeCount; ++type) {
                // Mask 5 is binary 101: types 0 and 2 are taken, type 1 is left alone.
                if (!(types >> type & 1)) continue;
                RestoreList(copies[type], collection.copies[type]);
                current[type] = collection.current[type];
            }
        }
        CopyList copies[CopyTypeCount];
        int current[CopyTypeCount] = {};
    };

    void Show(CopyCollection& collection, const State& state) {
        for (int type = 0; type < CopyTypeCount; ++type) {
            if (!(typeMask >> type & 1)) continue;
            RestoreList(collection.copies[type], state.copies[type]);
            collection.current[type] = state.current[type];
        }
        AskPanelRefresh();
    }

    int collectionId;
    int typeMask;
    State before, after;
};

// Which copies of the scene's collections there are.
class CopyCollectionsRest : public RestoreObj {
  public:
    void Restore(int isUndo) override {
        // State() reads the scene as it is now, so this has to precede Apply.
        if (isUndo) after = State();
        before.Apply();
    }
    void Redo() override { after.Apply(); }

  private:
    struct State {
        State() : active(GetCopyCollections().activeCollection) {
            RestoreList(collections, GetCopyCollections().copyCollections);
        }
        void Apply() const {
            CopyCollections& scene = GetCopyCollections();
            RestoreList(scene.copyCollections, collections);
            scene.activeCollection = active;
            AskPanelRefresh();
        }

        std::vector<std::unique_ptr<CopyCollection>> collections;
        int active;
    };
    State before;
    State after;
};

}  // namespace

void PutCopyPasteRest(const CopyCollection& collection, int typeMask) {
    BeginScriptedStep();
    if (theHold.Holding()) theHold.Put(new CopyPasteRest(collection, typeMask));
}

void PutCopyCollectionsRest() {
    BeginScriptedStep();
    if (theHold.Holding()) theHold.Put(new CopyCollectionsRest);
}

}  // namespace kavel
