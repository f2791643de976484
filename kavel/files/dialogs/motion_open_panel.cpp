/*
 * Runs the panel under the open dialogs: it reads the header of the selected motion file, shows
 * what that holds, and writes the user's settings into the caller's options as they are clicked.
 * OpenWithMotionPanel publishes its argument in shown, and the hook procedure and its helpers work
 * from that pointer while the dialog runs. A selection change goes through FollowSelection to
 * UpdateMotionOpenSelection, which refills the shared file info and then the controls. When the
 * panel is destroyed, the lines selected in the two lists are copied into the rig's table, and the
 * file info is cleared.
 */
#include "kavel/files/dialogs/motion_open_panel.h"

#include <algorithm>
#include <string>
#include <vector>

#include "kavel/curves/curve_texts.h"
#include "kavel/files/dialogs/file_dialogs.h"
#include "kavel/files/host_objects/host_object_anims.h"
#include "kavel/files/motions/motion_file.h"
#include "kavel/files/motions/motion_file_info.h"
#include "kavel/files/motions/motion_load_options.h"
#include "kavel/files/resources.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/resource_texts.h"
#include "platform/host/base/cstr.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

constexpr int RETARGET_HEIGHT = motion_open_panel::RetargetHeight;
constexpr int RETARGET_LIMBS = motion_open_panel::RetargetLimbSizes;

// Null outside OpenWithMotionPanel. The hook procedure and most helpers read it without a check,
// so they may run only inside that call.
const MotionOpenPanel* shown = nullptr;  // while a dialog runs

// One static instance is shared by all messages of a dialog: the selection fills it, the slider
// plays its preview, and TakeChoices matches the list lines against it.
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

// Gives the text for none when the header was not recognised or the count is 0. Otherwise the
// singular or plural text is taken and its first %d, if it has one, is replaced by the count.
std::string Summary(size_t count, const SummaryTexts& texts) {
    if (!Info().Found || count == 0) return LoadResourceCStr(text::None).Data();
    std::string text = LoadResourceCStr(count == 1 ? texts.one : texts.several).Data();
    if (const size_t place = text.find("%d"); place != std::string::npos)
        text.replace(place, 2, std::to_string(count));
    return text;
}

// Scale is tested before rotation, so channels of 3 read as Scale, and a value with neither bit
// reads as Pos.
std::string DescribeTrack(const MotionFileInfo::Controller& track) {
    constexpr size_t NAME_WIDTH = 20;
    std::string line = track.nodeName;
    // Pads short names with blanks but never cuts long ones: a name of 4 characters grows to 20,
    // one of 25 stays 25 and pushes its channel to the right.
    line.resize(std::max(line.size(), NAME_WIDTH), ' ');
    return line + (track.channels & 2 ? " Scale" : track.channels & 1 ? " Rot" : " Pos");
}

void Fill(HWND list, const std::vector<std::string>& lines) {
    // Drawing is off while the lines are exchanged, so the list does not flicker, and has to be
    // switched on again at the end.
    SendMessage(list, WM_SETREDRAW, 0, 0);
    SendMessage(list, LB_RESETCONTENT, 0, 0);
    for (const std::string& line : lines)
        SendMessage(list, LB_ADDSTRING, 0, reinterpret_cast<LPARAM>(line.c_str()));
    FitListBoxHorizontalExtent(list, false, {});
    SendMessage(list, WM_SETREDRAW, 1, 0);
}

// Options that make sense for it

