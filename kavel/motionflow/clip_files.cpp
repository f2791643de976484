// The motion of clips, from the files that they name.
#include <algorithm>
#include <string>

#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/layers.h"
#include "kavel/files/clip_motion_loading.h"
#include "kavel/files/file_dialogs.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/plugin/master/master.h"
#include "platform/host/files/assets.h"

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

int MoFlow::LoadSnippetMotion(Snippet& clip) {
    if (!ReadClipFile(clip, true, ReportNothing)) return 0;
    Clips().NameClipFromFile(clip);
    TakeMotionRange(clip);
    clip.loaded = clip.active;
    RecomputeTransitionsOfClip(clip);
    if (master) master->ExtendAnimRangeToMotion();
    UpdateScriptListBox(true, true);
    return 1;
}

int MoFlow::LoadSnippetFiles(bool waitCursor, int promptMode, bool recomputeRanges) {
    if (NumSnippets() == 0 || sharedFlow) return 1;
    const SkeletonRecord* figure = master ? master->records.record : nullptr;
    bool failed = false;
    for (const auto& clip : Clips()) {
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
    if (recomputeRanges)
        for (const auto& clip : Clips()) RecomputeTransitionsOfClip(*clip);
    ActivateTransitions();
    ComputeAnimation(0, 0);
    UpdateGraph();
    if (failed && ResolveQuietPromptMode(promptMode) == AskUser) TellMissingClipFiles();
    return failed;
}

}  // namespace kavel
