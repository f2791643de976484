// One character: structure, posture, keys and footsteps. The rig's master owns the record that the scene
// shows; layers, scratch work, clips and mixer buffers are records too. Free functions compute with it.
//
// Axes are the engine's: y up; a figure with heading 0 faces along x, its right is z. Matrices of nodes and
// props, twist poses and the head target are in host axes. Times are ticks, angles radians. Of each pair of
// limbs or per-leg values the right one comes first.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "kavel/engine/keys/key_lists.h"
#include "kavel/engine/math/values.h"
#include "kavel/engine/rig/chain_record.h"
#include "kavel/engine/rig/footprint_track.h"
#include "kavel/engine/rig/limb_record.h"
#include "kavel/engine/rig/prop_record.h"
#include "kavel/engine/rig/twist_pose.h"

namespace kavel {

constexpr int kMaxXtras = 200;
constexpr int kMaxPreferredClips = 100;

struct PrefClip {
    char name[260] = "";
    int probability = 0;
};

// The span that is regenerated after footstep edits.
struct FootstepChangeRange {
    bool Contains(int time) const { return active > 0 && start <= time && time <= end; }

    int start = 0;
    int end = 0;
    int active = 0;
};

// What a crowd asks of the rig.
struct DesiredMotion {
    float desiredTurn = 0;
    float speedFactor = 0;
    Point desiredVector;
    float stopRequest = 0;
    int intParameter = 0;
    float stopDistance = 1000000;
};

// One frame of the path that motion flow travels.
struct FlowPathSample {
    Point position;
    Point localOffset;
    Rotation rotation;
    Rotation relativeRotation;
    int time = 0;
    float spare = 0;
    float flowHeight = 0;
};

// What the extra tracks of a node have changed in the posture.
struct ExtraTrackEffect {
    int part = 0;
    int link = 0;
    Quat turn;    // against what the node turns with
    Point3 move;  // in the rig's space
};

// The sizes in pelvisDims. HeadBase is how far the head lies from its joint without a neck.
enum HeadAndPelvisSize { HeadBase, HeadWidth, HeadDepth, HeadLength, PelvisWidth, PelvisLength, CentreToHip };

// The counts in creationDigits, behind the fingers of the right and the left hand.
enum CreationDigitLinks { LinksOfFingers = 2, LinksOfToes = 3 };

// What a rig is and does on one layer. Undo saves and restores all of it by plain copies.
struct RigState {
    // Layer.
    int layerNumber = 0;  // 0 for the base
    int layerActive = 1;
    char layerName[256] = "";

    // Modes.
    int figureMode = 0;
    int talentFigMode = 0;
    int freeForm = 0;         // animated by keys alone; set with the footsteps' allFreeForm
    int evaluatedAtTime = 0;  // the posture was edited and is shown as it is
    std::vector<ExtraTrackEffect> extraTrackEffects;
    int inPlace = 0;        // travel taken out of the nodes
    int inPlaceKind = 0;    // 0 both axes, 1 x, 2 y
    int scaledDisplay = 0;  // node matrices carry the sizes
    int bodySpaceNeckRotation = 0;
    int dynamicsType = 0;                 // 0 or 1
    unsigned char tangentsSuspended = 0;  // key setting leaves the tangents alone
    int clipEdited = 0;                   // a clip edited in place has changed
    int motionStartFrame = 0;             // ticks
    int motionEndFrame = -1;

    // Structure. Flags may hold 2 for on: test for nonzero.
    int legCount = 2;
    int armCount = 2;                                                     // 2 or 0
    std::span<LimbRecord> Legs() { return {legs, LimbsUpTo(legCount)}; }  // those that the rig has
    std::span<LimbRecord> Arms() { return {arms, LimbsUpTo(armCount)}; }
    std::span<const LimbRecord> Legs() const { return {legs, LimbsUpTo(legCount)}; }
    std::span<const LimbRecord> Arms() const { return {arms, LimbsUpTo(armCount)}; }
    LimbRecord legs[2];
    LimbRecord arms[2];
    ChainRecord spine;
    ChainRecord neck;
    ChainRecord tail;
    ChainRecord ponytails[2];
    int tailExists = 0;
    int pony1Exists = 0;
    int pony2Exists = 0;
    std::vector<OwnedPart<XtraRecord>> xtras;  // index = part id - 200
    int propExists[3] = {0, 0, 0};
    PropRecord props[3];
    float pelvisDims[7] = {};  // by HeadAndPelvisSize
    LimbLinkRecord headLink;
    Point headAttach;  // head offset from the neck's end
    int trianglePelvis = 1;
    int triangleNeck = 0;
    int foreFeet = 0;
    int knuckles = 0;
    int shortThumb = 0;
    int kneeDirection = 1;                                // 1: knees bend backward
    float gravity = 0;                                    // user value / 900
    int separateTracks[9] = {0, 0, 0, 1, 0, 0, 0, 0, 0};  // arms, spine, neck, tail, legs, ponytails 1 and 2,
                                                          // fingers, toes
    int twistsOn = 0;
    int twistLinkCount[10] = {};  // ids 100 to 107, then 109, 108
    float twistBias[10] = {0.5f, 0.5f, 0.5f, 0.5f, 0.5f, 0.5f, 0.5f, 0.5f, 0.5f, 0.5f};
    TwistPoseTable twistPoses[2];    // arms, legs
    int creationTwistLinks[5] = {};  // forearm, upper arm, thigh, calf, horse link
    int creationDigits[4] = {};      // fingers of each hand, then by CreationDigitLinks

