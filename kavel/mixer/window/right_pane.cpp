// The weights of tracks and balances, at the current time or of the selected keys, and the buttons that show
// their curves.
#include <algorithm>

#include "kavel/mixer/commands/editor_step.h"
#include "kavel/mixer/commands/mixer_menus.h"
#include "kavel/mixer/commands/mixer_undo.h"
#include "kavel/mixer/mixer.h"
#include "kavel/mixer/mixer_options.h"
#include "kavel/mixer/resources.h"
#include "kavel/mixer/window/mixer_layout.h"
#include "kavel/mixer/window/mixer_main.h"
#include "kavel/mixer/window/mixer_painting.h"
#include "kavel/mixer/window/pane_editor.h"
#include "kavel/mixer/window/picking.h"
#include "kavel/mixer/window/right_pane.h"
#include "kavel/ui/spinner_edit.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/panels/buttons.h"
#include "platform/host/panels/spinner.h"
#include "platform/windows/window.h"

namespace kavel {
namespace {

// A track, or without one the balance of the mixer.
struct WeightRow {
    // Null only in the row that FindRow returns when no control matches. The methods below need it
    // set.
    BaseMixer* mixer = nullptr;
    MXtrack* track = nullptr;

    // May be null, since the controls are let go when the pane is destroyed.
    RowControls* Controls() const { return (track ? track->controls : mixer->controls).get(); }
    // A reference into the track or mixer, so that OnCurveButton can write the mode through it.
    int& ShowsCurve() const { return track ? track->weightMode : mixer->weightMode; }
    template <class Action>
    void ForEachCurve(Action action) const {
        if (!track) return action(mixer->balanceWeightCurve);
        ForEachWeightCurve(*track, [&](WeightCurve& curve, MXclip*) { action(curve); });
    }
    // The curve that counts at the time, and the time on it.
    WeightCurve* CurveAt(int& t) const {
        if (!track) return &mixer->balanceWeightCurve;
        if (track->tracktype == kTransitionTrack) return &track->weightCurve;
        for (const auto& clip : track->rowA) {
            // Both ends belong to the clip, so where two clips meet the first in the row counts.
            if (t < clip->globstart || t > clip->globend) continue;
            // The caller's time is changed as well: at scene time 1200, a clip that starts at 1000
            // gives 200. The other curves run on scene time and leave it alone.
            t -= clip->globstart;
            return &clip->weightCurve;
        }
        // Between clips there is no curve, and the time stays as it was.
        return nullptr;
    }
};

template <class Action>
void ForEachWeightRow(const MixerMain& editor, Action action) {
    editor.ForEachMixer([&](BaseMixer& mixer) {
        // A minimized mixer has no rows at all, not even its balance. A minimized group loses only
        // its tracks.
        if (mixer.minimized) return;
        for (const auto& group : mixer.trackgroups)
            if (!group->minimized)
                for (const auto& track : group->tracks) action(WeightRow{&mixer, track.get()});
        action(WeightRow{&mixer, nullptr});
    });
}

WeightRow FindRow(const MixerMain& editor, HWND control) {
    WeightRow found;
    ForEachWeightRow(editor, [&](const WeightRow& row) {
        const RowControls* controls = row.Controls();
        // Rows without controls can't match. If none does, the result keeps its null mixer, which
        // callers test for.
        if (controls && (controls->spinnerWindow == control || controls->buttonWindow == control))
            found = row;
    });
    return found;
}

void ShowWeight(const WeightRow& row, int t, bool editable) {
    RowControls& controls = *row.Controls();
    if (!controls.spinner) return;
    WeightCurve::SpinnerState state;
    bool hasValue = false;
    if (row.ShowsCurve()) {
        // The selected keys of all the row's curves are gathered in one temporary curve, so that a
        // layer track's clips give a single value and range between them.
        WeightCurve selected;
        row.ForEachCurve([&](const WeightCurve& curve) {
            for (const WeightKey& key : curve.keys)
                if (key.selected) selected.keys.push_back(key);
        });
        hasValue = selected.GetSelectionSpinnerState(state);
    } else if (const WeightCurve* curve = row.CurveAt(t)) {
        state.value = curve->GetWeightAtTime(t);
        hasValue = true;
    }
    hasValue = hasValue && editable;
    // Kept for TakeWeight, which reads it when the spinner reports a change.
    controls.relativeEdit = hasValue && state.isOffset;
    controls.spinner->Enable(hasValue);
    controls.spinner->SetNoValue(!hasValue);
    if (!hasValue) return;
    controls.spinner->SetRange(state.low, state.high, 0);
    controls.spinner->ShowValue(state.value);
}

void OnCurveButton(MixerMain& editor, HWND button) {
    const WeightRow row = FindRow(editor, button);
    // FindRow also matches spinner windows, so the handle is compared with the button again.
    if (!row.mixer || row.Controls()->buttonWindow != button) return;
    row.ShowsCurve() = row.Controls()->button->Checked();
    // Without the option the curve would not be drawn. Switching a row off leaves the option
    // alone, because it holds for the other rows too.
    if (row.ShowsCurve()) (row.track ? mixerOptions.showWgtCurves : mixerOptions.showBalance) = 1;
    InvalidateTrackPane(editor);
    UpdateToolbar(editor);
}

void TakeWeight(const WeightRow& row) {
    const RowControls& controls = *row.Controls();
    // The clamped weight is for setting. A relative change needs the raw value, which may be
    // negative.
    const float value = controls.spinner->FloatValue(), weight = std::clamp(value, 0.0f, 1.0f);
    if (!row.ShowsCurve()) {
        int t = SnapTimeToFrame(GetCOREInterface()->GetTime());
        // CurveAt has to run first, as it turns the time into the curve's own. Between clips
        // nothing is set.
        if (WeightCurve* curve = row.CurveAt(t)) curve->SetWeightAtTime(weight, t);
    } else if (controls.relativeEdit && IsSpinnerDragged()) {
        float change = value;  // from the press on
        // Every curve may narrow the change before any curve is moved. In a single pass the
        // earlier curves could move further than the later ones allow.
        row.ForEachCurve([&](const WeightCurve& curve) { curve.ClampWeightDelta(change); });
        row.ForEachCurve([&](WeightCurve& curve) { curve.MoveSelectedWeights(change, false); });
    } else {
        row.ForEachCurve([&](WeightCurve& curve) { curve.SetSelectedWeights(weight); });
    }
    row.mixer->SetDirty(false);
}

void OnWeightSpinner(MixerMain& editor, HWND spinner, unsigned message, WPARAM wParam) {
    const WeightRow row = FindRow(editor, spinner);
    if (!row.mixer) return CancelSpinnerEdit();
    // Runs for the undo step: the mixes are put away first, then each curve notes its keys as they
    // are before the change.
    const auto save = [&] {
        PutMixMainRest(editor, UndoMixes);
        row.ForEachCurve([](WeightCurve& curve) { curve.SnapshotKeys(); });
    };
    const auto show = [&] {
        // Does nothing while a spinner is dragged, so in a drag only the scene is redrawn.
        UpdateAtTime(editor);
        GetCOREInterface()->Redraw(GetCOREInterface()->GetTime());
    };
    // The callbacks hold the local row and editor by reference, so they must not be kept beyond
    // this call.
    EditBySpinner(
        message, wParam,
        {.save = save, .change = [&] { TakeWeight(row); }, .undoText = text::ChangeWeight, .show = show});
}

void ReleaseRowControls(MixerMain& editor) {
    // Walks the mixers directly, since ForEachWeightRow would pass over minimized ones. WM_DESTROY
    // reaches the pane before its children are destroyed, so the control windows still exist here.
    editor.ForEachMixer([](BaseMixer& mixer) {
        mixer.controls.reset();
        mixer.ForEachTrack([](MXtrack& track) { track.controls.reset(); });
    });
}

}  // namespace

LRESULT RightPaneProc(HWND window, unsigned message, WPARAM wParam, LPARAM lParam) {
    MixerMain* editor = PaneEditor(window, message, lParam, &MixerWindows::rightPane);
    if (!editor) return 0;
    // Holds a window handle only for commands and spinner messages; the other cases don't use it.
    const HWND control = reinterpret_cast<HWND>(lParam);
    switch (message) {
        case WM_PAINT: PaintRightPane(*editor); return 1;
        case WM_DESTROY: ReleaseRowControls(*editor); return 1;
        case WM_COMMAND: OnCurveButton(*editor, control); return 1;
        default:
            // A dialog procedure answers WM_INITDIALOG with 1 to let Windows set the focus, and 0
            // leaves a message to the default handling.
            if (!IsSpinnerMessage(message)) return message == WM_INITDIALOG;
            OnWeightSpinner(*editor, control, message, wParam);
            return 1;
    }
}

void UpdateAtTime(MixerMain& editor) {
    // Writing into a spinner during a drag would disturb the value that is being dragged.
    if (!editor.windows.rightPane || IsSpinnerDragged()) return;
    const int now = GetCOREInterface()->GetTime();
    const RECT visible = VisiblePart(editor, editor.windows.rightPane);
    ForEachWeightRow(editor, [&](const WeightRow& row) {
        const int top = row.track ? row.track->rowRect.top : row.mixer->heights.balanceRowTop;
        const int bottom = row.track ? row.track->rowRect.bottom : row.mixer->heights.balanceRowBottom;
        // Rows scrolled out of sight keep their old values, so this has to run again after the
        // pane scrolls.
        if (row.Controls() && top < visible.bottom && bottom > visible.top)
            ShowWeight(row, now, editor.tools.weightKeyMovesValue);
    });
}

void UpdateWeightButtons(MixerMain& editor) {
    ForEachWeightRow(editor, [](const WeightRow& row) {
        const RowControls* controls = row.Controls();
        // The mode is a number, so it is made a bool before comparing. Buttons that already agree
        // are not touched.
        if (controls && controls->button && controls->button->Checked() != bool(row.ShowsCurve()))
            controls->button->SetChecked(row.ShowsCurve());
    });
}

}  // namespace kavel
