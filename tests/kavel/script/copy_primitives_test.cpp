// Scripts copy and paste, and keep collections and copies as values.
#include "tests/kavel/script/rig_script_test.h"

namespace {

using namespace kavel;

// Drives copying and pasting from script text and compares the printed answers. Each test starts
// with a new rig and the script variable hand; variables such as row and pose outlive the Run that
// sets them, so later lines build on earlier ones. A collection is made first, copies go into it,
// and pastes or deletions then work on those copies.
class ScriptedCopies : public RigScriptTest {
  protected:
    ScriptedCopies() {
        Use(MakeRig());
        Run("hand = findNode \"Kavel01 Left Hand\"");
    }
};

TEST_F(ScriptedCopies, AGestureIsPastedAtALaterTime) {
    EXPECT_EQ(Run("row = kavel.createCopyCollection com \"Gestures\""), "CopyCollection: #Gestures");
    Run("kavel.setTransform hand #pos [30, 40, 150] true; raised = hand.position");
    // The number 3 among the nodes doesn't keep the copy from being made.
    EXPECT_EQ(
        Run("gesture = kavel.copyKavPosture com row #[hand, hand.parent, hand.parent.parent, 3] #snapNone"),
        "KavelCopy: #LeftArm01");
    EXPECT_EQ(Run("gesture.copytype"), "#posture");
    EXPECT_EQ(Run("within animate:true time:20f "
                  "{ kavel.pasteKavPosture com gesture false #pstDefault false false false false }"),
              "true");
    EXPECT_EQ(Run("within time:20f { hand.position == raised }"), "true");
    // The gesture is a #posture, so pasting it as a whole pose answers false.
    EXPECT_EQ(Run("kavel.pasteKavPose com gesture false #pstDefault true true true false"), "false");
}

TEST_F(ScriptedCopies, TheActiveCollectionIsKnownByNames) {
    EXPECT_EQ(Run("kavel.numCopies com #posture"), "0");
    EXPECT_EQ(Run("kavel.copyPosture com #posture true true true"),
              "1: Nothing is copied. Select nodes of the rig, and make a collection: "
              "kavel.createCopyCollection rig \"name\"");
    // Though made second, "a" is number 1 below and takes the copies; "b", number 2, stays empty.
    Run("kavel.createCopyCollection com \"b\"; kavel.createCopyCollection com \"a\"; hand.selected = true");
    EXPECT_EQ(Run("kavel.copyPosture com #posture true true true"), "LeftArm01");
    // Kinds are counted apart: one posture and one track have been copied, yet #track gives 1.
    EXPECT_EQ(Run("kavel.copyPosture com #track true true true; kavel.numCopies com #track"), "1");
    EXPECT_EQ(Run("kavel.setCopyName com #posture 1 \"Wave\"; kavel.getCopyName com #posture 1"), "Wave");
    EXPECT_EQ(Run("kavel.pastePosture com #posture true \"Wave\""), "ok");
    EXPECT_EQ(Run("kavel.pastePosture com #posture true \"Bow\""), "false");
    EXPECT_EQ(Run("kavel.numCopies com #poses"), "undefined");
    EXPECT_EQ(Run("kavel.getCopyCollection com 1"), "CopyCollection: #a");
    // A number past the end gives false here, while deleteCopyCollection raises an error for it.
    EXPECT_EQ(Run("kavel.getCopyCollection com 3"), "false");
    EXPECT_EQ(Run("kavel.setCurrentCopyCollection com 2; kavel.numCopies com #posture"), "0");
    EXPECT_EQ(Run("kavel.deleteCopyCollection com 3"), "1: There is nothing with the number 3");
}

TEST_F(ScriptedCopies, ValuesKnowWhetherTheyAreStillThere) {
    Run("row = kavel.createCopyCollection com \"Row\"; pose = kavel.copyKavPose com row #snapNone");
    EXPECT_EQ(Run("numCopies row #pose"), "1");
    EXPECT_EQ(Run("getCopy row #pose 1 == pose"), "true");
    EXPECT_EQ(Run("getCopy row #pose 2"), "false");
    EXPECT_EQ(Run("within undo:\"Delete\" { deleteCopy row #pose 1 }"), "ok");
    EXPECT_EQ(Run("pose"), "<KavelCopy (deleted)>");
    EXPECT_NE(Run("pose.name").find("KavelCopy"), std::string::npos);
    EXPECT_NE(Run("kavel.pasteKavPose com pose false #pstDefault true true true false").find("KavelCopy"),
              std::string::npos);
    // The value made before the deletion works again after undo, without being fetched anew.
    Run("undo()");
    EXPECT_EQ(Run("pose.name"), "Pose01");
    // Each renaming is an undo step of its own: the first undo takes back "Bows" but leaves "Bow",
    // and the next one restores "Pose01".
    EXPECT_EQ(Run("pose.name = \"Bow\"; row.name = \"Bows\"; undo(); row.name + pose.name"), "RowBow");
    EXPECT_EQ(Run("undo(); pose.name"), "Pose01");
    Run("kavel.deleteAllCopyCollections com");
    EXPECT_EQ(Run("kavel.setCurrentCopyCollection com row"), "false");
    EXPECT_NE(Run("row.name").find("CopyCollection"), std::string::npos);
}

}  // namespace
