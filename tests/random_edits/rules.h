// What can be seen of a scene, and the rules that hold after every edit.
#pragma once

#include <algorithm>
#include <cmath>
#include <functional>
#include <map>
#include <set>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "kavel/copypaste/copy_collection.h"
#include "kavel/copypaste/copy_collections.h"
#include "kavel/curves/curve_sampling.h"
#include "kavel/engine/keys/limb_parts.h"
#include "kavel/engine/posture/link_transforms.h"
#include "kavel/engine/rig/rig_layers.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/figure/display_options.h"
#include "kavel/keytools/host_tool.h"
#include "kavel/keytools/pages/key_info_dialog.h"
#include "kavel/mixer/clip.h"
#include "kavel/mixer/mixer.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/motionflow/script_building.h"
#include "kavel/motionflow/windows/graph_dialog.h"
#include "kavel/plugin/extra_tracks/sub_anim_options.h"
#include "kavel/plugin/master/node_tables.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/master/rig_selection.h"
#include "kavel/plugin/modes/mode_switches.h"
#include "kavel/plugin/trajectories/trajectories.h"
#include "kavel/plugin/trajectories/trajectory.h"
#include "kavel/ui/motion_panel.h"
#include "kavel/ui/panel_refresh.h"
#include "kavel/ui/pivot_selection.h"
#include "kavel/workbench/resources.h"
#include "platform/host/panels/buttons.h"
#include "platform/host/panels/spinner.h"
#include "platform/windows/controls.h"
#include "tests/fixtures/rig_image.h"
#include "tests/random_edits/commands.h"
#include "tests/random_edits/properties.h"

// ---- The scene as it is seen

constexpr int kFirst = 0, kLast = 90, kStep = 10;  // frames

// A script may do so with anything selected, until a panel opens and goes by the selection.
inline bool EditsFootsteps(KavMaster& rig) {
    // The mode alone isn't enough: with the mode on and the footprints not selected, this says no.
    const INode* steps = rig.GetNode(part::Footprints, 0);
    return rig.modes.footstepMode && steps && steps->Selected();
}

// Modes, layers and all that scripts can read, in words.
inline std::string Words(KavMaster& rig) {
    // Each kind of thing has lines of its own, because CompareWords goes line by line and tells
    // the first one that differs.
    std::ostringstream text;
    text << "modes figure " << rig.records.record->figureMode << " flow " << rig.modes.motionFlowMode
         << " mixer " << rig.modes.mixerMode << " footsteps " << EditsFootsteps(rig) << " layer "
         << rig.records.record->layerNumber << "\nlayers";
    // Name and active flag of each layer, in order, so that a layer that is renamed, moved or
    // switched off shows as a difference.
    for (const SkeletonRecord& layer : LayersOf(*GetOwnRecord(rig)))
        text << " " << layer.layerName << ":" << layer.layerActive;
    text << ListProperties(rig);
    return text.str();
}

// Modes that all rigs are shown in.
inline std::string CommonModes() {
    // The digits are only compared for equality, so they need no names or separators. The rigs
    // follow in the order of the scene.
    std::string text = std::to_string(modeSwitches.moveAllMode) +
                       std::to_string(subAnimOptions.enableSubAnims) + std::to_string(removeNonUniformScale);
    for (KavMaster* rig : CollectSceneRigs())
        text += std::to_string(rig->GetActiveModes() & (ModeInPlace | ModeInPlaceX | ModeInPlaceY)) +
                (rig->sources.moflow->sharedFlow ? "shared" : "");
    return text;
}

// The posture that goes with a twist pose is only shown, until the rig is posed anew.
inline bool showsTwistPose = false;

// A snapshot that later snapshots are compared with. All is gathered when it is constructed, as
// numbers for the rigs and as words for the rest, so an edit afterwards doesn't change it. Only
// the master pointers still lead to the living rigs.
struct Scene {
    struct Rig {
        KavMaster* master;
        RigImage image;
        std::string words;
    };
    std::vector<std::pair<std::string, Rig>> rigs;  // by name
    std::string copies, modes;                      // copies and the ways of other things, in words
    std::vector<int> anchors;  // of all limbs: who picks what one follows drops it, without a step
    int time = 0;
    // False while the posture of a twist pose is shown. Compare then leaves out the present time,
    // as that posture goes away as soon as the rig is posed anew.
    bool hasOwnPose = !showsTwistPose;  // at that time

