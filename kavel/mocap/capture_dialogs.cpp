#include "kavel/mocap/capture_dialogs.h"

#include "kavel/figure/page_controls.h"
#include "kavel/files/file_dialogs.h"
#include "kavel/files/other_file_dialogs.h"
#include "kavel/mocap/batch_conversion.h"
#include "kavel/mocap/capture_file_dialogs.h"
#include "kavel/mocap/mocap_import.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/ui/mode_steps.h"
#include "platform/host/base/cstr.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/panels/fields.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

// Dialogs that change settings at once. Their procedures get the object that they were opened with.
template <typename Object>
Object* ObjectOf(HWND window, unsigned message, LPARAM lParam) {
    if (message == WM_INITDIALOG) SetWindowLong(window, GWL_USERDATA, lParam);
    return reinterpret_cast<Object*>(GetWindowLong(window, GWL_USERDATA));
}

template <typename Object>
bool ShowDialog(int id, WNDPROC procedure, Object& object) {
    return DialogBoxParam(resourceLibrary, id, GetCOREInterface()->MainWindow(), procedure,
                          reinterpret_cast<LPARAM>(&object)) == 1;
}

// ---- Which markers are shown.

enum MarkerControl : int { KNOWN = 1341, OF_SELECTED = 1342, OF_ALL = 1343, UNKNOWN = 1344, PROPS = 1345 };

void ShowMarkerSettings(HWND window, const MocapImport& import) {
    ShowCheck(window, KNOWN, import.dispKnownMarkers != 0);
    ShowCheck(window, UNKNOWN, import.dispUnKnownMarkers != 0);
    ShowCheck(window, PROPS, import.dispPropMarkers != 0);
    ShowCheck(window, OF_SELECTED, !import.dispKnownMarkersType);
    ShowCheck(window, OF_ALL, import.dispKnownMarkersType != 0);
    for (int control = KNOWN; control <= PROPS; ++control)
        EnableControl(window, control, import.hasMarkerData);
}

void ChangeMarkerSetting(HWND window, MocapImport& import, int control) {
    const int isChecked = IsDlgButtonChecked(window, control) != 0;
    switch (control) {
        case KNOWN:
            import.dispKnownMarkers = isChecked;
            break;
        case UNKNOWN:
            import.dispUnKnownMarkers = isChecked;
            break;
        case PROPS:
            import.dispPropMarkers = isChecked;
            break;
        case OF_SELECTED:
        case OF_ALL:
            import.dispKnownMarkersType = control == OF_ALL;
            break;
        default:
            return;
    }
    ShowMarkerSettings(window, import);
    auto* master = static_cast<KavMaster*>(import.progress.master.Get());
    if (!master) return;
    master->NotifyDependents(Interval::AllTime(), PART_ALL, MESSAGE_CHANGED);
    RedrawNow();
}

LRESULT MarkerDisplayDlgProc(HWND window, unsigned message, WPARAM wParam, LPARAM lParam) {
    auto* import = ObjectOf<MocapImport>(window, message, lParam);
    if (!import) return 0;
    switch (message) {
        case WM_INITDIALOG:
            ShowMarkerSettings(window, *import);
            return 1;
        case WM_COMMAND:
            if (LOWORD(wParam) == IDOK) EndDialog(window, 1);
            ChangeMarkerSetting(window, *import, LOWORD(wParam));
            return 1;
        case WM_CLOSE:
            EndDialog(window, 0);
            return 1;
    }
    return 0;
}

// ---- Files of names.

struct NameFileControls {
    NameFile names;
    int text, load, use;
    char (MocapSettings::*file)[256];
    int MocapSettings::*isLoaded;
    int MocapSettings::*isUsed;
};
constexpr NameFileControls NAME_FILES[] = {
    {NameFile::Markers, 1112, 4, 1219, &MocapSettings::markerNameFile, &MocapSettings::markerNamesLoaded,
     &MocapSettings::useMarkerNameFile},
    {NameFile::Joints, 1113, 5, 1220, &MocapSettings::jointNameFile, &MocapSettings::jointNamesLoaded,
     &MocapSettings::useJointNameFile}};

