// Builds the structure of a whole figure and puts it in its rest pose: upright on the ground, arms hanging.
//
// All proportions are multiples of the figure unit; a figure with one neck link is 415 units high.
#pragma once

namespace kavel {

struct SkeletonRecord;
struct StructureParams;

// Numbers of links and digits. The default is the figure of all work records.
struct StructureCounts {
    int spineLinks = 4;
    int tailLinks = 0;
    int pony1Links = 0;
    int pony2Links = 0;
    int neckLinks = 1;
    int armCount = 2;
    struct Side {
        int hasExtraLink = 0;  // a horse link
        int fingers = 5;
        int fingerLinks = 3;
        int toes = 5;
        int toeLinks = 3;
    };
    Side sides[2];  // right, left
};

float GetGravityBaseForHeight(float height, int neckLinks);  // the figure unit

// The three steps that give a new record its figure: numbers and proportions, without Xtras; the limbs' own
// matrices and the rest pose, with new fingers and toes on demand; and the tracks (key_track_setup.h).
void BuildStructure(SkeletonRecord& record, float unit, const StructureCounts& counts);
void SetupLimbsAndRestPose(SkeletonRecord& record, bool layoutDigits);

// For the pages that show a rig: also the fingers and twists that it has no limbs for.
void KeepCreationCounts(SkeletonRecord& record, const StructureParams& structure);

// The soles come to stand on the record's ground level, the translation z of comScaleMatrix.
void SetRestPose(SkeletonRecord& record);
void SpreadNewArms(SkeletonRecord& record);  // a little away from the body

void ResetLimbSidesAndDigits(SkeletonRecord& record);  // digits straight
void SetDefaultFingerCurl(SkeletonRecord& record);

// From the finished figure: its gravity, and the measures by which footsteps follow later changes.
void InitGravityAndReferences(SkeletonRecord& record);

// The figure becomes the one that its footsteps and keys are for. A motion file without these measures can't
// be fitted to another figure. How far the feet reach is kept apart.
void StoreMeasures(SkeletonRecord& record);
float GetFootReach(const SkeletonRecord& record);

// The first two footsteps of a rig, one beside the other.
void CreateInitialFootsteps(SkeletonRecord& record, float x, float height, float z, float heading,
                            float halfWidth, bool firstIsSide0);

// Hangs a prop that the figure has just got on its parents, at their place.
void AttachNewProp(SkeletonRecord& record, int prop);
// All props, as the figure holds them at time 0; that is also their figure pose.
void InitPropRecords(SkeletonRecord& record);
// Where another motion leaves props without keys. In the figure they stay where the user put them.
void HangPropsOnParents(SkeletonRecord& record);

}  // namespace kavel
