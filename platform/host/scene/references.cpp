/*
 * Keeps two lists in step: the targets each maker is registered with, and the dependents each
 * target must tell. A change of reference goes through the maker's own SetReference, after which
 * the maker is asked what it really holds and the registrations follow that. Messages climb from a
 * target through its dependents. A target that loses its last keeper is put on a waiting list,
 * which is worked off when the outermost PluginCall ends, so functions that drop references open
 * such a call first. Undo records count as a further hold on both the old and the new target.
 */
#include "platform/host/scene/references.h"

#include <algorithm>
#include <unordered_set>

#include "platform/host/core/class_desc.h"
#include "platform/host/edit/hold.h"
#include "platform/host/files/scene_file.h"
#include "platform/host/scene/cloning.h"

namespace {

int runningCalls = 0;

// Targets that lost their last keeper. An entry becomes null when the object is destroyed otherwise.
std::vector<ReferenceTarget*>& WaitingTargets() {
    static auto* waiting =
        new std::vector<ReferenceTarget*>;  // the plug-in's last objects go after static ones
    return *waiting;
}

ReferenceTarget* TargetOf(const WeakReference& reference) {
    ReferenceMaker* object = reference.Get();
    return object ? object->AsTarget() : nullptr;
}

// One changed reference. It keeps both targets alive without referring to them.
class ReferenceRecord : public RestoreObj {
  public:
    // Either target may be null. The count taken here stops deletion for want of a keeper, while
    // the weak references cover an object that is destroyed directly: the record then restores
    // null.
    ReferenceRecord(ReferenceMaker* maker, int i, ReferenceTarget* before, ReferenceTarget* after)
        : maker_(maker), i_(i), before_(before), after_(after) {
        if (before) before->KeepForUndo();
        if (after) after->KeepForUndo();
    }
    ~ReferenceRecord() override {
        // With this call open, both targets are released before either can be deleted.
        PluginCall call;
        if (ReferenceTarget* target = TargetOf(before_)) target->ReleaseFromUndo();
        if (ReferenceTarget* target = TargetOf(after_)) target->ReleaseFromUndo();
    }
    void Restore(int isUndo) override { Set(before_); }
    void Redo() override { Set(after_); }

  private:
    void Set(const WeakReference& target) {
        if (ReferenceMaker* maker = maker_.Get()) maker->RestoreReference(i_, TargetOf(target));
    }

    WeakReference maker_;
    int i_;
    WeakReference before_, after_;
};

// Undo or redo has put another controller into a track. Dependents hear when the reference is back in place:
// one such record lies before that of the reference, for undo, and one behind it, for redo.
class AssignedRecord : public RestoreObj {
  public:
    AssignedRecord(ReferenceTarget* owner, bool isBehind) : owner(owner), isBehind(isBehind) {}
    void Restore(int) override {
        if (!isBehind) Tell();
    }
    void Redo() override {
        if (isBehind) Tell();
    }

  private:
    void Tell() {
        if (ReferenceTarget* target = TargetOf(owner))
            target->NotifyDependents(Interval::AllTime(), PART_ALL, MESSAGE_CHANGED);
    }

    WeakReference owner;
    const bool isBehind;
};

}  // namespace

PluginCall::PluginCall() {
    ++runningCalls;
}

PluginCall::~PluginCall() {
    // The count stays at 1 during the loop, so calls opened by a deletion are nested ones and do
    // not start a second sweep. What they add is reached by this loop, which reads the size anew
    // and goes by index because the vector may grow.
    if (runningCalls == 1) {
        // Each deletion may drop the last references to further targets, which then join the list.
        std::vector<ReferenceTarget*>& waiting = WaitingTargets();
        for (size_t i = 0; i < waiting.size(); ++i) {
            ReferenceTarget* target = waiting[i];
            if (!target) continue;
            // Cleared first, so that the destructor need not search the list for an entry that is
            // already being handled.
            target->waiting_ = false;
            waiting[i] = nullptr;
            // The target may have found a new keeper or an undo record since it joined the list.
            if (!target->IsUnkept()) continue;
            target->TellDeleted();  // those who only watched it
            if (target->IsUnkept()) target->DeleteThis();
        }
        waiting.clear();
    }
    --runningCalls;
}

WeakReference::WeakReference(ReferenceMaker* object) {
    if (!object) return;
    // All weak references to one object share this cell; the maker's destructor writes null into
    // it, and so reaches them all at once.
    if (!object->life_) object->life_ = std::make_shared<ReferenceMaker*>(object);
    life_ = object->life_;
}

// --- ReferenceMaker

