/*
 * Gives script values of clips their properties. Two constant tables pair each property name with
 * a type, a help text, a getter and, where it can be written, a setter; reading and writing fetch
 * the live clip, look up the name and call that function on it. The printed list, the list of
 * names and the reference chapters come from the same tables. Clips of host objects do without the
 * tail of the first table and have the second one besides. Setters of times check against the
 * clip's other times as they are at that moment.
 */
#include <algorithm>

#include "kavel/mixer/mixer.h"
#include "kavel/script/clips/mixer_values.h"
#include "kavel/script/resources.h"
#include "kavel/script/script_names.h"
#include "kavel/script/value_properties.h"
#include "platform/host/core/scene_time.h"

namespace kavel {

ValueMetaClass TSMXclipClass("MXClip");

namespace {

// For error messages only; the checks themselves compare ticks. The integer division drops a part
// of a frame: at 160 ticks per frame, 400 ticks read as "2".
std::string InFrames(int ticks) {
    return std::to_string(ticks / GetTicksPerFrame());
}

// Both ends are allowed. If low lies above high, no time passes and every value is refused.
int TimeBetween(const char* name, Value* value, int low, int high) {
    const int time = value->as_time();
    if (time < low || time > high) RaiseOutOfRange(name, InFrames(low).c_str(), InFrames(high).c_str());
    return time;
}

// Of a transition's two eases, which share its length.
float EaseArgument(const char* name, Value* value, float other) {
    // A NaN fails the first comparison and is refused. The small excess over 1 allows for float
    // rounding in the sum. With the other ease at 0.3, 0.7 passes, while 0.8 makes 1.1 and is
    // refused.
    const float ease = value->as_float();
    if (ease >= 0 && ease + other <= 1.0001f) return ease;
    char room[16];
    // The upper end in the message is what the other ease leaves over: 0.7 when that is 0.3.
    std::snprintf(room, sizeof room, "%.01f", 1 - other);
    RaiseOutOfRange(name, "0.0", room);
}

// The position is the number kept in transFocus, so `#focusLftFoot` is 2; both the getter and the
// setter rely on this order. The entries are addresses of the name variables, which are known at
// compile time, and the names are only read through them when a script asks.
constexpr Name* const* kFocusNames[] = {&names::focusAuto, &names::focusCom, &names::focusLftFoot,
                                        &names::focusRgtFoot, &names::focusBthFeet};

using ClipProperty = Property<MXclip, MXclip>;
// One getter for each int member given as template argument, so the time properties needn't repeat
// the same lambda.
template <int MXclip::*time>
constexpr auto kReadTime = [](MXclip& c) -> Value* { return TSTime::intern(c.*time); };

// A null setter makes a property read-only, which set_property reports. The order matters beyond
// display: kRigProperties counts from the end of this table and kBehind in getPropNames from its
// start, so a new entry may mean changing either.
constexpr ClipProperty kProperties[] = {
    {&names::orgstart, "timevalue", "First time of its file.", kReadTime<&MXclip::orgstart>, nullptr},
    {&names::orgend, "timevalue", "Last time of its file.", kReadTime<&MXclip::orgend>, nullptr},
    {&names::trimstart, "timevalue", "From where the file plays.", kReadTime<&MXclip::trimstart>,
     [](MXclip& c, Value* v) {
         const int t = v->as_time();
         // Equal times are allowed here, unlike with `globstart` and `globend`. SetTrimTimes takes
         // both ends, so the other one is passed back as it is.
         if (t > c.trimend) RaiseTooLarge("trimstart", InFrames(c.trimend).c_str());
         c.SetTrimTimes(t, c.trimend);
     }},
    {&names::trimend, "timevalue", "To where it plays.", kReadTime<&MXclip::trimend>,
     [](MXclip& c, Value* v) {
         const int t = v->as_time();
         if (t < c.trimstart) RaiseTooSmall("trimend", InFrames(c.trimstart).c_str());
         c.SetTrimTimes(c.trimstart, t);
     }},
    {&names::globstart, "timevalue", "When it begins in the scene.", kReadTime<&MXclip::globstart>,
     [](MXclip& c, Value* v) {
         const int t = v->as_time();
         // The start must lie strictly before the present end: for a clip from frame 0 to 100, a
         // `globstart` of 100 or 200 is refused. moveClip makes no such comparison.
         if (t >= c.globend) RaiseTooLarge("globstart", InFrames(c.globend).c_str());
         c.SetGlobalStart(t);
     }},
    {&names::globend, "timevalue", "When it ends there.", kReadTime<&MXclip::globend>,
     [](MXclip& c, Value* v) {
         const int t = v->as_time();
         if (t <= c.globstart) RaiseTooSmall("globend", InFrames(c.globstart).c_str());
         c.SetGlobalEnd(t);
     }},
    {&n_scale, "float", "How far it is stretched, as a factor.",
     [](MXclip& c) -> Value* { return new Float(float(c.GetScale())); },
     [](MXclip& c, Value* v) { c.SetScale(ScaleArgument(v)); }},
    {&names::transInpt, "timevalue", "When the transition to the next clip begins, in the stretched clip.",
     kReadTime<&MXclip::transInpt>,
     [](MXclip& c, Value* v) {
         // The trim times are in the unstretched clip and have to be converted before they are
         // compared with transition times. If the trimmed start lands on 10, the earlier
         // transition ends at 25 and the trimmed end lands on 60, then 25 to 60 is allowed. This
         // keeps the clip's two transitions from overlapping.
         const int low = std::max(c.prevTransOutpt, c.LocalToScaledLocal(c.trimstart));
         c.SetTransInpt(TimeBetween("transInpt", v, low, c.LocalToScaledLocal(c.trimend)));
     }},
    {&names::transRolling, "boolean", "Whether it goes on moving in that transition, else it stands.",
     [](MXclip& c) { return boolean(c.transRolling); },
     [](MXclip& c, Value* v) { v == &true_value ? c.SetTransRollingOn() : c.SetTransRollingOff(); }},
    {&names::transEasein, "float",
     "How slowly the transition begins, from 0 to 1; both eases together at most 1.",
     [](MXclip& c) -> Value* { return new Float(c.transEasein); },
     [](MXclip& c, Value* v) {
         // SetTransEase takes both eases at once, so the one that isn't being set goes back
         // unchanged, and it is also the one that limits the new value.
         c.SetTransEase(EaseArgument("transEasein", v, c.transEaseout), c.transEaseout);
     }},
    {&names::transEaseout, "float", "How slowly it ends.",
     [](MXclip& c) -> Value* { return new Float(c.transEaseout); },
     [](MXclip& c, Value* v) {
         c.SetTransEase(c.transEasein, EaseArgument("transEaseout", v, c.transEasein));
     }},
    {&names::prevTransOutpt, "timevalue", "When the transition from the clip before ends.",
     kReadTime<&MXclip::prevTransOutpt>,
     [](MXclip& c, Value* v) {
         // The mirror of `transInpt`: the transition from the clip before must end by the time the
         // next one begins, or by the trimmed end if that comes first.
         const int high = std::min(c.transInpt, c.LocalToScaledLocal(c.trimend));
         c.SetPrevTransOutpt(TimeBetween("transOutpt", v, c.LocalToScaledLocal(c.trimstart), high));
     }},
    {&names::prevTransRolling, "boolean", "Whether it moves in that one.",
     [](MXclip& c) { return boolean(c.prevTransRolling); },
     [](MXclip& c, Value* v) { v == &true_value ? c.SetPrevTransRollingOn() : c.SetPrevTransRollingOff(); }},
    {&names::fileName, "string", "Its motion file.",
     [](MXclip& c) -> Value* { return new String(c.GetFileAsset().FileName()); }, nullptr},
    {&names::numWeights, "int", "How many weights it has.",
     [](MXclip& c) -> Value* { return new Integer(c.NumWeights()); }, nullptr},
    {&names::numTimeWarps, "int", "How many time warps it has.",
     [](MXclip& c) -> Value* { return new Integer(c.NumTimeWarps()); }, nullptr},
    {&names::isTavo, "boolean", "Whether it moves host objects.",
     [](MXclip& c) { return boolean(c.IsTavoClip()); }, nullptr},
    {&names::transAngle, "float", "How far the next clip is turned to the right, in degrees.",
     [](MXclip& c) -> Value* { return new Float(c.transAngle); },
     [](MXclip& c, Value* v) { c.SetTransAngle(v->as_float()); }},
    {&names::transFocus, "name",
     "What the transition keeps in place: `#focusAuto`, `#focusCom`, `#focusLftFoot`, `#focusRgtFoot` or "
     "`#focusBthFeet`.",
     [](MXclip& c) -> Value* {
         const int focus = c.transFocus;
         // A number without a name answers false instead of reading outside the table.
         if (focus < 0 || focus >= int(std::size(kFocusNames))) return &false_value;
         return *kFocusNames[focus];
     },
     [](MXclip& c, Value* v) {
         // Tries the names in order and stores the position of the one that fits. The error below
         // is reached only when none does.
         for (int i = 0; i < int(std::size(kFocusNames)); ++i)
             if (IsWord(v, (*kFocusNames[i])->text())) return void(c.SetTransFocus(i));
         RaiseError(text::NotNamed, v);
     }},
};

// Counts `transAngle` and `transFocus`, which therefore have to stay at the end of kProperties.
// FindClipProperty, ListProperties and getPropNames all cut the table at this point.
constexpr int kRigProperties = 2;  // the last ones, which clips of host objects don't have

// Clips of host objects have these in their place.
template <void (MXclip::*read)(bool*, bool*, bool*), void (MXclip::*write)(bool, bool, bool), int axis>
constexpr ClipProperty AxisProperty(Name* const* name, const char* purpose) {
    // The clip hands out and takes its three flags together, so one property stands for one axis
    // of the three.
    return {name, "boolean", purpose,
            [](MXclip& c) {
                bool on[3] = {};
                (c.*read)(&on[0], &on[1], &on[2]);
                return boolean(on[axis]);
            },
            [](MXclip& c, Value* v) {
                // The other two flags are read first so that they survive the write. With true,
                // false, true and axis 1 set to true, all three are written as true.
                bool on[3] = {};
                (c.*read)(&on[0], &on[1], &on[2]);
                on[axis] = v->as_bool();
                (c.*write)(on[0], on[1], on[2]);
            }};
}
// Fixes the two accessors and leaves the axis open: 0 is yaw, 1 pitch and 2 roll, in the order of
// the accessors' arguments.
template <int axis>
constexpr auto TurnProperty =
    AxisProperty<&MXclip::GetTransYawPitchRoll, &MXclip::SetTransYawPitchRoll, axis>;
template <int axis>
constexpr auto MoveProperty = AxisProperty<&MXclip::GetTransXYZ, &MXclip::SetTransXYZ, axis>;

template <int axis>
constexpr ClipProperty AngleProperty(Name* const* name, const char* purpose) {
    return {name, "float", purpose, [](MXclip& c) -> Value* { return new Float(c.settings.angles[axis]); },
            [](MXclip& c, Value* v) {
                float angles[3] = {};
                // As with the flags, all three angles are written together: from 10, 20, 30 a
                // pitch of 45 makes 10, 45, 30.
                c.GetTransYawPitchRollAngles(&angles[0], &angles[1], &angles[2]);
                angles[axis] = v->as_float();
                c.SetTransYawPitchRollAngles(angles[0], angles[1], angles[2]);
            }};
}

// Builds a new array on each read. A script that alters this array doesn't alter the clip; it has
// to assign the array to the property.
template <void (MXclip::*read)(INodeTab&)>
Value* ReadNodes(MXclip& clip) {
    INodeTab nodes;
    (clip.*read)(nodes);
    return NodeArray(nodes);
}

constexpr ClipProperty kHostProperties[] = {
    {&names::tavoMapFile, "string", "Which of its objects moves which of the scene.",
     [](MXclip& c) -> Value* { return new String(c.GetMapFileAsset().FileName()); }, nullptr},
    {&names::velocityBlends, "node_array",
     "Nodes that move on with the speed of both clips in the transition. Clips of the track that have none "
     "of these "
     "settings yet take them over once, when the mix is played: change each clip after that.",
     ReadNodes<&MXclip::GetVelocityBlends>,
     [](MXclip& c, Value* v) { c.SetVelocityBlends(NodesArgument(v)); }},
    TurnProperty<0>(&names::transYaw, "Whether the yaw of `velocityBlends` goes on, too."),
    TurnProperty<1>(&names::transPitch, "The same for their pitch."),
    TurnProperty<2>(&names::transRoll, "The same for their roll."),
    AngleProperty<0>(&names::transYawAngle, "An extra yaw of the next clip, in degrees."),
    AngleProperty<1>(&names::transPitchAngle, "The same for its pitch."),
    AngleProperty<2>(&names::transRollAngle, "The same for its roll."),
    MoveProperty<0>(&names::transX, "Whether `velocityBlends` go on along x."),
    MoveProperty<1>(&names::transY, "The same along y."),
    MoveProperty<2>(&names::transZ, "The same along z."),
    {&names::subBlendNodes, "node_array", "Nodes that move beside one of these.",
     ReadNodes<&MXclip::GetSubBlendNodes>, [](MXclip& c, Value* v) { c.SetSubBlendNodes(NodesArgument(v)); }},
    {&names::subBlendNodesParents, "node_array", "Beside which one, in the same order.",
     ReadNodes<&MXclip::GetSubBlendNodesParents>,
     [](MXclip& c, Value* v) {
         const INodeTab parents = NodesArgument(v);
         // Parents are matched to nodes by position, so there must be as many as the clip has
         // `subBlendNodes` now. Scripts have to set those first: with two of them, an array of one
         // parent is refused.
         if (parents.Count() != int(c.settings.subBlendNodes.size())) RaiseError(text::OneParentEach);
         c.SetSubBlendNodesParents(parents);
     }},
};

const ReferenceChapter help("A clip on the mixer", [] { return Describe(Show(kProperties)); });
const ReferenceChapter hostHelp("A clip on a mixer of host objects, besides",
                                [] { return Describe(Show(kHostProperties)); });

const ClipProperty* FindClipProperty(MXclip& clip, Value* name) {
    // The host table comes first, so that one of its names on any other clip raises the error
    // about the mixer and isn't treated as unknown.
    if (const ClipProperty* property = FindProperty(kHostProperties, name)) {
        RefuseRigMixer(*clip.mixer);
        return property;
    }
    const ClipProperty* const property = FindProperty(kProperties, name);
    // The place in the table tells whether the property belongs to the tail that host clips lack.
    // The null test has to come first. A null result means that neither table knows the name, and
    // the callers then turn to Value.
    if (property && property >= std::end(kProperties) - kRigProperties) RefuseHostMixer(*clip.mixer);
    return property;
}

}  // namespace

float ScaleArgument(Value* value) {
    const float scale = value->as_float();
    // Written as a negation so that NaN is refused too; `scale <= 0` would let it through.
    if (!(scale > 0)) RaiseNotAbove("scale", "0.0");
    return scale;
}

Value* TSMXclip::Intern(Control* owner, int id) {
    return RigValue::Intern<TSMXclip>(TSMXclipClass, owner, id);
}

// Uses Find, not Get, so printing a deleted clip writes a text instead of raising an error. A clip
// without an owner belongs to a mixer of host objects.
void TSMXclip::sprin1(CharStream* stream) {
    if (!Find()) return PrintDeleted(stream, "MXclip");
    if (!owner) return stream->write("Tavo MixerClip");
    CStr name;
    owner->GetClassName(name);
    stream->format("#%s MixerClip", name.Data());
}

std::vector<ShownProperty> TSMXclip::ListProperties() {
    std::vector<ShownProperty> properties = Show(kProperties);
    if (!Get().IsTavoClip()) return properties;
    // The tail goes before the host properties are added, while it still is at the end of the
    // list.
    properties.resize(properties.size() - kRigProperties);
    for (const ShownProperty& property : Show(kHostProperties)) properties.push_back(property);
    return properties;
}

Value* TSMXclip::showProperties(Value** args, int count) {
    return ShowProperties(ListProperties(), args, count, "   .");
}

// What belongs to the transition stands with it.
Value* TSMXclip::getPropNames(Value**, int) {
    // The number of entries up to and including `transInpt`, the first that concerns the
    // transition.
    constexpr int kBehind = 8;
    std::vector<ShownProperty> properties = ListProperties();
    const auto own = properties.begin() + (std::size(kProperties) - kRigProperties);
    // Moves everything from `own` to the end in behind `transInpt`. For most clips these are
    // `transAngle` and `transFocus`; for clips of host objects the same position holds the first
    // of the host properties, so all of those move.
    std::rotate(properties.begin() + kBehind, own, properties.end());
    return PropertyNames(properties);
}

Value* TSMXclip::get_property(Value** args, int count) {
    MXclip& clip = Get();
    const ClipProperty* property = FindClipProperty(clip, args[0]);
    return property ? property->get(clip) : Value::get_property(args, count);
}

// The new value is args[0] and the name args[1], while get_property has the name in args[0].
Value* TSMXclip::set_property(Value** args, int count) {
    MXclip& clip = Get();
    const ClipProperty* property = FindClipProperty(clip, args[1]);
    if (!property) return Value::set_property(args, count);
    // Must come before the call, since read-only entries have no function to call.
    if (!property->set) RaiseError(text::ReadOnly, args[1]);
    property->set(clip, args[0]);
    // Reached only if the setter accepted the value; one that raises an error leaves without a
    // refresh.
    Refresh();
    return args[0];
}

}  // namespace kavel
