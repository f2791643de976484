// From the current posture to the matrix of every link and node. Run it after every change of a posture.
//
// A link's world matrix is in engine axes. Its node's matrix, in host axes, is the box of the link, then the
// world matrix, then the turn to the host's axes; with scaled display the box carries the link's size.
#pragma once

#include "kavel/engine/math/values.h"

namespace kavel {

struct ChainRecord;
struct DigitLink;
struct HandFootRecord;
struct LimbRecord;
struct PropRecord;
struct SkeletonRecord;

// allLayers: of every layer of the rig, from the base up.
void RunForwardKinematics(SkeletonRecord& record, bool allLayers);

// Single parts, for a record whose parts above them are in place.
void UpdateComHostMatrix(SkeletonRecord& record);
void UpdatePelvisMatrix(SkeletonRecord& record);
void RunChainForwardKinematics(ChainRecord& chain);                 // from its baseWorld on
void UpdateLimbLinkMatrices(LimbRecord& limb, bool scaledDisplay);  // from the limb's base in the world on
// The links and the hand or foot, from the limb's base in the world on. A foot keeps the axes of the parent.
void RunLimbForwardKinematics(LimbRecord& limb, const Matrix& parent, bool scaledDisplay);
void PlaceHandFoot(LimbRecord& limb, const Matrix& parent, const Point& end);  // to where its digits begin
void RunHandFootForwardKinematics(LimbRecord& limb, const Matrix& parent, const Point& end);
void RunHeadForwardKinematics(SkeletonRecord& record);  // and the ponytails
void RunPropForwardKinematics(PropRecord& prop, SkeletonRecord& record);
void RunXtraForwardKinematics(SkeletonRecord& record);

// What follows from the structure alone. Renew it when sizes or the display change.
void UpdateLinkBoxMatrix(DigitLink& link, bool scaledDisplay);
void UpdateHandFootBaseMatrix(HandFootRecord& hand, bool scaledDisplay);
void UpdateLimbLinkBoxes(SkeletonRecord& record);
float ComputeLegLengths(SkeletonRecord& record);  // of both legs; returns the right one's

}  // namespace kavel
