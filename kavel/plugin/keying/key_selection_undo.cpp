/*
 * Puts the key selection of one control, and the curve values selected with it, into the host's
 * undo. PutKeySelSave must run before the selection changes, since the object reads the state to
 * go back to when it is made. The state to go forward to is read in Restore, so Redo depends on an
 * undo before it. A flag on the control admits one such object until EndHold clears it.
 */
#include "kavel/plugin/keying/key_selection_undo.h"

#include <algorithm>

#include "kavel/curves/curve_handler.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/keying/key_selection.h"
#include "kavel/plugin/keying/node_keys.h"

namespace kavel {
namespace {

// Kinds count from 1 but their bits from 0: kind 3 is stored as 1u << 2, which is 4.
constexpr int CURVE_PARTS[] = {1, 2, 3};

}  // namespace

// In here the name control means the parameter, which hides the weak reference of the same name.
KeySelSave::KeySelSave(KavSlaveControl& control) : control(&control), before(Read(control)) {
    curves.CaptureForUndo(*control.master);
}

// The reference is weak, so callers test the result for null.
KavSlaveControl* KeySelSave::Control() const {
    return static_cast<KavSlaveControl*>(control.Get());
}

// Entry i belongs to key i of the track. Without keys the selection is empty.
KeySelSave::Selection KeySelSave::Read(KavSlaveControl& control) {
    Selection selection;
    const NodeKeys keys(control);
    if (!keys) return selection;
    for (const Key& key : keys.track->keys) {
        KeyState state = {key.selected, key.linkSelected, 0};
        for (int kind : CURVE_PARTS) {
            // The curve handler finds keys by time, not by index.
            if (keys.IsSelected(key) && control.curveHandler->IsCurveKeySelected(key.time, kind))
                state.curveParts |= 1u << (kind - 1);
        }
        selection.push_back(state);
    }
    return selection;
}

// The curve selection is cleared first, since the loop only adds to it. Keys are matched by index,
// and surplus ones on either side are left alone: of 5 saved states and 3 keys the first 3 are
// used.
void KeySelSave::Write(KavSlaveControl& control, const Selection& selection) {
    const NodeKeys keys(control);
    if (!keys) return;
    control.curveHandler->ClearCurveKeySelection();
    const size_t count = std::min(selection.size(), keys.track->keys.size());
    for (size_t i = 0; i < count; ++i) {
        Key& key = keys.track->keys.Edit(i);
        key.selected = selection[i].selected;
        key.linkSelected = selection[i].linkSelected;
        for (int kind : CURVE_PARTS) {
            // The shift binds before the &, so curveParts 5 selects kinds 1 and 3.
            if (selection[i].curveParts & 1u << (kind - 1))
                control.curveHandler->SelectCurveKey(key.time, kind);
        }
    }
    TellChanged(&control);
}

void KeySelSave::Restore(int isUndo) {
    KavSlaveControl* shown = Control();
    if (!shown) return;
    // The present state must be read before Write replaces it.
    if (isUndo) {
        after = Read(*shown);
        curves.CaptureForRedo(*shown->master);
    }
    // Write clears curve keys of this control, so the value curves are restored after it.
    Write(*shown, before);
    curves.RestoreForUndo(*shown->master);
}

void KeySelSave::Redo() {
    KavSlaveControl* shown = Control();
    if (!shown) return;
    Write(*shown, after);
    curves.RestoreForRedo(*shown->master);
}

void KeySelSave::EndHold() {
    if (KavSlaveControl* shown = Control()) shown->Flags() &= ~Animatable::FLAG_RECORDED;
}

// 0 if the selection is the same as before, else 1. A different number of keys counts as a change,
// and so does a control that is gone.
int KeySelSave::Size() {
    KavSlaveControl* shown = Control();
    return !shown || !std::ranges::equal(Read(*shown), before, [](const KeyState& a, const KeyState& b) {
        return a.selected == b.selected && a.curveParts == b.curveParts &&
               HaveSameBits(a.linkSelected, b.linkSelected);
    });
}

// A second call in the same hold does nothing, as it would take a half-changed selection for the
// one to go back to.
void KavSlaveControl::PutKeySelSave() {
    if (!theHold.Holding() || Flags() & FLAG_RECORDED) return;
    theHold.Put(new KeySelSave(*this));
    Flags() |= FLAG_RECORDED;
}

}  // namespace kavel
