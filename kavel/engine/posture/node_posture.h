// From the matrix of a node to the posture that gives it: the way back from forward kinematics, one function
// for each kind of node. The node matrix has host axes and is not mirrored.
#pragma once

namespace kavel {

struct ChainRecord;
struct DigitChain;
struct DigitRecord;
struct HandFootRecord;
struct LimbRecord;
struct SkeletonRecord;

void SetClavicleFromNodeMatrix(SkeletonRecord& record, int arm, const float node[16]);  // 0 right, 1 left
void SetHeadFromNodeMatrix(SkeletonRecord& record, const float node[16]);
void SetPelvisFromNodeMatrix(SkeletonRecord& record, const float node[16]);
void SetLimbLinkFromNodeMatrix(LimbRecord& limb, int link, const float node[16]);
void SetChainLinkFromNodeMatrix(ChainRecord& chain, int link, const float node[16]);
void SetHandFootFromNodeMatrix(LimbRecord& limb, const float parent[16], const float node[16]);
void SetDigitLinkFromNodeMatrix(HandFootRecord& hand, DigitChain& digit, int link, DigitRecord& pose,
                                const float node[16]);

}  // namespace kavel
