/*
 * Writes marks as blocks of text, one for each track, and reads them back onto tracks matched by
 * name. Reading has two stages: ReadMarksOfTracks parses the whole file without touching a track,
 * then GiveMarks hands out what it found, so an unusable file leaves the old marks alone. The
 * dialogs put the same work between PrepareDialog and EndDialog, which set and take back the title
 * in the shared dialog record. Times are ticks in memory and whole frames in the file, so a mark
 * between two frames loses its fraction.
 */
#include "kavel/workbench/analysis_file.h"

#include <algorithm>
#include <fstream>
#include <limits>
#include <optional>
#include <sstream>
#include <utility>
#include <vector>

#include "kavel/curves/curve_handler.h"
#include "kavel/files/dialogs/file_dialogs.h"
#include "kavel/files/resources.h"
#include "kavel/plugin/controllers/rig_tracks.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/workbench/analyses.h"
#include "kavel/workbench/resources.h"
#include "kavel/workbench/token_line.h"
#include "platform/host/base/cstr.h"
#include "platform/host/core/scene_time.h"
#include "platform/windows/new_file.h"

namespace kavel {
namespace {

constexpr int kFramesInLine = 10;
constexpr char kExtension[] = "anl";

// Of tracks that bear the same name the last one.
KavSlaveControl* ResolveAnalysisTrack(const std::vector<KavSlaveControl*>& tracks, const std::string& name) {
    // Both forms of a label match, the one that GetAnalysisTrackName gives and the plain one. An
    // empty name matches nothing, not even a track with an empty label.
    const auto found = std::find_if(tracks.rbegin(), tracks.rend(), [&name](KavSlaveControl* track) {
        return !name.empty() && (GetAnalysisTrackName(*track) == name || GetTrackLabel(*track) == name);
    });
    return found == tracks.rend() ? nullptr : *found;
}

// The frames of a block as times, as far as the file goes.
std::vector<int> ReadMarks(CTokenLine& line) {
    int count = 0;
    if (line.ReadLineWithTokens()) line.GetInt(0, count);
    std::vector<int> times;
    int taken = 0;
    // With a count of 12 this reads a line of 10 and one of 2. At least one line is read even
    // after a count of 0, and tokens that aren't numbers count as taken.
    do {
        if (!line.ReadLine()) break;
        for (int i = 0; i < line.GetTokenCount(); ++i, ++taken) {
            int frame = 0;
            if (!line.GetInt(i, frame)) continue;
            // The product may not fit an int, so it is made in 64 bits and narrowed only once it
            // is known to lie within the scene's time.
            const int64_t time = int64_t(frame) * GetTicksPerFrame();
            if (time > EarliestTime && time < LatestTime) times.push_back(int(time));
        }
    } while (taken < count);
    if (count <= 0) times.clear();
    std::sort(times.begin(), times.end());
    return times;
}

using MarksOfTracks = std::vector<std::pair<KavSlaveControl*, std::vector<int>>>;

// Nothing when the file can't be read, or neither names a track nor has any marks.
std::optional<MarksOfTracks> ReadMarksOfTracks(const std::string& path,
                                               const std::vector<KavSlaveControl*>& tracks) {
    std::ifstream file(path);
    CTokenLine line(file);
    MarksOfTracks marks;
    bool isUsable = file && file.peek() == EOF;  // there were none to save
    while (line.ReadLine()) {
        KavSlaveControl* track = ResolveAnalysisTrack(tracks, line.GetText());
        if (track) {
            line.TakeText();
        } else {
            if (line.GetTokenCount() == 0) continue;
            track = ResolveAnalysisTrack(tracks, line.JoinTokens());
        }
        // Read even when no track matched, since this moves the file past the block to the next
        // name.
        const std::vector<int> times = ReadMarks(line);
        // A block of marks for an unknown track still shows that this is a file of marks, and so
        // does a known name without any.
        isUsable = isUsable || track || !times.empty();
        if (track && !times.empty()) marks.push_back({track, times});
    }
    if (!isUsable) return std::nullopt;
    return marks;
}

void GiveMarks(const MarksOfTracks& marks) {
    for (const auto& [track, times] : marks)
        track->curveHandler->SetAnalysisResult(std::make_unique<OurBaseAnalysis>(times));
}

void PrepareDialog(unsigned flags, int title) {
    static const FilterList filter = [] {
        FilterList made;
        made.Append(LoadResourceCStr(text::Analysis).Data(), "*.anl");
        return made;
    }();
    // Static because the dialog record holds only a pointer to its characters, which must stay
    // valid after this function returns, until EndDialog.
    static std::string titleText;
    titleText = LoadResourceCStr(title).Data();
    FileDialogs& dialogs = GetFileDialogs();
    dialogs.ShowFilter(filter, false);
    PrepareFileDialog(folders_panel::Dialog, HistoryHookProc, flags);
    dialogs.FileDialogRecord.lpstrTitle = titleText.c_str();
    InitFileHistoryList(AnalysisHistory);
}

// The other dialogs have titles of the host's.
void EndDialog() {
    GetFileDialogs().FileDialogRecord.lpstrTitle = nullptr;
}

}  // namespace

std::string GetAnalysisTrackName(KavSlaveControl& track) {
    return GetTrackLabel(track, "  ");
}

bool WriteAnalysisFile(const std::string& path, const std::vector<NamedMarks>& tracks) {
    std::ostringstream file;
    for (const NamedMarks& track : tracks) {
        // An empty name would leave a blank line, which reading skips, and the count below it
        // would then be taken for the name.
        if (track.times.empty() || track.track.empty()) continue;
        file << track.track << '\n' << track.times.size() << '\n';
        for (size_t i = 0; i < track.times.size(); ++i) {
            // Breaks before the 11th mark, the 21st and so on, so 20 marks make two lines and no
            // empty third.
            if (i > 0 && i % kFramesInLine == 0) file << '\n';
            file << track.times[i] / GetTicksPerFrame() << ' ';
        }
        file << '\n';
    }
    const std::string text = file.str();
    return WriteWholeFile(path.c_str(), text.data(), text.size());
}

bool ReadAnalysisFile(const std::string& path, const std::vector<KavSlaveControl*>& tracks) {
    const std::optional<MarksOfTracks> marks = ReadMarksOfTracks(path, tracks);
    if (marks) GiveMarks(*marks);
    return marks.has_value();
}

void SaveAnalysisFileDialog(const std::vector<NamedMarks>& tracks) {
    PrepareDialog(SAVE_FLAGS, text::SaveMarks);
    const char* path = GetFileDialogs().CurrentFilePath;
    if (ChooseFileToWrite("", kExtension) && !WriteAnalysisFile(path, tracks)) ReportFileError(path);
    EndDialog();
}

void LoadAnalysisFileDialog(const std::vector<KavSlaveControl*>& tracks) {
    PrepareDialog(OPEN_FLAGS, text::LoadMarks);
    if (ChooseFileToRead("", kExtension)) {
        const char* path = GetFileDialogs().CurrentFilePath;
        if (const std::optional<MarksOfTracks> marks = ReadMarksOfTracks(path, tracks)) {
            // Unlike in ReadAnalysisFile, tracks that the file doesn't name lose their marks too,
            // but only once the file has proved usable.
            for (KavSlaveControl* track : tracks) track->curveHandler->SetAnalysisResult(nullptr);
            GiveMarks(*marks);
        } else {
            ReportFileError(path);
        }
    }
    EndDialog();
}

}  // namespace kavel
