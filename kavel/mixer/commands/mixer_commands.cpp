// Every menu item and toolbar button of the mixer editor, by its id.
#include <algorithm>
#include <iterator>

#include "kavel/files/settings_file.h"
#include "kavel/hostmixer/host_object_choice.h"
#include "kavel/hostmixer/resources.h"
#include "kavel/mixer/commands/balance_dialog.h"
#include "kavel/mixer/commands/clip_adding.h"
#include "kavel/mixer/commands/clip_baking.h"
#include "kavel/mixer/commands/clip_commands.h"
#include "kavel/mixer/commands/editor_step.h"
#include "kavel/mixer/commands/mix_file_dialogs.h"
#include "kavel/mixer/commands/mixdown_commands.h"
#include "kavel/mixer/commands/mixer_commands.h"
#include "kavel/mixer/commands/mixer_menus.h"
#include "kavel/mixer/commands/mixer_undo.h"
#include "kavel/mixer/commands/script_conversion.h"
#include "kavel/mixer/commands/structure_commands.h"
#include "kavel/mixer/commands/transition_editor.h"
#include "kavel/mixer/resources.h"
#include "kavel/mixer/sources/clip_replacement.h"
#include "kavel/mixer/sources/reservoir_window.h"
#include "kavel/mixer/window/displayed_rigs.h"
#include "kavel/mixer/window/editor_drags.h"
#include "kavel/mixer/window/mixer_colours.h"
#include "kavel/mixer/window/mixer_layout.h"
#include "kavel/mixer/window/mixer_selection.h"
#include "kavel/mixer/window/mixer_walks.h"
#include "kavel/mixer/window/named_selections.h"
#include "kavel/mixer/window/right_pane.h"
#include "kavel/mixer/window/time_view.h"
#include "kavel/motionflow/resources.h"
#include "kavel/plugin/command_texts.h"
#include "kavel/plugin/master/change_notification.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/edit/hold.h"

