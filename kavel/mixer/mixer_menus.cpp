// The state of the mixer editor's toolbars and menus: what is checked, and what the selection allows.
#include "kavel/mixer/mixer_menus.h"
#include "kavel/figure/page_controls.h"
#include "kavel/mixer/mixer_commands.h"
#include "kavel/mixer/mixer_options.h"
#include "kavel/mixer/mixer_selection.h"
#include "kavel/mixer/mixer_walks.h"
#include "kavel/mixer/reservoir.h"
#include "kavel/mixer/right_pane.h"
#include "kavel/mixer/time_view.h"
#include "kavel/plugin/master/master.h"
#include "platform/host/core/core_interface.h"
#include "platform/windows/menu.h"
#include "platform/windows/window.h"

namespace kavel {
namespace {

constexpr int kSelectionToolbar = 1529, kToolbar = 1530, kKeyToolbar = 1541;

// Items are found by command number, which also searches submenus, so the handle of the menu bar
// is enough.
void Enable(HMENU menu, std::initializer_list<int> items, bool on) {
    for (int item : items) EnableMenuItem(menu, item, MF_BYCOMMAND | (on ? MF_ENABLED : MF_GRAYED));
}

void Check(HMENU menu, int item, bool on) {
    CheckMenuItem(menu, item, MF_BYCOMMAND | (on ? MF_CHECKED : MF_UNCHECKED));
}

// Those of host objects are made for their mixer.
bool LacksSources(const KindCount& kinds) {
    // A selection without any rig counts as lacking sources, so its commands are grayed. One rig
    // among host objects is enough to pass, provided the reservoir has motion sources.
    return kinds.rig == 0 || !GetReservoir().HasMotionSources();
}

// Counts the selected mixers by kind, then walks them to learn what their mixdowns allow. One
// selected rig that can be mixed down, or that has a valid mixdown, is enough to enable those
// commands, as long as no host mixer is selected with it.
void UpdateMenuEnabling(MixerMain& editor) {
    const HMENU menu = editor.windows.menuBar;
    const KindCount mixers = CountSelectedMixers(editor);
    const bool rigsAlone = mixers.rig > 0 && mixers.host == 0, isOne = mixers.All() == 1;
    bool mayMixDown = false, hasMixdown = false;
    editor.ForEachMixer([&](BaseMixer& mixer) {
        if (!mixer.selected || mixer.IsTavoMixer()) return;
        mayMixDown = mayMixDown || mixer.CanMixdown();
        hasMixdown = hasMixdown || mixer.mixdownValid;
    });
    Enable(menu, {40024, 40027, 40029}, mixers.All() > 0);
    Enable(menu, {40093, 40094}, isOne);
    // No rig and exactly one mixer together mean a single host mixer.
    Enable(menu, {626}, mixers.rig == 0 && isOne);
    Enable(menu, {40105}, rigsAlone && isOne);
    Enable(menu, {40112, 40114}, rigsAlone);
    Enable(menu, {40083}, rigsAlone && mayMixDown);
    Enable(menu, {40086, 40087, 40113}, rigsAlone && hasMixdown);
    UpdateModeMenu(editor);
}

void EnableTrackgroupMenu(MixerMain& editor) {
    const int count = CountSelectedTrackgroups(editor).All();
    Enable(editor.windows.menuBar, {40088}, count == 1);
    Enable(editor.windows.menuBar, {40030, 40031, 40035, 40055, 40056, 40069}, count > 0);
}

void EnableTrackMenu(MixerMain& editor) {
    const HMENU menu = editor.windows.menuBar;
    const SelectedTracks selected = CountSelectedTracks(editor);
    const int count = selected.tracks.All();
    constexpr int kAddClips = 7;  // its place in the menu
    // Addressed by position, counted from zero, so this is the eighth entry of the track menu.
    // Inserting or removing an entry above it means changing the constant.
    EnableMenuItem(GetSubMenu(menu, TrackMenu), kAddClips, MF_BYPOSITION | (count == 1 ? MF_ENABLED : MF_GRAYED));
    Enable(menu, {40036}, count == 1);
    Enable(menu, {40090}, count == 1 && !LacksSources(selected.tracks));
    Enable(menu, {40034, 40053, 40054, 40064, 40065}, count > 0);
    Enable(menu, {40106}, count > 0 && selected.tracks.host == 0);
    Enable(menu, {40033}, selected.haveClips);
    Enable(menu, {40067}, selected.transitionTracks > 0);
    // Both conversions can be open at once: with three tracks selected, one of them a transition
    // track, 1 > 0 and 1 < 3. With nothing selected 0 < 0 fails, so both are grayed.
    Enable(menu, {40068}, selected.transitionTracks < count);
    Enable(menu, {40104}, selected.haveTransitionClips && !selected.missTransitionClips);
}

void EnableClipMenu(MixerMain& editor) {
    const HMENU menu = editor.windows.menuBar;
    KindCount tracks;
    // Also fills in the kinds of the tracks that hold the clips, which the tests below need.
    const int count = CountSelectedClips(editor, &tracks);
    constexpr int kRepeat = 5;  // its place in the menu
    EnableMenuItem(GetSubMenu(menu, ClipMenu), kRepeat, MF_BYPOSITION | (count > 0 ? MF_ENABLED : MF_GRAYED));
    Enable(menu, {0, 40044, 40047, 40050}, count > 0);
    Enable(menu, {40051}, count > 0 && tracks.host == 0);
    Enable(menu, {40091}, count > 0 && !LacksSources(tracks));
    Enable(menu, {40061, 40089, 40092}, count == 1 && tracks.host == 0 && !SelectedClipsMissSource(editor));
    // The track is looked up for a single selected clip. Otherwise it stays null, and the two
    // items below are grayed without asking it.
    MXtrack* track = count == 1 ? FindSelectedClip(editor).track : nullptr;
    // The track's own answer decides, once for the last visible time and once for the end of the
    // animation range.
    Enable(menu, {40100}, track && track->CycleSelectedClip(LastVisibleTime(editor), false));
    Enable(menu, {40101}, track && track->CycleSelectedClip(GetCOREInterface()->GetAnimRange().End(), false));
    const TimeWarpState warps = SelectedClipsTimeWarpState(editor);
    // A mixed selection enables both items, since some clips can still be switched on and others
    // off. When all are on, just the second is enabled.
    Enable(menu, {40078}, warps == TimeWarpState::AllOff || warps == TimeWarpState::Mixed);
    Enable(menu, {40079}, warps == TimeWarpState::AllOn || warps == TimeWarpState::Mixed);
}

void EnableTransitionMenu(MixerMain& editor) {
    const HMENU menu = editor.windows.menuBar;
    // Two lookups, because a selected transition may be invalid: the first takes any, the second a
    // valid one. The last item below needs the first lookup, the other two need the second.
    const EditorPlace any = FindSelectedTransition(editor, false),
                      valid = FindSelectedTransition(editor, true);
    // If either of the two clips cannot be played, all three items are grayed. With no transition
    // selected this is false, so the items test the clip pointer as well.
    const bool misses = any.clip && !(any.clip->IsPlayable() && any.next->IsPlayable());
    const bool isOne = valid.clip && !misses && CountSelectedTransitions(editor) == 1;
    Enable(menu, {40039}, isOne);
    // The test for a single valid transition comes first, because it guards the two clip pointers
    // read after it.
    Enable(menu, {40103}, isOne && valid.clip->source == valid.next->source);
    Enable(menu, {40080}, any.clip && !misses);
}

}  // namespace

// Brings toolbars, menus and the weights of the right pane into line with the present tools,
// options and selection. Without a window it does nothing, so it may be called while the editor is
// closed.
void UpdateToolbar(MixerMain& editor) {
    if (!editor.windows.window) return;
    const PageWindow window = editor.windows.window;
    const bool inTime = editor.tools.weightKeyMovesTime, inValue = editor.tools.weightKeyMovesValue;
    // At most one of the three buttons is down: time alone, value alone, or both. If neither flag
    // is set, none is.
    ShowToolbarCheck(window, kKeyToolbar, 2164, inTime && !inValue);
    ShowToolbarCheck(window, kKeyToolbar, 2165, !inTime && inValue);
    ShowToolbarCheck(window, kKeyToolbar, 2166, inTime && inValue);
    const int tool = ButtonOfTool(editor);
    // The tool buttons are spread over two toolbars. Comparing each with the current one also
    // releases the button of the tool used before.
    for (int button : {2155, 2156, 2157}) ShowToolbarCheck(window, kSelectionToolbar, button, button == tool);
    for (int button : {2159, 2182, 2183}) ShowToolbarCheck(window, kToolbar, button, button == tool);
    EnableToolbarButton(window, kSelectionToolbar, 2160, HasSelection(editor));
    ShowToolbarCheck(window, kToolbar, 2161, editor.tools.allowTrackDrag);
    ShowToolbarCheck(window, kToolbar, 2163, editor.tools.rippleTrim);
    ShowToolbarCheck(window, kToolbar, 2167, editor.tools.editTimeWarps);
    ShowToolbarCheck(window, kToolbar, 2169, mixerOptions.snapFrames);
    ShowToolbarCheck(window, kToolbar, 2181, mixerOptions.snapToClips);
    ShowToolbarCheck(window, kToolbar, 2184, mixerOptions.lockTransitions);
    // This also sets the marks of the mode items, so they need no call of their own here.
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
    // With a host mixer in the selection the marks stay as they were.
    if (CountSelectedMixers(editor).host > 0) return;
    constexpr int kOwnMotion = 0, kUnknown = -1;
    int shown = kUnknown;
    bool differ = false;
    editor.ForEachMixer([&](BaseMixer& mixer) {
        const auto* rig = dynamic_cast<const Mixer*>(&mixer);
        if (!rig || !rig->selected || !rig->master) return;
        // A rig that is not in mixer mode counts as playing its own motion, whatever mode its
        // mixer holds.
        const int mode = rig->master->modes.mixerMode ? rig->mode : kOwnMotion;
        // The first rig has nothing to be compared with, hence the test for unknown. Once two
        // neighbors in the walk disagree the flag stays set: modes A, B, B end with B in shown,
        // yet no item is marked.
        differ = differ || (shown != kUnknown && shown != mode);
        shown = mode;
    });
    Check(menu, 40112, !differ && shown == Mixer::RawMix);
    Check(menu, 40113, !differ && shown == Mixer::MixdownMode);
    // Also marked when no selected rig was found, as shown is then still unknown.
    Check(menu, 40114, !differ && (shown == kOwnMotion || shown == kUnknown));
}

// ---- What is in them

// ---- Options

void UpdateMenuChecks(MixerMain& editor) {
    ForEachOptionItem([&](int item, int option) { Check(editor.windows.optionsMenu, item, option > 0); });
}

}  // namespace kavel
