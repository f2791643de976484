// What the user's mouse does to mixes in the mixer's window. Each gesture is one undo step, and none when the
// other button is pressed meanwhile.
#include <fstream>
#include <functional>
#include <iterator>

#include "kavel/engine/keys/part_ids.h"
#include "kavel/mixer/commands/mixer_commands.h"
#include "kavel/mixer/commands/structure_commands.h"
#include "kavel/mixer/mixer.h"
#include "kavel/mixer/resources.h"
#include "kavel/mixer/window/displayed_rigs.h"
#include "kavel/mixer/window/mixer_layout.h"
#include "kavel/mixer/window/mixer_main.h"
#include "kavel/mixer/window/mixer_selection.h"
#include "kavel/mixer/window/mixer_window.h"
#include "kavel/mixer/window/picking.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/modes/mode_switches.h"
#include "platform/host/edit/hold.h"
#include "platform/host/host_user.h"
#include "platform/windows/controls.h"
#include "platform/windows/user.h"
#include "platform/windows/window.h"
#include "tests/fixtures/rig_test.h"

namespace {

using namespace kavel;

// A frame is two pixels wide at this zoom, so a drag of 20 pixels is 1600 ticks or 10 frames. The
// expected values below are worked out this way.
constexpr int kFrame = 160, kPixel = 80;  // ticks

// Puts two rigs into the mixer's window. The first has a transition track in trackgroup 0 and a
// layer track in trackgroup 1, with two clips on each; the second has only its empty track. Tests
// send mouse messages to the track pane and compare the mixes before and after.
class MixerGestures : public RigTest {
  protected:
    void SetUp() override {
        RigTest::SetUp();
        OpenWindow(editor, GetCOREInterface()->MainWindow(), nullptr);
        motion = testing::TempDir() + testing::UnitTest::GetInstance()->current_test_info()->name() +
                 "gesture_walk.kav";
        ASSERT_TRUE(MakeWalkingRig(4).SaveKavFile(motion.c_str(), false, false, nullptr, nullptr));
        for (Mixer** mixer : {&first, &second}) {
            KavMaster& rig = MakeRig();
            ShowKavelInMixer(editor, rig);
            *mixer = rig.sources.mixer.get();
        }
        // The new trackgroup goes in front of the rig's own, which moves to index 1. Layer() and
        // Transitions() depend on this order.
        first->InsertTrackgroup(0);
        // The type is set while the track is still empty, so that the clips are laid out as a
        // transition track's from the start.
        first->trackgroups[0]->tracks[0]->SetTrackType(kTransitionTrack);
        for (int i = 0; i < 2; ++i)
            for (const auto& group : first->trackgroups)
                ASSERT_TRUE(group->tracks[0]->AppendClip(motion.c_str(), 1, 4 * kFrame));
        UpdateLayout(editor, true);
        // Scroll and zoom are fixed after the layout, so that distances in pixels turn into whole
        // ticks whatever the window's size.
        editor.view.scrollOriginX = -40;
        editor.view.pixelsPerTick = 1.0f / kPixel;
        // Ten frames before 0, the time line is away from the places where the tests press the
        // mouse.
        GetCOREInterface()->SetTime(-10 * kFrame);
        ProcessMessages();
    }

    // These look the tracks and clips up at each call and keep no pointer, so they also work after
    // an undo or a drop has changed the rows.
    MXtrack& Layer() { return *first->trackgroups[1]->tracks[0]; }
    MXtrack& Transitions() { return *first->trackgroups[0]->tracks[0]; }
    MXtrack& Other() { return *second->trackgroups[0]->tracks[0]; }
    // The index goes by the order in the row, so after a move the same number can mean another
    // clip. A missing one throws instead of reading past the row.
    MXclip& Clip(int i) { return *Layer().rowA.at(i); }

    static int Middle(const RECT& area) { return (area.top + area.bottom) / 2; }
    POINT At(int time, const RECT& row) { return {TimeToScreenX(time), Middle(row)}; }
    POINT OnClip(int i) { return At((Clip(i).globstart + Clip(i).globend) / 2, Layer().rowA.rect); }

