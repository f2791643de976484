// Shared flows in files of their own and in the scene.
#include <algorithm>
#include <string>
#include <utility>

#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/files/dialogs/file_dialogs.h"
#include "kavel/files/motions/loaded_motion.h"
#include "kavel/files/motions/scene_motion.h"
#include "kavel/files/resources.h"
#include "kavel/motionflow/clip_files.h"
#include "kavel/motionflow/flow_records.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/motionflow/resources.h"
#include "kavel/motionflow/shared_flow.h"
#include "kavel/plugin/command_texts.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/resources.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/edit/hold.h"
#include "platform/host/files/scene_stream.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

// What a file says of one participant.
struct SharedRig {
    std::string name;
    FlowContent scripts;
    KavMaster* master = nullptr;  // null: the scene lacks it
};

// Everything is gathered here before the scene is touched, so a file that turns out bad leaves the
// scene as it was.
struct SharedFlowContent {
    FlowContent flow;
    float legLength = 0;  // of the flow's figure
    std::vector<SharedRig> rigs;
};

// Handles the participants and hands the other sections to the FlowReader. Scripts sections carry
// no rig name: the first belongs to the first participant, the second to the second, and so on.
class SharedFlowReader : RecordReader {
  public:
    SharedFlowReader(IOProcessor& stream, const char* path) : RecordReader(stream), flow(stream, 1, path) {}

    // The scripts of the participants come in their order.
    bool ReadSection(int tag, SharedFlowContent& content) {
        if (tag == flowtag::Participants) return ReadParticipants(content);
        if (tag != flowtag::Scripts) return flow.ReadSection(tag, content.flow);
        // Fails on a Scripts section that no participant is left for. That also rejects scripts
        // that come before the participants, because the list is still empty then.
        if (nextRig >= content.rigs.size()) return false;
        return flow.ReadSection(tag, content.rigs[nextRig++].scripts);
    }
    // Three names with only two Scripts sections are not enough: nextRig is 2 then and the file is
    // refused.
    bool HasAll(const SharedFlowContent& content) const {
        return flow.HasClips() && hasRigs && nextRig == content.rigs.size();
    }

  private:
    bool ReadParticipants(SharedFlowContent& content) {
        hasRigs = true;
        // The order has to match SaveSharedFlowFile: leg length, count, then the names.
        content.legLength = ReadFloat();
        const int count = ReadCount();
        // The stream is asked before each name, so a count larger than what can be read does not
        // go on adding rigs.
        for (int i = 0; i < count && stream.IsGood(); ++i)
            stream.ReadString(&content.rigs.emplace_back().name);
        return true;
    }

    FlowReader flow;
    bool hasRigs = false;
    std::size_t nextRig = 0;
};

// Each rig once, though several may have one name.
void FindRigs(std::vector<SharedRig>& rigs) {
    std::vector<KavMaster*> free = CollectSceneRigs();
    for (SharedRig& rig : rigs) {
        const auto found = std::find_if(free.begin(), free.end(),
                                        [&](KavMaster* master) { return rig.name == master->GetRootName(); });
        if (found == free.end()) continue;
        rig.master = *found;
        // A rig that is taken is out of the search. With two rigs of one name in the scene, the
        // first two entries of that name get one each and a third stays null.
        free.erase(found);
    }
}

// Says nothing when each rig was found or the resolved mode is ReportNothing. AskUser gets a
// message box, other modes a warning in the log.
void TellMissingRigs(const std::vector<SharedRig>& rigs, int promptMode) {
    std::string names;
    for (const SharedRig& rig : rigs)
        if (!rig.master) names += (names.empty() ? "" : ", ") + rig.name;
    const int mode = ResolveQuietPromptMode(promptMode);
    if (names.empty() || mode == ReportNothing) return;
    const std::string text = LoadResourceCStr(text::MissingRigs).Data() + ("\n" + names);
    const std::string title = LoadResourceCStr(text::Title).Data();
    Interface* host = GetCOREInterface();
    // The log takes the text as an argument of "%s", so a percent sign in a rig's name is not read
    // as a format.
    if (mode == AskUser)
        MessageBox(host->MainWindow(), text.c_str(), title.c_str(), MB_OK | MB_ICONEXCLAMATION);
    else
        host->Log(Interface::LOG_WARNING, false, title.c_str(), "%s", text.c_str());
}

