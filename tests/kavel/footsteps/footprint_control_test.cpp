// The footsteps' node as the host sees it: keys and a row in the track view, shapes that can be picked in
// viewports.
#include "kavel/footsteps/footprint_control.h"

#include <cmath>
#include <functional>
#include <limits>

#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/footsteps/creation_settings.h"
#include "kavel/footsteps/resources.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "platform/host/base/tab.h"
#include "platform/host/edit/drag.h"
#include "platform/host/host_user.h"
#include "platform/host/panels/buttons.h"
#include "platform/host/track_view/track_view.h"
#include "platform/host/views/view_exp.h"
#include "platform/windows/drawing.h"
#include "platform/windows/user.h"
#include "platform/windows/window.h"
#include "tests/fixtures/gait_checks.h"
#include "tests/fixtures/rig_image.h"
#include "tests/fixtures/rig_test.h"

namespace kavel {
namespace {

// Ticks in a frame. The times of footsteps and keys are in ticks.
constexpr int FRAME = 160;

// The control is fetched from the rig, and members are initialised in the order in which they are
// declared, so the rig has to stay ahead of it. Track() refers to the rig's own record: what is
// changed through it is changed in the rig.
class FootstepsNode : public RigTest {
  protected:
    FootprintTrack& Track() { return rig.records.record->footsteps; }
    int StartOf(int i) { return Track().EntryOf(i).start; }
    int EndOf(int i) { return Track().EntryOf(i).End(); }

