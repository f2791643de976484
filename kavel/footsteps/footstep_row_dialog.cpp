// The dialog for a row of footsteps. It edits the settings themselves, so that the next one starts from them;
// Cancel puts them back.
#include <algorithm>
#include <cstdio>
#include <string>

#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/footsteps/creation_pages.h"
#include "kavel/footsteps/creation_settings.h"
#include "kavel/footsteps/footstep_rows.h"
#include "kavel/footsteps/resources.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/ui/motion_page.h"
#include "kavel/ui/page_controls.h"
#include "kavel/ui/spinner_edit.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/panels/look.h"
#include "platform/host/panels/spinner.h"
#include "platform/windows/controls.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

// 1 and 2 are also the Windows ids IDOK and IDCANCEL, so the Escape key arrives as Cancel.
enum Control : int {
    OK = 1,
    Cancel = 2,
    Default = 3,
};

struct Spinner {
    int id, edit, kind;
};
// A spinner gets its range and its enabled state by being listed here; its value also needs a line
// in ShowValues and a case in TakeValue. Names ending in 1 stand for the row's first stride, those
// in 2 for its last.
constexpr Spinner SPINNERS[] = {
    {create_footsteps_dialog::CountSpinner, create_footsteps_dialog::CountEdit, SPINNER_POSITIVE_INT},
    {create_footsteps_dialog::WidthSpinner, create_footsteps_dialog::WidthEdit, SPINNER_FLOAT},
    {create_footsteps_dialog::ActualWidthSpinner, create_footsteps_dialog::ActualWidthEdit, SPINNER_LENGTH},
    {create_footsteps_dialog::StrideSpinner1, create_footsteps_dialog::StrideEdit1, SPINNER_FLOAT},
    {create_footsteps_dialog::LengthSpinner1, create_footsteps_dialog::LengthEdit1, SPINNER_LENGTH},
    {create_footsteps_dialog::HeightSpinner1, create_footsteps_dialog::HeightEdit1, SPINNER_LENGTH},
    {create_footsteps_dialog::CycleSpinner1, create_footsteps_dialog::CycleEdit1, SPINNER_TIME},
    {create_footsteps_dialog::GroundSpinner1, create_footsteps_dialog::GroundEdit1, SPINNER_TIME},
    {create_footsteps_dialog::AirSpinner1, create_footsteps_dialog::AirEdit1, SPINNER_TIME},
    {create_footsteps_dialog::StrideSpinner2, create_footsteps_dialog::StrideEdit2, SPINNER_FLOAT},
    {create_footsteps_dialog::LengthSpinner2, create_footsteps_dialog::LengthEdit2, SPINNER_LENGTH},
    {create_footsteps_dialog::HeightSpinner2, create_footsteps_dialog::HeightEdit2, SPINNER_LENGTH},
    {create_footsteps_dialog::CycleSpinner2, create_footsteps_dialog::CycleEdit2, SPINNER_TIME},
    {create_footsteps_dialog::GroundSpinner2, create_footsteps_dialog::GroundEdit2, SPINNER_TIME},
    {create_footsteps_dialog::AirSpinner2, create_footsteps_dialog::AirEdit2, SPINNER_TIME}};

FootstepCreationSettings& Settings() {
    return GetFootstepCreationSettings();
}
int Gait() {
    return Settings().gait;
}
MultFprintParams& Row() {
    return *GetMultFprintParams(Gait());
}
// The first stride's times are the gait's own, kept outside the row; the last stride's are in
// Settings().endTiming.
FootstepTiming& FirstTiming() {
    return FootstepTimingOf(Gait());
}

// All that the dialog changes.
struct SavedSettings {
    // Construction takes the snapshot, so assigning {} to a SavedSettings records the present
    // values rather than clearing it.
    SavedSettings() : settings(Settings()) {
        for (int gait = Walking; gait <= Jumping; ++gait) timings[gait - Walking] = FootstepTimingOf(gait);
    }
    void Restore() const {
        Settings() = settings;
        for (int gait = Walking; gait <= Jumping; ++gait) FootstepTimingOf(gait) = timings[gait - Walking];
    }

    FootstepCreationSettings settings;
    // One for each gait from Walking to Jumping, indexed by gait - Walking; the loops above need
    // the three values to be consecutive.
    FootstepTiming timings[3];
};

