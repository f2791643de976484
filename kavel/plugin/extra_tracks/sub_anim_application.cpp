// Extra rotations and positions are added to a posture that is there, and taken off it again.
#include <algorithm>
#include <functional>
#include <optional>
#include <utility>
#include <vector>

#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/limbs/limb_kinematics.h"
#include "kavel/engine/rig/all_links.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/rig_tracks.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/extra_tracks/extra_track_values.h"
#include "kavel/plugin/extra_tracks/sub_anim_evaluation.h"
#include "kavel/plugin/extra_tracks/sub_anims.h"
#include "kavel/plugin/extra_tracks/track_queries.h"
#include "kavel/plugin/keying/keyable_parts.h"
#include "kavel/plugin/keying/node_keys.h"
#include "kavel/plugin/keying/part_keying.h"
#include "kavel/plugin/layers/layer_queries.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/node_tables.h"
#include "kavel/plugin/transforms/edited_posture.h"
#include "kavel/plugin/transforms/followed_nodes.h"
#include "kavel/plugin/transforms/limbs_in_place.h"
#include "kavel/plugin/transforms/node_transforms.h"
#include "kavel/plugin/transforms/post_mat_manager.h"
#include "kavel/plugin/transforms/present_pose.h"
#include "platform/host/edit/animate.h"
#include "platform/host/edit/hold.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

// The axes of an extra rotation are those of the node, the posture's those of the link.
void RemapAxes(const SkeletonRecord& record, int part, int link, Quat& q) {
    // The three parts of the axis are set together and w is left alone, so the angle of the turn
    // stays and only its axis changes.
    const auto set = [&q](float x, float y, float z) {
        q.x = x;
        q.y = y;
        q.z = z;
    };
    const float x = q.x, y = q.y, z = q.z;
    // A turn about the node's x, (1, 0, 0), comes out as (0, 0, 1), a turn about the link's z.
    if (part == part::Pelvis) {
        set(y, z, x);
        return;
    }
    if (IsDigitPartId(part)) {
        // The remainder finds the first link of each digit: with a link count of 3, links 0, 3 and
        // 6 pass. The lower bound of 1 keeps a count of zero from being divided by. Digits that
        // are no fingers, and the links further out, keep their axes.
        const bool isFirst = link % std::max(GetLinkCount(record, part), 1) == 0;
        if (IsFingersPartId(part) && isFirst) set(y, -x, z);
        return;
    }
    const bool isRightArm = part == part::RightArm;
    switch (GetPartLinkRole(record, part, link)) {
        case UpperLink:
            isRightArm ? set(-z, y, x) : part == part::LeftArm ? set(z, y, -x) : set(-x, y, -z);
            break;
        case EndLink:
            if (isRightArm || part == part::LeftArm) set(x, z, -y);
            break;
        case ClavicleLink: isRightArm ? set(z, -y, -x) : set(-z, -y, x); break;
        // A lower link ends up here and keeps its axes, just as the end link of a limb that is no
        // arm does above.
        default: break;
    }
}

// The way back.
void UnmapAxes(const SkeletonRecord& record, int part, int link, Quat& q) {
    // Sends each unit axis through RemapAxes and reads off how much of q lies along its image.
    // That is the inverse because RemapAxes only swaps axes and flips signs; a case there that did
    // more would break this. For the pelvis, x goes to (0, 0, 1), so own[0] is q.z. The tables
    // needn't be repeated here, and w passes through unchanged.
    float own[3];
    for (int axis = 0; axis < 3; ++axis) {
        Quat image(0, 0, 0, 0);
        image[axis] = 1;
        RemapAxes(record, part, link, image);
        own[axis] = q.x * image.x + q.y * image.y + q.z * image.z;
    }
    q = Quat(own[0], own[1], own[2], q.w);
}

// Of what the node turns with, as the rig has it.
Quat GetParentRotation(KavMaster& master, int part, INode& node, int t) {
    Quat rotation;
    // This part takes the matrix that the host has for the node's parent, the others the rotation
    // that the rig has for the parent node. A node without a parent leaves the default rotation.
    if (part == part::Turn) {
        rotation = Quat(node.ParentMatrix(t));
    } else if (node.Parent()) {
        GetNodeLinkRotation(master, rotation, t, node.Parent());
    }
    return rotation;
}

