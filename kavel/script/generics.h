// Functions that scripts call on a motion flow, a mixer, a collection of copies and what these hold:
//
//     appendClip track "walk.kav" true 0f
//
// A function hands the call to the operation of its name on its first argument. The classes of these values
// derive from TSKavelRootClass and override what they can do.
#pragma once

#include "kavel/script/rig_value.h"

// clang-format off
#define KAVEL_GENERICS(GENERIC)                                                                             \
    /* motion flow */                                                                                       \
    GENERIC(loadMoFlowFile, "flow \"file\" quiet:true",                                                     \
            "Adds the clips and scripts of a file to the flow, or with `quiet:false` puts them in their place.")\
    GENERIC(loadSnippetFiles, "flow",                                                                       \
            "Loads the files of all clips anew, which then play wholly, with new transitions. Those whose files "    \
            "were missing stay cut as they are.")                                                           \
    GENERIC(addScript, "flow \"name\"",                                                                     \
            "Adds a script: a row of clips that are played one after the other.")                           \
    GENERIC(deleteScript, "flow script",                                                                    \
            "Deletes one, also by its number.")                                                             \
    GENERIC(getScriptIndex, "flow script",                                                                  \
            "Its number, from 1.")                                                                          \
    GENERIC(getSnippetIndex, "flow clip",                                                                   \
            "A clip's number.")                                                                             \
    GENERIC(computeAnimation, "flow redraw:true incGlobals:false",                                          \
            "Computes the motion of the active script, which the rig shows in `motionMode`.")               \
    GENERIC(newSnippet, "flow \"file\" [x, y] load:true redraw:true",                                       \
            "Adds a clip from a motion file, at that place of the graph.")                                  \
    GENERIC(deleteSnippet, "flow clip",                                                                     \
            "Deletes a clip with the scripts that play it; `deleteSnippet script number` takes one "        \
            "out of a script.")                                                                             \
    GENERIC(addSnippet, "script clip",                                                                      \
            "Adds a clip at the script's end, with a transition from the last one.")                        \
    GENERIC(insertSnippet, "script clip number",                                                            \
            "Puts a clip before the one of that number, which can't be the last.")                                                   \
    GENERIC(addTransition, "clip clip2 unused",                                                             \
            "Adds a transition to another clip, at a good moment. The boolean has no effect.")              \
    GENERIC(deleteTransition, "clip number",                                                                \
            "Deletes a transition that leaves the clip.")                                                   \
    GENERIC(deleteTransitionsTo, "clip clip2",                                                              \
            "Deletes those to another clip.")                                                               \
    GENERIC(addTranInfo, "transition",                                                                      \
            "Adds another way in which the transition can go.")                                             \
    GENERIC(deleteTranInfo, "transition index",                                                             \
            "Deletes a way. Here numbers begin with 0.")                                                    \
    /* a mixer */                                                                                           \
    GENERIC(getTrackgroup, "mixer number",                                                                  \
            "A trackgroup; all numbers here begin with 1.")                                                 \
    GENERIC(appendTrackgroup, "mixer",                                                                      \
            "Adds a trackgroup with one track. It covers those before it, except for parts that `setFilter` "  \
            "takes out.")                                                            \
    GENERIC(insertTrackgroup, "mixer number",                                                               \
            "Puts one before that of the number.")                                                          \
    GENERIC(deleteTrackgroup, "mixer number",                                                               \
            "Deletes one.")                                                                                 \
    GENERIC(mixdown, "mixer keyPerFrame enforceIK continuityFrames filterLegs maxKneeAngle",                \
            "Makes one motion of the mix, which `mixType` shows. A knee may open to so many degrees, "      \
            "a decimal number: `mixdown mixer true true 0 true 166.0`.")                                    \
    GENERIC(copyMixdownToKavel, "mixer",                                                                    \
            "Makes the mixdown the rig's own motion, in place of its keys and footsteps.")                  \
    GENERIC(loadMixFile, "mixer \"file\"",                                                                  \
            "Loads a mix.")                                                                                 \
    GENERIC(saveMixFile, "mixer \"file\"",                                                                  \
            "Saves it.")                                                                                    \
    GENERIC(clearMixer, "mixer",                                                                            \
            "Deletes all trackgroups.")                                                                     \
    GENERIC(GetMixerInterval, "mixer",                                                                      \
            "From when to when clips play.")                                                                \
    GENERIC(GetNodes, "mixer",                                                                              \
            "The nodes that a mixer of host objects moves.")                                                \
    GENERIC(SetNodes, "mixer #[nodes] bake",                                                                \
            "Chooses them. With true those that leave keep the mix as keys.")                               \
    /* its trackgroups */                                                                                   \
    GENERIC(getTrack, "trackgroup number",                                                                  \
            "A track.")                                                                                     \
    GENERIC(getFilter, "trackgroup part",                                                                   \
            "Whether the group moves a part: `#lftArm`, `#rgtArm`, `#lftHand`, `#rgtHand`, `#lftLeg`, "     \
            "`#rgtLeg`, `#lftFoot`, `#rgtFoot`, `#lftPony`, `#rgtPony`, `#head`, `#horizontal`, "           \
            "`#vertical`, `#rotation`, `#spine`, `#pelvis`, `#tail`, `#prop1`, `#prop2` or `#prop3`. "      \
            "The names of legs are swapped, those of feet aren't: `#lftLeg` is the right leg.")             \
    GENERIC(setFilter, "trackgroup part on",                                                                \
            "Chooses that.")                                                                                \
    GENERIC(clearTrackgroup, "trackgroup",                                                                  \
            "Deletes the clips of all its tracks.")                                                         \
    GENERIC(appendTrack, "trackgroup kind",                                                                 \
            "Adds a `#layertrack`, whose clips stand alone, or a `#transtrack`, whose clips blend "         \
            "into each other.")                                                                             \
    GENERIC(insertTrack, "trackgroup number kind",                                                          \
            "Puts one before that of the number.")                                                          \
    GENERIC(deleteTrack, "trackgroup number",                                                               \
            "Deletes one. A trackgroup keeps its last track.")                                              \
    GENERIC(GetTrackgroupInterval, "trackgroup",                                                            \
            "From when to when its clips play.")                                                            \
    /* their tracks */                                                                                      \
    GENERIC(clearTrack, "track",                                                                            \
            "Deletes all its clips.")                                                                       \
    GENERIC(appendClip, "track \"file\" zeroFootHeight gap",                                                \
            "Adds a clip so much time after the last one; on a transition track the two overlap. The first "  \
            "begins at 0f: see `moveClip`. With "     \
            "true its feet are put on the ground.")                                                         \
    GENERIC(getClip, "track number",                                                                        \
            "A clip. A transition track counts those that play, in their order.")                           \
    GENERIC(optimizeTransitions, "track frames searchWholeClip before after",                               \
            "Searches the best moment for each transition of about that length, in whole clips or so "      \
            "many frames around.")                                                                          \
    GENERIC(optimizeClipTransition, "track frames searchWholeClip before after clipNumber",                 \
            "The same for one clip.")                                                                       \
    GENERIC(GetTrackInterval, "track",                                                                      \
            "From when to when its clips play.")                                                            \
    GENERIC(appendTavoClip, "track \"file\" gap \"mapFile\"",                                               \
            "Adds a clip to a mixer of host objects. The map file may be missing.")                         \
    /* clips */                                                                                             \
    GENERIC(moveClip, "clip time",                                                                          \
            "Moves a clip by so much time. The nearer two clips come to each other, the shorter is "        \
            "their transition, down to a cut.")                                                             \
    GENERIC(scaleClip, "clip factor",                                                                       \
            "Stretches it; a decimal number.")                                                              \
    GENERIC(loadFile, "clip which \"file\" zeroFootHeight",                                                 \
            "Gives the clip another motion: `#singleClip`, also its `#instances`, or these with their "     \
            "`#adaptations`.")                                                                              \
    GENERIC(localToScaledLocal, "clip frame",                                                               \
            "Frames of the clip's file become frames of the stretched clip.")                               \
    GENERIC(scaledLocalToLocal, "clip frame",                                                               \
            "The other way round.")                                                                         \
    GENERIC(localToGlobal, "clip frame",                                                                    \
            "Frames of the file become those of the scene.")                                                \
    GENERIC(globalToLocal, "clip frame",                                                                    \
            "The other way round.")                                                                         \
    GENERIC(globalToScaledLocal, "clip frame",                                                              \
            "Frames of the scene become those of the stretched clip.")                                      \
    GENERIC(scaledLocalToGlobal, "clip frame",                                                              \
            "The other way round.")                                                                         \
    GENERIC(globalInpoint, "clip",                                                                          \
            "The frame of the scene in which its transition begins.")                                       \
    GENERIC(globalOutpoint, "clip",                                                                         \
            "That in which the transition into it ends.")                                                   \
    GENERIC(loadTavoAnimationFile, "clip which \"file\" \"mapFile\"",                                       \
            "`loadFile` for clips of host objects. The map file may be missing.")                           \
    GENERIC(IsTimeWarpActive, "clip",                                                                       \
            "Whether its time is bent.")                                                                    \
    GENERIC(ActivateTimeWarp, "clip",                                                                       \
            "Bends it, as its time warps say; first and last are its ends.")                                \
    GENERIC(DeactivateTimeWarp, "clip",                                                                     \
            "Plays it evenly again.")                                                                       \
    GENERIC(InitializeTimeWarp, "clip",                                                                     \
            "Removes all bends.")                                                                           \
    GENERIC(GetTwOrgTime, "clip number",                                                                    \
            "A time warp's time in the clip.")                                                              \
    GENERIC(GetTwWarpTime, "clip number",                                                                   \
            "The time at which it plays that.")                                                             \
    GENERIC(GetOrgTimeAtWarpedTime, "clip time",                                                            \
            "What plays at a time.")                                                                        \
    GENERIC(GetWarpedTimeAtOrgTime, "clip time",                                                            \
            "When a time of the clip plays.")                                                               \
    GENERIC(DeleteTw, "clip number",                                                                        \
            "Deletes a time warp.")                                                                         \
    GENERIC(SetTwOrgTime, "clip number time",                                                               \
            "Changes its time in the clip.")                                                                \
    GENERIC(SetTwWarpTime, "clip number time",                                                              \
            "Changes when that plays.")                                                                     \
    GENERIC(InsertWarpAtOrgTime, "clip time",                                                               \
            "Adds a time warp. Call `ActivateTimeWarp` before.")                                            \
    /* weights of clips and tracks */                                                                       \
    GENERIC(GetWeight, "clip number",                                                                       \
            "A weight, from 0 to 1. Transition tracks have weights, too, which count from two clips on.")   \
    GENERIC(GetWeightTime, "clip number",                                                                   \
            "Its time, counted from the clip's beginning.")                                                 \
    GENERIC(DeleteWeight, "clip number",                                                                    \
            "Deletes it.")                                                                                  \
    GENERIC(SetWeight, "clip number weight",                                                                \
            "Changes it.")                                                                                  \
    GENERIC(SetWeightTime, "clip number time",                                                              \
            "Moves it.")                                                                                    \
    GENERIC(GetWeightAtTime, "clip time",                                                                   \
            "How much the clip counts at a time.")                                                          \
    GENERIC(SetWeightAtTime, "clip time weight",                                                            \
            "Adds a weight there.")                                                                         \
    /* copies */                                                                                            \
    GENERIC(numCopies, "collection kind",                                                                   \
            "How many copies a collection has: of `#posture`, `#pose` or `#track`.")                        \
    GENERIC(getCopy, "collection kind number",                                                              \
            "A copy.")                                                                                      \
    GENERIC(deleteCopy, "collection kind number",                                                           \
            "Deletes one.")                                                                                 \
    GENERIC(deleteAllCopies, "collection kind",                                                             \
            "Deletes all of that kind.")
