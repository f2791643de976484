/*
 * Checks what the host's selection and the selected keys mean for a rig. A selection has a master
 * only if all its nodes belong to one rig, and its kind tells body nodes from footsteps. The other
 * tests cover taking and returning the delete key, finding nodes that show the same keys, and
 * telling when keys and footsteps are selected together.
 */
#include "kavel/plugin/master/rig_selection.h"
#include "kavel/plugin/keying/key_selection.h"

#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "tests/fixtures/rig_test.h"

namespace {

using namespace kavel;

using RigSelection = RigTest;

TEST_F(RigSelection, BelongsToARigThatHasAllOfIt) {
    KavMaster &one = MakeRig(), &other = MakeRig();
    INode *centre = one.GetNode(part::Horizontal, 0), *hand = one.GetNode(part::LeftArm, 3);
    INode* steps = one.GetNode(part::Footprints, 0);
    INode *foot = other.GetNode(part::LeftLeg, 2), *box = AddBox("Box", {0, 0, 0});
    struct Case {
        const char* what;
        std::vector<INode*> nodes;
        KavMaster* master;
        int kind, comSelected;
    };
    // Master and kind are judged separately. Nodes of two rigs have no common master but still
    // count as body nodes, while the centre with footsteps has a master but no kind. The stranger
    // is tried first and last, since the order of selection must not matter.
    for (const Case& test :
         {Case{"nothing", {}, nullptr, NoRigNodes, 0}, Case{"a hand", {hand}, &one, BodyNodes, 0},
          Case{"hand and centre", {hand, centre}, &one, BodyNodes, 1},
          Case{"footsteps", {steps}, &one, FootstepNodes, 0},
          Case{"centre and footsteps", {centre, steps}, &one, NoRigNodes, 1},
          Case{"two rigs", {hand, foot}, nullptr, BodyNodes, 0},
          Case{"a stranger too", {hand, box}, nullptr, NoRigNodes, 0},
          Case{"a stranger first", {box, hand}, nullptr, NoRigNodes, 0}}) {
        SCOPED_TRACE(test.what);
        core->ClearSelection();
        for (INode* node : test.nodes) core->Select(node, false);
        // Starts at -1 so that an expected 0 has to be written by the call.
        int comSelected = -1;
        EXPECT_EQ(GetSelectedMaster(), test.master);
        EXPECT_EQ(GetSelectionKind(&comSelected), test.kind);
        EXPECT_EQ(comSelected, test.comSelected);
    }
}

TEST_F(RigSelection, GivesTheDeleteKeyToTheFootstepsOnce) {
    KavMaster& rig = MakeRig();
    // The request is a state and not a count: taking the key twice leaves 1, and giving it back
    // twice leaves 0, not -1. Mode 3 changes nothing here.
    for (int mode : {1, 1, 3}) SetFootstepDeleteUser(rig, mode);
    EXPECT_EQ(rig.footsteps.footstepDeleteUser, 1);
    for (int mode : {2, 2}) SetFootstepDeleteUser(rig, mode);
    EXPECT_EQ(rig.footsteps.footstepDeleteUser, 0);
}

// Keys that were re-timed through one node are not re-timed again through the others that show them.
TEST_F(RigSelection, KnowsWhichNodesShareKeys) {
    KavMaster& rig = MakeRig({.neckLinks = 2});
    struct Case {
        const char* what;
        std::vector<int> separate;
        int edited, editedLink, asked, askedLink;
        bool shared;
    };
    // The edited link is marked, and the question is whether the asked link shows the same keys. A
    // link does not count as another one for itself. With separate tracks for the fingers, links 3
    // and 4 still share keys while 0 and 4 do not, so the separation goes by finger and not by
    // link.
    for (const Case& test :
         {Case{"links of the spine", {}, part::Spine, 2, part::Spine, 0, true},
          Case{"the link itself", {}, part::Spine, 2, part::Spine, 2, false},
          Case{"neck and head", {}, part::Neck, 0, part::Head, 0, true},
          Case{"head and neck", {}, part::Head, 0, part::Neck, 1, true},
          Case{"arm and fingers", {}, part::LeftFingers, 4, part::LeftArm, 0, true},
          Case{"both arms", {}, part::LeftArm, 1, part::RightArm, 0, false},
          Case{"separate fingers", {part::LeftFingers}, part::LeftFingers, 4, part::LeftArm, 0, false},
          Case{"one separate finger", {part::LeftFingers}, part::LeftFingers, 4, part::LeftFingers, 3, true},
          Case{"another one", {part::LeftFingers}, part::LeftFingers, 4, part::LeftFingers, 0, false},
          Case{"separate arm", {part::LeftArm}, part::LeftArm, 1, part::LeftArm, 0, false}}) {
        SCOPED_TRACE(test.what);
        // All cases use one rig, so the separation left by the case before is undone first.
        for (int part : {part::LeftArm, part::LeftFingers})
            SetSeparateTracks(*rig.records.record, part, false);
        for (int part : test.separate) SetSeparateTracks(*rig.records.record, part, true);
        KavSlaveControl* control = GetTrackControl(rig, test.edited, test.editedLink);
        control->timesEdited = 1;
        EXPECT_EQ(OtherLinkHasKeySelection(rig, test.asked, test.askedLink, 0), test.shared);
        // The mark is taken back, or the next case would find this link still edited.
        control->timesEdited = 0;
    }
}

TEST_F(RigSelection, MixesKeysAndFootstepsOnlyWhenBothAreSelected) {
    KavMaster& rig = MakeWalkingRig();
    KeyTrack& arm = *GetPartKeyTrack(*rig.records.record, part::LeftArm);
    arm.SetKeySelected(0, true);
    EXPECT_TRUE(IsSelectionUnmixed(rig));
    // A footstep is now selected besides the arm's key, which is the one mixed state. Either
    // selection alone counts as unmixed.
    rig.records.record->footsteps.startSelected.Set(1);
    EXPECT_FALSE(IsSelectionUnmixed(rig));
    arm.SetKeySelected(0, false);
    EXPECT_TRUE(IsSelectionUnmixed(rig));
}

}  // namespace
