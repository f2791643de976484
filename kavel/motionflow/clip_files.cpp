#include "kavel/motionflow/clip_files.h"

#include <algorithm>
#include <cstdio>
#include <string>
#include <vector>

#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/layers.h"
#include "kavel/engine/structure/skeleton_structure.h"
#include "kavel/files/clip_motion_loading.h"
#include "kavel/files/file_dialogs.h"
#include "kavel/files/motion_file.h"
#include "kavel/files/other_file_dialogs.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/motionflow/resources.h"
#include "kavel/motionflow/shared_flow.h"
#include "kavel/plugin/command_texts.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/motion_range.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/resources.h"
#include "kavel/ui/mode_steps.h"
#include "kavel/ui/record_placement.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/core/progress.h"
#include "platform/host/files/assets.h"
#include "platform/windows/dialog.h"
#include "platform/windows/runtime.h"
#include "platform/windows/window.h"

namespace kavel {
namespace {

OwnedMotion MakeMotion(const SkeletonRecord* figure) {
    OwnedMotion motion(new SkeletonRecord(true, false));
    if (figure) CopyStructureAndPosture(*motion, *figure, true);
    return motion;
}

// Into a record of its own first, so that a damaged file costs nothing.
bool ReadClipFile(Snippet& clip, bool waitCursor, int promptMode) {
    std::string path;
    if (!clip.fileName.FullPath(path) || path.empty()) return false;
    OwnedMotion motion = MakeMotion(clip.motion.get());
    if (!LoadClipMotion(*motion, path, waitCursor, promptMode)) return false;
    clip.motion = std::move(motion);
    clip.fileName = IAssetManager::Get().AssetFor(path.c_str());
    return true;
}

// A motion file carries motion from one figure to another.
bool RefitMotion(OwnedMotion& motion, const SkeletonRecord& figure) {
    const std::string path = TemporaryFolder() + "/refit.kav";
    OwnedMotion fitted = MakeMotion(&figure);
    StoreMeasures(*motion);
    const bool isFitted = WriteMotionFile(*motion, path.c_str(), nullptr, nullptr, nullptr) &&
                          LoadClipMotion(*fitted, path, false, ReportNothing);
    std::remove(path.c_str());
    if (!isFitted) return false;
    fitted->clipEdited = motion->clipEdited;
    motion = std::move(fitted);
    return true;
}

void TakeMotionRange(Snippet& clip) {
    clip.start = clip.active ? GetMotionStartTime(*clip.motion) : 0;
    clip.end = clip.active ? GetMotionEndTime(*clip.motion) : 0;
}

}  // namespace

int Snippet::LoadFile(bool waitCursor, int promptMode) {
    if (!ReadClipFile(*this, waitCursor, ResolveQuietPromptMode(promptMode))) return 0;
    const int first = GetMotionStartTime(*motion), last = GetMotionEndTime(*motion);
    if (start < first || start > last) start = first;
    if (end < start || end > last) end = last;
    loaded = 1;
    return 1;
}

bool LoadClipFile(ClipList& clips, Snippet& clip) {
    if (!ReadClipFile(clip, true, ReportNothing)) return false;
    clips.NameClipFromFile(clip);
    TakeMotionRange(clip);
    clip.loaded = clip.active;
    return true;
}

bool LoadClipFiles(ClipList& clips, const SkeletonRecord* figure, bool waitCursor, int promptMode,
                   bool recomputeRanges) {
    bool failed = false;
    for (const auto& clip : clips) {
        if (!clip->motion) clip->motion = MakeMotion(figure);
        if (!clip->active) continue;
        clip->loaded = clip->LoadFile(waitCursor, promptMode);
        if (!clip->loaded) {
            failed = true;
            clip->motion = MakeMotion(figure);
        } else if (recomputeRanges) {
            TakeMotionRange(*clip);
        }
    }
    return !failed;
}

OwnedMotion MakeClipMotion(const MoFlow& flow) {
    if (const GlobalMoFlow* shared = flow.sharedFlow) return MakeMotion(shared->figure.get());
    OwnedMotion motion = MakeMotion(nullptr);
    if (flow.master && flow.master->records.record) CopyOwnStart(*flow.master, *motion);
    return motion;
}

void RefitClips(ClipList& clips, const SkeletonRecord& figure) {
    for (const auto& clip : clips)
        if (clip->motion) RefitMotion(clip->motion, figure);
}

int MoFlow::LoadSnippetMotion(Snippet& clip) {
    if (editing && editClip == &clip) EndClipEdit(true, true);
    if (!LoadClipFile(Clips(), clip)) return 0;
    RecomputeTransitionsOfClip(clip);
    if (master) ExtendAnimRangeToMotion(*master);
    UpdateScriptListBox(true, true);
    return 1;
}

int MoFlow::LoadSnippetFiles(bool waitCursor, int promptMode, bool recomputeRanges) {
    if (NumSnippets() == 0 || sharedFlow) return 1;
    EndClipEdit(true, true);
    const SkeletonRecord* figure = master ? master->records.record : nullptr;
    const bool failed = !LoadClipFiles(ownClips, figure, waitCursor, promptMode, recomputeRanges);
    if (recomputeRanges)
        for (const auto& clip : Clips()) RecomputeTransitionsOfClip(*clip);
    ActivateTransitions();
    ComputeAnimation(0, 0);
    UpdateGraph();
    if (failed && ResolveQuietPromptMode(promptMode) == AskUser) TellMissingClipFiles(ownClips);
    return failed;
}

void MoFlow::RefitClipsToFigure() {
    if (!master || !master->records.record || sharedFlow || NumSnippets() == 0) return;
    EndClipEdit(true, true);
    RefitClips(ownClips, *master->records.record);
    ComputeAnimation(1, 0);
    TellMotionSourceChanged(*master);
}

// The new boxes stand in rows below those that the graph has.
void MoFlow::AddSnippetsFromFiles() {
    constexpr int kGap = 30;
    const std::vector<std::string> files =
        ShowMultiFileOpenDialog(MultiFileKind::MotionAndFootsteps, MotionHistory);
    if (files.empty()) return;
    Interface* host = GetCOREInterface();
    ShowPromptString(text::WorkingOnClips, host, false);
    const int width = graphRect[2] - graphRect[0];
    int x = kGap, y = kGap;
    for (const auto& clip : Clips())
        if (clip->posY >= y) y = clip->posY + kGap;
    std::string failed;
    WindowsMessageFilter messages;
    for (const std::string& file : files) {
        OwnedMotion motion = MakeClipMotion(*this);
        if (LoadClipMotion(*motion, file, true, ReportNothing)) {
            Snippet& clip = *AddSnippetFromRecord(file.c_str(), std::move(motion), x, y);
            Clips().NameClipFromFile(clip);
            TakeMotionRange(clip);
            clip.loaded = 1;
            UpdateGraph();  // measures the box
            x += std::max(clip.boxWidth, 0) + kGap;
            if (x > width - clip.boxWidth) {
                x = kGap;
                y += kGap;
            }
        } else {
            failed += "\n" + file;
        }
        messages.Run();
        if (messages.Aborted()) break;
    }
    host->PopPrompt();
    if (!failed.empty())
        MessageBox(host->MainWindow(), (LoadResourceCStr(text::FilesNotLoaded).Data() + failed).c_str(),
                   LoadResourceCStr(text::Title).Data(), MB_OK | MB_ICONEXCLAMATION);
}

}  // namespace kavel
