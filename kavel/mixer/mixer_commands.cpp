// Every menu item and toolbar button of the mixer editor, by its id.
#include <algorithm>
#include <iterator>

#include "kavel/files/settings_file.h"
#include "kavel/hostmixer/host_object_choice.h"
#include "kavel/mixer/balance_dialog.h"
#include "kavel/mixer/clip_adding.h"
#include "kavel/mixer/clip_baking.h"
#include "kavel/mixer/clip_commands.h"
#include "kavel/mixer/clip_replacement.h"
#include "kavel/mixer/displayed_rigs.h"
#include "kavel/mixer/editor_drags.h"
#include "kavel/mixer/editor_step.h"
#include "kavel/mixer/mix_dialogs.h"
#include "kavel/mixer/mixdown_commands.h"
#include "kavel/mixer/mixer_colours.h"
#include "kavel/mixer/mixer_commands.h"
#include "kavel/mixer/mixer_layout.h"
#include "kavel/mixer/mixer_menus.h"
#include "kavel/mixer/mixer_selection.h"
#include "kavel/mixer/mixer_undo.h"
#include "kavel/mixer/mixer_walks.h"
#include "kavel/mixer/named_selections.h"
#include "kavel/mixer/reservoir_window.h"
#include "kavel/mixer/right_pane.h"
#include "kavel/mixer/script_conversion.h"
#include "kavel/mixer/structure_commands.h"
#include "kavel/mixer/time_view.h"
#include "kavel/mixer/transition_editor.h"
#include "kavel/plugin/command_texts.h"
#include "kavel/plugin/master/master.h"
#include "kavel/ui/mode_steps.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/edit/hold.h"

namespace kavel {

// ---- Undo steps

EditorStep::EditorStep(MixerMain& editor, int undoText, int kept) : editor(editor), undoText(undoText) {
    // The hold is opened first, as the state put next has to go into it; it stays open while the
    // command runs, until the destructor closes it.
    theHold.Begin();
    PutMixMainRest(editor, kept);
}

EditorStep::~EditorStep() {
    cancelled ? theHold.Cancel() : AcceptUndo(undoText);
    // Shown after a cancelled step as well, since the command may have changed mixes before it
    // gave up.
    ShowChangedMixes(editor);
}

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
    // Without a window there is nothing to draw at once, though the state above is still brought
    // up to date.
    if (editor.windows.window) RedrawNow();
}

