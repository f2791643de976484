// The track view's dialog for the selected keys of one track. It edits all of them at once, and shows a value
// only where they agree.
//
// Each track has at most one, which keeps the track's controller alive. It closes by itself when nobody else
// refers to that any more.
#pragma once

#include <vector>

#include "platform/host/scene/references.h"
#include "platform/host/track_view/track_requests.h"

namespace kavel {

class KavMaster;
class KavSlaveControl;

constexpr Class_ID KEY_INFO_DIALOG(0x587A7C16, 0x4E68796C);

class TVKeyInfo : public ReferenceTarget {
  public:
    // Footsteps, twist links and dummies have none. The object lives as long as its window.
    static void Open(KavSlaveControl& controller, const char* trackName, HWND parent, IObjParam* host);
    ~TVKeyInfo() override;

    void UpdateDialog();  // shows the keys anew

    unsigned SuperClassID() override;
    Class_ID ClassID() override { return KEY_INFO_DIALOG; }
    int NumRefs() override { return 1; }
    ReferenceTarget* GetReference(int i) override;
    void SetReference(int i, ReferenceTarget* target) override;
    int NotifyRefChanged(Interval changed, ReferenceTarget* target, unsigned part, int message) override;

    KavSlaveControl* controller = nullptr;
    HWND window = nullptr;

    // What a track's keys hold besides time and interpolation.
    enum Kind { None, Plain, Limb, Vertical = 4, Horizontal, Head, Prop };

  private:
    static Kind KindOf(int part);
    TVKeyInfo(KavSlaveControl& controller, Kind kind, IObjParam* host);
    static LRESULT TVKeyInfoDlgProc(HWND window, unsigned message, WPARAM wParam, LPARAM lParam);
    void InitDialog(HWND dialog);
    void CloseIfUnreferenced();

    // What the controls show.
    void ShowTime(const std::vector<int>& selected, bool mayEdit);
    void ShowInterpolation(const std::vector<int>& selected, bool mayEdit);
    void SetUpKindControls();
    void ShowKindSpinners(const std::vector<int>& selected, bool mayEdit);
    void ShowLimbChoices(const std::vector<int>& selected, bool mayEdit);
    void ShowPropParents(const std::vector<int>& selected, bool mayEdit);

    // What they change.
    void Command(int control, int notification);
    void StepToKey(bool previous);
    void HoldLimb(int control);
    void SetPropParent(int list);
    void ApplySpinner(int control);
    void FinishSpinner(int control);
    void SetLimbKeysAgain(int control);
    void TellEdited();

    float KindValue(int control, int key);

    Kind kind;
    IObjParam* interface;
};

std::vector<TVKeyInfo*>& OpenKeyInfoDialogs();  // of all rigs
void CloseKeyInfoDialogs(KavMaster& rig);

}  // namespace kavel
