// The values of the extra tracks. Sizes and offsets go into the record before it is posed; which nodes are to
// be turned and moved afterwards is noted for that.
#include "kavel/plugin/extra_tracks/sub_anim_evaluation.h"

#include <algorithm>
#include <optional>
#include <utility>
#include <vector>

#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/posture/link_dimensions.h"
#include "kavel/engine/rig/all_links.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/rig_layers.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/rig_tracks.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/extra_tracks/extra_track_values.h"
#include "kavel/plugin/extra_tracks/sub_anims.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/transforms/held_keys.h"
#include "kavel/plugin/transforms/link_resizing.h"
#include "kavel/plugin/transforms/post_mat_manager.h"
#include "kavel/plugin/transforms/shown_pose.h"
#include "platform/host/controllers/list_controller.h"

namespace kavel {
namespace {

bool HasAnyEntries(const KavelSubAnims& tracks) {
    return HasEntries(tracks.positionTrack) || HasEntries(tracks.rotationTrack) ||
           HasEntries(tracks.scaleTrack);
}

// Most links have empty tracks. To look at them all for each posture takes longer than to pose the rig.
bool HasExtraEntries(KavSlaveControl& control) {
    // The count at which the tracks were found empty is kept, so the same count answers false
    // without a look at them. A true answer is not kept and is worked out at each call.
    const unsigned changes = CountListEntryChanges();
    if (control.subAnimsEmptyAt == changes) return false;
    if (HasAnyEntries(*control.subAnims)) return true;
    control.subAnimsEmptyAt = changes;
    return false;
}

// Nothing was edited since no extra track had anything to add.
bool IsPlain(const KavMaster& master) {
    // After a reset plainAt holds no value and equals no count, so this is false until
    // EvaluateSubAnims notes a count again.
    return master.evaluation.postMatrices->plainAt == CountListEntryChanges();
}

// One pass over a rig at one time, used once and thrown away. Sizes and base offsets are written
// into the record and its layers; for other moves and turns only a bit per link is set in
// movedLinks. The values stored in PostMatManager are the links' own, to which factors and offsets
// are applied.
class SubAnimEvaluation {
  public:
    SubAnimEvaluation(KavMaster& master, int t)
        : master(master), record(*master.records.record), stored(*master.evaluation.postMatrices), t(t) {}

    // False when the rig has no extra tracks, and had none before: its sizes and offsets were its own
    // already.
    bool Run() {
        // The passes below set bits in scaledLinks and movedLinks but never clear one, so what the
        // last time left has to go first.
        stored.ClearSubAnimFlags();
        ForEachLink([this](auto&... link) { EvaluateSize(link...); });
        ForEachLink([this](auto&... link) { EvaluatePlace(link...); });  // offsets have followed the sizes
        // subAnimsScaled is also set when a size or offset is merely put back. Such a run still
        // returns true, and the rig counts as plain only after a run that wrote nothing.
        return hasEntries || master.evaluation.subAnimsScaled;
    }

  private:
    template <class Action>
    void ForEachLink(Action action) {
        for (int id = -1; NextPartId(record, id);) {
            if (id == part::Footprints) continue;
            PostMatManager::PartValues& values = *stored.Part(id);
            // The link number serves as an index into the stored links and as a bit position in
            // the flags, hence the upper limit.
            const int links = std::min(CountAllLinks(record, id), kMaxLinks);
            for (int link = 0; link < links; ++link) {
                auto* control = GetPartController(master, id, link);
                if (control && control->subAnims) action(*control, values, id, link);
            }
        }
    }

    void EvaluateSize(KavSlaveControl& control, PostMatManager::PartValues& values, int part, int link) {
        // Beyond storedLinks there is no own size to start from. Body tracks get no scale list in
        // BuildTracks.
        if (link >= values.storedLinks || IsBodyTrackPartId(part)) return;
        PostMatManager::LinkValues& own = values.links[link];
        // A link without entries still goes on if the record's size differs from its own: an entry
        // that is gone may have left it scaled, and EvaluateScale then puts it back.
        if (!HasExtraEntries(control) && own.dimensions == GetLinkDimensions(record, part, link)) return;
        KavelSubAnims& tracks = *control.subAnims;
        if (tracks.scaleTrack && tracks.GetScaleSubAnimParam() &&
            EvaluateScale(*tracks.scaleTrack, own, part, link))
            values.scaledLinks |= 1u << link;
    }

