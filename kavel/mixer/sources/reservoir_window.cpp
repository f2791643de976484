/*
 * Runs the one reservoir window: a dialog procedure hands messages to a single static object,
 * whose handle is set while the dialog exists. Rows are built afresh from the reservoir whenever
 * they are needed, and a row's index there is its place in the list. A toolbar command copies the
 * list's selection into files and sources, runs inside an undo step that is cancelled when it
 * returns false, and then has the list refilled. Selecting a single row brings up its description
 * and, for motion files, a preview.
 */
#include "kavel/mixer/sources/reservoir_window.h"

#include <algorithm>

#include "kavel/files/motions/motion_file.h"
#include "kavel/mixer/commands/editor_step.h"
#include "kavel/mixer/resources.h"
#include "kavel/mixer/sources/list_rows.h"
#include "kavel/mixer/sources/mixer_sources.h"
#include "kavel/mixer/window/mixer_main.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/window_helpers.h"
#include "kavel/ui/held_control.h"
#include "kavel/ui/motion_page.h"
#include "kavel/ui/page_controls.h"
#include "platform/host/base/cstr.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/panels/buttons.h"
#include "platform/host/panels/fields.h"
#include "platform/host/panels/look.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

void AddToolbarButtons(HWND dialog) {
    constexpr int kImageWidth = 16, kImageHeight = 15;
    // Static, so the images are loaded at the first opening and used again at later ones. 14 is
    // two for each of the seven commands; a new command needs two more.
    static const HIMAGELIST images =
        LoadButtonImages(kImageWidth, kImageHeight, 14, strip::Reservoir, strip::ReservoirMask);
    const HeldControl<ICustToolbar> toolbar(dialog, reservoir_window::Toolbar);
    if (!toolbar) return;
    toolbar->SetImageList(images);
    int image = 0;
    for (const ReservoirCommand& command : ReservoirCommands()) {
        toolbar->AddButton(BUTTON_PUSH, command.id, image, image, image + 1, image + 1, kImageWidth,
                           kImageHeight, 24, 23);
        image += 2;
        if (const HeldControl<ICustButton> button{toolbar->Button(command.id)})
            button->SetTooltip(LoadResourceCStr(command.tooltip).Data());
    }
}

void Place(HWND dialog, int control, int x, int y, int width, int height) {
    MoveWindow(GetDlgItem(dialog, control), x, y, std::max(width, 0), std::max(height, 0), 1);
}

}  // namespace

LRESULT ReservoirWindowProc(HWND dialog, unsigned message, WPARAM wParam, LPARAM lParam) {
    ReservoirWindow& window = GetReservoirWindow();
    switch (message) {
        case WM_INITDIALOG: window.SetUp(dialog); return 1;
        case WM_DESTROY:
            GetCOREInterface()->RemoveDialogWindow(dialog);
            window.Forget();
            return 1;
        case WM_SIZE: window.Layout(); return 1;
        case WM_SYSCOMMAND:
            if (wParam != SC_CLOSE) return 0;
            [[fallthrough]];
        case WM_CLOSE: return DestroyWindow(dialog);
        case WM_HSCROLL:
            if (reinterpret_cast<HWND>(lParam) != GetDlgItem(dialog, reservoir_window::PictureSlider))
                return 0;
            // The place is asked of the slider itself, because the message carries it only for
            // some kinds of scrolling.
            window.info.preview.ShowFrame(
                int(SendMessage(GetDlgItem(dialog, reservoir_window::PictureSlider), TBM_GETPOS, 0, 0)));
            return 1;
        case WM_NOTIFY: return window.OnNotify(*reinterpret_cast<const NMHDR*>(lParam));
        case WM_COMMAND: return window.OnCommand(LOWORD(wParam), HIWORD(wParam));
    }
    return 0;
}

ReservoirWindow& GetReservoirWindow() {
    static ReservoirWindow window;
    return window;
}

// ---- Opening and closing

void ReservoirWindow::Open(HWND parent) {
    // WM_INITDIALOG arrives inside CreateDialogParam and SetUp stores the handle there, so the
    // result isn't needed. A window that is open already is left as it is.
    if (!window) CreateDialogParam(resourceLibrary, reservoir_window::Dialog, parent, ReservoirWindowProc, 0);
}

void ReservoirWindow::Close(bool post) {
    if (!window) return;
    CloseDialog(window, post);
}

// Runs on WM_DESTROY. With the handle null, Refresh, Close, Layout and ReadSelection do nothing
// and Open makes a new dialog, which finds showsRigs and expanded as they were.
void ReservoirWindow::Forget() {
    info.Clear();
    window = nullptr;
}

