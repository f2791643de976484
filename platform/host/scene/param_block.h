// Parameter blocks: named values that the host stores, clones, undoes and shows in dialogs for their owner.
#pragma once

#include <initializer_list>
#include <memory>
#include <string>
#include <vector>

#include "platform/host/core/param_type.h"
#include "platform/host/scene/references.h"

class ClassDesc;
class INode;
class IParamBlock2;
class IParamMap2;

// A static object on a parameter. Not called while a scene loads, since the owner is not whole then.
class PBAccessor {
  public:
    struct Value {
        ParamType type = ParamType::Nothing;
        int number = 0;  // Int, OnOff, Time, Radio
        float real = 0;
        const char* text = nullptr;  // Text, FileName
        INode* node = nullptr;
        ReferenceTarget* target = nullptr;
    };

    virtual ~PBAccessor() = default;
    virtual void Get(Value& value, ReferenceMaker* owner, int id, int i) {}
    // Runs after the value is stored; may change the block again.
    virtual void Set(Value& value, ReferenceMaker* owner, int id, int i) {}
};

// How a dialog shows a parameter.
struct ParamControl {
    enum Kind { None, EditBox, Spinner, CheckBox, RadioButtons, PickNode };

    Kind kind = None;
    std::vector<int> ids;  // edit box; edit field and spinner; check box; the buttons in order; pick button
    int editKind = 0;      // Spinner: SPIN_INT, SPIN_TIME
    float step = 1;        // Spinner
    int promptText = 0;    // PickNode: text id

    static constexpr int SPIN_INT = 3;
    static constexpr int SPIN_TIME = 6;  // holds ticks, shows frames
};

// One parameter of a description; write it with designated initialisers.
struct ParamDef {
    int id = 0;
    const char* name = "";  // internal name; may be empty, several times
    ParamType type = ParamType::Int;
    double value = 0;       // default of numbers
    const char* text = "";  // default of texts and file names
    double minimum = 0;     // numbers are kept in range; equal limits mean none
    double maximum = 0;
    int tableSize = 0;
    unsigned flags = 0;
    int textId = 0;  // local name
    PBAccessor* accessor = nullptr;
    ParamControl control = {};

    static constexpr unsigned VARIABLE_SIZE = 0x1000;  // a table that starts empty and grows
    static constexpr unsigned RESET_TO_DEFAULT = 0x20;
};

// What a block holds. A static object that exists before any owner is made; ids and names are the block's
// contract with scene files and scripts.
class ParamBlockDesc2 {
  public:
    static constexpr unsigned AUTO_CONSTRUCT = 2;  // made by MakeAutoParamBlocks

    // reference: the number under which the owner holds the block. The owner's descriptor is only remembered,
    // so it may be built later.
    ParamBlockDesc2(int blockId, const char* name, int textId, ClassDesc* owner, unsigned flags,
                    int reference, std::initializer_list<ParamDef> parameters);
    ~ParamBlockDesc2();
    ParamBlockDesc2(const ParamBlockDesc2&) = delete;
    ParamBlockDesc2& operator=(const ParamBlockDesc2&) = delete;

    int BlockId() const { return blockId; }
    const char* InternalName() const { return name.c_str(); }
    int TextId() const { return textId; }
    ClassDesc* Owner() const { return owner; }
    unsigned Flags() const { return flags; }
    int Reference() const { return reference; }

    const std::vector<ParamDef>& Parameters() const { return parameters; }  // in order of declaration
    int IndexOf(int id) const;                                              // -1 when unknown

    static std::vector<ParamBlockDesc2*> Of(const ClassDesc* owner);  // in order of construction
    static ParamBlockDesc2* Find(const ClassDesc* owner, int blockId);

  private:
    int blockId;
    std::string name;
    int textId;
    ClassDesc* owner;
    unsigned flags;
    int reference;
    std::vector<ParamDef> parameters;
};

