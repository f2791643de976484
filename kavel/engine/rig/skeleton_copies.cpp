/*
 * Copies one rig record to another in two halves that can also be called apart: structure,
 * settings and pose through CopyStructureAndPosture, and keys with footsteps through
 * CopySkeletonRecord. CopyFigureWithMotion runs both, structure first, because the key copying
 * looks at which arms, ponytails, props and Xtras the destination has. The structure half goes
 * down from CopyParts to limbs, hands and chains and leaves their keys alone; for Xtras it also
 * sees to key tracks that are missing or empty. Values are copied field by field, so a new field
 * of a record has to be added here by hand.
 */
#include "kavel/engine/rig/skeleton_copies.h"

#include <algorithm>

#include "kavel/engine/rig/link_tracks.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {
namespace {

// Bare arrays cannot be assigned.
template <typename T, size_t count>
void CopyArray(T (&destination)[count], const T (&source)[count]) {
    // Both parameters share one deduced count, so two arrays of different length do not compile
    // instead of being copied in part.
    std::copy_n(source, count, destination);
}

// Copies the layer's name, number and active flag, but not layerAbove and layerBelow: the
// destination keeps its place among its own layers.
void CopySettings(SkeletonRecord& destination, const SkeletonRecord& source) {
    CopyArray(destination.layerName, source.layerName);
    destination.layerActive = source.layerActive;
    destination.layerNumber = source.layerNumber;

    destination.figureMode = source.figureMode;
    destination.talentFigMode = source.talentFigMode;
    destination.freeForm = source.freeForm;
    destination.evaluatedAtTime = source.evaluatedAtTime;
    destination.extraTrackEffects = source.extraTrackEffects;
    destination.inPlace = source.inPlace;
    destination.inPlaceKind = source.inPlaceKind;
    destination.scaledDisplay = source.scaledDisplay;
    destination.bodySpaceNeckRotation = source.bodySpaceNeckRotation;
    destination.dynamicsType = source.dynamicsType;
    destination.kneeDirection = source.kneeDirection;
    destination.gravity = source.gravity;

    destination.clipEdited = source.clipEdited;
    destination.clipEditActive = source.clipEditActive;
    destination.clipEditPosition = source.clipEditPosition;
    destination.clipEditPivot = source.clipEditPivot;
    destination.clipEditAngle = source.clipEditAngle;
}

// Holds the pose of the centre of mass, pelvis, head and props. Limbs and chains are missing here
// because CopyParts has brought their poses along with their structure.
void CopyPosture(SkeletonRecord& destination, const SkeletonRecord& source) {
    destination.comMatrix = source.comMatrix;
    destination.comScaleMatrix = source.comScaleMatrix;  // the ground that it stands on
    destination.comHostMatrix = source.comHostMatrix;
    destination.pelvisLocal = source.pelvisLocal;
    destination.pelvisWorld = source.pelvisWorld;
    destination.pelvisMatrix = source.pelvisMatrix;
    destination.headCurrent = source.headCurrent;
    destination.headSecond = source.headSecond;
    destination.horizontalCurrent = source.horizontalCurrent;
    destination.horizontalSecond = source.horizontalSecond;
    destination.turnCurrent = source.turnCurrent;
    destination.turnSecond = source.turnSecond;
    destination.pelvisCurrent = source.pelvisCurrent;
    destination.pelvisSecond = source.pelvisSecond;
    destination.verticalCurrent = source.verticalCurrent;
    for (int i = 0; i < 3; ++i) {
        // The size of a prop goes with CopyParts and its keys with CopyUpperBodyKeyLists; with
        // node and the two poses that makes up the whole PropRecord.
        destination.props[i].node = source.props[i].node;
        destination.props[i].current = source.props[i].current;
        destination.props[i].second = source.props[i].second;
    }
    destination.horizontalParameter = source.horizontalParameter;
    destination.turnParameter = source.turnParameter;
    CopyArray(destination.legStates, source.legStates);
    destination.balanceFactor = source.balanceFactor;
    destination.balanceVector = source.balanceVector;
    destination.comOffset = source.comOffset;
    destination.verticalDynamicsPhase = source.verticalDynamicsPhase;
    destination.changeRange = source.changeRange;
}

}  // namespace

// Takes over the five reference values alone; the footsteps in the destination stay as they are.
void CopyMeasures(FootprintTrack& destination, const FootprintTrack& source) {
    destination.refReach = source.refReach;
    destination.refHeight = source.refHeight;
    destination.refLegLength = source.refLegLength;
    destination.refPelvisWidth = source.refPelvisWidth;
    destination.refGravity = source.refGravity;
}

