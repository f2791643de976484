// The mixer editor, which shows the mixers of several rigs.
#pragma once

#include <string>
#include <vector>

#include "kavel/mixer/mixer_main_state.h"
#include "kavel/mixer/named_selections.h"
#include "kavel/mixer/offscreen_buffer.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/core/scene_time.h"

class AssetEnumCallback;
class ILoad;
class ISave;
enum IOResult : int;

namespace kavel {

class IOProcessor;
class KavMaster;
class Mixer;
struct RsvrClip;
struct CurvePlace;

// The one editor. Its window shows the mixers of the displayed rigs, then those of host objects. What it does
// to a mix is one undo step.
class MixerMain : public TimeChangeCallback, public EventUser {
  public:
    MixerMain();
    ~MixerMain() override;
    MixerMain(const MixerMain&) = delete;
    MixerMain& operator=(const MixerMain&) = delete;

    void ResetOptions();  // and reads the settings file, whose lines win
    void TimeChanged(int t) override;
    void Notify() override { DeleteSelection(); }  // the Delete key

    void PutMixMainRest(int kept);  // undo of what the editor shows; UndoKept
    void ShowChangedMixes();        // after an edit, or its undo

    // ---- What it shows
    int NumMixers() const;
    BaseMixer* GetMixer(int i) const;  // in the window's order
    int IndexOfMixer(const BaseMixer& mixer) const;
    template <class Action>
    void ForEachMixer(Action action) const {
        for (int i = 0; i < NumMixers(); ++i)
            if (BaseMixer* mixer = GetMixer(i)) action(*mixer);
    }
    void AddKavelToDisplay(KavMaster& master);
    void ShowKavelInMixer(KavMaster& master);  // and lets the rig play its mix
    void AddKavelsDialog();
    void RemoveKavelFromDisplay(KavMaster& master);
    void RemoveSelectedMixers();
    void SyncDisplayedKavels(const std::vector<KavMaster*>& masters);  // those that are left in the scene
    void ClearDisplayedKavs();
    void ForgetMixer(BaseMixer& mixer);  // before it leaves the window
    void MarkDisplayedKavels();  // in the rigs, before the scene is saved
    int RenumberDisplayedKavels();
    void ResetSceneMixers(int flag);  // empties the reservoir

    // ---- The window
    void OpenWindow(HWND parent, KavMaster* master);  // floating
    HWND CreateInViewport(HWND parent, int x, int y, int width, int height);
    void CloseMixerWindow(bool post);
    void CloseDialogs(bool post);  // balance, transitions, reservoir
    void UpdateLayout(bool moveChildren);
    void UpdateAtTime();  // the weights that the right pane shows
    void UpdateWeightButtons();
    void InvalidateTrackPane();
    void InvalidateRuler();
    void InvalidateSidePanes();  // names and weights
    void SetStatus(const char* first, const char* second);

    // ---- Time and scrolling
    Interval GetDisplayedInterval(bool includeSelected) const;
    Interval GetPaddedInterval() const;  // at least as wide as the ruler
    void SetZoom(float newPixelsPerTick);
    void BeginZoomAt();
    void ZoomByWheel(int delta);
    float ZoomedBy(float zoom, int steps) const;
    void SetOriginFromScroll();
    void UpdateHorizontalScroll();
    void ApplyHorizontalScroll();
    void ApplyVerticalScroll(int newPosition);
    void SetVisibleRange(int a, int b);
    void FitViewToRange();
    void ZoomExtents();
    void ZoomToDragRegion();
    void AutoScroll(POINT point);
    int LastVisibleTime() const;
    RECT VisiblePart(HWND pane) const;  // of one that scrolls vertically

    // ---- Painting
    void PaintTrackPane();
    void PaintLeftPane();
    void PaintRightPane();
    void PaintRuler();
    void DrawTimeCursor(int x);                      // exclusive-or: twice takes it away
    void MoveSplitterFeedback(int x, bool isFirst);  // of the drag of the boundary between two panes

    // ---- Mouse, for the left pane and the track pane
    unsigned MakeMouseState(WPARAM keys, LPARAM position, POINT& point) const;  // MouseFlag
    void SetTrackPaneCursor(bool editTool, bool live);
    void UpdateDragTarget(POINT point, DragKind kind);
    int SelectHitItem(int action);  // SelectAction. Whether it is selected now
    void MoveSelectedMixers();
    bool MoveSelectedTrackgroups();

    // ---- Messages
    LRESULT OnWindowMessage(HWND window, unsigned message, WPARAM wParam, LPARAM lParam);
    void OnLeftPaneMessage(unsigned message, WPARAM wParam, LPARAM lParam);
    void OnCurveButton(HWND button);
    void OnWeightSpinner(HWND spinner, unsigned message, bool accepted);
    void ReleaseRowControls();

