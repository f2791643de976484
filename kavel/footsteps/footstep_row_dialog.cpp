// The dialog for a row of footsteps. It edits the settings themselves, so that the next one starts from them;
// Cancel puts them back.
#include <algorithm>
#include <cstdio>
#include <string>

#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/figure/page_controls.h"
#include "kavel/footsteps/creation_pages.h"
#include "kavel/footsteps/creation_settings.h"
#include "kavel/footsteps/footstep_rows.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/ui/motion_page.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/panels/look.h"
#include "platform/host/panels/spinner.h"
#include "platform/windows/controls.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

enum Control : int {
    OK = 1,
    Cancel = 2,
    Default = 3,
    CountSpinner = 1089,
    StrideSpinner1 = 1093,
    WidthSpinner = 1095,
    GroundSpinner1 = 1097,
    AirSpinner1 = 1099,
    CycleSpinner1 = 1101,
    AutoTimingCheck = 1103,
    GroundLabel1 = 1104,
    AirLabel1 = 1105,
    RightFirst = 1106,
    LeftFirst = 1107,
    LengthSpinner1 = 1108,
    Speed1 = 1109,
    StrideSpinner2 = 1111,
    GroundLabel2 = 1112,
    GroundSpinner2 = 1114,
    AirLabel2 = 1115,
    AirSpinner2 = 1117,
    CycleSpinner2 = 1119,
    LengthSpinner2 = 1121,
    Speed2 = 1122,
    ChangeCheck = 1123,
    AlternateCheck = 1124,
    ActualWidthSpinner = 1127,
    HeightSpinner1 = 1128,
    AtCurrentTime = 1130,
    AtEnd = 1131,
    HeightSpinner2 = 1132,
    Distance = 1133,
};

struct Spinner {
    int id, edit, kind;
};
constexpr Spinner SPINNERS[] = {{CountSpinner, 1088, SPINNER_POSITIVE_INT},
                                {WidthSpinner, 1094, SPINNER_FLOAT},
                                {ActualWidthSpinner, 1126, SPINNER_LENGTH},
                                {StrideSpinner1, 1092, SPINNER_FLOAT},
                                {LengthSpinner1, 1102, SPINNER_LENGTH},
                                {HeightSpinner1, 1125, SPINNER_LENGTH},
                                {CycleSpinner1, 1100, SPINNER_TIME},
                                {GroundSpinner1, 1096, SPINNER_TIME},
                                {AirSpinner1, 1098, SPINNER_TIME},
                                {StrideSpinner2, 1110, SPINNER_FLOAT},
                                {LengthSpinner2, 1120, SPINNER_LENGTH},
                                {HeightSpinner2, 1129, SPINNER_LENGTH},
                                {CycleSpinner2, 1118, SPINNER_TIME},
                                {GroundSpinner2, 1113, SPINNER_TIME},
                                {AirSpinner2, 1116, SPINNER_TIME}};

FootstepCreationSettings& Settings() {
    return GetFootstepCreationSettings();
}
int Gait() {
    return Settings().gait;
}
MultFprintParams& Row() {
    return *GetMultFprintParams(Gait());
}
FootstepTiming& FirstTiming() {
    return FootstepTimingOf(Gait());
}

// All that the dialog changes.
struct SavedSettings {
    SavedSettings() : settings(Settings()) {
        for (int gait = Walking; gait <= Jumping; ++gait) timings[gait - Walking] = FootstepTimingOf(gait);
    }
    void Restore() const {
        Settings() = settings;
        for (int gait = Walking; gait <= Jumping; ++gait) FootstepTimingOf(gait) = timings[gait - Walking];
    }

    FootstepCreationSettings settings;
    FootstepTiming timings[3];
};

struct DialogState {
    SavedSettings former;  // before the dialog was opened
    SavedSettings beforeDrag;
};
DialogState& State() {
    static DialogState state;
    return state;
}

