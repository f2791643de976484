// Rigs that follow a rig of another scene.
#include "kavel/figure/external_references.h"

#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/master/node_tables.h"
#include "tests/fixtures/rig_image.h"
#include "tests/fixtures/rig_test.h"

namespace {

using namespace kavel;

class ReferencedRig : public RigTest {
  protected:
    ~ReferencedRig() override { externalReferenceSettings = {}; }
};

TEST_F(ReferencedRig, TakesTheFigureAndKeepsItsMotion) {
    KavMaster& rig = MakeMovingRig();
    KavMaster& original = MakeRig({.height = 120, .arms = 0, .spineLinks = 3, .tailLinks = 4});
    const unsigned steps = theHold.StepsMade();
    rig.TakeXRefFigure(original.GetNode(part::Horizontal, 0));
    EXPECT_NEAR(rig.GetHeight(), original.GetHeight(), 0.01f);
    for (const int part : {part::Spine, part::Tail, part::LeftArm, part::LeftFingers, part::LeftToes}) {
        EXPECT_EQ(GetPartLinkCount(rig, part), GetPartLinkCount(original, part)) << part;
        EXPECT_EQ(rig.GetNode(part, 0) != nullptr, GetPartLinkCount(original, part) > 0) << part;
    }
    EXPECT_EQ(rig.records.record->horizontalKeys.records.size(), 2u);
    EXPECT_FALSE(rig.records.record->figureMode);
    EXPECT_EQ(theHold.StepsMade(), steps);
    EXPECT_TRUE(rig.xref.xrefState && !rig.xref.xrefLocked);

    rig.TakeXRefFigure(nullptr);
    EXPECT_FALSE(rig.xref.xrefState);
}

TEST_F(ReferencedRig, TakesTheMotionIntoItsBaseLayer) {
    externalReferenceSettings.XRefMergeTransformSwitch = 1;  // the host doesn't merge
    KavMaster &rig = MakeRig(), &original = MakeWalkingRig();
    rig.TakeXRefFigure(original.GetNode(part::Horizontal, 0));
    ASSERT_EQ(rig.NumLayers(), 1);
    EXPECT_EQ(rig.records.record->layerNumber, 1) << "what is animated here goes above";
    EXPECT_STREQ(rig.GetLayerName(0), "Referenced");
    EXPECT_TRUE(rig.xref.xrefLocked);
    for (int frame = 0; frame <= 60; frame += 20) {
        for (const int part : {part::LeftLeg, part::Head, part::RightArm}) {
            const auto placeIn = [&](KavMaster& master) {
                return master.GetNode(part, 0)->WorldMatrix(frame * 160).Translation();
            };
            EXPECT_LT(Length(placeIn(rig) - placeIn(original)), 0.1f) << part << " at frame " << frame;
        }
    }
}

}  // namespace
