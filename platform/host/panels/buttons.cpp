/*
 * Runs custom buttons and the toolbars that hold them. Mouse messages, a toolbar's WM_PRESSITEM
 * and direct calls all end in the same click functions, which update the button and then send
 * WM_COMMAND to the window that owns the button or its toolbar. The setters store their value and
 * repaint, without a command. What the Get functions and Button return is held by the caller until
 * the matching release.
 */
#include "platform/host/panels/buttons.h"

#include "platform/host/panels/look.h"
#include "platform/windows/control_look.h"
#include "platform/windows/drawing.h"
#include "platform/windows/image_list.h"
#include "platform/windows/user.h"
#include "platform/windows/window.h"

ICustButton* GetICustButton(HWND window) {
    return Take<ICustButton>(window);
}

void ReleaseICustButton(ICustButton* button) {
    Release(button);
}

ICustToolbar* GetICustToolbar(HWND window) {
    return Take<ICustToolbar>(window);
}

void ReleaseICustToolbar(ICustToolbar* toolbar) {
    Release(toolbar);
}

void ICustButton::SetChecked(bool on) {
    checked = on;
    Repaint();
}

void ICustButton::SetHighlight(COLORREF colour) {
    highlight = colour;
    Repaint();
}

void ICustButton::SetImages(HIMAGELIST list, int outEnabled, int inEnabled, int outDisabled, int inDisabled,
                            int width, int height) {
    imageList = list;
    imageWidth = width;
    imageHeight = height;
    images = {outEnabled, inEnabled, outDisabled, inDisabled};
    Repaint();
}

void ICustButton::SetFlyoff(const std::vector<struct FlyoffEntry>& entries, int, int current, int, int) {
    flyoff = entries;
    SetFlyoffEntry(current);
}

// Changes the entry and its images without a command, unlike PickFlyoff. A number outside the list
// changes nothing.
void ICustButton::SetFlyoffEntry(int i) {
    if (i < 0 || i >= FlyoffEntryCount()) return;
    flyoffEntry = i;
    images = flyoff[i].images;
    Repaint();
}

// The low word is the button's id and the high word the notification: a right click on button 5
// sends 5 and 8183. SendMessage waits, so the receiver has handled the command when this returns.
void ICustButton::Command(int notification) const {
    HWND sender = Window();
    if (ICustToolbar* toolbar = GetICustToolbar(GetParent(sender))) {
        // From here the toolbar counts as the sender, so the command goes to the toolbar's parent
        // and not to the toolbar itself.
        sender = toolbar->Window();
        ReleaseICustToolbar(toolbar);
    }
    SendMessage(GetParent(sender), WM_COMMAND, MAKEWPARAM(Id(), notification),
                reinterpret_cast<LPARAM>(sender));
}

void ICustButton::Click() {
    // Switched before the command is sent, so a handler that asks Checked gets the new state.
    if (kind == BUTTON_CHECK) SetChecked(!checked);
    Command(reportsRelease ? BUTTON_RELEASED : BUTTON_CLICKED);
}

void ICustButton::RightClick() {
    if (reportsRightClick) Command(BUTTON_RIGHT_CLICKED);
}

void ICustButton::PickFlyoff(int i) {
    if (i < 0 || i >= FlyoffEntryCount()) return;
    SetFlyoffEntry(i);
    Command(BUTTON_FLYOFF_CHOSEN);
}

LRESULT ICustButton::Handle(unsigned message, WPARAM, LPARAM lParam) {
    switch (message) {
        case WM_LBUTTONDOWN:
            pressed = true;
            // With the mouse captured, the release arrives here even when it happens outside the
            // button.
            SetCapture(Window());
            Repaint();
            return 1;
        case WM_LBUTTONUP: {
            // A release counts only after a press on this button.
            if (!pressed) return 1;
            pressed = false;
            ReleaseCapture();
            Repaint();
            RECT area{};
            GetClientRect(Window(), &area);
            int x = GET_X_LPARAM(lParam), y = GET_Y_LPARAM(lParam);
            // Dragging off before letting go cancels the click. The right and lower edges are
            // outside: in a width of 20, x = 19 clicks and x = 20 does not. Left of or above the
            // button the coordinates are negative.
            if (x >= 0 && y >= 0 && x < area.right && y < area.bottom) Click();
            return 1;
        }
        case WM_RBUTTONUP: RightClick(); return 1;
        case WM_ITEMTOOLTIP:
            if (tooltip.empty()) return 0;  // the dialog is asked
            *reinterpret_cast<std::string*>(lParam) = tooltip;
            return 1;
        default: return 0;
    }
}

