// The objects themselves, in files a small scene.
#pragma once

#include <functional>
#include <vector>

class Control;
class INode;
class Matrix3;

namespace kavel {

class HostObjectAnims;
class KavMaster;
struct SubAnimRecord;

// A helper node that takes an extra track of the rig into a file. Null when the rig has no such track.
INode* MakeSubAnimCarrier(const HostObjectAnims& table, const SubAnimRecord& record);

// All that moves or changes the nodes, with their modifiers and objects. Each track once: several may share
// it.
void ForEachTrack(const std::vector<INode*>& nodes, const std::function<void(Control&)>& visit);

// Brings in what a table's file holds, and uses that file up. The selection stays, and an open undo step
// takes the nodes away again. From a file that can't be read nothing comes.
std::vector<INode*> MergeObjects(HostObjectAnims& table);

// A time of a file with another frame rate, as it is in the scene's.
int ConvertFrameRate(int time, int formerTicksPerFrame);

// Motion in files is relative to where its rig was placed in the scene, and so are the objects. Only nodes
// that hang from no other are moved, with all their keys.
Matrix3 GetRigPlacement(KavMaster& master, int t);
void MoveToFile(const std::vector<INode*>& nodes, const Matrix3& placement);
void MoveToScene(const std::vector<INode*>& nodes, const Matrix3& placement);

}  // namespace kavel