void ReservoirWindow::SetUp(HWND dialog) {
    // Comes first, since FillList, UpdateToolbar and Layout below work on the member.
    window = dialog;
    SetClassLong(dialog, GCL_HICONSM, GetClassLong(GetCOREInterface()->MainWindow(), GCL_HICONSM));
    PlaceWindowNearCursor(dialog);
    CheckRadioButton(dialog, reservoir_window::ShowObjects, reservoir_window::ShowRigs,
                     showsRigs ? reservoir_window::ShowRigs : reservoir_window::ShowObjects);
    const HWND list = GetDlgItem(dialog, reservoir_window::List);
    SendMessage(list, LVM_SETEXTENDEDLISTVIEWSTYLE, LVS_EX_FULLROWSELECT, LVS_EX_FULLROWSELECT);
    AddListColumns(list, text::FileOrSource, 200, text::Clips, 40);
    AddToolbarButtons(dialog);
    ShowText(dialog, reservoir_window::ExpandButton, expanded ? "-" : "+");
    ShowCheck(dialog, reservoir_window::RenameOnRelink, GetReservoir().renameOnRelink);
    FillList();
    UpdateToolbar();
    Layout();
    GetCOREInterface()->AddDialogWindow(dialog);
}

void ReservoirWindow::Refresh() {
    if (!window) return;
    FillList();
    UpdateToolbar();
}

void ReservoirWindow::SetStatusText(const std::string& text) {
    if (!window || !isReading) return;
    if (const HeldControl<ICustStatus> status{window, reservoir_window::Status})
        status->SetText(text.c_str());
}

ReadingFromWindow::~ReadingFromWindow() {
    // The text is emptied while isReading still holds, since SetStatusText ignores calls without
    // it. isReading is a flag and no count, so one of these objects must end before the next
    // begins.
    GetReservoirWindow().SetStatusText("");
    GetReservoirWindow().isReading = false;
}

// ---- Layout

void ReservoirWindow::Layout() {
    if (!window) return;
    constexpr int kMargin = 8, kTop = 66, kExpandedLeast = 322, kFoldedLeast = 75;
    RECT client;
    GetClientRect(window, &client);
    const int width = client.right,
              height = std::max(int(client.bottom), expanded ? kExpandedLeast : kFoldedLeast);
    // 166 and 28 are the room for the status line and what lies below it. At a height of 400,
    // expanded, line is 234, the list ends at 66 + 164 = 230 and Info fills 258 to 392; folded,
    // line is 372.
    const int line = height - (expanded ? 166 : 28);
    Place(window, reservoir_window::List, kMargin, kTop, width - 16, line - 70);
    constexpr int kUsesWidth = 50;
    SendMessage(GetDlgItem(window, reservoir_window::List), LVM_SETCOLUMNWIDTH, 0,
                std::max(width - 16 - kUsesWidth, 200));
    Place(window, reservoir_window::Status, kMargin, line, width - 43, 20);
    Place(window, reservoir_window::ExpandButton, std::max(width, 250) - 31, line, 23, 20);
    const bool showsPicture = expanded && showsRigs;
    for (const auto& [control, shown] : {std::pair(reservoir_window::Picture, showsPicture),
                                         std::pair(reservoir_window::PictureSlider, showsPicture),
                                         std::pair(reservoir_window::Info, expanded)})
        ShowWindow(GetDlgItem(window, control), shown ? SW_SHOW : SW_HIDE);
    Place(window, reservoir_window::Picture, width - 95, height - 142, 87, 102);
    Place(window, reservoir_window::PictureSlider, width - 95, height - 32, 87, 24);
    Place(window, reservoir_window::Info, kMargin, height - 142, width - (showsRigs ? 111 : 16), 134);
}

void ReservoirWindow::ToggleExpanded() {
    constexpr int kBelowStatus = 12, kGrowth = 138, kLeast = 349;
    expanded = !expanded;
    ShowText(window, reservoir_window::ExpandButton, expanded ? "-" : "+");
    RECT place, status;
    GetWindowRect(window, &place);
    GetWindowRect(GetDlgItem(window, reservoir_window::Status), &status);
    // The growth of 138 is 166 - 28 from Layout, so the list keeps its height when the window
    // unfolds, unless kLeast takes over. Folding measures down to the status line instead, in
    // screen coordinates like place, and so cuts off what lies below it.
    const int height = expanded ? std::max(int(place.bottom - place.top) + kGrowth, kLeast)
                                : int(status.bottom - place.top) + kBelowStatus;
    MoveWindow(window, place.left, place.top, place.right - place.left, height, 1);
    Layout();
}

// ---- The list