// What an edit leaves for the end of the drag belongs to the user's edits alone, and so does a posture that
// stays as it was edited.
class KeptEdits {
  public:
    // Copies the four values when it is built and writes them back when it ends, also on an early
    // return. Whatever the posing in between has left in them is lost on purpose, so nothing that
    // should last may be written to them meanwhile.
    explicit KeptEdits(KavMaster& master)
        : edits(master.edits),
          record(*master.records.record),
          lastMove(edits.lastMove),
          moveRecorded(edits.moveRecorded),
          editedDuringDrag(edits.editedDuringDrag),
          evaluatedAtTime(record.evaluatedAtTime) {}
    ~KeptEdits() {
        edits.lastMove = lastMove;
        edits.moveRecorded = moveRecorded;
        edits.editedDuringDrag = editedDuringDrag;
        record.evaluatedAtTime = evaluatedAtTime;
    }
    KeptEdits(const KeptEdits&) = delete;
    KeptEdits& operator=(const KeptEdits&) = delete;

  private:
    PendingEdits& edits;
    SkeletonRecord& record;
    PartTransformRecord lastMove;
    int moveRecorded, editedDuringDrag, evaluatedAtTime;
};

// They pose the rig, also while the user's edits shape the figure of a talent.
class OnlyPoses {
  public:
    // The mode is zero for as long as this object lives, and then has its former value again,
    // which may have been zero already.
    explicit OnlyPoses(SkeletonRecord& record)
        : record(record), talentFigMode(std::exchange(record.talentFigMode, 0)) {}
    ~OnlyPoses() { record.talentFigMode = talentFigMode; }
    OnlyPoses(const OnlyPoses&) = delete;
    OnlyPoses& operator=(const OnlyPoses&) = delete;

  private:
    SkeletonRecord& record;
    const int talentFigMode;
};

// Tracks move a rig where its motion is, not as in-place mode shows it.
class RigFrameOfMotion {
  public:
    explicit RigFrameOfMotion(KavMaster& master)
        : placement(master.placement),
          shown(IsInPlaceMode(master) ? std::optional(master.placement) : std::nullopt) {
        if (!shown) return;
        // The members are complete before this body runs, so the motion is already in force when
        // the placement is read from the record. The inverse has to be set along with the frame,
        // since both are kept in the placement.
        placement.rigFrame = GetPlacement(*master.records.record);
        placement.rigFrameInverse = Inverse(placement.rigFrame);
    }
    ~RigFrameOfMotion() {
        if (shown) placement = *shown;
    }
    RigFrameOfMotion(const RigFrameOfMotion&) = delete;
    RigFrameOfMotion& operator=(const RigFrameOfMotion&) = delete;

  private:
    RigPlacement& placement;
    const std::optional<RigPlacement> shown;  // asked before the motion is taken for what is shown
    const WhereMotionIs motion;
};

// Adds the tracks of a node to the posture, and notes what has come of that.
class SubAnimApplication {
  public:
    SubAnimApplication(KavMaster& master, int t)
        : master(master), t(t), frame(master), kept(master), posesOnly(*master.records.record) {}

    // The posture of a part without keys stays as it is: each time would add to the one before. False when it
    // can't be keyed now; nobody is told, since pictures ask for this.
    bool HasKeys(KavSlaveControl& control) {
        // The centre of mass has its position in two tracks, and both need a key before anything
        // is added. The height is asked first and whatever the other track answers, so both get
        // their keys in one call. A missing height controller counts as having keys.
        const bool hasHeight = control.part != part::Horizontal ||
                               HasKeys(GetPartController(master, part::Vertical, 0), part::Vertical, 0);
        return HasKeys(&control, control.part, control.link) && hasHeight;
    }

    void Apply(KavSlaveControl& control, INode& node) {
        KavelSubAnims& tracks = *control.subAnims;
        // The rotation goes first, so that Move measures the node's position with the turn already
        // in it. Their effects are noted in that order too, and taken off in the reverse one.
        if (Counts(master, tracks.rotationTrack) && tracks.GetRotSubAnimParam()) Rotate(control, node);
        const bool hasMoved = MovesBase(control.part, control.link);  // with the sizes
        if (Counts(master, tracks.positionTrack) && tracks.GetPosSubAnimParam() && !hasMoved)
            Move(control, node);
    }

