/*
 * Answers the host's dialogs from prepared replies: each function takes its reply through
 * TakePrepared or TakePreparedFolder and carries it out as if a user had chosen it. Name
 * selection, folder choice and the colour picker record the outcome in User::log through Note,
 * while the message box goes on to MessageBox. Callbacks run during the call, before the result is
 * returned. DialogResizer works apart from this: it measures controls at the start size and lays
 * them out again from those measurements.
 */
#include "platform/host/panels/host_dialogs.h"

#include <algorithm>
#include <cstring>
#include <map>

#include "platform/host/base/tab.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/host_user.h"
#include "platform/host/scene/node.h"
#include "platform/windows/control_procedures.h"
#include "platform/windows/dialog.h"
#include "platform/windows/runtime.h"
#include "platform/windows/user.h"
#include "platform/windows/window.h"

namespace {

constexpr int NAME_FIELD = 1001;
constexpr int CHECK_BOX = 1002;

void Note(const char* title, const std::string& text, bool accepted) {
    User::log.push_back({Shown::Dialog, 0, title ? title : "", text, accepted ? IDOK : IDCANCEL});
}

std::vector<INode*> ListedNodes(HitByNameDlgCallback* callback) {
    std::vector<INode*> listed;
    for (INode* node : SceneTree::Nodes()) {
        // Hidden and frozen nodes are passed over before Filter is asked, so the callback does not
        // see them unless it wants them shown.
        if (!callback->ShowHiddenAndFrozen() && (node->Hidden() || node->Frozen())) continue;
        if (callback->UseFilter() && !callback->Filter(node)) continue;
        listed.push_back(node);
    }
    return listed;
}

// What the user picks in the list: the named nodes that are listed.
INodeTab Picked(const std::vector<INode*>& listed, const std::vector<std::string>& names, bool single) {
    INodeTab picked;
    // The result follows the order of the list, not of the names, and names that are not listed
    // are ignored. With single selection the first match in the list wins.
    for (INode* node : listed) {
        if (std::find(names.begin(), names.end(), node->Name()) == names.end()) continue;
        picked.Append(1, &node);
        if (single) break;
    }
    return picked;
}

// The name field and the check box that a hook works with.
class HookedDialog {
  public:
    HookedDialog(MixerUICallback* hook, const char* title) : hook(hook) {
        RegisterClass("HostNameDialog", [](HWND, unsigned, WPARAM, LPARAM) -> LRESULT { return 0; });
        HWND owner = GetCOREInterface()->MainWindow();
        window =
            CreateWindow("HostNameDialog", title, WS_POPUP | WS_VISIBLE, 0, 0, 300, 400, owner, 0, nullptr);
        CreateWindow("Edit", "", WS_CHILD | WS_VISIBLE, 8, 340, 284, 20, window, NAME_FIELD, nullptr);
        HWND box =
            CreateWindow("Button", "", WS_CHILD | WS_VISIBLE, 8, 365, 284, 20, window, CHECK_BOX, nullptr);
        SetWindowLong(box, GWL_WNDPROC, reinterpret_cast<intptr_t>(CheckBoxProcedure));
        // The ids are filled in and both controls exist before the hook gets WM_INITDIALOG, so it
        // can look them up at once.
        hook->editId = NAME_FIELD;
        hook->checkId = CHECK_BOX;
        // Started before the hook runs, so the hook can already add controls to the resizer.
        resizer.Start(window);
        hook->Hook(window, WM_INITDIALOG, 0, 0, &resizer);
    }
    // Runs on refusal too: the window closes without the hook ever getting IDOK.
    ~HookedDialog() { DestroyWindow(window); }

    void Accept(const PreparedNodes& answer) {
        HWND field = GetDlgItem(window, NAME_FIELD);
        // Writes only what a user could: the name if its field is enabled, the check mark if its
        // box is visible.
        if (!answer.mixerName.empty() && IsWindowEnabled(field))
            SetWindowText(field, answer.mixerName.c_str());
        if (IsWindowVisible(GetDlgItem(window, CHECK_BOX))) CheckDlgButton(window, CHECK_BOX, answer.check);
        // Sent last, so that the hook reads the final name and check mark.
        hook->Hook(window, WM_COMMAND, IDOK, 0, &resizer);
    }

  private:
    MixerUICallback* hook;
    HWND window;
    DialogResizer resizer;
};

// Places are held in memory for the life of the process.
std::map<std::string, RECT>& StoredPlaces() {
    static auto* places = new std::map<std::string, RECT>;
    return *places;
}

}  // namespace

bool Interface::SelectByName(HitByNameDlgCallback* callback) {
    return SelectByName(callback, nullptr);
}

bool Interface::SelectByName(HitByNameDlgCallback* callback, MixerUICallback* hook) {
    if (!callback) return false;
    PluginCall call;
    std::string title = callback->Title(), button = callback->ButtonText();
    std::vector<INode*> listed = ListedNodes(callback);
    // The hook sets up its dialog before the reply is taken. The object lives until this function
    // returns.
    std::unique_ptr<HookedDialog> hooked =
        hook ? std::make_unique<HookedDialog>(hook, title.c_str()) : nullptr;
    PreparedNodes answer;
    bool accepted = TakePrepared(answer);
    INodeTab picked = Picked(listed, answer.names, callback->SingleSelection());
    Note(title.c_str(), button, accepted);
    if (!accepted) return false;
    if (hooked) hooked->Accept(answer);
    // A callback that uses the result gets the nodes and the selection stays as it is. Otherwise
    // the nodes replace the selection.
    if (callback->UseResult()) {
        callback->Result(picked);
    } else {
        // Clearing and selecting stand between hold and release, so both changes fall within one
        // held redraw.
        HoldRedraw();
        ClearSelection(false);
        SelectNodes(picked, true);
        ReleaseRedraw();
    }
    return true;
}

