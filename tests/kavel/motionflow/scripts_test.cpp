// Clips, transitions and scripts as lists that other plug-ins edit.
#include <gtest/gtest.h>

#include "kavel/motionflow/moflow.h"

namespace kavel {
namespace {

// The fields of a transition are a working copy of the alternative shown. The second argument of
// ShiftTranInfo decides whether they are stored before the other one is fetched: 800 is kept with
// 1, while 1600 is lost with 0.
TEST(Transition, KeepsAnEditOnlyWhenItIsStoredBeforeAnotherAlternativeIsShown) {
    Transition transition;
    const int second = transition.NewTranInfo();
    transition.length = 800;
    transition.ShiftTranInfo(second, 1);
    EXPECT_EQ(transition.length, 0);
    transition.length = 1600;
    transition.ShiftTranInfo(0, 0);
    EXPECT_EQ(transition.length, 800);
    EXPECT_EQ(transition.tranInfos[second].length, 0);
    transition.DeleteTranInfo(0);
    // The second call finds a single alternative and leaves it, so a transition always has one to
    // show.
    transition.DeleteTranInfo(0);
    EXPECT_EQ(transition.tranInfos.size(), 1u);
}

TEST(Snippet, HasOneTransitionToEachClipAndLosesThemWithIt) {
    ClipList clips;
    Snippet& walk = clips.AddInFront(std::make_unique<Snippet>());
    Snippet& run = clips.AddInFront(std::make_unique<Snippet>());
    // The run is given twice but gets one transition, and a clip may lead to itself. Deleting the
    // run also removes the transition to it from the walk.
    for (Snippet* clip : {&run, &walk, &run}) walk.AddTransition(clip, 0);
    EXPECT_EQ(walk.transitions.size(), 2u);
    clips.DeleteSnippet(clips.GetSnippetIndex(&run));
    ASSERT_EQ(walk.transitions.size(), 1u);
    EXPECT_EQ(walk.transitions[0]->toSnippet, &walk);
}

TEST(ClipList, NumbersNamesThatAreTaken) {
    ClipList clips;
    for (const char* expected : {"walk", "walk1", "walk2"}) {
        Snippet& clip = clips.AddInFront(std::make_unique<Snippet>());
        clip.clipName = "walk";
        clips.MakeClipNameUnique(clip);
        EXPECT_EQ(clip.clipName, expected);
    }
    // Numbers 1 and 2 are taken, as case doesn't count, and 3 is the first gap before 5. A bare
    // Clip and Clipper have no number and take none.
    EXPECT_EQ(FirstFreeNumber("Clip", {"Clip1", "clip2", "Clip5", "Clip", "Clipper"}), 3);
}

TEST(Script, SortsItsLayersByTimeAndName) {
    Script script, a, b, c;
    a.name = "a", b.name = "b", c.name = "c";
    EXPECT_EQ(script.AddLayer(&b, 100), 0);
    // The layer at 50 goes in front of b. At 100, a then comes before b by its name, which gives
    // c, a, b. Once c starts at 200, SortLayer moves it from 0 to 2.
    EXPECT_EQ(script.AddLayer(&c, 50), 0);
    EXPECT_EQ(script.AddLayer(&a, 100), 1);
    Layer* first = script.GetLayer(0);
    first->startTime = 200;
    script.SortLayer(first);
    EXPECT_EQ(script.GetLayerIndex(first), 2);
}

TEST(Script, TellsCrowdsItsTransitions) {
    Snippet walk, run;
    walk.AddTransition(&walk, 0);
    walk.AddTransition(&run, 0);
    Script script;
    for (Snippet* clip : {&walk, &walk, &run, &walk}) script.AddSnippet(clip);
    crowd_script crowd;
    script.Set_crowd_script(&crowd);
    // Four clips have three steps between them: walk to walk is transition 0, walk to run is 1,
    // and run to walk has none, which is told as -1.
    EXPECT_EQ(std::vector<int>(crowd.ids, crowd.ids + crowd.n), (std::vector<int>{0, 1, -1}));
    EXPECT_EQ(crowd.options, 2);
    EXPECT_TRUE(script.IncludesTransition(walk.transitions[1].get()));
}

}  // namespace
}  // namespace kavel
