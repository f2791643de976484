// Nodes and their marks by part and link. What lies outside the tables reads as null or 0 and is not
// written.
#pragma once

class INode;

namespace kavel {

class KavMaster;

void SetNode(KavMaster& rig, int part, int link, INode* node);
INode* LookupNode(KavMaster& rig, int part, int link, bool dummyRow);
INode* GetDummyNode(KavMaster& rig, int id, int link);
void SetDummyNode(KavMaster& rig, int id, int link, INode* node);
int GetLinkState(KavMaster& rig, int part, int link);
void SetLinkState(KavMaster& rig, int part, int link, int value);
int GetXtraNodeCount(KavMaster& rig);
void SetXtraNodeCount(KavMaster& rig, int count);
void AddNodeMonitor(KavMaster& rig, INode* node);
bool IsComNodeBelow(KavMaster& rig, INode* node);
bool IsScratchMaster(const KavMaster& rig);
int GetPartLinkCount(KavMaster& rig, int part);
int GetPartDigitCount(KavMaster& rig, int part);

}  // namespace kavel
