// The workbench for scripts and other plug-ins: four published interfaces, each a global of its name. Other
// plug-ins find them by id among the host's core interfaces and call their members.
//
// Nodes stand for the tracks that they have, a centre of mass for three. What belongs to no rig is passed
// over.
#pragma once

#include <vector>

#include "platform/host/base/interval.h"
#include "platform/host/base/tab.h"
#include "platform/host/core/published.h"

namespace kavel {

class KavSlaveControl;

constexpr Interface_ID WORKBENCH_INTERFACE(0x78AA2C29, 0x19A55D39);
constexpr Interface_ID ANALYZER_INTERFACE(0x14BF34CC, 0x519C0633);
constexpr Interface_ID FIXER_INTERFACE(0x0FCD6B18, 0x6E714E23);
constexpr Interface_ID FILTER_INTERFACE(0x36CA302F, 0x23D147A6);

using NodeTab = Tab<INode*>;

// The window, and what all curves show.
class IWorkBench : public FPStaticInterface {
  public:
    using FPStaticInterface::FPStaticInterface;
    virtual void Open() = 0;
    virtual void ToggleShowX() = 0;
    virtual int GetShowX() = 0;
    virtual void ToggleShowY() = 0;
    virtual int GetShowY() = 0;
    virtual void ToggleShowZ() = 0;
    virtual int getShowZ() = 0;
    virtual void ToggleLayerEdit() = 0;
    virtual int GetLayerEdit() = 0;
    virtual void ToggleDrawDuringMove() = 0;
    virtual int GetDrawDuringMove() = 0;
    virtual void ToggleLimit180() = 0;
    virtual int GetLimit180() = 0;
    virtual void ShowQuatCurve() = 0;
    virtual void ShowPosCurve() = 0;
    virtual void ShowAngSpeedCurve() = 0;
    virtual void ShowAngAccelCurve() = 0;
    virtual void ShowAngJerkCurve() = 0;
    virtual void ShowPosSpeedCurve() = 0;
    virtual void ShowPosAccelCurve() = 0;
    virtual void ShowPosJerkCurve() = 0;
    virtual void PosCurveToWorld() = 0;
    virtual void PosCurveToKavRoot() = 0;
    virtual void PosCurveToThisNode(INode* relativeToNode) = 0;
};
class IWorkBench2 : public IWorkBench {
  public:
    using IWorkBench::IWorkBench;
    virtual void ShowQuatXYZ() = 0;
    virtual void ShowQuatXZY() = 0;
    virtual void ShowQuatYXZ() = 0;
    virtual void ShowQuatYZX() = 0;
    virtual void ShowQuatZXY() = 0;
    virtual void ShowQuatZYX() = 0;
};

// Marks suspect moments of tracks.
class IAnalyzer : public FPStaticInterface {
  public:
    using FPStaticInterface::FPStaticInterface;
    virtual void DoNoiseDetectorAnalysis(NodeTab& nodes, Interval range, float deviation, int angular,
                                         int noiseType, INode* parentNode) = 0;
    virtual void DoSpikeDetectorAnalysis(NodeTab& nodes, Interval range, float deviation) = 0;
    virtual void DoKneeWobbleAnalysis(NodeTab& nodes, Interval range, float frameThreshold,
                                      float fluctuationThreshold) = 0;
    virtual void DoKneeExtensionAnalysis(NodeTab& nodes, Interval range, float kneeAngle) = 0;
    virtual Tab<int> GetResults(INode* node) = 0;
    virtual bool LoadAnalysisFile(const char* fileName) = 0;
    virtual bool SaveAnalysisFile(NodeTab& nodes, const char* fileName) = 0;
    virtual void ClearAnalysisResults() = 0;
};

// Mends tracks where an analysis marked them.
class IFixer : public FPStaticInterface {
  public:
    using FPStaticInterface::FPStaticInterface;
    virtual void DoAngSmoothing(NodeTab& nodes, int width, float damping) = 0;
    virtual void DoAngBlurring(NodeTab& nodes, int width, float damping) = 0;
    virtual void DoAdvAngSmoothing(NodeTab& nodes, int width, float damping) = 0;
    virtual void DoPosSmoothing(NodeTab& nodes, int width, float damping) = 0;
    virtual void DoPosBlurring(NodeTab& nodes, int width, float damping) = 0;
    virtual void DoRemoveKeys(NodeTab& nodes, int intervalWidth, int deleteKeys) = 0;
    virtual void DoKneeWobbleFix(NodeTab& nodes, float frameThreshold, float fluctuationThreshold) = 0;
    virtual void DoKneeExtensionFix(NodeTab& nodes, float kneeAngle) = 0;
};

// Works on ranges of time, and on the extra tracks of nodes.
class IFilter : public FPStaticInterface {
  public:
    using FPStaticInterface::FPStaticInterface;
    virtual void angSmoothing(NodeTab& nodes, int width, float damping, Interval range) = 0;
    virtual void angBlurring(NodeTab& nodes, int width, float damping, Interval range) = 0;
    virtual void angBoosting(NodeTab& nodes, int width, float damping, Interval range) = 0;
    virtual void advAngSmoothing(NodeTab& nodes, int width, float damping, Interval range) = 0;
    virtual void posSmoothing(NodeTab& nodes, int width, float damping, Interval range) = 0;
    virtual void posBlurring(NodeTab& nodes, int width, float damping, Interval range) = 0;
    virtual void posBoosting(NodeTab& nodes, int width, float damping, Interval range) = 0;
    virtual void keyReduction(NodeTab& nodes, float tolerance, int keySpacing, float COMTolerance,
                              float COMKeySpacing, Interval range) = 0;
    virtual void keyPerFrame(NodeTab& nodes) = 0;
    virtual void enablePosSubAnim(NodeTab& nodes, int enable) = 0;
    virtual void enableRotSubAnim(NodeTab& nodes, int enable) = 0;
    virtual void enableScaleSubAnim(NodeTab& nodes, int enable) = 0;
    virtual void collapsePosSubAnim(NodeTab& nodes, int perFrame, int remove) = 0;
    virtual void collapseRotSubAnim(NodeTab& nodes, int perFrame, int remove) = 0;
    virtual void createPosSubAnim(NodeTab& nodes, Control* controlToClone, int checkForExistence) = 0;
    virtual void createRotSubAnim(NodeTab& nodes, Control* controlToClone, int checkForExistence) = 0;
    virtual void createScaleSubAnim(NodeTab& nodes, Control* controlToClone, int checkForExistence) = 0;
    virtual void DoKneeWobbleFilter(NodeTab& nodes, float frameThreshold, float fluctuationThreshold,
                                    Interval range) = 0;
    virtual void DoKneeExtensionFilter(NodeTab& nodes, float kneeAngle, Interval range) = 0;
};

// In the order of the nodes, each track once.
std::vector<KavSlaveControl*> CollectTracksOfNodes(const NodeTab& nodes);
// Those whose keys may be changed now. A script is told why a rig's stay as they are.
std::vector<KavSlaveControl*> CollectTracksToChange(const NodeTab& nodes);
// Scripts give frames as numbers with a fraction; it is cut off.
int WholeFrames(float frames);

}  // namespace kavel
