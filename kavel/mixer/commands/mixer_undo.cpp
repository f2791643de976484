// Undo of mixes: all of them before and after the edit, without the motions, which clips share.
#include <algorithm>
#include <cstdint>
#include <optional>
#include <vector>

#include "kavel/mixer/commands/mixer_commands.h"
#include "kavel/mixer/commands/mixer_undo.h"
#include "kavel/mixer/mix_records.h"
#include "kavel/mixer/sources/reservoir.h"
#include "kavel/mixer/sources/reservoir_window.h"
#include "kavel/mixer/window/mixer_main.h"
#include "kavel/mixer/window/mixer_walks.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/transforms/present_pose.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/edit/hold.h"
#include "platform/host/files/scene_stream.h"

namespace kavel {
namespace {

// What a scene keeps of a mix, and what is selected in it: an edit that changes neither leaves no step.
std::vector<std::uint8_t> Write(const BaseMixer& mixer) {
    ISave save;
    MIX_IOProcessor stream;
    stream.OpenForWrite(save);
    MixWriter writer(stream);
    writer.WriteBalance(mixer);
    stream.WriteTag(mixtag::Mix);
    writer.WriteTrackgroups(mixer);
    // Ids, selections and weight modes follow the scene's own record. MixState only compares these
    // bytes and restores from its copy instead, so their order matters only in being the same each
    // time.
    const auto write = [&stream](auto... values) { (stream.WriteInt(values), ...); };
    const auto writeWeights = [&](const WeightCurve& weights) {
        for (const WeightKey& key : weights.keys) write(key.selected);
    };
    write(mixer.colour, mixer.selected, mixer.weightMode);
    writeWeights(mixer.balanceWeightCurve);
    for (const auto& group : mixer.trackgroups) write(group->id, group->selected);
    mixer.ForEachTrack([&](const MXtrack& track) {
        write(track.id, track.selected, track.weightMode);
        writeWeights(track.weightCurve);
    });
    mixer.ForEachClip([&](const MXclip& clip) {
        write(clip.id, clip.selected, clip.transitionSelected);
        writeWeights(clip.weightCurve);
        for (const WarpPoint& point : clip.timeWarps.points) write(point.orgSelected, point.warpSelected);
    });
    stream.EndTag();
    stream.Close();
    return save.TakeBytes();
}

// A mix as it was. It finds its mixer again, also when the editor no longer shows it.
class MixState {
  public:
    // The bytes serve to compare and the copy to restore. For a rig's mixer the weak reference is
    // kept too, so that a deleted rig gives null and not a stale pointer.
    explicit MixState(BaseMixer& mixer) : id(mixer.id), written(Write(mixer)) {
        if (const auto* rig = dynamic_cast<const Mixer*>(&mixer)) {
            master = WeakReference(rig->master);
            copy.mode = rig->mode;
        }
        copy.CopyMixFrom(mixer, true);
    }

    // A rig leads straight to its mixer, whether or not the editor shows it. Other mixers, and
    // those whose rig is gone, are searched by id among the ones in the editor. The result is null
    // if neither way finds one, which the callers must check.
    BaseMixer* FindMixer() const {
        if (auto* rig = static_cast<KavMaster*>(master.Get())) return rig->sources.mixer.get();
        BaseMixer* found = nullptr;
        GetMixerMain().ForEachMixer([&](BaseMixer& mixer) {
            if (mixer.id == id) found = &mixer;
        });
        return found;
    }

    // Compares the mixer as it is now with the recorded bytes. The mode of a rig's mixer is
    // compared apart, and a mixer that is gone never counts as present.
    bool IsPresent() const {
        const BaseMixer* mixer = FindMixer();
        const auto* rig = dynamic_cast<const Mixer*>(mixer);
        return mixer && (!rig || rig->mode == copy.mode) && Write(*mixer) == written;
    }

