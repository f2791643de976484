// The lists on the flow's page: its scripts, and what the active one plays.
#include <algorithm>
#include <string>

#include "kavel/motionflow/resources.h"
#include "kavel/motionflow/windows/flow_windows.h"
#include "kavel/motionflow/windows/script_page.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/ui/motion_panel.h"
#include "kavel/ui/page_controls.h"
#include "kavel/ui/typed_name.h"
#include "platform/host/base/cstr.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/panels/look.h"
#include "platform/windows/controls.h"
#include "platform/windows/window.h"

namespace kavel {
namespace {

// In pixels. A list box doesn't work out from its lines how far it may scroll sideways, so this is
// set after filling.
constexpr int kListWidth = 1024;

void ShowPlacement(HWND page, const Script* script) {
    constexpr int kSpinners[] = {motion_flow_page::StartXSpinner, motion_flow_page::StartYSpinner,
                                 motion_flow_page::StartZSpinner, motion_flow_page::StartRotationSpinner};
    if (!script) {
        for (int spinner : kSpinners) ShowNoValue(page, spinner);
        return ShowNoValue(page, motion_flow_page::StartTimeSpinner);
    }
    // In the order of kSpinners, since the loop pairs the two arrays by index.
    const float values[] = {script->startPos.x, script->startPos.y, script->startPos.z, script->startRot};
    for (int i = 0; i < 4; ++i) ShowSpinner(page, kSpinners[i], values[i]);
    ShowSpinner(page, motion_flow_page::StartTimeSpinner, script->startFrame);
}

// Puts zeros in front up to four characters: "12" becomes "0012", "12345" stays as it is. Without
// std::min the unsigned difference would wrap for longer texts.
std::string PaddedTime(int t) {
    constexpr std::size_t kDigits = 4;
    const std::string text = TimeToString(t);
    return std::string(kDigits - std::min(text.size(), kDigits), '0') + text;
}

// Bytes of longer characters stay as they are.
void ToUpperCase(std::string& text) {
    for (char& c : text)
        if (c >= 'a' && c <= 'z') c = char(c - 'a' + 'A');
}

// Cuts to at most length bytes without splitting a UTF-8 character. If byte 255 continues a
// character that began at 254, length steps back to 254 and the whole character goes.
void CutAtCharacter(std::string& text, std::size_t length) {
    if (text.size() <= length) return;
    while (length > 0 && (text[length] & 0xC0) == 0x80) --length;
    text.resize(length);
}

// Needs an active script and a valid i. It reads the marks in GetScriptPage(), so these must be up
// to date before the lines are made.
std::string FormatItem(const MoFlow& flow, int i) {
    constexpr std::size_t kLongest = 255;
    const Script& script = *flow.activeScript;
    const ScriptPage& shown = GetScriptPage();
    const ScriptItem& item = script.items[i];
    std::string line = PaddedTime(item.startTime) + ": " + (item.snippet ? item.snippet->clipName : "");
    if (i + 1 < int(script.items.size())) {
        const TranInfo* transition = script.GetTranInfoFrom(i);
        line += std::string(" ") + (transition ? transition->note : "");
    }
    if (flow.editing && i == flow.editItem) line += LoadResourceCStr(text::Edited).Data();
    // Comes after the mark of the edited item, which is put in capitals too, and before the stars
    // or arrow, which are added as they are.
    if (i == shown.playing || i == shown.next) ToUpperCase(line);
    if (i == shown.playing)
        line += shown.next == -1 ? " ***" : LoadResourceCStr(text::LeavesArrow).Data();
    else if (i == shown.next)
        line += shown.playing == -1 ? " ***********" : LoadResourceCStr(text::EntersArrow).Data();
    CutAtCharacter(line, kLongest);
    return line;
}

}  // namespace

void MoFlow::UpdateScriptListBox(bool keepSelection, bool markPlaying) {
    const HWND page = GetFlowPage(*this);
    if (!page) return;
    UpdatePath();  // with the times of the items
    const HWND list = GetDlgItem(page, motion_flow_page::ItemList);
    // Selection and top row are read first, because LB_RESETCONTENT loses both.
    const std::vector<int> selected = keepSelection ? GetSelectedItems(*this) : std::vector<int>();
    const auto top = WPARAM(SendMessage(list, LB_GETTOPINDEX, 0, 0));
    SendMessage(list, WM_SETREDRAW, 0, 0);
    SendMessage(list, LB_RESETCONTENT, 0, 0);
    // Without markPlaying the marks stay as the caller left them; ScrollScriptListToTime has just
    // set them for its own time.
    if (markPlaying) {
        ScriptPage& shown = GetScriptPage();
        shown = {};
        GetItemsAtTime(GetCOREInterface()->GetTime(), shown.playing, shown.next);
    }
    ShowPlacement(page, activeScript);
    if (activeScript)
        for (int i = 0; i < int(activeScript->items.size()); ++i) AddLine(list, FormatItem(*this, i));
    SendMessage(list, WM_SETREDRAW, 1, 0);
    // Rows are selected again by number, so after items were inserted or removed the same number
    // may stand for another item.
    for (int row : selected) SendMessage(list, LB_SETSEL, 1, row);
    if (keepSelection) SendMessage(list, LB_SETTOPINDEX, top, 0);
    SendMessage(list, LB_SETHORIZONTALEXTENT, kListWidth, 0);
    InvalidateRect(list, nullptr, 1);
}

void MoFlow::UpdateScriptCombo() {
    const HWND page = GetFlowPage(*this);
    if (!page) return;
    const HWND box = GetDlgItem(page, motion_flow_page::ScriptBox);
    const KeptCursor cursor(box);
    SendMessage(box, CB_RESETCONTENT, 0, 0);
    for (const auto& script : scripts)
        SendMessage(box, CB_ADDSTRING, 0, reinterpret_cast<LPARAM>(script->name.c_str()));
    SendMessage(box, CB_SETCURSEL, WPARAM(GetScriptIndex(activeScript)), 0);
    // The height given to a drop-down combo box includes its dropped list, so it is set anew
    // whenever the scripts are filled in.
    RECT area = {};
    if (GetClientRectP(box, &area))
        SetWindowPos(box, nullptr, 0, 0, area.right - area.left, GetListHieght(box),
                     SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE | SWP_NOREDRAW);
}

// Keeps three rows visible above the playing item: item 5 puts row 2 on top, while item 1 or none
// at all (-1) gives row 0.
void MoFlow::ScrollScriptListToTime(int t) {
    constexpr int kRowsAbove = 3;
    const HWND page = GetFlowPage(*this);
    if (editing || !page || !activeScript || !IsInPanel(*master)) return;
    ScriptPage& shown = GetScriptPage();
    ScriptPage now;
    GetItemsAtTime(t, now.playing, now.next);
    // The list is rebuilt only when a mark changes, not at each new time. The marks must be stored
    // before the call, which is told not to find them itself.
    if (now.playing != shown.playing || now.next != shown.next) {
        shown = now;
        UpdateScriptListBox(true, false);
    }
    SendMessage(GetDlgItem(page, motion_flow_page::ItemList), LB_SETTOPINDEX,
                WPARAM(std::max(now.playing - kRowsAbove, 0)), 0);
}

// Moves the time to the start of the item if exactly one is selected, and returns what SetTime
// returns; otherwise the time stays and the number of selected rows is returned.
int GoToSelectedItem(MoFlow& flow) {
    const std::vector<int> rows = GetSelectedItems(flow);
    if (rows.size() != 1 || !flow.activeScript || rows[0] >= int(flow.activeScript->items.size()))
        return int(rows.size());
    return GetCOREInterface()->SetTime(flow.activeScript->items[rows[0]].startTime);
}

}  // namespace kavel
