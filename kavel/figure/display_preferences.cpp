// Changes show at once; Cancel takes them back.
#include "kavel/figure/display_preferences.h"

#include <cstdlib>
#include <string>
#include <vector>

#include "kavel/figure/display_buttons.h"
#include "kavel/figure/display_options.h"
#include "kavel/figure/display_settings.h"
#include "kavel/figure/resources.h"
#include "kavel/files/settings_file.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/resources.h"
#include "kavel/plugin/window_helpers.h"
#include "kavel/ui/held_control.h"
#include "kavel/ui/motion_page.h"
#include "kavel/ui/page_controls.h"
#include "kavel/ui/spinner_edit.h"
#include "platform/host/base/cstr.h"
#include "platform/host/panels/fields.h"
#include "platform/host/panels/look.h"
#include "platform/host/panels/spinner.h"
#include "platform/windows/controls.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

using namespace display_preferences;

// Runs the dialog of display options, whose controls write straight into displayOptions and the
// rigs' own settings, after which ShowAll redraws the scene. Open first copies all of these into
// former, and Cancel has TakeBack write them back. Rigs are matched with their copies by position,
// so CollectSceneRigs must give the same order while the dialog is open. When the window is
// destroyed, the settings file is saved and the copies are dropped.
struct Former {
    DisplayOptions options;
    std::vector<DisplaySettings> rigs;
};
// There is one copy for the program, so a second dialog opened meanwhile would overwrite what
// Cancel of the first restores.
Former former;

// Each rig sends its notices first, and one redraw after the loop serves them all.
void ShowAll() {
    for (KavMaster* rig : CollectSceneRigs()) {
        rig->NotifyDependents(Interval::AllTime(), PART_ALL, MESSAGE_CHANGED);
        TellChanged(GetNodeControl(*rig, part::Footprints, 0));
        TellCentreOfMassChanged(*rig);
    }
    RedrawNow();
}

void ShowSwatch(HWND dialog, int id, COLORREF colour, int title) {
    const HeldControl<IColourSwatch> swatch(dialog, id);
    if (!swatch) return;
    swatch->SetTitle(LoadResourceCStr(title).Data());
    swatch->SetColour(colour);
}

// Rigs without a name get no row, so a row number is not a position among the scene's rigs.
// SetPlayed repeats this filter to get from rows back to rigs, and it needs the list box to keep
// the rows in the order they were added.
void FillRigs(HWND dialog, int list, bool onlyPlayed) {
    SendMessage(GetDlgItem(dialog, list), LB_RESETCONTENT, 0, 0);
    for (KavMaster* rig : CollectSceneRigs())
        if (const char* name = rig->GetRootName(); name && (!onlyPlayed || rig->display.playbackIncluded))
            SendMessage(GetDlgItem(dialog, list), LB_ADDSTRING, 0, reinterpret_cast<LPARAM>(name));
}

void ShowSettings(HWND dialog, const KavMaster& master) {
    const DisplayOptions& options = displayOptions;
    CheckRadioButton(dialog, PathOfBases, PathOfEnds, options.BoneBase ? PathOfBases : PathOfEnds);
    CheckDlgButton(dialog, WholePath, options.ShowWholeTraj != 0);
    CheckDlgButton(dialog, ShowTime, options.ShowTimeInPlayback != 0);
    // The names cross over: BeforeTraj holds the frames after the current one and so belongs to
    // the After spinner. TakeRange crosses them in the same way.
    ShowSpinner(dialog, AfterSpinner, options.BeforeTraj);
    ShowSpinner(dialog, BeforeSpinner, options.AfterTraj);
    // The two ranges mean nothing while the whole path is drawn, so their spinners are then
    // disabled.
    for (int control : {AfterSpinner, BeforeSpinner}) EnableControl(dialog, control, !options.ShowWholeTraj);
    // The swatches show the colours of the rig the dialog was opened for, even after a command
    // that recolours every rig.
    ShowSwatch(dialog, LeftColour, master.display.footstepColors[0], text::LeftFootsteps);
    ShowSwatch(dialog, RightColour, master.display.footstepColors[1], text::RightFootsteps);
}

