/*
 * Answers the host's fixed look: colours by number with their brushes, conversion between RGB and
 * HSV, fonts and measures for controls, cursors, and a count that says whether shortcuts may run.
 * `Brush` goes through `Colour`, so both treat an unknown number alike. The brushes, the cursors
 * and the count are shared by the whole process and have no lock.
 */
#include "platform/host/panels/look.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <map>

#include "platform/host/core/core_interface.h"
#include "platform/windows/control_look.h"
#include "platform/windows/controls.h"
#include "platform/windows/drawing.h"
#include "platform/windows/window.h"

namespace {

struct NumberedColour {
    int number;
    COLORREF colour;
};

constexpr COLORREF OTHER_COLOUR = RGB(160, 160, 160);
constexpr NumberedColour COLOURS[] = {
    {COLOUR_HEADER, RGB(130, 130, 134)},
    {COLOUR_HIGHLIGHT, RGB(255, 226, 120)},
    {COLOUR_HIGHLIGHT_2, RGB(150, 200, 150)},
    {COLOUR_PANEL, panelColour},
    {COLOUR_TEXT, RGB(0, 0, 0)},
    {COLOUR_HIGHLIGHT_3, RGB(120, 190, 235)},
    {COLOUR_CURVE_X, RGB(200, 30, 30)},
    {COLOUR_CURVE_Y, RGB(30, 160, 30)},
    {COLOUR_CURVE_Z, RGB(30, 30, 200)},
    {COLOUR_TANGENT_HANDLE, RGB(90, 90, 220)},
};

constexpr int HUES = 256;  // of the full circle
constexpr int EDIT_LINE_HEIGHT = 20;

int acceleratorsOff = 0;

int Whole(double value) {
    return std::clamp(int(std::lround(value)), 0, 255);
}

}  // namespace

ColorManager* GetColorManager() {
    static ColorManager manager;
    return &manager;
}

COLORREF ColorManager::Colour(int i) const {
    for (const NumberedColour& entry : COLOURS) {
        if (entry.number == i) return entry.colour;
    }
    return OTHER_COLOUR;
}

HBRUSH ColorManager::Brush(int i) {
    static auto* brushes = new std::map<COLORREF, HBRUSH>;  // one for each colour, there to the very end
    COLORREF colour = Colour(i);
    // Numbers with the same colour share a brush. Callers must not delete it, because later calls
    // hand out the same handle.
    auto [found, isNew] = brushes->try_emplace(colour);
    if (isNew) found->second = CreateSolidBrush(colour);
    return found->second;
}

COLORREF HSVtoRGB(int hue, int saturation, int value) {
    // The remainder of a negative number is negative, so the circle is added before the second
    // one: -1 becomes 255 and 256 becomes 0.
    hue = ((hue % HUES) + HUES) % HUES;
    saturation = std::clamp(saturation, 0, 255);
    value = std::clamp(value, 0, 255);
    double sixth = hue * 6.0 / HUES;
    // How much of each colour is there at full saturation: 1 near its own hue, 0 on the far side of the
    // circle.
    auto share = [&](double ownHue) {
        double distance = std::fabs(sixth - ownHue);
        // The way across red may be shorter: 5.5 lies 0.5 from red, not 5.5.
        distance = std::min(distance, 6 - distance);
        return std::clamp(2 - distance, 0.0, 1.0);
    };
    auto channel = [&](double ownHue) {
        // Saturation decides how far a missing share pulls the channel down. Hue 85 with 255 and
        // 255 makes `sixth` 1.99: red has a share of 0.008 and comes out as 2, green as 255, blue
        // as 0.
        return Whole(value * (1 - saturation / 255.0 * (1 - share(ownHue))));
    };
    return RGB(channel(0), channel(2), channel(4));
}

