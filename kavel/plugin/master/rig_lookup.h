// From the host's nodes and controllers to the rig that they belong to.
#pragma once

#include <array>
#include <optional>
#include <vector>

struct Class_ID;
class Control;
class INode;

namespace kavel {

class KavMaster;
struct SkeletonRecord;

// All answer null for what belongs to no rig, and take null.
KavMaster* GetMasterPartLink(INode* node, int* part, int* link);  // then nothing is written
KavMaster* GetNodeMaster(INode* node);
KavMaster* GetComNodeMaster(INode* node);  // only for the centre-of-mass node
KavMaster* GetControllerMaster(Control* control);
KavMaster* GetControllerMasterByClass(Control* control, const Class_ID& id);  // when the class is known

enum ControllerKind { OtherController = 0, BodyPartController = 1, FootstepController = 2 };
int GetControllerKind(Control* control);
bool IsRigNode(INode* node);

std::vector<KavMaster*> CollectSceneRigs();  // in scene order

// The current layer of the rig's own motion, also while it shows the mixer's or a clip that is edited in
// place.
SkeletonRecord* GetOwnRecord(const KavMaster& master);

// As long as it lives, the master works on another record: another layer, or one that isn't its own.
class OtherRecord {
  public:
    OtherRecord(KavMaster& master, SkeletonRecord& record);
    ~OtherRecord();
    OtherRecord(const OtherRecord&) = delete;
    OtherRecord& operator=(const OtherRecord&) = delete;

  private:
    KavMaster& master;
    SkeletonRecord* former;
    std::optional<std::array<bool, 4>> limbMoved;  // of the former one, if the other is another motion
};

}  // namespace kavel
