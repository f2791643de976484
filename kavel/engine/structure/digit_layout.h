// Where fingers and toes sit on their hand or foot, and how large they are.
#pragma once

namespace kavel {

enum class HandFootKind;  // posture/limbs/hand_foot_pose.h
struct HandFootRecord;
struct LimbRecord;
struct SkeletonRecord;

// The matrix of the hand or foot, and its digits anew, as many as it has.
void SetupHandFoot(const SkeletonRecord& record, HandFootRecord& hand, HandFootKind kind);

// The digits alone. Those of the right foot count from its other edge.
void LayoutDigits(const SkeletonRecord& record, HandFootRecord& hand, int digits, int linksPerDigit);
void LayoutToes(const SkeletonRecord& record, HandFootRecord& foot, int digits, int linksPerDigit,
                bool isLeft);

// They keep their places on a hand or foot that has grown by these factors.
void ScaleDigitPlaces(LimbRecord& limb, float frontLength, float height, float width);

// Length and width of a finger's link in figure units, for a hand with as many fingers as the arm has.
void GetDigitLinkSizeFactors(const SkeletonRecord& record, int arm, int digit, int link, float* length,
                             float* width);

}  // namespace kavel
