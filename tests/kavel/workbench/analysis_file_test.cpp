// Marks go into a file and come back to the tracks that they were found on.
#include "kavel/workbench/analysis_file.h"

#include <fstream>
#include <sstream>

#include "kavel/curves/curve_handler.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/rig_tracks.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/workbench/analyses.h"
#include "kavel/workbench/workbench_interfaces.h"
#include "platform/host/core/scene_time.h"
#include "platform/windows/runtime.h"
#include "tests/fixtures/rig_test.h"

namespace kavel {
namespace {

// Sends marks through a file and back, then reads files as people might write them. Tests speak in
// frames while the tracks hold ticks: Mark and FramesOf convert between the two. Saving and
// loading go through the analyzer interface, whereas the handwritten texts are given to
// ReadAnalysisFile with the tracks of the rig.
class AnalysisFile : public RigTest {
  protected:
    void Mark(KavSlaveControl& track, std::vector<int> frames) {
        for (int& t : frames) t *= GetTicksPerFrame();
        track.curveHandler->SetAnalysisResult(std::make_unique<OurBaseAnalysis>(frames));
    }
    std::vector<int> FramesOf(KavSlaveControl& track) {
        // A track without an analysis gives null, which counts as no marks.
        const OurBaseAnalysis* analysis = track.curveHandler->GetAnalysisResult();
        std::vector<int> frames = analysis ? analysis->GetResults() : std::vector<int>();
        for (int& t : frames) t /= GetTicksPerFrame();
        return frames;
    }
    // The stream is a temporary, so the file is closed and complete when this returns.
    void Write(const std::string& text) { std::ofstream(path) << text; }
    std::string Read() {
        std::stringstream text;
        text << std::ifstream(path).rdbuf();
        return text.str();
    }

    KavMaster& rig = MakeRig();
    // Must be declared after the rig, since members are made in this order and the tracks are
    // collected from it.
    std::vector<KavSlaveControl*> tracks = CollectRigPartControllers(rig);
    const std::string path = TemporaryFolder() + "/marks.anl";
    IAnalyzer& analyzer = static_cast<IAnalyzer&>(*GetCOREInterface(ANALYZER_INTERFACE));
};

TEST_F(AnalysisFile, BringsMarksBackToTheirTracks) {
    // Names that look like comments, or have several blanks in a row.
    INode* head = rig.GetNode(part::Head, 0);
    head->SetName("#1  head // left");
    // Twelve marks, because the file has ten to a line: this makes one full line and one of two.
    const std::vector<int> many = {3, 7, 12, 13, 14, 15, 16, 17, 18, 19, 20, 150};
    auto& headTrack = *GetPartController(rig, part::Head, 0);
    Mark(headTrack, many);
    // Three tracks share the node of the centre. Each gets its own part number as its mark, so
    // that tracks mixed up on the way back would show.
    for (int part : {part::Vertical, part::Horizontal, part::Turn})
        Mark(*GetPartController(rig, part, 0), {part});

    NodeTab nodes;
    nodes.Append(1, &head);
    INode* centre = rig.GetNode(part::Horizontal, 0);
    nodes.Append(1, &centre);
    EXPECT_TRUE(analyzer.SaveAnalysisFile(nodes, path.c_str()));
    EXPECT_FALSE(analyzer.SaveAnalysisFile(nodes, "/no/such/folder/marks.anl"));
    // The head was given first, so its name opens the file, followed by the number of marks and
    // the marks themselves.
    EXPECT_EQ(Read().find("#1  head // left\n12\n3 7 12 13 14 15 16 17 18 19 \n20 150 \n"), 0u) << Read();
    analyzer.ClearAnalysisResults();
    EXPECT_TRUE(FramesOf(headTrack).empty());
    EXPECT_TRUE(analyzer.LoadAnalysisFile(path.c_str()));
    EXPECT_FALSE(analyzer.LoadAnalysisFile("/no/such/marks.anl"));
    EXPECT_EQ(FramesOf(headTrack), many);
    for (int part : {part::Vertical, part::Horizontal, part::Turn})
        EXPECT_EQ(FramesOf(*GetPartController(rig, part, 0)), std::vector<int>{part});
}

TEST_F(AnalysisFile, IsReadAsPeopleWriteIt) {
    KavSlaveControl &first = *tracks[5], &second = *tracks[6];
    const std::string a = GetTrackLabel(first), b = GetTrackLabel(second);
    const struct {
        std::string text;
        std::vector<int> first, second;
    } cases[] = {
        {"# marks\n\n" + a + "\n3\n/* these\nare */ 1 2 // two\n\n3 4\n" + b + "\r\n1\r\n8\r\n",
         {1, 2, 3, 4},
         {8}},
        {"Nobody\n2\n1 2\n" + b + "\n1\n5\n", {}, {5}},
        {a + "\n0\n3 4\n" + b + "\n1\n8\n", {}, {8}},
        {a + "\n1\n8\n" + b, {8}, {}},  // cut short
        {a + "\n1\n8\n" + b + "\n5\n1 2\n", {8}, {1, 2}},
        {a + "\n2\n8 15", {8, 15}, {}},
        {a + "\n1\n2147483647 6\n", {6}, {}},  // later than time goes
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.text);
        // Without this, marks of the case before could stand in for ones that were not read, or
        // spoil a case that expects none.
        analyzer.ClearAnalysisResults();
        Write(c.text);
        EXPECT_TRUE(ReadAnalysisFile(path, tracks));
        EXPECT_EQ(FramesOf(first), c.first);
        EXPECT_EQ(FramesOf(second), c.second);
    }
    EXPECT_FALSE(ReadAnalysisFile(path + "/none", tracks));
    // A text that names none of the tracks is refused, and the 6 that the last case left on the
    // first track stays.
    Write("HIERARCHY\nROOT Hips\n{\n  OFFSET 0.00 0.00 0.00\n}\n");
    EXPECT_FALSE(ReadAnalysisFile(path, tracks));
    EXPECT_EQ(FramesOf(first), std::vector<int>{6}) << "what was there stays";
}

}  // namespace
}  // namespace kavel
