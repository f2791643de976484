// Rows of edits that once broke a rule, as they were shrunk, for faults that no other test would meet.
#pragma once

#include "tests/random_edits/random_lines.h"

namespace {

const Lines kMendedRows[] = {
    // The mix behind the mixdown kept the figure from before the recording.
    {"bo = (kavel.createNew 120 0 [60, 40, 0]).controller", "mixed bo", "accept mix bo mixer 40083",
     "record bo", "undo", "redo"},
    // A limb that may not be keyed was anchored while the user was told so.
    {"ada = (kavel.createNew 110 0 [0, 0, 0] legLinks:4 foreFeet:true tailLinks:4 neckLinks:3).controller",
     "walk ada #jump 4", "bo = (kavel.createNew 160 90 [120, 0, 0] legLinks:4 tailLinks:2).controller",
     "hold (kavel.getNode bo #rarm link:4) (kavel.getNode ada #larm link:4)", "panel motion", "time 35",
     "accept press 303 1349", "press 138 2047"},
    // A refused collapse dropped the pose that has no keys.
    {"ada = (kavel.createNew 1.8 0 [0, 0, 0] tailLinks:2 prop1Exists:true).controller",
     "kavel.createLayer ada 1 \"up\"", "mixed ada",
     "kavel.setTransform (kavel.getNode ada #head) #rotation (quat 0.1 -0.2 0.3 0.93) false",
     "kavel.collapseAtLayer ada 0"},
    // Collapsing a track that isn't there did so, too.
    {"bo = (kavel.createNew 160 90 [120, 0, 0] legLinks:4 tailLinks:2).controller",
     "kavel.createLayer bo 1 \"up\"", "click bo 0.3", "drag move -6 -3 -1",
     "KavFilter.collapsePosSubAnim #[(kavel.getNode bo #horizontal), (kavel.getNode bo #larm link:4)] false "
     "true"},
    // The clips of a flow left a prop where its deleted keys had put it.
    {"ada = (kavel.createNew 180 0 [0, 0, 0]).controller",
     "ada.figureMode = true; ada.prop1Exists = true; ada.figureMode = false", "juggle ada", "time 4",
     "outing ada", "kavel.clearAllAnimation ada"},
    // Two rigs hold on to each other: a posture that was made to solve a key counted as an edited pose.
    {"ada = (kavel.createNew 180 0 [0, 0, 0]).controller",
     "bo = (kavel.createNew 120 0 [60, 40, 0]).controller",
     "hold (kavel.getNode ada #larm link:4) (kavel.getNode bo #rleg link:3)",
     "ball = newBox [9, 9, 9]; ball.name = \"Ball\"; ball.position = [40, 30, 110]",
     "kavel.createPosSubAnims bo (findNode \"Ball\").controller[1] true",
     "hold (kavel.getNode bo #larm link:4) (kavel.getNode ada #larm link:4)",
     "kavel.collapseAllPosSubAnims bo false false"},
    // A copied rig was shown without its extra tracks, and its feet were never solved with them.
    {"ada = (kavel.createNew 180 0 [0, 0, 0] tailLinks:2 prop1Exists:true).controller", "walk ada #walk 4",
     "ball = newBox [9, 9, 9]; ball.name = \"Ball\"; ball.position = [4, 3, 11]",
     "kavel.createPosSubAnims ada (findNode \"Ball\").controller[1] true", "click ada 0.0",
     "shift drag move 50 -8 9"},
    // A motion that begins with the legs over the head was taken for that of a figure whose knees bend back.
    {"ada = (kavel.createNew 180 0 [0, 0, 0]).controller",
     "for side in #[#rleg, #lleg] { within animate:true time:0f { kavel.setTransform (kavel.getNode ada side "
     "link:1) "
     "#rotation (quat 0 0.98 0 -0.17) true } }",
     "wave ada"},
    // The feet of a motion that was taken over from a larger rig lost their hold in a file.
    {"ada = (kavel.createNew 110 0 [0, 0, 0] legLinks:4 foreFeet:true tailLinks:4 neckLinks:3).controller",
     "kavel.loadMocapFile ada \"markers.qmr\"",
     "bo = (kavel.createNew 160 90 [120, 0, 0] legLinks:4 tailLinks:2).controller", "walk bo #walk 4",
     "kavel.setRetargetRefKav ada bo.rootNode"},
    // A rig that was deleted in figure mode went on hiding the extra tracks of others.
    {"ada = (kavel.createNew 180 0 [0, 0, 0]).controller",
     "bo = (kavel.createNew 160 90 [120, 0, 0]).controller",
     "ball = newBox [9, 9, 9]; ball.name = \"Ball\"; ball.position = [40, 30, 110]",
     "kavel.createPosSubAnims ada (findNode \"Ball\").controller[1] false", "bo.figureMode = true",
     "delete bo.rootNode"},
    // A message for each key that a mixed rig didn't take, and then the extra tracks were off.
    {"ada = (kavel.createNew 110 0 [0, 0, 0] legLinks:4 foreFeet:true tailLinks:4 neckLinks:3).controller",
     "ball = newBox [9, 9, 9]; ball.name = \"Ball\"; ball.position = [40, 30, 110]", "stage()", "mixed ada",
     "kavel.createPosSubAnims ada (findNode \"Ball\").controller[1] true",
     "kavel.collapseAllPosSubAnims ada true true"},
    // Two rigs hold each other's hands, and one plays its flow: keys that hold on to its hand were solved
    // while it was being posed, for a place that it doesn't have.
    {"ada = (kavel.createNew 180 0 [0, 0, 0]).controller",
     "bo = (kavel.createNew 120 0 [60, 40, 0]).controller",
     "hold (kavel.getNode bo #rarm link:4) (kavel.getNode ada #larm link:4)",
     "hold (kavel.getNode ada #rarm link:4) (kavel.getNode bo #larm link:4)", "outing ada",
     "bo.headObject = kavel.getNode bo #rarm link:4"},
    // Keys of one rig were solved with the extra tracks of all, and another one's pose was then taken to have
    // them.
    {"ada = (kavel.createNew 180 0 [0, 0, 0] fingers:2 toes:1 toeLinks:1).controller",
     "bo = (kavel.createNew 160 90 [120, 0, 0] legLinks:4 tailLinks:2).controller", "walk bo #walk 4",
     "ball = newBox [9, 9, 9]; ball.name = \"Ball\"; ball.position = [40, 30, 110]", "click ada 13.0",
     "kavel.createPosSubAnims ada (findNode \"Ball\").controller[1] true", "drag move 12 -8 8",
     "ada.enableSubAnims = false"},
    // A transition of what carries a rig was undone, but not the keys that hold on to that rig.
    {"bo = (kavel.createNew 160 90 [120, 0, 0]).controller", "cy = third (kavel.getNode bo #larm link:4)",
     "ball = newBox [9, 9, 9]; ball.name = \"Ball\"; ball.position = [40, 30, 110]", "stage()",
     "(getTrack (getTrackgroup (themixer.getTavoMixer 1) 1) 1).tracktype = #transtrack",
     "mix things transition 40039 -- Mixer", "attach bo.rootNode (findNode \"Ball\")", "press 639 1296"},
    // Hidden extra tracks of a mixed rig were seen while it got its keys, and stayed in the rig that it holds
    // on to.
    {"ada = (kavel.createNew 110 0 [0, 0, 0] legLinks:4 foreFeet:true tailLinks:4 neckLinks:3).controller",
     "bo = (kavel.createNew 160 90 [120, 0, 0] legLinks:4 tailLinks:2).controller",
     "hold (kavel.getNode ada #rarm link:4) (kavel.getNode bo #larm link:4)",
     "ball = newBox [9, 9, 9]; ball.name = \"Ball\"; ball.position = [40, 30, 110]", "mixed ada", "outing bo",
     "time 53",
     "KavFilter.createPosSubAnim #[(kavel.getNode bo #neck), (kavel.getNode bo #larm link:4)] (findNode "
     "\"Ball\").controller[1] false",
     "kavel.createPosSubAnims ada (findNode \"Ball\").controller[1] false"},
    // A part got the key that its extra track needs when somebody looked at a time where it may be keyed.
    {"ada = (kavel.createNew 180 0 [0, 0, 0] tailLinks:3 ponytail1Links:2 prop1Exists:true).controller",
     "walk ada #jump 4", "ball = newBox [9, 9, 9]; ball.name = \"Ball\"; ball.position = [40, 30, 110]",
     "time 31", "kavel.createPosSubAnims ada (findNode \"Ball\").controller[1] true"},
    // A hidden extra track that began to turn a pelvis set its key in another rig's edit.
    {"ada = (kavel.createNew 1.8 0 [0, 0, 0] tailLinks:2 prop1Exists:true).controller",
     "bo = (kavel.createNew 200 -90 [0, 90, 0] arms:false).controller",
     "ball = newBox [9, 9, 9]; ball.name = \"Ball\"; ball.position = [40, 30, 110]", "outing ada",
     "KavFilter.createRotSubAnim #[(kavel.getNode bo #pelvis), (kavel.getNode bo #rleg link:3)] (findNode "
     "\"Ball\").controller[2] false",
     "within animate:true time:60f { kavel.setRotSubAnim bo (quat 0 0 0.2 0.98) (kavel.getNode bo #pelvis) "
     "false }",
     "ada.figureMode = true; ada.toeLinks = 2; ada.figureMode = false"},
    // What a hand follows was linked to that hand, and the opened scene had lost the rig.
    {"bo = (kavel.createNew 120 0 [60, 40, 0]).controller",
     "ball = newBox [9, 9, 9]; ball.name = \"Ball\"; ball.position = [40, 30, 110]",
     "hold (kavel.getNode bo #rarm link:4) (findNode \"Ball\")",
     "attach (findNode \"Ball\") (kavel.getNode bo #rarm link:4)"},
    // An arm moves with its clavicle's angles in the figure, and curves didn't know.
    {"bo = (kavel.createNew 200 -90 [0, 90, 0]).controller", "curves 4",
     "bo.figureMode = true; kavel.setTransform (kavel.getNode bo #larm link:1) #rotation "
     "(quat 0 0.25 0 0.97) false; bo.figureMode = false"},
    // A pose without keys was dropped by an edit of something else, if somebody had asked for another time.
    {"bo = (kavel.createNew 120 0 [60, 40, 0]).controller", "cy = third (kavel.getNode bo #larm link:4)",
     "outing bo", "panel motion then click bo 13.0 then drag turn -4 0 0", "kavel.mirror bo",
     "addTransition bo.motionFlow.snippets[1] bo.motionFlow.snippets[2] true"},
    // A script goes on behind a new transition. Who holds on to the rig didn't follow it.
    {"bo = (kavel.createNew 120 0 [60, 40, 0]).controller", "cy = third (kavel.getNode bo #larm link:4)",
     "outing bo", "bo.motionFlow.snippets[1].end = 40", "time 70",
     "deleteTransitionsTo bo.motionFlow.snippets[1] bo.motionFlow.snippets[2]",
     "addTransition bo.motionFlow.snippets[1] bo.motionFlow.snippets[2] true"},
    // One of two rigs that were dragged together refused its key. The other one got his, and undo left it.
    {"ada = (kavel.createNew 180 0 [0, 0, 0]).controller",
     "bo = (kavel.createNew 120 0 [60, 40, 0]).controller", "outing ada", "animate on",
     "click ada 13.0 then click+ bo 13.0 then drag turn -4 0 0"},
    // Undo brought back the figure from before the file, but not the mixdown that was shown.
    {"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "mixed ada",
     "mixdown ada.mixer true true 0 true 166.0; ada.mixer.mixType = #mixdown",
     "kavel.loadKavFile ada \"tall.kav\" #matchFileStruct"},
    // A script that saved the scene left an empty step, and what had been undone was lost.
    {"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "ada.figureMode = true"},
    // A layer kept the gravity of the figure that its file was made for, and the opened scene told that one.
    {"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "kavel.createLayer ada 1 \"up\"",
     "kavel.loadKavelAnimationLayer ada \"layer.kav\" 1"},
    // A clip edited in place lost the pose of its tracks without keys when undo began the edit anew.
    {"ada = (kavel.createNew 180 0 [0, 0, 0]).controller",
     "outing ada then panel motion then click ada 0.3 then choose 418 1247 2 then press 418 2094",
     "press 138 2172", "addScript ada.motionFlow \"o\""},
    // Undo brought back the path of a figure, while the script held the feet of another one.
    {"ada = (kavel.createNew 1.8 0 [0, 0, 0]).controller", "share", "outing ada", "ada.motionMode = false",
     "kavel.loadMocapFile ada \"person.bvh\""},
    // Whoever ended a pick could anchor limbs on a layer.
    {"ada = (kavel.createNew 180 0 [0, 0, 0]).controller",
     "panel motion then click ada 0.3 then press 414 1072 then kavel.createLayer ada 1 \"up\" then click "
     "nothing"},
    // A foot that was moved, and not keyed, fell back as the rig was shown in place, since its hand holds on
    // to
    // another rig.
    {"ada = (kavel.createNew 180 0 [0, 0, 0]).controller",
     "bo = (kavel.createNew 120 0 [60, 40, 0]).controller",
     "hold (kavel.getNode ada #rarm link:4) (kavel.getNode bo #larm link:4)",
     "panel motion then click ada 4.2 then press 316 2129 then drag move 8 0 0",
     "click ada 2.0 then ada.inPlaceXMode = true then drag move -10 6 0 then ada.inPlaceXMode = false"},
    // A clip edited in place lost its pose without keys: when the mixer was undone, and when a script was
    // redone.
    {"ada = (kavel.createNew 180 0 [0, 0, 0]).controller",
     "outing ada then panel motion then click ada 0.3 then choose 418 1247 2 then press 418 2094",
     "click ada 8.1 then drag turn -15 0 0", "addScript ada.motionFlow \"o\"", "ada.mixerMode = true"},
    // Whoever wrote a motion to a file left the sizes of another time, as extra tracks had them there.
    {"ada = (kavel.createNew 180 0 [0, 0, 0]).controller",
     "ball = newBox [9, 9, 9]; ball.name = \"Ball\"; ball.position = [40, 30, 110]",
     "kavel.createScaleSubAnims ada (findNode \"Ball\").controller[3] false",
     "for size in #[[0, 1.2], [30, 1]] { within animate:true time:(size[1] * 1f) { kavel.setScaleSubAnim ada "
     "[size[2], 1, 1] (kavel.getNode ada #rleg link:3) } }",
     "time 43", "kavel.saveKavFile ada \"own.kav\""},
    // Redo made a rig taller whose spine an extra track lifts.
    {"ada = (kavel.createNew 180 0 [0, 0, 0]).controller",
     "ball = newBox [9, 9, 9]; ball.name = \"Ball\"; ball.position = [40, 30, 110]", "animate on",
     "(kavel.getNode ada #horizontal).transform = (kavel.getNode ada #horizontal).transform",
     "kavel.createPosSubAnims ada (findNode \"Ball\").controller[1] false"},
    // Who hangs from a figure that is edited, and holds on to something, got keys for where that stood.
    {"bo = (kavel.createNew 200 -90 [0, 90, 0] arms:false).controller", "merge",
     "attach cy.rootNode (kavel.getNode bo #spine link:2)", "panel motion", "click bo 13.0",
     "bo.figureMode = true", "drag move 6 0 0"},
    // Two hold each other: their keys came out otherwise when a step to another layer was undone.
    {"ada = (kavel.createNew 180 0 [0, 0, 0] fingers:2 toes:1 toeLinks:1).controller",
     "bo = (kavel.createNew 200 -90 [0, 90, 0] arms:false).controller",
     "hold (kavel.getNode bo #rleg link:3) (kavel.getNode ada #head)",
     "hold (kavel.getNode ada #larm link:4) (kavel.getNode bo #rleg link:3)", "panel motion", "click ada 0.3",
     "kavel.createLayer ada 1 \"up\"", "move (kavel.getNode ada #horizontal) [0, 0, 2] 15f",
     "press 303 2113"},
    // A mixdown that was shown stood still once a motion with footsteps was loaded behind it.
    {"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "mixed ada", "accept mix ada mixer 40083",
     "kavel.loadKavFile ada \"walk.kav\"", "kavel.loadKavFile ada \"walk.kav\" #matchFileStruct"},
    // The workbench forgot which extra tracks were to be collapsed.
    {"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "filter ada 5.2 7", "press 3038 1195"},
    // The nodes that are selected for a preview were selected by an undo step when saving ended it.
    {"ada = (kavel.createNew 180 0 [0, 0, 0]).controller", "crossed ada", "mix ada transition 40039 -- Mixer",
     "press 585 1230", "press 585 1624"},
    // Who held on to a rig stayed as he was on its other layer when the step there was undone.
    {"ada = (kavel.createNew 180 0 [0, 0, 0]).controller",
     "bo = (kavel.createNew 170 180 [70, 0, 0]).controller", "wave bo",
     "hold (kavel.getNode bo #rarm link:4) (kavel.getNode ada #larm link:4)", "panel motion", "click ada 0.3",
     "press 303 2114", "time 30", "animate on", "drag turn 20 0 0", "press 303 2113"},
};

}  // namespace