ReferenceMaker::~ReferenceMaker() {
    // The derived parts are gone here, so the loop works from the registered targets and does not
    // ask GetReference.
    PluginCall call;
    while (!targets_.empty()) Unregister(targets_.back());
    if (life_) *life_ = nullptr;
}

unsigned ReferenceMaker::SuperClassID() {
    return SUPER_CLASS_REFERENCE_MAKER;
}

// A null argument matches an empty slot, so callers test for null first.
bool ReferenceMaker::Holds(ReferenceTarget* target) {
    for (int i = 0, n = NumRefs(); i < n; ++i) {
        if (GetReference(i) == target) return true;
    }
    return false;
}

// Both sides know of each other: look in the shorter list.
bool ReferenceMaker::IsRegistered(ReferenceTarget* target) const {
    if (targets_.size() < target->dependents_.size()) {
        return std::find(targets_.begin(), targets_.end(), target) != targets_.end();
    }
    return std::find(target->dependents_.begin(), target->dependents_.end(), this) !=
           target->dependents_.end();
}

// A maker counts once, however many of its slots hold the target. The change counter tells a
// running NotifyDependents that its copy of the list may be out of date.
void ReferenceMaker::Register(ReferenceTarget* target) {
    if (IsRegistered(target)) return;
    targets_.push_back(target);
    target->dependents_.push_back(this);
    ++target->changes_;
    if (asTarget_) {
        ++target->keepers_;
        target->wasKept_ = true;
    }
}

void ReferenceMaker::Unregister(ReferenceTarget* target) {
    if (!IsRegistered(target)) return;
    // Tables are mostly emptied from their end.
    targets_.erase(std::next(std::find(targets_.rbegin(), targets_.rend(), target)).base());
    auto& dependents = target->dependents_;
    dependents.erase(std::find(dependents.begin(), dependents.end(), this));
    ++target->changes_;
    // The caller must have a PluginCall open. Otherwise the one inside DeleteWhenUnkept would be
    // the outermost and could delete the target before the next lines read it.
    if (asTarget_ && --target->keepers_ == 0) target->DeleteWhenUnkept();
    if (!dependents.empty() && !target->dying_ && !SceneIsLoading()) {
        target->NotifyDependents(Interval::AllTime(), PART_NONE, MESSAGE_DEPENDENT_GONE, 0xFFFFFFF0, false);
    }
}

// Lets the maker store the target, then looks what it refers to now.
void ReferenceMaker::Store(int i, ReferenceTarget* target) {
    // The old target is read before the maker overwrites it, and unregistered only if no other
    // slot holds it. If slots 0 and 1 both hold A and slot 0 gets B, A stays registered because of
    // slot 1. A target the maker refused is not registered.
    ReferenceTarget* old = GetReference(i);
    SetReference(i, target);
    if (target && (GetReference(i) == target || Holds(target))) Register(target);
    if (old && old != target && !Holds(old)) Unregister(old);
}

void ReferenceMaker::ForgetDropped() {
    std::unordered_set<ReferenceTarget*> held;
    for (int i = 0, n = NumRefs(); i < n; ++i) held.insert(GetReference(i));
    // Collected first, because Unregister changes the list being walked. It also sends messages
    // whose handlers may drop more, hence the second look before each removal.
    std::vector<ReferenceTarget*> dropped;
    for (ReferenceTarget* target : targets_) {
        if (!held.count(target)) dropped.push_back(target);
    }
    for (ReferenceTarget* target : dropped) {
        if (std::find(targets_.begin(), targets_.end(), target) != targets_.end()) Unregister(target);
    }
}

int ReferenceMaker::ReplaceReference(int i, ReferenceTarget* target, int deleteOld) {
    if (i < 0) return 0;
    PluginCall call;
    int count = NumRefs();
    ReferenceTarget* old = GetReference(i);
    if (!target && i >= count) return 1;
    // A loop of targets would keep itself alive and send messages round in circles. A plain maker
    // cannot close one, so the walk is spared.
    if (target && (target->dying_ || (asTarget_ && target->DependsOn(this)))) return 0;

    Store(i, target);
    if (old == target) {
        // The maker has changed its table by hand and now wants that to be known.
        ForgetDropped();
        return 1;
    }

    // A maker may append what is put beyond its end: undo must find it where it really is.
    if (target && GetReference(i) != target && i >= count) {
        // Counting down leaves the lowest match in i. With three references and a call for number
        // 7, a maker that appends stores the target at 3, and the undo record then names 3.
        for (int k = NumRefs() - 1; k >= count; --k) {
            if (GetReference(k) == target) i = k;
        }
    }
    ReferenceTarget* now = GetReference(i);
    // Store may already have put the old target on the waiting list. The record still saves it,
    // since the list is not worked off before this call ends.
    if (theHold.Holding() && now != old) theHold.Put(new ReferenceRecord(this, i, old, now));
    // Without the mark the old target no longer counts as unkept, so the sweep passes over it even
    // if it is waiting.
    if (old && !deleteOld && old->keepers_ == 0) old->wasKept_ = false;  // the caller's own again
    return !target || now == target || Holds(target);
}

