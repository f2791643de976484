// Objects that go over from clip to clip by their speed, or beside one that does.
#include <cmath>
#include <numeric>

#include "platform/host/controllers/list_controller.h"
#include "platform/host/core/progress.h"
#include "platform/host/edit/hold.h"
#include "platform/host/host_user.h"
#include "platform/windows/dialog.h"
#include "platform/windows/timer.h"
#include "platform/windows/user.h"
#include "tests/kavel/hostmixer/mixed_objects.h"

namespace {

using namespace kavel;

class HostTransitions : public MixedObjects {
  protected:
    // From frame 4 to frame 8, by equal steps.
    void GoOver(const std::string& first, const std::string& second) {
        MakeMixer();
        MXtrack& track = *TheMixer().trackgroups[0]->tracks[0];
        track.SetTrackType(kTransitionTrack);
        ASSERT_TRUE(track.AppendTavoClip(first.c_str(), nullptr, 0));
        ASSERT_TRUE(track.AppendTavoClip(second.c_str(), nullptr, 0));
        from = track.rowA[0].get();
        to = track.rowB[0].get();
        to->MoveClip(4 * kFrame - to->globstart);
        from->SetTransEase(0, 0);
        from->transInpt = 4 * kFrame;
        to->prevTransOutpt = 4 * kFrame;
        to->transInpt = to->globend - to->globstart;
    }

    // From frame 12 on, by equal steps.
    void GoOnTo(const std::string& third, int duration) {
        MXtrack& track = *TheMixer().trackgroups[0]->tracks[0];
        ASSERT_TRUE(track.AppendTavoClip(third.c_str(), nullptr, 0));
        MXclip& last = *track.rowA.back();
        last.MoveClip(12 * kFrame - last.globstart);
        to->SetTransEase(0, 0);
        to->transInpt = 8 * kFrame;
        last.prevTransOutpt = duration;
    }

    void ExpectCamera(const Point3& place, float pan, int frame) {
        const Point3 seen = Read<Point3>(camera->Controller()->PositionPart(), frame * kFrame);
        EXPECT_LT(Length(seen - place), 0.02f) << frame << ": " << seen.x << " " << seen.y << " " << seen.z;
        EXPECT_NEAR(Get(frame * kFrame).pan, pan, 0.1f) << frame;
    }

