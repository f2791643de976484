#include "kavel/mocap/conversion_dialog.h"

#include <algorithm>

#include "kavel/engine/keys/footstep_timing.h"
#include "kavel/figure/page_controls.h"
#include "kavel/files/file_dialogs.h"
#include "kavel/mocap/capture.h"
#include "kavel/mocap/capture_file_dialogs.h"
#include "kavel/mocap/capture_files.h"
#include "kavel/mocap/mocap_import.h"
#include "kavel/plugin/resource_texts.h"
#include "platform/host/base/cstr.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/panels/fields.h"
#include "platform/host/panels/look.h"
#include "platform/host/panels/spinner.h"
#include "platform/windows/controls.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

enum Control : int {
    LOAD = 3,
    SAVE = 4,
    CHOOSE_POSE = 5,
    CHOOSE_FIGURE = 6,
    SOURCE_TEXT = 1110,
    POSE_TEXT = 1111,
    FIGURE_TEXT = 1112,
    USE_VERTICAL = 1161,
    FLATTEN = 1169,
    LOOPS = 1171,
    START = 1214,
    END = 1212,
    ALL_FILTER = 1217,
    EXTRACTION = 1218,
    CONVERSION = 1219,
    USE_POSE = 1220,
    USE_FIGURE = 1221,
    BATCH = 1312,
    LOOP = 1364,
    UP_VECTOR = 1365,
    SCALE = 1376,
};

constexpr double ANY = 1e30, MOST = 99999999;

struct FloatField {
    int spinner, edit, kind;
    double low, high;
    float step;
    float MocapSettings::*value;
};
constexpr FloatField FLOATS[] = {
    {1224, 1223, SPINNER_POSITIVE_FLOAT, 0, 360, 0.01f, &MocapSettings::fsSlidingAngle},
    {1222, 1168, SPINNER_POSITIVE_FLOAT, 0, ANY, 0.01f, &MocapSettings::fsSlidingDist},
    {1163, 1162, SPINNER_FLOAT, -ANY, ANY, 0.01f, &MocapSettings::fsZLevel},
    {1190, 1189, SPINNER_POSITIVE_FLOAT, 0, ANY, 0.01f, &MocapSettings::fsVerticalTol},
    {1165, 1164, SPINNER_POSITIVE_FLOAT, 0, ANY, 0.0001f, &MocapSettings::fsExtractionTol},
    {SCALE, 1375, SPINNER_POSITIVE_FLOAT, 1, ANY, 0.01f, &MocapSettings::scaleFactor},
};
constexpr int GROUND_LEVEL = 1163, VERTICAL_TOLERANCE = 1190;

struct ReductionFields {
    int tolerance, toleranceEdit, spacing, spacingEdit, filter;
};
constexpr ReductionFields REDUCTIONS[int(CapturePart::Count)] = {
    {1174, 1173, 1216, 1215, ALL_FILTER}, {1143, 1142, 1167, 1166, 1172}, {1145, 1144, 1192, 1191, 1179},
    {1147, 1146, 1194, 1193, 1180},       {1149, 1148, 1196, 1195, 1181}, {1151, 1150, 1198, 1197, 1182},
    {1153, 1152, 1200, 1199, 1183},       {1155, 1154, 1202, 1201, 1184}, {1176, 1175, 1208, 1207, 1185},
    {1157, 1156, 1204, 1203, 1186},       {1178, 1177, 1210, 1209, 1187}, {1159, 1158, 1206, 1205, 1188}};

struct Orientation {
    int MocapSettings::*value;
    int buttons[3];  // 0: none for that value
};
constexpr Orientation ORIENTATIONS[] = {{&MocapSettings::kneeOrient, {1387, 1388, 1389}},
                                        {&MocapSettings::elbowOrient, {1390, 1391, 1392}},
                                        {&MocapSettings::footOrient, {1393, 0, 1395}},
                                        {&MocapSettings::handOrient, {1396, 0, 1398}}};

