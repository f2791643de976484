// What stands for a $name in random edits.
#pragma once

#include <cctype>
#include <cstdio>
#include <map>
#include <random>
#include <string>
#include <vector>

// Makes concrete script lines from templates by swapping each $name for a random choice. Expand
// looks a name up in kWords, puts in one of its alternatives and searches the text again from the
// start, so alternatives may hold names and ranges of their own: $limb leads on to $rig and $end.
// The rig's name and the generator come from the caller, so the same seed and the same calls give
// the same lines. Keys must be letters alone, lists must not be empty, and an alternative must not
// lead back to its own name, or Expand might not end.
inline const std::map<std::string, std::vector<std::string>> kWords = {
    {"when", {"0f", "0f", "10f", "15f", "20f", "30f", "30f", "37f", "45f", "60f", "75f"}},
    {"by", {"[$-15..15, $-15..15, $-10..15]", "[$-30..30, 0, 0]", "[0, 0, $-12..20]"}},
    {"quat",
     {"(quat 0 0 0.2 0.98)", "(quat 0.2 0 0 0.98)", "(quat 0 0.25 0 0.97)", "(quat 0.1 -0.2 0.3 0.93)"}},
    {"end", {"#larm link:4", "#rarm link:4", "#lleg link:3", "#rleg link:3"}},
    {"limb", {"(kavel.getNode $rig $end)"}},
    {"link",
     {"#larm link:4", "#rarm link:4", "#lleg link:3",     "#rleg link:3",  "#larm link:2", "#rarm link:3",
      "#lleg link:1", "#rleg link:2", "#spine link:1",    "#spine link:2", "#head",        "#neck",
      "#pelvis",      "#larm link:1", "#lfingers link:1", "#rtoes link:1", "#tail link:2", "#pony1 link:1",
      "#prop1",       "#horizontal",  "#horizontal",      "#horizontal"}},
    {"node", {"(kavel.getNode $rig $link)"}},
    {"chain",
     {"(kavel.getNode $rig #spine link:2)", "(kavel.getNode $rig #tail link:2)",
      "(kavel.getNode $rig #neck)"}},
    {"track",
     {"$node.controller", "$node.controller", "(kavel.getVerticalControl $rig)",
      "(kavel.getHorizontalControl $rig)", "(kavel.getTurnControl $rig)"}},
    {"key", {"(kavel.getKey $track $1..3)"}},
    {"limbkey", {"(kavel.getKey $limb.controller $1..3)"}},
    {"bool", {"true", "false"}},
    {"steps", {"(kavel.getNode $rig #footprints).controller"}},
    {"clip", {"\"walk.kav\"", "\"run.kav\"", "\"wave.kav\"", "\"tall.kav\"", "\"layered.kav\""}},
    {"mode",
     {"figureMode", "figureMode", "motionMode", "mixerMode", "footstepMode", "moveAllMode", "inPlaceMode",
      "rubberBandMode", "bendLinksMode", "twistLinksMode", "scaleStrideMode", "bufferMode", "talentFigMode",
      "inPlaceXMode", "inPlaceYMode", "twistIndMode", "smoothTwistMode"}},
    {"display",
     {"displayFSNumbers", "displayBufferTraj", "displayTrajectories", "keyHighlight", "showAllTracksInTV",
      "showKavelInTrackBar", "lockCom", "displayFootsteps", "sepPonytail1Tracks", "displayBones"}},
    {"heldkey", {"2129", "2130", "2131"}},
    {"heldpart", {"0.3", "1.3", "4.2", "5.2"}},
    {"target", {"$other $part", "$other $part", "$rig $part", "Ball", "Ball", "nothing"}},
    {"between",  // what the user does before that click
     {"undo 1", "redo 1", "time $0..60", "panel none", "panel motion", "$rig.figureMode = true",
      "$rig.footstepMode = true", "$rig.motionMode = true", "kavel.createLayer $rig 1 \"up\"",
      "delete $rig.rootNode", "delete $other.rootNode", "deletekey", "fetch", "drag move $-12..12 $-12..12 0",
      "press 316 2083", "kavel.clearAllAnimation $rig", "$rig.figureMode = true; $rig.$figured",
      "hold (kavel.getNode $other $end) (kavel.getNode $rig $end)", "any $1..9999"}},
    {"floating",
     {"panel motion then click $rig 0.3 then $rig.footstepMode = true; kavel.selectKeys $steps $when 60f "
      "then press 148 2030 "
      "then press 148 2053"}},
    {"button", {"414 1072", "414 1072", "303 1072"}},
    {"withwing",
     {"panel motion then click $rig 0.3 then $rig.figureMode = true; wing = kavel.createXtra $rig $1..3 "
      "\"Wing\" then "
      "choose 652 1669 $0..2"}},
    {"graph", {"outing $rig then panel motion then click $rig 0.3 then press 418 2089 then press 226"}},
    {"graphtool", {"2063", "2065", "2066", "2150", "2134", "2072"}},
    {"mixerwindow", {"mixed $rig then themixer.showMixer() then press 425"}},
    {"mixertool", {"2155", "2156", "2157", "2163", "2161"}},
    {"file", {"2175", "2176", "2014", "2015", "2178", "1210", "2177"}},
    {"gait", {"#walk", "#run", "#jump"}},
    {"loaded",
     {"#zeroHgt", "#retargetHeight", "#retargetLimbSizes", "#retargetHeight #retargetLimbSizes",
      "#matchFileStruct #zeroHgt", "#scaleIKObjectSize", "#loadTavoObjects", "#loadSubAnimControllers"}},
    {"bias", {"upperarmTwistBias", "forearmTwistBias", "thighTwistBias", "calfTwistBias", "horseTwistBias"}},
    {"curvekind", {"ShowQuatCurve",        "ShowPosCurve",      "ShowAngSpeedCurve", "ShowAngAccelCurve",
                   "ShowPosSpeedCurve",    "ShowPosAccelCurve", "PosCurveToWorld",   "PosCurveToKavRoot",
                   "ToggleLimit180",       "ToggleShowX",       "ToggleShowY",       "ToggleShowZ",
                   "ToggleDrawDuringMove", "ShowAngJerkCurve",  "ShowPosJerkCurve",  "ShowQuatXZY",
                   "ShowQuatXYZ",          "ShowQuatYXZ",       "ShowQuatYZX",       "ShowQuatZXY",
                   "ShowQuatZYX"}},
    {"window",
     {"snapFrames", "snapToClips", "lockTransitions", "showWgtCurves", "showTimeWarps", "showTgRangebars",
      "showBalanceCurves", "showGlobalFrames", "showClipNames", "showClipScale", "showClipBounds",
      "showInpoints", "showOutpoints"}},
    {"pane", {"graph", "mixer", "mixer", "names", "view"}},
    {"closed", {"425", "568", "226", "233", "234", "297", "298", "310", "547", "563", "609"}},
    {"held", {"ctrl", "shift", "alt", "tab", "escape"}},
    {"next", {"transYaw", "transPitch", "transRoll", "transX", "transY", "transZ"}},
    {"script", {"$rig.motionFlow.activeScript"}},
    {"snippet", {"$rig.motionFlow.snippets[$1..2]"}},
    {"way", {"$snippet.transitions[1].tranInfos[$1..2]", "$snippet.transitions[1].tranInfos[1]"}},
    {"tg", {"(getTrackgroup $rig.mixer 1)"}},
    {"mtrack", {"(getTrack $tg 1)"}},
    {"mclip", {"(getClip $mtrack $1..2)"}},
    {"trim", {"trimstart", "trimend", "globstart", "globend"}},
    {"mixer", {"$rig", "$rig", "things"}},
    {"mixercommand",
     {"40098", "40115", "40102", "40107", "40108", "40109", "40029", "40024", "40112", "40113", "40114",
      "40086", "40087"}},
    {"groupcommand", {"40056", "40055", "40030", "40069", "40035", "40031"}},
    {"mixerdialog", {"40134", "40094", "40027", "40105", "40083", "40093", "626"}},
    {"trackdialog", {"40036", "40090", "40104", "40106"}},
    {"clipdialog", {"40050", "40091", "40051", "40089"}},
    {"transitiondialog", {"40039", "40080", "40103"}},
    {"trackcommand", {"40053", "40054", "40065", "40064", "40067", "40068", "40106", "40033", "40034"}},
    {"clipcommand", {"40078", "40079", "40092", "40089", "40100", "40101", "40047"}},
    {"filter",
     {"angSmoothing", "angBlurring", "angBoosting", "advAngSmoothing", "posSmoothing", "posBlurring",
      "posBoosting"}},
    {"fixer", {"DoAngSmoothing", "DoAngBlurring", "DoAdvAngSmoothing", "DoPosSmoothing", "DoPosBlurring"}},
    {"heading",
     {"[0, 1, 0] [-1, 0, 0] [0, 0, 1]", "[0.6, 0.8, 0] [-0.8, 0.6, 0] [0, 0, 1]",
      "[1, 0, 0] [0, 0.8, 0.6] [0, -0.6, 0.8]"}},
    {"range", {"(interval 0f 60f)", "(interval 10f 40f)", "(interval 20f 200f)"}},
    {"trackedit",
     {"insert", "cut", "stretch", "fit", "copy", "paste", "drop", "span", "slide", "slide", "double",
      "thin"}},
    {"formula", {"n n+$1..9", "n n-$1..9", "n+$1..20 n", "n*0.$5..9 n", "n n*0.$1..9", "n+5 n*1.$1..9"}},
    {"copykind", {"pose", "posture", "track"}},
    {"nextstep",
     {"fsGroundDuration = $2..30f", "fsAirDuration = $0..9f", "fsGaitMode = $gait", "fsCreateState = $bool",
      "fsAppendState = $bool"}},
    {"captured",
     {"fsExtractionMode = $0..2",
      "fsConversionMode = $0..1",
      "fsConversionMode = $0..2",
      "startFrame = $0..20f",
      "endFrame = $0..40f",
      "loop = $bool",
      "fsExtractionTol = 0.$0..9",
      "fsSlidingDist = $0..99",
      "fsZLevel = $-5..9",
      "$tolerance = $0..20",
      "$spacing = $0..9",
      "$filtered = $bool",
      "fsUseVerticalTol = $bool",
      "handOrient = $0..1",
      "upVector = $0..2",
      "useTalentPoseAdjFile = $bool",
      "useTalentFigStrucFile = $bool",
      "useJointNameFile = $bool",
      "fsSlidingAngle = $0..90",
      "dispKnownMarkers = $bool",
      "dispKnownMarkersType = $bool",
      "dispUnKnownMarkers = $bool",
      "dispPropMarkers = $bool",
      "loopFrameCount = $1..2",
      "scaleFactor = 1.$0..9",
      "allFilter = $bool",
      "allTol = $0..9",
      "fsUseFlatten = $bool",
      "kneeOrient = $0..2",
      "elbowOrient = $0..2",
      "footOrient = $0..1"}},
    {"tolerance",
     {"horzTol", "vertTol", "rotTol", "pelvisTol", "spineTol", "neckTol", "leftArmTol", "rightArmTol",
      "leftLegTol", "rightLegTol", "tailTol"}},
    {"spacing",
     {"horzSpacing", "vertSpacing", "rotSpacing", "pelvisSpacing", "spineSpacing", "neckSpacing",
      "leftArmSpacing", "rightArmSpacing", "leftLegSpacing", "rightLegSpacing", "tailSpacing"}},
    {"filtered",
     {"horzFilter", "vertFilter", "rotFilter", "pelvisFilter", "spineFilter", "neckFilter", "leftArmFilter",
      "rightArmFilter", "leftLegFilter", "rightLegFilter", "tailFilter"}},
    {"keydialog",
     {"params $rig 8.1 $1..3 then spin 297", "params $rig $heldpart $1..3 then spin 298",
      "params $rig 12.0 $1..3 then spin 299", "params $rig 13.0 $1..3 then spin 310",
      "params $rig 10.0 $1..3 then spin 422", "params $rig 19.0 $1..3 then spin 546"}},
    {"keyspinner",
     {"1333", "1334", "1079", "1081", "1206", "1083", "1096", "1101", "1074", "1073", "1076", "1075"}},
    {"things", {"(getTrack (getTrackgroup (themixer.getTavoMixer 1) 1) 1)"}},
    {"lock",
     {"adaptLockHorz", "adaptLockVert", "adaptLockTurn", "adaptLockLLeg", "adaptLockRLeg",
      "adaptLockFreeform", "adaptLockTime"}},
    {"figured",
     {"height = $120..220", "height = $120..220", "legLinks = $3..4", "tailLinks = $0..4",
      "spineLinks = $1..5", "neckLinks = $1..3", "fingers = $1..5", "toes = $1..5", "toeLinks = $1..3",
      "ankleAttach = 0.$1..6", "$links = $0..3", "$links = $0..3", "$shape = $bool", "$shape = $bool",
      "$bias = 0.$1..9"}},
    {"links",
     {"fingerLinks", "ponytail1Links", "ponytail2Links", "upperarmTwistLinks", "forearmTwistLinks",
      "thighTwistLinks", "calfTwistLinks", "horseTwistLinks"}},
    {"shape",
     {"triangleNeck", "trianglePelvis", "knuckles", "shortThumb", "prop1Exists", "prop2Exists", "prop3Exists",
      "foreFeet", "arms", "Twists"}},
    {"xtra", {"createXtraOpposite wing true", "attachXtra wing $node", "deleteXtra wing"}},
    {"grabbed",
     {"edge", "edge", "edge", "range", "transition", "transition", "band", "weight", "weight", "curve",
      "warp"}},
    {"drawn", {"name", "box", "clip", "clip", "arrow"}},
    {"tilt", {"transPitchAngle", "transRollAngle"}},
    {"balance", {"balanceLateralRatio", "balancePropagation"}},
    {"focus", {"#focusAuto", "#focusCom", "#focusLftFoot", "#focusRgtFoot", "#focusBthFeet"}},
    {"sel", {"", "", "#selection"}},
    {"opt", {"", "#allKeys", "#selection", "#slide"}},
    // Parts and links, as the mouse selects them.
    {"part", {"0.3",  "1.3",  "4.2",  "5.2",  "0.1", "1.2",  "5.0",  "8.0",  "8.1",  "9.0",
              "14.0", "12.0", "13.0", "15.0", "2.0", "16.0", "10.0", "11.0", "17.0", "19.0"}},
};

