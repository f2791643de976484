// What loaders of a rig tell about files of other versions, and about those that can't be read.
#pragma once

#include <string>
#include <vector>

namespace kavel {

struct LoadReports {
    int ShowObsoleteFileMsg = 1;   // setting: tell of older files
    std::string ReportedFileName;  // told in place of the path, while set
};

inline LoadReports loadReports;

// They take a PromptMode (file_dialogs.h).
void ReportOlderFile(int promptMode, const std::string& path);
void ReportNewerOrUnreadableFile(int promptMode, const std::string& path);  // newer, if FileIsNewer is set
void ReportUnreadableFile(int promptMode, const std::string& path);
// Of a file whose motion is loaded.
void ReportMissingObjects(int promptMode, const std::string& path, const std::vector<std::string>& names);
// Whatever else a file makes worth telling, also while it is written. To the log where nobody can be asked.
void TellOfFile(const std::string& text);
// The one that fits the outcome, if any.
void ReportLoad(int promptMode, const std::string& path, bool isLoaded);

}  // namespace kavel