void ShowObjectOptions(HWND panel) {
    const MotionLoadOptions& options = shown->choices;
    const MotionFileInfo& info = Info();
    const std::initializer_list<int> scaling = {motion_open_panel::LoadObjects, motion_open_panel::Retarget,
                                                motion_open_panel::ScaleObjects, RETARGET_HEIGHT,
                                                RETARGET_LIMBS};
    // With no objects to load, the box is shown unchecked but LoadHostObjects keeps its value, so
    // the user's choice comes back with the next file that has objects. If several files are
    // selected, their contents are not listed, yet the loading and scaling controls stay usable.
    if (info.hostObjects.empty() || !shown->offersHostObjects) {
        Enable(panel, scaling, info.SeveralSelected);
        if (!info.SeveralSelected) CheckDlgButton(panel, motion_open_panel::LoadObjects, BST_UNCHECKED);
        return Enable(panel,
                      {motion_open_panel::AskForDuplicates, motion_open_panel::AllObjects,
                       motion_open_panel::SelectedObjects},
                      false);
    }
    const bool loads = options.LoadHostObjects;
    Enable(panel, {motion_open_panel::LoadObjects}, true);
    CheckDlgButton(panel, motion_open_panel::LoadObjects, loads);
    Enable(
        panel,
        {motion_open_panel::AllObjects, motion_open_panel::SelectedObjects,
         motion_open_panel::AskForDuplicates, motion_open_panel::ScaleObjects, motion_open_panel::Retarget},
        loads);
    // The two retarget buttons depend on both boxes above them: loading must be on and retargeting
    // chosen.
    Enable(panel, {RETARGET_HEIGHT, RETARGET_LIMBS}, loads && options.RetargetChoice);
    CheckDlgButton(panel, motion_open_panel::Retarget, options.RetargetChoice != 0);
    // RetargetChoice is 0 for off, or else the id of a radio button. For 0 the height button is
    // marked as a default, without storing it in the options.
    CheckRadioButton(panel, RETARGET_HEIGHT, RETARGET_LIMBS,
                     options.RetargetChoice ? options.RetargetChoice : RETARGET_HEIGHT);
    CheckDlgButton(panel, motion_open_panel::ScaleObjects, options.ScaleIKObjectSize);
    CheckDlgButton(panel, motion_open_panel::AskForDuplicates, options.PromptForDuplicates);
}

void ShowTrackOptions(HWND panel) {
    MotionLoadOptions& options = shown->choices;
    const bool any = !Info().controllers.empty(), mayLoad = any || Info().SeveralSelected;
    // Unlike the object option, this one is switched off in the options themselves, not just on
    // the panel. It stays off until the user checks the box again.
    if (!mayLoad) options.LoadControllers = 0;
    Enable(panel, {motion_open_panel::LoadTracks}, mayLoad);
    // Choosing between all and selected tracks needs a list to choose from, so several files do
    // not enable these, though they do enable the box above.
    Enable(panel, {motion_open_panel::AllTracks, motion_open_panel::SelectedTracks},
           any && options.LoadControllers);
    CheckDlgButton(panel, motion_open_panel::LoadTracks, options.LoadControllers);
}

void UpdateLoadOptionControls(HWND panel) {
    ShowObjectOptions(panel);
    ShowTrackOptions(panel);
    // The stored choices are control ids, so they can be passed straight on as the button to mark.
    CheckRadioButton(panel, motion_open_panel::AllObjects, motion_open_panel::SelectedObjects,
                     shown->choices.HostObjectsChoice);
    CheckRadioButton(panel, motion_open_panel::AllTracks, motion_open_panel::SelectedTracks,
                     shown->choices.ControllersChoice);
}

bool HasSeveralQuotedNames(const std::string& text) {
    // The dialog puts quotes around names when several files are selected: two names carry four
    // quotes, while a single quoted name carries two and does not count.
    return std::count(text.begin(), text.end(), '"') > 2;
}

void UpdateMotionOpenSelection(HWND panel, bool mayHaveInfo) {
    char names[kPathSize] = "";
    // The panel is a child of the file dialog, so questions about the selection go to its parent.
    SendMessage(GetParent(panel), CDM_GETSPEC, sizeof names, reinterpret_cast<LPARAM>(names));
    MotionFileInfo& info = Info();
    info.Clear();
    // Quotes count only in dialogs that allow several files; elsewhere the text is treated as one
    // name.
    info.SeveralSelected = shown->severalFiles && HasSeveralQuotedNames(names);
    std::string objects, tracks;
    bool hasInfo = info.SeveralSelected;
    if (info.SeveralSelected) {
        objects = tracks = LoadResourceCStr(text::SeveralFiles).Data();
    } else if (mayHaveInfo && FileKindFromExtension(names) == FileKindCode::Motion) {
        // The name comes without its folder, which has to be asked for separately to read the
        // header.
        char folder[kPathSize] = "";
        SendMessage(GetParent(panel), CDM_GETFOLDERPATH, sizeof folder, reinterpret_cast<LPARAM>(folder));
        ReadMotionFileHeader((std::string(folder) + "/" + names).c_str(), info);
        objects = Summary(info.hostObjects.size(), {text::OneObject, text::ManyObjects});
        tracks = Summary(info.controllers.size(), {text::OneExtraTrack, text::ManyExtraTracks});
        if (info.preview.frameCount > 0)
            info.preview.AttachToControl(GetDlgItem(panel, motion_open_panel::Picture),
                                         GetDlgItem(panel, motion_open_panel::PictureSlider));
        // Set even if the header could not be read. The summaries then say that there is nothing,
        // because Summary also looks at Found.
        hasInfo = true;
    }
    SetDlgItemText(panel, motion_open_panel::ObjectSummary, objects.c_str());
    SetDlgItemText(panel, motion_open_panel::TrackSummary, tracks.c_str());
    std::vector<std::string> lines;
    for (const auto& track : info.controllers) lines.push_back(DescribeTrack(track));
    Fill(GetDlgItem(panel, motion_open_panel::ObjectList), info.hostObjects);
    Fill(GetDlgItem(panel, motion_open_panel::TrackList), lines);

    Enable(panel,
           {motion_open_panel::TrackLabel, motion_open_panel::ObjectLabel, motion_open_panel::Picture,
            motion_open_panel::PictureSlider},
           hasInfo);
    // Several files without host objects on offer leave nothing to set, so they take the path
    // below, as if no file were selected.
    if (hasInfo && !(info.SeveralSelected && !shown->offersHostObjects))
        return UpdateLoadOptionControls(panel);
    // Must precede the two calls: both would otherwise enable loading because of the several
    // files.
    info.SeveralSelected = 0;
    ShowObjectOptions(panel);  // there is nothing to choose from
    ShowTrackOptions(panel);
}

