// The settings that the program keeps between its runs, in a text file with a name and a value in each line.
// Most of them stand where they are used; the file's table in the source tells which. All callers write the
// whole file.
#pragma once

#include <string>

namespace kavel {

// What nothing else holds.
struct FiledSettings {
    int IniVersionNumber = 40;
    std::string MessageBoxesStatus;  // a character for each box. Like the next two it is only passed on
    int KneeKinematics = 1;
    int TakeSnapshot = 1;
    int SaveSegment = 0;  // how motionSaveOptions starts
};

inline FiledSettings filedSettings;

bool SaveSettingsFile();
void LoadSettingsFile();     // and makes the file if there is none
void LoadCaptureSettings();  // those alone: other changes may not be saved yet

}  // namespace kavel
