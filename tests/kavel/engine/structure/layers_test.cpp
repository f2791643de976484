// Layers are made, copied and freed with their rig; copies between rigs bring structure and posture.
#include "kavel/engine/structure/layers.h"

#include <gtest/gtest.h>

#include <cstring>

#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/rotation_mode.h"
#include "kavel/engine/structure/structure_changes.h"
#include "kavel/engine/structure/work_records.h"

using namespace kavel;

namespace {

// Frees its layers.
struct Rig : SkeletonRecord {
    Rig() : SkeletonRecord(true, false) {}
    ~Rig() { DeleteOtherLayers(*this); }
};

// Start it at the base: the numbers are checked from 0 upwards, together with the link back from
// each layer to the one below.
int CountLayers(const SkeletonRecord& base) {
    int count = 0;
    for (const SkeletonRecord* layer = &base; layer; layer = layer->layerAbove) {
        EXPECT_EQ(layer->layerNumber, count);
        EXPECT_TRUE(!layer->layerAbove || layer->layerAbove->layerBelow == layer);
        ++count;
    }
    return count;
}

}  // namespace

TEST(LayerChain, AreAddedAndDestroyedOnTop) {
    Rig rig;
    // The tail is made before the layers, which have to take it over when they are created.
    ChangePartStructure(rig, part::Tail, 3);
    // The count includes the base. The steps cover growing, asking for what is there already, and
    // removing several at once.
    for (int count : {3, 3, 5, 2}) {
        SetLayerCount(rig, count);
        EXPECT_EQ(CountLayers(rig), count);
    }
    SkeletonRecord& layer = *rig.layerAbove;
    EXPECT_EQ(GetLinkCount(layer, part::Tail), 3);
    EXPECT_EQ(layer.layerName[0], 0);
    // A new layer is in free form, even on a base that is not.
    EXPECT_TRUE(layer.freeForm && layer.footsteps.allFreeForm);
    EXPECT_FALSE(rig.freeForm);
    for (int count : {1, 0, -7}) {
        SetLayerCount(rig, count);
        EXPECT_EQ(CountLayers(rig), 1) << "the base stays";
    }
}

TEST(LayerChain, ACopyHasTheSameChain) {
    Rig source, copy;
    SetLayerCount(source, 3);
    std::strcpy(source.layerAbove->layerName, "Limp");
    // A hold flag on the topmost layer is not copied, unlike the name of the layer below it.
    source.layerAbove->layerAbove->legs[0].holdFlag = 1;
    // The copy starts with more layers than the source, so two of them have to go.
    SetLayerCount(copy, 5);
    CopyLayerChain(copy, source, false);
    EXPECT_EQ(CountLayers(copy), 3);
    EXPECT_STREQ(copy.layerAbove->layerName, "Limp");
    EXPECT_EQ(copy.layerAbove->layerAbove->legs[0].holdFlag, 0);

    // Alone, a copy of an upper layer is a base.
    Rig alone;
    // The source here is number 1 and has neighbours. Had the copy taken over its number or its
    // links, the count below would fail.
    CopyStructureAndPosture(alone, *source.layerAbove, true);
    SetLayerCount(alone, 2);
    EXPECT_EQ(CountLayers(alone), 2);

    // From a layer in the middle, into a rig that has none.
    Rig single;
    // The rig takes the place of the layer it was copied from, number 1, and gets a new layer on
    // each side. Counting therefore starts from the one below it.
    CopyLayerChain(single, *source.layerAbove, false);
    EXPECT_EQ(single.layerNumber, 1);
    ASSERT_TRUE(single.layerBelow && single.layerAbove);
    EXPECT_EQ(CountLayers(*single.layerBelow), 3);
}

