// The window that shows and edits one transition of a mix. In the viewports stand the postures of both clips: the
// one that is left in yellow, the one that is entered in red.
#pragma once

#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/mixer/clip.h"
#include "kavel/mixer/mixer_main_state.h"

class Box3;
class Matrix3;
class ViewExp;

namespace kavel {

// Where the mixer puts a clip on the path of its track.
Matrix3 ClipPlacementMatrix(const MXclip& clip);

class MixTransitionEditor {
  public:
    // Opens the window, or shows another transition in it. A place without transition empties an open window.
    void Show(HWND parent, const EditorPlace& transition);
    void Refresh(bool notifyRig);
    void Close(bool post);  // post: once the present message is done with
    bool IsOpen() const { return window != nullptr; }
    bool IsTransitionShown(const MXclip& from, const MXclip& to) const;
    // What it shows, as long as the editor's mixes have it; else no mixer.
    EditorPlace Shown() const;

    int DrawGhosts(const BaseMixer& mixer, int t, ViewExp& view);
    void GetGhostBounds(const BaseMixer& mixer, Box3& box);

  private:
    friend LRESULT MixTransitionDlgProc(HWND dialog, unsigned message, WPARAM wParam, LPARAM lParam);

    void SetUp(HWND dialog);
    void Forget();
    void ShowNothing();
    void FillFields(const EditorPlace& at);
    void FillFocusList(const EditorPlace& at);
    void ShowStart(const EditorPlace& at);
    void ShowLegStates(const EditorPlace& at);
    void GoToStart(const EditorPlace& at);
    void NotifyRig(const EditorPlace& at);
    void SyncInspectedTimes(const EditorPlace& at);

    void BeginEdit(const EditorPlace& at);
    void EndEdit(const EditorPlace& at);
    void OnSpinner(const EditorPlace& at, int control, unsigned message, bool accepted);
    void Change(const EditorPlace& at, int control, double value);
    void ShiftClipsAfter(const EditorPlace& at, int offset);
    void TakeInspectedFrame(const EditorPlace& at, bool ofEntered);
    bool OnCommand(const EditorPlace& at, int control, int notification);
    void OnFocusList(const EditorPlace& at, int notification);
    void SetRolling(const EditorPlace& at, int MXclip::*rolling, MXclip& clip, int on);
    void Optimize(const EditorPlace& at);
    void Step(const EditorPlace& at, int by);
    void SwitchPreview(const EditorPlace& at);
    void EndPreview();

    HWND window = nullptr;
    int from = 0, to = 0;  // ids of the clips
    bool isDragging = false;

    // A ghost of each clip, the one that is left first. Its time counts from the clip's start in the scene.
    struct Ghost {
        int time = 0;
        bool follows = true;           // the scene's time
        SkeletonRecord pose{true, false};  // the clip's motion, so that the clip itself stays as it is
        const void* motion = nullptr;  // that was copied
        int poseTime = 0;              // of the source; its posture
        bool isPosed = false;
    };
    Ghost ghosts[2];
    template <class Action>
    void ForEachGhost(const EditorPlace& at, int t, Action action);
    void PrepareGhosts(const EditorPlace& at);
};
MixTransitionEditor& GetMixTransitionEditor();

}  // namespace kavel