// Only motion files hold a figure.
void FollowSelection(HWND panel) {
    const FileDialogs& dialogs = GetFileDialogs();
    // The first entry stands for motion files in these three filters. With another filter or
    // entry, the structure option is off and no header is read.
    const bool isMotion =
        dialogs.FileDialogRecord.nFilterIndex == 1 &&
        (dialogs.Shows(dialogs.MotionAndStepFilter) || dialogs.Shows(dialogs.MotionFilter) ||
         dialogs.Shows(dialogs.MotionAndCaptureFilter));
    const bool mayMatch = isMotion && shown->offersStructure;
    Enable(panel, {motion_open_panel::MatchStructure}, mayMatch);
    if (!mayMatch) {
        // The option itself is cleared as well, so that a structure box the user can no longer
        // reach has no effect on the load. Returning to a motion file does not set it again.
        shown->choices.MatchFileStructure = 0;
        CheckDlgButton(panel, motion_open_panel::MatchStructure, BST_UNCHECKED);
    }
    UpdateMotionOpenSelection(panel, isMotion);
}

// The user

void ChooseRetarget(HWND panel) {
    int& choice = shown->choices.RetargetChoice;
    const bool on = IsDlgButtonChecked(panel, motion_open_panel::Retarget);
    Enable(panel, {RETARGET_HEIGHT, RETARGET_LIMBS}, on);
    // Stores 0 for off, or the id of the marked button. The buttons keep their mark while they are
    // disabled, so switching the box off and on again finds the same choice.
    choice = !on ? 0 : IsDlgButtonChecked(panel, RETARGET_HEIGHT) ? RETARGET_HEIGHT : RETARGET_LIMBS;
}

bool Command(HWND panel, int id) {
    MotionLoadOptions& options = shown->choices;
    // Pairs each box with a reference to its option, so that the loop below writes directly into
    // the caller's options.
    const struct {
        int id;
        int& option;
    } checks[] = {{motion_open_panel::MatchStructure, options.MatchFileStructure},
                  {motion_open_panel::ZeroHeight, options.ZeroFootHeight},
                  {motion_open_panel::LoadObjects, options.LoadHostObjects},
                  {motion_open_panel::LoadTracks, options.LoadControllers},
                  {motion_open_panel::AskForDuplicates, options.PromptForDuplicates},
                  {motion_open_panel::ScaleObjects, options.ScaleIKObjectSize}};
    for (const auto& check : checks) {
        if (id != check.id) continue;
        check.option = int(IsDlgButtonChecked(panel, id));
        // These two boxes decide which other controls can be used, so the panel is brought up to
        // date after the option has changed.
        if (id == motion_open_panel::LoadObjects || id == motion_open_panel::LoadTracks)
            UpdateLoadOptionControls(panel);
        return true;
    }
    switch (id) {
        case motion_open_panel::Retarget: ChooseRetarget(panel); return true;
        case RETARGET_HEIGHT:
        case RETARGET_LIMBS: options.RetargetChoice = id; return true;
        case motion_open_panel::AllTracks:
        case motion_open_panel::SelectedTracks: options.ControllersChoice = id; return true;
        case motion_open_panel::AllObjects:
        case motion_open_panel::SelectedObjects: options.HostObjectsChoice = id; return true;
    }
    // Tells the hook procedure that the command was not one of the panel's, so it is passed on to
    // the file history.
    return false;
}