    Scene() : modes(CommonModes()), time(GetCOREInterface()->GetTime()) {
        for (KavMaster* rig : CollectSceneRigs()) {
            // A rig without a record has nothing to look at and gets no entry, so the entries may
            // be fewer than the rigs of the scene.
            if (!rig->records.record) continue;
            for (int limb : kLimbs)
                anchors.push_back(GetLimbRecordOfPart(*rig->records.record, limb)->holdFlag);
            rigs.emplace_back(rig->GetRootName(),
                              Rig{rig, RigImage(*rig, kFirst, kLast, kStep), Words(*rig)});
            // A node item has twelve values: nine for the axes, then three for the place. The
            // place alone is divided by the unit, so that one limit in Compare fits rigs of every
            // unit.
            for (RigImage::Item& item : rigs.back().second.image.items)  // places in centimetres
                for (size_t i = 9; i < 12 && item.values.size() == 12 && item.name.starts_with("node "); ++i)
                    item.values[i] /= UnitOf(rig);
        }
        // Names and their order are noted, not what the copies hold.
        for (const auto& collection : GetCopyCollections().copyCollections) {
            copies += std::string(collection->GetName()) + ":";
            for (int type = 0; type < CopyTypeCount; ++type)
                for (int i = 0; i < collection->NumCopies(type); ++i)
                    copies += std::string(" ") + collection->GetCopy(type, i)->GetName();
            copies += "\n";
        }
        // Everything directly below the root that belongs to no rig, for instance a ball that a
        // rig could carry.
        INode* root = GetCOREInterface()->Root();
        for (int i = 0; i < root->ChildCount(); ++i) {
            INode* thing = root->Child(i);
            if (IsRigNode(thing)) continue;
            copies += std::string("way of ") + thing->Name();
            // At frames 0, 30, 60 and 90, which is coarser than for the rigs.
            for (int frame = kFirst; frame <= kLast; frame += 3 * kStep) {
                const Point3 place = thing->WorldMatrix(frame * GetTicksPerFrame()).Translation();
                char text[60];
                // Rounded to whole units. The 0.013 moves values away from the halves, where the
                // last digits would decide: 2.4999 and 2.5001 would give 2 and 3, but both give 3
                // with it. It also makes -0.004 a plain 0 instead of -0.
                snprintf(text, sizeof text, " (%.0f %.0f %.0f)", place.x + 0.013, place.y + 0.013,
                         place.z + 0.013);
                copies += text;
            }
            copies += "\n";
        }
    }

    const Rig* Find(const std::string& name) const {
        // The first of that name. The pointer leads into this scene and is good as long as its
        // list is.
        const auto found = std::ranges::find(rigs, name, &std::pair<std::string, Rig>::first);
        return found == rigs.end() ? nullptr : &found->second;
    }
};

inline std::string Shorten(const std::string& text) {
    return text.size() > 160 ? text.substr(0, 160) + "..." : text;
}
inline std::string Number(double value) {
    char text[40];
    // Four significant digits: 12.3456 becomes 12.35. Two values that differ by less may read the
    // same in a message.
    snprintf(text, sizeof text, "%.4g", value);
    return text;
}

// For each item of b the one of that name in a; null without one.
inline std::vector<const RigImage::Item*> FindSame(const RigImage& a, const RigImage& b) {
    // Names are compared by address, which is quick but needs equal names to share their
    // characters. Two equal texts in different places would count as different items.
    const auto name = [](const RigImage::Item* item) { return item->name.data(); };  // the same for the same
    const auto itemsOf = [](const RigImage& image) {
        std::vector<const RigImage::Item*> items;
        for (const RigImage::Item& item : image.items) items.push_back(&item);
        return items;
    };
    std::vector<const RigImage::Item*> before = itemsOf(a), now = itemsOf(b);
    // Mostly nothing was added or removed; then the items pair up by position and need no sorting.
    if (std::ranges::equal(before, now, {}, name, name)) return before;
    // A stable sort keeps items of one name in their order, so the second of them in b is paired
    // with the second in a.
    std::ranges::stable_sort(before, {}, name);  // several may have the same name
    std::ranges::stable_sort(now, {}, name);
    std::vector<const RigImage::Item*> found(b.items.size());
    // Both lists are walked once side by side. An item of a is used up when it is paired: with two
    // of a name in a and three in b, the third gets null.
    auto next = before.begin();
    for (const RigImage::Item* item : now) {
        while (next != before.end() && name(*next) < name(item)) ++next;
        if (next != before.end() && name(*next) == name(item)) found[size_t(item - b.items.data())] = *next++;
    }
    return found;
}