void ReferenceMaker::DeleteAllRefsFromMe() {
    PluginCall call;
    // Goes from the end, so a maker that shortens its table does not shift slots still to be
    // visited. Store is used directly, which leaves no undo records.
    for (int i = NumRefs() - 1; i >= 0; --i) {
        if (GetReference(i)) Store(i, nullptr);
    }
    while (!targets_.empty()) Unregister(targets_.back());
}

void ReferenceMaker::RestoreReference(int i, ReferenceTarget* target) {
    if (i < 0) return;
    PluginCall call;
    Store(i, target);
}

int ReferenceMaker::AssignController(Animatable* controller, int sub) {
    int i = SubAnimReference(sub);
    auto* target = dynamic_cast<ReferenceTarget*>(controller);
    if (i < 0 || (controller && !target)) return 0;
    PluginCall call;
    // Whether the controller differs is worked out here, once, before the replacement; afterwards
    // the slot would already hold the new one.
    const auto record = [&, isOther = GetReference(i) != target](bool isBehind) {
        if (asTarget_ && isOther && theHold.Holding()) theHold.Put(new AssignedRecord(asTarget_, isBehind));
    };
    record(false);
    if (!ReplaceReference(i, target)) return 0;
    record(true);
    if (asTarget_) {
        asTarget_->NotifyDependents(Interval::AllTime(), PART_ALL, MESSAGE_SUB_ANIMS_CHANGED);
        asTarget_->NotifyDependents(Interval::AllTime(), PART_ALL, MESSAGE_CHANGED);
    }
    return 1;
}

// --- ReferenceTarget

ReferenceTarget::~ReferenceTarget() {
    PluginCall call;
    // Stays set for the rest of the destruction, so nobody can take a new reference through
    // ReplaceReference and the object cannot join the waiting list again.
    dying_ = true;
    TellDeleted();  // whoever deleted the object directly has told nobody
    if (waiting_)
        std::replace(WaitingTargets().begin(), WaitingTargets().end(), this, (ReferenceTarget*)nullptr);
}

unsigned ReferenceTarget::SuperClassID() {
    return SUPER_CLASS_REFERENCE_TARGET;
}

// An answer other than 1 ends the climb above that dependent, but its neighbours are still told.
// Nothing merges paths: if B and C refer to A, and D refers to both, D hears one change of A
// twice.
int ReferenceTarget::NotifyDependents(Interval changed, unsigned part, int message, unsigned classes,
                                      bool propagate, ReferenceTarget* about) {
    if (dependents_.empty()) return REFERENCE_SUCCEEDED;
    PluginCall call;

    // Handlers may add, remove and delete: go through a copy, and skip those that are gone.
    constexpr size_t FEW = 16;
    ReferenceMaker* few[FEW];
    std::vector<ReferenceMaker*> many;
    size_t count = dependents_.size();
    ReferenceMaker** told = few;
    if (count > FEW) {
        many = dependents_;
        told = many.data();
    } else {
        std::copy(dependents_.begin(), dependents_.end(), few);
    }
    // As long as this number stands, the copy is accurate and the search through the list can be
    // skipped.
    unsigned changes = changes_;
    WeakReference self(this);

    int answer = REFERENCE_SUCCEEDED;
    // A handler may destroy this very object; the weak reference is tested before any member is
    // read again.
    for (size_t i = 0; i < count && self.Get(); ++i) {
        ReferenceMaker* maker = told[i];
        if (changes != changes_ &&
            std::find(dependents_.begin(), dependents_.end(), maker) == dependents_.end()) {
            continue;
        }
        // Left empty when the message is not to climb further, which also makes the test below
        // fail for plain makers.
        WeakReference life(maker->asTarget_ && propagate ? maker : nullptr);
        int result = maker->NotifyRefChanged(changed, this, part, message);
        if (result == REFERENCE_SUCCEEDED && life.Get()) {
            result =
                life.Get()->asTarget_->NotifyDependents(changed, part, message, classes, propagate, about);
        }
        if (answer == REFERENCE_SUCCEEDED) answer = result;
    }
    return answer;
}