float LegLength(KavMaster& master) {
    return std::max(ComputeLegLengths(*master.records.record), 0.001f);
}
float DoublePelvisWidth(const KavMaster& master) {
    return std::max(2 * master.records.record->pelvisDims[6], 0.001f);
}

// The lengths and times that follow from the others.
void WorkOut(KavMaster& master) {
    MultFprintParams& row = Row();
    row.actualStrideWidth = DoublePelvisWidth(master) * row.paramStrideWidth;
    row.actualStrideLength1 = LegLength(master) * row.paramStrideLength1;
    row.actualStrideLength2 = LegLength(master) * row.paramStrideLength2;
    if (!row.autoTiming) return;
    UpdateStartAutoTiming(*master.records.record, row);
    UpdateEndAutoTiming(*master.records.record, row);
}

// From one footstep's start to the next one's.
int CycleOf(int chosen, const FootstepTiming& timing) {
    if (Row().autoTiming) return chosen;
    return Gait() == Walking ? timing.ground - timing.air : timing.ground + timing.air;
}

float TotalDistance(const KavMaster& master) {
    const MultFprintParams& row = Row();
    const bool isEmpty = master.records.record->footsteps.count == 0;
    const bool inPairs = Gait() == Jumping && row.alternate;
    const int strides = inPairs ? (row.numFootsteps + 1) / 2 - isEmpty : row.numFootsteps - 2 * isEmpty;
    if (strides <= 0) return 0;
    const bool changes = row.interpTiming && strides > 1;  // evenly from the first stride to the last
    return float(strides) *
           (changes ? (row.actualStrideLength1 + row.actualStrideLength2) / 2 : row.actualStrideLength1);
}

void ShowSpeed(HWND dialog, int field, float length, int cycle) {
    char text[32] = "";
    if (cycle > 0) std::snprintf(text, sizeof text, "%.2f", length / (float(cycle) / float(GetTicksPerFrame())));
    ShowText(dialog, field, text);
}

void ShowValues(KavMaster& master, HWND dialog) {
    const MultFprintParams& row = Row();
    const FootstepTiming &first = FirstTiming(), &last = Settings().endTiming;
    const int cycle1 = CycleOf(row.cycle1, first), cycle2 = CycleOf(row.cycle2, last);
    const struct {
        int spinner;
        double value;
    } VALUES[] = {{CountSpinner, double(row.numFootsteps)},
                  {WidthSpinner, row.paramStrideWidth},
                  {ActualWidthSpinner, row.actualStrideWidth},
                  {StrideSpinner1, row.paramStrideLength1},
                  {LengthSpinner1, row.actualStrideLength1},
                  {HeightSpinner1, row.actualStrideHeight1},
                  {CycleSpinner1, double(cycle1)},
                  {GroundSpinner1, double(first.ground)},
                  {AirSpinner1, double(first.air)},
                  {StrideSpinner2, row.paramStrideLength2},
                  {LengthSpinner2, row.actualStrideLength2},
                  {HeightSpinner2, row.actualStrideHeight2},
                  {CycleSpinner2, double(cycle2)},
                  {GroundSpinner2, double(last.ground)},
                  {AirSpinner2, double(last.air)}};
    for (const auto& [spinner, value] : VALUES) ShowSpinner(dialog, spinner, value);
    ShowSpeed(dialog, Speed1, row.actualStrideLength1, cycle1);
    ShowSpeed(dialog, Speed2, row.actualStrideLength2, cycle2);
    ShowText(dialog, Distance, GetCOREInterface()->LengthText(TotalDistance(master)).c_str());
}

void EnableTimingControls(HWND dialog) {
    const bool isAutomatic = Row().autoTiming, changes = Row().interpTiming;
    const auto isEnabled = [&](int spinner) {
        switch (spinner) {
            case CycleSpinner1:
                return isAutomatic;
            case GroundSpinner1:
            case AirSpinner1:
                return !isAutomatic;
            case CycleSpinner2:
                return changes && isAutomatic;
            case GroundSpinner2:
            case AirSpinner2:
                return changes && !isAutomatic;
            case StrideSpinner2:
            case LengthSpinner2:
            case HeightSpinner2:
                return changes;
            default:
                return true;
        }
    };
    for (const Spinner& spinner : SPINNERS)
        for (int control : {spinner.id, spinner.edit}) EnableControl(dialog, control, isEnabled(spinner.id));
}

