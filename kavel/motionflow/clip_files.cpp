/*
 * Reads motion files into clips and keeps ranges and transitions in step with the new motion. A
 * file goes into a fresh record that first takes the figure's structure and posture, and this
 * record replaces the clip's motion only once it was read. Then the range is fitted into the
 * motion or taken from it anew, and in the latter case the clip's transitions are recomputed. A
 * flow ends clip edits before it replaces motions, since the rig points at the clip's own record
 * during an edit.
 */
#include "kavel/motionflow/clip_files.h"

#include <algorithm>
#include <cstdio>
#include <string>
#include <vector>

#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/skeleton_structure.h"
#include "kavel/files/dialogs/file_dialogs.h"
#include "kavel/files/dialogs/other_file_dialogs.h"
#include "kavel/files/motions/clip_motion_loading.h"
#include "kavel/files/motions/motion_file.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/motionflow/resources.h"
#include "kavel/motionflow/shared_flow.h"
#include "kavel/motionflow/windows/graph_dialog.h"
#include "kavel/motionflow/windows/graph_view.h"
#include "kavel/plugin/command_texts.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/motion_range.h"
#include "kavel/plugin/modes/record_placement.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/resources.h"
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

// Into a record of its own, so that a damaged file costs nothing. Null when the file can't be used.
OwnedMotion ReadMotion(const SkeletonRecord* figure, const std::string& path, const MotionLoad& load,
                       int formerEnd) {
    OwnedMotion motion = MakeMotion(figure);
    if (!LoadClipMotion(*motion, path, load, formerEnd)) return nullptr;
    return motion;
}

// Parts that the file doesn't move stand as the figure does, not as the clip's former motion showed them
// last.
bool ReadClipFile(Snippet& clip, const SkeletonRecord* figure, bool waitCursor, int promptMode) {
    clip.motionEnd = clip.LastMotionEnd();  // a missing file may come back
    std::string path;
    if (!clip.fileName.FullPath(path) || path.empty()) return false;
    // The end of the cut stands in when no motion end is known: a motionEnd of 0 and an end of 80
    // pass 80.
    const int formerEnd = clip.motionEnd > 0 ? clip.motionEnd : clip.end;
    const MotionLoad load{.promptMode = promptMode, .waitCursor = waitCursor};
    OwnedMotion motion = ReadMotion(figure, path, load, formerEnd);
    if (!motion) return false;
    clip.SetMotion(std::move(motion));
    clip.fileName = IAssetManager::Get().AssetFor(path.c_str());
    return true;
}

// A motion file carries motion from one figure to another. The clip's own is used while it holds the same
// motion: from figure to figure the motion would lose a little each time.
void RefitMotion(Snippet& clip, const SkeletonRecord& figure, bool scaleStrides) {
    const MotionLoad load{.scaleStrides = scaleStrides, .promptMode = ReportNothing, .waitCursor = false};
    OwnedMotion fitted;
    std::string ownFile;
    // Edited keys aren't in the file and would be lost, so it serves only an unedited clip. If it
    // can't be read, fitted stays null and the temporary file is tried.
    if (clip.loaded && !clip.motion->clipEdited && clip.fileName.FullPath(ownFile))
        fitted = ReadMotion(&figure, ownFile, load, GetMotionEndTime(*clip.motion));
    if (!fitted) {
        const std::string path = TemporaryFolder() + "/refit.kav";
        StoreMeasures(*clip.motion);
        if (WriteMotionFile(*clip.motion, path.c_str(), nullptr, nullptr, nullptr))
            fitted = ReadMotion(&figure, path, load, 0);
        std::remove(path.c_str());
        if (!fitted) return;
        // The fresh record comes from a file and doesn't know of the edits. Without the flag the
        // next refit would read the clip's own file and drop them.
        fitted->clipEdited = clip.motion->clipEdited;
    }
    clip.SetMotion(std::move(fitted));
}

void TakeMotionRange(Snippet& clip) {
    clip.start = clip.active ? GetMotionStartTime(*clip.motion) : 0;
    clip.end = clip.active ? GetMotionEndTime(*clip.motion) : 0;
}

