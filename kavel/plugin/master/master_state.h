// What a rig's master remembers, in records by subject. The master holds one of each.
//
// Flags are ints, 0 or 1. Times are ticks; matrices and colours are the host's.
#pragma once

#include <deque>
#include <memory>
#include <vector>

#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/values.h"
#include "kavel/plugin/transforms/set_values_queue.h"
#include "platform/host/base/interval.h"
#include "platform/host/base/matrix3.h"
#include "platform/host/controllers/part_transform_record.h"

class INode;
class IParamBlock2;
class ReferenceTarget;

namespace kavel {

class CurveActionCB;
class HostObjectAnims;
class KavMaster;
class Mixer;
class MoFlow;
class PostMatManager;
class RigSampleCache;
class StandingFeet;
struct FormerFigure;
struct PresentPose;
struct SkeletonRecord;

constexpr int kMaxSmallLinks = 10;  // of each dummy and twist part

// The nodes of one Xtra, with the same mark as other links.
struct XtraNodeRecord {
    XtraNodeRecord() { Reset(); }
    void Reset();

    INode* linkNodes[kMaxLinks];
    INode* baseNode;
    int linkState[kMaxLinks];
};

// The scene nodes by part and link. Null where there is none. The node monitors tell when one dies.
struct RigNodes {
    // The centre-of-mass node stands at link 0 of all its three tracks, the footsteps node at
    // part::Footprints.
    INode* partNodes[part::StandardCount][kMaxLinks] = {};
    INode* dummyNodes[kDummyParts][kMaxSmallLinks] = {};
    INode* twistNodes[kTwistParts][kMaxSmallLinks] = {};
    std::deque<XtraNodeRecord> xtras;  // never moves its records: a copy or a load writes into them later
    int linkState[part::StandardCount][kMaxLinks] =
        {};                                   // 0 untouched, 2 moved in this drag, 1 in the one before
    std::vector<ReferenceTarget*> extraRefs;  // references 3 and up: one node monitor for each node
    int nodeRefsReady = 1;                    // 0 while these are rebuilt
};

// The records of animation. The master owns the whole chain of layers that the current one belongs to.
struct RigRecords {
    SkeletonRecord* record = nullptr;  // the current layer; null until the rig is built
    SkeletonRecord* ownRecord =
        nullptr;  // the rig's own while record shows the mixer's or a clip edited in place
    SkeletonRecord* savedRecord =
        nullptr;  // copies that the latest undo record owns, to take back a refused drag
    SkeletonRecord* savedRecordAlt = nullptr;
    Matrix savedPlacement;                 // the record's while motion flow drives the rig
    unsigned char reservedBlock[64] = {};  // carried through load and save
};

struct RigPlacement {
    Matrix3 axisMatrix;  // offset to the parent of the centre-of-mass node
    Matrix3 rigFrame;    // record space to world, as of the last evaluation
    Matrix3 rigFrameInverse;
};

// The posture is that of its time, but limbs may be where what they follow was before: the rig was asked for
// a place while it waited for one.
constexpr int kPosedInPart = 2;

// All nodes of a rig share one evaluation per time.
struct EvaluationState {
    EvaluationState();
    ~EvaluationState();

