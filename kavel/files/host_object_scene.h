// The objects themselves, in files a small scene.
#pragma once

#include <vector>

class INode;

namespace kavel {

class HostObjectAnims;
struct SubAnimRecord;

// A helper node that takes an extra track of the rig into a file. Null when the rig has no such track.
INode* MakeSubAnimCarrier(const HostObjectAnims& table, const SubAnimRecord& record);

// Brings in what a table's file holds, and uses that file up. The selection stays, and an open undo step takes
// the nodes away again. From a file that can't be read nothing comes.
std::vector<INode*> MergeObjects(HostObjectAnims& table);

}  // namespace kavel