// In words, empty when both are the same. What only the program remembers of a posture doesn't count.
enum Extent { Everything, OnlyWhatShows };
// Without some times when a pose without keys may be shown at them.
using Times = std::vector<std::string>;
// Nodes are measured by how far they moved and turned, and of these the worst is told. Other items
// are compared number by number, and the first two that differ are told, the rest counted.
inline std::string Compare(const RigImage& a, const RigImage& b, const Times& without = {},
                           Extent extent = Everything) {
    double farthest = 0, turned = 0;
    std::string where, turnedWhere, others;
    int otherCount = 0;
    const std::vector<const RigImage::Item*> before = FindSame(a, b);
    size_t common = 0;
    for (size_t item = 0; item < b.items.size(); ++item) {
        const RigImage::Item &now = b.items[item], *found = before[item];
        // An item without a partner is new. When only what shows counts, new items other than
        // nodes are passed over.
        if (!found) {
            if (extent == OnlyWhatShows && !now.name.starts_with("node ")) continue;
            if (otherCount++ < 2) others += ", " + std::string(now.name) + " is new";
            continue;
        }
        ++common;
        const std::span<const float> x = found->values, y = now.values;
        // Exactly equal values need no limits. Where both hold a NaN this fails, and the looser
        // test further down decides.
        if (std::ranges::equal(x, y)) continue;
        const std::string_view name = now.name;
        if (x.size() == 12 && y.size() == 12 && name.starts_with("node ")) {
            // The times stand at the end of a name, as in " now" or " at frame 30", so the end of
            // the name tells whether to skip it.
            if (std::any_of(without.begin(), without.end(),
                            [&name](const std::string& end) { return name.ends_with(end); }))
                continue;
            const double off = std::hypot(x[9] - y[9], x[10] - y[10], x[11] - y[11]);
            double axis = 0;
            for (int i = 0; i < 9; ++i) axis = std::max(axis, double(std::abs(x[i] - y[i])));
            // Axes are as long as the link. A knee or elbow that is nearly straight turns by its last digits.
            if (extent == OnlyWhatShows) axis /= std::max(1.0f, std::hypot(x[0], x[1], x[2]) / 10);
            if (!(off <= farthest)) farthest = off, where = name.substr(5);
            if (!(axis <= turned)) turned = axis, turnedWhere = name.substr(5);
            continue;
        }
        // When only what shows counts, all items but the nodes are passed over from here.
        bool isOwnBusiness = extent == OnlyWhatShows;
        if (!without.empty())  // other times, at which extra tracks may shift limbs and scale links otherwise
            for (const char* word : {"Offset", "ength", ".width", ".depth", "Dims", "Leg.size", "Arm.size",
                                     "Leg.base", "Arm.base"})
                isOwnBusiness |= name.find(word) != std::string::npos;
        // Parts of names, found anywhere in the name and by exact case. The first letter is left
        // off where it may be large or small: "urrent" finds both "current" and "Current". A short
        // word takes much with it, so look at which names hold it before adding one.
        for (const char* word : {"evaluatedAtTime",
                                 "urrent",
                                 "econd",
                                 "inPlace",
                                 "alanceFactor",
                                 "alanceVector",
                                 "rootMatrix",
                                 "heldTime",
                                 "keyedWhileHeld",
                                 "holdFlag",
                                 "savedPlacement",
                                 "footstepRange",
                                 "elected",
                                 "clonePending",
                                 "linkTimes",
                                 "contactSamples",
                                 "figureResized",
                                 "figureRestructured",
                                 "showFootstep",
                                 "retargetOption",
                                 "retargetMode",
                                 "Footsteps below",
                                 "motionStartFrame",  // taken anew whenever the rig is posed
                                 "motionEndFrame",
                                 "ponytail2.keys.separateTracks",  // nobody has one
                                 "Twist"})
            isOwnBusiness |= name.find(word) != std::string::npos;
        if (isOwnBusiness) continue;
        bool differs = x.size() != y.size();
        size_t at = 0;
        // The limit grows with the value: 0.0005 around 0, about 0.5 at 1000. NaN on both sides
        // counts as equal, NaN on one side as a difference. The search stops at the first value
        // that differs, which is the one told.
        for (size_t i = 0; !differs && i < x.size(); ++i)
            if (!(std::abs(x[i] - y[i]) <= 5e-4 * (1 + std::abs(x[i]))) &&
                !(std::isnan(x[i]) && std::isnan(y[i])))
                differs = true, at = i;
        if (differs && otherCount++ < 2)
            others += ", " + std::string(name) + " " +
                      (x.size() != y.size()
                           ? std::to_string(x.size()) + " -> " + std::to_string(y.size()) + " values"
                           : Number(x[at]) + " -> " + Number(y[at]));
    }
    // Every partner found in a was used once, so what is left over of a has disappeared.
    if (extent == Everything && common < a.items.size() && otherCount++ < 2)
        others += ", " + std::to_string(a.items.size() - common) + " things are gone";
    std::string text;
    // A turn is told only if no node moved too far, as one line about the worst place says enough.
    if (farthest > (extent == Everything ? 0.05 : 0.1))  // flights settle a little when they are read
        text += ", " + where + " off by " + Number(farthest);
    else if (turned > 0.01)
        text += ", " + turnedWhere + " turned by " + Number(turned);
    text += others;
    // Of five differences two are named, followed by "and 3 more".
    if (otherCount > 2) text += " and " + std::to_string(otherCount - 2) + " more";
    // Each part begins with a comma and a space, and the first of these is cut off here.
    return text.empty() ? "" : text.substr(2);
}

