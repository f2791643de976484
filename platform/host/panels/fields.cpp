/*
 * Implements the edit, status, image, swatch and graph controls on top of CustomControl, which
 * delivers their messages and paint calls. The edit field keeps the text from before the user's
 * typing in "typed" until Return, Escape, a loss of focus or a text set by program settles it.
 * Return gives the new text to the attached spinner first and then tells the parent. The swatch
 * previews colours while the picker runs and reports a final colour when it closes.
 */
#include "platform/host/panels/fields.h"

#include <algorithm>
#include <utility>

#include "platform/host/panels/host_dialogs.h"
#include "platform/host/panels/look.h"
#include "platform/host/panels/spinner.h"
#include "platform/windows/control_look.h"
#include "platform/windows/controls.h"
#include "platform/windows/drawing.h"
#include "platform/windows/image_list.h"
#include "platform/windows/runtime.h"
#include "platform/windows/window.h"

ICustEdit* GetICustEdit(HWND window) {
    return Take<ICustEdit>(window);
}

void ReleaseICustEdit(ICustEdit* edit) {
    Release(edit);
}

ICustImage* GetICustImage(HWND window) {
    return Take<ICustImage>(window);
}

void ReleaseICustImage(ICustImage* image) {
    Release(image);
}

void ICustEdit::GetText(char* buffer, int size) const {
    // With no buffer or no room, nothing is written.
    if (buffer && size > 0) CopyText(buffer, size, Text());
}

void ICustEdit::Type(const char* text) {
    // The first change stores the original text and later ones keep it: from "5", typing 1 and 2
    // gives "51" and "512", while "typed" stays "5".
    const std::string before = typed.value_or(Text());
    SetText(text);
    // Put back after SetText, because the WM_SETTEXT that it causes clears "typed".
    typed = before;
    Tell(WM_COMMAND, EDIT_CHANGED);
}

void ICustEdit::PressReturn() {
    // Holds for the length of the calls below, which is when ReturnPressed answers true.
    returnPressed = true;
    // The spinner comes before the parent, so a parent that reads the spinner finds the new value.
    GiveToSpinner();
    if (reportsReturn) Tell(WM_COMMAND, EDIT_CHANGED);
    Tell(EDIT_RETURN);
    returnPressed = false;
}

void ICustEdit::GiveToSpinner() {
    if (!typed) return;
    // Cleared before the spinner is called, so the same typing is not handed over twice.
    typed.reset();
    if (ISpinnerControl* bound = GetISpinner(spinner)) {
        bound->Typed(Text().c_str());
        ReleaseISpinner(bound);
    }
}

LRESULT ICustEdit::Handle(unsigned message, WPARAM wParam, LPARAM) {
    switch (message) {
        case WM_LBUTTONDOWN: SetFocus(Window()); return 1;
        // Any selection range counts as the whole text.
        case EM_SETSEL: allSelected = true; return 1;
        case WM_CHAR: {
            // With everything selected, a character replaces the text and a backspace empties it.
            std::string text = allSelected ? "" : Text();
            allSelected = false;
            // Removes one whole UTF-8 character: first the continuation bytes (binary 10xxxxxx),
            // then the lead byte. For C3 A9 both bytes go.
            if (wParam == VK_BACK) {
                while (!text.empty() && (text.back() & 0xC0) == 0x80) text.pop_back();
                if (!text.empty()) text.pop_back();
            } else if (wParam < 0x80) {
                text += char(wParam);
            } else {
                // Encodes the code point as UTF-8, with "followers" counting the bytes after the
                // lead byte. 0x20AC has two: the lead is E0 | 2 = E2, then come 82 and AC.
                int followers = wParam < 0x800 ? 1 : wParam < 0x10000 ? 2 : 3;
                constexpr unsigned LEADS[] = {0, 0xC0, 0xE0, 0xF0};
                text += char(LEADS[followers] | (wParam >> (6 * followers)));
                while (followers-- > 0) text += char(0x80 | ((wParam >> (6 * followers)) & 0x3F));
            }
            Type(text.c_str());
            return 1;
        }
        // Claims Return from the dialog, which would otherwise use it for its default button.
        case WM_GETDLGCODE: return wParam == VK_RETURN ? DLGC_WANTALLKEYS : 0;
        case WM_KEYDOWN:
            if (wParam == VK_RETURN) PressReturn();
            // Escape restores the text from before typing. The exchanged temporary lives until
            // SetText returns, although WM_SETTEXT resets "typed" meanwhile.
            if (wParam == VK_ESCAPE && typed) SetText(std::exchange(typed, std::nullopt)->c_str());
            return 1;
        case WM_SETTEXT: typed.reset(); return 0;
        case WM_KILLFOCUS:
            // Losing the focus acts as Return only if the text really differs: "5" changed to "51"
            // and back to "5" reports nothing.
            if (typed && *typed != Text()) PressReturn();
            typed.reset();
            return 0;
        default: return 0;
    }
}

void ICustEdit::Paint(HDC dc, const RECT& area) {
    DrawBox(dc, area, IsEnabled() ? fieldColour : panelColour);
    SetBkMode(dc, TRANSPARENT);
    SetTextColor(dc, IsEnabled() ? GetColorManager()->Colour(COLOUR_TEXT) : disabledColour);
    DLTextOut(dc, area.left + 3, (area.top + area.bottom - textHeight + 2) / 2, Text().c_str());
}

