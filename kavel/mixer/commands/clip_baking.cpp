// Clips become motion files: as they play, as a transition, or from the rig's own motion.
#include <algorithm>

#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/files/dialogs/file_dialogs.h"
#include "kavel/files/dialogs/other_file_dialogs.h"
#include "kavel/files/host_objects/host_object_anims.h"
#include "kavel/files/kept_rig.h"
#include "kavel/keytools/motion_baking.h"
#include "kavel/mixer/commands/clip_baking.h"
#include "kavel/mixer/commands/editor_step.h"
#include "kavel/mixer/mixer.h"
#include "kavel/mixer/resources.h"
#include "kavel/mixer/sources/clip_replacement.h"
#include "kavel/mixer/sources/reservoir.h"
#include "kavel/mixer/sources/source_saving.h"
#include "kavel/mixer/window/mixer_main.h"
#include "kavel/mixer/window/mixer_selection.h"
#include "kavel/motionflow/resources.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/window_helpers.h"
#include "kavel/ui/held_control.h"
#include "kavel/ui/page_controls.h"
#include "platform/host/base/cstr.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/files/folders.h"
#include "platform/host/panels/fields.h"
#include "platform/windows/controls.h"
#include "platform/windows/dialog.h"
#include "platform/windows/runtime.h"

