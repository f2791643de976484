/*
 * Keeps an owner's typed parameters by id, as a ParamBlockDesc2 lays them out, with undo, change
 * messages, cloning and storage. The values run parallel to the description's parameters, so one
 * index serves both. Entries for targets hold a number into the shared list of references, while
 * entries for nodes hold a watcher, which is no reference. Setters check the id and type, record
 * the old state, change it and then call Changed, which informs the accessor and the dependents.
 * After a Load, WatchLoadedNodes must run once the nodes have been patched in.
 */
#include "platform/host/scene/param_block.h"

#include <algorithm>
#include <cmath>

#include "platform/host/edit/hold.h"
#include "platform/host/files/scene_file.h"
#include "platform/host/files/scene_stream.h"
#include "platform/host/scene/cloning.h"
#include "platform/host/scene/node.h"
#include "platform/windows/runtime.h"

namespace {

std::vector<ParamBlockDesc2*>& Descriptions() {
    // Made at first use, so a description that is a static object can register whatever the order
    // of initialisation, and never deleted, so its destructor still finds the list.
    static auto* descriptions = new std::vector<ParamBlockDesc2*>;  // outlives every plug-in
    return *descriptions;
}

bool IsTable(ParamType type) {
    return type == ParamType::NodeTable || type == ParamType::TargetTable;
}

// These types keep their nodes in NodeEntry watchers; the ones in HoldsTargets keep numbers into
// the reference list. No type is in both groups.
bool HoldsNodes(ParamType type) {
    return type == ParamType::Node || type == ParamType::NodeTable;
}

bool HoldsTargets(ParamType type) {
    return type == ParamType::Target || type == ParamType::TargetTable;
}

// These types share the integer field of a parameter and differ only in their meaning to the
// owner.
bool IsNumber(ParamType type) {
    return type == ParamType::Int || type == ParamType::OnOff || type == ParamType::Time ||
           type == ParamType::Radio;
}

bool IsText(ParamType type) {
    return type == ParamType::Text || type == ParamType::FileName;
}

template <class T>
T InRange(const ParamDef& parameter, T value) {
    // A minimum that is not below the maximum means no limits. With limits 0 and 100, a value of
    // 150 becomes 100; the comparison is in double, which holds every int exactly.
    if (parameter.minimum >= parameter.maximum) return value;
    return static_cast<T>(std::clamp<double>(value, parameter.minimum, parameter.maximum));
}

}  // namespace

ParamBlockDesc2::ParamBlockDesc2(int blockId, const char* name, int textId, ClassDesc* owner, unsigned flags,
                                 int reference, std::initializer_list<ParamDef> parameters)
    : blockId(blockId),
      name(name ? name : ""),
      textId(textId),
      owner(owner),
      flags(flags),
      reference(reference),
      parameters(parameters) {
    // The list keeps the address, so a description has to stay where it was built until its
    // destructor removes it.
    Descriptions().push_back(this);
}

ParamBlockDesc2::~ParamBlockDesc2() {
    std::erase(Descriptions(), this);
}

// The result also indexes the values of each block with this description. If an id occurs twice,
// the first one counts.
int ParamBlockDesc2::IndexOf(int id) const {
    for (size_t i = 0; i < parameters.size(); ++i) {
        if (parameters[i].id == id) return static_cast<int>(i);
    }
    return -1;
}

std::vector<ParamBlockDesc2*> ParamBlockDesc2::Of(const ClassDesc* owner) {
    std::vector<ParamBlockDesc2*> found;
    for (ParamBlockDesc2* description : Descriptions()) {
        if (description->Owner() == owner) found.push_back(description);
    }
    return found;
}

// Block ids need to be distinct only within one owner; among equal ones the description built
// first is found.
ParamBlockDesc2* ParamBlockDesc2::Find(const ClassDesc* owner, int blockId) {
    for (ParamBlockDesc2* description : Of(owner)) {
        if (description->BlockId() == blockId) return description;
    }
    return nullptr;
}

// A node entry watches its node, as a node monitor does.
class IParamBlock2::NodeEntry : public TargetWatcher {
  public:
    NodeEntry(IParamBlock2* block, int parameter) : block(block), parameter(parameter) {}

