// Making the objects of a scene file, beside whatever the scene holds.
//
// The steps follow each other strictly: all objects exist before one is loaded, all are loaded before a
// reference is made, and all references are made before anybody is told. Until then the host evaluates,
// redraws and sends nothing.
#pragma once

#include <deque>
#include <string>
#include <unordered_map>
#include <vector>

#include "platform/host/files/scene_container.h"
#include "platform/host/files/scene_stream.h"
#include "platform/host/scene/references.h"

class ITrackViewNode;

class SceneLoader : public LoadRequests {
  public:
    // merge: the scene keeps its times, and what the tree of the track view has already. standIns: nodes of
    // the scene that take the place of nodes of the file, by object id.
    SceneLoader(const SceneContents& contents, bool merge, std::unordered_map<int, INode*> standIns = {});
    ~SceneLoader() override;

    void Load();
    std::vector<INode*> Nodes() const;  // that came in and still live, in file order

    void PatchNode(int id, INode** place) override;
    void AddPostLoad(PostLoadCallback* callback) override;
    int ReferenceCount() const override;

  private:
    struct NodePlace {
        int id;
        INode** place;
    };

    void TakeSceneValues();
    void MakeTrackNodes();
    void DropKnownEntries();
    std::vector<bool> Reached() const;
    void MakeObjects();
    void LoadObjects();
    void PatchNodes();
    void MakeReferences();
    void ReportNodes();
    void RunCallbacks();
    void DropUnused();
    void SetUpControllers();

    ReferenceTarget* Make(int id);
    void AddToTrackView(size_t entry);
    void HangUp(int id);
    void LeaveOut(const StoredClass& type);
    INode* NodeAt(int id) const;

    const SceneContents& contents;
    const bool merge;
    const std::unordered_map<int, INode*> standIns;
    std::vector<ReferenceTarget*> objects;    // by id; null for what was left out
    std::vector<WeakReference> made;          // by id; set for objects that exist for this file alone
    std::vector<ITrackViewNode*> trackNodes;  // by entry; null for items
    std::vector<bool> dropped;                // by entry: the scene has such an item already
    std::vector<StoredClass> leftOut;
    std::vector<NodePlace> places;
    std::deque<PostLoadCallback*> callbacks;
    int loading = -1;  // whose Load is running
};