inline std::string CompareWords(const std::string& a, const std::string& b) {
    std::istringstream first(a), second(b);
    std::string x, y;
    // The comma runs both reads, but the second alone decides whether to go on. If b ends first,
    // no line differs, and the comparison of the whole texts below still tells that the lists
    // aren't the same.
    while (std::getline(first, x), std::getline(second, y))
        if (x != y) return "\"" + Shorten(x) + "\" -> \"" + Shorten(y) + "\"";
    return a == b ? "" : "other lists";
}

inline std::string Compare(const Scene::Rig& a, const Scene::Rig& b, const Times& without = {},
                           Extent extent = Everything) {
    // The images are compared only when the words agree, so a changed mode or property is told by
    // its name and not by the numbers that follow from it.
    const std::string words = CompareWords(a.words, b.words);
    return words.empty() ? Compare(a.image, b.image, without, extent) : words;
}

inline Times PresentTimes(const Scene& a, const Scene& b) {
    // Ends of item names, which Compare leaves out. Each begins with a space and holds the whole
    // phrase, so " at frame 0" doesn't fit an item at frame 10.
    Times times = {" now"};
    for (const Scene* scene : {&a, &b})
        times.push_back(" at frame " + std::to_string(scene->time / GetTicksPerFrame()));
    return times;
}

inline std::string Compare(const Scene& a, const Scene& b, Extent extent = Everything) {
    const bool isSameTime = a.time == b.time && a.hasOwnPose && b.hasOwnPose;
    // All times are compared only if both scenes were taken at one time, with poses of their own,
    // and everything counts. Otherwise the present times of both are left out, since a pose
    // without keys may show at either.
    const Times without = isSameTime && extent == Everything ? Times() : PresentTimes(a, b);
    // Told first, as the loop below takes the rigs of both scenes by the same index.
    if (a.rigs.size() != b.rigs.size())
        return std::to_string(a.rigs.size()) + " -> " + std::to_string(b.rigs.size()) + " rigs";
    if (extent == Everything && a.modes != b.modes) return "";  // undo leaves them, and rigs look different
    for (size_t i = 0; i < a.rigs.size(); ++i) {
        // The order of the rigs counts too: a renamed rig and one that changed its place are both
        // told as one name turning into another.
        if (a.rigs[i].first != b.rigs[i].first) return a.rigs[i].first + " -> " + b.rigs[i].first;
        const std::string difference = Compare(a.rigs[i].second, b.rigs[i].second, without, extent);
        if (!difference.empty()) return a.rigs[i].first + ": " + difference;
    }
    return CompareWords(a.copies, b.copies);
}

// A node that stands elsewhere at the present time; empty without one.
inline std::string FindMoved(const Scene& before, const Scene& now) {
    for (const auto& [name, rig] : now.rigs) {
        const Scene::Rig* former = before.Find(name);
        // A rig that is new or has another name has no former place and is passed over.
        if (!former) continue;
        const std::vector<const RigImage::Item*> same = FindSame(former->image, rig.image);
        // FindSame gives its answers in the order of the present items, so one index serves both
        // lists.
        for (size_t i = 0; i < same.size(); ++i) {
            const RigImage::Item& item = rig.image.items[i];
            if (!same[i] || !item.name.ends_with(" now") || item.values.size() != same[i]->values.size())
                continue;
            // The axes count as well as the place, so a node that turns where it stands is found.
            // The first value off by more than 0.05 is told, not the largest.
            for (size_t value = 0; value < item.values.size(); ++value)
                if (std::abs(item.values[value] - same[i]->values[value]) > 0.05)
                    return std::string(item.name) + " " + Number(same[i]->values[value]) + " -> " +
                           Number(item.values[value]);
        }
    }
    return "";
}

// ---- Times may be asked in any order

