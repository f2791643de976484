// The sections of the key-info page, which have controls for what the selected keys hold.
#pragma once

#include <functional>

#include "kavel/figure/page_controls.h"

namespace kavel {

class KavMaster;

struct KeyInfoSections {
    HWND keyParams = nullptr;  // null while the section is not there
    HWND ikKeys = nullptr;
    HWND headTarget = nullptr;
    HWND bodyKeys = nullptr;
    HWND propKeys = nullptr;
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

// What every section does with messages: the rig for those which it has to answer itself, else null.
KavMaster* GetKeySectionMaster(HWND section, unsigned message, WPARAM wParam, LPARAM lParam);
// A spinner's messages. A drag is one undo step, as is a value that was typed; finish ends it.
bool IsSpinnerMessage(unsigned message);
void EditWithKeySpinner(KavMaster& master, unsigned message, bool isAccepted,
                        const std::function<void()>& change, const std::function<void()>& finish);

// The motion is the rig's own, and its keys may be changed.
bool MayEditKeyValues(KavMaster& master);

LRESULT KeyParamsSectionProc(HWND section, unsigned message, WPARAM wParam, LPARAM lParam);
LRESULT IKKeyRolloutProc(HWND section, unsigned message, WPARAM wParam, LPARAM lParam);
LRESULT BodyKeySectionProc(HWND section, unsigned message, WPARAM wParam, LPARAM lParam);
LRESULT PropKeySectionProc(HWND section, unsigned message, WPARAM wParam, LPARAM lParam);
LRESULT HeadTargetRolloutProc(HWND section, unsigned message, WPARAM wParam, LPARAM lParam);

// Both sections have a button, in a toolbar of the same number, to pick a node to follow.
constexpr int FollowButton = 1072;
void FillFollowToolbar(HWND section, int tooltip);
bool IsFollowButtonChecked(HWND section);
void ShowFollowButton(HWND section, bool checked);
void EnableFollowButton(HWND section, bool on);

}  // namespace kavel