    KavMaster& rig = MakeWalkingRig(6);
    FootprintControl& control = static_cast<FootprintControl&>(*GetNodeControl(rig, part::Footprints, 0));
};

// The rig has footsteps 0 to 7. Index 8 lies behind the last one and gives time 0.
TEST_F(FootstepsNode, HasAKeyForEachFootstep) {
    EXPECT_EQ(control.NumKeys(), 8);
    EXPECT_EQ(control.GetKeyTime(3), StartOf(3));
    EXPECT_EQ(control.GetKeyTime(8), 0);
    EXPECT_EQ(control.KeyIndex(StartOf(4)), 4);
    // Only the exact start of a footstep is its key; one tick later there is none.
    EXPECT_EQ(control.KeyIndex(StartOf(4) + 1), -1);
    int found = 0;
    EXPECT_EQ(control.NextKeyTime(StartOf(3), KEY_TIME_AFTER, found), 1);
    EXPECT_EQ(found, StartOf(4));
    Tab<int> times;
    // Both ends of the interval belong to it, so footsteps 3, 4 and 5 are found.
    EXPECT_EQ(control.KeyTimes(times, Interval(StartOf(3), StartOf(5)), 0), 3);
    EXPECT_EQ(times.Count(), 3);

    EXPECT_TRUE(control.GetTimeRange(1).IsEmpty());
    control.SelectKey(2, true);
    // The two edges of a footstep are selected apart. Selecting 2 took both of its edges, and this
    // adds one of 4, which makes three. The selected range then goes from the start of 2 to the
    // end of 4.
    Track().endSelected.Set(4);
    EXPECT_EQ(control.NumSelectedKeys(), 3);
    EXPECT_EQ(control.GetTimeRange(1), Interval(StartOf(2), EndOf(4)));
    EXPECT_EQ(control.GetTimeRange(2), Interval(0, EndOf(7)));
    // In free form the node shows no keys and no range, although no footstep was deleted.
    rig.records.record->freeForm = 1;
    EXPECT_EQ(control.GetKeyTime(3), 0);
    EXPECT_TRUE(control.GetTimeRange(2).IsEmpty());
}

// Scripts read a footstep, change it and write it back.
TEST_F(FootstepsNode, GivesWholeFootsteps) {
    auto* keys = static_cast<IKeyControl*>(control.GetInterface(INTERFACE_KEYS));
    // ReadKey fills a whole FootstepKey through a pointer, so both sides must agree on its size.
    ASSERT_EQ(keys->KeySize(), int(sizeof(FootstepKey)));
    FootstepKey key;
    keys->ReadKey(4, &key);
    EXPECT_EQ(key.time, StartOf(4));
    EXPECT_EQ(key.duration, Track().EntryOf(4).duration);
    EXPECT_EQ(key.side, Track().sides[4]);
    EXPECT_EQ(key.edges, 0);
    EXPECT_EQ(key.active, 1);

    key.matrix.SetTranslation(key.matrix.Translation() + Point3(5, 3, 0));
    key.edges = FootstepKey::END_SELECTED;
    ExpectUndoable(rig, [&] { keys->WriteKey(4, &key); });
    // The track has other axes than the key: its z is the y of the matrix with the sign turned, so
    // 3 more in y is 3 less in z.
    EXPECT_NEAR(Track().positions[4].z, -key.matrix.Translation().y, 1e-4f);
    // The edges that are written replace the selection: with END_SELECTED alone the start is left
    // out.
    EXPECT_TRUE(Track().endSelected.Test(4) && !Track().startSelected.Test(4));

    // Keys follow a footstep that gets another time.
    for (int i = 7; i >= 5; --i) {
        // The last footstep goes first, so each one moves into time that is already free, and the
        // motion can be brought up to date after each.
        keys->ReadKey(i, &key);
        key.time += 3 * FRAME;
        keys->WriteKey(i, &key);
        control.UpdateFootsteps(core->GetTime());
    }
    ExpectSoundGait(*rig.records.record, LegReach::AsFarAsItGoes);

    // Here they overlap until the last one has its time, and the motion waits.
    const int last = StartOf(7);
    // Now the earliest goes first, so a footstep that has moved by 20 frames lies over those that
    // still have their old times.
    for (int i = 3; i < 8; ++i) {
        keys->ReadKey(i, &key);
        key.time += 20 * FRAME;
        keys->WriteKey(i, &key);
    }
    EXPECT_EQ(StartOf(7), last + 20 * FRAME);
    ExpectSoundGait(*rig.records.record, LegReach::AsFarAsItGoes);

    // Nonsense does nothing, or as little as possible.
    const RigImage before(rig);
    // Index -1 lies before the first footstep, and 8 behind the last.
    keys->ReadKey(-1, &key);
    keys->WriteKey(8, &key);
    key.time = 7;
    EXPECT_EQ(keys->AppendKey(&key), -1);
    // One value that is not a number must keep the whole key from being taken, or it would spread
    // from the track into the posture.
    key.matrix.m[0][0] = std::numeric_limits<float>::quiet_NaN();
    keys->WriteKey(4, &key);
    ExpectSame(before, RigImage(rig));
}

TEST_F(FootstepsNode, ScalesAndInsertsTime) {
    const int start = StartOf(4), end = EndOf(4), later = StartOf(6);
    // Two frames at each end of the footstep are left out and the rest is doubled. Of 15 frames
    // the inner 11 become 22, so the end and all later footsteps move by 11.
    control.ScaleTime(Interval(start + 2 * FRAME, end - 2 * FRAME), 2);  // inside one footstep
    EXPECT_EQ(StartOf(4), start);
    EXPECT_EQ(EndOf(4), end + (end - start) - 4 * FRAME);
    EXPECT_EQ(StartOf(6), later + (end - start) - 4 * FRAME);
    EXPECT_TRUE(control.unfinished.areTimesChanged);

    // Read only now, as the scaling has moved the later footsteps.
    const int before[] = {StartOf(2), StartOf(5)};
    // The time goes in at the very start of footstep 4: what lies before it stays, and what
    // follows moves.
    control.InsertTime(StartOf(4), 10 * FRAME);
    EXPECT_EQ(StartOf(2), before[0]);
    EXPECT_EQ(StartOf(5), before[1] + 10 * FRAME);
    const int standing[] = {StartOf(4), EndOf(4)};
    control.InsertTime(standing[0] + FRAME, 5 * FRAME);  // while that foot is down
    EXPECT_EQ(StartOf(4), standing[0]);
    EXPECT_EQ(EndOf(4), standing[1] + 5 * FRAME);
    // A negative length takes the same time out again, which is why footstep 5 is off by just the
    // first 10 frames in the end.
    control.InsertTime(standing[0] + FRAME, -5 * FRAME);
    EXPECT_EQ(control.RescaleTime(Interval(5, 5), Interval(0, 100)), 1);  // no length to scale from
    EXPECT_EQ(StartOf(5), before[1] + 10 * FRAME);
}

// Scripts give any number. What the rig can't follow is taken back when the edit ends.
TEST_F(FootstepsNode, SurvivesImpossibleTimes) {
    constexpr int EARLIEST = std::numeric_limits<int>::min(), LATEST = std::numeric_limits<int>::max();
    const float nothing = std::numeric_limits<float>::quiet_NaN();
    // Wraps a change as an edit by hand would be: inside a hold, with MouseCycleCompleted before
    // it is accepted. Whatever was asked for, the eight footsteps must still be there and the
    // lists of each side in order.
    const auto edit = [&](const std::function<void()>& change) {
        theHold.Begin();
        change();
        control.MouseCycleCompleted(0);
        theHold.Accept("edit");
        EXPECT_TRUE(Track().AreSideListsValid());
        EXPECT_EQ(Track().count, 8);
    };
    // At the largest int a start plus a duration would overflow unless the values are held back.
    for (const int time : {EARLIEST, -1, 0, LATEST}) {
        SCOPED_TRACE(time);
        // The interval begins at the smaller of both times, so it is not turned round when time
        // lies before footstep 2.
        for (const float factor : {0.0f, -1.0f, 1e30f, nothing})
            edit([&] { control.ScaleTime(Interval(std::min(time, StartOf(2)), time), factor); });
        edit([&] { control.InsertTime(StartOf(3), time); });
        edit([&] { control.RescaleTime(Interval(0, 1), Interval(0, time)); });

        // Footsteps get their values one after the other, and may overlap until the last is set.
        FootstepKey key;
        control.ReadKey(7, &key);
        const FootstepKey former = key;
        key.time = key.duration = time;
        control.WriteKey(7, &key);
        // Looked at before the edit ends: also for -1 or the largest int, the footstep must not
        // start before 0 and must have some length.
        EXPECT_TRUE(StartOf(7) >= 0 && EndOf(7) > StartOf(7));
        // The former values go back, so the next round begins with a footstep that is possible.
        key = former;
        control.WriteKey(7, &key);
    }
    Track().Select(6, true);
    Track().Select(7, true);
    // A float ends near 3.4e38, so 1e30 applied twice would already reach infinity if the places
    // were not limited.
    for (int i = 0; i < 3; ++i) edit([&] { rig.ScaleFootprints(1e30f); });
    EXPECT_TRUE(std::isfinite(Track().positions[7].x));
}

// A row of the track view, 12 pixels to a frame.
class FootstepsRow : public FootstepsNode {
  protected:
    // The control wants pixels to a tick, so the 12 are divided by the length of a frame.
    static constexpr float ZOOM = 12.0f / FRAME;
    static constexpr RECT ROW{0, 0, 800, 56};

