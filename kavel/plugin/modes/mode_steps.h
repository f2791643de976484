// What entering and leaving modes have in common.
#pragma once

#include <memory>

namespace kavel {

class KavMaster;
struct SkeletonRecord;

void TellInPlaceModeChanged(KavMaster& master);
void SetFootstepMode(KavMaster& master, bool on);
void LeaveFootsteps(KavMaster& master);  // the mode, their level and their selection
void LeaveTalentFigureMode(KavMaster& master);
void LeavePivots();  // their mode and their window
// Without the clip that is edited in place.
void EndClipEditing(KavMaster& master);

// While a rig is in a mode that can't do with extra tracks, their options are off for all rigs; the last one
// that leaves such a mode switches them on again. Run it after every change of a rig's modes.
void SwitchSubAnimsForModes(KavMaster& master);
bool IsAnyRigInModeWithoutSubAnims();

// For a rig that leaves a mode only to come back to it: afterwards the options are as the user had them
// there.
class KeptSubAnimOptions {
  public:
    explicit KeptSubAnimOptions(KavMaster& master);
    ~KeptSubAnimOptions();
    KeptSubAnimOptions(const KeptSubAnimOptions&) = delete;
    KeptSubAnimOptions& operator=(const KeptSubAnimOptions&) = delete;

  private:
    KavMaster& master;
    const bool subAnims, manipulation;
    const int resumeSubAnims, resumeManipulation;
};

// A rig that shows the footstep buffer has its own motion while this lives.
class OwnMotionInBufferMode {
  public:
    explicit OwnMotionInBufferMode(KavMaster& master);
    ~OwnMotionInBufferMode();
    OwnMotionInBufferMode(const OwnMotionInBufferMode&) = delete;
    OwnMotionInBufferMode& operator=(const OwnMotionInBufferMode&) = delete;

  private:
    SkeletonRecord* layer = nullptr;  // null: the rig shows its own motion anyway
    std::unique_ptr<SkeletonRecord> buffer;
};

// That motion, to be changed; null while the rig shows its own. Undo steps keep the former one.
SkeletonRecord* EditOwnMotionInBufferMode(KavMaster& master);

}  // namespace kavel
