// A rig's mix, its mixdown, and how mixers are shown, in the scene.
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/files/dialogs/file_dialogs.h"
#include "kavel/files/motions/scene_motion.h"
#include "kavel/mixer/mix_records.h"
#include "kavel/mixer/window/mixer_main.h"
#include "platform/host/files/scene_stream.h"

namespace kavel {
namespace {

// The chunks of the mixdown follow its own, which holds something only when it is played in place of the mix.
bool ReadMixdown(Mixer& mixer, ILoad& load) {
    // Leaves the Mixdown chunk first, since the motion lies in separate chunks after it and not
    // inside it. The loop then takes one motion chunk at a time until ReadMotionFromScene says
    // that the record is done. A failed read, a chunk that is no part of a motion, or running out
    // of chunks before the end gives false.
    SkeletonRecord& mixdown = mixer.MixdownAnim();
    load.LeaveChunk();
    while (load.NextChunk() == IO_OK) {
        const SceneMotionChunk chunk = ReadMotionFromScene(nullptr, mixdown, load);
        if (chunk.failed || !chunk.handled) return false;
        if (chunk.recordDone) return true;  // whoever reads the rig leaves the last one
        load.LeaveChunk();
    }
    return false;
}

}  // namespace

void SaveMixerToScene(Mixer& mixer, ISave& save) {
    MIX_IOProcessor stream;
    stream.OpenForWrite(save);
    MixWriter writer(stream);
    writer.WriteVersion();
    writer.WriteBalance(mixer);
    stream.WriteTag(mixtag::Mix);
    stream.WriteInt(mixer.colour);
    writer.WriteTrackgroups(mixer);
    stream.EndTag();
    if (mixer.mixdownValid) {
        stream.WriteTag(mixtag::Mixdown);
        if (mixer.IsPlayingMixdown()) stream.WriteInt(mixer.mode);
        stream.EndTag();
    }
    stream.Close();
    // Must come after the Mixdown chunk and after Close: the motion goes to save directly, and
    // ReadMixdown looks for its chunks right behind that one.
    if (mixer.mixdownValid) WriteMotionToScene(mixer.MixdownAnim(), save, false);
}

bool LoadMixerChunk(Mixer& mixer, ILoad& load) {
    const int chunk = load.ChunkId();
    if (chunk < mixtag::Version || chunk > mixtag::Mixdown) return false;
    if (chunk == mixtag::Mixdown) {
        // Stays RawMix when the chunk is empty, which is how a valid mixdown that was not being
        // played is saved.
        int played = Mixer::RawMix;
        load.Read(played);
        mixer.mixdownValid = ReadMixdown(mixer, load);
        // A mixdown that could not be read is not played, even if the scene says it was.
        mixer.mode = mixer.mixdownValid && played == Mixer::MixdownMode ? Mixer::MixdownMode : Mixer::RawMix;
        mixer.ComputeInterval(mixer.mixdownRange, true);
        return true;
    }
    MIX_IOProcessor stream;
    stream.OpenForRead(load);
    MixReader reader(stream, mixer, mixer.sceneVersion, ResolveQuietPromptMode(AskUser));
    if (chunk == mixtag::Version) {
        reader.ReadVersion();
        // Kept on the mixer because each call makes a new MixReader, which needs the version to
        // read the chunks that follow.
        mixer.sceneVersion = reader.Version();
    } else if (!reader.ReadBalance(chunk)) {
        // The colour comes before the trackgroups, as SaveMixerToScene writes them.
        // TakeTrackgroups is skipped if the stream went bad on the way.
        stream.ReadInt(&mixer.colour);
        reader.ReadTrackgroups();
        if (stream.IsGood()) reader.TakeTrackgroups();
    }
    stream.Close();
    return true;
}

// ---- The editor

namespace {

// The order here is the file format: the values are saved without names, so saving and loading
// have to walk the same list. A setting put in the middle would shift the later ones when a scene
// saved before is loaded.
template <class Action>
void ForEachDisplaySetting(Action action) {
    for (int* value : {&mixerOptions.showTgRangebars, &mixerOptions.showWgtCurves,
                       &mixerOptions.showTimeWarps, &mixerOptions.showClipBounds, &mixerOptions.showGlobal,
                       &mixerOptions.showClipNames, &mixerOptions.showClipScale, &mixerOptions.showTransStart,
                       &mixerOptions.showTransEnd, &mixerOptions.showBalance})
        action(*value);
    action(mixdownOptions.maxKneeAngle);
    for (int* value :
         {&mixdownOptions.continuityRange, &mixdownOptions.filterHyperExtLegs, &mixdownOptions.keyPerFrame,
          &mixdownOptions.preserveIK, &mixdownOptions.showMixdownOpts})
        action(*value);
}

}  // namespace

void SaveMixerDisplaySettings(ISave& save) {
    ForEachDisplaySetting([&](auto& value) { save.Write(value); });
}

void LoadMixerDisplaySettings(ILoad& load) {
    ForEachDisplaySetting([&](auto& value) { load.Read(value); });
}

}  // namespace kavel