namespace {

constexpr int kDelete = 229, kInsertTrack = 40276;

// One undo step each. False: nothing came of it, and the step is taken back.
struct EditCommand {
    int id;
    // The text under which the step is accepted when it isn't cancelled.
    int undoText;
    // Tells PutMixMainRest what to store for undo. Commands that add or replace the sources of
    // clips use UndoSources, others UndoMixes or, for the animation range, UndoAnimationRange.
    int kept;
    bool (*run)(MixerMain& editor);
};

// Makes an operation with fixed arguments fit EditCommand::run: Run<&InsertTracks, kAbove,
// kLayerTrack> calls InsertTracks(editor, true, kLayerTrack). One that doesn't return a bool
// counts as done, so its step is kept.
template <auto Operation, auto... Arguments>
bool Run(MixerMain& editor) {
    // Decided when compiled, because returning the result of a void operation as a bool would not
    // compile.
    if constexpr (std::is_same_v<decltype(Operation(editor, Arguments...)), bool>) {
        return Operation(editor, Arguments...);
    } else {
        Operation(editor, Arguments...);
        return true;
    }
}

bool OptimizeSelectedTrack(MixerMain& editor) {
    const EditorPlace place = FindSelectedTrack(editor);
    // Without a selected track the result is false, and HandleCommand cancels the step.
    return place.track && OptimizeTransitions(editor, false);
}

bool EditFilter(MixerMain& editor) {
    const EditorPlace place = FindSelectedTrackgroup(editor);
    // The trackgroup found above is used only when it is the single one selected, as the filter
    // dialog edits just one.
    if (CountSelectedTrackgroups(editor).All() != 1) return false;
    // When the user leaves the dialog without a change to keep, the step is cancelled and the mix
    // isn't marked dirty.
    if (!place.mixer->EditTrackgroupFilter(*place.trackgroup)) return false;
    place.mixer->SetDirty(true);
    return true;
}

bool CycleClip(MixerMain& editor, int until) {
    const EditorPlace place = FindSelectedClip(editor);
    if (!place.track || !place.track->CycleSelectedClip(until, true)) return false;
    // Only a transition track makes the mix dirty here. For a layer track a rig's mixer is shown
    // anew, but its transitions and paths are not marked out of date.
    place.mixer->SetDirty(place.track->tracktype == kTransitionTrack);
    return true;
}

bool SetAnimationRange(MixerMain& editor) {
    const Interval range = GetDisplayedInterval(editor, true);
    // A range of no length, such as 0 to 0, is refused like an empty one, and the host's range
    // stays.
    if (range.IsEmpty() || range.Start() == range.End()) return false;
    GetCOREInterface()->SetAnimRange(range);
    return true;
}

using M = MixerMain;
constexpr bool kAbove = true, kBelow = false;
// HandleCommand searches this table before the other two, so an id entered here hides the same id
// there. A function can stand without Run only if it returns a bool and takes nothing but the
// editor.
constexpr EditCommand kEditCommands[] = {
    {0, 471, UndoMixes, Run<&ResetSelectedClipsToSource, false, false, false>},
    {2160, kDelete, UndoMixes, Run<&DeleteSelected>},
    {2168, 40446, UndoAnimationRange, SetAnimationRange},
    {40024, kDelete, UndoMixes, Run<&RemoveSelectedMixers>},
    {40027, 40196, UndoMixes, EditMixerColour},
    {40029, 222, UndoMixes, Run<&AddTrackgroupToSelectedMixers>},
    {40030, kInsertTrack, UndoMixes, Run<&AddTrackToSelectedTrackgroups, kLayerTrack>},
    {40031, kDelete, UndoMixes, Run<&DeleteSelectedTrackgroups>},
    {40033, kDelete, UndoMixes, Run<&ClearSelectedTracks>},
    {40034, kDelete, UndoMixes, Run<&DeleteSelectedTracks>},
    {40035, kDelete, UndoMixes, Run<&ClearSelectedTrackgroups>},
    {40036, 219, UndoSources, Run<&AddClipFilesToTrack>},
    {40047, kDelete, UndoMixes, Run<&DeleteSelectedClips>},
    {40050, 40428, UndoSources, Run<&ReplaceClipSourcesWithFile>},
    {40053, kInsertTrack, UndoMixes, Run<&InsertTracks, kAbove, kLayerTrack>},
    {40054, kInsertTrack, UndoMixes, Run<&InsertTracks, kBelow, kLayerTrack>},
    {40055, 40431, UndoMixes, Run<&InsertTrackgroups, kBelow>},
    {40056, 40431, UndoMixes, Run<&InsertTrackgroups, kAbove>},
    {40064, kInsertTrack, UndoMixes, Run<&InsertTracks, kBelow, kTransitionTrack>},
    {40065, kInsertTrack, UndoMixes, Run<&InsertTracks, kAbove, kTransitionTrack>},
    {40067, 40201, UndoMixes, Run<&SetSelectedTracksType, kLayerTrack>},
    {40068, 40201, UndoMixes, Run<&SetSelectedTracksType, kTransitionTrack>},
    {40069, kInsertTrack, UndoMixes, Run<&AddTrackToSelectedTrackgroups, kTransitionTrack>},
    {40078, 40197, UndoMixes, Run<&SetSelectedClipsTimeWarp, true>},
    {40079, 40432, UndoMixes, Run<&SetSelectedClipsTimeWarp, false>},
    {40080, 40050, UndoMixes, Run<&OptimizeTransitions, true>},
    {40087, 40430, UndoMixes, Run<&DiscardMixdowns>},
    {40088, 40200, UndoMixes, EditFilter},
    {40090, 219, UndoSources, Run<&AddReservoirClipsToTrack>},
    {40091, 40429, UndoSources, Run<&ReplaceClipSourcesFromReservoir>},
    {40100, 40209, UndoMixes, [](M& editor) { return CycleClip(editor, LastVisibleTime(editor)); }},
    {40101, 40209, UndoMixes,
     [](M& editor) { return CycleClip(editor, GetCOREInterface()->GetAnimRange().End()); }},
    {40104, 40050, UndoMixes, OptimizeSelectedTrack},
    {40106, 40233, UndoSources, Run<&ConvertScriptToClips>},
};

// These hold steps of their own, or need none.
struct PlainCommand {
    int id;
    void (*run)(MixerMain& editor);
};

// Drops what the operation returns: a plain command has no step that HandleCommand could take
// back.
template <auto Operation, auto... Arguments>
void Call(MixerMain& editor) {
    Operation(editor, Arguments...);
}

// Taking the member as a template argument gives each switch a function of its own, which fits
// PlainCommand::run without further data.
template <int EditorTools::* Switch>
void Toggle(MixerMain& editor) {
    editor.tools.*Switch = !(editor.tools.*Switch);
}

// Unlike the switches of Toggle, these options are global and not the editor's, hence the unused
// parameter.
template <int MixerOptions::* Option>
void ToggleOption(MixerMain&) {
    mixerOptions.*Option = !(mixerOptions.*Option);
}

// Both flags are set together, so the three buttons exclude each other: 2164 moves keys in time,
// 2165 in value and 2166 in both.
void MoveKeys(MixerMain& editor, bool inTime, bool inValue) {
    editor.tools.weightKeyMovesTime = inTime;
    editor.tools.weightKeyMovesValue = inValue;
}

void ToggleTimeWarps(MixerMain& editor) {
    Toggle<&EditorTools::editTimeWarps>(editor);
    // Editing time warps needs them in view, so switching it on shows them too; switching it off
    // leaves them shown.
    if (editor.tools.editTimeWarps) mixerOptions.showTimeWarps = 1;
}

// The track pane then shows how much more each clip's source has, from its snapshot.
void ToggleTrim(MixerMain& editor) {
    Toggle<&EditorTools::rippleTrim>(editor);
    // Taken only when the switch has just gone on, so the snapshot is that of the mix at this
    // moment.
    if (editor.tools.rippleTrim) SnapshotForDrag(editor);
}

// Tool buttons hand their own id to SelectTool, which looks it up in kTools; a new tool needs an
// entry in both tables. An entry that does nothing, such as 40138, still counts as handled and
// refreshes the editor.
constexpr PlainCommand kPlainCommands[] = {
    {626, Call<&EditSelectedHostObjectMixer>},
    {2155, Call<&SelectTool, 2155>},
    {2156, Call<&SelectTool, 2156>},
    {2157, Call<&SelectTool, 2157>},
    {2159, Call<&SelectTool, 2159>},
    {2161, Toggle<&EditorTools::allowTrackDrag>},
    {2162, Call<&ZoomExtents>},
    {2163, ToggleTrim},
    {2164, [](M& editor) { MoveKeys(editor, true, false); }},
    {2165, [](M& editor) { MoveKeys(editor, false, true); }},
    {2166, [](M& editor) { MoveKeys(editor, true, true); }},
    {2167, ToggleTimeWarps},
    {2169, ToggleOption<&MixerOptions::snapFrames>},
    {2174, Call<&OpenReservoirWindow>},
    {2179, Call<&AddKavelsDialog>},
    {2181, ToggleOption<&MixerOptions::snapToClips>},
    {2182, Call<&SelectTool, 2182>},
    {2183, Call<&SelectTool, 2183>},
    {2184, ToggleOption<&MixerOptions::lockTransitions>},
    {2204, Call<&AddHostObjectMixer>},
    {40039, Call<&OpenTransitionEditor>},
    {40051, Call<&ShowMixerDestinationFileDialog>},
    {40083, Call<&ComputeMixdown>},
    {40086, Call<&CopyMixdownsToKavels>},
    {40089, Call<&RunClipFileCommand>},
    {40092, Call<&CopySelectedClipSourceToKavel>},
    {40093,
     [](M& editor) {
         // Without a single selected mixer the command does nothing, and no dialog is opened.
         if (BaseMixer* mixer = GetSingleSelectedMixer(editor)) LoadMixFileWithDialog(*mixer);
     }},
    {40094,
     [](M& editor) {
         if (BaseMixer* mixer = GetSingleSelectedMixer(editor)) SaveMixFileWithDialog(*mixer);
     }},
    {40103, Call<&RunTransitionFileCommand>},
    {40105, Call<&OpenBalanceDialog>},
    {40112, Call<&PlaySelectedMixes>},
    {40113, Call<&PlaySelectedMixdowns>},
    {40114, Call<&SetSelectedKavelsMixerMode, false>},
    {40134, Call<&AddHostObjectMixer>},
    {40137, Call<&InvalidateSidePanes>},
    {40138, [](M&) {}},
};

// Menu items that turn an option on or off.
struct OptionCommand {
    int id;
    // Points into the global mixerOptions or mixdownOptions, so a switch holds beyond the editor
    // it was made in.
    int* option;
};
// ForEachOptionItem hands out these same entries, so an option added here can be switched and is
// also listed there. Options that have toolbar buttons, such as snapFrames, are switched through
// kPlainCommands instead.
constexpr OptionCommand kOptionCommands[] = {
    {40062, &mixerOptions.showTgRangebars},   {40066, &mixerOptions.showWgtCurves},
    {40071, &mixerOptions.showClipBounds},    {40073, &mixerOptions.showTransStart},
    {40076, &mixerOptions.showClipNames},     {40077, &mixerOptions.showTimeWarps},
    {40097, &mixerOptions.showTransEnd},      {40098, &mixerOptions.showBalance},
    {40099, &mixerOptions.showClipScale},     {40102, &mixerOptions.showGlobal},
    {40107, &mixdownOptions.keyPerFrame},     {40108, &mixdownOptions.preserveIK},
    {40109, &mixdownOptions.showMixdownOpts}, {40115, &mixdownOptions.filterHyperExtLegs},
};

// Serves any table whose entries have an id, also kTools below. Takes the first match and gives
// null for an unknown id.
template <class Command, std::size_t Count>
const Command* Find(const Command (&commands)[Count], int id) {
    const auto found = std::find_if(std::begin(commands), std::end(commands),
                                    [&](const Command& command) { return command.id == id; });
    return found == std::end(commands) ? nullptr : found;
}

}  // namespace

