/*
 * Offers scripts eight repairs that work at the marks an analysis has left on tracks. A script
 * call reaches Dispatch with a function number and its values, goes on to the matching Do method,
 * and there becomes a fixer with its settings. FixNodes then pairs that fixer with the marked
 * tracks among the given nodes and hands both to FixTracks. The fixers live only for the call, and
 * the one Fixer object at the end holds no data of its own here.
 */
#include "kavel/curves/curve_handler.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/workbench/key_removal.h"
#include "kavel/workbench/knee_filters.h"
#include "kavel/workbench/track_repairs.h"
#include "kavel/workbench/workbench_interfaces.h"

namespace kavel {
namespace {

// At every mark of every track that was analysed.
void FixNodes(const NodeTab& nodes, BaseFixer& fixer) {
    // A track without an analysis result is left out, so an analysis has to run before a repair
    // finds anything to do. If none of the nodes has one, FixTracks gets an empty list.
    std::vector<MarkedTrack> marked;
    for (KavSlaveControl* track : CollectTracksToChange(nodes)) {
        if (const OurBaseAnalysis* analysis = track->curveHandler->GetAnalysisResult())
            marked.push_back({track, analysis->GetResults()});
    }
    FixTracks(fixer, marked);
}

// The types here decide which member Dispatch may read: the table as `nodes`, an Int as `number`,
// a Float as `real`. Being constexpr, they are ready before the static Fixer is built from them.
constexpr FPParameter kNodes{"nodeTab", ParamType::NodeTableByReference}, kWidth{"width", ParamType::Int},
    kDamping{"damping", ParamType::Float};

class Fixer : public IFixer {
  public:
    Fixer();
    int Dispatch(int function, int, Value& result, Values& p) override;

    // The smoothing methods differ only in the kind they pass to Smooth. Smoothing also has
    // boosting kinds, which no function here asks for.
    void DoAngSmoothing(NodeTab& nodes, int width, float damping) override {
        Smooth(nodes, Smoothing::AngleSmoothing, width, damping);
    }
    void DoAngBlurring(NodeTab& nodes, int width, float damping) override {
        Smooth(nodes, Smoothing::AngleBlurring, width, damping);
    }
    void DoAdvAngSmoothing(NodeTab& nodes, int width, float damping) override {
        Smooth(nodes, Smoothing::AdvancedAngleSmoothing, width, damping);
    }
    void DoPosSmoothing(NodeTab& nodes, int width, float damping) override {
        Smooth(nodes, Smoothing::PositionSmoothing, width, damping);
    }
    void DoPosBlurring(NodeTab& nodes, int width, float damping) override {
        Smooth(nodes, Smoothing::PositionBlurring, width, damping);
    }
    // Both settings must be in place before FixNodes runs, since the fixer does its work within
    // that call.
    void DoRemoveKeys(NodeTab& nodes, int intervalWidth, int deleteKeys) override {
        RemoveKeysFixer fixer;
        fixer.intervalWidth = intervalWidth;
        fixer.deleteKeys = deleteKeys;
        FixNodes(nodes, fixer);
    }
    // Scripts give the frame threshold as a float, but the filter takes it through WholeFrames;
    // the other threshold goes in unchanged.
    void DoKneeWobbleFix(NodeTab& nodes, float frameThreshold, float fluctuationThreshold) override {
        KneeWobbleFilter fixer({WholeFrames(frameThreshold), fluctuationThreshold});
        FixNodes(nodes, fixer);
    }
    void DoKneeExtensionFix(NodeTab& nodes, float kneeAngle) override {
        KneeExtensionFilter fixer({kneeAngle});
        FixNodes(nodes, fixer);
    }

  private:
    // Own makes the result independent of what the workbench shows at the moment; with the
    // default, Shown, the same script could filter different values. The temporary filter lives
    // until the end of the full statement, so FixNodes can use it by reference.
    static void Smooth(const NodeTab& nodes, Smoothing kind, int width, float damping) {
        FixNodes(nodes, *MakeSmoothingFilter(kind, width, damping, FilteredValues::Own));
    }
};

// Each number must match its case in Dispatch, and each parameter list the order and types read
// there. A new function needs an entry here, a case there and a method.
Fixer::Fixer()
    : IFixer(
          FIXER_INTERFACE, "KavFixer",
          {{0,
            "DoAngSmoothing",
            ParamType::Nothing,
            {kNodes, kWidth, kDamping},
            "Does what `KavFilter.angSmoothing` does, but only around the frames that `KavAnalyzer` marked."},
           {1,
            "DoAngBlurring",
            ParamType::Nothing,
            {kNodes, kWidth, kDamping},
            "`KavFilter.angBlurring` there: each rotation becomes the mean of `width` frames. Leave "
            "`damping` at 1."},
           {2,
            "DoAdvAngSmoothing",
            ParamType::Nothing,
            {kNodes, kWidth, kDamping},
            "The same, but a spike doesn't pull its neighbours along."},
           {3,
            "DoPosSmoothing",
            ParamType::Nothing,
            {kNodes, kWidth, kDamping},
            "`KavFilter.posSmoothing` there, for the way of a hand, a foot or the body."},
           {4,
            "DoPosBlurring",
            ParamType::Nothing,
            {kNodes, kWidth, kDamping},
            "`KavFilter.posBlurring` there, the strongest of them for a hand that shakes."},
           {5,
            "DoRemoveKeys",
            ParamType::Nothing,
            {kNodes, {"intervalWidth", ParamType::Int}, {"deleteKeys", ParamType::OnOff}},
            "Lets the motion run evenly from the key before the marks to the one behind. `intervalWidth`: "
            "and around them, in frames. The keys between go; with true they stay, on the new way."},
           {6,
            "DoKneeWobbleFix",
            ParamType::Nothing,
            {kNodes, {"frameThreshold", ParamType::Float}, {"fluctuationThreshold", ParamType::Float}},
            "Straightens knees there that bend and straighten within so many frames."},
           {7,
            "DoKneeExtensionFix",
            ParamType::Nothing,
            {kNodes, {"kneeAngle", ParamType::Float}},
            "Bends legs there that are straighter than so many degrees."}}) {}

// The result stays untouched, as each function is declared to return Nothing. For example, 6 with
// a table, 5.0 and 2.0 calls DoKneeWobbleFix with 5.0 as the frame threshold.
int Fixer::Dispatch(int function, int, Value&, Values& p) {
    switch (function) {
        case 0: DoAngSmoothing(p[0].nodes, p[1].number, p[2].real); break;
        case 1: DoAngBlurring(p[0].nodes, p[1].number, p[2].real); break;
        case 2: DoAdvAngSmoothing(p[0].nodes, p[1].number, p[2].real); break;
        case 3: DoPosSmoothing(p[0].nodes, p[1].number, p[2].real); break;
        case 4: DoPosBlurring(p[0].nodes, p[1].number, p[2].real); break;
        case 5: DoRemoveKeys(p[0].nodes, p[1].number, p[2].number); break;
        case 6: DoKneeWobbleFix(p[0].nodes, p[1].real, p[2].real); break;
        case 7: DoKneeExtensionFix(p[0].nodes, p[1].real); break;
        // An unknown number is turned down before any value in `p` is read.
        default: return NO_SUCH_FUNCTION;
    }
    return HANDLED;
}

Fixer fixer;

}  // namespace
}  // namespace kavel