// clang-format on

namespace kavel {

// Marks the values that the functions can be called on. local_base_class gives the address of this
// object and KavelGeneric::apply compares it, so there must be exactly one in the program: it is
// declared here and defined in generics.cpp.
extern ValueMetaClass TSKavelRootClassClass;
// Marks the functions themselves, not the values they work on. The constructor of KavelGeneric
// puts its address into class_tag, so each function object carries this class, whatever its
// operation.
extern ValueMetaClass KavelGenericClass;

// The common base that lets one function serve many kinds of values. It has a virtual method for
// each name in KAVEL_GENERICS, so a call needs no knowledge of the receiver's class: deleteSnippet
// on a flow and on a script reach different overrides through the same function. To add a
// function, add its line to the list; that yields the declaration here, the raising fallback and
// the script's function object together. After that, override it in the classes that support it,
// since until then each call ends in an error.
class TSKavelRootClass : public RigValue {
  public:
    // Each is an error where it isn't overridden. The first argument is not among the arguments.
#define DECLARE_OPERATION(name, arguments, purpose) virtual Value* name(Value** args, int count);
    // Each line of the list becomes one virtual method, and its two texts are dropped here, as
    // only the function objects need them. GENERIC(GetWeight, ...) gives virtual Value*
    // GetWeight(Value** args, int count). For "GetWeight clip 2" the clip is this, args[0] is 2
    // and count is 1. The name is used unchanged both in C++ and in scripts, so renaming a method
    // renames the script's function as well. A changed list also changes the class's virtual
    // methods, so all code that includes this header has to be compiled again.
    KAVEL_GENERICS(DECLARE_OPERATION)
#undef DECLARE_OPERATION
    Value* save(Value** args, int count) override;  // also called as saveMoFlowFile

