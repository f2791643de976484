/*
 * Runs the panel inside the open dialogs for motion files. When the selection changes,
 * FollowSelection reads the header of the chosen file into Info, and the summaries, lists and
 * enabled controls are set from that and from motionLoadOptions. Clicks go through Command, which
 * writes them into the options at once. The selected rows of the lists are read only when the
 * panel is destroyed: TakeChoices then copies them to the table of the rig, which SetMotionOpenRig
 * must have set by then.
 */
#include "kavel/files/motion_open_panel.h"

#include <algorithm>
#include <string>
#include <vector>

#include "kavel/curves/curve_texts.h"
#include "kavel/files/file_dialogs.h"
#include "kavel/files/host_object_anims.h"
#include "kavel/files/motion_file.h"
#include "kavel/files/motion_file_info.h"
#include "kavel/files/motion_load_options.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/resource_texts.h"
#include "platform/host/base/cstr.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

// The two buttons of a radio pair need neighbouring numbers, since CheckRadioButton clears the
// whole range from the first to the last.
enum Control : int {
    MatchStructure = 1453,
    ZeroHeight = 1455,
    LoadObjects = 1555,
    AllObjects = 1392,
    SelectedObjects = 1393,
    LoadTracks = 1556,
    AllTracks = 1390,
    SelectedTracks = 1391,
    AskForDuplicates = 1557,
    ScaleObjects = 1558,
    Retarget = 1559,
    TrackSummary = 1339,
    ObjectSummary = 1340,
    Frame = 1502,
    FrameSlider = 1552,
    TrackList = 1560,
    TrackLabel = 1561,
    ObjectList = 1562,
    ObjectLabel = 1563,
};
// These are control ids and also the values that RetargetChoice takes, which leaves 0 to mean off.
constexpr int RETARGET_HEIGHT = MotionLoadOptions::RetargetHeight;
constexpr int RETARGET_LIMBS = MotionLoadOptions::RetargetLimbSizes;

KavMaster* rig = nullptr;

// One for the whole process, emptied at each new selection and at the end of the panel.
MotionFileInfo& Info() {  // of the file that the user points at
    static MotionFileInfo info;
    return info;
}

void Enable(HWND panel, std::initializer_list<int> ids, bool on) {
    for (int id : ids) EnableWindow(GetDlgItem(panel, id), on);
}

// What the file holds

struct SummaryTexts {
    int one, several;
};

std::string Summary(size_t count, const SummaryTexts& texts) {
    constexpr int NONE = 40302;
    // A header that couldn't be read looks the same as a file that holds nothing.
    if (!Info().Found || count == 0) return LoadResourceCStr(NONE).Data();
    std::string text = LoadResourceCStr(count == 1 ? texts.one : texts.several).Data();
    // The count replaces the first %d by search, not by formatting, so a text without one is
    // simply shown as it is.
    if (const size_t place = text.find("%d"); place != std::string::npos)
        text.replace(place, 2, std::to_string(count));
    return text;
}

std::string DescribeTrack(const MotionFileInfo::Controller& track) {
    constexpr size_t NAME_WIDTH = 20;
    std::string line = track.nodeName;
    // Short names are padded and long ones are never cut: a name of 3 letters gets 17 spaces, one
    // of 25 stays whole.
    line.resize(std::max(line.size(), NAME_WIDTH), ' ');
    // Scale is tested first, so channels 3 reads as Scale. With neither bit set the track counts
    // as position.
    return line + (track.channels & 2 ? " Scale" : track.channels & 1 ? " Rot" : " Pos");
}

void Fill(HWND list, const std::vector<std::string>& lines) {
    // Drawing is off while the rows change, so the list doesn't flicker. The rows keep the order
    // of lines, because TakeChoices finds the entries of Info by row number.
    SendMessage(list, WM_SETREDRAW, 0, 0);
    SendMessage(list, LB_RESETCONTENT, 0, 0);
    for (const std::string& line : lines)
        SendMessage(list, LB_ADDSTRING, 0, reinterpret_cast<LPARAM>(line.c_str()));
    FitListBoxHorizontalExtent(list, false, {});
    SendMessage(list, WM_SETREDRAW, 1, 0);
}

