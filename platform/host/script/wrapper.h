// Values that stand for scene objects. They watch their object through a host reference and keep nothing
// alive.
#pragma once

#include "platform/host/scene/references.h"
#include "platform/host/script/function.h"

extern ValueMetaClass TAVONode_class;
extern ValueMetaClass TAVOControl_class;
extern ValueMetaClass ObjectValue_class;

class TAVOWrapper : public Value, public ReferenceMaker {
  public:
    TAVOWrapper();  // no reference yet
    ~TAVOWrapper() override;

    void hold_target(ReferenceTarget* target);  // makes reference 0 for the value's life; null: none
    ReferenceTarget* target() const { return held; }

    short deleted = 0;                       // nonzero once the target was deleted, for good
    bool is_deleted();                       // the mark is set, or reference 0 is lost or flagged deleted
    virtual const char* error_class_name();  // the word in deleted-object errors
    void check_alive();                      // raises the deleted-object error

    bool is_kind_of(ValueMetaClass* c) override;
    Value* superClassOf(Value** args, int count) override;

    int NumRefs() override { return 1; }
    ReferenceTarget* GetReference(int i) override { return i == 0 ? held : nullptr; }
    void SetReference(int i, ReferenceTarget* newTarget) override;
    int NotifyRefChanged(Interval interval, ReferenceTarget* about, unsigned part, int message) override;

  private:
    ReferenceTarget* held = nullptr;
    bool holds = false;  // a reference was made, so that losing it means a deleted target
};

// One value per object, as long as it keeps its slot. The slots keep nothing alive: the collector empties
// that of a value it frees. The plug-in reads and writes them too.
constexpr int WRAPPER_CACHE_SIZE = 2048;
extern TAVOWrapper* wrapper_cache[WRAPPER_CACHE_SIZE];
int wrapper_cache_slot(const ValueMetaClass* c, std::initializer_list<uintptr_t> hashWords);

// A slot of the tree of tracks, by position from 1 or by name. An error when there is none.
int sub_anim_slot(Animatable* owner, Value* index);

// What scripts see of anything with sub-animations: controllers and base objects.
class TrackValue : public TAVOWrapper {
  public:
    ~TrackValue() override;
    void own_target();  // a new object, which the value keeps as long as it lives itself
    void set_sub_anim(Value* index, Value* controller);  // puts the controller into that slot

    Value* get_property(Value** args, int count) override;
    Value* set_property(Value** args, int count) override;
    Value* getSubAnim(Value** args, int count) override;
    Value* getSubAnimName(Value** args, int count) override;
    Value* getSubAnimNames(Value** args, int count) override;
    Value* numsubs(Value** args, int count) override;
    Value* showProperties(Value** args, int count) override;
    Value* getPropNames(Value** args, int count) override;
    Value* classOf(Value** args, int count) override;
    Value* superClassOf(Value** args, int count) override;
    Value* isKindOf(Value** args, int count) override;
    void sprin1(CharStream* stream) override;

    Value* equal(Value** args, int count) override;  // stands for the same object

    Animatable* animatable();  // raises the deleted-object error

  private:
    WeakReference owned;
};

class TAVOControl : public TrackValue {
  public:
    static Value* intern(Control* control, int flag = 0);  // null gives undefined; the flag is always 0

    Control* control();  // raises the deleted-object error
    const char* error_class_name() override { return "Controller"; }
    Value* copy(Value** args, int count) override;
    Control* as_controller() override;

  private:
    explicit TAVOControl(Control* control);
};

// Any other scene object, such as the base object of a node.
class ObjectValue : public TrackValue {
  public:
    static Value* intern(ReferenceTarget* object);  // null gives undefined
    const char* error_class_name() override { return "Object"; }

  private:
    explicit ObjectValue(ReferenceTarget* object);
};

class TAVONode : public TAVOWrapper {
  public:
    static Value* intern(INode* node);  // null gives undefined

    INode* node();  // raises the deleted-object error
    const char* error_class_name() override { return "Node"; }
    void sprin1(CharStream* stream) override;
    Value* showProperties(Value** args, int count) override;
    Value* getPropNames(Value** args, int count) override;
    Value* get_property(Value** args, int count) override;
    Value* set_property(Value** args, int count) override;
    Value* delete_value(Value** args, int count) override;
    Value* equal(Value** args, int count) override;  // stands for the same node
    INode* as_node() override { return node(); }

  private:
    explicit TAVONode(INode* node);
};
