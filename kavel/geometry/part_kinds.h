// Which part of a body a mesh shows. Scene files store these numbers.
//
// Of a pair the left part is named here and the right part's number follows it; only the hands with knuckles
// stand the other way round.
#pragma once

namespace kavel::part_kind {

enum PartKind {
    Box = 0,  // twist links, and most parts of body style 3
    Head = 1,
    Profile = 2,  // this and the four spines below are in no rig, but style 3 still shows them
    Finger = 3,
    CentreOfMass = 4,
    FirstOldSpine = 5,
    LastOldSpine = 8,
    Spine = 9,
    Footprints = 10,
    Foot = 11,
    PelvisBox = 14,  // the pelvis of body style 3
    Thigh = 15,
    Calf = 17,
    UpperArm = 19,
    Forearm = 21,
    Prop = 23,
    Neck = 24,
    Pelvis = 25,
    Hand = 26,
    Clavicle = 28,
    Toe = 30,
    TailLink = 32,  // also of ponytails and Xtras
    HorseLink = 33,
    CentreOfMassWithDisk = 35,  // while the whole rig is moved
    CalfOfThreeLinks = 36,
    ForeFootFinger = 38,
    RightKnuckleHand = 39,
    LeftKnuckleHand = 40,
    KnuckleFinger = 41,
};

}  // namespace kavel::part_kind
