#include "platform/host/files/scene_loader.h"

#include <algorithm>

#include "platform/host/controllers/control.h"
#include "platform/host/core/class_desc.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/files/assets.h"
#include "platform/host/files/scene_file.h"
#include "platform/host/scene/node.h"
#include "platform/host/scene/node_monitor.h"
#include "platform/host/scene/param_block.h"
#include "platform/host/track_view/track_tree.h"

namespace {

// A count and not a flag, so that a load inside another does not end the quiet of the outer one.
int running = 0;  // loads between their first object and their last reference

struct Quiet {
    Quiet() { ++running; }
    ~Quiet() { --running; }
};

// A dependent that is no target itself does not keep anything alive, so it is not counted.
bool IsKept(ReferenceTarget* target) {
    return std::ranges::any_of(target->Dependents(),
                               [](ReferenceMaker* dependent) { return dependent->AsTarget(); });
}

int FindItem(ITrackViewNode* node, const StoredTrackEntry& entry) {
    for (int i = 0; i < node->ItemCount(); ++i) {
        if (node->ItemId(i) == entry.id && node->ItemName(i) == entry.name) return i;
    }
    return -1;
}

}  // namespace

bool SceneIsLoading() {
    return running > 0;
}

SceneLoader::SceneLoader(const SceneContents& contents, bool merge, std::unordered_map<int, INode*> standIns)
    : contents(contents),
      merge(merge),
      standIns(std::move(standIns)),
      objects(contents.objects.size()),
      made(contents.objects.size()),
      trackNodes(contents.trackView.size()),
      dropped(contents.trackView.size()) {}

SceneLoader::~SceneLoader() {
    // RunCallbacks takes a callback off the queue before calling it, so these are the ones that
    // did not get their turn.
    for (PostLoadCallback* callback : callbacks) delete callback;
}

void SceneLoader::Load() {
    {
        PluginCall call;  // whatever loses its last keeper on the way goes at the end
        // Declared after call and therefore destroyed before it: when the postponed deletions
        // happen, this load no longer counts as running.
        Quiet quiet;
        TakeSceneValues();
        MakeTrackNodes();
        // Comes before MakeObjects, so that objects needed by dropped entries alone are not made.
        DropKnownEntries();
        MakeObjects();
        LoadObjects();
        // Load functions hand in the places to fill, so this has to wait until all of them have
        // run.
        PatchNodes();
        MakeReferences();
    }
    ReportNodes();
    RunCallbacks();
    DropUnused();
    if (merge) SetUpControllers();
}

void SceneLoader::TakeSceneValues() {
    if (!merge) {
        RestoreSceneTime(contents.time, Interval(contents.rangeStart, contents.rangeEnd),
                         contents.ticksPerFrame);
    }
    std::string missing;
    for (const StoredAsset& stored : contents.assets) {
        std::string path;
        const AssetUser asset = IAssetManager::Get().AssetFor(stored.fileName.c_str(), stored.kind);
        // A missing asset does not stop the load. The names are collected so that one warning
        // lists them all.
        if (asset && !asset.FullPath(path)) missing += "\n" + stored.fileName;
    }
    if (!missing.empty()) {
        GetCOREInterface()->Log(Interface::LOG_WARNING, false, "Scene", "Files that it needs are missing:%s",
                                missing.c_str());
    }
}

void SceneLoader::MakeTrackNodes() {
    for (size_t i = 0; i < trackNodes.size(); ++i) {
        const StoredTrackEntry& entry = contents.trackView[i];
        // Entries with an object are items and are added once the object exists; their slot here
        // stays null.
        if (entry.object >= 0) continue;
        ITrackViewNode* parent =
            entry.parent < 0 ? GetCOREInterface()->TrackViewRoot() : trackNodes[entry.parent];
        // A node with the same id and name is used again, so that merging does not double the
        // tree. Parents stand earlier in the list than their children, so one pass is enough.
        for (int k = 0; k < parent->NodeCount() && !trackNodes[i]; ++k) {
            ITrackViewNode* node = parent->Node(k);
            if (node->Id() == entry.id && node->Name() == entry.name) trackNodes[i] = node;
        }
        if (trackNodes[i]) continue;
        trackNodes[i] = CreateITrackViewNode(entry.hidden);
        parent->AddNode(trackNodes[i], entry.name.c_str(), entry.id);
    }
}

