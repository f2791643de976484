/*
 * Runs the panel that sits inside the file dialog when a motion is saved. Open fills it from
 * motionSaveOptions and gathers the rig's host objects and controllers into the shared table;
 * after that Command and the spinner messages write each choice straight back to
 * motionSaveOptions. The segment has two ways in: TakeSegment clamps a whole range to the motion,
 * while FollowSpinner moves one end and pushes the other. When the panel is destroyed, TakeChoices
 * cuts the table down to what shall be saved. SetMotionSaveRig has to come before the dialog
 * opens, since the functions here use the rig without a check.
 */
#include "kavel/files/motion_save_panel.h"

#include <algorithm>
#include <string>
#include <vector>

#include "kavel/figure/page_controls.h"
#include "kavel/files/file_dialogs.h"
#include "kavel/files/host_object_anims.h"
#include "kavel/files/motion_open_panel.h"
#include "kavel/files/motion_save_options.h"
#include "kavel/files/motion_saving.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/plugin/filled_text.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/ui/motion_page.h"
#include "platform/host/base/cstr.h"
#include "platform/host/panels/buttons.h"
#include "platform/host/panels/spinner.h"
#include "platform/host/scene/node.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

// Ids of the panel's controls, which have to match its dialog template. The ids of the four "all"
// and "selected" radio buttons are also the values kept in SaveHostObjectsChoice and
// SaveControllersChoice, so a new number for one changes what a kept choice means.
enum Control : int {
    OnlySegment = 1515,
    KeyPerFrame = 1383,
    StartSpinner = 1377,
    StartEdit = 1376,
    EndSpinner = 1378,
    EndEdit = 1379,
    RangeButtons = 1384,
    AnimationRange = 1381,
    ClipRange = 1382,
    WholeMotion = 2189,
    SaveObjects = 1522,
    AllObjects = 1387,
    SelectedObjects = 1388,
    SaveTracks = 1521,
    AllTracks = 1389,
    SelectedTracks = 1390,
    ObjectList = 1519,
    TrackList = 1520,
    ObjectCount = 1340,
    TrackCount = 1339,
    PickObjects = 1072,
    Save = 1618,
    Cancel = 1619,
    SaveNextNumber = 1620,
};

// Not owned. One pointer serves the whole process, so two such panels for different rigs can't be
// open at once.
KavMaster* rig = nullptr;

// The rig's own table and no copy: what TakeChoices removes here is gone for whoever reads the
// table next.
HostObjectAnims& Table() {
    return *rig->sources.hostObjects;
}

// The segment

void ShowSegment(HWND panel) {
    // The limits are asked for anew each time, because the spinners may not offer moments outside
    // the motion.
    const Interval motion = GetMotionRange(*rig);
    for (const auto& [id, value] : {std::pair(StartSpinner, motionSaveOptions.SegmentStart),
                                    {EndSpinner, motionSaveOptions.SegmentEnd}}) {
        ISpinnerControl* spinner = GetISpinner(GetDlgItem(panel, id));
        if (!spinner) continue;
        spinner->SetRange(motion.Start(), motion.End());
        spinner->ShowValue(value);
        ReleaseISpinner(spinner);
    }
}

// Every range that is set as a whole comes through here, so that options and spinners agree on a
// stretch inside the motion, even where the animation range is longer than it.
void TakeSegment(HWND panel, const Interval& range) {
    const Interval segment = ClampToMotion(*rig, range.Start(), range.End());
    motionSaveOptions.SegmentStart = segment.Start();
    motionSaveOptions.SegmentEnd = segment.End();
    ShowSegment(panel);
}

// The other end gives way.
void FollowSpinner(HWND panel, int id) {
    // With a segment from 10 to 20, a start moved to 25 takes the end along to 25, and an end
    // moved to 5 takes the start down to 5. So start <= end holds after each step.
    int &start = motionSaveOptions.SegmentStart, &end = motionSaveOptions.SegmentEnd;
    if (id == StartSpinner) {
        start = int(ReadSpinner(panel, id));
        end = std::max(start, end);
        ShowSpinner(panel, EndSpinner, end);
    } else {
        end = int(ReadSpinner(panel, id));
        start = std::min(start, end);
        ShowSpinner(panel, StartSpinner, start);
    }
}