void TakeChoices(HWND panel) {
    // The selection is kept in the rig's table, so without a rig there is nowhere to put it.
    if (!shown->rig) return;
    const MotionLoadOptions& options = shown->choices;
    const MotionFileInfo& info = Info();
    HostObjectAnims& table = *shown->rig->sources.hostObjects;
    const auto isChosen = [panel](int list, size_t i) {
        // The list answers with a positive number for a selected line, 0 for one that is not, and
        // a negative number on error, which counts as not selected.
        return SendMessage(GetDlgItem(panel, list), LB_GETSEL, WPARAM(i), 0) > 0;
    };
    table.selectedNames.clear();
    table.selectedControllers.clear();
    // When the flag is false the loop below does not run and the names stay empty; the flag tells
    // that apart from a selection with no lines in it.
    table.useSelectedObjects =
        options.LoadHostObjects && options.HostObjectsChoice == motion_open_panel::SelectedObjects;
    table.useSelectedControllers =
        options.LoadControllers && options.ControllersChoice == motion_open_panel::SelectedTracks;
    // Line i of the list is taken for object i, so the list box must keep the order in which Fill
    // added the lines. The same goes for the tracks below.
    for (size_t i = 0; table.useSelectedObjects && i < info.hostObjects.size(); ++i)
        if (isChosen(motion_open_panel::ObjectList, i)) table.selectedNames.push_back(info.hostObjects[i]);
    for (size_t i = 0; table.useSelectedControllers && i < info.controllers.size(); ++i) {
        const MotionFileInfo::Controller& track = info.controllers[i];
        if (isChosen(motion_open_panel::TrackList, i))
            table.selectedControllers.push_back({track.nodeName, track.part, track.link, track.channels});
    }
}

}  // namespace

bool OpenWithMotionPanel(const MotionOpenPanel& panel) {
    // The call below returns when the dialog is closed, so the panel may be a temporary of the
    // caller. The pointer is dropped before returning.
    shown = &panel;
    const bool isChosen = GetOpenFileNameA(&GetFileDialogs().FileDialogRecord);
    shown = nullptr;
    return isChosen;
}

LRESULT MotionOpenHookProc(HWND panel, unsigned message, WPARAM wParam, LPARAM lParam) {
    const MotionLoadOptions& options = shown->choices;
    // The fold button gets each message first, and one that it handles goes no further.
    if (FollowExpandButton(panel, message, wParam, motion_open_panel::ScaleObjects)) return 1;
    switch (message) {
        case WM_INITDIALOG:
            CheckDlgButton(panel, motion_open_panel::MatchStructure, options.MatchFileStructure);
            CheckDlgButton(panel, motion_open_panel::ZeroHeight, options.ZeroFootHeight);
            Enable(panel, {motion_open_panel::MatchStructure}, shown->offersStructure);
            Enable(panel, {motion_open_panel::ZeroHeight}, shown->offersZeroHeight);
            AddExpandButton(panel);
            UpdateMotionOpenSelection(panel, false);  // nothing is chosen yet
            break;
        case WM_NOTIFY:
            if (reinterpret_cast<const NMHDR*>(lParam)->code == CDN_SELCHANGE) FollowSelection(panel);
            break;
        case WM_HSCROLL:
            // The slider's position is the number of the picture. ShowFrame ignores it when there
            // is no preview.
            Info().preview.ShowFrame(
                int(SendMessage(GetDlgItem(panel, motion_open_panel::PictureSlider), TBM_GETPOS, 0, 0)));
            return 1;
        case WM_COMMAND:
            if (Command(panel, LOWORD(wParam))) return 1;
            break;
        case WM_CLOSE: DestroyWindow(panel); return 1;
        case WM_DESTROY:
            // The list boxes still exist while their parent handles this message, so their
            // selection can be read. The file info must be cleared afterwards, since TakeChoices
            // takes the names from it. This also runs after a cancel.
            TakeChoices(panel);
            Info().Clear();
            return 1;
    }
    return FollowFileHistory(panel, message, wParam, lParam);
}

}  // namespace kavel