TEST(SkeletonCopies, BringStructureAndPostureButNoKeys) {
    Rig source, copy;
    for (int i = 0; i < 3; ++i) AppendXtra(source);
    // The copy has two extra chains too many, which must go.
    SetXtraCount(copy, 5);
    // Id 201 is the second extra chain, xtras[1].
    ChangePartStructure(source, 201, 4);
    ChangePartStructure(source, part::Spine, 7);
    // Arms come and go in pairs: taking the left one away removes the right one too.
    ChangePartStructure(source, part::LeftArm, 0);
    source.rootMatrix.origin.x = 7;
    source.legs[1].current.joint[ElbowOrKnee] = 1;
    source.footsteps.refLegLength = 123;
    // The copy's own key has to survive, though everything around it is replaced.
    copy.pelvisKeys.InsertKey(PelvisKeyRecord(), 0, 160);

    CopyStructureAndPosture(copy, source, false);
    EXPECT_EQ(GetXtraCount(copy), 3);
    EXPECT_EQ(GetLinkCount(copy, 201), 4);
    EXPECT_EQ(copy.xtras[1]->keys.track->linkCount, 4);
    EXPECT_EQ(GetLinkCount(copy, part::Spine), 7);
    EXPECT_FALSE(PartExists(copy, part::RightArm));
    EXPECT_EQ(copy.legs[1].current.joint[ElbowOrKnee], 1);
    EXPECT_EQ(copy.footsteps.refLegLength, 123);
    EXPECT_EQ(copy.rootMatrix.origin.x, 0);
    EXPECT_EQ(copy.pelvisKeys.records.size(), 1u);
    // The last argument decides whether the root's place is copied: without it x stays 0, with it
    // x becomes 7.
    CopyStructureAndPosture(copy, source, true);
    EXPECT_EQ(copy.rootMatrix.origin.x, 7);
}

TEST(RotationMode, TracksKeepTangentsOnlyInEulerMode) {
    Rig rig;
    // A track of type 1 is one that keeps tangents.
    const auto keepsTangents = [&](int id) { return GetPartKeyTrack(rig, id)->type == 1; };
    // Turn, horizontal and vertical switch together, whichever of them is named.
    EXPECT_TRUE(SetPartRotationMode(rig, part::Turn, 1, 4));
    for (int id : {part::Turn, part::Horizontal, part::Vertical}) EXPECT_TRUE(keepsTangents(id));
    // An order of -1 leaves the order as it is, so the 4 remains.
    EXPECT_TRUE(SetPartRotationMode(rig, part::Turn, 0, -1));
    for (int id : {part::Turn, part::Horizontal, part::Vertical}) EXPECT_FALSE(keepsTangents(id));
    EXPECT_EQ(rig.turnKeys.eulerOrder, 4);

    // An arm and its fingers share a track.
    SetPartRotationMode(rig, part::LeftArm, 1, 0);
    SetPartRotationMode(rig, part::LeftFingers, 1, 0);
    // The fingers are still in Euler mode and need the tangents of the shared track, so they go
    // only when both parts have left that mode.
    SetPartRotationMode(rig, part::LeftArm, 0, 0);
    EXPECT_TRUE(keepsTangents(part::LeftArm));
    SetPartRotationMode(rig, part::LeftFingers, 0, 0);
    EXPECT_FALSE(keepsTangents(part::LeftArm));

    EXPECT_FALSE(SetPartRotationMode(rig, part::Pony1, 1, 0));
    EXPECT_FALSE(SetPartRotationMode(rig, part::Prop1, 1, 0));
}

TEST(WorkRecords, AreOnePerPurposeWithAllTracks) {
    // The same purpose gives the same record again, so whatever one user leaves in it, the next
    // one finds.
    SkeletonRecord& record = GetWorkRecord(WorkRecord::KeyBaking);
    EXPECT_EQ(&record, &GetWorkRecord(WorkRecord::KeyBaking));
    EXPECT_NE(&record, &GetWorkRecord(WorkRecord::KeyedPosture));
    // Footprints are the one part that may lack a key track.
    for (int id = -1; NextPartId(record, id);)
        EXPECT_TRUE(id == part::Footprints || GetPartKeyTrack(record, id)) << id;
}