    void Mouse(int message, POINT at) { User::Mouse(editor.windows.trackPane, message, at.x, at.y); }
    // The pane sees the mouse arrive before the press, and then two moves, as from a real drag. To
    // cancel, the right button goes down and up while the left is still held, so the last release
    // has to be ignored. With from equal to to, it is a click.
    void Drag(POINT from, POINT to, bool cancelled = false) {
        Mouse(WM_MOUSEMOVE, from);
        Mouse(WM_LBUTTONDOWN, from);
        Mouse(WM_MOUSEMOVE, {(from.x + to.x) / 2, (from.y + to.y) / 2});
        Mouse(WM_MOUSEMOVE, to);
        if (cancelled) {
            Mouse(WM_RBUTTONDOWN, to);
            Mouse(WM_RBUTTONUP, to);
        }
        Mouse(WM_LBUTTONUP, to);
    }

    // All of both mixes, as files have them.
    std::string State() {
        std::string state;
        for (Mixer* mixer : {first, second}) {
            // Both mixers use the same file in turn, so each has to be read before the next one is
            // saved.
            const std::string path = testing::TempDir() +
                                     testing::UnitTest::GetInstance()->current_test_info()->name() +
                                     "gesture.mix";
            EXPECT_TRUE(mixer->SaveMixFile(path.c_str()));
            std::ifstream file(path);
            state.append(std::istreambuf_iterator<char>(file), {});
        }
        return state;
    }

