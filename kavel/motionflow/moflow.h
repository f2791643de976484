// A rig's motion flow: its motion clips, the transitions between them, and the scripts that play them in a
// row. Several rigs may share the clips of one flow; each has scripts of its own.
//
// Times are ticks: of the scene for scripts, of the motion file for clips.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "kavel/engine/clips/transition_feet.h"
#include "kavel/motionflow/clip_list.h"
#include "kavel/motionflow/script.h"
#include "platform/host/base/bit_array.h"
#include "platform/host/base/interval.h"
#include "platform/host/scene/references.h"
#include "platform/windows/handles.h"

class AssetEnumCallback;
class Box3;
class ILoad;
class ISave;
class ViewExp;
struct Point3;

namespace kavel {

class GlobalMoFlow;
class IKavMaster12;
class KavMaster;
class PostMatManager;
struct CurrentFile;
struct FlowContent;
struct SkeletonRecord;

// A clip of a script, where the script shows it. Engine axes.
struct ScriptClip {
    const SkeletonRecord* motion = nullptr;  // null while its file isn't read
    Vec pivot = {};                          // about which it is turned
    float angle = 0;
    Vec offset = {};
    float strides = 1;  // of the rig, in those of the clip
    int highlight = 0;  // of the transition that is edited: 1 the clip before it, 2 the one after it
};

// Other plug-ins call these by their place: the order is fixed.
class IMoFlow {
  public:
    virtual ~IMoFlow() = default;
    virtual int NumScripts() = 0;
    virtual int NumSelSnippets() = 0;
    virtual Script* GetScript(int index) = 0;
    virtual Script* GetActiveScript() = 0;
    virtual void SetActiveScript(Script* script) = 0;
    virtual int GetScriptIndex(Script* script) = 0;               // -1: not in the list
    virtual int AddScript(const char* name, int makeActive) = 0;  // its place; names may stand twice
    virtual void DeleteScript(int index) = 0;
    virtual void RemoveScript(Script* script) = 0;  // as an undo step of its own
    virtual void DeleteAllScripts() = 0;
    virtual int NumSnippets() = 0;
    virtual BitArray& GetSelSnippets() = 0;
    virtual void SetSelSnippets(BitArray& selection) = 0;
    virtual Snippet* GetSnippetByName(const char* name) = 0;
    virtual Snippet* GetSnippet(int index) = 0;
    virtual int GetSnippetIndex(Snippet* clip) = 0;
    virtual int LoadSnippetFiles(bool waitCursor, int promptMode, bool recomputeRanges) = 0;  // 0: all loaded
    virtual int GetStartFrame() = 0;  // of the active script
    virtual int GetEndFrame() = 0;    // 0 without a script
    virtual int SaveMoFlowFile(const char* path) = 0;
    virtual int LoadMoFlowFile(const char* path, int append, int waitCursor, int promptMode) = 0;
    virtual IKavMaster12* GetKavMaster() = 0;
    // Works out the path of the active script; what the rig shows follows. On demand for all rigs that share.
    virtual void ComputeAnimation(int redraw, int useShared) = 0;
    virtual int ActivateTransitions() = 0;  // of the active script; makes those that are missing
    virtual Snippet* NewSnippet(const char* file, int x, int y, int load, int redraw) = 0;
    virtual void DeleteSnippet(Snippet* clip) = 0;
    virtual void UpdateGraph() = 0;
    virtual void RefreshDialogs() = 0;
    virtual void PutUndo(int keepClipMotion, int placementOnly) = 0;  // into the open hold
};

// The flow that a rig shares with others; null when it has clips of its own.
class SharedFlowReference {
  public:
    SharedFlowReference& operator=(GlobalMoFlow* shared);
    operator GlobalMoFlow*() const;
    GlobalMoFlow* operator->() const { return *this; }

  private:
    WeakReference flow;
};

class MoFlow : public IMoFlow {
  public:
    explicit MoFlow(KavMaster* master = nullptr);
    ~MoFlow() override;