    void Restore() const {
        BaseMixer* mixer = FindMixer();
        if (!mixer) return;
        // The rig's own record, which is restored next, takes the pose for redo.
        auto* const rigOfMix = static_cast<KavMaster*>(master.Get());
        // Taken before the mix is overwritten and put back after SetDirty, so the order of these
        // steps matters. A mixer without a living rig has no such state.
        const std::optional<ShownState> shown =
            rigOfMix ? std::optional<ShownState>(*rigOfMix) : std::nullopt;
        mixer->CopyMixFrom(copy, true);
        GetMixerMain().selectionChanged = true;
        if (auto* rig = dynamic_cast<Mixer*>(mixer)) {
            rig->SetMode(copy.mode);
            // A pose without keys is still there for the rig's own record, which brings it back with redo.
            if (rig->master && ShowsEditedPose(*rig->master)) {
                // This way out skips both SetDirty and PutBack: the mix is only marked and the
                // track pane redrawn, which leaves the edited pose alone.
                rig->dirty = 1;
                return InvalidateTrackPane(GetMixerMain());
            }
        }
        mixer->SetDirty(true);
        if (shown) shown->PutBack(*rigOfMix);
    }

  private:
    WeakReference master;
    int id;
    std::vector<std::uint8_t> written;
    Mixer copy;
};

using MixStates = std::vector<std::unique_ptr<MixState>>;

// One mix before the edit, and from the first undo on also the mix after it. It must be made
// before the edit, because the constructor copies the mix at that moment.
class SingleMixRest : public RestoreObj {
  public:
    explicit SingleMixRest(BaseMixer& mixer) : before(mixer) {}

    void Restore(int isUndo) override {
        BaseMixer* mixer = before.FindMixer();
        if (!mixer) return;
        // The state for redo has to be taken first, since the next line overwrites it. Without
        // isUndo none is taken, and Redo then changes no mix.
        if (isUndo) after.emplace(*mixer);
        before.Restore();
        ShowChangedMixes(GetMixerMain());
    }
    void Redo() override {
        if (after) after->Restore();
        ShowChangedMixes(GetMixerMain());
    }
    // Gives 0 while the mix still equals the recorded one and 1 once it differs, so an edit
    // without effect leaves no step.
    int Size() override { return !before.IsPresent(); }

  private:
    const MixState before;
    std::optional<MixState> after;
};

// What the editor shows: mixes, the named selections, and the reservoir when the edit changes that too.
class EditorState {
  public:
    // Also of the rigs that the state before has: the editor may no longer show them.
    explicit EditorState(bool withSources, const EditorState* before = nullptr)
        : selections(GetMixerMain().namedSelections) {
        // A rig counts if it is displayed, if the sources are kept too, or if the state before has
        // it. For example, an edit takes a rig out of the editor and its index becomes -1: the
        // state for redo still records its mix, because the earlier state did.
        for (KavMaster* rig : CollectSceneRigs())
            if (withSources || rig->sources.mixerDisplayIndex != -1 ||
                (before && before->Has(*rig->sources.mixer)))
                mixes.push_back(std::make_unique<MixState>(*rig->sources.mixer));
        GetMixerMain().ForEachMixer([&](BaseMixer& mixer) {
            // The mixers of rigs come from the loop above.
            if (mixer.IsTavoMixer()) mixes.push_back(std::make_unique<MixState>(mixer));
        });
        if (withSources) reservoir.emplace(GetReservoir());
    }

    bool Has(const BaseMixer& mixer) const {
        return std::ranges::any_of(mixes, [&](const auto& mix) { return mix->FindMixer() == &mixer; });
    }

    // A state with a reservoir never counts as present, so a record of the sources always reports
    // a size of 1.
    bool IsPresent() const {
        const auto isPresent = [](const auto& mix) { return mix->IsPresent(); };
        return !reservoir && selections == GetMixerMain().namedSelections &&
               std::ranges::all_of(mixes, isPresent);
    }