    int evalTime = 0;
    int evalValid =
        0;  // the posture in the record is that of evalTime, maybe only in part; ForgetPose clears it
    bool beingPosed = false;         // nodes that are asked meanwhile answer with the posture that there is
    int extraTrackEnable = 1;        // 0 while an operation suspends the extra tracks
    int extraTrackContribution = 0;  // some extra track has a value to apply
    int subAnimsScaled = 0;          // some link has an extra scale or offset
    int isEdited = 0;                // that posture was edited, and has no keys yet
    std::shared_ptr<const PresentPose> presentPose;  // while the rig is posed at another time
    std::unique_ptr<PostMatManager> postMatrices;    // link sizes and offsets as last announced
    std::unique_ptr<RigSampleCache> curveRegistry;   // sampled curves
    int savedTicksPerFrame = 0;                      // the host's when the rig was made or last compared
    int ticksCheckOff = 0;
};

// What limbs and head follow. IK objects by limb: left arm, right arm, left leg, right leg.
struct IKObjects {
    INode* ikObjects[4] = {};
    Interval ikObjectValidity[4];  // times for which the limb's keys are solved
    bool limbMoved[4] = {};        // the IK object or the rig moved since the limb was posed
    unsigned beingRead = 0;  // of these the places are asked for now; only followed_nodes.cpp knows the bits
    INode* headTarget = nullptr;
    struct {
        int limb = -1, index = -1;
    } selectedPivot;
};

struct DisplaySettings {
    int showFootsteps = 1;
    int showFootstepNumbers = 1;
    int displayLegStates = 0;  // labels at the feet
    int displayTwistLinks = 1;
    int boneDisplay = 1;       // 1 objects, 2 bones, 3 both
    int playbackIncluded = 1;  // drawn in real-time playback
    int displayBuffer = 0;     // the capture figure
    int displayBufferTrajectories = 0;
    unsigned footstepColors[2] = {0xF0CAA6, 0xC2FFC2};  // left, right
    int bodyType = 0;                                   // style of the body meshes, 0 to 3
};

// Figure, in-place and free-form mode are fields of the record.
struct ModeState {
    int motionFlowMode = 0;  // never together with mixerMode
    int mixerMode = 0;
    int footstepMode = 0;   // footsteps are edited as sub-objects
    int fsAppendState = 0;  // footstep creation runs, in that form
    int fsCreateState = 0;
    std::shared_ptr<const SkeletonRecord> ownMotion;  // while the footstep buffer is shown in its place
};

struct FootstepState {
    Interval footstepRange;
    int footstepRangeOverride = 0;  // set by hand: it no longer follows the footsteps
    int footstepsChanged = 0;       // a pasted placement floats for this rig
    int footstepBoxStale = 0;       // the footsteps' next box also covers the old one
    int footstepDeleteUser = 0;     // the footsteps have the Delete key
};

// What was changed since figure mode began, and how things were then.
struct FigureEdits {
    int figureResized = 0;       // sizes or leg links
    int figureRestructured = 0;  // toes, feet or the ankle
    int hadTail = 0;
    bool footstepsHidden = false;
    std::shared_ptr<const FormerFigure> former;
};

// Edits of a mouse drag only change the posture; its end sets the keys.
struct PendingEdits {
    int dragActive = 0;    // the host drags one of the rig's controllers
    int moveRecorded = 0;  // lastMove holds the last move of the drag
    PartTransformRecord lastMove;
    int multipleKeys = 0;                      // that move is being replayed
    int editedDuringDrag = 0;                  // a value was set: key it at the end
    int comRefitPending = 0;                   // refit the centre-of-mass keys then
    int linksSynced = 0;                       // keys were re-timed: check them then
    int keysMapped[part::StandardCount] = {};  // the part's shared track was mapped in this drag
    int handRotated[2] = {0, 0};               // right, left: while its key is in body space
    Matrix3 foreFootSaved[2][5];  // first finger links, left then right hand, when the drag began
    int justCloned = 0;           // until the end of the next drag only the centre of mass moves
    std::shared_ptr<const StandingFeet> feetBefore;  // a leg was moved: how the feet stood when that began
    int batchOpen = 0;
    SetValuesQueue setValuesQueue;
};

struct RetargetState {
    int limbRetargetState[2][2] = {};     // arms then legs, right before left
    int retargetOption = 0;               // re-key only, without pinning pivots
    int retargetMode = 1;                 // 1 layer below, 2 reference rig
    INode* retargetReference = nullptr;   // reference 2
    KavMaster* retargetMaster = nullptr;  // the rig of that node
};

// Both 1: no motion flow, no mixer, and the base layer is locked while layers lie above it.
struct CrossReference {
    int xrefState = 0;   // the rig is an external reference
    int xrefLocked = 0;  // it took its motion along
};

struct MotionSources {
    MotionSources();
    ~MotionSources();

    std::unique_ptr<MoFlow> moflow;
    std::unique_ptr<Mixer> mixer;
    int shownInMixerEditor = 0;
    int mixerDisplayIndex = -1;                    // place in the editor's list
    int legsMatchShared = 0;                       // they fit the figure of the shared motion flow
    std::unique_ptr<HostObjectAnims> hostObjects;  // objects that travel with motion files
};

struct MasterLife {
    MasterLife();
    ~MasterLife();

    IParamBlock2* randMotionParams = nullptr;  // reference 0
    IParamBlock2* pathMotionParams = nullptr;  // reference 1
    int beingCreated = 1;           // until built or loaded: the structure may change outside figure mode
    bool KavelDeletedFlag = false;  // a controller of the rig died
    int selectedKeyTool = -1;       // the Xtra chosen in the keyframing tools, -1 all
    std::unique_ptr<CurveActionCB> actionCallback;  // of the curve actions, made on first use
    bool scratch = false;                           // a work area, never in the scene
};

}  // namespace kavel
