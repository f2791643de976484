/*
 * Offers the analyses to scripts as one interface of eight functions. A call arrives in Dispatch,
 * which takes the parameters by position and calls the matching method. The Do methods go through
 * AnalyzeTracks, which makes, runs and hands over one analysis for each track. Between calls the
 * marks live in the tracks' curve handlers: GetResults and SaveAnalysisFile read them there,
 * loading and clearing replace them there. What may have changed marks ends with TellMarksChanged,
 * so that a listening workbench can follow.
 */
#include "kavel/curves/curve_handler.h"
#include "kavel/files/dialogs/file_dialogs.h"
#include "kavel/plugin/controllers/rig_tracks.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/extra_tracks/track_queries.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/workbench/analyses.h"
#include "kavel/workbench/analysis_file.h"
#include "kavel/workbench/window/workbench_window.h"
#include "kavel/workbench/workbench_interfaces.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

// The order matters when a file is loaded: of tracks with the same name in several rigs, the one
// that comes last here gets the marks.
std::vector<KavSlaveControl*> CollectSceneTracks() {
    std::vector<KavSlaveControl*> tracks;
    for (KavMaster* master : CollectSceneRigs()) {
        const std::vector<KavSlaveControl*> own = CollectRigPartControllers(*master);
        tracks.insert(tracks.end(), own.begin(), own.end());
    }
    return tracks;
}

void TellMarksChanged() {
    // The callback may be unset, and then nobody needs to be told.
    if (workbenchWindow.marksChanged) workbenchWindow.marksChanged();
}

// `make` gives each track an analysis of its own.
template <class Make>
void AnalyzeTracks(const NodeTab& nodes, const Interval& range, Make make) {
    for (KavSlaveControl* track : CollectTracksOfNodes(nodes)) {
        auto analysis = make(*track);
        // Has to run before the next line, which moves the analysis away and leaves this pointer
        // null. The handler gets the analysis even if it found nothing.
        analysis->Analyze(*track, range);
        track->curveHandler->SetAnalysisResult(std::move(analysis));
    }
    // Told once after the whole batch rather than for each track, and also when the nodes had no
    // tracks.
    TellMarksChanged();
}

// These lead the parameters of all Do functions, which is why Dispatch finds the nodes in p[0] and
// the range in p[1].
constexpr FPParameter kNodes{"nodeTab", ParamType::NodeTableByReference}, kRange{"range", ParamType::Range};

// Has no data of its own. Each call works on what the curve handlers hold at that moment.
class Analyzer : public IAnalyzer {
  public:
    Analyzer();
    int Dispatch(int function, int, Value& result, Values& p) override;

    void DoNoiseDetectorAnalysis(NodeTab& nodes, Interval range, float deviation, int angular, int noiseType,
                                 INode* parentNode) override {
        // No parent means the world, for which the scene's root stands. The choice is then made
        // again for each track: with a chest as parent, a hand is measured from the chest, but the
        // chest itself from the root.
        INode* reference = parentNode ? parentNode : GetCOREInterface()->Root();
        AnalyzeTracks(nodes, range, [=](KavSlaveControl& track) {
            // A node would never move against itself.
            INode* from = track.GetNode() == reference ? GetCOREInterface()->Root() : reference;
            // Only exactly 1 chooses the rotation; with other numbers the position is looked at.
            return std::make_unique<NoiseAnalysis>(NoiseLimits{angular == 1, noiseType, deviation}, from);
        });
    }
    void DoSpikeDetectorAnalysis(NodeTab& nodes, Interval range, float deviation) override {
        AnalyzeTracks(nodes, range,
                      [=](KavSlaveControl&) { return std::make_unique<SpikeDetector>(deviation); });
    }
    void DoKneeWobbleAnalysis(NodeTab& nodes, Interval range, float frames, float fluctuation) override {
        AnalyzeTracks(nodes, range, [=](KavSlaveControl&) {
            return std::make_unique<KneeWobbleDetector>(KneeWobbleLimits{WholeFrames(frames), fluctuation});
        });
    }
    void DoKneeExtensionAnalysis(NodeTab& nodes, Interval range, float kneeAngle) override {
        AnalyzeTracks(nodes, range, [=](KavSlaveControl&) {
            return std::make_unique<KneeExtensionDetector>(KneeExtensionLimits{kneeAngle});
        });
    }

    Tab<int> GetResults(INode* node) override;
    bool LoadAnalysisFile(const char* fileName) override {
        const bool isRead = ReadAnalysisFile(fileName, CollectSceneTracks());
        if (!isRead) ReportFileError(fileName);
        // Also told after a failed read, although that has left the marks as they were.
        TellMarksChanged();
        return isRead;
    }
    bool SaveAnalysisFile(NodeTab& nodes, const char* fileName) override;
    void ClearAnalysisResults() override {
        // Null takes the analysis away. GetResults and SaveAnalysisFile then treat the track as
        // one without marks.
        for (KavSlaveControl* track : CollectSceneTracks()) track->curveHandler->SetAnalysisResult(nullptr);
        TellMarksChanged();
    }
};

