// A rig's flow in its own files and in the scene.
#include <utility>

#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/files/dialogs/file_dialogs.h"
#include "kavel/files/load_reports.h"
#include "kavel/motionflow/clip_files.h"
#include "kavel/motionflow/flow_records.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/motionflow/resources.h"
#include "kavel/motionflow/script_building.h"
#include "kavel/motionflow/windows/graph_dialog.h"
#include "kavel/plugin/filled_text.h"
#include "kavel/plugin/master/motion_range.h"
#include "platform/host/files/scene_stream.h"

namespace kavel {
namespace {

// The order matters to the reader: the version decides how the rest is read, and scripts find
// their clips by name among those read before. In a scene the scripts also have to come last, as
// LoadSceneChunk hands everything over when it meets them.
void WriteFlow(IOProcessor& stream, const ClipList& clips, const MoFlow& flow) {
    FlowWriter writer(stream);
    writer.WriteSection(flowtag::Version, [&] { stream.WriteInt(kFlowFileVersion); });
    if (stream.GetMode() == IOProcessor::Scene)
        writer.WriteSceneClips(clips);
    else
        writer.WriteSection(flowtag::Clips, [&] { writer.WriteClips(clips); });
    writer.WriteSection(flowtag::Scripts, [&] { writer.WriteScripts(flow.scripts, flow.activeScript); });
}

}  // namespace

int MoFlow::SaveMoFlowFile(const char* path) {
    MFL_IOProcessor stream;
    if (!stream.OpenForWrite(IOProcessor::Text, path)) return 0;
    WriteFlow(stream, Clips(), *this);
    return stream.Close();
}

bool ReadFlowFile(const char* path, FlowContent& content) {
    MFL_IOProcessor stream;
    if (!stream.OpenForRead(IOProcessor::Text, path)) return false;
    // Version 1 holds until a version section says otherwise.
    FlowReader reader(stream, 1, path);
    const bool isRead = ReadSections(stream, [&](int tag) { return reader.ReadSection(tag, content); });
    stream.Close();
    // Both sections have to be there, even if their lists are empty.
    return isRead && reader.HasClips() && reader.HasScripts();
}

// A file that turns out to be damaged changes nothing. Clips that several rigs share aren't replaced for one.
int MoFlow::LoadMoFlowFile(const char* path, int append, int waitCursor, int promptMode) {
    FlowContent content;
    if (sharedFlow || !ReadFlowFile(path, content)) return 0;
    TakeFile(std::move(content), append != 0, waitCursor != 0, promptMode);
    return 1;
}

void MoFlow::TakeFile(FlowContent content, bool append, bool waitCursor, int promptMode) {
    if (IsDefiningScript() && GetGraphWindow().flow.Get() == this) EndScriptDefinition(*this, true);
    PutUndo(1, 0);
    // Counted now, because the content is moved away in the next step.
    const std::size_t added = content.clips.size();
    TakeContent(std::move(content), append);
    // TakeContent puts the new clips in front, so they have the indices from 0 to added - 1. Only
    // their files are loaded here, and only those of active clips; a flow that was replaced loads
    // through LoadSnippetFiles instead.
    for (std::size_t i = 0; append && i < added; ++i) {
        Snippet& clip = *GetSnippet(int(i));
        if (clip.active) clip.LoadFile(clip.motion.get(), waitCursor, promptMode);
    }
    if (!append) LoadSnippetFiles(waitCursor, promptMode, false);
    ActivateTransitions();
    ShowChanges();
    if (uiShown && master) ExtendAnimRangeToMotion(*master);
    RefreshDialogs();
    if (append && promptMode == AskUser) TellMissingClipFiles(ownClips);
}

void MoFlow::TakeContent(FlowContent content, bool append) {
    // An edit has to end before the clips it may concern are deleted.
    EndAnyClipEdit();
    if (!append) {
        DeleteAllSnippets();
        DeleteAllScripts();
        // Found by index while the content still holds its scripts. The pointer stays good after
        // the move below, since only the owning pointers change place. An index out of range, such
        // as -1, gives no active script.
        activeScript = content.activeScript >= 0 && content.activeScript < int(content.scripts.size())
                           ? content.scripts[content.activeScript].get()
                           : nullptr;
    }
    scripts.insert(scripts.begin(), std::make_move_iterator(content.scripts.begin()),
                   std::make_move_iterator(content.scripts.end()));
    bool renamed = false;
    // Backwards, so that adding each in front keeps the file's order: C, B, A go in and stand as
    // A, B, C. Script items point to the clips themselves, so a new name doesn't part them.
    for (std::size_t i = content.clips.size(); i-- > 0;) {
        std::unique_ptr<Snippet>& clip = content.clips[i];
        clip->SetMotion(MakeClipMotion(*this));
        const std::string name = clip->clipName;
        Clips().MakeClipNameUnique(*clip);
        renamed = renamed || clip->clipName != name;
        Clips().AddInFront(std::move(clip));
    }
    // The indices have shifted, so the former selection no longer fits.
    selectedClips.Resize(NumSnippets());
    selectedClips.ClearAll();
    if (renamed) TellOfFile(GetText(text::ClipsRenamed));
}

void MoFlow::SaveToScene(ISave& save) {
    MFL_IOProcessor stream;
    stream.OpenForWrite(save);
    WriteFlow(stream, ownClips, *this);  // shared ones are saved with their flow
    stream.Close();
    if (!sharedFlow) WarnModifiedClips(ownClips);
}

// The chunks come one by one, the version first.
bool MoFlow::LoadSceneChunk(ILoad& load) {
    const int chunk = load.ChunkId();
    if (chunk < flowtag::Version || chunk > flowtag::MotionEnds || chunk == flowtag::Participants)
        return false;
    MFL_IOProcessor stream;
    stream.OpenForRead(load);
    FlowContent content;
    // A new reader serves each chunk. What later chunks need is carried in members: sceneVersion,
    // and loadedClips, which is lent to the content while the chunk is read. Pointers between
    // clips survive these swaps, as the clips themselves don't move.
    FlowReader reader(stream, sceneVersion);
    std::swap(content.clips, loadedClips);
    reader.ReadSection(chunk, content);
    std::swap(content.clips, loadedClips);
    sceneVersion = reader.Version();
    const bool isRead = stream.GetError() != IOProcessor::Failed;
    stream.Close();
    // The last chunk that is needed: the clips gathered so far and the scripts replace the flow's
    // content together.
    if (chunk == flowtag::Scripts && isRead) {
        content.clips = std::exchange(loadedClips, {});
        TakeContent(std::move(content), false);
        for (const auto& clip : ownClips) clip->SetMotion(nullptr);  // made when the rig has all its layers
    }
    return true;
}

}  // namespace kavel