// The base SetText is not virtual, so the immediate repaint happens only in calls made through
// ICustStatus.
void ICustStatus::SetText(const char* text) {
    CustomControl::SetText(text);
    UpdateWindow(Window());
}

void ICustStatus::SetFormat(int newFormat) {
    format = newFormat;
    Repaint();
}

void ICustStatus::Paint(HDC dc, const RECT& area) {
    FillRect(dc, &area, GetColorManager()->Brush(COLOUR_PANEL));
    SetBkMode(dc, TRANSPARENT);
    SetTextColor(dc, GetColorManager()->Colour(COLOUR_TEXT));
    std::string text = Text();
    int spare = area.right - area.left - DLGetTextExtent(dc, text.c_str()).cx;
    // In a field 200 wide, text 80 wide leaves 120 spare and starts 60 in. Text wider than the
    // field starts at the left edge.
    DLTextOut(dc, area.left + (format == CENTRED ? std::max(spare / 2, 0) : 2), area.top + 1, text.c_str());
}

// The width and height are ignored. The image list is only referred to; ClearImage drops the
// pointer without destroying the list.
void ICustImage::SetImage(HIMAGELIST newImages, int newIndex, int, int) {
    images = newImages;
    index = newIndex;
    Repaint();
}

void ICustImage::ClearImage() {
    images = nullptr;
    Repaint();
}

void ICustImage::Paint(HDC dc, const RECT& area) {
    FillRect(dc, &area, GetColorManager()->Brush(COLOUR_PANEL));
    if (images) ImageList_Draw(images, index, dc, area.left, area.top, ILD_NORMAL);
}

void IColourSwatch::SetColour(COLORREF newColour, int notify) {
    // Keeps the three colour bytes and drops the top one.
    colour = newColour & 0xFFFFFF;
    Repaint();
    if (notify == 1) Tell(SWATCH_CHANGED, 1);
}

void IColourSwatch::PickColour() {
    struct Follower : HSVCallback {
        explicit Follower(IColourSwatch& swatch) : swatch(swatch) {}
        void ColourChanged(COLORREF picked, bool buttonUp) override {
            swatch.SetColour(picked);
            // The button-up colour is not reported here, as the final message follows when the
            // picker returns.
            if (!buttonUp) swatch.Tell(SWATCH_CHANGED, 0);
        }
        IColourSwatch& swatch;
    } follower(*this);
    COLORREF before = colour;
    bool accepted = HSVDlg_Do(GetParent(Window()), colour, nullptr, &follower, title.c_str());
    // Dragging has already overwritten the colour, so a refusal puts back the earlier one. The
    // final message goes out either way, which lets the parent undo its preview.
    SetColour(accepted ? colour : before, 1);
}

LRESULT IColourSwatch::Handle(unsigned message, WPARAM, LPARAM) {
    // The press is only claimed; the picker opens on release.
    if (message == WM_LBUTTONDOWN) return 1;
    if (message != WM_LBUTTONUP) return 0;
    PickColour();
    return 1;
}

void IColourSwatch::Paint(HDC dc, const RECT& area) {
    HBRUSH brush = CreateSolidBrush(colour);
    FillRect(dc, &area, brush);
    FrameRect(dc, &area, static_cast<HBRUSH>(GetStockObject(BLACK_BRUSH)));
    DeleteObject(brush);
}

LRESULT ITcbGraph::Handle(unsigned message, WPARAM, LPARAM lParam) {
    if (message != TCB_GRAPH_VALUES || !lParam) return 0;
    // The sender must point to five floats. They are copied during the call, so a local array will
    // do.
    std::copy_n(reinterpret_cast<const float*>(lParam), values.size(), values.begin());
    Repaint();
    return 1;
}

// The speed around a key as a row of bars: tension draws them together, bias leans them over, the eases thin
// them out towards their ends.
void ITcbGraph::Paint(HDC dc, const RECT& area) {
    FillRect(dc, &area, static_cast<HBRUSH>(GetStockObject(WHITE_BRUSH)));
    constexpr int BARS = 12;
    int middle = (area.left + area.right) / 2, height = area.bottom - area.top;
    for (int i = -BARS; i <= BARS; ++i) {
        // Runs from -1 to 1 over 25 bars. The factor 1 - along * along is 1 in the middle and 0 at
        // the ends, so tension, bias and continuity leave the outermost bars to the eases.
        float along = i / float(BARS);
        float lean = values[BIAS] * (1 - along * along);
        // With tension 1, the bar at 0.5 gets a spread of 1 - 0.5 * 0.75 = 0.625 and moves in to
        // 0.3125.
        float spread = 1 - values[TENSION] * 0.5f * (1 - along * along);
        float ease = along < 0 ? values[EASE_TO] : values[EASE_FROM];
        float x = along * spread * (1 - ease * 0.5f) + lean * 0.2f;
        int bar = middle + int(x * (area.right - area.left) * 0.4f);
        // Only the size of continuity shows, not its sign. At height 60, a value of 1 or -1
        // shortens the middle bar by 12.
        int shorter = int(std::abs(values[CONTINUITY]) * height * 0.2f * (1 - along * along));
        MoveToEx(dc, bar, area.bottom - 1, nullptr);
        LineTo(dc, bar, area.top + height / 3 + shorter);
    }
}
