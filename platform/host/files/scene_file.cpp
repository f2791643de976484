/*
 * Resets, opens, merges and saves the host's one scene. A file is read and checked completely
 * before the scene is touched, so one that cannot be read leaves everything as it was. The
 * operations that change the scene first end the running hold, then suspend recording, and do
 * their clearing and loading between a before and an after broadcast. Making the objects is left
 * to SceneLoader and gathering them to SaveSceneFile. The last error text and the scene's folder
 * lie in one shared state that the operations write and two accessors give out.
 */
#include "platform/host/files/scene_file.h"

#include <cstdio>
#include <set>
#include <unordered_map>
#include <vector>

#include "platform/host/base/tab.h"
#include "platform/host/controllers/control.h"
#include "platform/host/core/class_desc.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/core/notify.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/edit/hold.h"
#include "platform/host/files/folders.h"
#include "platform/host/files/scene_container.h"
#include "platform/host/files/scene_loader.h"
#include "platform/host/files/scene_saver.h"
#include "platform/host/scene/node.h"
#include "platform/host/track_view/track_tree.h"
#include "platform/host/views/view_exp.h"
#include "platform/windows/dialog.h"
#include "platform/windows/runtime.h"

namespace {

struct FileState {
    std::string folder;
    std::string error;
};

FileState& State() {
    static auto* state = new FileState;  // read to the very end
    return *state;
}

// A file in memory, checked.
struct SceneFile {
    // The spans in contents point into these bytes, so both stay together in one object, which
    // must outlive the loader that works on it. A copy's contents would still point into the
    // original's bytes.
    std::vector<uint8_t> bytes;
    SceneContents contents;

    bool Read(const char* path) {
        std::string& error = State().error;
        std::FILE* file = path ? OpenFile(path, "rb") : nullptr;
        if (!file) {
            error = "cannot be read";
            return false;
        }
        // Reads in pieces of 64 KiB. fread answers 0 at the end of the file and on a failure
        // alike, so ferror has to tell them apart, and it must be asked before fclose.
        uint8_t part[1 << 16];
        while (size_t n = std::fread(part, 1, sizeof part, file)) bytes.insert(bytes.end(), part, part + n);
        bool failed = std::ferror(file);
        std::fclose(file);
        if (failed) {
            error = "cannot be read";
            return false;
        }
        return ReadContainer(bytes, contents, error);
    }
};

// External references are known as long as the layer is loaded.
struct References {
    // The manager is a member, so it is fully built before the constructor's body registers its
    // address.
    References() { AddCoreService(XREF_MANAGER_INTERFACE, &manager); }
    IXRefManager manager;
} references;

void NoteFolder(const char* path) {
    SplitFilename(IPathConfigMgr::Get().Absolute(path), &State().folder, nullptr, nullptr);
}

// Which nodes of the scene take the place of nodes of the file that bear their names.
std::unordered_map<int, INode*> FindDuplicates(const SceneContents& contents) {
    std::unordered_map<int, INode*> found;
    for (size_t id = 0; id < contents.objects.size(); ++id) {
        const StoredObject& object = contents.objects[id];
        // Objects that are no nodes have no name to compare. Two nodes of the file with the same
        // name can both be mapped to one node of the scene.
        INode* node = object.IsNode() ? SceneTree::Find(object.name.c_str()) : nullptr;
        if (node) found.emplace(static_cast<int>(id), node);
    }
    return found;
}

}  // namespace

XRefRecord* IXRefManager::Record(INode* node) {
    auto found = node ? records.find(node->Handle()) : records.end();
    return found == records.end() ? nullptr : &found->second;
}

XRefRecord& IXRefManager::MarkReferenced(INode& node) {
    // The first call for a handle makes a record with no flags set; a later call gives back the
    // existing one with its flags. Map entries do not move, so the reference stays good while
    // other nodes are added.
    return records[node.Handle()];
}

const std::string& SceneFileError() {
    return State().error;
}

const std::string& SceneFolder() {
    return State().folder;
}

void ClearScene() {
    Interface* host = GetCOREInterface();
    host->LockSelection(false);
    theHold.ClearUndo();  // while what the records name is alive
    host->ClearSelection(false);
    SceneTree::Clear();
    host->TrackViewRoot()->Clear();
}

static void ResetView() {
    // A newly built view supplies the default type and matrix.
    ViewExp fresh, *view = GetCOREInterface()->ActiveView();
    view->SetView(fresh.Type(), fresh.ViewMatrix());
    view->Frame(nullptr);  // pictures frame what comes into the scene
    GetCOREInterface()->ReleaseView(view);
}