    // Derived classes inherit this answer, and it is what gets their values past the check in
    // KavelGeneric::apply. A class that overrides it to name itself would be turned away there:
    // each function would raise the missing method error before its override was reached, although
    // the cast would have been valid.
    ValueMetaClass* local_base_class() override {
        // The address is the identity. apply compares pointers, so another ValueMetaClass object
        // with the same name wouldn't match.
        return &TSKavelRootClassClass;
    }
    // The fallback prints the fixed text TSKavelRootClass and a line end, nothing about the value
    // itself. A derived class has to override it if its printed form is to tell one value from
    // another.
    void sprin1(CharStream* stream) override;

    // They have no tracks of their own.
    Value* numsubs(Value** args, int count) override;
    // Gives undefined for whatever index is asked, without looking at the arguments, which agrees
    // with the count of 0 that numsubs gives. A derived class that does have such tracks must
    // override the count, the track and both name methods together, or the answers contradict each
    // other.
    Value* getSubAnim(Value** args, int count) override;
    // Also undefined for each index, not an empty string. Code that takes the answer as text has
    // to test for undefined first.
    Value* getSubAnimName(Value** args, int count) override;
    // Unlike the two above, this answers with an Array object and not with undefined, so a caller
    // gets a value of the same kind as from something that has names to list. A new array is made
    // for each call, so changing one doesn't affect later answers.
    Value* getSubAnimNames(Value** args, int count) override;
    // Answers undefined and ignores its arguments. As it raises no error, a caller learns only
    // from the answer that there was nothing to get.
    Value* get(Value** args, int count) override;