std::vector<ReservoirRow> ReservoirWindow::Rows() const {
    // A file's row comes first, then those of its sources: a file with two sources takes rows 0 to
    // 2, the next file row 3. FillList, ReadSelection, RenameSource and UpdateInfo all index the
    // list by this order. The pointers hold only until a group or source is removed, so rows must
    // be fetched anew after a command.
    std::vector<ReservoirRow> rows;
    const Reservoir& reservoir = GetReservoir();
    if (showsRigs) {
        for (const auto& group : reservoir.motionGroups) {
            rows.push_back({group.get(), nullptr, group.get(), nullptr});
            for (const auto& source : group->sources)
                rows.push_back({group.get(), source.get(), group.get(), nullptr});
        }
    } else {
        for (const auto& group : reservoir.tavoGroups) {
            rows.push_back({group.get(), nullptr, nullptr, group.get()});
            for (const auto& source : group->sources)
                rows.push_back({group.get(), source.get(), nullptr, group.get()});
        }
    }
    return rows;
}

void ReservoirWindow::FillList() {
    const std::map<const BaseRsvrClip*, int> uses = CountSourceUses();
    const HWND list = GetDlgItem(window, reservoir_window::List);
    // Changes to the list's items send LVN_ITEMCHANGED. OnNotify drops these while the flag is
    // set, and UpdateInfo runs once at the end instead.
    isFilling = true;
    int row = 0;
    for (const ReservoirRow& shown : Rows()) {
        if (shown.source) {
            const auto used = uses.find(shown.source);
            SetListRow(list, row++, "    " + shown.source->name,
                       std::to_string(used == uses.end() ? 0 : used->second));
        } else {
            SetListRow(list, row++, shown.file->file.FileName(), "");
        }
    }
    TrimListRows(list, row);
    isFilling = false;
    UpdateInfo();
}

void ReservoirWindow::ReadSelection() {
    if (!window) return;
    const HWND list = GetDlgItem(window, reservoir_window::List);
    int row = 0;
    // Each row writes one flag, that of its source or else of its file. Only the kind that is
    // shown is written; the other kind keeps its flags.
    for (const ReservoirRow& shown : Rows())
        (shown.source ? shown.source->selected : shown.file->selected) = IsListRowSelected(list, row++);
}

void ReservoirWindow::RenameSource(int row, const std::string& name) {
    constexpr std::size_t kLongest = 63;
    const std::vector<ReservoirRow> rows = Rows();
    if (row < 0 || row >= int(rows.size()) || !rows[row].source || name.empty() || name.size() > kLongest)
        return;
    // The source's own name is among those compared, so an unchanged name ends here too, before an
    // undo step is begun for nothing.
    if (std::any_of(rows.begin(), rows.end(),
                    [&](const ReservoirRow& other) { return other.source && other.source->name == name; }))
        return;
    const EditorStep step(GetMixerMain(), text::ChangeClip, UndoSources);
    rows[row].source->name = name;
}

bool ReservoirWindow::OnNotify(const NMHDR& notification) {
    if (notification.idFrom != reservoir_window::List || isFilling) return false;
    // Holds only for the two label notifications. LVN_ITEMCHANGED comes with another structure, so
    // label must not be read there.
    const auto& label = reinterpret_cast<const NMLVDISPINFO&>(notification);
    switch (notification.code) {
        case LVN_ITEMCHANGED:
            UpdateToolbar();
            UpdateInfo();
            return false;
        case LVN_BEGINLABELEDIT: {
            const std::vector<ReservoirRow> rows = Rows();
            const bool isSource = label.item.iItem < int(rows.size()) && rows[label.item.iItem].source;
            // Keys typed into a name must not work as the host's shortcuts. LVN_ENDLABELEDIT turns
            // those on again, also when the edit was given up and pszText is null.
            if (isSource) DisableAccelerators();
            return !isSource;
        }
        case LVN_ENDLABELEDIT:
            EnableAccelerators();
            if (label.item.pszText) {
                std::string name = label.item.pszText;
                // A text of spaces only gives npos, which erases all of it, and RenameSource turns
                // the empty name away.
                name.erase(0, name.find_first_not_of(' '));  // the list indents it
                RenameSource(label.item.iItem, name);
                // Puts the name that the source has now into the list, so a refused one vanishes
                // and the indent is back.
                FillList();
                InvalidateTrackPane(GetMixerMain());
            }
            return false;  // the list shows the name already that the source has now
    }
    return false;
}

// ---- Commands