    // ---- Mouse, for the track pane
    void OnTrackPaneMessage(unsigned message, WPARAM wParam, LPARAM lParam);
    void TrackPaneHitTest(POINT point);
    void FindClipDragSource();
    void FindDropRow();
    RECT GetSelectionBand() const;
    void SnapshotForDrag();
    void EndDrag();  // as if it had not begun

    // ---- Selection
    void DeselectMixers();
    void DeselectTrackgroups();
    void DeselectTracks();
    void DeselectClips();
    void DeselectAll();  // of these
    void DeselectAllWeightKeys();
    void DeselectAllTimeWarpKeys();
    void DeselectEverything();
    void SelectInBand(unsigned mouseFlags);
    bool HasSelection() const;
    KindCount CountSelectedMixers() const;
    BaseMixer* GetSingleSelectedMixer() const;
    BaseMixer* GetSingleSelectingMixer() const;  // the only one in which anything is selected
    KindCount CountSelectedTrackgroups() const;
    SelectedTracks CountSelectedTracks() const;
    int CountSelectedClips(KindCount* tracks = nullptr) const;  // with the tracks that hold them
    int CountSelectedTransitions() const;
    EditorPlace FindSelectedTrackgroup() const;  // the first one, as below
    EditorPlace FindSelectedTrack() const;
    EditorPlace FindSelectedClip() const;
    EditorPlace FindSelectedTransition(bool validOnly) const;
    bool SelectedClipsMissSource() const;
    TimeWarpState SelectedClipsTimeWarpState() const;

    // ---- Named selections
    void RefillSelectionCombo();
    void SyncSelectionCombo();
    void HandleSelectionCombo(int notification);
    void StoreSelectionUnder(const char* name);

    // ---- Commands on what is selected. Their caller holds the undo step
    void AddTrackgroupToSelectedMixers();
    void InsertTrackgroups(bool above);
    void AddTrackToSelectedTrackgroups(int type);
    void InsertTracks(bool above, int type);
    void SetSelectedTracksType(int type);
    void DeleteSelectedTrackgroups();
    void DeleteSelectedTracks();
    void ClearSelectedTracks();
    void ClearSelectedTrackgroups();
    void RemoveEmptyTrackgroups();
    void DeleteSelectedClips();
    void DeleteSelectedTimeWarpKeys();
    void DeleteSelectedWeightKeys();
    void DeleteSelected();  // all of it
    void SetSelectedClipsTimeWarp(bool on);
    void ResetSelectedClipsToSource(bool keepLength, bool resetWeights, bool dropWarp);
    bool OptimizeTransitions(bool selectedOnly);  // else all of the selected track

    // ---- Commands that are undo steps of their own
    void DeleteSelection();
    void PlayMix(Mixer& mixer);
    void PlayMixdown(Mixer& mixer);
    void PlaySelectedMixes();
    void PlaySelectedMixdowns();
    void SetSelectedKavelsMixerMode(bool on);
    void ComputeMixdown();
    void DiscardMixdowns();
    void CopyMixdownsToKavels();
    bool CopySelectedClipSourceToKavel();

    // ---- Menus, toolbars and dialogs
    bool HandleCommand(int command);  // false: unknown
    void SelectTool(int button);
    void UpdateToolbar();
    void UpdateMenuChecks();
    void UpdateModeMenu();
    void UpdateMenuEnabling();  // mixers
    void EnableTrackgroupMenu();
    void EnableTrackMenu();
    void EnableClipMenu();
    void EnableTransitionMenu();
    void ShowOptions();  // after a change
    void ShowOptionsDialog();
    bool MixdownOptionsDialog();
    void OpenBalanceDialog();
    void UpdateBalanceDialog();
    void CloseBalanceDialog(bool post);

    // ---- Clips from files. False: nothing came of it
    bool AddClipFilesToTrack();
    bool AddReservoirClipsToTrack();
    bool ReplaceClipSourcesWithFile();
    bool ReplaceClipSourcesFromReservoir();
    bool ConvertScriptToClips();
    void ShowMixerDestinationFileDialog();
    void RunClipFileCommand();
    void RunTransitionFileCommand();
    void OpenReservoirWindow();
    void RefreshReservoirWindow();
    void CloseReservoirWindow(bool post);

    // ---- Transition editors
    void OpenTransitionEditor();  // for the selected one
    void UpdateTransitionEditors(bool rebuild);
    void CloseTransitionEditors(bool post);
    bool IsTransitionShown(const MXtrack& track, const MXclip& from,
                           const MXclip& to) const;  // in one of them

    // ---- Host objects
    void AddHostObjectMixer();
    void EditSelectedHostObjectMixer();

    void ShowMissingMotionFiles(BaseMixer& mixer);  // the user may say where they are

    // Extra tracks of the rig that came with a clip's file play with the clip.
    void MergeHostObjectsFromMotionFile(KavMaster& master, RsvrClip& source);

