// The page that shows how the selected parts key their rotations, and switches it.
#include <algorithm>
#include <iterator>

#include "kavel/files/settings_file.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/window_helpers.h"
#include "kavel/ui/euler_settings.h"
#include "kavel/ui/motion_page.h"
#include "kavel/ui/motion_panel.h"
#include "kavel/ui/resources.h"
#include "platform/host/base/cstr.h"
#include "platform/windows/controls.h"
#include "platform/windows/dialog.h"
#include "platform/windows/window.h"

namespace kavel {
namespace {

using namespace rotation_keys_page;

// The position in this array is the number of the order, because the list's index goes to and from
// the rig unchanged: index 2 is YZX. Rearranging the entries would show and set the wrong orders.
constexpr int ORDER_TEXTS[] = {text::XYZ, text::XZY, text::YZX, text::YXZ, text::ZXY, text::ZYX};

// A value that several parts share, or none of them.
struct Common {
    // Merging 1 and 1 gives Same with value 1; a 0 after that gives Mixed, and a further 1 leaves
    // it Mixed. `value` is taken from the first merge alone, so it means something only in the
    // state Same.
    void Merge(int next) {
        if (state == None) value = next;
        state = state == None || (state == Same && value == next) ? Same : Mixed;
    }
    // False for None and Mixed, so Is(true) and Is(false) can both be false. The page then checks
    // neither button.
    bool Is(int wanted) const { return state == Same && value == wanted; }

    enum { None, Same, Mixed } state = None;
    int value = 0;
};

// A snapshot of the selection, gathered in the constructor. UpdateEulerRollout builds a new one
// each time, so nothing goes stale between calls.
struct SelectedSettings {
    SelectedSettings() {
        Interface* host = GetCOREInterface();
        const int count = host->SelectedCount();
        for (int i = 0; i < count; ++i) {
            int part = 0, link = 0;
            KavMaster* rig = GetMasterPartLink(host->SelectedNode(i), &part, &link);
            if (!rig) continue;
            // Alone, any node of the centre of mass shows its turn.
            if (count == 1 && IsBodyTrackPartId(part)) part = part::Turn;
            if (!IsEulerCapablePart(part)) continue;
            // Set after the test for capable parts, so a selection without any leaves it null and
            // MayChange answers false.
            master = rig;
            isEuler.Merge(rig->GetEulerActive(part));
            order.Merge(rig->GetEulerOrder(part));
        }
    }
    bool MayChange() const {
        return master && !master->IsUpperLayerActive() && !master->IsBaseWithLayersAndSwitches();
    }

    // These initialisers run before the constructor's body, although they are written below it, so
    // the loop starts from null and None.
    KavMaster* master = nullptr;
    Common isEuler, order;
};

void Enable(HWND page, int control, bool on) {
    EnableWindow(GetDlgItem(page, control), on);
}

// An order of -1 makes CB_SETCURSEL clear the selection, which leaves the list's field empty.
void SelectOrder(HWND page, int order) {
    SendMessage(GetDlgItem(page, OrderList), CB_SETCURSEL, order, 0);
}

void ClearListEdit(HWND page) {
    SendMessage(GetDlgItem(page, OrderList), CB_SETEDITSEL, 0, 0);
}

void FillEulerOrderList(HWND page) {
    HWND list = GetDlgItem(page, OrderList);
    // Emptied first, so that filling the list again does not double its entries.
    SendMessage(list, CB_RESETCONTENT, 0, 0);
    for (int text : ORDER_TEXTS) {
        const CStr name = LoadResourceCStr(text);
        SendMessage(list, CB_ADDSTRING, 0, reinterpret_cast<LPARAM>(name.Data()));
    }
    FitDropList(list);
}

// The controls follow only when the rig accepted the change. A refused Quaternions or Angles
// matches no later branch, so the page stays as it was.
void Command(KavMaster& master, HWND page, int control, int notification) {
    if (control == Quaternions && SetSelectionQuaternionActive(master)) {
        CheckRadioButton(page, Quaternions, Angles, Quaternions);
        Enable(page, OrderList, false);
    } else if (control == Angles && SetSelectionEulerActive(master, -1)) {
        CheckRadioButton(page, Quaternions, Angles, Angles);
        Enable(page, OrderList, true);
    } else if (control == OrderList && notification == CBN_SELCHANGE) {
        SetSelectionEulerActive(master, int(SendMessage(GetDlgItem(page, OrderList), CB_GETCURSEL, 0, 0)));
        ClearListEdit(page);
    } else if (control == OrderList && notification == CBN_DROPDOWN) {
        // Brings the page up to date with the selection before the user picks from the opened
        // list.
        UpdateEulerRollout();
    } else if (control == OrderList && notification == CBN_CLOSEUP) {
        ClearListEdit(page);
    }
}

}  // namespace

void UpdateEulerRollout() {
    // The page has no window while it is closed, and an update is then simply skipped.
    HWND page = GetMotionPanel().pages[PageEuler].window;
    if (!page) return;
    const SelectedSettings selected;
    const bool mayChange = selected.MayChange();
    // With quaternion and Euler parts selected together this is false, so the order list is
    // disabled and both buttons are unchecked.
    const bool isEuler = mayChange && selected.isEuler.Is(true);
    CheckDlgButton(page, Quaternions, mayChange && selected.isEuler.Is(false));
    CheckDlgButton(page, Angles, isEuler);
    // CB_SETCURSEL does not send CBN_SELCHANGE, so showing an order here does not come back
    // through Command as a choice by the user.
    SelectOrder(page, mayChange && selected.order.state == Common::Same ? selected.order.value : -1);
    Enable(page, Quaternions, mayChange);
    Enable(page, Angles, mayChange);
    Enable(page, OrderList, isEuler);
}

LRESULT EulerRolloutProc(HWND page, unsigned message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) {
        OpenMotionPage(PageEuler, page);
        // The entries must exist before UpdateEulerRollout selects one of them.
        FillEulerOrderList(page);
        UpdateEulerRollout();
        return 1;
    }
    // Saving needs no rig, so it is done before the test for one. There is no return, and the
    // message goes on to GetMasterForMessage.
    if (message == WM_DESTROY) SaveSettingsFile();
    KavMaster* master = GetMasterForMessage(PageEuler, page, message, wParam, lParam);
    if (!master) return 0;
    switch (message) {
        // WM_COMMAND carries the control's id in the low 16 bits of wParam and the notification in
        // the next 16.
        case WM_COMMAND: Command(*master, page, int(wParam & 0xFFFF), int(wParam >> 16 & 0xFFFF)); return 0;
        case WM_MOUSEACTIVATE: GetCOREInterface()->PageMouse(page, message, wParam, lParam); return 0;
        default: return 0;
    }
}

}  // namespace kavel
