/*
 * Turns a user's gestures into mouse and key messages for the active view or into direct calls on
 * host controls, and keeps the answers that dialogs will ask for. Control actions first deliver
 * waiting messages, then take hold of the control for the length of the action, act, and deliver
 * what the action caused. Prepared answers lie in one shared record: the Pick functions and
 * AnswerOnce fill it, the TakePrepared functions empty it, and Reset clears it together with the
 * current aim.
 */
#include "platform/host/host_user.h"

#include <memory>
#include <optional>

#include "platform/host/base/points.h"
#include "platform/host/core/actions.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/core/progress.h"
#include "platform/host/edit/command_modes.h"
#include "platform/host/edit/drag.h"
#include "platform/host/edit/mode_state.h"
#include "platform/host/edit/selection.h"
#include "platform/host/files/anim_files.h"
#include "platform/host/panels/buttons.h"
#include "platform/host/panels/command_panel.h"
#include "platform/host/panels/fields.h"
#include "platform/host/panels/spinner.h"
#include "platform/host/scene/node.h"
#include "platform/host/views/view_exp.h"
#include "platform/windows/user.h"
#include "platform/windows/window.h"
#include "platform/windows/window_record.h"

namespace {

// One slot for each kind of answer, not a queue: preparing a second answer of a kind before the
// first is taken replaces the first.
struct Prepared {
    std::optional<PreparedNodes> nodes;
    std::optional<PreparedColour> colour;
    std::optional<std::string> folder;
    std::optional<PreparedBox> box;
    std::optional<AnimationFileChoice> animations;
};

// Created at the first call and never deleted, so it can still be used while other static objects
// are being destroyed.
Prepared& Answers() {
    static Prepared* prepared = new Prepared;
    return *prepared;
}

// Moves the answer out and empties the slot, so a second call answers false until something is
// prepared again. On false the caller's variable is untouched.
template <class T>
bool TakeOnce(std::optional<T>& prepared, T& answer) {
    if (!prepared) return false;
    answer = std::move(*prepared);
    prepared.reset();
    return true;
}

HWND ActiveViewWindow() {
    Interface* core = GetCOREInterface();
    ViewExp* view = core->ActiveView();
    // The window is read while the view is still held, since the view is given back before the
    // function returns.
    HWND window = view ? view->Window() : nullptr;
    core->ReleaseView(view);
    return window;
}

bool CanUse(HWND window) {
    return IsWindowVisible(window) && IsWindowEnabled(window);
}

// A control of a dialog while the user acts on it: null when it is missing, hidden, disabled or of another
// kind.
template <class T>
class UsedControl {
  public:
    UsedControl(HWND dialog, int id) : UsedControl(GetDlgItem(dialog, id)) {}
    explicit UsedControl(HWND window) {
        // The click comes before the check, so the check sees the state that the change of focus
        // left behind.
        FocusByClick(window);
        if (CanUse(window)) control = Take<T>(window);
    }
    ~UsedControl() { Release(control); }
    UsedControl(const UsedControl&) = delete;
    UsedControl& operator=(const UsedControl&) = delete;

    T* operator->() const { return control; }
    explicit operator bool() const { return control != nullptr; }

