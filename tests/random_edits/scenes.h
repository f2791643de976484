// What random edits begin with: functions and files that are there, and the scenes' own lines. These are
// written as those of edits.h.
#pragma once

#include <string>
#include <vector>

// Known to every sequence, as is the folder of the files. Clips of flows are looked for in others.
inline const char* const kFunctions = R"(
function walk rig gait steps {
    rig.footstepMode = true
    row = kavel.getMultipleFSParams gait
    row.numFootsteps = steps
    kavel.addMultipleFootprints rig row
    kavel.newFootprintKeys rig
    rig.footstepMode = false
}
function stride rig gait length rise {
    rig.footstepMode = true
    row = kavel.getMultipleFSParams gait
    row.numFootsteps = 4
    row.autoTiming = false
    row.interpTiming = true
    row.paramStrideLength1 = length
    row.paramStrideLength2 = length / 2
    row.actualStrideHeight2 = rise
    row.cycle2 = 12f
    row.alternate = rise < 5
    row.multiInsertInTime = rise > 6
    kavel.addMultipleFootprints rig row
    kavel.newFootprintKeys rig
    rig.footstepMode = false
}
function move node by frame {
    within animate:true time:frame {
        p = kavel.getTransform node #pos
        size = node.controller.rootNode.controller.height
        size = if size < 10 { 0.01 } else { 1.0 }
        kavel.setTransform node #pos [p[1] + size * by[1], p[2] + size * by[2], p[3] + size * by[3]] true
    }
}
function turn node by frame {
    within animate:true time:frame { kavel.setTransform node #rotation by true }
}
function keyAll rig frame {
    within animate:true time:frame {
        for part in #[#larm, #rarm, #lleg, #rleg, #spine, #pelvis, #head, #vertical, #horizontal, #turn] {
            kavel.setKey (kavel.getNode rig part) true true true
        }
    }
}
function later rig time {
    for track in #[kavel.getHorizontalControl rig, kavel.getVerticalControl rig, kavel.getTurnControl rig] {
        kavel.moveKeys track time
    }
    for part in #[#larm, #rarm, #lleg, #rleg, #spine, #tail, #head, #pelvis, #pony1, #pony2, #prop1] {
        node = kavel.getNode rig part
        if node != undefined { kavel.moveKeys node.controller time }
    }
}
function ask rig node frame {
    within time:frame {
        kavel.getTransform node #pos
        kavel.getTransform node #rotation
        kavel.getParentNodeRot node
        kavel.getParentNodePos node
        kavel.getRotParentNode node
        kavel.getPosParentNode node
        kavel.getCurrentRange rig
        kavel.getIKActive rig 5
        kavel.getClipAtTime rig frame
        kavel.getCurrentClip rig
        kavel.getRetargetRefKav rig
        kavel.getPelvisVal (kavel.getNode rig #pelvis)
        for limb in #[#larm, #lleg] {
            joint = kavel.getNode rig limb link:2
            if joint != undefined {
                kavel.getHingeVal joint
                kavel.getLimbRetargetState joint
                if limb == #larm { kavel.getClavicleVals joint }
                for i in range 1 (kavel.numTwistPoses joint) {
                    kavel.getTwistPoseTwist joint i
                    kavel.getTwistPoseBias joint i
                }
            }
        }
        if rig.legLinks == 4 { kavel.getHorseAnkleVal (kavel.getNode rig #lleg) }
        toe = kavel.getNode rig #rtoes
        if toe != undefined { kavel.getFingerVal toe }
        GetMixerInterval rig.mixer
        for i in range 1 rig.mixer.numTrackgroups {
            group = getTrackgroup rig.mixer i
            GetTrackgroupInterval group
            for k in range 1 group.numTracks {
                GetTrackInterval (getTrack group k)
                if (getTrack group k).numClips > 0 {
                    clip = getClip (getTrack group k) 1
                    GetWeightAtTime clip frame
                    localToGlobal clip 10
                    GetOrgTimeAtWarpedTime clip frame
                }
            }
        }
    }
}
function wave rig {
    keyAll rig 0f
    keyAll rig 30f
    keyAll rig 60f
    move (kavel.getNode rig #rarm link:4) [20, -10, 60] 30f
    move (kavel.getNode rig #larm link:4) [25, 10, 30] 30f
    move (kavel.getNode rig #lleg link:3) [20, 0, 12] 30f
    turn (kavel.getNode rig #spine link:2) (quat 0.1 0.1 0.1 0.98) 30f
}
function outing rig {
    flow = rig.motionFlow
    if flow.snippets.count < 2 { loadMoFlowFile flow "flow.mfe" }
    flow.activeScript = addScript flow "outing"
    for i in #[1, 2, 1] { addSnippet flow.activeScript flow.snippets[i] }
    computeAnimation flow
    rig.motionMode = true
}
function mixed rig {
    loadMixFile rig.mixer "mix.mix"
    themixer.addMixerToDisplay rig
    rig.mixerMode = true
}
function crossed rig {
    mixed rig
    track = getTrack (getTrackgroup rig.mixer 1) 1
    track.tracktype = #transtrack
}
function juggle rig {
    prop = kavel.getNode rig #prop1
    for time in #[0f, 20f, 50f] { within animate:true time:time { kavel.setKey prop true true true } }
    move prop [10, 20, 5] 20f
    key = kavel.getKey prop.controller 2
    key.posSpace = 2
}
function spread rig time {
    rig.figureMode = true
    wing = kavel.createXtra rig 2 "Wing"
    kavel.createXtraOpposite wing true
    rig.figureMode = false
    turn wing (quat 0.2 0 0 0.98) time
    turn wing (quat 0 0.2 0 0.98) 30f
    return wing
}
function stage {
    themixer.addTavoMixer #[findNode "Ball"] "Things"
    track = getTrack (getTrackgroup (themixer.getTavoMixer 1) 1) 1
    appendTavoClip track "ball.tva" 0f
    appendTavoClip track "ball.tva" 5f
}
function bury rig by {
    kavel.createLayer rig 1 "bow"
    move (kavel.getNode rig #horizontal) by 0f
    for limb in #[#lleg, #rleg] { kavel.setLimbRetargetState (kavel.getNode rig limb) true }
}
function record rig {
    kavel.loadMocapFile rig "person.bvh"
}
function third object {
    rig = (kavel.createNew 150 180 [-80, 20, 0]).controller
    wave rig
    hold (kavel.getNode rig #larm link:4) object
    return rig
}
function hold hand object {
    hand.selected = true
    hand.controller.rootNode.controller.osObject = object
    hand.selected = false
    within animate:true time:0f { kavel.setPlantedKey hand }
    within animate:true time:60f { kavel.setPlantedKey hand }
}
)";

// Files that are there to be loaded; they are made once.
inline const char* const kFiles = R"(
clip = (kavel.createNew 180 0 [0, 0, 0]).controller
walk clip #walk 8
kavel.saveKavFile clip "walk.kav"
kavel.saveStpFile clip "steps.stp"
kavel.clearAllAnimation clip
walk clip #run 8
kavel.saveKavFile clip "run.kav"
kavel.clearAllAnimation clip
wave clip
kavel.saveKavFile clip "wave.kav"
tall = (kavel.createNew 230 0 [0, 0, 0] tailLinks:4 legLinks:4 spineLinks:3 fingers:2).controller
tall.figureMode = true
kavel.saveFigFile tall "tall.fig"
tall.figureMode = false
wave tall
kavel.saveKavFile tall "tall.kav"
kavel.createLayer tall 1 "up"
move (kavel.getNode tall #rarm link:4) [0, 0, 30] 20f
kavel.saveKavelAnimationLayer tall "layer.kav" 1
kavel.saveKavFile tall "layered.kav"
talent = (kavel.createNew 170 0 [0, 0, 0] spineLinks:3).controller
kavel.saveTalentFigFile talent "talent.fig"
delete talent.rootNode
poses = kavel.createCopyCollection clip "Filed"
within time:30f { kavel.copyKavPose clip poses #snapNone }
kavel.saveCopyPasteFile clip "poses.cpy"
clip.motionFlow.activeScript = addScript clip.motionFlow "outing"
for file in #["walk.kav", "run.kav", "walk.kav"] {
    addSnippet clip.motionFlow.activeScript (newSnippet clip.motionFlow (folder + file) [20, 20])
}
computeAnimation clip.motionFlow
saveMoFlowFile clip.motionFlow "flow.mfe"
appendTrackgroup clip.mixer
appendClip (getTrack (getTrackgroup clip.mixer 1) 1) (folder + "walk.kav") true 0f
appendClip (getTrack (getTrackgroup clip.mixer 1) 1) (folder + "wave.kav") true 0f
saveMixFile clip.mixer "mix.mix"
ball = newBox [9, 9, 9]
ball.name = "Ball"
within animate:true time:0f { ball.position = [0, 0, 50] }
within animate:true time:60f { ball.position = [90, 20, 80] }
saveAnimation "ball.tva" #[ball]
)";

// A scene that is merged into others.
inline const char* const kGuest = R"(
guest = (kavel.createNew 150 180 [-90, 10, 0] tailLinks:2).controller
guest.rootName = "Guest"
wave guest
crate = newBox [9, 9, 9]
crate.name = "Crate"
crate.position = [-90, 60, 90]
hold (kavel.getNode guest #rarm link:4) crate
saveScene "guest.scene"
)";

// A sequence begins with one line of each group.
inline const std::vector<std::vector<std::string>> kScenes = {
    {"ada = (kavel.createNew 180 0 [0, 0, 0]).controller",
     "ada = (kavel.createNew 180 0 [0, 0, 0] tailLinks:3 ponytail1Links:2 prop1Exists:true).controller",
     "ada = (kavel.createNew 180 0 [0, 0, 0] fingers:2 toes:1 toeLinks:1).controller",
     "ada = (kavel.createNew 110 0 [0, 0, 0] legLinks:4 foreFeet:true tailLinks:4 neckLinks:3).controller",
     "ada = (kavel.createNew 1.8 0 [0, 0, 0] tailLinks:2 prop1Exists:true).controller"},
    {"walk ada #walk 6", "walk ada #run 6", "walk ada #jump 4", "wave ada", "wave ada",
     "kavel.loadKavFile ada \"tall.kav\"", "kavel.loadMocapFile ada \"person.bvh\"",
     "kavel.loadMocapFile ada \"markers.qmr\"",
     "kavel.loadMocapFile ada \"person.bvh\"; ada.figureMode = true; ada.prop1Exists = true; ada.figureMode "
     "= false; "
     "juggle ada"},
    {"bo = (kavel.createNew 160 90 [120, 0, 0] legLinks:4 tailLinks:2).controller",
     "bo = (kavel.createNew 120 0 [60, 40, 0] spineLinks:2 neckLinks:2 forearmTwistLinks:2 "
     "thighTwistLinks:2).controller",
     "bo = (kavel.createNew 200 -90 [0, 90, 0] arms:false).controller"},
    {"wave bo", "wave bo", "walk bo #walk 4", ""},
    {"hold (kavel.getNode bo #rarm link:4) (kavel.getNode ada #larm link:4)",
     "hold (kavel.getNode bo #rleg link:3) (kavel.getNode ada #head)",
     "bo.headObject = kavel.getNode ada #rarm link:4", "", ""},
    {"hold (kavel.getNode ada #larm link:4) (kavel.getNode bo #rleg link:3)",
     "hold (kavel.getNode ada #rarm link:4) (kavel.getNode bo #larm link:4)",
     "ada.headObject = kavel.getNode bo #lleg link:3", "", "", ""},
    {"juggle ada", "", "", ""},
    {"merge", "clone ada", "cy = third (kavel.getNode bo #larm link:4)",
     "cy = third (kavel.getNode bo #head)", "", "", "", ""},
    {"kavel.createLayer ada 1 \"up\"", "kavel.createLayer bo 1 \"up\"", "", "", "bo.sepArmsTracks = true",
     "ada.sepLegsTracks = true", "ada.sepSpineTracks = true",
     "kavel.setEulerActive (kavel.getNode ada #larm) #xyz",
     "kavel.setEulerActive (kavel.getNode ada #lleg) #zyx"},
    {"ball = newBox [9, 9, 9]; ball.name = \"Ball\"; ball.position = [40, 30, 110]"},
    {"cart = newBox [30, 30, 9]; cart.name = \"BallCart\"; attach ball cart", "", ""},
    {"stage()", "", ""},
    {"share", "", ""},
    {"copies = kavel.createCopyCollection $rig \"Copies\"; pose = kavel.copyKavPose $rig copies #snapNone; "
     "posture = kavel.copyKavPosture $rig copies #[kavel.getNode $rig #lleg, kavel.getNode $rig #head] "
     "#snapNone; "
     "track = kavel.copyKavTrack $rig copies #[kavel.getNode $rig #larm, kavel.getNode $rig #spine] "
     "#snapNone",
     ""},
    {"outing ada", "outing ada; outing bo", "mixed ada", "", "", ""},
    {"outing bo", "", "", ""},
    {"panel motion", "panel motion", "panel motion", ""},
    {"click ada 8.1", "click ada 0.3", "click ada 13.0", "click ada 4.2", "click bo 5.2", "click bo 12.0",
     ""},
    {"themixer.showMixer()", "press 418 2089 -- Motion Flow: the graph", "KavWorkBench.Open()", "", ""},
    {"ada.displayTrajectories = true", "", ""},
    {"curves 4", "", ""},
    {"time $1..60", "time $1..60", ""},  // as animators work: somewhere in the motion, and with keys
    {"animate on", ""},
};

// Something for each line of the table to work at: a rig that walks, and one that waves on two layers.
inline const char* const kSomethingForEach[] = {
    "ada = (kavel.createNew 180 0 [0, 0, 0] tailLinks:3 ponytail1Links:2 "
    "prop1Exists:true).controller",
    "bo = (kavel.createNew 180 0 [0, 90, 0] tailLinks:3 ponytail1Links:2 "
    "prop1Exists:true).controller",
    "walk ada #walk 5",
    "wave bo",
    "kavel.createLayer bo 1 \"up\"",
    "wave bo",
    "kavel.setCurrentLayer bo 0",
    "panel motion",
    "click bo 0.3",
    "newSnippet ada.motionFlow \"walk.kav\" [20, 20]",
    "ada.motionFlow.activeScript = addScript ada.motionFlow \"tour\"",
    "addSnippet ada.motionFlow.activeScript ada.motionFlow.snippets[1]",
    "newSnippet bo.motionFlow \"walk.kav\" [20, 20]",
    "bo.motionFlow.activeScript = addScript bo.motionFlow \"tour\"",
    "mixed ada; ada.mixerMode = false",
    "mixed bo; bo.mixerMode = false",
    "ada.figureMode = true; wing = kavel.createXtra ada 2 \"Wing\"; ada.figureMode = false",
    "pose = kavel.copyKavPose ada (kavel.createCopyCollection ada \"Poses\") #snapNone",
    "track = kavel.copyKavTrack ada (kavel.createCopyCollection ada \"Tracks\") "
    "#[kavel.getNode ada #larm] #snapNone",
    "ball = newBox [9, 9, 9]; ball.name = \"Ball\"",
    "stage()",
};

// What users work at for a while: lines that it begins with, and the edits and controls that contain one of
// these.
struct Subject {
    // These run in order, since later lines lean on what earlier ones made: cy must exist from "cy
    // = third (...)" before a hold can name cy, and "crossed $rig" must have loaded a mix and
    // turned its first track into a transition track before a transition is picked. The list may
    // be empty, and then the subject starts from the scene as it is. The comma between two entries
    // matters, because string literals without one join into a single line. The pointers refer to
    // literals, which live as long as the program, so nothing here is freed.
    std::vector<const char*> begin;
    // One regular expression, its alternatives split by bars and written as it reads after C++
    // takes one backslash away: "\\$mclip" finds the text $mclip, where a bare $ would mean the
    // end of the line. A leading ^ ties a word to the start, so "^mix " finds "mix things
    // transition" but not "themixer". The blanks around " (425|564) " keep the number whole: 425
    // is found in "press 425 1", not in "press 4251 1", nor where it ends the line. Forms like
    // "[lL]ayer" and "ollapse" cover both cases of a first letter. An empty expression is found in
    // every line, so it narrows nothing.
    const char* lines;
};
// Each entry gives begin first and lines second, by position, so a new member of Subject belongs
// after these two. Some entries share a beginning and differ in width: the second mixer entry
// keeps only the part of the first that has "^mix ", the grabs, the menus and the two numbers, so
// those come up more often. The two that begin with cy repeat the motion flow and mixer
// expressions with "^time" added, while a third rig holds on to an arm of $rig. The entry with
// four holds ties $rig and $other to each other and to cy, so an edit to one can reach the rest.
inline const Subject kSubjects[] = {
    {{"mixed $rig", "themixer.showMixer()"},
     "mixer|\\$mclip|\\$mtrack|\\$tg|^mix |dragclip|grab|menu (edge|name|band)| (425|564) "},
    {{"mixed $rig", "themixer.showMixer()"}, "^mix |grab|menu (edge|name|band)| (425|564) "},
    {{"stage()", "themixer.showMixer()"}, "\\$things|TavoMixer|Ball|^mix |grab"},
    {{"crossed $rig", "themixer.showMixer()", "mix $rig transition 40039 -- Mixer"},
     "transition|[tT]rans[A-Z]|moveClip| 585 |grab (edge|band|transition)|undo"},
    {{"stage()", "$things.tracktype = #transtrack", "themixer.showMixer()",
      "mix things transition 40039 -- Mixer"},
     "transition|\\$things| 639 |grab (edge|band|transition)|Ball|undo"},
    {{"outing $rig", "press 418 2089"},
     "motionFlow|\\$script|\\$snippet|\\$way| (418|226|233|234) |\\$drawn|menu (clip|arrow)"},
    {{"kavel.createLayer $rig 1 \"up\""}, "[lL]ayer|ollapse|etarget|\\$limb|^move | 303 "},
    {{"walk $rig #walk 5"}, "\\$steps|ootstep|ootprint|stride|tread|^step | (148|150|302) "},
    {{}, "^(section|keys|copykeys|curve|bend|value|handle|params|later)|\\$key| (316|413|414) "},
    {{"KavWorkBench.Open()"}, "KavF|KavA|KavW|^filter|^repair| (547|549|550|555|556|557|595) |action curves"},
    {{"copies = kavel.createCopyCollection $rig \"Copies\"; pose = kavel.copyKavPose $rig copies #snapNone"},
     "[cC]opy|paste|[mM]irror| 609 "},
    {{"$rig.figureMode = true"}, "figured|wing|igFile|\\$xtra|Twist| (203|214|608|650|652|632) "},
    {{"kavel.createPosSubAnims $rig (findNode \"Ball\").controller[1] true"}, "SubAnim|hold |Ball|KavFilter"},
    {{}, " then "},
    {{"cy = third (kavel.getNode $rig #larm link:4)", "outing $rig"},
     "^time|motionFlow|\\$script|\\$snippet|\\$way| (418|226|233|234) |\\$drawn|menu (clip|arrow)"},
    {{"cy = third (kavel.getNode $rig #larm link:4)", "mixed $rig"},
     "^time|mixer|\\$mclip|\\$mtrack|\\$tg|^mix |dragclip|grab|menu (edge|name|band)| (425|564) "},
    // One rig has a pose without keys, while the other one is edited.
    {{"animate off", "click $other $heldpart then drag turn 20 0 0", "click $rig 0.3"}, ""},
    // Most edits are refused.
    {{"outing $rig"}, ""},
    {{"mixed $rig"}, ""},
    {{"share", "outing $rig", "outing $other", "press 418 2089"},
     "shared|motionFlow|\\$script|\\$snippet|\\$way|figured| (418|226|233|234|420) |\\$drawn|undo"},
    {{"hold (kavel.getNode $rig $end) (kavel.getNode $other #larm link:4)",
      "hold (kavel.getNode $other $end) (kavel.getNode $rig $end)",
      "cy = third (kavel.getNode $rig #larm link:4)",
      "hold (kavel.getNode $rig $end) (kavel.getNode cy #rarm link:4)"},
     "^(move|turn|drag|keys|later|section|time|undo|redo)|hold |tach |cy |\\$limb|figured|[lL]ayer|rate"},
    {{"rate $15..60"}, "rate|time|Time|[fF]rame|KavFile|record|undo|redo|^(keys|section|step|stride|later)"},
    {{"record $rig"}, "mocap|apture|Buffer|record|alent| 275 "},
};

// Another scene, which is always the same whatever was done in the one before.
inline const char* const kNextScene[] = {
    "panel motion",
    "ada = (kavel.createNew 180 0 [0, 0, 0] tailLinks:3 ponytail1Links:2 prop1Exists:true).controller",
    "bo = (kavel.createNew 160 90 [120, 0, 0] legLinks:4 tailLinks:2).controller",
    "walk ada #walk 5",
    "stride ada #run 0.8 2",
    "juggle ada",
    "wave bo",
    "kavel.createLayer bo 1 \"up\"",
    "pose = kavel.copyKavPose ada (kavel.createCopyCollection ada \"Copies\") #snapNone",
    "within animate:true time:25f { kavel.pasteKavPose bo pose false #pstDefault true true true false }",
    "click ada 0.3",
    "animate on",
    "drag move 3 0 4",
    "bo.figureMode = true; bo.height = 170; bo.figureMode = false",
    "create 320 300 90",
    "outing bo",
};
