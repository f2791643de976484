// What the reservoir window says of a file and its sources.
#include "kavel/engine/posture/posture_evaluation.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/hostmixer/clip_association.h"
#include "kavel/mixer/mixer.h"
#include "kavel/mixer/resources.h"
#include "kavel/mixer/sources/reservoir_window.h"
#include "kavel/plugin/filled_text.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "platform/host/base/cstr.h"
#include "platform/host/files/anim_files.h"

namespace kavel {
namespace {

// Gives one decimal, so lengths that differ by more than their tolerance can still read alike:
// 12.01 and 12.04 both give 12.0. A count of 4 gives 4.0.
std::string Rounded(float value) {
    char text[32];
    std::snprintf(text, sizeof text, "%.1f", value);
    return text;
}

// By what figures differ, in the order of the lines.
struct Measure {
    int text;
    float (*of)(const SkeletonRecord& record);
    // The largest difference that still counts as none; 0 asks for equal values.
    float tolerance;
};
// The part is a template argument so that each instance is a plain function that fits Measure::of.
// Small whole counts are exact as float, which is why a tolerance of 0 will do for them.
template <int Part>
float Links(const SkeletonRecord& record) {
    return float(GetLinkCount(record, Part));
}
template <int Part>
float Digits(const SkeletonRecord& record) {
    return float(GetDigitCount(record, Part));
}
// Adds up the links of legs[0] alone, just as the measures below that name a side take the left
// one only.
float LegLength(const SkeletonRecord& record) {
    float length = 0;
    for (float link : record.legs[0].linkLength) length += link;
    return length;
}
constexpr Measure kMeasures[] = {{text::ComparedLegs, LegLength, 0.001f},
                                 {text::ComparedHeight, ComputeFigureHeight, 0},
                                 {text::ComparedLegLinks, Links<part::LeftLeg>, 0},
                                 {text::ComparedToes, Digits<part::LeftToes>, 0},
                                 {text::ComparedToeLinks, Links<part::LeftToes>, 0},
                                 {text::ComparedArmLinks, Links<part::LeftArm>, 0},
                                 {text::ComparedFingers, Digits<part::LeftFingers>, 0},
                                 {text::ComparedFingerLinks, Links<part::LeftFingers>, 0},
                                 {text::ComparedSpineLinks, Links<part::Spine>, 0},
                                 {text::ComparedNeckLinks, Links<part::Neck>, 0}};

// The differences are gathered first because the heading depends on whether there are any. If the
// source has 4 leg links and the file 3, a line with 4.0 and 3.0 follows the heading.
void CompareFigures(const SkeletonRecord& source, const SkeletonRecord& file,
                    std::vector<std::string>& lines) {
    std::vector<std::string> differences;
    for (const Measure& measure : kMeasures) {
        const float own = measure.of(source), other = measure.of(file);
        if (std::abs(own - other) <= measure.tolerance) continue;
        differences.push_back(GetText(measure.text, {Rounded(own), Rounded(other)}));
    }
    lines.push_back(GetText(differences.empty() ? text::FigureOfFile : text::OtherFigure));
    lines.insert(lines.end(), differences.begin(), differences.end());
}

void ListNodes(const AssetUser& file, std::vector<std::string>& lines) {
    auto* files = static_cast<IAnimationFiles*>(GetCOREInterface(ANIMATION_FILES_INTERFACE));
    std::string path;
    if (!files || !file.FullPath(path)) return;
    const auto names = files->NodeNames(path.c_str());
    if (!names.empty()) lines.push_back(GetText(text::Animates));
    for (const auto& [name, second] : names) {
        lines.push_back(GetText(text::AnimatedObject, {name ? name : "", second ? second : ""}));
        // Each name is an array that falls to this loop to free, so the line has to be built from
        // it first. Either may be null, which delete[] allows.
        delete[] name;
        delete[] second;
    }
}

}  // namespace

std::vector<std::string> DescribeMotions(const RsvrFileGroup& group, const RsvrClip* source) {
    std::vector<std::string> lines = {GetText(text::FileLine, {group.file.FileName()})};
    // Told only while neither loadOption2 nor loadOption3 is set; with either of them, one of the
    // lines below stands instead.
    if (group.hasHostAnims && !group.loadOption2 && !group.loadOption3)
        lines.push_back(GetText(text::HasUnreadObjects));
    if (group.loadOption1) lines.push_back(GetText(text::FeetOnGround));
    if (group.loadOption2) lines.push_back(GetText(text::ReadWithObjects));
    if (group.loadOption3) lines.push_back(GetText(text::ReadWithExtraTracks));
    if (!source) return lines;
    lines.push_back("");
    lines.push_back(GetText(text::SourceName, {source->name}));
    if (source->motion && group.figure) CompareFigures(*source->motion, *group.figure, lines);
    bool isFirst = true;
    for (KavMaster* rig : CollectSceneRigs()) {
        const char* name = rig->GetRootName();  // null while the rig is being deleted
        // A rig without a name is passed over before its mixer is touched.
        if (!name || !source->FitsFigure(*rig->sources.mixer->Figure())) continue;
        // exchange gives true once, so the heading comes before the first rig that fits and is
        // left out when none does.
        if (std::exchange(isFirst, false)) lines.push_back(GetText(text::FittingRigs));
        lines.push_back(GetText(text::FittingRig, {name}));
    }
    return lines;
}

std::vector<std::string> DescribeTavoClips(const TavoRsvrFileGroup& group, const BaseRsvrClip* source) {
    std::vector<std::string> lines = {GetText(text::FileLine, {group.file.FileName()})};
    if (source) {
        lines.push_back("");
        lines.push_back(GetText(text::SourceName, {source->name}));
        // Null for a source that isn't a TavoRsvrClip. The line about the association is then left
        // out, and likewise when there is no ClipMaster or no association.
        const auto* const objects = dynamic_cast<const TavoRsvrClip*>(source);
        const MasterTavoClip* const master = objects ? objects->ClipMaster() : nullptr;
        if (master && master->Association())
            lines.push_back(GetText(text::ObjectsOf, {master->Association()->GetMixerName()}));
    }
    ListNodes(group.file, lines);
    // The objects of the map file get a list of their own, but only for the row of a source that
    // has such a file.
    if (source && source->mapFile) {
        lines.push_back(GetText(text::MapLine, {source->mapFile.FileName()}));
        ListNodes(source->mapFile, lines);
    }
    return lines;
}

}  // namespace kavel