// Goes depth first with a stack of its own. The stack holds bare pointers, so the procedure must
// not destroy objects that are still to be visited.
int ReferenceTarget::DoEnumDependents(DependentEnumProc* walk) {
    std::unordered_set<ReferenceMaker*> visited;
    std::vector<ReferenceMaker*> open{this};
    while (!open.empty()) {
        ReferenceMaker* maker = open.back();
        open.pop_back();
        if (!visited.insert(maker).second) continue;
        int answer = walk->proc(maker);
        if (answer == DependentEnumProc::STOP) return 1;
        if (answer == DependentEnumProc::SKIP || !maker->asTarget_) continue;
        const auto& above = maker->asTarget_->dependents_;
        // Pushed in reverse, so that the first dependent is taken off first.
        open.insert(open.end(), above.rbegin(), above.rend());
    }
    return 0;
}

bool ReferenceTarget::DependsOn(ReferenceMaker* maker) {
    if (maker == this) return true;
    ReferenceTarget* below = maker->asTarget_;
    if (!below) return false;  // nothing depends on a plain maker
    // New objects have no dependents yet; only nodes can have others linked below them.
    if (below->dependents_.empty() && below->SuperClassID() != SUPER_CLASS_NODE) return false;

    // Searches downward from this object for the maker, through references and node links; the
    // visited set keeps shared targets from being searched twice.
    std::unordered_set<ReferenceTarget*> visited;
    std::vector<ReferenceTarget*> open{this};
    while (!open.empty()) {
        ReferenceTarget* target = open.back();
        open.pop_back();
        if (target == below) return true;
        if (!visited.insert(target).second) continue;
        open.insert(open.end(), target->targets_.begin(), target->targets_.end());
        if (ReferenceTarget* node = target->LinkedBelow()) open.push_back(node);
    }
    return false;
}

// An object that nobody has kept yet fails the first test, which is what lets a new one exist
// without references.
bool ReferenceTarget::IsUnkept() {
    return wasKept_ && keepers_ == 0 && undoRecords_ == 0 && !dying_ && !InScene();
}

// With no other call running, the object may be deleted before this returns, so callers must not
// touch it afterwards unless they hold a PluginCall.
void ReferenceTarget::DeleteWhenUnkept() {
    if (waiting_ || !IsUnkept()) return;
    PluginCall call;
    waiting_ = true;
    WaitingTargets().push_back(this);
}

void ReferenceTarget::ReleaseFromUndo() {
    if (--undoRecords_ == 0) DeleteWhenUnkept();
}

void ReferenceTarget::TellDeleted() {
    PluginCall call;
    bool wasDying = dying_;
    // Set while the dependents let go, so that losing the last keeper does not queue the object
    // and no "dependent gone" messages are sent. The former value is put back at the end, since
    // the object may live on in an undo step.
    dying_ = true;
    NotifyDependents(Interval::AllTime(), PART_ALL, MESSAGE_TARGET_DELETED, 0xFFFFFFF0, false);
    while (!dependents_.empty()) {
        ReferenceMaker* maker = dependents_.front();
        for (int i = maker->NumRefs() - 1; i >= 0; --i) {
            // Bypasses ReplaceReference and so writes no undo record; LeaveReferences has to write
            // them beforehand.
            if (maker->GetReference(i) == this) maker->SetReference(i, nullptr);
        }
        maker->Unregister(this);
    }
    dying_ = wasDying;
}

void ReferenceTarget::LeaveReferences() {
    PluginCall call;
    // Must come before TellDeleted, which empties the slots that are recorded here.
    if (theHold.Holding()) {
        for (ReferenceMaker* maker : dependents_) {
            for (int i = maker->NumRefs() - 1; i >= 0; --i) {
                if (maker->GetReference(i) == this) theHold.Put(new ReferenceRecord(maker, i, this, nullptr));
            }
        }
    }
    TellDeleted();
}

void ReferenceTarget::DeleteTarget() {
    PluginCall call;
    LeaveReferences();
    // An object that was never referenced would otherwise fail IsUnkept and stay. If undo records
    // hold it, the last of them to go queues it instead.
    wasKept_ = true;  // whoever owned the object gives it up
    DeleteWhenUnkept();
}

void ReferenceTarget::BaseClone(ReferenceTarget* from, ReferenceTarget* to, RemapDir& remap) {
    if (from && to) remap.AddClone(from, to);
}

// --- TargetWatcher

void TargetWatcher::SetReference(int i, ReferenceTarget* target) {
    if (i != 0) return;
    target_ = target;
    if (target) TargetSet();
}

int TargetWatcher::NotifyRefChanged(Interval changed, ReferenceTarget* target, unsigned part, int message) {
    if (message == MESSAGE_TARGET_DELETED && target == target_) {
        // Cleared before the hook runs, so TellDeleted finds no slot left to empty and the hook
        // sees a null pointer.
        target_ = nullptr;
        TargetDeleted();
    }
    return REFERENCE_SUCCEEDED;
}