// Two snapshots, because undoing a drag must keep the edits made before it, while Cancel drops
// those as well.
struct DialogState {
    SavedSettings former;  // before the dialog was opened
    SavedSettings beforeDrag;
};
DialogState& State() {
    // Filled on the first call only, so Open assigns it anew; without that, Cancel in a later
    // dialog would bring back the values from the first opening.
    static DialogState state;
    return state;
}

// The lower bound keeps TakeValue from dividing by zero when a typed length is turned into a
// multiple of the leg length.
float LegLength(KavMaster& master) {
    return std::max(ComputeLegLengths(*master.records.record), 0.001f);
}
float DoublePelvisWidth(const KavMaster& master) {
    return std::max(2 * master.records.record->pelvisDims[CentreToHip], 0.001f);
}

// The lengths and times that follow from the others.
void WorkOut(KavMaster& master) {
    // The param values are what is stored, and the actual ones are derived: where twice the hip
    // distance is 20, a paramStrideWidth of 1.5 gives 30. Stride heights are left alone, as they
    // are entered directly.
    MultFprintParams& row = Row();
    row.actualStrideWidth = DoublePelvisWidth(master) * row.paramStrideWidth;
    row.actualStrideLength1 = LegLength(master) * row.paramStrideLength1;
    row.actualStrideLength2 = LegLength(master) * row.paramStrideLength2;
    if (!row.autoTiming) return;
    // These read the actual stride lengths, so they follow the lines above. They overwrite the
    // ground and air times, which is why a row with hand-set times returns earlier.
    UpdateStartAutoTiming(*master.records.record, row);
    UpdateEndAutoTiming(*master.records.record, row);
}

// From one footstep's start to the next one's.
int CycleOf(int chosen, const FootstepTiming& timing) {
    if (Row().autoTiming) return chosen;
    // When walking, air holds the time both feet are down, so it is taken off: 20 frames of ground
    // and 5 of air make a cycle of 15. In the other gaits it is time off the ground and is added,
    // which makes 25.
    return Gait() == Walking ? timing.ground - timing.air : timing.ground + timing.air;
}

float TotalDistance(const KavMaster& master) {
    const MultFprintParams& row = Row();
    const bool isEmpty = master.records.record->footsteps.count == 0;
    const bool inPairs = Gait() == Jumping && row.alternate;
    // On an empty track the first two footsteps stand beside the rig and cover no distance, so 6
    // walking footsteps make 4 strides. A jumping pair shares one stride: 5 footsteps make 3, or 2
    // on an empty track. RowPlacer::Place counts the same way.
    const int strides = inPairs ? (row.numFootsteps + 1) / 2 - isEmpty : row.numFootsteps - 2 * isEmpty;
    if (strides <= 0) return 0;
    const bool changes = row.interpTiming && strides > 1;  // evenly from the first stride to the last
    // The lengths run evenly, so their sum is the mean times the number: 4 strides from 50 to 70
    // cover 240.
    return float(strides) *
           (changes ? (row.actualStrideLength1 + row.actualStrideLength2) / 2 : row.actualStrideLength1);
}

// Speed is length per frame: a stride of 60 over a cycle of 15 frames shows 4.00. A cycle of zero
// or less, as when walking with air no shorter than ground, leaves the field blank.
void ShowSpeed(HWND dialog, int field, float length, int cycle) {
    char text[32] = "";
    if (cycle > 0)
        std::snprintf(text, sizeof text, "%.2f", length / (float(cycle) / float(GetTicksPerFrame())));
    ShowText(dialog, field, text);
}

