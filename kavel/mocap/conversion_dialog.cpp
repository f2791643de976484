/*
 * Runs the modal dialog that asks how a capture is to be converted. AskHowToConvert hands the
 * import to the window procedure, which keeps a ConversionDialog in the window's user data and
 * passes commands and spinner messages on to it. Input goes straight into the import, and the
 * controls are then filled and enabled from there, so the import holds the state and the controls
 * mirror it. Cancel therefore has to put back a copy taken at the start. After OK, a capture
 * already read is read again if its scale or up axis has changed.
 */
#include "kavel/mocap/conversion_dialog.h"

#include <algorithm>

#include "kavel/files/dialogs/file_dialogs.h"
#include "kavel/mocap/capture.h"
#include "kavel/mocap/capture_file_dialogs.h"
#include "kavel/mocap/capture_files.h"
#include "kavel/mocap/mocap_import.h"
#include "kavel/mocap/resources.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/ui/motion_page.h"
#include "kavel/ui/page_controls.h"
#include "kavel/ui/spinner_edit.h"
#include "platform/host/base/cstr.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/panels/fields.h"
#include "platform/host/panels/spinner.h"
#include "platform/windows/controls.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

// They follow IDOK (1) and IDCANCEL (2), which the window procedure handles before Command sees
// them.
enum Control : int {
    LOAD = 3,
    SAVE = 4,
};

// ANY stands for no limit in practice; MOST bounds the whole-number spinners and still fits an
// int.
constexpr double ANY = 1e30, MOST = 99999999;

// Ties a spinner to the setting it edits. Setting up, changing and cancelling all walk the table,
// so another float setting needs only a row, and a look at UpdateEnabling for when it can be used.
struct FloatField {
    int spinner, edit, kind;
    double low, high;
    float step;
    float MocapSettings::*value;
};
// Only the ground level may be negative, and the scale starts at 1.
constexpr FloatField FLOATS[] = {
    {conversion_dialog::TurnSpinner, conversion_dialog::TurnEdit, SPINNER_POSITIVE_FLOAT, 0, 360, 0.01f,
     &MocapSettings::fsSlidingAngle},
    {conversion_dialog::SlideSpinner, conversion_dialog::SlideEdit, SPINNER_POSITIVE_FLOAT, 0, ANY, 0.01f,
     &MocapSettings::fsSlidingDist},
    {conversion_dialog::GroundLevelSpinner, conversion_dialog::GroundLevelEdit, SPINNER_FLOAT, -ANY, ANY,
     0.01f, &MocapSettings::fsZLevel},
    {conversion_dialog::VerticalToleranceSpinner, conversion_dialog::VerticalToleranceEdit,
     SPINNER_POSITIVE_FLOAT, 0, ANY, 0.01f, &MocapSettings::fsVerticalTol},
    {conversion_dialog::SlackSpinner, conversion_dialog::SlackEdit, SPINNER_POSITIVE_FLOAT, 0, ANY, 0.0001f,
     &MocapSettings::fsExtractionTol},
    {conversion_dialog::ScaleSpinner, conversion_dialog::ScaleEdit, SPINNER_POSITIVE_FLOAT, 1, ANY, 0.01f,
     &MocapSettings::scaleFactor},
};

