// Everything that the workbench does, by the hand of its user: with two rigs, in a window and in the viewport.
#include "kavel/workbench/workbench_window.h"

#include <algorithm>
#include <cstdlib>

#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/workbench/curve_display.h"
#include "kavel/workbench/key_writers.h"
#include "kavel/workbench/sample_arrays.h"
#include "kavel/workbench/shown_tracks.h"
#include "kavel/workbench/workbench_rigs.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/track_view/track_sets.h"
#include "platform/host/views/view_exp.h"
#include "platform/host/views/view_window.h"
#include "platform/windows/controls.h"
#include "platform/windows/window.h"
#include "tests/fixtures/rig_test.h"

namespace kavel {
namespace {

constexpr int kHand = 3, kTabs = 1584;

// Does nothing unless the environment variable PICTURES names a folder, so an ordinary run writes
// no images.
void Picture(const char* name) {
    if (const char* folder = std::getenv("PICTURES"))
        User::SavePicture(workbenchWindow.window, std::string(folder) + "/" + name + ".png");
}

class Workbench : public RigTest {
  protected:
    Workbench() { curveDisplay = {}; }
    ~Workbench() override { curveDisplay = {}; }

    // The window is opened only once, so what was chosen on one page is still there when a test
    // moves to the next. The page value serves both as the row of the tab control and as the index
    // into pages.
    HWND OpenPage(WorkbenchPage page) {
        if (!IsWorkbenchOpen()) OpenWorkbenchWindow();
        User::Select(workbenchWindow.window, kTabs, {page});
        return workbenchWindow.pages[page];
    }
    // Row i of the list control stands for nodes[i] of the known rigs, so positions in that list
    // can be used as rows. The rigs must exist before this is called.
    void ChooseNodes(const std::vector<INode*>& nodes) {
        std::vector<int> rows;
        const std::vector<RigTreeNode>& listed = GetWorkbenchRigs().nodes;
        for (int i = 0; i < int(listed.size()); ++i) {
            if (std::find(nodes.begin(), nodes.end(), listed[i].node) != nodes.end()) rows.push_back(i);
        }
        ASSERT_TRUE(User::Select(OpenPage(PAGE_TRACKS), 1594, rows));
    }
    std::vector<std::string> Lines(HWND page, int list) {
        std::vector<std::string> lines;
        const HWND window = GetDlgItem(page, list);
        for (int i = 0; i < int(SendMessage(window, LB_GETCOUNT, 0, 0)); ++i) {
            char text[200];
            SendMessage(window, LB_GETTEXT, WPARAM(i), reinterpret_cast<LPARAM>(text));
            lines.emplace_back(text);
        }
        return lines;
    }
    KavSlaveControl& HandOf(KavMaster& rig) {
        return static_cast<KavSlaveControl&>(*rig.GetPartController(part::RightArm, kHand));
    }
    // Samples the track over frames 0 to 30 and uses the sample number as the frame number, so
    // atFrame has to lie in that range.
    Quat Rotation(KavSlaveControl& track, int atFrame) {
        QuatTime samples;
        Interval all(0, 30 * frame);
        samples.SampleRange(track, nullptr, all, 0, 1);
        return samples.samples[atFrame];
    }
    // The vector part of a unit quaternion is as long as the sine of half the angle, so for small
    // turns the result is nearly the angle in radians. A turn of 0.5 gives 2 * sin(0.25), about
    // 0.495. The sign of the quaternion does not matter.
    float Apart(const Quat& a, const Quat& b) {
        const Quat turn = Inverse(a) * b;
        return 2 * Length(Point3(turn.x, turn.y, turn.z));
    }

    const int frame = GetTicksPerFrame();
};

TEST_F(Workbench, FindsSpikesInTwoRigsAndMendsThemInOneStep) {
    KavMaster *rigs[] = {&MakeMovingRig(), &MakeMovingRig({.spineLinks = 2})};
    const int spikes[] = {12, 20};
    ChooseNodes({rigs[0]->GetNode(part::RightArm, kHand), rigs[1]->GetNode(part::RightArm, kHand)});
    Picture("tracks");

    HWND page = OpenPage(PAGE_FILTER);
    EXPECT_TRUE(User::Press(page, 1388)) << "all tracks";
    EXPECT_TRUE(User::Select(page, 1573, {8}));
    EXPECT_TRUE(User::Press(User::Find(590), 1597)) << "a key in every frame";
    Picture("filter");
    EXPECT_TRUE(User::Press(page, 1574));
    Quat clean[2], spoilt[2];
    for (int i = 0; i < 2; ++i) {
        // One key for each frame from 0 to 30, both ends included, makes 31.
        EXPECT_EQ(HandOf(*rigs[i]).NumKeys(), 31);
        // The rotation is read before the key is overwritten, as it is the measure for the mending
        // later. Since each frame already has its own key, the new one spoils a single frame and
        // leaves its neighbours as they were.
        clean[i] = Rotation(HandOf(*rigs[i]), spikes[i]);
        spoilt[i] = clean[i] * QFromAngAxis(0.5f, Point3(0, 0, 1));
        SetRotationKeyAtTime(spikes[i] * frame, spoilt[i], HandOf(*rigs[i]));
    }

    page = OpenPage(PAGE_ANALYSE);
    User::Press(page, 1388);
    User::Select(page, 1557, {1});
    EXPECT_TRUE(User::Press(page, 1564));
    Picture("analyse");
    const std::vector<std::string> found = Lines(page, 1599);
    ASSERT_EQ(found.size(), 2u);
    // Each line names a track and the number of spikes found in it, here one per rig.
    EXPECT_EQ(found[0], std::string(rigs[0]->GetNode(part::RightArm, kHand)->Name()) + " = 1");

    page = OpenPage(PAGE_FIX);
    User::Select(page, 1559, {5});
    const std::vector<std::string> marks = Lines(page, 1558);
    ASSERT_EQ(marks.size(), 2u);
    // A mark begins with its frame number. The spike of the first rig at frame 12 comes first, so
    // the one at frame 20 is the second line.
    EXPECT_EQ(marks[1].substr(0, 3), "20 ");
    EXPECT_TRUE(User::Select(page, 1558, {0, 1}));
    // A double click on a mark moves the scene time to its frame.
    EXPECT_TRUE(User::DoubleClick(page, 1558, 1));
    EXPECT_EQ(core->GetTime(), 20 * frame);
    Picture("fix");
    EXPECT_TRUE(User::Press(page, 1576));
    EXPECT_TRUE(Lines(page, 1558).empty());
    Picture("fixed");
    // The spikes were about 0.495 away from the clean rotation, so 0.01 leaves no room for one
    // that was only softened.
    for (int i = 0; i < 2; ++i) EXPECT_LT(Apart(Rotation(HandOf(*rigs[i]), spikes[i]), clean[i]), 0.01f);
    // A single undo has to bring back the spikes of both rigs, and the list must then show the
    // same marks again without a new search.
    theHold.Undo();
    for (int i = 0; i < 2; ++i) EXPECT_LT(Apart(Rotation(HandOf(*rigs[i]), spikes[i]), spoilt[i]), 0.001f);
    EXPECT_EQ(Lines(page, 1558), marks);
}

}  // namespace
}  // namespace kavel
