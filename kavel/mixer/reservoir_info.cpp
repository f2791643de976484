// What the reservoir window says of a file and its sources.
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/mixer/list_rows.h"
#include "kavel/mixer/reservoir_window.h"
#include "kavel/plugin/filled_text.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/resource_texts.h"
#include "platform/host/base/cstr.h"
#include "platform/host/files/anim_files.h"

namespace kavel {
namespace {

constexpr int kFile = 40244, kHasObjects = 40245, kGround = 40247, kWithObjects = 524, kWithExtraTracks = 525;
constexpr int kSource = 40248, kSameFigure = 40249, kOtherFigure = 40250, kFittingRigs = 40261, kFittingRig = 40262;
constexpr int kObjects = 515, kObject = 516, kMapFile = 517;

// Gives one decimal for counts too, so 3 links read "3.0". Leg lengths of 12.34 and 12.31 both
// read "12.3", although CompareFigures lists them as different.
std::string Rounded(float value) {
    char text[32];
    std::snprintf(text, sizeof text, "%.1f", value);
    return text;
}

// By what figures differ, in the order of the lines.
struct Measure {
    int text;
    float (*of)(const SkeletonRecord& record);
    // The largest difference that still counts as the same; 0 asks for equal values.
    float tolerance;
};
// The part is a template argument so that each instance has the plain signature that Measure::of
// needs, and the count is turned into a float for the same reason.
template <int Part>
float Links(const SkeletonRecord& record) {
    return float(GetLinkCount(record, Part));
}
template <int Part>
float Digits(const SkeletonRecord& record) {
    return float(GetDigitCount(record, Part));
}
float LegLength(const SkeletonRecord& record) {
    float length = 0;
    for (float link : record.legs[0].linkLength) length += link;
    return length;
}
// A leg length is a sum of floats and can differ in its last digits, hence the tolerance of 0.001.
// The counts are small whole numbers, which a float holds exactly, so 0 will do for them.
constexpr Measure kMeasures[] = {{40251, LegLength, 0.001f},
                                 {40252, ComputeFigureHeight, 0},
                                 {40253, Links<part::LeftLeg>, 0},
                                 {40254, Digits<part::LeftToes>, 0},
                                 {40255, Links<part::LeftToes>, 0},
                                 {40256, Links<part::LeftArm>, 0},
                                 {40257, Digits<part::LeftFingers>, 0},
                                 {40258, Links<part::LeftFingers>, 0},
                                 {40259, Links<part::Spine>, 0},
                                 {40260, Links<part::Neck>, 0}};

void CompareFigures(const SkeletonRecord& source, const SkeletonRecord& file, std::vector<std::string>& lines) {
    std::vector<std::string> differences;
    for (const Measure& measure : kMeasures) {
        const float own = measure.of(source), other = measure.of(file);
        // Arms of 4 and 3 links differ by 1, which is more than 0, and give a line with 4.0 and
        // 3.0. Leg lengths 0.0005 apart are within 0.001 and give none.
        if (std::abs(own - other) <= measure.tolerance) continue;
        differences.push_back(GetText(measure.text, {Rounded(own), Rounded(other)}));
    }
    // The heading depends on whether anything differs, so the differences are collected first and
    // added behind it.
    lines.push_back(GetText(differences.empty() ? kSameFigure : kOtherFigure));
    lines.insert(lines.end(), differences.begin(), differences.end());
}

void ListNodes(const AssetUser& file, std::vector<std::string>& lines) {
    auto* files = static_cast<IAnimationFiles*>(GetCOREInterface(ANIMATION_FILES_INTERFACE));
    std::string path;
    // Without the host's interface or a full path for the file, no lines are added, not even the
    // heading.
    if (!files || !file.FullPath(path)) return;
    const auto names = files->NodeNames(path.c_str());
    if (!names.empty()) lines.push_back(GetText(kObjects));
    for (const auto& [name, second] : names) {
        // Either string may be null and then reads as empty. Both arrays are this function's to
        // free, which it does only after the line has been made from them.
        lines.push_back(GetText(kObject, {name ? name : "", second ? second : ""}));
        delete[] name;
        delete[] second;
    }
}

}  // namespace

std::vector<std::string> DescribeMotions(const RsvrFileGroup& group, const RsvrClip* source) {
    std::vector<std::string> lines = {GetText(kFile, {group.file.FileName()})};
    // Options 2 and 3 have lines of their own below, so this one is left out when either is on.
    if (group.hasHostAnims && !group.loadOption2 && !group.loadOption3) lines.push_back(GetText(kHasObjects));
    if (group.loadOption1) lines.push_back(GetText(kGround));
    if (group.loadOption2) lines.push_back(GetText(kWithObjects));
    if (group.loadOption3) lines.push_back(GetText(kWithExtraTracks));
    if (!source) return lines;
    lines.push_back("");
    lines.push_back(GetText(kSource, {source->name}));
    if (source->motion && group.figure) CompareFigures(*source->motion, *group.figure, lines);
    bool isFirst = true;
    for (KavMaster* rig : CollectSceneRigs()) {
        const char* name = rig->GetRootName();  // null while the rig is being deleted
        if (!name || !source->FitsFigure(*GetOwnRecord(*rig))) continue;
        // The heading goes in just before the first rig that fits, and is left out if none does.
        if (std::exchange(isFirst, false)) lines.push_back(GetText(kFittingRigs));
        lines.push_back(GetText(kFittingRig, {name}));
    }
    return lines;
}

// Without a source only the file and its nodes are listed. With one that has a map file, the nodes
// of that file follow under its name.
std::vector<std::string> DescribeTavoClips(const TavoRsvrFileGroup& group, const BaseRsvrClip* source) {
    std::vector<std::string> lines = {GetText(kFile, {group.file.FileName()})};
    if (source) {
        lines.push_back("");
        lines.push_back(GetText(kSource, {source->name}));
    }
    ListNodes(group.file, lines);
    if (source && source->mapFile) {
        lines.push_back(GetText(kMapFile, {source->mapFile.FileName()}));
        ListNodes(source->mapFile, lines);
    }
    return lines;
}

}  // namespace kavel