// Tells whether the command was one of the editor's, not whether it succeeded: an edit that was
// taken back gives true as well, and so does a command ignored during a drag.
bool HandleCommand(MixerMain& editor, int command) {
    if (editor.drag.holds) return true;  // a key was pressed; the drag comes first
    if (const EditCommand* edit = Find(kEditCommands, command)) {
        // The step ends on return, after run and a possible Cancel, and its destructor brings the
        // display up to date.
        EditorStep step(editor, edit->undoText, edit->kept);
        if (!edit->run(editor)) step.Cancel();
        return true;
    }
    if (const PlainCommand* plain = Find(kPlainCommands, command)) {
        plain->run(editor);
        // No EditorStep surrounds a plain command, so the refresh that its destructor would do is
        // done here, in a smaller form.
        UpdateToolbar(editor);
        UpdateLayout(editor, true);
        InvalidateTrackPane(editor);
        return true;
    }
    // Option items count only while the options menu exists; without it their ids are reported as
    // not handled.
    const OptionCommand* toggled = editor.windows.optionsMenu ? Find(kOptionCommands, command) : nullptr;
    if (!toggled) return false;
    *toggled->option = !*toggled->option;
    ShowOptions(editor);
    SaveSettingsFile();
    return true;
}

void ForEachOptionItem(const std::function<void(int item, int option)>& action) {
    // Gives the value as it is now, so a caller that keeps it has to ask again after a switch.
    for (const OptionCommand& command : kOptionCommands) action(command.id, *command.option);
}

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
constexpr ToolButton kTools[] = {{2155, Tool::Select}, {2156, Tool::Edit}, {2157, Tool::Slide},
                                 {2159, Tool::Zoom},   {2183, Tool::Pan},  {2182, Tool::ZoomRegion}};

}  // namespace

void SelectTool(MixerMain& editor, int button) {
    const ToolButton* chosen = Find(kTools, button);
    // An unknown button leaves the tool and the one before it as they are.
    if (!chosen) return;
    // Relies on the order of the Tool values: one that comes after Slide is never remembered.
    // Going from Slide to Zoom and on to Pan therefore keeps Slide as the previous tool.
    if (editor.tools.tool <= Tool::Slide) editor.tools.previousTool = editor.tools.tool;
    editor.tools.tool = chosen->tool;
    UpdateToolbar(editor);
}

// The reverse of the lookup in SelectTool; 0 when no button stands for the present tool.
int ButtonOfTool(const MixerMain& editor) {
    for (const ToolButton& button : kTools)
        if (button.tool == editor.tools.tool) return button.id;
    return 0;
}

}  // namespace kavel
