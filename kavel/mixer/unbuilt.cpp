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

int MXclip::LoadTavoAnimationFile(int, const char*, const char*) {
    Unbuilt("IMXclip8::LoadTavoAnimationFile");
    return 0;
}

int MXtrack::AppendTavoClip(const char*, const char*, int) {
    Unbuilt("IMXtrack8::AppendTavoClip");
    return 0;
}

// The editor.

void EnumerateReservoirFiles(AssetEnumCallback&, unsigned) {
    Unbuilt("EnumerateReservoirFiles");
}

void MixerMain::ShowMissingMotionFiles(BaseMixer&) {
    Unbuilt("MixerMain::ShowMissingMotionFiles");
}

void MixerMain::MergeHostObjectsFromMotionFile(KavMaster&, const HostObjectAnims&) {
    Unbuilt("MixerMain::MergeHostObjectsFromMotionFile");
}

void MixerMain::UpdateTransitionEditors(bool) {
    Unbuilt("MixerMain::UpdateTransitionEditors");
}

bool MixerMain::IsTransitionShown(const MXtrack&, const MXclip&, const MXclip&) const {
    Unbuilt("MixerMain::IsTransitionShown");
    return false;
}

void MixerMain::CloseTransitionEditors(bool) {
    Unbuilt("MixerMain::CloseTransitionEditors");
}

void MixerMain::CloseReservoirWindow(bool) {
    Unbuilt("MixerMain::CloseReservoirWindow");
}

void MixerMain::OpenTransitionEditor() {
    Unbuilt("MixerMain::OpenTransitionEditor");
}

bool MixerMain::AddClipFilesToTrack() {
    Unbuilt("MixerMain::AddClipFilesToTrack");
    return false;
}

bool MixerMain::AddReservoirClipsToTrack() {
    Unbuilt("MixerMain::AddReservoirClipsToTrack");
    return false;
}

bool MixerMain::ReplaceClipSourcesWithFile() {
    Unbuilt("MixerMain::ReplaceClipSourcesWithFile");
    return false;
}

bool MixerMain::ReplaceClipSourcesFromReservoir() {
    Unbuilt("MixerMain::ReplaceClipSourcesFromReservoir");
    return false;
}

bool MixerMain::ConvertScriptToClips() {
    Unbuilt("MixerMain::ConvertScriptToClips");
    return false;
}

void MixerMain::ShowMixerDestinationFileDialog() {
    Unbuilt("MixerMain::ShowMixerDestinationFileDialog");
}

void MixerMain::RunClipFileCommand() {
    Unbuilt("MixerMain::RunClipFileCommand");
}

void MixerMain::RunTransitionFileCommand() {
    Unbuilt("MixerMain::RunTransitionFileCommand");
}

void MixerMain::OpenReservoirWindow() {
    Unbuilt("MixerMain::OpenReservoirWindow");
}

void MixerMain::RefreshReservoirWindow() {
    Unbuilt("MixerMain::RefreshReservoirWindow");
}

void MixerMain::AddHostObjectMixer() {
    Unbuilt("MixerMain::AddHostObjectMixer");
}

void MixerMain::EditSelectedHostObjectMixer() {
    Unbuilt("MixerMain::EditSelectedHostObjectMixer");
}

}  // namespace kavel
