// Which state of its layers a rig shows.
#pragma once

namespace kavel {

class KavMaster;
struct SkeletonRecord;

// The base of its own motion, whatever it shows: that says whether the rig stays in place.
SkeletonRecord& GetOwnBase(const KavMaster& rig);
bool IsInPlaceMode(const KavMaster& rig);

// Before another layer is shown: sizes that extra tracks have changed are none of the layer's own.
void LeaveLayer(KavMaster& rig);

// Before the rig's own motion is replaced: layers would add what they have for the former one, and keys in them
// wouldn't be seen. Gives the base, which is the current layer then.
SkeletonRecord& SetLayersAside(KavMaster& rig);

}  // namespace kavel
