// Records that begin with a whole figure.
#include <algorithm>

#include "kavel/engine/math/matrices.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/rig/key_track_setup.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/rig/structure_params.h"
#include "kavel/engine/structure/skeleton_structure.h"

namespace kavel {
namespace {

// Both sides get the same counts, since the parameters don't tell left from right.
StructureCounts CountsOf(const StructureParams& structure) {
    StructureCounts counts;
    counts.spineLinks = structure.spineLinks;
    counts.tailLinks = structure.tailLinks;
    counts.pony1Links = structure.pony1Links;
    counts.pony2Links = structure.pony2Links;
    counts.neckLinks = structure.neckLinks;
    counts.armCount = structure.arms;
    for (StructureCounts::Side& side : counts.sides) {
        // Any number but 3 asks for the extra link: 4 gives it, 3 doesn't.
        side.hasExtraLink = structure.legLinks != 3;
        // Without arms there are no hands to carry fingers, whatever the parameters ask for.
        side.fingers = structure.arms ? structure.fingers : 0;
        side.fingerLinks = structure.arms ? structure.fingerLinks : 0;
        side.toes = structure.toes;
        side.toeLinks = structure.toeLinks;
    }
    return counts;
}

}  // namespace

// A default figure: gravity 1 and counts as StructureCounts begins with. The tracks come last,
// when the structure they belong to is built.
SkeletonRecord::SkeletonRecord(bool createTracks, bool scaled) : SkeletonRecord() {
    scaledDisplay = scaled;
    BuildStructure(*this, 1, {});
    SetupLimbsAndRestPose(*this, true);
    if (createTracks) CreateAllKeyTracks(*this);
}

SkeletonRecord::SkeletonRecord(const Vec& position, float heading, const StructureParams& structure,
                               bool makeScratch, bool scaled)
    : SkeletonRecord() {
    scaledDisplay = scaled;
    std::copy_n(structure.props, 3, propExists);
    foreFeet = structure.foreFeet;
    knuckles = structure.knuckles;
    shortThumb = structure.shortThumb;
    // The scratch record is made by this same constructor with makeScratch off, which ends the
    // recursion after one level. It gets the same place and structure, but no props.
    if (makeScratch) {
        StructureParams withoutProps = structure;
        std::fill_n(withoutProps.props, 3, 0);
        scratch = std::make_unique<SkeletonRecord>(position, heading, withoutProps, false, scaled);
    }
    // The wanted height enters only through the gravity base, which also depends on the number of
    // neck links.
    BuildStructure(*this, GetGravityBaseForHeight(structure.height, structure.neckLinks),
                   CountsOf(structure));
    // The position comes in the host's axes, where z is up, while y is up in comMatrix. So (10,
    // 20, 5) sets x to 10 and z to -20 there, and the 5 goes to the ground height. The y that the
    // structure gave stays.
    SetTurn(comMatrix, EulerToMatrixReversed(heading, 0, 0));
    comMatrix.origin.x = position.x;
    comMatrix.origin.z = -position.y;
    comScaleMatrix.origin.z = position.z;  // the ground
    SetupLimbsAndRestPose(*this, true);
    CreateAllKeyTracks(*this);
    // The poses take over what was set in the matrix, so that both agree before the kinematics
    // run.
    turnCurrent.rotation = MatrixToQuat(comMatrix);
    horizontalCurrent.position = comMatrix.origin;
    motionEndFrame = -1;
    RunForwardKinematics(*this, true);
}

// The first call may have to make the record, then with the default structure and not that of its
// owner. Later calls return the same one, in whatever state it was left.
SkeletonRecord& GetScratchRecord(SkeletonRecord& record) {
    if (!record.scratch) record.scratch = std::make_unique<SkeletonRecord>(true, record.scaledDisplay != 0);
    return *record.scratch;
}

void KeepCreationCounts(SkeletonRecord& record, const StructureParams& structure) {
    record.twistsOn = structure.twistLinks;
    // The order is that of the slots in creationTwistLinks: forearm 0, upper arm 1, thigh 2, calf
    // 3, horse link 4.
    const int twists[] = {structure.forearmTwistLinks, structure.upperarmTwistLinks,
                          structure.thighTwistLinks, structure.calfTwistLinks, structure.horseTwistLinks};
    std::copy(std::begin(twists), std::end(twists), record.creationTwistLinks);
    record.creationDigits[0] = record.creationDigits[1] = structure.fingers;
    record.creationDigits[LinksOfFingers] = structure.fingerLinks;
    record.creationDigits[LinksOfToes] = structure.toeLinks;
}

}  // namespace kavel
