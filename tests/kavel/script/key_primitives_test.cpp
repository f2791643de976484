// Scripts set, add, select, move and delete keys. The head nods: it has keys at frames 0 and 30.
#include <algorithm>

#include "kavel/engine/gait/footstep_generation.h"
#include "kavel/engine/rig/footstep_phases.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "platform/host/controllers/control.h"
#include "platform/host/script/wrapper.h"
#include "tests/fixtures/gaits.h"
#include "tests/kavel/script/rig_script_test.h"

namespace {

using namespace kavel;

// Edits keys by script and reads the tracks back in C++. The constructor sets up the nodding rig
// and binds the head both as the script variable head and as a C++ pointer; Keys prints a track as
// frames, such as "0 30*", which most checks compare after an edit. Further tests look at the undo
// steps, at messages to the user, and at whether the body keeps its pose when its keys move.
class ScriptedKeys : public RigScriptTest {
  protected:
    // master is bound before the body runs, so the scripts there already find the rig. Both master
    // and head stay with this first rig when a test calls Use again; such a test must take the
    // reference that Use returns, or go through scripts.
    ScriptedKeys() : master(Use(MakeMovingRig())) {
        Run("headNode = kavel.getNode com #head; head = headNode.controller");
        head = master.GetNode(part::Head, 0)->Controller();
    }
    // Frames of the keys, with a star where one is selected.
    std::string Keys(Control* track) {
        std::string keys;
        for (int i = 0; i < track->NumKeys(); ++i) {
            // A frame has 160 ticks, so a key at 4800 prints as 30. The division drops any part of
            // a frame.
            keys += (i ? " " : "") + std::to_string(track->GetKeyTime(i) / 160) +
                    (track->KeySelected(i) ? "*" : "");
        }
        return keys;
    }
    std::string Keys() { return Keys(head); }