// The spinners and the filter check box of one body part; the edit ids are needed only when the
// spinners are set up.
struct ReductionFields {
    int tolerance, toleranceEdit, spacing, spacingEdit, filter;
};
// Rows stand in the order of CapturePart, because the same index picks the row here and the entry
// in import.keyReduction. Row 0 has to stay the one for all parts: the spinner methods compare ids
// with it.
constexpr ReductionFields REDUCTIONS[int(CapturePart::Count)] = {
    {conversion_dialog::AllSlackSpinner, conversion_dialog::AllSlackEdit,
     conversion_dialog::AllSpacingSpinner, conversion_dialog::AllSpacingEdit, conversion_dialog::All},
    {conversion_dialog::HorizontalSlackSpinner, conversion_dialog::HorizontalSlackEdit,
     conversion_dialog::HorizontalSpacingSpinner, conversion_dialog::HorizontalSpacingEdit,
     conversion_dialog::Horizontal},
    {conversion_dialog::VerticalSlackSpinner, conversion_dialog::VerticalSlackEdit,
     conversion_dialog::VerticalSpacingSpinner, conversion_dialog::VerticalSpacingEdit,
     conversion_dialog::Vertical},
    {conversion_dialog::RotationSlackSpinner, conversion_dialog::RotationSlackEdit,
     conversion_dialog::RotationSpacingSpinner, conversion_dialog::RotationSpacingEdit,
     conversion_dialog::Rotation},
    {conversion_dialog::PelvisSlackSpinner, conversion_dialog::PelvisSlackEdit,
     conversion_dialog::PelvisSpacingSpinner, conversion_dialog::PelvisSpacingEdit,
     conversion_dialog::Pelvis},
    {conversion_dialog::SpineSlackSpinner, conversion_dialog::SpineSlackEdit,
     conversion_dialog::SpineSpacingSpinner, conversion_dialog::SpineSpacingEdit, conversion_dialog::Spine},
    {conversion_dialog::NeckSlackSpinner, conversion_dialog::NeckSlackEdit,
     conversion_dialog::NeckSpacingSpinner, conversion_dialog::NeckSpacingEdit,
     conversion_dialog::NeckAndHead},
    {conversion_dialog::LeftArmSlackSpinner, conversion_dialog::LeftArmSlackEdit,
     conversion_dialog::LeftArmSpacingSpinner, conversion_dialog::LeftArmSpacingEdit,
     conversion_dialog::LeftArm},
    {conversion_dialog::RightArmSlackSpinner, conversion_dialog::RightArmSlackEdit,
     conversion_dialog::RightArmSpacingSpinner, conversion_dialog::RightArmSpacingEdit,
     conversion_dialog::RightArm},
    {conversion_dialog::LeftLegSlackSpinner, conversion_dialog::LeftLegSlackEdit,
     conversion_dialog::LeftLegSpacingSpinner, conversion_dialog::LeftLegSpacingEdit,
     conversion_dialog::LeftLeg},
    {conversion_dialog::RightLegSlackSpinner, conversion_dialog::RightLegSlackEdit,
     conversion_dialog::RightLegSpacingSpinner, conversion_dialog::RightLegSpacingEdit,
     conversion_dialog::RightLeg},
    {conversion_dialog::TailSlackSpinner, conversion_dialog::TailSlackEdit,
     conversion_dialog::TailSpacingSpinner, conversion_dialog::TailSpacingEdit, conversion_dialog::Tail}};

// The place of a button in the array is the value it stores, so the third button stores 2.
struct Orientation {
    int MocapSettings::*value;
    int buttons[3];  // 0: none for that value
};
// Feet and hands have no button for 1; if a settings file brings that value, none of their buttons
// is checked.
constexpr Orientation ORIENTATIONS[] = {
    {&MocapSettings::kneeOrient,
     {conversion_dialog::KneesByJoints, conversion_dialog::KneesByFoot, conversion_dialog::KneesByPelvis}},
    {&MocapSettings::elbowOrient,
     {conversion_dialog::ElbowsByJoints, conversion_dialog::ElbowsByBend, conversion_dialog::ElbowsByPelvis}},
    {&MocapSettings::footOrient, {conversion_dialog::FeetByMarkers, 0, conversion_dialog::FeetByPelvis}},
    {&MocapSettings::handOrient, {conversion_dialog::HandsByMarkers, 0, conversion_dialog::HandsByPelvis}}};

// A check box and the setting it turns on and off, kept as 0 or 1.
struct Switch {
    int button;
    int MocapSettings::*value;
};
constexpr Switch SWITCHES[] = {{conversion_dialog::UseVertical, &MocapSettings::fsUseVerticalTol},
                               {conversion_dialog::Flatten, &MocapSettings::fsUseFlatten},
                               {conversion_dialog::Loop, &MocapSettings::loop},
                               {conversion_dialog::Batch, &MocapSettings::batchMode},
                               {conversion_dialog::UsePose, &MocapSettings::useTalentPoseAdjFile},
                               {conversion_dialog::UseFigure, &MocapSettings::useTalentFigStrucFile}};