    // Takes a turn in the axes of the node, as a track holds it, whereas the turns in the list of
    // effects are already in the axes of the link. It adds no entry to that list itself.
    void Add(const ExtraTrackEffect& added) {
        INode* node = master.GetNode(added.part, added.link);
        if (!node) return;
        Quat turn = added.turn;
        RemapAxes(*master.records.record, added.part, added.link, turn);
        const Quat parent = GetParentRotation(master, added.part, *node, t);
        if (!IsIdentity(turn))
            SetRotation(added.part, added.link, GetTurn(added.part, *node) * turn * parent);
        if (added.move != Point3(0, 0, 0) && !MovesBase(added.part, added.link))
            MoveBy(added.part, added.link, added.move);
    }

    // As long as it stands in the list, an effect is in the posture.
    void TakeOff(size_t i) {
        std::vector<ExtraTrackEffect>& effects = master.records.record->extraTrackEffects;
        // A copy, because the entry is erased before the posture is changed. From then on, index i
        // stands for the effect that was noted next, which is what GetRotationBefore counts from.
        // An effect whose node is gone is dropped without posing anything.
        const ExtraTrackEffect effect = effects[i];
        effects.erase(effects.begin() + long(i));
        INode* node = master.GetNode(effect.part, effect.link);
        if (!node) return;
        // The noted move is a difference of positions as the rig has them, so it is turned into
        // the rig frame's directions before the link is moved back.
        if (effect.move != Point3(0, 0, 0))
            MoveBy(effect.part, effect.link, TransformVector(-effect.move, master.placement.rigFrame));
        if (IsIdentity(effect.turn)) return;
        const Quat parent = GetParentRotation(master, effect.part, *node, t), own = GetRotation(*node);
        // Its parent may have been turned since then: a thigh can hang from the spine, whose tracks come
        // later.
        const Quat former = GetRotationBefore(i, node->Parent(), parent);
        // With the former parent, own is before * turn * former. Taking former and then the turn
        // off from the right leaves the turn that the link had before, which is then set on the
        // former parent again. With the present parent, a later turn of that parent would be mixed
        // into the result.
        SetRotation(effect.part, effect.link, own * Inverse(former) * Inverse(effect.turn) * former);
    }

  private:
    bool HasKeys(Control* control, int part, int link) {
        // In these cases the posture is made afresh each time, so nothing can pile up and no key
        // is needed.
        const bool isMadeAnew = master.modes.mixerMode || IsDrivenByMotionFlow(master) ||
                                master.records.record->layerBelow;  // each time
        if (isMadeAnew || !control || control->NumKeys() != 0) return true;
        // Called with false so that a refusal is silent. The answer then makes
        // ApplySubAnimsToPosture leave the link out.
        if (!MayKeyPart(master, part, t, false)) return false;
        SetPartKey(master, t, {.part = part, .link = link, .tells = false});
        // Counted again rather than taken for granted: a part that still has no key must not have
        // its tracks added.
        return control->NumKeys() != 0;
    }

    Point3 GetPosition(INode& node) {
        Point3 position;
        GetNodeLinkPosition(master, position, t, &node);
        return position;
    }

    Quat GetRotation(INode& node) {
        Quat rotation;
        GetNodeLinkRotation(master, rotation, t, &node);
        return rotation;
    }
    // Against what the node turns with.
    Quat GetTurn(int part, INode& node) {
        // Rotations are composed from the node outwards: rotation = turn * parent. Multiplying by
        // the inverse of the parent on the right therefore leaves the node's own turn, and
        // multiplying by a parent on the right puts it back.
        return GetRotation(node) * Inverse(GetParentRotation(master, part, node, t));
    }
    // Without the effects from the i-th one on.
    Quat GetRotationBefore(size_t i, INode* node, const Quat& rotation) {
        const std::vector<ExtraTrackEffect>& effects = master.records.record->extraTrackEffects;
        int part = 0, link = 0;
        if (!node || !GetNodePartLink(master, node, part, link)) return rotation;
        Quat turn = GetTurn(part, *node);
        // Goes backwards because turns were appended on the right: before * a * b loses b first
        // and then a. If no effect was noted from i on, the loop doesn't run and the node's
        // present rotation comes out.
        for (size_t later = effects.size(); later-- > i;)
            if (effects[later].part == part && effects[later].link == link)
                turn = turn * Inverse(effects[later].turn);
        return turn * GetParentRotation(master, part, *node, t);
    }

