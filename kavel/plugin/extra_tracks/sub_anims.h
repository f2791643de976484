// A node's extra tracks: position, rotation and scale that are added to what the rig's own animation gives
// it.
#pragma once

#include "platform/host/controllers/control.h"

namespace kavel {

class KavMaster;
class KavSlaveControl;

constexpr Class_ID SUB_ANIMS_CLASS_ID(0x6B147369, 0x078C6B2A);

class KavelSubAnims : public Control {
  public:
    KavelSubAnims();
    ~KavelSubAnims() override;

    IParamBlock2* paramBlock = nullptr;  // reference 0
    Control* scaleTrack = nullptr;       // 1
    Control* rotationTrack = nullptr;    // 2
    Control* positionTrack = nullptr;    // 3

    // Switches of the three tracks, and how they are collapsed.
    bool GetPosSubAnimParam();
    void SetPosSubAnimParam(bool on);
    bool GetRotSubAnimParam();
    void SetRotSubAnimParam(bool on);
    bool GetScaleSubAnimParam();
    void SetScaleSubAnimParam(bool on);
    bool GetKeepParam();
    void SetKeepParam(bool on);
    bool GetPerFrameParam();
    void SetPerFrameParam(bool on);

    KavSlaveControl* Owner();  // null while no node controller holds it
    void BuildTracks(KavSlaveControl& owner);
    void ClearTrackKeys();
    void CollapsePosition(const Interval& range);
    void CollapseRotation(const Interval& range);

    // The panel also edits the controllers of the tracks.
    void BeginEditTracks(KavMaster* master, IObjParam* ip, unsigned flags, Animatable* previous);
    void EndEditTracks(KavMaster* master, IObjParam* ip, unsigned flags, Animatable* next);
    void ReopenTrackEditing();

    unsigned SuperClassID() override { return SUPER_CLASS_FLOAT; }
    Class_ID ClassID() override { return SUB_ANIMS_CLASS_ID; }
    void GetClassName(CStr& name) override;
    int NumRefs() override { return 4; }
    ReferenceTarget* GetReference(int i) override;
    void SetReference(int i, ReferenceTarget* target) override;
    int ParamBlockCount() override { return 1; }
    IParamBlock2* ParamBlockAt(int i) override { return i == 0 ? paramBlock : nullptr; }
    IParamBlock2* ParamBlockById(int id) override { return id == 0 ? paramBlock : nullptr; }
    ReferenceTarget* Clone(RemapDir& remap) override;
    int NumSubs() override;
    int SubAnimReference(int sub) override;
    Animatable* SubAnim(int i) override;
    CStr SubAnimName(int i) override;
    Interval GetTimeRange(unsigned flags) override;
    void EditTrackParams(int t, ParamDimension* dimension, const char* name, HWND parent, IObjParam* ip,
                         unsigned flags) override;
    int NotifyRefChanged(Interval changed, ReferenceTarget* target, unsigned part, int message) override;

  private:
    bool IsCollapseOption(const ReferenceTarget* changed) const;
    void TrackChanged(bool wasOptionChanged);  // how it is collapsed moves nothing
    void RefuseEntries();

    struct {
        bool open = false;
        KavMaster* master = nullptr;
        IObjParam* ip = nullptr;
        unsigned flags = 0;
    } editing_;
};

}  // namespace kavel