  protected:
    using RigValue::RigValue;
};

// A script function that is no more than a name, a help text and a pointer to an operation. All of
// them share one apply, so argument evaluation, the debugger check and the receiver check are
// written once, and the operations can rely on them. What apply doesn't check is the number and
// the types of the remaining arguments: it passes on how many there are, and each override has to
// test them before it reads args.
class KavelGeneric : public Generic {
  public:
    using Operation = Value* (TSKavelRootClass::*)(Value** args, int count);

    // The name and the operation are given separately because they needn't agree: saveMoFlowFile
    // is tied to save. The name is passed to the base class and turns up again in the messages of
    // apply. The operation must be a pointer to a member of TSKavelRootClass itself, since C++
    // doesn't convert a pointer to a derived class's member to that type implicitly. Overrides are
    // still reached, because a call through a pointer to a virtual method picks the receiver's own
    // version.
    KavelGeneric(const char* name, Operation operation, FunctionHelp help);
    // The arguments arrive unevaluated and are evaluated from left to right, the receiver first.
    // For the call of appendClip shown at the top, count is 4: the track becomes the receiver, and
    // the operation gets 3 arguments, with "walk.kav" as args[0], true as args[1] and 0f as
    // args[2]. With no arguments there is no receiver, and the call raises an error about the
    // count. A first argument of a foreign class is reported only after all the arguments have
    // been evaluated, so their side effects have happened by then. The context isn't used.
    Value* apply(Value** args, int count, CallContext* context) override;

  private:
    // Set once by the constructor and read at each call. It is a pointer to a member, so it can be
    // called only together with a receiver, as in (receiver->*operation)(...). The parentheses are
    // needed, because the call would otherwise bind to operation alone. It holds nothing about a
    // particular value, so one function object serves all receivers.
    Operation operation;
};

}  // namespace kavel
