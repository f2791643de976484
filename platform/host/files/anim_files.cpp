/*
 * Stores the tracks of chosen nodes in a container behind a signature and brings such tracks back
 * onto nodes of the scene. Save writes all controllers into one stream and then gives each object
 * its part of it. Load reads the file and the optional map and checks the stored values before it
 * touches the scene, then pairs stored and present tracks by name. PutIntoTrack either assigns the
 * loaded controller or copies its keys. Tracks handed out for either job go back through
 * FreeTracks.
 */
#include "platform/host/files/anim_files.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <map>
#include <memory>

#include "platform/host/controllers/control.h"
#include "platform/host/controllers/keyed_track.h"
#include "platform/host/core/class_desc.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/edit/animate.h"
#include "platform/host/files/anim_maps.h"
#include "platform/host/files/scene_container.h"
#include "platform/host/files/scene_stream.h"
#include "platform/host/host_user.h"
#include "platform/host/scene/node.h"
#include "platform/windows/dialog.h"
#include "platform/windows/new_file.h"
#include "platform/windows/user.h"

namespace {

// The host's services for animation files, known under their ids as long as the layer is loaded.
struct Services {
    // Registers the addresses of its own members, which are constructed before this body runs. The
    // object must therefore never be copied or moved elsewhere.
    Services() {
        AddCoreService(ANIMATION_FILES_INTERFACE, &files);
        AddCoreService(WALK_SWITCH_INTERFACE, &walkSwitch);
    }
    IAnimationFiles files;
    IWalkSwitch walkSwitch;
} services;

// The container of scenes follows these bytes, so that neither is taken for the other. Its tree has a node
// for each node of the scene, and below it the tracks.
constexpr std::string_view SIGNATURE = "TAVANIMS";

// Keep `bytes` as long as `contents` is in use: the data of the stored objects are spans, which
// own nothing.
struct AnimationFile {
    std::string bytes;
    SceneContents contents;