  private:
    T* control = nullptr;
};

// Types the text and confirms it with Return. The field stays held until the messages this causes
// are delivered. When it cannot be used, nothing is typed.
bool TypeInto(HWND field, const std::string& text) {
    UsedControl<ICustEdit> edit(field);
    if (!edit) return false;
    edit->Type(text.c_str());
    edit->PressReturn();
    ProcessMessages();
    return true;
}

// A button that stands alone or in one of the dialog's toolbars, or in the toolbar given.
class UsedButton {
  public:
    UsedButton(HWND dialog, int id) {
        FocusByClick(dialog);
        // A direct child comes first. One that is missing, hidden, disabled or no custom button
        // leaves the pointer null, and the toolbars are searched instead.
        if (HWND window = GetDlgItem(dialog, id); CanUse(window)) button = Take<ICustButton>(window);
        if (button) return;
        struct Search {
            int id;
            ICustButton* found;
        } search{id, nullptr};
        // Captures nothing, so it can serve as the callback of EnumChildWindows; the search
        // travels through the LPARAM. Zero ends the enumeration at the first toolbar that has the
        // button, 1 goes on.
        auto look = [](HWND child, LPARAM value) {
            Search& search = *reinterpret_cast<Search*>(value);
            ICustToolbar* toolbar = Take<ICustToolbar>(child);
            if (toolbar) search.found = toolbar->Button(search.id);
            Release(toolbar);
            return search.found ? 0 : 1;
        };
        // The window given may itself be the toolbar, which an enumeration of its children would
        // not show.
        if (look(dialog, reinterpret_cast<LPARAM>(&search))) {
            EnumChildWindows(dialog, look, reinterpret_cast<LPARAM>(&search));
        }
        button = search.found;
        if (button && !CanUse(button->Window())) {
            Release(button);
            // Cleared after the release, or the destructor would release the same button again.
            button = nullptr;
        }
    }
    ~UsedButton() { Release(button); }
    UsedButton(const UsedButton&) = delete;
    UsedButton& operator=(const UsedButton&) = delete;

    ICustButton* operator->() const { return button; }
    explicit operator bool() const { return button != nullptr; }

  private:
    ICustButton* button = nullptr;
};

}  // namespace

void HostUser::ShowTask(int task) {
    FocusByClick(GetCOREInterface()->MainWindow());
    ShowPanelTask(task);
    ProcessMessages();
}

// The first point is the press and the last is also the release: three points give a press at the
// first, moves to the second and third, and a release at the third. A single point gives no move.
// When accepted, the result tells whether there are more nodes at the end than before; when
// aborted, whether the press had added one.
bool HostUser::Create(ClassDesc* description, std::vector<IPoint2> drag, bool accept) {
    if (!description || drag.empty()) return false;
    ChooseCreateClass(description);
    ProcessMessages();
    HWND view = ActiveViewWindow();
    size_t before = SceneTree::Nodes().size();
    User::Mouse(view, WM_LBUTTONDOWN, drag.front().x, drag.front().y);
    // Counted right after the press, because an abort may take the new node away again.
    bool began = SceneTree::Nodes().size() > before;
    for (size_t i = 1; i < drag.size(); ++i) User::Mouse(view, WM_MOUSEMOVE, drag[i].x, drag[i].y);
    if (!accept) {
        // The right button goes down while the left is still held, so the abort arrives in the
        // middle of the drag.
        User::Mouse(view, WM_RBUTTONDOWN, drag.back().x, drag.back().y);
        User::Mouse(view, WM_RBUTTONUP, drag.back().x, drag.back().y);
    }
    User::Mouse(view, WM_LBUTTONUP, drag.back().x, drag.back().y);
    return accept ? SceneTree::Nodes().size() > before : began;
}

bool HostUser::Click(INode* node, bool add) {
    HWND view = ActiveViewWindow();
    RECT area{};
    if (!GetClientRect(view, &area)) return false;
    // The middle of the view, such as 320, 240 in a client area of 640 by 480. Where the node is
    // drawn does not matter, as AimAt names what the press is to hit.
    int x = (area.left + area.right) / 2, y = (area.top + area.bottom) / 2;
    if (add) User::Key(VK_CONTROL, true);
    AimAt(node);
    User::Mouse(view, WM_LBUTTONDOWN, x, y);
    // The aim covers the press only and ends before the release is sent.
    bool hit = EndAim();
    User::Mouse(view, WM_LBUTTONUP, x, y);
    if (add) User::Key(VK_CONTROL, false);
    // With a null node a miss was asked for, so the answer is true even though nothing was hit.
    return hit || !node;
}