// Lives as long as the window and refers to the caller's import, which has to outlive it.
class ConversionDialog {
  public:
    // The copy in before is made first; then the range is opened to the whole capture and
    // everything is shown. Without a capture LastTime() gives the present end, so only the start
    // is reset.
    ConversionDialog(HWND window, MocapImport& import) : window(window), import(import), before(import) {
        import.startFrame = 0;
        import.endFrame = LastTime();
        ShowAll();
    }

    void Command(int id, int notification);
    void OnSpinner(unsigned message, WPARAM wParam) {
        // The spinner's id is in the low word. A drag first saves the settings, then reports
        // changes, and puts the saved values back if it is cancelled.
        const int id = LOWORD(wParam);
        EditBySpinner(message, wParam,
                      {.save = [&] { beforeDrag = import; },
                       .change = [&] { SpinnerChanged(id); },
                       .restore = [&] { SpinnerCancelled(id); }});
    }

    // What the dialog doesn't give back: the range and the way feet slide belong to the capture.
    void Cancel() {
        MocapSettings former = before;
        former.startFrame = import.startFrame;
        former.endFrame = import.endFrame;
        former.fsSlidingAngle = import.fsSlidingAngle;
        former.fsSlidingDist = import.fsSlidingDist;
        // The batch switch, the pose choice and the name of the parameter file also stay as they
        // are now.
        former.batchMode = import.batchMode;
        former.applyTalentPose = import.applyTalentPose;
        // An array can't be assigned, so the name is copied into the former settings before they
        // replace the present ones.
        std::copy(std::begin(import.mocapParameterFile), std::end(import.mocapParameterFile),
                  former.mocapParameterFile);
        // Assigned through the base, so only the settings are replaced and not what MocapImport
        // adds to them.
        static_cast<MocapSettings&>(import) = former;
    }

  private:
    void SpinnerChanged(int id);
    void SpinnerCancelled(int id);
    int LastTime() const {
        // Start and end are times in ticks, not frame numbers: 100 frames of 160 ticks end at
        // 16000.
        return import.capture ? import.capture->frameCount * GetTicksPerFrame() : import.endFrame;
    }
    // One range can't fit a batch that runs without asking for each file, and a repeated
    // conversion takes none either.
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
    // Blank: the conversion doesn't ask for it.
    void EnableCount(int spinner, bool on, bool isBlank, int value) {
        // The number goes in first, since blanking has to come after it to last.
        ShowSpinner(window, spinner, value);
        if (isBlank) ShowNoValue(window, spinner);
        Enable(spinner, on);
    }
    void OpenSpinner(int spinner, int edit, int kind, double low, double high, float step, double value) {
        SetUpSpinner(window, spinner, edit, low, high, step, kind);
        ShowSpinner(window, spinner, value);
    }
    // Copies one value of the entry for all parts to each part, whether it is a tolerance, a
    // spacing or a filter. What was set for single parts is lost; SpinnerCancelled brings it back
    // after a drag.
    void SpreadToAllParts(auto KeyReduction::*value) {
        for (KeyReduction& part : import.keyReduction) part.*value = import.Of(CapturePart::All).*value;
        ShowReductions();
    }

    HWND window;
    MocapImport& import;
    // What Cancel goes back to.
    MocapSettings before;
    // The settings when the present drag began; filled by the save step and read by
    // SpinnerCancelled.
    MocapSettings beforeDrag;
};

// Runs at the start and again after a parameter file is loaded, so it has to set up every control
// from the import and correct values this conversion can't use.
void ConversionDialog::ShowAll() {
    SetWindowText(
        window,
        LoadResourceCStr(import.batchMode ? text::ConvertSeveralTitle : text::ConvertCaptureTitle).Data());
    ShowFiles();
    // The spinners open at 0 and get their real values from ShowReductions right after, which also
    // serves later refreshes.
    for (const ReductionFields& fields : REDUCTIONS) {
        OpenSpinner(fields.tolerance, fields.toleranceEdit, SPINNER_FLOAT, 0, ANY, 0.01f, 0);
        OpenSpinner(fields.spacing, fields.spacingEdit, SPINNER_INT, 0, MOST, 0.1f, 0);
    }
    ShowReductions();
    ShowRange();
    OpenSpinner(conversion_dialog::LoopsSpinner, conversion_dialog::LoopsEdit, SPINNER_POSITIVE_INT, 0, MOST,
                0.1f, import.loopFrameCount);
    for (const FloatField& field : FLOATS)
        OpenSpinner(field.spinner, field.edit, field.kind, field.low, field.high, field.step,
                    import.*field.value);
    // Settings for other conversions may ask for what this one doesn't offer.
    if (import.batchMode && import.fsExtractionMode == 2) import.fsExtractionMode = 1;
    // The list for a repeated conversion has no entry for the buffer, so the setting would select
    // nothing and disable most controls.
    if (import.reconvertMode) import.bufferOnly = 0;
    // Comes after the two corrections, because the lists select their entries by these values.
    ShowChoices();
    UpdateEnabling();
}