void Open(HWND dialog, const KavMaster& master) {
    // The copies are taken before any control can change a value, in the order in which TakeBack
    // will walk the rigs.
    former = {displayOptions, {}};
    for (const KavMaster* rig : CollectSceneRigs()) former.rigs.push_back(rig->display);
    PlaceWindowNearCursor(dialog);
    SetDlgFont(dialog);
    for (const auto& [id, edit] : {std::pair{AfterSpinner, AfterEdit}, {BeforeSpinner, BeforeEdit}})
        SetUpSpinner(dialog, id, edit, 0, kMostTrajectoryFrames, 0.1f, SPINNER_POSITIVE_INT);
    ShowSettings(dialog, master);
    FillRigs(dialog, AllRigs, false);
    FillRigs(dialog, PlayedRigs, true);
}

void TakeBack() {
    displayOptions = former.options;
    const std::vector<KavMaster*> rigs = CollectSceneRigs();
    // The loop stops at the shorter list, so a rig without a copy keeps its present settings.
    for (size_t i = 0; i < rigs.size() && i < former.rigs.size(); ++i) {
        rigs[i]->display = former.rigs[i];
        // Whether the footsteps node is hidden is kept apart from the settings, so restoring the
        // struct alone would leave it as the dialog had set it.
        ShowFootstepsNode(*rigs[i]);
    }
    ShowAll();
}

// Each rig its own hue; with two colours the sides lie opposite each other in the circle.
void ColourAtRandom() {
    constexpr int SATURATION = 80, VALUE = 250;
    // The question only decides between one and two colours; with No the rigs are recoloured as
    // well.
    const bool hasTwo =
        MessageBox(GetCOREInterface()->MainWindow(), LoadResourceCStr(text::AskForTwoColours).Data(),
                   LoadResourceCStr(text::Title).Data(),
                   MB_YESNO | MB_ICONEXCLAMATION | MB_TASKMODAL) == IDYES;
    const std::vector<KavMaster*> rigs = CollectSceneRigs();
    // The random start shifts which rig gets which hue, while the hues stay evenly spread. Without
    // rigs there is no remainder to take, hence the test of count.
    const int count = int(rigs.size()), first = count ? std::rand() % count : 0;
    for (int i = 0; i < count; ++i) {
        // With four rigs, first at 1 and two colours, the hues are 31, 63, 95 and 0. Multiplying
        // before dividing keeps the whole-number steps even. The factor 127 holds the hue to 126
        // at most, so the opposite side, 128 further on, ends at 254 and needs no wrapping.
        const int hue = (first + i) % count * (hasTwo ? 127 : 255) / count;
        unsigned(&colours)[2] = rigs[i]->display.footstepColors;
        colours[0] = HSVtoRGB(hue, SATURATION, VALUE);
        colours[1] = hasTwo ? HSVtoRGB(hue + 128, SATURATION, VALUE) : colours[0];
    }
}

// The rows that are selected in the list, as rigs.
void SetPlayed(HWND dialog, int list, bool on) {
    const HWND window = GetDlgItem(dialog, list);
    std::vector<int> rows(SendMessage(window, LB_GETCOUNT, 0, 0));
    const auto count =
        SendMessage(window, LB_GETSELITEMS, rows.size(), reinterpret_cast<LPARAM>(rows.data()));
    // A negative count means that the list box reported an error, and is taken as no selection.
    rows.resize(count > 0 ? count : 0);
    // The rows are matched to rigs before any flag changes, because the filter reads the same
    // flag. If A is not played but B and C are, row 0 of the played list is B.
    std::vector<KavMaster*> listed;
    for (KavMaster* rig : CollectSceneRigs())
        if (rig->GetRootName() && (on || rig->display.playbackIncluded)) listed.push_back(rig);
    for (int row : rows)
        if (row < int(listed.size())) listed[row]->display.playbackIncluded = on;
    // The list of all rigs doesn't depend on the flag and keeps its rows.
    FillRigs(dialog, PlayedRigs, true);
}

