// From the matrix of a node to the posture that gives it: the way back from forward kinematics, one function
// for each kind of node. The node matrix has host axes and is not mirrored.
#pragma once

#include "kavel/engine/math/values.h"

namespace kavel {

struct ChainRecord;
struct DigitChain;
struct DigitRecord;
struct HandFootRecord;
struct LimbRecord;
struct SkeletonRecord;

void SetClavicleFromNodeMatrix(SkeletonRecord& record, int arm, const Matrix& node);  // 0 right, 1 left
void SetHeadFromNodeMatrix(SkeletonRecord& record, const Matrix& node);
void SetPelvisFromNodeMatrix(SkeletonRecord& record, const Matrix& node);
void SetLimbLinkFromNodeMatrix(LimbRecord& limb, int link, const Matrix& node);
void SetChainLinkFromNodeMatrix(ChainRecord& chain, int link, const Matrix& node);
void SetHandFootFromNodeMatrix(LimbRecord& limb, const Matrix& parent, const Matrix& node);
void SetDigitLinkFromNodeMatrix(HandFootRecord& hand, DigitChain& digit, int link, DigitRecord& pose,
                                const Matrix& node);

}  // namespace kavel
