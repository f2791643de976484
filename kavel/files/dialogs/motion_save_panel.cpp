/*
 * Runs the panel of the save dialog, where the user sets the stretch of motion to write and the
 * host objects and extra tracks that go with it. SetMotionSaveRig must name the rig first; Open
 * then fits the shared options to it and gathers its objects and tracks anew. Clicks and spinners
 * write straight into motionSaveOptions, which the caller reads after the dialog. On closing,
 * TakeChoices cuts the rig's table down to what was chosen. The lists and the table run in step,
 * line for entry, and the selection relies on that.
 */
#include "kavel/files/dialogs/motion_save_panel.h"

#include <algorithm>
#include <string>
#include <vector>

#include "kavel/files/dialogs/file_dialogs.h"
#include "kavel/files/dialogs/motion_open_panel.h"
#include "kavel/files/host_objects/host_object_anims.h"
#include "kavel/files/motions/motion_save_options.h"
#include "kavel/files/motions/motion_saving.h"
#include "kavel/files/resources.h"
#include "kavel/keytools/resources.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/plugin/filled_text.h"
#include "kavel/plugin/master/master.h"
#include "kavel/ui/held_control.h"
#include "kavel/ui/motion_page.h"
#include "kavel/ui/page_controls.h"
#include "kavel/ui/spinner_edit.h"
#include "platform/host/base/cstr.h"
#include "platform/host/panels/buttons.h"
#include "platform/host/panels/spinner.h"
#include "platform/host/scene/node.h"
#include "platform/windows/dialog.h"
#include "platform/windows/drawing.h"

