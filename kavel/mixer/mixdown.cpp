// The mix becomes keys: in the mixdown, which the mixer plays in its place, and from there in the rig.
#include "kavel/mixer/mixdown.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "kavel/copypaste/resources.h"
#include "kavel/engine/clips/posture_blending.h"
#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/posture/limbs/knee_tools.h"
#include "kavel/engine/rig/key_track_setup.h"
#include "kavel/engine/rig/link_tracks.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/rig_layers.h"
#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/layers.h"
#include "kavel/hostmixer/master_clip.h"
#include "kavel/keytools/motion_baking.h"
#include "kavel/mixer/mix_edit.h"
#include "kavel/mixer/mixer.h"
#include "kavel/mixer/resources.h"
#include "kavel/mixer/window/mixer_layout.h"
#include "kavel/mixer/window/mixer_main.h"
#include "kavel/plugin/extra_tracks/without_extra_tracks.h"
#include "kavel/plugin/layers/layer_queries.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/modes/record_placement.h"
#include "kavel/plugin/transforms/post_mat_manager.h"
#include "kavel/plugin/transforms/rescaling.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "platform/host/edit/hold.h"

namespace kavel {
namespace {

// Holds the mixdown that isn't there: the one before, and after an undo the one that was taken back; and
// whether it was shown.
class MixdownRest : public RestoreObj {
  public:
    // Copies the state as it stands, so it has to be made before the mixdown changes. The mixer
    // itself isn't kept, only a weak reference to its rig.
    explicit MixdownRest(Mixer& mixer)
        : master(mixer.master), isValid(mixer.mixdownValid), mode(mixer.mode), range(mixer.mixdownRange) {
        CopyFigureWithMotion(*kept, mixer.MixdownAnim());
    }
    void Restore(int) override { Exchange(); }
    void Redo() override { Exchange(); }

  private:
    // Undo and redo are the same swap: what was shown goes into this object and what it held goes
    // into the mixer, so the next call reverses it. If the rig is gone, nothing happens.
    void Exchange() {
        auto* rig = static_cast<KavMaster*>(master.Get());
        if (!rig) return;
        Mixer& mixer = *rig->sources.mixer;
        std::unique_ptr<SkeletonRecord> shown = std::make_unique<SkeletonRecord>(true, false);
        CopyFigureWithMotion(*shown, mixer.MixdownAnim());
        CopyFigureWithMotion(mixer.MixdownAnim(), *kept);
        kept = std::move(shown);
        std::swap(mixer.mixdownValid, isValid);
        std::swap(mixer.mixdownRange, range);
        // Needs the swapped mixdownValid. After undoing a first bake that flag is 0, so the mixer
        // falls back to RawMix while mode remembers, say, MixdownMode; a redo brings the flag back
        // to 1 and with it MixdownMode.
        const int former = std::exchange(mode, mixer.mode);
        mixer.SetMode(mixer.mixdownValid ? former : Mixer::RawMix);
        ShowOtherRows(GetMixerMain());  // the mixdown has one
        if (rig->modes.mixerMode) TellRigChanged(*rig, RigChange::Motion);
    }

