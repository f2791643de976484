// An anchored hand or foot stays where it is, at whatever time, while the user works on the rest of the body.
// The limb's record keeps the state.
#pragma once

#include <vector>

namespace kavel {

class KavMaster;
struct SkeletonRecord;

// Of all limbs, with what they did to the keys. Tells nobody.
void TakeAnchorsBack(SkeletonRecord& record);
// For who changes the motion of a limb or of the whole rig over time, after undo was saved: the pose that an
// anchored limb shows at all times would be keyed over what it does. The part may be its fingers or toes.
void EndAnchorOf(KavMaster& rig, int part);
void EndAnchors(KavMaster& rig);
void ReleaseAnchorOf(KavMaster& rig, int part);  // as a step of its own

// As long as this lives, limbs do what their keys say at all times. Nobody may edit the rig meanwhile.
class WithoutAnchors {
  public:
    explicit WithoutAnchors(KavMaster& rig);
    ~WithoutAnchors();
    WithoutAnchors(const WithoutAnchors&) = delete;
    WithoutAnchors& operator=(const WithoutAnchors&) = delete;

  private:
    KavMaster& rig;
    std::vector<int*> anchors;
};

// The limb's button among the keyframing tools, when there is one.
void ShowAnchorButton(int limb, bool pressed);
void EnableAnchorButton(int limb, bool on);

// Controls of the motion panel that follow the rig.
void ResetLimbHoldButtons(KavMaster& rig);

// An undo step of its own, unless the limb may not be keyed now.
void SetLimbAnchor(KavMaster& rig, int limb, bool on);

}  // namespace kavel