void ShowNameFiles(HWND window, const MocapImport& import) {
    for (const NameFileControls& controls : NAME_FILES) {
        ShowText(window, controls.text, import.*controls.isLoaded ? import.*controls.file : "");
        ShowCheck(window, controls.use, import.*controls.isUsed != 0);
        EnableControl(window, controls.use, import.*controls.isLoaded);
    }
}

LRESULT MarkerNameFilesDlgProc(HWND window, unsigned message, WPARAM wParam, LPARAM lParam) {
    auto* import = ObjectOf<MocapImport>(window, message, lParam);
    if (!import) return 0;
    switch (message) {
        case WM_INITDIALOG:
            ShowNameFiles(window, *import);
            return 1;
        case WM_COMMAND:
            if (LOWORD(wParam) == IDOK) EndDialog(window, 1);
            for (const NameFileControls& controls : NAME_FILES) {
                if (LOWORD(wParam) == controls.use)
                    import->*controls.isUsed = IsDlgButtonChecked(window, controls.use) != 0;
                if (LOWORD(wParam) != controls.load) continue;
                ChooseNameFile(*import, controls.names);
                ShowNameFiles(window, *import);
            }
            return 1;
        case WM_CLOSE:
            EndDialog(window, 0);
            return 1;
    }
    return 0;
}

// ---- Batches.

enum BatchControl : int { BROWSE = 3, FOLDER = 1314, FILES = 1315, ASK_ONCE = 1316, ASK_FOR_EACH = 1317 };

struct BatchDialog {
    MocapImport& import;
    BatchRun& batch;
};

std::string FolderIn(HWND window) {
    char text[260] = "";
    if (ICustEdit* edit = GetICustEdit(GetDlgItem(window, FOLDER))) {
        edit->GetText(text, sizeof text);
        ReleaseICustEdit(edit);
    }
    return text;
}

void ShowFolder(HWND window, const BatchRun& batch) {
    ShowText(window, FOLDER, batch.folder.c_str());
}

void ShowAsking(HWND window, const MocapImport& import) {
    ShowCheck(window, ASK_ONCE, !import.askPerFile);
    ShowCheck(window, ASK_FOR_EACH, import.askPerFile != 0);
}

void BatchCommand(HWND window, BatchDialog& dialog, int control) {
    constexpr int FOLDER_TITLE = 445;
    switch (control) {
        case IDOK:
            dialog.batch.folder = FolderIn(window);
            EndDialog(window, 1);
            return;
        case IDCANCEL:
            EndDialog(window, 0);
            return;
        case BROWSE: {
            const std::string chosen = GetCOREInterface()->ChooseFolder(
                window, LoadResourceCStr(FOLDER_TITLE).Data(), FolderIn(window).c_str());
            if (chosen.empty()) return;
            dialog.batch.folder = chosen;
            return ShowFolder(window, dialog.batch);
        }
        case FILES:
            dialog.batch.files = ShowMultiFileOpenDialog(MultiFileKind::MotionAndCapture, CaptureHistory);
            return;
        case ASK_ONCE:
        case ASK_FOR_EACH:
            dialog.import.askPerFile = control == ASK_FOR_EACH;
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
        case EDIT_RETURN:
            dialog->batch.folder = FolderIn(window);
            return 1;
        case WM_COMMAND:
            BatchCommand(window, *dialog, LOWORD(wParam));
            return 1;
        case WM_CLOSE:
            EndDialog(window, 0);
            return 1;
    }
    return 0;
}

}  // namespace

void ShowMarkerDisplayDialog(MocapImport& import) {
    constexpr int MARKERS = 301;
    ShowDialog(MARKERS, MarkerDisplayDlgProc, import);
}

void ShowNameFilesDialog(MocapImport& import) {
    constexpr int NAMES = 314;
    ShowDialog(NAMES, MarkerNameFilesDlgProc, import);
}

bool AskForBatch(MocapImport& import, BatchRun& batch) {
    constexpr int BATCH = 288;
    BatchDialog dialog{import, batch};
    return ShowDialog(BATCH, BatchConversionDlgProc, dialog);
}

}  // namespace kavel