void Show(KavMaster& master, HWND dialog) {
    WorkOut(master);
    ShowValues(master, dialog);
    EnableTimingControls(dialog);
}

// New footsteps can follow the last one unless inactive footsteps lie before it.
bool MayAppend(const FootprintTrack& track) {
    int first = 0, last = 0;
    return track.count > 0 && (!track.GetInactiveRange(&first, &last) || last == track.count - 1);
}

void FillDialog(KavMaster& master, HWND dialog) {
    constexpr int GROUND_TEXTS[] = {83, 85, 87}, BOTH_FEET_DOWN = 84, IN_THE_AIR = 86;
    MultFprintParams& row = Row();
    const FootprintTrack& track = master.records.record->footsteps;
    if (!row.multiInsertInTime && track.count > 0) Settings().nextSide = 1 - track.sides[track.count - 1];
    const bool mayAppend = row.multiInsertInTime || MayAppend(track);
    if (!mayAppend) row.multiInsertInTime = 1;

    const bool isWalk = Gait() == Walking;
    for (int label : {GroundLabel1, GroundLabel2})
        ShowText(dialog, label, LoadResourceCStr(GROUND_TEXTS[Gait() - Walking]).Data());
    for (int label : {AirLabel1, AirLabel2})
        ShowText(dialog, label, LoadResourceCStr(isWalk ? BOTH_FEET_DOWN : IN_THE_AIR).Data());
    CheckRadioButton(dialog, RightFirst, LeftFirst, Settings().nextSide ? LeftFirst : RightFirst);
    CheckRadioButton(dialog, AtCurrentTime, AtEnd, row.multiInsertInTime ? AtCurrentTime : AtEnd);
    EnableControl(dialog, AtEnd, mayAppend);
    ShowCheck(dialog, AutoTimingCheck, row.autoTiming);
    ShowCheck(dialog, ChangeCheck, row.interpTiming);
    ShowCheck(dialog, AlternateCheck, row.alternate);
    EnableControl(dialog, AlternateCheck, !isWalk);
    Show(master, dialog);
}

void SetUpSpinners(HWND dialog) {
    constexpr double MOST = 1e30, MOST_FOOTSTEPS = 99999999;
    constexpr int LATEST_FRAME = 10000;
    const int frame = GetTicksPerFrame();
    for (const auto& [id, edit, kind] : SPINNERS) {
        ISpinnerControl* spinner = GetISpinner(GetDlgItem(dialog, id));
        if (!spinner) continue;
        const bool isCycle = id == CycleSpinner1 || id == CycleSpinner2;
        const bool isAir = id == AirSpinner1 || id == AirSpinner2;
        const int fewestFrames = isCycle ? 3 : !isAir ? 2 : Gait() == Jumping;
        if (kind == SPINNER_TIME) {
            spinner->SetRange(fewestFrames * frame, LATEST_FRAME * frame, 0);
            spinner->SetStep(10);
        } else if (kind == SPINNER_POSITIVE_INT) {
            spinner->SetRange(1, MOST_FOOTSTEPS, 0);
            spinner->SetStep(0.1f);
        } else {
            spinner->SetRange(-MOST, MOST, 0);
            spinner->SetStep(0.01f);
        }
        spinner->AttachEdit(GetDlgItem(dialog, edit), kind);
        ReleaseISpinner(spinner);
    }
}

void Open(KavMaster& master, HWND dialog) {
    constexpr int TITLE = 119, GAIT_NAMES = 48;
    SetDlgFont(dialog);
    const std::string title = std::string(LoadResourceCStr(TITLE).Data()) + " " +
                              LoadResourceCStr(GAIT_NAMES + Gait() - Walking).Data();
    SetWindowText(dialog, title.c_str());
    State() = {};
    SetUpSpinners(dialog);
    FillDialog(master, dialog);
}