    int NumScripts() override { return int(scripts.size()); }
    int NumSelSnippets() override;
    Script* GetScript(int index) override;
    Script* GetActiveScript() override { return activeScript; }
    void SetActiveScript(Script* script) override;
    int GetScriptIndex(Script* script) override;
    int AddScript(const char* name, int makeActive) override;
    void DeleteScript(int index) override;
    void RemoveScript(Script* script) override;
    void DeleteAllScripts() override;
    int NumSnippets() override { return Clips().Count(); }
    BitArray& GetSelSnippets() override { return selectedClips; }
    void SetSelSnippets(BitArray& selection) override { selectedClips = selection; }
    Snippet* GetSnippetByName(const char* name) override { return Clips().GetSnippetByName(name); }
    Snippet* GetSnippet(int index) override { return Clips().GetSnippet(index); }
    int GetSnippetIndex(Snippet* clip) override { return Clips().GetSnippetIndex(clip); }
    int LoadSnippetFiles(bool waitCursor, int promptMode, bool recomputeRanges) override;
    int GetStartFrame() override { return activeScript ? activeScript->startFrame : 0; }
    int GetEndFrame() override;
    int SaveMoFlowFile(const char* path) override;
    int LoadMoFlowFile(const char* path, int append, int waitCursor, int promptMode) override;
    IKavMaster12* GetKavMaster() override;
    void ComputeAnimation(int redraw, int useShared) override;
    int ActivateTransitions() override;
    Snippet* NewSnippet(const char* file, int x, int y, int load, int redraw) override;
    void DeleteSnippet(Snippet* clip) override;
    void UpdateGraph() override;
    void RefreshDialogs() override;
    void PutUndo(int keepClipMotion, int placementOnly) override;

    KavMaster* master;
    SharedFlowReference sharedFlow;
    void Share(GlobalMoFlow* shared);  // null: none. Scripts play clips of the former one, and go before
    ClipList ownClips;                 // empty while it shares
    ClipList& Clips();                 // those that its scripts play
    std::vector<MoFlow*> Sharers();    // all flows that play them, with this one
    std::vector<std::unique_ptr<Script>> scripts;  // AddScript keeps them in the order of their names
    Script* activeScript = nullptr;
    BitArray selectedClips;                            // by place in the list
    std::shared_ptr<const SkeletonRecord> ownPosture;  // of the rig, before the flow drove it
    void ForgetOwnStart() { posedFor = nullptr; }      // what the rig's own motion holds on to has moved

    // A clip's motion is edited in place: the rig shows and changes the clip instead of its own motion.
    int editing = 0;
    int graphEdit = 0;  // it was chosen in the graph, not in the script
    Snippet* editClip = nullptr;
    int editItem = -1;                              // of the active script
    std::shared_ptr<const CurrentFile> formerFile;  // of the file dialogs, which start from the clip's
    std::shared_ptr<PostMatManager> formerSizes;    // of the rig's links, whose clip may have another figure
    void EditClip(Snippet& clip, int item);         // -1: chosen in the graph
    void BeginClipEdit(bool noUndo);
    void BeginGraphClipEdit(Snippet* chosen);
    void EndClipEdit(bool refresh, bool noUndo);
    void EndGraphClipEdit(bool refresh, bool noUndo);
    void EndAnyClipEdit();                     // as part of a greater edit
    void EndItemEdit();                        // before another script becomes the active one
    void EndEditsOf(const Snippet& clip);      // by any rig, before its motion goes
    void SetEditedClipFile(const char* path);  // the clip that is edited in place is that of this file now
    bool IsEditedClipFile(const char* path);

    void AttachToMaster(KavMaster& master);
    void CopyFlowOf(MoFlow& other);  // its scripts and clips, or the share in these

    // Clips.
    bool IsSnippetSelected(Snippet* clip);
    void SelectOnly(Snippet* clip);  // null: none
    Snippet* AddSnippetFromRecord(const char* file, OwnedMotion motion, int x, int y);
    Snippet* NewEmptySnippet(int x, int y, int redraw);
    void DeleteSelectedSnippets();
    void DeleteAllSnippets();
    int LoadSnippetMotion(Snippet& clip);        // from its file, with its range and name. 0: as it was
    void AddSnippetsFromFiles();                 // that the user chooses
    void RefitClipsToFigure(bool scaleStrides);  // after the rig's figure changed
    void SaveSelectedClipsToFolder();            // that the user chooses
    void EnumAuxFiles(AssetEnumCallback& callback, unsigned flags);  // of its clips

