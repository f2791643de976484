/*
 * Offers the workbench's filters to scripts as one interface. The constructor hands over a table
 * of numbered functions, Dispatch() turns such a number and a list of values into a call of a
 * typed method, and the methods collect the tracks of the given nodes and pass them to smoothing,
 * key reduction, knee filters or the work on extra tracks. Numbers, order of parameters and their
 * types stand both in the table and in the switch, so the two must be changed together. Nothing is
 * kept between calls: each filter is built from its arguments.
 */
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/extra_tracks/extra_track_lists.h"
#include "kavel/plugin/extra_tracks/sub_anims.h"
#include "kavel/plugin/filled_text.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/resources.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "kavel/workbench/fixer_undo.h"
#include "kavel/workbench/key_reducer.h"
#include "kavel/workbench/knee_filters.h"
#include "kavel/workbench/resources.h"
#include "kavel/workbench/track_repairs.h"
#include "kavel/workbench/workbench_interfaces.h"
#include "platform/host/core/core_interface.h"

namespace kavel {
namespace {

// Descriptions that several table entries share. Changing a name or type here changes it for all
// the functions that use it.
constexpr FPParameter kNodes{"nodeTab", ParamType::NodeTableByReference}, kWidth{"width", ParamType::Int},
    kDamping{"damping", ParamType::Float}, kRange{"range", ParamType::Range},
    kEnable{"enable", ParamType::OnOff}, kPerFrame{"perFrame", ParamType::OnOff},
    kDelete{"delete", ParamType::OnOff}, kControl{"controlToClone", ParamType::Controller},
    kCheck{"checkForExistence", ParamType::OnOff};

// Has no fields of its own. The methods for smoothing, switching, collapsing and creating differ
// only in the kind they pass on to the four static helpers at the end.
class Filter : public IFilter {
  public:
    Filter();
    // The value for a result is left untouched, since the table declares each function as
    // returning nothing.
    int Dispatch(int function, int, Value& result, Values& p) override;

    // The width is passed on although the kernel for this kind ignores it, so that all smoothing
    // calls have the same shape.
    void angSmoothing(NodeTab& nodes, int width, float damping, Interval range) override {
        Smooth(nodes, Smoothing::AngleSmoothing, width, damping, range);
    }
    void angBlurring(NodeTab& nodes, int width, float damping, Interval range) override {
        Smooth(nodes, Smoothing::AngleBlurring, width, damping, range);
    }
    void angBoosting(NodeTab& nodes, int width, float damping, Interval range) override {
        Smooth(nodes, Smoothing::AngleBoosting, width, damping, range);
    }
    // Neither damping nor a scale matters here: MakeSmoothingFilter() uses 1 for this kind
    // whatever comes in.
    void advAngSmoothing(NodeTab& nodes, int width, float damping, Interval range) override {
        Smooth(nodes, Smoothing::AdvancedAngleSmoothing, width, damping, range);
    }
    // Tracks that keep values of their own, such as Euler angles, have these filtered instead of
    // the node's place; the filter decides that for each track.
    void posSmoothing(NodeTab& nodes, int width, float damping, Interval range) override {
        Smooth(nodes, Smoothing::PositionSmoothing, width, damping, range);
    }
    void posBlurring(NodeTab& nodes, int width, float damping, Interval range) override {
        Smooth(nodes, Smoothing::PositionBlurring, width, damping, range);
    }
    void posBoosting(NodeTab& nodes, int width, float damping, Interval range) override {
        Smooth(nodes, Smoothing::PositionBoosting, width, damping, range);
    }

    void keyReduction(NodeTab& nodes, float tolerance, int keySpacing, float COMTolerance,
                      float COMKeySpacing, Interval range) override {
        KeyReducerFilter reducer;
        reducer.tolerance = tolerance;
        reducer.keySpacing = keySpacing;
        reducer.COMTolerance = COMTolerance;
        // The spacing arrives as a float but the reducer counts in frames, hence the conversion.
        // Scripts pass a whole number, which Dispatch() turns into the float.
        reducer.COMKeySpacing = WholeFrames(COMKeySpacing);
        // The range is handed over as a pointer, because the reducer also works without one, as
        // keyPerFrame() shows.
        ReduceTracks(reducer, CollectTracksToChange(nodes), &range);
    }
    void keyPerFrame(NodeTab& nodes) override {
        KeyReducerFilter reducer;
        // This mode sets keys in every frame instead of thinning them out, so tolerances and
        // spacings stay at their defaults.
        reducer.mode = 1;
        ReduceTracks(reducer, CollectTracksToChange(nodes), nullptr);
    }