void ShowValues(KavMaster& master, HWND dialog) {
    const MultFprintParams& row = Row();
    const FootstepTiming &first = FirstTiming(), &last = Settings().endTiming;
    const int cycle1 = CycleOf(row.cycle1, first), cycle2 = CycleOf(row.cycle2, last);
    const struct {
        int spinner;
        double value;
    } VALUES[] = {{create_footsteps_dialog::CountSpinner, double(row.numFootsteps)},
                  {create_footsteps_dialog::WidthSpinner, row.paramStrideWidth},
                  {create_footsteps_dialog::ActualWidthSpinner, row.actualStrideWidth},
                  {create_footsteps_dialog::StrideSpinner1, row.paramStrideLength1},
                  {create_footsteps_dialog::LengthSpinner1, row.actualStrideLength1},
                  {create_footsteps_dialog::HeightSpinner1, row.actualStrideHeight1},
                  {create_footsteps_dialog::CycleSpinner1, double(cycle1)},
                  {create_footsteps_dialog::GroundSpinner1, double(first.ground)},
                  {create_footsteps_dialog::AirSpinner1, double(first.air)},
                  {create_footsteps_dialog::StrideSpinner2, row.paramStrideLength2},
                  {create_footsteps_dialog::LengthSpinner2, row.actualStrideLength2},
                  {create_footsteps_dialog::HeightSpinner2, row.actualStrideHeight2},
                  {create_footsteps_dialog::CycleSpinner2, double(cycle2)},
                  {create_footsteps_dialog::GroundSpinner2, double(last.ground)},
                  {create_footsteps_dialog::AirSpinner2, double(last.air)}};
    for (const auto& [spinner, value] : VALUES) ShowSpinner(dialog, spinner, value);
    ShowSpeed(dialog, create_footsteps_dialog::Speed1, row.actualStrideLength1, cycle1);
    ShowSpeed(dialog, create_footsteps_dialog::Speed2, row.actualStrideLength2, cycle2);
    ShowText(dialog, create_footsteps_dialog::Distance,
             GetCOREInterface()->LengthText(TotalDistance(master)).c_str());
}

void EnableTimingControls(HWND dialog) {
    // Automatic timing takes the cycle and works out ground and air; by hand it is the other way
    // round. So one of the two sets is enabled, and for the last stride only if the values change
    // along the row.
    const bool isAutomatic = Row().autoTiming, changes = Row().interpTiming;
    const auto isEnabled = [&](int spinner) {
        switch (spinner) {
            case create_footsteps_dialog::CycleSpinner1: return isAutomatic;
            case create_footsteps_dialog::GroundSpinner1:
            case create_footsteps_dialog::AirSpinner1: return !isAutomatic;
            case create_footsteps_dialog::CycleSpinner2: return changes && isAutomatic;
            case create_footsteps_dialog::GroundSpinner2:
            case create_footsteps_dialog::AirSpinner2: return changes && !isAutomatic;
            case create_footsteps_dialog::StrideSpinner2:
            case create_footsteps_dialog::LengthSpinner2:
            case create_footsteps_dialog::HeightSpinner2: return changes;
            default: return true;
        }
    };
    for (const Spinner& spinner : SPINNERS) EnableControl(dialog, spinner.id, isEnabled(spinner.id));
}

void Show(KavMaster& master, HWND dialog) {
    // Has to come first, since the values shown include the ones derived here.
    WorkOut(master);
    ShowValues(master, dialog);
    EnableTimingControls(dialog);
}

// New footsteps can follow the last one unless inactive footsteps lie before it.
bool MayAppend(const FootprintTrack& track) {
    // With 6 footsteps, inactive ones at 4 to 5 allow appending and ones at 2 to 3 do not. An
    // empty track gives false as well, which leaves the current time as the only choice.
    int first = 0, last = 0;
    return track.count > 0 && (!track.GetInactiveRange(&first, &last) || last == track.count - 1);
}

