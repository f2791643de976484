/*
 * Ties a mix to the group of host objects that owns it. Names, nodes and clip sources that wait to
 * be resolved are kept by the owner, and a change in the mix is passed on to the master's slaves.
 * The owner may be null: then these calls do nothing or answer empty, while trackgroups can still
 * be read. LoadScene reads the chunks that SaveScene writes and depends on their order.
 */
#include "kavel/hostmixer/tavo_mixer.h"

#include "kavel/files/dialogs/file_dialogs.h"
#include "kavel/hostmixer/host_mixers.h"
#include "kavel/mixer/mix_records.h"
#include "kavel/mixer/window/mixer_main.h"
#include "kavel/plugin/command_texts.h"
#include "kavel/ui/resources.h"
#include "platform/host/base/tab.h"
#include "platform/host/edit/hold.h"
#include "platform/host/files/scene_stream.h"

namespace kavel {

MasterTavoClip* TavoMixer::Master() const {
    return owner ? owner->GetMasterTavoClip() : nullptr;
}

// Who asks for the objects after this sees the new mix.
void TavoMixer::SetDirty(bool) {
    // The argument is ignored: every call marks the mix as changed.
    dirty = 1;
    if (MasterTavoClip* const master = Master()) master->InvalidateSlaves();
    InvalidateTrackPane(GetMixerMain());
}

// ---- Files

void TavoMixer::AwaitSource(int clip, const AssetUser& file, const AssetUser& mapFile) {
    if (owner) owner->pendingSources.push_back({clip, file, mapFile});
}

void TavoMixer::ResolveSources() {
    if (owner) owner->ResolvePendingSources();
}

void TavoMixer::SaveScene(ISave& save) {
    MIX_IOProcessor stream;
    stream.OpenForWrite(save);
    MixWriter writer(stream);
    // The version goes first, because LoadScene needs it to read the chunks after it.
    writer.WriteVersion();
    stream.WriteTag(mixtag::Mix);
    stream.WriteInt(colour);
    writer.WriteTrackgroups(*this);
    stream.EndTag();
    writer.WriteHostSpans(*this);
    stream.Close();
}

IOResult TavoMixer::LoadScene(ILoad& load) {
    // Each chunk gets a new reader, so the version is carried from one to the next here. It is 1
    // until a version chunk comes.
    int version = 1;
    IOResult result;
    while ((result = load.NextChunk()) == IO_OK) {
        MIX_IOProcessor stream;
        stream.OpenForRead(load);
        MixReader reader(stream, *this, version, AskUser);
        if (load.ChunkId() == mixtag::Version) {
            reader.ReadVersion();
            version = reader.Version();
        } else if (load.ChunkId() == mixtag::Mix) {
            stream.ReadInt(&colour);
            reader.ReadTrackgroups();
            if (stream.IsGood()) reader.TakeTrackgroups();
        } else if (load.ChunkId() == mixtag::HostSpans && owner) {
            // The spans carry no names and are dealt out by position, so the sources must be
            // waiting already, in the order of saving.
            for (auto& source : owner->pendingSources) {
                const Interval span = reader.ReadHostSpan();
                if (stream.IsGood()) source.span = span;
            }
        }
        stream.Close();
        load.LeaveChunk();
    }
    // IO_END is the normal end of the chunks. Any other code goes to the caller.
    return result == IO_END ? IO_OK : result;
}

// ---- The objects

void TavoMixer::GetNodes(INodeTab& nodes) {
    nodes.SetCount(0);
    if (owner) owner->GetNodes(nodes);
}

void TavoMixer::SetNodes(INodeTab& nodes, int bake) {
    if (owner) RebuildHostMixerNodes(*owner, owner->GetMixerName(), nodes, bake != 0);
    GetNodes(nodes);
}

const char* TavoMixer::GetName() {
    return owner ? owner->GetMixerName().c_str() : "";
}

int TavoMixer::SetName(const char* name) {
    if (!owner || !name) return 0;
    // The mixer's own name counts as success, without an undo step.
    if (const ClipAssociation* const holder = GetTavoMotionClipMaster()->FindByName(name))
        return holder == owner;
    // Within a step that is already open, the rename joins it, and whoever began the step ends it.
    const bool isOwnStep = !theHold.Holding();
    if (isOwnStep) theHold.Begin();
    owner->PutNameUndo();
    owner->SetMixerName(name);
    if (isOwnStep) AcceptUndo(text::Rename);
    return 1;
}

}  // namespace kavel
