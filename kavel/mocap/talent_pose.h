// The difference between how a performer stands in a capture and how the rig should stand. Conversion adds it
// to every frame. It lies in the current posture of a working record of its own.
#pragma once

namespace kavel {

class KavMaster;
class MocapImport;
struct LimbRecord;
struct SkeletonRecord;

// Nothing is added until a pose was captured or loaded.
SkeletonRecord& GetTalentPose();

// The offsets of the rig's posture from the capture's at a time.
void ComputeTalentPoseOffsets(const MocapImport& import, const SkeletonRecord& record, int time,
                              SkeletonRecord& offsets);

// Adds the offset of an arm or leg and solves it. With IK the hand or foot stays where the capture has it.
void AddTalentLimb(const LimbRecord& offset, bool useIK, LimbRecord& limb);

// The files that the import's settings name. A failure is told to the user and changes nothing.
int LoadTalentPoseFile(MocapImport& import);
int LoadTalentFigureFile(MocapImport& import);
bool LoadTalentFiles(MocapImport& import);  // those that the settings want

// Nonzero on success.
int WriteTalentPoseFile(const MocapImport& import, const char* fileName);
int WriteTalentFigureFile(KavMaster& rig, const char* fileName);
// The rig as the performer's figure, whatever its extra tracks make of it now.
void TakeTalentFigure(KavMaster& rig, SkeletonRecord& figure);

// In this mode the user shapes the rig as the performer. Afterwards the capture is converted for that figure.
void SwitchTalentFigureMode(KavMaster& rig, bool on);
// A capture goes into the base layer of a rig that its own keys drive.
bool MayTakeCapture(const KavMaster& rig);

}  // namespace kavel
