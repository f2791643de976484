/*
 * Lets the user turn parts on and off in a trackgroup's filter by clicking a figure made of
 * buttons, which are drawn and not real controls. When the dialog starts, Initialise takes the
 * rectangle of each placeholder control and hides the control; hit tests, connectors and buttons
 * then all use these rectangles. Clicks and HandleCommand write straight into the caller's filter
 * and ask for a redraw, and Paint reads the filter anew. The filter is thus the only place where
 * on and off are stored.
 */
#include "kavel/mixer/commands/part_button_panel.h"

#include <string>

#include "kavel/engine/keys/part_ids.h"
#include "kavel/mixer/resources.h"
#include "kavel/mixer/trackgroup.h"
#include "kavel/mixer/window/pane_canvas.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/ui/areas.h"
#include "platform/windows/dialog.h"
#include "platform/windows/drawing.h"
#include "platform/windows/window.h"

namespace kavel {
namespace {

constexpr int kWidth = 312, kMargin = 7;
constexpr COLORREF kWhite = RGB(255, 255, 255), kBlack = 0;
constexpr COLORREF kOff = RGB(200, 200, 200), kBackground = RGB(232, 232, 232), kLine = RGB(160, 160, 160);
constexpr COLORREF kShadow = RGB(96, 96, 96);

// The control in the template that gives each button its place and its text, by part id.
constexpr int kPlaceholders[PartButtonPanel::kParts] = {part_buttons::LeftArm,
                                                        part_buttons::RightArm,
                                                        part_buttons::LeftFingers,
                                                        part_buttons::RightFingers,
                                                        part_buttons::LeftLeg,
                                                        part_buttons::RightLeg,
                                                        part_buttons::LeftToes,
                                                        part_buttons::RightToes,
                                                        part_buttons::Spine,
                                                        part_buttons::Tail,
                                                        part_buttons::Head,
                                                        part_buttons::Pelvis,
                                                        part_buttons::Vertical,
                                                        part_buttons::Horizontal,
                                                        part_buttons::Turn,
                                                        0,
                                                        0,
                                                        part_buttons::Ponytail1,
                                                        part_buttons::Ponytail2,
                                                        part_buttons::Prop1,
                                                        part_buttons::Prop2,
                                                        part_buttons::Prop3};

// Half of the width is rounded down: edges at 10 and 21 give 15.
int MiddleX(const RECT& area) {
    return area.left + (area.right - area.left) / 2;
}

int MiddleY(const RECT& area) {
    return area.top + (area.bottom - area.top) / 2;
}

}  // namespace

using namespace part;

PartButtonPanel::PartButtonPanel(HWND parent, const Parts& exists, TrackgroupFilter& filter, COLORREF colour)
    : exists(exists), filter(filter), colour(colour) {
    // WM_INITDIALOG is sent before this call returns, so Initialise has already run when the
    // constructor ends. The window keeps the pointer to this object, which must therefore stay at
    // its address.
    CreateDialogParam(resourceLibrary, part_buttons::Dialog, parent, PanelProc,
                      reinterpret_cast<LPARAM>(this));
}

bool PartButtonPanel::HandleCommand(int id) {
    // Only adds parts and leaves the others as they are: Arms after Legs has both on.
    const auto turnOn = [&](std::initializer_list<int> parts) {
        for (int part : parts) filter.Set(part, 1);
    };
    // Sets each part from its own present value, over all 22 ids, also those without a button.
    const auto change = [&](auto wanted) {
        for (int part = 0; part < kParts; ++part) filter.Set(part, wanted(filter.Get(part)));
    };
    switch (id) {
        case trackgroup_dialog::All: change([](int) { return 1; }); break;
        case trackgroup_dialog::Invert: change([](int on) { return !on; }); break;
        case trackgroup_dialog::None: change([](int) { return 0; }); break;
        case trackgroup_dialog::Body: turnOn({Spine, Tail, Pelvis, Vertical, Horizontal, Turn}); break;
        case trackgroup_dialog::Arms: turnOn({LeftArm, RightArm, LeftFingers, RightFingers}); break;
        case trackgroup_dialog::Legs: turnOn({LeftLeg, RightLeg, LeftToes, RightToes}); break;
        // The id belongs to none of these buttons, so nothing is redrawn and the dialog can deal
        // with it itself.
        default: return false;
    }
    Redraw();
    return true;
}

void PartButtonPanel::Redraw() const {
    // The background need not be erased, because Paint covers the whole client area from its
    // buffer. Erasing would only make it flicker.
    InvalidateRect(panel, nullptr, 0);
}

// ---- Window

LRESULT PartButtonPanel::PanelProc(HWND window, unsigned message, WPARAM, LPARAM lParam) {
    if (message == WM_INITDIALOG) {
        SetWindowLong(window, GWL_USERDATA, lParam);
        reinterpret_cast<PartButtonPanel*>(lParam)->Initialise(window);
        return 1;
    }
    // Null before WM_INITDIALOG and again after WM_DESTROY; such messages go unhandled.
    auto* panel = reinterpret_cast<PartButtonPanel*>(GetWindowLong(window, GWL_USERDATA));
    if (!panel) return 0;
    // Only mouse messages carry a point in lParam, and only their cases use the hit.
    const int hit = panel->HitTest({GET_X_LPARAM(lParam), GET_Y_LPARAM(lParam)});
    switch (message) {
        case WM_MOUSEMOVE:
            // Redraws only when the mouse has moved to another button. A gap between buttons gives
            // -1, which takes the highlight away.
            if (hit == panel->highlighted) return 1;
            panel->highlighted = hit;
            panel->Redraw();
            return 1;
        case WM_LBUTTONDOWN:
            if (hit >= 0) panel->filter.Set(hit, !panel->filter.Get(hit));
            panel->Redraw();
            return 1;
        case WM_PAINT: panel->Paint(); return 1;
        case WM_SIZE: panel->Redraw(); return 1;
        case WM_CLOSE: DestroyWindow(window); return 1;
        case WM_DESTROY:
            // Both links are cut here, so that no later message reaches the object through the
            // window.
            panel->panel = nullptr;
            SetWindowLong(window, GWL_USERDATA, 0);
            return 1;
        default: return 0;
    }
}

void PartButtonPanel::Initialise(HWND window) {
    panel = window;
    RECT client;
    GetClientRect(window, &client);
    // The width is fixed, while the height stays that of the template's client area.
    MoveWindow(window, kMargin, kMargin, kWidth, client.bottom, 1);
    for (int part = 0; part < kParts; ++part) {
        const HWND control = GetDlgItem(window, kPlaceholders[part]);
        WINDOWPLACEMENT place{};
        // Ids without a placeholder are skipped, and every later loop over the buttons makes the
        // same test before it uses a rectangle.
        if (!kPlaceholders[part] || !GetWindowPlacement(control, &place)) continue;
        // For a child window this is in client coordinates of the panel, the same as those of the
        // mouse messages and of painting.
        buttons[part] = place.rcNormalPosition;
        // The control stays alive though hidden, because DrawButton still reads its text.
        // Disabling it also keeps it from taking input.
        ShowWindow(control, SW_HIDE);
        EnableWindow(control, 0);
    }
}

// The lowest part id wins where rectangles overlap.
int PartButtonPanel::HitTest(POINT point) const {
    for (int part = 0; part < kParts; ++part)
        if (kPlaceholders[part] && Contains(buttons[part], point)) return part;
    return -1;
}

// ---- Painting

void PartButtonPanel::Paint() {
    PAINTSTRUCT paint;
    const HDC dc = BeginPaint(panel, &paint);
    RECT all;
    GetClientRect(panel, &all);
    // A client area starts at 0, so its right and bottom are its width and height. The buffer is
    // made anew only when one of them has changed.
    if (buffer.Width() != all.right || buffer.Height() != all.bottom)
        buffer.Resize(dc, all.right, all.bottom);
    {
        // The inner block ends the canvas before the buffer is copied to the screen.
        PaneCanvas canvas(buffer.Work(), all);
        // The last pixels inside: a width of 312 has its last column at 311.
        const int right = all.right - 1, bottom = all.bottom - 1;
        canvas.Fill(all, kBackground);
        canvas.Frame(all, kLine);
        // Dark lines at the top and left with white ones at the bottom and right make the panel
        // look sunken.
        canvas.Across(1, right - 1, 1, kBlack);
        canvas.Down(1, 1, bottom - 1, kBlack);
        canvas.Across(1, right, bottom, kWhite);
        canvas.Down(right, 0, bottom, kWhite);
        // Must come before the buttons, which cover the ends of these lines.
        DrawConnectors(canvas);
        for (int part = 0; part < kParts; ++part)
            if (kPlaceholders[part]) DrawButton(canvas, part);
    }
    buffer.Present(dc);
    EndPaint(panel, &paint);
}

// They make a figure of the buttons, which lie above them.
void PartButtonPanel::DrawConnectors(PaneCanvas& canvas) const {
    const auto& at = buttons;
    const auto across = [&](int y, int from, int to) { canvas.Across(from, to, y, kLine); };
    const auto down = [&](int x, int from, int to) { canvas.Down(x, from, to, kLine); };
    // All ends come from the placeholders' rectangles, so the lines follow the layout of the
    // template. Parts of the rig's right side are at the left of the panel, as in a figure that
    // faces the viewer.
    down(MiddleX(at[Head]), at[Head].bottom, at[Pelvis].top);
    across(MiddleY(at[Pony1]), at[Pony2].right, at[Pony1].left);
    across(MiddleY(at[LeftFingers]), at[RightFingers].right, at[LeftFingers].left);
    across(MiddleY(at[Tail]), at[Pelvis].right, at[Tail].left);
    // Halfway between the near edges of pelvis and leg: with the pelvis starting at 100 and the
    // leg ending at 110 the line is at 105, below the one and above the other.
    down((at[Pelvis].left + at[RightLeg].right) / 2, at[Pelvis].bottom, at[RightLeg].top);
    down((at[LeftLeg].left + at[Pelvis].right) / 2, at[Pelvis].bottom, at[LeftLeg].top);
    across(MiddleY(at[LeftToes]), at[LeftLeg].right, at[LeftToes].left);
    across(MiddleY(at[RightToes]), at[RightToes].right - 1, at[RightLeg].left);
}

void PartButtonPanel::DrawButton(PaneCanvas& canvas, int part) const {
    const RECT& box = buttons[part];
    const bool on = filter.Get(part);
    // A part that exists is filled, with the colour when on and grey when off. One that the rig
    // lacks gets only a grey frame on the background.
    if (exists[part]) canvas.Fill(box, on ? colour : kOff);
    canvas.Frame(box, exists[part] && on ? colour : kOff);
    if (exists[part] && part == highlighted) {
        // White above and shadow below make the button look raised. These lines replace parts of
        // the frame, so they come after it.
        canvas.Across(box.left, box.right, box.top, kWhite);
        canvas.Down(box.left, box.top, box.bottom, kWhite);
        canvas.Across(box.left, box.right, box.bottom, kShadow);
        canvas.Down(box.right, box.top, box.bottom, kShadow);
    }
    const int x = MiddleX(box), y = MiddleY(box), left = box.left, top = box.top;
    const auto lines = [&](std::initializer_list<POINT> points) {
        canvas.Lines(std::span(points.begin(), points.size()), kWhite);
    };
    if (part == Horizontal) {
        // A double arrow that grows with the box: edges at 10 and 40 give a shaft from 13 to 37,
        // with heads that reach three pixels back.
        lines({{left + 3, y}, {box.right - 3, y}});
        lines({{left + 6, y + 3}, {left + 3, y}, {left + 6, y - 3}});
        lines({{box.right - 6, y + 3}, {box.right - 3, y}, {box.right - 6, y - 3}});
    } else if (part == Vertical) {
        lines({{x, top + 3}, {x, box.bottom - 3}});
        lines({{x + 3, top + 6}, {x, top + 3}, {x - 3, top + 6}});
        lines({{x + 3, box.bottom - 6}, {x, box.bottom - 3}, {x - 3, box.bottom - 6}});
    } else if (part == Turn) {
        // An arrow head and an open loop that both start at the corner 7, 3. The offsets are fixed
        // from the top left, so this sign does not grow with the box.
        lines({{left + 3, top + 3}, {left + 7, top + 3}, {left + 7, top + 8}});
        lines({{left + 7, top + 3},
               {left + 3, top + 7},
               {left + 3, top + 10},
               {left + 5, top + 12},
               {left + 9, top + 12},
               {left + 11, top + 10},
               {left + 11, top + 6}});
    } else {
        char text[256] = "";
        // The label is the text of the hidden placeholder. GetWindowText cuts it to the buffer and
        // ends it with a null.
        GetWindowText(GetDlgItem(panel, kPlaceholders[part]), text, sizeof text);
        // Centred by halving the free width: a text of 16 in a box of 40 starts 12 from the left.
        canvas.Text(left + (box.right - left - canvas.TextWidth(text)) / 2, y - 6, text,
                    exists[part] ? kWhite : kOff);
    }
}

}  // namespace kavel
