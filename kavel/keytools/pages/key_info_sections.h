// The sections of the key-info page, which have controls for what the selected keys hold.
#pragma once

#include <functional>

#include "kavel/ui/page_controls.h"

namespace kavel {

class KavMaster;
struct VerticalKeyRecord;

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

HIMAGELIST KeyStepImages();

// What every section does with messages: the rig for those which it has to answer itself, else null.
KavMaster* GetKeySectionMaster(HWND section, unsigned message, WPARAM wParam, LPARAM lParam);
// An edit of keys by one of their spinners.
void EditWithKeySpinner(KavMaster& rig, unsigned message, WPARAM wParam, const std::function<void()>& change,
                        const std::function<void()>& finish);

// The motion is the rig's own, and its keys may be changed.
bool MayEditKeyValues(KavMaster& rig);

LRESULT KeyParamsSectionProc(HWND section, unsigned message, WPARAM wParam, LPARAM lParam);
LRESULT IKKeyRolloutProc(HWND section, unsigned message, WPARAM wParam, LPARAM lParam);
LRESULT BodyKeySectionProc(HWND section, unsigned message, WPARAM wParam, LPARAM lParam);
LRESULT PropKeySectionProc(HWND section, unsigned message, WPARAM wParam, LPARAM lParam);
LRESULT HeadTargetRolloutProc(HWND section, unsigned message, WPARAM wParam, LPARAM lParam);

void ShowPivotButton(bool checked);  // of the mode in which a pivot is clicked; the way out stays open

// A foot leaves the ground here, or comes down: the body flies on one side.
bool IsBallisticTensionKey(const VerticalKeyRecord& key);

// A list of what a prop can go along with.
void FillPropParentCombo(HWND list);
int ReadPropParent(HWND list);
void ShowPropParent(HWND list, int parent);

// The trajectories of what is selected show in the viewports, and so do all buttons for them.
void ShowTrajectories(KavMaster& rig, bool on);

// Both sections have a button, in a toolbar of the same number, to pick a node to follow.
HIMAGELIST FollowImages();  // of such buttons: enabled and disabled
void FillFollowToolbar(HWND section, int tooltip);
bool IsFollowButtonChecked(HWND section);
void ShowFollowButton(HWND section, bool checked);
void EnableFollowButton(HWND section, bool on);

}  // namespace kavel