// Options that make sense for it

void ShowObjectOptions(HWND panel) {
    const MotionLoadOptions& options = motionLoadOptions;
    const MotionFileInfo& info = Info();
    const std::initializer_list<int> scaling = {LoadObjects, Retarget, ScaleObjects, RETARGET_HEIGHT,
                                                RETARGET_LIMBS};
    // With several files nothing is known of their objects, so the general options stay open but
    // the choice from a list doesn't. For one file only the box is cleared; LoadHostObjects keeps
    // the user's choice for the next file that has objects.
    if (info.hostObjects.empty() || options.NoHostObjectLoad) {
        Enable(panel, scaling, info.SeveralSelected);
        if (!info.SeveralSelected) CheckDlgButton(panel, LoadObjects, BST_UNCHECKED);
        return Enable(panel, {AskForDuplicates, AllObjects, SelectedObjects}, false);
    }
    const bool loads = options.LoadHostObjects;
    Enable(panel, {LoadObjects}, true);
    CheckDlgButton(panel, LoadObjects, loads);
    Enable(panel, {AllObjects, SelectedObjects, AskForDuplicates, ScaleObjects, Retarget}, loads);
    Enable(panel, {RETARGET_HEIGHT, RETARGET_LIMBS}, loads && options.RetargetChoice);
    CheckDlgButton(panel, Retarget, options.RetargetChoice != 0);
    // While retargeting is off, height is marked as the button that will count once it is turned
    // on. The option itself stays 0.
    CheckRadioButton(panel, RETARGET_HEIGHT, RETARGET_LIMBS,
                     options.RetargetChoice ? options.RetargetChoice : RETARGET_HEIGHT);
    CheckDlgButton(panel, ScaleObjects, options.ScaleIKObjectSize);
    CheckDlgButton(panel, AskForDuplicates, options.PromptForDuplicates);
}

void ShowTrackOptions(HWND panel) {
    MotionLoadOptions& options = motionLoadOptions;
    const bool any = !Info().controllers.empty();
    Enable(panel, {LoadTracks}, any || Info().SeveralSelected);
    // Here the option itself is turned off, unlike that for objects, where only the box changes.
    if (!any && !Info().SeveralSelected) options.LoadControllers = 0;
    // Several selected files leave the list of tracks empty, so there is nothing to choose from,
    // and these stay disabled.
    Enable(panel, {AllTracks, SelectedTracks}, any && options.LoadControllers);
    CheckDlgButton(panel, LoadTracks, options.LoadControllers);
}

void UpdateLoadOptionControls(HWND panel) {
    ShowObjectOptions(panel);
    ShowTrackOptions(panel);
    CheckRadioButton(panel, AllObjects, SelectedObjects, motionLoadOptions.HostObjectsChoice);
    CheckRadioButton(panel, AllTracks, SelectedTracks, motionLoadOptions.ControllersChoice);
}

bool HasSeveralQuotedNames(const std::string& text) {
    // The dialog puts several names in quotes: two files give four quotes, a single file none or
    // two.
    return std::count(text.begin(), text.end(), '"') > 2;
}

