// Functions that scripts call on a motion flow, a mixer, a collection of copies and what these hold:
//
//     appendClip track "walk.kav"
//
// A function hands the call to the operation of its name on its first argument. The classes of these values
// derive from TSKavelRootClass and override what they can do.
#pragma once

#include "kavel/script/rig_value.h"

// clang-format off
#define KAVEL_GENERICS(GENERIC)                                                                       \
    /* motion flow */                                                                                 \
    GENERIC(loadMoFlowFile) GENERIC(loadSnippetFiles) GENERIC(addScript) GENERIC(deleteScript)        \
    GENERIC(getScriptIndex) GENERIC(getSnippetIndex) GENERIC(computeAnimation) GENERIC(newSnippet)    \
    GENERIC(deleteSnippet) GENERIC(addSnippet) GENERIC(insertSnippet) GENERIC(addTransition)          \
    GENERIC(deleteTransition) GENERIC(deleteTransitionsTo) GENERIC(addTranInfo)                       \
    GENERIC(deleteTranInfo)                                                                           \
    /* a mixer */                                                                                     \
    GENERIC(getTrackgroup) GENERIC(appendTrackgroup) GENERIC(insertTrackgroup)                        \
    GENERIC(deleteTrackgroup) GENERIC(mixdown) GENERIC(copyMixdownToKavel) GENERIC(loadMixFile)       \
    GENERIC(saveMixFile) GENERIC(clearMixer) GENERIC(GetMixerInterval) GENERIC(GetNodes)              \
    GENERIC(SetNodes)                                                                                 \
    /* its trackgroups */                                                                             \
    GENERIC(getTrack) GENERIC(getFilter) GENERIC(setFilter) GENERIC(clearTrackgroup)                  \
    GENERIC(appendTrack) GENERIC(insertTrack) GENERIC(deleteTrack) GENERIC(GetTrackgroupInterval)     \
    /* their tracks */                                                                                \
    GENERIC(clearTrack) GENERIC(appendClip) GENERIC(getClip) GENERIC(optimizeTransitions)             \
    GENERIC(optimizeClipTransition) GENERIC(GetTrackInterval) GENERIC(appendTavoClip)                 \
    /* clips */                                                                                       \
    GENERIC(moveClip) GENERIC(scaleClip) GENERIC(loadFile) GENERIC(localToScaledLocal)                \
    GENERIC(scaledLocalToLocal) GENERIC(localToGlobal) GENERIC(globalToLocal)                         \
    GENERIC(globalToScaledLocal) GENERIC(scaledLocalToGlobal) GENERIC(globalInpoint)                  \
    GENERIC(globalOutpoint) GENERIC(loadTavoAnimationFile) GENERIC(IsTimeWarpActive)                  \
    GENERIC(ActivateTimeWarp) GENERIC(DeactivateTimeWarp) GENERIC(InitializeTimeWarp)                 \
    GENERIC(GetTwOrgTime) GENERIC(GetTwWarpTime) GENERIC(GetOrgTimeAtWarpedTime)                      \
    GENERIC(GetWarpedTimeAtOrgTime) GENERIC(DeleteTw) GENERIC(SetTwOrgTime) GENERIC(SetTwWarpTime)    \
    GENERIC(InsertWarpAtOrgTime)                                                                      \
    /* weights of clips and tracks */                                                                 \
    GENERIC(GetWeight) GENERIC(GetWeightTime) GENERIC(DeleteWeight) GENERIC(SetWeight)                \
    GENERIC(SetWeightTime) GENERIC(GetWeightAtTime) GENERIC(SetWeightAtTime)                          \
    /* copies */                                                                                      \
    GENERIC(numCopies) GENERIC(getCopy) GENERIC(deleteCopy) GENERIC(deleteAllCopies)
// clang-format on

namespace kavel {

extern ValueMetaClass TSKavelRootClassClass;
extern ValueMetaClass KavelGenericClass;

class TSKavelRootClass : public RigValue {
  public:
    // Each is an error where it isn't overridden. The first argument is not among the arguments.
#define DECLARE_OPERATION(name) virtual Value* name(Value** args, int count);
    KAVEL_GENERICS(DECLARE_OPERATION)
#undef DECLARE_OPERATION
    Value* save(Value** args, int count) override;  // also called as saveMoFlowFile

    ValueMetaClass* local_base_class() override {
        return &TSKavelRootClassClass;
    }
    void sprin1(CharStream* stream) override;

    // They have no tracks of their own.
    Value* numsubs(Value** args, int count) override;
    Value* getSubAnim(Value** args, int count) override;
    Value* getSubAnimName(Value** args, int count) override;
    Value* getSubAnimNames(Value** args, int count) override;
    Value* get(Value** args, int count) override;

  protected:
    using RigValue::RigValue;
};

class KavelGeneric : public Generic {
  public:
    using Operation = Value* (TSKavelRootClass::*)(Value** args, int count);

    KavelGeneric(const char* name, Operation operation);
    Value* apply(Value** args, int count, CallContext* context) override;

  private:
    Operation operation;
};

}  // namespace kavel