    void SetRotation(int part, int link, const Quat& rotation) {
        AnimateScope animate(false);
        const LimbsInPlace limbs(master, part, t);
        const BalancedOnLayer body(*master.records.record, part, t);
        PoseLinkTurned(master, rotation, t, part, link);
    }

    void MoveBy(int part, int link, const Point3& offset) {
        AnimateScope animate(false);
        const LimbsInPlace limbs(master, part, t);
        const BalancedOnLayer body(*master.records.record, part, t);
        PoseLinkMoved(master, offset, t, part, link);
        // The two tracks of the centre of mass get the same offset. Without the second call, its
        // height track would not be told of the move.
        if (part == part::Horizontal) PoseLinkMoved(master, offset, t, part::Vertical, link);
    }

    void Rotate(KavSlaveControl& control, INode& node) {
        Control& track = *control.subAnims->rotationTrack;
        TrackValue<Quat> extra(&track, t);
        RemapAxes(*master.records.record, control.part, control.link, extra.value);
        // A still track without a turn is left out and notes nothing. An animated one goes on even
        // when it is at zero just now.
        if (!extra.isAnimated && IsIdentity(extra.value)) return;
        const int part = control.part, link = control.link;
        const Quat parent = GetParentRotation(master, part, node, t);
        Quat rotation = GetTurn(part, node) * extra.value * parent;
        // Such a track works on a matrix instead of giving a value to add. It starts from the
        // parent's rotation at the node's position, and what it makes of that replaces the sum
        // above, including the turn that the posture had.
        if (HasSubAnimOfListedClass(&track)) {
            Matrix3 place(parent);
            place.SetTranslation(GetPosition(node));
            Interval valid = Interval::AllTime();
            track.GetValue(t, &place, valid, METHOD_RELATIVE);
            rotation = Quat(place);
        }
        NoteTurns(part, link, node, [&] { SetRotation(part, link, rotation); });
        control.NotifyDependents(Interval::AllTime(), PART_ALL, MESSAGE_CHANGED);
    }

    void Move(KavSlaveControl& control, INode& node) {
        Control& track = *control.subAnims->positionTrack;
        TrackValue<Point3> extra(&track, t);
        if (!extra.isAnimated && extra.value == Point3(0, 0, 0)) return;
        const Point3 before = GetPosition(node);
        Point3 offset = extra.value;
        if (HasSubAnimOfListedClass(&track)) {
            // Here the matrix starts at the node's position, and only the difference counts: from
            // (10, 0, 0) to (10, 0, 5) the offset is (0, 0, 5).
            Matrix3 place = TranslationMatrix(before);
            Interval valid = Interval::AllTime();
            track.GetValue(t, &place, valid, METHOD_RELATIVE);
            offset = place.Translation() - before;
        }
        // An upper arm swings about its shoulder, and an elbow is where two links turn to.
        const int part = control.part, link = control.link;
        const LinkRole role =
            IsLimbPartId(part) ? GetPartLinkRole(*master.records.record, part, link) : NoLimb;
        if (role == UpperLink || role == LowerLink)
            return TurnInstead(part, link, node, [&] { MoveBy(part, link, offset); });
        MoveBy(part, link, offset);
        // What is noted is the way that the node really went, not the offset asked for. If a limb
        // is asked for 10 units and gets only 6, taking off must give back 6.
        Note(part, link, Quat(), GetPosition(node) - before);
    }

    // An elbow or knee that can't turn so far takes the link above along.
    template <typename Turn>
    void NoteTurns(int part, int link, INode& node, Turn turn) {
        // The first link of a limb has no link above it in the same part, and parts that are no
        // limbs have none to take along. Both turns are measured before anything moves.
        INode* const above = IsLimbPartId(part) && link > 0 ? master.GetNode(part, link - 1) : nullptr;
        const Quat aboveBefore = above ? GetTurn(part, *above) : Quat(), before = GetTurn(part, node);
        turn();
        // Each turn is what came of the call: after = before * noted. If a joint is asked for 90
        // degrees and stops at 60, the 60 are noted. The link above is noted first, so that the
        // lower one is taken off first. As each is measured against its own parent, the lower link
        // doesn't count the turn of the upper one again.
        if (above) Note(part, link - 1, Inverse(aboveBefore) * GetTurn(part, *above), Point3(0, 0, 0));
        Note(part, link, Inverse(before) * GetTurn(part, node), Point3(0, 0, 0));
    }