struct Switch {
    int button;
    int MocapSettings::*value;
};
constexpr Switch SWITCHES[] = {{USE_VERTICAL, &MocapSettings::fsUseVerticalTol},
                               {FLATTEN, &MocapSettings::fsUseFlatten},
                               {LOOP, &MocapSettings::loop},
                               {BATCH, &MocapSettings::batchMode},
                               {USE_POSE, &MocapSettings::useTalentPoseAdjFile},
                               {USE_FIGURE, &MocapSettings::useTalentFigStrucFile}};

class ConversionDialog {
  public:
    ConversionDialog(HWND window, MocapImport& import) : window(window), import(import) {
        import.startFrame = 0;
        import.endFrame = LastTime();
        ShowAll();
        before = import;
    }

    void Command(int id, int notification);
    void SpinnerChanged(int id);
    void SpinnerPressed() { beforeDrag = import; }
    void SpinnerCancelled(int id);

    // What the dialog doesn't give back: the range and the way feet slide belong to the capture.
    void Cancel() {
        MocapSettings former = before;
        former.startFrame = import.startFrame;
        former.endFrame = import.endFrame;
        former.fsSlidingAngle = import.fsSlidingAngle;
        former.fsSlidingDist = import.fsSlidingDist;
        former.batchMode = import.batchMode;
        former.applyTalentPose = import.applyTalentPose;
        std::copy(std::begin(import.mocapParameterFile), std::end(import.mocapParameterFile),
                  former.mocapParameterFile);
        static_cast<MocapSettings&>(import) = former;
    }

  private:
    int LastTime() const {
        return import.capture ? import.capture->frameCount * KavGetTicksPerFrame() : import.endFrame;
    }
    bool HasRange() const { return !(import.batchMode && !import.askPerFile) && !import.reconvertMode; }
    bool IsMotionFile() const { return FileKindFromExtension(import.sourceFileName) == FileKindCode::Motion; }

    void ShowAll();
    void ShowRange();
    void ShowReductions();
    void ShowChoices();
    void ShowFiles();
    void ShowList(int list, std::initializer_list<int> texts, int selected);
    void UpdateEnabling();

    void Enable(int control, bool on) { EnableControl(window, control, on); }
    void EnableSpinner(int spinner, int edit, bool on) {
        Enable(spinner, on);
        Enable(edit, on);
    }
    // Blank: the conversion doesn't ask for it.
    void EnableCount(int spinner, int edit, bool on, bool isBlank, int value) {
        ShowSpinner(window, spinner, value);
        if (isBlank) ShowNoValue(window, spinner);
        EnableSpinner(spinner, edit, on);
    }
    void SetUpSpinner(int spinner, int edit, int kind, double low, double high, float step, double value) {
        ISpinnerControl* control = GetISpinner(GetDlgItem(window, spinner));
        if (!control) return;
        control->SetRange(low, high, 0);
        control->AttachEdit(GetDlgItem(window, edit), kind);
        control->SetStep(step);
        control->ShowValue(value);
        ReleaseISpinner(control);
    }
    void SpreadToAllParts(auto KeyReduction::*value) {
        for (KeyReduction& part : import.keyReduction) part.*value = import.Of(CapturePart::All).*value;
        ShowReductions();
    }

    HWND window;
    MocapImport& import;
    MocapSettings before;
    MocapSettings beforeDrag;
};

