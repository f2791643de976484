// Changes of a finished rig that are larger than a number of links: fingers and toes, both arms, all twist
// links. Callers have put the undo record.
#include <algorithm>

#include "kavel/engine/keys/digit_nodes.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/rig/link_tracks.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/rig_layers.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/digit_layout.h"
#include "kavel/engine/structure/object_space_keys.h"
#include "kavel/engine/structure/skeleton_structure.h"
#include "kavel/engine/structure/structure_changes.h"
#include "kavel/figure/arms_and_digits.h"
#include "kavel/figure/display_buttons.h"
#include "kavel/figure/display_settings.h"
#include "kavel/figure/link_counts.h"
#include "kavel/figure/node_changes.h"
#include "kavel/figure/node_hierarchy.h"
#include "kavel/figure/previous_link_counts.h"
#include "kavel/figure/rig_nodes.h"
#include "kavel/figure/structure_pages.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/node_tables.h"
#include "kavel/plugin/transforms/node_object_scales.h"
#include "kavel/ui/motion_panel.h"
#include "platform/host/controllers/control.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

constexpr int ARM_TWISTS[] = {part::LeftForearmTwist, part::RightForearmTwist, part::LeftUpperArmTwist,
                              part::RightUpperArmTwist};

// While nodes are sorted anew, what their monitors tell about them is out of date.
class MonitorsIgnored {
  public:
    // The former value is kept instead of assuming 1, so that a scope within another one puts back
    // the 0 it found, and only the outermost ends the pause.
    explicit MonitorsIgnored(RigNodes& nodes) : nodes_(nodes), former_(nodes.nodeRefsReady) {
        nodes_.nodeRefsReady = 0;
    }
    ~MonitorsIgnored() { nodes_.nodeRefsReady = former_; }
    MonitorsIgnored(const MonitorsIgnored&) = delete;
    MonitorsIgnored& operator=(const MonitorsIgnored&) = delete;

  private:
    RigNodes& nodes_;
    int former_;
};

// The nodes of one finger or toe, from the first link on.
struct Digit {
    // A digit ends at its first empty slot: a short thumb counts just the links it has, and an
    // unused digit counts 0.
    int Links() const {
        int links = 0;
        while (links < kMaxLinks && nodes[links]) ++links;
        return links;
    }
    INode* nodes[kMaxLinks] = {};
};

void ReshapeDigits(SkeletonRecord& record, const DigitPart& part, int digits, int linksPerDigit) {
    if (IsFingersPartId(part.part)) {
        LayoutDigits(record, record.arms[part.limbIndex].hand, digits, linksPerDigit);
        SetDefaultFingerCurl(record);
    } else {
        LayoutToes(record, record.legs[part.limbIndex].hand, digits, linksPerDigit, part.limbIndex == 1);
    }
}

// The structure pages show what the rig has become.
void RefreshStructurePages(KavMaster& master) {
    RefreshStructureRollout(master);
    UpdateStructureControlsIfOpen(master, GetMotionPanel().pages[PageFigureStructure].window);
    NotifyNodeChanged(master.GetNode(part::Horizontal, 0));
}

// Needs the clavicle node, since the object is held as a reference of that node's controller, so
// it has to run before the arm's nodes are deleted. The keys in object space are cleared in every
// layer, not just the current one. Without an object there is nothing to clear and it returns at
// once.
void ReleaseIKObject(KavMaster& master, int arm) {
    INode* clavicle = master.GetNode(arm, 0);
    if (!master.ik.ikObjects[arm] || !clavicle || !clavicle->Controller()) return;
    constexpr int IK_OBJECT = 1;
    clavicle->Controller()->DeleteReference(IK_OBJECT);
    master.ik.ikObjects[arm] = nullptr;
    if (!master.records.record) return;
    for (SkeletonRecord& layer : LayersOf(*master.records.record)) ClearLimbObjectSpaceKeys(layer, arm);
}

// Runs while the nodes still exist, so that a selection among them can move to the centre of mass.
// The first loop relies on the ids from LeftArm to RightFingers being adjacent.
void PassArmSelectionOn(KavMaster& master) {
    INode* centre = master.GetNode(part::Horizontal, 0);
    auto pass = [&](int part, int links) {
        for (int link = 0; link < links; ++link) {
            if (INode* node = master.GetNode(part, link)) PassSelectionOn(node, centre, GetCOREInterface());
        }
    };
    for (int part = part::LeftArm; part <= part::RightFingers; ++part) pass(part, kMaxLinks);
    for (int part : ARM_TWISTS) pass(part, kMaxSmallLinks);
}