// Disabled outranks checked, and checked outranks pressed, in the choice of the fill. The border
// depends on checked alone. The text is drawn last, over the image.
void ICustButton::Paint(HDC dc, const RECT& area) {
    DrawBox(dc, area,
            !IsEnabled() ? panelColour
            : checked    ? highlight
            : pressed    ? pressedColour
                         : buttonColour,
            checked ? markColour : borderColour);
    if (imageList) {
        bool in = checked || pressed;
        const int enabled = in ? images.inEnabled : images.outEnabled;
        const int image = IsEnabled() ? enabled : in ? images.inDisabled : images.outDisabled;
        // Equal indices mean that no separate disabled image was given. With 3, 4, 3, 4 a disabled
        // button that is out draws image 3 blended; with 3, 4, 5, 5 it draws image 5 as it is.
        const bool isPale = !IsEnabled() && image == enabled;  // there is none for the disabled button
        ImageList_Draw(imageList, image, dc, (area.left + area.right - imageWidth) / 2,
                       (area.top + area.bottom - imageHeight) / 2, isPale ? ILD_BLEND50 : ILD_NORMAL);
    }
    std::string text = Text();
    if (text.empty()) return;
    SIZE size = DLGetTextExtent(dc, text.c_str());
    SetBkMode(dc, TRANSPARENT);
    SetTextColor(dc, IsEnabled() ? GetColorManager()->Colour(COLOUR_TEXT) : disabledColour);
    DLTextOut(dc, (area.left + area.right - size.cx) / 2, (area.top + area.bottom - size.cy) / 2,
              text.c_str());
}

void ICustToolbar::AddButton(int kind, int id, int outEnabled, int inEnabled, int outDisabled, int inDisabled,
                             int imageWidth, int imageHeight, int buttonWidth, int buttonHeight, int) {
    HWND window = CreateWindow("CustButton", "", WS_CHILD | WS_VISIBLE, nextX, 0, buttonWidth, buttonHeight,
                               Window(), id, nullptr);
    // Buttons stand side by side without a gap: after widths of 24 and 30 the next one begins at
    // 54.
    nextX += buttonWidth;
    if (ICustButton* button = GetICustButton(window)) {
        button->SetKind(kind);
        button->SetImages(imageList, outEnabled, inEnabled, outDisabled, inDisabled, imageWidth, imageHeight);
        ReleaseICustButton(button);
    }
}

// Makes no window; the next button just begins further right.
void ICustToolbar::AddSeparator(int width, int) {
    nextX += width;
}

ICustButton* ICustToolbar::Button(int id) {
    return GetICustButton(GetDlgItem(Window(), id));
}

// For both messages wParam is the id of a button. The answer is 0 for another message or an
// unknown id, 1 when it was served, and 2 when the button is there but it or the toolbar cannot be
// used.
LRESULT ICustToolbar::Handle(unsigned message, WPARAM wParam, LPARAM lParam) {
    if (message != WM_PRESSITEM && message != WM_ITEMTOOLTIP) return 0;
    ICustButton* button = Button(int(wParam));
    if (!button) return 0;
    LRESULT answer = 1;
    if (message == WM_ITEMTOOLTIP) {
        *reinterpret_cast<std::string*>(lParam) = button->Tooltip();
    } else if (IsWindowVisible(button->Window()) && button->IsEnabled() && IsEnabled()) {
        button->Click();
    } else {
        answer = 2;
    }
    ReleaseICustButton(button);
    return answer;
}