    // Posture: "current" is the evaluated or edited one, "second" the figure pose.
    Matrix rootMatrix;      // the rig's placement in the scene
    Matrix comMatrix;       // centre of mass: rotation of the turn track, translation x, height, z
    Matrix comHostMatrix;   // its node
    Matrix comScaleMatrix;  // footsteps node; translation z is the ground level
    Matrix pelvisLocal;     // relative to the centre of mass
    Matrix pelvisWorld;
    Matrix pelvisMatrix;  // its node
    HeadKeyRecord headCurrent;
    HeadKeyRecord headSecond;
    HorizontalKeyRecord horizontalCurrent;
    HorizontalKeyRecord horizontalSecond;
    TurnKeyRecord turnCurrent;
    TurnKeyRecord turnSecond;
    PelvisKeyRecord pelvisCurrent;
    PelvisKeyRecord pelvisSecond;
    VerticalKeyRecord verticalCurrent;
    float horizontalParameter = 0;  // last eased key parameters
    float turnParameter = 0;
    int legStates[2] = {0, 0};        // footstep phase of each leg
    Vec headTargetPoint = {0, 0, 0};  // all 0: none
    float balanceFactor = 0;
    Point balanceVector;            // balance offset of the figure, in centre-of-mass space
    Point comOffset;                // balance offset now, in the world; added to the node's position
    int verticalDynamicsPhase = 0;  // 0 to 3
    float halfLegLength = 0;        // set while footstep motion is generated
    float quarterLegLength = 0;

    // Placement of a clip that is edited in place.
    int clipEditActive = 0;
    Point clipEditPosition;
    Vec clipEditPivot = {0, 0, 0};
    float clipEditAngle = 0;

    // Keys and footsteps. The keys of the other parts lie in their records.
    HorizontalKeyList horizontalKeys;
    VerticalKeyList verticalKeys;
    TurnKeyList turnKeys;
    PelvisKeyList pelvisKeys;
    HeadKeyList headKeys;
    FootprintTrack footsteps;
    FootstepChangeRange changeRange;

  private:
    static constexpr std::size_t LimbsUpTo(int count) {
        return std::size_t(count < 0 ? 0 : count > 2 ? 2 : count);
    }
};

// What motion flow and crowds keep with a rig. No edit of the rig, so undo leaves it alone.
struct FlowState {
    std::vector<PrefClip> prefClips;  // at most kMaxPreferredClips
    char currentClipName[260] = "";
    std::vector<FlowPathSample> flowPath;  // one per frame
    std::uint64_t flowPathSource = 0;      // fingerprint of what it was worked out from
    HorizontalKeyList clipPath;            // coarse path built from the samples
    HorizontalKeyList redirectedPath;      // the steered copy
    int keepEditedFlowKeys = 0;            // the next path pass keeps redirectedPath
    Point flowStartPosition;
    Point flowStartDirection;
    int crowdFlow = 0;
    int backtracking = 0;
    int retrace = 0;
    int nearTransition = 0;
    float backtrackRequest = 0;
    float lastTransitionTurn = 0;
    DesiredMotion desiredMotion;
};

struct StructureParams;

// What new records call their layer, in the user's language. The plug-in tells it when it starts.
inline char baseLayerName[sizeof RigState::layerName] = "";

struct SkeletonRecord : RigState, FlowState {
    SkeletonRecord();                                              // without links and digits
    SkeletonRecord(const RigState& state, const FlowState& flow);  // with copies of both
    // With a figure; structure/ builds these. The default one in its rest pose.
    SkeletonRecord(bool createTracks, bool scaledDisplay);
    // A rig that stands at a place, in host axes, and is turned by the heading. The parameters give its
    // height and structure.
    SkeletonRecord(const Vec& position, float heading, const StructureParams& structure, bool makeScratch,
                   bool scaledDisplay);
    ~SkeletonRecord();  // frees the scratch record; follows no layer link
    SkeletonRecord(const SkeletonRecord&) = delete;
    SkeletonRecord& operator=(const SkeletonRecord&) = delete;

    // Its neighbours among the layers. Whoever shortens or drops the chain of layers frees its records.
    SkeletonRecord* layerAbove = nullptr;
    SkeletonRecord* layerBelow = nullptr;
    std::unique_ptr<SkeletonRecord> scratch;  // made on first use
};

// Where the rig's footstep motion and other trials are worked out. Its structure follows the rig's only when
// it is copied.
SkeletonRecord& GetScratchRecord(SkeletonRecord& record);

}  // namespace kavel
