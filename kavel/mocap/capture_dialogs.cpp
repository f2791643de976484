/*
 * Runs three modal dialogs of the capture import: which markers are drawn, which name files are
 * used, and what a batch conversion covers. The object to edit travels as the dialog parameter
 * into the window's user data, where each procedure finds it again on later messages. Choices are
 * written straight into that object, and the controls are then shown again from it. Closing the
 * marker or name dialog therefore undoes nothing, while the batch dialog relies on copies that its
 * opener takes beforehand.
 */
#include "kavel/mocap/capture_dialogs.h"

#include "kavel/files/dialogs/file_dialogs.h"
#include "kavel/files/dialogs/other_file_dialogs.h"
#include "kavel/mocap/batch_conversion.h"
#include "kavel/mocap/capture_file_dialogs.h"
#include "kavel/mocap/mocap_import.h"
#include "kavel/mocap/resources.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/ui/held_control.h"
#include "kavel/ui/page_controls.h"
#include "platform/host/base/cstr.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/panels/fields.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

using namespace markers_dialog;

// Dialogs that change settings at once. Their procedures get the object that they were opened with.
template <typename Object>
Object* ObjectOf(HWND window, unsigned message, LPARAM lParam) {
    // WM_INITDIALOG brings the pointer that was given to DialogBoxParam. Messages that Windows
    // sends earlier, such as WM_SETFONT, find zero here, so callers must test for null. The object
    // has to outlive the dialog.
    if (message == WM_INITDIALOG) SetWindowLong(window, GWL_USERDATA, lParam);
    return reinterpret_cast<Object*>(GetWindowLong(window, GWL_USERDATA));
}

template <typename Object>
bool ShowDialog(int id, WNDPROC procedure, Object& object) {
    // Blocks until EndDialog, whose value it compares with 1. Cancelling (0) and a dialog that
    // could not be opened (-1) both give false.
    return DialogBoxParam(resourceLibrary, id, GetCOREInterface()->MainWindow(), procedure,
                          reinterpret_cast<LPARAM>(&object)) == 1;
}

// ---- Which markers are shown.

void ShowMarkerSettings(HWND window, const MocapImport& import) {
    ShowCheck(window, Known, import.dispKnownMarkers != 0);
    ShowCheck(window, Unknown, import.dispUnKnownMarkers != 0);
    ShowCheck(window, Props, import.dispPropMarkers != 0);
    // One flag feeds both buttons, so exactly one of them is checked: 0 means markers of selected
    // nodes, another value those of all nodes.
    ShowCheck(window, OfSelected, !import.dispKnownMarkersType);
    ShowCheck(window, OfAll, import.dispKnownMarkersType != 0);
    // Walks the control ids from Known to Props, so these ids have to stay consecutive. The choice
    // between selected and all stays enabled without marker data.
    for (int control = Known; control <= Props; ++control)
        EnableControl(window, control, import.hasMarkerData);
}

// Gets the id of every command of the dialog. Ids that are no marker setting leave through the
// default case, before anything is notified or redrawn.
void ChangeMarkerSetting(HWND window, MocapImport& import, int control) {
    const int isChecked = IsDlgButtonChecked(window, control) != 0;
    switch (control) {
        case Known: import.dispKnownMarkers = isChecked; break;
        case Unknown: import.dispUnKnownMarkers = isChecked; break;
        case Props: import.dispPropMarkers = isChecked; break;
        case OfSelected:
        // The id of the pressed button decides here, not its check state.
        case OfAll: import.dispKnownMarkersType = control == OfAll; break;
        default: return;
    }
    ShowMarkerSettings(window, import);
    // Without a rig the setting is still stored; there is just nobody to notify.
    auto* master = static_cast<KavMaster*>(import.progress.master.Get());
    if (!master) return;
    master->NotifyDependents(Interval::AllTime(), PART_ALL, MESSAGE_CHANGED);
    RedrawNow();
}

LRESULT MarkerDisplayDlgProc(HWND window, unsigned message, WPARAM wParam, LPARAM lParam) {
    auto* import = ObjectOf<MocapImport>(window, message, lParam);
    if (!import) return 0;
    switch (message) {
        case WM_INITDIALOG: ShowMarkerSettings(window, *import); return 1;
        case WM_COMMAND:
            // EndDialog only marks the dialog for closing, so the window is still valid for the
            // call that follows.
            if (LOWORD(wParam) == IDOK) EndDialog(window, 1);
            ChangeMarkerSetting(window, *import, LOWORD(wParam));
            return 1;
        case WM_CLOSE: EndDialog(window, 0); return 1;
    }
    return 0;
}

// ---- Files of names.

struct NameFileControls {
    // Ties the controls of one kind of name file to its fields in the settings. The pointers to
    // members let the same loops serve markers and joints, so another kind needs a row in the
    // table rather than new branches.
    NameFile names;
    int text, load, use;
    char (MocapSettings::*file)[256];
    int MocapSettings::*isLoaded;
    int MocapSettings::*isUsed;
};
constexpr NameFileControls NAME_FILES[] = {
    {NameFile::Markers, name_files_dialog::MarkerFile, 4, name_files_dialog::Markers,
     &MocapSettings::markerNameFile, &MocapSettings::markerNamesLoaded, &MocapSettings::useMarkerNameFile},
    {NameFile::Joints, name_files_dialog::JointFile, 5, name_files_dialog::Joints,
     &MocapSettings::jointNameFile, &MocapSettings::jointNamesLoaded, &MocapSettings::useJointNameFile}};

