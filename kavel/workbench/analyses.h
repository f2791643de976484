// What finds suspect moments in a track. An analysis runs once and then goes to the track's curve handler,
// which owns it and draws its marks over the curve; fixers and analysis files read them there.
//
//     auto spikes = std::make_unique<SpikeDetector>(3.0f);
//     spikes->Analyze(track, range);
//     track.curveHandler->SetAnalysisResult(std::move(spikes));
#pragma once

#include <memory>
#include <vector>

#include "platform/host/base/interval.h"
#include "platform/windows/handles.h"

class INode;

namespace kavel {

class KavSlaveControl;
struct KneeWobbleSearch;
struct LimbRecord;
struct QuatTime;

// The marks, which are times in order, and which of them the user selected. By itself it finds nothing: one
// that was read from a file, or kept by undo.
class OurBaseAnalysis {
  public:
    OurBaseAnalysis() = default;
    explicit OurBaseAnalysis(std::vector<int> times) { SetResults(std::move(times)); }
    virtual ~OurBaseAnalysis() = default;

    virtual void Analyze(KavSlaveControl& track, const Interval& range) {}
    virtual void AnalyzeTrack(KavSlaveControl& track, bool selectedOnly) {}  // over the span of its keys

    const std::vector<int>& GetResults() const { return results; }
    std::unique_ptr<OurBaseAnalysis> Clone() const;  // the marks alone, none of them selected

    void SelectTime(int t);  // nothing without a mark at that time
    void DeselectAll() { selected.assign(results.size(), false); }
    bool IsSelected(int i) const { return i >= 0 && i < int(selected.size()) && selected[i]; }

    // A line over the whole height of the graph for each mark. False without any.
    bool Draw(HDC dc, const RECT& graph, float timeZoom, int timeScroll) const;

  protected:
    void SetResults(std::vector<int> times);

  private:
    std::vector<int> results;
    std::vector<bool> selected;
};

// What moves faster, or changes its speed more, than it mostly does.
struct NoiseLimits {
    bool angular = true;  // the rotation, else the position within a reference node
    int noiseType = 0;    // 0 speed, 1 acceleration, 2 jerk
    float deviation = 3;  // above the mean, in standard deviations
};
class NoiseAnalysis : public OurBaseAnalysis {
  public:
    NoiseAnalysis(const NoiseLimits& limits, INode* refNode) : limits(limits), refNode(refNode) {}

    void Analyze(KavSlaveControl& track, const Interval& range) override;
    void AnalyzeTrack(KavSlaveControl& track, bool selectedOnly) override;

  protected:
    virtual void Sift(std::vector<int>& times, const QuatTime& rotations) const {}  // leaves out some of them

  private:
    template <class Samples>
    void Run(KavSlaveControl& track, const Interval* range, bool selectedOnly);  // null: the span of the keys

    NoiseLimits limits;
    INode* refNode;  // lives until the analysis has run
};

// Rotations that are fast and turn back at once.
class SpikeDetector : public NoiseAnalysis {
  public:
    explicit SpikeDetector(float deviation) : NoiseAnalysis({true, 0, deviation}, nullptr) {}

  protected:
    void Sift(std::vector<int>& times, const QuatTime& rotations) const override;
};

// The leg whose knee this track moves; null for all but calves.
LimbRecord* GetKneeLimbRecord(KavSlaveControl& track);

// A knee that bends and straightens again within some frames.
struct KneeWobbleLimits {
    int frameThreshold = 15;
    float fluctuationThreshold = 0.1f;  // degrees

    KneeWobbleSearch Among(int firstKey, int lastKey) const;
};
class KneeWobbleDetector : public OurBaseAnalysis {
  public:
    explicit KneeWobbleDetector(const KneeWobbleLimits& limits) : limits(limits) {}
    void Analyze(KavSlaveControl& track, const Interval& range) override;
    void AnalyzeTrack(KavSlaveControl& track, bool selectedOnly) override;

  private:
    KneeWobbleLimits limits;
};

// A held foot that pulls its knee straight.
struct KneeExtensionLimits {
    float kneeAngle = 166;  // degrees; 180 is a straight leg
};
class KneeExtensionDetector : public OurBaseAnalysis {
  public:
    explicit KneeExtensionDetector(const KneeExtensionLimits& limits) : limits(limits) {}
    void Analyze(KavSlaveControl& track, const Interval& range) override;
    void AnalyzeTrack(KavSlaveControl& track, bool selectedOnly) override;

  private:
    KneeExtensionLimits limits;
};

}  // namespace kavel