    // Between a load and WatchLoadedNodes nothing is watched yet, so the patched pointer answers.
    // The cast holds because WatchNode accepts only nodes.
    INode* Node() const { return Watched() ? static_cast<INode*>(Watched()) : loaded; }

    void WatchNode(INode* node) {
        SuspendedHold noRecord;  // the block makes its own
        // Silences TargetSet while the block itself sets the node, because SetEntry and
        // InsertEntries call Changed afterwards.
        own = true;
        Watch(node);
        own = false;
    }

    INode* loaded = nullptr;  // patched by a load, until the entry watches it
    // Weak, because an undo record shares the entry and can keep it alive after the block is gone.
    WeakReference block;
    // An index into the block's values, not a parameter id.
    int parameter;

  protected:
    void TargetSet() override {  // by undo: the node is back
        if (own) return;
        // The index -1 names no single entry, so Changed skips the accessor and only sends the
        // message.
        if (auto* holder = static_cast<IParamBlock2*>(block.Get())) holder->Changed(parameter, -1);
    }
    void TargetDeleted() override {
        if (auto* holder = static_cast<IParamBlock2*>(block.Get())) holder->EntryEmptied(parameter);
    }

  private:
    bool own = false;
};

// A parameter as it was. Undo and redo change places with the block.
class IParamBlock2::ChangeRecord : public RestoreObj {
  public:
    // Copies the whole parameter, with every entry of a table, so it must be made before the
    // change. Node entries are shared with the block, and target entries are copied as numbers
    // without the pointers behind them.
    ChangeRecord(IParamBlock2* block, int parameter)
        : block(block), parameter(parameter), other(block->values[parameter]) {}

    void Restore(int) override { Swap(); }
    void Redo() override { Swap(); }

  private:
    void Swap() {
        auto* changed = static_cast<IParamBlock2*>(block.Get());
        // The block may have been deleted since; then there is nothing to bring back.
        if (!changed) return;
        // One exchange serves both directions. If 5 was recorded and the block now has 8, undo
        // puts 5 into the block and keeps 8 here, and redo exchanges them again.
        std::swap(other, changed->values[parameter]);
        changed->lastChanged = changed->description->Parameters()[parameter].id;
        changed->NotifyDependents(Interval::AllTime(), PART_ALL, MESSAGE_CHANGED);
    }

    WeakReference block;
    int parameter;
    Parameter other;
};

IParamBlock2::IParamBlock2(ParamBlockDesc2* description) : description(description) {
    values.resize(description->Parameters().size());
    for (size_t i = 0; i < values.size(); ++i) {
        const ParamDef& parameter = description->Parameters()[i];
        // The default goes into both number fields, and the integer one loses the fraction: 2.7 is
        // kept as 2 and as 2.7. The type decides later which field is read.
        values[i].number = static_cast<int>(parameter.value);
        values[i].real = static_cast<float>(parameter.value);
        values[i].text = parameter.text ? parameter.text : "";
        bool table = IsTable(parameter.type);
        // Plain values have no entries at all; Index treats them as having exactly one place.
        if (!table && !HoldsNodes(parameter.type) && !HoldsTargets(parameter.type)) continue;
        // A single node or target has one entry, a table of variable size starts empty and a fixed
        // table gets its full size.
        int count = !table ? 1 : parameter.flags & ParamDef::VARIABLE_SIZE ? 0 : parameter.tableSize;
        for (int n = 0; n < count; ++n) {
            Entry entry;
            if (HoldsNodes(parameter.type)) {
                entry.node = std::make_shared<NodeEntry>(this, static_cast<int>(i));
            } else {
                // Numbers are given in order over all parameters: a single target followed by a
                // fixed table of three gets 0 and then 1 to 3. Node entries take none.
                entry.reference = static_cast<int>(targets.size());
                targets.push_back(nullptr);
            }
            values[i].entries.push_back(entry);
        }
    }
}

IParamBlock2::~IParamBlock2() {
    // Done here while the virtual calls still reach this class's GetReference and SetReference.
    DeleteAllRefsFromMe();
}