    bool Read(const char* path) {
        std::string error;
        // A file shorter than the signature compares unequal as well, so the subtraction of its 8
        // bytes below can't wrap around.
        if (!ReadFileBytes(path, bytes) || bytes.compare(0, SIGNATURE.size(), SIGNATURE) != 0) return false;
        auto* content = reinterpret_cast<const uint8_t*>(bytes.data()) + SIGNATURE.size();
        return ReadContainer({content, bytes.size() - SIGNATURE.size()}, contents, error);
    }
};

Control* AsControl(Animatable* track) {
    return static_cast<Control*>(track->GetInterface(INTERFACE_CONTROL));
}

// Null when the class yields no Control or the stored data doesn't load. An object of another kind
// is deleted right away, so nothing leaks.
std::unique_ptr<Control> MakeController(const StoredObject& stored) {
    ReferenceTarget* made = ClassDirectory::Get().NewObject(stored.type.superClass, stored.type.id);
    std::unique_ptr<Control> control(dynamic_cast<Control*>(made));
    if (made && !control) made->DeleteThis();
    ILoad load(stored.data.data(), stored.data.size());
    if (control && control->Load(&load) != IO_OK) control.reset();
    return control;
}

// False for numbers that only a damaged file has.
bool HasPossibleValues(Control& track) {
    constexpr float MOST = 1e7f;
    const auto isPossible = [&track](int t) {
        // Filled with zeros, so the places that a track with fewer numbers leaves untouched pass
        // the test.
        std::array<float, 12> numbers{};  // as many as a matrix has
        Interval valid = Interval::AllTime();
        track.GetValue(t, numbers.data(), valid, METHOD_ABSOLUTE);
        // A NaN fails as well, since comparing it with the limit is false.
        return std::all_of(numbers.begin(), numbers.end(),
                           [](float number) { return std::abs(number) <= MOST; });
    };
    for (int i = 0; i < track.NumKeys(); ++i)
        if (!isPossible(track.GetKeyTime(i))) return false;
    // A track without keys skips the loop, so its constant is tested here.
    return isPossible(0);
}

// Every key of a track with all that it says, or its constant.
void CopyKeys(Control& from, Control& to) {
    auto value = [&](int t) {
        KeyedValue read;
        Interval valid = Interval::AllTime();
        from.GetValue(t, read.numbers.data(), valid, METHOD_ABSOLUTE);
        return read;
    };
    // Old keys must go first, or those at other times would stay among the copied ones.
    to.DeleteKeys(KEYS_ALL);
    {
        // With animating off the value counts as the constant, so a track without keys is complete
        // after this block. The inner scope ends before animating is turned on for the keys.
        AnimateScope constant(false);
        KeyedValue first = value(from.NumKeys() > 0 ? from.GetKeyTime(0) : 0);
        to.SetValue(0, first.numbers.data());
    }
    AnimateScope keys(true);
    for (int i = 0; i < from.NumKeys(); ++i) {
        KeyedValue key = value(from.GetKeyTime(i));
        to.SetValue(from.GetKeyTime(i), key.numbers.data());
    }
    auto* source = static_cast<IKeyControl*>(from.GetInterface(INTERFACE_KEYS));
    auto* target = static_cast<IKeyControl*>(to.GetInterface(INTERFACE_KEYS));
    // Controllers of different classes share only times and values. The full key records are
    // copied just between equal classes, whose layout is the same.
    if (!source || !target || from.ClassID() != to.ClassID()) return;
    // Rounds up to whole records: if a KeyRecord had 16 bytes and a key 40, 40 / 16 + 1 gives 3
    // records, room for 48 bytes.
    std::vector<KeyRecord> buffer(source->KeySize() / sizeof(KeyRecord) + 1);
    for (int i = 0; i < source->CountKeys(); ++i) {
        source->ReadKey(i, buffer.data());
        // Writes over the keys that SetValue made in the loop above, which is why the values have
        // to be set before the records.
        target->WriteKey(i, buffer.data());
    }
}

// What was loaded comes into a track of the scene.
void PutIntoTrack(std::unique_ptr<Control> loaded, const XMLAnimTreeEntry& track) {
    auto* slave = static_cast<IMixSlave*>(track.anim->GetInterface(INTERFACE_MIX_SLAVE));
    if (!slave) {
        // Once assigned, the controller belongs to the scene and the pointer lets go of it; if
        // refused, it is deleted on return.
        if (track.client->AssignController(loaded.get(), track.subNumber)) loaded.release();
        return;
    }
    // A slave stays where it is and only takes the keys, into its proxy if it has one, otherwise
    // into itself. The loaded controller is then freed.
    Control* proxy = slave->GetProxyControl();
    CopyKeys(*loaded, proxy ? *proxy : *AsControl(track.anim));
}

char* NewText(const std::string& text) {
    char* copy = new char[text.size() + 1];
    std::memcpy(copy, text.c_str(), text.size() + 1);
    return copy;
}

}  // namespace

void IAnimationFiles::SetBusy(int on) {
    busy = on != 0;
}

bool IAnimationFiles::ChooseFiles(AnimationFileChoice& choice) {
    // A choice without a single animation file counts as cancelled, even if a map was chosen.
    bool accepted = TakePrepared(choice) && !choice.animations.empty();
    std::string names;
    for (const std::string& file : choice.animations) names += file + "\n";
    User::log.push_back({Shown::Dialog, 0, "Animation Files", names, accepted ? IDOK : IDCANCEL});
    return accepted;
}

const char* IAnimationFiles::AnimationExtension() {
    return "tva";
}

const char* IAnimationFiles::MapExtension() {
    return "tvm";
}

std::string IAnimationFiles::AnimationFolder() {
    return GetCOREInterface()->Folder(Interface::FOLDER_CLIPS);
}

