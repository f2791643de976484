// Loaded objects are fitted to a rig that may be of another size and structure than the one they were saved
// with.
#pragma once

#include "kavel/files/host_objects/host_object_anims.h"

namespace kavel {

// How much bigger the objects are to be on this rig; 1 unless the user wants them to grow with it.
float GetGrowth(const HostObjectAnims& table, const HostObjectRecord& record);
float GetHeightGrowth(const HostObjectAnims& table);  // of the rig itself

// Followed objects, and what is above them: their places relative to the limb's end grow, and the way that
// they go by themselves.
void KeyHostObjectPositions(const HostObjectAnims& table, const HostObjectAnims::Object& object, float growth,
                            float wayGrowth);
void ScaleHostObjectToFigure(INode& node, float growth);

// The node of this rig that stands for the one of the record. Null: none, or the record names none.
INode* GetCarryingNode(KavMaster& master, const HostObjectRecord& record);
// A linked object hangs from there as it did from its own.
void ApplyHostObjectSamples(const HostObjectAnims& table, const HostObjectAnims::Object& object,
                            INode& carrier);
// What the rig rides on comes to where it carried the rig.
void ApplyRigParentSamples(const HostObjectAnims& table, const HostObjectAnims::Object& object,
                           INode& rigNode);

}  // namespace kavel
