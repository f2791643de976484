// Who depends on whom. A maker refers to targets under numbers of its own; the target knows its dependents,
// tells them about changes, and lives as long as somebody keeps it.
//
// Rules:
// - The maker stores its pointers. Everybody else changes them through ReplaceReference, which calls the
// maker's
//   SetReference and then looks which references the maker really holds.
// - A dependent that is itself a target keeps its targets alive; a plain ReferenceMaker only watches.
// - A target that loses its last keeper is deleted, once the outermost call into the plug-in has returned.
// Never
//   deleted so: what nobody has kept yet, a node in the scene, and what an undo record may bring back.
#pragma once

#include <memory>
#include <vector>

#include "platform/host/scene/animatable.h"

class ReferenceMaker;
class ReferenceTarget;
class RemapDir;

// Messages.
enum : int {
    MESSAGE_TARGET_DELETED = 32,
    MESSAGE_CHANGED = 80,
    MESSAGE_SELECTION_CHANGED = 128,
    MESSAGE_CONTROLLER_REPLACED = 246,
    MESSAGE_NAME_CHANGED = 247,
    MESSAGE_SUB_ANIMS_CHANGED = 258,
    MESSAGE_DEPENDENT_GONE = 259,
    MESSAGE_MOUSE_EDIT_BEGINS = 320,
    MESSAGE_MOUSE_EDIT_ENDS = 336,
    MESSAGE_NODE_ENTRY_EMPTIED = 562,
};

// What has changed. Masks arrive at every level as they were sent.
enum : unsigned {
    PART_ALL = 0x800037FF,
    PART_VALUE = 0x1000,
    PART_GEOMETRY = 3,
    PART_NONE = 0,
};

// Answers of NotifyRefChanged.
enum : int { REFERENCE_SUCCEEDED = 1, REFERENCE_STOP = 3 };

// One call from the host into the plug-in. While any lives, nothing that lost its last keeper is deleted: it
// may be the object whose member function is still running.
class PluginCall {
  public:
    PluginCall();
    ~PluginCall();
    PluginCall(const PluginCall&) = delete;
    PluginCall& operator=(const PluginCall&) = delete;
};

// Walks upward from an object to everything that depends on it.
class DependentEnumProc {
  public:
    enum { CONTINUE = 0, STOP = 1, SKIP = 2 };  // SKIP: leave out what lies above this one
    virtual ~DependentEnumProc() = default;
    virtual int proc(ReferenceMaker* maker) = 0;
};

// A pointer that becomes null when its object is destroyed. It keeps nothing alive.
class WeakReference {
  public:
    WeakReference() = default;
    explicit WeakReference(ReferenceMaker* object);
    ReferenceMaker* Get() const { return life_ ? *life_ : nullptr; }

  private:
    std::shared_ptr<ReferenceMaker*> life_;
};

class ReferenceMaker : public Animatable {
  public:
    ReferenceMaker() = default;
    ~ReferenceMaker() override;

    unsigned SuperClassID() override;
    void GetClassName(CStr& name) override { name = "ReferenceMaker"; }

    // Storage, the maker's own. SetReference also runs on undo, redo and load; it may refuse a target by not
    // storing it. GetReference answers null beyond the end.
    virtual int NumRefs() { return 0; }
    virtual ReferenceTarget* GetReference(int i) { return nullptr; }
    virtual void SetReference(int i, ReferenceTarget* target) {}

    // Changes reference i, which may be the first free one; null drops it. 0 = refused, since the target
    // depends on this maker, and nothing has changed.
    int ReplaceReference(int i, ReferenceTarget* target, int deleteOld = 1);
    void DeleteReference(int i) { ReplaceReference(i, nullptr); }

    // First act of the most derived destructor, while its SetReference still runs.
    void DeleteAllRefsFromMe();

    // ReplaceReference without undo record and loop test, for loading and undo.
    void RestoreReference(int i, ReferenceTarget* target);

    // A target of this maker tells of a change. target is what this maker itself refers to, however deep the
    // change lies. May change any reference and delete objects.
    virtual int NotifyRefChanged(Interval changed, ReferenceTarget* target, unsigned part, int message) {
        return REFERENCE_SUCCEEDED;
    }