std::string Interface::ChooseFolder(HWND, const char* title, const char*) {
    std::string folder;
    bool accepted = TakePreparedFolder(folder);
    folder = PathWithSlashes(folder);
    while (folder.size() > 1 && folder.back() == '/') folder.pop_back();
    Note(title, folder, accepted);
    return folder;
}

int TavoMsgBox(HWND owner, const char* text, const char* title, unsigned flags, unsigned option,
               unsigned* state) {
    PreparedBox prepared;
    // The button must be handed over before MessageBox runs, since that call returns the answer.
    if (TakePrepared(prepared)) User::AnswerBox(prepared.button);
    int answer = MessageBox(owner, text, title, flags);
    bool ticked = prepared.dontShowAgain && (option & BOX_DO_NOT_SHOW_AGAIN);
    // The state becomes 0 only when the reply ticks the box and the caller offered it through
    // "option".
    if (state) *state = ticked ? 0 : BOX_STATE_SHOW_AGAIN;
    return answer;
}

int HSVDlg_Do(HWND, COLORREF, const POINT* start, HSVCallback* callback, const char* title) {
    PreparedColour answer;
    TakePrepared(answer);
    PluginCall call;
    for (size_t i = 0; callback && i < answer.drag.size(); ++i) {
        // Three drag colours give the callback false, false, true for the button. With an empty
        // drag it gets no colour at all.
        bool last = i + 1 == answer.drag.size();
        callback->ColourChanged(answer.drag[i], last);
    }
    Note(title, "", answer.accept);
    // Closing is called after a refusal too. Undoing the dragged colours is left to the caller, as
    // IColourSwatch::PickColour does.
    if (callback) callback->Closing(start ? *start : POINT{});
    return answer.accept ? 1 : 0;
}

void DialogResizer::Start(HWND dialog) {
    window = dialog;
    // Forgets the controls added before, so Start comes first and AddControl after it.
    items.clear();
    RECT area{};
    GetClientRect(window, &area);
    startWidth = area.right;
    startHeight = area.bottom;
}

void DialogResizer::AddControl(int id, int corner, int growth) {
    HWND control = GetDlgItem(window, id);
    WINDOWPLACEMENT place{};
    // Records where the control stands now, so add it while the dialog still has its start size.
    // An id without a control is skipped.
    if (GetWindowPlacement(control, &place)) items.push_back({id, corner, growth, place.rcNormalPosition});
}

void DialogResizer::SetMinimum(int width, int height) {
    minimumWidth = width;
    minimumHeight = height;
}

void DialogResizer::OnSize(unsigned message, WPARAM wParam, LPARAM lParam) {
    if (message != WM_SIZE || wParam == SIZE_MINIMIZED) return;
    // A size below the minimum is laid out as the minimum.
    int wider = std::max(GET_X_LPARAM(lParam), minimumWidth) - startWidth;
    int higher = std::max(GET_Y_LPARAM(lParam), minimumHeight) - startHeight;
    // Each place is computed from the start, not from the last size, so repeated resizing does not
    // drift. From 300 to 350 wide, a right-hand control at 200 moves to 250, and one that grows
    // from 80 becomes 130 wide.
    for (const Item& item : items) {
        bool right = item.corner == TOP_RIGHT || item.corner == BOTTOM_RIGHT;
        bool bottom = item.corner == BOTTOM_LEFT || item.corner == BOTTOM_RIGHT;
        const RECT& start = item.start;
        int width = start.right - start.left + (item.growth != GROWS_NOT ? wider : 0);
        int height = start.bottom - start.top + (item.growth == GROWS_BOTH ? higher : 0);
        MoveWindow(GetDlgItem(window, item.id), start.left + (right ? wider : 0),
                   start.top + (bottom ? higher : 0), std::max(width, 0), std::max(height, 0), 1);
    }
}

void DialogResizer::StorePlace(const char* key) {
    RECT place{};
    if (key && GetWindowRect(window, &place)) StoredPlaces()[key] = place;
}

bool DialogResizer::RestorePlace(const char* key) {
    auto found = StoredPlaces().find(key ? key : "");
    if (found == StoredPlaces().end()) return false;
    const RECT& place = found->second;
    // MoveWindow wants a width and height, so they are derived from the stored edges. The result
    // is false for an unknown key and also when the move fails.
    return MoveWindow(window, place.left, place.top, place.right - place.left, place.bottom - place.top, 1) !=
           0;
}

// Builds the filter form of the Windows file dialogs: pairs of zero-terminated strings, closed by
// one more zero. "Text" with "*.txt" adds 4 + 1 + 5 + 1 = 11 characters.
void FilterList::Append(const char* description, const char* pattern) {
    text += description ? description : "";
    text += '\0';
    text += pattern ? pattern : "";
    text += '\0';  // the string's own end is the second zero
}