// Also at times between frames and outside the range, and nodes that turn in place.
inline std::string CompareOrders() {
    std::vector<int> times;
    for (int frame = kFirst - kStep; frame <= kLast + kStep; frame += kStep) {
        // Frames -10 to 100. Those whose tens can be divided by 3 get half a frame more, so 0, 30,
        // 60 and 90 are asked at 0.5, 30.5, 60.5 and 90.5.
        const int t = frame * GetTicksPerFrame() + (frame / kStep % 3 ? 0 : GetTicksPerFrame() / 2);
        if (t != GetCOREInterface()->GetTime()) times.push_back(t);  // a pose without keys may be shown
    }
    std::vector<std::pair<INode*, float>> nodes;  // with the units of their rigs
    for (KavMaster* rig : CollectSceneRigs()) {
        INodeTab own;
        rig->CollectSystemNodes(own, 0);
        for (INode* node : own) nodes.push_back({node, UnitOf(rig)});
    }
    // Looks at a point beside each node, not at its origin, which would stay put when the node
    // turns. The answers are kept by time, so that two orders can be compared. The unit goes in
    // and out again, so the limit below means the same for all rigs.
    const auto look = [&nodes](const std::vector<int>& order) {
        std::map<int, std::vector<Point3>> places;
        for (int t : order)
            for (const auto& [node, unit] : nodes)
                places[t].push_back(node->WorldMatrix(t) * (Point3(9, 7, 5) * unit) * (1 / unit));
        return places;
    };
    const auto forward = look(times);
    std::reverse(times.begin(), times.end());
    // After turning the order round, this makes it jump both ways: eight times 7 6 5 4 3 2 1 0
    // become 4 6 2 7 0 5 1 3. A rig that leans on the time it was last posed at would give other
    // places.
    for (size_t i = 0; i + 3 < times.size(); i += 2) std::swap(times[i], times[i + 3]);
    // Starts at the limit, so the text stays empty unless something is farther off than that, and
    // ends up telling the largest.
    double most = 0.05;
    std::string text;
    for (const auto& [t, places] : look(times))
        for (size_t i = 0; i < places.size(); ++i) {
            const double off = Length(places[i] - forward.at(t)[i]);
            if (!(off <= most))
                most = off, text = std::string(nodes[i].first->Name()) + " at frame " +
                                   Number(double(t) / GetTicksPerFrame()) + " off by " + Number(off);
        }
    return text;
}

// ---- Function curves

using Curves = std::map<std::tuple<std::string, int, int>, std::vector<float>>;
// Without anew the samples are read as the curves hold them, with it they are taken again first.
// The difference between the two is what an edit failed to mark as stale.
inline Curves LookAtCurves(bool anew) {
    std::vector<std::pair<std::tuple<std::string, int, int>, KavSlaveControl*>> tracks;
    for (KavMaster* rig : CollectSceneRigs())
        for (auto [part, link] : {std::pair(part::LeftArm, 3),
                                  {part::RightArm, 1},
                                  {part::LeftLeg, 2},
                                  {part::RightLeg, 0},
                                  {part::Spine, 1},
                                  {part::Pelvis, 0},
                                  {part::Horizontal, 0},
                                  {part::Vertical, 0},
                                  {part::Head, 0}})
            if (KavSlaveControl* track = GetTrackControl(*rig, part, link))
                tracks.push_back({{rig->GetRootName(), part, link}, track});
    // Tracks that have a curve by now are gathered by rig; those without a handler or curve have
    // no samples to renew.
    std::map<KavMaster*, std::vector<KavSlaveControl*>> stale;
    for (const auto& [name, track] : tracks) {
        if (!anew || !track->curveHandler || !track->curveHandler->GetCurve()) continue;
        track->curveHandler->state = SAMPLES_STALE;
        stale[track->master].push_back(track);
    }
    for (const auto& [rig, all] : stale)  // sampled together, since each pass poses the rig at all times
        RebuildCurveSamplesForList(*rig->evaluation.curveRegistry, all);
    Curves shown;
    for (const auto& [name, track] : tracks) {
        float low = 0, high = 0;
        // A track without extents gets no entry. This has to come before the handler is used,
        // which may still be missing until then, as the check above shows.
        if (!track->GetFCurveExtents(PlainDimension(), low, high, 0)) continue;
        TVBaseCurve* any = track->curveHandler->GetCurve();
        if (!any) continue;
        std::vector<float>& values = shown[name];
        if (any->GetCurveType() == FLOAT_CURVE) {
            // A curve of single values is asked at each sample step of its range. Times at which
            // it shows no value are left out, so the count of values depends on what is shown.
            const Interval range = GetCurveTimeRange(*track);
            for (int t = range.Start(); !range.IsEmpty() && t <= range.End(); t += GetSampleStep()) {
                float value[3] = {};
                if (any->GetShownValueAt(t, value)) values.push_back(value[0]);
            }
            continue;
        }
        // The other curves hold points of three values, which are read from the samples
        // themselves. A hidden axis gives no values.
        const auto& curve = static_cast<ValueBaseCurve&>(*any);
        for (const Point3& sample : curve.samples.samples)
            for (int axis = 0; axis < 3; ++axis)
                if (curve.IsShown(axis)) values.push_back(sample[axis]);
    }
    return shown;
}

