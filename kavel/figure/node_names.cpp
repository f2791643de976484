// Names of a rig's nodes: the name of the centre-of-mass node, which is that of the rig, then the part.
#include "kavel/figure/node_names.h"
#include "kavel/engine/keys/digit_nodes.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/figure/resources.h"
#include "kavel/figure/xtra_names.h"
#include "kavel/plugin/filled_text.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/node_tables.h"
#include "kavel/plugin/resources.h"
#include "platform/host/base/cstr.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

// Number 0 leaves the name bare: a name "Spine" stays "Spine" for 0 and becomes "Spine1" for 1.
std::string Numbered(const std::string& name, int number) {
    return number > 0 ? name + std::to_string(number) : name;
}

// Ties a part id to the id of a text resource; the text itself is fetched when a name is made.
struct PartName {
    int part;
    int text;
};

// Link 0 bears the text alone, the others their number too.
constexpr PartName CHAIN_NAMES[] = {
    {part::Vertical, text::VerticalHorizontalTurn},
    {part::Horizontal, text::VerticalHorizontalTurn},
    {part::Turn, text::VerticalHorizontalTurn},
    {part::Head, text::Head},
    {part::Pelvis, text::Pelvis},
    {part::Footprints, text::Footsteps},
    {part::Spine, text::Spine},
    {part::Neck, text::Neck},
    {part::Tail, text::Tail},
    {part::Pony1, text::PonytailA},
    {part::Pony2, text::PonytailB},
    {part::Prop1, text::PropA},
    {part::Prop2, text::PropB},
    {part::Prop3, text::PropC},
    {part::LeftForearmTwist, text::LeftForearmTwist},
    {part::RightForearmTwist, text::RightForearmTwist},
    {part::LeftUpperArmTwist, text::LeftUpperArmTwist},
    {part::RightUpperArmTwist, text::RightUpperArmTwist},
    {part::LeftThighTwist, text::LeftThighTwist},
    {part::RightThighTwist, text::RightThighTwist},
    {part::LeftCalfTwist, text::LeftCalfTwist},
    {part::RightCalfTwist, text::RightCalfTwist},
    {part::LeftHorseTwist, text::LeftHorseLinkTwist},
    {part::RightHorseTwist, text::RightHorseLinkTwist},
};

constexpr PartName DIGIT_NAMES[] = {{part::LeftFingers, text::LeftFinger},
                                    {part::RightFingers, text::RightFinger},
                                    {part::LeftToes, text::LeftToe},
                                    {part::RightToes, text::RightToe}};

// What the tips of chains belong to.
constexpr PartName TIP_NAMES[] = {
    {26, text::Tail}, {27, text::Head}, {28, text::PonytailA}, {29, text::PonytailB}};

// Takes the first match. A part that isn't in the table gives an empty string, to which callers
// still add their numbers or ending.
template <size_t Count>
std::string FindName(const PartName (&names)[Count], int part) {
    for (const PartName& name : names) {
        if (name.part == part) return GetText(name.text);
    }
    return "";
}

// Arm links are named by their position in the table, leg links by the role that the record gives
// them, since a leg may have a horse link in between. Name 0 stands for no match and gives an
// empty string, as for arm link 4.
std::string LimbLinkName(const SkeletonRecord& record, int part, int link) {
    constexpr int ARM[] = {text::Clavicle, text::UpperArm, text::Forearm, text::Hand};
    int name = 0;
    if (IsArmGroupPartId(part)) {
        if (link >= 0 && link < static_cast<int>(std::size(ARM))) name = ARM[link];
    } else {
        switch (GetPartLinkRole(record, part, link)) {
            case UpperLink: name = text::Thigh; break;
            case LowerLink: name = text::Calf; break;
            case HorseLink: name = text::HorseLink; break;
            case EndLink: name = text::Foot; break;
            default: break;
        }
    }
    // Whatever isn't on the right side counts as left.
    return name ? GetText(IsNotRightSidePartId(part) ? text::Left : text::Right) + " " + GetText(name) : "";
}

}  // namespace

