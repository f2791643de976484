/*
 * Ties the workbench's settings to their lines in the settings file. One table pairs each name
 * with its field, and writing and reading both walk it, so a new row is enough for a setting to be
 * saved and loaded. Names of former versions are still claimed when read, so their lines do not
 * count as foreign.
 */
#include "kavel/workbench/workbench_settings.h"

#include <algorithm>

#include "kavel/files/setting_lines.h"
#include "kavel/workbench/curve_display.h"

namespace kavel {
namespace {

constexpr Setting kSettings[] = {
    {"AWB_ShowBadKeyReduceDlg", &workbenchSettings.AWB_ShowBadKeyReduceDlg},
    {"AWB_CreateAllCurvesOnOpen", &workbenchSettings.AWB_CreateAllCurvesOnOpen},
    {"AWB_LimitCurvesToAnimRange", &workbenchSettings.AWB_LimitCurvesToAnimRange},
    {"AWB_StepSizeFraction", &workbenchSettings.AWB_StepSizeFraction},
};
// Lines of former versions, without effect.
constexpr const char* kFormerSettings[] = {"AWB_ShowTangents", "AWB_EnableTangentsOnOpen",
                                           "AWB_DrawWhileMoving", "AWB_LocalCurves"};

// Rounds down to 1, 2, 4 or 8: 3 gives 2, 7 gives 4, anything below 2 gives 1.
int ToSampleCount(int perFrame) {
    return perFrame < 2 ? 1 : perFrame < 4 ? 2 : perFrame < 8 ? 4 : 8;
}

}  // namespace

void SetWorkbenchSettingDefaults() {
    workbenchSettings = {};
    curveDisplay.drawDuringMove = CurveDisplay().drawDuringMove;
}

void WriteWorkbenchSettings(IOProcessor& stream) {
    for (const Setting& setting : kSettings) WriteSetting(setting, stream);
}

bool ReadWorkbenchSetting(const std::string& key, const std::string& value) {
    for (const Setting& setting : kSettings) {
        // Drops the leading "="; the min keeps substr from throwing on an empty value.
        if (!ReadSetting(setting, key, value.substr(std::min<std::size_t>(1, value.size())))) continue;
        int& fraction = workbenchSettings.AWB_StepSizeFraction;
        // Runs after a hit on any row, which is fine because 1, 2, 4 and 8 map to themselves.
        fraction = ToSampleCount(fraction);
        return true;
    }
    return std::any_of(std::begin(kFormerSettings), std::end(kFormerSettings),
                       [&key](const char* name) { return IsSettingKey(key, name); });
}

}  // namespace kavel