    WeakReference master;
    std::unique_ptr<SkeletonRecord> kept = std::make_unique<SkeletonRecord>(true, false);
    int isValid, mode;
    Interval range;
};

}  // namespace

MixdownInOtherUnits::MixdownInOtherUnits(Mixer& mixer, float factor)
    : mixer(mixer), factor(factor), mode(mixer.mode), range(mixer.mixdownRange) {
    // Without a valid mixdown the pointer stays null, and the destructor then leaves the mixer
    // alone, its mode included.
    if (!mixer.mixdownValid) return;
    mixdown = std::make_unique<SkeletonRecord>(true, false);
    CopyFigureWithMotion(*mixdown, mixer.MixdownAnim());
}

MixdownInOtherUnits::~MixdownInOtherUnits() {
    if (!mixdown) return;
    // The copy is scaled, not what the mixer holds by now, so whatever happened to its mixdown,
    // flag, range or mode in between is overwritten. The range is in time and isn't scaled.
    RescaleMotion(*mixdown, factor);
    CopyFigureWithMotion(mixer.MixdownAnim(), *mixdown);
    mixer.mixdownValid = 1;
    mixer.mixdownRange = range;
    mixer.SetMode(mode);
}

void Mixer::CopyFrom(Mixer& other) {
    CopyMixFrom(other, false);
    // Records that the other mixer doesn't have are skipped, while the flag, range and mode below
    // are taken over in any case.
    if (other.mixAnim) CopyFigureWithMotion(MixAnim(), *other.mixAnim);
    if (other.mixdownAnim) CopyFigureWithMotion(MixdownAnim(), *other.mixdownAnim);
    mixdownValid = other.mixdownValid;
    mixdownRange = other.mixdownRange;
    mode = other.mode;
    ownPlace = other.ownPlace;
}

void Mixer::PutMixdownUndo() {
    // The undo object finds its mixer through the rig, so a mixer without one can't be restored.
    // Callers have to come here before they change the mixdown.
    if (theHold.Holding() && master) theHold.Put(new MixdownRest(*this));
}

int Mixer::Mixdown(int keyPerFrame, int enforceIK, int continuityRange, int filterHyperExtLegs,
                   float maxKneeAngle) {
    MixdownOptions options;
    options.keyPerFrame = keyPerFrame;
    options.preserveIK = enforceIK;
    options.continuityRange = continuityRange;
    options.filterHyperExtLegs = filterHyperExtLegs;
    options.maxKneeAngle = maxKneeAngle;
    return BakeMixdown(options, nullptr);
}

bool Mixer::BakeMixdown(const MixdownOptions& settings, const BakeProgress* progress) {
    Interval range;
    ComputeInterval(range, true);
    // These refusals come before the edit begins, so they leave the mixdown and its flag
    // untouched.
    if (!master || range.IsEmpty() || UsesMissingSource()) return false;
    MixEdit edit(*this, text::ComputeMixdown);
    PutMixdownUndo();
    // Held in an optional so that it can end at reset(), before the legs are filtered; an early
    // return ends it as well.
    std::optional<WithoutExtraTracks> nodesAlone(*master);
    UpdatePostMatrices(*master, *master->records.record);
    CopyFigureFrom(*Figure());

    SkeletonRecord& mixdown = MixdownAnim();
    MixAnim().freeForm = mixdown.freeForm = 1;
    BakeOptions options;
    options.from = BakeSource::Mix;
    options.keyEveryFrame = settings.keyPerFrame != 0;
    options.progress = progress;
    constexpr int kMostFrames = 100;
    // A continuityRange of 150 becomes 100 and one of -5 becomes 0. Without preserveIK,
    // feetHeldWithin keeps its default.
    if (settings.preserveIK) options.feetHeldWithin = std::clamp(settings.continuityRange, 0, kMostFrames);
    // The mixdown is written in place, so a failed bake has to cancel the edit. Flag and range are
    // set only further down, after success.
    if (!BakeClips(MixAnim(), *master, mixdown, range.Start(), range.End(), options)) {
        edit.Cancel();
        return false;
    }
    mixdown.rootMatrix = MixAnim().rootMatrix;  // where the mix was moved to
    nodesAlone.reset();
    if (settings.filterHyperExtLegs)
        for (LimbRecord& leg : mixdown.Legs())
            FixKneeExtension(mixdown, leg, 0, int(leg.keys.records.size()), settings.maxKneeAngle);
    mixdownValid = 1;
    mixdownRange = range;
    // Baking doesn't switch the mode, so the rig's motion changes here only if it already plays
    // the mixdown.
    if (master->modes.mixerMode && IsPlayingMixdown()) TellRigChanged(*master, RigChange::Motion);
    return true;
}

// ---- Into the rig's own keys

namespace {

void TakeKeys(SkeletonRecord& layer, const SkeletonRecord& motion) {
    CopySkeletonRecord(layer, motion);
    for (int id = -1; NextPartId(motion, id);) {  // else the keys of one link would move all
        const KeyTrack* track = GetPartKeyTrack(motion, id);
        if (track && track->separateTracks && GetSeparateTracks(motion, id))
            SetSeparateTracks(layer, id, true);
    }
    ResizeAllTracksToStructure(layer);
    SyncLinkTrackCounts(layer);
    for (int limb : kLimbs)  // how the keys of layers are read
        GetLimbRecordOfPart(layer, limb)->retargetState = GetLimbRecordOfPart(motion, limb)->retargetState;
}

// On top of those that there are.
void AddLayersOf(const SkeletonRecord& motion, SkeletonRecord& base) {
    // CountLayers includes the base, which isn't added again, hence the - 1: one layer here and
    // three in the motion make 1 + 3 - 1 = 3, two of them new.
    const int former = CountLayers(base);
    SetLayerCount(base, former + CountLayers(motion) - 1);
    SkeletonRecord* layer = &GetNearestLayer(base, former);
    for (const SkeletonRecord* from = motion.layerAbove; from;
         from = from->layerAbove, layer = layer->layerAbove) {
        TakeKeys(*layer, *from);
        std::copy_n(from->layerName, sizeof from->layerName, layer->layerName);
        layer->layerActive = from->layerActive;
    }
}

// The rig moves as the motion does, on its own figure: the other may have been made for one with other parts.
void TakeMotion(KavMaster& rig, const SkeletonRecord& motion, const Matrix& place) {
    // Keeps the rig's own pose from before its keys are cleared; TakePostureWithoutKeys needs it
    // further down for what the motion has no keys for.
    SkeletonRecord rest(true, false);
    CopyOwnStart(rig, rest);
    TakeFigurePoseOfKeyedParts(rig, rest);
    SkeletonRecord& base = SetLayersAside(rig);
    base.rootMatrix = place;
    base.freeForm = motion.freeForm;
    base.gravity = motion.gravity;
    base.dynamicsType = motion.dynamicsType;
    ClearAllKeyLists(base);
    TakeKeys(base, motion);
    TakePostureWithoutKeys(rest, base);
    if (!HasOtherLayers(motion)) return;
    AddLayersOf(motion, base);
    RigRecords& records = rig.records;
    (records.ownRecord ? records.ownRecord : records.record) = &GetTopLayer(base);  // which shows them all
}

}  // namespace

// A null source stands for the mixdown; otherwise the motion is that of one clip, and its place
// comes from the mix.
void Mixer::CopyAnimationToKavel(const SkeletonRecord& motion, const MXclip* source) {
    if (!master) return;
    {
        // The inner block ends this edit before the rig is told of the change.
        const RigEdit step(*master, text::CopyUndo);
        if (!master->modes.mixerMode) GoAlongWithRig();
        TakeMotion(*master, motion, (source ? MixAnim() : MixdownAnim()).rootMatrix);
        if (subAnimClipMaster)
            source ? subAnimClipMaster->KeepClipInTracks(source->source->HostClipIndex())
                   : subAnimClipMaster->KeepMixInTracks();
    }
    TellRigChanged(*master, RigChange::Motion);
    RedrawNow();
}

void Mixer::CopyClipSourceToKavel(IMXclip* clip) {
    const auto* own = static_cast<const MXclip*>(clip);
    if (own && own->IsPlayable()) CopyAnimationToKavel(own->Motion(), own);
}

void Mixer::CopyMixdownToKavel() {
    if (!mixdownValid) return;
    // Set in the mixdown itself before it is copied, so it stays set there.
    MixdownAnim().footsteps.allFreeForm = 1;
    CopyAnimationToKavel(MixdownAnim(), nullptr);
}

}  // namespace kavel