void TakeValue(KavMaster& master, HWND dialog, int spinner) {
    MultFprintParams& row = Row();
    FootstepTiming &first = FirstTiming(), &last = Settings().endTiming;
    const float value = ReadSpinner(dialog, spinner);
    const int whole = ReadWholeSpinner(dialog, spinner);
    switch (spinner) {
        case CountSpinner:
            row.numFootsteps = whole;
            break;
        case WidthSpinner:
            row.paramStrideWidth = value;
            break;
        case ActualWidthSpinner:
            row.paramStrideWidth = value / DoublePelvisWidth(master);
            break;
        case StrideSpinner1:
            row.paramStrideLength1 = value;
            break;
        case LengthSpinner1:
            row.paramStrideLength1 = value / LegLength(master);
            break;
        case HeightSpinner1:
            row.actualStrideHeight1 = value;
            break;
        case CycleSpinner1:
            row.cycle1 = whole;
            break;
        case GroundSpinner1:
            first.ground = whole;
            break;
        case AirSpinner1:
            first.air = whole;
            break;
        case StrideSpinner2:
            row.paramStrideLength2 = value;
            break;
        case LengthSpinner2:
            row.paramStrideLength2 = value / LegLength(master);
            break;
        case HeightSpinner2:
            row.actualStrideHeight2 = value;
            break;
        case CycleSpinner2:
            row.cycle2 = whole;
            break;
        case GroundSpinner2:
            last.ground = whole;
            break;
        case AirSpinner2:
            last.air = whole;
            break;
        default:
            return;
    }
    Show(master, dialog);
}

void SetDefaults() {
    ResetFootstepTimings();
    for (int gait = Walking; gait <= Jumping; ++gait) GetMultFprintParams(gait)->init(gait);
}

void Command(KavMaster& master, HWND dialog, int id) {
    MultFprintParams& row = Row();
    const int isChecked = IsDlgButtonChecked(dialog, id) != 0;
    switch (id) {
        case OK:
            if (!ValidateMultipleFootprints(master, row)) return;
            master.AddMultipleFootprints(row);
            EndDialog(dialog, 1);
            return;
        case Cancel:
            State().former.Restore();
            EndDialog(dialog, 0);
            return;
        case Default:
            SetDefaults();
            return FillDialog(master, dialog);
        case AutoTimingCheck:
            row.autoTiming = isChecked;
            break;
        case ChangeCheck:
            row.interpTiming = isChecked;
            break;
        case AlternateCheck:
            row.alternate = isChecked;
            break;
        case RightFirst:
        case LeftFirst:
            Settings().nextSide = id == LeftFirst;
            return;
        case AtCurrentTime:
        case AtEnd:
            row.multiInsertInTime = id == AtCurrentTime;
            return;
        default:
            return;
    }
    Show(master, dialog);
}

}  // namespace

LRESULT MultipleFootstepsDlgProc(HWND dialog, unsigned message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) {
        SetPageMaster(dialog, lParam);
        Open(*GetPageMaster(dialog), dialog);
        return 1;
    }
    KavMaster* master = GetPageMaster(dialog);
    if (!master) return 0;
    switch (message) {
        case WM_COMMAND:
            Command(*master, dialog, LOWORD(wParam));
            return 1;
        case WM_CLOSE:
            Command(*master, dialog, Cancel);
            return 1;
        case SPINNER_BUTTON_DOWN:
            State().beforeDrag = {};
            return 1;
        case SPINNER_CHANGED:
            TakeValue(*master, dialog, LOWORD(wParam));
            return 1;
        case SPINNER_BUTTON_UP:
            if (!HIWORD(wParam)) State().beforeDrag.Restore();
            Show(*master, dialog);
            return 1;
        default:
            return 0;
    }
}

}  // namespace kavel
