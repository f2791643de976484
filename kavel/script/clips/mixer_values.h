// Script values of a mixer, its trackgroups, their tracks and the clips on these.
//
// Each knows its rig, or none for a mixer of host objects, and the number of what it stands for. It looks
// that up at every use: what was deleted, by whomever, is an error.
#pragma once

#include "kavel/script/generics.h"
#include "platform/host/base/tab.h"
#include "platform/host/controllers/control.h"

namespace kavel {

// Declarations are enough, because this header uses the records only through pointers, references
// and pointers to their methods. Code that looks into a record has to include the mixer's own
// header.
class BaseMixer;
class MXclip;
class MXtrack;
class MXtrackgroup;

extern ValueMetaClass TSMixerClass;
extern ValueMetaClass TSMXtrackgroupClass;
extern ValueMetaClass TSMXtrackClass;
extern ValueMetaClass TSMXclipClass;

// Base of the script values below, with the kind of record as its parameter. A value may outlive
// its record, which is why it holds an id and no pointer that would dangle. Methods get the record
// with Find or Get, work on it, and call Refresh after a change that should be seen.
template <class Record>
class MixValue : public TSKavelRootClass {
  protected:
    MixValue(ValueMetaClass& c, Control* owner, int id) : TSKavelRootClass(c, owner), owner(owner), id(id) {}

    Record* Find();  // null once it is gone
    // For code that can't go on without the record: it raises an error where Find returns null, so
    // callers use the reference without a test. Don't keep the reference across a call that may
    // delete the record.
    Record& Get();
    void Refresh();  // the mixer's editor and the views

    // Null for a mixer of host objects, so test it before use. This field and the id are const: a
    // value stands for the same record as long as it lives.
    Control* const owner;
    const int id;

  private:
    template <class Action>
    void ForEachMixer(Action action);  // that may have the record
};

// A clip and a track both have a weight curve.
template <class Record>
class WeightedValue : public MixValue<Record> {
  public:
    // Tracks and clips both inherit these, so a change to one of them reaches both kinds of value.
    // The spelling must match the base class exactly, and it varies between getX and GetX; with
    // override the compiler reports a mismatch.
    Value* GetWeight(Value** args, int count) override;
    Value* GetWeightTime(Value** args, int count) override;
    Value* DeleteWeight(Value** args, int count) override;
    Value* SetWeight(Value** args, int count) override;
    Value* SetWeightTime(Value** args, int count) override;
    Value* GetWeightAtTime(Value** args, int count) override;
    Value* SetWeightAtTime(Value** args, int count) override;

  protected:
    using MixValue<Record>::MixValue;

    // Takes whether something was changed and gives the value that goes back to the script.
    Value* Changed(bool isChanged);
};

// Made by intern for a rig's mixer and by WrapTavoMixer for one of host objects. The kind decides
// what works: mixdown and copyMixdownToKavel refuse a mixer of host objects, GetNodes and SetNodes
// refuse a rig's.
class TSMixer : public MixValue<BaseMixer> {
  public:
    // Takes only the controller and finds the mixer through its rig. The function below is given
    // the mixer itself, having no controller to find it by.
    static Value* intern(Control* controller);
    static Value* WrapTavoMixer(BaseMixer& mixer);
    TSMixer(Control* owner, int id) : MixValue(TSMixerClass, owner, id) {}

    const char* error_class_name() override { return "Mixer"; }
    void sprin1(CharStream* stream) override;
    Value* getPropNames(Value** args, int count) override;
    Value* get_property(Value** args, int count) override;
    Value* set_property(Value** args, int count) override;

    Value* getTrackgroup(Value** args, int count) override;
    Value* appendTrackgroup(Value** args, int count) override;
    Value* insertTrackgroup(Value** args, int count) override;
    Value* deleteTrackgroup(Value** args, int count) override;
    Value* mixdown(Value** args, int count) override;
    Value* copyMixdownToKavel(Value** args, int count) override;
    Value* loadMixFile(Value** args, int count) override;
    Value* saveMixFile(Value** args, int count) override;
    Value* clearMixer(Value** args, int count) override;
    Value* GetMixerInterval(Value** args, int count) override;
    Value* GetNodes(Value** args, int count) override;
    Value* SetNodes(Value** args, int count) override;

  protected:
    // What it lists depends on the kind of mixer, so it needs the live record and raises an error
    // once that is gone.
    std::vector<ShownProperty> ListProperties() override;
};

// Derives from MixValue directly, without the weight methods that tracks and clips share.
class TSMXtrackgroup : public MixValue<MXtrackgroup> {
  public:
    // Takes an id, as the value will look the record up by itself. The owner must be the one of
    // the mixer that holds the trackgroup, null included; getTrackgroup passes on its own.
    static Value* Intern(Control* owner, int id);
    TSMXtrackgroup(Control* owner, int id) : MixValue(TSMXtrackgroupClass, owner, id) {}

    const char* error_class_name() override { return "MXtrackgroup"; }
    void sprin1(CharStream* stream) override;
    Value* getPropNames(Value** args, int count) override;
    Value* get_property(Value** args, int count) override;
    Value* set_property(Value** args, int count) override;

