// Operations of this folder that are not built yet. Each disappears from here when it is.
#include "platform/windows/unbuilt.h"

#include "kavel/mixer/clip_replacement.h"
#include "kavel/mixer/mix_dialogs.h"
#include "kavel/mixer/mixer.h"
#include "kavel/mixer/mixer_main.h"
#include "kavel/mixer/reservoir.h"
#include "platform/host/files/scene_stream.h"

namespace kavel {

// Tracks and clips.

void BaseMixer::ShowMixer() {
    Unbuilt("IMixer::ShowMixer");
}

// The editor.

void MixerMain::ResetOptions() {
    Unbuilt("MixerMain::ResetOptions");
}

void MixerMain::UpdateLayout(bool) {
    Unbuilt("MixerMain::UpdateLayout");
}

void MixerMain::InvalidateTrackPane() {
    Unbuilt("MixerMain::InvalidateTrackPane");
}

void MixerMain::FitViewToRange() {
    Unbuilt("MixerMain::FitViewToRange");
}

void MixerMain::CloseMixerWindow(bool) {
    Unbuilt("MixerMain::CloseMixerWindow");
}

void MixerMain::CloseDialogs(bool) {
    Unbuilt("MixerMain::CloseDialogs");
}

void MixerMain::MergeHostObjectsFromMotionFile(KavMaster&, const HostObjectAnims&) {
    Unbuilt("MixerMain::MergeHostObjectsFromMotionFile");
}

void MixerMain::TimeChanged(int) {
    Unbuilt("MixerMain::TimeChanged");
}

void MixerMain::ApplyHorizontalScroll() {
    Unbuilt("MixerMain::ApplyHorizontalScroll");
}

void MixerMain::ApplyVerticalScroll(int) {
    Unbuilt("MixerMain::ApplyVerticalScroll");
}

void MixerMain::AutoScroll(POINT) {
    Unbuilt("MixerMain::AutoScroll");
}

void MixerMain::BeginZoomAt() {
    Unbuilt("MixerMain::BeginZoomAt");
}

Interval MixerMain::GetDisplayedInterval(bool) const {
    Unbuilt("MixerMain::GetDisplayedInterval");
    return Interval();
}

void MixerMain::InvalidateSidePanes() {
    Unbuilt("MixerMain::InvalidateSidePanes");
}

int MixerMain::LastVisibleTime() const {
    Unbuilt("MixerMain::LastVisibleTime");
    return 0;
}

unsigned MixerMain::MakeMouseState(WPARAM, LPARAM, POINT&) const {
    Unbuilt("MixerMain::MakeMouseState");
    return 0;
}

void MixerMain::MoveSplitterFeedback(int, bool) {
    Unbuilt("MixerMain::MoveSplitterFeedback");
}

void MixerMain::PaintTrackPane() {
    Unbuilt("MixerMain::PaintTrackPane");
}

void MixerMain::SetStatus(const char*, const char*) {
    Unbuilt("MixerMain::SetStatus");
}

void MixerMain::SetZoom(float) {
    Unbuilt("MixerMain::SetZoom");
}

void MixerMain::UpdateAtTime() {
    Unbuilt("MixerMain::UpdateAtTime");
}

void MixerMain::UpdateDragTarget(POINT, DragKind) {
    Unbuilt("MixerMain::UpdateDragTarget");
}

void MixerMain::UpdateHorizontalScroll() {
    Unbuilt("MixerMain::UpdateHorizontalScroll");
}

void MixerMain::UpdateWeightButtons() {
    Unbuilt("MixerMain::UpdateWeightButtons");
}

void MixerMain::ZoomExtents() {
    Unbuilt("MixerMain::ZoomExtents");
}

void MixerMain::ZoomToDragRegion() {
    Unbuilt("MixerMain::ZoomToDragRegion");
}

float MixerMain::ZoomedBy(float zoom, int) const {
    Unbuilt("MixerMain::ZoomedBy");
    return zoom;
}

void MixerMain::AddHostObjectMixer() {
    Unbuilt("MixerMain::AddHostObjectMixer");
}

void MixerMain::EditSelectedHostObjectMixer() {
    Unbuilt("MixerMain::EditSelectedHostObjectMixer");
}

}  // namespace kavel