// The number that opens each entry is the one Dispatch switches on, and the place and type of a
// parameter decide what Dispatch reads: `deviation` is the third of function 0 and a float, hence
// p[2].real. A change to an entry needs the same change there, and in the method's signature.
Analyzer::Analyzer()
    : IAnalyzer(
          ANALYZER_INTERFACE, "KavAnalyzer",
          {{0,
            "DoNoiseDetectorAnalysis",
            ParamType::Nothing,
            {kNodes,
             kRange,
             {"deviation", ParamType::Float},
             {"angular", ParamType::OnOff},
             {"noiseType", ParamType::Int},
             {"parentNode", ParamType::Node}},
            "Marks the frames in which nodes move faster than they mostly do in the range. `deviation`: how "
            "far "
            "above the mean, in standard deviations; 1 marks much, 3 little. `angular`: true looks at a "
            "node's "
            "own rotation, false at its place. `noiseType`: 0 speed, 1 acceleration, 2 jerk; what shakes is "
            "fast, "
            "the other two show where it begins and ends. `parentNode`: what the place is measured from, "
            "`undefined` for the world. A hand that shakes while its owner walks shows against the chest: "
            "`KavAnalyzer.DoNoiseDetectorAnalysis #[hand] (interval 0f 90f) 1 false 0 chest`. `KavFixer` "
            "then "
            "mends the marked frames."},
           {1,
            "DoSpikeDetectorAnalysis",
            ParamType::Nothing,
            {kNodes, kRange, {"deviation", ParamType::Float}},
            "Marks frames in which a rotation jumps and turns back at once."},
           {2,
            "GetResults",
            ParamType::TimeTable,
            {{"node", ParamType::Node}},
            "The marked times of a node, as an array."},
           {3, "LoadAnalysisFile", ParamType::OnOff, {{"fileName", ParamType::FileName}}, "Loads marks."},
           {4,
            "SaveAnalysisFile",
            ParamType::OnOff,
            {kNodes, {"fileName", ParamType::FileName}},
            "Saves the marks of those nodes."},
           {5, "ClearAnalysisResults", ParamType::Nothing, {}, "Removes all marks."},
           {6,
            "DoKneeWobbleAnalysis",
            ParamType::Nothing,
            {kNodes,
             kRange,
             {"frameThreshold", ParamType::Float},
             {"fluctuationThreshold", ParamType::Float}},
            "Marks where a knee bends and straightens again by so many degrees within so many frames. Takes "
            "the second link of a leg, as do the next ones for knees."},
           {7,
            "DoKneeExtensionAnalysis",
            ParamType::Nothing,
            {kNodes, kRange, {"kneeAngle", ParamType::Float}},
            "Marks keys that hold a foot with a leg straighter than so many degrees; 180 is straight."}}) {}

// Values declared as OnOff travel in `number`, both ways: p[3].number brings `angular`, and
// result.number takes the outcome of loading and saving as 0 or 1. Functions declared with
// ParamType::Nothing leave `result` untouched.
int Analyzer::Dispatch(int function, int, Value& result, Values& p) {
    switch (function) {
        case 0:
            DoNoiseDetectorAnalysis(p[0].nodes, p[1].range, p[2].real, p[3].number, p[4].number, p[5].node);
            break;
        case 1: DoSpikeDetectorAnalysis(p[0].nodes, p[1].range, p[2].real); break;
        case 2: result.times = GetResults(p[0].node); break;
        case 3: result.number = LoadAnalysisFile(p[0].text.c_str()); break;
        case 4: result.number = SaveAnalysisFile(p[0].nodes, p[1].text.c_str()); break;
        case 5: ClearAnalysisResults(); break;
        case 6: DoKneeWobbleAnalysis(p[0].nodes, p[1].range, p[2].real, p[3].real); break;
        case 7: DoKneeExtensionAnalysis(p[0].nodes, p[1].range, p[2].real); break;
        default: return NO_SUCH_FUNCTION;
    }
    return HANDLED;
}

// A node can have several tracks, whose marks are merged into one list in order of time. Tracks
// without an analysis add nothing, so the array may be empty.
Tab<int> Analyzer::GetResults(INode* node) {
    std::vector<int> times;
    for (KavSlaveControl* track : CollectNodeTracks(node)) {
        if (const OurBaseAnalysis* analysis = track->curveHandler->GetAnalysisResult())
            MergeSortedTimes(times, analysis->GetResults());
    }
    Tab<int> results;
    results.Append(int(times.size()), times.data());
    return results;
}

bool Analyzer::SaveAnalysisFile(NodeTab& nodes, const char* fileName) {
    std::vector<NamedMarks> tracks;
    for (KavSlaveControl* track : CollectTracksOfNodes(nodes)) {
        const OurBaseAnalysis* analysis = track->curveHandler->GetAnalysisResult();
        // A track without an analysis goes in with no times. The file leaves it out, but it keeps
        // the list from being empty: nodes with tracks and no marks give an empty file, which
        // loading accepts, while nodes without tracks end below with false and no file.
        tracks.push_back(
            {GetAnalysisTrackName(*track), analysis ? analysis->GetResults() : std::vector<int>()});
    }
    if (tracks.empty()) return false;
    const bool isSaved = WriteAnalysisFile(fileName, tracks);
    if (!isSaved) ReportFileError(fileName);
    return isSaved;
}

// The one instance, constructed with the table of functions during static initialization.
Analyzer analyzer;

}  // namespace
}  // namespace kavel
