// Script values of a rig's motion flow: the flow itself, its clips, their transitions with the ways these can
// go, and its scripts.
//
// Each knows its rig and the number of what it stands for, and looks that up at every use: what was deleted,
// by whomever, is an error.
#pragma once

#include "kavel/script/generics.h"

namespace kavel {

// Declarations are enough, since the classes below use these types only by pointer and reference.
class MoFlow;
struct Script;
struct Snippet;
struct TranInfo;
struct Transition;

// The address of such an object tells the kinds of values apart: the delete methods compare an
// argument's class_tag with it to see whether they got a value or a number.
extern ValueMetaClass TSMoFlowClass;
extern ValueMetaClass TSScriptClass;
extern ValueMetaClass TSSnippetClass;
extern ValueMetaClass TSTransitionClass;
extern ValueMetaClass TSTranInfoClass;

// Base of the five kinds of values. It holds the controller and the id, and gives its subclasses
// the way to the flow, the checks of arguments, the undo record and the refresh. The protected
// constructor keeps it from being made by itself.
class FlowValue : public TSKavelRootClass {
  public:
    Value* equal(Value** args, int count) override;
    Value* not_equal(Value** args, int count) override;

  protected:
    FlowValue(ValueMetaClass& c, Control* controller, int id);

    // Raises an error for a deleted rig, so a caller needs no null check.
    MoFlow& Flow();
    MoFlow* FindFlow();  // null once the rig is gone
    void PutUndo();      // into the hold of the script, if it has one
    Snippet& ExpectOwnClip(const char* operation, Value* value);  // one of another rig's flow is an error
    static int Position(Value* value, int count);  // among so many, from 0; scripts count from 1
    void ShowChanges();                            // of clips and transitions
    // Compares controller and id, not addresses, so two values made at different times for the
    // same clip are equal.
    virtual bool IsSame(Value* other, const char* operation);
    // As it is marked as not returning, a lookup can end with it and needs no return value.
    [[noreturn]] void RaiseDeleted();

    // Both are const: a value stands for the same thing as long as it lives, even after that was
    // deleted.
    Control* const controller;
    const int id;
};

// Its id is always 0, so equality comes down to the controller: two flow values are equal when
// their rig is the same.
class TSMoFlow : public FlowValue {
  public:
    static Value* intern(Control* controller);
    explicit TSMoFlow(Control* controller) : FlowValue(TSMoFlowClass, controller, 0) {}

    const char* error_class_name() override { return "MoFlow"; }
    void sprin1(CharStream* stream) override;
    Value* get_property(Value** args, int count) override;
    Value* set_property(Value** args, int count) override;

    Value* loadMoFlowFile(Value** args, int count) override;
    Value* save(Value** args, int count) override;
    Value* loadSnippetFiles(Value** args, int count) override;
    Value* addScript(Value** args, int count) override;
    Value* deleteScript(Value** args, int count) override;
    Value* getScriptIndex(Value** args, int count) override;
    Value* getSnippetIndex(Value** args, int count) override;
    Value* computeAnimation(Value** args, int count) override;
    Value* newSnippet(Value** args, int count) override;
    Value* deleteSnippet(Value** args, int count) override;

  protected:
    std::vector<ShownProperty> ListProperties() override;
};

// One script of the flow, found by its id. Whatever changes its row of clips has to put the undo
// record first and call Finish afterwards.
class TSScript : public FlowValue {
  public:
    TSScript(Control* controller, int id) : FlowValue(TSScriptClass, controller, id) {}

    Script& Get();
    const char* error_class_name() override { return "Script"; }
    void sprin1(CharStream* stream) override;
    Value* get_property(Value** args, int count) override;
    Value* set_property(Value** args, int count) override;

    Value* addSnippet(Value** args, int count) override;
    Value* insertSnippet(Value** args, int count) override;
    Value* deleteSnippet(Value** args, int count) override;

  protected:
    std::vector<ShownProperty> ListProperties() override;

  private:
    // For an item that is already in the row. The item must have a clip, because its id is read
    // for the returned value.
    Value* Inserted(int position);
    void Finish();
};

// Get is public because other classes need it: ExpectOwnClip and a script's deleteSnippet reach
// the clip through it.
class TSSnippet : public FlowValue {
  public:
    static Value* intern(Control* controller, int id);
    TSSnippet(Control* controller, int id) : FlowValue(TSSnippetClass, controller, id) {}

    Snippet& Get();
    const char* error_class_name() override { return "Snippet"; }
    void sprin1(CharStream* stream) override;
    Value* get_property(Value** args, int count) override;
    Value* set_property(Value** args, int count) override;

    Value* addTransition(Value** args, int count) override;
    Value* deleteTransition(Value** args, int count) override;
    Value* deleteTransitionsTo(Value** args, int count) override;

  protected:
    std::vector<ShownProperty> ListProperties() override;
};

class TSTransition : public FlowValue {
  public:
    TSTransition(Control* controller, int id) : FlowValue(TSTransitionClass, controller, id) {}

    Transition& Get();
    const char* error_class_name() override { return "Transition"; }
    void sprin1(CharStream* stream) override;
    Value* get_property(Value** args, int count) override;
    Value* set_property(Value** args, int count) override;

    Value* addTranInfo(Value** args, int count) override;
    Value* deleteTranInfo(Value** args, int count) override;

  protected:
    std::vector<ShownProperty> ListProperties() override;
};

// The one value for which controller and id are not enough: an index goes with them, and IsSame is
// overridden here.
class TSTranInfo : public FlowValue {
  public:
    TSTranInfo(Control* controller, int id, int index)
        : FlowValue(TSTranInfoClass, controller, id), index(index) {}

    TranInfo& Get();
    const char* error_class_name() override { return "TranInfo"; }
    Value* superClassOf(Value** args, int count) override;
    void sprin1(CharStream* stream) override;
    Value* get_property(Value** args, int count) override;
    Value* set_property(Value** args, int count) override;

  protected:
    std::vector<ShownProperty> ListProperties() override;
    bool IsSame(Value* other, const char* operation) override;

  private:
    Transition* FindTransition();
    const int index;
};

}  // namespace kavel
