// What the pages of the motion panel have in common. All serve the panel's rig, scroll with the panel when it
// is dragged, and most have a toolbar.
#pragma once

#include <span>

#include "platform/windows/handles.h"

namespace kavel {

class KavMaster;
enum MotionPage : int;

// What every page's procedure begins with. A new page is the one shown from now on. Answers the panel's rig.
KavMaster& OpenMotionPage(MotionPage kind, HWND page);
// The rig, for a message that the page answers itself; null when there is none, or when the panel took the
// message. A page that is destroyed is no longer shown.
KavMaster* GetMasterForMessage(MotionPage kind, HWND page, unsigned message, WPARAM wParam, LPARAM lParam);
// The same for a section of a page, which lies some pixels down.
KavMaster* GetMasterForSection(HWND page, int offset, unsigned message, WPARAM wParam, LPARAM lParam);

// Windows beside the panel keep the rig that they were opened for.
void SetWindowMaster(HWND window, LPARAM master);  // as the window's creation hands it over
KavMaster* GetWindowMaster(HWND window);           // null before that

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