// Takes one draw from the generator even when count is 1, so adding or dropping a call changes
// what the same seed picks afterwards. The remainder lies between 0 and count - 1: a draw of 23
// with a count of 11 gives 1. The count must be above zero, as a remainder by zero is undefined.
// Low results are favoured very slightly, which doesn't matter for counts this small beside 32-bit
// draws.
inline int PickBelow(int count, std::mt19937& random) {
    return int(random() % unsigned(count));
}

// A line for that rig, with one of the alternatives in place of each name.
inline std::string Expand(std::string text, const std::string& rig, std::mt19937& random) {
    // The search starts at the front on each turn, not behind the last replacement, since what was
    // put in may hold a $ itself. "$limb" becomes "(kavel.getNode $rig $end)", and the next two
    // turns fill in the rig and the end. The loop ends when no $ is left, so a script line can't
    // contain a literal one.
    for (size_t at; (at = text.find('$')) != std::string::npos;) {
        // A name runs as far as letters go: "$rig.rootNode" gives rig, and "$heldpart $1..3" gives
        // heldpart. A letter straight after a name would be taken as part of it. The cast is
        // needed because isalpha is undefined for negative values, which a plain char can have.
        size_t end = at + 1;
        while (end < text.size() && std::isalpha(static_cast<unsigned char>(text[end]))) ++end;
        // For "$rig.mixer" at the front of the text, at is 0 and end is 4, so three letters are
        // taken from position 1. With a digit or a minus sign after the $ the word is empty, which
        // is how a range is told from a name.
        std::string word = text.substr(at + 1, end - at - 1), value;
        if (word.empty()) {  // a number
            // length stays 0 unless both bounds are read, because sscanf stores the value for %n
            // only when it gets that far.
            int low = 0, high = 0, length = 0;
            // %d takes a sign and stops at the first character that isn't a digit, so "$-15..15"
            // gives -15 and 15 with a length of 7, and in "$2..30f" the f is left standing as the
            // script's unit. %n counts the characters read, without the $.
            sscanf(text.c_str() + at + 1, "%d..%d%n", &low, &high, &length);
            // Both bounds can come up, hence the + 1: -15..15 has 31 values, a pick of 0 gives -15
            // and a pick of 30 gives 15. The upper bound must not be below the lower one, or the
            // count would not be positive.
            value = std::to_string(low + PickBelow(high - low + 1, random));
            // The end found above stopped right behind the $, since a range has no letters there.
            // It is moved past the range: in "time $0..60" the $ is at 5 and the range has 5
            // characters, so end is 11, the end of the text.
            end = at + 1 + size_t(length);
        } else if (word == "rig") {
            // This name and the next are settled before the table is asked, which has no entry for
            // either. The rig's name must not contain a $, as it would be expanded in its turn.
            value = rig;
        } else if (word == "other") {
            // Two rigs are known by name: for "ada" the other is "bo", and for whatever else is
            // passed it is "ada".
            value = rig == "ada" ? "bo" : "ada";
        } else {
            // A name that is not in the table makes at() throw std::out_of_range, so a misspelt
            // $name shows up here and doesn't reach the script as text.
            const auto& alternatives = kWords.at(word);
            // Each place in the list is as likely as the next, so repeating an entry gives it more
            // weight: "when" has 11 places, two of them "0f", which therefore comes up about twice
            // in 11. An empty entry, as in "sel" and "opt", leaves the option out.
            value = alternatives[size_t(PickBelow(int(alternatives.size()), random))];
        }
        // The $ goes together with its name or range. Both positions are stale after this, as the
        // value may be longer or shorter than what it replaces, and the next turn finds them anew.
        text.replace(at, end - at, value);
    }
    // A text without a $ comes back unchanged and takes no draw. An empty one stays empty, which
    // MakeMotion uses to leave a step out of a motion.
    return text;
}
