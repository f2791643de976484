/*
 * Gives the parts of a rig their wire colours, from fixed tables by part and side. GetWireColour
 * only answers with a colour, or with nothing where the caller should keep what is there, while
 * ShadeXtraNodes sets the colours of an Xtra's nodes itself, as a run of hues along the chain.
 */
#include "kavel/figure/node_colours.h"

#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/node_tables.h"
#include "platform/host/panels/look.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

// The low byte is red and the high one blue: RED, 0x060686, has 134 of red and 6 each of green and
// blue.
constexpr uint32_t BLUE = 0xB11C1C;   // the left side
constexpr uint32_t GREEN = 0x068606;  // the right side
constexpr uint32_t TEAL = 0x866E08;   // the middle
constexpr uint32_t YELLOW = 0x57C6E0;
constexpr uint32_t SKY = 0xF0CAA6;
constexpr uint32_t RED = 0x060686;
constexpr uint32_t PURPLE = 0x88086C;
constexpr uint32_t OLIVE = 0x068671;
constexpr uint32_t GREY = 0x505050;

struct PartColour {
    int part;
    uint32_t colour;
    // 0 means that the part has no colour of its own for the first digit.
    uint32_t firstDigit = 0;  // of fingers, so that the thumb is found
};

constexpr PartColour PART_COLOURS[] = {
    {part::LeftArm, BLUE},
    {part::RightArm, GREEN},
    {part::LeftFingers, PURPLE, RED},
    {part::RightFingers, OLIVE, YELLOW},
    {part::LeftLeg, BLUE},
    {part::RightLeg, GREEN},
    {part::LeftToes, PURPLE},
    {part::RightToes, OLIVE},
    {part::Spine, TEAL},
    {part::Tail, YELLOW},
    {part::Pelvis, YELLOW},
    {part::Horizontal, SKY},
    {part::Footprints, SKY},
    {part::Neck, TEAL},
    {part::Pony1, BLUE},
    {part::Pony2, GREEN},
    {part::Prop1, TEAL},
    {part::Prop2, TEAL},
    {part::Prop3, TEAL},
};

// An Xtra's links change their hue from the first to the last.
struct XtraShade {
    uint32_t first = 0;
    // The hue to reach at the last link; saturation and value stay those of the first colour.
    int lastHue = 0;
};
constexpr XtraShade XTRA_SHADES[] = {{0x0BA0BB, 10}, {BLUE, 200}, {GREEN, 41}};  // by side

}  // namespace

std::optional<uint32_t> GetWireColour(const SkeletonRecord& record, int part, int link, bool isOnlyRig) {
    if (IsTwistLinkId(part)) return GREY;
    // The head gets a colour only when this is the only rig; otherwise the result is empty.
    if (part == part::Head) return isOnlyRig ? std::optional(SKY) : std::nullopt;
    if (IsXtraId(part)) {
        constexpr uint32_t SIDES[] = {TEAL, BLUE, GREEN};
        const XtraRecord* xtra = GetXtra(record, XtraIdToIndex(part));
        // The side is an index into the table above, so a missing Xtra or a side outside 0 to 2
        // must be turned away first.
        if (!xtra || xtra->side < 0 || xtra->side > 2) return std::nullopt;
        return SIDES[xtra->side];
    }
    for (const PartColour& entry : PART_COLOURS) {
        if (entry.part != part) continue;
        // Links are numbered through from digit to digit: with a link count of 3, links 0 to 2
        // take the first digit's colour and those from 3 on the part's.
        return entry.firstDigit && link < GetLinkCount(record, part) ? entry.firstDigit : entry.colour;
    }
    return std::nullopt;
}

void ShadeXtraNodes(KavMaster& rig, int xtraId) {
    const XtraRecord* xtra =
        rig.records.record ? GetXtra(*rig.records.record, XtraIdToIndex(xtraId)) : nullptr;
    if (!xtra) return;
    // An unknown side gives a shade of zeros, which makes all the links black.
    const XtraShade shade = xtra->side >= 0 && xtra->side <= 2 ? XTRA_SHADES[xtra->side] : XtraShade{};
    const int links = GetPartLinkCount(rig, xtraId);
    int hue = 0, saturation = 0, value = 0;
    RGBtoHSV(shade.first, &hue, &saturation, &value);
    // From hue 170 to 200, 4 links get steps of 10. The division drops the remainder, so 5 links
    // get steps of 7 and end at 198. A single link takes the other branch, as it would divide by
    // 0.
    const int step = links > 1 ? (shade.lastHue - hue) / (links - 1) : 1;
    for (int link = 0; link < links; ++link) {
        INode* node = rig.GetNode(xtraId, link);
        if (!node) continue;
        node->SetWireColour(HSVtoRGB(hue, saturation, value));
        hue += step;
    }
}

}  // namespace kavel
