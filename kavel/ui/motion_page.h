// What the pages of the motion panel have in common. Each keeps the master of the rig that it serves, scrolls
// with the panel when it is dragged, and most have a toolbar.
#pragma once

#include <span>

#include "platform/windows/handles.h"

namespace kavel {

class KavMaster;
enum MotionPage : int;

// What every page's procedure begins with. A new page is the one shown from now on, for the rig that its
// creation hands over.
KavMaster& OpenMotionPage(MotionPage kind, HWND page, LPARAM master);
// The rig, for a message that the page answers itself; null when there is none, or when the panel took the
// message. A page that is destroyed is no longer shown.
KavMaster* GetMasterForMessage(MotionPage kind, HWND page, unsigned message, WPARAM wParam, LPARAM lParam);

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

// A spinner of a page or dialog, and its edit field of a kind of spinner.h. What the control shows may lie
// beyond the range.
void SetUpSpinner(HWND window, int spinner, int edit, double low, double high, float step, int kind);
void SetUpWeightSpinner(HWND window, int spinner, int edit);  // from 0 to 1

// Images with masks, from two strips of the resource library.
HIMAGELIST LoadButtonImages(int width, int height, int count, int images, int masks);

}  // namespace kavel