// The end is limited first, since the start is then limited by it. With a last time of 16000, a
// loaded range of 18000 to 20000 becomes 16000 to 16000.
void ConversionDialog::ShowRange() {
    import.endFrame = std::clamp(import.endFrame, 0, LastTime());
    import.startFrame = std::clamp(import.startFrame, 0, import.endFrame);
    constexpr float STEP = 10;
    // Each spinner is bounded by the other's value, so the start can't pass the end. That is why
    // both are set up anew whenever one changes.
    OpenSpinner(conversion_dialog::StartSpinner, conversion_dialog::StartEdit, SPINNER_TIME, 0,
                import.endFrame, STEP, import.startFrame);
    OpenSpinner(conversion_dialog::EndSpinner, conversion_dialog::EndEdit, SPINNER_TIME, import.startFrame,
                LastTime(), STEP, import.endFrame);
}

void ConversionDialog::ShowReductions() {
    for (int part = 0; part < int(CapturePart::Count); ++part) {
        const KeyReduction& settings = import.keyReduction[part];
        ShowSpinner(window, REDUCTIONS[part].tolerance, settings.tolerance);
        ShowSpinner(window, REDUCTIONS[part].spacing, settings.spacing);
        ShowCheck(window, REDUCTIONS[part].filter, settings.filter != 0);
    }
}

// Fills check boxes, radio buttons and lists from the import. Command calls it after most clicks,
// so buttons that exclude each other are corrected here.
void ConversionDialog::ShowChoices() {
    for (const Switch& choice : SWITCHES) ShowCheck(window, choice.button, import.*choice.value != 0);
    // Shown unchecked only; import.loop keeps its value for other conversions.
    if (import.reconvertMode) ShowCheck(window, conversion_dialog::Loop, 0);
    // The ids of the three axis buttons have to follow each other, as Command also gets the axis
    // by subtracting UpX.
    for (int axis = 0; axis < 3; ++axis)
        ShowCheck(window, conversion_dialog::UpX + axis, import.upVector == axis);
    for (const Orientation& limb : ORIENTATIONS)
        for (int i = 0; i < 3; ++i)
            if (limb.buttons[i]) ShowCheck(window, limb.buttons[i], import.*limb.value == i);

    // The place of an entry is the value of fsExtractionMode, so the texts can't be reordered. A
    // batch lacks the third entry, which is why ShowAll turns mode 2 into 1.
    if (import.batchMode)
        ShowList(conversion_dialog::Extraction, {text::WithoutFootsteps, text::FindFootsteps},
                 import.fsExtractionMode);
    else
        ShowList(conversion_dialog::Extraction,
                 {text::WithoutFootsteps, text::FindFootsteps, text::KeepFootsteps}, import.fsExtractionMode);
    // Two settings make one choice, and the buffer wins: with bufferOnly and reduceKeys both set,
    // entry 2 is selected.
    const int conversion = import.bufferOnly ? 2 : import.reduceKeys ? 1 : 0;
    if (import.reconvertMode)
        ShowList(conversion_dialog::Conversion, {text::KeyInEveryFrame, text::OnlyNeededKeys}, conversion);
    else
        ShowList(conversion_dialog::Conversion,
                 {text::KeyInEveryFrame, text::OnlyNeededKeys, text::OnlyIntoBuffer}, conversion);
}

