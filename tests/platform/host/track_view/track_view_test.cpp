/*
 * Plays a user at the track view of a small scene: clicking and dragging keys, opening track
 * parameters, saving pictures of a row, and showing track sets in an embedded view. The fixture
 * gives the ball three position keys, and the tests compare key times in frames after each
 * gesture. Edits go through the undo history, which one test rolls back step by step.
 */
#include "platform/host/track_view/track_view.h"

#include <string>

#include "platform/host/controllers/control.h"
#include "platform/host/edit/animate.h"
#include "platform/host/track_view/track_sets.h"
#include "platform/windows/drawing.h"
#include "platform/windows/runtime.h"
#include "platform/windows/window.h"
#include "tests/fixtures/host_test.h"

class TrackRows : public SceneTest {
  protected:
    TrackRows() {
        // Animation must be on while the ball is moved, so that each of the three placements
        // leaves a key.
        AnimateScope on(true);
        for (int frame : {0, 10, 30}) {
            ball->SetWorldMatrix(frame * 160, TranslationMatrix(Point3(float(frame), 30, 0)));
        }
        track = ball->Controller()->PositionPart();
    }
    std::string KeyFrames() {
        std::string frames;
        for (int i = 0; i < track->NumKeys(); ++i) frames += std::to_string(track->GetKeyTime(i) / 160) + " ";
        return frames;
    }

    Control* track;
};

TEST_F(TrackRows, KeysAreClickedAndDraggedFromWhereTheyWereAtThePress) {
    EXPECT_EQ(HostUser::ClickTrack(track, 10 * 160, SELECT_ON | SELECT_CLEAR_FIRST), 1);
    EXPECT_EQ(track->NumSelectedKeys(), 1);
    // Offsets count from the press and not from the previous one: the key at 10 goes to 11 and
    // then to 10 + 5 = 15, not 16.
    HostUser::DragKeys(track, {160, 5 * 160});
    EXPECT_EQ(KeyFrames(), "0 15 30 ");
    // This drag is abandoned, so the key returns to 15 and no undo step is left behind.
    HostUser::DragKeys(track, {160 * 3}, false, false);
    EXPECT_EQ(KeyFrames(), "0 15 30 ");
    // Here the drag copies: the key at 15 stays and a new one appears at 20.
    HostUser::DragKeys(track, {160, 160 * 5}, true);
    EXPECT_EQ(KeyFrames(), "0 15 20 30 ");
    // Two steps suffice for the copy and the move, which shows that the abandoned drag recorded
    // nothing.
    theHold.Undo();
    theHold.Undo();
    EXPECT_EQ(KeyFrames(), "0 10 30 ");
    // No key lies at frame 5, so nothing is hit, but the selection is cleared all the same.
    EXPECT_EQ(HostUser::ClickTrack(track, 5 * 160, SELECT_ON | SELECT_CLEAR_FIRST), 0);
    EXPECT_EQ(track->NumSelectedKeys(), 0);
}

TEST_F(TrackRows, ParametersOpenOnlyWhereTheTrackHasSome) {
    struct Edited : Control {
        int TrackParamsKind() override { return 2; }
        void EditTrackParams(int t, ParamDimension*, const char*, HWND parent, IObjParam* ip,
                             unsigned) override {
            // Stays false unless the call passes the current time and the main window as parent.
            opened = t == ip->GetTime() && parent == ip->MainWindow();
        }
        bool opened = false;
    } edited;
    EXPECT_FALSE(HostUser::OpenTrackParams(track));
    EXPECT_TRUE(HostUser::OpenTrackParams(&edited));
    EXPECT_TRUE(edited.opened);
}

TEST_F(TrackRows, PicturesShowTheRowAndFailWhereThereIsNoCurve) {
    std::string path = TemporaryFolder() + "/row.png";
    EXPECT_TRUE(HostUser::SaveTrackPicture(track, Interval(0, 30 * 160), false, path));
    std::FILE* file = OpenFile(path.c_str(), "rb");
    ASSERT_TRUE(file);
    std::fclose(file);
    RemoveFile(path.c_str());
    struct Plain : Control {
    } plain;
    EXPECT_FALSE(HostUser::SaveTrackPicture(&plain, Interval(0, 100), true, path));
}

TEST_F(TrackRows, TrackSetsAndEmbeddedViewsForgetDeletedTracks) {
    auto* sets = static_cast<TrackSetList*>(GetCOREInterface(TRACK_SET_LIST_INTERFACE));
    auto* manager = static_cast<TrackSetManager*>(GetCOREInterface(TRACK_SET_MANAGER_INTERFACE));
    auto* views = static_cast<TrackViews*>(GetCOREInterface(TRACK_VIEWS_INTERFACE));
    ASSERT_TRUE(sets && manager && views);
    TrackSet* set = manager->Create({track, shoulder}, {"Ball", "Shoulder"}, "Mine");
    EXPECT_EQ(sets->Count(), 1);
    EXPECT_STREQ(sets->SetName(0), "Mine");

    TrackView* view = core->CreateTrackView(core->MainWindow(), core->TrackViewRoot());
    EXPECT_EQ(views->Current(), view);
    view->ShowTrack(set);
    EXPECT_EQ(view->ShownSet(), "Mine");
    view->SelectTrack(shoulder, true);
    // Selecting the same track twice must not list it twice.
    view->SelectTrack(shoulder, false);
    EXPECT_EQ(view->SelectedCount(), 1);
    // The view has to drop a deleted track from its selection by itself, or it would keep a
    // pointer to it.
    shoulder->Delete(0, false);
    EXPECT_EQ(view->SelectedCount(), 0);
    core->ReleaseTrackView(view);
    EXPECT_EQ(views->Current(), nullptr);
    manager->Delete("Mine");
    EXPECT_EQ(sets->Count(), 0);
}
