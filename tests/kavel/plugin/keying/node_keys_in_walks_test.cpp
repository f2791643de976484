// Keys of rigs on footsteps are moved in time, and time itself is cut and put in: the rig walks on.
#include <functional>
#include <ranges>
#include <utility>

#include "kavel/engine/gait/footstep_generation.h"
#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/rig/footprint_geometry.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/rig_key_record.h"
#include "kavel/plugin/controllers/rig_tracks.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/keying/node_keys.h"
#include "platform/host/edit/drag.h"
#include "platform/host/track_view/track_view.h"
#include "tests/fixtures/figure.h"
#include "tests/fixtures/gait_checks.h"
#include "tests/fixtures/gaits.h"
#include "tests/fixtures/rig_image.h"
#include "tests/fixtures/rig_test.h"
#include "tests/fixtures/seen_motion.h"
#include "tests/kavel/plugin/keying/keyed_rig_test.h"

namespace {

using namespace kavel;

using NodeKeys = KeyedRigTest;

TEST_F(NodeKeys, StayWhileSomeFootstepsHaveNone) {
    rig = &MakeWalkingRig();
    KavSlaveControl* track = Track(part::Spine);
    // Copied while all footsteps are still active, so that pasting finds a proper clip and is
    // refused for the footsteps alone.
    const std::unique_ptr<TrackClipObject> clip(track->CopyTrackRange({0, SECOND}, 0));
    // Makes the rig one with a footstep that is not active. Each edit below must then change
    // nothing and tell the user once.
    rig->records.record->footsteps.activeSteps.Clear(3);
    const std::function<void()> EDITS[] = {[&] { track->DeleteKeys(KEYS_ALL); },
                                           [&] { track->DeleteKeyAtTime(track->GetKeyTime(0)); },
                                           [&] {
                                               track->PasteTrackRange(clip.get(), {0, 0}, 0);
                                           }};
    for (const auto& edit : EDITS) {
        const RigImage before(*rig);
        // Emptied for every edit, so that the one message counted below comes from this edit.
        User::log.clear();
        edit();
        ExpectSame(before, RigImage(*rig));
        ASSERT_EQ(User::log.size(), 1u);
        EXPECT_NE(User::log[0].text, "");
    }
}

// A foot that loses its only key in the air still swings, however the key is deleted.
TEST_F(NodeKeys, LeaveRunnersTheirFootsteps) {
    for (const bool byHand : {true, false}) {
        rig = &MakeRig();
        SkeletonRecord& record = *rig->records.record;
        SetFootsteps(record, Running, 6);
        GenerateFootstepAnimation(record);
        const int footsteps = record.footsteps.count;
        KavSlaveControl* track = Track(part::LeftLeg);
        const LimbKeyList& keys = record.legs[1].keys;
        // The last key up to the end of the left foot's second footstep belongs to the ground, so
        // the one behind it is the first of the swing.
        const int key = keys.track->FindKeyAtOrBeforeTime(record.footsteps.sideLists[1][1].End()) + 1;
        // Makes sure that the key found is really one in the air, or the test would delete
        // something else.
        ASSERT_EQ(keys.records[key].footstepPhase, InAir);
        // Read before the deletion, after which the index may mean another key.
        const int time = keys.track->keys[key].time;
        if (byHand) Select(track, time);
        // By hand the selected keys go; the other call finds its key by time and needs no
        // selection.
        byHand ? track->DeleteKeys(0) : track->DeleteKeyAtTime(time);
        EXPECT_EQ(record.footsteps.count, footsteps);
        ExpectSoundGait(record, LegReach::AsFarAsItGoes);
    }
}

// The left foot stands from frame 45 to 63 and from 75 to 93.
TEST_F(NodeKeys, OfALegBringNoPlaceFromAnotherTime) {
    struct Copy {
        const char* what;
        int from, to;
    };
    // Frames 54, 60 and 84 are on the ground, 40 and 69 in the air. A key that brought its place
    // along would pull the foot off its footstep, or move the start or end of one.
    for (const Copy& copy : {Copy{"from the ground into the air", 54, 69},
                             {"from the air to the ground", 40, 54},
                             {"from footstep to footstep", 60, 84}}) {
        SCOPED_TRACE(copy.what);
        rig = &MakeRig();
        SkeletonRecord& record = *rig->records.record;
        SetFootsteps(record, Walking, 8);
        GenerateFootstepAnimation(record);
        // A copy, as the edit works on the footsteps in the record itself.
        const FootprintTrack before = record.footsteps;
        Track(part::LeftLeg)->CopyKeysFromTime(copy.from * FRAME, copy.to * FRAME, 0);
        // The loop goes by the former number, so it must not run if a footstep was lost or added.
        ASSERT_EQ(record.footsteps.count, before.count);
        for (int i = 0; i < before.count; ++i) {
            EXPECT_EQ(record.footsteps.EntryOf(i).start, before.EntryOf(i).start);
            EXPECT_EQ(record.footsteps.EntryOf(i).End(), before.EntryOf(i).End());
        }
        ExpectSoundGait(record);
    }
}

// As the track view edits the time of several tracks.
void EditTime(const std::vector<Control*>& tracks, const std::function<void(Control*)>& change) {
    // Puts one change on all tracks as a single drag. The drag knows every track before the first
    // is changed and is accepted after the last, so the rig can settle keys and footsteps for the
    // edit as a whole.
    MouseEdit drag("Edit Track");
    drag.Start(tracks);
    drag.Step([&] { std::ranges::for_each(tracks, change); });
    drag.Accept();
}

// Cuts time out of the parts alone. The track of the footsteps is not among these controllers;
// tests that edit it too add it to the list themselves.
void CutTime(KavMaster& rig, const Interval& gone) {
    const std::vector<KavSlaveControl*> tracks = CollectRigPartControllers(rig);
    EditTime({tracks.begin(), tracks.end()}, [&](Control* track) { track->DeleteTime(gone, 0); });
}

TEST_F(NodeKeys, BringTheWholePoseToAnotherTimeOverTheFootstepsThere) {
    struct Copy {
        const char* what;
        int from, to;
        Gait gait = Walking;
        bool free = false;  // between the second footstep and the third
    };
    // The frames are chosen by what the feet do there: both ends in one footstep, in two
    // footsteps, or one in the air. The free case has a gap in front of the third footstep.
    for (const Copy& copy : {Copy{"within a footstep", 47, 57},
                             {"back", 57, 47},
                             {"to the next footstep", 54, 84},
                             {"a high body to where both feet stand", 39, 62},
                             {"a flight to a landing", 25, 30, Running},
                             {"from free form to a footstep", 60, 132, Walking, true}}) {
        SCOPED_TRACE(copy.what);
        const int from = copy.from, to = copy.to;
        rig = &MakeRig();
        SkeletonRecord& record = *rig->records.record;
        SetFootsteps(record, copy.gait, 8);
        if (copy.free) {
            // The third footstep and all later ones start 60 frames later, which opens a gap
            // behind the second.
            for (int i = 2; i < 8; ++i) record.footsteps.EntryOf(i).start += 60 * FRAME;
            record.footsteps.freeFormSteps.Set(1);
            // The periods follow from the starts and the marked footstep, so they are stored after
            // both are set and before the animation is made.
            record.footsteps.StoreFreeFormPeriods();
        }
        GenerateFootstepAnimation(record);
        INode* const body = rig->GetNode(part::Horizontal, 0);
        // Where the body is at the goal before anything is copied. It must stay near there, as the
        // copied pose belongs to another place on the path.
        const Point3 place = body->WorldMatrix(to * FRAME).Translation();
        const std::vector<KavSlaveControl*> tracks = CollectRigPartControllers(*rig);
        // All parts are copied in one drag, as a pose copied part by part would meet half of the
        // old one.
        EditTime({tracks.begin(), tracks.end()},
                 [&](Control* track) { track->CopyKeysFromTime(from * FRAME, to * FRAME, 0); });
        EXPECT_LT(Length(body->WorldMatrix(to * FRAME).Translation() - place), 20);
        if (copy.free) continue;  // who floats between his footsteps has faults of his own
        for (const GaitFault& fault : FindGaitFaults(record, LegReach::Always, FootRest::ToTheEye))
            EXPECT_LE(fault.size, 1) << fault.what << " at frame " << fault.frame;
    }
}

// Feet stay on their footsteps, and the body above them.
TEST_F(NodeKeys, CloseUpOnFootstepsWhereTimeWasPutInAndGoesAgain) {
    // Separate tracks are tried as well, since the links of a leg then have times of their own to
    // be moved.
    for (const auto& [gait, separate] : {std::pair(Walking, false), {Running, false}, {Walking, true}}) {
        SCOPED_TRACE(gait);
        SCOPED_TRACE(separate);
        rig = &MakeRig();
        SkeletonRecord& record = *rig->records.record;
        SetFootsteps(record, gait, 6);
        GenerateFootstepAnimation(record);
        rig->SetSeparateTracks(part::LeftLeg, separate);
        // Five frames into the fourth footstep, so that time is put in while a foot stands.
        const int from = record.footsteps.EntryOf(3).start + 5 * FRAME;
        const Interval added(from, from + 10 * FRAME);
        const int last = record.footsteps.EntryOf(5).End();
        // The time is put in through the footsteps and cut out through the parts. Both ways must
        // agree on what moves, or the end of the last footstep would not come back to where it
        // was.
        EditTime({GetNodeControl(*rig, part::Footprints, 0)},
                 [&](Control* track) { track->InsertTime(added.Start(), added.Length()); });
        CutTime(*rig, added);
        ExpectSoundGait(record, LegReach::AsFarAsItGoes);
        EXPECT_EQ(record.footsteps.EntryOf(5).End(), last);
    }
}

// Also over a landing: the body leapt over it.
TEST_F(NodeKeys, OfARecordedWalkGetQuickerWhereTimeIsCutOut) {
    // The cuts run over frames 36 to 41, 43 to 48 and 41 to 53.
    for (const auto& [at, length] : {std::pair(36, 5), {43, 5}, {41, 12}}) {
        SCOPED_TRACE(at);
        rig = &MakeWalkingRig(6);
        // There and back again: the keys are then those of a motion turned into footsteps, not
        // those that footsteps have made.
        rig->ConvertToFreeForm(true);
        rig->ConvertToFootSteps(false, true);
        // Had the rig stayed in free form, the rest would say nothing about footsteps.
        ASSERT_FALSE(rig->records.record->freeForm);
        // The longest way that the body goes from one frame to the next, within the first 70
        // frames.
        const auto findFastest = [&] {
            float fastest = 0;
            INode* const body = rig->GetNode(part::Horizontal, 0);
            for (int t = FRAME; t <= 70 * FRAME; t += FRAME)
                fastest = std::max(fastest, Length(body->WorldMatrix(t).Translation() -
                                                   body->WorldMatrix(t - FRAME).Translation()));
            return fastest;
        };
        const float former = findFastest();
        std::vector<Control*> tracks{GetNodeControl(*rig, part::Footprints, 0)};
        for (KavSlaveControl* track : CollectRigPartControllers(*rig)) tracks.push_back(track);
        EditTime(tracks, [&](Control* track) { track->DeleteTime({at * FRAME, (at + length) * FRAME}, 0); });
        // Where time is missing the body has to hurry, but a jump over the gap in one frame would
        // be far above this limit.
        EXPECT_LT(findFastest(), 2.2f * former);
    }
}

// Between the footsteps, and while one of them lasts.
TEST_F(NodeKeys, OfAWalkGoOnAsBeforeWhenAnEditOfTimeIsMadeUpFor) {
    using Edit = std::function<void(Control*, Interval)>;
    const auto putIn = [](Control* track, Interval time) {
        track->InsertTime(time.Start(), int(time.Length()));
    };
    const auto cutOut = [](Control* track, Interval time) { track->DeleteTime(time, 0); };
    // The same start with double the length: frames 30 to 40 become 30 to 50. Stretching goes from
    // the first to the second, squeezing from the second to the first.
    const auto twice = [](Interval time) { return Interval(time.Start(), time.End() + int(time.Length())); };
    const auto stretch = [=](Control* track, Interval time) { track->RescaleTime(time, twice(time)); };
    const auto squeeze = [=](Control* track, Interval time) { track->RescaleTime(twice(time), time); };
    // An edit together with the one that takes it back.
    struct Change {
        Edit make, makeUp;
    };
    for (const auto& [make, makeUp] : {Change{putIn, cutOut}, {stretch, squeeze}})
        for (const int layer : {0, 1})
            for (const int at : {30, 36, 45, 50}) {
                SCOPED_TRACE(testing::Message() << at << " on layer " << layer);
                rig = &MakeWalkingRig(6);
                rig->CreateLayer(1, "above");
                // The base layer and the one above are each current once, as the outcome must not
                // depend on it.
                rig->SetCurrentLayer(layer);
                std::vector<Control*> tracks{GetNodeControl(*rig, part::Footprints, 0)};
                for (KavSlaveControl* track : CollectRigPartControllers(*rig)) tracks.push_back(track);
                const SeenMotion before(*rig, 0, 90);
                // Both edits get the same ten frames. What is put in from 30 to 40 is just what is
                // cut out from 30 to 40 afterwards.
                const Interval time(at * FRAME, (at + 10) * FRAME);
                for (const Edit& edit : {make, makeUp})
                    EditTime(tracks, [&](Control* track) { edit(track, time); });
                // A factor of 1 asks for the same motion again, up to small differences.
                ExpectScaled(SeenMotion(*rig, 0, 90), before, 1, 0.1f);
            }
}

// Whatever layer is current: else what a layer adds to a walk comes too early.
TEST_F(NodeKeys, OfAllLayersMoveWithTheTimeOfAllTracks) {
    // An edit of time with what it does to a key behind it: its time is multiplied by the factor,
    // then shifted. A key at frame 40 comes to 60 when time is put in, to 80 when stretched or
    // rescaled, and to 35 when cut.
    struct Change {
        const char* what;
        std::function<void(Control*)> make;
        float factor;
        int shift;
    };
    const Change CHANGES[] = {
        {"put in", [](Control* track) { track->InsertTime(0, 20 * FRAME); }, 1, 20 * FRAME},
        {"stretched",
         [](Control* track) {
             track->ScaleTime({0, 200 * FRAME}, 2);
         },
         2, 0},
        {"rescaled",
         [](Control* track) {
             track->RescaleTime({0, 200 * FRAME}, {0, 400 * FRAME});
         },
         2, 0},
        {"cut out",
         [](Control* track) {
             track->DeleteTime({10 * FRAME, 15 * FRAME}, 0);
         },
         1, -5 * FRAME},
    };
    for (const Change& change : CHANGES)
        for (const bool walks : {true, false})
            for (const int current : {0, 1}) {
                SCOPED_TRACE(testing::Message() << change.what << " walks " << walks << " layer " << current);
                rig = &MakeWalkingRig();
                // Bound before the layer is made, since the rig's current record is another one
                // afterwards.
                SkeletonRecord& base = *rig->records.record;
                if (!walks) rig->ConvertToFreeForm(false);
                rig->CreateLayer(1, "above");
                // The new layer is current here, so the keys at 40 are its first ones. They must
                // move just as the base layer does.
                KeyAllParts(*rig->records.record, 40 * FRAME);
                rig->SetCurrentLayer(current);
                const auto moved = [&](int t) { return int(float(t) * change.factor) + change.shift; };
                const auto lastOf = [&] { return base.verticalKeys.track->keys.back().time; };
                // Both are read before the edit, as they are the times that it moves.
                const int last = lastOf(), end = base.footsteps.GetEndTime();
                std::vector<Control*> tracks{GetNodeControl(*rig, part::Footprints, 0)};
                // An edit of the footsteps alone must leave a rig in free form untouched.
                if (!walks && change.shift) {  // in free form it has no time of its own
                    const RigImage before(*rig);
                    EditTime(tracks, change.make);
                    ExpectSame(before, RigImage(*rig));
                }
                // Parts join the list after the check above, so that from here on every track
                // takes part in the edit.
                for (KavSlaveControl* track : CollectRigPartControllers(*rig)) tracks.push_back(track);
                ExpectUndoable(*rig, [&] { EditTime(tracks, change.make); });
                EXPECT_EQ(base.layerAbove->verticalKeys.track->keys[0].time, moved(40 * FRAME));
                EXPECT_EQ(lastOf(), moved(last));
                // Footstep times and a sound gait are asked for only where there are footsteps.
                if (!walks) continue;
                EXPECT_EQ(base.footsteps.GetEndTime(), moved(end));
                ExpectSoundGait(base, LegReach::AsFarAsItGoes);
            }
}

TEST_F(NodeKeys, KeepTheirTimesWhileFootstepsAreSelected) {
    rig = &MakeWalkingRig();
    // Footsteps that are selected keep time from being edited: nothing changes, and the user is
    // told so once.
    rig->records.record->footsteps.Select(3, true);
    const RigImage before(*rig);
    User::log.clear();
    CutTime(*rig, {50 * FRAME, 53 * FRAME});
    ExpectSame(before, RigImage(*rig));
    EXPECT_EQ(User::log.size(), 1u);
}

// The left foot swings from frame 34 to 45, and stands up to 63.
TEST_F(NodeKeys, LeaveFootstepsInTheirPlacesWhereTheTimeOfSwingsGoes) {
    // A piece of time that goes, in frames, and what it costs. The footsteps in "lost" are counted
    // from 0 as they were before the cut.
    struct Cut {
        const char* what;
        int from, length;
        std::vector<int> lost;
        bool separate = false;  // links have keys of their own
        Gait gait = Walking;
        bool hurries = false;  // the body, on to its later places
    };
    // A footstep is lost when its whole time is cut. From 43 to 65 goes all that the left foot
    // stands, 45 to 63, so footstep 3 is gone; from 35 to 50 its landing goes but a part of it
    // remains.
    const Cut CUTS[] = {{"touch-down", 41, 3, {}},
                        {"lift-off and swing", 29, 10, {}},
                        {"swing and touch-down", 35, 15, {}},
                        {"a footstep", 43, 22, {3}},
                        {"one of each foot", 43, 45, {3, 4}, false, Walking, true},
                        {"a second of the first steps", 11, 30, {}, false, Walking, true},
                        {"most of a footstep, and the next ones", 31, 38, {2, 3}, false, Walking, true},
                        {"a runner's flight", 23, 10, {3}, false, Running, true},
                        {"swing and touch-down of separate links", 35, 15, {}, true},
                        {"a footstep of separate links", 43, 22, {3}, true}};
    for (const Cut& cut : CUTS) {
        SCOPED_TRACE(cut.what);
        rig = &MakeRig();
        SkeletonRecord& record = *rig->records.record;
        SetFootsteps(record, cut.gait, 8);
        GenerateFootstepAnimation(record);
        rig->SetSeparateTracks(part::LeftLeg, cut.separate);
        // A copy to compare with, while the one below refers to the footsteps that the cut
        // changes.
        const FootprintTrack before = record.footsteps;
        CutTime(*rig, {cut.from * FRAME, (cut.from + cut.length) * FRAME});
        const FootprintTrack& after = record.footsteps;
        EXPECT_EQ(after.count, before.count - int(cut.lost.size()));
        // Places are not compared where the body hurries on, as the footsteps may then lie
        // elsewhere.
        for (int i = 0; i < before.count && !cut.hurries; ++i) {
            const auto liesThere = [&](int k) {
                return Distance(after.positions[k], before.positions[i]) < 10;
            };
            // True on both sides or false on both: a footstep that was not lost must have one
            // within 10 of its old place, and a lost one must have none there.
            EXPECT_EQ(std::ranges::any_of(std::views::iota(0, after.count), liesThere),
                      std::ranges::find(cut.lost, i) == cut.lost.end())
                << i;
        }
        for (const GaitFault& fault : FindGaitFaults(record, LegReach::Always, FootRest::ToTheEye))
            if (!cut.hurries || !fault.what.starts_with("body")) {
                EXPECT_LE(fault.size, 1) << fault.what << " at frame " << fault.frame;
            }
    }
}

TEST_F(NodeKeys, OfALandingAreMovedWithoutAHigherFlight) {
    // Moves times by two frames. The way back must be its exact opposite, as the edit may ask for
    // either.
    struct Later : TimeMap {
        int MapTime(int t) override { return t + 2 * FRAME; }
        int UnmapTime(int t) override { return t - 2 * FRAME; }
    } later;
    rig = &MakeRig();
    SkeletonRecord& record = *rig->records.record;
    SetFootsteps(record, Jumping, 6);
    // Jumps that are 1.7 times as long along x leave more room for a wrong flight to show.
    for (int i = 0; i < record.footsteps.count; ++i) record.footsteps.positions[i].x *= 1.7f;
    // The matrices come from the positions, so they are made anew before the animation uses them.
    SetFootstepMatrices(record.footsteps);
    GenerateFootstepAnimation(record);
    // Kept by value, because the start and end are needed as they were before the edit.
    const StepEntry step = record.footsteps.EntryOf(2);
    const std::vector<KavSlaveControl*> tracks = CollectRigPartControllers(*rig);
    for (KavSlaveControl* track : tracks)
        for (int i = 0; i < track->NumKeys(); ++i)
            track->SelectKey(i, Interval(step.start, step.End()).InInterval(track->GetKeyTime(i)));
    EditTime({tracks.begin(), tracks.end()}, [&](Control* track) { track->MapKeys(&later, KEYS_SELECTED); });
    // The footstep goes along with its keys, so its end is two frames later.
    EXPECT_EQ(record.footsteps.EntryOf(2).End(), step.End() + 2 * FRAME);
    ExpectSoundGait(record, LegReach::AsFarAsItGoes);
}

// Of a swing whose ends, or whose only pose, went elsewhere no foot dashes the rest of the way in a frame.
TEST_F(NodeKeys, OfALegAreDraggedWithoutAKick) {
    // Keys between two frames are selected and moved by a number of frames, back if it is
    // negative.
    struct Drag {
        Gait gait;
        int from, to, by;
        std::vector<int> legs;
    };
    const Drag DRAGS[] = {{Running, 36, 60, -12, {part::LeftLeg}},
                          {Running, 30, 59, 12, {part::LeftLeg}},
                          {Jumping, 20, 25, -5, {part::LeftLeg}}};
    for (const Drag& drag : DRAGS) {
        SCOPED_TRACE(testing::Message() << drag.from << " to " << drag.to << " by " << drag.by);
        struct Along : TimeMap {
            int way = 0;
            int MapTime(int t) override { return t + way; }
            int UnmapTime(int t) override { return t - way; }
        } along;
        // The drag is given in frames, but tracks hold ticks.
        along.way = drag.by * FRAME;
        rig = &MakeRig();
        SkeletonRecord& record = *rig->records.record;
        SetFootsteps(record, drag.gait, 8);
        GenerateFootstepAnimation(record);
        for (int leg : drag.legs) {
            KavSlaveControl* track = Track(leg);
            for (int i = 0; i < track->NumKeys(); ++i)
                track->SelectKey(
                    i, Interval(drag.from * FRAME, drag.to * FRAME).InInterval(track->GetKeyTime(i)));
            // Each leg is a drag of its own, without the rest of the body.
            EditTime({track}, [&](Control* control) { control->MapKeys(&along, KEYS_SELECTED); });
        }
        constexpr float FASTEST = 0.4f;  // leg lengths in a frame
        for (int leg : drag.legs) {
            const auto foot = [&](int t) { return rig->GetNode(leg, 2)->WorldMatrix(t).Translation(); };
            float fastest = 0;
            // Goes frame by frame through the motion and keeps the longest way that the foot makes
            // at once.
            for (int t = 0; t < record.motionEndFrame; t += FRAME)
                fastest = std::max(fastest, Length(foot(t + FRAME) - foot(t)));
            // Measured in leg lengths, so the limit doesn't depend on how big the figure is.
            EXPECT_LT(fastest, FASTEST * record.legs[0].totalLength);
        }
    }
}

// Who lies down between two footsteps gets up earlier, and all of them stay.
TEST_F(NodeKeys, ShortenALieBetweenFootsteps) {
    rig = &MakeRig();
    SkeletonRecord& record = *rig->records.record;
    FootprintTrack& track = record.footsteps;
    // The lie is lengthened by 90 frames and then shortened by 40.
    constexpr int LIE = 90 * FRAME, GONE = 40 * FRAME;
    SetFootsteps(record, Walking, 8);
    for (int i = 4; i < track.count; ++i) track.EntryOf(i).start += LIE;
    // Marks the fourth footstep, behind which the gap was opened, as followed by free form.
    track.freeFormSteps.Set(3);
    track.StoreFreeFormPeriods();
    GenerateFootstepAnimation(record);
    const FootprintTrack before = track;
    const Interval lie = before.GetStoredFreeFormPeriods().at(0);
    // The cut ends five frames before the lie does, so getting up is kept and no footstep loses
    // time.
    CutTime(*rig, {lie.End() - GONE - 5 * FRAME, lie.End() - 5 * FRAME});
    ASSERT_EQ(track.count, before.count);
    for (int i = 0; i < before.count; ++i) {
        EXPECT_LT(Distance(track.positions[i], before.positions[i]), 0.1) << i;
        // The first four footsteps come before the cut and keep their times; the others start 40
        // frames earlier.
        EXPECT_EQ(track.EntryOf(i).start, before.EntryOf(i).start - (i < 4 ? 0 : GONE)) << i;
    }
    // The lie is still one period, not split in two by the cut, and its end has moved with the
    // footsteps.
    ASSERT_EQ(track.GetStoredFreeFormPeriods().size(), 1);
    EXPECT_EQ(track.GetStoredFreeFormPeriods()[0].End(), lie.End() - GONE);
}

// Also right up to its last keys, and where footsteps go with it.
TEST_F(NodeKeys, LeadUpToWhereTheEndOfAWalkIsCutOff) {
    // Twelve frames are cut with one frame beyond the end, then exactly up to it, then 45 frames,
    // which takes whole footsteps away.
    for (const auto& [length, beyond] : {std::pair(12, 1), {12, 0}, {45, 1}}) {
        SCOPED_TRACE(testing::Message() << length << " frames and " << beyond);
        rig = &MakeWalkingRig(8);
        const FootprintTrack& track = rig->records.record->footsteps;
        const int end = track.GetEndTime(), last = end - length * FRAME;
        INode* const body = rig->GetNode(part::Horizontal, 0);
        // Where the body was at the frame that becomes the last one. It must still get there,
        // though the keys behind that frame are gone.
        const Point3 place = body->WorldMatrix(last).Translation();
        CutTime(*rig, {last, end + beyond * FRAME});
        EXPECT_EQ(track.GetEndTime(), last);
        // Footsteps are also listed by side. Both lists together must match the count, so one that
        // is dropped has to leave its list too.
        EXPECT_EQ(track.count, int(track.sideLists[0].size() + track.sideLists[1].size()));
        EXPECT_LT(Length(body->WorldMatrix(last).Translation() - place), 2);
        ExpectSoundGait(*rig->records.record);
    }
}

// What footsteps have made stays with them, and no key leaves their time.
TEST_F(NodeKeys, StayWithTheFootstepsThatMadeThem) {
    rig = &MakeWalkingRig();
    for (int part : {part::LeftLeg, part::Vertical, part::Horizontal, part::Spine}) {
        SCOPED_TRACE(part);
        KavSlaveControl* track = Track(part);
        int locked = 0;
        // Counts the keys that are locked to footsteps, which is the least that must survive a
        // deletion of all keys.
        for (const Key& key : GetPartKeyTrack(*rig->records.record, part)->keys)
            locked += key.footstepLocked != 0;
        // The deletion is a trial: cancelling the hold takes it back, so the drags below start
        // from the full track.
        theHold.Begin();
        track->DeleteKeys(KEYS_ALL);
        EXPECT_GE(track->NumKeys(), locked);
        theHold.Cancel();
        if (track->NumKeys() == 0) continue;
        const RigImage before(*rig);
        const int last = track->NumKeys() - 1;
        // The last key alone is dragged 100 seconds on, far behind the footsteps, and must not
        // move.
        HostUser::ClickTrack(track, track->GetKeyTime(last), SELECT_ON | SELECT_CLEAR_FIRST);
        const std::vector<int> times = Times(track);
        HostUser::DragKeys(track, {100 * SECOND});
        EXPECT_EQ(Times(track), times);
        // Adds the key before it to the selection, as the former one isn't cleared, and drags both
        // far before 0. Again no time may change.
        HostUser::ClickTrack(track, track->GetKeyTime(last - 1), SELECT_ON);
        HostUser::DragKeys(track, {-100 * SECOND});
        EXPECT_EQ(Times(track), times);
    }
}

}  // namespace