void FillDialog(KavMaster& master, HWND dialog) {
    constexpr int GROUND_TEXTS[] = {text::WalkFootstepLabel, text::RunFootstepLabel, text::BothFeetLabel};
    MultFprintParams& row = Row();
    const FootprintTrack& track = master.records.record->footsteps;
    // Runs before nextSide is read for the radio buttons below. A row to be inserted at the
    // current time keeps the side as it was set.
    if (!row.multiInsertInTime && track.count > 0) ContinueWithOtherFoot(track);
    const bool mayAppend = row.multiInsertInTime || MayAppend(track);
    // Written into the row, not just shown, so that OK uses the choice that the radio buttons
    // display.
    if (!mayAppend) row.multiInsertInTime = 1;

    const bool isWalk = Gait() == Walking;
    for (int label : {create_footsteps_dialog::GroundLabel1, create_footsteps_dialog::GroundLabel2})
        ShowText(dialog, label, LoadResourceCStr(GROUND_TEXTS[Gait() - Walking]).Data());
    for (int label : {create_footsteps_dialog::AirLabel1, create_footsteps_dialog::AirLabel2})
        ShowText(dialog, label, LoadResourceCStr(isWalk ? text::BothDownLabel : text::InTheAirLabel).Data());
    // CheckRadioButton clears the ids from its first to its last argument, so the ids of a group
    // must lie next to each other. A nextSide other than 0 means left.
    CheckRadioButton(
        dialog, create_footsteps_dialog::RightFirst, create_footsteps_dialog::LeftFirst,
        Settings().nextSide ? create_footsteps_dialog::LeftFirst : create_footsteps_dialog::RightFirst);
    CheckRadioButton(
        dialog, create_footsteps_dialog::AtCurrentTime, create_footsteps_dialog::AtEnd,
        row.multiInsertInTime ? create_footsteps_dialog::AtCurrentTime : create_footsteps_dialog::AtEnd);
    EnableControl(dialog, create_footsteps_dialog::AtEnd, mayAppend);
    ShowCheck(dialog, create_footsteps_dialog::TimesFromCycle, row.autoTiming);
    ShowCheck(dialog, create_footsteps_dialog::ChangeAlongRow, row.interpTiming);
    ShowCheck(dialog, create_footsteps_dialog::AlternateFeet, row.alternate);
    // Walking changes feet whatever this box says; RowPlacer sees to it.
    EnableControl(dialog, create_footsteps_dialog::AlternateFeet, !isWalk);
    Show(master, dialog);
}

void SetUpSpinners(HWND dialog) {
    constexpr double MOST = 1e30, MOST_FOOTSTEPS = 99999999;
    constexpr int LATEST_FRAME = 10000;
    const int frame = GetTicksPerFrame();
    for (const auto& [id, edit, kind] : SPINNERS) {
        const bool isCycle =
            id == create_footsteps_dialog::CycleSpinner1 || id == create_footsteps_dialog::CycleSpinner2;
        const bool isAir =
            id == create_footsteps_dialog::AirSpinner1 || id == create_footsteps_dialog::AirSpinner2;
        // A cycle takes at least 3 frames and ground contact 2. Air may be 0, except in jumping,
        // where the comparison yields 1.
        const int fewestFrames = isCycle ? 3 : !isAir ? 2 : Gait() == Jumping;
        if (kind == SPINNER_TIME) {
            // Time spinners work in ticks, hence the factor: at 160 ticks per frame a cycle starts
            // from 480.
            SetUpSpinner(dialog, id, edit, fewestFrames * frame, LATEST_FRAME * frame, 10, kind);
        } else if (kind == SPINNER_POSITIVE_INT) {
            SetUpSpinner(dialog, id, edit, 1, MOST_FOOTSTEPS, 0.1f, kind);
        } else {
            SetUpSpinner(dialog, id, edit, -MOST, MOST, 0.01f, kind);
        }
    }
}

void Open(KavMaster& master, HWND dialog) {
    SetDlgFont(dialog);
    // The three gait names must be consecutive resource texts in the order of the gaits.
    const std::string title = std::string(LoadResourceCStr(text::CreateFootstepsTitle).Data()) + " " +
                              LoadResourceCStr(text::Walk + Gait() - Walking).Data();
    SetWindowText(dialog, title.c_str());
    // Both snapshots are taken before FillDialog, which may already change settings, so that
    // Cancel goes back to the state before the dialog.
    State() = {};
    SetUpSpinners(dialog);
    FillDialog(master, dialog);
}

