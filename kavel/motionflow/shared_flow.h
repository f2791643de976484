// A motion flow whose clips several rigs share, its participants. Each of them has scripts of its own. The
// flow has a figure, to which its clips are fitted; on rigs with other legs the feet stand, but slip.
//
// A participant shows and edits the shared clips as if they were its own. Who joins or leaves loses the
// clips and scripts that he has; undo brings them back.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "kavel/motionflow/clip_list.h"
#include "kavel/motionflow/parameter_holder.h"
#include "platform/windows/handles.h"

class AssetEnumCallback;

namespace kavel {

class KavMaster;
class MoFlow;
struct Script;
struct SkeletonRecord;

constexpr Class_ID SHARED_FLOW_CLASS_ID(0x29FB5745, 0x00CA7D7D);

class GlobalMoFlow : public ParameterHolder<ReferenceTarget> {
  public:
    GlobalMoFlow();
    ~GlobalMoFlow() override;

    std::string GetName() const;
    void SetName(const char* name);

    ClipList clips;
    std::unique_ptr<SkeletonRecord> figure;

    // Participants, in the order of their names.
    std::vector<KavMaster*> Participants() const;
    std::vector<KavMaster*> AllSharers()
        const;  // with deleted ones, which undo may bring back with their scripts
    void AddParticipants(const std::vector<KavMaster*>& rigs, bool checkFigures = true);
    void ListParticipant(KavMaster& master);  // who plays its clips already: a copy of another one
    void RemoveParticipants(const std::vector<KavMaster*>& rigs);
    void RemoveParticipant(KavMaster& master) { RemoveParticipants({&master}); }
    void UpdateParticipants();  // their paths, after clips or transitions changed
    void EnterMotionFlowModeAll();
    void ExitMotionFlowModeAll();  // but for the rig that the motion panel shows

    // The figure.
    bool HasFigure() const;  // one of a rig; clips may be loaded
    void TakeFigureFrom(KavMaster& master);
    void RescaleWith(const KavMaster& master, float factor);  // with the scene: once for all rigs
    void CheckFigures(bool quiet);                            // marks the participants whose legs are others
    void UseParticipantFigure(KavMaster& master);
    void ScaleParticipantLegs();
    void ApplyFigureToParticipants();

    // Clips. Who changes the list tells it, with his selection.
    void ShareClips(const MoFlow& editor);
    void EndClipEdits();  // before clips go
    void EnumAuxFiles(AssetEnumCallback& callback, unsigned flags) override;

    // What the graph does when it shows the flow.
    void DeleteGraphSelection();
    void ReportScriptsUsingSelection();

    // Into the open hold: the clips, and all participants' scripts. While this is off nobody adds to it.
    enum UndoPart { UndoFigure = 1, UndoClipMotions = 2, UndoScripts = 4 };
    void PutUndo(int parts);
    bool undoSuppressed = false;

    // Files. A damaged one changes nothing.
    int SaveSharedFlowFile(const char* path) const;
    int LoadSharedFlowFile(const char* path, int promptMode);
    int LoadClips(const char* path);          // those of a rig's flow in place of the present ones
    bool LoadClipsAnew();                     // each from its file. False: some can't be used
    void AttachAfterLoad(KavMaster& master);  // the rig was loaded with the scene

    // Crowds measure the transitions once for all participants.
    std::uint64_t crowdClips = 0;  // as they were then
    float crowdSpeed = 0;

    // As a scene object.
    Class_ID ClassID() override { return SHARED_FLOW_CLASS_ID; }
    void GetClassName(CStr& name) override;
    int NotifyRefChanged(Interval changed, ReferenceTarget* target, unsigned part, int message) override;
    ReferenceTarget* Clone(RemapDir& remap) override;
    IOResult Save(ISave* save) override;
    IOResult Load(ILoad* load) override;

  private:
    void Join(KavMaster& master);
    void Leave(KavMaster& master);
    MoFlow* FindEditor() const;  // the participant whose page the motion panel shows
    void ReplaceClips(std::vector<std::unique_ptr<Snippet>> list);
    bool AskAboutScripts(const std::vector<std::vector<bool>>& marked, bool ask) const;
    std::vector<std::vector<bool>> MarkScriptsUsingSelection(const MoFlow& editor);

    bool filesPending = false;  // the scene was loaded, the clips' motion not yet
};

bool LegsMatch(const SkeletonRecord& rig, const SkeletonRecord& figure);

}  // namespace kavel