void ConversionDialog::ShowAll() {
    constexpr int BATCH_TITLE = 376, TITLE = 377;
    SetWindowText(window, LoadResourceCStr(import.batchMode ? BATCH_TITLE : TITLE).Data());
    ShowFiles();
    for (const ReductionFields& fields : REDUCTIONS) {
        SetUpSpinner(fields.tolerance, fields.toleranceEdit, SPINNER_FLOAT, 0, ANY, 0.01f, 0);
        SetUpSpinner(fields.spacing, fields.spacingEdit, SPINNER_INT, 0, MOST, 0.1f, 0);
    }
    ShowReductions();
    ShowRange();
    SetUpSpinner(LOOPS, 1170, SPINNER_POSITIVE_INT, 0, MOST, 0.1f, import.loopFrameCount);
    for (const FloatField& field : FLOATS)
        SetUpSpinner(field.spinner, field.edit, field.kind, field.low, field.high, field.step,
                     import.*field.value);
    if (import.batchMode && import.fsExtractionMode == 2) import.fsExtractionMode = 1;
    ShowChoices();
    UpdateEnabling();
}

void ConversionDialog::ShowRange() {
    import.endFrame = std::clamp(import.endFrame, 0, LastTime());
    import.startFrame = std::clamp(import.startFrame, 0, import.endFrame);
    constexpr float STEP = 10;
    SetUpSpinner(START, 1213, SPINNER_TIME, 0, import.endFrame, STEP, import.startFrame);
    SetUpSpinner(END, 1211, SPINNER_TIME, import.startFrame, LastTime(), STEP, import.endFrame);
}

void ConversionDialog::ShowReductions() {
    for (int part = 0; part < int(CapturePart::Count); ++part) {
        const KeyReduction& settings = import.keyReduction[part];
        ShowSpinner(window, REDUCTIONS[part].tolerance, settings.tolerance);
        ShowSpinner(window, REDUCTIONS[part].spacing, settings.spacing);
        ShowCheck(window, REDUCTIONS[part].filter, settings.filter != 0);
    }
}

void ConversionDialog::ShowChoices() {
    for (const Switch& choice : SWITCHES) ShowCheck(window, choice.button, import.*choice.value != 0);
    if (import.reconvertMode) ShowCheck(window, LOOP, 0);
    for (int axis = 0; axis < 3; ++axis) ShowCheck(window, UP_VECTOR + axis, import.upVector == axis);
    for (const Orientation& limb : ORIENTATIONS)
        for (int i = 0; i < 3; ++i)
            if (limb.buttons[i]) ShowCheck(window, limb.buttons[i], import.*limb.value == i);

    constexpr int NONE = 378, EXTRACT = 379, KEEP = 380, FULL = 382, REDUCED = 381, BUFFER = 383;
    if (import.batchMode)
        ShowList(EXTRACTION, {NONE, EXTRACT}, import.fsExtractionMode);
    else
        ShowList(EXTRACTION, {NONE, EXTRACT, KEEP}, import.fsExtractionMode);
    const int conversion = import.bufferOnly ? 2 : import.reduceKeys ? 1 : 0;
    if (import.reconvertMode)
        ShowList(CONVERSION, {FULL, REDUCED}, conversion);
    else
        ShowList(CONVERSION, {FULL, REDUCED, BUFFER}, conversion);
}

void ConversionDialog::ShowList(int control, std::initializer_list<int> texts, int selected) {
    HWND list = GetDlgItem(window, control);
    SendMessage(list, CB_RESETCONTENT, 0, 0);
    for (int text : texts) {
        const CStr entry = LoadResourceCStr(text);
        SendMessage(list, CB_ADDSTRING, 0, reinterpret_cast<LPARAM>(entry.Data()));
    }
    SendMessage(list, CB_SETCURSEL, WPARAM(selected), 0);
}

void ConversionDialog::ShowFiles() {
    ShowText(window, POSE_TEXT, import.talentPoseAdjFile);
    ShowText(window, FIGURE_TEXT, import.talentFigStrucFile);
    ShowText(window, SOURCE_TEXT, import.batchMode && !import.askPerFile ? "" : import.sourceFileName);
}

