/*
 * Lets scripts read and edit a trackgroup of a mixer. The value is interned by its owner and the
 * group's id, and its methods look the group up anew at each call, with `Find` where it may be
 * gone and with `Get` where it is needed. Plain properties come from one table, which also feeds
 * the help; the node filter stands outside it, because it belongs to groups that move host
 * objects. Such groups are filtered by nodes and those of rigs by body parts, so the filter
 * methods refuse the other kind of mixer first. Methods that change tracks end with `Refresh`.
 */
#include "kavel/mixer/mixer.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/script/clips/mixer_values.h"
#include "kavel/script/resources.h"
#include "kavel/script/script_names.h"
#include "kavel/script/value_properties.h"

namespace kavel {

ValueMetaClass TSMXtrackgroupClass("MXTrackgroup");

namespace {

// The legs and ponytails of scripts are those of the mirrored sides.
constexpr std::pair<const char*, int> kFilterParts[] = {
    {"lftArm", 0},  {"rgtArm", 1},      {"lftHand", 2},   {"rgtHand", 3},   {"lftFoot", 6},
    {"rgtFoot", 7}, {"lftLeg", 5},      {"rgtLeg", 4},    {"lftPony", 18},  {"rgtPony", 17},
    {"head", 10},   {"horizontal", 13}, {"vertical", 12}, {"rotation", 14}, {"spine", 8},
    {"pelvis", 11}, {"tail", 9},        {"prop1", 19},    {"prop2", 20},    {"prop3", 21}};

// Gives -1 for an unknown name, which callers must test before they use the result as an index.
// Sides come out crossed for legs: "lftLeg" gives 5 and "rgtLeg" gives 4.
int PartFromName(Value* name) {
    for (const auto& [known, part] : kFilterParts)
        if (IsWord(name, known)) return part;
    return -1;
}

using GroupProperty = Property<MXtrackgroup, MXtrackgroup>;
// A null setter marks a property as read-only, and `set_property` raises an error for it. The
// order matters too: `getPropNames` swaps the first two.
constexpr GroupProperty kProperties[] = {
    {&names::numTracks, "int", "How many tracks it has.",
     [](MXtrackgroup& g) -> Value* { return new Integer(g.NumTracks()); }, nullptr},
    {&n_name, "string", "Its name.", [](MXtrackgroup& g) -> Value* { return new String(g.GetName()); },
     [](MXtrackgroup& g, Value* v) { g.SetName(v->as_text()); }},
    {&names::isTavo, "bool", "Whether it moves host objects.",
     [](MXtrackgroup& g) { return boolean(g.IsTavoTrackgroup()); }, nullptr},
};

const ReferenceChapter help("A trackgroup on the mixer", [] {
    std::vector<ShownProperty> shown = Show(kProperties);
    shown.push_back(
        {names::tavoFilter, "node_array", "Of a mixer of host objects: the nodes that the group moves."});
    return Describe(shown);
});

}  // namespace

Value* TSMXtrackgroup::Intern(Control* owner, int id) {
    return RigValue::Intern<TSMXtrackgroup>(TSMXtrackgroupClass, owner, id);
}

// Uses `Find`, so that a value whose group was deleted can still be printed.
void TSMXtrackgroup::sprin1(CharStream* stream) {
    MXtrackgroup* group = Find();
    if (!group) return PrintDeleted(stream, "MXtrackgroup");
    stream->format("MixerTrackgroup: #%s", group->GetName());
}

std::vector<ShownProperty> TSMXtrackgroup::ListProperties() {
    std::vector<ShownProperty> properties = Show(kProperties);
    if (Get().IsTavoTrackgroup()) properties.push_back({names::tavoFilter, "node_array"});
    return properties;
}

Value* TSMXtrackgroup::getPropNames(Value**, int) {
    std::vector<ShownProperty> properties = ListProperties();
    // Puts the name before the number of tracks, so scripts get name, numTracks, isTavo and then,
    // for host objects, the filter.
    std::swap(properties[0], properties[1]);
    return PropertyNames(properties);
}

Value* TSMXtrackgroup::get_property(Value** args, int count) {
    MXtrackgroup& group = Get();
    // Must be handled before the table is searched, which doesn't know this name.
    if (args[0] == names::tavoFilter) {
        RefuseRigMixer(*group.mixer);
        INodeTab nodes;
        group.GetTavoFilter(nodes);
        return NodeArray(nodes);
    }
    const GroupProperty* property = FindProperty(kProperties, args[0]);
    return property ? property->get(group) : Value::get_property(args, count);
}

// The new value comes first and the property's name second, while `get_property` has the name
// first.
Value* TSMXtrackgroup::set_property(Value** args, int count) {
    MXtrackgroup& group = Get();
    if (args[1] == names::tavoFilter) {
        RefuseRigMixer(*group.mixer);
        group.SetTavoFilter(NodesArgument(args[0]));
        return args[0];
    }
    const GroupProperty* property = FindProperty(kProperties, args[1]);
    if (!property) return Value::set_property(args, count);
    // Without this test a read-only property would call a null function pointer.
    if (!property->set) RaiseError(text::ReadOnly, args[1]);
    property->set(group, args[0]);
    return args[0];
}

Value* TSMXtrackgroup::getTrack(Value** args, int count) {
    ExpectArguments("getTrack", 1, count);
    MXtrackgroup& group = Get();
    const int index = IndexArgument("getTrack <trackgroup:MXtrackgroup> <index:integer>", args[0]);
    // The index counts from 0 here: with 3 tracks, 0 to 2 pass and 3 is answered as a failure.
    if (index < 0 || index >= group.NumTracks()) return NumberAnswer(false, args[0]);
    return TSMXtrack::Intern(owner, group.tracks[index]->id);
}

Value* TSMXtrackgroup::getFilter(Value** args, int count) {
    // The kind of mixer is tested before the arguments. A group that isn't found passes here and
    // is left to `Get` below, after the name has been checked.
    if (MXtrackgroup* group = Find()) RefuseHostMixer(*group->mixer);
    ExpectArguments("getFilter", 1, count);
    const int part = PartFromName(args[0]);
    if (part < 0) RaiseError(text::NotNamed, args[0]);
    return boolean(Get().GetFilter(part));
}

Value* TSMXtrackgroup::setFilter(Value** args, int count) {
    if (MXtrackgroup* hostGroup = Find()) RefuseHostMixer(*hostGroup->mixer);
    ExpectArguments("setFilter", 2, count);
    MXtrackgroup& group = Get();
    const bool on =
        SwitchArgument("setFilter <trackgroup:MXtrackgroup> <track:name> <value:boolean>", args[1]);
    const int part = PartFromName(args[0]);
    if (part < 0) RaiseError(text::NotNamed, args[0]);
    group.SetFilter(part, on);
    RedrawNow();
    // Tells whether the filter has a place for the part, not whether it is on: with 19 places,
    // "lftPony" (18) gives true and "prop1" (19) false.
    return boolean(part < group.filter.Size());
}

Value* TSMXtrackgroup::clearTrackgroup(Value**, int count) {
    ExpectArguments("clear", 0, count);
    Get().ClearTrackgroup();
    Refresh();
    return &true_value;
}

Value* TSMXtrackgroup::appendTrack(Value** args, int count) {
    ExpectArguments("appendTrack", 1, count);
    MXtrackgroup& group = Get();
    // The number of tracks is the index just behind the last one, so with 3 tracks the new one
    // goes to 3.
    group.InsertTrack(group.NumTracks(), TrackTypeArgument(args[0]));
    Refresh();
    return &true_value;
}

Value* TSMXtrackgroup::insertTrack(Value** args, int count) {
    ExpectArguments("insertTrack", 2, count);
    MXtrackgroup& group = Get();
    const int index =
        IndexArgument("insertTrack <trackgroup:MXtrackgroup> <index:integer> <tracktype:name>", args[0]);
    const bool isDone = group.InsertTrack(index, TrackTypeArgument(args[1]));
    Refresh();
    return NumberAnswer(isDone, args[0]);
}

Value* TSMXtrackgroup::deleteTrack(Value** args, int count) {
    ExpectArguments("deleteTrack", 1, count);
    MXtrackgroup& group = Get();
    const int index = IndexArgument("deleteTrack <trackgroup:MXtrackgroup> <index:integer>", args[0]);
    const bool isDone = group.DeleteTrack(index);
    Refresh();
    // A failure at index 0 is taken as the refusal to delete the last track, which gets a warning
    // of its own. Success, or failure at another index, is answered by the number given.
    if (isDone || index != 0) return NumberAnswer(isDone, args[0]);
    Warn(text::LastTrackStays);
    return &false_value;
}

Value* TSMXtrackgroup::GetTrackgroupInterval(Value**, int count) {
    ExpectArguments("getTrackgroupInterval", 0, count);
    Interval range;
    Get().GetTrackgroupInterval(range);
    return new TSInterval(range.Start(), range.End());
}

}  // namespace kavel