    // The number becomes a bool in Enable(): 0 switches off, anything else on.
    void enablePosSubAnim(NodeTab& nodes, int enable) override {
        Enable(nodes, &KavelSubAnims::SetPosSubAnimParam, enable);
    }
    void enableRotSubAnim(NodeTab& nodes, int enable) override {
        Enable(nodes, &KavelSubAnims::SetRotSubAnimParam, enable);
    }
    void enableScaleSubAnim(NodeTab& nodes, int enable) override {
        Enable(nodes, &KavelSubAnims::SetScaleSubAnimParam, enable);
    }
    // Here too both numbers become bools. What is asked for is removal, while the function that
    // does the work is told the opposite; Collapse() turns it round.
    void collapsePosSubAnim(NodeTab& nodes, int perFrame, int remove) override {
        Collapse(nodes, ExtraTrack::Position, perFrame, remove);
    }
    void collapseRotSubAnim(NodeTab& nodes, int perFrame, int remove) override {
        Collapse(nodes, ExtraTrack::Rotation, perFrame, remove);
    }
    // The controller serves as a pattern for the nodes' extra tracks. It is tested in Create()
    // before it is dereferenced there.
    void createPosSubAnim(NodeTab& nodes, Control* control, int check) override {
        Create(nodes, ExtraTrack::Position, control, check);
    }
    void createRotSubAnim(NodeTab& nodes, Control* control, int check) override {
        Create(nodes, ExtraTrack::Rotation, control, check);
    }
    void createScaleSubAnim(NodeTab& nodes, Control* control, int check) override {
        Create(nodes, ExtraTrack::Scale, control, check);
    }

    void DoKneeWobbleFilter(NodeTab& nodes, float frames, float fluctuation, Interval range) override {
        // The threshold in frames is made whole, while the one in degrees keeps its fraction.
        KneeWobbleFilter filter({WholeFrames(frames), fluctuation});
        FilterTracks(filter, CollectTracksToChange(nodes), &range);
    }
    void DoKneeExtensionFilter(NodeTab& nodes, float kneeAngle, Interval range) override {
        // The angle is a limit in degrees: with 170, a leg at 175 is straighter than that and gets
        // bent at keys that hold its foot.
        KneeExtensionFilter filter({kneeAngle});
        FilterTracks(filter, CollectTracksToChange(nodes), &range);
    }

