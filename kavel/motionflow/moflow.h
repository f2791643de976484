// A rig's motion flow: its motion clips, the transitions between them, and the scripts that play them in a
// row.
#pragma once

#include <vector>

#include "platform/host/base/interval.h"

class AssetEnumCallback;
class ILoad;
class ISave;
struct Point3;

namespace kavel {

class KavMaster;
struct SkeletonRecord;

// A clip of a script, where the script shows it. Engine axes.
struct ScriptClip {
    const SkeletonRecord* motion = nullptr;  // null while its file isn't read
    float pivot[3] = {};                     // about which it is turned
    float angle = 0;
    float offset[3] = {};
    int highlight = 0;  // of the transition that is edited: 1 the clip before it, 2 the one after it
};

class IMoFlow {
  public:
    virtual ~IMoFlow() = default;
};

class MoFlow : public IMoFlow {
  public:
    explicit MoFlow(KavMaster* master = nullptr) : master(master) {}

    bool HasActiveScript() const;
    std::vector<ScriptClip> GetScriptClips() const;  // of the active script
    void EvaluateScriptAtTime(SkeletonRecord& record, int t);  // the posture of the active script

    KavMaster* master;  // null in copies that undo keeps
    int editing = 0;    // a clip's motion is edited in place
    int graphEdit = 0;  // and was chosen in the graph
    int uiShown = 0;    // the motion panel shows the flow's page

    void AttachToMaster(KavMaster& master);
    void SetEditedClipFile(const char* path);  // the clip that is edited in place is that of this file now
    bool IsEditedClipFile(const char* path);
    bool HasSelectedClip();  // in the script list
    Interval GetSelectedClipRange();
    void EndClipEdit(bool refresh, bool noUndo);
    void EndGraphClipEdit(bool refresh, bool noUndo);

    // Where the active script begins; what the rig shows follows. Radians, right-handed about z.
    void MoveScriptStart(const Point3& delta);
    void TurnScriptStart(float angle);
    void PutUndo(bool keepClipMotion, bool placementOnly);  // a record of the flow's own, inside a hold

    void RefitClipsToFigure();  // after the rig's figure changed

    int GetStartFrame();  // of the active script, in ticks
    int GetEndFrame();    // 0 without a script
    const char* GetClipNameAt(int t);  // of the clip that it plays then; empty where there is none

    // Clips and scripts.
    int NumSnippets();
    int NumScripts();
    void DeleteAllScripts();
    int LoadSnippetFiles(bool waitCursor, int promptMode, bool recomputeRanges);  // of all clips

    // The scene, with the rig's own chunks. Reading takes the chunk that is open; false: it is none of its own.
    void SaveToScene(ISave& save);
    bool LoadSceneChunk(ILoad& load);

    void EnumAuxFiles(AssetEnumCallback& callback, unsigned flags);  // of its clips

    // Editor windows.
    void UpdateGraphTitleAfterRename();
    void CloseEditorWindows(bool post);
    void TimeChanged(int t);
    void ScrollScriptListToTime(int t);
    int GetDeleteKeyRequest();  // 1 the flow wants the Delete key, 2 no longer, 0 as it is
    void DeleteSelection();
};

}  // namespace kavel