int IParamBlock2::BlockId() const {
    return description->BlockId();
}

// Checks an id and an entry index together and returns the parameter's index, or -1 if either is
// invalid. A plain value accepts only entry 0, a table of three accepts 0 to 2. The getters and
// setters start here, so a wrong id gives a neutral answer or no change.
int IParamBlock2::Index(int id, int i) const {
    int parameter = description->IndexOf(id);
    if (parameter < 0 || i < 0) return -1;
    const std::vector<Entry>& entries = values[parameter].entries;
    ParamType type = description->Parameters()[parameter].type;
    size_t count = HoldsNodes(type) || HoldsTargets(type) ? entries.size() : 1;
    return static_cast<size_t>(i) < count ? parameter : -1;
}

const IParamBlock2::Entry* IParamBlock2::FindEntry(int id, int i) const {
    int parameter = Index(id, i);
    // Plain values pass Index with entry 0 but have no entry to point to.
    if (parameter < 0 || values[parameter].entries.empty()) return nullptr;
    return &values[parameter].entries[i];
}

int IParamBlock2::Int(int id, int i) const {
    int parameter = Index(id, i);
    if (parameter < 0) return 0;
    ParamType type = description->Parameters()[parameter].type;
    if (IsNumber(type)) return values[parameter].number;
    // A float is cut towards zero, so 2.9 reads as 2. Texts, nodes and targets read as 0.
    return type == ParamType::Float ? static_cast<int>(values[parameter].real) : 0;
}

float IParamBlock2::Float(int id, int i) const {
    int parameter = Index(id, i);
    if (parameter < 0) return 0;
    ParamType type = description->Parameters()[parameter].type;
    if (type == ParamType::Float) return values[parameter].real;
    return IsNumber(type) ? static_cast<float>(values[parameter].number) : 0;
}

const char* IParamBlock2::Text(int id, int i) const {
    int parameter = Index(id, i);
    // The pointer belongs to the block and holds only until the text is next changed.
    return parameter < 0 ? "" : values[parameter].text.c_str();
}

INode* IParamBlock2::Node(int id, int i) const {
    const Entry* entry = FindEntry(id, i);
    return entry && entry->node ? entry->node->Node() : nullptr;
}

ReferenceTarget* IParamBlock2::Target(int id, int i) const {
    const Entry* entry = FindEntry(id, i);
    // Entries that watch a node have no reference number and give null here; ask Node for those.
    return entry && entry->reference >= 0 ? targets[entry->reference] : nullptr;
}

void IParamBlock2::Set(int id, int value, int i) {
    int parameter = Index(id, i);
    if (parameter < 0) return;
    const ParamDef& definition = description->Parameters()[parameter];
    // Handed over before anything is recorded, so the float version makes the only undo record and
    // applies the limits.
    if (definition.type == ParamType::Float) return Set(id, static_cast<float>(value), i);
    if (!IsNumber(definition.type)) return;
    // Comes after all checks and before the change: a refused value leaves no undo step, and the
    // record gets the old state.
    Record(parameter);
    values[parameter].number = InRange(definition, value);
    Changed(parameter, i);
}

void IParamBlock2::Set(int id, float value, int i) {
    int parameter = Index(id, i);
    // A NaN would pass through the clamp unchanged, because all comparisons with it are false, so
    // it is refused here.
    if (parameter < 0 || !std::isfinite(value)) return;
    const ParamDef& definition = description->Parameters()[parameter];
    if (definition.type != ParamType::Float) return;
    Record(parameter);
    values[parameter].real = InRange(definition, value);
    Changed(parameter, i);
}

void IParamBlock2::Set(int id, const char* value, int i) {
    int parameter = Index(id, i);
    if (parameter < 0 || !IsText(description->Parameters()[parameter].type)) return;
    std::string text = value ? value : "";  // may be the text that the block hands out
    Record(parameter);
    values[parameter].text = std::move(text);
    Changed(parameter, i);
}

void IParamBlock2::Set(int id, INode* value, int i) {
    SetEntry(id, i, value, nullptr);
}

void IParamBlock2::Set(int id, ReferenceTarget* value, int i) {
    SetEntry(id, i, nullptr, value);
}

