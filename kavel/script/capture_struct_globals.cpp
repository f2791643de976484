// The settings of motion-capture import as members of the struct "mocap", and their files.
#include <iterator>
#include <utility>

#include "kavel/mocap/mocap_import.h"
#include "kavel/mocap/mocap_manager.h"
#include "kavel/script/number_property.h"
#include "kavel/script/resources.h"
#include "kavel/script/rig_primitive.h"
#include "kavel/script/script_arguments.h"
#include "kavel/script/script_errors.h"
#include "kavel/script/struct_globals.h"
#include "platform/host/script/function.h"
#include "platform/host/script/script_thread.h"

namespace kavel {
namespace {

using enum NumberKind;
using Manager = MocapManager;

// One row for each number in mocap. Values of all kinds travel as double, and the kind decides how
// they are turned into script values and back. The accessors are plain function pointers, so that
// the table can be a compile-time constant; a lambda that captures something would not fit here.
struct NumberSetting {
    const char* name;
    NumberKind kind;
    const char* purpose;
    double (*get)();
    void (*set)(double v);
    // A row that leaves a limit out passes null for it: startFrame has only a low one, fsZLevel
    // has neither.
    const char* low = nullptr;  // as messages show them
    const char* high = nullptr;
    bool isShown = false;  // in the viewports
};

// Has no kind and no limits: a text is refused only by its setter, which says so with its answer.
struct TextSetting {
    const char* name;
    const char* purpose;
    const char* (*get)();
    bool (*set)(const char* text);  // false: names a file that can't be read
};

// Makes two initialisers, for get and set in this order, so it must stand right after the purpose.
// SETTING(FSZLevel) calls GetFSZLevel and SetFSZLevel; the double is converted to the type that
// the setter takes.
#define SETTING(Name) \
    [] { return double(TheMocapManager.Get##Name()); }, [](double v) { TheMocapManager.Set##Name(v); }
// The same for accessors that take an index first. The index is written into both lambdas, which
// capture nothing, so it has to be a constant.
#define INDEXED(Name, index)                                 \
    [] { return double(TheMocapManager.Get##Name(index)); }, \
        [](double v) { TheMocapManager.Set##Name(index, v); }
// Makes three rows for a body part: with the stem "horz" they are horzTol, horzSpacing and
// horzFilter. Stem, words and unit must be string literals, because they are joined to their
// neighbours at compile time. The last row has no comma behind it; the place of use adds that.
#define KEY_REDUCTION(stem, part, words, unit)                                                   \
    {stem "Tol", Decimal,                                                                        \
     "How far the keys of " words " may miss the recording when keys are reduced, in " unit ".", \
     INDEXED(KeyReductionTol, int(CapturePart::part)), "0.00f"},                                 \
        {stem "Spacing", Whole, "Frames that lie between them at least, but for quick moves.",   \
         INDEXED(KeyReductionSpacing, int(CapturePart::part)), "0"},                             \
    {                                                                                            \
        stem "Filter", Switch, "Whether they are reduced, while `fsConversionMode` is 1.",       \
            INDEXED(KeyReductionFilter, int(CapturePart::part))                                  \
    }

// The order of the rows matters to readers: some purposes go on from the row above, as that of
// loopFrameCount does from loop, or refer to it with "the same". It is also the order in which the
// members are defined. The table stands at namespace level because Define takes it by reference as
// a template argument, which needs an object with static storage.
constexpr NumberSetting numbers[] = {
    {"useTalentFigStrucFile", Switch,
     "Whether recordings are converted onto the figure of `talentFigStrucFile`.",
     SETTING(UseTalentFigStrucFile)},
    {"useTalentPoseAdjFile", Switch, "Whether they are corrected by `talentPoseAdjFile`.",
     SETTING(UseTalentPoseAdjFile)},
    {"useMarkerNameFile", Switch, "Whether marker names are translated by `markerNameFile`.",
     SETTING(UseMarkerNameFile)},
    {"useJointNameFile", Switch, "Whether joint names are translated by `jointNameFile`.",
     SETTING(UseJointNameFile)},
    {"fsExtractionMode", Whole, "Footsteps: 0 none, 1 found in the motion, 2 those that the rig has.",
     SETTING(FSExtractionMode), "0", "2"},
    {"fsConversionMode", Whole,
     "0 a key in every frame, 1 only the keys that the motion needs, 2 into the buffer only.",
     SETTING(FSConversionMode), "0", "2"},
    {"upVector", Whole, "The axis of marker files that points up: 0 x, 1 y, 2 z.", SETTING(UpVector), "0",
     "2"},
    {"scaleFactor", Decimal,
     "Multiplies recorded positions: 2.54 for inches in a scene in centimetres; at least 1.",
     SETTING(ScaleFactor), "1.0f"},
    {"fsExtractionTol", Decimal,
     "How far a standing foot may move in a thirtieth of a second, in foot lengths.",
     SETTING(FSExtractionTol), "0.00f"},
    {"fsSlidingDist", Decimal, "Footsteps that move farther are sliding ones, in percent of half a leg.",
     SETTING(FSSlidingDist), "0.00f"},
    {"fsSlidingAngle", Decimal, "The same for turning, in degrees.", SETTING(FSSlidingAngle), "0", "360.0"},
    {"fsVerticalTol", Decimal, "How far above the ground a standing foot may be, in foot lengths.",
     SETTING(FSVerticalTol), "0.00f"},
    {"fsZLevel", Decimal, "Height of the ground in units.", SETTING(FSZLevel)},
    {"fsUseVerticalTol", Switch, "Whether `fsVerticalTol` counts.", SETTING(FSUseVerticalTol)},
    {"fsUseFlatten", Switch, "Whether footsteps are put on the ground.", SETTING(FSUseFlatten)},
    {"startFrame", Ticks,
     "From where recordings are converted: a time (`10f`) or a number of ticks, of which 160 are a frame at "
     "30 frames per second.",
     SETTING(StartFrame), "0"},
    {"endFrame", Ticks, "The first frame behind them, the same; 0 is the end.", SETTING(EndFrame), "0"},
    {"loop", Switch, "Whether the recording is repeated,", SETTING(UseLoopFrame)},
    {"loopFrameCount", Whole, "and how many times.", SETTING(LoopFrameCount), "0"},
    {"allTol", Decimal,
     "Has no effect, like the next two: only in the dialog they set those of all parts. Set each part's own.",
     INDEXED(KeyReductionTol, int(CapturePart::All)), "0.00f"},
    {"allSpacing", Whole, "See `allTol`.", INDEXED(KeyReductionSpacing, int(CapturePart::All)), "0"},
    {"allFilter", Switch, "See `allTol`.", INDEXED(KeyReductionFilter, int(CapturePart::All))},
    KEY_REDUCTION("horz", Horizontal, "the body's place", "percent of a leg"),
    KEY_REDUCTION("vert", Vertical, "the body's height", "percent of a leg"),
    KEY_REDUCTION("rot", Rotation, "the body's rotation", "degrees"),
    KEY_REDUCTION("pelvis", Pelvis, "the pelvis", "degrees"),
    KEY_REDUCTION("spine", Spine, "the spine", "degrees"),
    KEY_REDUCTION("neck", Neck, "the neck", "degrees"),
    KEY_REDUCTION("leftArm", LeftArm, "the left arm", "degrees"),
    KEY_REDUCTION("rightArm", RightArm, "the right arm", "degrees"),
    KEY_REDUCTION("leftLeg", LeftLeg, "the left leg", "degrees"),
    KEY_REDUCTION("rightLeg", RightLeg, "the right leg", "degrees"),
    KEY_REDUCTION("tail", Tail, "the tail", "degrees"),
    {"kneeOrient", Whole, "What knees point along: 0 the joints, 1 the foot, 2 the pelvis.",
     INDEXED(LimbOrientation, 0), "0", "2"},
    {"elbowOrient", Whole, "What elbows point along: 0 the joints, 1 their bend, 2 the pelvis.",
     INDEXED(LimbOrientation, 1), "0", "2"},
    {"footOrient", Whole, "Has no effect: feet are turned as they were recorded.",
     INDEXED(LimbOrientation, 2), "0", "1"},
    {"handOrient", Whole, "Has no effect, either.", INDEXED(LimbOrientation, 3), "0", "1"},
    {"dispKnownMarkers", Switch, "Draws the recorded markers,", SETTING(DispKnownMarkers), nullptr, nullptr,
     true},
    {"dispKnownMarkersType", Switch, "of selected parts (false) or of all.", SETTING(DispKnownMarkersType),
     nullptr, nullptr, true},
    {"dispUnKnownMarkers", Switch, "Draws markers that belong to no part.", SETTING(DispUnKnownMarkers),
     nullptr, nullptr, true},
    {"dispPropMarkers", Switch, "Draws those of props.", SETTING(DispPropMarkers), nullptr, nullptr, true},
};

#undef KEY_REDUCTION
#undef INDEXED
#undef SETTING

// In the first two setters the comma drops whatever the manager returns and answers true, so
// assigning these names is never reported as a failure. The last two load the file at once and
// answer whether that worked.
constexpr TextSetting texts[] = {
    {"talentFigStrucFile",
     "The figure file of a performer, with three spine links and three links in each leg.",
     [] { return TheMocapManager.GetTalentFigStrucFile(); },
     [](const char* name) { return TheMocapManager.SetTalentFigStrucFile(name), true; }},
    {"talentPoseAdjFile", "The file of a correction: see `kavel.adjustTalentPose`.",
     [] { return TheMocapManager.GetTalentPoseAdjFile(); },
     [](const char* name) { return TheMocapManager.SetTalentPoseAdjFile(name), true; }},
    {"markerNameFile",
     "A file with a line for each marker: the name that this library knows, and that of the recording.",
     [] { return TheMocapManager.GetMarkerNameFile(); },
     [](const char* name) { return TheMocapManager.LoadMarkerNameFile(name); }},
    {"jointNameFile", "The same for joints: `LeftHip lThigh`.",
     [] { return TheMocapManager.GetJointNameFile(); },
     [](const char* name) { return TheMocapManager.LoadJointNameFile(name); }},
};

// Define uses Read and Write for both tables; the type of the row picks the overload.
Value* Read(const NumberSetting& setting) {
    return NumberToValue(setting.kind, setting.get());
}

void Write(const NumberSetting& setting, Value* value) {
    const double number = ValueToNumber(setting.kind, value);
    // Stands before the setter, so that a refused number leaves the old setting. For upVector, 1
    // lies between "0" and "2" and goes on to SetUpVector; 3 doesn't get there.
    ExpectInRange(setting.name, number, setting.low, setting.high);
    setting.set(number);
    // Asked for after the setter, so that the viewports are drawn with the new value. Rows that
    // aren't shown there save the redraw.
    if (setting.isShown) script_thread().request_redraw(ScriptThread::REDRAW_COMPLETE);
}

Value* Read(const TextSetting& setting) {
    return new String(setting.get());
}

void Write(const TextSetting& setting, Value* value) {
    const char* text = value->as_text();
    // The setter has to stand on the left: with the test for an empty text first, || would skip
    // the setter and the old name would stay. For an empty text, a false from the setter doesn't
    // count as a file that can't be read.
    FileAnswer(setting.set(text) || !*text, value);
}

// Each member has two functions of its own, which know their row.
template <const auto& table, size_t... rows>
void Define(std::index_sequence<rows...>) {
    (define_struct_global(
         table[rows].name, "mocap", [] { return Read(table[rows]); },
         [](Value* value) {
             Write(table[rows], value);
             // The assignment answers the value that the script gave, not what the manager has
             // made of it.
             return value;
         },
         table[rows].purpose),
     ...);
}

Value* loadParameters(Value** args, int count) {
    ExpectCount(__func__, 1, count);
    return FileAnswer(TheMocapManager.LoadMocapParameters(args[0]->as_text()), args[0]);
}

Value* saveParameters(Value** args, int count) {
    ExpectCount(__func__, 1, count);
    return SavedFileAnswer(TheMocapManager.SaveMocapParameters(args[0]->as_text()), args[0]);
}

// The second purpose goes on from the first, so the two stay in this order.
RigPrimitive primitives[] = {
    {"loadParameters", "mocap", loadParameters, 0, "\"file\"", "Loads the settings of `mocap` from a file."},
    {"saveParameters", "mocap", saveParameters, 0, "\"file\"", "Saves them."},
};

// Covers only the two file functions; the members of mocap hand their purposes to
// define_struct_global instead.
const ReferenceChapter help("Settings of recorded motion", primitives);

}  // namespace

// The members exist only once this has run. The sequences count the rows, 0 to 3 for the texts, so
// a new row in a table needs no change here. The texts are defined before the numbers.
void DefineCaptureProperties() {
    Define<texts>(std::make_index_sequence<std::size(texts)>());
    Define<numbers>(std::make_index_sequence<std::size(numbers)>());
}

}  // namespace kavel
