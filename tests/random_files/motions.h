// What the random motions are made of, written as the lines of random edits, and the ways that they go.
#pragma once

#include <string>
#include <vector>

// A way is `save` and `load` in the functions below.
struct Way {
    // Used as text in several places, so it must match exactly. MakeMotion writes marker lines
    // such as "save Mix" and "load Mix", FindWay knows them only when the whole line is equal, and
    // Send then runs the script functions saveMix and loadMix with a rig. ONLY is searched for in
    // it as a regular expression. MakeMotion also compares it with "Layer", "Objects" and "Steps"
    // to leave out lines or ways that don't suit; if one of these were renamed here alone, its
    // rule would stop applying without any error.
    const char* name;
    // The source is looked at from this frame on and the loaded rig from frame 0, since the
    // segment is expected to start at 0 once loaded: with 10, the loaded frame 0 is held against
    // the source's 10, and 40 against 50. It must agree with the 10f in saveSegment and
    // saveFrames. Any value but 0 also ends the comparison at frame 40 instead of 60, as those
    // segments stop at 50f, and makes Send leave out the way back onto a rig like the first.
    int firstFrame;           // that is saved
    // Counted at 30 a second, whatever the scene's rate. Poses names 0, 15, 30 and 45 because
    // savePoses copies and loadPoses pastes at i * 15 for i from 0 to 3. A list given here changes
    // more than the choice of frames: MakeMotion drops the lines that set a rate, Send stops once
    // the saved scene has been opened and compared, and Comparison, seeing that the first two
    // frames are not neighbours, leaves out the check for jerks and measures each place from the
    // pelvis of that same frame.
    std::vector<int> frames;  // that are compared; empty: all
};

// An entry needs a save and a load function of its name in the script below. MakeMotion draws by
// index among the entries that suit, so adding, removing or moving one changes which way a given
// seed takes. Layer suits only motions that create a layer, since saveLayer writes layer 1.
// Segment and Frames cover the same span and differ in that Frames saves with #keyPerFrame.
// FindWay and MakeMotion hand around pointers into this vector, which stay good because it is
// const and can't grow.
inline const std::vector<Way> kWays = {
    {"Motion", 0, {}},  {"Objects", 0, {}}, {"Segment", 10, {}},
    {"Frames", 10, {}}, {"Layer", 0, {}},   {"Figure", 0, {}},
    {"Tracks", 0, {}},  {"Mix", 0, {}},     {"Poses", 0, {0, 15, 30, 45}},
    {"Flow", 0, {}},    {"Steps", 0, {}},
};