    // A held hand goes along with turns in its own way: they are taken off again as turns.
    template <typename Move>
    void TurnInstead(int part, int link, INode& node, Move move) {
        SkeletonRecord& record = *master.records.record;
        LimbRecord& limb = *GetLimbRecordOfPart(record, part);
        const LimbKeyRecord before = limb.current;
        // The move is made once just to find out which turns it causes. Then the limb gets its
        // former state back, and the turns noted from this index on are set as rotations, so that
        // the posture is made in the way in which TakeOff will undo it.
        const size_t first = record.extraTrackEffects.size();
        NoteTurns(part, link, node, move);
        limb.current = before;
        LimbForwardKinematics(limb);
        // The nodes' rotations must be those of the restored limb before the loop reads them, else
        // the noted turns would be added a second time.
        RunForwardKinematics(record, true);
        for (size_t i = first; i < record.extraTrackEffects.size(); ++i) {
            const ExtraTrackEffect turned = record.extraTrackEffects[i];
            INode& own = *master.GetNode(part, turned.link);
            // Asked anew for each link, since the step before may have turned the link that this
            // one hangs from.
            const Quat parent = GetParentRotation(master, part, own, t);
            SetRotation(part, turned.link, GetTurn(part, own) * turned.turn * parent);
        }
    }

    // The list is in the order of application. TakeOff and GetRotationBefore rely on that, so
    // effects may only be appended.
    void Note(int part, int link, const Quat& turn, const Point3& move) {
        master.records.record->extraTrackEffects.push_back({part, link, turn, move});
    }

    KavMaster& master;
    int t;
    // These guards are built in the order of their declaration and end in the reverse one. They
    // hold for the life of the object, which is why an application is a local of the function that
    // poses the rig.
    const RigFrameOfMotion frame;
    SuspendedHold noUndo;
    KeptEdits kept;
    OnlyPoses posesOnly;
};

}  // namespace

// Solves the sum in Rotate for the extra turn. From wanted = own * Inverse(parent) * extra *
// parent follows the product below. The rig frame is taken off the world rotation first, because
// own and parent are without it. If the node already stands as wanted, the product is the
// identity. The result is in the node's axes, as the track needs it.
Quat GetExtraRotation(KavSlaveControl& control, INode& node, const Quat& world, int t) {
    KavMaster& master = *control.master;
    const Quat parent = GetParentRotation(master, control.part, node, t);
    const Quat wanted = world * Inverse(Quat(master.placement.rigFrame));
    Quat own;
    GetNodeLinkRotation(master, own, t, &node);
    Quat extra = parent * Inverse(own) * wanted * Inverse(parent);
    UnmapAxes(*master.records.record, control.part, control.link, extra);
    return extra;
}

void ApplySubAnimsToPosture(KavMaster& rig, int t) {
    // The flag is cleared at the end of this function, so a second call for the same posture adds
    // nothing until someone sets it again.
    if (!rig.evaluation.extraTrackContribution || !IsRigPosed(rig)) return;
    if (rig.modes.mixerMode) {  // which has no keys that say where hands and feet are held
        SkeletonRecord& mix = *rig.records.record;
        for (int part : kLimbs) {
            LimbRecord& limb = *GetLimbRecordOfPart(mix, part);
            if (limb.keys.records.empty())
                limb.current.ikTarget = GetLimbEndPosition(limb);  // else of another time
            HoldWhereItIs(mix, limb);
        }
    }
    SubAnimApplication application(rig, t);
    // The action tells whether the link stays among those that are moved.
    const auto forEachMovedNode = [&](auto action) {
        const auto visit = [&](int id) {
            unsigned& movedLinks = rig.evaluation.postMatrices->Part(id)->movedLinks;
            for (int link = 0, links = CountAllLinks(*rig.records.record, id); link < links; ++link) {
                INode* node = rig.GetNode(id, link);
                // One bit stands for each link. If link 2 of 0b0111 is refused, 0b0011 is left,
                // and the second round below passes it over. A link without a node is skipped but
                // keeps its bit.
                if (!(movedLinks >> link & 1) || !node) continue;
                auto* control = GetPartController(rig, id, link);
                if (control && control->subAnims && !action(*control, *node)) movedLinks &= ~(1u << link);
            }
        };
        // The order matters: each link is turned against its parent as it stands by then, and the
        // effects are noted in the same sequence.
        for (int id : RIG_TRACK_ORDER) visit(id);
        for (int i = 0; i < GetXtraNodeCount(rig); ++i) visit(XtraIndexToId(i));
    };
    // Keys are made from a posture to which nothing is added yet.
    forEachMovedNode([&](KavSlaveControl& control, INode&) { return application.HasKeys(control); });
    forEachMovedNode([&](KavSlaveControl& control, INode& node) {
        application.Apply(control, node);
        return true;
    });
    rig.evaluation.extraTrackContribution = 0;
    rig.evaluation.extraTrackEnable = 1;
}