// The starts of scripts are as far apart as the rigs' legs are long. The file has them as for the flow's
// figure.
float GetStartRatio(KavMaster& rig, float legLength) {
    // With legs of 90 for the rig and 100 for the flow's figure the ratio is 0.9. Saving
    // multiplies by 1 / 0.9, which turns a start of 45 into 50, and loading multiplies by 0.9 and
    // gets 45 again.
    const float own = ComputeLegLengths(*GetOwnRecord(rig));
    // A length that is zero or less gives 1, which leaves the starts unscaled and keeps the
    // division from a zero.
    return own > 0 && legLength > 0 ? own / legLength : 1;
}

// Items know their clip by its name until then.
void FindClips(MoFlow& flow) {
    // An item whose clip is not found keeps its pending name, so a later call can still resolve
    // it. Items that have a clip are passed over, which makes repeated calls harmless.
    for (const auto& script : flow.scripts)
        for (ScriptItem& item : script->items) {
            if (item.snippet) continue;
            item.snippet = flow.GetSnippetByName(item.pendingClipName.c_str());
            if (item.snippet) item.pendingClipName.clear();
        }
}

}  // namespace

// Answers 0 when the file cannot be opened, otherwise what closing it yields. The participants
// have to be written before the scripts, since the reader needs the names to assign them.
int GlobalMoFlow::SaveSharedFlowFile(const char* path) const {
    MFL_IOProcessor stream;
    if (!stream.OpenForWrite(IOProcessor::Text, path)) return 0;
    // One list serves both the names and the Scripts sections, which keeps the two in the same
    // order.
    const std::vector<KavMaster*> rigs = Participants();
    const float legLength = ComputeLegLengths(*figure);
    FlowWriter writer(stream);
    writer.WriteSection(flowtag::Version, [&] { stream.WriteInt(kFlowFileVersion); });
    writer.WriteSection(flowtag::Clips, [&] { writer.WriteClips(clips); });
    writer.WriteSection(flowtag::Participants, [&] {
        stream.WriteFloat(legLength);
        stream.WriteInt(int(rigs.size()));
        for (KavMaster* rig : rigs) stream.WriteString(rig->GetRootName());
    });
    for (KavMaster* rig : rigs)
        writer.WriteSection(flowtag::Scripts, [&] {
            const MoFlow& flow = *rig->sources.moflow;
            const float ratio = GetStartRatio(*rig, legLength);
            writer.WriteScripts(flow.scripts, flow.activeScript, 1 / ratio);
        });
    return stream.Close();
}

// Rigs that are in the scene join the flow, with their scripts, in place of those that share it now.
int GlobalMoFlow::LoadSharedFlowFile(const char* path, int promptMode) {
    // Up to the start of the hold nothing in the scene changes. An unreadable or incomplete file,
    // or one with none of its rigs in the scene, ends with 0 before that.
    SharedFlowContent content;
    MFL_IOProcessor stream;
    if (!stream.OpenForRead(IOProcessor::Text, path)) return 0;
    SharedFlowReader reader(stream, path);
    const bool isRead = ReadSections(stream, [&](int tag) { return reader.ReadSection(tag, content); });
    stream.Close();
    if (!isRead || !reader.HasAll(content)) return 0;
    FindRigs(content.rigs);
    TellMissingRigs(content.rigs, promptMode);
    // From here on each entry has a rig, which the code below relies on when it follows the master
    // pointers.
    std::erase_if(content.rigs, [](const SharedRig& rig) { return !rig.master; });
    if (content.rigs.empty()) return 0;

    // All changes up to AcceptUndo form one step for the user. Each PutUndo has to precede the
    // change that it covers.
    theHold.Begin();
    RemoveParticipants(Participants());
    PutUndo(UndoFigure | UndoClipMotions);
    ReplaceClips(std::move(content.flow.clips));
    std::vector<KavMaster*> rigs;
    for (const SharedRig& rig : content.rigs) rigs.push_back(rig.master);
    AddParticipants(rigs, false);
    // Comes after the rigs have joined and before the loop below replaces their scripts.
    PutUndo(UndoScripts);
    // The figure has to be set before the clip files are loaded, because they are loaded for it.
    TakeFigureFrom(*Participants().front());
    LoadClipFiles(clips, figure.get(), false, promptMode, false);
    for (SharedRig& rig : content.rigs) {
        MoFlow& flow = *rig.master->sources.moflow;
        const float ratio = GetStartRatio(*rig.master, content.legLength);
        // The starts are scaled while the scripts are still in the content; they move into the
        // rig's flow right after.
        for (const auto& script : rig.scripts.scripts) script->startPos = script->startPos * ratio;
        flow.scripts = std::move(rig.scripts.scripts);
        // The active script is looked up among the flow's own scripts, so those have to be moved
        // in first.
        flow.activeScript = flow.GetScript(rig.scripts.activeScript);
        FindClips(flow);
        flow.ActivateTransitions();
    }
    CheckFigures(true);
    UpdateParticipants();
    AcceptUndo(text::LoadFileUndo);
    for (KavMaster* master : Participants()) master->sources.moflow->RefreshDialogs();
    if (promptMode == AskUser) TellMissingClipFiles(clips);
    return 1;
}