// Clearing comes after the opening broadcast: its handlers may still make scene objects.
void Interface::ResetScene() {
    theHold.End();
    // Holds until the function returns, so what the broadcast handlers change is not recorded
    // either.
    SuspendedHold noRecords;
    BroadcastNotification(NOTIFY_BEFORE_RESET);
    ClearScene();
    ResetView();
    State().folder.clear();
    // Goes over a copy, so a class that changes the directory while it resets does not upset the
    // loop.
    for (ClassDesc* description : std::vector<ClassDesc*>(ClassDirectory::Get().All())) {
        description->ResetClassParams(1);
    }
    BroadcastNotification(NOTIFY_AFTER_RESET);
    RedrawAll();
}

// Keeps the view and the class parameters, unlike ResetScene.
void Interface::NewScene() {
    theHold.End();
    SuspendedHold noRecords;
    BroadcastNotification(NOTIFY_BEFORE_NEW);
    ClearScene();
    State().folder.clear();
    BroadcastNotification(NOTIFY_AFTER_NEW);
    RedrawAll();
}

bool Interface::OpenScene(const char* path) {
    SceneFile file;
    if (!file.Read(path)) return false;
    theHold.End();
    SuspendedHold noRecords;
    int kind = 0;  // a scene
    BroadcastNotification(NOTIFY_BEFORE_OPEN, &kind);
    ClearScene();
    // Set before loading, so whoever asks for the scene folder meanwhile gets the new file's.
    NoteFolder(path);
    int before = GetTime();
    SceneLoader(file.contents, false).Load();
    BroadcastNotification(NOTIFY_AFTER_OPEN, &kind);
    // Loading restores the time without telling anybody. It is told once here, after the scene is
    // complete, and not at all when the file has the same time.
    if (GetTime() != before) TellTime();
    RedrawAll();
    return true;
}

bool Interface::MergeScene(const char* path, int duplicates) {
    SceneFile file;
    if (!file.Read(path)) return false;
    theHold.End();
    SuspendedHold noRecords;
    BroadcastNotification(NOTIFY_BEFORE_MERGE);
    std::unordered_map<int, INode*> standIns;
    if (duplicates != MERGE_ALONGSIDE) standIns = FindDuplicates(file.contents);
    if (duplicates == MERGE_ASK && !standIns.empty()) {
        const char* question = "The scene has objects of the same names already. Merge these objects too?";
        bool merge =
            IsQuiet() || MessageBox(MainWindow(), question, "Merge", MB_YESNO | MB_ICONQUESTION) != IDNO;
        if (merge) standIns.clear();
    }
    SceneLoader loader(file.contents, true, std::move(standIns));
    loader.Load();
    BroadcastNotification(NOTIFY_AFTER_MERGE);
    // Asked after the broadcast, so nodes that a callback or handler deleted are not selected.
    std::vector<INode*> nodes = loader.Nodes();
    INodeTab merged;
    merged.Append(static_cast<int>(nodes.size()), nodes.data());
    ClearSelection(false);
    SelectNodes(merged, true, false);
    return true;
}

bool Interface::SaveScene(const char* path) {
    // Set beforehand for the early return. The text has a meaning only after an answer of false.
    State().error = "has no name";
    if (!path || !*path) return false;
    BroadcastNotification(NOTIFY_BEFORE_SAVE);
    if (!SaveSceneFile(path, SceneTree::Nodes(), true, State().error)) return false;
    NoteFolder(path);
    return true;
}

// The scene's folder stays as it is, since the scene itself was not saved there.
bool Interface::SaveSelected(const char* path) {
    State().error = "has no name";
    if (!path || !*path) return false;
    std::set<INode*> chosen;  // with all nodes of their rigs: a part is nothing without the others
    for (INode* node : SceneTree::Nodes()) {
        // A node that an earlier one's rig brought in is already in the set, so its rig is not
        // collected a second time.
        if (!node->Selected() || !chosen.insert(node).second) continue;
        INodeTab system;
        if (node->Controller()) node->Controller()->CollectSystemNodes(system, 0);
        chosen.insert(system.begin(), system.end());
    }
    std::vector<INode*> nodes;  // in the order of the scene, so that parents come first
    for (INode* node : SceneTree::Nodes()) {
        if (chosen.contains(node)) nodes.push_back(node);
    }
    return SaveSceneFile(path, nodes, false, State().error);
}
