// Whatever happens to the keys of a rig that has been played, it moves at once as a new rig with these keys
// would.
#include <filesystem>
#include <functional>

#include "kavel/engine/keying/key_setting.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/layers.h"
#include "kavel/engine/structure/rotation_mode.h"
#include "kavel/files/dialogs/file_dialogs.h"
#include "kavel/files/motions/motion_loading.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "platform/host/edit/hold.h"
#include "tests/fixtures/figure.h"
#include "tests/fixtures/rig_test.h"

namespace {

using namespace kavel;

// Applies a list of edits to the keys of one rig, one after another, and plays the rig after each.
// The motion must have changed, and it must equal that of a fresh copy of the record, which has
// nothing left over from earlier playing. The edits build on each other, so their order in the
// list matters: undo needs the step before it, and the last edit needs the layer added by the one
// before.
constexpr int FRAME = 160, FRAMES = 40;

using EditedKeys = RigTest;

std::vector<float> Play(SkeletonRecord& record) {
    std::vector<float> seen;
    // Samples frames 0, 3 and so on up to 39, so most of them fall between keys and show how the
    // rig moves from one to the next.
    for (int frame = 0; frame <= FRAMES; frame += 3)
        for (const Matrix3& place : SnapshotAt(record, frame * FRAME))
            seen.insert(seen.end(), &place.m[0][0], &place.m[0][0] + 12);
    return seen;
}

std::vector<float> PlayNew(SkeletonRecord& record) {
    SkeletonRecord fresh;
    // CopyAllLayers returns the copy that is to be played. The other layers are deleted before
    // fresh goes out of scope.
    std::vector<float> seen = Play(CopyAllLayers(fresh, record));
    DeleteOtherLayers(fresh);
    return seen;
}

void KeyPart(SkeletonRecord& record, int part, int time) {
    // The part is the seed, so a part gets the same random numbers in every run.
    std::mt19937 random(part);
    // Brings the record to this time before it is posed. The random pose reaches the whole body,
    // but only the one part is keyed.
    SnapshotAt(record, time);
    PoseAtRandom(record, random);
    SetPartKeyAtTime(record, part, time, SetKeyAndUpdate, LinkTrackSet::All());
}

struct Edit {
    const char* what;
    std::function<void(KavMaster&, SkeletonRecord&)> apply;
};

const Edit EDITS[] = {
    {"a value",
     [](KavMaster&, SkeletonRecord& record) {
         // Swapping two components changes the rotation but not the length of the quaternion.
         std::swap(record.spine.keys.records.Edit(1).rotations[0].x,
                   record.spine.keys.records.Edit(1).rotations[0].y);
     }},
    {"a key set anew",
     [](KavMaster&, SkeletonRecord& record) { KeyPart(record, part::LeftArm, 10 * FRAME); }},
    {"a new key", [](KavMaster&, SkeletonRecord& record) { KeyPart(record, part::Spine, 15 * FRAME); }},
    {"a key moved",
     [](KavMaster&, SkeletonRecord& record) { record.spine.keys.track->SetKeyTime(1, 7 * FRAME); }},
    {"a key deleted", [](KavMaster&, SkeletonRecord& record) { record.headKeys.DeleteKey(2); }},
    {"tension, bias and continuity",
     [](KavMaster&, SkeletonRecord& record) {
         TCBParams& tcb = record.spine.keys.track->keys.Edit(1).tcb;
         tcb.tension = 50;
         tcb.bias = 10;
         tcb.continuity = 40;
     }},
    {"Euler angles", [](KavMaster&, SkeletonRecord& record) { SetRotationMode(record, 2); }},
    {"a tangent",
     [](KavMaster&, SkeletonRecord& record) {
         KeyTangents& tangents = *record.spine.keys.track->EditTangents(1, 0, false);
         tangents.inType = tangents.outType = 5;
         tangents.outHandle[0][1] = tangents.outHandle[1][1] = 0.5f;
     }},
    {"quaternions again",
     [](KavMaster&, SkeletonRecord& record) { SetPartRotationMode(record, part::Spine, 0, 0); }},
    {"an edit as an undo step",
     [](KavMaster& rig, SkeletonRecord& record) {
         theHold.Begin();
         // Saved before the keys are set, and within the same step, so that a single undo takes
         // back both keys.
         SaveUndo(rig, 2);
         KeyPart(record, part::Spine, 20 * FRAME);
         KeyPart(record, part::RightArm, 20 * FRAME);
         theHold.Accept("Key");
     }},
    {"undo", [](KavMaster&, SkeletonRecord&) { EXPECT_TRUE(theHold.Undo()); }},
    {"redo", [](KavMaster&, SkeletonRecord&) { EXPECT_TRUE(theHold.Redo()); }},
    {"a layer",
     [](KavMaster& rig, SkeletonRecord& record) {
         SetLayerCount(record, 2);
         // The edit after this one is handed the upper layer, and reaches the base through
         // layerBelow.
         rig.records.record = record.layerAbove;
         KeyPart(*record.layerAbove, part::Spine, 10 * FRAME);
         KeyPart(*record.layerAbove, part::Spine, 30 * FRAME);
     }},
    {"a key below a layer",
     [](KavMaster&, SkeletonRecord& record) { KeyPart(*record.layerBelow, part::Spine, 10 * FRAME); }},
};

TEST_F(EditedKeys, MoveTheRigAtOnce) {
    KavMaster& rig = MakeMovingRig({.tailLinks = 3});
    std::mt19937 random(5);
    for (int time = 10 * FRAME; time <= FRAMES * FRAME; time += 10 * FRAME) {
        PoseAtRandom(*rig.records.record, random);
        for (int part = -1; NextPartId(*rig.records.record, part);)
            SetPartKeyAtTime(*rig.records.record, part, time, SetKeyOnly, LinkTrackSet::All());
    }
    const std::string path = testing::TempDir() + "edited_keys_test.kav";
    // Saved before the first edit, so that loading it at the end is a change too.
    ASSERT_TRUE(rig.SaveKavFile(path.c_str(), false, false, nullptr, nullptr));
    std::vector<float> before = Play(*rig.records.record);
    const auto check = [&] {
        const std::vector<float> now = Play(*rig.records.record);
        // An edit without any effect would pass the comparison with a new rig, so the motion must
        // first differ from the last one. Both comparisons are exact, without a tolerance.
        EXPECT_NE(now, before);
        EXPECT_EQ(now, PlayNew(*rig.records.record));
        before = now;
    };
    for (const Edit& edit : EDITS) {
        SCOPED_TRACE(edit.what);
        // The record is looked up for each edit, because one of them makes another layer the rig's
        // record.
        edit.apply(rig, *rig.records.record);
        check();
    }
    SCOPED_TRACE("a file");
    ASSERT_TRUE(LoadMotionFile(rig, path.c_str(), {.promptMode = ReportNothing}));
    check();
    std::filesystem::remove(path);
}

}  // namespace