void KeyPartsThatTracksMove(KavMaster& rig, int t) {
    // The former value is kept and put back rather than false, so that a call from within another
    // posing doesn't end the outer one's state.
    const bool wasBeingPosed = std::exchange(rig.evaluation.beingPosed, true);
    SubAnimApplication application(rig, t);
    for (KavSlaveControl* control : CollectRigPartControllers(rig))
        if (control->subAnims && MovesNode(*control, t)) application.HasKeys(*control);
    rig.evaluation.beingPosed = wasBeingPosed;
}

void AddToPosture(KavMaster& rig, int t, const std::vector<ExtraTrackEffect>& added) {
    const bool wasBeingPosed = std::exchange(rig.evaluation.beingPosed, true);
    // The links and the nodes must agree on the posture first, because Add reads each node's
    // present rotation and position and builds on it. The effects are added in the order given,
    // each on top of those before.
    RunForwardKinematics(*rig.records.record, true);
    PoseRigAt(rig, t);
    SubAnimApplication application(rig, t);
    for (const ExtraTrackEffect& effect : added) application.Add(effect);
    rig.evaluation.beingPosed = wasBeingPosed;
}

// The last one first: what turned a chain has turned the tracks of what hangs from it, too.
static void TakeOff(KavMaster& master, int t,
                    const std::function<bool(const ExtraTrackEffect&)>& isConcerned) {
    std::vector<ExtraTrackEffect>& effects = master.records.record->extraTrackEffects;
    // Asked before the guards are set up, so a rig without such effects isn't touched at all.
    if (std::ranges::none_of(effects, isConcerned)) return;
    const bool wasBeingPosed = std::exchange(master.evaluation.beingPosed, true);
    SubAnimApplication application(master, t);
    // Erasing entry i shifts only later ones, which have had their turn: with 3 of 0 to 4 gone,
    // the next index is 2 and still names the same effect.
    for (size_t i = effects.size(); i-- > 0;)
        if (isConcerned(effects[i])) application.TakeOff(i);
    master.evaluation.beingPosed = wasBeingPosed;
}

void TakeExtraTracksOff(KavMaster& master, const std::vector<int>& parts, int t) {
    // Found out once and beforehand, while the posture still has its effects.
    const bool keepsItsPlace =
        std::ranges::any_of(parts, [&](int part) { return KeepsItsPlace(*master.records.record, part, t); });
    TakeOff(master, t, [&](const ExtraTrackEffect& effect) {
        const auto isOfPart = [&](int part) {
            // Moves of the centre are noted under the horizontal part alone, so asking for the
            // vertical part has to find them there. The horizontal part likewise takes along the
            // effects of parts whose keys move the body.
            const bool isCentre = part == part::Vertical && effect.part == part::Horizontal;
            const bool isBalanced = part == part::Horizontal && DoKeysMoveBody(effect.part);
            return isCentre || isBalanced || IsSamePartGroup(effect.part, part);
        };
        return std::ranges::any_of(parts, isOfPart) || (keepsItsPlace && DoKeysMoveBody(effect.part));
    });
}

void TakeAllExtraTracksOff(KavMaster& master, int t) {
    TakeOff(master, t, [](const ExtraTrackEffect&) { return true; });
}

}  // namespace kavel
