// The numbers by which every part of the rig is known, and what can be told from the number alone.
//
// Among 0 to 7 even numbers are left, odd ones right. A node is a part and a link: its place in the part's
// chain from 0. Fingers and toes count across digits, digit x links per digit + link.
#pragma once

#include <array>

namespace kavel {

namespace part {
enum Id : int {
    LeftArm,
    RightArm,
    LeftFingers,
    RightFingers,
    LeftLeg,
    RightLeg,
    LeftToes,
    RightToes,
    Spine,
    Tail,
    Head,
    Pelvis,
    Vertical,  // the centre of mass has three tracks
    Horizontal,
    Turn,
    Footprints,
    Neck,
    Pony1,
    Pony2,
    Prop1,
    Prop2,
    Prop3,
    StandardCount,
    FirstDummy = 22,  // eight dummy nodes: four at the tips of fingers and toes,
    TailTip = 26,     // four at those of the chains and the head
    HeadTip,
    Pony1Tip,
    Pony2Tip,
    FirstTwist = 100,
    LeftForearmTwist = 100,
    RightForearmTwist,
    LeftUpperArmTwist,
    RightUpperArmTwist,
    LeftThighTwist,
    RightThighTwist,
    LeftCalfTwist,
    RightCalfTwist,
    LeftHorseTwist,
    RightHorseTwist,
    FirstXtra = 200,      // extra chains
    FirstXtraBase = 400,  // and the nodes that they hang from
};
}  // namespace part

constexpr int kMaxLinks = 25;    // of a part
constexpr int kHandLink = 3;     // of an arm, after clavicle, upper arm and forearm
constexpr int kLeftSide = 1;     // limbs and footsteps: 0 is the right one
constexpr int kDummyParts = 8;   // ids from part::FirstDummy: tips of digits and chains
constexpr int kTwistParts = 10;  // ids from part::FirstTwist

// The names that scripts use.
struct BodyPartName {
    int id;
    const char* name;
};
inline constexpr std::array<BodyPartName, 32> BodyPartNameTable = {{
    {part::LeftArm, "larm"},
    {part::RightArm, "rarm"},
    {part::LeftFingers, "lfingers"},
    {part::RightFingers, "rfingers"},
    {part::LeftLeg, "lleg"},
    {part::RightLeg, "rleg"},
    {part::LeftToes, "ltoes"},
    {part::RightToes, "rtoes"},
    {part::Spine, "spine"},
    {part::Tail, "tail"},
    {part::Head, "head"},
    {part::Pelvis, "pelvis"},
    {part::Vertical, "vertical"},
    {part::Horizontal, "horizontal"},
    {part::Turn, "turn"},
    {part::Footprints, "footprints"},
    {part::Neck, "neck"},
    {part::Pony1, "pony1"},
    {part::Pony2, "pony2"},
    {part::Prop1, "prop1"},
    {part::Prop2, "prop2"},
    {part::Prop3, "prop3"},
    {part::LeftForearmTwist, "lfarmtwist"},
    {part::RightForearmTwist, "rfarmtwist"},
    {part::LeftUpperArmTwist, "luparmtwist"},
    {part::RightUpperArmTwist, "ruparmtwist"},
    {part::LeftThighTwist, "lthightwist"},
    {part::RightThighTwist, "rthightwist"},
    {part::LeftCalfTwist, "lcalftwist"},
    {part::RightCalfTwist, "rcalftwist"},
    {part::LeftHorseTwist, "lhorsetwist"},
    {part::RightHorseTwist, "rhorsetwist"},
}};

constexpr bool IsStandardPartId(int id) {
    return id >= 0 && id < part::StandardCount;
}
constexpr bool IsDummyPartId(int id) {
    return id >= part::FirstDummy && id < 30;
}
constexpr bool IsTwistLinkId(int id) {
    return id >= part::FirstTwist && id < 110;
}
constexpr bool IsXtraId(int id) {
    return id >= part::FirstXtra && id < part::FirstXtraBase;
}
constexpr bool IsXtraBaseId(int id) {
    return id >= part::FirstXtraBase && id < 600;
}

constexpr int XtraIndexToId(int index) {
    return index + part::FirstXtra;
}
constexpr int XtraIdToIndex(int id) {
    return id - part::FirstXtra;
}
constexpr int XtraIndexToBaseId(int index) {
    return index + part::FirstXtraBase;
}
constexpr int XtraBaseIdToIndex(int id) {
    return id - part::FirstXtraBase;
}
// Where a twist part's settings lie in the rig's arrays: those of the horse links the right one first.
constexpr int TwistIdToIndex(int id) {
    return id < part::LeftHorseTwist ? id - part::FirstTwist : (id - part::FirstTwist) ^ 1;
}

// Folds all Xtras and all Xtra bases into their first id, for switches over parts.
constexpr int GetPartIdCategory(int id) {
    return IsXtraId(id) ? part::FirstXtra : IsXtraBaseId(id) ? part::FirstXtraBase : id;
}

constexpr bool IsFingersPartId(int id) {
    return id == part::LeftFingers || id == part::RightFingers;
}
constexpr bool IsToesPartId(int id) {
    return id == part::LeftToes || id == part::RightToes;
}
constexpr bool IsDigitPartId(int id) {
    return IsFingersPartId(id) || IsToesPartId(id);
}
constexpr bool IsPropPartId(int id) {
    return id >= part::Prop1 && id <= part::Prop3;
}
constexpr bool IsArmGroupPartId(int id) {
    return id >= part::LeftArm && id <= part::RightFingers;
}
constexpr bool IsLegGroupPartId(int id) {
    return id >= part::LeftLeg && id <= part::RightToes;
}
constexpr bool IsLimbPartId(int id) {
    return id == part::LeftArm || id == part::RightArm || id == part::LeftLeg || id == part::RightLeg;
}
constexpr bool IsChainPartId(int id) {
    return id == part::Spine || id == part::Tail || id == part::Neck || id == part::Pony1 ||
           id == part::Pony2 || IsXtraId(id);
}
constexpr bool IsBodyTrackPartId(int id) {
    return id >= part::Vertical && id <= part::Turn;
}

// The other side of a limb or its digits; -1 for every other part.
constexpr int GetOppositePartId(int id) {
    return id >= part::LeftArm && id <= part::RightToes ? id ^ 1 : -1;
}
constexpr bool IsNotRightSidePartId(int id) {
    return !(id >= part::LeftArm && id <= part::RightToes && id & 1);
}

// The limb and the digits of the group that a limb or digit part belongs to. False, and nothing written, for
// every other part.
constexpr bool GetLimbGroupParts(int id, int* limb, int* digits) {
    if (id < part::LeftArm || id > part::RightToes) return false;
    *limb = id & ~2;
    *digits = id | 2;
    return true;
}

// A limb and its digits, or head and neck, whose keys lie in one track.
constexpr bool IsSamePartGroup(int a, int b) {
    int limbA = 0, limbB = 0, digits = 0;
    if (GetLimbGroupParts(a, &limbA, &digits) && GetLimbGroupParts(b, &limbB, &digits)) return limbA == limbB;
    return a == b || (a == part::Head && b == part::Neck) || (a == part::Neck && b == part::Head);
}

// The arm or leg and the link that a twist part lies along. False, and nothing written, for every other part.
constexpr bool GetTwistLinkLimb(int id, int* limb, int* link) {
    if (!IsTwistLinkId(id)) return false;
    const int kind = (id - part::FirstTwist) / 2;  // forearm, upper arm, thigh, calf, horse link
    *limb = (kind < 2 ? part::LeftArm : part::LeftLeg) + (id & 1);
    *link = kind < 2 ? 2 - kind : kind - 2;
    return true;
}

// What a link of a limb is. Arms begin with the clavicle; a horse link lies between calf and foot.
enum LinkRole : int {
    NoLimb = -1,
    UpperLink = 0,
    LowerLink = 1,
    EndLink = 2,
    ClavicleLink = 3,
    HorseLink = 4,
    NoLink = 5,
};
LinkRole LinkRoleOfIndex(int link, bool isLeg, bool hasHorseLink);

}  // namespace kavel