void ConversionDialog::UpdateEnabling() {
    const bool converts = !import.bufferOnly, isNew = !import.reconvertMode, isMotion = IsMotionFile();
    const bool reduces = import.reduceKeys && converts;
    for (const ReductionFields& fields : REDUCTIONS) {
        EnableSpinner(fields.tolerance, fields.toleranceEdit, reduces);
        EnableSpinner(fields.spacing, fields.spacingEdit, reduces);
        Enable(fields.filter, reduces);
    }
    for (const Orientation& limb : ORIENTATIONS)
        for (int button : limb.buttons)
            if (button) Enable(button, converts && isNew);

    const bool hasRange = converts && HasRange() && !isMotion, mayLoop = converts && isNew;
    EnableCount(START, 1213, hasRange, !HasRange(), import.startFrame);
    EnableCount(END, 1211, hasRange, !HasRange(), import.endFrame);
    EnableCount(LOOPS, 1170, mayLoop && import.loop, !isNew || !import.loop, import.loopFrameCount);
    Enable(LOOP, mayLoop);
    for (int axis = 0; axis < 3; ++axis) Enable(UP_VECTOR + axis, converts && !isMotion);
    Enable(EXTRACTION, converts);

    const bool extracts = converts && import.fsExtractionMode == 1;
    for (const FloatField& field : FLOATS) {
        const bool isVertical = field.spinner == GROUND_LEVEL || field.spinner == VERTICAL_TOLERANCE;
        const bool isUsed =
            field.spinner == SCALE ? converts : extracts && (!isVertical || import.fsUseVerticalTol);
        EnableSpinner(field.spinner, field.edit, isUsed);
    }
    Enable(USE_VERTICAL, extracts);
    Enable(FLATTEN, converts && import.fsExtractionMode != 0);
    for (int control : {int(USE_POSE), int(USE_FIGURE), int(CHOOSE_POSE), int(CHOOSE_FIGURE), int(POSE_TEXT),
                        int(FIGURE_TEXT)})
        Enable(control, isNew);
}

void ConversionDialog::Command(int id, int notification) {
    if (id == EXTRACTION || id == CONVERSION) {
        if (notification != CBN_SELCHANGE) return;
        const int selected = int(SendMessage(GetDlgItem(window, id), CB_GETCURSEL, 0, 0));
        if (id == EXTRACTION) {
            import.fsExtractionMode = std::max(selected, 0);
        } else {
            import.reduceKeys = selected == 1;
            import.bufferOnly = selected == 2;
        }
        return UpdateEnabling();
    }
    const int isChecked = IsDlgButtonChecked(window, id) != 0;
    for (const Switch& choice : SWITCHES)
        if (choice.button == id) import.*choice.value = isChecked;
    if (id == USE_POSE) import.applyTalentPose = isChecked;
    for (int part = 0; part < int(CapturePart::Count); ++part)
        if (REDUCTIONS[part].filter == id) import.keyReduction[part].filter = isChecked;
    if (id == ALL_FILTER) SpreadToAllParts(&KeyReduction::filter);
    if (id >= UP_VECTOR && id < UP_VECTOR + 3) import.upVector = id - UP_VECTOR;
    for (const Orientation& limb : ORIENTATIONS)
        for (int i = 0; i < 3; ++i)
            if (limb.buttons[i] == id) import.*limb.value = i;
    switch (id) {
        case LOAD:
            if (LoadMocapParametersWithDialog(import)) ShowAll();
            return;
        case SAVE:
            SaveMocapParametersWithDialog(import);
            return;
        case CHOOSE_POSE:
            ChooseTalentPoseFile(import);
            return ShowFiles();
        case CHOOSE_FIGURE:
            ChooseTalentFigureFile(import);
            return ShowFiles();
    }
    ShowChoices();
    UpdateEnabling();
}