    void EvaluatePlace(KavSlaveControl& control, PostMatManager::PartValues& values, int part, int link) {
        const bool isTracked = HasExtraEntries(control);
        const bool movesBase = MovesBase(part, link);
        hasEntries = hasEntries || isTracked;
        // A base goes on even without entries, since EvaluateBase may have to put it back.
        if (!isTracked && !movesBase) return;
        if (movesBase) EvaluateBase(control, values, part, link, isTracked);
        // For a base MovesNode looks at the rotation alone, as its position has just gone into the
        // record.
        if (!isTracked || !MovesNode(control, t)) return;
        master.evaluation.extraTrackContribution = 1;
        values.movedLinks |= 1u << link;
    }

    // A base stays where it was put last: with its track off it is put back.
    void EvaluateBase(KavSlaveControl& control, const PostMatManager::PartValues& values, int part, int link,
                      bool isTracked) {
        KavelSubAnims& tracks = *control.subAnims;
        const PostMatManager::LinkValues& own = values.links[link];
        const bool isPlaced =
            isTracked && Counts(master, tracks.positionTrack) && tracks.GetPosSubAnimParam();
        const TrackValue<Point3> position(isPlaced ? tracks.positionTrack : nullptr, t);
        // An animated track counts even while its value is zero, so its offset is written at every
        // time.
        const bool hasValue = position.isAnimated || position.value != Point3(0, 0, 0);
        if (link >= values.storedLinks || (!hasValue && own.offset == GetPartBaseOffset(record, part, link)))
            return;
        const bool isLeg = IsLegGroupPartId(part);
        // A leg group is given the track's value alone, other bases the sum with their own offset.
        // With an own offset of (10, 0, 2) and a value of (0, 0, 5) an arm is given (10, 0, 7), a
        // leg (0, 0, 5).
        for (SkeletonRecord& layer : LayersOf(record))
            SetLinkBaseOffset(layer, part, link, t, isLeg ? position.value : own.offset + position.value);
        master.evaluation.subAnimsScaled = 1;
    }

    bool EvaluateScale(Control& track, PostMatManager::LinkValues& own, int part, int link) {
        const TrackValue<ScaleValue> scale(&track, t);
        const Point3& factors = scale.value.s;
        // Nothing is written only if the factors are 1, no other time can differ, and the record
        // already has the link's own size.
        if (!scale.isAnimated && factors == Point3(1, 1, 1) &&
            own.dimensions == GetLinkDimensions(record, part, link))
            return false;
        // The factors apply to the stored size, not to the record's present one, or they would
        // pile up with each evaluation. A length of 20 with a factor of 1.5 gives 30 each time,
        // not 30 and then 45.
        const Point3& base = own.dimensions;
        PartTransformRecord request;
        request.InitKind2(Matrix3(), Matrix3(),
                          Point3(base.x * factors.x, base.y * factors.y, base.z * factors.z), 1);
        // Layers below solve the same limbs.
        for (SkeletonRecord& layer : LayersOf(record))
            SetLinkSize(layer, part, link, t, request, false, &master);
        own.extraScale = factors;
        master.evaluation.subAnimsScaled = 1;
        return true;
    }