void UpdateSegmentControls(HWND panel) {
    // The filter index of the dialog counts from 1: this is the first file type in its list.
    const bool isMotion = GetFileDialogs().FileDialogRecord.nFilterIndex == 1;
    const bool on = isMotion && motionSaveOptions.SaveSegment;
    Interval clip;
    // The flow is only asked while the rig is in motion flow mode. The range itself is not used
    // here, just whether there is one.
    const bool hasClip = rig->modes.motionFlowMode && rig->sources.moflow->GetTransitionScriptRange(clip);
    EnableToolbarButton(panel, RangeButtons, ClipRange, on && hasClip);
    for (int button : {AnimationRange, WholeMotion}) EnableToolbarButton(panel, RangeButtons, button, on);
    for (int control : {StartSpinner, EndSpinner, StartEdit, EndEdit, KeyPerFrame})
        EnableControl(panel, control, on);
    // Depends on the file type alone. If it followed the option as well, it would go grey once
    // unchecked and could not be checked again.
    EnableControl(panel, OnlySegment, isMotion);
}

// What travels along

void Fill(HWND panel, int list, int status, const std::vector<std::string>& lines, int unitText) {
    // Row numbers serve as table indices in Selection and KeepChosen. The list box must therefore
    // not sort, and each table entry needs its row, in the table's order.
    constexpr int NONE = 40302;
    const HWND window = GetDlgItem(panel, list);
    // Emptied first, as the list is filled a second time after objects were picked.
    SendMessage(window, LB_RESETCONTENT, 0, 0);
    for (const std::string& line : lines)
        SendMessage(window, LB_ADDSTRING, 0, reinterpret_cast<LPARAM>(line.c_str()));
    const std::string count =
        lines.empty() ? GetText(NONE) : std::to_string(lines.size()) + " " + GetText(unitText);
    SetDlgItemText(panel, status, count.c_str());
}

// Pads the name with blanks so that the kinds stand below each other, which takes a font of fixed
// width. "Box" with a width of 18 gets 15 blanks and the separating one, so the kind starts after
// 19 characters. Longer names aren't cut; they push their kind to the right.
std::string InColumns(std::string name, size_t width, const std::string& kind) {
    name.resize(std::max(name.size(), width), ' ');
    return name + " " + kind;
}

void FillHostObjectList(HWND panel) {
    const auto kindText = [](HostObjectRecord::Kind kind) {
        switch (kind) {
            case HostObjectRecord::RightArmIKObject:
            case HostObjectRecord::LeftArmIKObject:
            case HostObjectRecord::RightLegIKObject:
            case HostObjectRecord::LeftLegIKObject:
                return GetText(40355);
            case HostObjectRecord::LinkedToRig:
                return GetText(40357);
            case HostObjectRecord::HeadTarget:
                return GetText(40356);
            case HostObjectRecord::RigParent:
                return GetText(40467);
            default:
                return std::string();
        }
    };
    // An object without a node still gets a row, with an empty name, or the rows after it would no
    // longer match the table.
    std::vector<std::string> lines;
    for (const auto& object : Table().objects)
        lines.push_back(InColumns(object.node ? object.node->Name() : "", 18, kindText(object.record.kind)));
    Fill(panel, ObjectList, ObjectCount, lines, 40358);
}

void FillControllerList(HWND panel) {
    std::vector<std::string> lines;
    for (const SubAnimRecord& track : Table().subAnims) {
        const INode* node = rig->GetNode(track.part, track.link);
        // The channel is compared as a whole number and not bit by bit: a 3 would get the last
        // text, like any other value that isn't listed.
        const int channel = track.channel == 1   ? 40320
                            : track.channel == 2 ? 40318
                            : track.channel == 4 ? 40317
                                                 : 40316;
        lines.push_back(InColumns(node ? node->Name() : "", 20, GetText(channel)));
    }
    Fill(panel, TrackList, TrackCount, lines, 40321);
}

// LB_GETSEL gives a positive number for a selected row, 0 for an unselected one and -1 for a row
// that doesn't exist. The last counts as unselected too.
std::vector<bool> Selection(HWND panel, int list, size_t count) {
    std::vector<bool> selected(count);
    for (size_t i = 0; i < count; ++i)
        selected[i] = SendMessage(GetDlgItem(panel, list), LB_GETSEL, WPARAM(i), 0) > 0;
    return selected;
}

