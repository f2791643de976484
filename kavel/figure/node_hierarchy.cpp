// Which of a rig's nodes hangs from which. A node that moves to another parent stays where it is.
#include "kavel/figure/node_hierarchy.h"
#include "kavel/engine/keys/digit_nodes.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/node_tables.h"
#include "platform/host/scene/node.h"

namespace kavel {

// Accepting null lets callers pass the result of a lookup unchecked, for parts that a rig doesn't
// have.
void Adopt(INode* parent, INode* child) {
    if (parent && child) parent->Attach(child, true);
}

// Links count from 0, so a part with 4 links gives link 3. With 0 links the result is null, and
// Adopt then skips the node.
INode* GetLastNode(KavMaster& master, int part) {
    const int links = GetPartLinkCount(master, part);
    return links > 0 ? master.GetNode(part, links - 1) : nullptr;
}

// The rows are indexed by the distance from part::FirstTwist, so their order must follow the twist
// ids: the first id gives link 1 of the left arm. Other ids give part -1.
TwistParent GetTwistParent(int twistPart) {
    constexpr TwistParent PARENTS[kTwistParts] = {
        {part::LeftArm, 1}, {part::RightArm, 1}, {part::LeftArm, 0}, {part::RightArm, 0},
        {part::Spine, 0},   {part::Spine, 0},    {part::LeftLeg, 0}, {part::RightLeg, 0},
        {part::LeftLeg, 1}, {part::RightLeg, 1},
    };
    return IsTwistLinkId(twistPart) ? PARENTS[twistPart - part::FirstTwist] : TwistParent{-1, 0};
}

// Needs a record. Hangs chains from their parents and tips from the last links; except for twist
// links, the links within a chain aren't joined to each other here.
void LinkRigNodes(KavMaster& master) {
    const SkeletonRecord& record = *master.records.record;
    for (const DigitPart& digits : DIGIT_PARTS) {
        const int count = GetDigitCount(record, digits.part);
        const int perDigit = GetLinkCount(record, digits.part);
        for (int digit = 0; digit < count; ++digit) {
            // The digits of a part share one run of links. With 3 per digit, digit 2 starts at
            // link 6. A digit may use fewer links than its share: if digit 0 has 2, its tip hangs
            // from link 1, not 2.
            const int first = digit * perDigit;
            const int links = LinksOfDigit(digits.part, digit, count, perDigit, record.shortThumb);
            Adopt(GetLastNode(master, digits.limb), master.GetNode(digits.part, first));
            Adopt(master.GetNode(digits.part, first + links - 1), GetDummyNode(master, digits.tips, digit));
        }
    }
    ReparentClavicles(master, record.triangleNeck);

    INode* head = master.GetNode(part::Head, 0);
    Adopt(GetLastNode(master, part::Tail), GetDummyNode(master, part::TailTip, 0));
    Adopt(GetLastNode(master, part::Pony1), GetDummyNode(master, part::Pony1Tip, 0));
    Adopt(GetLastNode(master, part::Pony2), GetDummyNode(master, part::Pony2Tip, 0));
    for (int i = 0; i < GetXtraCount(record); ++i)
        Adopt(GetLastNode(master, XtraIndexToId(i)), GetDummyNode(master, XtraIndexToBaseId(i), 0));

    INode* pelvis = master.GetNode(part::Pelvis, 0);
    Adopt(GetLastNode(master, part::Spine), master.GetNode(part::Neck, 0));
    Adopt(GetLastNode(master, part::Neck), head);
    Adopt(head, GetDummyNode(master, part::HeadTip, 0));
    Adopt(pelvis, master.GetNode(part::Spine, 0));
    ReparentThighs(master, record.trianglePelvis);
    Adopt(head, master.GetNode(part::Pony1, 0));
    Adopt(head, master.GetNode(part::Pony2, 0));
    // Here the Xtras themselves get parents, as the record names them; the loop further up gave
    // them their tips.
    for (int i = 0; i < GetXtraCount(record); ++i) {
        const XtraRecord& xtra = *GetXtra(record, i);
        Adopt(GetXtraParent(master, xtra), master.GetNode(XtraIndexToId(i), 0));
    }
    INode* centre = master.GetNode(part::Horizontal, 0);
    Adopt(centre, master.GetNode(part::Footprints, 0));
    Adopt(centre, pelvis);
    ParentTwistLinks(master);
}

// Tips of chains and of Xtras are kept apart from the links, so the kind of the parent's id
// decides which lookup is used.
INode* GetXtraParent(KavMaster& master, const XtraRecord& xtra) {
    const bool isTip = IsDummyPartId(xtra.parentPart) || IsXtraBaseId(xtra.parentPart);
    return isTip ? GetDummyNode(master, xtra.parentPart, xtra.parentLink)
                 : master.GetNode(xtra.parentPart, xtra.parentLink);
}

// Does nothing while twists are off in the record. Link 0 hangs from the limb or spine, the others
// from the link before: with 3 links, 1 hangs from 0 and 2 from 1.
void ParentTwistLinks(KavMaster& rig) {
    if (!rig.records.record || !rig.records.record->twistsOn) return;
    for (int id = part::FirstTwist; id < part::FirstTwist + kTwistParts; ++id) {
        const TwistParent parent = GetTwistParent(id);
        Adopt(rig.GetNode(parent.part, parent.link), rig.GetNode(id, 0));
        for (int link = 1; link < GetPartLinkCount(rig, id); ++link)
            Adopt(rig.GetNode(id, link - 1), rig.GetNode(id, link));
    }
}

// The tail moves along with the thighs, to the first spine link or to the pelvis.
void ReparentThighs(KavMaster& rig, bool trianglePelvis) {
    INode* parent = rig.GetNode(trianglePelvis ? part::Spine : part::Pelvis, 0);
    for (int id : {part::LeftLeg, part::RightLeg, part::Tail}) Adopt(parent, rig.GetNode(id, 0));
}

// With a triangle neck the arms hang from the last spine link, otherwise from the first neck link.
void ReparentClavicles(KavMaster& rig, bool triangleNeck) {
    INode* parent = triangleNeck ? GetLastNode(rig, part::Spine) : rig.GetNode(part::Neck, 0);
    for (int id : {part::LeftArm, part::RightArm}) Adopt(parent, rig.GetNode(id, 0));
}

// Asks the scene and not the record. The left leg answers for both, as ReparentThighs gives both
// the same parent. Without a left leg the answer is false.
bool ThighsHangFromSpine(KavMaster& rig) {
    INode* thigh = rig.GetNode(part::LeftLeg, 0);
    return thigh && thigh->Parent() == rig.GetNode(part::Spine, 0);
}

// The left arm answers for both sides here, as ReparentClavicles treats them alike; false without
// it.
bool ClaviclesHangFromNeck(KavMaster& rig) {
    INode* clavicle = rig.GetNode(part::LeftArm, 0);
    return clavicle && clavicle->Parent() == rig.GetNode(part::Neck, 0);
}

}  // namespace kavel
