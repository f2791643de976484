// Keys of a rig: reading, adding and setting them. Keys count from 1 in scripts.
#include "kavel/engine/keys/part_ids.h"
#include "kavel/footsteps/footprint_control.h"
#include "kavel/plugin/controllers/body_control.h"
#include "kavel/plugin/interface/master_interface.h"
#include "kavel/plugin/modes/mode_switches.h"
#include "kavel/plugin/resources.h"
#include "kavel/script/key_values.h"
#include "kavel/script/resources.h"
#include "kavel/script/rig_primitive.h"
#include "kavel/script/script_arguments.h"
#include "kavel/script/script_errors.h"
#include "kavel/script/script_rig.h"
#include "platform/host/script/script_thread.h"

namespace kavel {
namespace {

// Turns the script's number, which starts at 1, into the index from 0 that both key wrappers take.
// With five keys, number 3 becomes index 2, while 0 and 6 raise NoSuchKey.
Value* getKey(Value** args, int count) {
    ExpectCount(__func__, 2, count);
    const int number = args[1]->as_int();
    Control* controller = ScriptRig::OfController(args[0]).controller;
    // The range is tested before the key interface, so a number out of range gives NoSuchKey
    // whatever interfaces the controller has.
    if (number < 1 || number > controller->NumKeys()) RaiseError(text::NoSuchKey, args[1]);
    if (!controller->GetInterface(INTERFACE_KEYS)) RaiseError(text::NoKeys, args[0]);
    // Footsteps have a key class of their own, so the class ID must be tested before a wrapper is
    // chosen. Both wrappers keep the controller and an index, which here is number - 1.
    return controller->ClassID() == FOOTPRINT_CONTROL_CLASS_ID ? TSKavelFSKey::intern(controller, number - 1)
                                                               : TSKavelKey::intern(controller, number - 1);
}

// addNewKey controller time #select #interpolate
Value* addNewKey(Value** args, int count) {
    ExpectAtLeast(__func__, 2, count);
    const int time = TimeArgument(args[1]);
    const ScriptRig rig = ScriptRig::OfController(args[0]);
    // Footsteps and the body are turned away by class ID before the lock is looked at and before
    // anything is changed.
    if (rig.controller->ClassID() == FOOTPRINT_CONTROL_CLASS_ID) RaiseError(text::NoNewFootstepKey);
    if (rig.controller->ClassID() == BODY_CONTROL_CLASS_ID) RaiseError(text::NoBodyTrack);
    rig.RefuseWhenLocked();
    unsigned flags = 0;
    // Options start at the third argument, may stand in either order and may be repeated, since
    // each one only sets its bit. An unknown option raises a type error here, before a key has
    // been added. Without options flags stays 0.
    for (int i = 2; i < count; ++i) {
        if (args[i] == n_select) {
            flags |= ADD_SELECT_ONLY;
        } else if (args[i] == n_interpolate) {
            flags |= ADD_INTERPOLATED;
        } else {
            RaiseTypeError(text::NoAddOption, args[i]);
        }
    }
    rig.controller->AddNewKey(time, flags);
    // The result of AddNewKey is not used, so the new key is looked up by its time. A negative
    // index means that no key is there.
    const int key = rig.controller->KeyIndex(time);
    if (key < 0) RaiseError(text::KeyNotAdded);
    // KeyIndex already counts from 0, so the index goes in without the - 1 of getKey.
    return TSKavelKey::intern(rig.controller, key);
}

// setKey node horizontal vertical turn: the three choose tracks of the centre of mass.
Value* setKey(Value** args, int count) {
    ExpectPositional(__func__, 4, args, count);
    const ScriptRig rig = ScriptRig::OfNode(args[0]);
    // The first argument is a node and not a controller: the rig and the part to key both come
    // from it. Both refusals come before the key is set.
    rig.RefuseWhileKeysRest();
    rig.RefuseWhenLocked();
    // All three arguments are converted before SetKey runs, so one that fails to convert leaves
    // the rig as it was.
    const bool horizontal = args[1]->as_bool();
    const bool vertical = args[2]->as_bool();
    const bool turn = args[3]->as_bool();
    rig->SetKey(script_time(), rig.node, horizontal, vertical, turn);
    return &ok;
}

// The keys that hold a hand or foot in place, let it slide on a surface or free it.
Value* SetIKKey(const char* primitive, Value** args, int count, void (IKavMaster::*set)(int t, INode* node)) {
    // The name comes from the caller, so that an error about the arguments names the primitive
    // that the script called and not this helper.
    ExpectPositional(primitive, 1, args, count);
    const ScriptRig rig = ScriptRig::OfNode(args[0]);
    rig.RefuseWhileKeysRest();
    rig.RefuseWhenLocked();
    // Keys of this kind are refused on an upper layer, the opposite of setSnapKey, which asks for
    // one.
    rig.RefuseOnUpperLayer();
    int part = 0, link = 0, limb = 0, digits = 0;
    // GetLimbGroupParts reads part, so it may run only once GetIdLink has filled it in; the ||
    // keeps that order. Only the success of the two calls counts here: link, limb and digits are
    // not read afterwards. A node that is no limb gets a warning and not an error.
    if (!rig->GetIdLink(rig.node, part, link) || !GetLimbGroupParts(part, &limb, &digits))
        Warn(text::LimbsOnly, args[0]);
    (*rig.*set)(script_time(), rig.node);
    return &ok;
}

// This and the next two primitives differ only in the member function that they hand to SetIKKey,
// which does the checks and makes the call. __func__ has to be taken here, because inside the
// helper it would give the helper's name.
Value* setPlantedKey(Value** args, int count) {
    return SetIKKey(__func__, args, count, &IKavMaster::SetPlantedKey);
}

Value* setSlidingKey(Value** args, int count) {
    return SetIKKey(__func__, args, count, &IKavMaster::SetSlidingKey);
}

Value* setFreeKey(Value** args, int count) {
    return SetIKKey(__func__, args, count, &IKavMaster::SetFreeKey);
}

// Works on the whole rig, so it takes a controller where setKey takes a node.
Value* setSelectedKey(Value** args, int count) {
    ExpectCount(__func__, 1, count);
    const ScriptRig rig = ScriptRig::OfController(args[0]);
    rig.RefuseWhileKeysRest();
    rig.RefuseWhenLocked();
    rig.TellWithoutSelection();
    // No node is passed, which leaves the choice of parts to the selection. The three tracks of
    // the body are all switched on, as there are no arguments to choose them by.
    rig->SetKey(script_time(), nullptr, true, true, true);
    return &ok;
}

// Passes neither a time nor a node: what is repeated, and at which keys, comes from what the
// master itself holds.
Value* setMultipleKeys(Value** args, int count) {
    ExpectCount(__func__, 1, count);
    const ScriptRig rig = ScriptRig::OfController(args[0]);
    rig.RefuseWhenLocked();
    rig->SetMultipleKeys();
    return &ok;
}

Value* doSetMultipleKeysDlg(Value** args, int count) {
    ExpectCount(__func__, 1, count);
    const ScriptRig rig = ScriptRig::OfController(args[0]);
    // The lock is tested before the dialog opens, so a locked rig is reported without showing it.
    rig.RefuseWhenLocked();
    rig->DoSetMultipleKeysDlg();
    return &ok;
}

// Does nothing while the base layer is current.
Value* setSnapKey(Value** args, int count) {
    ExpectPositional(__func__, 1, args, count);
    const ScriptRig rig = ScriptRig::OfNode(args[0]);
    rig.RefuseWhileKeysRest();
    // On the base layer the script gets a warning and goes on; the primitive still returns ok.
    if (!rig.Internal().IsUpperLayerActive()) Warn(text::NeedUpperLayer);
    rig->SetSnapKey(script_time(), rig.node);
    return &ok;
}

// getIKActive controller part: here the part is its id, which counts from 0.
Value* getIKActive(Value** args, int count) {
    // Only reads, so neither the lock nor a mode stands in its way. The part goes to the master
    // unchanged, without the - 1 that getKey applies: 4 asks for the left leg.
    ExpectCount(__func__, 2, count);
    const ScriptRig rig = ScriptRig::OfController(args[0]);
    return boolean(rig->GetIKActive(script_time(), args[1]->as_int()));
}

Value* resetAllLimbKeys(Value** args, int count) {
    ExpectCount(__func__, 1, count);
    const ScriptRig rig = ScriptRig::OfController(args[0]);
    // Only the mixer is refused here, whereas collapseMoveAllMode refuses a longer list of modes.
    rig.RefuseInModes(ModeMixer);
    rig.RefuseWhenLocked();
    rig->ResetAllLimbKeys();
    return &ok;
}

Value* collapseMoveAllMode(Value** args, int count) {
    ExpectCount(__func__, 1, count);
    const ScriptRig rig = ScriptRig::OfController(args[0]);
    rig.Internal();
    // The modes are bits, so one call covers all six of them. The modes, the lock and the layer
    // are checked before the motion is changed.
    rig.RefuseInModes(ModeFigure | ModeMotionFlow | ModeInPlace | ModeInPlaceX | ModeInPlaceY | ModeMixer);
    rig.RefuseWhenLocked();
    rig.RefuseOnUpperLayer();
    rig->CollapseMoveAllMode(false);
    return &ok;
}

// Each row ties a script name to its function, its flags, its parameter names and its help text,
// so a change of arguments has to be made in the function and in the row. READS_ONLY marks the two
// that change nothing, getKey and getIKActive. SetIKKey has no row, as scripts reach it through
// its three wrappers.
RigPrimitive primitives[] = {
    {"getKey", "kavel", getKey, Primitive::READS_ONLY, "controller number",
     "A key as a value with properties; keys count from 1. Of the footsteps' controller: a footstep."},
    {"addNewKey", "kavel", addNewKey, 0, "controller time #select #interpolate",
     "Adds a key with the value that the motion has there. With #select it alone is selected; #interpolate "
     "has no effect."},
    {"setMultipleKeys", "kavel", setMultipleKeys, 0, "rig",
     "Repeats the last drag in a viewport at each selected key of the parts that it changed. What scripts "
     "move is no drag."},
    {"doSetMultipleKeysDlg", "kavel", doSetMultipleKeysDlg, 0, "rig",
     "Opens the dialog that selects many keys at once."},
    {"getIKActive", "kavel", getIKActive, Primitive::READS_ONLY, "rig part",
     "Whether a limb is held in place at the script's time. This function alone counts parts from 0: left "
     "arm 0, right arm 1, left leg 4, right leg 5."},
    {"setKey", "kavel", setKey, 0, "node horizontal vertical turn",
     "Sets a key for the node's part as it is at the script's time. The three booleans choose tracks of the "
     "body and matter only for its node."},
    {"setSelectedKey", "kavel", setSelectedKey, 0, "rig", "Sets a key for every part that is selected."},
    {"setPlantedKey", "kavel", setPlantedKey, 0, "node",
     "Sets a key up to which a hand or foot stays where it was at the key before. Moved since then, it goes "
     "back there."},
    {"setSlidingKey", "kavel", setSlidingKey, 0, "node",
     "Sets a key that holds a hand or foot where it is now, and lets it slide there from the key before."},
    {"setFreeKey", "kavel", setFreeKey, 0, "node",
     "Sets a key that lets a hand or foot go. It leaves behind the last key that holds it: plant it a frame "
     "before, if it is to hold on until then."},
    {"resetAllLimbKeys", "kavel", resetAllLimbKeys, 0, "rig",
     "Solves the held keys of all limbs anew, for example after the figure was changed."},
    {"collapseMoveAllMode", "kavel", collapseMoveAllMode, 0, "rig",
     "Makes what the rig was moved by in `moveAllMode` part of its motion."},
    {"setSnapKey", "kavel", setSnapKey, 0, "node",
     "On an upper layer: sets a key with which the part is as it is on the layers below."},
};

// Has to stay below the table: objects in one source file are initialised in the order of their
// definition, and the chapter is built from the rows.
const ReferenceChapter help("Keys", primitives);

}  // namespace
}  // namespace kavel
