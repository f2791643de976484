/*
 * Combines an ordered list of controllers into one value: positions are summed, rotations and
 * scales multiplied, while a write goes to the active entry alone. Entries are references, so
 * slots are filled and emptied through SetReference, which may grow or shrink the list. Deleting
 * an entry, undo and redo build the wanted list first and hand it to SetEntries, which moves the
 * references over and then notifies dependents. While a hold is open, an UndoRecord must be put
 * before the change, because it reads the old state from the list itself.
 */
#include "platform/host/controllers/list_controller.h"

#include <algorithm>
#include <vector>

#include "platform/host/base/matrix3.h"
#include "platform/host/controllers/composite_control.h"
#include "platform/host/controllers/keyed_track.h"
#include "platform/host/core/class_desc.h"
#include "platform/host/edit/hold.h"
#include "platform/host/files/scene_stream.h"
#include "platform/host/scene/cloning.h"

namespace {

constexpr uint16_t ACTIVE_CHUNK = 1;

// Shared by all lists. It also moves when an entry is cleared or set to the same controller, so a
// new number means only that something may have changed.
unsigned entryChanges = 0;

class ListControl : public CompositeControl, public IListControl {
  public:
    ListControl(const char* name, unsigned superClass, Class_ID id)
        : name_(name), superClass_(superClass), id_(id) {}
    // Has to happen in this destructor: in a base class's, virtual calls would no longer reach the
    // overrides here and entries_ would be gone.
    ~ListControl() override { DeleteAllRefsFromMe(); }

    // Value: sums and products of the entries, in order.
    void GetValue(int t, void* value, Interval& valid, int method) override;
    // With an empty list, or an emptied place at the active number, the value is dropped without a
    // sign.
    void SetValue(int t, void* value, int commit, int method) override {
        if (Control* entry = Entry(Active())) entry->SetValue(t, value, commit, method);
    }

    unsigned SuperClassID() override { return superClass_; }
    Class_ID ClassID() override { return id_; }
    void GetClassName(CStr& name) override { name = name_; }
    // The cast matters: IListControl is the second base, so its address can differ from this, and
    // the caller gets a bare void*.
    void* GetInterface(Interface_ID id) override {
        return id == INTERFACE_ID ? static_cast<IListControl*>(this) : Control::GetInterface(id);
    }
    using Control::GetInterface;

    // References are the entries alone. The last one goes away when it is emptied; in the middle the others
    // keep their numbers.
    int NumRefs() override { return Count(); }
    ReferenceTarget* GetReference(int i) override { return Entry(i); }
    void SetReference(int i, ReferenceTarget* target) override;

    // The entries, a reserved slot and the free one.
    int NumSubs() override { return Count() + 2; }
    Animatable* SubAnim(int i) override { return Entry(i); }
    CStr SubAnimName(int i) override {
        CStr name;
        if (Control* entry = Entry(i)) entry->GetClassName(name);
        return name;
    }
    // Both slots past the entries lead to reference Count(), where SetReference appends. With 3
    // entries, subs 3 and 4 both give 3.
    int SubAnimReference(int sub) override { return std::min(sub, Count()); }

    void BeginEditParams(IObjParam* ip, unsigned flags, Animatable* previous) override;
    void EndEditParams(IObjParam* ip, unsigned flags, Animatable* next) override;

    ReferenceTarget* Clone(RemapDir& remap) override;
    IOResult Save(ISave* save) override;
    IOResult Load(ILoad* load) override;

    int Count() override { return static_cast<int>(entries_.size()); }
    // Limits the stored number only for the reader: active_ 5 with 3 entries reads as 2, and
    // counts as 5 again once the list is long enough. An empty list gives -1.
    int Active() override { return std::min(active_, Count() - 1); }
    void SetActive(int i) override;
    void DeleteEntry(int i) override;
    Control* Owner() override { return this; }

  private:
    class UndoRecord;

    Control* Entry(int i) { return i >= 0 && i < Count() ? entries_[i] : nullptr; }
    void SetEntries(const std::vector<Control*>& entries, int active);

