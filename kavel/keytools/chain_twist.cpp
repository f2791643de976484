/*
 * Takes out, shares out or resets the twist of a rig's chains in the current posture, and keys the
 * result. Each command makes a ChainTwister for one part, leaves at once when that part has no
 * chain record, changes the links in the record and then shows the posture. The twister only
 * points into the rig's record, so a command that calls another works on the same links. Keying is
 * separate: the caller asks MayChangeChains before the change and calls KeyChangedChains after it.
 */
#include "kavel/keytools/chain_twist.h"

#include <cmath>

#include "kavel/engine/math/twist_bias_curve.h"
#include "kavel/engine/posture/chain_keys.h"
#include "kavel/engine/posture/chain_kinematics.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/link_transforms.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/keying/keyable_parts.h"
#include "kavel/plugin/keying/part_keying.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/transforms/edited_posture.h"
#include "platform/host/base/matrix3.h"
#include "platform/host/base/quat.h"
#include "platform/host/edit/animate.h"

namespace kavel {
namespace {

// How far the link must turn about its length to lie as its parent does.
float TwistAngleBetween(const Matrix3& parent, const Matrix3& link) {
    // Finds where the parent's third axis lies between the link's second and third axes. An
    // untwisted link gives atan2(0, 1), which is 0. A link whose second axis lies on the parent's
    // third gives atan2(-1, 0), a quarter turn back.
    const Point3 side = parent.Row(2);
    return std::atan2(-Dot(side, link.Row(1)), Dot(side, link.Row(2)));
}

// Its links turn about their lengths, each without the ones behind it.
class ChainTwister {
  public:
    ChainTwister(KavMaster& rig, int part)
        : master_(rig),
          record_(rig.records.record),
          chain_(record_ ? GetChainRecord(*record_, part) : nullptr),
          part_(part) {}

    // Must be tested before anything else is called: the other methods use the record and the
    // chain unchecked.
    explicit operator bool() const { return chain_ != nullptr; }
    int Links() const { return GetLinkCount(*record_, part_); }

    void Turn(int link, float angle) {
        Quat turn;
        turn.SetEuler(angle, 0, 0);
        const Rotation q = {turn.x, turn.y, turn.z, turn.w};
        RotateChainLinkAndNext(*chain_, link, q);
    }
    // Reads both transforms from the record. The forward kinematics at the end bring them up to
    // date for the next call, which may take this link as its parent.
    void AlignWith(int parentPart, int parentLink, int link) {
        Matrix3 parent, own;
        GetLinkTransform(*record_, parentPart, parentLink, parent);
        GetLinkTransform(*record_, part_ == part::Head ? part::Neck : part_, link, own);
        Turn(link, TwistAngleBetween(parent, own));
        RunForwardKinematics(*record_, true);
    }
    float Total() const {
        float total = 0;
        for (int link = 1; link < Links(); ++link) {
            float twist = 0, rest[2] = {};
            QuatToEulerAngles(&twist, &rest[0], &rest[1], chain_->current.rotations[link], false, 0);
            total += twist;
        }
        return total;
    }
    void Straighten() { ResetChainPose(*chain_); }

    // The body balances against the bend of its spine.
    void Balance() {
        if (part_ != part::Spine || record_->figureMode) return;
        BalanceEditedBody(*record_, part_, GetCOREInterface()->GetTime());
    }
    void Show() {
        // The head's keys hold the neck.
        if (part_ == part::Neck || part_ == part::Head) record_->headCurrent.neck = chain_->current;
        ShowEditedPosture(master_);
        TellChanged(GetNodeControl(master_, part_, 0));
    }

  private:
    KavMaster& master_;
    SkeletonRecord* record_;
    ChainRecord* chain_;
    int part_;
};

}  // namespace

void ZeroChainTwist(KavMaster& rig, int part, bool keepLast) {
    ChainTwister chain(rig, part);
    if (!chain) return;
    // Link 0 has no link before it in its own chain, so it is aligned with what carries the chain.
    // With keepLast it stays as it is.
    if (!keepLast && part == part::Spine) chain.AlignWith(part::Pelvis, 0, 0);
    if (!keepLast && (part == part::Neck || part == part::Head))
        chain.AlignWith(part::Spine, GetLinkCount(*rig.records.record, part::Spine) - 1, 0);
    // Goes outwards from the base, because each link copies a parent that must already be aligned.
    // keepLast counts as 1: of four links, 1 and 2 are aligned and 3 is left.
    for (int link = 1; link < chain.Links() - keepLast; ++link) chain.AlignWith(part, link - 1, link);
    chain.Balance();
    chain.Show();
}

void ZeroChainRotations(KavMaster& rig, int part) {
    ChainTwister chain(rig, part);
    if (!chain) return;
    chain.Straighten();
    chain.Show();
}

void SmoothChainTwist(KavMaster& rig, int part, float bias) {
    ChainTwister chain(rig, part);
    if (!chain || chain.Links() <= 2) return;
    // Must be read before the twist is taken out of the links in between.
    const float total = chain.Total();
    ZeroChainTwist(rig, part, true);
    const int last = chain.Links() - 1;
    // A turn doesn't carry the links behind it, so each link gets its whole share counted from the
    // base, not the step from its neighbour. With five links, 1, 2 and 3 ask the curve at 0.25,
    // 0.5 and 0.75, and both ends are left alone.
    for (int link = 1; link < last; ++link)
        chain.Turn(link, total * TwistBiasCurve(float(link) / float(last), bias));
    chain.Balance();
    chain.Show();
}

// In figure mode no keys are set, even while the host animates. The rig must have its record.
static bool SetsKeys(const KavMaster& rig) {
    return Animating() && !rig.records.record->figureMode;
}

bool MayChangeChains(KavMaster& rig) {
    return !SetsKeys(rig) || MaySetKeys(rig, GetCOREInterface()->GetTime());
}

void KeyChangedChains(KavMaster& rig, int part) {
    if (SetsKeys(rig))
        SetPartKey(rig, GetCOREInterface()->GetTime(),
                   {.part = part, .link = part < 0 ? -1 : 0, .wholeChains = true});
}

}  // namespace kavel
