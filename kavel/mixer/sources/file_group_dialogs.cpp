/*
 * Lets the user pick files that the reservoir already holds, either one with the replacement
 * options or several at once, and lists the missing files of a mixer. Each chooser fills a
 * FileChoice on its stack and passes its address to a modal dialog, whose procedure shows the
 * files and writes the chosen ones back before it ends. Whether the replacement pointer is null
 * decides how the list is read. The results point into the reservoir and last only as long as
 * their groups.
 */
#include "kavel/mixer/sources/file_group_dialogs.h"

#include <algorithm>

#include "kavel/mixer/mixer.h"
#include "kavel/mixer/resources.h"
#include "kavel/mixer/sources/clip_replacement.h"
#include "kavel/mixer/sources/list_rows.h"
#include "kavel/mixer/sources/reservoir.h"
#include "kavel/mixer/window/mixer_main.h"
#include "kavel/motionflow/clip_files.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/window_helpers.h"
#include "platform/host/base/cstr.h"
#include "platform/host/core/core_interface.h"
#include "platform/windows/controls.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

// Gives plain pointers in the reservoir's order, which is also the order of the rows in the
// dialogs.
std::vector<SourceFile*> FilesOf(bool rigs) {
    std::vector<SourceFile*> files;
    if (rigs)
        for (const auto& group : GetReservoir().motionGroups) files.push_back(group.get());
    else
        for (const auto& group : GetReservoir().tavoGroups) files.push_back(group.get());
    return files;
}

struct FileChoice {
    std::vector<SourceFile*> files;
    ClipReplacement* replacement = nullptr;  // null where several files can be chosen
    std::vector<SourceFile*> chosen;
};

void ShowFiles(HWND dialog, int title, const FileChoice& choice) {
    SetWindowText(dialog, LoadResourceCStr(title).Data());
    PlaceWindowNearCursor(dialog);
    const HWND list = GetDlgItem(dialog, replace_from_reservoir_dialog::List);
    // Row i has to stand for files[i], since TakeChoice finds the files by row number alone.
    for (const SourceFile* file : choice.files)
        SendMessage(list, LB_ADDSTRING, 0,
                    reinterpret_cast<LPARAM>(DescribeFile(file->file.FileName()).c_str()));
    // Lets the list scroll sideways to 1024 pixels, for long file names.
    SendMessage(list, LB_SETHORIZONTALEXTENT, 1024, 0);
}

void TakeChoice(HWND dialog, FileChoice& choice) {
    const HWND list = GetDlgItem(dialog, replace_from_reservoir_dialog::List);
    const int current = int(SendMessage(list, LB_GETCURSEL, 0, 0));
    // With a replacement, one row is taken; when none is selected, LB_GETCURSEL gives -1, which
    // equals no i. Without one, each row is asked, and "> 0" also rules out the error value -1.
    for (int i = 0; i < int(choice.files.size()); ++i)
        if (choice.replacement ? i == current : SendMessage(list, LB_GETSEL, i, 0) > 0)
            choice.chosen.push_back(choice.files[i]);
}

bool EndsChoice(HWND dialog, FileChoice& choice, unsigned message, WPARAM wParam) {
    const int id = LOWORD(wParam);
    // A double click on a row counts like OK.
    const bool isTaken =
        message == WM_COMMAND &&
        (id == IDOK || (id == replace_from_reservoir_dialog::List && HIWORD(wParam) == LBN_DBLCLK));
    if (isTaken) TakeChoice(dialog, choice);
    // Goes on for OK, a double click, Cancel and closing; for other messages false leaves the
    // dialog open. Cancel and closing leave the chosen files empty.
    if (!isTaken && message != WM_CLOSE && !(message == WM_COMMAND && id == IDCANCEL)) return false;
    EndDialog(dialog, isTaken);
    return true;
}

LRESULT ChooseFileGroupDlgProc(HWND dialog, unsigned message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) SetWindowLong(dialog, GWL_USERDATA, lParam);
    auto* choice = reinterpret_cast<FileChoice*>(GetWindowLong(dialog, GWL_USERDATA));
    // Messages that arrive before WM_INITDIALOG find no choice yet.
    if (!choice) return 0;
    if (message == WM_INITDIALOG) {
        ShowFiles(dialog, text::ReplaceWithReservoirFile, *choice);
        ShowReplacement(dialog, *choice->replacement);
        return 1;
    }
    // The end of the dialog is tested first; only commands that don't end it can change the
    // replacement, which is the caller's own record and so changes at once.
    return EndsChoice(dialog, *choice, message, wParam) ||
           (message == WM_COMMAND && ChangeReplacement(dialog, *choice->replacement, LOWORD(wParam)));
}