  private:
    static void Smooth(const NodeTab& nodes, Smoothing kind, int width, float damping,
                       const Interval& range) {
        // The filter is a temporary that lives until the statement ends, so FilterTracks() must be
        // done with it when it returns. Own is only a request: while the workbench shows
        // positions, MakeSmoothingFilter() takes the shown values instead.
        FilterTracks(*MakeSmoothingFilter(kind, width, damping, FilteredValues::Own),
                     CollectTracksToChange(nodes), &range);
    }
    // The type stands for a pointer to one of the KavelSubAnims setters, so one loop serves
    // positions, rotations and scales.
    template <class Set>
    static void Enable(const NodeTab& nodes, Set set, bool on) {
        for (KavSlaveControl* track : CollectTracksOfNodes(nodes)) {
            KavelSubAnims* extra = track->subAnims;
            // Tracks that have no extra tracks are passed over before undo is touched, so they
            // don't cause a record.
            if (!extra) continue;
            SaveUndo(*track->master, 0);  // opens the step, which the switch's own record must not miss
            (extra->*set)(on);
        }
    }
    // Tracks are collected with CollectTracksOfNodes(), as in the other work on extra tracks, and
    // not with CollectTracksToChange(), which the filters use.
    static void Collapse(const NodeTab& nodes, ExtraTrack kind, bool perFrame, bool remove) {
        const std::vector<KavSlaveControl*> tracks = CollectTracksOfNodes(nodes);
        // Leaves before the edit begins, so that an empty choice doesn't start one.
        if (tracks.empty()) return;
        // Declared outside the loop, so that a single edit spans all the tracks.
        const WorkbenchEdit step(text::FilterTracks);
        // The chosen tracks may differ from those collected. The last argument is the wish to keep
        // the tracks, hence the negation: remove = true arrives as false.
        for (KavSlaveControl* track : ChooseTracksToCollapse(tracks))
            CollapseExtraTrack(*track, kind, perFrame, !remove);
    }
    // The controller is judged once, before the tracks are looked at: a wrong one is logged even
    // if the nodes have no tracks, and nothing is created for any of them.
    static void Create(const NodeTab& nodes, ExtraTrack kind, Control* control, bool onlyIfMissing) {
        const std::vector<KavSlaveControl*> tracks = CollectTracksOfNodes(nodes);
        if (!IsSubAnimControllerAllowed(kind, control)) {
            // The message goes in as an argument of "%s", so that a percent sign in the text isn't
            // read as a format.
            GetCOREInterface()->Log(Interface::LOG_WARNING, true, GetText(text::Title).c_str(), "%s",
                                    GetText(text::WrongExtraTrack).c_str());
            return;
        }
        // As when collapsing, no edit begins without tracks.
        if (tracks.empty()) return;
        const WorkbenchEdit step(text::FilterTracks);
        // Each track is handed the same controller by reference. With onlyIfMissing, those that
        // already have an extra track of this kind are left alone.
        for (KavSlaveControl* track : tracks) AppendExtraTrack(*track, kind, *control, onlyIfMissing);
    }
};

// The first number of each entry is the one that Dispatch() switches on, and the parameters are
// listed in the order in which it reads them. A new function needs an entry, a case with the same
// number, and a parameter type that fits the field read there.
Filter::Filter()
    : IFilter(
          FILTER_INTERFACE, "KavFilter",
          {{0,
            "angSmoothing",
            ParamType::Nothing,
            {kNodes, kWidth, kDamping, kRange},
            "Takes out of rotations what shakes from frame to frame, and leaves slower motion alone. "
            "`damping`: how much of it, 1 for all; `width` has no effect. A hand whose place shakes needs a "
            "filter of positions: its elbow follows it."},
           {1,
            "angBlurring",
            ParamType::Nothing,
            {kNodes, kWidth, kDamping, kRange},
            "Makes rotations softer: each becomes the mean of `width` frames around it. Leave `damping` at "
            "1, as it multiplies the result."},
           {2,
            "angBoosting",
            ParamType::Nothing,
            {kNodes, kWidth, kDamping, kRange},
            "Makes rotations livelier: adds what such a mean takes away, `damping` times."},
           {3,
            "advAngSmoothing",
            ParamType::Nothing,
            {kNodes, kWidth, kDamping, kRange},
            "Smooths rotations, but a spike doesn't pull its neighbours along."},
           {4,
            "posSmoothing",
            ParamType::Nothing,
            {kNodes, kWidth, kDamping, kRange},
            "Takes out of the way of a hand, a foot or the body what shakes from frame to frame. The limb "
            "follows. The arguments are those of `angSmoothing`. An elbow, a knee or another part that keeps "
            "Euler angles has these smoothed instead."},
           {5,
            "posBlurring",
            ParamType::Nothing,
            {kNodes, kWidth, kDamping, kRange},
            "Makes that way softer: each place becomes the mean of `width` frames around it. Leave `damping` "
            "at 1."},
           {6,
            "posBoosting",
            ParamType::Nothing,
            {kNodes, kWidth, kDamping, kRange},
            "Makes it livelier, `damping` times."},
           {7,
            "keyReduction",
            ParamType::Nothing,
            {kNodes,
             {"tolerance", ParamType::Float},
             {"keySpacing", ParamType::Int},
             {"COMTolerance", ParamType::Float},
             {"COMKeySpacing", ParamType::Int},
             kRange},
            "Deletes keys that the motion doesn't need. It may change by `tolerance` degrees, and "
            "`keySpacing` frames lie between keys at least; the other two are for the body's place and "
            "height. Parts whose links have keys of their own stay as they are."},
           {8, "keyPerFrame", ParamType::Nothing, {kNodes}, "Sets a key in every frame."},
           {9,
            "enablePosSubAnim",
            ParamType::Nothing,
            {kNodes, kEnable},
            "Switches extra positions of those nodes on or off."},
           {10, "enableRotSubAnim", ParamType::Nothing, {kNodes, kEnable}, "Switches their extra rotations."},
           {11, "enableScaleSubAnim", ParamType::Nothing, {kNodes, kEnable}, "Switches their extra scales."},
           {12,
            "collapsePosSubAnim",
            ParamType::Nothing,
            {kNodes, kPerFrame, kDelete},
            "Makes extra positions part of the keys, at these or in every frame, and may delete their "
            "tracks."},
           {13,
            "collapseRotSubAnim",
            ParamType::Nothing,
            {kNodes, kPerFrame, kDelete},
            "The same for extra rotations."},
           {14,
            "createPosSubAnim",
            ParamType::Nothing,
            {kNodes, kControl, kCheck},
            "Gives the nodes a copy of the controller as an extra position; with true only where there is "
            "none."},
           {15,
            "createRotSubAnim",
            ParamType::Nothing,
            {kNodes, kControl, kCheck},
            "The same for rotations."},
           {16, "createScaleSubAnim", ParamType::Nothing, {kNodes, kControl, kCheck}, "The same for scales."},
           {17,
            "DoKneeWobbleFilter",
            ParamType::Nothing,
            {kNodes,
             {"frameThreshold", ParamType::Float},
             {"fluctuationThreshold", ParamType::Float},
             kRange},
            "Straightens knees that bend and straighten by so many degrees within so many frames."},
           {18,
            "DoKneeExtensionFilter",
            ParamType::Nothing,
            {kNodes, {"kneeAngle", ParamType::Float}, kRange},
            "Bends legs that are straighter than so many degrees at keys that hold their foot."}}) {}

int Filter::Dispatch(int function, int, Value&, Values& p) {
    // Read ahead of the switch because each function in the table takes the nodes first; their own
    // arguments begin at p[1].
    NodeTab& nodes = p[0].nodes;
    // The field must fit the declared type: Int and OnOff are in number, Float in real, Range in
    // range and Controller in controller. Another field of the value would not hold the argument.
    switch (function) {
        case 0: angSmoothing(nodes, p[1].number, p[2].real, p[3].range); break;
        case 1: angBlurring(nodes, p[1].number, p[2].real, p[3].range); break;
        case 2: angBoosting(nodes, p[1].number, p[2].real, p[3].range); break;
        case 3: advAngSmoothing(nodes, p[1].number, p[2].real, p[3].range); break;
        case 4: posSmoothing(nodes, p[1].number, p[2].real, p[3].range); break;
        case 5: posBlurring(nodes, p[1].number, p[2].real, p[3].range); break;
        case 6: posBoosting(nodes, p[1].number, p[2].real, p[3].range); break;
        // Five arguments follow the nodes, so the range is in p[5]. The fourth of them is declared
        // as Int and therefore read from number, then converted for the method.
        case 7: keyReduction(nodes, p[1].real, p[2].number, p[3].real, float(p[4].number), p[5].range); break;
        case 8: keyPerFrame(nodes); break;
        case 9: enablePosSubAnim(nodes, p[1].number); break;
        case 10: enableRotSubAnim(nodes, p[1].number); break;
        case 11: enableScaleSubAnim(nodes, p[1].number); break;
        case 12: collapsePosSubAnim(nodes, p[1].number, p[2].number); break;
        case 13: collapseRotSubAnim(nodes, p[1].number, p[2].number); break;
        case 14: createPosSubAnim(nodes, p[1].controller, p[2].number); break;
        case 15: createRotSubAnim(nodes, p[1].controller, p[2].number); break;
        case 16: createScaleSubAnim(nodes, p[1].controller, p[2].number); break;
        case 17: DoKneeWobbleFilter(nodes, p[1].real, p[2].real, p[3].range); break;
        // With a single number before it, the range is in p[2] here and not in p[3] as for the
        // other knee filter.
        case 18: DoKneeExtensionFilter(nodes, p[1].real, p[2].range); break;
        // Numbers outside the table change nothing and are reported to the caller.
        default: return NO_SUCH_FUNCTION;
    }
    return HANDLED;
}

// The one instance. Constructing it when the module is loaded passes the table to IFilter.
Filter filter;

}  // namespace
}  // namespace kavel