inline std::string Compare(const Curves& shown, const Curves& fresh) {
    double most = 0.1;
    std::string text;
    for (const auto& [track, now] : fresh) {
        const std::string name = std::get<0>(track) + " " + std::to_string(std::get<1>(track)) + "." +
                                 std::to_string(std::get<2>(track));
        // Another number of values is told at once, since values can't be set against each other
        // then.
        const auto found = shown.find(track);
        if (found == shown.end() || found->second.size() != now.size())
            return "the curve of " + name + " has another length";
        for (size_t i = 0; i < now.size(); ++i) {
            const double off = std::abs(now[i] - found->second[i]);
            if (!(off <= most)) most = off, text = "the curve of " + name + " is off by " + Number(off);
        }
    }
    return text;
}

// Stands before a difference that comes from the sampling itself, so that a caller can tell it
// from one that an edit left behind.
inline const char* const kUnstable = "sampled twice, ";
inline std::string CompareCurves() {
    // The order matters: the second look renews the samples, and after it the shown ones can't be
    // read any more.
    const Curves shown = LookAtCurves(false), fresh = LookAtCurves(true);
    const std::string difference = Compare(shown, fresh);
    if (difference.empty()) return "";
    { const Scene look; }
    // A difference was found; now see whether fresh samples agree with each other at all. They are
    // taken again after looking at the whole scene, and again after redrawing. If one of these
    // differs, that is told instead, marked as unstable.
    const std::string again = Compare(fresh, LookAtCurves(true));
    GetCOREInterface()->RedrawAll();
    const std::string redrawn = Compare(fresh, LookAtCurves(true));
    return !again.empty() ? kUnstable + again : !redrawn.empty() ? kUnstable + redrawn : difference;
}

// ---- Trajectories

inline std::string CompareTrajectories() {
    TrajectoryStore& store = GetTrajectoryStore();
    KavMaster* rig = GetSelectedMaster();
    // The update comes last in this condition, so it is run only for a selected rig whose
    // trajectories are filled and shown, with the panel open and outside figure mode. It brings
    // the paths to the state that the user would see.
    if (!rig || store.filledFor != rig || !displayOptions.trajectoriesShown ||
        !GetMotionPanel().panelInterface || rig->records.record->figureMode || !UpdateTrajectories(*rig))
        return "";
    int first = 0, last = 0;
    GetTrajectoryFrameRange(*rig, first, last);
    // The points are copied, because the store is cleared before the comparison.
    struct Shown {
        std::string name;
        INode* node;
        std::vector<Point3> points;
    };
    std::vector<Shown> paths;
    Interface* core = GetCOREInterface();
    for (int i = 0; i < core->SelectedCount(); ++i) {
        int part = 0, link = 0;
        // Selected things that aren't part of this rig have no path in its store.
        if (GetMasterPartLink(core->SelectedNode(i), &part, &link) != rig) continue;
        if (Trajectory* path = FindTrajectory(*rig, store, part, link, false))
            paths.push_back({core->SelectedNode(i)->Name(), core->SelectedNode(i), path->points});
    }
    // Emptied, the store has to compute every path from the beginning, which gives what the kept
    // ones are measured against.
    store.Clear();
    UpdateTrajectories(*rig);
    double most = 0.1;
    std::string text;
    for (const Shown& path : paths) {
        int part = 0, link = 0;
        GetMasterPartLink(path.node, &part, &link);
        const std::vector<Point3>& now = FindTrajectory(*rig, store, part, link, false)->points;
        for (int frame = first; frame <= last; ++frame) {
            // Points are indexed by the frame number itself, not counted from the first frame.
            // Where the old path is too short, a million stands for the distance, so that the
            // missing point is surely told.
            const double off =
                frame < int(path.points.size()) ? Length(now[frame] - path.points[frame]) : 1e6;
            if (!(off <= most))
                most = off, text = "the path of " + path.name + " is off by " + Number(off) + " at frame " +
                                   std::to_string(frame);
        }
    }
    return text;
}