// Works from the inside out: the record first if it is to change, then arm nodes, then fingers and
// twists that hang on them. With changeRecord false the record already has its arms and only the
// nodes are brought into line with it.
void BuildArms(KavMaster& master, bool changeRecord) {
    SkeletonRecord& record = *master.records.record;
    if (changeRecord) {
        ChangePartStructure(record, part::LeftArm, 3);
        ChangePartStructure(record, part::RightArm, 3);
    }
    for (int arm : {part::LeftArm, part::RightArm}) {
        // An arm whose clavicle exists is left alone, so its nodes are not made twice.
        if (!master.GetNode(arm, 0))
            CreatePartNodes(master, arm, GetPartLinkCount(master, arm), GetCOREInterface());
    }
    ReparentClavicles(master, record.triangleNeck);
    // New arms have the fingers and twists that the rig is to have; a record that has arms already knows.
    for (const DigitPart& fingers : DIGIT_PARTS) {
        if (!IsFingersPartId(fingers.part)) continue;
        const int digits =
            changeRecord ? record.creationDigits[fingers.limbIndex] : GetDigitCount(record, fingers.part);
        const int links =
            changeRecord ? record.creationDigits[LinksOfFingers] : GetLinkCount(record, fingers.part);
        // SetDigitStructure refuses fewer than one link per digit and would then do nothing, hence
        // the lower bound of 1 even where the record has no fingers.
        SetDigitStructure(master, fingers.part, digits, std::max(links, 1), changeRecord, record.shortThumb,
                          true);
    }
    SyncLinkTrackCounts(record);
    for (int part : {part::LeftArm, part::LeftFingers})
        master.SetSeparateTracks(part, GetSeparateTracks(record, part));
    for (int part : ARM_TWISTS) {
        // Left and right share one entry of the creation counts: offsets 0 and 1 from FirstTwist
        // give pair 0, offsets 2 and 3 give pair 1.
        const int pair = (part - part::FirstTwist) / 2;
        const int links = changeRecord ? record.creationTwistLinks[pair] : GetLinkCount(record, part);
        if (record.twistsOn) SetPartLinkCount(master, part, links, changeRecord);
    }
    if (record.knuckles && changeRecord) master.SetKnuckles(1);
    if (!record.scaledDisplay) UpdateAllNodeObjectScales(master, true);
    RunForwardKinematics(record, true);
}

// IK objects and selection are dealt with first because both need the nodes that go afterwards.
// Fingers and twists follow, then the arms that carry them.
void RemoveArms(KavMaster& master, bool changeRecord) {
    SkeletonRecord& record = *master.records.record;
    ReleaseIKObject(master, part::LeftArm);
    ReleaseIKObject(master, part::RightArm);
    PassArmSelectionOn(master);
    // No digits but 3 links: the link count only has to pass the range check, as no digit is left
    // to use it. handsNew is false so that the former count stays known and the old nodes are
    // found.
    for (int fingers : {part::RightFingers, part::LeftFingers})
        SetDigitStructure(master, fingers, 0, 3, changeRecord, record.shortThumb, false);
    for (int twists : ARM_TWISTS) SetPartLinkCount(master, twists, 0, true);
    if (changeRecord) {
        ChangePartStructure(record, part::RightArm, 0);
        ChangePartStructure(record, part::LeftArm, 0);
    }
    if (!record.scaledDisplay) UpdateAllNodeObjectScales(master, true);
    for (int arm : {part::RightArm, part::LeftArm}) {
        // From the hand up to the clavicle, so that a child goes before its parent. The table
        // entry is emptied at once, since it would otherwise point to a deleted node.
        for (int link = kMaxLinks - 1; link >= 0; --link) {
            DeleteRigNode(master, master.GetNode(arm, link), GetCOREInterface(), part::Horizontal);
            SetNode(master, arm, link, nullptr);
        }
    }
}

}  // namespace