void ConversionDialog::ShowList(int control, std::initializer_list<int> texts, int selected) {
    HWND list = GetDlgItem(window, control);
    // The lists are filled again on each refresh; without this the entries would pile up.
    SendMessage(list, CB_RESETCONTENT, 0, 0);
    for (int text : texts) {
        const CStr entry = LoadResourceCStr(text);
        SendMessage(list, CB_ADDSTRING, 0, reinterpret_cast<LPARAM>(entry.Data()));
    }
    // Selecting by message sends no CBN_SELCHANGE, so this doesn't lead back into Command.
    SendMessage(list, CB_SETCURSEL, WPARAM(selected), 0);
}

void ConversionDialog::ShowFiles() {
    ShowText(window, conversion_dialog::PoseText, import.talentPoseAdjFile);
    ShowText(window, conversion_dialog::FigureText, import.talentFigStrucFile);
    // A batch that doesn't ask for each file has no single source to name.
    ShowText(window, conversion_dialog::SourceText,
             import.batchMode && !import.askPerFile ? "" : import.sourceFileName);
}

// Derives from the import which controls can be used. It has to run after any change to a setting
// it tests, or controls stay enabled that no longer matter.
void ConversionDialog::UpdateEnabling() {
    const bool converts = !import.bufferOnly, isNew = !import.reconvertMode, isMotion = IsMotionFile();
    // Key reduction is set only where keys are made, so filling just the buffer disables its
    // fields even if reduceKeys is still on.
    const bool reduces = import.reduceKeys && converts;
    for (const ReductionFields& fields : REDUCTIONS) {
        Enable(fields.tolerance, reduces);
        Enable(fields.spacing, reduces);
        Enable(fields.filter, reduces);
    }
    for (const Orientation& limb : ORIENTATIONS)
        for (int button : limb.buttons)
            if (button) Enable(button, converts && isNew);

    // A motion file gets neither a range nor an up axis.
    const bool hasRange = converts && HasRange() && !isMotion, mayLoop = converts && isNew;
    // Disabled and blank are separate: with only the buffer to fill, the range is greyed but keeps
    // its number, while a batch without questions shows none.
    EnableCount(conversion_dialog::StartSpinner, hasRange, !HasRange(), import.startFrame);
    EnableCount(conversion_dialog::EndSpinner, hasRange, !HasRange(), import.endFrame);
    EnableCount(conversion_dialog::LoopsSpinner, mayLoop && import.loop, !isNew || !import.loop,
                import.loopFrameCount);
    Enable(conversion_dialog::Loop, mayLoop);
    for (int axis = 0; axis < 3; ++axis) Enable(conversion_dialog::UpX + axis, converts && !isMotion);
    Enable(conversion_dialog::Extraction, converts);

    // Mode 1 finds footsteps, and only then do the limits for finding them count. Mode 2 keeps
    // existing ones, so it leaves just the flattening below.
    const bool extracts = converts && import.fsExtractionMode == 1;
    for (const FloatField& field : FLOATS) {
        const bool isVertical = field.spinner == conversion_dialog::GroundLevelSpinner ||
                                field.spinner == conversion_dialog::VerticalToleranceSpinner;
        // The scale applies to each conversion, footsteps or not. The ground level and vertical
        // tolerance need their own switch besides mode 1.
        const bool isUsed = field.spinner == conversion_dialog::ScaleSpinner
                                ? converts
                                : extracts && (!isVertical || import.fsUseVerticalTol);
        Enable(field.spinner, isUsed);
    }
    Enable(conversion_dialog::UseVertical, extracts);
    Enable(conversion_dialog::Flatten, converts && import.fsExtractionMode != 0);
    for (int control : {conversion_dialog::ChoosePose, conversion_dialog::ChooseFigure,
                        conversion_dialog::PoseText, conversion_dialog::FigureText})
        Enable(control, isNew);
    // A switch that is on stays enabled even without a file name, so that it can still be turned
    // off.
    const bool hasPose = import.talentPoseAdjFile[0] || import.useTalentPoseAdjFile;
    const bool hasFigure = import.talentFigStrucFile[0] || import.useTalentFigStrucFile;
    Enable(conversion_dialog::UsePose, isNew && hasPose);
    Enable(conversion_dialog::UseFigure, isNew && hasFigure);
}