void ConversionDialog::SpinnerChanged(int id) {
    const float value = ReadSpinner(window, id);
    for (const FloatField& field : FLOATS)
        if (field.spinner == id) import.*field.value = value;
    for (int part = 0; part < int(CapturePart::Count); ++part) {
        if (REDUCTIONS[part].tolerance == id) import.keyReduction[part].tolerance = value;
        if (REDUCTIONS[part].spacing == id) import.keyReduction[part].spacing = int(value);
    }
    if (id == REDUCTIONS[0].tolerance) SpreadToAllParts(&KeyReduction::tolerance);
    if (id == REDUCTIONS[0].spacing) SpreadToAllParts(&KeyReduction::spacing);
    if (id == LOOPS) import.loopFrameCount = int(value);
    if (id == START) import.startFrame = int(value);
    if (id == END) import.endFrame = int(value);
    if (id == START || id == END) ShowRange();
}

void ConversionDialog::SpinnerCancelled(int id) {
    for (const FloatField& field : FLOATS)
        if (field.spinner == id) import.*field.value = beforeDrag.*field.value;
    for (int part = 0; part < int(CapturePart::Count); ++part) {
        const bool isOfAll = id == REDUCTIONS[0].tolerance || id == REDUCTIONS[0].spacing;
        if (isOfAll || REDUCTIONS[part].tolerance == id || REDUCTIONS[part].spacing == id)
            import.keyReduction[part] = beforeDrag.keyReduction[part];
    }
    if (id == LOOPS) import.loopFrameCount = beforeDrag.loopFrameCount;
    if (id == START) import.startFrame = beforeDrag.startFrame;
    if (id == END) import.endFrame = beforeDrag.endFrame;
    for (const FloatField& field : FLOATS) ShowSpinner(window, field.spinner, import.*field.value);
    ShowSpinner(window, LOOPS, import.loopFrameCount);
    ShowReductions();
    ShowRange();
}

LRESULT ConversionParamsDlgProc(HWND window, unsigned message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) {
        auto* import = reinterpret_cast<MocapImport*>(lParam);
        SetWindowLong(window, GWL_USERDATA, reinterpret_cast<LPARAM>(new ConversionDialog(window, *import)));
        return 1;
    }
    auto* dialog = reinterpret_cast<ConversionDialog*>(GetWindowLong(window, GWL_USERDATA));
    if (!dialog) return 0;
    switch (message) {
        case WM_COMMAND:
            if (LOWORD(wParam) == IDCANCEL) dialog->Cancel();
            if (LOWORD(wParam) == IDOK || LOWORD(wParam) == IDCANCEL)
                EndDialog(window, LOWORD(wParam) == IDOK);
            else
                dialog->Command(LOWORD(wParam), HIWORD(wParam));
            return 1;
        case SPINNER_CHANGED:
            dialog->SpinnerChanged(LOWORD(wParam));
            return 1;
        case SPINNER_BUTTON_DOWN:
            dialog->SpinnerPressed();
            return 1;
        case SPINNER_BUTTON_UP:
            HIWORD(wParam) ? dialog->SpinnerChanged(LOWORD(wParam))
                           : dialog->SpinnerCancelled(LOWORD(wParam));
            return 1;
        case WM_CLOSE:
            EndDialog(window, 0);
            return 1;
        case WM_DESTROY:
            SetWindowLong(window, GWL_USERDATA, 0);
            delete dialog;
            return 1;
    }
    return 0;
}

}  // namespace

bool AskHowToConvert(MocapImport& import) {
    constexpr int CONVERSION_DIALOG = 225;
    const float scale = import.scaleFactor;
    const int up = import.upVector;
    if (DialogBoxParam(resourceLibrary, CONVERSION_DIALOG, GetCOREInterface()->MainWindow(),
                       ConversionParamsDlgProc, reinterpret_cast<LPARAM>(&import)) != 1)
        return false;
    // Captures are scaled and turned while they are read. A batch reads its files later.
    const bool isRead = import.capture && !import.reconvertMode && (!import.batchMode || import.askPerFile);
    return !isRead || (scale == import.scaleFactor && up == import.upVector) || ReadCaptureAgain(import);
}

}  // namespace kavel
