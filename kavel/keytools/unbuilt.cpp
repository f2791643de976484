// Operations of this folder that are not built yet. Each disappears from here when it is.
#include "platform/windows/unbuilt.h"

#include "kavel/engine/posture/twist_links.h"
#include "kavel/keytools/key_info_dialog.h"
#include "kavel/keytools/key_info_sections.h"
#include "kavel/keytools/key_pages.h"
#include "kavel/keytools/key_working_set.h"
#include "kavel/keytools/local_coordinates.h"
#include "kavel/keytools/motion_baking.h"
#include "kavel/keytools/twist_pose_defaults.h"
#include "kavel/plugin/master/master.h"

namespace kavel {

void TVKeyInfo::UpdateDialog() {
    Unbuilt("TVKeyInfo::UpdateDialog");
}

// Which parts may be keyed, and keys on all of them.

// The key-info page.

LRESULT KeyInfoRolloutProc(HWND, unsigned, WPARAM, LPARAM) {
    Unbuilt("KeyInfoRolloutProc");
    return 0;
}

void BindKeyInfoSubWindows(KavMaster*) {
    Unbuilt("BindKeyInfoSubWindows");
}

void KavMaster::InitKeyInfoRollout(HWND window) {
    Unbuilt("KavMaster::InitKeyInfoRollout");
}

void KavMaster::UpdateKeyInfoRollout() {
    Unbuilt("KavMaster::UpdateKeyInfoRollout");
}

void KavMaster::RefreshKeyInfoUI() {
    Unbuilt("KavMaster::RefreshKeyInfoUI");
}

int GetKeyInfoSectionOffset(HWND) {
    Unbuilt("GetKeyInfoSectionOffset");
    return 0;
}

void KavMaster::LayoutKeyInfoSections() {
    Unbuilt("KavMaster::LayoutKeyInfoSections");
}

bool KavMaster::SelectionHasKeys() {
    Unbuilt("KavMaster::SelectionHasKeys");
    return false;
}

int KavMaster::IsKeyActionEnabled(int action) {
    Unbuilt("KavMaster::IsKeyActionEnabled");
    return 0;
}

void KavMaster::GoToAdjacentKey(bool previous) {
    Unbuilt("KavMaster::GoToAdjacentKey");
}

void KavMaster::SetCurrentKeyTime(int control) {
    Unbuilt("KavMaster::SetCurrentKeyTime");
}

void KavMaster::FinishKeyTimeEdit(int control) {
    Unbuilt("KavMaster::FinishKeyTimeEdit");
}

void KavMaster::UpdateKeyTimeSpinner() {
    Unbuilt("KavMaster::UpdateKeyTimeSpinner");
}

void KavMaster::SetBodyKeyValue(int control) {
    Unbuilt("KavMaster::SetBodyKeyValue");
}

void KavMaster::FinishBodyKeyEdit(int control) {
    Unbuilt("KavMaster::FinishBodyKeyEdit");
}

void KavMaster::UpdateHorizontalKeySection() {
    Unbuilt("KavMaster::UpdateHorizontalKeySection");
}

void KavMaster::UpdateVerticalKeySection() {
    Unbuilt("KavMaster::UpdateVerticalKeySection");
}

void KavMaster::SetPropKeyPosSpace(HWND section) {
    Unbuilt("KavMaster::SetPropKeyPosSpace");
}

void KavMaster::SetPropKeyRotSpace(HWND section) {
    Unbuilt("KavMaster::SetPropKeyRotSpace");
}

void KavMaster::UpdatePropKeySection() {
    Unbuilt("KavMaster::UpdatePropKeySection");
}

void KavMaster::InitKeyParamsSection(HWND section) {
    Unbuilt("KavMaster::InitKeyParamsSection");
}

void KavMaster::UpdateKeyParamsSection() {
    Unbuilt("KavMaster::UpdateKeyParamsSection");
}

void KavMaster::UpdateKeyPositionSpinners() {
    Unbuilt("KavMaster::UpdateKeyPositionSpinners");
}

void KavMaster::ApplyKeyParamsSpinner(WPARAM wParam, HWND section) {
    Unbuilt("KavMaster::ApplyKeyParamsSpinner");
}

void KavMaster::FinishKeyParamsEdit(WPARAM wParam) {
    Unbuilt("KavMaster::FinishKeyParamsEdit");
}

// Links with keys of their own.

// The keyframing-tools page, and which of its buttons work.

LRESULT KeyframingToolsRolloutProc(HWND, unsigned, WPARAM, LPARAM) {
    Unbuilt("KeyframingToolsRolloutProc");
    return 0;
}

void KavMaster::InitKeyframingToolsRollout(HWND window) {
    Unbuilt("KavMaster::InitKeyframingToolsRollout");
}

void KavMaster::UpdateKeyframingToolsRollout() {
    Unbuilt("KavMaster::UpdateKeyframingToolsRollout");
}

void KavMaster::UpdateKeyframingButtonsEnable() {
    Unbuilt("KavMaster::UpdateKeyframingButtonsEnable");
}

void KavMaster::FillXtraTracksCombo(HWND window) {
    Unbuilt("KavMaster::FillXtraTracksCombo");
}

void KavMaster::GetKeyButtonStates(int& maySet, int& mayUpdate, int& third, bool skipComCheck,
                                   bool checkRetarget) {
    Unbuilt("KavMaster::GetKeyButtonStates");
}

bool KavMaster::IsKeyToolActionEnabled(int action) {
    Unbuilt("KavMaster::IsKeyToolActionEnabled");
    return false;
}

bool KavMaster::IsLimbGroupSelected(int part) {
    Unbuilt("KavMaster::IsLimbGroupSelected");
    return false;
}

bool KavMaster::IsRetargetedLimbSelected() {
    Unbuilt("KavMaster::IsRetargetedLimbSelected");
    return false;
}

bool KavMaster::SelectionHasKeyAt(int t) {
    Unbuilt("KavMaster::SelectionHasKeyAt");
    return false;
}

// Tracks of the centre of mass, in step with the host's tool.

// Twist poses.

LRESULT TwistPoseRolloutProc(HWND, unsigned, WPARAM, LPARAM) {
    Unbuilt("TwistPoseRolloutProc");
    return 0;
}

bool KavMaster::NextTwistPose() {
    Unbuilt("KavMaster::NextTwistPose");
    return false;
}

bool KavMaster::PreviousTwistPose() {
    Unbuilt("KavMaster::PreviousTwistPose");
    return false;
}

void KavMaster::UpdateTwistPoseRollout() {
    Unbuilt("KavMaster::UpdateTwistPoseRollout");
}

}  // namespace kavel