// Takes the clips of the file and drops its scripts. The undo records go into a hold that the
// caller opens and accepts.
int GlobalMoFlow::LoadClips(const char* path) {
    FlowContent content;
    if (!ReadFlowFile(path, content)) return 0;
    PutUndo(UndoClipMotions | UndoScripts);
    ReplaceClips(std::move(content.clips));
    LoadClipFiles(clips, figure.get(), true, AskUser, false);
    UpdateParticipants();
    for (KavMaster* master : Participants()) master->sources.moflow->RefreshDialogs();
    TellMissingClipFiles(clips);
    return 1;
}

// ---- The scene

IOResult GlobalMoFlow::Save(ISave* save) {
    // The figure goes first, as Load expects: it tries chunks as parts of the figure until that
    // record is done.
    if (!WriteMotionToScene(*figure, *save, false)) return IO_ERROR;
    MFL_IOProcessor stream;
    stream.OpenForWrite(*save);
    FlowWriter writer(stream);
    writer.WriteSection(flowtag::Version, [&] { stream.WriteInt(kFlowFileVersion); });
    writer.WriteSceneClips(clips);
    // This section stays empty, since scripts belong to the flows of the participants.
    writer.WriteSection(flowtag::Scripts, [&] { writer.WriteScripts({}, nullptr); });
    stream.Close();
    WarnModifiedClips(clips);
    return IO_OK;
}

IOResult GlobalMoFlow::Load(ILoad* load) {
    // A temporary flow reads the chunks that are not the figure's. Its clips are released to this
    // flow at the end, so they outlive it.
    MoFlow reader;
    ResetFileVersionForSceneLoad();
    bool hasFigure = false;
    IOResult result;
    while ((result = load->NextChunk()) == IO_OK) {
        // Once the figure is complete, chunks are no longer offered to it and go to the temporary
        // flow.
        const SceneMotionChunk chunk =
            hasFigure ? SceneMotionChunk() : ReadMotionFromScene(nullptr, *figure, *load);
        hasFigure = hasFigure || chunk.recordDone;
        if (chunk.failed) return IO_ERROR;
        if (!chunk.handled) reader.LoadSceneChunk(*load);
        load->LeaveChunk();
    }
    FinishSceneLoad(*figure);
    ComputeLegLengths(*figure);  // clips are scaled to them
    clips.Assign(reader.ownClips.Release());
    for (const auto& clip : clips) clip->motion.reset();  // it will have the figure
    // The clip files are not read here; the first AttachAfterLoad does it.
    filesPending = true;
    // Running out of chunks is the normal end and counts as success. Other results are passed on.
    return result == IO_END ? IO_OK : result;
}

bool GlobalMoFlow::LoadClipsAnew() {
    EndClipEdits();
    return LoadClipFiles(clips, figure.get(), true, ReportNothing, true);
}

void GlobalMoFlow::AttachAfterLoad(KavMaster& master) {
    // This is called for one rig after another, yet the files are loaded once: the exchange clears
    // the flag at the first call, whether or not that rig takes part.
    if (std::exchange(filesPending, false)) LoadClipFiles(clips, figure.get(), false, ReportNothing, false);
    const std::vector<KavMaster*> rigs = Participants();
    MoFlow& flow = *master.sources.moflow;
    // A rig that already shares a flow, or that this flow does not count among its participants,
    // is left alone.
    if (flow.sharedFlow || std::find(rigs.begin(), rigs.end(), &master) == rigs.end()) return;
    Join(master);
    // Needs the clips in place, as it resolves the names that the script items still carry after
    // loading.
    FindClips(flow);
    flow.MarkActiveTransitions(0);
    flow.ComputeScriptAnimation();
    CheckFigures(true);
}

}  // namespace kavel