    MXclip *from = nullptr, *to = nullptr;
};

// The box goes ten along x in a frame, then in the other clip twenty along y, with its nose there. It keeps
// going where its nose is.
TEST_F(HostTransitions, CarryTheSpeedOver) {
    GoOver(SaveClip("slow.tva", {{0, 0, 0}, 0, 1, 3, 0, 30}, {{100, 0, 0}, 0, 1, 103, 0, 30}),
           SaveClip("fast.tva", {{900, 0, 0}, 90, 1, 903, 20, 30}, {{900, 200, 0}, 90, 1, 903, 20, 30}));
    from->SetVelocityBlends(Nodes({box}));
    const float along[] = {0, 10, 20, 30, 40, 52.5f, 67.5f, 85, 105, 125, 145};
    for (int frame = 0; frame <= 10; ++frame) {
        const Scene seen = Get(frame * kFrame);
        EXPECT_LT(Length(seen.box - Point3(along[frame], 0, 0)), 0.01f)
            << frame << ": " << seen.box.x << " " << seen.box.y << " " << seen.box.z;
        EXPECT_NEAR(seen.turn, 0, 0.05f) << frame;
    }
    EXPECT_LT(Length(Get(5 * kFrame + kFrame / 2).box - Point3(60, 0, 0)), 0.01f) << "between frames";

    // The camera beside it. In the first clip it goes three ahead of the box; in the other it stands, to the
    // right of the box, which leaves it behind, and looks to the right by 70 degrees.
    from->SetSubBlendNodes(Nodes({camera}));
    ExpectCamera({13, 0, 0}, 0, 1);
    ExpectCamera({49, -1.5f, 0}, -35, 6);
    ExpectCamera({25, -3, 0}, -70, 8);
    ExpectCamera({25, -3, 0}, -70, 10);

    const std::vector<Scene> mixed = Frames(kEnd);
    TheTavoMixerManager.RemoveNthTavoMixer(0, 1, 0);
    ExpectFrames(mixed, "baked");
}

// The first transition leaves the box far from where the next clips have it. In the second one it doesn't
// keep that along x, and gets back there by and by.
TEST_F(HostTransitions, GetBackWithoutALeapWhereAnAxisStopsFollowing) {
    const std::string first = SaveClip("back1.tva", start, {{100, 0, 0}, 0, 1, 0, 0, 30});
    GoOver(first, first);
    GoOnTo(first, 5 * kFrame);
    for (MXclip* clip : {from, to}) clip->SetVelocityBlends(Nodes({box}));
    to->settings.position.on[0] = 0;
    TheMixer().SetDirty(true);
    ASSERT_GT(Get(11 * kFrame).box.x, 100);
    for (int frame = 0; frame < 20; ++frame)
        EXPECT_LT(std::abs(Get((frame + 1) * kFrame).box.x - Get(frame * kFrame).box.x), 25) << frame;
    EXPECT_NEAR(Get(18 * kFrame).box.x, 60, 0.1f) << "where the clip has it";
}

// Another controller turns the box as well, which the way through the transition takes as it was entered.
TEST_F(HostTransitions, DependOnNoFrameThatWasShownBefore) {
    Control* const turns = CreateRotationList();
    for (int i = 0; i < 2; ++i) turns->AssignController(CreateInterpRotation(), turns->NumSubs() - 1);
    box->Controller()->SetRotationPart(turns);
    const auto save = [&](const char* name, float turn, Point3 way) {
        theHold.Begin();
        for (int t : {0, kEnd}) {
            const AnimateScope animate(true);
            Quat own = QFromAngAxis(turn + float(t) / kEnd, Point3(0, 0, 1)),
                 other = QFromAngAxis(own.z, Point3(1, 0, 0));
            Point3 place = way * (float(t) / kEnd);
            box->Controller()->PositionPart()->SetValue(t, &place);
            static_cast<Control*>(turns->SubAnim(0))->SetValue(t, &own);
            static_cast<Control*>(turns->SubAnim(1))->SetValue(t, &other);
        }
        const std::string path = testing::TempDir() + name;
        EXPECT_TRUE(static_cast<IAnimationFiles*>(GetCOREInterface(ANIMATION_FILES_INTERFACE))
                        ->Save(path.c_str(), Nodes({box})));
        theHold.Cancel();
        return path;
    };
    GoOver(save("first.tva", 0, {100, 0, 0}), save("second.tva", 2, {0, 100, 0}));
    from->SetVelocityBlends(Nodes({box}));
    const Point3 seen = box->WorldMatrix(9 * kFrame).Translation();
    for (int frame : {0, 3, 6, 10}) {
        box->WorldMatrix(frame * kFrame);
        EXPECT_EQ(box->WorldMatrix(9 * kFrame).Translation(), seen) << frame;
    }
}

// The camera stays beside the box. Where the next clip lacks one of them, that goes on as the first clip left
// it.
TEST_F(HostTransitions, GoOnWithWhatTheNextClipLacks) {
    const std::string first =
        SaveClip("slow.tva", {{0, 0, 0}, 0, 1, 3, 0, 30}, {{100, 0, 0}, 0, 1, 103, 0, 30});
    const auto saveWithout = [&](INode* lacking, const Scene& start, const Scene& end) {
        const std::string name = lacking->Name();
        lacking->SetName("Other");
        const std::string path = SaveClip(("without_" + name + ".tva").c_str(), start, end);
        lacking->SetName(name.c_str());
        return path;
    };
    GoOver(first, saveWithout(camera, {{900, 0, 0}, 90, 1, 0, 0, 30}, {{900, 200, 0}, 90, 1, 0, 0, 30}));
    from->SetVelocityBlends(Nodes({box}));
    from->SetSubBlendNodes(Nodes({camera}));
    for (int frame = 0; frame <= 12; ++frame)
        ExpectCamera(Get(frame * kFrame).box + Point3(3, 0, 0), 0, frame);
    TheTavoMixerManager.RemoveNthTavoMixer(0, 0, 0);

    GoOver(first, saveWithout(box, {{0, 0, 0}, 0, 1, 3, 0, 30}, {{0, 0, 0}, 0, 1, 103, 0, 30}));
    from->SetVelocityBlends(Nodes({box}));
    from->SetSubBlendNodes(Nodes({camera}));
    for (int frame = 8; frame <= 12; ++frame) ExpectCamera({10.0f * frame - 37, 0, 0}, 0, frame);

    // A third clip that has it again goes on from there, from frame 12 to frame 16.
    from->SetVelocityBlends(Nodes({}));
    GoOnTo(first, 4 * kFrame);
    TheMixer().SetDirty(true);
    for (const auto& [frame, along] : {std::pair(7, 70.0f), {9, 80.0f}, {12, 80.0f}, {14, 50.0f}, {16, 40}})
        EXPECT_NEAR(Get(frame * kFrame).box.x, along, 0.01f) << frame;
}

TEST_F(HostTransitions, KnowWhichObjectAnotherStaysBeside) {
    INode* const load = AddBox("Load", Point3(0, 0, 0));
    INodeTab objects = Nodes({camera, box, load});
    ASSERT_TRUE(TheTavoMixerManager.AddTavoMixer(objects, "Props"));
    const auto parentOfLoad = [](MXclip& clip) {
        INodeTab parents;
        clip.GetSubBlendNodesParents(parents);
        return parents.Count() == 1 ? parents[0] : nullptr;
    };
    MXclip clip(&TheMixer()), other(&TheMixer());
    clip.SetVelocityBlends(Nodes({camera, box}));
    clip.SetSubBlendNodes(Nodes({load}));
    clip.SetSubBlendNodesParents(Nodes({box}));
    clip.SetVelocityBlends(Nodes({box, camera}));
    EXPECT_EQ(parentOfLoad(clip), box) << "their order has changed";
    other.settings.CopySubBlendsFrom(clip.settings);
    EXPECT_EQ(parentOfLoad(other), nullptr);
    other.SetVelocityBlends(Nodes({camera, box}));
    EXPECT_EQ(parentOfLoad(other), box) << "taken over into another order";
}

// The second clip is pushed so far over the first that there is no room for a transition.
TEST_F(HostTransitions, GoOnWhereClipsOverlapTooFar) {
    GoOver(SaveClip("slow.tva", {{0, 0, 0}, 0, 1, 0, 0, 30}, {{100, 0, 0}, 0, 1, 0, 0, 30}),
           SaveClip("fast.tva", {{900, 0, 0}, 0, 1, 0, 0, 30}, {{1100, 0, 0}, 0, 1, 0, 0, 30}));
    to->MoveClip(-2 * kFrame);
    to->prevTransOutpt = kFrame;
    from->SetVelocityBlends(Nodes({box}));
    const float along[] = {0, 10, 20, 30, 40, 60, 80, 100};
    for (const int rolls : {1, 0}) {
        to->prevTransRolling = rolls;
        TheMixer().SetDirty(true);
        for (int frame = 0; frame < 8; ++frame)
            EXPECT_NEAR(Get(frame * kFrame).box.x, along[frame], 0.01f) << frame << ", rolls: " << rolls;
    }
}

// The second clip begins four frames behind the end of the first one, as which it moves. Until then it stands
// at its beginning, but takes the box along.
TEST_F(HostTransitions, GoOnWhereClipsLeaveAGap) {
    const std::string clip = SaveClip("slow.tva", {{0, 0, 0}, 0, 1, 0, 0, 30}, {{100, 0, 0}, 0, 1, 0, 0, 30});
    GoOver(clip, clip);
    to->MoveClip(10 * kFrame);
    to->prevTransOutpt = 0;
    TheMixer().SetDirty(true);
    const float between[] = {40, 45, 48, 49, 48, 45, 40, 30, 20, 10, 0, 10, 20};
    for (int i = 0; i < 13; ++i) EXPECT_NEAR(Get((i + 4) * kFrame).box.x, between[i], 0.01f) << i + 4;
    from->SetVelocityBlends(Nodes({box}));
    for (int frame = 0; frame < 20; ++frame)
        EXPECT_NEAR(Get(frame * kFrame).box.x, 10 * frame, 0.01f) << frame;
}

// The camera hangs from the box, which takes it along already.
TEST_F(HostTransitions, LeaveLinkedObjectsWhereTheyAre) {
    ASSERT_TRUE(box->Attach(camera, true));
    GoOver(SaveClip("slow.tva", {{0, 0, 0}, 0, 1, 30, 0, 30}, {{100, 0, 0}, 0, 1, 30, 0, 30}),
           SaveClip("fast.tva", {{900, 0, 0}, 90, 1, 30, 20, 30}, {{900, 200, 0}, 90, 1, 30, 20, 30}));
    const std::vector<Scene> plain = Frames(kEnd);
    from->SetVelocityBlends(Nodes({box}));
    const std::vector<Scene> carried = Frames(kEnd);
    from->SetSubBlendNodes(Nodes({camera}));
    ExpectFrames(carried, "beside the box");
    theHold.Undo();
    theHold.Undo();
    ExpectFrames(plain, "undone");
    theHold.Redo();
    ExpectFrames(carried, "done again");
}

TEST_F(HostTransitions, GoTheSameWayAtEveryFrameRate) {
    GoOver(SaveClip("slow.tva", start, {{100, 0, 0}, 40, 1, 0, 0, 30}),
           SaveClip("fast.tva", {{900, 0, 0}, 90, 1, 0, 0, 30}, {{900, 300, 0}, 0, 1, 0, 0, 30}));
    to->prevTransOutpt = 4 * kFrame + 100;
    from->SetTransEase(0.25f, 0.5f);
    from->SetVelocityBlends(Nodes({box}));
    from->settings.rotation.on[0] = 1;
    from->settings.angles[0] = 30;
    std::vector<Scene> way;
    for (const int rate : {30, 10, 24, 25, 60}) {
        SetFrameRate(rate);
        TheMixer().SetDirty(true);
        if (way.empty()) way = Frames(kEnd + 4 * kFrame);
        ExpectFrames(way, std::to_string(rate).c_str());
    }
    // Between whole frames of the slowest one it goes on evenly, too.
    for (int t = 4 * kFrame; t < kEnd; t += kFrame / 8)
        EXPECT_LT(Length(Get(t + kFrame / 8).box - Get(t).box), 4.5f) << t;
}

// Both clips go round a circle, in other places. The box goes round one, too.
TEST_F(HostTransitions, KeepTheirWayThroughACurve) {
    constexpr float kStep = 6, kDegree = std::numbers::pi_v<float> / 180;
    std::vector<int> frames(13);
    std::iota(frames.begin(), frames.end(), 0);
    const auto circle = [](Point3 middle, float first) {
        return [=](int frame) {
            const float angle = first + kStep * frame;
            return Scene{middle + Point3(std::cos(angle * kDegree), std::sin(angle * kDegree), 0) * 100,
                         angle + 90,
                         1,
                         0,
                         0,
                         30};
        };
    };
    GoOver(SaveMotion("circle.tva", frames, circle({0, 0, 0}, 0)),
           SaveMotion("circle2.tva", frames, circle({500, 0, 7}, 100)));
    from->SetVelocityBlends(Nodes({box}));
    for (int frame = 0; frame <= 14; ++frame) {
        const Scene seen = Get(frame * kFrame), expected = circle({0, 0, 0}, 0)(frame);
        EXPECT_LT(Length(seen.box - expected.box), 0.05f) << frame << ": " << seen.box.x << " " << seen.box.y;
        EXPECT_NEAR(std::remainder(seen.turn - expected.turn, 360), 0, 0.1f) << frame;
    }
    // Without it the box flies across.
    from->SetVelocityBlends(Nodes({}));
    EXPECT_GT(Get(8 * kFrame).box.x, 300);
}

// Its parent is gone: the camera goes over like any other track, also in the scene that is opened again.
TEST_F(HostTransitions, GoOnWithoutALostObject) {
    GoOver(SaveClip("lost.tva", start, end), SaveClip("lost2.tva", other, other));
    from->SetVelocityBlends(Nodes({box}));
    from->SetSubBlendNodes(Nodes({camera}));
    const float beside = Get(6 * kFrame).cameraX;
    box->Delete(0, false);
    const auto cameraX = [&] {
        return Read<float>(Axis(camera->Controller()->PositionPart(), 0), 6 * kFrame);
    };
    EXPECT_NEAR(cameraX(), (6 + 20) / 2.0f, 0.001f);
    EXPECT_GT(std::abs(cameraX() - beside), 1);
    const std::string path = testing::TempDir() + "lost_object.tavo";
    ASSERT_TRUE(core->SaveScene(path.c_str()));
    ASSERT_TRUE(core->OpenScene(path.c_str()));
    camera = core->FindNode("Camera");
    EXPECT_NEAR(cameraX(), (6 + 20) / 2.0f, 0.001f);
}

// The second clip goes the same way, from another place on it.
TEST_F(HostTransitions, FindWhereTheClipsAreAlike) {
    GoOver(SaveClip("way.tva", start, {{100, 0, 0}, 0, 1, 0, 0, 30}),
           SaveClip("way2.tva", {{70, 0, 0}, 0, 1, 0, 0, 30}, {{170, 0, 0}, 0, 1, 0, 0, 30}));
    MXtrack& track = *TheMixer().trackgroups[0]->tracks[0];
    const auto isStraight = [&] {
        for (int frame = 1; frame <= 17; ++frame)
            if (std::abs(Get(frame * kFrame).box.x - 10.0f * frame) > 0.01f) return false;
        return true;
    };
    EXPECT_FALSE(isStraight());
    // Who stops it keeps what there was.
    const int before = to->globstart;
    const auto stop = [](unsigned, unsigned, std::uintptr_t, std::uintptr_t, std::uintptr_t) {
        if (CurrentProgress().shown) HostUser::CancelProgress();
    };
    const unsigned timer = timeSetEvent(1, 1, stop, 0, true);
    User::StepClock(2);
    User::AnswerBox(IDYES);
    track.OptimizeTransitions(2, 1, 20, 20);
    timeKillEvent(timer);
    EXPECT_EQ(to->globstart, before);
    ASSERT_TRUE(track.OptimizeTransitions(2, 1, 20, 20));
    EXPECT_TRUE(isStraight());
}

// The same, turning. A rotation is keyed in one of two ways.
TEST_F(HostTransitions, FindWhereTheClipsAreTurnedAlike) {
    const auto turned = [](float angle) { return Scene{{}, angle, 1, 0, 0, 30}; };
    GoOver(SaveClip("turn.tva", turned(100), turned(200)),
           SaveClip("turn2.tva", turned(170 - 360), turned(270 - 360)));
    ASSERT_TRUE(TheMixer().trackgroups[0]->tracks[0]->OptimizeTransitions(2, 1, 20, 20));
    for (int frame = 1; frame <= 17; ++frame)
        EXPECT_NEAR(std::remainder(Get(frame * kFrame).turn - (100 + 10 * frame), 360), 0, 0.1f) << frame;
}

}  // namespace
