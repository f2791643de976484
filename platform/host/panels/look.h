// The host's colours, fonts, icons and cursors, and small helpers around the text of controls.
#pragma once

#include "platform/windows/handles.h"

// Colours of the user interface by number.
enum HostColour {
    COLOUR_HEADER = 0,
    COLOUR_HIGHLIGHT = 4,  // of checked buttons, as are the next two
    COLOUR_HIGHLIGHT_2 = 5,
    COLOUR_PANEL = 15,
    COLOUR_TEXT = 30,
    COLOUR_HIGHLIGHT_3 = 38,
    COLOUR_CURVE_X = 44,
    COLOUR_CURVE_Y = 45,
    COLOUR_CURVE_Z = 46,
    COLOUR_TANGENT_HANDLE = 75,
};

class ColorManager {
  public:
    COLORREF Colour(int i) const;
    HBRUSH Brush(int i);  // owned by the host
};

ColorManager* GetColorManager();

// Hue, saturation and value from 0 to 255; the full circle of hues is 256, so red 0, green 85, blue 170.
COLORREF HSVtoRGB(int hue, int saturation, int value);
void RGBtoHSV(COLORREF colour, int* hue, int* saturation, int* value);

void SetDlgFont(HWND dialog);

// Text in the font that is selected in the device context.
SIZE DLGetTextExtent(HDC dc, const char* text);
void DLTextOut(HDC dc, int x, int y, const char* text);

int GetListHieght(HWND combo);  // pixels that the combo needs with its present entries
bool GetClientRectP(HWND window, RECT* area);

// Bracket the time in which a list or edit field has the focus, so that typing runs no shortcuts. Counted.
void DisableAccelerators();
void EnableAccelerators();
bool AcceleratorsEnabled();

// Would append the images of an icon file to the list and answer their number. The host has no icon files, so
// the list stays as it is for good and the answer is 0.
int LoadTAVOFileIcon(const char* baseName, HIMAGELIST images, COLORREF colour, int flag);