namespace kavel {
namespace {

using namespace own_motion_dialog;

std::string NewClipFileBeside(const std::string& file) {
    return NewFileBeside(file, LoadResourceCStr(text::NewClipName).Data());
}

// Empty: not written.
std::string WriteWithDialog(SkeletonRecord& motion, const std::string& proposal,
                            HostObjectAnims& extraTracks) {
    // An empty result stands for three cases: no file was chosen, the file may not be changed
    // because of other clips, or writing failed. Callers stop on it before they open an undo step.
    const std::string path = ChooseFileToSave(GetCOREInterface()->MainWindow(), proposal);
    if (path.empty() || !MayChangeFileOfOtherClips(ClipAlone, path, nullptr)) return "";
    return WriteClipMotion(motion, path, &extraTracks) ? path : "";
}

// Reads through clip.source, so the clip must have one. A source that belongs to no group gets the
// default options.
ClipLoadOptions OptionsOf(const MXclip& clip) {
    const RsvrFileGroup* group = GetReservoir().FindGroupOfMotionSource(*clip.source);
    return group ? static_cast<ClipLoadOptions>(*group) : ClipLoadOptions();
}

// Equal means the same source object, the same trimmed range in scaled local time, the same time
// warp switch and the same weight keys. Where the clips lie on the track doesn't count, as two
// clips of a transition lie at different times.
bool IsSameMaterial(MXclip& a, MXclip& b) {
    const auto span = [](MXclip& clip) {
        return std::pair(clip.LocalToScaledLocal(clip.trimstart), clip.LocalToScaledLocal(clip.trimend));
    };
    const auto& keys = a.weightCurve.keys;
    // Both ends of both key lists are passed, so lists of different length are unequal and the
    // second one is never read past its end.
    return a.source == b.source && span(a) == span(b) && a.timeWarpActive == b.timeWarpActive &&
           std::equal(keys.begin(), keys.end(), b.weightCurve.keys.begin(), b.weightCurve.keys.end(),
                      [](const WeightKey& key, const WeightKey& other) {
                          return key.time == other.time && key.weight == other.weight;
                      });
}

bool Bake(SkeletonRecord& posed, KavMaster& master, SkeletonRecord& keys, int start, int end,
          BakeOptions options) {
    // Where extra tracks change the figure, few keys would hold feet as it is at one time.
    options.keyEveryFrame = mixdownOptions.keyPerFrame || master.evaluation.subAnimsScaled;
    return BakeClips(posed, master, keys, start, end, options);
}

// Looks in both rows, as the caller needn't know which one holds the clip. The rows own their
// clips, so the reference is dead once this returns.
void RemoveClip(MXtrack& track, const MXclip& clip) {
    for (ClipRow* row : {&track.rowA, &track.rowB})
        std::erase_if(*row, [&](const auto& own) { return own.get() == &clip; });
}

// From the frame before the transition until the second clip shows what the first one showed there: a motion
// that can be repeated. None when something else plays by then.
Interval GetFramesOfLoop(const MXtrack& track, MXclip& from, MXclip& to) {
    const ClipTransitionTimes times(from, to);
    // One frame before the transition, where the first clip still plays alone.
    const int start = times.start - GetTicksPerFrame();
    // The length is the shift between the clips. In frames, without trimming or warp: from starts
    // at 0, to starts at 70 and the transition runs from 70 to 90. Then start is 69 and end is 69
    // + 70 = 139, where to shows its frame 69, just what from showed at 69.
    const int end = start + RoundToFrame(to.LocalToGlobal(from.trimstart) - from.globstart);
    const TransitionState last = track.GetTransitionStateAtTime(end);
    // The second clip must play unblended at the end, and the transition must be over by then: in
    // the example above 139 is past 90. Otherwise the empty interval tells callers that there is
    // no loop.
    const bool isAlone = last.from == &to && last.weight == 0;
    return isAlone && end >= times.start + times.length ? Interval(start, end) : Interval();
}

}  // namespace

// ---- As it plays

bool Mixer::BakeClipToFile(MXtrackgroup& trackgroup, MXclip& clip) {
    if (!master || !clip.IsPlayable()) return false;
    // Two records: posed gets the clip's structure and posture and is posed frame by frame, while
    // keys collects the result that goes into the file.
    SkeletonRecord posed(true, false), keys(true, false);
    CopyStructureAndPosture(posed, clip.Motion(), true);
    BakeOptions baking;
    baking.from = BakeSource::Clip;
    baking.trackgroup = &trackgroup;
    baking.clip = &clip;
    if (!Bake(posed, *master, keys, clip.globstart, clip.globend, baking)) return false;
    // Set after baking and before WriteWithDialog, so that the flags are in the written file.
    keys.freeForm = keys.footsteps.allFreeForm = 1;
    HostObjectAnims extraTracks(master);
    const Interval frames(clip.globstart, clip.globend);
    extraTracks.subAnims = MakeUnkeyableTracks(*master, clip, frames, frames.Start(), [&clip](int t) {
        // A lone clip is described as a transition from itself to itself, so there is nothing else
        // to blend with. The time is that of the source, with the clip's place on the track
        // already taken out.
        TransitionState state;
        state.from = state.to = &clip;
        state.fromTime = clip.GlobalToSourceTime(t);
        return state;
    });
    const std::string path = WriteWithDialog(keys, clip.source->file.FileName(), extraTracks);
    if (path.empty()) return false;

    // Opened only now, so a cancelled file dialog or a failed write leaves neither an undo step
    // nor a changed clip.
    EditorStep step(GetMixerMain(), text::ClipToFile, UndoSources);
    ClipLoadOptions options = OptionsOf(clip);
    options.loadOption1 = 0;  // its feet are as high as they were played
    if (!ApplyFileToClip(*this, clip, ClipAlone, ClipFile(path), options)) {
        step.Cancel();
        return false;
    }
    clip.trimstart = clip.orgstart;  // the file has what was played
    clip.trimend = clip.orgend;
    // The warped timing is already in the baked keys; left on, the warp would be applied a second
    // time.
    clip.timeWarpActive = 0;
    SetDirty(true);
    return true;
}

// ---- A transition

bool Mixer::BakeTransition(MXtrackgroup& trackgroup, MXtrack& track, MXclip& from, MXclip& to,
                           SkeletonRecord& keys) {
    if (!master) return false;
    // An empty interval means that the transition can't be repeated, and keys stays untouched.
    const Interval frames = GetFramesOfLoop(track, from, to);
    if (frames.IsEmpty()) return false;
    BakeOptions options;
    options.from = BakeSource::Track;
    options.trackgroup = &trackgroup;
    options.track = &track;
    // The interval starts one frame early, so this is the first time of the transition itself: 70
    // when the frames start at 69. It comes before MixAnim() is used, as that record is what the
    // bake poses.
    EvaluateMix(frames.Start() + GetTicksPerFrame());
    MixAnim().flowPath = track.path;
    return Bake(MixAnim(), *master, keys, frames.Start(), frames.End(), options);
}

// The clip before the transition is replaced by one that ends where it begins, and the one behind it goes.
bool Mixer::BakeTransitionToFile(MXtrackgroup& trackgroup, MXtrack& track, MXclip& from, MXclip& to) {
    // Checking the first clip is enough, because equal material means that both play the same
    // source.
    if (!from.IsPlayable() || !IsSameMaterial(from, to)) {
        ShowResourceMessage(text::OnlyEqualClipsBecomeFile, 1);
        return false;
    }
    SkeletonRecord keys(true, false);
    // keys is filled only on success; both refusals come before a file dialog opens, so the user
    // isn't asked for a name in vain.
    if (!BakeTransition(trackgroup, track, from, to, keys)) {
        ShowResourceMessage(text::TransitionCantBecomeFile, 1);
        return false;
    }
    keys.freeForm = keys.footsteps.allFreeForm = 1;
    HostObjectAnims extraTracks(master);
    // The interval can't be empty here: BakeTransition has just accepted the same clips, and the
    // track hasn't changed since. Unlike in BakeClipToFile, the state comes from the track, so
    // that both clips are blended.
    extraTracks.subAnims = MakeUnkeyableTracks(*master, from, GetFramesOfLoop(track, from, to), 0,
                                               [&track](int t) { return track.GetTransitionStateAtTime(t); });
    // A new name is proposed, since the source's own file holds the whole motion and not just this
    // loop.
    const std::string path =
        WriteWithDialog(keys, NewClipFileBeside(from.source->file.FileName()), extraTracks);
    if (path.empty()) return false;

    EditorStep step(GetMixerMain(), text::TransitionToFile, UndoSources);
    ClipLoadOptions options = OptionsOf(from);
    options.loadOption1 = 0;
    // The source is fetched before any clip is touched, so on failure the track is as it was and
    // cancelling the step is enough.
    const std::shared_ptr<RsvrClip> source =
        GetReservoir().FindOrAddMotionSource(ClipFile(path), *Figure(), options, AskUser);
    if (!source) {
        step.Cancel();
        return false;
    }
    // Both new clips meet at this time: one ends here and the other starts here. They play the
    // same loop, whose last frame shows what its first one shows, so the motion runs on without a
    // jump.
    const int join = from.GlobalInpoint() - GetTicksPerFrame();
    auto after = std::make_unique<MXclip>(this);
    after->SetSource(source, join);
    // The curve's keys lie in scaled local time, so the trim times are converted first. This has
    // to precede CopyFrom, which hands the full weight at both ends on to the other clip.
    for (int t : {after->trimstart, after->trimend})
        after->weightCurve.SetWeightAtTime(1, after->LocalToScaledLocal(t));
    auto before = std::make_unique<MXclip>(this);
    before->CopyFrom(*after);
    // The copy is moved back by its own length. With join 69 and a loop of 70 frames, after spans
    // 69 to 139, before spans -1 to 69, and transInpt, counted from the clip's start, is 70.
    before->globstart = join - (after->globend - after->globstart);
    before->globend = join;
    before->transInpt = join - before->globstart;
    after->prevTransOutpt = 0;

    // Must be found out before RemoveClip destroys from. The new clips go into different rows, the
    // first one into the row that from was in.
    const bool isInRowA = std::any_of(track.rowA.begin(), track.rowA.end(),
                                      [&](const auto& clip) { return clip.get() == &from; });
    RemoveClip(track, from);
    RemoveClip(track, to);
    (isInRowA ? track.rowA : track.rowB).push_back(std::move(before));
    (isInRowA ? track.rowB : track.rowA).push_back(std::move(after));
    ResolveSources();
    // Runs when both new clips are in their rows and their sources are resolved, since it works on
    // the track as it then stands.
    track.FindTransitions(false, true);
    SetDirty(true);
    return true;
}

// ---- A rig's own motion, for the selected clips

namespace {

// State and handlers of one modal dialog. The constructor looks at the selection, SetUp shows what
// it found, OnCommand follows the buttons, and WriteAndReplace writes the chosen rig's motion and
// gives the file to the selected clips.
class DestinationFileDialog {
  public:
    explicit DestinationFileDialog(const EditorPlace& place)
        : clipFile(place.clip->source->file.FileName()), rigs(CollectSceneRigs()) {
        // When no rig has this mixer, firstRig is the size of the list. That index selects no
        // entry, and WriteAndReplace then asks for a rig.
        const auto own = std::find_if(rigs.begin(), rigs.end(), [&](KavMaster* rig) {
            return rig->sources.mixer.get() == place.mixer;
        });
        firstRig = int(own - rigs.begin());
        options = OptionsOf(*place.clip);
        bool isFirst = true;
        GetMixerMain().ForEachMixer([&](BaseMixer& mixer) {
            mixer.ForEachClip([&](const MXclip& clip) {
                // Clips without a source are passed over, so they affect neither flag.
                if (!clip.selected || !clip.source) return;
                sharesFile = sharesFile && clip.source->file == place.clip->source->file;
                // The exchange gives true for the first clip and false from then on. One selected
                // clip leaves isSingle true, two or more leave it false.
                isSingle = std::exchange(isFirst, false);
            });
        });
    }