void ShowNameFiles(HWND window, const MocapImport& import) {
    for (const NameFileControls& controls : NAME_FILES) {
        // The path appears only while its names are loaded; otherwise the text is blank, even if
        // the field still holds a path.
        ShowText(window, controls.text, import.*controls.isLoaded ? import.*controls.file : "");
        ShowCheck(window, controls.use, import.*controls.isUsed != 0);
        EnableControl(window, controls.use, import.*controls.isLoaded);
    }
}

LRESULT MarkerNameFilesDlgProc(HWND window, unsigned message, WPARAM wParam, LPARAM lParam) {
    auto* import = ObjectOf<MocapImport>(window, message, lParam);
    if (!import) return 0;
    switch (message) {
        case WM_INITDIALOG: ShowNameFiles(window, *import); return 1;
        case WM_COMMAND:
            if (LOWORD(wParam) == IDOK) EndDialog(window, 1);
            for (const NameFileControls& controls : NAME_FILES) {
                // An id matches either the use box or the load button of a row. After loading,
                // both rows are shown again, because the path and the enabled state depend on what
                // was loaded.
                if (LOWORD(wParam) == controls.use)
                    import->*controls.isUsed = IsDlgButtonChecked(window, controls.use) != 0;
                if (LOWORD(wParam) != controls.load) continue;
                ChooseNameFile(*import, controls.names);
                ShowNameFiles(window, *import);
            }
            return 1;
        case WM_CLOSE: EndDialog(window, 0); return 1;
    }
    return 0;
}

// ---- Batches.

enum BatchControl : int {
    BROWSE = 3,
};

// A dialog takes a single parameter, so the two objects travel together. This lives on the stack
// of AskForBatch, which waits until the dialog is closed.
struct BatchDialog {
    MocapImport& import;
    BatchRun& batch;
};

std::string FolderIn(HWND window) {
    // Starts empty, so that a missing edit control gives an empty folder.
    char text[kPathSize] = "";
    if (const HeldControl<ICustEdit> edit{window, batch_dialog::Folder}) edit->GetText(text, sizeof text);
    return text;
}

void ShowFolder(HWND window, const BatchRun& batch) {
    ShowText(window, batch_dialog::Folder, batch.folder.c_str());
}

void ShowAsking(HWND window, const MocapImport& import) {
    ShowCheck(window, batch_dialog::AskOnce, !import.askPerFile);
    ShowCheck(window, batch_dialog::AskForEach, import.askPerFile != 0);
}

std::vector<std::string> ChooseBatchFiles() {
    // The file dialog works on a copy of the global options. Only the foot height setting is
    // written back, also when no file was chosen, and cancelling the batch later doesn't undo it.
    MotionLoadOptions choices = motionLoadOptions;
    const std::vector<std::string> files =
        ShowMultiFileOpenDialog(MultiFileKind::MotionAndCapture, CaptureHistory, choices);
    motionLoadOptions.ZeroFootHeight = choices.ZeroFootHeight;  // a setting
    return files;
}

void BatchCommand(HWND window, BatchDialog& dialog, int control) {
    switch (control) {
        case IDOK:
            // Typed text reaches the batch only here, on Enter, or as the start folder while
            // browsing, so it has to be read before the window goes.
            dialog.batch.folder = FolderIn(window);
            EndDialog(window, 1);
            return;
        case IDCANCEL: EndDialog(window, 0); return;
        case BROWSE: {
            const std::string chosen = GetCOREInterface()->ChooseFolder(
                window, LoadResourceCStr(text::FolderForMotionFiles).Data(), FolderIn(window).c_str());
            // An empty answer means that no folder was chosen; the former one stays.
            if (chosen.empty()) return;
            dialog.batch.folder = chosen;
            return ShowFolder(window, dialog.batch);
        }
        // Replaces the former list instead of adding to it.
        case batch_dialog::Files: dialog.batch.files = ChooseBatchFiles(); return;
        case batch_dialog::AskOnce:
        case batch_dialog::AskForEach:
            dialog.import.askPerFile = control == batch_dialog::AskForEach;
            return ShowAsking(window, dialog.import);
    }
}

LRESULT BatchConversionDlgProc(HWND window, unsigned message, WPARAM wParam, LPARAM lParam) {
    auto* dialog = ObjectOf<BatchDialog>(window, message, lParam);
    if (!dialog) return 0;
    switch (message) {
        case WM_INITDIALOG:
            ShowFolder(window, dialog->batch);
            ShowAsking(window, dialog->import);
            return 1;
        case EDIT_RETURN: dialog->batch.folder = FolderIn(window); return 1;
        case WM_COMMAND: BatchCommand(window, *dialog, LOWORD(wParam)); return 1;
        case WM_CLOSE: EndDialog(window, 0); return 1;
    }
    return 0;
}

}  // namespace

void ShowMarkerDisplayDialog(MocapImport& import) {
    ShowDialog(markers_dialog::Dialog, MarkerDisplayDlgProc, import);
}

void ShowNameFilesDialog(MocapImport& import) {
    ShowDialog(name_files_dialog::Dialog, MarkerNameFilesDlgProc, import);
}

bool AskForBatch(MocapImport& import, BatchRun& batch) {
    // The dialog edits both objects in place, so they are copied first. The asking mode belongs to
    // the import, not to the batch, and needs its own copy. If the user switches it from 0 to 1
    // and then cancels, it is 0 again.
    const BatchRun formerBatch = batch;
    const int formerAsking = import.askPerFile;
    BatchDialog dialog{import, batch};
    if (ShowDialog(batch_dialog::Dialog, BatchConversionDlgProc, dialog)) return true;
    batch = formerBatch;
    import.askPerFile = formerAsking;
    return false;
}

}  // namespace kavel