// Handles a click or a list choice: the loops find the setting that belongs to the id, and the
// controls are then refreshed. An id that is in no table changes nothing.
void ConversionDialog::Command(int id, int notification) {
    if (notification == EDIT_CHANGED) return;  // the dialog would show the old text again
    if (id == conversion_dialog::Extraction || id == conversion_dialog::Conversion) {
        // Lists also report opening, closing and focus; only a new selection counts.
        if (notification != CBN_SELCHANGE) return;
        // Gives -1 if nothing is selected. That becomes mode 0 for the footsteps, and a key in
        // every frame for the conversion.
        const int selected = int(SendMessage(GetDlgItem(window, id), CB_GETCURSEL, 0, 0));
        if (id == conversion_dialog::Extraction) {
            import.fsExtractionMode = std::max(selected, 0);
        } else {
            import.reduceKeys = selected == 1;
            import.bufferOnly = selected == 2;
        }
        // The list already shows the choice, so only the enabling has to follow.
        return UpdateEnabling();
    }
    // Read once for whatever was clicked; only the check boxes matched below use it.
    const int isChecked = IsDlgButtonChecked(window, id) != 0;
    for (const Switch& choice : SWITCHES)
        if (choice.button == id) import.*choice.value = isChecked;
    // This box sets two settings: the table has just stored useTalentPoseAdjFile, and
    // applyTalentPose follows it.
    if (id == conversion_dialog::UsePose) import.applyTalentPose = isChecked;
    for (int part = 0; part < int(CapturePart::Count); ++part)
        if (REDUCTIONS[part].filter == id) import.keyReduction[part].filter = isChecked;
    // The loop above has already stored the new filter in the entry for all parts, which is the
    // one spread.
    if (id == conversion_dialog::All) SpreadToAllParts(&KeyReduction::filter);
    if (id >= conversion_dialog::UpX && id < conversion_dialog::UpX + 3)
        import.upVector = id - conversion_dialog::UpX;
    for (const Orientation& limb : ORIENTATIONS)
        for (int i = 0; i < 3; ++i)
            if (limb.buttons[i] == id) import.*limb.value = i;
    switch (id) {
        case LOAD:
            // A loaded file can change any setting, so the whole dialog is set up again. ShowAll
            // also does the refresh at the end of this method, hence the return.
            if (LoadMocapParametersWithDialog(import)) ShowAll();
            return;
        case SAVE: SaveMocapParametersWithDialog(import); return;
        case conversion_dialog::ChoosePose:
            ChooseTalentPoseFile(import);
            ShowFiles();
            break;
        case conversion_dialog::ChooseFigure:
            ChooseTalentFigureFile(import);
            ShowFiles();
            break;
    }
    ShowChoices();
    UpdateEnabling();
}

// Stores the value of a moved spinner in the setting its id belongs to. It runs during a drag too,
// so the import follows the mouse.
void ConversionDialog::SpinnerChanged(int id) {
    const float value = ReadSpinner(window, id);
    for (const FloatField& field : FLOATS)
        if (field.spinner == id) import.*field.value = value;
    for (int part = 0; part < int(CapturePart::Count); ++part) {
        if (REDUCTIONS[part].tolerance == id) import.keyReduction[part].tolerance = value;
        // Spinners give floats; whole-number settings drop the fraction.
        if (REDUCTIONS[part].spacing == id) import.keyReduction[part].spacing = int(value);
    }
    // Has to follow the loop, which stores the new value in entry 0 before it is copied to the
    // other parts.
    if (id == REDUCTIONS[0].tolerance) SpreadToAllParts(&KeyReduction::tolerance);
    if (id == REDUCTIONS[0].spacing) SpreadToAllParts(&KeyReduction::spacing);
    if (id == conversion_dialog::LoopsSpinner) import.loopFrameCount = int(value);
    if (id == conversion_dialog::StartSpinner) import.startFrame = int(value);
    if (id == conversion_dialog::EndSpinner) import.endFrame = int(value);
    // The moved end of the range is a limit of the other spinner.
    if (id == conversion_dialog::StartSpinner || id == conversion_dialog::EndSpinner) ShowRange();
}

