// An arm or a leg: structure, posture, matrices and keys.
#pragma once

#include "kavel/engine/keys/foot_contact.h"
#include "kavel/engine/keys/key_lists.h"
#include "kavel/engine/keys/key_records.h"
#include "kavel/engine/math/values.h"

namespace kavel {

// One link of a finger or toe.
struct DigitLink {
    Matrix GetBox() const;

    Matrix node;
    Vec boxSize = {1, 1, 1};
    float boxShift = 0;  // along the link
    float length = 0;
    float width = 0;
    float depth = 0;
};

// One finger or toe.
struct DigitChain {
    // Straight, and mounted without offset or turn.
    void ResetPose(bool scaledDisplay);

    // Forward kinematics from worldBase on. Toes bend, fingers turn freely.
    // linkEnd becomes the end of the first links; the links' nodes stay as they are.
    void UpdateTransforms(const DigitRecord& pose, int links, bool isToe);
    // All links. Each gets its end as node matrix, in engine axes and without its box.
    struct Lowest {
        Point position;       // in the world
        Point chainPosition;  // from the digit's base
        int link = 0;
    };
    Lowest UpdateTransformsFindLowest(const DigitRecord& pose, bool isToe);

    int linkCount = 0;  // 0 to 4
    DigitLink links[kMaxDigitLinks];
    Matrix base;       // relative to the hand or foot
    Matrix chain;      // product of the links
    Matrix worldBase;  // the base in the world
    Matrix linkEnd;    // end of the last link computed
};

// The sizes of a foot. Those of a hand are its length, thickness and width; it has no heel.
enum HandFootSize { FrontLength, AnkleHeight, FrontWidth, HeelLength };

struct HandFootRecord {
    int side = 0;         // 0 right, 1 left
    int kind = 0;         // 0 hand, 1 foot
    int contactFlag = 0;  // there is a current contact
    FootContact contact;
    FootContactList contactSamples;  // not copied with the structure
    Matrix parentMatrix;
    Matrix rotationMatrix;
    Matrix worldMatrix;  // parent x rotation
    Matrix node;
    Matrix baseMatrix;
    float size[4] = {0, 0, 0, 0};  // by HandFootSize
    int digitCount = 0;
    DigitChain digits[kMaxDigits];
};

// A link of a limb, or the head.
struct LimbLinkRecord {
    float length = 0;
    float width = 0;
    float depth = 0;
    float volume = 0;
    Matrix local;
    Matrix node;
    Matrix box;
};

// Where the object is that a limb follows, in the world.
struct IKObjectMatrix : Matrix {
    bool exists = false;  // else the limb follows nothing, and the matrix is the identity
    int carrier = -1;     // the part of the same rig that the object hangs from, or is; -1: none
};

struct LimbRecord {
    LimbRecord();

    // Layers and anchors.
    int retargetState = 0;  // on a layer: evaluated after the layers are summed
    int holdFlag = 0;       // anchored: evaluated at heldTime
    int heldTime = 0;
    int keyedWhileHeld = 0;    // the KeyUnderAnchor at heldTime
    int savedJoinedPivot = 0;  // of the key after heldTime

    // Structure.
    int limbSide = 0;                      // 0 right, 1 left
    int hasExtraLink = 0;                  // leg with a horse link
    int boxLinkCount = 2;                  // 2, with the horse link 4
    bool renewsHorseLink = false;          // wherever the leg goes, as while its motion is made
    float linkLength[3] = {100, 100, 30};  // upper, lower, horse link
    float totalLength = 200;               // of the links there are
    float limbMeasure = 0;                 // only filed
    LimbLinkRecord links[4];
    float heightOffset = 0;
    Point legOffset;                   // legs: extra offset of the root point
    float baseSize[3] = {40, 40, 40};  // arms: clavicle length, width, depth
    Point baseOffset = {0, 0, 0, 0};   // arms: attachment on the spine's top
    HandFootRecord hand;

    // Posture.
    Vec joints[4] = {};      // root, elbow or knee, wrist or ankle, end of the horse link, in limb space
    Point rememberedTarget;  // end position of the last solve
    Matrix baseInBody;       // base relative to the centre of mass: its translation is the root point
    Matrix baseWorld;
    Matrix lastLinkWorld;
    IKObjectMatrix limbMatrix;
    Matrix clavicleLocal;  // arms: relative to the spine
    Matrix clavicleWorld;
    Matrix clavicleNode;
    LimbKeyRecord current;
    LimbKeyRecord second;  // figure pose

    // Keys.
    LimbKeyList keys;
    unsigned char newKeyKindSet = 0;  // the next new key takes newKeyIsIK
    unsigned char newKeyIsIK = 0;
};

inline bool IsLegLimb(const LimbRecord& limb) {
    return limb.hand.kind != 0;
}

}  // namespace kavel
