// Files that go with motion captures. All answer nonzero on success.
#pragma once

#include <string>

namespace kavel {

class MocapImport;

// Which markers or joints of a capture stand for which of the rig's: two words a line.
int ReadMarkerNameFile(const char* fileName);
int ReadJointNameFile(const char* fileName);

// The loaded capture once more, with the scale and the up axis that the settings have now.
int ReadCaptureAgain(MocapImport& import);

// What is wrong with a capture, behind its file's name. Scripts that load quietly find it in the log.
void TellCaptureProblem(const std::string& path, const std::string& text, bool quiet);

// The settings of a conversion.
int LoadMocapParameterFile(MocapImport& import, const char* fileName);
int SaveMocapParameterFile(MocapImport& import, const char* fileName);

}  // namespace kavel