// An item that the scene has already stays the only one of its kind. The file's data go into it when its
// class hands it out, else the file's object goes at once, and with it whatever only it refers to.
void SceneLoader::DropKnownEntries() {
    for (size_t i = 0; i < trackNodes.size(); ++i) {
        const StoredTrackEntry& entry = contents.trackView[i];
        if (entry.object < 0) continue;
        ITrackViewNode* parent =
            entry.parent < 0 ? GetCOREInterface()->TrackViewRoot() : trackNodes[entry.parent];
        int known = FindItem(parent, entry);
        if (known < 0) continue;
        // The object is made early to see what its class hands out. If that is the very item the
        // scene has, the entry stays and the file's data are loaded into it later.
        ReferenceTarget* object = objects[entry.object] ? objects[entry.object] : Make(entry.object);
        if (object == parent->Item(known)) continue;
        dropped[i] = true;
        // With the slot empty, references to this id become null, unless something else still
        // reaches the object and it is made anew.
        objects[entry.object] = nullptr;
        // An object that somebody else already kept when it was handed out has no entry in made
        // and is left alone.
        if (object && made[entry.object].Get()) object->DeleteThis();
    }
}

// What the nodes and the track view need: nothing else is made.
std::vector<bool> SceneLoader::Reached() const {
    std::vector<bool> reached(objects.size());
    std::vector<int> waiting;
    for (size_t i = 0; i < dropped.size(); ++i) {
        if (contents.trackView[i].object >= 0 && !dropped[i]) waiting.push_back(contents.trackView[i].object);
    }
    for (size_t i = 0; i < objects.size(); ++i) {
        if (contents.objects[i].IsNode() && !standIns.contains(static_cast<int>(i))) {
            waiting.push_back(static_cast<int>(i));
        }
    }
    while (!waiting.empty()) {
        int id = waiting.back();
        waiting.pop_back();
        if (reached[id] || standIns.contains(id)) continue;
        reached[id] = true;
        for (int32_t target : contents.objects[id].references) {
            if (target >= 0) waiting.push_back(target);
        }
    }
    return reached;
}

void SceneLoader::MakeObjects() {
    // One object may hang in the tree at several places, hence a multimap.
    std::unordered_multimap<int, size_t> entries;  // by object
    for (size_t i = 0; i < dropped.size(); ++i) {
        if (contents.trackView[i].object >= 0 && !dropped[i])
            entries.emplace(contents.trackView[i].object, i);
    }
    std::vector<bool> reached = Reached();
    for (int id = 0; id < static_cast<int>(objects.size()); ++id) {
        if (auto standIn = standIns.find(id); standIn != standIns.end()) objects[id] = standIn->second;
        if (!reached[id]) continue;
        // DropKnownEntries may have filled the slot already.
        if (!objects[id]) Make(id);
        // Entries are added right after their object is made, so objects with higher ids find them
        // in the tree when they are constructed.
        auto [first, last] = entries.equal_range(id);
        for (auto entry = first; entry != last; ++entry) AddToTrackView(entry->second);
    }
}

// A parameter block is built from the description its owner's class holds for the block id;
// anything else comes from its own class. When the class or description is unknown the slot stays
// null, and later passes treat the object as absent.
ReferenceTarget* SceneLoader::Make(int id) {
    const StoredObject& stored = contents.objects[id];
    ReferenceTarget* object = nullptr;
    if (stored.IsParamBlock()) {
        ClassDesc* owner = ClassDirectory::Get().Find(stored.owner.superClass, stored.owner.id);
        ParamBlockDesc2* description = owner ? ParamBlockDesc2::Find(owner, stored.block) : nullptr;
        if (description) object = new IParamBlock2(description);
    } else if (ClassDesc* description = ClassDirectory::Get().Find(stored.type.superClass, stored.type.id)) {
        object = description->Create(1);
    }
    if (!object) {
        LeaveOut(stored.IsParamBlock() ? stored.owner : stored.type);
        return nullptr;
    }
    objects[id] = object;
    // An object that has a keeper at this point may have been in the scene before. Without an
    // entry in made it is not reported, set up, listed or deleted as one of the file's.
    if (!IsKept(object)) made[id] = WeakReference(object);
    return object;
}

void SceneLoader::LeaveOut(const StoredClass& type) {
    // One warning per class, however many of its objects the file holds.
    if (std::ranges::find(leftOut, type) != leftOut.end()) return;
    leftOut.push_back(type);
    GetCOREInterface()->Log(Interface::LOG_WARNING, false, "Scene",
                            "Objects of the unknown class (0x%X; 0x%08X, 0x%08X) were left out.",
                            type.superClass, type.id.a, type.id.b);
}

void SceneLoader::AddToTrackView(size_t i) {
    const StoredTrackEntry& entry = contents.trackView[i];
    // Also null when the object was left out.
    auto* item = dynamic_cast<Control*>(objects[entry.object]);
    if (!item) return;
    ITrackViewNode* parent =
        entry.parent < 0 ? GetCOREInterface()->TrackViewRoot() : trackNodes[entry.parent];
    int known = FindItem(parent, entry);
    if (known >= 0 && parent->Item(known) == item) return;  // it hung itself up
    if (known >= 0) parent->RemoveItem(known);              // made by another object's constructor
    parent->AddItem(item, entry.name.c_str(), entry.id);
}