// All of the new motion plays, and transitions are to suit it. But a clip that had none since it was opened,
// as its file was missing or not used, stays as it is cut.
bool TakeNewMotion(Snippet& clip, bool hadMotion) {
    // With motion from 0 to 100, the first load of an active clip keeps a cut of 20 to 80, but 20
    // to 120 becomes 0 to 100. A clip that had its motion before takes the whole range even if its
    // cut would fit.
    const bool isCut = !hadMotion && clip.active && clip.start < clip.end &&
                       clip.start >= GetMotionStartTime(*clip.motion) &&
                       clip.end <= GetMotionEndTime(*clip.motion);
    if (!isCut) TakeMotionRange(clip);
    return !isCut;
}

}  // namespace

// The start is settled first, as the end is checked against it. With motion from 0 to 100, a range
// of 120 to 150 becomes 0 to 100, and 40 to 30 becomes 40 to 100. The clip must have a motion.
void Snippet::FitRangeIntoMotion() {
    const int first = GetMotionStartTime(*motion), last = GetMotionEndTime(*motion);
    if (start < first || start > last) start = first;
    if (end < start || end > last) end = last;
}

// Unlike LoadClipFile, this keeps a cut that lies within the new motion and leaves transitions
// alone.
int Snippet::LoadFile(const SkeletonRecord* figure, bool waitCursor, int promptMode) {
    if (!ReadClipFile(*this, figure, waitCursor, ResolveQuietPromptMode(promptMode))) return 0;
    FitRangeIntoMotion();
    loaded = 1;
    return 1;
}

bool LoadClipFile(const ClipList& clips, Snippet& clip, const SkeletonRecord* figure, int promptMode) {
    if (!ReadClipFile(clip, figure, true, ResolveQuietPromptMode(promptMode))) return false;
    const bool isNew = TakeNewMotion(clip, std::exchange(clip.loaded, clip.active) != 0);
    if (isNew) RecomputeTransitionsOfClips(clips, {&clip});
    ComputeMissedTransitions(clips);
    return true;
}

bool LoadClipFiles(ClipList& clips, const SkeletonRecord* figure, bool waitCursor, int promptMode,
                   bool recomputeRanges) {
    bool failed = false;
    std::vector<const Snippet*> changed;
    for (const auto& clip : clips) {
        if (!clip->active) {
            if (!clip->motion) clip->SetMotion(MakeMotion(figure));
            continue;
        }
        // Taken before the reading overwrites the flag, as TakeNewMotion decides by it whether the
        // cut may survive.
        const bool hadMotion = clip->loaded != 0;
        clip->loaded = ReadClipFile(*clip, figure, waitCursor, ResolveQuietPromptMode(promptMode));
        if (!clip->loaded) {
            failed = true;
            // The range isn't touched. As loaded is now 0, a later reading counts the clip as one
            // without motion before and can keep its cut.
            clip->SetMotion(MakeMotion(figure));
        } else if (!recomputeRanges) {
            clip->FitRangeIntoMotion();
        } else if (TakeNewMotion(*clip, hadMotion)) {
            changed.push_back(clip.get());
        }
    }
    // Only after the loop, since a transition joins two clips and the other one may be read later.
    if (!changed.empty()) RecomputeTransitionsOfClips(clips, changed);
    ComputeMissedTransitions(clips);
    return !failed;
}

OwnedMotion MakeClipMotion(const MoFlow& flow) {
    if (const GlobalMoFlow* shared = flow.sharedFlow) return MakeMotion(shared->figure.get());
    OwnedMotion motion = MakeMotion(nullptr);
    if (flow.master && flow.master->records.record) CopyOwnStart(*flow.master, *motion);
    return motion;
}

void RefitClips(ClipList& clips, const SkeletonRecord& figure, bool scaleStrides) {
    for (const auto& clip : clips)
        if (clip->motion) RefitMotion(*clip, figure, scaleStrides);
}

int MoFlow::LoadSnippetMotion(Snippet& clip) {
    // The rig shows this very record during an edit, so the edit has to end before the record is
    // replaced. It ends even if the file then can't be read.
    EndEditsOf(clip);
    if (!LoadClipFile(Clips(), clip, MakeClipMotion(*this).get(), ReportNothing)) return 0;
    Clips().NameClipFromFile(clip);
    if (master) ExtendAnimRangeToMotion(*master);
    UpdateScriptListBox(true, true);
    return 1;
}

