/*
 * Keeps a page's choice of tracks and time in step with its buttons and spinners, and turns that
 * choice into a track list and an interval. Showing a choice and taking a click both go through
 * the same two arrays of button ids. Opening first sets the frames from the animation range, while
 * showing alone leaves them as they are.
 */
#include "kavel/workbench/window/track_choice.h"

#include <array>
#include <climits>

#include "kavel/workbench/resources.h"
#include "kavel/workbench/shown_tracks.h"
#include "kavel/workbench/window/panel_fields.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/core/scene_time.h"
#include "platform/windows/controls.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

// A button's position here is the number kept in trackScope or rangeMode. Tracks() and Range()
// test those numbers, so another order would change what a click means.
constexpr int kScopes[] = {analyse_page::ShownTracks, analyse_page::AllTracks},
              kRanges[] = {analyse_page::AtAllKeys, analyse_page::InAnimationRange, analyse_page::InFrames};

std::array<PanelField, 2> Fields(TrackChoice& choice) {
    constexpr double kMost = 99999999;
    return {{{analyse_page::FirstFrameSpinner, analyse_page::FirstFrameEdit, 1, 0, kMost, &choice.firstFrame},
             {analyse_page::LastFrameSpinner, analyse_page::LastFrameEdit, 1, 0, kMost, &choice.lastFrame}}};
}

}  // namespace

std::vector<KavSlaveControl*> TrackChoice::Tracks() const {
    const std::vector<KavSlaveControl*> shown = GetShownTracks();
    return trackScope == 1 && !shown.empty() ? GetWorkbenchTracks() : shown;
}

std::optional<Interval> TrackChoice::Range() const {
    if (rangeMode == 0) return std::nullopt;
    if (rangeMode == 1) return GetCOREInterface()->GetAnimRange();
    const int end = GetCOREInterface()->GetAnimRange().End();
    // At 160 ticks a frame, for example, frame 13421772 is still multiplied; 13421773 would
    // overflow an int and gives `end`.
    const auto timeOf = [end](int frame) {  // so many frames that there is no such time: to the end
        return frame > INT_MAX / GetTicksPerFrame() ? end : frame * GetTicksPerFrame();
    };
    return Interval(timeOf(firstFrame), timeOf(lastFrame));
}

void OpenTrackChoice(HWND page, TrackChoice& choice) {
    const Interval range = GetCOREInterface()->GetAnimRange();
    // Integer division drops a part of a frame: tick 250 at 160 ticks a frame becomes frame 1.
    choice.firstFrame = range.Start() / GetTicksPerFrame();
    choice.lastFrame = range.End() / GetTicksPerFrame();
    ShowTrackChoice(page, choice);
}

void ShowTrackChoice(HWND page, TrackChoice& choice) {
    ShowPanelFields(page, Fields(choice));
    for (int i = 0; i < 2; ++i) CheckDlgButton(page, kScopes[i], i == choice.trackScope);
    for (int i = 0; i < 3; ++i) CheckDlgButton(page, kRanges[i], i == choice.rangeMode);
}

bool ChangeTrackChoice(HWND page, TrackChoice& choice, unsigned message, WPARAM wParam) {
    if (StorePanelField(page, Fields(choice), message, wParam)) return true;
    if (message != WM_COMMAND || HIWORD(wParam) != BN_CLICKED) return false;
    for (int i = 0; i < 2; ++i) {
        if (LOWORD(wParam) != kScopes[i]) continue;
        choice.trackScope = i;
        return true;
    }
    for (int i = 0; i < 3; ++i) {
        if (LOWORD(wParam) != kRanges[i]) continue;
        choice.rangeMode = i;
        return true;
    }
    return false;
}

}  // namespace kavel
