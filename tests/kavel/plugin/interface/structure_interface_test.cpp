// Scripts shape a figure one parameter at a time, as long as it is in figure mode.
#include <climits>
#include <cmath>

#include "kavel/engine/posture/limbs/hand_foot_pose.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/rig/structure_params.h"
#include "tests/fixtures/rig_image.h"
#include "tests/fixtures/rig_test.h"

namespace {

using namespace kavel;

// Makes moving rigs that are in figure mode, as most setters of the structure do nothing outside
// it.
class StructureInterface : public RigTest {
  protected:
    KavMaster& MakeFigure(const RigStructure& structure = {}) {
        KavMaster& rig = MakeMovingRig(structure);
        // The flag is written straight into the record, so the rig keeps its keys and goes through
        // none of the steps of a mode switch.
        rig.records.record->figureMode = 1;
        return rig;
    }
};

using Call = std::function<void(KavMaster&)>;
using Query = std::function<float(KavMaster&)>;

// One row of the table below: how a parameter is set, how it is read, and what must be read
// afterwards. The rig is built with the structure in "from", which must give another value than
// the expected one.
struct Parameter {
    const char* name;
    Call set;
    Query get;
    float value;
    RigStructure from = {};
};

// The part and the number are captured by value, because the call runs long after this function
// has returned.
Call SetLinks(int part, int links) {
    return [=](KavMaster& rig) { rig.SetNumLinks(part, links); };
}
Query LinksOf(int part) {
    return [=](KavMaster& rig) { return rig.GetNumLinks(part); };
}

// Where a row speaks of both sides, it sets one side and reads the other, so it fails if only the
// named side changes. Rows with a structure of their own need it to have something to change, such
// as arms to bring back or twists to remove.
const Parameter PARAMETERS[] = {
    {"no arms", [](auto& rig) { rig.SetArms(0); }, [](auto& rig) { return rig.GetArms(); }, 0},
    {"arms", [](auto& rig) { rig.SetArms(1); }, [](auto& rig) { return rig.GetArms(); }, 1, {.arms = 0}},
    {"spine", SetLinks(part::Spine, 6), LinksOf(part::Spine), 6},
    {"tail", SetLinks(part::Tail, 3), LinksOf(part::Tail), 3},
    {"horse links on both legs", SetLinks(part::RightLeg, 4), LinksOf(part::LeftLeg), 4},
    {"finger links on both hands", SetLinks(part::RightFingers, 2), LinksOf(part::LeftFingers), 2},
    {"toe links on both feet", SetLinks(part::LeftToes, 1), LinksOf(part::RightToes), 1},
    {"twists on both arms", SetLinks(part::RightForearmTwist, 2), LinksOf(part::LeftForearmTwist), 2},
    {"fingers", [](auto& rig) { rig.SetNumFingers(3); }, [](auto& rig) { return rig.GetNumFingers(); }, 3},
    {"first fingers",
     [](auto& rig) { rig.SetNumFingers(3); },
     [](auto& rig) { return rig.GetNumFingers(); },
     3,
     {.fingers = 0}},
    {"toes", [](auto& rig) { rig.SetNumToes(2); }, [](auto& rig) { return rig.GetNumToes(); }, 2},
    {"ankle", [](auto& rig) { rig.SetAnkleAttach(0.4f); }, [](auto& rig) { return rig.GetAnkleAttach(); },
     0.4f},
    {"triangle pelvis", [](auto& rig) { rig.SetTrianglePelvis(1); },
     [](auto& rig) { return rig.GetTrianglePelvis(); }, 1},
    {"triangle neck", [](auto& rig) { rig.SetTriangleNeck(1); },
     [](auto& rig) { return rig.GetTriangleNeck(); }, 1},
    {"prop", [](auto& rig) { rig.SetProp2Exists(1); }, [](auto& rig) { return rig.GetProp2Exists(); }, 1},
    {"twists off",
     [](auto& rig) { rig.SetTwists(false); },
     [](auto& rig) { return rig.GetTwists(); },
     0,
     {.thighTwists = 2}},
    {"twist bias on both sides", [](auto& rig) { rig.SetTwistBias(part::RightHorseTwist, 0.3f); },
     [](auto& rig) { return rig.GetTwistBias(part::LeftHorseTwist); }, 0.3f},
    {"fore feet", [](auto& rig) { rig.SetForeFeet(1); }, [](auto& rig) { return rig.GetForeFeet(); }, 1},
    {"knuckles", [](auto& rig) { rig.SetKnuckles(1); },
     [](auto& rig) {
         // Knuckles bring more with them: a short thumb, five fingers and four links in each. The
         // answer is 1 only if all of that is there.
         return rig.GetKnuckles() && rig.GetShortThumb() && rig.GetNumFingers() == 5 &&
                rig.GetNumLinks(part::LeftFingers) == 4;
     },
     1},
};

TEST_F(StructureInterface, SetsWhatItAnswersAndEveryChangeCanBeUndone) {
    for (const Parameter& parameter : PARAMETERS) {
        SCOPED_TRACE(parameter.name);
        KavMaster& rig = MakeFigure(parameter.from);
        // A rig that had the value from the start would pass without its setter doing anything.
        EXPECT_NE(parameter.get(rig), parameter.value);
        ExpectUndoable(rig, [&] { parameter.set(rig); });
        EXPECT_FLOAT_EQ(parameter.get(rig), parameter.value);
        // Stops at the first parameter that fails, so the trace names the one to look at.
        if (HasFailure()) return;
    }
}

// What a rig gets doesn't depend on what another one was given before.
TEST_F(StructureInterface, LeavesOtherPartsAsTheyAre) {
    KavMaster& rig = MakeFigure({.fingers = 4, .toes = 3});
    // These parameters are shared by all rigs. Here they hold 1, which is wrong for this rig: a
    // setter of links that took its other numbers from them would leave one finger instead of 4
    // and one toe instead of 3.
    structureParams.fingers = structureParams.toes = 1;
    rig.SetNumLinks(part::LeftFingers, 2);
    rig.SetNumLinks(part::LeftToes, 2);
    EXPECT_EQ(rig.GetNumFingers(), 4);
    EXPECT_EQ(rig.GetNumToes(), 3);
    rig.SetArms(0);
    // Links for the fingers of a missing arm must not bring the hand back.
    rig.SetNumLinks(part::LeftFingers, 3);
    EXPECT_EQ(rig.GetNode(part::LeftFingers, 0), nullptr);
}

// Fingers that were fitted to a hand stay so, and links that were sized one by one.
TEST_F(StructureInterface, KeepsTheShapeOfPartsWhoseNumbersStay) {
    KavMaster& rig = MakeFigure({.tailLinks = 3});
    SkeletonRecord& record = *rig.records.record;
    CurlDigits(record.arms[0], 0.2f, 0);
    // A length that no default gives, so a tail that was built anew would be noticed.
    record.tail.links[0].length *= 2;
    const auto bend = [&rig] {
        float value = 0;
        rig.GetFingerVal(0, part::RightFingers, 4, value);
        return value;
    };
    const float bent = bend(), length = record.tail.links[0].length;
    // Toes really change here, while fingers and tail are merely set to the numbers they have.
    // Neither may fit the hand or size the tail again.
    rig.SetNumToes(2);
    rig.SetNumLinks(part::LeftToes, 1);
    rig.SetNumFingers(rig.GetNumFingers());
    for (int part : {part::LeftFingers, part::Tail}) rig.SetNumLinks(part, rig.GetNumLinks(part));
    EXPECT_EQ(bend(), bent);
    EXPECT_EQ(record.tail.links[0].length, length);
    // A new number of fingers does fit them again. That also proves that the bend compared above
    // can change.
    rig.SetNumFingers(4);
    EXPECT_NE(bend(), bent);
}

TEST_F(StructureInterface, RefusesWhatNoFigureHas) {
    // Every part from 0 to 119 must refuse these numbers of links, and they are no numbers of
    // fingers or toes either.
    const int ABSURD[] = {INT_MIN, -1, 26, 1000, INT_MAX};
    // Among real parts without a twist bias there are numbers below, between and far above the
    // parts, up to both ends of int.
    const int PARTS[] = {INT_MIN, -1,  part::LeftArm, part::Head, part::Footprints, 22, 99, 110,
                         200,     399, 400,           600,        INT_MAX};
    KavMaster& rig = MakeFigure({.tailLinks = 2, .calfTwists = 1});
    const RigImage before(rig);
    for (int count : ABSURD) {
        for (int part = 0; part < 120; ++part) rig.SetNumLinks(part, count);
        rig.SetNumFingers(count);
        rig.SetNumToes(count);
    }
    for (int part : PARTS) {
        rig.SetNumLinks(part, 2);
        rig.SetTwistBias(part, 0.9f);
        EXPECT_EQ(rig.GetTwistBias(part), 0);
        // What these two answer is left open; they just have to return for a number that is no
        // part.
        rig.GetNumLinks(part);
        rig.GetSeparateTracks(part);
    }
    // A spine can't be without links, and a leg has at most 4, the number that makes it a horse
    // leg.
    rig.SetNumLinks(part::Spine, 0);
    rig.SetNumLinks(part::LeftLeg, 5);
    rig.SetNumLinks(part::LeftHorseTwist, 2);  // there is no horse link
    // The ratio runs from 0 to 1. NAN is here because it is neither below 0 nor above 1, so a test
    // for those two alone would let it through.
    for (float ratio : {-0.1f, 1.1f, NAN}) rig.SetAnkleAttach(ratio);
    rig.SetShortThumb(1);  // only knuckle hands have them
    // One comparison at the end covers all calls above, so a single refused value that got through
    // makes it fail.
    ExpectSame(before, RigImage(rig));
}

TEST_F(StructureInterface, WorksOnlyInFigureMode) {
    // The thigh twists give the row that switches twists off something to remove.
    KavMaster& rig = MakeFigure({.thighTwists = 2});
    rig.records.record->figureMode = 0;
    const RigImage before(rig);
    for (const Parameter& parameter : PARAMETERS) {
        const std::string name = parameter.name;
        // Twist bias and fore feet are not held to figure mode here, so their setters are left
        // out.
        if (name != "twist bias on both sides" && name != "fore feet") parameter.set(rig);
    }
    ExpectSame(before, RigImage(rig));
}

TEST_F(StructureInterface, HasKnucklesOrForeFeetButNotBoth) {
    KavMaster& rig = MakeFigure();
    rig.SetKnuckles(1);
    // Whichever of the two comes first wins: the other is ignored until the first is switched off.
    rig.SetForeFeet(1);
    EXPECT_EQ(rig.GetForeFeet(), 0);
    // The short thumb that came with the knuckles can be given up while they stay.
    rig.SetShortThumb(0);
    EXPECT_EQ(rig.GetShortThumb(), 0);
    rig.SetKnuckles(0);
    // The four links that knuckles need remain when the knuckles go.
    EXPECT_EQ(rig.GetNumLinks(part::LeftFingers), 4);
    rig.SetForeFeet(1);
    rig.SetKnuckles(1);
    EXPECT_EQ(rig.GetKnuckles(), 0);
    EXPECT_EQ(rig.GetForeFeet(), 1);
}

}  // namespace