int MoFlow::LoadSnippetFiles(bool waitCursor, int promptMode, bool recomputeRanges) {
    if (NumSnippets() == 0 || sharedFlow) return 1;
    EndClipEdit(true, true);
    // One figure serves all clips. It is made after the edit has ended, when records.record is the
    // rig's own again.
    const OwnedMotion figure = MakeClipMotion(*this);
    const bool failed = !LoadClipFiles(ownClips, figure.get(), waitCursor, promptMode, recomputeRanges);
    if (recomputeRanges)
        ActivateTransitions();
    else
        MarkActiveTransitions(0);  // a scene opens without those that were deleted
    ComputeAnimation(0, 0);
    UpdateGraph();
    if (promptMode == AskUser) TellMissingClipFiles(ownClips);
    return failed;
}

void MoFlow::RefitClipsToFigure(bool scaleStrides) {
    if (!master || !master->records.record || sharedFlow || NumSnippets() == 0) return;
    EndClipEdit(true, true);
    RefitClips(ownClips, *MakeClipMotion(*this), scaleStrides);
    ComputeAnimation(1, 0);
    TellMotionSourceChanged(*master);
}

namespace {

// Where the next box goes: in rows below those that the graph has.
class NewBoxes {
  public:
    // Boxes at heights 30 and 90 put the first new one at 120, in whatever order the clips come.
    explicit NewBoxes(const ClipList& clips) {
        for (const auto& clip : clips)
            if (clip->posY >= place.y) place.y = clip->posY + kGap;
    }
    POINT Next() const { return place; }
    // The box just added stands in for the width of the next. With a width of 80 the place moves
    // from 30 to 140: in a view 300 wide this fits, being at most 220, but in one 200 wide the
    // next box starts a new row.
    void Add(const Snippet& clip) {
        const HWND view = GetGraphWindow().view;
        RECT area = {};
        GetClientRect(view, &area);
        place.x += std::max(clip.boxWidth, 0) + kGap;
        if (place.x <= area.right - clip.boxWidth) return;
        place.x = kGap;
        place.y += kGap;
    }

  private:
    static constexpr int kGap = 30;
    POINT place = {kGap, kGap};
};

}  // namespace

void MoFlow::AddSnippetsFromFiles() {
    MotionLoadOptions unused;  // clips have their own way
    const std::vector<std::string> files =
        ShowMultiFileOpenDialog(MultiFileKind::MotionAndFootsteps, MotionHistory, unused);
    if (files.empty()) return;
    Interface* host = GetCOREInterface();
    ShowPromptString(text::WorkingOnClips, host, false);
    ShowGraphProgress(0);
    NewBoxes boxes(Clips());
    std::string failed;
    WindowsMessageFilter messages;
    // An abort keeps the clips added so far; the files left over are skipped and not reported as
    // failed.
    for (std::size_t i = 0; i < files.size() && !messages.Aborted(); ++i) {
        OwnedMotion motion = MakeClipMotion(*this);
        if (LoadClipMotion(*motion, files[i], {.promptMode = ReportNothing})) {
            const POINT place = boxes.Next();
            Snippet& clip = *AddSnippetFromRecord(files[i].c_str(), std::move(motion), place.x, place.y);
            Clips().NameClipFromFile(clip);
            TakeMotionRange(clip);
            clip.loaded = 1;
            UpdateGraph();
            UpdateWindow(GetGraphWindow().view);  // measures the box
            // Comes after the drawing, as the step to the next place needs boxWidth.
            boxes.Add(clip);
        } else {
            failed += "\n" + files[i];
        }
        ShowGraphProgress(int((i + 1) * 100 / files.size()));
        messages.Run();
    }
    ShowGraphProgress(-1);
    host->PopPrompt();
    if (!failed.empty())
        MessageBox(host->MainWindow(), (LoadResourceCStr(text::FilesNotLoaded).Data() + failed).c_str(),
                   LoadResourceCStr(text::Title).Data(), MB_OK | MB_ICONEXCLAMATION);
}

}  // namespace kavel