// Beside those of random edits. Parts are turned from where they are: as far as joints go.
inline const char* const kMotionFunctions = R"(
function turned a b {
    x = b[4]*a[1] + a[4]*b[1] + a[2]*b[3] - a[3]*b[2]
    y = b[4]*a[2] + a[4]*b[2] + a[3]*b[1] - a[1]*b[3]
    z = b[4]*a[3] + a[4]*b[3] + a[1]*b[2] - a[2]*b[1]
    quat x y z (a[4]*b[4] - a[1]*b[1] - a[2]*b[2] - a[3]*b[3])
}
function turn node by frame {
    within animate:true time:frame {
        kavel.setTransform node #rotation (turned (kavel.getTransform node #rotation) by) true
    }
}
function grab rig arm by {
    hand = kavel.getNode rig arm link:4
    size = rig.height / 180
    p = kavel.getTransform hand #pos
    ball = newBox [9 * size, 9 * size, 9 * size]
    ball.name = "Ball"
    ball.position = [p[1] + size * by[1], p[2] + size * by[2], p[3] + size * by[3]]
    hold hand ball
}
function bendOver rig time {
    kavel.createLayer rig 1 "up"
    turn (kavel.getNode rig #spine) (quat 0 0.1 0.1 0.99) time
}
function grow rig name links {
    rig.figureMode = true
    kavel.createXtra rig links name
    rig.figureMode = false
}

function saveMotion rig { kavel.saveKavFile rig "way.kav" }
function loadMotion rig { kavel.loadKavFile rig "way.kav" }

function saveObjects rig { kavel.saveKavFile rig "way.kav" #saveTavoObjects #saveSubAnimControllers }
function loadObjects rig {
    kavel.loadKavFile rig "way.kav" #loadTavoObjects #loadSubAnimControllers #retargetHeight #scaleIKObjectSize
}

function saveSegment rig { kavel.saveKavFileSegment rig "way.kav" 10f 50f }
function loadSegment rig { loadMotion rig }
function saveFrames rig { kavel.saveKavFileSegment rig "way.kav" 10f 50f #keyPerFrame }
function loadFrames rig { loadMotion rig }

function saveLayer rig {
    saveMotion rig
    kavel.saveKavelAnimationLayer rig "layer.kav" 1
}
function loadLayer rig {
    loadMotion rig
    kavel.deleteLayer rig 1
    kavel.createLayer rig 1 "again"
    kavel.loadKavelAnimationLayer rig "layer.kav" 1
}

function saveFigure rig {
    kavel.setCurrentLayer rig 0
    rig.figureMode = true
    kavel.saveFigFile rig "way.fig"
    rig.figureMode = false
    kavel.setCurrentLayer rig (kavel.numLayers rig)
    saveMotion rig
}
function loadFigure rig {
    rig.figureMode = true
    kavel.loadFigFile rig "way.fig"
    rig.figureMode = false
    loadMotion rig
}

function partsOf rig {
    parts = #[]
    for part in #[#larm, #rarm, #lleg, #rleg, #spine, #tail, #head, #pelvis, #horizontal, #pony1, #pony2, #prop1] {
        for link in range 1 5 {
            node = kavel.getNode rig part link:link
            if node != undefined { append parts node }
        }
    }
    return parts
}
function saveTracks rig {
    kavel.setCurrentLayer rig 0
    kavel.copyKavTrack rig (kavel.createCopyCollection rig "Way") (partsOf rig) #snapNone
    kavel.saveCopyPasteFile rig "way.cpy"
}
function loadTracks rig {
    kavel.loadCopyPasteFile rig "way.cpy"
    kavel.pasteKavTrack rig (getCopy (kavel.getCopyCollection rig 1) #track 1) false true true true
}

function savePoses rig {
    copies = kavel.createCopyCollection rig "Way"
    for i in range 0 3 { within time:(i * 15) { kavel.copyKavPose rig copies #snapNone } }
    kavel.saveCopyPasteFile rig "way.cpy"
}
function loadPoses rig {
    kavel.loadCopyPasteFile rig "way.cpy"
    for i in range 0 3 {
        within animate:true time:(i * 15) {
            pose = getCopy (kavel.getCopyCollection rig 1) #pose (i + 1)
            kavel.pasteKavPose rig pose false #pstCopied true true true false
        }
    }
}

-- the file holds footsteps alone: what is compared is the motion that a rig makes on them
function saveSteps rig {
    kavel.setCurrentLayer rig 0
    if not (kavel.saveStpFile rig "way.stp") {
        kavel.clearAllAnimation rig
        walk rig #walk 6
        kavel.saveStpFile rig "way.stp"
    }
    loadSteps rig
}
function loadSteps rig { kavel.loadStpFile rig "way.stp" }

function saveMix rig { saveMotion rig }
function loadMix rig {
    appendTrackgroup rig.mixer
    appendClip (getTrack (getTrackgroup rig.mixer 1) 1) (folder + "way.kav") true 0f
    saveMixFile rig.mixer "way.mix"
    clearMixer rig.mixer
    loadMixFile rig.mixer "way.mix"
    rig.mixerMode = true
}

function saveFlow rig { saveMotion rig }
function loadFlow rig {
    flow = rig.motionFlow
    clip = newSnippet flow (folder + "way.kav") [20, 20]
    flow.activeScript = addScript flow "way"
    addSnippet flow.activeScript clip
    computeAnimation flow
    saveMoFlowFile flow "way.mfe"
    loadMoFlowFile flow "way.mfe" quiet:false
    flow.activeScript = flow.scripts[1]
    rig.motionMode = true
}
)";

// A rig and what it does: one line of each group.
inline const std::vector<std::vector<std::string>> kMotions = {
    {"ada = (kavel.createNew 180 0 [0, 0, 0]).controller",
     "ada = (kavel.createNew 180 0 [0, 0, 0]).controller",
     "ada = (kavel.createNew 180 90 [30, 20, 0] tailLinks:3 ponytail1Links:2 prop1Exists:true).controller",
     "ada = (kavel.createNew 150 0 [0, 0, 0] legLinks:4 spineLinks:3 neckLinks:2).controller",
     "ada = (kavel.createNew 1.8 0 [0, 0, 0] toes:1 toeLinks:1 fingers:2).controller"},
    {"walk ada $gait $4..8", "walk ada $gait $4..8", "wave ada", "wave ada",
     "kavel.loadMocapFile ada \"person.bvh\""},
    {"kavel.convertToFreeForm ada", "", "", "", "", ""},
    {"move $limb $by $when", "", ""},
    {"turn $node (quat 0 0.1 0 0.995) $when", "turn $node (quat 0.1 0 0.1 0.99) $when", "", ""},
    {"within animate:true time:$when { kavel.setPlantedKey (kavel.getNode ada #larm link:4) }", "", "", ""},
    {"ada.sepArmsTracks = true", "ada.sepLegsTracks = true",
     "kavel.setEulerActive (kavel.getNode ada #lleg) #xyz",
     "kavel.setEulerActive (kavel.getNode ada #spine) #xyz", "", "", "", "", "", ""},
    {"grab ada #larm [$5..20, $-5..20, $5..30]", "grab ada #rarm [$5..20, $-20..5, $5..30]", "", "", "", ""},
    {"kavel.createLayer ada 1 \"up\"; move $limb $by $when", "bendOver ada $when", "", "", "", ""},
    {"juggle ada", "", "", "", "", ""},
    {"spread ada $when", "", "", "", ""},
    {"within animate:true time:$when { kavel.setRotSubAnim ada $quat $node false }",
     "within animate:true time:$when { kavel.setPosSubAnim ada $by $node false }", "", "", "", "", ""},
};

// Who is to do the same.
inline const std::vector<std::vector<std::string>> kOthers = {
    {"rate 24", "rate 60", "", "", "", "", "", "", "", ""},
    {"bo = (kavel.createNew 180 0 [0, 0, 0]).controller", "bo = (kavel.createNew 120 0 [0, 0, 0]).controller",
     "bo = (kavel.createNew 230 0 [0, 0, 0] tailLinks:4 fingers:2).controller",
     "bo = (kavel.createNew 170 90 [50, 0, 0] legLinks:4).controller",
     "bo = (kavel.createNew 180 0 [0, 0, 0] arms:false toes:1).controller",
     "bo = (kavel.createNew 1.7 0 [0, 0, 0] spineLinks:2 neckLinks:3 ponytail1Links:3).controller"},
    {"grow bo \"Ear\" 2", "grow bo \"Wing\" 3", "", "", "", "", ""},
};