constexpr Class_ID PARAM_BLOCK_CLASS_ID(0x5061726D, 0x426C6F63);

// The values of one block. A reference target that its owner holds. Values do not change with time. Unknown
// ids and indices out of range read as 0, null or an empty text, and writing them does nothing.
//
// Reference targets are true references, kept alive by the block. Nodes are only watched, since a picked node
// may belong to the very rig that owns the block. When one of either is deleted, its entry becomes null and
// keeps its place; the owner removes it.
class IParamBlock2 : public ReferenceTarget {
  public:
    explicit IParamBlock2(ParamBlockDesc2* description);
    ~IParamBlock2() override;

    int BlockId() const;
    ParamBlockDesc2* Description() const { return description; }

    int Int(int id, int i = 0) const;
    float Float(int id, int i = 0) const;
    const char* Text(int id, int i = 0) const;  // belongs to the block, holds until the next change
    INode* Node(int id, int i = 0) const;
    ReferenceTarget* Target(int id, int i = 0) const;

    // After each change: the accessor, then LastChanged, then the changed message to the owner.
    void Set(int id, int value, int i = 0);
    void Set(int id, float value, int i = 0);
    void Set(int id, const char* value, int i = 0);
    void Set(int id, INode* value, int i = 0);
    void Set(int id, ReferenceTarget* value, int i = 0);

    int Count(int id) const;
    void Append(int id, int n, INode* const* values, int spareRoom = 0);
    void Append(int id, int n, ReferenceTarget* const* values, int spareRoom = 0);
    void Insert(int id, int i, int n, INode* const* values);
    void Insert(int id, int i, int n, ReferenceTarget* const* values);
    void Remove(int id, int i, int n);
    void Clear(int id);

    int LastChanged() const { return lastChanged; }  // id of the parameter that changed last, -1 at first
    ReferenceMaker* Owner();                         // who holds the block, null when nobody does
    IParamMap2* Map() const { return map; }          // the open dialog, null without one
    void SetMap(IParamMap2* open) { map = open; }

    // As a scene object.
    Class_ID ClassID() override { return PARAM_BLOCK_CLASS_ID; }
    void GetClassName(CStr& name) override { name = CStr("ParamBlock"); }
    int NumRefs() override { return static_cast<int>(targets.size()); }
    ReferenceTarget* GetReference(int i) override;
    void SetReference(int i, ReferenceTarget* target) override;
    int NotifyRefChanged(Interval changed, ReferenceTarget* target, unsigned part, int message) override;
    ReferenceTarget* Clone(RemapDir& remap) override;
    IOResult Save(ISave* save) override;
    IOResult Load(ILoad* load) override;

    // A loaded block watches its nodes from here on, once every node exists.
    void WatchLoadedNodes();

  private:
    class NodeEntry;
    class ChangeRecord;

    // One node or reference target: its own watcher, or the number of the reference that holds it. A table's
    // references keep their numbers while entries move.
    struct Entry {
        std::shared_ptr<NodeEntry> node;
        int reference = -1;
    };

    struct Parameter {
        int number = 0;
        float real = 0;
        std::string text;
        std::vector<Entry> entries;
    };

    int Index(int id, int i) const;  // of a parameter that has a value i; -1 without one
    const Entry* FindEntry(int id, int i) const;
    void SetEntry(int id, int i, INode* node, ReferenceTarget* target);
    void InsertEntries(int id, int i, int n, INode* const* newNodes, ReferenceTarget* const* newTargets);
    std::vector<int> FreeReferences(int n);
    void LoadEntries(ILoad* load, int parameter, std::vector<bool>& used);
    void Record(int parameter);
    void Changed(int parameter, int i);
    void EntryEmptied(int parameter);

    ParamBlockDesc2* description;
    std::vector<Parameter> values;          // one for each parameter of the description
    std::vector<ReferenceTarget*> targets;  // the block's references
    int lastChanged = -1;
    IParamMap2* map = nullptr;
};
