/*
 * Keeps a number within limits, shows it as text in an attached field and lets the mouse or typed
 * text change it. `Handle` turns mouse messages into a drag or a click and `Typed` reads text;
 * both lead to `Change`, which limits the value, rewrites the text and sends SPINNER_CHANGED.
 * `ShowValue` sets the value from code and sends that message only on request. The value is a
 * double for every kind; times are held in ticks but typed and dragged in frames.
 */
#include "platform/host/panels/spinner.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <string>

#include "platform/host/core/scene_time.h"
#include "platform/host/panels/fields.h"
#include "platform/windows/control_look.h"
#include "platform/windows/control_procedures.h"
#include "platform/windows/runtime.h"
#include "platform/windows/window.h"

namespace {

// What a spinner's text counts in: times in frames; 0 for fractions.
double UnitOf(int kind) {
    if (kind == SPINNER_TIME) return GetTicksPerFrame();
    return kind == SPINNER_INT || kind == SPINNER_POSITIVE_INT ? 1 : 0;
}

// A drag goes by as much as can be seen.
double VisibleWay(double way, int kind) {
    const double unit = UnitOf(kind);
    return unit ? std::round(way / unit) * unit : way;
}

}  // namespace

ISpinnerControl* GetISpinner(HWND window) {
    return Take<ISpinnerControl>(window);
}

void ReleaseISpinner(ISpinnerControl* spinner) {
    Release(spinner);
}

bool ISpinnerControl::IsWhole() const {
    return UnitOf(kind) > 0;
}

double ISpinnerControl::Clamped(double wanted) const {
    // Rounded first, then limited. A time is rounded to whole ticks here, not to frames.
    if (IsWhole()) wanted = std::round(wanted);
    return std::min(std::max(wanted, low), high);
}

double ISpinnerControl::Step() const {
    double size = std::fabs(value);
    // The second test also keeps zero away from the logarithm, as `SetStep` takes only positive
    // steps. With a step of 0.1, a value of 250 gives 10^(2 - 1) = 10, while 0.5 keeps 0.1.
    if (!autoStep || size < 10 * step) return step;
    return std::max(step, std::pow(10.0, std::floor(std::log10(size)) - 1));
}

void ISpinnerControl::AttachEdit(HWND newEdit, int newKind) {
    // The old field has to let go of this spinner before another takes its place.
    if (ICustEdit* old = Take<ICustEdit>(edit)) {
        old->AttachSpinner(nullptr);
        Release(old);
    }
    edit = newEdit;
    kind = newKind;
    bool positive =
        kind == SPINNER_POSITIVE_INT || kind == SPINNER_POSITIVE_FLOAT || kind == SPINNER_POSITIVE_LENGTH;
    if (positive) low = std::max(low, 0.0);
    if (ICustEdit* field = Take<ICustEdit>(edit)) {
        field->AttachSpinner(Window());
        Release(field);
    }
    ShowText();
}

void ISpinnerControl::SetRange(double newLow, double newHigh, int clamp) {
    low = newLow;
    // Limits in the wrong order shrink to the first: 10 and 5 give 10 to 10.
    high = std::max(newLow, newHigh);
    if (!clamp || noValue) return;
    value = Clamped(value);
    ShowText();
}

void ISpinnerControl::SetStep(float newStep) {
    if (newStep > 0) step = newStep;
}

void ISpinnerControl::SetAutoStep(bool on) {
    autoStep = on;
}

void ISpinnerControl::ShowValue(double newValue, int notify) {
    // NaN would pass through `Clamped` unchanged, since its comparisons are all false.
    if (std::isnan(newValue)) return;
    noValue = false;
    value = Clamped(newValue);
    ShowText();
    if (notify == 1) Tell(SPINNER_CHANGED);
}

int ISpinnerControl::IntValue() const {
    // Limited before the conversion, because int cannot hold every double: 3e9 gives 2147483647.
    return int(std::lround(std::clamp(value, -2147483648.0, 2147483647.0)));
}

void ISpinnerControl::SetNoValue(bool on) {
    // The number stays behind the blank text; `ShowValue` or the next change makes the field show
    // one again.
    noValue = on;
    ShowText();
}

void ISpinnerControl::ShowText() const {
    char text[64] = "";
    if (noValue) {
    } else if (kind == SPINNER_TIME) {
        std::snprintf(text, sizeof text, "%s", TimeToString(IntValue()).c_str());
    } else if (IsWhole()) {
        std::snprintf(text, sizeof text, "%d", IntValue());
    } else {
        TavoLocaleHandler point;
        int decimals = 4;  // of six digits that a hand can set and an eye can read
        // One decimal fewer for each digit beyond two before the point, but at least one: 12.5
        // starts with 4, 250 with 3.
        for (double size = 100; size <= std::fabs(value) && decimals > 1; size *= 10) --decimals;
        if (std::fabs(value) < 1e9)
            std::snprintf(text, sizeof text, "%.*f", decimals, value);
        else
            std::snprintf(text, sizeof text, "%g", value);
        std::string shorter = text;
        // 250.000 is cut to 250.0. A text with an exponent stays whole, since zeros at its end
        // count.
        if (shorter.find('.') != std::string::npos && shorter.find('e') == std::string::npos) {
            size_t last = shorter.find_last_not_of('0');
            shorter.resize(std::max(last + 1, shorter.find('.') + 2));  // one decimal at least
            std::snprintf(text, sizeof text, "%s", shorter.c_str());
        }
    }
    SetWindowText(edit, text);
    InvalidateRect(edit, nullptr, 1);
}

