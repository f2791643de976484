// What the open and save dialogs share.
#pragma once

#include <string>

namespace kavel {

// How a load or save reports what went wrong.
enum PromptMode : int { ReportNothing = 1, ReportToLog = 2, AskUser = 3 };
int ResolveQuietPromptMode(int mode);  // nobody can be asked while the host runs without a user

void BuildFileDialogFilters();  // once

// Of the last figure that was loaded, kept in the settings file. New rigs can take their structure from it.
inline std::string FigureFilePath;

void ResetCurrentFileName();
void SetCurrentFileFolder(const std::string& folder);

}  // namespace kavel