// Both overloads end here, and the type of the parameter, not of the argument, decides how the
// entry is kept. At most one of the two pointers is set; if both are null the entry is emptied.
void IParamBlock2::SetEntry(int id, int i, INode* node, ReferenceTarget* target) {
    int parameter = Index(id, i);
    if (parameter < 0 || values[parameter].entries.empty()) return;
    ParamType type = description->Parameters()[parameter].type;
    if (HoldsTargets(type)) {
        // A node is a reference target too, so a target parameter can hold one by reference.
        if (node) target = node;
        Record(parameter);
        if (!ReplaceReference(values[parameter].entries[i].reference, target)) return;
    } else {
        // A target that is no node turns into null here and empties the entry.
        if (target) node = dynamic_cast<INode*>(target);
        Record(parameter);
        // Reusing the old watcher would alter the recorded state as well, since the record shares
        // it.
        auto entry =
            std::make_shared<NodeEntry>(this, parameter);  // the former one stays with the undo record
        entry->WatchNode(node);
        values[parameter].entries[i].node = entry;
    }
    Changed(parameter, i);
}

int IParamBlock2::Count(int id) const {
    int parameter = description->IndexOf(id);
    // Plain values count 0 because they have no entries, while a single node or target counts 1.
    return parameter < 0 ? 0 : static_cast<int>(values[parameter].entries.size());
}

void IParamBlock2::Append(int id, int n, INode* const* nodes, int) {
    // The position one past the last is allowed in InsertEntries, so appending is inserting there.
    // The last argument has no effect.
    InsertEntries(id, Count(id), n, nodes, nullptr);
}

void IParamBlock2::Append(int id, int n, ReferenceTarget* const* newTargets, int) {
    InsertEntries(id, Count(id), n, nullptr, newTargets);
}

void IParamBlock2::Insert(int id, int i, int n, INode* const* nodes) {
    InsertEntries(id, i, n, nodes, nullptr);
}

void IParamBlock2::Insert(int id, int i, int n, ReferenceTarget* const* newTargets) {
    InsertEntries(id, i, n, nullptr, newTargets);
}

// Puts n entries in front of entry i: X inserted at 1 into A, B gives A, X, B. A null array makes
// n empty entries. Only tables accept this, and a wrong position or count changes nothing.
void IParamBlock2::InsertEntries(int id, int i, int n, INode* const* newNodes,
                                 ReferenceTarget* const* newTargets) {
    int parameter = description->IndexOf(id);
    if (parameter < 0 || !IsTable(description->Parameters()[parameter].type) || n <= 0) return;
    if (i < 0 || i > Count(id)) return;
    Record(parameter);
    std::vector<Entry> added(n);
    std::vector<int> references;
    if (HoldsTargets(description->Parameters()[parameter].type)) references = FreeReferences(n);
    for (int k = 0; k < n; ++k) {
        // As n is positive, the list of numbers is empty only for a table of nodes.
        if (references.empty()) {
            added[k].node = std::make_shared<NodeEntry>(this, parameter);
            if (newNodes) added[k].node->WatchNode(newNodes[k]);
        } else {
            added[k].reference = references[k];
        }
    }
    std::vector<Entry>& entries = values[parameter].entries;
    // The entries go in before their targets are set, so a message that arrives during
    // ReplaceReference finds the numbers already in use by this parameter.
    entries.insert(entries.begin() + i, added.begin(), added.end());
    for (size_t k = 0; k < references.size(); ++k) {
        if (newTargets && newTargets[k]) ReplaceReference(references[k], newTargets[k]);
    }
    Changed(parameter, i);
}