namespace kavel {

using namespace mixer_options_menu;

// ---- Undo steps

EditorStep::EditorStep(MixerMain& editor, int undoText, int kept) : editor(editor), undoText(undoText) {
    // The hold opens and the old state is recorded before the caller edits anything. It stays open
    // for the life of this object, so every change that belongs to the step has to be made within
    // its scope.
    theHold.Begin();
    PutMixMainRest(editor, kept);
}

// Closing the step is left to the destructor, so each way out of the caller's scope ends the hold
// exactly once, by accepting it or by cancelling it.
EditorStep::~EditorStep() {
    // Edits may leave clips out of order. Sorting comes before the hold is closed, so that it is
    // part of the same step.
    editor.ForEachMixer([](BaseMixer& mixer) { mixer.SortClips(); });
    cancelled ? theHold.Cancel() : AcceptUndo(undoText);
    // A cancelled step needs this as well, since cancelling puts recorded state back.
    ShowChangedMixes(editor);
    if (!editor.windows.window) RedrawNow();  // the edit came from elsewhere
}

// Brings everything that is derived from the mixes up to date. EditorStep calls it once its hold
// is closed, and so do the mixdown commands, which manage holds themselves.
void ShowChangedMixes(MixerMain& editor) {
    if (!editor.drag.holds) editor.hit = {};  // what lay under the cursor may be gone
    UpdateLayout(editor, true);
    UpdateHorizontalScroll(editor);
    SyncSelectionCombo(editor);
    UpdateToolbar(editor);
    UpdateTransitionEditors(editor, true);
    UpdateBalanceDialog(editor);
    RefreshReservoirWindow(editor);
    InvalidateTrackPane(editor);
    InvalidateSidePanes(editor);
    // Without a window this does not redraw; EditorStep's destructor covers that case, so a step
    // leads to one redraw from these two places, not two.
    if (editor.windows.window) RedrawNow();
}

namespace {

// One undo step each. False: nothing came of it, and the step is taken back.
struct EditCommand {
    int id;
    // Names the step in the undo list when it is accepted.
    int undoText;
    // Tells PutMixMainRest what to record before the edit: the mixes, the sources too where clips
    // come from files, or the animation range. A row whose operation changes more than this covers
    // could not be undone fully.
    int kept;
    bool (*run)(MixerMain& editor);
};

// Turns an operation with fixed extra arguments into the plain function pointer that the table
// needs. Run<&SetSelectedClipsTimeWarp, true> and the same with false are thus two separate
// functions, with the argument built in.
template <auto Operation, auto... Arguments>
bool Run(MixerMain& editor) {
    // Only a bool result can cancel the step. An operation that returns something else, or
    // nothing, counts as done: DiscardMixdowns returns void, so its step is kept even if no rig
    // had a mixdown.
    if constexpr (std::is_same_v<decltype(Operation(editor, Arguments...)), bool>) {
        return Operation(editor, Arguments...);
    } else {
        Operation(editor, Arguments...);
        return true;
    }
}

bool OptimizeSelectedTrack(MixerMain& editor) {
    const EditorPlace place = FindSelectedTrack(editor);
    // Without a selected track nothing is optimized and the step is cancelled. The menu item for a
    // single transition passes true instead of false.
    return place.track && OptimizeTransitions(editor, false);
}

bool EditFilter(MixerMain& editor) {
    const EditorPlace place = FindSelectedTrackgroup(editor);
    // With no trackgroup, or with several, the command ends here, before the mixer and trackgroup
    // pointers of the place are used.
    if (CountSelectedTrackgroups(editor).All() != 1) return false;
    // When this gives false the mixer is not marked dirty and the step is taken back.
    if (!place.mixer->EditTrackgroupFilter(*place.trackgroup)) return false;
    place.mixer->SetDirty(true);
    return true;
}

bool CycleClip(MixerMain& editor, int until) {
    const EditorPlace place = FindSelectedClip(editor);
    // True carries the repetition out. The clip menu calls the same method with false to find out
    // whether it is possible, so both have to pass the same end time.
    if (!place.track || !place.track->CycleSelectedClip(until, true)) return false;
    // The argument is true only for a clip on a transition track.
    place.mixer->SetDirty(place.track->tracktype == kTransitionTrack);
    return true;
}

bool SetAnimationRange(MixerMain& editor) {
    const Interval range = GetDisplayedInterval(editor);
    // A range needs some length: one from frame 20 to frame 20 is refused, just like an empty one.
    if (range.IsEmpty() || range.Start() == range.End()) return false;
    // Setting the range that is already in force would leave an undo step that changes nothing.
    if (range == GetCOREInterface()->GetAnimRange()) return false;
    GetCOREInterface()->SetAnimRange(range);
    return true;
}

using M = MixerMain;
// Names for the first extra argument of InsertTracks and InsertTrackgroups, to keep the rows below
// readable.
constexpr bool kAbove = true, kBelow = false;
// Find takes the first row with a matching id, so an id must not appear twice, nor in
// kPlainCommands, which is searched only afterwards. Rows that bring in motion from files, the
// reservoir or a script use UndoSources instead of UndoMixes.
constexpr EditCommand kEditCommands[] = {
    {0, text::ResetClips, UndoMixes, Run<&ResetSelectedClipsToSource, false, false, false>},
    {mixer_window::Delete, text::Delete, UndoMixes, Run<&DeleteSelected>},
    {mixer_window::SetAnimationRange, text::SetAnimationRangeUndo, UndoAnimationRange, SetAnimationRange},
    {mixer_menu::RemoveFromEditor, text::Delete, UndoMixes, Run<&RemoveSelectedMixers>},
    {mixer_menu::ChangeColour, text::ChangeColour, UndoMixes, EditMixerColour},
    {mixer_menu::NewTrackgroup, text::AddTrackgroup, UndoMixes, Run<&AddTrackgroupToSelectedMixers>},
    {mixer_menu::AddLayerTrack, text::InsertTrack, UndoMixes,
     Run<&AddTrackToSelectedTrackgroups, kLayerTrack>},
    {mixer_menu::DeleteTrackgroups, text::Delete, UndoMixes, Run<&DeleteSelectedTrackgroups>},
    {mixer_menu::DeleteClipsOfTracks, text::Delete, UndoMixes, Run<&ClearSelectedTracks>},
    {mixer_menu::DeleteTracks, text::Delete, UndoMixes, Run<&DeleteSelectedTracks>},
    {mixer_menu::DeleteClipsOfTrackgroups, text::Delete, UndoMixes, Run<&ClearSelectedTrackgroups>},
    {mixer_menu::NewClipsFromFiles, text::AddClip, UndoSources, Run<&AddClipFilesToTrack>},
    {mixer_menu::DeleteClips, text::Delete, UndoMixes, Run<&DeleteSelectedClips>},
    {mixer_menu::ReplaceByFile, text::ReplaceClips, UndoSources, Run<&ReplaceClipSourcesWithFile>},
    {mixer_menu::InsertLayerTrackAbove, text::InsertTrack, UndoMixes,
     Run<&InsertTracks, kAbove, kLayerTrack>},
    {mixer_menu::InsertLayerTrackBelow, text::InsertTrack, UndoMixes,
     Run<&InsertTracks, kBelow, kLayerTrack>},
    {mixer_menu::InsertTrackgroupBelow, text::InsertTrackgroup, UndoMixes, Run<&InsertTrackgroups, kBelow>},
    {mixer_menu::InsertTrackgroupAbove, text::InsertTrackgroup, UndoMixes, Run<&InsertTrackgroups, kAbove>},
    {mixer_menu::InsertTransitionTrackBelow, text::InsertTrack, UndoMixes,
     Run<&InsertTracks, kBelow, kTransitionTrack>},
    {mixer_menu::InsertTransitionTrackAbove, text::InsertTrack, UndoMixes,
     Run<&InsertTracks, kAbove, kTransitionTrack>},
    {mixer_menu::ConvertToLayerTrack, text::ChangeTrackType, UndoMixes,
     Run<&SetSelectedTracksType, kLayerTrack>},
    {mixer_menu::ConvertToTransitionTrack, text::ChangeTrackType, UndoMixes,
     Run<&SetSelectedTracksType, kTransitionTrack>},
    {mixer_menu::AddTransitionTrack, text::InsertTrack, UndoMixes,
     Run<&AddTrackToSelectedTrackgroups, kTransitionTrack>},
    {mixer_menu::TimeWarpOn, text::TimeWarpOn, UndoMixes, Run<&SetSelectedClipsTimeWarp, true>},
    {mixer_menu::TimeWarpOff, text::TimeWarpOff, UndoMixes, Run<&SetSelectedClipsTimeWarp, false>},
    {mixer_menu::OptimiseTransition, text::OptimiseTransitions, UndoMixes, Run<&OptimizeTransitions, true>},
    {mixer_menu::DeleteMixdown, text::DeleteMixdown, UndoMixes, Run<&DiscardMixdowns>},
    {mixer_menu::FilterAndName, text::ChangeTrackgroup, UndoMixes, EditFilter},
    {mixer_menu::NewClipsFromReservoir, text::AddClip, UndoSources, Run<&AddReservoirClipsToTrack>},
    {mixer_menu::ReplaceFromReservoir, text::ReplaceClipsFromReservoir, UndoSources,
     Run<&ReplaceClipSourcesFromReservoir>},
    {mixer_menu::RepeatToEndOfView, text::RepeatClip, UndoMixes,
     [](M& editor) { return CycleClip(editor, LastVisibleTime(editor)); }},
    {mixer_menu::RepeatToEndOfAnimation, text::RepeatClip, UndoMixes,
     [](M& editor) { return CycleClip(editor, GetCOREInterface()->GetAnimRange().End()); }},
    {mixer_menu::OptimiseTransitions, text::OptimiseTransitions, UndoMixes, OptimizeSelectedTrack},
    {mixer_menu::ConvertMotionFlowScript, text::ConvertScriptToClips, UndoSources,
     Run<&ConvertScriptToClips>},
};

// These hold steps of their own, or need none.
struct PlainCommand {
    int id;
    void (*run)(MixerMain& editor);
};

// Does for PlainCommand what Run does for EditCommand, but drops any result, because a plain
// command has no step to take back.
template <auto Operation, auto... Arguments>
void Call(MixerMain& editor) {
    Operation(editor, Arguments...);
}

// The flag is chosen at compile time by a pointer to member, so each switch gets its own function.
// Any nonzero value becomes 0, and 0 becomes 1.
template <int EditorTools::*Switch>
void Toggle(MixerMain& editor) {
    editor.tools.*Switch = !(editor.tools.*Switch);
}

// The options are global and not part of an editor, hence the unused parameter.
template <int MixerOptions::*Option>
void ToggleOption(MixerMain&) {
    mixerOptions.*Option = !(mixerOptions.*Option);
}

// The three key buttons set both flags at once, and no button clears both. UpdateToolbar reads the
// pair back to decide which button is checked: true and false gives KeysInTime, true and true
// gives KeysBothWays.
void MoveKeys(MixerMain& editor, bool inTime, bool inValue) {
    editor.tools.weightKeyMovesTime = inTime;
    editor.tools.weightKeyMovesValue = inValue;
}

void ToggleTimeWarps(MixerMain& editor) {
    Toggle<&EditorTools::editTimeWarps>(editor);
    // Time warps have to be visible to be edited. Switching the editing off leaves them shown.
    if (editor.tools.editTimeWarps) mixerOptions.showTimeWarps = 1;
}

// The track pane then shows how much more each clip's source has, from its snapshot.
void ToggleTrim(MixerMain& editor) {
    Toggle<&EditorTools::rippleTrim>(editor);
    // The snapshot is needed only while trimming is on, so switching it off takes none.
    if (editor.tools.rippleTrim) SnapshotForDrag(editor);
}

// HandleCommand opens no hold around these. Whatever changes the mixes from here has to record its
// own undo, as ComputeMixdown does.
constexpr PlainCommand kPlainCommands[] = {
    {mixer_menu::ChangeObjects, Call<&EditSelectedHostObjectMixer>},
    {mixer_window::Select, Call<&SelectTool, mixer_window::Select>},
    {mixer_window::MoveClips, Call<&SelectTool, mixer_window::MoveClips>},
    {mixer_window::SlideClips, Call<&SelectTool, mixer_window::SlideClips>},
    {mixer_window::Zoom, Call<&SelectTool, mixer_window::Zoom>},
    {mixer_window::DragTracks, Toggle<&EditorTools::allowTrackDrag>},
    {mixer_window::ZoomToAll, Call<&ZoomExtents>},
    {mixer_window::TrimClips, ToggleTrim},
    {mixer_window::KeysInTime, [](M& editor) { MoveKeys(editor, true, false); }},
    {mixer_window::KeysInValue, [](M& editor) { MoveKeys(editor, false, true); }},
    {mixer_window::KeysBothWays, [](M& editor) { MoveKeys(editor, true, true); }},
    {mixer_window::EditTimeWarps, ToggleTimeWarps},
    {mixer_window::SnapToFrames, ToggleOption<&MixerOptions::snapFrames>},
    {mixer_window::Reservoir, Call<&OpenReservoirWindow>},
    {mixer_window::AddRigs, Call<&AddKavelsDialog>},
    {mixer_window::SnapToClips, ToggleOption<&MixerOptions::snapToClips>},
    {mixer_window::ZoomToRectangle, Call<&SelectTool, mixer_window::ZoomToRectangle>},
    {mixer_window::Pan, Call<&SelectTool, mixer_window::Pan>},
    {mixer_window::LockTransitions, ToggleOption<&MixerOptions::lockTransitions>},
    {mixer_window::NewMixerOfObjects, Call<&AddHostObjectMixer>},
    {mixer_menu::EditTransition, Call<&OpenTransitionEditor>},
    {mixer_menu::PutIntoAnotherFile, Call<&ShowMixerDestinationFileDialog>},
    {mixer_menu::ComputeMixdown, Call<&ComputeMixdown>},
    {mixer_menu::CopyMixdownToRig, Call<&CopyMixdownsToKavels>},
    {mixer_menu::SaveMotionAsPlayed, Call<&RunClipFileCommand>},
    {mixer_menu::CopySourceToRig, Call<&CopySelectedClipSourceToKavel>},
    {mixer_menu::LoadMix,
     [](M& editor) {
         // With no mixer selected, or more than one, the command does nothing.
         if (BaseMixer* mixer = GetSingleSelectedMixer(editor)) LoadMixFileWithDialog(*mixer);
     }},
    {mixer_menu::SaveMix,
     [](M& editor) {
         if (BaseMixer* mixer = GetSingleSelectedMixer(editor)) SaveMixFileWithDialog(*mixer);
     }},
    {mixer_menu::SaveMotionAsClip, Call<&RunTransitionFileCommand>},
    {mixer_menu::EditBalance, Call<&OpenBalanceDialog>},
    {mixer_menu::PlayMix, Call<&PlaySelectedMixes>},
    {mixer_menu::PlayMixdown, Call<&PlaySelectedMixdowns>},
    {mixer_menu::PlayOwnMotion, Call<&SetSelectedKavelsMixerMode, false>},
    {mixer_menu::NewMixerOfObjects, Call<&AddHostObjectMixer>},
};

// Menu items that turn an option on or off.
struct OptionCommand {
    int id;
    // Points straight at the global option, so reading the menu's check marks and changing the
    // value go through the same table.
    int* option;
};
constexpr OptionCommand kOptionCommands[] = {
    {RangeBars, &mixerOptions.showTgRangebars},   {WeightCurves, &mixerOptions.showWgtCurves},
    {ClipBounds, &mixerOptions.showClipBounds},   {TransitionStarts, &mixerOptions.showTransStart},
    {ClipNames, &mixerOptions.showClipNames},     {TimeWarps, &mixerOptions.showTimeWarps},
    {TransitionEnds, &mixerOptions.showTransEnd}, {Balance, &mixerOptions.showBalance},
    {ClipSpeed, &mixerOptions.showClipScale},     {TimesOfScene, &mixerOptions.showGlobal},
    {KeyEveryFrame, &mixdownOptions.keyPerFrame}, {KeepFeetInPlace, &mixdownOptions.preserveIK},
    {AskFirst, &mixdownOptions.showMixdownOpts},  {BendStraightKnees, &mixdownOptions.filterHyperExtLegs},
};

// Serves every table here whose rows have an id. The array is taken by reference so that its
// length is deduced, and the result is null when no row matches.
template <class Command, std::size_t Count>
const Command* Find(const Command (&commands)[Count], int id) {
    const auto found = std::find_if(std::begin(commands), std::end(commands),
                                    [&](const Command& command) { return command.id == id; });
    return found == std::end(commands) ? nullptr : found;
}

}  // namespace

// Looks through the edits, then the plain commands, then the options. True tells the caller that
// the command is dealt with, even if it changed nothing.
bool HandleCommand(MixerMain& editor, int command) {
    if (editor.drag.holds) return true;  // a key was pressed; the drag comes first
    if (const EditCommand* edit = Find(kEditCommands, command)) {
        // The step ends when this block returns. If the operation gives false, as CycleClip does
        // without a selected clip, Cancel only marks the step, and the destructor then cancels the
        // hold and refreshes the editor.
        EditorStep step(editor, edit->undoText, edit->kept);
        if (!edit->run(editor)) step.Cancel();
        return true;
    }
    if (const PlainCommand* plain = Find(kPlainCommands, command)) {
        plain->run(editor);
        // Plain commands have no EditorStep to refresh the editor, so it is done here.
        UpdateToolbar(editor);
        UpdateLayout(editor, true);
        InvalidateTrackPane(editor);
        return true;
    }
    // Option ids are recognized only while the editor has an options menu; otherwise they are
    // reported as unknown.
    const OptionCommand* toggled = editor.windows.optionsMenu ? Find(kOptionCommands, command) : nullptr;
    if (!toggled) return false;
    *toggled->option = !*toggled->option;
    ShowOptions(editor);
    // Written at once, so the choice does not depend on how the editor is closed later.
    SaveSettingsFile();
    return true;
}

// Lets the menu code set its check marks without access to the table, which is private to this
// code.
void ForEachOptionItem(const std::function<void(int item, int option)>& action) {
    for (const OptionCommand& command : kOptionCommands) action(command.id, *command.option);
}

// Changing an option does not alter the mixes, so this refreshes less than ShowChangedMixes and
// records no undo.
void ShowOptions(MixerMain& editor) {
    UpdateLayout(editor, false);
    UpdateMenuChecks(editor);
    UpdateAtTime(editor);
    InvalidateTrackPane(editor);
    InvalidateSidePanes(editor);
}

// ---- Tools

namespace {

struct ToolButton {
    int id;
    Tool tool;
};
// Read in both directions: SelectTool goes from button to tool, ButtonOfTool from tool to button.
// A tool may therefore stand here only once, or the wrong button would be checked.
constexpr ToolButton kTools[] = {
    {mixer_window::Select, Tool::Select},    {mixer_window::MoveClips, Tool::Edit},
    {mixer_window::SlideClips, Tool::Slide}, {mixer_window::Zoom, Tool::Zoom},
    {mixer_window::Pan, Tool::Pan},          {mixer_window::ZoomToRectangle, Tool::ZoomRegion}};

}  // namespace

void SelectTool(MixerMain& editor, int button) {
    const ToolButton* chosen = Find(kTools, button);
    // An id that is not a tool button leaves the present tool alone.
    if (!chosen) return;
    // Only tools up to Slide in the order of the enum are remembered. Going from Edit to Zoom
    // stores Edit, and going on from Zoom to Pan does not replace it, provided that Zoom stays
    // after Slide in the enum.
    if (editor.tools.tool <= Tool::Slide) editor.tools.previousTool = editor.tools.tool;
    editor.tools.tool = chosen->tool;
    UpdateToolbar(editor);
}

int ButtonOfTool(const MixerMain& editor) {
    for (const ToolButton& button : kTools)
        if (button.tool == editor.tools.tool) return button.id;
    // Stands for a tool that has no button in the table.
    return 0;
}

}  // namespace kavel