    LRESULT Handle(HWND window, unsigned message, WPARAM wParam) {
        // Stored before the message is handled, as the handlers below reach the controls through
        // it.
        dialog = window;
        if (message == WM_INITDIALOG) {
            SetUp();
        } else if (message == WM_CLOSE) {
            EndDialog(dialog, 0);
        } else if (message == WM_COMMAND) {
            OnCommand(LOWORD(wParam));
        } else {
            return 0;
        }
        return 1;
    }

  private:
    void SetUp() {
        PlaceWindowNearCursor(dialog);
        ShowReplacement(dialog, clipReplacement);
        // The clip's own file is on offer only when all selected clips with a source use it;
        // otherwise a new name beside it is proposed.
        EnableControl(dialog, TakeClipFile, sharesFile);
        ShowText(dialog, File, sharesFile ? clipFile.c_str() : NewClipFileBeside(clipFile).c_str());
        const HWND list = GetDlgItem(dialog, Rigs);
        // The list has to keep the order of rigs, because WriteAndReplace uses the selected index
        // directly in that vector.
        for (KavMaster* rig : rigs)
            SendMessage(list, LB_ADDSTRING, 0, reinterpret_cast<LPARAM>(rig->GetRootName()));
        SendMessage(list, LB_SETCURSEL, firstRig, 0);
    }

