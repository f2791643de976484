// Operations of this folder that are not built yet. Each disappears from here when it is.
#include "platform/windows/unbuilt.h"

#include "kavel/mixer/mix_dialogs.h"
#include "kavel/mixer/mixer.h"
#include "kavel/mixer/mixer_main.h"
#include "platform/host/files/scene_stream.h"

namespace kavel {

// Tracks and clips.

int MXclip::LoadFile(int, const char*, int) {
    Unbuilt("IMXclip::LoadFile");
    return 0;
}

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

void MixerMain::RemoveKavelFromDisplay(KavMaster&) {
    Unbuilt("MixerMain::RemoveKavelFromDisplay");
}

void MixerMain::ClearDisplayedKavs() {
    Unbuilt("MixerMain::ClearDisplayedKavs");
}

void MixerMain::MarkDisplayedKavels() {
    Unbuilt("MixerMain::MarkDisplayedKavels");
}

int MixerMain::RenumberDisplayedKavels() {
    Unbuilt("MixerMain::RenumberDisplayedKavels");
    return 0;
}

void RegisterKavelWithMixer(KavMaster&) {
    Unbuilt("RegisterKavelWithMixer");
}

IOResult SaveNamedSelections(ISave*) {
    Unbuilt("SaveNamedSelections");
    return IO_OK;
}

IOResult LoadNamedSelections(ILoad*) {
    Unbuilt("LoadNamedSelections");
    return IO_OK;
}

void EnumerateReservoirFiles(AssetEnumCallback&, unsigned) {
    Unbuilt("EnumerateReservoirFiles");
}

void MixerMain::AddKavelToDisplay(KavMaster&) {
    Unbuilt("MixerMain::AddKavelToDisplay");
}

void MixerMain::ShowMissingMotionFiles(BaseMixer&) {
    Unbuilt("MixerMain::ShowMissingMotionFiles");
}

void MixerMain::UpdateToolbar() {
    Unbuilt("MixerMain::UpdateToolbar");
}

void MixerMain::MergeHostObjectsFromMotionFile(KavMaster&, const HostObjectAnims&) {
    Unbuilt("MixerMain::MergeHostObjectsFromMotionFile");
}

void MixerMain::PutMixMainRest(int) {
    Unbuilt("MixerMain::PutMixMainRest");
}

void MixerMain::UpdateModeMenu() {
    Unbuilt("MixerMain::UpdateModeMenu");
}

void MixerMain::TimeChanged(int) {
    Unbuilt("MixerMain::TimeChanged");
}

void MixerMain::DeleteSelection() {
    Unbuilt("MixerMain::DeleteSelection");
}

void LoadMixWithDialog(KavMaster&) {
    Unbuilt("LoadMixWithDialog");
}

void SaveMixWithDialog(KavMaster&) {
    Unbuilt("SaveMixWithDialog");
}

}  // namespace kavel