// ---- Panel and windows

using Controls = std::map<std::string, std::string>;
// Says of each control in a dialog what it shows, as text under a key of dialog title and control
// id. Two such readings can then be compared without knowing what kind of control each is.
inline Controls ReadWindows() {
    ProcessMessages();  // as the user sees them
    Controls shown;
    std::map<std::string, int> seen;
    for (HWND window : AllWindows()) {
        const auto record = FindWindowRecord(window);
        // Dialogs themselves are left out, and so are controls without an id of their own, which
        // couldn't be told apart.
        if (!record || record->templateId || !record->id || record->id == -1) continue;
        int dialog = 0;
        std::string title;
        bool isVisible = record->shown;
        // Goes up through the parents to the nearest window made from a dialog template, since a
        // control may lie inside another control. The title is that of the last window reached.
        for (HWND outer = record->parent; outer && !dialog;) {
            const auto around = FindWindowRecord(outer);
            if (!around) break;
            dialog = around->templateId;
            title = around->text;
            outer = around->parent;
        }
        if (!dialog) continue;
        std::string key =
            (title.empty() ? std::to_string(dialog) : title) + ": " + std::to_string(record->id);
        // Controls with one title and id are numbered in the order of the windows: the first keeps
        // its key, the next get "/1" and "/2".
        if (const int nth = seen[key]++) key += "/" + std::to_string(nth);
        std::string& text = shown[key];
        // The value of a hidden control isn't noted, so a change there isn't a difference until it
        // is shown.
        if (!isVisible) {
            text = "hidden";
            continue;
        }
        text = record->enabled ? "" : "disabled ";
        // The host's own controls are tried before the window class. What Take gives has to be
        // released again, on each path that got one.
        if (ISpinnerControl* spinner = Take<ISpinnerControl>(window)) {
            // Rounded to two decimals. Adding 0.0 turns a negative zero into a plain one: -0.004
            // would otherwise read "-0" and differ from "0".
            text +=
                spinner->HasNoValue() ? "blank" : Number(std::round(spinner->FloatValue() * 100) / 100 + 0.0);
            Release(spinner);
        } else if (ICustButton* button = Take<ICustButton>(window)) {
            text += button->Checked() ? "checked" : "";
            Release(button);
        } else if (record->windowClass == "Button") {
            text += "check " + std::to_string(SendMessage(window, BM_GETCHECK, 0, 0));
        } else if (record->windowClass == "ListBox") {
            std::vector<std::string> rows(size_t(SendMessage(window, LB_GETCOUNT, 0, 0)));
            for (size_t i = 0; i < rows.size(); ++i) {
                // One character more than the text, for the zero that the list box writes at the
                // end; c_str() drops it again. Selected rows get a star, so a change of the
                // selection is seen too.
                std::string row(size_t(SendMessage(window, LB_GETTEXTLEN, WPARAM(i), 0)) + 1, '\0');
                SendMessage(window, LB_GETTEXT, WPARAM(i), reinterpret_cast<LPARAM>(row.data()));
                rows[i] =
                    std::string(SendMessage(window, LB_GETSEL, WPARAM(i), 0) > 0 ? "*" : "") + row.c_str();
            }
            // The tracks of a centre of mass have one order when it is chosen in the workbench, another from
            // the scene.
            if (dialog == fix_page::Dialog || dialog == analyse_page::Dialog) std::ranges::sort(rows);
            for (const std::string& row : rows) text += row + "; ";
        } else if (record->windowClass == "ComboBox") {
            // The number of rows and the chosen one are noted, but not the rows; the text is that
            // of the field.
            text += std::to_string(SendMessage(window, CB_GETCOUNT, 0, 0)) + " rows, at " +
                    std::to_string(SendMessage(window, CB_GETCURSEL, 0, 0)) + " " + record->text;
        } else if (record->windowClass != "CustEdit") {  // its spinner tells the value
            text += record->text;
        }
    }
    return shown;
}