// Despite the name it copies the parts too, but syncs no link track counts afterwards. Where the
// two records may differ in links, digits or separate tracks, call CopyStructureAndPosture, which
// adds that step.
void CopyPostureOfSameFigure(SkeletonRecord& destination, const SkeletonRecord& source, bool withRoot) {
    if (&destination == &source) return;
    CopySettings(destination, source);
    // Without withRoot the destination keeps its own rootMatrix, while CopyPosture still
    // overwrites comMatrix and the other centre of mass matrices.
    if (withRoot) destination.rootMatrix = source.rootMatrix;
    CopyParts(destination, source);
    CopyPosture(destination, source);
    // Of the footstep track only these two values and the measures belong to this half;
    // CopySkeletonRecord passes the track as a whole to CopyFrom.
    destination.footsteps.allFreeForm = source.footsteps.allFreeForm;
    destination.footsteps.timeBase = source.footsteps.timeBase;
    CopyMeasures(destination.footsteps, source.footsteps);
}

void CopyStructureAndPosture(SkeletonRecord& destination, const SkeletonRecord& source, bool withRoot) {
    if (&destination == &source) return;
    CopyPostureOfSameFigure(destination, source, withRoot);
    // Has to come last: it is given the destination alone, and only after CopyParts does that hold
    // the new link counts, digit counts and separateTracks.
    SyncChangedLinkTrackCounts(destination);
}

// Copies motion, not structure: body parts and poses stay as they are. Keys of a part that the
// destination lacks are mostly skipped, so give it the structure beforehand if all keys are to
// arrive.
void CopySkeletonRecord(SkeletonRecord& destination, const SkeletonRecord& source) {
    if (&destination == &source) return;
    SyncLinkTrackCounts(destination);
    CopySeparateTracksSettings(destination, source);
    destination.motionEndFrame = source.motionEndFrame;
    destination.footsteps.CopyFrom(source.footsteps);
    CopyBodyAndLegKeyLists(source, destination);
    CopyUpperBodyKeyLists(source, destination);
}

// The order matters. With two arms in the source and none in the destination, the first call sets
// armCount to 2 and the second then copies both arm key lists; the other way round the counts
// would differ and the arm keys would be left out.
void CopyFigureWithMotion(SkeletonRecord& destination, const SkeletonRecord& source) {
    CopyStructureAndPosture(destination, source, true);
    CopySkeletonRecord(destination, source);
}

// Takes the source first, unlike the functions above. Two records that are both not const can be
// swapped by mistake without a compile error.
void CopyBodyAndLegKeyLists(const SkeletonRecord& source, SkeletonRecord& destination) {
    destination.horizontalKeys.Assign(source.horizontalKeys);
    destination.turnKeys.Assign(source.turnKeys);
    // Depends on the source: if that has no tail, the tail keys of the destination are left
    // untouched, not cleared.
    if (source.tailExists > 0) destination.tail.keys.Assign(source.tail.keys);
    destination.pelvisKeys.Assign(source.pelvisKeys);
    destination.verticalKeys.Assign(source.verticalKeys);
    for (int i = 0; i < 2; ++i) destination.legs[i].keys.Assign(source.legs[i].keys);
}

void CopyUpperBodyKeyLists(const SkeletonRecord& source, SkeletonRecord& destination) {
    // All arms or none: with unequal counts no arm keys are copied, and those of the destination
    // stay.
    if (source.armCount == destination.armCount)
        for (int i = 0; i < source.armCount; ++i) destination.arms[i].keys.Assign(source.arms[i].keys);
    destination.headKeys.Assign(source.headKeys);
    destination.spine.keys.Assign(source.spine.keys);
    // For ponytails and props the destination decides, so keys go only to parts that it has.
    if (destination.pony1Exists) destination.ponytails[0].keys.Assign(source.ponytails[0].keys);
    if (destination.pony2Exists) destination.ponytails[1].keys.Assign(source.ponytails[1].keys);
    for (int i = 0; i < 3; ++i)
        if (destination.propExists[i]) destination.props[i].keys.Assign(source.props[i].keys);
    // Xtras are paired by index, not by name. With five in the source and three in the
    // destination, 0 to 2 get keys and the other two are passed over.
    for (int i = 0; i < std::min(GetXtraCount(destination), GetXtraCount(source)); ++i)
        destination.xtras[i]->keys.Assign(source.xtras[i]->keys);
}

