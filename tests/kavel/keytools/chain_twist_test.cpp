// The twist of chains, and the page for it.
#include "kavel/keytools/chain_twist.h"
#include "kavel/ui/motion_panel.h"

#include <cmath>
#include <random>
#include <vector>

#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/keytools/resources.h"
#include "kavel/plugin/keying/key_tool_options.h"
#include "kavel/plugin/modes/mode_switches.h"
#include "kavel/plugin/resource_texts.h"
#include "platform/host/edit/animate.h"
#include "platform/windows/dialog.h"
#include "tests/fixtures/figure.h"
#include "tests/fixtures/rig_image.h"
#include "tests/fixtures/rig_test.h"

namespace kavel {
namespace {

// Link 0 carries the chain, so there are four links, 1 to 4, to twist against the one before.
constexpr int LINKS = 5;

class ChainTwistTools : public RigTest {
  protected:
    // The options outlive a test, and the page test changes the bias, so the middle value is put
    // back for the next one.
    ~ChainTwistTools() override { keyToolOptions.chainTwistBias = 0.5f; }

    // As now posed, of the spine or the tail.
    std::vector<Matrix3> Links(int part) {
        std::vector<Matrix3> links;
        for (int i = 0; i < LINKS; ++i) links.push_back(rig.GetNode(part, i)->WorldMatrix(core->GetTime()));
        return links;
    }
    // How far b is twisted against a about its length.
    static float Twist(const Matrix3& a, const Matrix3& b) {
        return std::atan2(Dot(a.Row(2), b.Row(1)), Dot(a.Row(2), b.Row(2)));
    }
    // Twists each link further, on top of some bends.
    void TwistChain(int part, float bends) {
        // The seed is fixed, so each call makes the same bends.
        std::mt19937 random(3);
        for (int i = 1; i < LINKS; ++i) {
            const Rotation bend = RandomTurn(random, bends);
            // A quaternion holds half the angle, so link i is twisted by 0.2 * i: 0.2, 0.4, 0.6
            // and 0.8 radians, 2 in all.
            const float half = 0.1f * float(i);
            const Rotation twist = {0, std::sin(half), 0, std::cos(half)};
            GetChainRecord(*rig.records.record, part)->current.rotations[i] = twist * bend;
        }
        // The rotations were written straight into the record. The pose has to be worked out from
        // them before Links reads the matrices of the nodes.
        RunForwardKinematics(*rig.records.record, true);
    }