// An actual width or length is stored as a multiple of the body's measure, and Show derives the
// actual one again: 60 typed at a leg length of 80 is kept as 0.75. Either spinner of such a pair
// therefore moves the other.
void TakeValue(KavMaster& master, HWND dialog, int spinner) {
    MultFprintParams& row = Row();
    FootstepTiming &first = FirstTiming(), &last = Settings().endTiming;
    const float value = ReadSpinner(dialog, spinner);
    const int whole = ReadWholeSpinner(dialog, spinner);
    switch (spinner) {
        case create_footsteps_dialog::CountSpinner: row.numFootsteps = whole; break;
        case create_footsteps_dialog::WidthSpinner: row.paramStrideWidth = value; break;
        case create_footsteps_dialog::ActualWidthSpinner:
            row.paramStrideWidth = value / DoublePelvisWidth(master);
            break;
        case create_footsteps_dialog::StrideSpinner1: row.paramStrideLength1 = value; break;
        case create_footsteps_dialog::LengthSpinner1:
            row.paramStrideLength1 = value / LegLength(master);
            break;
        case create_footsteps_dialog::HeightSpinner1: row.actualStrideHeight1 = value; break;
        case create_footsteps_dialog::CycleSpinner1: row.cycle1 = whole; break;
        case create_footsteps_dialog::GroundSpinner1: first.ground = whole; break;
        case create_footsteps_dialog::AirSpinner1: first.air = whole; break;
        case create_footsteps_dialog::StrideSpinner2: row.paramStrideLength2 = value; break;
        case create_footsteps_dialog::LengthSpinner2:
            row.paramStrideLength2 = value / LegLength(master);
            break;
        case create_footsteps_dialog::HeightSpinner2: row.actualStrideHeight2 = value; break;
        case create_footsteps_dialog::CycleSpinner2: row.cycle2 = whole; break;
        case create_footsteps_dialog::GroundSpinner2: last.ground = whole; break;
        case create_footsteps_dialog::AirSpinner2: last.air = whole; break;
        default: return;
    }
    Show(master, dialog);
}

void SetDefaults() {
    ResetFootstepTimings();
    // The row settings of all three gaits are reset, not just those of the present one.
    for (int gait = Walking; gait <= Jumping; ++gait) GetMultFprintParams(gait)->init(gait);
}

void Command(KavMaster& master, HWND dialog, int id) {
    MultFprintParams& row = Row();
    const int isChecked = IsDlgButtonChecked(dialog, id) != 0;
    switch (id) {
        case OK:
            // The reason has been shown by then, and the dialog stays open for a correction.
            if (!ValidateMultipleFootprints(master, row)) return;
            master.AddMultipleFootprints(row);
            EndDialog(dialog, 1);
            return;
        case Cancel:
            State().former.Restore();
            EndDialog(dialog, 0);
            return;
        case Default: SetDefaults(); return FillDialog(master, dialog);
        case create_footsteps_dialog::TimesFromCycle: row.autoTiming = isChecked; break;
        case create_footsteps_dialog::ChangeAlongRow: row.interpTiming = isChecked; break;
        case create_footsteps_dialog::AlternateFeet: row.alternate = isChecked; break;
        case create_footsteps_dialog::RightFirst:
        case create_footsteps_dialog::LeftFirst:
            // Side and place affect none of the values shown, so there is nothing to work out
            // again.
            Settings().nextSide = id == create_footsteps_dialog::LeftFirst;
            return;
        case create_footsteps_dialog::AtCurrentTime:
        case create_footsteps_dialog::AtEnd:
            row.multiInsertInTime = id == create_footsteps_dialog::AtCurrentTime;
            return;
        default: return;
    }
    // The check boxes change derived values or enabled spinners; switching TimesFromCycle on
    // replaces hand-set times by computed ones.
    Show(master, dialog);
}

}  // namespace

LRESULT MultipleFootstepsDlgProc(HWND dialog, unsigned message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) {
        SetWindowMaster(dialog, lParam);
        Open(*GetWindowMaster(dialog), dialog);
        return 1;
    }
    KavMaster* master = GetWindowMaster(dialog);
    // Windows sends some messages, such as WM_SETFONT, before WM_INITDIALOG, when no rig is stored
    // yet.
    if (!master) return 0;
    switch (message) {
        case WM_COMMAND: Command(*master, dialog, LOWORD(wParam)); return 1;
        case WM_CLOSE: Command(*master, dialog, Cancel); return 1;
        default:
            if (!IsSpinnerMessage(message)) return 0;
            // These callbacks use beforeDrag and leave former alone, so Cancel still reaches back
            // to the opening of the dialog after any number of drags.
            EditBySpinner(message, wParam,
                          {.save = [] { State().beforeDrag = {}; },
                           .change = [&] { TakeValue(*master, dialog, LOWORD(wParam)); },
                           .restore = [] { State().beforeDrag.Restore(); },
                           .show = [&] { Show(*master, dialog); }});
            return 1;
    }
}

}  // namespace kavel