// What was selected stays so, and the new ones are.
void AddHostObjects(HWND panel) {
    // Read before the list is refilled, which loses the selection. With three rows, the second
    // selected, and two objects picked, the flags become 0 1 0 1 1. This holds as long as picked
    // objects are added at the end of the table.
    std::vector<bool> selected = Selection(panel, ObjectList, Table().objects.size());
    Table().PickHostObjects();
    selected.resize(Table().objects.size(), true);
    FillHostObjectList(panel);
    for (size_t i = 0; i < selected.size(); ++i)
        if (selected[i]) SendMessage(GetDlgItem(panel, ObjectList), LB_SETSEL, 1, LPARAM(i));
}

// Leaves nothing, everything or the selected entries, in their old order. The flags need to be at
// least as many as the entries: with 1 0 1, the first and third of three stay.
template <typename Entry>
void KeepChosen(std::vector<Entry>& entries, bool saves, bool onlySelected,
                const std::vector<bool>& selected) {
    if (!saves || IsLayerFileOperation()) return entries.clear();
    if (!onlySelected) return;
    std::vector<Entry> kept;
    for (size_t i = 0; i < entries.size(); ++i)
        if (selected[i]) kept.push_back(entries[i]);
    entries = kept;
}

// Good for one run per filled list. It shortens the tables but not the lists, so in a second run
// the rows would stand for other entries.
void TakeChoices(HWND panel) {
    const MotionSaveOptions& options = motionSaveOptions;
    KeepChosen(Table().objects, options.SaveHostObjects, options.SaveHostObjectsChoice == SelectedObjects,
               Selection(panel, ObjectList, Table().objects.size()));
    KeepChosen(Table().subAnims, options.SaveControllers, options.SaveControllersChoice == SelectedTracks,
               Selection(panel, TrackList, Table().subAnims.size()));
}

// The panel

void AddRangeButtons(HWND panel) {
    constexpr int IMAGES = 312, MASKS = 313;
    // Loaded for the first panel and kept for all later ones.
    static const HIMAGELIST images = LoadButtonImages(16, 15, 6, IMAGES, MASKS);
    constexpr PageButton BUTTONS[] = {{AnimationRange, BUTTON_PUSH, 0, 316},
                                      {ClipRange, BUTTON_PUSH, 2, 317},
                                      {WholeMotion, BUTTON_PUSH, 4, 423}};
    FillPageToolbar(GetDlgItem(panel, RangeButtons), images, BUTTONS);
}

void AddPickButton(HWND panel) {
    constexpr int IMAGES = 207, MASKS = 208, IMAGE_SIZE = 12;
    static const HIMAGELIST images = LoadButtonImages(IMAGE_SIZE, IMAGE_SIZE, 2, IMAGES, MASKS);
    ICustToolbar* toolbar = GetICustToolbar(GetDlgItem(panel, PickObjects));
    if (!toolbar) return;
    toolbar->SetImageList(images);
    toolbar->AddButton(BUTTON_CHECK, PickObjects, 0, 0, 1, 1, IMAGE_SIZE, IMAGE_SIZE, 18, 17);
    ReleaseICustToolbar(toolbar);
}

void Open(HWND panel) {
    const MotionSaveOptions& options = motionSaveOptions;
    AddRangeButtons(panel);
    AddPickButton(panel);
    for (const auto& [id, edit] : {std::pair(StartSpinner, StartEdit), {EndSpinner, EndEdit}}) {
        if (ISpinnerControl* spinner = GetISpinner(GetDlgItem(panel, id))) {
            spinner->SetStep(10);
            spinner->AttachEdit(GetDlgItem(panel, edit), SPINNER_TIME);
            ReleaseISpinner(spinner);
        }
    }
    // The options may remember a stretch from an earlier save that reaches beyond this motion. The
    // spinners have their edit fields by now and show the clamped values.
    TakeSegment(panel, Interval(options.SegmentStart, options.SegmentEnd));
    CheckDlgButton(panel, OnlySegment, options.SaveSegment);
    CheckDlgButton(panel, KeyPerFrame, options.SegmentOption);
    UpdateSegmentControls(panel);
    AddExpandButton(panel);

    const bool isLayer = IsLayerFileOperation();
    // For a layer file the boxes are only shown unchecked. The options keep their values, and the
    // next save of a whole motion finds them again.
    CheckDlgButton(panel, SaveObjects, !isLayer && options.SaveHostObjects);
    CheckDlgButton(panel, SaveTracks, !isLayer && options.SaveControllers);
    CheckRadioButton(panel, AllObjects, SelectedObjects, options.SaveHostObjectsChoice);
    CheckRadioButton(panel, AllTracks, SelectedTracks, options.SaveControllersChoice);
    for (int control :
         {SaveObjects, SaveTracks, AllObjects, SelectedObjects, AllTracks, SelectedTracks, PickObjects})
        EnableControl(panel, control, !isLayer);
    // Also for layer files, so that nothing from an earlier save remains in the tables.
    Table().ClearTables();
    if (!isLayer) {
        Table().GatherHostObjects();
        Table().CollectSubAnimRecords();
    }
    FillHostObjectList(panel);
    FillControllerList(panel);

    // The panel has buttons of its own.
    for (int button : {IDOK, IDCANCEL}) ShowWindow(GetDlgItem(GetParent(panel), button), SW_HIDE);
    // Only the panel's own save buttons set this again. A save that is confirmed in another way
    // counts as a plain one.
    motionSaveOptions.SaveWithNextNumber = 0;
}

