/*
 * Carries the neck's keys over from one attachment convention to the other. bodySpaceNeckRotation
 * tells which matrix carries the neck: comMatrix when set, the end of the spine when not.
 * ConvertLegacyNeckRotation sets the flag for the versions concerned, gets the new attachment from
 * a copy, has the keys rewritten, and only then stores the attachment and clears the flag. The key
 * conversion reads the flag and the old baseOffset from the record, so neither may change before
 * it is done.
 */
#include "kavel/files/figures/neck_conversion.h"

#include "kavel/engine/keys/file_reading.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/chain_keys.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/figure_pose.h"
#include "kavel/engine/structure/work_records.h"

namespace kavel {
namespace {

// What carries the neck in the record's convention, and in the other one.
const Matrix& CarrierNow(const SkeletonRecord& record) {
    return record.bodySpaceNeckRotation ? record.comMatrix : record.spine.endWorld;
}
const Matrix& OtherCarrier(const SkeletonRecord& record) {
    return record.bodySpaceNeckRotation ? record.spine.endWorld : record.comMatrix;
}

}  // namespace

Matrix ComputeNeckReferenceMatrix(SkeletonRecord& record) {
    record.figureMode = 1;
    RestoreFigurePose(record);
    RunForwardKinematics(record, false);
    record.figureMode = 0;
    const Matrix inWorld = CarrierNow(record) * record.neck.baseOffset;
    // Solves other * out = now * baseOffset, so the neck keeps its turn in the figure pose under
    // either carrier. The place isn't converted but copied below.
    Matrix out = InverseRigid(OtherCarrier(record)) * inWorld;
    out.origin = Vec(record.neck.baseOffset.origin);
    return out;
}

void ConvertHeadKeysToNeckReference(SkeletonRecord& record, const Matrix& reference) {
    HeadKeyList& list = record.headKeys;
    for (std::size_t i = 0; i < list.records.size(); ++i) {
        // The carriers are read from the posture at this key's time, so it has to be rebuilt for
        // each key first.
        EvaluatePosture(record, list.track->keys[i].time);
        RunForwardKinematics(record, false);
        ChainKeyRecord& neck = list.records.Edit(i).neck;
        const Matrix base = CarrierNow(record) * record.neck.baseOffset;
        Matrix link = base * QuatToMatrix(neck.rotations[0]);
        const Matrix newBase = OtherCarrier(record) * reference;
        // newBase times the new link equals base times the old one, which keeps the link's turn in
        // the world.
        link = InverseRigid(newBase) * link;
        neck.rotations[0] = MatrixToQuat(link);
        QuatToEulerAngles(&neck.eulers[2], &neck.eulers[0], &neck.eulers[1], neck.rotations[0],
                          list.eulerMode != 0, list.eulerOrder);
    }
    // q and -q are the same turn, and a matrix can't tell which one a key had, so neighbours may
    // now differ in sign.
    list.EnforceQuatContinuity();
}

void ConvertLegacyNeckRotation(SkeletonRecord& record, const SkeletonRecord& source, int version) {
    constexpr int FIRST = 29, LAST = 32;  // the last one has the attachment of the neck in it
    if (fileReading.BetaNeckLegacy) return;
    record.bodySpaceNeckRotation = 0;
    // Versions 28 and 33 leave here with the flag cleared and their keys untouched; 29 to 32 go
    // on.
    if (version < FIRST || version > LAST) return;

    record.bodySpaceNeckRotation = 1;
    if (version == LAST) {
        record.neck.baseOffset = source.neck.baseOffset;
    } else {
        SetTurn(record.neck.baseOffset, EulerToMatrix(0, 0, 0));  // keeps its place
    }
    SkeletonRecord& figure = GetWorkRecord(WorkRecord::FigureCopy);
    // The reference is taken in the figure pose, which would otherwise overwrite the posture of
    // the record being loaded.
    CopyStructureAndPosture(figure, record, true);
    const Matrix reference = ComputeNeckReferenceMatrix(figure);
    ConvertHeadKeysToNeckReference(record, reference);
    record.neck.baseOffset = reference;
    record.bodySpaceNeckRotation = 0;
}

}  // namespace kavel
