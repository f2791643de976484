// A change of one part moves other nodes too, and the host shows only what it hears of. A node is told of
// when its own controller sends the change on to whoever depends on it; it is refreshed when it only moved
// along.
#include "kavel/plugin/master/changed_nodes.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/posture/link_sizes.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/keying/key_tool_options.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/modes/mode_switches.h"
#include "kavel/plugin/transforms/held_keys.h"
#include "platform/host/controllers/control.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

// Sends the message from the node's controller, for all times. A null node or one without a
// controller is passed over, so callers can hand in the result of GetNode unchecked.
void Tell(INode* node) {
    if (node && node->Controller())
        node->Controller()->NotifyDependents(Interval::AllTime(), PART_VALUE, MESSAGE_CHANGED);
}

// Lives for one edit and has a method for each kind of part. It keeps references to the master and
// its record, so the record must exist before construction, as NotifyChangedNodes checks, and must
// not be replaced meanwhile.
class ChangedNodes {
  public:
    ChangedNodes(KavMaster& master, int t) : master(master), record(*master.records.record), t(t) {}

    void Limb(int part, int link, int command, bool isSwivel) {
        const bool isArm = IsArmGroupPartId(part);
        const int base = isArm ? 1 : 0;  // an arm begins with its clavicle
        const bool isTurn = command == PartTransformRecord::ROTATE || command == PartTransformRecord::SET;
        // A plain turn at or above the base tells just the turned node. Other edits reach the limb
        // as a whole, so its base is told and every link from there on is refreshed. For an arm,
        // rotating link 1 tells link 1, while rotating link 2 tells link 1 and refreshes from 1 to
        // the last.
        if (isTurn && !isSwivel && link <= base) {
            Tell(master.GetNode(part, link));
        } else {
            Tell(master.GetNode(part, base));
            Refresh(part, base, GetLinkCount(record, part) - 1);
        }
        if (record.twistsOn) {
            TellTwist(TwistPartOfLink(record, part, link));
            const LinkRole role = GetPartLinkRole(record, part, link);
            const bool bends = role == EndLink || role == LowerLink || role == HorseLink;
            // The first twist part from the base is told besides the link's own when the upper
            // limb may roll: on a swivel, or when a lower link is moved. A rotated hand or foot
            // tells it even without upper twists, and TellTwist drops it if that part has no
            // links.
            if ((HasUpperTwists(isArm) && (isSwivel || (command == PartTransformRecord::MOVE && bends))) ||
                (command == PartTransformRecord::ROTATE && role == EndLink))
                TellTwist(FirstTwistPartFromLink(record, part, base));
        }
        // A hand may carry a prop.
        if (isArm && (record.propExists[0] || record.propExists[1] || record.propExists[2])) Centre();
    }

    // An edited digit concerns its limb too: the base is told and three links are refreshed, 1 to
    // 3 for fingers and 0 to 2 for toes. On a move the digit's own node isn't told.
    void Digit(int part, int link, int command) {
        if (command != PartTransformRecord::MOVE) Tell(master.GetNode(part, link));
        int limb = 0, digits = 0;
        GetLimbGroupParts(part, &limb, &digits);
        const int base = IsFingersPartId(part) ? 1 : 0;
        Tell(master.GetNode(limb, base));
        Refresh(limb, base, base + 2);
        if (record.twistsOn && HasUpperTwists(IsFingersPartId(part)))
            TellTwist(FirstTwistPartFromLink(record, limb, base));
    }

    void Chain(int part, int link, int command) {
        constexpr int TWIST_INDIVIDUAL = 3;
        if (!master.GetNode(part, 0) || !master.GetNode(part, link)) return;
        const int mode = modeSwitches.chainLinkMode;
        // In mode 0 or TWIST_INDIVIDUAL the edited link is told; in the other modes the first link
        // is, whichever one was edited. The head comes through here as well.
        Tell(master.GetNode(part, mode != 0 && mode != TWIST_INDIVIDUAL ? 0 : link));
        if (part == part::Spine && command != PartTransformRecord::SCALE) Centre();
    }

    void Pelvis(int link, int command) {
        constexpr int LAST_LEG_LINK = 2;
        INode* pelvis = master.GetNode(part::Pelvis, link);
        // Checked before anything is told: if one of the six leg nodes is missing, the whole
        // notification is dropped.
        for (int leg : {part::LeftLeg, part::RightLeg}) {
            for (int i = 0; i <= LAST_LEG_LINK; ++i) {
                if (!master.GetNode(leg, i)) return;
            }
        }
        if (!pelvis) return;
        Tell(pelvis);
        for (int leg : {part::LeftLeg, part::RightLeg}) {
            Tell(master.GetNode(leg, 0));
            Refresh(leg, 0, LAST_LEG_LINK);
        }
        // Scaling reaches further than a move or turn: the footprints and the centre of mass are
        // told and refreshed as well.
        if (command != PartTransformRecord::SCALE) return;
        Tell(master.GetNode(part::Footprints, 0));
        Refresh(part::Footprints, 0, 0);
        Centre();
        Refresh(part::Horizontal, 0, 0);
    }

    void Centre() { Tell(master.GetNode(part::Horizontal, 0)); }

  private:
    void Refresh(int part, int first, int last) {
        // An empty range is harmless: a part with no links gives a last link of -1, and the loop
        // doesn't run. Links without a node are skipped.
        for (int link = first; link <= last; ++link) {
            if (INode* node = master.GetNode(part, link)) node->Refresh(t, false);
        }
    }
    bool HasUpperTwists(bool onArm) const {
        // The left side answers for both sides.
        return GetLinkCount(record, onArm ? part::LeftUpperArmTwist : part::LeftThighTwist) > 0;
    }
    void TellTwist(int twist) {
        // A negative id stands for no twist part.
        if (twist >= 0 && GetLinkCount(record, twist) > 0) Tell(master.GetNode(twist, 0));
    }

    KavMaster& master;
    const SkeletonRecord& record;
    int t;
};

}  // namespace

void NotifyChangedNodes(KavMaster& rig, int part, int link, const PartTransformRecord* request, int t) {
    // Must come first, since posing by the extra tracks would otherwise send out changes, and
    // clips would be made to follow, in the middle of an evaluation.
    if (rig.evaluation.beingPosed) return;  // by its extra tracks: nothing has changed
    if (rig.life.beingCreated || !rig.records.record || !rig.GetNode(part, 0)) return;
    LetClipsFollow(rig);
    // Without a request the edit counts as a move.
    const int command = request ? request->command : PartTransformRecord::MOVE;
    ChangedNodes changed(rig, t);
    if (IsLimbPartId(part)) {
        // The request is safe to read here: a null one has become a move above, so the first test
        // fails before it is used.
        const bool isSwivel = command == PartTransformRecord::ROTATE &&
                              (request->rotation.x != 0 || keyToolOptions.keyPreviousLink) &&
                              GetPartLinkRole(*rig.records.record, part, link) == LowerLink;
        changed.Limb(part, link, command, isSwivel);
    } else if (IsDigitPartId(part)) {
        changed.Digit(part, link, command);
    } else if (IsChainPartId(part) || part == part::Head) {
        changed.Chain(part, link, command);
    } else if (part == part::Pelvis) {
        changed.Pelvis(link, command);
    } else if (IsBodyTrackPartId(part) && command != PartTransformRecord::SCALE) {
        // Scaling a body track tells nobody.
        changed.Centre();
    }
}

}  // namespace kavel
