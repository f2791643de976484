// The section for how the body falls and lands: values of the centre of mass's keys.
#include "kavel/keytools/pages/body_key_section.h"
#include "kavel/engine/keying/key_setting.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/keytools/pages/key_info_sections.h"
#include "kavel/keytools/pages/key_info_selection.h"
#include "kavel/keytools/resources.h"
#include "kavel/plugin/keying/part_keying.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/ui/motion_page.h"
#include "kavel/ui/spinner_edit.h"
#include "platform/host/panels/look.h"
#include "platform/host/panels/spinner.h"
#include "platform/windows/window.h"

namespace kavel {
namespace {

using namespace body_key_section;

// Compared with keyInfoSelection.keyInfoMode, to tell which body track the selected key belongs
// to.
enum Mode : int { Vertical = 4, Horizontal = 5 };

void Enable(int spinner, bool on) {
    EnableControl(keyInfoSections.bodyKeys, spinner, on);
}

template <class List>
auto* EditKeyHere(List& list) {
    // The index is checked against this list, as it may be negative or come from a longer track.
    // The result is then null, and callers change only the current value.
    const int key = keyInfoSelection.currentKey;
    return key >= 0 && key < int(list.records.size()) ? &list.records.Edit(key) : nullptr;
}

bool HasKeyNow(const KeyTrack& track) {
    return track.HasKeyAtTime(GetCOREInterface()->GetTime());
}

// Writes to the current posture and to the key, if there is one, so that the shown value and the
// stored one agree while the spinner moves. An id that is none of the three spinners changes
// nothing.
void SetBodyKeyValue(KavMaster& rig, int control) {
    if (!rig.records.record) return;
    SkeletonRecord& record = *rig.records.record;
    const float value = ReadSpinner(keyInfoSections.bodyKeys, control);
    const auto set = [value](auto& current, auto& list, auto field) {
        current.*field = value;
        if (auto* key = EditKeyHere(list)) key->*field = value;
    };
    if (control == BalanceSpinner)
        set(record.horizontalCurrent, record.horizontalKeys, &HorizontalKeyRecord::balanceFactor);
    if (control == FlightSpinner)
        set(record.verticalCurrent, record.verticalKeys, &VerticalKeyRecord::ballisticTension);
    if (control == DynamicsSpinner)
        set(record.verticalCurrent, record.verticalKeys, &VerticalKeyRecord::dynamicsBlend);
}

void FinishBodyKeyEdit(KavMaster& rig, int control) {
    if (!rig.records.record) return;
    // The dynamics value is already in the key, so telling the rig is enough. The other two set
    // the selected parts' keys again.
    if (control == DynamicsSpinner) {
        TellRigChanged(rig, RigChange::Motion);
    } else {
        // Raised only for balance and only during this call. It has to be lowered afterwards, or
        // later keying would run with it too.
        KeepVerticalBlendOnKey = control == BalanceSpinner;
        KeySelectedParts(rig);
        KeepVerticalBlendOnKey = 0;
    }
    RedrawNow();
}

}  // namespace

// True when one of the two phases is START or END and the other is the same or OUTSIDE. So END
// with OUTSIDE counts, but START with END doesn't, nor does OUTSIDE twice, nor any pair with
// INSIDE.
bool IsBallisticTensionKey(const VerticalKeyRecord& key) {
    enum { START, INSIDE, END, OUTSIDE };
    const int a = key.phase[0], b = key.phase[1];
    return (a == END && b >= END) || (a >= END && b == END) || (a == START && (b == START || b == OUTSIDE)) ||
           (a == OUTSIDE && b == START);
}

void UpdateHorizontalKeySection(KavMaster& rig) {
    const HWND section = keyInfoSections.bodyKeys;
    if (!IsKeyInfoPageOpen() || !section || !rig.records.record) return;
    const SkeletonRecord& record = *rig.records.record;
    ShowSpinner(section, BalanceSpinner, record.horizontalCurrent.balanceFactor);
    // Balance can be edited only on the base: a layer's record has another one below it. The value
    // is shown either way.
    Enable(BalanceSpinner, HasKeyNow(*record.horizontalKeys.track) &&
                               keyInfoSelection.keyInfoMode == Horizontal && !record.layerBelow &&
                               MayEditKeyValues(rig));
}

void UpdateVerticalKeySection(KavMaster& rig) {
    const HWND section = keyInfoSections.bodyKeys;
    if (!IsKeyInfoPageOpen() || !section || !rig.records.record) return;
    const SkeletonRecord& record = *rig.records.record;
    const bool isKeyHere = HasKeyNow(*record.verticalKeys.track);
    const bool mayEdit = isKeyHere && keyInfoSelection.keyInfoMode == Vertical && MayEditKeyValues(rig);
    ShowSpinner(section, DynamicsSpinner, record.verticalCurrent.dynamicsBlend);
    Enable(DynamicsSpinner, mayEdit);
    // Judged by the current values, which stand for the key only when there is one at this time;
    // hence the test for a key first. Elsewhere the field is shown without a value, so that a
    // leftover number isn't taken for a setting.
    const bool isFlight = isKeyHere && IsBallisticTensionKey(record.verticalCurrent);
    isFlight ? ShowSpinner(section, FlightSpinner, record.verticalCurrent.ballisticTension)
             : ShowNoValue(section, FlightSpinner);
    Enable(FlightSpinner, mayEdit && isFlight);
}

LRESULT BodyKeySectionProc(HWND section, unsigned message, WPARAM wParam, LPARAM lParam) {
    // Handled before the rig is looked up, so the spinners have their ranges before any value is
    // shown in them.
    if (message == WM_INITDIALOG) {
        keyInfoSections.bodyKeys = section;
        SetDlgFont(section);
        SetUpSpinner(section, BalanceSpinner, BalanceEdit, 0, 2, 0.1f, SPINNER_POSITIVE_FLOAT);
        SetUpSpinner(section, FlightSpinner, FlightEdit, 0, 1, 0.01f, SPINNER_POSITIVE_FLOAT);
        SetUpSpinner(section, DynamicsSpinner, DynamicsEdit, 0, 1, 0.01f, SPINNER_POSITIVE_FLOAT);
        return 1;
    }
    KavMaster* rig = GetKeySectionMaster(section, message, wParam, lParam);
    // Comes before the return for a missing rig, so the handle is cleared in any case. With it
    // null, the update functions above do nothing.
    if (message == WM_DESTROY) keyInfoSections.bodyKeys = nullptr;
    if (!rig || !IsSpinnerMessage(message)) return 0;
    const int id = LOWORD(wParam);
    // Both functions hold copies of the rig pointer and the id, not references to locals of this
    // call. The first writes the value, the second completes the edit.
    EditWithKeySpinner(
        *rig, message, wParam, [=] { SetBodyKeyValue(*rig, id); }, [=] { FinishBodyKeyEdit(*rig, id); });
    return 0;
}

}  // namespace kavel