    int AssignController(Animatable* controller, int sub) override;

    ReferenceTarget* AsTarget() const { return asTarget_; }  // null for a plain maker
    bool Holds(ReferenceTarget* target);                     // whether one of its references is the target

  protected:
    ReferenceTarget* asTarget_ = nullptr;

  private:
    friend class ReferenceTarget;
    friend class WeakReference;

    bool IsRegistered(ReferenceTarget* target) const;
    void Register(ReferenceTarget* target);
    void Unregister(ReferenceTarget* target);
    void Store(int i, ReferenceTarget* target);
    void ForgetDropped();

    std::vector<ReferenceTarget*> targets_;  // each once, as registered with the target
    std::shared_ptr<ReferenceMaker*> life_;  // made for the first weak reference
};

class ReferenceTarget : public ReferenceMaker {
  public:
    ReferenceTarget() { asTarget_ = this; }
    ~ReferenceTarget() override;

    unsigned SuperClassID() override;
    void GetClassName(CStr& name) override { name = "ReferenceTarget"; }

    // Tells each direct dependent once; one that answers 1 passes the message on to its own dependents.
    // Callers give all time, every class and no subject. Returns 1, or the first other answer.
    virtual int NotifyDependents(Interval changed, unsigned part, int message, unsigned classes = 0xFFFFFFF0,
                                 bool propagate = true, ReferenceTarget* about = nullptr);

    // This object first, then its dependents upward, each once, in stable order. 1 = stopped by the
    // procedure.
    int DoEnumDependents(DependentEnumProc* walk);

    bool DependsOn(ReferenceMaker* maker);  // through references of targets and through links of nodes
    const std::vector<ReferenceMaker*>& Dependents() const { return dependents_; }

    // Deletes the object: message 32 to every dependent while it is whole, each reference that still holds it
    // set to null, then the object itself, as soon as no call into the plug-in is running. While the hold is
    // holding, undo brings the references back, and the object lives on in the undo step.
    void DeleteTarget();
    void LeaveReferences();  // the same without the last step

    // Undo records keep what they may bring back. The last one to let go of what nobody keeps deletes it.
    void KeepForUndo() { ++undoRecords_; }
    void ReleaseFromUndo();

    // Nodes answer for the scene tree: linked below another node, and in a scene, which keeps them.
    virtual ReferenceTarget* LinkedBelow() { return nullptr; }
    virtual bool InScene() { return false; }
    void MarkKept() { wasKept_ = true; }  // by the scene, when a node enters it

    // An independent copy, owned by the caller until it is referenced; null when there is none.
    virtual ReferenceTarget* Clone(RemapDir& remap) { return nullptr; }

  protected:
    // The base's share of a copy and the last act of every Clone.
    void BaseClone(ReferenceTarget* from, ReferenceTarget* to, RemapDir& remap);

  private:
    friend class ReferenceMaker;
    friend class PluginCall;

    bool IsUnkept();
    void DeleteWhenUnkept();
    void TellDeleted();

    std::vector<ReferenceMaker*> dependents_;  // each once, in the order of their first reference
    unsigned changes_ = 0;                     // of that list
    int keepers_ = 0;                          // dependents that are targets
    int undoRecords_ = 0;
    bool wasKept_ = false;  // false: still its maker's own
    bool waiting_ = false;  // for its deletion
    bool dying_ = false;
};

// A plain maker that watches one target without keeping it: what a node monitor and a node entry of a
// parameter block need.
class TargetWatcher : public ReferenceMaker {
  public:
    ~TargetWatcher() override { DeleteAllRefsFromMe(); }

    void Watch(ReferenceTarget* target) { ReplaceReference(0, target); }
    ReferenceTarget* Watched() const { return target_; }

    int NumRefs() override { return 1; }
    ReferenceTarget* GetReference(int i) override { return i == 0 ? target_ : nullptr; }
    void SetReference(int i, ReferenceTarget* target) override;
    int NotifyRefChanged(Interval changed, ReferenceTarget* target, unsigned part, int message) override;

  protected:
    virtual void TargetSet() {}      // also by undo
    virtual void TargetDeleted() {}  // the pointer is null already

  private:
    ReferenceTarget* target_ = nullptr;
};
