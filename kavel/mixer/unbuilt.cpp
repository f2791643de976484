// Operations of this folder that are not built yet. Each disappears from here when it is.
#include "platform/windows/unbuilt.h"

#include "kavel/mixer/mixer.h"
#include "kavel/mixer/mixer_main.h"
#include "platform/host/files/scene_stream.h"

namespace kavel {

SkeletonRecord* Mixer::GetCurrentAnimation() {
    Unbuilt("Mixer::GetCurrentAnimation");
    return nullptr;
}

void Mixer::ComputeInterval(Interval&, bool) {
    Unbuilt("Mixer::ComputeInterval");
}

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

void MixerMain::ResetSceneMixers(int) {
    Unbuilt("MixerMain::ResetSceneMixers");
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

void Mixer::EvaluatePosture(int) {
    Unbuilt("Mixer::EvaluatePosture");
}

void Mixer::EvaluateMix(int, bool, bool) {
    Unbuilt("Mixer::EvaluateMix");
}

void Mixer::EvaluateTransitionTrack(int, MXtrackgroup&, MXtrack&, SkeletonRecord&, bool) {
    Unbuilt("Mixer::EvaluateTransitionTrack");
}

SourceTime Mixer::EvaluateClipAtTime(MXclip&, int t, bool) {
    Unbuilt("Mixer::EvaluateClipAtTime");
    return {t, t};
}

void CarryClipKeyState(MXtrackgroup&, const SkeletonRecord&, SkeletonRecord&, const SourceTime&) {
    Unbuilt("CarryClipKeyState");
}

void MixerMain::AddKavelToDisplay(KavMaster&) {
    Unbuilt("MixerMain::AddKavelToDisplay");
}

void MixerMain::UpdateToolbar() {
    Unbuilt("MixerMain::UpdateToolbar");
}

void MixerMain::MergeHostObjectsFromMotionFile(KavMaster&, const HostObjectAnims&) {
    Unbuilt("MixerMain::MergeHostObjectsFromMotionFile");
}

void SaveMixerToScene(Mixer&, ISave&) {
    Unbuilt("SaveMixerToScene");
}

bool LoadMixerChunk(Mixer&, ILoad&) {
    Unbuilt("LoadMixerChunk");
    return false;
}

void SaveMixerDisplaySettings(ISave&) {
    Unbuilt("SaveMixerDisplaySettings");
}

void LoadMixerDisplaySettings(ILoad&) {
    Unbuilt("LoadMixerDisplaySettings");
}

void Mixer::CopyFigureFrom(const SkeletonRecord&) {
    Unbuilt("Mixer::CopyFigureFrom");
}

void Mixer::RefitSourcesToFigure() {
    Unbuilt("Mixer::RefitSourcesToFigure");
}

void MixerMain::PutMixMainRest(int) {
    Unbuilt("MixerMain::PutMixMainRest");
}

void MixerMain::UpdateModeMenu() {
    Unbuilt("MixerMain::UpdateModeMenu");
}

void WriteMixerSettingsLines(MixerMain&, IOProcessor&) {
    Unbuilt("WriteMixerSettingsLines");
}

bool ReadMixerSettingsLine(MixerMain&, const std::string&, const std::string&) {
    Unbuilt("ReadMixerSettingsLine");
    return false;
}

}  // namespace kavel
