// The settings of a rig, as properties of its centre of mass.
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "platform/host/controllers/control.h"
#include "platform/host/script/function.h"
#include "tests/kavel/script/rig_script_test.h"

namespace {

using namespace kavel;

using RigProperties = RigScriptTest;

// Goes through the list that the class itself gives out, so a new property is covered without
// being named here; just the number below has to be raised.
TEST_F(RigProperties, CanAllBeRead) {
    KavMaster& rig = Use(MakeRig());
    Control* centre = rig.GetNode(part::Horizontal, 0)->Controller();
    const auto& properties = TAVOClass::of(centre)->properties();
    EXPECT_EQ(properties.size(), 93u);
    Interval validity = Interval::AllTime();
    // Any value at all will do, as long as the getter returns one for a plain rig at time 0. The
    // message names the property that failed.
    for (const ClassProperty& property : properties)
        EXPECT_TRUE(property.get(centre, Name::intern(property.name), 0, validity)) << property.name;
    EXPECT_EQ(Run("com.rootNode"), "<Node Kavel01>");
    EXPECT_EQ(Run("(kavel.getNode com #footprints).controller.rootNode == rig"), "true");
}

// The same text is used to set the value and to compare with it, so the script does the comparing
// and it doesn't matter how a value is printed.
TEST_F(RigProperties, KeepWhatIsSet) {
    Use(MakeRig());
    const char* CASES[][2] = {
        {"bodyType", "2"},          {"gravAccel", "450.0"},      {"adaptLockTime", "true"},
        {"inPlaceXMode", "true"},   {"bendLinksMode", "true"},   {"fsGaitMode", "#run"},
        {"fsGroundDuration", "7f"}, {"enableSubAnims", "false"}, {"visibleAfter", "3"},
        {"rootName", "\"Ada\""},
    };
    for (const auto& [name, value] : CASES) {
        const std::string place = std::string("com.") + name;
        EXPECT_EQ(Run(place + " = " + value + "\n" + place + " == " + value), "true")
            << name << ": " << Run(place);
    }
    // Setting rootName renames the parts along with the root, so the head is now found under the
    // new name.
    EXPECT_TRUE(core->FindNode("Ada Head")) << "its nodes follow the name";
}

TEST_F(RigProperties, OfWhatTheHeadFollowsAreUndone) {
    Use(MakeRig());
    AddBox("Ball", {100, 0, 100});
    Run("com.headObject = findNode \"Ball\"");
    Run("com.headObject = undefined");
    // Setting and clearing are two steps. The first undo brings the ball back, the second the
    // state before it was set.
    EXPECT_EQ(Run("undo()\ncom.headObject"), "<Node Ball>");
    EXPECT_EQ(Run("undo()\ncom.headObject"), "undefined");
}

// The parts depend on each other, so setting one number may change others. The steps build on one
// figure, in figure mode throughout, because structure can't be changed outside it.
TEST_F(RigProperties, ChangeTheStructureOfARigThatLivesOn) {
    Use(MakeRig());
    Run("com.figureMode = true");
    // Knuckles turn one finger into five with four links and a short thumb; without them the
    // fingers stay and just the short thumb goes. Setting knuckles to the false it already has
    // must keep the finger's size, so the hand can't be built anew for it. No fingers still leaves
    // arms, but no arms means no fingers, and asking for 3 then gives 0. Two calf links switch
    // Twists on, and switching it off sets them to 0.
    const char* STEPS[][2] = {
        {"com.fingers = 3; com.toes = 2; com.tailLinks = 2; com.tailLinks = 0", "0"},
        {"com.fingers = 1; com.toes = 1; #[com.fingers, com.toes, com.tailLinks]", "#[1, 1, 0]"},
        {"com.knuckles = true; #[com.fingers, com.fingerLinks, com.shortThumb]", "#[5, 4, true]"},
        {"com.knuckles = false; #[com.fingers, com.fingerLinks, com.shortThumb]", "#[5, 4, false]"},
        {"finger = kavel.getNode com #lfingers; kavel.setTransform finger #scale [14, 3, 2] false\n"
         "size = kavel.getTransform finger #scale; com.knuckles = false; com.foreFeet = false\n"
         "kavel.getTransform finger #scale == size",
         "true"},
        {"com.fingers = 0; com.arms", "true"},
        {"com.arms = false; com.fingers = 3; #[com.arms, com.fingers]", "#[false, 0]"},
        {"com.calfTwistLinks = 2; #[com.Twists, com.calfTwistLinks, com.thighTwistLinks]", "#[true, 2, 0]"},
        {"com.Twists = false; com.calfTwistLinks", "0"},
    };
    for (const auto& [script, answer] : STEPS) EXPECT_EQ(Run(script), answer) << script;
}

// Changing the height works out keys again, and those depend on where the feet are held. The
// result must not depend on the time at which the rig was last looked at.
TEST_F(RigProperties, ChangeAFigureTheSameWayWhateverTimeWasAskedForLast) {
    Use(MakeRig());
    // Both feet are planted on a box that rises by 300 between frames 0 and 60, so a figure worked
    // out at the wrong time would give a clearly different height.
    Run("lift = newBox [60, 60, 2]; attach rig lift\n"
        "for part in #[#lleg, #rleg] { foot = kavel.getNode com part link:3\n"
        "foot.selected = true; com.osObject = lift; foot.selected = false\n"
        "within animate:true time:0f { kavel.setPlantedKey foot } }\n"
        "within animate:true time:0f { kavel.setKey rig true true true; lift.position = [0, 0, 0] }\n"
        "within animate:true time:60f { lift.position = [0, 0, 300] }\n"
        "function grow { com.figureMode = true; com.height = com.height * 1.2; com.figureMode = false }");
    const std::string grown = Run("grow(); (kavel.getKey (kavel.getVerticalControl com) 1).z");
    // The loop undoes the growth, so the first height may be at most 190 and 1.2 times it must be
    // more. Asking for the foot at frame 60 then makes the raised box the last thing that was
    // worked out.
    Run("while com.height > 190 { undo() }; com.figureMode = false; within time:60f { foot.position }");
    EXPECT_EQ(Run("grow(); (kavel.getKey (kavel.getVerticalControl com) 1).z"), grown);
}

TEST_F(RigProperties, RefuseWhatDoesNotFit) {
    KavMaster& rig = Use(MakeRig());
    const std::string FIGURE = "This can only be changed in figure mode.";
    // The order of the checks shows here: tailLinks = 9 is out of range and says so even outside
    // figure mode, while 3 would fit and meets the mode's refusal. The limits are tried close by,
    // 0.0099 against 0.01 and 1 against 2.
    const std::pair<const char*, std::string> CASES[] = {
        {"bodyType = 7", "The value of bodyType must lie between 0 and 3"},
        {"gravAccel = 0.0099", "The value of gravAccel must be at least 0.01f"},
        {"arms = \"two\"", FIGURE},  // before the value is looked at
        {"tailLinks = 9", "The value of tailLinks must lie between 0 and 5"},
        {"tailLinks = 3", FIGURE},
        {"shortThumb = true", "Only hands with knuckles have a short thumb."},
        {"fsGaitMode = \"walk\"", "A gait is #walk, #run or #jump, not walk"},
        {"fsAppendState = true", "The rig's mode doesn't allow this. It needs this mode: footstepMode"},
        {"fsGroundDuration = 1", "The value of fsGroundDuration must be at least 2"},
        {"headObject = 3", "cannot convert 3 to Node"},
        {"rootNode = rig", "This property can only be read: #rootNode"},
    };
    for (const auto& [change, error] : CASES)
        EXPECT_EQ(Run(std::string("com.") + change), "1: " + error) << change;
    // The refused changes must not have reached the record: the rig still has no tail.
    EXPECT_EQ(GetLinkCount(*rig.records.record, part::Tail), 0);
}

TEST_F(RigProperties, LeaveModesThatCannotBeEnteredNow) {
    Use(MakeWalkingRig());
    // Turning the walk into free motion takes away what footstep mode works on. It must still be
    // possible to leave the mode, though it couldn't be entered again.
    EXPECT_EQ(Run("com.footstepMode = true; kavel.convertToFreeForm com; com.footstepMode = false"), "false");
    EXPECT_EQ(Run("com.footstepMode"), "false");
    EXPECT_EQ(Run("com.footstepMode = false"),
              "1: This mode can't be switched now. The rig moves without footsteps. kavel.convertToFootSteps "
              "makes some.")
        << "it isn't on";
    // The first half of the script succeeds, so the rig is in figure mode from here on.
    EXPECT_EQ(Run("com.figureMode = true; com.inPlaceMode = true"),
              "1: This mode can't be switched now. Leave this mode first: figureMode");
    // Leaves figure mode while rubber band mode is on, so that switching the latter off afterwards
    // must work and not be refused.
    Run("com.figureMode = true; com.rubberBandMode = true; com.figureMode = false");
    EXPECT_EQ(Run("com.rubberBandMode = false; com.rubberBandMode"), "false");
}

}  // namespace