    const char* name_;
    unsigned superClass_;
    Class_ID id_;
    std::vector<Control*> entries_;
    int active_ = 0;  // may lie beyond the end, while a scene loads for one
};

// The list before and after an edit. It keeps all entries alive.
class ListControl::UndoRecord : public RestoreObj {
  public:
    // Takes the state before from the list as it stands, so build it ahead of the edit.
    UndoRecord(ListControl* list, std::vector<Control*> entries, int active)
        : list_(list), before_{KeepAll(list->entries_), list->active_}, after_{KeepAll(entries), active} {}
    ~UndoRecord() override {
        PluginCall call;
        for (const State& state : {before_, after_}) {
            for (const WeakReference& entry : state.entries) {
                // One release for each KeepForUndo: an entry found in both states was kept twice
                // and is released twice.
                if (ReferenceMaker* maker = entry.Get()) maker->AsTarget()->ReleaseFromUndo();
            }
        }
    }
    void Restore(int) override { Put(before_); }
    void Redo() override { Put(after_); }

  private:
    struct State {
        std::vector<WeakReference> entries;
        int active;
    };
    static std::vector<WeakReference> KeepAll(const std::vector<Control*>& entries) {
        std::vector<WeakReference> kept;
        for (Control* entry : entries) {
            if (entry) entry->KeepForUndo();
            // Null places are stored too, so that the entries keep their numbers when the state is
            // put back.
            kept.emplace_back(entry);
        }
        return kept;
    }
    void Put(const State& state) {
        auto* list = static_cast<ListControl*>(list_.Get());
        if (!list) return;
        std::vector<Control*> entries;
        for (const WeakReference& entry : state.entries)
            entries.push_back(static_cast<Control*>(entry.Get()));
        list->SetEntries(entries, state.active);
    }