    // Stays empty text when the edit control can't be had. The path is normalised, so it may
    // differ from what was typed.
    std::string Path() const {
        char text[1024] = "";
        if (const HeldControl<ICustEdit> edit{dialog, File}) edit->GetText(text, sizeof text);
        return IPathConfigMgr::Get().Normalise(text);
    }
    // Ignores case, as Windows does with file names.
    bool IsClipFile(const std::string& path) const { return _stricmp(path.c_str(), clipFile.c_str()) == 0; }

    void OnCommand(int id) {
        // When the selected clips use different files, a path that still names this clip's file is
        // replaced by a new one beside it. A path that the user typed otherwise stays.
        if (ChangeReplacement(dialog, clipReplacement, id)) {
            if (!sharesFile && IsClipFile(Path()))
                ShowText(dialog, File, NewClipFileBeside(clipFile).c_str());
        } else if (id == TakeClipFile) {
            ShowText(dialog, File, clipFile.c_str());
        } else if (id == Browse) {
            const std::string path = ChooseFileToSave(dialog, Path());
            if (!path.empty()) ShowText(dialog, File, path.c_str());
        } else if (id == IDOK) {
            WriteAndReplace();
        } else if (id == IDCANCEL) {
            EndDialog(dialog, 0);
        }
    }

