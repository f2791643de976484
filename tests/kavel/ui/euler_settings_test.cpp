// Parts key their rotations as quaternions or as angles; the keys keep their poses either way.
#include <climits>

#include "kavel/engine/math/euler_angles.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/files/part_euler_settings.h"
#include "kavel/plugin/modes/figure_mode.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/ui/euler_settings.h"
#include "kavel/ui/motion_panel.h"
#include "kavel/ui/resources.h"
#include "platform/host/controllers/control.h"
#include "platform/host/scene/node.h"
#include "platform/windows/controls.h"
#include "platform/windows/dialog.h"
#include "tests/fixtures/figure.h"
#include "tests/fixtures/rig_image.h"
#include "tests/fixtures/rig_test.h"

namespace {

using namespace kavel;

// Switches parts of a rig between quaternion keys and angle keys and checks what must survive the
// change. The tests build a rig through the fixture, record poses, places or a whole image of it,
// make the change and compare. They go through the rig's own calls, the settings handed on to the
// next rig, and the page of the motion panel. At the keys poses must stay the same, between them
// only close. The last test checks that edits which solve the legs anew leave stored angles and
// rotations in agreement.
class RotationKeys : public RigTest {
  protected:
    static Point3 PlaceAt(INode* node, int time) { return node->WorldMatrix(time).Translation(); }