    MixerWindows windows;
    MixerView view;
    EditorTools tools;
    EditorHit hit;
    EditorDrag drag;
    NamedSelections namedSelections;
    std::vector<KavMaster*> displayedKavs;
    bool selectionChanged = true;  // the named selections don't know yet
    bool busy = false;             // a long command runs
    bool mixdownMenuOpen = false;  // commands mean the mixer under the cursor
    OffscreenBuffer rulerBuffer, trackPaneBuffer, leftPaneBuffer, rightPaneBuffer;

  private:
    void InsertDisplayedKavel(KavMaster& master);
    void NameSelection();
    std::vector<Mixer*> ChosenRigMixers() const;
    bool BakeChosenMixes();
    int ButtonOfTool() const;

    // Of the window.
    void OnWindowCreated(HWND window);
    void OnWindowDestroyed();
    LRESULT OnWindowCommand(int command, int notification);
    void ShowOptionsMenu();
    void ShowAllCurves();
    int ScrolledBy() const;  // pixels
    void FitLeftPane();

    // Of the left pane.
    void HitLeftPane(POINT point, bool acts);
    void PressLeftPane(POINT point, unsigned mouseFlags);
    void ReleaseLeftPane(POINT point);
    void ShowLeftPaneMenu(POINT point);
    void FindMixerGap(int y);
    void FindTrackgroupGap(BaseMixer& mixer, int y);
    void FindTrackGap(BaseMixer& mixer, int y);

    // Of the track pane.
    void BeginDragStep(bool withSources);
    void EndDragStep(int textId);
    void CancelDragStep();
    void OnTrackPanePress(POINT point, unsigned mouseFlags);
    void PressItem(unsigned mouseFlags);
    void PressSelectable(unsigned mouseFlags);
    void PressWeightCurve();
    void PressTimeWarpLine();
    void OnTrackPaneMiddlePress(POINT point);
    void OnTrackPaneMove(POINT point, unsigned mouseFlags);
    void OnTrackPaneRelease(POINT point, unsigned mouseFlags);
    void OnTrackPaneContextMenu(POINT point);
    void CancelTrackPaneDrag();
    void ResetDrag();
    bool IsBelowDragThreshold() const;
    bool LeavesItsRow() const;
    void Pan();
    void DrawSelectionBand(bool moves);
    void ReleaseBand(unsigned mouseFlags);
    void ShowContextMenu(HMENU menu);
    void ShowDragStatus();

    // What a drag does.
    int DraggedTime() const;
    void DragItem();
    void SnapshotRowLayout();
    void MoveDraggedClips(int offset);
    void DragClipEdge(int offset);
    void DragTransitionPoint(int offset);
    CurvePlace PlaceOfHitCurve() const;
    void DragWeightKeys(int offset);
    void DragTimeWarpKeys(int offset);
    void DragRangeBar(int offset);
    void DragTrackgroupHeight();
    void ScrubToX(int x);

    // And where it ends.
    void DropItem();
    bool DropClips();
    bool AllTracksValid() const;
    bool MoveSelectedTracks();
    void AddTracksByHeight();
    void DropSplitter();

    int splitterX = 0;  // where its line was drawn last
};

MixerMain& GetMixerMain();  // made on first use

// Dialog procedures of the panes. The editor is their parameter, then the window's user value.
LRESULT TrackPaneProc(HWND window, unsigned message, WPARAM wParam, LPARAM lParam);
LRESULT LeftPaneProc(HWND window, unsigned message, WPARAM wParam, LPARAM lParam);
LRESULT RightPaneProc(HWND window, unsigned message, WPARAM wParam, LPARAM lParam);

void RegisterMixerView();          // that the viewports' menu offers; once
RECT GetViewPanelUpperHalfRect();  // on the screen

void RegisterKavelWithMixer(KavMaster& master);

// A rig's mixer in the scene, with the rig's own chunks. Reading takes the chunk that is open; false: it is
// none of the mixer's. What the editor shows lies in one chunk, which the rig opens.
void SaveMixerToScene(Mixer& mixer, ISave& save);
bool LoadMixerChunk(Mixer& mixer, ILoad& load);
void SaveMixerDisplaySettings(ISave& save);
void LoadMixerDisplaySettings(ILoad& load);

// Its lines of the settings file. A value begins with its "="; false: the name is none of the editor's.
void WriteMixerSettingsLines(MixerMain& editor, IOProcessor& stream);
bool ReadMixerSettingsLine(MixerMain& editor, const std::string& name, const std::string& value);

// The named clip selections, which the reservoir's holder saves with the scene, and the files that clips came
// from.
IOResult SaveNamedSelections(ISave* save);
IOResult LoadNamedSelections(ILoad* load);
void EnumerateReservoirFiles(AssetEnumCallback& callback, unsigned flags);

}  // namespace kavel
