/*
 * Lets scripts read and change a mixer track, add clips to it and optimise its transitions. A
 * table of properties serves reading, writing and listing; the methods check their arguments, find
 * the live track through Get and leave the work to it. A change that succeeds ends in Refresh,
 * while an append or optimisation that fails gives its answer or warning without it. The list of
 * transitions is rebuilt before it is counted or walked here. Tracks of rigs and of host objects
 * share this class, and each kind of clip is refused on the wrong mixer.
 */
#include "kavel/mixer/mixer.h"
#include "kavel/script/clips/mixer_values.h"
#include "kavel/script/resources.h"
#include "kavel/script/script_errors.h"
#include "kavel/script/script_names.h"
#include "kavel/script/value_properties.h"

namespace kavel {

ValueMetaClass TSMXtrackClass("MXTrack");

namespace {

using TrackProperty = Property<MXtrack, MXtrack>;
// Every row has a getter and get_property calls it without a check, so a new row needs one too. A
// row without a setter is read-only. The getters take a track that they may change, because
// counting the blends rebuilds them first.
constexpr TrackProperty kProperties[] = {
    {&names::tracktype, "name",
     "`#layertrack` or `#transtrack`. A layer track has one row: clips of the second one go.",
     [](MXtrack& t) -> Value* {
         return t.tracktype == kTransitionTrack ? names::transtrack : names::layertrack;
     },
     [](MXtrack& t, Value* v) { t.SetTrackType(TrackTypeArgument(v)); }},
    {&names::mute, "boolean", "Leaves the track out.", [](MXtrack& t) { return boolean(t.mute); },
     [](MXtrack& t, Value* v) { t.SetMute(v == &true_value); }},
    {&names::solo, "boolean", "Plays it alone.", [](MXtrack& t) { return boolean(t.solo); },
     [](MXtrack& t, Value* v) { t.SetSolo(v == &true_value); }},
    {&names::transPreserveHgt, "boolean",
     "Whoever climbed stairs stays up there in the clips behind them, else each clip lies as "
     "high as in its file. Needs a clip on the track.",
     [](MXtrack& t) { return boolean(t.GetTransPreserveHgt()); },
     [](MXtrack& t, Value* v) { t.SetTransPreserveHgt(v == &true_value); }},
    {&names::numClips, "int", "How many clips it has.",
     [](MXtrack& t) -> Value* { return new Integer(int(t.rowA.size() + t.rowB.size())); }, nullptr},
    {&names::numTransClips, "int", "How many clips blend into each other; false for a layer track.",
     [](MXtrack& t) -> Value* {
         if (t.tracktype != kTransitionTrack) return &false_value;
         t.RebuildTransitions();
         return new Integer(t.NumTransitions());
     },
     nullptr},
    {&names::numWeights, "int", "How many weights it has.",
     [](MXtrack& t) -> Value* { return new Integer(t.NumWeights()); }, nullptr},
    {&names::isTavo, "bool", "Whether it moves host objects.",
     [](MXtrack& t) { return boolean(t.IsTavoTrack()); }, nullptr},
};

// What both optimising methods have in common, already checked; entireClip holds 0 or 1.
struct SearchArguments {
    int length, entireClip, before, after;
};

// Zero passes; a negative length raises an error that carries the given name.
int LengthArgument(const char* name, int length) {
    if (length < 0) RaiseTooSmall(name, "0");
    return length;
}

SearchArguments ReadSearch(const char* usage, Value** args) {
    // IndexArgument makes a script's number count from 0, which is wrong for a length: 20 comes
    // back as 19, and the added 1 makes it 20 again.
    const int length = IndexArgument(usage, args[0]) + 1;
    const bool entireClip = SwitchArgument(usage, args[1]);
    const int before = IndexArgument(usage, args[2]) + 1, after = IndexArgument(usage, args[3]) + 1;
    // Values in braces are evaluated from left to right, so of several negative numbers the first
    // in this order is reported.
    return {LengthArgument("PreferredTransLength", length), entireClip,
            LengthArgument("SearchRangeBefore", before), LengthArgument("SearchRangeAfter", after)};
}

// A macro, so that the compiler can join it with the method's name, and for one method with a
// further argument, into a single literal.
#define SEARCH_USAGE                                                              \
    " <track:MXtrack> <PreferredTransLength:integer> <SearchEntireClip:boolean> " \
    "<SearchRangeBefore:integer> <SearchRangeAfter:integer>"

const ReferenceChapter help("A track on the mixer", [] { return Describe(Show(kProperties)); });

}  // namespace

Value* TSMXtrack::Intern(Control* owner, int id) {
    // The qualification is needed: within this class a plain Intern means this very function,
    // which hides the template of the base.
    return RigValue::Intern<TSMXtrack>(TSMXtrackClass, owner, id);
}

void TSMXtrack::sprin1(CharStream* stream) {
    // Find gives null for a deleted track, so printing one raises no error. The owner is tested
    // next because a track of host objects has none to ask for a name.
    if (!Find()) return PrintDeleted(stream, "MXtrack");
    if (!owner) return stream->write(" Tavo MixerTrack");
    CStr name;
    owner->GetClassName(name);
    stream->format("#%s MixerTrack", name.Data());
}

std::vector<ShownProperty> TSMXtrack::ListProperties() {
    // Only for its check: a deleted track raises an error instead of listing properties.
    Get();
    return Show(kProperties);
}

Value* TSMXtrack::get_property(Value** args, int count) {
    MXtrack& track = Get();
    const TrackProperty* property = FindProperty(kProperties, args[0]);
    return property ? property->get(track) : Value::get_property(args, count);
}

Value* TSMXtrack::set_property(Value** args, int count) {
    MXtrack& track = Get();
    const TrackProperty* property = FindProperty(kProperties, args[1]);
    if (!property) return Value::set_property(args, count);
    // Stops a write to a read-only row before the missing setter would be called.
    if (!property->set) RaiseError(text::ReadOnly, args[1]);
    property->set(track, args[0]);
    Refresh();
    return args[0];
}

Value* TSMXtrack::clearTrack(Value**, int count) {
    ExpectArguments("clear", 0, count);
    Get().ClearTrack();
    Refresh();
    return &true_value;
}

Value* TSMXtrack::appendClip(Value** args, int count) {
    // Comes before the arguments are counted, so a track on the host's mixer is refused whatever
    // was passed. For a deleted track Find gives null and the error is left to Get below.
    if (MXtrack* hostTrack = Find()) RefuseHostMixer(*hostTrack->mixer);
    ExpectArguments("appendClip", 3, count);
    MXtrack& track = Get();
    const bool zeroFootHeight = SwitchArgument(
        "appendClip <track:MXtrack> <fname:string> <ZeroFootHgt:boolean> <interval:timevalue>", args[1]);
    const std::string file = args[0]->as_file_name();
    const int gap = LengthArgument("interval", args[2]->as_time());
    // A file that could not be appended is answered with its name, and nothing is refreshed.
    if (!track.AppendClip(file.c_str(), zeroFootHeight, gap)) return FileAnswer(false, args[0]);
    Refresh();
    return &true_value;
}

// appendTavoClip track "box.tva" 0f, or with a map file behind
Value* TSMXtrack::appendTavoClip(Value** args, int count) {
    // The reverse of the check in appendClip: here it is a rig's mixer that is refused.
    if (MXtrack* rigTrack = Find()) RefuseRigMixer(*rigTrack->mixer);
    // The message counts the track too, so 3 stands for track, file and interval.
    if (count != 2 && count != 3) throw ArgCountError("appendTavoClip", 3, count + 1);
    MXtrack& track = Get();
    const std::string file = args[0]->as_file_name();
    const int gap = LengthArgument("interval", args[1]->as_time());
    const std::string map = count == 3 ? args[2]->as_file_name() : "";
    // The track gets null in place of an empty map name.
    if (!track.AppendTavoClip(file.c_str(), map.empty() ? nullptr : map.c_str(), gap))
        return FileAnswer(false, args[0]);
    Refresh();
    return &true_value;
}

// On a transition track in the order in which they play.
Value* TSMXtrack::getClip(Value** args, int count) {
    ExpectArguments("getClip", 1, count);
    MXtrack& track = Get();
    const int index = IndexArgument("getClip <index:integer>", args[0]);
    std::vector<const MXclip*> clips;
    if (track.tracktype == kTransitionTrack) {
        // Without this the list could still show the order from before the last change to the
        // clips.
        track.RebuildTransitions();
        for (const auto& played : track.transitions) clips.push_back(played.clip);
    } else {
        track.ForEachClip([&](const MXclip& clip) { clips.push_back(&clip); });
    }
    // Clip 1 of a script is clips[0]. With 4 clips, 0 and 5 arrive as -1 and 4 and are turned away
    // here.
    if (index < 0 || index >= int(clips.size())) return NumberAnswer(false, args[0]);
    return TSMXclip::Intern(owner, clips[index]->id);
}

// The common end of both optimising methods. Finding nothing to optimise is a warning and false,
// not an error, so a script can go on.
Value* TSMXtrack::Optimized(bool isDone) {
    isDone ? Refresh() : Warn(text::NoTransitions);
    return boolean(isDone);
}

Value* TSMXtrack::optimizeTransitions(Value** args, int count) {
    ExpectArguments("optimizeTransitions", 4, count);
    MXtrack& track = Get();
    const SearchArguments search = ReadSearch("optimizeTransitions" SEARCH_USAGE, args);
    return Optimized(
        track.OptimizeTransitions(search.length, search.entireClip, search.before, search.after));
}

Value* TSMXtrack::optimizeClipTransition(Value** args, int count) {
    constexpr const char* kUsage = "optimizeClipTransition" SEARCH_USAGE " <ClipIndex:integer>";
    ExpectArguments("optimizeClipTransition", 5, count);
    MXtrack& track = Get();
    // Stays as it is, counted from 0, since it is a position and not a length: clip 2 is passed on
    // as 1.
    const int index = IndexArgument(kUsage, args[4]);
    const SearchArguments search = ReadSearch(kUsage, args);
    return Optimized(
        track.OptimizeClipTransition(search.length, search.entireClip, search.before, search.after, index));
}

Value* TSMXtrack::GetTrackInterval(Value**, int count) {
    ExpectArguments("getTrackInterval", 0, count);
    Interval range;
    // The track fills in the range, whose ends are then copied into a value for the script.
    Get().GetTrackInterval(range);
    return new TSInterval(range.Start(), range.End());
}

}  // namespace kavel