    // Poses at time 0 and at one second go into one list, so a single ExpectSame covers both
    // times.
    std::vector<Matrix3> KeyedPoses(KavMaster& rig) {
        std::vector<Matrix3> poses = SnapshotAt(*rig.records.record, 0);
        for (const Matrix3& node : SnapshotAt(*rig.records.record, TicksPerSecond)) poses.push_back(node);
        return poses;
    }
};

TEST_F(RotationKeys, KeepTheirPosesInEveryOrder) {
    KavMaster& rig = MakeMovingRig({.tailLinks = 2, .ponytailLinks = {1, 2}});
    const auto poses = KeyedPoses(rig);
    // NextPartId moves the part on by reference and ends the loop by returning false, so the count
    // starts at -1, before the first id.
    for (int part = -1; NextPartId(*rig.records.record, part);) {
        SCOPED_TRACE(part);
        EXPECT_EQ(rig.SetEulerActive(part, 2), IsEulerCapablePart(part));
        if (!IsEulerCapablePart(part)) continue;
        EXPECT_TRUE(rig.GetEulerActive(part));
        // Each order differs from the one in force, 2 to 5 to 0 to 3, so every call has to convert
        // the angles.
        for (int order : {5, 0, 3}) {
            EXPECT_TRUE(rig.SetEulerOrder(part, order));
            EXPECT_EQ(rig.GetEulerOrder(part), order);
            ExpectSame(KeyedPoses(rig), poses);
            if (HasFailure()) return;
        }
    }
    for (int part = -1; NextPartId(*rig.records.record, part);)
        EXPECT_EQ(rig.SetQuaternionActive(part), IsEulerCapablePart(part));
    // The way back is compared once, after all parts have left their last order, 3.
    ExpectSame(KeyedPoses(rig), poses);
}

TEST_F(RotationKeys, KeepTheMotionAsAnglesInEveryOrder) {
    // Quaternions and angles interpolate differently between the same keys, so here the elbow may
    // stray, but by less than this distance.
    constexpr float SEEN = 4;  // between keys that are far from each other
    KavMaster& rig = MakeMovingRig();
    for (const int shown : {TicksPerSecond / 6, TicksPerSecond / 3, TicksPerSecond * 3 / 4}) {
        SCOPED_TRACE(shown);
        core->SetTime(shown);
        const auto elbow = [&] { return rig.GetNode(part::LeftArm, 2)->WorldMatrix(shown).Translation(); };
        // The round before ended with angles, so the arm returns to quaternions before the
        // reference place is taken.
        rig.SetQuaternionActive(part::LeftArm);
        const Point3 before = elbow();
        rig.SetEulerActive(part::LeftArm, 0);
        EXPECT_LT(Length(elbow() - before), SEEN);
        // Starting from 0, this runs through all six orders and comes back to 0 by a real change.
        // Each is measured against the quaternion place, not the order before, so small drifts
        // can't add up unseen.
        for (const int order : {4, 1, 5, 2, 3, 0}) {
            rig.SetEulerOrder(part::LeftArm, order);
            EXPECT_LT(Length(elbow() - before), SEEN) << order;
        }
    }
}

TEST_F(RotationKeys, ChangeOnlyWhereTheyMay) {
    KavMaster& rig = MakeMovingRig();
    ExpectUndoable(rig, [&] { rig.SetEulerActive(part::LeftLeg, 4); });
    EXPECT_EQ(rig.GetEulerOrder(part::LeftToes), 4) << "toes follow their leg";
    const RigImage before(rig);
    // For ids that are no part the setters must refuse. The getters' results are not checked; they
    // only have to return.
    for (int part : {INT_MIN, -1, 22, 100, 399, 400, INT_MAX}) {
        EXPECT_FALSE(rig.SetEulerActive(part, 1));
        EXPECT_FALSE(rig.SetQuaternionActive(part));
        rig.GetEulerActive(part);
        rig.GetEulerOrder(part);
    }
    // Valid orders run from 0 to 5, so -2 and 6 are refused even for a part that can have angles.
    // The image compared next proves that no refused call left a trace.
    for (int order : {INT_MIN, -2, 6, INT_MAX}) EXPECT_FALSE(rig.SetEulerActive(part::Spine, order));
    ExpectSame(before, RigImage(rig));
    rig.CreateLayer(1, nullptr);
    EXPECT_FALSE(rig.SetEulerActive(part::Spine, 1)) << "a layer above the base is current";
}

TEST_F(RotationKeys, OfTheNextRigAreAsLastChosen) {
    KavMaster& rig = MakeRig();
    rig.SetEulerActive(part::Neck, 3);
    // The spine gets an order while it still has quaternions. The next rig must take over both
    // facts separately: order 2, yet angles not active.
    rig.SetEulerOrder(part::Spine, 2);
    KavMaster& next = MakeRig();
    EXPECT_TRUE(next.GetEulerActive(part::Head));
    EXPECT_EQ(next.GetEulerOrder(part::Head), 3);
    EXPECT_FALSE(next.GetEulerActive(part::Spine));
    EXPECT_EQ(next.GetEulerOrder(part::Spine), 2);
    // An order out of range in the stored settings, here 99, must come out as 0 in a new rig.
    partEulerSettings.parts[part::Spine] = {1, 99};
    EXPECT_EQ(MakeRig().GetEulerOrder(part::Spine), 0);
}

TEST_F(RotationKeys, AreSwitchedForTheSelectionOnTheirPage) {
    KavMaster& rig = MakeMovingRig();
    GetMotionPanel().panelMaster = &rig;
    HWND page = CreateDialogParam(resourceLibrary, rotation_keys_page::Dialog, core->MainWindow(),
                                  EulerRolloutProc, reinterpret_cast<LPARAM>(&rig));
    ASSERT_TRUE(page);
    const auto shows = [&](int control) { return IsDlgButtonChecked(page, control) == BST_CHECKED; };
    // The high word of the parameter is 0, which is BN_CLICKED, and SendMessage returns only after
    // the page has handled it.
    const auto press = [&](int control) { SendMessage(page, WM_COMMAND, control, 0); };
    HWND list = GetDlgItem(page, rotation_keys_page::OrderList);
    EXPECT_FALSE(IsWindowEnabled(GetDlgItem(page, rotation_keys_page::Angles))) << "nothing is selected";

    core->Select(rig.GetNode(part::Horizontal, 0));
    UpdateEulerRollout();
    EXPECT_TRUE(shows(rotation_keys_page::Quaternions));
    press(rotation_keys_page::Angles);
    EXPECT_TRUE(rig.GetEulerActive(part::Turn));
    EXPECT_TRUE(IsWindowEnabled(list));
    // CB_SETCURSEL sends the parent no notification, so the next line sends CBN_SELCHANGE by hand,
    // with the code in the high word and the control's id in the low one.
    SendMessage(list, CB_SETCURSEL, 4, 0);
    SendMessage(page, WM_COMMAND, rotation_keys_page::OrderList | CBN_SELCHANGE << 16, 0);
    EXPECT_EQ(rig.GetEulerOrder(part::Turn), 4);

    core->Select(rig.GetNode(part::Spine, 0));
    press(rotation_keys_page::Angles);
    // With false the spine stays selected beside the pelvis. One has angles and the other not, so
    // neither button may be checked.
    core->Select(rig.GetNode(part::Pelvis, 0), false);
    UpdateEulerRollout();
    EXPECT_FALSE(shows(rotation_keys_page::Quaternions) || shows(rotation_keys_page::Angles) ||
                 IsWindowEnabled(list))
        << "a mixed selection";
    press(rotation_keys_page::Quaternions);
    EXPECT_FALSE(rig.GetEulerActive(part::Spine));
    EXPECT_TRUE(theHold.Undo());
    EXPECT_TRUE(rig.GetEulerActive(part::Spine));
    DestroyWindow(page);
    // The panel must forget the window once it is destroyed, or later updates would go to a dead
    // handle.
    EXPECT_EQ(GetMotionPanel().pages[PageEuler].window, nullptr);
}

// Legs are solved anew where the body, the footsteps or the figure change. Curves and poses go by the angles.
TEST_F(RotationKeys, OfLegsHaveTheAnglesOfTheirRotationsAfterEveryEdit) {
    constexpr int FRAME = 160;
    struct Edit {
        const char* what;
        bool walks;
        // A plain function pointer, so the edits can't capture anything; they use only the static
        // PlaceAt and the constant FRAME.
        void (*apply)(KavMaster& rig);
    };
    const auto lower = [](KavMaster& rig) {
        INode* body = rig.GetNode(part::Horizontal, 0);
        // The target is the body's own place at frame 19, lowered by 10 units.
        rig.SetKavelPosition(PlaceAt(body, 19 * FRAME) - Point3(0, 0, 10), 19 * FRAME, body, 1);
    };
    const Edit edits[] = {
        {"body lowered", true, lower},
        {"height key deleted", true, [](KavMaster& rig) { rig.GetVerticalControl()->RemoveKeyAt(1); }},
        {"foot turned", true,
         [](KavMaster& rig) {
             INode* foot = rig.GetNode(part::LeftLeg, 2);
             rig.SetKavelRotation(Quat(0.0f, 0.3f, 0.0f, 0.95f), 10 * FRAME, foot, 1);
         }},
        {"fourth leg link", false,
         [](KavMaster& rig) {
             EnterFigureMode(rig);
             rig.SetNumLinks(part::LeftLeg, 4);
             ExitFigureMode(rig, true);
         }},
    };
    for (const Edit& edit : edits) {
        KavMaster& rig = edit.walks ? MakeWalkingRig() : MakeMovingRig();
        // Angles are switched on before the edit, so it is the edit itself that has to renew them.
        for (int leg : {part::LeftLeg, part::RightLeg}) rig.SetEulerActive(leg, 4);
        edit.apply(rig);
        for (const LimbRecord& leg : rig.records.record->legs) {
            for (const LimbKeyRecord& key : leg.keys.records) {
                const Rotation turn =
                    EulerToQuatAligned(key.upperRotation, key.upperEuler, leg.keys.eulerOrder);
                // The dot product of two unit quaternions is the cosine of half the angle between
                // them, so 0.99999 allows about half a degree. It would be near -1 for the same
                // rotation with opposite sign, hence the aligned conversion.
                EXPECT_GT(Dot(turn, key.upperRotation), 0.99999) << edit.what;
            }
        }
    }
}

}  // namespace