    KavMaster& master;
    Control* head;
};

TEST_F(ScriptedKeys, AreSetAtTheTimeOfTheScript) {
    EXPECT_EQ(Keys(), "0 30");
    EXPECT_EQ(Run("within time:10f { kavel.setKey headNode false false false }"), "ok");
    EXPECT_EQ(Keys(), "0 10 30");

    // The centre of mass has three tracks, which are chosen.
    Run("within time:10f { kavel.setKey rig false true false }");
    // The three flags stand for the horizontal, vertical and turn tracks in this order. Only the
    // second was true, so only the vertical track gained a key at frame 10.
    EXPECT_EQ(Keys(master.GetHorizontalControl()), "0 30");
    EXPECT_EQ(Keys(master.GetVerticalControl()), "0 10 30");
    EXPECT_EQ(Keys(master.GetTurnControl()), "0 30");

    // All from the posture that is shown.
    Run("root = com.rootNode; within time:20f { kavel.setTransform root #pos [10, 12, 80] false; "
        "kavel.setKey root true true true }");
    EXPECT_EQ(Run("within time:20f { root.position }"), "[10.0, 12.0, 80.0]");

    // Also by operations that know only the host's time.
    Run("kavel.createLayer com 1 \"Up\"; within time:20f { kavel.setSnapKey headNode }");
    // The new layer is current, and the track now shows the layer's keys instead of those of the
    // base at 0, 10 and 30.
    EXPECT_EQ(Keys(), "20");
    // The script's time was lent to the host for the operation and has been put back.
    EXPECT_EQ(core->GetTime(), 0);
}

TEST_F(ScriptedKeys, AreAddedToATrack) {
    Run("kavel.addNewKey head 10f #interpolate");
    // A plain number is a time in frames, so 20 means 20f. Giving #select twice does no harm.
    Run("kavel.addNewKey head 20 #select #select");
    EXPECT_EQ(Keys(), "0 10 20* 30");
    EXPECT_EQ(Run("kavel.addNewKey com 5f"),
              "1: The centre of mass has no keys of its own. Use one of its three tracks.");
    EXPECT_EQ(Run("kavel.addNewKey (kavel.getNode com #footprints).controller 5f"),
              "1: Footsteps can't be added as keys. Use addFootprint.");
    EXPECT_EQ(Run("kavel.addNewKey head 5f #now"),
              "1: Only #select and #interpolate can follow the time, not #now");
    // Keys are numbered from 1, and there are four by now, so 0 and 5 are the nearest numbers
    // outside.
    EXPECT_EQ(Run("kavel.getKey head 0"), "1: There is no key with the number 0");
    EXPECT_EQ(Run("kavel.getKey head 5"), "1: There is no key with the number 5");
    // The refused calls above must have added nothing.
    EXPECT_EQ(Keys(), "0 10 20* 30");
}

TEST_F(ScriptedKeys, OfOneLinkMoveAlone) {
    master.SetSeparateTracks(part::Spine, 1);
    // C++ counts links from 0 and scripts from 1: link 0 here is link:1 in the script below.
    Control *moved = master.GetNode(part::Spine, 0)->Controller(),
            *other = master.GetNode(part::Spine, 1)->Controller();
    Run("link = (kavel.getNode com #spine link:1).controller");
    // The rows follow each other. Key 1 goes from 0 to 10, then to 40 past its neighbour, which
    // makes it key 2; moved to 30, it replaces the key there and one is left.
    const std::pair<const char*, const char*> STEPS[] = {
        {"(kavel.getKey link 1).time = 10f", "10 30"},
        {"(kavel.getKey link 1).time = 40f", "30 40"},
        {"(kavel.getKey link 2).time = 30f", "30"},  // in place of the one there
    };
    for (const auto& [edit, keys] : STEPS) {
        Run(edit);
        EXPECT_EQ(Keys(moved), keys) << edit;
        EXPECT_EQ(Keys(other), "0 30") << edit;
    }
}

TEST_F(ScriptedKeys, AreValuesWithProperties) {
    Run("key = kavel.getKey head 2; up = kavel.getKey (kavel.getVerticalControl com) 1");
    // key stands for number 2 of the head's track. When key 1 is deleted, the remaining key
    // becomes number 1 and number 2 is gone: tension and selected then raise an error, while time
    // answers 0f. The rows run in order and share these edits.
    const std::pair<const char*, const char*> STEPS[] = {
        {"key", "#Head key(2 @ 30f)"},
        {"key == (kavel.getKey head 2)", "true"},
        {"key.tension = 40; key.tension", "40.0"},
        {"key.headBlend", "0.0"},
        {"key.x", "1: no property #x in #Head key(2 @ 30f)"},
        {"key.type", "#head"},
        {"key.type = 1", "1: This property can only be read: #type"},
        {"up.z = 77; within time:0f { (kavel.getTransform rig #pos)[3] > 76 }", "true"},
        {"key.selected = true; (kavel.getKey head 2).selected", "true"},
        {"key.selected = 1", "1: <key>.selected: 1 (expected: Boolean)"},
        {"key.time = 20f; key.time", "20f"},
        {"delete (kavel.getKey head 1)", "ok"},
        {"key.tension", "1: The key is gone from <KavSlave_Control>"},
        {"key.selected", "1: The key is gone from <KavSlave_Control>"},
        {"key.time", "0f"},
        {"out = stringStream \"\"; showProperties (kavel.getKey head 1) to:out; contains out.text \"  "
         ".headBlend : float\"",
         "true"},
        {"showProperties (kavel.getKey head 1) to:1", "1: Only a stream can be written to, not 1"},
        {"getPropNames (kavel.getKey head 1)",
         "#[#time, #selected, #tension, #continuity, #bias, #easeTo, #easeFrom, #type, #headBlend]"},
    };
    for (const auto& [script, answer] : STEPS) EXPECT_EQ(Run(script), answer) << script;
    // The key that was selected and moved to 20 has outlived the deletion of the one before it.
    EXPECT_EQ(Keys(), "20*");
}

// The host remembers some values only, and which depends on where they lie in memory.
TEST_F(ScriptedKeys, AreEqualAlsoAsNewValues) {
    Run("key = kavel.getKey head 2");
    // With the cache emptied, getKey can't hand back the value that key holds. Equality must then
    // come from the track and the number, not from being the same object.
    std::fill(std::begin(wrapper_cache), std::end(wrapper_cache), nullptr);
    EXPECT_EQ(Run("key == (kavel.getKey head 2)"), "true");
    EXPECT_EQ(Run("key == (kavel.getKey head 1)"), "false");
}

TEST_F(ScriptedKeys, AreSelectedByTime) {
    // Each row starts from the selection that the last one left. Without a time the whole track is
    // meant; a single time needs a key exactly there, so 29f selects nothing; a range includes
    // both its ends, so 1 to 30 reaches the key at 30 and spares the one at 0.
    const std::pair<const char*, const char*> STEPS[] = {
        {"kavel.selectKeys head", "0* 30*"},
        {"kavel.deselectKeys head 30f", "0* 30"},
        {"kavel.deselectKeys head", "0 30"},
        {"kavel.selectKeys head 29f", "0 30"},
        {"kavel.selectKeys head (interval 0 30f)", "0* 30*"},
        {"kavel.deselectKeys head 1 30", "0* 30"},
        {"kavel.deselectKeys head 30 0", "0* 30"},  // no such range
    };
    for (const auto& [script, keys] : STEPS) {
        EXPECT_EQ(Run(script), "ok") << script;
        EXPECT_EQ(Keys(), keys) << script;
    }
}

TEST_F(ScriptedKeys, AreMovedAndDeletedAllOrSelected) {
    Run("kavel.selectKeys head 30f");
    // Without a choice moveKeys takes the whole track, selected or not: 0 and 30 become 10 and 40.
    // With #selection only 40 moves, to 35. When deleteKeys gets two choices the last one counts,
    // so the key at 0 survives #allKeys #selection. The final row has no choice and empties the
    // track.
    const std::pair<const char*, const char*> STEPS[] = {
        {"kavel.moveKeys head 10f", "10 40*"},
        {"kavel.moveKeys head -5f #selection", "10 35*"},
        {"kavel.moveKeys head -10f", "0 25*"},
        {"within undo:\"Delete\" { kavel.deleteKeys head #selection }", "0"},
        {"undo()", "0 25*"},
        {"kavel.deleteKeys head #allKeys #selection", "0"},
        {"kavel.deleteKeys head", ""},
    };
    for (const auto& [script, keys] : STEPS) {
        Run(script);
        EXPECT_EQ(Keys(), keys) << script;
    }
    // #allKeys is understood by deleteKeys but refused by moveKeys.
    EXPECT_EQ(Run("kavel.moveKeys head 1 #allKeys"), "1: Not a choice of keys: #allKeys");
}

TEST_F(ScriptedKeys, StayInOrderWhenTheyPassOthers) {
    Run("(kavel.getKey head 1).time = 40f");
    EXPECT_EQ(Keys(), "30 40");
    // The selected key from 0 lands on the one at 30 and replaces it; the star shows which of the
    // two is left.
    Run("undo(); kavel.selectKeys head 0; kavel.moveKeys head 30f #selection");
    EXPECT_EQ(Keys(), "30*");
}

// A runner whose landing came earlier than his foot would fly over the next footstep.
TEST_F(ScriptedKeys, LandWithTheFootsteps) {
    Run("kavel.clearAllAnimation com; com.footstepMode = true; "
        "kavel.addMultipleFootprints com (kavel.getMultipleFSParams #run); kavel.newFootprintKeys com; "
        "com.footstepMode = false");
    Control* heights = master.GetVerticalControl();
    const std::string keys = Keys(heights);
    // Index 2 is key 3 of the script below. If it weren't at frame 15, the move to frame 11 would
    // test something else, so the test stops here.
    ASSERT_EQ(heights->GetKeyTime(2), 15 * 160) << keys;
    // The refused edit must leave the keys as they were, add no step to the hold and tell the user
    // once. The log is cleared next so that older messages don't count.
    const unsigned steps = theHold.StepsMade();
    User::log.clear();
    Run("(kavel.getKey (kavel.getVerticalControl com) 3).time = 11f");
    EXPECT_EQ(Keys(heights), keys);
    EXPECT_EQ(theHold.StepsMade(), steps);
    EXPECT_EQ(User::log.size(), 1);
}

// The rider of a cart that rolls on and turns.
TEST_F(ScriptedKeys, KeepTheirPoseAtAnotherTime) {
    Run("cart = newBox [10, 10, 10]; attach rig cart");
    Run("within animate:true time:0f { cart.position = [0, 0, 0] }");
    // The rows are the axes of the cart, then its place: by frame 90 it has gone 900 along x and
    // 50 up, and made a quarter turn about z.
    Run("within animate:true time:90f { "
        "cart.transform = matrix3 [0, 1, 0] [-1, 0, 0] [0, 0, 1] [900, 0, 50] }");
    // seat gives the rig's place as seen from the cart: the distance to the cart is projected on
    // its first two axes. The cart turns about z alone, so the height needs just a subtraction.
    Run("function seat t { within time:t { m = cart.transform; p = rig.position; "
        "x = p[1] - m[4][1]; y = p[2] - m[4][2]; "
        "[x * m[1][1] + y * m[1][2], x * m[2][1] + y * m[2][2], p[3] - m[4][3]] } }");
    // The second keys of all three tracks go from frame 30 to 60. By then the cart is elsewhere
    // and has turned further, so keys that kept their place in the world would leave the rider
    // behind.
    Run("former = seat 30f; for track in #[kavel.getHorizontalControl com, kavel.getVerticalControl com, "
        "kavel.getTurnControl com] { (kavel.getKey track 2).time = 60f }");
    // far is the sum of the squared differences in the three coordinates, so it is 0 when the
    // rider sits as before.
    Run("now = seat 60f; far = 0; for i in range 1 3 { d = now[i] - former[i]; far = far + d * d }");
    EXPECT_EQ(Run("far < 0.001"), "true");
}

// What the script did before stays.
TEST_F(ScriptedKeys, ThatCannotMoveTakeBackOnlyThemselves) {
    // Here the refused move happens in figure mode, and the posture of the figure must outlast it.
    Run("com.figureMode = true; hand = kavel.getNode com #larm link:4; place = hand.position");
    EXPECT_EQ(Run("(kavel.getKey head 2).time = 20f; hand.position == place"), "true") << "the figure stays";
    Run("com.figureMode = false");

    Use(MakeWalkingRig());
    Run("spine = (kavel.getNode com #spine).controller; head = (kavel.getNode com #head).controller");
    // The first edit succeeds and the second is refused, since frame 5000 is no place for this
    // key. Taking back the refused one must stop short of the spine key added just before it.
    Run("function edit { kavel.addNewKey spine 11f; (kavel.getKey head 2).time = 5000f }");
    const std::string keys = Run("keyCount spine"), time = Run("(kavel.getKey head 2).time");
    Run("within undo:\"Edit\" { edit() }");
    EXPECT_EQ(Run("(kavel.getKey head 2).time"), time);
    // One more key than before shows that the addition stayed, though both edits ran within the
    // same undo block.
    EXPECT_EQ(Run("keyCount spine"), std::to_string(std::stoi(keys) + 1));
}

// The host edits tracks in silence, and scripts see no panel that tells why nothing happens.
TEST_F(ScriptedKeys, ThatStayAsTheyAreTellWhy) {
    const std::string FIGURE = "Leave figure mode to set keys.", FLOW = "Leave motion flow mode to set keys.",
                      BODY = "The centre of mass has no keys of its own. Use one of its three tracks.";
    // Each case enters a mode, then tries its edits in that mode. The first has no mode to enter,
    // as the centre of mass refuses in any case; the last leaves figure mode before it enters the
    // next.
    const struct {
        const char* mode;
        std::vector<const char*> edits;
        std::string reason;
    } CASES[] = {
        {"", {"kavel.moveKeys com 5f", "kavel.deleteKeys com #allKeys", "clearKeys com"}, BODY},
        {"com.figureMode = true",
         {"kavel.moveKeys head 5f", "kavel.deleteKeys head", "clearKeys head",
          "(kavel.getKey head 2).time = 9f", "(kavel.getKey head 2).tension = 9",
          "delete (kavel.getKey head 2)"},
         FIGURE},
        {"com.figureMode = false; com.motionMode = true",
         {"kavel.moveKeys head 5f", "kavel.deleteKeys head", "clearKeys head",
          "(kavel.getKey head 2).time = 9f", "(kavel.getKey head 2).tension = 9",
          "delete (kavel.getKey head 2)"},
         FLOW},
    };
    for (const auto& [mode, edits, reason] : CASES) {
        Run(mode);
        for (const char* edit : edits) {
            // Cleared before each edit, so that exactly one message must come from this edit. The
            // size is asserted, as the next line reads the first entry.
            User::log.clear();
            Run(edit);
            ASSERT_EQ(User::log.size(), 1) << edit;
            EXPECT_EQ(User::log[0].text, reason) << edit;
            EXPECT_EQ(Keys(), "0 30") << edit;
        }
    }
}

TEST_F(ScriptedKeys, HoldLimbsWhereTheyAre) {
    // Link 2 counted from 0 is link:3 in the script, the node held as foot.
    INode* node = master.GetNode(part::LeftLeg, 2);
    const Point3 place = node->WorldMatrix(0).Translation();
    Run("foot = kavel.getNode com #lleg link:3");
    Run("key = kavel.getKey foot.controller 1; other = kavel.getKey foot.controller 2");
    // The first change plants the foot fully, the others switch the space to and fro. Each starts
    // from the last, and the foot may never drift by 0.01 from its first place.
    for (const char* change :
         {"key.ikBlend = 1.0", "key.ikSpace = 1", "key.ikSpace = 0", "key.ikSpace = 1"}) {
        Run(change);
        EXPECT_LT(Length(node->WorldMatrix(0).Translation() - place), 0.01f) << change;
    }
    const std::string former = Run("key.ikPivotIndex");
    EXPECT_EQ(Run("other.ikPivotIndex = 2; other.ikPivotIndex"), "2");
    EXPECT_EQ(Run("key.ikPivotIndex"), former) << "each key has its own";
    // With the new layer current, the same change that worked above is refused with a reason.
    Run("kavel.createLayer com 1 \"Up\"; kavel.setKey foot true true true");
    EXPECT_EQ(Run("(kavel.getKey foot.controller 1).ikBlend = 1.0"),
              "1: A layer above the base is current. Make the base layer current first.");
}

TEST_F(ScriptedKeys, HoldAFootInItsSwingWithoutAJump) {
    KavMaster& runner = Use(MakeRig());
    SetFootsteps(*runner.records.record, Running, 6);
    GenerateFootstepAnimation(*runner.records.record);
    // The motion was written straight into the record, so the master is told to evaluate anew
    // before the foot is read.
    runner.evaluation.evalValid = 0;
    INode* foot = runner.GetNode(part::RightLeg, 2);
    // The longest way the foot goes from one frame to the next, over frames 0 to 59. A jump shows
    // as one large step.
    const auto mostInAFrame = [&] {
        float most = 0;
        for (int frame = 1; frame < 60; ++frame)
            most = std::max(most, Length(foot->WorldMatrix(frame * 160).Translation() -
                                         foot->WorldMatrix(frame * 160 - 160).Translation()));
        return most;
    };
    // Measured before any key is changed, as the measure for what counts as a jump: twice this is
    // too much.
    const float before = mostInAFrame();
    Run("leg = (kavel.getNode com #rleg).controller");
    // The keys stay planted from round to round, so the last check sees keys 2, 3 and 4 held
    // together.
    for (int key = 2; key < 5; ++key) {
        Run("key = kavel.getKey leg " + std::to_string(key) + "; key.ikBlend = 1.0; key.ikSpace = 1");
        EXPECT_LT(mostInAFrame(), 2 * before) << key;
    }
}

// The body has gone on by then. Stretched out behind it, the knee snapped as the foot left.
TEST_F(ScriptedKeys, ThatLetAFootLeaveLaterHaveItRollOverItsToes) {
    constexpr float FASTEST = 30;  // degrees in a frame
    constexpr int BEFORE = 5, BEHIND = 10;
    int tried = 0;
    // The loop has no condition of its own and ends at the break, once fewer than three keys
    // follow k. A new walker is made in each round, so that one moved key doesn't affect the next.
    for (int k = 4;; ++k) {
        KavMaster& walker = Use(MakeWalkingRig(7));
        Run("leg = (kavel.getNode com #lleg).controller; foot = kavel.getNode com #lleg link:3");
        const LimbKeyList& keys = walker.records.record->legs[1].keys;
        if (k + 3 >= int(keys.records.size())) break;
        // Only keys at which a foot leaves the ground are tried.
        if (keys.records[k].footstepPhase != LiftOff) continue;
        const int frame = keys.track->keys[k].time / 160;
        // k counts from 0 and the script from 1, hence k + 1. A key at frame 40 would go to 43.
        Run("(kavel.getKey leg " + std::to_string(k + 1) + ").time = " + std::to_string(frame + 3) + "f");
        float former = 0;
        // The window runs from 5 frames before the former lift-off to 9 after it, so it covers the
        // new one at 3 after. The first frame has no former angle and is just remembered.
        for (int t = frame - BEFORE; t < frame + BEHIND; ++t) {
            const float knee =
                std::stof(Run("within time:" + std::to_string(t) + "f { kavel.getHingeVal foot }"));
            if (t > frame - BEFORE) {
                EXPECT_LT(std::abs(knee - former), FASTEST) << t;
            }
            former = knee;
        }
        ++tried;
    }
    // Without this the test would pass even if no key had been found to try.
    EXPECT_GT(tried, 1);
}

}  // namespace
