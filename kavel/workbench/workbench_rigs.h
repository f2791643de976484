// The rigs that the workbench knows, and the tracks of them that it works on. They stay when its window
// closes, until the scene is replaced.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "kavel/plugin/controllers/rig_tracks.h"
#include "platform/host/scene/references.h"

class INode;

namespace kavel {

class KavMaster;
class KavSlaveControl;

// Hears when a rig goes, or its centre of mass gets another controller. Reference i is the node of rig i.
class AnalyzeRefMaker : public ReferenceMaker {
  public:
    Class_ID ClassID() override { return Class_ID(0x4C3421BD, 0x69C315FC); }
    int NumRefs() override;
    ReferenceTarget* GetReference(int i) override;
    void SetReference(int i, ReferenceTarget* target) override;
    int NotifyRefChanged(Interval changed, ReferenceTarget* target, unsigned part, int message) override;
};

struct WorkbenchRig {
    INode* node = nullptr;        // the centre of mass
    KavMaster* master = nullptr;  // null when the rig is gone
    int firstNode = 0;            // in WorkbenchRigs::nodes
};

struct WorkbenchNode {
    INode* Node() const;  // null when it is gone: changed figures lose nodes

    WeakReference reference;
    std::string name;
    int depth;
};

// One that is listed, with the marks of its analysis and those that the user selected among them.
struct WorkbenchTrack {
    explicit WorkbenchTrack(KavSlaveControl* track);
    KavSlaveControl* Controller() const;  // null when it is gone

    WeakReference controller;
    std::string name;
    std::vector<int> marks, selectedMarks;
};

struct WorkbenchRigs {
    std::vector<WorkbenchRig> rigs;
    std::vector<WorkbenchNode> nodes;  // of every rig, one rig after the other
    bool areNodesListed = false;       // in the window, as they are now
    std::vector<WorkbenchTrack> tracks;
    std::vector<WeakReference> shownTracks;  // those selected in the window's track view
    std::unique_ptr<AnalyzeRefMaker> holder;
    bool rigTracking = true;  // off: only rigs that are deleted count
};
WorkbenchRigs& GetWorkbenchRigs();  // made on first use

// With all others of the scene when it is the first one. A rig that is there already is listed anew. quiet:
// the window isn't told.
void AddRigToWorkbench(KavMaster& master, bool quiet);
void CollectWorkbenchNodes();  // structure edits and undo change them without a word
void ListChangedNodes();       // so the window looks for itself
void RebuildRigTables();       // and tells the window
void ReleaseWorkbenchRigs();   // the scene is replaced

std::vector<KavSlaveControl*> CollectControllersOfRigs(bool selectedOnly = false);  // the tracks of every rig
void RebuildAllRigCurves();  // the extra tracks count from now on, or no longer

}  // namespace kavel