    MixerMain& editor = GetMixerMain();
    Mixer *first = nullptr, *second = nullptr;
    std::string motion;
};

TEST_F(MixerGestures, EachIsOneStepThatCanBeCancelled) {
    // The places are functions because they are asked for only after prepare has run and the
    // layout is new. The key is held for both drags, and isDone is asked before the undo.
    struct Gesture {
        const char* name;
        std::function<void()> prepare;
        std::function<POINT()> from;
        std::function<POINT(POINT)> to;
        int key;
        std::function<bool()> isDone;
    };
    // The inner function copies x and y, since it is called long after by has returned.
    const auto by = [](int x, int y) { return [=](POINT from) { return POINT{from.x + x, from.y + y}; }; };
    const auto nothing = [] {};
    // Taken once for the whole table. They stay right because each round ends in the original
    // state.
    const int start = Clip(0).globstart, end = Clip(1).globend, length = end - Clip(1).globstart;
    // Four pixels inside the end, where a press takes hold of the clip's edge and not of the clip.
    const auto onEnd = [&] { return POINT{TimeToScreenX(Clip(1).globend) - 4, Middle(Layer().rowA.rect)}; };
    // The row's layout depends on the weight mode, so it is renewed before onWeight asks where the
    // curve lies.
    const auto showWeights = [&] {
        Layer().weightMode = 1;
        UpdateLayout(editor, true);
    };
    // A weight of 1 is where the untouched curve runs, so a press here meets the curve or one of
    // its keys.
    const auto onWeight = [&](int time) {
        return POINT{TimeToScreenX(time), WeightToRow(1, PlaceOfWeights(Layer(), &Clip(0)))};
    };
    const int warped = Clip(0).globstart + 20 * kFrame;
    const Gesture gestures[] = {
        {"move", nothing, [&] { return OnClip(1); }, by(20, 0), 0,
         [&] { return Clip(1).globend == end + 20 * kPixel && Clip(0).globstart == start; }},
        {"copy", nothing, [&] { return OnClip(1); }, by(length / kPixel + 20, 0), VK_SHIFT,
         [&] {
             // The drag is as long as the clip plus 20 pixels, so the copy begins 1600 ticks
             // behind the end of the original, which stays in place.
             return Layer().rowA.size() == 3 && Clip(1).globend == end &&
                    Clip(2).globstart == end + 20 * kPixel;
         }},
        {"slide", [&] { SelectTool(editor, mixer_window::SlideClips); }, [&] { return OnClip(0); }, by(20, 0),
         0, [&] { return Clip(0).globstart == start + 20 * kPixel && Clip(1).globend == end + 20 * kPixel; }},
        {"to another track", [&] { Transitions().ClearClips(); }, [&] { return OnClip(0); },
         [&](POINT from) {
             // The transition track was emptied first, so that the clip finds room at the same
             // time.
             return POINT{from.x, Middle(Transitions().rowA.rect)};
         },
         0, [&] { return Layer().rowA.size() == 1 && Transitions().rowA.size() == 1; }},
        {"to another rig", nothing, [&] { return OnClip(0); },
         [&](POINT from) {
             return POINT{from.x, Middle(Other().rowA.rect)};
         },
         0,
         [&] {
             // The clip also has to belong to the other mixer now, not just lie in its row.
             return Layer().rowA.size() == 1 && Other().rowA.size() == 1 && Other().rowA[0]->mixer == second;
         }},
        {"scale", nothing, onEnd, by(20, 0), 0,
         [&] { return Clip(1).globend == end + 20 * kPixel && Clip(1).trimend == Clip(1).orgend; }},
        {"trim", [&] { HandleCommand(editor, mixer_window::TrimClips); }, onEnd, by(-20, 0), 0,
         [&] {
             // The end of the motion used moves by as many ticks as the clip's end, so the clip is
             // cut. In "scale" above it stays at orgend, so the clip is stretched.
             return Clip(1).globend == end - 20 * kPixel && Clip(1).trimend == Clip(1).orgend - 20 * kPixel;
         }},
        {"add a weight key", showWeights, [&] { return onWeight(start + 20 * kFrame); }, by(0, 10), 0,
         [&] { return Clip(0).weightCurve.keys.size() == 3 && Clip(0).weightCurve.keys[1].weight < 0.7f; }},
        {"weight key", showWeights, [&] { return onWeight(start); }, by(10, 10), 0,
         [&] {
             // Ten pixels to the right are five frames, and ten down take the weight below 0.7.
             return Clip(0).weightCurve.keys[0].time == 5 * kFrame &&
                    Clip(0).weightCurve.keys[0].weight < 0.7f;
         }},
        {"copy a weight key", showWeights, [&] { return onWeight(start); }, by(20, 10), VK_SHIFT,
         [&] { return Clip(0).weightCurve.keys.size() == 3 && Clip(0).weightCurve.keys[0].weight == 1; }},
        {"warp",
         [&] {
             // Warps can be dragged only with their tool on. Initialize sets the two ends, and
             // InsertAt puts a third point between them, at index 1.
             editor.tools.editTimeWarps = 1;
             Clip(0).timeWarps.Initialize(Clip(0).globend - start);
             Clip(0).timeWarpActive = 1;
             Clip(0).timeWarps.InsertAt(warped - start);
         },
         [&] {
             return POINT{TimeToScreenX(warped), Layer().rowA.rect.top + 3};
         },
         by(10, 0), 0,
         [&] {
             // The drag changes when the pose is played, by 5 frames, but not which pose it is.
             return Clip(0).timeWarps.points[1].warp == warped - start + 5 * kFrame &&
                    Clip(0).timeWarps.points[1].org == warped - start;
         }},
        {"transition", nothing,
         [&] { return At(Transitions().rowA[0]->GlobalInpoint(), Transitions().rowRect); }, by(-10, 0), 0,
         [&, point = Transitions().rowA[0]->transInpt] {
             // The in-point was copied when the table was made, before the first gesture ran. Ten
             // pixels to the left are minus 5 frames, so the sum should be near 0; less than a
             // frame is left for rounding.
             return std::abs(Transitions().rowA[0]->transInpt - point + 5 * kFrame) < kFrame;
         }},
        {"select a transition", nothing,
         [&] {
             const ClipTransition shown = Transitions().GetTransitions()[0];
             // The middle of the transition, between its first and last frame. The drag goes only
             // two pixels down and leaves the time alone, so it selects and moves nothing.
             return At((shown.from->GlobalInpoint() + shown.to->GlobalOutpoint()) / 2, Transitions().rowRect);
         },
         by(0, 2), 0, [&] { return Transitions().rowA[0]->transitionSelected != 0; }},
        {"range", nothing, [&] { return At(start + 30 * kFrame, first->rangeBarRect); }, by(20, 0), 0,
         [&, before = Transitions().rowA[0]->globstart] {
             // The mixer's own bar moves the clips of both trackgroups by the same 1600 ticks.
             return Clip(1).globend == end + 20 * kPixel &&
                    Transitions().rowA[0]->globstart == before + 20 * kPixel;
         }},
        {"end of the range", nothing,
         [&] {
             return POINT{first->trackgroups[1]->rangeBarRect.right - 1,
                          Middle(first->trackgroups[1]->rangeBarRect)};
         },
         by(40, 0), 0,
         [&] {
             // Pulling the end by 40 pixels takes the last clip's end along by 3200 ticks, to
             // within a frame, while the start of the range holds.
             return std::abs(Clip(1).globend - end - 40 * kPixel) <= kFrame && Clip(0).globstart == start;
         }},
        {"height", nothing,
         [&] {
             // Pulling the lower edge of the trackgroup down by 61 pixels makes room for two more
             // tracks.
             return POINT{700, first->trackgroups[1]->heights.separatorY - 1};
         },
         by(0, 61), 0, [&] { return first->trackgroups[1]->tracks.size() == 3; }},
    };
    const std::string original = State();
    for (const Gesture& gesture : gestures) {
        SCOPED_TRACE(gesture.name);
        const unsigned formerSteps = theHold.StepsMade();
        // Preparing is put into a step of its own, with both mixes recorded first, so that it can
        // be taken back at the end of the round.
        theHold.Begin();
        first->PutUndo();
        second->PutUndo();
        gesture.prepare();
        theHold.Accept("Prepare");
        // Preparing may have moved rows, and from() and to() read their places from the layout.
        UpdateLayout(editor, true);
        InvalidateTrackPane(editor);
        ProcessMessages();
        const std::string before = State();
        const unsigned steps = theHold.StepsMade();
        if (gesture.key) User::Key(gesture.key, true);
        const POINT from = gesture.from(), to = gesture.to(from);
        // The cancelled drag comes first. The same drag then has to work from the start, so
        // nothing of the cancelled one may linger.
        Drag(from, to, true);
        EXPECT_EQ(State(), before);
        EXPECT_EQ(theHold.StepsMade(), steps);
        Drag(from, to);
        if (gesture.key) User::Key(gesture.key, false);
        EXPECT_TRUE(gesture.isDone());
        EXPECT_EQ(theHold.StepsMade(), steps + 1);
        EXPECT_FALSE(theHold.Holding());
        const std::string after = State();
        theHold.Undo();
        EXPECT_EQ(State(), before);
        theHold.Redo();
        EXPECT_EQ(State(), after);
        theHold.Undo();
        // Only undone if preparing did make a step; otherwise this would take back the step before
        // it, from the set-up.
        if (steps > formerSteps) theHold.Undo();
        EXPECT_EQ(State(), original);
        // The tools and the weight mode are put back by hand, so that the next gesture starts from
        // the plain window.
        editor.tools = {};
        Layer().weightMode = 0;
    }
}

TEST_F(MixerGestures, AreRefusedOnlyForWhatTheyLayOverAnother) {
    // The pointer follows the clip itself, while Clip(0) means the other one as soon as this one
    // has moved behind it.
    MXclip* const moved = &Clip(0);
    moved->MoveClip(Clip(1).globend + 20 * kFrame);
    EXPECT_EQ(&Clip(1), moved) << "rows are in order";
    Clip(0).ScaleClip(2);  // a script lays it over the other one
    ASSERT_GT(Clip(0).globend, Clip(1).globstart);
    MXclip& other = *Transitions().rowA[0];
    UpdateLayout(editor, true);
    const int start = other.globstart;
    // The drag is on the other track and lays nothing over anything, so the overlap that was there
    // before must not stop it. Forty pixels are 3200 ticks.
    const POINT from = At(start + 30 * kFrame, Transitions().rowA.rect);
    Drag(from, {from.x + 40, from.y});
    EXPECT_EQ(other.globstart, start + 40 * kPixel);
}

TEST_F(MixerGestures, ThatScaleAClipLeaveItsFadeAndItsNeighbour) {
    MXclip &clip = Clip(0), &next = Clip(1);
    // Half a frame puts the clip off the whole frames, where rounding could part the last weight
    // key from the clip's end.
    clip.SetGlobalStart(clip.globstart + kFrame / 2);
    EXPECT_EQ(clip.weightCurve.keys.back().time, clip.globend - clip.globstart)
        << "else it goes when the clip is cut";
    // The snapshot has to be taken before the edge is dragged, as at the start of a gesture.
    next.TakeSnapshot();
    const int nearest = clip.globend - 3 * kFrame;  // of a clip in the other row
    // Both the wanted start and the nearest edge lie 480 ticks inside the neighbour. The neighbour
    // wins, and the clip starts where that one ends.
    next.DragScaleEdge(nearest - next.globstart, true, &clip, nullptr, &nearest);
    EXPECT_EQ(next.globstart, clip.globend);
}

TEST_F(MixerGestures, AMenuThatClosesLeavesNoMark) {
    for (Mixer* mixer : {first, second}) {
        if (mixer == second) {
            // The second mix is empty, and needs a clip before it can have a mixdown.
            ASSERT_TRUE(Other().AppendClip(Clip(0).source->file.FileName(), 1, 0));
        }
        ASSERT_TRUE(mixer->Mixdown(1, 0, 6, 0, 2.9f));
    }
    UpdateLayout(editor, true);
    const POINT bar = {TimeToScreenX(first->mixdownRange.Start() + 20 * kFrame),
                       first->heights.mixdownRowTop + 4};
    Mouse(WM_RBUTTONDOWN, bar);  // and nothing is chosen
    Mouse(WM_RBUTTONUP, bar);
    // The first mixer's bar was clicked, but only the second is selected. If the closed menu had
    // left its mark, the command would hit the first, even with the mouse back over its bar.
    first->selected = 0;
    second->selected = 1;
    Mouse(WM_MOUSEMOVE, bar);
    EXPECT_TRUE(HandleCommand(editor, mixer_menu::DeleteMixdown));
    EXPECT_TRUE(first->HasMixdown());
    EXPECT_FALSE(second->HasMixdown());
}

TEST_F(MixerGestures, EndWhenAScriptTakesAwayWhatTheyDrag) {
    const std::string before = State();
    const POINT at = OnClip(0), to = {at.x + 20, at.y};
    // Sent one by one and not with Drag, as the script has to come in while the button is down.
    Mouse(WM_LBUTTONDOWN, at);
    Mouse(WM_MOUSEMOVE, to);
    editor.Notify();  // the Delete key has to wait
    EXPECT_EQ(Layer().rowA.size(), 2u);
    // This removes the clips that the gesture holds on to, so the next move must not touch them.
    Layer().ClearClips();
    Mouse(WM_MOUSEMOVE, at);
    Mouse(WM_LBUTTONUP, at);
    EXPECT_FALSE(theHold.Holding());
    EXPECT_EQ(GetCapture(), nullptr);
    // The clips that the script cleared are back too, since the step that was open around them is
    // cancelled.
    EXPECT_EQ(State(), before);
}

TEST_F(MixerGestures, SelectByClickAndBand) {
    const auto selected = [&] { return std::vector<int>{Clip(0).selected, Clip(1).selected}; };
    const auto click = [&](POINT at) { Drag(at, at); };
    click(OnClip(0));
    EXPECT_EQ(selected(), (std::vector<int>{1, 0}));
    User::Key(VK_CONTROL, true);
    click(OnClip(1));
    User::Key(VK_CONTROL, false);
    EXPECT_EQ(selected(), (std::vector<int>{1, 1}));
    // Without Ctrl, a click on one of several selected clips leaves just that one.
    click(OnClip(1));
    EXPECT_EQ(selected(), (std::vector<int>{0, 1}));

    const unsigned steps = theHold.StepsMade();
    click(At(Clip(0).globstart + 30 * kFrame, first->rangeBarRect));
    EXPECT_EQ(theHold.StepsMade(), steps) << "nothing was selected or moved";

    // A band from above the row to below its first clip.
    const RECT row = Layer().rowA.rect;
    const int between = TimeToScreenX((Clip(0).globend + Clip(1).globstart) / 2);
    // It starts in the gap between the clips, where there is nothing to drag, and ends 20 pixels
    // inside the first. The band replaces the earlier selection.
    Drag({between, Middle(row)}, {TimeToScreenX(Clip(0).globstart) + 20, Middle(row) + 4});
    EXPECT_EQ(selected(), (std::vector<int>{1, 0}));
    theHold.Undo();
    EXPECT_EQ(selected(), (std::vector<int>{0, 1}));
    EXPECT_FALSE(theHold.Holding());
}

TEST_F(MixerGestures, DeleteTakesAwayOnlyWhatWasChosenLast) {
    Drag(OnClip(0), OnClip(0));
    Layer().weightMode = 1;
    UpdateLayout(editor, true);
    const POINT onCurve = {TimeToScreenX(Clip(0).globstart + 20 * kFrame),
                           WeightToRow(1, PlaceOfWeights(Layer(), &Clip(0)))};
    // The press sets a key on the curve and the drag lowers it, so the key is what was chosen
    // last, though the clip is still selected.
    Drag(onCurve, {onCurve.x, onCurve.y + 10});
    ASSERT_EQ(Clip(0).weightCurve.keys.size(), 3u);
    DeleteSelection(editor);
    ASSERT_EQ(Layer().rowA.size(), 2u) << "the clip went with the new key";
    EXPECT_EQ(Clip(0).weightCurve.keys.size(), 2u);
}

TEST_F(MixerGestures, CommandsOnTheSelectionAreOneStepEach) {
    struct Command {
        int id;
        std::function<bool()> isDone;
    };
    // Returns a reference to the vector as it is now, as some commands replace or remove the
    // trackgroup's content.
    const auto tracks = [&]() -> auto& {
        return first->trackgroups[1]->tracks;
    };
    // Each command starts from the same mix of two trackgroups, with one selected at each level.
    // DeleteTracks takes the trackgroup's only track, and the trackgroup goes with it.
    const Command commands[] = {
        {mixer_menu::NewTrackgroup, [&] { return first->NumTrackgroups() == 3; }},
        {mixer_menu::AddLayerTrack, [&] { return tracks().size() == 2; }},
        {mixer_menu::DeleteTrackgroups, [&] { return first->NumTrackgroups() == 1; }},
        {mixer_menu::DeleteClipsOfTracks, [&] { return Layer().rowA.empty(); }},
        {mixer_menu::DeleteTracks, [&] { return first->NumTrackgroups() == 1; }},
        {mixer_menu::DeleteClips, [&] { return Layer().rowA.size() == 1; }},
        {mixer_menu::InsertLayerTrackAbove, [&] { return tracks().size() == 2 && tracks()[0]->selected; }},
        {mixer_menu::InsertLayerTrackBelow, [&] { return tracks().size() == 2 && tracks()[1]->selected; }},
        {mixer_menu::ConvertToTransitionTrack,
         [&] { return Layer().GetTransitions().size() == 1; }},  // both play
        {mixer_menu::TimeWarpOn, [&] { return Clip(0).timeWarpActive; }},
        {mixer_menu::RepeatToEndOfView, [&] { return Layer().rowA.size() == 2; }},  // there is no room
    };
    first->selected = first->trackgroups[1]->selected = Layer().selected = Clip(0).selected = 1;
    const std::string before = State();
    for (const Command& command : commands) {
        SCOPED_TRACE(command.id);
        const unsigned steps = theHold.StepsMade();
        EXPECT_TRUE(HandleCommand(editor, command.id));
        EXPECT_TRUE(command.isDone());
        // A command that changed nothing makes no step, and an undo would then take back part of
        // the set-up.
        if (theHold.StepsMade() != steps) theHold.Undo();
        EXPECT_EQ(State(), before);
    }
}

TEST_F(MixerGestures, AClipThatWasTrimmedAwayCanBeDrawnOutAgain) {
    // Scaling makes the clip's own time run differently from the scene's, so the trim has to
    // convert between them.
    Clip(1).ScaleClip(2.3f);
    HandleCommand(editor, mixer_window::TrimClips);
    // The edge is looked for again each time, one pixel inside the clip, because the drag before
    // has moved it.
    const auto dragStart = [&](int pixels) {
        UpdateLayout(editor, true);
        ProcessMessages();
        const POINT from = {TimeToScreenX(Clip(1).globstart) + 1, Middle(Layer().rowA.rect)};
        Drag(from, {from.x + pixels, from.y});
    };
    dragStart(900);  // behind its end
    const int trimmed = Clip(1).trimstart;
    // Back by 100 pixels, or 50 frames: the sliver that is left must still be wide enough to take
    // hold of.
    dragStart(-100);
    EXPECT_LT(Clip(1).trimstart, trimmed);
}

TEST_F(MixerGestures, TheClipsAroundADeletedOneGoOverIntoEachOther) {
    MXtrack& track = Layer();
    track.ChangeType(kTransitionTrack);
    while (track.rowA.size() + track.rowB.size() < 5) track.AppendClipFromSource(track.rowA[0]->source);
    ASSERT_EQ(track.GetTransitions().size(), 4u);
    // The selected clip has neighbours on both sides. Four clips are left, and three transitions
    // mean that these neighbours now meet.
    track.transitions[1].clip->selected = 1;
    EXPECT_TRUE(HandleCommand(editor, mixer_menu::DeleteClips));
    EXPECT_EQ(track.GetTransitions().size(), 3u);
    theHold.Undo();
    EXPECT_EQ(track.GetTransitions().size(), 4u);
}

TEST_F(MixerGestures, ACommandThatMovesNothingKeepsAPoseWithoutKeys) {
    KavMaster& rig = *first->master;
    rig.EnterMode(ModeMixer, 0);
    const int now = GetCOREInterface()->GetTime();
    INode *spine = rig.GetNode(part::Spine, 1), *head = rig.GetNode(part::Head, 0);
    const Matrix3 mixed = head->WorldMatrix(now);
    // The spine is turned without setting a key, so the pose lasts only until the rig is evaluated
    // from its mix again.
    spine->SetWorldMatrix(now, RotateYMatrix(0.6f) * spine->WorldMatrix(now));
    const Matrix3 posed = head->WorldMatrix(now);
    // Makes sure that the head really moved, or the comparisons below would hold for the mixed
    // pose as well.
    ASSERT_FALSE(posed.Equals(mixed, 1));
    first->selected = 1;
    // An empty trackgroup changes no motion, so neither the command nor its undo and redo may
    // throw the pose away.
    ASSERT_TRUE(HandleCommand(editor, mixer_menu::NewTrackgroup));
    EXPECT_TRUE(head->WorldMatrix(now).Equals(posed, 0.01f));
    theHold.Undo();
    EXPECT_TRUE(head->WorldMatrix(now).Equals(posed, 0.01f)) << "undone";
    theHold.Redo();
    EXPECT_TRUE(head->WorldMatrix(now).Equals(posed, 0.01f)) << "redone";
    rig.ExitMode(ModeMixer, 0);
}

TEST_F(MixerGestures, ASelectionWithANameIsFoundAgain) {
    const HWND window = editor.windows.window;
    Drag(OnClip(1), OnClip(1));
    ASSERT_TRUE(User::Type(window, mixer_window::Names, "end"));
    ASSERT_EQ(editor.namedSelections.entries.size(), 1u);
    Drag(OnClip(0), OnClip(0));
    // The name is no longer shown as current once something else is selected.
    EXPECT_EQ(editor.namedSelections.current, -1);
    ASSERT_TRUE(User::Select(window, mixer_window::Names, {0}));
    EXPECT_TRUE(Clip(1).selected && !Clip(0).selected);
    theHold.Undo();
    EXPECT_TRUE(Clip(0).selected && !Clip(1).selected);

    // It goes with its last clip, and comes back with it. So it does with its rig.
    const auto countNames = [&] {
        // Marks the selection as changed, so that the combo box is filled anew before its entries
        // are counted.
        editor.selectionChanged = true;
        SyncSelectionCombo(editor);
        return SendMessage(GetDlgItem(window, mixer_window::Names), CB_GETCOUNT, 0, 0);
    };
    Drag(OnClip(1), OnClip(1));
    DeleteSelection(editor);
    EXPECT_EQ(countNames(), 0);
    theHold.Undo();
    EXPECT_EQ(countNames(), 1);
    HostUser::Click(first->master->GetNode(part::Horizontal, 0));
    HostUser::PressDelete();
    EXPECT_EQ(countNames(), 0);
    theHold.Undo();
    EXPECT_EQ(countNames(), 1);
}

TEST_F(MixerGestures, ANameBelongsToTheSelectionThatIsNamed) {
    const HWND window = editor.windows.window;
    // Goes by the name and not by a fixed index, then tells what the choice selected.
    const auto choose = [&](const char* name) {
        const auto& entries = editor.namedSelections.entries;
        for (int i = 0; i < int(entries.size()); ++i)
            if (entries[i].name == name) User::Select(window, mixer_window::Names, {i});
        return std::pair(Clip(0).selected != 0, Clip(1).selected != 0);
    };
    Drag(OnClip(0), OnClip(0));
    User::Type(window, mixer_window::Names, "a");
    Drag(OnClip(1), OnClip(1));
    // Typing a name that exists must not overwrite it: "a" stays with the first clip, and the "a"
    // on the way to "ab" doesn't bring that clip back.
    User::Type(window, mixer_window::Names, "a");
    User::Type(window, mixer_window::Names, "ab");
    EXPECT_EQ(choose("a"), std::pair(true, false));
    EXPECT_EQ(choose("ab"), std::pair(false, true));

    // However many letters, a new name is one step.
    const auto named = editor.namedSelections;
    const unsigned steps = theHold.StepsMade();
    User::Type(window, mixer_window::Names, "end");
    EXPECT_EQ(theHold.StepsMade(), steps + 1);
    EXPECT_EQ(choose("end"), std::pair(false, true));
    // Two steps, the choice of "end" and its naming.
    for (int i = 0; i < 2; ++i) theHold.Undo();
    EXPECT_EQ(editor.namedSelections, named);

    // Also while the window shows other rigs.
    RemoveKavelFromDisplay(editor, *first->master);
    DeselectEverything(editor);
    SyncSelectionCombo(editor);
    AddKavelToDisplay(editor, *first->master);
    EXPECT_EQ(choose("a"), std::pair(true, false));
}

TEST_F(MixerGestures, NamedSelectionsOfHiddenRigsComeBackWithTheScene) {
    ASSERT_TRUE(Other().AppendClip(motion.c_str(), 1, 4 * kFrame));
    const auto store = [&](const char* name, MXclip& clip) {
        DeselectEverything(editor);
        clip.selected = 1;
        editor.namedSelections.current = -1;
        StoreSelectionUnder(editor, name);
    };
    store("hidden", Clip(1));
    store("shown", *Other().rowA[0]);
    RemoveKavelFromDisplay(editor, *first->master);
    const std::string scene = testing::TempDir() + "hidden_selections.scene";
    ASSERT_TRUE(core->SaveScene(scene.c_str()));
    ASSERT_TRUE(core->OpenScene(scene.c_str()));
    ASSERT_EQ(editor.NumMixers(), 1);
    // Opening the scene replaced the rigs, so both pointers are found anew: second is the one
    // shown, first the other with two trackgroups.
    second = static_cast<Mixer*>(editor.GetMixer(0));
    for (KavMaster* rig : CollectSceneRigs())
        if (Mixer* mixer = rig->sources.mixer.get(); mixer != second && mixer->NumTrackgroups() == 2)
            first = mixer;
    // Names refer to clips by id, so the ids have to come through the file unchanged, even for the
    // rig that isn't shown.
    const std::vector<NamedSelection> expected = {{"hidden", {Clip(1).id}}, {"shown", {Other().rowA[0]->id}}};
    EXPECT_EQ(editor.namedSelections.entries, expected);
}

}  // namespace