// The dialog can be widened, and opens again as it was left.
LRESULT ChooseFileGroupsDlgProc(HWND dialog, unsigned message, WPARAM wParam, LPARAM lParam) {
    constexpr const char *kRigPlace = "selmultfilegroupsdlg", *kObjectPlace = "tavoselmultfilegroupsdlg";
    // Static because the resizer and the place must last from one message to the next. Both are
    // set again whenever the dialog opens.
    static DialogResizer resizer;
    static const char* place = kRigPlace;
    if (message == WM_INITDIALOG) {
        SetWindowLong(dialog, GWL_USERDATA, lParam);
        const auto& choice = *reinterpret_cast<FileChoice*>(lParam);
        // The kind isn't passed in but found by comparing the files with the reservoir's motion
        // groups. An empty list counts as rigs.
        const bool rigs = choice.files.empty() || choice.files == FilesOf(true);
        place = rigs ? kRigPlace : kObjectPlace;
        ShowFiles(dialog, text::AddReservoirFiles, choice);
        resizer = DialogResizer();
        resizer.Start(dialog);
        resizer.AddControl(replace_from_reservoir_dialog::List, DialogResizer::TOP_LEFT,
                           DialogResizer::GROWS_BOTH);
        resizer.AddControl(IDOK, DialogResizer::BOTTOM_LEFT);
        resizer.AddControl(IDCANCEL, DialogResizer::BOTTOM_RIGHT);
        resizer.RestorePlace(place);
        return 1;
    }
    auto* choice = reinterpret_cast<FileChoice*>(GetWindowLong(dialog, GWL_USERDATA));
    if (!choice) return 0;
    if (message == WM_SIZE) resizer.OnSize(message, wParam, lParam);
    // Has to come before EndsChoice, which may end the dialog. It runs for each command, not just
    // for those that close it.
    if (message == WM_COMMAND || message == WM_CLOSE) resizer.StorePlace(place);
    return EndsChoice(dialog, *choice, message, wParam);
}

// A template because the two kinds of groups have different types. A file is named once per group,
// however many of its unloaded sources the mixer uses.
template <class Groups>
std::vector<std::string> MissingFiles(const Groups& groups, const BaseMixer& mixer) {
    std::vector<std::string> files;
    for (const auto& group : groups)
        if (std::any_of(group->sources.begin(), group->sources.end(),
                        [&](const auto& source) { return source->unloaded && mixer.UsesSource(*source); }))
            files.push_back(group->file.FileName());
    return files;
}

}  // namespace

SourceFile* ChooseFileGroup(HWND owner, bool rigs, ClipReplacement& replacement) {
    // The dialog is modal, so this local outlives each use of its address.
    FileChoice choice = {FilesOf(rigs), &replacement, {}};
    DialogBoxParam(resourceLibrary, replace_from_reservoir_dialog::Dialog, owner, ChooseFileGroupDlgProc,
                   reinterpret_cast<LPARAM>(&choice));
    // Null after Cancel, and also after OK without a selected row.
    return choice.chosen.empty() ? nullptr : choice.chosen[0];
}

std::vector<SourceFile*> ChooseFileGroups(HWND owner, bool rigs) {
    // Null instead of a replacement makes TakeChoice collect each selected row.
    FileChoice choice = {FilesOf(rigs), nullptr, {}};
    DialogBoxParam(resourceLibrary, add_reservoir_files_dialog::Dialog, owner, ChooseFileGroupsDlgProc,
                   reinterpret_cast<LPARAM>(&choice));
    return choice.chosen;
}

void ShowMissingMotionFiles(MixerMain& editor, BaseMixer& mixer) {
    TellMissingFiles(text::MissingFiles, mixer.IsTavoMixer()
                                             ? MissingFiles(GetReservoir().tavoGroups, mixer)
                                             : MissingFiles(GetReservoir().motionGroups, mixer));
}

}  // namespace kavel