// The nodes of a part lie in one row, link k of digit d at d * links + k. The row is taken apart
// with the former counts, each digit is lengthened or shortened by itself, and the row is put
// together with the new counts. When two digits go from 3 links to 2, the first node of digit 1
// thus moves from slot 3 to slot 2. Arguments out of range leave everything as it was; no digits
// at all is a valid request.
void SetDigitStructure(KavMaster& rig, int part, int newDigits, int newLinks, bool changeRecord,
                       bool shortThumb, bool handsNew) {
    const DigitPart* digitPart = FindDigitPart(part);
    if (!digitPart || newDigits < 0 || newDigits > kMaxDigits || newLinks < 1 || newLinks > kMaxDigitLinks)
        return;
    MonitorsIgnored ignored(rig.nodes);
    if (changeRecord) {
        // Has to come before ReshapeDigits, which overwrites the counts in the record that tell
        // how the row is divided now. New hands have no former digits, so their count is set to 0
        // and nothing is read from the row.
        StorePreviousDigitCount(rig.records.record, part);
        if (handsNew) previousLinkCounts.digits[part] = 0;
    }
    const int oldDigits = previousLinkCounts.digits[part];
    const int oldLinks = previousLinkCounts.GetLinks(part);
    if (changeRecord && rig.records.record)
        ReshapeDigits(*rig.records.record, *digitPart, newDigits, newLinks);

    auto& row = rig.nodes.partNodes[part];
    auto& tips = rig.nodes.dummyNodes[digitPart->tips - part::FirstDummy];
    Digit digits[kMaxDigits];
    for (int d = 0; d < std::min<int>(oldDigits, kMaxDigits); ++d) {
        for (int k = 0; k < oldLinks && d * oldLinks + k < kMaxLinks; ++k)
            digits[d].nodes[k] = row[d * oldLinks + k];
    }

    INode* hand = GetLastNode(rig, digitPart->limb);
    // From the last digit on: a deleted node leaves the selection to the first one.
    for (int d = kMaxDigits - 1; d >= newDigits; --d) {
        ResizeNodeChain(rig, digits[d].nodes, &tips[d], part, digitPart->tips, digits[d].Links(), 0, 0, d);
    }
    for (int d = 0; d < newDigits; ++d) {
        const int former = digits[d].Links();
        const int links = LinksOfDigit(part, d, newDigits, newLinks, shortThumb);
        ResizeNodeChain(rig, digits[d].nodes, &tips[d], part, digitPart->tips, former, links, d * newLinks,
                        d);
        // Only a digit that had no nodes needs a parent; the others still hang on the hand.
        if (former == 0) Adopt(hand, digits[d].nodes[0]);
    }

    // Without this, slots behind a shorter row would keep old pointers: three digits going from 3
    // links to 2 fill slots 0 to 5 and leave 6 to 8 over.
    std::fill(std::begin(row), std::end(row), nullptr);
    for (int d = 0; d < newDigits; ++d) {
        for (int k = 0; k < newLinks; ++k) {
            const int link = d * newLinks + k;
            row[link] = digits[d].nodes[k];
            RenumberNode(row[link], part, link);
        }
    }
    FollowXtraParents(rig);
    // The next call takes the row apart with these counts, so they must match what was just
    // written into it.
    previousLinkCounts.digits[part] = newDigits;
    previousLinkCounts.SetLinks(part, newLinks);

    if (!rig.records.record) return;
    RunForwardKinematics(*rig.records.record, true);
    ApplyBoneObjectDisplay(rig);
    if (!rig.records.record->scaledDisplay) UpdateAllNodeObjectScales(rig, true);
    ResizePartTracks(rig, part);
    NotifyNodeChanged(hand);
}

void SetArms(KavMaster& rig, int on, bool changeRecord) {
    if (!rig.records.record) return;
    on ? BuildArms(rig, changeRecord) : RemoveArms(rig, changeRecord);
    RefreshStructurePages(rig);
}

// A pair gets links only if its limb exists: pairs 0 and 1 need arms, 2 and 3 are given to any
// rig, and those from 4 on need legs of four links. Switching on also shows the links; switching
// off sets all counts to 0 and leaves the display setting alone.
void SetTwistLinks(KavMaster& rig, bool on) {
    if (!rig.records.record) return;
    SkeletonRecord& record = *rig.records.record;
    const bool hasArms = GetPartLinkCount(rig, part::LeftArm) > 0;
    const bool hasHorseLinks = GetPartLinkCount(rig, part::LeftLeg) == 4;
    for (int part = part::FirstTwist; part < part::FirstTwist + kTwistParts; ++part) {
        const int pair = (part - part::FirstTwist) / 2;
        const bool hasLimb = pair < 2 ? hasArms : pair < 4 || hasHorseLinks;
        SetPartLinkCount(rig, part, on && hasLimb ? record.creationTwistLinks[pair] : 0, true);
    }
    record.twistsOn = on;
    if (on) {
        rig.display.displayTwistLinks = 1;
        ApplyTwistLinkDisplay(rig);
        RefreshDisplayButtons(rig);
    }
    RefreshStructurePages(rig);
}

}  // namespace kavel