void CopyParts(SkeletonRecord& destination, const SkeletonRecord& source) {
    destination.trianglePelvis = source.trianglePelvis;
    destination.triangleNeck = source.triangleNeck;
    destination.foreFeet = source.foreFeet;
    destination.knuckles = source.knuckles;
    destination.shortThumb = source.shortThumb;
    destination.twistsOn = source.twistsOn;
    CopyArray(destination.twistLinkCount, source.twistLinkCount);
    CopyArray(destination.twistBias, source.twistBias);
    CopyArray(destination.twistPoses, source.twistPoses);
    CopyArray(destination.creationTwistLinks, source.creationTwistLinks);
    CopyArray(destination.creationDigits, source.creationDigits);
    CopyArray(destination.separateTracks, source.separateTracks);

    destination.legCount = source.legCount;
    destination.armCount = source.armCount;
    for (int i = 0; i < 2; ++i) {
        CopyLimbStructure(destination.legs[i], source.legs[i]);
        // CopyLimbStructure leaves retargetState out, so whoever calls it directly has to copy
        // that separately.
        destination.legs[i].retargetState = source.legs[i].retargetState;
        CopyLimbStructure(destination.arms[i], source.arms[i]);  // props hang there, also without arms
        destination.arms[i].retargetState = source.arms[i].retargetState;
    }

    destination.tailExists = source.tailExists;
    destination.pony1Exists = source.pony1Exists;
    destination.pony2Exists = source.pony2Exists;
    CopyChainStructure(destination.spine, source.spine);
    CopyChainStructure(destination.neck, source.neck);
    CopyChainStructure(destination.tail, source.tail);
    for (int i = 0; i < 2; ++i) CopyChainStructure(destination.ponytails[i], source.ponytails[i]);
    // Must precede the loop, which dereferences destination.xtras up to the count of the source.
    SetXtraCount(destination, GetXtraCount(source));
    for (int i = 0; i < GetXtraCount(source); ++i) CopyXtraStructure(*destination.xtras[i], *source.xtras[i]);

    CopyArray(destination.pelvisDims, source.pelvisDims);
    destination.headLink = source.headLink;
    destination.headAttach = source.headAttach;
    CopyArray(destination.propExists, source.propExists);
    for (int i = 0; i < 3; ++i) CopyArray(destination.props[i].size, source.props[i].size);
}

// Serves feet as well, since legs keep theirs in the same hand field. The whole digits array is
// copied, whatever digitCount says.
void CopyHandFootStructure(HandFootRecord& destination, const HandFootRecord& source) {
    destination.side = source.side;
    destination.kind = source.kind;
    destination.contactFlag = source.contactFlag;
    destination.contact = source.contact;
    destination.parentMatrix = source.parentMatrix;
    destination.rotationMatrix = source.rotationMatrix;
    destination.worldMatrix = source.worldMatrix;
    destination.node = source.node;
    destination.baseMatrix = source.baseMatrix;
    CopyArray(destination.size, source.size);
    destination.digitCount = source.digitCount;
    CopyArray(destination.digits, source.digits);
}

// Copies structure and pose of an arm or leg together, down to current and second, but not its
// keys.
void CopyLimbStructure(LimbRecord& destination, const LimbRecord& source) {
    destination.holdFlag = source.holdFlag;
    destination.heldTime = source.heldTime;
    destination.limbSide = source.limbSide;
    destination.hasExtraLink = source.hasExtraLink;
    destination.boxLinkCount = source.boxLinkCount;
    CopyArray(destination.linkLength, source.linkLength);
    destination.totalLength = source.totalLength;
    destination.limbMeasure = source.limbMeasure;
    CopyArray(destination.links, source.links);
    destination.heightOffset = source.heightOffset;
    destination.legOffset = source.legOffset;
    CopyArray(destination.baseSize, source.baseSize);
    destination.baseOffset = source.baseOffset;
    CopyHandFootStructure(destination.hand, source.hand);

    CopyArray(destination.joints, source.joints);
    destination.rememberedTarget = source.rememberedTarget;
    destination.baseInBody = source.baseInBody;
    destination.baseWorld = source.baseWorld;
    destination.lastLinkWorld = source.lastLinkWorld;
    destination.limbMatrix = source.limbMatrix;
    destination.clavicleLocal = source.clavicleLocal;
    destination.clavicleWorld = source.clavicleWorld;
    destination.clavicleNode = source.clavicleNode;
    destination.current = source.current;
    destination.second = source.second;
}

void CopyChainStructure(ChainRecord& destination, const ChainRecord& source) {
    destination.entryCount = source.entryCount;
    // A link takes three entries: entryCount 9 copies links 0 to 2. If the destination had five,
    // links 3 and 4 keep their old contents, but the new entryCount no longer covers them.
    for (int link = 0; link < source.entryCount / 3; ++link) destination.links[link] = source.links[link];
    destination.current = source.current;
    destination.second = source.second;
    destination.baseOffset = source.baseOffset;
    destination.baseWorld = source.baseWorld;
    destination.endWorld = source.endWorld;
    destination.accumulated = source.accumulated;
    destination.curvature = source.curvature;
    destination.centre = source.centre;
}

// An Xtra is a chain with a parent and a name, so the chain part is left to CopyChainStructure.
void CopyXtraStructure(XtraRecord& destination, const XtraRecord& source) {
    destination.parentPart = source.parentPart;
    destination.parentLink = source.parentLink;
    destination.separateTracks = source.separateTracks;
    destination.treeLevel = source.treeLevel;
    destination.side = source.side;
    destination.oppositeIndex = source.oppositeIndex;
    CopyArray(destination.name, source.name);
    CopyChainStructure(destination, source);

    // A track with keys is left to whoever copies the keys.
    auto& track = destination.keys.track;
    // With 12 entries this gives 4: a missing track is made for four links and an empty one set to
    // four. The reference track makes the new one land in the record itself.
    const int links = source.entryCount / 3;
    if (!track)
        track = NewKeyTrack(links, true, 0, 0, 0);
    else if (track->keys.empty())
        track->SetLinkCount(links);
}

}  // namespace kavel