// Returns true when the id was dealt with; other ids go on to the file history in
// MotionSaveHookProc.
bool Command(HWND panel, int id) {
    MotionSaveOptions& options = motionSaveOptions;
    const auto isChecked = [panel, id] { return int(IsDlgButtonChecked(panel, id)); };
    switch (id) {
        case Save:
        case SaveNextNumber:
            // Has to be set first: SendMessage returns only after the dialog has worked on its
            // IDOK, which may already look at the option.
            options.SaveWithNextNumber = id == SaveNextNumber;
            SendMessage(GetParent(panel), WM_COMMAND, IDOK, 0);
            return true;
        case Cancel:
            SendMessage(GetParent(panel), WM_COMMAND, IDCANCEL, 0);
            return true;
        case AnimationRange:
            TakeSegment(panel, GetCOREInterface()->GetAnimRange());
            return true;
        case ClipRange: {
            Interval clip;
            // Without a clip range the segment stays as it is.
            if (rig->sources.moflow->GetTransitionScriptRange(clip)) TakeSegment(panel, clip);
            return true;
        }
        case WholeMotion:
            TakeSegment(panel, GetMotionRange(*rig));
            return true;
        case OnlySegment:
            options.SaveSegment = isChecked();
            UpdateSegmentControls(panel);
            return true;
        case KeyPerFrame:
            options.SegmentOption = isChecked();
            return true;
        case SaveObjects:
            options.SaveHostObjects = isChecked();
            return true;
        case SaveTracks:
            options.SaveControllers = isChecked();
            return true;
        case AllObjects:
        case SelectedObjects:
            // The id itself is kept; Open hands it back to CheckRadioButton.
            options.SaveHostObjectsChoice = id;
            return true;
        case AllTracks:
        case SelectedTracks:
            options.SaveControllersChoice = id;
            return true;
        case PickObjects:
            AddHostObjects(panel);
            // It is a check button, which stays pressed after the click until it is released here.
            ShowToolbarCheck(panel, PickObjects, PickObjects, false);
            return true;
    }
    return false;
}

}  // namespace

void SetMotionSaveRig(KavMaster& master) {
    rig = &master;
}

// A return of 1 ends the handling of a message. Those that leave the switch by break, such as
// WM_INITDIALOG, also reach FollowFileHistory.
LRESULT MotionSaveHookProc(HWND panel, unsigned message, WPARAM wParam, LPARAM lParam) {
    if (FollowExpandButton(panel, message, wParam, AllObjects)) return 1;
    switch (message) {
        case WM_INITDIALOG:
            Open(panel);
            break;
        case WM_NOTIFY:
            if (reinterpret_cast<const NMHDR*>(lParam)->code == CDN_SELCHANGE) UpdateSegmentControls(panel);
            break;
        case WM_COMMAND:
            if (Command(panel, LOWORD(wParam))) return 1;
            break;
        case SPINNER_CHANGED:
            FollowSpinner(panel, LOWORD(wParam));
            return 1;
        case SPINNER_BUTTON_UP:
            // While a spinner moves, FollowSpinner only keeps the ends in order. The clamping to
            // the motion waits until the button is let go.
            TakeSegment(panel, Interval(motionSaveOptions.SegmentStart, motionSaveOptions.SegmentEnd));
            return 1;
        case WM_CLOSE:
            DestroyWindow(panel);
            return 1;
        case WM_DESTROY:
            // A window gets WM_DESTROY while its child windows still exist, so the selections can
            // be read here for the last time. This happens after a cancel as well as after a save.
            TakeChoices(panel);
            return 1;
    }
    return FollowFileHistory(panel, message, wParam, lParam);
}

}  // namespace kavel