void IParamBlock2::Remove(int id, int i, int n) {
    int parameter = description->IndexOf(id);
    if (parameter < 0 || !IsTable(description->Parameters()[parameter].type)) return;
    int count = Count(id);
    if (i < 0 || i >= count || n <= 0) return;
    Record(parameter);
    std::vector<Entry>& entries = values[parameter].entries;
    // The sum is made in long long because i + n may exceed an int. With five entries, removing
    // from 2 with the largest int as n takes entries 2 to 4.
    auto first = entries.begin() + i, last = entries.begin() + std::min<long long>(count, (long long)i + n);
    // The copy keeps the reference numbers after the erase, and the watchers until the method
    // ends.
    std::vector<Entry> removed(first, last);
    entries.erase(first, last);
    for (const Entry& entry : removed) {
        // Only the slot is given up. The list of references is not closed up, because the other
        // entries hold numbers into it; FreeReferences hands the slot out again.
        if (entry.reference >= 0) DeleteReference(entry.reference);
    }
    // When the tail was removed, i now lies past the end, so an accessor receives zeros and null
    // pointers for it.
    Changed(parameter, i);
}

void IParamBlock2::Clear(int id) {
    // An already empty table gives a count of 0, and Remove then neither records nor notifies.
    Remove(id, 0, Count(id));
}

// Numbers that no entry uses, lowest first, with room behind them.
std::vector<int> IParamBlock2::FreeReferences(int n) {
    std::vector<bool> used(targets.size());
    for (const Parameter& parameter : values) {
        for (const Entry& entry : parameter.entries) {
            if (entry.reference >= 0) used[entry.reference] = true;
        }
    }
    std::vector<int> found;
    for (size_t i = 0; static_cast<int>(found.size()) < n; ++i) {
        if (i == targets.size()) targets.push_back(nullptr);
        // Slots appended in this loop lie beyond the used list and are free. With four slots of
        // which 0, 1 and 3 are used, a request for two finds 2 and appends 4.
        if (i >= used.size() || !used[i]) found.push_back(static_cast<int>(i));
    }
    return found;
}

void IParamBlock2::Record(int parameter) {
    // The record copies the parameter when it is built, so call this before the change. Outside a
    // hold nothing is recorded.
    if (theHold.Holding()) theHold.Put(new ChangeRecord(this, parameter));
}

ReferenceMaker* IParamBlock2::Owner() {
    for (ReferenceMaker* dependent : Dependents()) {
        if (dependent->AsTarget()) return dependent;  // others only watch
    }
    return nullptr;
}

void IParamBlock2::Changed(int parameter, int i) {
    const ParamDef& definition = description->Parameters()[parameter];
    // During a load other objects may still be incomplete, so neither the accessor nor the
    // dependents are called; only the last changed id is noted.
    if (SceneIsLoading()) {
        lastChanged = definition.id;
        return;
    }
    PluginCall call;  // the owner may let go of the block
    if (definition.accessor && i >= 0) {
        // All fields are filled through the getters, which give 0 or null where the type does not
        // fit. The text points into the block, so an accessor that wants to keep it must copy it.
        PBAccessor::Value value;
        value.type = definition.type;
        value.number = Int(definition.id, i);
        value.real = Float(definition.id, i);
        value.text = Text(definition.id, i);
        value.node = Node(definition.id, i);
        value.target = Target(definition.id, i);
        definition.accessor->Set(value, Owner(), definition.id, i);
    }
    // Set after the accessor, which may have set other parameters of this block, so that
    // dependents find the id that this message is about.
    lastChanged = definition.id;
    NotifyDependents(Interval::AllTime(), PART_ALL, MESSAGE_CHANGED);
}

// Sends two messages, first the general change and then the one about the emptied entry. Both the
// lost reference and the deleted watched node lead here.
void IParamBlock2::EntryEmptied(int parameter) {
    PluginCall call;
    WeakReference self(this);
    lastChanged = description->Parameters()[parameter].id;
    NotifyDependents(Interval::AllTime(), PART_ALL, MESSAGE_CHANGED);
    // A dependent may have deleted the block during the first message.
    if (!self.Get()) return;
    lastChanged = description->Parameters()[parameter].id;  // the owner may have changed something else
    NotifyDependents(Interval::AllTime(), PART_ALL, MESSAGE_NODE_ENTRY_EMPTIED);
}