// Needs a selection and a standard tool; above level 0 the level must also have a mode for that
// tool. True means that the drag took place, also when it was aborted.
bool HostUser::Drag(int tool, std::vector<Point3> steps, bool accept) {
    Interface* core = GetCOREInterface();
    FocusByClick(ActiveViewWindow());
    if (core->SelectedCount() == 0 || !StandardTool(tool)) return false;
    core->SetTool(tool);
    bool subObjects = core->Level() > 0;
    if (subObjects && !LevelMode(tool)) return false;
    std::unique_ptr<ToolDrag> drag =
        subObjects ? std::make_unique<ToolDrag>(tool, LevelOwner()) : std::make_unique<ToolDrag>(tool);
    for (const Point3& step : steps) {
        drag->Step(step);
        ProcessMessages();
    }
    accept ? drag->Accept() : drag->Abort();
    // The drag object is gone before the messages are delivered, so their handlers run after its
    // end.
    drag.reset();
    ProcessMessages();
    return true;
}

void HostUser::PressDelete() {
    PressDeleteKey();
    ProcessMessages();
}

void HostUser::CancelProgress() {
    CancelProgressByUser();
}

bool HostUser::Spin(HWND dialog, int id, std::vector<double> steps, bool accept) {
    // Messages still waiting may show, hide or enable the control, so they are delivered before it
    // is looked up.
    ProcessMessages();
    UsedControl<ISpinnerControl> spinner(dialog, id);
    if (!spinner) return false;
    spinner->Drag(steps.data(), int(steps.size()), accept);
    ProcessMessages();
    return true;
}

// Both the spinner and its edit field must be usable. The spinner stays held while its field is
// typed into.
bool HostUser::TypeValue(HWND dialog, int id, std::string text) {
    ProcessMessages();
    UsedControl<ISpinnerControl> spinner(dialog, id);
    return spinner && TypeInto(spinner->Edit(), text);
}

bool HostUser::Return(HWND dialog, int id, std::string text) {
    ProcessMessages();
    return TypeInto(GetDlgItem(dialog, id), text);
}

// True means that the button could be clicked. It sends a command only if it was told to report
// right clicks.
bool HostUser::RightClick(HWND dialog, int id) {
    ProcessMessages();
    UsedButton button(dialog, id);
    if (!button) return false;
    button->RightClick();
    ProcessMessages();
    return true;
}

bool HostUser::PickFlyoff(HWND dialog, int id, int entry) {
    ProcessMessages();
    UsedButton button(dialog, id);
    // The range is checked here because the button ignores a wrong entry without telling. A button
    // without a flyoff has no entries, so any number answers false.
    if (!button || entry < 0 || entry >= button->FlyoffEntryCount()) return false;
    button->PickFlyoff(entry);
    ProcessMessages();
    return true;
}

bool HostUser::RunAction(uint32_t table, int id) {
    bool ran = GetCOREInterface()->Actions()->Run(table, id);
    ProcessMessages();
    return ran;
}

void HostUser::PickNodes(std::vector<std::string> names, std::string mixerName, bool check) {
    Answers().nodes = PreparedNodes{std::move(names), std::move(mixerName), check};
}

void HostUser::PickColour(std::vector<COLORREF> drag, bool accept) {
    Answers().colour = PreparedColour{std::move(drag), accept};
}

void HostUser::PickFolder(std::string path) {
    Answers().folder = std::move(path);
}

void HostUser::PickAnimationFiles(std::vector<std::string> animations, std::string map) {
    Answers().animations = AnimationFileChoice{std::move(animations), std::move(map)};
}

void HostUser::AnswerOnce(int button, bool dontShowAgain) {
    Answers().box = PreparedBox{button, dontShowAgain};
}

void HostUser::Reset() {
    Answers() = {};
    // Ends an aim that is still set, so it cannot decide what the next press hits.
    EndAim();
}

bool TakePrepared(PreparedNodes& answer) {
    return TakeOnce(Answers().nodes, answer);
}

bool TakePrepared(PreparedColour& answer) {
    return TakeOnce(Answers().colour, answer);
}

bool TakePrepared(PreparedBox& answer) {
    return TakeOnce(Answers().box, answer);
}

bool TakePrepared(AnimationFileChoice& answer) {
    return TakeOnce(Answers().animations, answer);
}

bool TakePreparedFolder(std::string& answer) {
    return TakeOnce(Answers().folder, answer);
}
