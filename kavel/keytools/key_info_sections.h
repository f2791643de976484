// The sections of the key-info page, which have controls for what the selected keys hold.
#pragma once

#include "kavel/figure/page_controls.h"

namespace kavel {

struct KeyInfoSections {
    HWND ikKeys = nullptr;  // null while the section is not there
    HWND headTarget = nullptr;
};

inline KeyInfoSections keyInfoSections;

inline bool IsKeyInfoPageOpen() {
    return GetMotionPanel().panelInterface && GetMotionPanel().pages[PageKeyInfo].window;
}

// How far down the page a section lies, in pixels.
int GetKeyInfoSectionOffset(HWND section);

// How hands and feet are held.
enum IKControl : int {
    BlendSpinner = 1096,
    BodySpace = 1097,
    ObjectSpace = 1100,
    TensionSpinner = 1101,
    JoinPivot = 1405,
};

LRESULT HeadTargetRolloutProc(HWND section, unsigned message, WPARAM wParam, LPARAM lParam);

// Both sections have a button, in a toolbar of the same number, to pick a node to follow.
constexpr int FollowButton = 1072;
void FillFollowToolbar(HWND section, int tooltip);
bool IsFollowButtonChecked(HWND section);
void ShowFollowButton(HWND section, bool checked);
void EnableFollowButton(HWND section, bool on);

}  // namespace kavel