int IParamBlock2::NotifyRefChanged(Interval, ReferenceTarget* target, unsigned, int message) {
    // Only the end of a target matters; its other changes stop here and are not passed on to the
    // owner.
    if (message != MESSAGE_TARGET_DELETED) return REFERENCE_SUCCEEDED;
    std::vector<int> emptied;  // parameters
    for (size_t i = 0; i < values.size(); ++i) {
        for (const Entry& entry : values[i].entries) {
            if (entry.reference < 0 || targets[entry.reference] != target) continue;
            // All slots with this target are cleared before any message goes out, so the owner
            // never meets the dying pointer in a later entry.
            targets[entry.reference] = nullptr;
            // The parameters are visited in ascending order, so comparing with the last one is
            // enough to list each once, even if a table held the target several times.
            if (emptied.empty() || emptied.back() != static_cast<int>(i))
                emptied.push_back(static_cast<int>(i));
        }
    }
    PluginCall call;
    WeakReference self(this);
    for (int parameter : emptied) {
        // Each message may end the block's life, so this is asked anew for every parameter.
        if (self.Get()) EntryEmptied(parameter);
    }
    return REFERENCE_SUCCEEDED;
}

ReferenceTarget* IParamBlock2::GetReference(int i) {
    return i >= 0 && i < NumRefs() ? targets[i] : nullptr;
}

void IParamBlock2::SetReference(int i, ReferenceTarget* target) {
    // Only overwrites existing slots; the list has to be enlarged beforehand, as FreeReferences
    // does.
    if (i >= 0 && i < NumRefs()) targets[i] = target;
}

ReferenceTarget* IParamBlock2::Clone(RemapDir& remap) {
    auto* clone = new IParamBlock2(description);
    // The clone keeps the same numbering, so entries can take over their reference numbers
    // unchanged.
    clone->targets.resize(targets.size());
    for (size_t i = 0; i < values.size(); ++i) {
        const Parameter& from = values[i];
        Parameter& to = clone->values[i];
        to.number = from.number;
        to.real = from.real;
        to.text = from.text;
        // Removes the entries that the constructor made from the description; the original's table
        // may have another length.
        to.entries.clear();
        for (const Entry& entry : from.entries) {
            Entry copy;
            copy.reference = entry.reference;
            if (entry.node) {
                // Each clone entry needs its own watcher, because a watcher reports to the one
                // block it was made for.
                copy.node = std::make_shared<NodeEntry>(clone, static_cast<int>(i));
                copy.node->WatchNode(static_cast<INode*>(remap.CloneRef(entry.node->Node())));
            }
            to.entries.push_back(copy);
        }
    }
    remap.AddClone(this, clone);  // its targets may lead back here
    for (int i = 0; i < NumRefs(); ++i) {
        if (targets[i]) clone->ReplaceReference(i, remap.CloneRef(targets[i]));
    }
    BaseClone(this, clone, remap);
    return clone;
}

// One chunk for each parameter, under its id: type, then the value. A table or an entry has the count, then
// for each entry the id of its node or the number of its reference.
IOResult IParamBlock2::Save(ISave* save) {
    for (size_t i = 0; i < values.size(); ++i) {
        const ParamDef& definition = description->Parameters()[i];
        const Parameter& value = values[i];
        // The id is cut to 16 bits, so ids have to fit in them to be found again by Load.
        save->StartChunk(static_cast<uint16_t>(definition.id));
        // Lets Load recognise a parameter whose type has changed since and keep its default
        // instead of misreading the bytes.
        save->Write(definition.type);
        if (IsNumber(definition.type)) {
            save->Write(value.number);
        } else if (definition.type == ParamType::Float) {
            save->Write(value.real);
        } else if (IsText(definition.type)) {
            save->WriteText(value.text.c_str());
        } else {
            save->Write(static_cast<int32_t>(value.entries.size()));
            for (const Entry& entry : value.entries) {
                // For a target only the number of its slot is written here, not the target itself.
                save->Write<int32_t>(entry.node ? save->IdOf(entry.node->Node()) : entry.reference);
            }
        }
        save->FinishChunk();
    }
    return IO_OK;
}

