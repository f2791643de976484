// Motion files of rigs with layers.
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/files/dialogs/file_dialogs.h"
#include "kavel/files/motions/motion_loading.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "tests/fixtures/figure.h"
#include "tests/fixtures/rig_image.h"
#include "tests/fixtures/rig_test.h"
#include "tests/fixtures/seen_motion.h"
#include "tests/kavel/files/motions/motion_files.h"
#include "tests/kavel/files/whole_file.h"

namespace {

using namespace kavel;

// The file comes from a rig without layers, and its motion goes to layer 1 of a walking rig. The
// base below must keep its poses and its footsteps.
TEST_F(MotionFiles, OfOneLayerLeaveTheOthersAlone) {
    Save(MakeMovingRig({.height = 220}));
    KavMaster& rig = MakeWalkingRig();
    rig.CreateLayer(1, "upper");
    // GetCurrentLayer gives one less than the number of the layer: 0 here, where layerNumber in
    // the record is 1.
    ASSERT_EQ(rig.GetCurrentLayer(), 1 - 1);
    // Looked at again after the load, so the load has to keep this very record and not put another
    // in its place.
    SkeletonRecord& base = *rig.records.record->layerBelow;
    const auto baseMotion = [&base] {
        return std::pair(SnapshotAt(base, 1600), base.footsteps.positions.size());
    };
    const auto before = baseMotion();
    ExpectStepUndoable(rig, [&] { EXPECT_TRUE(rig.LoadKavelAnimationLayer(file.c_str(), 1)); });
    EXPECT_EQ(rig.records.record->layerNumber, 1);
    EXPECT_EQ(rig.records.record->spine.keys.records.size(), 2u);
    const auto after = baseMotion();
    ExpectSame(before.first, after.first);
    EXPECT_EQ(before.second, after.second);
    // The rig has its base and layer 1 only, so asking for layer 2 must fail.
    EXPECT_FALSE(LoadMotionFile(rig, file.c_str(), {.layer = 2, .promptMode = ReportNothing}))
        << "there is no such layer";
}

TEST_F(MotionFiles, OfOneLayerLeaveMarkedLimbsTheirKeys) {
    KavMaster& model = MakeRig({.height = 220});
    model.CreateLayer(1, "upper");
    // The only key set on the model's layer is one of the head, so the file brings none of its own
    // making for the legs.
    model.SetKey(0, model.GetNode(part::Head, 0), true, true, true);
    ASSERT_TRUE(model.SaveKavelAnimationLayer(file.c_str(), 1));
    KavMaster& rig = MakeWalkingRig();
    rig.CreateLayer(1, "upper");
    for (const int leg : {part::LeftLeg, part::RightLeg}) rig.SetLimbRetargetState(leg, true);
    rig.RetargetToBaseLayer(false);
    // A copy, where the list after the load is taken by reference. A reference here would compare
    // the list with itself.
    const SharedList<LimbKeyRecord> before = rig.records.record->legs[0].keys.records;
    EXPECT_TRUE(rig.LoadKavelAnimationLayer(file.c_str(), 1));
    const SharedList<LimbKeyRecord>& after = rig.records.record->legs[0].keys.records;
    ASSERT_EQ(after.size(), before.size());
    for (size_t k = 0; k < after.size(); ++k)
        EXPECT_LT(Length(after[k].endPosition - before[k].endPosition), 0.1f) << k;
}

// The layers up to the current one are seen.
TEST_F(MotionFiles, ShowAllTheirLayers) {
    KavMaster& model = MakeMovingRig();
    for (int layer : {1, 2}) {
        model.CreateLayer(layer, "");
        // A new layer becomes the current one, so each position is keyed on the layer just made:
        // the hand at a height of 110 on layer 1 and of 140 on layer 2.
        model.SetKavelPosition({30, 40, 80.f + 30 * layer}, 1600, model.GetNode(part::LeftArm, 3), 1);
    }
    // Saved while layer 2 is current. Only afterwards does the model step down to layer 1, to show
    // what the lower layers look like alone.
    Save(model);
    const SeenMotion all(model);
    model.SetCurrentLayer(1);
    const SeenMotion lower(model);
    motionLoadOptions.ZeroFootHeight = 0;  // for captures

    struct Case {
        const char* rig;
        int layers, current, shown;
    };
    // Only the rig with just as many layers as the file stays on its own current layer, and so is
    // compared with the lower motion. The others end on layer 2 of the file, even the one that had
    // three layers and stood on the first.
    for (const Case& c : {Case{"without layers", 0, 0, 2}, Case{"with fewer layers", 1, 0, 2},
                          Case{"with as many, at the lower one", 2, 1, 1}, Case{"with more", 3, 1, 2}}) {
        for (const bool asCapture : {false, true}) {
            SCOPED_TRACE(std::string(c.rig) + (asCapture ? ", as a capture" : ""));
            KavMaster& rig = MakeRig();
            for (int layer = 1; layer <= c.layers; ++layer) rig.CreateLayer(layer, "");
            // Has to follow the loop, as each layer created there becomes the current one.
            rig.SetCurrentLayer(c.current);
            ExpectStepUndoable(rig, [&] {
                EXPECT_TRUE(asCapture ? rig.LoadMocapFile(file.c_str(), true, false, 0) : Load(rig));
            });
            EXPECT_EQ(rig.GetCurrentLayer() + 1, c.shown);
            ExpectScaled(SeenMotion(rig), c.shown == 1 ? lower : all, 1, asCapture ? 1 : 0.01f);
        }
    }
}

// Its keys of the limb reach for the object by themselves.
TEST_F(MotionFiles, LetGoOfMissingObjectsOnAllLayers) {
    KavMaster& model = MakeMovingRig();
    for (const int limb : {part::LeftArm, part::LeftLeg}) {
        model.GetNode(limb, 0)->Controller()->ReplaceReference(1, AddBox("Ball", {30, 20, 40}));
        for (const int time : {0, 2400})
            model.SetPlantedKey(time, model.GetNode(limb, limb == part::LeftArm ? 3 : 2));
    }
    // Neither rig has the ball, so the limbs have nothing to hold on to after loading.
    KavMaster &rig = MakeRig(), &layered = MakeRig();
    Save(model);
    ASSERT_TRUE(Load(rig));
    // The second file differs from the first by an empty layer on top, so both rigs must move
    // alike.
    model.CreateLayer(1, "");
    Save(model);
    ASSERT_TRUE(Load(layered));
    ExpectScaled(SeenMotion(layered), SeenMotion(rig), 1, 0.01f);
}

TEST_F(MotionFiles, BringTheirLayersToARigWhoseLayersWereTakenBack) {
    KavMaster& model = MakeMovingRig();
    model.CreateLayer(1, "upper");
    Save(model);
    const std::string whole = ReadAll(file);
    const auto createLayer = [](KavMaster& rig) {
        // Makes the creation a single step of the undo system, which the test can then take back
        // and bring again.
        theHold.Begin();
        rig.CreateLayer(1, "own");
        theHold.Accept("Layer");
    };

    KavMaster& redone = MakeRig();
    createLayer(redone);
    ASSERT_TRUE(theHold.Undo() && theHold.Redo());
    EXPECT_TRUE(Load(redone));
    EXPECT_STREQ(redone.GetLayerName(1), "upper");

    KavMaster& refusing = MakeRig();
    createLayer(refusing);
    Save(MakeMovingRig());
    // What is cut is the file of a rig without layers, to a quarter of the length of the layered
    // one.
    WriteAll(file, ReadAll(file).substr(0, whole.size() / 4));
    EXPECT_FALSE(Load(refusing));
    // A load that fails must leave the rig's own layer in place, and the rig must still take the
    // whole file afterwards.
    EXPECT_STREQ(refusing.GetLayerName(1), "own");
    WriteAll(file, whole);
    EXPECT_TRUE(Load(refusing));
}

}  // namespace
