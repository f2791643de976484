// The window that shows and edits one transition of a mix. In the viewports stand the postures of both clips:
// the one that is left in yellow, the one that is entered in red.
#pragma once

#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/mixer/clip.h"
#include "kavel/mixer/commands/transition_dialog.h"
#include "kavel/mixer/window/mixer_main.h"

class Box3;
class Matrix3;
class ViewExp;

namespace kavel {

// Where the mixer puts a clip on the path of its track.
Matrix3 ClipPlacementMatrix(const MXclip& clip);

class MixTransitionEditor : public TransitionDialog {
  public:
    MixTransitionEditor();

    int DrawGhosts(const BaseMixer& mixer, int t, ViewExp& view);
    void GetGhostBounds(const BaseMixer& mixer, Box3& box);

  private:
    void SetUp() override;
    void ShowNothing() override;
    void Fill(const EditorPlace& at) override;
    void NotifyOwner(const EditorPlace& at) override;
    void BeforeLeaving() override;
    void AfterEdit(const EditorPlace& at) override;
    void Forgotten() override;
    void Change(const EditorPlace& at, int control, double value) override;
    void OnSpinner(const EditorPlace& at, unsigned message, WPARAM wParam) override;
    bool OnCommand(const EditorPlace& at, int control, int notification) override;

    void ShowLegStates(const EditorPlace& at);
    void SyncInspectedTimes(const EditorPlace& at);
    void TakeInspectedFrame(const EditorPlace& at, bool ofEntered);
    void OnFocusList(const EditorPlace& at, int notification);
    void SwitchPreview(const EditorPlace& at);
    void EndPreview();

    // A ghost of each clip, the one that is left first. Its time counts from the clip's start in the scene.
    struct Ghost {
        int time = 0;
        bool follows = true;                                // the scene's time
        OwnedMotion pose{new SkeletonRecord(true, false)};  // the clip's, which itself stays as it is
        const void* motion = nullptr;                       // that was copied
        int poseTime = 0;                                   // of the source; its posture
        bool isPosed = false;
    };
    Ghost ghosts[2];
    template <class Action>
    void ForEachGhost(const EditorPlace& at, int t, Action action);
    void PrepareGhosts(const EditorPlace& at);
};
MixTransitionEditor& GetMixTransitionEditor();

// Transition editors.
void OpenTransitionEditor(MixerMain& editor);  // for the selected one
void UpdateTransitionEditors(MixerMain& editor, bool rebuild);
void CloseTransitionEditors(MixerMain& editor, bool post);
bool IsTransitionShown(const MixerMain& editor, const MXtrack& track, const MXclip& from,
                       const MXclip& to);  // in one of them

}  // namespace kavel