void UpdateMotionOpenSelection(HWND panel, bool mayHaveInfo) {
    constexpr int SEVERAL = 40319;
    char names[256] = "";
    SendMessage(GetParent(panel), CDM_GETSPEC, sizeof names, reinterpret_cast<LPARAM>(names));
    MotionFileInfo& info = Info();
    info.Clear();
    // Clear leaves SeveralSelected alone, so it is set anew for each selection.
    info.SeveralSelected = motionLoadOptions.SeveralFilesMode && HasSeveralQuotedNames(names);
    std::string objects, tracks;
    bool hasInfo = info.SeveralSelected;
    if (info.SeveralSelected) {
        objects = tracks = LoadResourceCStr(SEVERAL).Data();
    } else if (mayHaveInfo && FileKindFromExtension(names) == FileKindCode::Motion) {
        char folder[260] = "";
        SendMessage(GetParent(panel), CDM_GETFOLDERPATH, sizeof folder, reinterpret_cast<LPARAM>(folder));
        // The dialog gives the name and its folder apart; they are joined here to a path that can
        // be opened.
        ReadMotionFileHeader((std::string(folder) + "/" + names).c_str(), info);
        objects = Summary(info.hostObjects.size(), {40300, 40301});
        tracks = Summary(info.controllers.size(), {40303, 40304});
        if (info.preview.frameCount > 0)
            info.preview.AttachToControl(GetDlgItem(panel, Frame), GetDlgItem(panel, FrameSlider));
        // Set even if the header couldn't be read. The summaries then say that there is nothing.
        hasInfo = true;
    }
    SetDlgItemText(panel, ObjectSummary, objects.c_str());
    SetDlgItemText(panel, TrackSummary, tracks.c_str());
    std::vector<std::string> lines;
    for (const auto& track : info.controllers) lines.push_back(DescribeTrack(track));
    Fill(GetDlgItem(panel, ObjectList), info.hostObjects);
    Fill(GetDlgItem(panel, TrackList), lines);

    Enable(panel, {TrackLabel, ObjectLabel, Frame, FrameSlider}, hasInfo);
    // Without information, or for several files that may bring no host objects, the object options
    // are all disabled below.
    if (hasInfo && !(info.SeveralSelected && motionLoadOptions.NoHostObjectLoad))
        return UpdateLoadOptionControls(panel);
    info.SeveralSelected = 0;
    Enable(panel, {LoadObjects, AskForDuplicates, ScaleObjects, Retarget, RETARGET_HEIGHT, RETARGET_LIMBS},
           false);
    CheckDlgButton(panel, LoadObjects, BST_UNCHECKED);
}

// Only motion files hold a figure.
void FollowSelection(HWND panel) {
    const FileDialogs& dialogs = GetFileDialogs();
    // Motion is the first entry in each of these three filters, so index 1 together with one of
    // them means motion files.
    const bool isMotion =
        dialogs.FileDialogRecord.nFilterIndex == 1 &&
        (dialogs.Shows(dialogs.MotionAndStepFilter) || dialogs.Shows(dialogs.MotionFilter) ||
         dialogs.Shows(dialogs.MotionAndCaptureFilter));
    const bool mayMatch = isMotion && motionLoadOptions.StructureOptionAvailable;
    Enable(panel, {MatchStructure}, mayMatch);
    if (!mayMatch) {
        // The option is cleared along with the box, or a figure wanted for an earlier selection
        // would still be applied. OpenMotionFile restores it if the dialog is cancelled.
        motionLoadOptions.MatchFileStructure = 0;
        CheckDlgButton(panel, MatchStructure, BST_UNCHECKED);
    }
    UpdateMotionOpenSelection(panel, isMotion);
}

// The user

void ChooseRetarget(HWND panel) {
    int& choice = motionLoadOptions.RetargetChoice;
    const bool on = IsDlgButtonChecked(panel, Retarget);
    Enable(panel, {RETARGET_HEIGHT, RETARGET_LIMBS}, on);
    // Turning it on takes whichever button is marked; ShowObjectOptions has marked height where
    // nothing was chosen before.
    choice = !on ? 0 : IsDlgButtonChecked(panel, RETARGET_HEIGHT) ? RETARGET_HEIGHT : RETARGET_LIMBS;
}

bool Command(HWND panel, int id) {
    MotionLoadOptions& options = motionLoadOptions;
    // Ties each plain check box to its option by reference, so one loop serves them all. A new
    // check box needs only an entry here.
    const struct {
        int id;
        int& option;
    } checks[] = {{MatchStructure, options.MatchFileStructure},    {ZeroHeight, options.ZeroFootHeight},
                  {LoadObjects, options.LoadHostObjects},          {LoadTracks, options.LoadControllers},
                  {AskForDuplicates, options.PromptForDuplicates}, {ScaleObjects, options.ScaleIKObjectSize}};
    for (const auto& check : checks) {
        if (id != check.id) continue;
        check.option = int(IsDlgButtonChecked(panel, id));
        // Only these two decide whether other controls can be used.
        if (id == LoadObjects || id == LoadTracks) UpdateLoadOptionControls(panel);
        return true;
    }
    switch (id) {
        case Retarget:
            ChooseRetarget(panel);
            return true;
        case RETARGET_HEIGHT:
        case RETARGET_LIMBS:
            // The id of the button is itself the stored value.
            options.RetargetChoice = id;
            return true;
        case AllTracks:
        case SelectedTracks:
            options.ControllersChoice = id;
            return true;
        case AllObjects:
        case SelectedObjects:
            options.HostObjectsChoice = id;
            return true;
    }
    return false;
}