bool IAnimationFiles::Save(const char* file, const Tab<INode*>& nodes) {
    SceneContents contents;
    Interval range = GetCOREInterface()->GetAnimRange();
    contents.rangeStart = range.Start();
    contents.rangeEnd = range.End();
    contents.ticksPerFrame = GetTicksPerFrame();
    ISave save;
    std::vector<size_t> ends;  // of each object's data
    Tab<NodeAndAnims*> lists = Tracks(nodes, false, false, false);
    for (const NodeAndAnims* listed : lists) {
        if (!listed->node) continue;
        // The index that the node's entry gets in the next line; its tracks refer to it as their
        // parent.
        int parent = static_cast<int>(contents.trackView.size());
        // The first -1 means no parent, the last no object. Load and NodeNames tell nodes from
        // tracks by that negative object number.
        contents.trackView.push_back({-1, listed->node->Name(), {}, false, -1});
        for (const XMLAnimTreeEntry& track : listed->tracks) {
            Control* control = AsControl(track.anim);
            std::unique_ptr<Control> baked;  // of a track that can't be stored itself
            if (auto* own =
                    static_cast<IUnReplaceableControl*>(control->GetInterface(INTERFACE_UNREPLACEABLE))) {
                // The replacement is a new controller owned by `baked`, which keeps it alive until
                // it has been saved below.
                baked.reset(own->BakeReplacement());
                control = baked.get();
            }
            // A track whose replacement is missing, or whose controller has references of its own,
            // is left out entirely, without an entry in the tree.
            if (!control || control->NumRefs() > 0) continue;
            contents.trackView.push_back(
                {parent, track.GetName(), {}, false, static_cast<int>(contents.objects.size())});
            StoredObject stored;
            stored.type = {control->SuperClassID(), control->ClassID()};
            contents.objects.push_back(stored);
            control->Save(&save);
            save.FinishAll();
            ends.push_back(save.Bytes().size());
        }
    }
    FreeTracks(lists);
    // Taken only after the last object is written, since the stream may move its bytes while it
    // grows. Ends of 10 and 25 give the first object 10 bytes from 0 and the second 15 bytes from
    // 10.
    std::span<const uint8_t> data = save.Bytes();
    for (size_t i = 0, start = 0; i < ends.size(); start = ends[i++])
        contents.objects[i].data = data.subspan(start, ends[i] - start);
    std::vector<uint8_t> bytes = WriteContainer(contents);
    bytes.insert(bytes.begin(), SIGNATURE.begin(), SIGNATURE.end());
    return WriteWholeFile(file, bytes.data(), bytes.size());
}

int IAnimationFiles::Load(const char* file, const Tab<INode*>& nodes, int, int, bool useMap,
                          const char* mapFile) {
    AnimationFile stored;
    TrackMap map;
    if (!stored.Read(file) || (useMap && !ReadTrackMap(mapFile, map))) return 0;
    // One impossible value refuses the whole file while the scene is still untouched. Objects that
    // can't be made are passed over here and skipped again below.
    for (const StoredObject& object : stored.contents.objects) {
        const std::unique_ptr<Control> control = MakeController(object);
        if (control && !HasPossibleValues(*control)) return 0;
    }
    Tab<NodeAndAnims*> lists = Tracks(nodes, false, false, false);
    // The entries point into `lists`, so FreeTracks has to wait until the last track is placed.
    std::multimap<std::string, const XMLAnimTreeEntry*> tracks;
    for (const NodeAndAnims* listed : lists)
        for (const XMLAnimTreeEntry& track : listed->tracks) tracks.emplace(track.GetName(), &track);

    PluginCall call;  // what is replaced goes at the end
    int loaded = 0;
    for (const StoredTrackEntry& entry : stored.contents.trackView) {
        if (entry.object < 0) continue;
        std::vector<std::string> targets{entry.name};
        if (useMap) {
            targets.clear();
            // With a map one stored track may drive several of the scene, and one that the map
            // doesn't name drives none.
            for (const auto& [inFile, inScene] : map)
                if (inFile == entry.name) targets.push_back(inScene);
        }
        for (const std::string& target : targets) {
            auto track = tracks.find(target);
            if (track == tracks.end()) continue;
            // Made anew for each target, since PutIntoTrack takes the controller over.
            std::unique_ptr<Control> control = MakeController(stored.contents.objects[entry.object]);
            // On a mismatch the scene track stays in the table, free for a later entry of that
            // name.
            if (!control || control->SuperClassID() != track->second->anim->SuperClassID()) continue;
            PutIntoTrack(std::move(control), *track->second);
            // A track is filled once only; the next entry of the same name gets another one, or
            // none when they are used up.
            tracks.erase(track);
            ++loaded;
        }
    }
    FreeTracks(lists);
    return loaded > 0;
}

std::vector<std::pair<char*, char*>> IAnimationFiles::NodeNames(const char* file) {
    AnimationFile stored;
    std::vector<std::pair<char*, char*>> names;
    if (!stored.Read(file)) return names;
    for (const StoredTrackEntry& entry : stored.contents.trackView)
        if (entry.object < 0) names.emplace_back(NewText(entry.name), nullptr);
    return names;
}