namespace kavel {
namespace {

KavMaster* rig = nullptr;
// Kept outside the procedure because a drag spreads over several messages: the segment is stored
// at its start and needed again if it is undone.
Interval beforeDrag;
// Layers above the base carry no objects or tracks, so this empties both lists and disables their
// controls.
bool savesUpperLayer = false;

HostObjectAnims& Table() {
    return *rig->sources.hostObjects;
}

// The segment

void ShowSegment(HWND panel) {
    const Interval motion = GetMotionRange(*rig);
    for (const auto& [id, value] :
         {std::pair(motion_save_panel::StartSpinner, motionSaveOptions.SegmentStart),
          {motion_save_panel::EndSpinner, motionSaveOptions.SegmentEnd}}) {
        const HeldControl<ISpinnerControl> spinner(panel, id);
        if (!spinner) continue;
        // The limits are set before the value, which may lie outside those of the motion shown
        // before.
        spinner->SetRange(motion.Start(), motion.End());
        spinner->ShowValue(value);
    }
}

Interval Segment() {
    return Interval(motionSaveOptions.SegmentStart, motionSaveOptions.SegmentEnd);
}

void TakeSegment(HWND panel, const Interval& range) {
    // Ranges from buttons, from an undone drag and from the last dialog all pass through here, so
    // a segment that reaches past this rig's motion is cut before it is stored and shown.
    const Interval segment = ClampToMotion(*rig, range.Start(), range.End());
    motionSaveOptions.SegmentStart = segment.Start();
    motionSaveOptions.SegmentEnd = segment.End();
    ShowSegment(panel);
}

// The other end gives way.
void FollowSpinner(HWND panel, int id) {
    int &start = motionSaveOptions.SegmentStart, &end = motionSaveOptions.SegmentEnd;
    if (id == motion_save_panel::StartSpinner) {
        start = int(ReadSpinner(panel, id));
        // With a segment of 100 to 200, raising the start to 250 moves the end to 250 as well.
        // Lowering the end to 50 likewise pulls the start down to 50, so the start never passes
        // the end.
        end = std::max(start, end);
        ShowSpinner(panel, motion_save_panel::EndSpinner, end);
    } else {
        end = int(ReadSpinner(panel, id));
        start = std::min(start, end);
        ShowSpinner(panel, motion_save_panel::StartSpinner, start);
    }
}

void UpdateSegmentControls(HWND panel) {
    const bool isMotion = GetFileDialogs().FileDialogRecord.nFilterIndex == 1;
    const bool on = isMotion && motionSaveOptions.SaveSegment;
    Interval clip;
    // The clip is asked for only in motion flow mode. Its range is not used here, just whether
    // there is one.
    const bool hasClip = rig->modes.motionFlowMode && rig->sources.moflow->GetTransitionScriptRange(clip);
    EnableToolbarButton(panel, motion_save_panel::RangeToolbar, motion_save_panel::RangeOfClip,
                        on && hasClip);
    for (int button : {motion_save_panel::RangeOfAnimation, motion_save_panel::WholeMotion})
        EnableToolbarButton(panel, motion_save_panel::RangeToolbar, button, on);
    for (int control :
         {motion_save_panel::StartSpinner, motion_save_panel::EndSpinner, motion_save_panel::KeyPerFrame})
        EnableControl(panel, control, on);
    // The box itself depends on the file kind alone; if it followed the option too, it could not
    // be checked again once it was off.
    EnableControl(panel, motion_save_panel::OnlySegment, isMotion);
}

// What travels along

void Fill(HWND panel, int list, int status, const std::vector<std::string>& lines, int unitText) {
    const HWND window = GetDlgItem(panel, list);
    SendMessage(window, LB_RESETCONTENT, 0, 0);
    for (const std::string& line : lines)
        SendMessage(window, LB_ADDSTRING, 0, reinterpret_cast<LPARAM>(line.c_str()));
    // Three lines give "3" and the unit text, an empty list the text for none.
    const std::string count =
        lines.empty() ? GetText(text::None) : std::to_string(lines.size()) + " " + GetText(unitText);
    SetDlgItemText(panel, status, count.c_str());
}

std::string InColumns(std::string name, const std::string& kind) {
    constexpr int KIND_LEFT = 150;
    const HDC dc = CreateCompatibleDC(nullptr);
    SIZE size;
    // Blanks are added until the name is at least KIND_LEFT wide as drawn, since a fixed number of
    // characters would not line up in a proportional font. The loop runs once in any case, so a
    // longer name is still parted from its kind by one blank.
    do {
        name += ' ';
        GetTextExtentPoint32(dc, name.c_str(), int(name.size()), &size);
    } while (size.cx < KIND_LEFT);
    DeleteDC(dc);
    return name + kind;
}

void FillHostObjectList(HWND panel) {
    // The four limb kinds share one text. A kind that is not named here leaves the second column
    // empty.
    const auto kindText = [](HostObjectRecord::Kind kind) {
        switch (kind) {
            case HostObjectRecord::RightArmIKObject:
            case HostObjectRecord::LeftArmIKObject:
            case HostObjectRecord::RightLegIKObject:
            case HostObjectRecord::LeftLegIKObject: return GetText(text::LimbFollowsIt);
            case HostObjectRecord::LinkedToRig: return GetText(text::LinkedToRig);
            case HostObjectRecord::HeadTarget: return GetText(text::HeadLooksAtIt);
            case HostObjectRecord::RigParent: return GetText(text::CarriesRig);
            default: return std::string();
        }
    };
    std::vector<std::string> lines;
    // An object without a node still gets a line, with a blank name. Skipping it would shift the
    // lines after it against the table.
    for (const auto& object : Table().objects)
        lines.push_back(InColumns(object.node ? object.node->Name() : "", kindText(object.record.kind)));
    Fill(panel, motion_save_panel::ObjectList, motion_save_panel::ObjectCount, lines, text::ObjectsHeading);
}

void FillControllerList(HWND panel) {
    std::vector<std::string> lines;
    for (const SubAnimRecord& track : Table().subAnims) {
        const INode* node = rig->GetNode(track.part, track.link);
        // The channel is compared as a whole and not bit by bit: 1, 2 and 4 have names of their
        // own, while a combination such as 3 reads as several.
        const int channel = track.channel == 1   ? text::Rotation
                            : track.channel == 2 ? text::Scale
                            : track.channel == 4 ? text::Position
                                                 : text::Several;
        lines.push_back(InColumns(node ? node->Name() : "", GetText(channel)));
    }
    Fill(panel, motion_save_panel::TrackList, motion_save_panel::TrackCount, lines, text::ExtraTracks);
}

std::vector<bool> Selection(HWND panel, int list, size_t count) {
    std::vector<bool> selected(count);
    // A negative answer means an error, so only a positive one counts as selected.
    for (size_t i = 0; i < count; ++i)
        selected[i] = SendMessage(GetDlgItem(panel, list), LB_GETSEL, WPARAM(i), 0) > 0;
    return selected;
}

// What was selected stays so, and the new ones are.
void AddHostObjects(HWND panel) {
    // Read before picking, because filling the list again drops its selection.
    std::vector<bool> selected = Selection(panel, motion_save_panel::ObjectList, Table().objects.size());
    Table().PickHostObjects();
    // The old flags stay and the added ones are true. If the second of three objects was selected
    // and two are picked, the flags become 0 1 0 1 1. This counts on new objects being added at
    // the end of the table.
    selected.resize(Table().objects.size(), true);
    FillHostObjectList(panel);
    for (size_t i = 0; i < selected.size(); ++i)
        if (selected[i])
            SendMessage(GetDlgItem(panel, motion_save_panel::ObjectList), LB_SETSEL, 1, LPARAM(i));
}

template <typename Entry>
void KeepChosen(std::vector<Entry>& entries, bool saves, bool onlySelected,
                const std::vector<bool>& selected) {
    // An upper layer loses its entries whatever the options say, and so does a kind that is not to
    // be saved.
    if (!saves || savesUpperLayer) return entries.clear();
    if (!onlySelected) return;
    std::vector<Entry> kept;
    // Flags and entries are matched by position: flags of 1 0 1 keep the first and third entry.
    // There must be a flag for each entry.
    for (size_t i = 0; i < entries.size(); ++i)
        if (selected[i]) kept.push_back(entries[i]);
    entries = kept;
}

void TakeChoices(HWND panel) {
    const MotionSaveOptions& options = motionSaveOptions;
    // The flags are read from the list before the table is cut, while both still have the same
    // length.
    KeepChosen(Table().objects, options.SaveHostObjects,
               options.SaveHostObjectsChoice == motion_save_panel::SelectedObjects,
               Selection(panel, motion_save_panel::ObjectList, Table().objects.size()));
    KeepChosen(Table().subAnims, options.SaveControllers,
               options.SaveControllersChoice == motion_save_panel::SelectedTracks,
               Selection(panel, motion_save_panel::TrackList, Table().subAnims.size()));
}

// The panel

void AddRangeButtons(HWND panel) {
    // Loaded once and kept for later panels, as the images are the same for all of them.
    static const HIMAGELIST images = LoadButtonImages(16, 15, 6, strip::Ranges, strip::RangesMask);
    constexpr PageButton BUTTONS[] = {
        {motion_save_panel::RangeOfAnimation, BUTTON_PUSH, 0, text::RangeOfAnimation},
        {motion_save_panel::RangeOfClip, BUTTON_PUSH, 2, text::RangeOfSelectedClip},
        {motion_save_panel::WholeMotion, BUTTON_PUSH, 4, text::WholeMotion}};
    FillPageToolbar(GetDlgItem(panel, motion_save_panel::RangeToolbar), images, BUTTONS);
}

void AddPickButton(HWND panel) {
    constexpr int IMAGE_SIZE = 12;
    static const HIMAGELIST images =
        LoadButtonImages(IMAGE_SIZE, IMAGE_SIZE, 2, strip::PickNode, strip::PickNodeMask);
    // The toolbar and its one button share an id, which is why the id is given twice when the
    // button's check is shown.
    const HeldControl<ICustToolbar> toolbar(panel, motion_save_panel::PickObjects);
    if (!toolbar) return;
    toolbar->SetImageList(images);
    toolbar->AddButton(BUTTON_CHECK, motion_save_panel::PickObjects, 0, 0, 1, 1, IMAGE_SIZE, IMAGE_SIZE, 18,
                       17);
}

void Open(HWND panel) {
    const MotionSaveOptions& options = motionSaveOptions;
    AddRangeButtons(panel);
    AddPickButton(panel);
    for (const auto& [id, edit] : {std::pair(motion_save_panel::StartSpinner, motion_save_panel::StartEdit),
                                   {motion_save_panel::EndSpinner, motion_save_panel::EndEdit}}) {
        if (const HeldControl<ISpinnerControl> spinner{panel, id}) {
            spinner->SetStep(10);
            // The edit fields are attached before TakeSegment writes the first values into the
            // spinners.
            spinner->AttachEdit(GetDlgItem(panel, edit), SPINNER_TIME);
        }
    }
    // The options outlast the dialog and may hold the segment of another rig or of a longer
    // motion, so they are fitted to this one first.
    TakeSegment(panel, Interval(options.SegmentStart, options.SegmentEnd));
    CheckDlgButton(panel, motion_save_panel::OnlySegment, options.SaveSegment);
    CheckDlgButton(panel, motion_save_panel::KeyPerFrame, options.SegmentOption);
    UpdateSegmentControls(panel);
    AddExpandButton(panel);

    // For an upper layer the boxes are shown empty, but the options keep their values for the next
    // save of a whole motion.
    CheckDlgButton(panel, motion_save_panel::SaveObjects, !savesUpperLayer && options.SaveHostObjects);
    CheckDlgButton(panel, motion_save_panel::SaveTracks, !savesUpperLayer && options.SaveControllers);
    CheckRadioButton(panel, motion_save_panel::AllObjects, motion_save_panel::SelectedObjects,
                     options.SaveHostObjectsChoice);
    CheckRadioButton(panel, motion_save_panel::AllTracks, motion_save_panel::SelectedTracks,
                     options.SaveControllersChoice);
    for (int control :
         {motion_save_panel::SaveObjects, motion_save_panel::SaveTracks, motion_save_panel::AllObjects,
          motion_save_panel::SelectedObjects, motion_save_panel::AllTracks, motion_save_panel::SelectedTracks,
          motion_save_panel::PickObjects})
        EnableControl(panel, control, !savesUpperLayer);
    // The last dialog may have left the table cut down to a selection, so it is built again from
    // the scene. For an upper layer it stays empty.
    Table().ClearTables();
    if (!savesUpperLayer) {
        Table().GatherHostObjects();
        Table().CollectSubAnimRecords();
    }
    FillHostObjectList(panel);
    FillControllerList(panel);

    // The panel has buttons of its own.
    for (int button : {IDOK, IDCANCEL}) ShowWindow(GetDlgItem(GetParent(panel), button), SW_HIDE);
    // Only the button for the next number sets this again, so a save started in another way keeps
    // the name as it was typed.
    motionSaveOptions.SaveWithNextNumber = 0;
}

bool Command(HWND panel, int id) {
    MotionSaveOptions& options = motionSaveOptions;
    const auto isChecked = [panel, id] { return int(IsDlgButtonChecked(panel, id)); };
    switch (id) {
        case motion_save_panel::Save:
        case motion_save_panel::SaveNextNumber:
            // Stored before the dialog is told to close, as SaveMotionDialog reads it once the
            // dialog is gone.
            options.SaveWithNextNumber = id == motion_save_panel::SaveNextNumber;
            // The dialog's own buttons are hidden but still work, so the panel's buttons press
            // them by message.
            SendMessage(GetParent(panel), WM_COMMAND, IDOK, 0);
            return true;
        case motion_save_panel::Cancel: SendMessage(GetParent(panel), WM_COMMAND, IDCANCEL, 0); return true;
        case motion_save_panel::RangeOfAnimation:
            TakeSegment(panel, GetCOREInterface()->GetAnimRange());
            return true;
        case motion_save_panel::RangeOfClip: {
            Interval clip;
            // The range is asked for again at the click, and without one the segment stays as it
            // is.
            if (rig->sources.moflow->GetTransitionScriptRange(clip)) TakeSegment(panel, clip);
            return true;
        }
        case motion_save_panel::WholeMotion: TakeSegment(panel, GetMotionRange(*rig)); return true;
        case motion_save_panel::OnlySegment:
            options.SaveSegment = isChecked();
            // The spinners and range buttons follow this box, so they are enabled or disabled at
            // once.
            UpdateSegmentControls(panel);
            return true;
        case motion_save_panel::KeyPerFrame: options.SegmentOption = isChecked(); return true;
        case motion_save_panel::SaveObjects: options.SaveHostObjects = isChecked(); return true;
        case motion_save_panel::SaveTracks: options.SaveControllers = isChecked(); return true;
        case motion_save_panel::AllObjects:
        // The id of the button is the stored value, which Open marks again and TakeChoices
        // compares with.
        case motion_save_panel::SelectedObjects: options.SaveHostObjectsChoice = id; return true;
        case motion_save_panel::AllTracks:
        case motion_save_panel::SelectedTracks: options.SaveControllersChoice = id; return true;
        case motion_save_panel::PickObjects:
            AddHostObjects(panel);
            // The button stays pressed after the click, so it is released once picking has ended.
            ShowToolbarCheck(panel, motion_save_panel::PickObjects, motion_save_panel::PickObjects, false);
            return true;
    }
    return false;
}

}  // namespace

void SetMotionSaveRig(KavMaster& master, bool isUpperLayer) {
    // A plain pointer that is not reset after the dialog. The rig has to live as long as the panel
    // is open.
    rig = &master;
    savesUpperLayer = isUpperLayer;
}

LRESULT MotionSaveHookProc(HWND panel, unsigned message, WPARAM wParam, LPARAM lParam) {
    // The fold button comes first, and a message that it handles does not reach the panel.
    if (FollowExpandButton(panel, message, wParam, motion_save_panel::AllObjects)) return 1;
    switch (message) {
        case WM_INITDIALOG: Open(panel); break;
        case WM_NOTIFY:
            // Another selection can go with another file kind, and the segment can be set only for
            // motions.
            if (reinterpret_cast<const NMHDR*>(lParam)->code == CDN_SELCHANGE) UpdateSegmentControls(panel);
            break;
        case WM_COMMAND:
            if (Command(panel, LOWORD(wParam))) return 1;
            break;
        case WM_CLOSE: DestroyWindow(panel); return 1;
        // The lists still exist while their parent is being destroyed, so this is the last chance
        // to read the selection. It runs after a cancel too.
        case WM_DESTROY: TakeChoices(panel); return 1;
        default:
            if (!IsSpinnerMessage(message)) break;
            // A drag stores the segment at its start, moves both ends as needed on the way, and
            // puts the stored one back when it is undone. At the end the segment is fitted to the
            // motion again, which FollowSpinner does not do.
            EditBySpinner(message, wParam,
                          {.save = [] { beforeDrag = Segment(); },
                           .change = [&] { FollowSpinner(panel, LOWORD(wParam)); },
                           .restore = [&] { TakeSegment(panel, beforeDrag); },
                           .show = [&] { TakeSegment(panel, Segment()); }});
            return 1;
    }
    // Messages that did not return above, including those the panel has acted on and left with
    // break, go on to the file history.
    return FollowFileHistory(panel, message, wParam, lParam);
}

}  // namespace kavel
