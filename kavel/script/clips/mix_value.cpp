// What the script values of a mixer share: how they find their record, and the weights.
#include "kavel/hostmixer/host_mixers.h"
#include "kavel/mixer/window/mixer_manager.h"
#include "kavel/plugin/interface/master_interface.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/script/clips/mixer_values.h"
#include "kavel/script/resources.h"
#include "kavel/script/script_arguments.h"
#include "kavel/script/script_rig.h"
#include "kavel/script/value_properties.h"
#include "platform/host/scene/node.h"

namespace kavel {

// Returns only for mixers that don't belong to host objects; RefuseRigMixer lets just the others
// pass. Callers put them before the work that depends on the kind of mixer.
void RefuseHostMixer(BaseMixer& mixer) {
    if (mixer.IsTavoMixer()) RaiseError(text::RigMixerOnly);
}

void RefuseRigMixer(BaseMixer& mixer) {
    if (!mixer.IsTavoMixer()) RaiseError(text::HostObjectsOnly);
}

INodeTab NodesArgument(Value* array) {
    // The class has to match exactly, which is what makes the unchecked cast below valid.
    if (array->class_tag != &Array_class) RaiseError(text::NoArray);
    return NodesOfArray(static_cast<const Array&>(*array));
}

Value* NodeArray(const INodeTab& nodes) {
    auto* const array = new Array(nodes.Count());
    for (INode* node : nodes) array->append(TAVONode::intern(node));
    return array;
}

bool SwitchArgument(const char* usage, Value* value) {
    // Once the class is checked, comparing with the one true object is enough.
    return &Expect<Value>(usage, value, Boolean_class) == &true_value;
}

bool IsWord(Value* value, const char* word) {
    // A name matches by identity, since equal names are interned as one object; otherwise the text
    // is compared. So both `#instances` and "instances" are accepted.
    return value == Name::intern(word) || std::string(value->as_text()) == word;
}

int TrackTypeArgument(Value* value) {
    if (IsWord(value, "layertrack")) return kLayerTrack;
    if (IsWord(value, "transtrack")) return kTransitionTrack;
    RaiseError(text::NoTrackType, value);
}

template <class Record>
template <class Action>
void MixValue<Record>::ForEachMixer(Action action) {
    // Without an owner the value belongs to host objects, and each of their mixers is visited, as
    // the value doesn't say which one it is in. With an owner there is one mixer, and none once
    // the owner is deleted, so Find then gives null.
    if (!owner) {
        GetTavoMotionClipMaster()->ForEach([&](ClipAssociation& group) { action(group.mixer); });
    } else if (!is_deleted()) {
        action(static_cast<BaseMixer&>(*FindRig(target()).GetMixer8()));
    }
}

template <class Record>
Record* MixValue<Record>::Find() {
    Record* found = nullptr;
    // The search doesn't stop at a match, so it relies on ids being unique among the records
    // visited; otherwise the last one would win.
    const auto look = [&](Record& record) {
        if (record.id == id) found = &record;
    };
    ForEachMixer([&](BaseMixer& mixer) {
        // The mixer of an owner is the one sought, whatever its id. Only mixers of host objects
        // are told apart by id. Of these four branches, just the one for Record is compiled.
        if constexpr (std::is_same_v<Record, BaseMixer>) owner ? void(found = &mixer) : look(mixer);
        if constexpr (std::is_same_v<Record, MXtrackgroup>)
            for (const auto& group : mixer.trackgroups) look(*group);
        if constexpr (std::is_same_v<Record, MXtrack>) mixer.ForEachTrack(look);
        if constexpr (std::is_same_v<Record, MXclip>) mixer.ForEachClip(look);
    });
    return found;
}

template <class Record>
Record& MixValue<Record>::Get() {
    // Values without an owner have no rig to check. Find follows on every call, because the value
    // keeps an id and not a pointer, and so notices when the record has gone.
    if (owner) CheckRig();
    Record* record = Find();
    if (!record) throw RuntimeError(get_deleted_obj_err_message(), error_class_name());
    return *record;
}

template <class Record>
void MixValue<Record>::Refresh() {
    TheMixerManager.UpdateDisplay();
    RedrawNow();
}

// The template bodies are in this file, so other files can link only against the record types
// listed here.
template class MixValue<BaseMixer>;
template class MixValue<MXtrackgroup>;
template class MixValue<MXtrack>;
template class MixValue<MXclip>;

// ---- Weights

namespace {

float WeightArgument(const char* function, Value* value) {
    const float weight = value->as_float();
    // Both ends are allowed, and the negated form refuses NaN as well.
    if (!(weight >= 0 && weight <= 1)) RaiseOutOfRange(function, "0.0f", "1.0f");
    return weight;
}

}  // namespace

template <class Record>
Value* WeightedValue<Record>::Changed(bool isChanged) {
    // A change that didn't happen is a warning and the answer false, so a script can go on.
    isChanged ? this->Refresh() : Warn(text::NoWeightOrWarp);
    return boolean(isChanged);
}

template <class Record>
Value* WeightedValue<Record>::GetWeight(Value** args, int count) {
    ExpectArguments("GetWeight", 1, count);
    Record& record = this->Get();
    return new Float(record.GetWeight(IndexArgument("getWeight <index:integer>", args[0])));
}

template <class Record>
Value* WeightedValue<Record>::GetWeightTime(Value** args, int count) {
    ExpectArguments("GetWeightTime", 1, count);
    Record& record = this->Get();
    return TSTime::intern(record.GetWeightTime(IndexArgument("getWeightTime <index:integer>", args[0])));
}

template <class Record>
Value* WeightedValue<Record>::DeleteWeight(Value** args, int count) {
    ExpectArguments("deleteWeight", 1, count);
    Record& record = this->Get();
    // For clips the index goes straight to DeleteWeight, whose answer decides: 1 becomes 0, and 0
    // becomes -1 and isn't stopped here. For tracks IndexArgument handles it first.
    constexpr bool takesAnyNumber = std::is_same_v<Record, MXclip>;
    return Changed(record.DeleteWeight(
        takesAnyNumber ? args[0]->as_int() - 1 : IndexArgument("deleteWeight <index:integer>", args[0])));
}

template <class Record>
Value* WeightedValue<Record>::SetWeight(Value** args, int count) {
    ExpectArguments("SetWeight", 2, count);
    Record& record = this->Get();
    // Read ahead of the weight, so a bad index is reported first.
    const int index = IndexArgument("setWeight <index:integer> <weight:float>", args[0]);
    return Changed(record.SetWeight(index, WeightArgument("setWeight", args[1])));
}

template <class Record>
Value* WeightedValue<Record>::SetWeightTime(Value** args, int count) {
    ExpectArguments("SetWeightTime", 2, count);
    Record& record = this->Get();
    const int index = IndexArgument("setWeightTime <index:integer>  <time:timevalue>", args[0]);
    return Changed(record.SetWeightTime(index, args[1]->as_time()));
}

template <class Record>
Value* WeightedValue<Record>::GetWeightAtTime(Value** args, int count) {
    ExpectArguments("GetWeightAtTime", 1, count);
    return new Float(this->Get().GetWeightAtTime(args[0]->as_time()));
}

template <class Record>
Value* WeightedValue<Record>::SetWeightAtTime(Value** args, int count) {
    ExpectArguments("setWeightAtTime", 2, count);
    Record& record = this->Get();
    const int time = args[0]->as_time();
    // The record answers with a number, and -1 means that nothing was set. 0 counts as success, so
    // the result can't be used as a boolean directly.
    return Changed(record.SetWeightAtTime(time, WeightArgument("setWeightAtTime", args[1])) != -1);
}

// Only tracks and clips get the weight functions; the other two records have no instance here.
template class WeightedValue<MXtrack>;
template class WeightedValue<MXclip>;

}  // namespace kavel