// Whatever the control was, the dialog, the footstep button on the main page and the scene are all
// brought up to date at the end.
void Command(KavMaster& master, HWND dialog, int id) {
    const auto forAll = [](auto change) {
        for (KavMaster* rig : CollectSceneRigs()) change(rig->display);
    };
    DisplayOptions& options = displayOptions;
    if (id == PathOfBases || id == PathOfEnds) options.BoneBase = id == PathOfBases;
    if (id == WholePath) options.ShowWholeTraj = IsDlgButtonChecked(dialog, id) != 0;
    if (id == ShowTime) options.ShowTimeInPlayback = IsDlgButtonChecked(dialog, id) != 0;
    if (id == RandomColours) ColourAtRandom();
    if (id == DefaultColours)
        forAll([](DisplaySettings& rig) {
            // A newly made settings object supplies the standard colours. Just these are copied,
            // so each rig keeps its other settings.
            const DisplaySettings standard;
            for (int side : {0, 1}) rig.footstepColors[side] = standard.footstepColors[side];
        });
    if (id == RigColoursInView || id == FixedColoursInView)
        options.rigColorsInTrackView = id == RigColoursInView;
    // These go through the setter because the flag alone would change neither the node nor the
    // notices.
    if (id == ShowSteps || id == HideSteps)
        for (KavMaster* rig : CollectSceneRigs()) SetDisplayFootsteps(*rig, id == ShowSteps);
    // Showing numbers also brings in the footsteps of a rig that had them hidden; hiding numbers
    // leaves the footsteps alone.
    if (id == ShowNumbers || id == HideNumbers)
        for (KavMaster* rig : CollectSceneRigs()) SetDisplayFootstepNumbers(*rig, id == ShowNumbers);
    if (id == AlsoPlay) SetPlayed(dialog, AllRigs, true);
    if (id == StopPlaying) SetPlayed(dialog, PlayedRigs, false);
    ShowSettings(dialog, master);
    UpdateFootstepDisplayButton(master);
    ShowAll();
}

void TakeRange(HWND dialog, int spinner) {
    const int frames = int(ReadSpinner(dialog, spinner));
    (spinner == AfterSpinner ? displayOptions.BeforeTraj : displayOptions.AfterTraj) = frames;
    ShowAll();
}

void TakeColour(KavMaster& master, HWND dialog, int id) {
    const HeldControl<IColourSwatch> swatch(dialog, id);
    if (!swatch) return;
    // The comparison serves as the index: 0 for the left side and 1 for the right. The other rigs
    // keep their colours.
    master.display.footstepColors[id == RightColour] = swatch->Colour();
    ShowAll();
}

}  // namespace

LRESULT DisplayPrefsDlgProc(HWND dialog, unsigned message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) {
        // The rig must be stored with the window first, because Open and all later messages fetch
        // it from there.
        SetWindowMaster(dialog, lParam);
        Open(dialog, *GetWindowMaster(dialog));
        return 1;
    }
    KavMaster* master = GetWindowMaster(dialog);
    // A dialog gets some messages, such as WM_SETFONT, before WM_INITDIALOG, when no rig has been
    // stored yet.
    if (!master) return 0;
    const int id = LOWORD(wParam);
    const bool isFinal = HIWORD(wParam) != 0;
    switch (message) {
        // Closing the window by its frame keeps the changes, as OK does.
        case WM_CLOSE: return EndDialog(dialog, 1);
        case WM_DESTROY:
            // This is reached however the dialog was ended. After Cancel the old values are
            // already back, so those are what gets saved.
            SaveSettingsFile();
            former = {};
            return 0;
        case WM_COMMAND:
            if (id == IDCANCEL) TakeBack();
            if (id == IDOK || id == IDCANCEL) return EndDialog(dialog, id == IDOK);
            // A control that Command is to handle needs an id no lower than WholePath.
            if (id >= WholePath) Command(*master, dialog, id);
            return 0;
        case SWATCH_CHANGED:
            if (isFinal) TakeColour(*master, dialog, id);
            return 0;
        default:
            if (IsSpinnerMessage(message))
                EditBySpinner(message, wParam,
                              {.finish = [&] { TakeRange(dialog, id); },
                               .show = [&] { ShowSettings(dialog, *master); }});
            return 0;
    }
}

}  // namespace kavel