    // Clicks with a square that reaches 3 pixels to each side and returns the first hit, or index
    // -1 if nothing lies there.
    TrackHit HitAt(int frame, int y) {
        const int x = frame * 12;
        const RECT click{x - 3, y - 3, x + 3, y + 3};
        TrackHitTab hits;
        control.HitTrack(hits, click, ROW, ZOOM, 0, TRACK_HIT_FIRST);
        return hits.Count() ? hits[0] : TrackHit{-1, -1};
    }
};

TEST_F(FootstepsRow, IsPickedByEdgesAndMiddle) {
    // The first two are heights in the row, one for the blocks of each foot. The others are kinds
    // of hit, and WHOLE is START and END together.
    constexpr int LEFT = 10, RIGHT = 40, START = 1, END = 2, WHOLE = 3;
    const int step = 2;
    // Blocks of side 0 lie at the height RIGHT, which the clicks below count on.
    ASSERT_EQ(Track().sides[step], 0);
    const int start = StartOf(step) / FRAME, end = EndOf(step) / FRAME;
    const auto expect = [&](int frame, int y, int footstep, int kind) {
        const TrackHit hit = HitAt(frame, y);
        EXPECT_EQ(hit.index, footstep) << "at frame " << frame;
        // A miss has no kind to compare.
        if (footstep >= 0) {
            EXPECT_EQ(hit.kind, kind) << "at frame " << frame;
        }
    };
    expect(start + 1, RIGHT, step, START);
    expect((start + end) / 2, RIGHT, step, WHOLE);
    expect(end - 1, RIGHT, step, END);
    expect(end + 2, RIGHT, -1, 0);
    // The same time, but at the height of the other foot.
    EXPECT_NE(HitAt(start + 1, LEFT).index, step);

    // A region takes the blocks that lie inside it.
    TrackHitTab hits;
    const RECT region{start * 12 - 2, 0, end * 12 + 2, 60};
    // Without TRACK_HIT_FIRST all the blocks in the region are given, so a count of 1 shows that
    // those which only reach into it are left out.
    control.HitTrack(hits, region, ROW, ZOOM, 0, 0);
    ASSERT_EQ(hits.Count(), 1);
    EXPECT_EQ(hits[0].index, step);

    // The hits select; undo brings the former selection back.
    ExpectUndoable(rig, [&] { control.SelectKeys(hits, SELECT_ON | SELECT_CLEAR_FIRST); });
    // One footstep, but both of its edges count.
    EXPECT_EQ(control.NumSelectedKeys(), 2);
}

TEST_F(FootstepsRow, ShowsABlockForEachFootstep) {
    const HWND window = core->MainWindow();
    const HDC screen = GetDC(window), dc = CreateCompatibleDC(screen);
    const HBITMAP bitmap = CreateCompatibleBitmap(screen, ROW.right, ROW.bottom);
    // A new memory DC holds a bitmap of a single pixel, so the right one has to be selected before
    // anything is painted.
    SelectObject(dc, bitmap);
    Track().activeSteps.Clear(3);
    control.PaintTrack(nullptr, dc, ROW, ROW, ZOOM, 0, 0);
    // Looks one frame to the right of the block's middle. From tick 1600 to 4000 that is 2800 * 12
    // / 160 + 12 = 222 pixels.
    const auto colourAt = [&](int step, int y) {
        return GetPixel(dc, (StartOf(step) + EndOf(step)) / 2 * 12 / FRAME + 12, y);
    };
    EXPECT_EQ(colourAt(2, 32), 0xC0DCC0u);
    // GetPixel puts blue in the highest of the three colour bytes, so this is pure blue and not
    // red. Footstep 3 was made inactive before painting.
    EXPECT_EQ(colourAt(3, 3), 0xFF0000u);
    EXPECT_EQ(GetPixel(dc, ROW.right - 5, 28), GetPixel(dc, 0, 28));
    // The DC goes first, since a bitmap can't be deleted while it is selected into one.
    DeleteDC(dc);
    DeleteObject(bitmap);
    ReleaseDC(window, screen);
}

TEST_F(FootstepsRow, IsSetUpInADialog) {
    ASSERT_TRUE(HostUser::OpenTrackParams(&control));
    const HWND dialog = control.paramsDialog;
    ASSERT_TRUE(dialog);
    User::Press(dialog, footstep_track_dialog::Duration);
    EXPECT_EQ(control.GetDispNumType(), 2);
    User::Press(dialog, footstep_track_dialog::TimeInAir);
    EXPECT_EQ(control.GetDispAirDur(), 1);
    // Takes both edges, so the button has to drop the start and keep the end.
    Track().Select(3, true);
    User::Press(dialog, footstep_track_dialog::EndEdges);
    EXPECT_TRUE(!Track().startSelected.Test(3) && Track().endSelected.Test(3));
    User::Press(dialog, footstep_track_dialog::EditFreeForm);
    EXPECT_EQ(control.GetFreeFormMode(), 1);

    // It goes with its row, whoever asks for that.
    core->ResetScene();
    // Waiting messages are handled before the dialog is looked for.
    ProcessMessages();
    EXPECT_EQ(User::Find(footstep_track_dialog::Dialog), nullptr);
}

// Behind a jump a gap is that of both feet, also once one of them left the ground later and was put back.
TEST_F(FootstepsNode, TurnsGapsIntoFreeFormPeriodsAndBack) {
    rig.SetFSGaitMode(Jumping);
    rig.AddMultipleFootprints(*GetMultFprintParams(Jumping));
    rig.NewFootprintKeys();
    // Jumps are laid in pairs: count - 4 is the first of the last pair but one, and two farther on
    // is the first of the last pair. Halfway between the end of one and the start of the other
    // both feet are in the air.
    const int step = Track().count - 4, middle = (EndOf(step) + StartOf(step + 2)) / 2;
    // In this mode a click turns a gap into a free-form period, and a click on such a period turns
    // it back. So the first call gives true, and a second one on the same gap false.
    const auto isFreeAfterClick = [&] {
        control.SetFreeFormMode(1);
        HostUser::ClickTrack(&control, middle, SELECT_ON);
        control.SetFreeFormMode(0);
        return Track().IsInFreeFormPeriod(middle);
    };
    EXPECT_TRUE(isFreeAfterClick());
    // The end of one foot is dragged a frame later and back again. Had that split the gap or lost
    // its period, the second click would turn free form on instead of off.
    for (const int shift : {FRAME, -FRAME}) {
        Track().ClearSelection();
        Track().endSelected.Set(step);
        HostUser::DragKeys(&control, {shift});
    }
    EXPECT_FALSE(isFreeAfterClick());
}

TEST_F(FootstepsNode, ShowsFeetThatCanBePicked) {
    ViewExp* view = core->ActiveView();
    view->SetView(ViewExp::TOP, ViewExp::StandardView(ViewExp::TOP));
    view->Frame(nullptr);
    INode* node = rig.GetNode(part::Footprints, 0);
    // Looks for footstep i where it is seen: the rig's frame takes its place to the world, the
    // view takes that to a pixel, and a square of 30 pixels around it is tested.
    const auto pick = [&](int i, unsigned flags) {
        Point2 pixel;
        // The point is given in world space, so no transform that was set before may be added to
        // it.
        view->Graphics()->SetTransform(Matrix3());
        view->Graphics()->ToPixel(Track().matrices[i].Translation() * rig.placement.rigFrame, pixel);
        IPoint2 corners[2] = {IPoint2(int(pixel.x) - 15, int(pixel.y) - 15),
                              IPoint2(int(pixel.x) + 15, int(pixel.y) + 15)};
        // Hits gather in the view, so those of the pick before would be returned again.
        view->ClearHits();
        control.HitTest(0, node, HitRegion::RECTANGLE, true, flags, corners, view);
        return view->Hits();
    };
    HitRecord* hits = pick(4, HIT_STOP_AT_FIRST);
    ASSERT_TRUE(hits);
    EXPECT_EQ(hits->info, 4);
    EXPECT_EQ(hits->next, nullptr);
    ExpectUndoable(rig, [&] { control.SelectHits(hits, true, false, false); });
    EXPECT_TRUE(pick(4, HIT_SELECTED_ONLY));
    // Another footstep may reach into the square, so only a hit on 4 is wrong. Its index is read
    // only if there is a hit at all.
    EXPECT_FALSE(pick(4, HIT_UNSELECTED_ONLY | HIT_STOP_AT_FIRST) && view->Hits()->info == 4);

    // A motion flow shows those of its clips: the rig's own stay as they are.
    rig.modes.motionFlowMode = 1;
    EXPECT_FALSE(pick(4, 0));
    // Kept by value for the comparison below: a move, the Delete key, a written key and a
    // conversion must all leave the footsteps alone.
    const Point3 place = Track().matrices[4].Translation();
    ToolDrag drag(Interface::TOOL_MOVE, &control);
    drag.Step({10, 0, 0});
    drag.Accept();
    control.Notify();  // the Delete key
    FootstepKey key;
    control.ReadKey(4, &key);
    key.matrix.SetTranslation(Point3());
    control.WriteKey(4, &key);
    rig.ConvertToFreeForm(0);
    EXPECT_EQ(Track().count, 8);
    EXPECT_EQ(Track().matrices[4].Translation(), place);
    // From here on the node has to show the rig's own footsteps again, as the box is measured
    // against them.
    rig.modes.motionFlowMode = 0;

    Box3 box;
    control.GetWorldBoundBox(0, node, view, box);
    EXPECT_LT(box.Min().x, Track().positions[0].x);
    EXPECT_GT(box.Max().x, Track().positions[7].x);
    rig.display.showFootsteps = 0;
    Box3 none;
    // The box is a new one, so it stays empty unless the call adds something to it.
    control.GetWorldBoundBox(0, node, view, none);
    EXPECT_TRUE(none.IsEmpty());
    core->ReleaseView(view);
}

}  // namespace
}  // namespace kavel
