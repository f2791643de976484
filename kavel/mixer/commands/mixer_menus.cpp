// The state of the mixer editor's toolbars and menus: what is checked, and what the selection allows.
#include "kavel/mixer/commands/mixer_menus.h"
#include "kavel/mixer/commands/mixer_commands.h"
#include "kavel/mixer/mixer_options.h"
#include "kavel/mixer/resources.h"
#include "kavel/mixer/sources/reservoir.h"
#include "kavel/mixer/window/mixer_selection.h"
#include "kavel/mixer/window/mixer_walks.h"
#include "kavel/mixer/window/right_pane.h"
#include "kavel/mixer/window/time_view.h"
#include "kavel/plugin/master/master.h"
#include "kavel/ui/page_controls.h"
#include "platform/host/core/core_interface.h"
#include "platform/windows/menu.h"
#include "platform/windows/window.h"

namespace kavel {
namespace {

using namespace mixer_window;

// The items are addressed by command id, so Windows finds them in the submenus of the given menu
// too and their positions do not matter.
void Enable(HMENU menu, std::initializer_list<int> items, bool on) {
    for (int item : items) EnableMenuItem(menu, item, MF_BYCOMMAND | (on ? MF_ENABLED : MF_GRAYED));
}

void Check(HMENU menu, int item, bool on) {
    CheckMenuItem(menu, item, MF_BYCOMMAND | (on ? MF_CHECKED : MF_UNCHECKED));
}

// Files that clips of the selected kind can play.
bool LacksSources(const KindCount& kinds) {
    // One rig is enough to make motion sources the question: with two rigs and one host object
    // selected, tavoGroups is not looked at. The result is true when the reservoir has nothing of
    // the kind asked for.
    return kinds.rig > 0 ? !GetReservoir().HasMotionSources() : GetReservoir().tavoGroups.empty();
}

void UpdateMenuEnabling(MixerMain& editor) {
    const HMENU menu = editor.windows.menuBar;
    const KindCount mixers = CountSelectedMixers(editor);
    // Most commands for rigs are refused as soon as one host object mixer is selected with them.
    const bool rigsAlone = mixers.rig > 0 && mixers.host == 0, isOne = mixers.All() == 1;
    bool mayMixDown = false, hasMixdown = false;
    editor.ForEachMixer([&](BaseMixer& mixer) {
        // Mixers of this kind have no say in the mixdown items.
        if (!mixer.selected || mixer.IsTavoMixer()) return;
        // One suitable rig is enough for either flag. With two rigs selected and a mixdown on one,
        // PlayMixdown is enabled, and the command itself passes over the other rig.
        mayMixDown = mayMixDown || mixer.CanMixdown();
        hasMixdown = hasMixdown || mixer.mixdownValid;
    });
    Enable(menu, {mixer_menu::RemoveFromEditor, mixer_menu::ChangeColour, mixer_menu::NewTrackgroup},
           mixers.All() > 0);
    Enable(menu, {mixer_menu::LoadMix, mixer_menu::SaveMix}, isOne);
    // One mixer is selected and it is not a rig, so it has to be one of host objects.
    Enable(menu, {mixer_menu::ChangeObjects}, mixers.rig == 0 && isOne);
    Enable(menu, {mixer_menu::EditBalance}, rigsAlone && isOne);
    Enable(menu, {mixer_menu::PlayMix, mixer_menu::PlayOwnMotion}, rigsAlone);
    Enable(menu, {mixer_menu::ComputeMixdown}, rigsAlone && mayMixDown);
    Enable(menu, {mixer_menu::CopyMixdownToRig, mixer_menu::DeleteMixdown, mixer_menu::PlayMixdown},
           rigsAlone && hasMixdown);
    UpdateModeMenu(editor);
}

void EnableTrackgroupMenu(MixerMain& editor) {
    const int count = CountSelectedTrackgroups(editor).All();
    // The same condition that EditFilter checks before it opens its dialog.
    Enable(editor.windows.menuBar, {mixer_menu::FilterAndName}, count == 1);
    Enable(editor.windows.menuBar,
           {mixer_menu::AddLayerTrack, mixer_menu::DeleteTrackgroups, mixer_menu::DeleteClipsOfTrackgroups,
            mixer_menu::InsertTrackgroupBelow, mixer_menu::InsertTrackgroupAbove,
            mixer_menu::AddTransitionTrack},
           count > 0);
}

void EnableTrackMenu(MixerMain& editor) {
    const HMENU menu = editor.windows.menuBar;
    const SelectedTracks selected = CountSelectedTracks(editor);
    const int count = selected.tracks.All();
    constexpr int kAddClips = 7;  // its place in the menu
    // This entry is reached by its position, counted from 0. Adding or removing an entry before it
    // in the menu means changing the number.
    EnableMenuItem(GetSubMenu(menu, TrackMenu), kAddClips,
                   MF_BYPOSITION | (count == 1 ? MF_ENABLED : MF_GRAYED));
    Enable(menu, {mixer_menu::NewClipsFromFiles}, count == 1);
    // Besides a single target track this needs something in the reservoir, while clips from files
    // need only the track.
    Enable(menu, {mixer_menu::NewClipsFromReservoir}, count == 1 && !LacksSources(selected.tracks));
    Enable(menu,
           {mixer_menu::DeleteTracks, mixer_menu::InsertLayerTrackAbove, mixer_menu::InsertLayerTrackBelow,
            mixer_menu::InsertTransitionTrackBelow, mixer_menu::InsertTransitionTrackAbove},
           count > 0);
    Enable(menu, {mixer_menu::ConvertMotionFlowScript}, count > 0 && selected.tracks.host == 0);
    Enable(menu, {mixer_menu::DeleteClipsOfTracks}, selected.haveClips);
    // Both conversions can be open at once. With three tracks of which one is a transition track,
    // 1 > 0 and 1 < 3 hold; with three transition tracks only the first does, and with no tracks
    // neither.
    Enable(menu, {mixer_menu::ConvertToLayerTrack}, selected.transitionTracks > 0);
    Enable(menu, {mixer_menu::ConvertToTransitionTrack}, selected.transitionTracks < count);
    // Requires at least one transition clip and no selected track that lacks them.
    Enable(menu, {mixer_menu::OptimiseTransitions},
           selected.haveTransitionClips && !selected.missTransitionClips);
}

void EnableClipMenu(MixerMain& editor) {
    const HMENU menu = editor.windows.menuBar;
    KindCount tracks;
    // Also fills in the kinds of the tracks that hold the selected clips, which the items below
    // test.
    const int count = CountSelectedClips(editor, &tracks);
    constexpr int kRepeat = 5;  // its place in the menu
    // Found by position, like the entry for adding clips in the track menu.
    EnableMenuItem(GetSubMenu(menu, ClipMenu), kRepeat, MF_BYPOSITION | (count > 0 ? MF_ENABLED : MF_GRAYED));
    Enable(menu, {mixer_menu::ResetToSource, mixer_menu::DeleteClips, mixer_menu::ReplaceByFile}, count > 0);
    Enable(menu, {mixer_menu::PutIntoAnotherFile}, count > 0 && tracks.host == 0);
    Enable(menu, {mixer_menu::ReplaceFromReservoir}, count > 0 && !LacksSources(tracks));
    // These work on the source of one clip, so that source has to be present.
    Enable(menu, {mixer_menu::SaveMotionAsPlayed, mixer_menu::CopySourceToRig},
           count == 1 && tracks.host == 0 && !SelectedClipsMissSource(editor));
    // Stays null unless exactly one clip is selected, which grays both repeat items below.
    MXtrack* track = count == 1 ? FindSelectedClip(editor).track : nullptr;
    // False only asks whether the clip could be repeated up to that time; CycleClip passes true to
    // do it.
    Enable(menu, {mixer_menu::RepeatToEndOfView},
           track && track->CycleSelectedClip(LastVisibleTime(editor), false));
    Enable(menu, {mixer_menu::RepeatToEndOfAnimation},
           track && track->CycleSelectedClip(GetCOREInterface()->GetAnimRange().End(), false));
    const TimeWarpState warps = SelectedClipsTimeWarpState(editor);
    // A mixed selection enables both items, since each would change some of the clips. A state
    // other than these three grays both.
    Enable(menu, {mixer_menu::TimeWarpOn}, warps == TimeWarpState::AllOff || warps == TimeWarpState::Mixed);
    Enable(menu, {mixer_menu::TimeWarpOff}, warps == TimeWarpState::AllOn || warps == TimeWarpState::Mixed);
}

void EnableTransitionMenu(MixerMain& editor) {
    const HMENU menu = editor.windows.menuBar;
    // The first search accepts any selected transition, the second only a valid one, so the items
    // below can tell a broken transition from none at all.
    const EditorPlace any = FindSelectedTransition(editor, false),
                      valid = FindSelectedTransition(editor, true);
    // A transition needs both of its clips, the selected one and the next. The test of any.clip
    // comes first so that nothing is read from an empty place.
    const bool misses = any.clip && !(any.clip->IsPlayable() && any.next->IsPlayable());
    const bool isOne = valid.clip && !misses && CountSelectedTransitions(editor) == 1;
    Enable(menu, {mixer_menu::EditTransition}, isOne);
    // Saving as one clip is possible only if both sides of the transition play the same source.
    Enable(menu, {mixer_menu::SaveMotionAsClip}, isOne && valid.clip->source == valid.next->source);
    // No count is tested here, so several transitions may be optimized together.
    Enable(menu, {mixer_menu::OptimiseTransition}, any.clip && !misses);
}

}  // namespace

void UpdateToolbar(MixerMain& editor) {
    // Edits can also come from elsewhere while the editor has no window, and then there is nothing
    // to update.
    if (!editor.windows.window) return;
    const PageWindow window = editor.windows.window;
    const bool inTime = editor.tools.weightKeyMovesTime, inValue = editor.tools.weightKeyMovesValue;
    // At most one of the three is checked, and none if both flags are off.
    ShowToolbarCheck(window, KeyToolbar, KeysInTime, inTime && !inValue);
    ShowToolbarCheck(window, KeyToolbar, KeysInValue, !inTime && inValue);
    ShowToolbarCheck(window, KeyToolbar, KeysBothWays, inTime && inValue);
    const int tool = ButtonOfTool(editor);
    // The tool buttons are spread over two toolbars, but all are compared with the same id, so
    // choosing one unchecks those on the other toolbar as well.
    for (int button : {Select, MoveClips, SlideClips})
        ShowToolbarCheck(window, SelectionToolbar, button, button == tool);
    for (int button : {Zoom, ZoomToRectangle, Pan})
        ShowToolbarCheck(window, EditToolbar, button, button == tool);
    EnableToolbarButton(window, SelectionToolbar, Delete, HasSelection(editor));
    ShowToolbarCheck(window, EditToolbar, DragTracks, editor.tools.allowTrackDrag);
    ShowToolbarCheck(window, EditToolbar, TrimClips, editor.tools.rippleTrim);
    ShowToolbarCheck(window, EditToolbar, EditTimeWarps, editor.tools.editTimeWarps);
    ShowToolbarCheck(window, EditToolbar, SnapToFrames, mixerOptions.snapFrames);
    ShowToolbarCheck(window, EditToolbar, SnapToClips, mixerOptions.snapToClips);
    ShowToolbarCheck(window, EditToolbar, LockTransitions, mixerOptions.lockTransitions);
    // The menus depend on the selection as the toolbar does, so callers need only this one
    // function after a change.
    UpdateMenuEnabling(editor);
    EnableTrackgroupMenu(editor);
    EnableTrackMenu(editor);
    EnableClipMenu(editor);
    EnableTransitionMenu(editor);
    UpdateMenuChecks(editor);
    UpdateAtTime(editor);
    UpdateWeightButtons(editor);
}

// ---- Mixers

// Rigs that play different things show no mark.
void UpdateModeMenu(MixerMain& editor) {
    const HMENU menu = editor.windows.menuBar;
    // The marks stay as they are in this case; the play items are gray then.
    if (CountSelectedMixers(editor).host > 0) return;
    // Neither value may coincide with RawMix or MixdownMode, because all of them are compared in
    // the same variable.
    constexpr int kOwnMotion = 0, kUnknown = -1;
    int shown = kUnknown;
    bool differ = false;
    editor.ForEachMixer([&](BaseMixer& mixer) {
        const auto* rig = dynamic_cast<const Mixer*>(&mixer);
        if (!rig || !rig->selected || !rig->master) return;
        // The mode of the mixer counts only while its master is in mixer mode; otherwise the rig
        // plays its own motion, whatever mode is stored.
        const int mode = rig->master->modes.mixerMode ? rig->mode : kOwnMotion;
        // Once set, this stays set. For RawMix, MixdownMode, MixdownMode the second rig sets it,
        // and the third, though equal to the second, does not clear it.
        differ = differ || (shown != kUnknown && shown != mode);
        shown = mode;
    });
    Check(menu, mixer_menu::PlayMix, !differ && shown == Mixer::RawMix);
    Check(menu, mixer_menu::PlayMixdown, !differ && shown == Mixer::MixdownMode);
    // Also checked when no selected rig has a master, since shown is then still kUnknown.
    Check(menu, mixer_menu::PlayOwnMotion, !differ && (shown == kOwnMotion || shown == kUnknown));
}

// ---- What is in them

// ---- Options

void UpdateMenuChecks(MixerMain& editor) {
    // Any option above 0 counts as on.
    ForEachOptionItem([&](int item, int option) { Check(editor.windows.optionsMenu, item, option > 0); });
}

}  // namespace kavel