void TakeChoices(HWND panel) {
    if (!rig) return;
    const MotionLoadOptions& options = motionLoadOptions;
    const MotionFileInfo& info = Info();
    HostObjectAnims& table = *rig->sources.hostObjects;
    const auto isChosen = [panel](int list, size_t i) {
        // LB_GETSEL gives a negative number for a row that doesn't exist, so a test for nonzero
        // would take it as selected.
        return SendMessage(GetDlgItem(panel, list), LB_GETSEL, WPARAM(i), 0) > 0;
    };
    // Emptied even if everything is to be loaded, so that no names from an earlier dialog remain.
    table.selectedNames.clear();
    table.selectedControllers.clear();
    // This flag tells "all" from "selected". If the user chose the list but marked no row, it is
    // set and the names stay empty.
    table.useSelectedObjects = options.LoadHostObjects && options.HostObjectsChoice == SelectedObjects;
    table.useSelectedControllers = options.LoadControllers && options.ControllersChoice == SelectedTracks;
    for (size_t i = 0; table.useSelectedObjects && i < info.hostObjects.size(); ++i)
        if (isChosen(ObjectList, i)) table.selectedNames.push_back(info.hostObjects[i]);
    for (size_t i = 0; table.useSelectedControllers && i < info.controllers.size(); ++i) {
        const MotionFileInfo::Controller& track = info.controllers[i];
        if (isChosen(TrackList, i))
            table.selectedControllers.push_back({track.nodeName, track.part, track.link, track.channels});
    }
}

}  // namespace

void SetMotionOpenRig(KavMaster* master) {
    rig = master;
}

LRESULT MotionOpenHookProc(HWND panel, unsigned message, WPARAM wParam, LPARAM lParam) {
    const MotionLoadOptions& options = motionLoadOptions;
    // The fold button comes first, and what it handles goes no further. The unfolded panel reaches
    // down to ScaleObjects.
    if (FollowExpandButton(panel, message, wParam, ScaleObjects)) return 1;
    switch (message) {
        case WM_INITDIALOG:
            CheckDlgButton(panel, MatchStructure, options.MatchFileStructure);
            CheckDlgButton(panel, ZeroHeight, options.ZeroFootHeight);
            Enable(panel, {MatchStructure}, options.StructureOptionAvailable);
            Enable(panel, {ZeroHeight}, options.ZeroHeightOptionAvailable);
            AddExpandButton(panel);
            break;
        case WM_NOTIFY:
            if (reinterpret_cast<const NMHDR*>(lParam)->code == CDN_SELCHANGE) FollowSelection(panel);
            break;
        case WM_HSCROLL:
            Info().preview.ShowFrame(int(SendMessage(GetDlgItem(panel, FrameSlider), TBM_GETPOS, 0, 0)));
            return 1;
        case WM_COMMAND:
            if (Command(panel, LOWORD(wParam))) return 1;
            break;
        case WM_CLOSE:
            DestroyWindow(panel);
            return 1;
        case WM_DESTROY:
            // The order matters: the choices are read from the lists, which still exist at this
            // message, and from Info, which is emptied next. It also runs when the dialog is
            // cancelled.
            TakeChoices(panel);
            Info().Clear();
            return 1;
    }
    // Messages that broke out of the switch come here too, so the file history also sees the start
    // of the dialog and its notifications.
    return FollowFileHistory(panel, message, wParam, lParam);
}

}  // namespace kavel
