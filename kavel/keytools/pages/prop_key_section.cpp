// The section for what a prop goes along with: for its place one parent, for its rotation another.
#include "kavel/keytools/pages/prop_key_section.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/keytools/pages/key_info_sections.h"
#include "kavel/keytools/pages/key_info_selection.h"
#include "kavel/keytools/resources.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/resources.h"
#include "kavel/plugin/transforms/carried_props.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "kavel/plugin/window_helpers.h"
#include "platform/host/base/cstr.h"
#include "platform/host/panels/look.h"
#include "platform/windows/controls.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

constexpr int PROP_MODE = 7;

// Gives null unless there is a record, the key info is in prop mode and the selected part is a
// prop, so callers have to test the result. Props are numbered from Prop1: that part gives
// props[0], the next one props[1].
PropRecord* ShownProp(KavMaster& rig) {
    const int part = keyInfoSelection.selectedPart;
    const bool isProp = rig.records.record && keyInfoSelection.keyInfoMode == PROP_MODE && IsPropPartId(part);
    return isProp ? &rig.records.record->props[part - part::Prop1] : nullptr;
}

// Serves both lists; the member pointer says whether the place's or the rotation's parent changes.
void SetParent(KavMaster& rig, HWND section, int id, int PropKeyRecord::*parent) {
    PropRecord* prop = ShownProp(rig);
    const int key = keyInfoSelection.currentKey;
    // The current key can be negative or lie past the end of this prop's keys; then nothing is
    // edited and no undo step is made.
    if (!prop || key < 0 || key >= int(prop->keys.records.size())) return;
    const RigEdit step(rig, text::EditKey);
    // HangPropKey wants both parents, so a copy of the key supplies the one that stays. The stored
    // key is not written here.
    PropKeyRecord hung = prop->keys.records[key];
    hung.*parent = ReadPropParent(GetDlgItem(section, id));
    HangPropKey(rig, prop->keys, key, hung.posSpace, hung.rotSpace);
    // UpdatePropKeySection shows the parents in current, so without this the list would jump back
    // to the old one at the next update.
    prop->current.*parent = hung.*parent;
    RedrawNow();
}

// List items and parent codes share the numbers 0 to 3, so this serves both ways. Anything else
// becomes 0, the world: 2 stays 2, while 7 or the -1 of a list with no choice gives 0.
int PropParentCodeToItem(int code) {
    return code >= 1 && code <= 3 ? code : 0;
}

void SetPropKeyPosSpace(KavMaster& rig, HWND section) {
    SetParent(rig, section, prop_key_section::PlaceParent, &PropKeyRecord::posSpace);
}

void SetPropKeyRotSpace(KavMaster& rig, HWND section) {
    SetParent(rig, section, prop_key_section::RotationParent, &PropKeyRecord::rotSpace);
}

}  // namespace

void FillPropParentCombo(HWND list) {
    constexpr int PARENTS[] = {text::World, text::VerticalHorizontalTurn, text::RightHand,
                               text::LeftHand};  // by the record's number
    SendMessage(list, CB_RESETCONTENT, 0, 0);
    for (int text : PARENTS)
        SendMessage(list, CB_ADDSTRING, 0, reinterpret_cast<LPARAM>(LoadResourceCStr(text).Data()));
}

int ReadPropParent(HWND list) {
    return PropParentCodeToItem(int(SendMessage(list, CB_GETCURSEL, 0, 0)));
}

void ShowPropParent(HWND list, int parent) {
    SendMessage(list, CB_SETCURSEL, PropParentCodeToItem(parent), 0);
}

void UpdatePropKeySection(KavMaster& rig) {
    const HWND section = keyInfoSections.propKeys;
    if (!IsKeyInfoPageOpen() || !section || !rig.records.record) return;
    const PropRecord* prop = ShownProp(rig);
    // The parents can be edited just where the prop has a key at the current time and no layer
    // lies below. Between keys they are still shown, but greyed.
    const bool mayEdit = prop && prop->keys.track->HasKeyAtTime(GetCOREInterface()->GetTime()) &&
                         !rig.records.record->layerBelow && MayEditKeyValues(rig);
    const auto show = [&](int id, int PropKeyRecord::*parent) {
        EnableControl(section, id, mayEdit);
        const HWND list = GetDlgItem(section, id);
        // Item -1 leaves the list blank, so that no prop does not look like a prop in the world.
        prop ? ShowPropParent(list, prop->current.*parent)
             : void(SendMessage(list, CB_SETCURSEL, WPARAM(-1), 0));
    };
    show(prop_key_section::PlaceParent, &PropKeyRecord::posSpace);
    show(prop_key_section::RotationParent, &PropKeyRecord::rotSpace);
}

LRESULT PropKeySectionProc(HWND section, unsigned message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) {
        keyInfoSections.propKeys = section;
        SetDlgFont(section);
        for (int list : {prop_key_section::PlaceParent, prop_key_section::RotationParent})
            FillPropParentCombo(GetDlgItem(section, list));
        return 1;
    }
    KavMaster* rig = GetKeySectionMaster(section, message, wParam, lParam);
    // Stands before the test of rig so that the handle is cleared even when no rig is found.
    if (message == WM_DESTROY) keyInfoSections.propKeys = nullptr;
    if (!rig || message != WM_COMMAND) return 0;
    // Windows sends CBN_SELCHANGE for the user's choice but not for CB_SETCURSEL, so showing a
    // parent does not come back here as an edit.
    if (HIWORD(wParam) == CBN_SELCHANGE) {
        if (LOWORD(wParam) == prop_key_section::PlaceParent) SetPropKeyPosSpace(*rig, section);
        if (LOWORD(wParam) == prop_key_section::RotationParent) SetPropKeyRotSpace(*rig, section);
    }
    SwitchAccelerators(HIWORD(wParam), CBN_SETFOCUS, CBN_KILLFOCUS);
    return 0;
}

}  // namespace kavel