    KavMaster& master;
    SkeletonRecord& record;
    PostMatManager& stored;
    int t;
    bool hasEntries = false;
};

}  // namespace

// Goes from the cheapest test to the dearest. A size or offset written by the last evaluation
// counts as a part in the pose even when no entry is left, because it may still have to be put
// back.
bool HasExtraTracks(KavMaster& master) {
    if (IsPlain(master)) return false;
    if (master.evaluation.subAnimsScaled) return true;
    // Each new rig asks this of all others, which mostly have none.
    std::optional<unsigned>& emptyAt = master.evaluation.postMatrices->emptyAt;
    if (emptyAt == CountListEntryChanges()) return false;
    const std::vector<KavSlaveControl*> controls = CollectRigPartControllers(master);
    const bool hasEntries = std::any_of(controls.begin(), controls.end(), [](KavSlaveControl* control) {
        return control->subAnims && HasExtraEntries(*control);
    });
    // Only the answer that there are none is kept; it holds until the count of list changes moves
    // on.
    if (!hasEntries) emptyAt = CountListEntryChanges();
    return hasEntries;
}

// The notes hold only for the tracks they were made from. If new tracks came in at an unchanged
// count, their entries would be passed over, so the link's note and both notes of the rig are
// dropped.
void LookForEntriesAnew(KavSlaveControl& control) {
    control.subAnimsEmptyAt.reset();
    if (!control.master) return;
    PostMatManager& known = *control.master->evaluation.postMatrices;
    known.plainAt.reset();
    known.emptyAt.reset();
}

bool MovesBase(int part, int link) {
    return link == 0 && (IsLimbPartId(part) || IsChainPartId(part) || part == part::Pelvis);
}

// The control must have a master and extra tracks, which are used unchecked. An animated track
// answers true even if its value at this time changes nothing.
bool MovesNode(KavSlaveControl& control, int t) {
    const KavMaster& master = *control.master;
    KavelSubAnims& tracks = *control.subAnims;
    if (Counts(master, tracks.rotationTrack) && tracks.GetRotSubAnimParam()) {
        const TrackValue<Quat> rotation(tracks.rotationTrack, t);
        if (rotation.isAnimated || !IsIdentity(rotation.value)) return true;
    }
    // The position of a base is written into the record by EvaluateBase; to count it here as well
    // would move the node twice.
    if (MovesBase(control.part, control.link) || !Counts(master, tracks.positionTrack) ||
        !tracks.GetPosSubAnimParam())
        return false;
    const TrackValue<Point3> position(tracks.positionTrack, t);
    return position.isAnimated || position.value != Point3(0, 0, 0);
}

void EvaluateSubAnims(KavMaster& rig, int t) {
    // Both are cleared before the early returns, so a rig that is skipped keeps no contribution
    // from an earlier time.
    rig.evaluation.extraTrackContribution = 0;
    rig.evaluation.subAnimsScaled = 0;
    if (!IsRigPosed(rig) || rig.edits.justCloned) return;
    if (IsPlain(rig)) return;
    rig.evaluation.postMatrices->plainAt.reset();
    if (!SubAnimEvaluation(rig, t).Run()) rig.evaluation.postMatrices->plainAt = CountListEntryChanges();
}

// The innermost living OnlyExtraTrack, or null. Each one remembers its predecessor in former, so
// they have to end in the reverse order of their making.
static OnlyExtraTrack* onlyTrack = nullptr;

// The restriction is in force from the initialisers on, so the pose and keys renewed in the body
// are already worked out under it.
OnlyExtraTrack::OnlyExtraTrack(KavMaster& master, const Control* track)
    : master(master), track(track), former(std::exchange(onlyTrack, this)) {
    ForgetPose(master);
    UpdateAllIKObjectKeys(master);  // they are bent for what the others add, too
}

OnlyExtraTrack::~OnlyExtraTrack() {
    // The former restriction comes back first, so that whatever is posed from here on follows it.
    onlyTrack = former;
    LetHeldKeysWait(master);
    ForgetPose(master);
}

// Other rigs are not restricted. If the instance was made with a null track, every real track of
// its rig is refused.
bool OnlyExtraTrack::Allows(const KavMaster& master, const Control* track) {
    return !IsInForce(master) || onlyTrack->track == track;
}

bool OnlyExtraTrack::IsInForce(const KavMaster& master) {
    return onlyTrack && &onlyTrack->master == &master;
}

}  // namespace kavel
