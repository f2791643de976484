// Chains of links: from the keys to the current posture, and where its links lie.
#pragma once

#include "kavel/engine/math/values.h"

namespace kavel {

struct ChainLinkEntry;
struct ChainRecord;
struct SkeletonRecord;
class RotationCurves;

// The current posture at a time; withBase the offset of the chain's base too. Outside Euler mode its angles
// follow when the pose is keyed or written.
void InterpolateChainKeys(ChainRecord& chain, int time, bool withBase);
// The same together with other rotations, all of which are there when the curves are finished.
void InterpolateChainKeys(ChainRecord& chain, int time, bool withBase, RotationCurves& curves);

// The chain's end in the world, and its centre: how far the mean of its link ends lies beside the base.
void UpdateChainCentre(ChainRecord& chain);

// The spine and the tail hang from the centre of mass.
void PlaceOnComMatrix(const SkeletonRecord& record, ChainRecord& chain);
// The spine's centre, which the body balances against, from where both are now.
void UpdateSpineCentre(SkeletonRecord& record);
// How far it moves the centre of mass from the body, by the record's balance factor.
void UpdateBalanceOffset(SkeletonRecord& record);
constexpr float kBalanceShareOfSpine = 0.7f;

// The current posture from the chain's curvature.
void SetDefaultChainPose(ChainRecord& chain);

// Changes of the current posture's rotations; the angles follow when the pose is keyed or written.
void ResetChainPose(ChainRecord& chain);  // straight; here the angles follow at once
void RotateAllChainLinks(ChainRecord& chain, const Rotation& turn);  // each within its own frame
// Twists a link about its length, the x axis of its node; the links behind it stay as they are.
void RotateChainLinkAndNext(ChainRecord& chain, int link, const Rotation& nodeTurn);
void RotateChainProgressive(ChainRecord& chain, const Rotation& nodeTurn);  // the more the farther up

// How a link's node lies on the link; withScale it carries the link's size.
void BuildLinkMatrix(ChainLinkEntry& link, bool withScale);

}  // namespace kavel