    Value* getTrack(Value** args, int count) override;
    Value* getFilter(Value** args, int count) override;
    Value* setFilter(Value** args, int count) override;
    Value* clearTrackgroup(Value** args, int count) override;
    Value* appendTrack(Value** args, int count) override;
    Value* insertTrack(Value** args, int count) override;
    Value* deleteTrack(Value** args, int count) override;
    Value* GetTrackgroupInterval(Value** args, int count) override;

  protected:
    std::vector<ShownProperty> ListProperties() override;
};

// Leaves getPropNames to its base class, while the other three kinds of value override it.
class TSMXtrack : public WeightedValue<MXtrack> {
  public:
    static Value* Intern(Control* owner, int id);
    TSMXtrack(Control* owner, int id) : WeightedValue(TSMXtrackClass, owner, id) {}

    const char* error_class_name() override { return "MXtrack"; }
    void sprin1(CharStream* stream) override;
    Value* get_property(Value** args, int count) override;
    Value* set_property(Value** args, int count) override;

    Value* clearTrack(Value** args, int count) override;
    Value* appendClip(Value** args, int count) override;
    Value* getClip(Value** args, int count) override;
    Value* optimizeTransitions(Value** args, int count) override;
    Value* optimizeClipTransition(Value** args, int count) override;
    Value* GetTrackInterval(Value** args, int count) override;
    Value* appendTavoClip(Value** args, int count) override;

  protected:
    std::vector<ShownProperty> ListProperties() override;

  private:
    // Takes whether the work was done and gives the script's answer.
    Value* Optimized(bool isDone);
};

class TSMXclip : public WeightedValue<MXclip> {
  public:
    static Value* Intern(Control* owner, int id);
    TSMXclip(Control* owner, int id) : WeightedValue(TSMXclipClass, owner, id) {}

    const char* error_class_name() override { return "MXclip"; }
    Value* showProperties(Value** args, int count) override;
    void sprin1(CharStream* stream) override;
    Value* getPropNames(Value** args, int count) override;
    Value* get_property(Value** args, int count) override;
    Value* set_property(Value** args, int count) override;

    Value* moveClip(Value** args, int count) override;
    Value* scaleClip(Value** args, int count) override;
    Value* loadFile(Value** args, int count) override;
    Value* loadTavoAnimationFile(Value** args, int count) override;
    Value* localToScaledLocal(Value** args, int count) override;
    Value* scaledLocalToLocal(Value** args, int count) override;
    Value* localToGlobal(Value** args, int count) override;
    Value* globalToLocal(Value** args, int count) override;
    Value* globalToScaledLocal(Value** args, int count) override;
    Value* scaledLocalToGlobal(Value** args, int count) override;
    Value* globalInpoint(Value** args, int count) override;
    Value* globalOutpoint(Value** args, int count) override;
    Value* IsTimeWarpActive(Value** args, int count) override;
    Value* ActivateTimeWarp(Value** args, int count) override;
    Value* DeactivateTimeWarp(Value** args, int count) override;
    Value* InitializeTimeWarp(Value** args, int count) override;
    Value* GetTwOrgTime(Value** args, int count) override;
    Value* GetTwWarpTime(Value** args, int count) override;
    Value* GetOrgTimeAtWarpedTime(Value** args, int count) override;
    Value* GetWarpedTimeAtOrgTime(Value** args, int count) override;
    Value* DeleteTw(Value** args, int count) override;
    Value* SetTwOrgTime(Value** args, int count) override;
    Value* SetTwWarpTime(Value** args, int count) override;
    Value* InsertWarpAtOrgTime(Value** args, int count) override;

  protected:
    std::vector<ShownProperty> ListProperties() override;

  private:
    // The conversion comes as a pointer to a method of MXclip that takes an int and returns one,
    // so a single body can serve several script methods. The usage, args and count are those of
    // the method that calls it.
    Value* Convert(const char* usage, Value** args, int count, int (MXclip::*convert)(int));
};

// What only mixers of rigs have, or only those of host objects.
void RefuseHostMixer(BaseMixer& mixer);
// The counterpart of RefuseHostMixer. Each returns only for the kind of mixer it doesn't refuse
// and raises an error otherwise; callers go straight on after the call, so neither may return for
// the wrong kind.
void RefuseRigMixer(BaseMixer& mixer);

// NodesArgument and NodeArray are the two directions between a script's array and the host's
// table: SetNodes reads with the first, GetNodes answers with the second.
INodeTab NodesArgument(Value* array);
Value* NodeArray(const INodeTab& nodes);

// The usage is text for the error. A method with several switches passes the same usage for each,
// as mixdown does.
bool SwitchArgument(const char* usage, Value* value);
int TrackTypeArgument(Value* value);
float ScaleArgument(Value* value);
// Lets scripts write either form: for mixType, "mixdown" does the same as #mixdown.
bool IsWord(Value* value, const char* word);  // a text in this spelling, or the name

}  // namespace kavel