void RGBtoHSV(COLORREF colour, int* hue, int* saturation, int* value) {
    int red = GetRValue(colour), green = GetGValue(colour), blue = GetBValue(colour);
    int most = std::max({red, green, blue});
    int spread = most - std::min({red, green, blue});
    double sixth = 0;
    // A grey has no spread: its hue stays 0 and nothing is divided by zero.
    if (spread > 0) {
        if (most == red) {
            sixth = double(green - blue) / spread;
        } else if (most == green) {
            sixth = 2 + double(blue - red) / spread;
        } else {
            sixth = 4 + double(red - green) / spread;
        }
        // Colours between magenta and red come out negative: RGB(255, 0, 1) gives -0.004, then
        // 5.996 and hue 255.
        if (sixth < 0) sixth += 6;
    }
    // Cut, not rounded, so the hue stays below 256: green gives 2 * 256 / 6 = 85.3, thus 85.
    if (hue) *hue = int(sixth * HUES / 6);
    if (saturation) *saturation = most > 0 ? Whole(255.0 * spread / most) : 0;
    if (value) *value = most;
}

HFONT Interface::ApplicationFont() {
    return static_cast<HFONT>(GetStockObject(SYSTEM_FONT));
}

void SetDlgFont(HWND dialog) {
    auto give = [](HWND window, LPARAM font) {
        SendMessage(window, WM_SETFONT, font, 1);
        return 1;
    };
    LPARAM font = reinterpret_cast<LPARAM>(GetCOREInterface()->ApplicationFont());
    // EnumChildWindows leaves out the dialog itself, so it gets the font here. The 1 from `give`
    // keeps the enumeration going.
    give(dialog, font);
    EnumChildWindows(dialog, give, font);
}

SIZE DLGetTextExtent(HDC dc, const char* text) {
    SIZE size{};
    if (text) GetTextExtentPoint32(dc, text, int(std::strlen(text)), &size);
    return size;
}

void DLTextOut(HDC dc, int x, int y, const char* text) {
    if (text) TextOut(dc, x, y, text, int(std::strlen(text)));
}

int GetListHieght(HWND combo) {
    int entries = int(SendMessage(combo, CB_GETCOUNT, 0, 0));
    int height = int(SendMessage(combo, CB_GETITEMHEIGHT, 0, 0));
    // An empty list still gets one row, and the lower limits also catch a negative error answer.
    // Five entries of 16 pixels need 20 + 80 + 2 = 102.
    return EDIT_LINE_HEIGHT + std::max(entries, 1) * std::max(height, 1) + 2;
}

// The client area as it lies in the window's parent.
bool GetClientRectP(HWND window, RECT* area) {
    if (!area || !GetClientRect(window, area)) return false;
    POINT corner{area->left, area->top};
    ClientToScreen(window, &corner);
    // Without a parent the corner stays in screen coordinates.
    if (HWND parent = GetParent(window)) ScreenToClient(parent, &corner);
    *area = {corner.x, corner.y, corner.x + area->right - area->left, corner.y + area->bottom - area->top};
    return true;
}

void DisableAccelerators() {
    ++acceleratorsOff;
}

void EnableAccelerators() {
    // Stops at zero, so that a surplus call cannot cancel a later `DisableAccelerators`.
    acceleratorsOff = std::max(acceleratorsOff - 1, 0);
}

bool AcceleratorsEnabled() {
    return acceleratorsOff == 0;
}

// Nothing to do, for good: there are no icon files.
int LoadTAVOFileIcon(const char*, HIMAGELIST, COLORREF, int) {
    return 0;
}

HCURSOR Interface::HostCursor(int number) {
    // Shapes that no library defines: each number is a cursor of its own.
    static auto* cursors = new std::map<int, HCURSOR>;
    auto [found, isNew] = cursors->try_emplace(number);
    if (isNew) found->second = LoadCursor(nullptr, number == CURSOR_OVER_NOTHING ? IDC_ARROW : number);
    return found->second;
}

std::string Interface::LengthText(float length) {
    char text[64];
    std::snprintf(text, sizeof text, "%.3f", length);
    return text;
}