void ISpinnerControl::Change(double wanted) {
    noValue = false;
    value = Clamped(wanted);
    ShowText();
    Tell(SPINNER_CHANGED);
}

// One step of a drag. At the end of the range nothing changes.
void ISpinnerControl::Spin(double wanted) {
    if (noValue || Clamped(wanted) != value) Change(wanted);
}

void ISpinnerControl::Drag(const double* steps, int count, bool accept) {
    double before = value;
    Tell(SPINNER_BUTTON_DOWN);
    // Each step counts from the value at the start: 10 with steps of 1, 2 and 3 gives 11, 12 and
    // 13.
    for (int i = 0; i < count; ++i) Spin(before + VisibleWay(steps[i], kind));
    Tell(SPINNER_BUTTON_UP, accept ? 1 : 0);
}

void ISpinnerControl::Typed(const char* text) {
    TavoLocaleHandler point;
    char* end = nullptr;
    double typed = std::strtod(text ? text : "", &end);
    // A number at the start is enough, so "12 mm" gives 12. Infinity and NaN are refused just as
    // letters are.
    if (end == text || !std::isfinite(typed)) {
        ShowText();  // no number: the old value shows again
        return;
    }
    if (kind == SPINNER_TIME) typed *= GetTicksPerFrame();
    Change(typed);
}

void ISpinnerControl::EndDrag(bool accept) {
    // Cleared first, because ReleaseCapture brings WM_CAPTURECHANGED, which would otherwise end
    // the same drag again as cancelled.
    pressed = false;
    ReleaseCapture();
    if (accept && !moved) {
        // A click: up in the upper half, down in the lower, by a step that can be seen.
        RECT area{};
        GetClientRect(Window(), &area);
        Tell(SPINNER_BUTTON_DOWN);
        const double step = std::max(Step(), UnitOf(kind));
        Spin(valueBefore + (pressedAt < area.bottom / 2 ? step : -step));
        moved = true;
    }
    // A cancelled drag leaves the value where it is; the 0 lets the receiver put the old one back,
    // as `ParamMap::TakeSpinner` does. A cancelled press without movement sends nothing.
    if (moved) Tell(SPINNER_BUTTON_UP, accept ? 1 : 0);
}

LRESULT ISpinnerControl::Handle(unsigned message, WPARAM wParam, LPARAM lParam) {
    int y = GET_Y_LPARAM(lParam);
    switch (message) {
        case WM_ENABLE: EnableWindow(edit, wParam != 0); return 0;
        case WM_LBUTTONDOWN:
            pressed = true;
            moved = false;
            pressedAt = y;
            valueBefore = value;
            SetCapture(Window());
            return 1;
        case WM_MOUSEMOVE:
            // Until the mouse moves up or down, the press can still become a click. After that, a
            // return to the starting height counts too and restores the old value.
            if (!pressed || (!moved && y == pressedAt)) return 0;
            if (!moved) Tell(SPINNER_BUTTON_DOWN);
            moved = true;
            // Measured from the press, with up as positive: for fractions, 10 pixels up at a step
            // of 0.1 add 1.
            Spin(valueBefore + VisibleWay((pressedAt - y) * Step(), kind));
            return 1;
        case WM_LBUTTONUP:
            if (pressed) EndDrag(true);
            return 1;
        case WM_RBUTTONDOWN:
        case WM_CAPTURECHANGED:
            if (pressed) EndDrag(false);
            return 1;
        default: return 0;
    }
}

void ISpinnerControl::Paint(HDC dc, const RECT& area) {
    const int middle = (area.top + area.bottom) / 2, centre = (area.left + area.right) / 2;
    const COLORREF colour = IsEnabled() ? markColour : disabledColour;
    // Both boxes cover the middle row, so the two halves meet without a gap.
    DrawBox(dc, {area.left, area.top, area.right, middle + 1}, IsEnabled() ? buttonColour : panelColour);
    DrawBox(dc, {area.left, middle, area.right, area.bottom}, IsEnabled() ? buttonColour : panelColour);
    DrawArrow(dc, centre, (area.top + middle) / 2, true, colour);
    DrawArrow(dc, centre, (middle + area.bottom) / 2, false, colour);
}