// Gives the part's own name, without that of the rig. Tips are tested first, then Xtras, digits
// and limbs; what remains is looked up among the chains. Without a record, Xtras and limbs get an
// empty name, while chains still get theirs.
std::string MakeNodeName(KavMaster& rig, int part, int link) {
    const std::string tip = GetText(text::TipEnding);
    if (IsDummyPartId(part)) {
        for (const DigitPart& digits : DIGIT_PARTS) {
            // For the tips of digits, link is the number of the digit: link 2 gives the digit's
            // text, then 2, then the tip ending.
            if (digits.tips == part) return FindName(DIGIT_NAMES, digits.part) + std::to_string(link) + tip;
        }
        return FindName(TIP_NAMES, part) + tip;
    }
    const SkeletonRecord* record = rig.records.record;
    if (IsXtraId(part) || IsXtraBaseId(part)) {
        const int index = IsXtraId(part) ? XtraIdToIndex(part) : XtraBaseIdToIndex(part);
        const XtraRecord* xtra = record ? GetXtra(*record, index) : nullptr;
        if (!xtra) return "";
        if (IsXtraBaseId(part)) return xtra->name + tip;
        // The second link of an Xtra gets number 2, unlike the chains below, where link 1 gets
        // number 1.
        return link > 0 ? FormatNumberedName(xtra->name, link + 1) : xtra->name;
    }
    if (IsDigitPartId(part)) {
        int digit = 0, inDigit = 0;
        if (record) SplitLinkIndex(*record, part, link, &digit, &inDigit);
        // The digit's number is written even when it is 0, the place within the digit just from 1
        // on. Digit 2 at place 1 ends in "21", at place 0 in "2". Without a record both stay 0.
        return Numbered(FindName(DIGIT_NAMES, part) + std::to_string(digit), inDigit);
    }
    if (IsLimbPartId(part)) return record ? LimbLinkName(*record, part, link) : "";
    return Numbered(FindName(CHAIN_NAMES, part), link);
}

// The centre node lends its name as the prefix, so without it nothing can be named. Body tracks
// are skipped, so that the name of the rig isn't built upon itself. A centre "Rig" and a part name
// "Spine1" give "Rig Spine1".
void NameNode(KavMaster& rig, INode* node, int part, int link) {
    INode* centre = rig.GetNode(part::Horizontal, 0);
    if (!node || !centre || IsBodyTrackPartId(part)) return;
    const std::string name = std::string(centre->Name()) + " " + MakeNodeName(rig, part, link);
    node->SetName(name.c_str());
    node->NotifyDependents(Interval::AllTime(), PART_NONE, MESSAGE_NAME_CHANGED);
    // A selected node also sends a general change message, besides the one about its name.
    if (node->Selected()) node->NotifyDependents(Interval::AllTime(), PART_ALL, MESSAGE_CHANGED);
}

// Needed whenever an Xtra has got another name or index: its links and its tip both take their
// names from the record's entry at that index.
void RenameXtraNodes(KavMaster& rig, int xtra) {
    const int id = XtraIndexToId(xtra);
    for (int link = 0; link < GetPartLinkCount(rig, id); ++link)
        NameNode(rig, rig.GetNode(id, link), id, link);
    NameNode(rig, GetDummyNode(rig, XtraIndexToBaseId(xtra), 0), XtraIndexToBaseId(xtra), 0);
}

void RenameAllNodes(KavMaster& rig) {
    auto renameLinks = [&rig](int id) {
        // For digits the link count is that of one digit, so 5 fingers with 3 links each make 15
        // nodes. Other parts are multiplied by 1.
        const int digits = IsDigitPartId(id) ? GetPartDigitCount(rig, id) : 1;
        for (int link = 0; link < GetPartLinkCount(rig, id) * digits; ++link)
            NameNode(rig, rig.GetNode(id, link), id, link);
    };
    for (int id = 0; id < part::StandardCount; ++id) renameLinks(id);
    for (int id = part::FirstTwist; id < part::FirstTwist + kTwistParts; ++id) renameLinks(id);
    for (int id = part::FirstDummy; id < part::FirstDummy + kDummyParts; ++id) {
        // Goes over the slots without asking for a count; NameNode passes over those that are
        // empty.
        for (int i = 0; i < kMaxSmallLinks; ++i) NameNode(rig, GetDummyNode(rig, id, i), id, i);
    }
    // Counts the Xtras that have nodes, not those in the record.
    for (int i = 0; i < GetXtraNodeCount(rig); ++i) RenameXtraNodes(rig, i);
}

}  // namespace kavel