    void Restore() const {
        // The reservoir comes first, then the mixes and the named selections. The window is
        // refreshed last, when everything it shows is back.
        if (reservoir) reservoir->RestoreTo(GetReservoir());
        for (const auto& mix : mixes) mix->Restore();
        MixerMain& editor = GetMixerMain();
        editor.namedSelections = selections;
        ShowChangedMixes(editor);
    }

  private:
    MixStates mixes;
    std::optional<ReservoirState> reservoir;
    NamedSelections selections;
};

class MixMainRest : public RestoreObj {
  public:
    explicit MixMainRest(bool withSources) : withSources(withSources), before(withSources) {}

    void Restore(int isUndo) override {
        // Passes the state before, so that both states cover the same rigs even if the edit has
        // hidden some.
        if (isUndo) after.emplace(withSources, &before);
        before.Restore();
    }
    void Redo() override {
        if (after) after->Restore();
    }
    int Size() override { return !before.IsPresent(); }

  private:
    const bool withSources;
    const EditorState before;
    std::optional<EditorState> after;
};

// The reservoir alone, where a clip brought its file along.
class SourcesRest : public RestoreObj {
  public:
    // The caller hands over the reservoir as it was before its edit, so this record can also be
    // made after the edit.
    explicit SourcesRest(ReservoirState former) : before(std::move(former)) {}

    void Restore(int isUndo) override {
        if (isUndo) after.emplace(GetReservoir());
        Show(before);
    }
    void Redo() override {
        if (after) Show(*after);
    }

  private:
    static void Show(const ReservoirState& state) {
        state.RestoreTo(GetReservoir());
        RefreshReservoirWindow(GetMixerMain());
    }

    const ReservoirState before;
    std::optional<ReservoirState> after;
};

// Holds a single range and swaps it with the current one each time. If an edit changes 0 to 100
// into 0 to 200, undo sets 0 to 100 and keeps 0 to 200, which redo sets again.
class AnimationRangeRest : public RestoreObj {
  public:
    void Restore(int) override { Exchange(); }
    void Redo() override { Exchange(); }

  private:
    void Exchange() {
        const Interval shown = GetCOREInterface()->GetAnimRange();
        GetCOREInterface()->SetAnimRange(range);
        range = shown;
        InvalidateTrackPane(GetMixerMain());
    }
    // Read when the record is made, which must therefore happen before the range changes.
    Interval range = GetCOREInterface()->GetAnimRange();
};

// A rig that plays its mix has a record of its own, which brings its pose back. It may have no keys.
void SaveUndoOfPlayedMix(KavMaster& rig) {
    rig.modes.mixerMode ? SaveUndo(rig, 0) : SaveUndoOfHoldingRigs(rig);
}

}  // namespace

// Call this before the edit and while a hold is open; without one it does nothing. The rig's
// record goes in first because undo runs backwards: the mix is restored first and the rig's pose
// after it.
void BaseMixer::PutUndo() {
    if (!theHold.Holding()) return;
    if (const auto* mix = dynamic_cast<Mixer*>(this); mix && mix->master) SaveUndoOfPlayedMix(*mix->master);
    theHold.Put(new SingleMixRest(*this));
}

void PutSourcesUndo(ReservoirState former) {
    if (theHold.Holding()) theHold.Put(new SourcesRest(std::move(former)));
}

void PutMixMainRest(MixerMain& editor, int flags) {
    if (!theHold.Holding()) return;
    // The animation range excludes the rest: with this flag neither mixes nor sources are
    // recorded, even if UndoSources is set as well.
    if (flags & UndoAnimationRange) {
        theHold.Put(new AnimationRangeRest);
    } else {
        for (KavMaster* rig : CollectSceneRigs())
            if (rig->modes.mixerMode) SaveUndo(*rig, 0);
        theHold.Put(new MixMainRest((flags & UndoSources) != 0));
    }
}

}  // namespace kavel