bool ReservoirWindow::OnCommand(int id, int) {
    switch (id) {
        case reservoir_window::ExpandButton: ToggleExpanded(); return true;
        case reservoir_window::ShowObjects:
        case reservoir_window::ShowRigs:
            showsRigs = IsDlgButtonChecked(window, reservoir_window::ShowRigs) != 0;
            // Layout goes by showsRigs, which decides whether the picture is shown. UpdateToolbar
            // comes last since it counts the selected rows of the list just filled.
            Layout();
            FillList();
            UpdateToolbar();
            return true;
        case reservoir_window::RenameOnRelink:
            GetReservoir().renameOnRelink = IsDlgButtonChecked(window, reservoir_window::RenameOnRelink) != 0;
            return true;
    }
    return RunCommand(id);
}

bool ReservoirWindow::RunCommand(int id) {
    for (const ReservoirCommand& command : ReservoirCommands()) {
        if (command.id != id) continue;
        // The commands look at the flags in files and sources, not at the list, so the selection
        // has to be copied first.
        ReadSelection();
        {
            // The braces end the step before Refresh. A command that returns false has its step
            // cancelled, yet the function still returns true, as that only says the id was known.
            EditorStep step(GetMixerMain(), command.undoText, UndoSources);
            if (!command.run(*this, showsRigs)) step.Cancel();
        }
        Refresh();
        return true;
    }
    return false;
}

void ReservoirWindow::UpdateToolbar() {
    const int selected =
        int(SendMessage(GetDlgItem(window, reservoir_window::List), LVM_GETSELECTEDCOUNT, 0, 0));
    // ReplaceFile and SaveFileAs use one row, hence exactly one selected. RemoveUnused goes by the
    // reservoir rather than the selection, and AddFiles is missing because it depends on neither.
    const struct {
        int command;
        bool on;
    } buttons[] = {{reservoir_window::ReadAgain, selected > 0},
                   {reservoir_window::DeleteSelected, selected > 0},
                   {reservoir_window::ReplaceFile, selected == 1},
                   {reservoir_window::SaveFileAs, selected == 1 && showsRigs},
                   {reservoir_window::SaveAsFiles, showsRigs},
                   {reservoir_window::RemoveUnused, HasUnusedSources(showsRigs)}};
    for (const auto& button : buttons)
        EnableToolbarButton(window, reservoir_window::Toolbar, button.command, button.on);
}

// ---- What is selected

void ReservoirWindow::UpdateInfo() {
    const HWND list = GetDlgItem(window, reservoir_window::List),
               lines = GetDlgItem(window, reservoir_window::Info);
    const int selected = int(SendMessage(list, LVM_GETSELECTEDCOUNT, 0, 0));
    std::vector<std::string> texts;
    // Comes before the count is looked at, so the picture of an earlier row doesn't stay when none
    // or several are selected.
    ClearPreview();
    if (selected != 1) {
        texts.push_back(
            LoadResourceCStr(selected ? text::SeveralRowsSelected : text::NothingSelected).Data());
    } else {
        int row = 0;
        for (const ReservoirRow& shown : Rows()) {
            if (!IsListRowSelected(list, row++)) continue;
            if (shown.motions) {
                texts = DescribeMotions(*shown.motions, static_cast<const RsvrClip*>(shown.source));
                ShowPreview(shown.motions->file);
            } else {
                texts = DescribeTavoClips(*shown.tavoClips, shown.source);
            }
        }
    }
    SendMessage(lines, WM_SETREDRAW, 0, 0);
    SendMessage(lines, LB_RESETCONTENT, 0, 0);
    for (const std::string& text : texts)
        SendMessage(lines, LB_ADDSTRING, 0, reinterpret_cast<LPARAM>(text.c_str()));
    SendMessage(lines, LB_SETHORIZONTALEXTENT, 1024, 0);
    SendMessage(lines, WM_SETREDRAW, 1, 0);
}

void ReservoirWindow::ShowPreview(const AssetUser& file) {
    std::string path;
    // The header is read into info, and the frame count tested last comes from that reading. When
    // a test fails the picture stays empty, as UpdateInfo has cleared it before.
    if (!file.FullPath(path) || !ReadMotionFileHeader(path.c_str(), info) || info.preview.frameCount == 0)
        return;
    info.preview.AttachToControl(GetDlgItem(window, reservoir_window::Picture),
                                 GetDlgItem(window, reservoir_window::PictureSlider));
}

void ReservoirWindow::ClearPreview() {
    info.Clear();
    if (const HeldControl<ICustImage> image{window, reservoir_window::Picture}) image->ClearImage();
}

// ---- From the mixer editor

void OpenReservoirWindow(MixerMain& editor) {
    GetReservoirWindow().Open(editor.windows.window ? editor.windows.window
                                                    : GetCOREInterface()->MainWindow());
}

void RefreshReservoirWindow(MixerMain& editor) {
    GetReservoirWindow().Refresh();
}

void CloseReservoirWindow(MixerMain& editor, bool post) {
    GetReservoirWindow().Close(post);
}

}  // namespace kavel