IOResult IParamBlock2::Load(ILoad* load) {
    targets.assign(load->ReferenceCount(), nullptr);
    std::vector<bool> used(targets.size());
    for (Parameter& value : values) {
        // The numbers from the constructor do not apply to the file's list. The mark -1 stays on
        // entries for which the file gives no usable number.
        for (Entry& entry : value.entries) entry.reference = -1;
    }
    IOResult result;
    while ((result = load->NextChunk()) == IO_OK) {
        int index = description->IndexOf(load->ChunkId());
        ParamType type;
        // An unknown id or another type skips the value, and the parameter keeps what it had.
        if (index >= 0 && load->Read(type) == IO_OK && type == description->Parameters()[index].type) {
            const ParamDef& definition = description->Parameters()[index];
            Parameter& value = values[index];
            if (IsNumber(type)) {
                load->Read(value.number);
                // The limits may differ from those at the time of saving, so stored numbers are
                // fitted into the present ones.
                value.number = InRange(definition, value.number);
            } else if (type == ParamType::Float) {
                float real;
                if (load->Read(real) == IO_OK && std::isfinite(real)) value.real = InRange(definition, real);
            } else if (IsText(type)) {
                std::string text;
                if (load->ReadText(text) == IO_OK) value.text = text;
            } else {
                LoadEntries(load, index, used);
            }
        }
        load->LeaveChunk();
    }
    // Entries that the file has no reference for get one of their own.
    std::vector<Entry*> without;
    for (size_t i = 0; i < values.size(); ++i) {
        if (!HoldsTargets(description->Parameters()[i].type)) continue;
        for (Entry& entry : values[i].entries) {
            if (entry.reference < 0) without.push_back(&entry);
        }
    }
    std::vector<int> references = FreeReferences(static_cast<int>(without.size()));
    // Every target entry must end up with a slot of its own, since SetEntry passes its number on
    // unchecked. If slots 0 to 2 are taken, two such entries get 3 and 4.
    for (size_t i = 0; i < without.size(); ++i) without[i]->reference = references[i];
    return result == IO_ERROR ? IO_ERROR : IO_OK;
}

void IParamBlock2::LoadEntries(ILoad* load, int parameter, std::vector<bool>& used) {
    const ParamDef& definition = description->Parameters()[parameter];
    int32_t count = 0;
    // Each entry takes four bytes, so 40 bytes left allow at most 10. This stops a damaged count
    // from enlarging the table without bound.
    if (load->Read(count) != IO_OK || count < 0 ||
        count > static_cast<int>(load->BytesLeft() / sizeof(int32_t))) {
        return;
    }
    bool variable = definition.flags & ParamDef::VARIABLE_SIZE && IsTable(definition.type);
    std::vector<Entry>& entries = values[parameter].entries;
    // Only tables of variable size follow the file. A fixed one keeps its length: surplus stored
    // entries are ignored, and those the file lacks stay empty.
    if (variable) entries.resize(count);
    for (int i = 0; i < count && i < static_cast<int>(entries.size()); ++i) {
        // A read that delivers nothing leaves -1, which means no node and no reference.
        int32_t id = -1;
        load->Read(id);
        Entry& entry = entries[i];
        if (HoldsNodes(definition.type)) {
            if (!entry.node) entry.node = std::make_shared<NodeEntry>(this, parameter);
            // The loader keeps this address to fill it in, so it must stay valid. It lies in the
            // shared watcher and not in the vector, whose elements may move.
            if (id >= 0) load->PatchNode(id, &entry.node->loaded);
        } else if (id >= 0 && id < static_cast<int>(used.size()) && !used[id]) {
            // A number is given out once. If the file lists 0 twice, the second entry stays at -1
            // and receives an empty slot at the end of Load.
            entry.reference = id;
            used[id] = true;
        }
    }
}

// Call this after the loader has filled in the nodes. Until then an entry holds a bare pointer
// that would not notice its node being deleted.
void IParamBlock2::WatchLoadedNodes() {
    for (Parameter& value : values) {
        for (Entry& entry : value.entries) {
            if (!entry.node || !entry.node->loaded) continue;
            INode* node = entry.node->loaded;
            // Cleared so that Node answers from the watcher alone and gives null once the node is
            // gone. A second call then finds nothing to do.
            entry.node->loaded = nullptr;
            entry.node->WatchNode(node);
        }
    }
}