    WeakReference list_;
    State before_, after_;
};

// --- Value

void ListControl::GetValue(int t, void* value, Interval& valid, int method) {
    if (!value) return;
    // Here value is a matrix that each entry puts itself in front of. Going from last to first,
    // entries A, B turn place into B x place and then A x B x place, the same order as the
    // absolute product below.
    if (method == METHOD_RELATIVE) {
        // place = first x ... x last x place
        for (auto entry = entries_.rbegin(); entry != entries_.rend(); ++entry) {
            if (*entry) (*entry)->GetValue(t, value, valid, method);
        }
        return;
    }
    if (superClass_ == SUPER_CLASS_POSITION) {
        Point3 sum;
        for (Control* entry : entries_) {
            // Fresh for each entry, so that an emptied place doesn't repeat the value of the one
            // before it.
            Point3 own;
            if (entry) entry->GetValue(t, &own, valid, method);
            sum += own;
        }
        *static_cast<Point3*>(value) = sum;
    } else if (superClass_ == SUPER_CLASS_ROTATION) {
        Quat product;
        for (Control* entry : entries_) {
            Quat own;
            if (entry) entry->GetValue(t, &own, valid, method);
            product = product * own;
        }
        *static_cast<Quat*>(value) = product;
    } else {
        ScaleValue product;
        for (Control* entry : entries_) {
            ScaleValue own;
            if (entry) entry->GetValue(t, &own, valid, method);
            product = Combined(product, own);
        }
        *static_cast<ScaleValue*>(value) = product;
    }
}

// --- Entries

void ListControl::SetReference(int i, ReferenceTarget* target) {
    auto* entry = dynamic_cast<Control*>(target);
    // A null target is a removal and passes. A target that isn't a controller, or doesn't serve as
    // this list's kind, is refused before anything changes.
    if (i < 0 || (target && (!entry || !ServesAs(entry, superClass_)))) return;
    ++entryChanges;
    if (i < Count()) {
        entries_[i] = entry;
        // From A, B, C, clearing C leaves A, B, but clearing B leaves A, null, C.
        if (!entry && i == Count() - 1) entries_.pop_back();
    } else if (entry) {
        // The number asked for doesn't count here: reference 7 of a list with two entries becomes
        // number 2.
        entries_.push_back(entry);
    }
}

void ListControl::SetEntries(const std::vector<Control*>& entries, int active) {
    PluginCall call;
    int count = static_cast<int>(entries.size());
    // Backwards, so that the cleared slot is the last one and SetReference pops it. Forwards,
    // cutting A, B, C down to one would leave A, null.
    for (int i = Count() - 1; i >= count; --i) RestoreReference(i, nullptr);
    ++entryChanges;
    // When the list grows, the slots must exist first, or SetReference would append instead of
    // filling place i. Going from A, C back to A, B, C starts with A, C, null; then slot 2 gets C
    // and slot 1 gets B.
    entries_.resize(count);  // emptied places in the middle count too
    for (int i = count - 1; i >= 0; --i) {
        if (entries[i] != entries_[i]) RestoreReference(i, entries[i]);
    }
    while (!entries_.empty() && !entries_.back()) entries_.pop_back();
    active_ = active;
    // Sent last, so that dependents who read the list in answer find the entries and the active
    // number in their final state.
    NotifyDependents(Interval::AllTime(), PART_ALL, MESSAGE_SUB_ANIMS_CHANGED);
    NotifyDependents(Interval::AllTime(), PART_ALL, MESSAGE_CHANGED);
}

void ListControl::DeleteEntry(int i) {
    if (i < 0 || i >= Count()) return;
    std::vector<Control*> left = entries_;
    left.erase(left.begin() + i);
    int active = Active();
    // Keeps the same entry active when one before it goes: in A, B, C with C active, deleting A
    // turns 2 into 1. Deleting the active entry leaves the number, so the next one takes over, or
    // the new last one through Active().
    if (i < active) --active;
    if (theHold.Holding()) theHold.Put(new UndoRecord(this, left, active));
    SetEntries(left, active);
}

void ListControl::SetActive(int i) {
    if (i < 0 || i >= Count() || i == active_) return;
    // Both states hold the same entries; only the number differs.
    if (theHold.Holding()) theHold.Put(new UndoRecord(this, entries_, i));
    active_ = i;
}

void ListControl::BeginEditParams(IObjParam* ip, unsigned flags, Animatable* previous) {
    // Walks a copy, since an entry may change the list during the call and that would invalidate
    // the iterators.
    for (Control* entry : std::vector<Control*>(entries_)) {
        if (entry) entry->BeginEditParams(ip, flags, previous);
    }
}

void ListControl::EndEditParams(IObjParam* ip, unsigned flags, Animatable* next) {
    for (Control* entry : std::vector<Control*>(entries_)) {
        if (entry) entry->EndEditParams(ip, flags, next);
    }
}

// --- Copies and storage

ReferenceTarget* ListControl::Clone(RemapDir& remap) {
    auto* clone = new ListControl(name_, superClass_, id_);
    for (Control* entry : entries_) {
        // The clone's Count() is one past its end, so each copy is appended.
        if (ReferenceTarget* copy = remap.CloneRef(entry)) clone->ReplaceReference(clone->Count(), copy);
    }
    clone->active_ = active_;
    BaseClone(this, clone, remap);
    return clone;
}

IOResult ListControl::Save(ISave* save) {
    save->StartChunk(ACTIVE_CHUNK);
    // Writes the limited number, -1 for an empty list, which Load turns into 0.
    save->Write<int32_t>(Active());
    save->FinishChunk();
    return IO_OK;
}

IOResult ListControl::Load(ILoad* load) {
    IOResult result;
    while ((result = load->NextChunk()) == IO_OK) {
        int32_t active = 0;
        // Not checked against Count(), because the entries may arrive later; Active() does that on
        // each read.
        if (load->ChunkId() == ACTIVE_CHUNK && load->Read(active) == IO_OK) active_ = std::max(active, 0);
        load->LeaveChunk();
    }
    // Running out of chunks is the normal end; other results are errors and go to the caller.
    return result == IO_END ? IO_OK : result;
}

HostClassDesc positionList(
    "Position List", SUPER_CLASS_POSITION, POSITION_LIST_CLASS_ID,
    []() -> ReferenceTarget* { return CreatePositionList(); }, true);
HostClassDesc rotationList(
    "Rotation List", SUPER_CLASS_ROTATION, ROTATION_LIST_CLASS_ID,
    []() -> ReferenceTarget* { return CreateRotationList(); }, true);
HostClassDesc scaleList(
    "Scale List", SUPER_CLASS_SCALE, SCALE_LIST_CLASS_ID,
    []() -> ReferenceTarget* { return CreateScaleList(); }, true);

}  // namespace

unsigned CountListEntryChanges() {
    return entryChanges;
}

// A new list is empty: Active() is -1 and SetValue has no effect until an entry is assigned.
Control* CreatePositionList() {
    return new ListControl("Position List", SUPER_CLASS_POSITION, POSITION_LIST_CLASS_ID);
}
Control* CreateRotationList() {
    return new ListControl("Rotation List", SUPER_CLASS_ROTATION, ROTATION_LIST_CLASS_ID);
}
Control* CreateScaleList() {
    return new ListControl("Scale List", SUPER_CLASS_SCALE, SCALE_LIST_CLASS_ID);
}