    // Spine and tail both have LINKS links, so the helpers can run over either with the same loop.
    KavMaster& rig = MakeRig({.spineLinks = LINKS, .tailLinks = LINKS});
};

TEST_F(ChainTwistTools, AreSharedEvenlyOrByTheBiasWhileTheEndsStay) {
    for (int part : {part::Spine, part::Tail}) {
        for (float bias : {0.5f, 0.0f, 1.0f}) {
            // TwistChain sets links 1 to 4 only. Clearing the chain first makes each bias start
            // from the same pose, whatever the last one left.
            ZeroChainRotations(rig, part);
            TwistChain(part, 0);
            const std::vector<Matrix3> before = Links(part);
            const float total = Twist(before.front(), before.back());
            // Without bends the twists simply add up to 2. The sign is left open, as it depends on
            // the direction in which Twist measures.
            ASSERT_NEAR(std::fabs(total), 2, 1e-3f);
            SmoothChainTwist(rig, part, bias);
            const std::vector<Matrix3> after = Links(part);
            EXPECT_NEAR(Twist(before.back(), after.back()), 0, 1e-3f);
            for (int i = 1; i < LINKS; ++i) {
                const float way = float(i) / (LINKS - 1);
                // Halfway along, at link 2, the share is 0.5 for the middle bias, 0.5^4 = 0.0625
                // for bias 0 and 0.9375 for bias 1. Of a total of 2 that is 1, 0.125 and 1.875.
                const float share = bias == 0.5f ? way
                                    : bias == 0  ? std::pow(way, 4)
                                                 : 1 - std::pow(1 - way, 4);
                EXPECT_NEAR(Twist(after.front(), after[i]), total * share, 1e-3f)
                    << part << " " << bias << " " << i;
            }
        }
    }
}

// The chain is bent here, so taking out the twist could swing the later links away. Both are
// checked: the links keep their places and no link is twisted against the one before.
TEST_F(ChainTwistTools, GoesWithoutMovingTheChain) {
    for (int part : {part::Spine, part::Tail}) {
        TwistChain(part, 0.3f);
        const std::vector<Matrix3> before = Links(part);
        ZeroChainTwist(rig, part, false);
        const std::vector<Matrix3> after = Links(part);
        for (int i = 0; i < LINKS; ++i) {
            EXPECT_LT(Length(before[i].Translation() - after[i].Translation()), 0.05f) << part << " " << i;
            // Link 0 has none before it and is compared with itself, which gives 0.
            EXPECT_NEAR(Twist(after[i ? i - 1 : 0], after[i]), 0, 1e-3f) << part << " " << i;
        }
    }
}

TEST_F(ChainTwistTools, OfTheSelectionRunFromTheirPage) {
    GetMotionPanel().panelMaster = &rig;
    HWND page = CreateDialogParam(resourceLibrary, chains_page::Dialog, core->MainWindow(),
                                  ChainTwistRolloutProc, reinterpret_cast<LPARAM>(&rig));
    ASSERT_TRUE(page);
    TwistChain(part::Spine, 0.3f);
    core->Select(rig.GetNode(part::Spine, 1));
    // With false the link is added to the selection instead of replacing it.
    core->Select(rig.GetNode(part::Spine, 2), false);

    // The button is a switch: the first press also sets local axes and the rotate tool, and the
    // second returns to single links.
    EXPECT_TRUE(User::Press(page, chains_page::TwistSingleLinks));
    EXPECT_EQ(modeSwitches.chainLinkMode, TwistIndividual);
    EXPECT_EQ(core->RefSystem(), Interface::REF_LOCAL);
    EXPECT_EQ(core->CurrentMode()->Class(), CLASS_ROTATE);
    EXPECT_TRUE(User::Press(page, chains_page::TwistSingleLinks));
    EXPECT_EQ(modeSwitches.chainLinkMode, SingleLinks);

    const std::vector<Matrix3> twisted = Links(part::Spine);
    // The last entry decides: 0.25 brings the bias from 0.5 to 0.75. If the 0.1 before it were
    // added, it would be 0.85.
    EXPECT_TRUE(HostUser::Spin(page, chains_page::BiasSpinner, {0.1, 0.25}));
    EXPECT_FLOAT_EQ(keyToolOptions.chainTwistBias, 0.75f);
    EXPECT_GT(std::fabs(Twist(twisted[2], Links(part::Spine)[2])), 0.01f);
    // One undo takes back the whole drag, although it had two values.
    EXPECT_TRUE(theHold.Undo());
    EXPECT_FLOAT_EQ(keyToolOptions.chainTwistBias, 0.5f);
    // With false at the end the spin is given up, and the bias is 0.5 as before.
    EXPECT_TRUE(HostUser::Spin(page, chains_page::BiasSpinner, {0.3}, false));
    EXPECT_FLOAT_EQ(keyToolOptions.chainTwistBias, 0.5f);

    rig.SetSeparateTracks(part::Spine, 1);
    // Stays on to the end of the test, so the steps below may set keys, as the check of the
    // spine's track expects.
    const AnimateScope animate(true);
    ExpectStepUndoable(rig, [&] { EXPECT_TRUE(HostUser::Spin(page, chains_page::BiasSpinner, {0.25})); });
    EXPECT_TRUE(rig.records.record->spine.keys.track->HasKeyAtTime(core->GetTime()));
    ExpectStepUndoable(rig, [&] { User::Press(page, chains_page::ZeroAll); });
    const std::vector<Matrix3> straight = Links(part::Spine);
    // Row 0 of neighbouring links must point the same way; 0.9999 allows them to differ by about
    // 0.8 degrees.
    for (int i = 1; i < LINKS; ++i) EXPECT_GT(Dot(straight[i - 1].Row(0), straight[i].Row(0)), 0.9999f);
    EXPECT_FALSE(theHold.Holding());

    rig.EnterMode(ModeMixer, false);
    for (INode* node :
         {rig.GetNode(part::LeftArm, 1), rig.GetNode(part::Spine, 1)}) {  // no chain; one that gets no keys
        core->Select(node);
        const unsigned steps = theHold.StepsMade();
        // The answer is given before the press, since a message box holds up the caller until it
        // is closed.
        User::AnswerBox(IDOK);
        User::Press(page, chains_page::ZeroAll);
        // A press that changes nothing must not leave an empty step in the undo list either.
        EXPECT_EQ(theHold.StepsMade(), steps) << node->Name();
    }
    DestroyWindow(page);
}

}  // namespace
}  // namespace kavel
