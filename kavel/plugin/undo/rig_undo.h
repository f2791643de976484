// Undo of everything that a rig is. The record holds a copy of the whole rig, so that no edit has to say what
// it changes; undo and redo exchange the rig's state for the copy's. Keys that the edit leaves alone are
// shared with the copy (shared_list.h).
//
// What isn't an edit of the rig stays: what other objects hold (the host has records of its own for nodes and
// references), the preferred clips, what is selected in the panel.
#pragma once

#include <functional>
#include <memory>

#include "platform/host/edit/hold.h"
#include "platform/host/scene/references.h"

namespace kavel {

class KavMaster;
class LayersCopy;
class MoFlow;
class ValueCurveUndoRedo;
struct NodeSnapshot;
struct RigSnapshot;
struct SkeletonRecord;

// What callers ask for when they put a record. All other bits of their requests are accepted without effect:
// a record always holds the whole rig.
enum UndoFlag : unsigned {
    UNDO_PROMPT_FOOTSTEP = 0x20,     // undo tells the side of the next footstep
    UNDO_CANCEL_TELLS_STEPS = 0x40,  // a cancelled hold tells the footsteps' dependents
    UNDO_KEEP_FOR_CLONES = 0x100,    // until cloned keys are placed
    UNDO_LAYER_UP = 0x400,           // only the current layer: undo goes one up, or down
    UNDO_LAYER_DOWN = 0x800,
    UNDO_MOCAP_RECORDS = 0x1000,      // also the records of the capture import
    UNDO_COPY_COLLECTIONS = 0x40000,  // only the copy collections
};

class KavMasterRest : public RestoreObj {
  public:
    KavMasterRest(KavMaster& master, unsigned flags);
    ~KavMasterRest() override;

    void Restore(int isUndo) override;
    void Redo() override;
    void EndHold() override;

    SkeletonRecord* SavedRecord() const;  // the rig's current layer as it was

  private:
    KavMaster* Master() const;
    void MarkEditedClip(const MoFlow& flow) const;

    WeakReference master;
    unsigned flags;
    int editedMotion;  // of the clip that was edited in place; 0: none
    std::unique_ptr<RigSnapshot> before;
    std::unique_ptr<RigSnapshot> after;  // taken when the edit is undone
    std::unique_ptr<NodeSnapshot> nodesBefore;
    // Taken when the hold ends: the host's own records bring back nodes before this one is asked.
    std::unique_ptr<NodeSnapshot> nodesAfter;
    std::unique_ptr<ValueCurveUndoRedo> curves;
};

// Before the first change that a script's undo step has to hold. Nothing happens outside scripts.
void BeginScriptedStep();

// An edit of a rig that can be undone: a step of its own, or part of the one that the caller has open.
class RigEdit {
  public:
    RigEdit(KavMaster& master, int undoName, unsigned flags = 0);
    ~RigEdit();
    RigEdit(const RigEdit&) = delete;
    RigEdit& operator=(const RigEdit&) = delete;

  private:
    int undoName;
    bool isOwnStep;
};

// An edit that may fail or be stopped by the user: then nothing of it is left. Otherwise it is a step like
// the above. Answers what the edit does.
bool EditOrTakeBack(KavMaster& master, int undoName, unsigned flags, const std::function<bool()>& edit);

// Several edits that are one step to undo, under the name of the last. A mode that is entered from another
// one leaves that first, for instance.
class OneStep {
  public:
    OneStep() { theHold.SuperBegin(); }
    ~OneStep() { theHold.SuperAccept(""); }
    OneStep(const OneStep&) = delete;
    OneStep& operator=(const OneStep&) = delete;
};

// Undo: a record of the whole rig, once for each hold, before anything is changed. The flags are those of
// rig_undo.h.
void SaveUndo(KavMaster& rig, unsigned flags);
// The keys of rigs that hold on to this one are solved anew when its motion has changed, maybe after the
// step. What changes the motion without a record of the rig itself puts theirs.
void SaveUndoOfHoldingRigs(KavMaster& rig);
// Takes a refused edit back, to the start of the hold, or to where its cloned keys were made. False
// without a record; the rig then stays as it is.
bool RestoreSavedRecord(KavMaster& rig, bool beforeCloning);

// One edit of several in an open step: if it is refused, the others stay.
class RefusableEdit {
  public:
    explicit RefusableEdit(KavMaster& rig);
    ~RefusableEdit();
    RefusableEdit(const RefusableEdit&) = delete;
    RefusableEdit& operator=(const RefusableEdit&) = delete;

  private:
    WeakReference master;
    std::unique_ptr<LayersCopy> before;  // none where the edit makes the first record of the step
    SkeletonRecord* former = nullptr;
};

}  // namespace kavel
