// Which state of its layers a rig shows.
#pragma once

namespace kavel {

class KavMaster;
struct SkeletonRecord;

// The base of its own motion, whatever it shows: that says whether the rig stays in place.
SkeletonRecord& GetOwnBase(const KavMaster& rig);
bool IsInPlaceMode(const KavMaster& rig);

// In-place mode only shows rigs on the spot. While this lives all are where their motion takes them, for who
// reads or changes that by the places of nodes.
class WhereMotionIs {
  public:
    WhereMotionIs();
    ~WhereMotionIs();
    WhereMotionIs(const WhereMotionIs&) = delete;
    WhereMotionIs& operator=(const WhereMotionIs&) = delete;
};

// Before another layer is shown: sizes that extra tracks have changed are none of the layer's own.
void LeaveLayer(KavMaster& rig);

// Before the rig's own motion is replaced: layers would add what they have for the former one, and keys in
// them wouldn't be seen. Gives the base, which is the current layer then.
SkeletonRecord& SetLayersAside(KavMaster& rig);

}  // namespace kavel