inline std::string Compare(const Controls& a, const Controls& b, bool onlyCommon = false) {
    std::string text;
    int count = 0;
    const auto tell = [&](const std::string& key, const std::string& x, const std::string& y) {
        if (count++ >= 3) return;
        // The first character that differs. If 200 are the same, the message begins at 180, so
        // that Shorten doesn't cut off the very part that matters. Both texts are at least that
        // long.
        const size_t same = size_t(std::ranges::mismatch(x, y).in1 - x.begin());
        const size_t from = same > 60 ? same - 20 : 0;  // of a long list the first row that differs
        text += (text.empty() ? "" : ", ") + key + " \"" + Shorten(x.substr(from)) + "\" -> \"" +
                Shorten(y.substr(from)) + "\"";
    };
    for (const auto& [key, value] : a) {
        const auto other = b.find(key);
        if (other == b.end() && onlyCommon) continue;
        if (other == b.end())
            tell(key, value, "(gone)");
        else if (other->second != value)
            tell(key, value, other->second);
    }
    // The first loop went through the keys of a, so here only those that b alone has are left.
    for (const auto& [key, value] : b)
        if (!onlyCommon && !a.count(key)) tell(key, "(missing)", value);
    return count > 3 ? text + " and " + std::to_string(count - 3) + " more" : text;
}

inline void RefreshWindows() {
    // RefreshPanel needs both an open panel and a rig that it is for.
    if (GetMotionPanel().panelInterface && GetMotionPanel().panelMaster) RefreshPanel();
    for (TVKeyInfo* dialog : OpenKeyInfoDialogs()) dialog->UpdateDialog();
    if (IsWorkbenchOpen()) {
        workbenchWindow.rigsChanged();
        workbenchWindow.marksChanged();
        workbenchWindow.modesChanged();
    }
    // What the updates above have posted is handled before anybody reads the windows.
    ProcessMessages();
}

inline std::string ComparePanel() {
    KavMaster* selected = GetSelectedMaster();
    auto* shown = static_cast<KavMaster*>(GetMotionPanel().panelMaster);
    const bool followsSelection = GetCOREInterface()->MotionShown();  // the create panel is for the next rig
    // Two different rigs are told at once, as the values below would differ for that reason alone.
    // With nothing selected, or a panel without a rig, there is nothing to compare here.
    if (followsSelection && GetMotionPanel().panelInterface && selected && shown && selected != shown)
        return std::string("the panel is ") + shown->GetRootName() + "'s, selected is " +
               selected->GetRootName();
    // Refreshing must not change anything that is shown. Whatever differs afterwards was out of
    // date before.
    const Controls before = ReadWindows();
    RefreshWindows();
    return Compare(before, ReadWindows());
}

// Closed and opened again. Whatever belongs to the panel and not to the rig may differ.
inline std::string ComparePanelOpenedAgain() {
    if (!GetMotionPanel().panelInterface || !GetMotionPanel().panelMaster ||
        !GetCOREInterface()->MotionShown())
        return "";
    // Footsteps are selected, clips picked for a script, graphs shown, nodes picked and
    // whole rigs moved only while it is open.
    if (GetMotionPanel().ShownKind() == FootstepNodes || IsDefiningScript() || GetGraphWindow().window ||
        modeSwitches.moveAllMode || IsPivotSelectionActive() || IsPicking())
        return "";
    constexpr int FLOW_PAGE = 418, ITEMS = 1247;
    // An index of -1 takes the selection off all rows at once.
    if (HWND page = User::Find(FLOW_PAGE))  // so are the items of one
        SendMessage(GetDlgItem(page, ITEMS), LB_SETSEL, 0, -1);
    SyncCOMTrackMaskFromHostTool(
        *static_cast<KavMaster*>(GetMotionPanel().panelMaster));  // which opening does
    // Refreshed before the first reading, so that values merely out of date, which ComparePanel
    // finds, aren't taken for an effect of opening.
    RefreshPanel();
    const Controls before = ReadWindows();
    // Leaving the motion panel closes its pages, and coming back builds them anew. They are all
    // opened before the second reading, and only controls found in both readings are compared.
    HostUser::ShowTask(TASK_NONE);
    HostUser::ShowTask(TASK_MOTION);
    OpenAllPages();
    return Compare(before, ReadWindows(), true);
}

// What is shown is fresh before the next edit, so that only what that leaves stale is found after it.
inline void ShowAnew() {
    LookAtCurves(true);
    auto* shown = static_cast<KavMaster*>(GetMotionPanel().panelMaster);
    const SkeletonRecord* record = shown ? shown->records.record : nullptr;
    // Trajectories and panel are left alone unless the panel's rig is the selected one, out of
    // figure mode and without a time in evaluatedAtTime.
    if (!GetMotionPanel().panelInterface || !record || record->figureMode || record->evaluatedAtTime ||
        shown != GetSelectedMaster())
        return;
    UpdateTrajectories(*shown);
    GetCOREInterface()->RedrawAll();
    // Comes after the redraw, and only if the rig stands posed at the present time; otherwise the
    // panel would take its values from a pose of another time.
    if (shown->evaluation.evalTime == GetCOREInterface()->GetTime()) RefreshPanel();
}
