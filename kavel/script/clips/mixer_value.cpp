/*
 * Implements the script value of a mixer: its properties, trackgroups and files, the mixdown and,
 * for mixers of host objects, the nodes. A value holds an owner and an id instead of a pointer, so
 * its methods ask Find or Get for the live BaseMixer. Get serves work that can't go on without the
 * mixer, Find serves printing and the check of the mixer's kind that precedes the count of
 * arguments. Properties are looked up in the table kProperties, whose order matters. Changes that
 * need to be seen are followed by Refresh or a redraw.
 */
#include <algorithm>

#include "kavel/engine/math/scalars.h"
#include "kavel/mixer/mixer.h"
#include "kavel/plugin/interface/master_interface.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/script/clips/mixer_values.h"
#include "kavel/script/resources.h"
#include "kavel/script/script_errors.h"
#include "kavel/script/script_names.h"
#include "kavel/script/script_rig.h"
#include "kavel/script/value_properties.h"

namespace kavel {

ValueMetaClass TSMixerClass("Mixer");

namespace {

float ShareArgument(const char* name, Value* value, const char* limit) {
    const float share = value->as_float();
    // Written as a negation so that NaN, which fails both comparisons, is refused too. The limit
    // comes as text because the same string serves the check, through stod, and the error.
    if (!(share >= 0 && share <= std::stod(limit))) RaiseOutOfRange(name, "0.0", limit);
    return share;
}

using MixerProperty = Property<BaseMixer, BaseMixer>;
// The order counts: entries for rigs alone come first, which kRigProperties relies on, and the
// name comes last, which getPropNames relies on. A null setter makes set_property raise ReadOnly,
// except for the name of a mixer of host objects, which it handles itself.
constexpr MixerProperty kProperties[] = {
    {&names::balanceMute, "boolean", "Whether the mixer leaves the rig's balance alone.",
     [](BaseMixer& m) { return boolean(m.GetBalanceMute()); },
     [](BaseMixer& m, Value* v) { m.SetBalanceMute(v == &true_value); }},
    {&names::balanceLateralRatio, "float", "How much of the balance goes sideways, from 0 to 1.",
     [](BaseMixer& m) -> Value* { return new Float(m.GetBalanceLateralRatio()); },
     [](BaseMixer& m, Value* v) {
         // The limit lies a little above 1, so 1.00005 passes here while balancePropagation
         // refuses it.
         m.SetBalanceLateralRatio(ShareArgument("balanceLateralRatio", v, "1.0001"));
     }},
    {&names::balancePropagation, "float", "How much the spine takes part in it, from 0 to 1.",
     [](BaseMixer& m) -> Value* { return new Float(m.GetBalancePropagation()); },
     [](BaseMixer& m, Value* v) { m.SetBalancePropagation(ShareArgument("balancePropagation", v, "1.0")); }},
    {&names::mixType, "name",
     "Whether the rig shows the `#rawmix` or the `#mixdown`, while `mixerMode` is on.",
     [](BaseMixer& m) -> Value* { return m.IsMixdownMode() ? names::mixdown : names::rawmix; },
     [](BaseMixer& m, Value* v) {
         // A word other than the two raises an error before the mode is touched.
         if (IsWord(v, "rawmix")) return m.SetRawMixMode();
         if (!IsWord(v, "mixdown")) RaiseError(text::NoMixType, v);
         m.SetMixdownMode();
         // The mode is read back because SetMixdownMode may leave it as it was. The script then
         // gets a warning and goes on, without an error.
         if (!m.IsMixdownMode()) Warn(text::NoMixdown);
     }},
    {&names::numTrackgroups, "int", "How many trackgroups it has.",
     [](BaseMixer& m) -> Value* { return new Integer(m.NumTrackgroups()); }, nullptr},
    {&names::isTavo, "bool", "Whether it moves host objects instead of a rig.",
     [](BaseMixer& m) { return boolean(m.IsTavoMixer()); }, nullptr},
    {&n_name, "name", "Its name, which only a mixer of host objects can change.",
     [](BaseMixer& m) -> Value* { return new String(m.GetName() ? m.GetName() : ""); }, nullptr},
};

// Keep this equal to the number of entries before numTrackgroups. FindMixerProperty compares
// addresses with it and ListProperties erases that many, so another entry for rigs alone must go
// among the first and raise this number.
constexpr int kRigProperties = 4;  // the first ones, which mixers of host objects don't have

// Returns null for a name that the table lacks, and the callers then turn to the base class. The
// address of an entry tells its position: mixType, at 3, is below 4 and is refused for a mixer of
// host objects, while numTrackgroups, at 4, is not.
const MixerProperty* FindMixerProperty(BaseMixer& mixer, Value* name) {
    const MixerProperty* const property = FindProperty(kProperties, name);
    if (property && property < kProperties + kRigProperties) RefuseHostMixer(mixer);
    return property;
}

const ReferenceChapter help("A mixer (of a rig: rig.mixer)", [] { return Describe(Show(kProperties)); });

}  // namespace

Value* TSMixer::intern(Control* controller) {
    const auto& mixer = static_cast<const BaseMixer&>(*FindRig(controller).GetMixer8());
    return RigValue::Intern<TSMixer>(TSMixerClass, controller, mixer.id);
}

// Made anew at every call: no rig keeps it in the host's cache.
Value* TSMixer::WrapTavoMixer(BaseMixer& mixer) {
    // The null owner marks a mixer without a rig; sprin1 tests for it before it asks the
    // controller for a class name.
    return Make<TSMixer>(static_cast<Control*>(nullptr), mixer.id);
}

// Uses Find instead of Get, so that printing a value whose mixer is gone writes a text and raises
// no error.
void TSMixer::sprin1(CharStream* stream) {
    BaseMixer* const mixer = Find();
    if (!mixer) return PrintDeleted(stream, "Mixer");
    CStr name = mixer->GetName();
    if (owner) owner->GetClassName(name);
    stream->format("#%s Mixer", name.Data());
}

std::vector<ShownProperty> TSMixer::ListProperties() {
    std::vector<ShownProperty> properties = Show(kProperties);
    if (Get().IsTavoMixer()) properties.erase(properties.begin(), properties.begin() + kRigProperties);
    return properties;
}

// Moves the name from the end to the front and keeps the rest in order: numTrackgroups, isTavo,
// name becomes name, numTrackgroups, isTavo. The list must not be empty, since end() - 1 needs an
// element.
Value* TSMixer::getPropNames(Value**, int) {
    std::vector<ShownProperty> properties = ListProperties();
    std::rotate(properties.begin(), properties.end() - 1, properties.end());
    return PropertyNames(properties);
}

Value* TSMixer::get_property(Value** args, int count) {
    BaseMixer& mixer = Get();
    const MixerProperty* property = FindMixerProperty(mixer, args[0]);
    return property ? property->get(mixer) : Value::get_property(args, count);
}

// Here args[0] is the new value and args[1] the property's name, whereas get_property has the name
// in args[0].
Value* TSMixer::set_property(Value** args, int count) {
    BaseMixer& mixer = Get();
    const MixerProperty* property = FindMixerProperty(mixer, args[1]);
    if (!property) return Value::set_property(args, count);
    // Must come before the test for a null setter, because the table has none for the name. A
    // rig's mixer falls through to the ReadOnly error below, and a name that is refused gives
    // false without a refresh.
    if (args[1] == n_name && mixer.IsTavoMixer()) {
        if (!mixer.SetName(args[0]->as_text())) return &false_value;  // another mixer has it
        Refresh();
        return args[0];
    }
    if (!property->set) RaiseError(text::ReadOnly, args[1]);
    property->set(mixer, args[0]);
    Refresh();
    return args[0];
}

Value* TSMixer::getTrackgroup(Value** args, int count) {
    ExpectArguments("getTrackgroup", 1, count);
    BaseMixer& mixer = Get();
    const int index = IndexArgument("getTrackgroup <mixer:mixer> <index:integer>", args[0]);
    // The index counts from 0 here: with 3 trackgroups, 0 to 2 pass, while -1 and 3 get the answer
    // for failure.
    if (index < 0 || index >= mixer.NumTrackgroups()) return NumberAnswer(false, args[0]);
    return TSMXtrackgroup::Intern(owner, mixer.trackgroups[index]->id);
}

Value* TSMixer::appendTrackgroup(Value**, int count) {
    ExpectArguments("appendTrackgroup", 0, count);
    BaseMixer& mixer = Get();
    // Inserting at the count puts the new one behind the last: with 3 trackgroups, at index 3.
    mixer.InsertTrackgroup(mixer.NumTrackgroups());
    Refresh();
    return &true_value;
}

Value* TSMixer::insertTrackgroup(Value** args, int count) {
    ExpectArguments("insertTrackgroup", 1, count);
    BaseMixer& mixer = Get();
    // The index isn't checked here: InsertTrackgroup judges it and returns false if nothing was
    // inserted, and then there is no refresh.
    const bool isDone =
        mixer.InsertTrackgroup(IndexArgument("insertTrackgroup <mixer> <index:integer>", args[0]));
    if (isDone) Refresh();
    return NumberAnswer(isDone, args[0]);
}

Value* TSMixer::deleteTrackgroup(Value** args, int count) {
    ExpectArguments("deleteTrackgroup", 1, count);
    BaseMixer& mixer = Get();
    const bool isDone =
        mixer.DeleteTrackgroup(IndexArgument("deleteTrackgroup <mixer> <index:integer>", args[0]));
    if (isDone) Refresh();
    return NumberAnswer(isDone, args[0]);
}

Value* TSMixer::mixdown(Value** args, int count) {
    constexpr const char* kUsage =
        "mixdown <mixer:mixer> <KeyPerFrame:boolean> <EnforceIkConstraints:boolean> "
        "<ContinuityRange:integer> <FilterHyperExtLegs:boolean> <MaxKneeAngle:float>";
    // The kind is checked before the arguments, so a mixer of host objects gets the error about
    // its kind even if the count is wrong as well. If Find returns null, the error comes from Get,
    // after the count.
    if (BaseMixer* hostMixer = Find()) RefuseHostMixer(*hostMixer);
    ExpectArguments("mixdown", 5, count);
    BaseMixer& mixer = Get();
    const bool keyPerFrame = SwitchArgument(kUsage, args[0]), enforceIK = SwitchArgument(kUsage, args[1]);
    // IndexArgument counts from 0, which suits positions but not a range, so the 1 is added back:
    // a script's 10 arrives as 9 and becomes 10 again.
    const int continuityRange = IndexArgument(kUsage, args[2]) + 1;
    const bool filterLegs = SwitchArgument(kUsage, args[3]);
    const float kneeAngle = Expect<Float>(kUsage, args[4], Float_class).as_float();
    if (continuityRange < 0 || continuityRange > 100) RaiseOutOfRange("mixdown", "0", "100");
    // The angle is still in degrees here; the call below divides it, so that 180 becomes about
    // 3.1416 radians. The negation refuses NaN too.
    if (!(kneeAngle >= 0 && kneeAngle <= 180)) RaiseOutOfRange("mixdown", "0.0", "180.0");
    if (!mixer.Mixdown(keyPerFrame, enforceIK, continuityRange, filterLegs, kneeAngle / kDegreesPerRadian)) {
        Warn(text::NothingToMix);
        return &false_value;
    }
    Refresh();
    return &true_value;
}

Value* TSMixer::copyMixdownToKavel(Value**, int count) {
    if (BaseMixer* hostMixer = Find()) RefuseHostMixer(*hostMixer);
    ExpectArguments("copyMixdownToKavel", 0, count);
    BaseMixer& mixer = Get();
    // Without a mixdown there is nothing to copy, so the script gets a warning and false before
    // anything is touched.
    if (!mixer.HasMixdown()) {
        Warn(text::NoMixdown);
        return &false_value;
    }
    mixer.CopyMixdownToKavel();
    RedrawNow();
    return &true_value;
}

Value* TSMixer::loadMixFile(Value** args, int count) {
    ExpectArguments("LoadMixFile", 1, count);
    const bool isLoaded = Get().LoadMixFile(args[0]->as_file_name(), 1);
    if (isLoaded) Refresh();
    return FileAnswer(isLoaded, args[0]);
}

Value* TSMixer::saveMixFile(Value** args, int count) {
    ExpectArguments("SaveMixFile", 1, count);
    return SavedFileAnswer(Get().SaveMixFile(args[0]->as_file_name()), args[0]);
}

Value* TSMixer::clearMixer(Value**, int count) {
    ExpectArguments("clearMixer", 0, count);
    Get().ClearMixer();
    Refresh();
    return &true_value;
}

Value* TSMixer::GetMixerInterval(Value**, int count) {
    ExpectArguments("getMixerInterval", 0, count);
    Interval range;
    Get().GetMixerInterval(range);
    return new TSInterval(range.Start(), range.End());
}

Value* TSMixer::GetNodes(Value**, int count) {
    // The reverse of the check in mixdown: nodes belong to mixers of host objects, so a rig's
    // mixer is refused first.
    if (BaseMixer* rigMixer = Find()) RefuseRigMixer(*rigMixer);
    ExpectArguments("getNodes", 0, count);
    INodeTab nodes;
    Get().GetNodes(nodes);
    return NodeArray(nodes);
}

Value* TSMixer::SetNodes(Value** args, int count) {
    if (BaseMixer* rigMixer = Find()) RefuseRigMixer(*rigMixer);
    ExpectArguments("setNodes", 2, count);
    BaseMixer& mixer = Get();
    // Read before the nodes, so a wrong flag is reported first if both arguments are wrong.
    const bool flag = SwitchArgument("setNodes <mixer:MXmixer> <array:node> <value:boolean>", args[1]);
    INodeTab nodes = NodesArgument(args[0]);
    mixer.SetNodes(nodes, flag);
    return &ok;
}

}  // namespace kavel