// Takes back what SpinnerChanged did during a drag, including what it spread to other settings,
// and shows the numbers again.
void ConversionDialog::SpinnerCancelled(int id) {
    for (const FloatField& field : FLOATS)
        if (field.spinner == id) import.*field.value = beforeDrag.*field.value;
    for (int part = 0; part < int(CapturePart::Count); ++part) {
        // Dragging a spinner for all parts has overwritten every part, so every entry comes back.
        // Otherwise only the entry of the dragged spinner does.
        const bool isOfAll = id == REDUCTIONS[0].tolerance || id == REDUCTIONS[0].spacing;
        if (isOfAll || REDUCTIONS[part].tolerance == id || REDUCTIONS[part].spacing == id)
            import.keyReduction[part] = beforeDrag.keyReduction[part];
    }
    if (id == conversion_dialog::LoopsSpinner) import.loopFrameCount = beforeDrag.loopFrameCount;
    if (id == conversion_dialog::StartSpinner) import.startFrame = beforeDrag.startFrame;
    if (id == conversion_dialog::EndSpinner) import.endFrame = beforeDrag.endFrame;
    for (const FloatField& field : FLOATS) ShowSpinner(window, field.spinner, import.*field.value);
    ShowSpinner(window, conversion_dialog::LoopsSpinner, import.loopFrameCount);
    ShowReductions();
    // Last, because the limits of both range spinners come from the restored start and end.
    ShowRange();
}

// The object is created with the window and deleted with it; in between each message finds it
// through the user data.
LRESULT ConversionParamsDlgProc(HWND window, unsigned message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) {
        auto* import = reinterpret_cast<MocapImport*>(lParam);
        // The pointer is stored only after the constructor has filled the controls, so
        // notifications they send meanwhile find no dialog and are ignored below.
        SetWindowLong(window, GWL_USERDATA, reinterpret_cast<LPARAM>(new ConversionDialog(window, *import)));
        return 1;
    }
    auto* dialog = reinterpret_cast<ConversionDialog*>(GetWindowLong(window, GWL_USERDATA));
    // Windows sends messages before WM_INITDIALOG, and the object is also gone after WM_DESTROY.
    if (!dialog) return 0;
    switch (message) {
        case WM_COMMAND:
            // The settings go back before the dialog ends, as the caller goes on with the import
            // at once.
            if (LOWORD(wParam) == IDCANCEL) dialog->Cancel();
            if (LOWORD(wParam) == IDOK || LOWORD(wParam) == IDCANCEL)
                EndDialog(window, LOWORD(wParam) == IDOK);
            else
                dialog->Command(LOWORD(wParam), HIWORD(wParam));
            return 1;
        case WM_CLOSE: EndDialog(window, 0); return 1;
        case WM_DESTROY:
            // Cleared before the object is deleted, so a late message meets null and not a dead
            // pointer.
            SetWindowLong(window, GWL_USERDATA, 0);
            delete dialog;
            return 1;
        default:
            // Returning 0 leaves the message to the standard handling of dialogs.
            if (!IsSpinnerMessage(message)) return 0;
            dialog->OnSpinner(message, wParam);
            return 1;
    }
}

}  // namespace

bool AskHowToConvert(MocapImport& import) {
    // Taken before the dialog opens, because it writes straight into the import and the former
    // values would be gone.
    const float scale = import.scaleFactor;
    const int up = import.upVector;
    // Only OK ends with 1. Cancel gives 0 and a dialog that can't be opened gives -1; both count
    // as a refusal.
    if (DialogBoxParam(resourceLibrary, conversion_dialog::Dialog, GetCOREInterface()->MainWindow(),
                       ConversionParamsDlgProc, reinterpret_cast<LPARAM>(&import)) != 1)
        return false;
    // Captures are scaled and turned while they are read. A batch reads its files later.
    const bool isRead = import.capture && !import.reconvertMode && (!import.batchMode || import.askPerFile);
    // The last test runs only if a read capture no longer fits: changing the scale from 1 to 2
    // reads the file again, and a failure there makes the answer false. Otherwise the answer is
    // true without touching the file.
    return !isRead || (scale == import.scaleFactor && up == import.upVector) || ReadCaptureAgain(import);
}

}  // namespace kavel
