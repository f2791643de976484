// Marks of analysed tracks in a text file: for each track its name, the number of its marks, and their
// frames.
#pragma once

#include <string>
#include <vector>

namespace kavel {

class KavSlaveControl;

struct NamedMarks {
    std::string track;  // its label
    std::vector<int> times;
};
std::string GetAnalysisTrackName(KavSlaveControl& track);

// Tracks without marks are left out. False when the file can't be written.
bool WriteAnalysisFile(const std::string& path, const std::vector<NamedMarks>& tracks);
// Each track that the file names gets its marks. The others keep theirs. False, and nothing
// changed, when the file can't be read or is no file of marks.
bool ReadAnalysisFile(const std::string& path, const std::vector<KavSlaveControl*>& tracks);

// The user chooses the file, and hears what is wrong with it. The marks of a file take the place of all that
// were there.
void SaveAnalysisFileDialog(const std::vector<NamedMarks>& tracks);
void LoadAnalysisFileDialog(const std::vector<KavSlaveControl*>& tracks);

}  // namespace kavel
