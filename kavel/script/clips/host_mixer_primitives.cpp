// Mixers of host objects, by their number or by an object that they move.
#include "kavel/hostmixer/host_mixers.h"
#include "kavel/hostmixer/tavo_mixer_manager.h"
#include "kavel/script/clips/mixer_values.h"
#include "kavel/script/resources.h"
#include "kavel/script/rig_primitive.h"
#include "kavel/script/script_arguments.h"
#include "kavel/script/script_errors.h"
#include "platform/host/base/tab.h"
#include "platform/host/files/anim_files.h"
#include "platform/host/script/wrapper.h"

namespace kavel {
namespace {

// Scripts count from 1.
int MixerIndex(Value* number) {
    // With three mixers, 1 to 3 pass and become 0 to 2. Without any mixer, every number is
    // refused.
    const int index = number->as_int();
    if (index < 1 || index > TheTavoMixerManager.NumTavoMixers()) RaiseError(text::IndexOutOfRange, number);
    return index - 1;
}

// The cast isn't checked at run time, so the mixers given here have to be BaseMixer objects. Null
// becomes undefined, which a script can test for.
Value* MixerOrUndefined(IMixer8* mixer) {
    return mixer ? TSMixer::WrapTavoMixer(static_cast<BaseMixer&>(*mixer)) : &undefined;
}

Value* numTavoMixers(Value**, int count) {
    // The error takes the name of the C++ function, so functions here need the same name as their
    // entry in the table below.
    ExpectCount(__func__, 0, count);
    return new Integer(TheTavoMixerManager.NumTavoMixers());
}

// getTavoMixer 1, or getTavoMixer $box
Value* getTavoMixer(Value** args, int count) {
    ExpectCount(__func__, 1, count);
    // A number out of range raises an error, but a value that is neither an integer nor a node
    // just gives undefined.
    if (IsInteger(args[0])) return MixerOrUndefined(TheTavoMixerManager.GetNthTavoMixer(MixerIndex(args[0])));
    if (args[0]->class_tag != &TAVONode_class) return &undefined;
    return MixerOrUndefined(TheTavoMixerManager.GetTavoMixer(args[0]->as_node()));
}

// removeTavoMixer 1 bake unused
Value* removeTavoMixer(Value** args, int count) {
    ExpectCount(__func__, 3, count);
    const int index = MixerIndex(args[0]);
    // The last flag is still converted and passed on, so a script has to give a boolean there.
    const bool bake = args[1]->as_bool(), unused = args[2]->as_bool();
    TheTavoMixerManager.RemoveNthTavoMixer(index, bake, unused);
    return &ok;
}

// What other plug-ins put into an array: nodes with the tracks that are meant.
Tab<NodeAndAnims*> TracksOfArray(const Array& array) {
    Tab<NodeAndAnims*> tracks;
    for (int i = 0; i < array.count(); ++i) {
        // Elements of another kind give null in one of the two casts and are skipped, as are
        // entries without a node. An array of plain nodes therefore leaves this list empty.
        auto* const value = dynamic_cast<InterfaceValue*>(array.at(i));
        auto* entry = value ? dynamic_cast<NodeAndAnims*>(value->interface) : nullptr;
        if (entry && entry->GetNode()) tracks.Append(1, &entry);
    }
    return tracks;
}

// addTavoMixer #($box, $camera) "Props"
Value* addTavoMixer(Value** args, int count) {
    ExpectCount(__func__, 2, count);
    if (!IsOfClass(args[0], Array_class)) return &undefined;
    const auto& array = static_cast<const Array&>(*args[0]);
    // The same array is read twice, once for tracks and once for nodes.
    Tab<NodeAndAnims*> tracks = TracksOfArray(array);
    INodeTab nodes = NodesOfArray(array);
    const char* const name = args[1]->as_text();
    const bool isEmpty = tracks.Count() + nodes.Count() == 0;
    // Tracks take precedence: if the array yields even one, the plain nodes in it aren't passed
    // on. Only without tracks are the nodes used.
    const bool isMade = tracks.Count() ? TheTavoMixerManager.AddTavoMixer(tracks, name)
                                       : !isEmpty && TheTavoMixerManager.AddTavoMixer(nodes, name);
    if (!isMade) Warn(text::NoHostMixer);
    // Three answers: undefined when the array held nothing usable, false when the manager made no
    // mixer, true when it did. The first two also warn.
    return isEmpty ? &undefined : boolean(isMade);
}

// Functions that change the mixers have 0 where the others have READS_ONLY.
RigPrimitive primitives[] = {
    {"numTavoMixers", "themixer", numTavoMixers, Primitive::READS_ONLY, "",
     "How many mixers of host objects there are."},
    {"getTavoMixer", "themixer", getTavoMixer, Primitive::READS_ONLY, "number",
     "A mixer by its number from 1, or by a node that it moves."},
    {"removeTavoMixer", "themixer", removeTavoMixer, 0, "number bake unused",
     "Deletes a mixer. With `bake` the objects keep its motion as keys. The last boolean has no effect."},
    {"addTavoMixer", "themixer", addTavoMixer, 0, "#[nodes] \"name\"",
     "Makes a mixer for those nodes, which `getTavoMixer` gives."},
};

const ReferenceChapter help("Mixers of host objects", primitives);

}  // namespace
}  // namespace kavel
