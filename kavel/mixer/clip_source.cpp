/*
 * Holds loaded motions so that clips can share them. A request goes to the group with the same
 * file and foot height option, then to a source in it whose legs match the figure. If there is
 * none, a new source is named, given the figure's structure, loaded and stored in the group.
 */
#include "kavel/mixer/clip_source.h"

#include <cmath>

#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_copies.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/files/clip_motion_loading.h"
#include "kavel/files/file_dialogs.h"
#include "platform/host/files/folders.h"

namespace kavel {

bool RsvrClip::GetTimeRange(ClipSpan& range) const {
    if (!motion) return false;
    range = {GetMotionStartTime(*motion), GetMotionEndTime(*motion)};
    return true;
}

bool RsvrClip::FitsFigure(const SkeletonRecord& figure) const {
    constexpr float kTolerance = 0.001f;
    if (!motion) return false;
    // Only the legs are compared: the extra link and three link lengths. A length of 10 against
    // 10.002 is beyond the tolerance, so the motion doesn't fit.
    for (int i = 0; i < 2; ++i) {
        const LimbRecord &own = motion->legs[i], &other = figure.legs[i];
        if (own.hasExtraLink != other.hasExtraLink) return false;
        for (int link = 0; link < 3; ++link)
            if (std::abs(own.linkLength[link] - other.linkLength[link]) > kTolerance) return false;
    }
    return true;
}

std::string Reservoir::MakeName(const AssetUser& file) const {
    constexpr std::size_t kLongest = 63;
    std::string base;
    SplitFilename(file.FileName(), nullptr, &base, nullptr);
    const auto isTaken = [&](const std::string& name) {
        for (const auto& group : motionGroups)
            for (const auto& source : group->sources)
                if (source->name == name) return true;
        return false;
    };
    // Names are unique across all groups: "walk", then "walk1", "walk2". The base is cut so that
    // the number still fits into 63 characters: with "12" it keeps at most 61.
    std::string name = base.substr(0, kLongest);
    for (int i = 1; isTaken(name); ++i) {
        const std::string number = std::to_string(i);
        name = base.substr(0, kLongest - number.size()) + number;
    }
    return name;
}

std::shared_ptr<RsvrClip> Reservoir::FindOrAddMotionSource(const AssetUser& file,
                                                           const SkeletonRecord& figure, int zeroFootHeight) {
    RsvrFileGroup* group = nullptr;
    for (const auto& other : motionGroups)
        if (other->file == file && other->loadOption1 == zeroFootHeight) group = other.get();
    if (!group) {
        motionGroups.push_back(std::make_unique<RsvrFileGroup>());
        group = motionGroups.back().get();
        group->file = file;
        group->loadOption1 = zeroFootHeight;
    }
    for (const auto& source : group->sources)
        if (source->FitsFigure(figure)) return source;
    auto source = std::make_shared<RsvrClip>();
    source->file = file;
    source->name = MakeName(file);
    source->motion.reset(new SkeletonRecord(true, false));
    // Copied before loading, so that the motion is read onto this figure's structure.
    CopyStructureAndPosture(*source->motion, figure, true);
    std::string path;
    // A file that isn't found or can't be read still gives a source, marked unloaded and kept in
    // the group, so the result is not null.
    source->unloaded = !file.FullPath(path) || !LoadClipMotion(*source->motion, path, true, ReportNothing);
    group->sources.push_back(source);
    return source;
}

Reservoir& GetReservoir() {
    // Made at the first call and shared by all callers from then on.
    static Reservoir reservoir;
    return reservoir;
}

}  // namespace kavel
