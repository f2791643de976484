// The settings of motion-capture import as members of the struct "mocap", and their files.
#include <iterator>
#include <utility>

#include "kavel/mocap/mocap_import.h"
#include "kavel/mocap/mocap_manager.h"
#include "kavel/script/number_property.h"
#include "kavel/script/rig_primitive.h"
#include "kavel/script/script_arguments.h"
#include "kavel/script/struct_globals.h"
#include "platform/host/script/function.h"
#include "platform/host/script/script_thread.h"

namespace kavel {
namespace {

using enum NumberKind;
using Manager = MocapManager;

struct NumberSetting {
    const char* name;
    NumberKind kind;
    double (*get)();
    void (*set)(double v);
    const char* low = nullptr;  // as messages show them
    const char* high = nullptr;
    bool isShown = false;  // in the viewports
};

struct TextSetting {
    const char* name;
    const char* (*get)();
    void (*set)(const char* text);
};

#define SETTING(Name) \
    [] { return double(TheMocapManager.Get##Name()); }, [](double v) { TheMocapManager.Set##Name(v); }
#define INDEXED(Name, index)                                 \
    [] { return double(TheMocapManager.Get##Name(index)); }, \
        [](double v) { TheMocapManager.Set##Name(index, v); }
#define KEY_REDUCTION(stem, part)                                                             \
    {stem "Tol", Decimal, INDEXED(KeyReductionTol, int(CapturePart::part)), "0.00f"},         \
        {stem "Spacing", Whole, INDEXED(KeyReductionSpacing, int(CapturePart::part)), "0"}, { \
        stem "Filter", Switch, INDEXED(KeyReductionFilter, int(CapturePart::part))            \
    }

constexpr NumberSetting numbers[] = {
    {"useTalentFigStrucFile", Switch, SETTING(UseTalentFigStrucFile)},
    {"useTalentPoseAdjFile", Switch, SETTING(UseTalentPoseAdjFile)},
    {"useMarkerNameFile", Switch, SETTING(UseMarkerNameFile)},
    {"useJointNameFile", Switch, SETTING(UseJointNameFile)},
    {"fsExtractionMode", Whole, SETTING(FSExtractionMode), "0", "2"},
    {"fsConversionMode", Whole, SETTING(FSConversionMode), "0", "2"},
    {"upVector", Whole, SETTING(UpVector), "0", "2"},
    {"scaleFactor", Decimal, SETTING(ScaleFactor), "1.0f"},
    {"fsExtractionTol", Decimal, SETTING(FSExtractionTol), "0.00f"},
    {"fsSlidingDist", Decimal, SETTING(FSSlidingDist), "0.00f"},
    {"fsSlidingAngle", Decimal, SETTING(FSSlidingAngle), "0", "360.0"},
    {"fsVerticalTol", Decimal, SETTING(FSVerticalTol), "0.00f"},
    {"fsZLevel", Decimal, SETTING(FSZLevel)},
    {"fsUseVerticalTol", Switch, SETTING(FSUseVerticalTol)},
    {"fsUseFlatten", Switch, SETTING(FSUseFlatten)},
    {"startFrame", Whole, SETTING(StartFrame), "0"},
    {"endFrame", Whole, SETTING(EndFrame), "0"},
    {"loop", Switch, SETTING(UseLoopFrame)},
    {"loopFrameCount", Whole, SETTING(LoopFrameCount), "0"},
    KEY_REDUCTION("all", All),
    KEY_REDUCTION("horz", Horizontal),
    KEY_REDUCTION("vert", Vertical),
    KEY_REDUCTION("rot", Rotation),
    KEY_REDUCTION("pelvis", Pelvis),
    KEY_REDUCTION("spine", Spine),
    KEY_REDUCTION("neck", Neck),
    KEY_REDUCTION("leftArm", LeftArm),
    KEY_REDUCTION("rightArm", RightArm),
    KEY_REDUCTION("leftLeg", LeftLeg),
    KEY_REDUCTION("rightLeg", RightLeg),
    KEY_REDUCTION("tail", Tail),
    {"kneeOrient", Whole, INDEXED(LimbOrientation, 0), "0", "2"},
    {"elbowOrient", Whole, INDEXED(LimbOrientation, 1), "0", "2"},
    {"footOrient", Whole, INDEXED(LimbOrientation, 2), "0", "1"},
    {"handOrient", Whole, INDEXED(LimbOrientation, 3), "0", "1"},
    {"dispKnownMarkers", Switch, SETTING(DispKnownMarkers), nullptr, nullptr, true},
    {"dispKnownMarkersType", Switch, SETTING(DispKnownMarkersType), nullptr, nullptr, true},
    {"dispUnKnownMarkers", Switch, SETTING(DispUnKnownMarkers), nullptr, nullptr, true},
    {"dispPropMarkers", Switch, SETTING(DispPropMarkers), nullptr, nullptr, true},
};

#undef KEY_REDUCTION
#undef INDEXED
#undef SETTING

constexpr TextSetting texts[] = {
    {"talentFigStrucFile", [] { return TheMocapManager.GetTalentFigStrucFile(); },
     [](const char* name) { TheMocapManager.SetTalentFigStrucFile(name); }},
    {"talentPoseAdjFile", [] { return TheMocapManager.GetTalentPoseAdjFile(); },
     [](const char* name) { TheMocapManager.SetTalentPoseAdjFile(name); }},
    {"markerNameFile", [] { return TheMocapManager.GetMarkerNameFile(); },
     [](const char* name) { TheMocapManager.LoadMarkerNameFile(name); }},
    {"jointNameFile", [] { return TheMocapManager.GetJointNameFile(); },
     [](const char* name) { TheMocapManager.LoadJointNameFile(name); }},
};

Value* Read(const NumberSetting& setting) {
    return NumberToValue(setting.kind, setting.get());
}

void Write(const NumberSetting& setting, Value* value) {
    const double number = ValueToNumber(setting.kind, value);
    ExpectInRange(setting.name, number, setting.low, setting.high);
    setting.set(number);
    if (setting.isShown) script_thread().request_redraw(ScriptThread::REDRAW_COMPLETE);
}

Value* Read(const TextSetting& setting) {
    return new String(setting.get());
}

void Write(const TextSetting& setting, Value* value) {
    setting.set(value->as_text());
}

// Each member has two functions of its own, which know their row.
template <const auto& table, size_t... rows>
void Define(std::index_sequence<rows...>) {
    (define_struct_global(
         table[rows].name, "mocap", [] { return Read(table[rows]); },
         [](Value* value) {
             Write(table[rows], value);
             return value;
         }),
     ...);
}

Value* loadParameters(Value** args, int count) {
    ExpectCount(__func__, 1, count);
    return boolean(TheMocapManager.LoadMocapParameters(args[0]->as_text()));
}

Value* saveParameters(Value** args, int count) {
    ExpectCount(__func__, 1, count);
    return boolean(TheMocapManager.SaveMocapParameters(args[0]->as_text()));
}

RigPrimitive primitives[] = {
    {"loadParameters", "mocap", loadParameters, 0},
    {"saveParameters", "mocap", saveParameters, 0},
};

}  // namespace

void DefineCaptureProperties() {
    Define<texts>(std::make_index_sequence<std::size(texts)>());
    Define<numbers>(std::make_index_sequence<std::size(numbers)>());
}

}  // namespace kavel