    // The dialog stays open when the file can't be written.
    void WriteAndReplace() {
        const int chosen = int(SendMessage(GetDlgItem(dialog, Rigs), LB_GETCURSEL, 0, 0));
        // The list gives -1 when nothing is selected; the index must be checked before it is used
        // in rigs.
        if (chosen < 0 || chosen >= int(rigs.size())) {
            ShowResourceMessage(text::ChooseRigToSave, 1);
            EndDialog(dialog, 0);
            return;
        }
        const std::string path = Path();
        if (path.empty()) {
            ShowResourceMessage(text::FileCantBeWrittenThere, 1);
            return;
        }
        // Old load options hold only for a single clip whose own file is written again. In each
        // other case all three options are 0.
        const bool keepsOptions = isSingle && IsClipFile(path);
        if (!MayChangeFileOfOtherClips(clipReplacement.scope, path, dialog)) return;
        const WaitCursor wait;
        {
            // The inner block ends the life of kept before any clip is replaced, and also when
            // writing fails. The wait cursor outlasts it.
            SkeletonRecord& motion = *GetOwnRecord(*rigs[chosen]);
            const KeptRig kept(motion);
            if (!WriteClipMotion(motion, path)) return;
        }
        const ClipLoadOptions load = keepsOptions ? options : ClipLoadOptions{0, 0, 0};
        MixerMain& editor = GetMixerMain();
        EditorStep step(editor, text::OwnMotionToFile, UndoSources);
        const AssetUser file = ClipFile(path);
        const bool isReplaced = ReplaceSelectedClipSources(editor, clipReplacement.scope, file, load);
        // Clips are fitted only after a replacement, within the same undo step. The dialog closes
        // either way, and its result tells whether the sources were replaced.
        isReplaced ? FitSelectedClips(editor) : step.Cancel();
        EndDialog(dialog, isReplaced);
    }

    HWND dialog = nullptr;
    const std::string clipFile;
    const std::vector<KavMaster*> rigs;
    int firstRig = 0;
    ClipLoadOptions options;
    bool sharesFile = true, isSingle = false;
};

// The object arrives with WM_INITDIALOG and is kept in the window. Messages sent earlier, such as
// WM_SETFONT, find 0 there and get the default handling.
LRESULT MixerDestinationFileDlgProc(HWND window, unsigned message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) SetWindowLong(window, GWL_USERDATA, lParam);
    auto* dialog = reinterpret_cast<DestinationFileDialog*>(GetWindowLong(window, GWL_USERDATA));
    return dialog ? dialog->Handle(window, message, wParam) : 0;
}

}  // namespace

// ---- Commands of the mixer editor

void ShowMixerDestinationFileDialog(MixerMain& editor) {
    const EditorPlace place = FindSelectedClip(editor);
    // The dialog's constructor reads the source's file without a check, so a clip without a source
    // must leave here.
    if (!place.clip || place.mixer->IsTavoMixer() || !place.clip->source) return;
    // May live on the stack: DialogBoxParam returns only after EndDialog, so the window never
    // outlasts the object.
    DestinationFileDialog dialog(place);
    DialogBoxParam(resourceLibrary, own_motion_dialog::Dialog, GetCOREInterface()->MainWindow(),
                   MixerDestinationFileDlgProc, reinterpret_cast<LPARAM>(&dialog));
}

void RunClipFileCommand(MixerMain& editor) {
    const EditorPlace place = FindSelectedClip(editor);
    // The cast gives null both when no clip was found and when the mixer is of another kind. More
    // than one selected clip is ignored as well.
    auto* mixer = dynamic_cast<Mixer*>(place.mixer);
    if (mixer && CountSelectedClips(editor) == 1) mixer->BakeClipToFile(*place.trackgroup, *place.clip);
}

void RunTransitionFileCommand(MixerMain& editor) {
    const EditorPlace place = FindSelectedTransition(editor, true);
    // Relies on clip and next being set whenever the mixer is.
    if (auto* mixer = dynamic_cast<Mixer*>(place.mixer))
        mixer->BakeTransitionToFile(*place.trackgroup, *place.track, *place.clip, *place.next);
}

}  // namespace kavel
