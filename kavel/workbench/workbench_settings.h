// The workbench's lines of the settings file.
#pragma once

#include <string>

namespace kavel {

class IOProcessor;

struct WorkbenchSettings {
    int AWB_ShowBadKeyReduceDlg = 1;     // the key reducer warns
    int AWB_CreateAllCurvesOnOpen = 1;   // position curves are sampled for the whole rig at once
    int AWB_LimitCurvesToAnimRange = 0;  // curves end with the animation range
    int AWB_StepSizeFraction = 2;        // samples per frame: 1, 2, 4 or 8
};

inline WorkbenchSettings workbenchSettings;

void SetWorkbenchSettingDefaults();
void WriteWorkbenchSettings(IOProcessor& stream);
bool ReadWorkbenchSetting(const std::string& key,
                          const std::string& value);  // begins with "="; false: not its own

}  // namespace kavel