// Links a loaded node below its parent, the ones above it first.
void SceneLoader::HangUp(int id) {
    // Collects ids upwards until a node that already has a parent, then links from the top down.
    // With 7 below 4, 4 below 2 and 2 at the root, the path is 7, 4, 2, and the order of linking
    // is 2, 4, 7. A node that was left out is passed over, and its children are linked as if they
    // had no parent.
    std::vector<int> path;
    for (; id >= 0; id = contents.objects[id].parent) {
        INode* node = NodeAt(id);
        if (node && node->Parent()) break;
        path.push_back(id);
    }
    for (; !path.empty(); path.pop_back()) {
        INode* node = NodeAt(path.back());
        if (node) node->HangUp(NodeAt(contents.objects[path.back()].parent));
    }
}

void SceneLoader::LoadObjects() {
    for (int id = 0; id < static_cast<int>(objects.size()); ++id) {
        if (!objects[id] || standIns.contains(id)) continue;
        const StoredObject& stored = contents.objects[id];
        // Linked before its data are read, so that a node's Load finds its parent in place.
        if (stored.IsNode()) HangUp(id);
        // ReferenceCount answers for this object while its Load runs, and 0 at other times.
        loading = id;
        ILoad load(stored.data.data(), stored.data.size(), this);
        objects[id]->Load(&load);
    }
    loading = -1;
}

void SceneLoader::PatchNode(int id, INode** place) {
    *place = nullptr;
    // The place must stay where it is until PatchNodes writes to it, after the last object is
    // loaded.
    places.push_back({id, place});
}

void SceneLoader::AddPostLoad(PostLoadCallback* callback) {
    callbacks.push_back(callback);
}

int SceneLoader::ReferenceCount() const {
    return loading < 0 ? 0 : static_cast<int>(contents.objects[loading].references.size());
}

INode* SceneLoader::NodeAt(int id) const {
    // Ids can come from an object's own data, which the container does not check. The range and
    // the kind are therefore tested before the cast; -1 gives null as well.
    if (id < 0 || id >= static_cast<int>(objects.size()) || !contents.objects[id].IsNode()) return nullptr;
    return static_cast<INode*>(objects[id]);
}

void SceneLoader::PatchNodes() {
    for (const NodePlace& patch : places) *patch.place = NodeAt(patch.id);
    places.clear();
    // Blocks can watch their nodes only now that the pointers inside them are filled in.
    for (size_t id = 0; id < objects.size(); ++id) {
        if (objects[id] && contents.objects[id].IsParamBlock()) {
            static_cast<IParamBlock2*>(objects[id])->WatchLoadedNodes();
        }
    }
}

void SceneLoader::MakeReferences() {
    for (int id = static_cast<int>(objects.size()) - 1; id >= 0; --id) {
        ReferenceTarget* object = objects[id];
        if (!object || standIns.contains(id)) continue;
        const std::vector<int32_t>& references = contents.objects[id].references;
        for (int i = 0; i < static_cast<int>(references.size()); ++i) {
            // A target that was left out counts like a stored -1.
            ReferenceTarget* target = references[i] < 0 ? nullptr : objects[references[i]];
            // An automatic parameter block stays where the file has none.
            if (!target && dynamic_cast<IParamBlock2*>(object->GetReference(i))) continue;
            object->ReplaceReference(i, target);
        }
    }
}

void SceneLoader::ReportNodes() {
    for (const WeakReference& object : made) {
        if (auto* monitor = dynamic_cast<NodeMonitor*>(object.Get())) monitor->ReportAfterLoad();
    }
}

void SceneLoader::RunCallbacks() {
    // Has no bytes of its own; it passes requests made by a callback on to this loader.
    ILoad load(nullptr, 0, this);
    while (!callbacks.empty()) {
        PostLoadCallback* callback = callbacks.front();
        // Taken off first, so the destructor does not delete a callback that has run. One that is
        // added during a call joins the queue and is still run by this loop.
        callbacks.pop_front();
        PluginCall call;
        callback->proc(&load);
    }
}

// What nobody took, since its class refused it.
void SceneLoader::DropUnused() {
    for (size_t id = 0; id < made.size(); ++id) {
        ReferenceMaker* object = made[id].Get();
        // Nodes are exempt, as they belong to the tree and need no keeper. Deleting one object may
        // take others along; their weak references then give null.
        if (!object || contents.objects[id].IsNode() || IsKept(object->AsTarget())) continue;
        object->AsTarget()->DeleteThis();
    }
}

void SceneLoader::SetUpControllers() {
    for (const WeakReference& object : made) {
        auto* controller = dynamic_cast<Control*>(object.Get());
        if (!controller) continue;
        PluginCall call;
        controller->SetupCallback();
    }
}

std::vector<INode*> SceneLoader::Nodes() const {
    std::vector<INode*> nodes;
    for (const WeakReference& object : made) {
        auto* node = dynamic_cast<INode*>(object.Get());
        if (node && node->InScene()) nodes.push_back(node);
    }
    return nodes;
}
