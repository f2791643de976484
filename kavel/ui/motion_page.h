// What the pages of the motion panel have in common. Each keeps the master of the rig that it serves, scrolls
// with the panel when it is dragged, and most have a toolbar.
#pragma once

#include <span>

#include "platform/windows/handles.h"

namespace kavel {

class KavMaster;

void SetPageMaster(HWND page, LPARAM master);  // as the page's creation hands it over
KavMaster* GetPageMaster(HWND page);           // null before that

// Drags of the page go to the panel. True when the message was one of them. For a section of a page, offset
// is how far down it lies.
bool PassMouseToPanel(HWND page, unsigned message, WPARAM wParam, LPARAM lParam, int offset = 0);

struct PageButton {
    int id;
    int kind;        // of buttons.h
    int firstImage;  // the next one is for the disabled button
    int tooltip;     // a text's number; 0: none
    bool startsGroup = false;
};

struct PageButtonSize {
    int imageWidth = 16, imageHeight = 15;
    int width = 24, height = 23;
    int gap = 7;  // before a group
};

void FillPageToolbar(HWND toolbar, HIMAGELIST images, std::span<const PageButton> buttons,
                     const PageButtonSize& size = {});

// A spinner for values from 0 to 1, and its edit field.
void SetUpWeightSpinner(HWND page, int spinner, int edit);
// The same for values from 0 up. What the control shows may lie beyond.
void SetUpPositiveSpinner(HWND page, int spinner, int edit, double most, float step);

// Images with masks, from two strips of the resource library.
HIMAGELIST LoadButtonImages(int width, int height, int count, int images, int masks);

}  // namespace kavel
