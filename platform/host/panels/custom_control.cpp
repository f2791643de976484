/*
 * Ties each custom control object to its window through a use count. CustomControlProcedure makes
 * the object on WM_CREATE, keeps its pointer in the window's classValue slot and passes later
 * messages to the virtual Paint and Handle. On WM_DESTROY the window gives up its use, and the
 * object is deleted once the last holder calls Release. TakeControl finds the object again from a
 * window and adds a use, which the caller must give back.
 */
#include "platform/host/panels/custom_control.h"

#include <cstring>

#include "platform/host/panels/buttons.h"
#include "platform/host/panels/fields.h"
#include "platform/host/panels/look.h"
#include "platform/host/panels/spinner.h"
#include "platform/windows/drawing.h"
#include "platform/windows/window.h"

namespace {

struct Kind {
    const char* windowClass;
    CustomControl* (*make)();
};

template <class T>
CustomControl* Make() {
    return new T;
}

// An entry here is all that a new kind needs: registration, creation and recognition all read this
// table.
constexpr Kind KINDS[] = {
    {"CustEdit", Make<ICustEdit>},       {"SpinnerControl", Make<ISpinnerControl>},
    {"CustButton", Make<ICustButton>},   {"HostToolbar", Make<ICustToolbar>},
    {"HostStatus", Make<ICustStatus>},   {"HostImage", Make<ICustImage>},
    {"HostSwatch", Make<IColourSwatch>}, {"HostTcbGraph", Make<ITcbGraph>},
};

const Kind* KindOf(HWND window) {
    char name[64];
    if (!GetClassName(window, name, sizeof name)) return nullptr;
    for (const Kind& kind : KINDS) {
        if (std::strcmp(kind.windowClass, name) == 0) return &kind;
    }
    return nullptr;
}

}  // namespace

LRESULT CustomControlProcedure(HWND window, unsigned message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_CREATE) {
        const Kind* kind = KindOf(window);
        if (!kind) return 0;
        CustomControl* made = kind->make();
        made->window = window;
        made->uses = 1;  // the window's own
        // Until this is stored, TakeControl gives null and messages to the window are answered
        // with 0.
        SetWindowLong(window, classValue, reinterpret_cast<intptr_t>(made));
        return 0;
    }
    // This use keeps the object alive if its handler destroys the window. The count goes from 1 to
    // 2, the nested WM_DESTROY leaves 1, and the Release at the end deletes the object.
    CustomControl* control = TakeControl(window);
    if (!control) return 0;
    LRESULT answer = 0;
    if (message == WM_PAINT) {
        PAINTSTRUCT paint;
        HDC dc = BeginPaint(window, &paint);
        RECT area{};
        GetClientRect(window, &area);
        control->Paint(dc, area);
        EndPaint(window, &paint);
    } else if (message == WM_DESTROY) {
        // The slot is emptied first, so nobody can take the object from a dying window. Remaining
        // holders see a null Window().
        SetWindowLong(window, classValue, 0);
        control->window = nullptr;
        // Gives up the window's own use; the one taken for this message still holds the object.
        Release(control);
    } else {
        answer = control->Handle(message, wParam, lParam);
    }
    Release(control);
    return answer;
}

// Dialog templates name these classes, so they exist before any dialog does.
static const bool registered = [] {
    for (const Kind& kind : KINDS) RegisterClass(kind.windowClass, CustomControlProcedure);
    return true;
}();

CustomControl* TakeControl(HWND window) {
    // The class is checked before the slot is read, since in another class of window the value
    // need not be a CustomControl pointer.
    if (!KindOf(window)) return nullptr;
    auto* control = reinterpret_cast<CustomControl*>(GetWindowLong(window, classValue));
    if (control) ++control->uses;
    return control;
}

void Release(CustomControl* control) {
    if (control && --control->uses == 0) delete control;
}

bool CustomControl::IsEnabled() const {
    return IsWindowEnabled(window) != 0;
}

void CustomControl::Enable(bool on) {
    // Without a change there is no repaint.
    if (window && IsEnabled() != on) {
        EnableWindow(window, on);
        Repaint();
    }
}

std::string CustomControl::Text() const {
    // Longer text is cut to 1023 bytes and the closing zero.
    char text[1024];
    return std::string(text, GetWindowText(window, text, sizeof text));
}

void CustomControl::SetText(const char* text) {
    // Setting the window text sends WM_SETTEXT, which comes back through Handle; ICustEdit relies
    // on that.
    SetWindowText(window, text ? text : "");
    Repaint();
}

LRESULT CustomControl::Handle(unsigned, WPARAM, LPARAM) {
    return 0;
}

void CustomControl::Paint(HDC dc, const RECT& area) {
    FillRect(dc, &area, GetColorManager()->Brush(COLOUR_PANEL));
    SetBkMode(dc, TRANSPARENT);
    SetTextColor(dc, GetColorManager()->Colour(COLOUR_TEXT));
    DLTextOut(dc, area.left + 2, area.top + 2, Text().c_str());
}

void CustomControl::Repaint() const {
    InvalidateRect(window, nullptr, 1);
}

int CustomControl::Id() const {
    return GetDlgCtrlID(window);
}

void CustomControl::Tell(unsigned message, int high) const {
    // SendMessage returns after the parent has handled the message, so state set around a Tell is
    // visible to the parent.
    SendMessage(GetParent(window), message, MAKEWPARAM(Id(), high), reinterpret_cast<LPARAM>(window));
}