    // Scripts.
    std::string MakeUniqueScriptName();         // empty when all numbers are taken
    void MarkActiveTransitions(int recompute);  // makes none
    void TrimActiveScript(int last);            // keeps the items up to this one
    void ClearActiveScript();
    std::vector<bool> CountScriptsUsingSelection();  // a mark for each script
    int ConfirmScriptsUsingSelection(const std::vector<bool>& marked, int ask);
    std::string FormatAffectedScriptNames(const std::vector<bool>& marked) const;
    void DeleteAffectedScripts(const std::vector<bool>& marked, int refresh);
    // Items that play the way go the first one then, in the scripts of all rigs that share the clips.
    void DeleteTranInfo(Transition& transition, int way);
    Script* PickScript(HWND owner);  // by the user; null when he takes none
    // Whether it fits between its clips' ends and their other transitions. ask: the user may take it all the
    // same.
    int ValidateTransition(const Transition& transition, bool ask);
    // Where the active script begins; what the rig shows follows. Radians, right-handed about z.
    void MoveScriptStart(const Point3& delta);
    void TurnScriptStart(float angle);

    // The active script at a time.
    void EvaluateScriptAtTime(SkeletonRecord& record, int t, bool bake = false);
    std::vector<ScriptClip> GetScriptClips();
    const char* GetClipNameAt(int t);  // empty where there is none
    void GetItemsAtTime(int t, int& item, int& next);
    std::vector<TransitionFeet> GetTransitionFeet() const;
    int ComputeItemStartTimes();  // when the last one ends
    void ComputeScriptAnimation();
    // The path of the rig is derived: posing works it out anew when something that it depends on has changed.
    // Whoever changes that lets all rigs that share the clips show it.
    void UpdatePath();
    // It is filed with the scene, whose clips are read anew and stand as the own motion begins then.
    void UpdatePathForScene();
    void ShowChanges();
    void ContinueScriptAnimation(int t);  // a clip was added that begins then; what lies before stays

    // Of a file; new things stand in front. The first also reads the clips' motion.
    void TakeFile(FlowContent content, bool append, bool waitCursor, int promptMode);
    void TakeContent(FlowContent content, bool append);

    // The scene, with the rig's own chunks. Reading takes the chunk that is open; false: it is none of its
    // own.
    void SaveToScene(ISave& save);
    bool LoadSceneChunk(ILoad& load);

    // Editor windows.
    int uiShown = 0;      // the motion panel shows the flow's page
    int buildChoice = 1;  // where clips go that are picked for a script: 1 a new one, 2 the active one
                          // emptied, 3 before, 4 after the selected item, 5 the end
    int buildIndex = 0;
    std::vector<ScriptItem> copiedItems;
    int graphZoomed = 0;  // the graph's window fills the screen or is an icon
    int graphRect[4] = {-1, -1, -1, -1};
    void UpdateScriptListBox(bool keepSelection, bool markPlaying);
    void UpdateScriptCombo();
    void UpdateRolloutButtons();
    void RefreshRolloutButtons();
    void UpdateSharedButtonImage();
    void UpdateGraphButtons();
    void UpdateGraphTitleAfterRename();
    void DropClipboardOfSelectedClips();
    void CloseEditorWindows(bool post);
    // In the viewports: the postures that the edited transition blends.
    void UpdateGhosts(int t);
    int DrawTransitionGhosts(int t, ViewExp* view);
    void GetTransitionGhostBounds(Box3& box);
    void ScrollScriptListToTime(int t);
    int UpdateDeleteKeyState();  // 1 the flow wants the Delete key from now on, 2 no longer, 0 as it is
    void DeleteGraphSelection();
    bool GetTransitionScriptRange(Interval& range);  // of the clips that the edited transition joins

    // Crowds.
    float maxSpeed = 0;  // of the transition measured last

  private:
    bool IsPathCurrent() const;
    void ComputePath();
    void PosePartsWithoutKeys();  // in the clips
    void PoseClipsAsOwnStart();
    std::shared_ptr<const SkeletonRecord> posedFor;  // the own posture at that time
    std::shared_ptr<const SkeletonRecord> ownStart;  // and how the own motion begins from there

    // While a scene is read.
    int sceneVersion = 1;
    std::vector<std::unique_ptr<Snippet>> loadedClips;
};

}  // namespace kavel
