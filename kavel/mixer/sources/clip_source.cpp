/*
 * Tells whether a source still matches its file on disk, which times it covers, and whether its
 * motion can be played on a given figure. NoteReading stores the file's write time, and
 * WasFileWrittenSince compares with that, so it has to be called whenever the file is read.
 */
#include "kavel/mixer/sources/clip_source.h"

#include <algorithm>
#include <system_error>

#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/figure_pose.h"

namespace kavel {
namespace {

// With an error code the call doesn't throw for a missing file but returns the smallest time, so a
// file that vanished after reading counts as changed.
std::filesystem::file_time_type TimeOfFile(const std::string& path) {
    std::error_code noFile;
    return std::filesystem::last_write_time(path, noFile);
}

// A tail that the file lacks sways about the figure's pose.
bool SwaysFor(const SkeletonRecord& figure, const SkeletonRecord& motion) {
    // A tail without keys posed by Gait passes at once. Otherwise the second rotations must nearly
    // equal the figure's, link by link.
    const ChainRecord &tail = motion.tail, &wanted = figure.tail;
    const bool isFromFile = std::ranges::none_of(tail.keys.track->keys,
                                                 [](const Key& key) { return key.posedBy == PosedBy::Gait; });
    return isFromFile ||
           std::equal(tail.second.rotations, tail.second.rotations + GetLinkCount(motion, part::Tail),
                      wanted.second.rotations, QuatNearlyEqual);
}

}  // namespace

void BaseRsvrClip::NoteReading() {
    if (std::string path; file.FullPath(path)) written = TimeOfFile(path);
}

bool BaseRsvrClip::WasFileWrittenSince() const {
    std::string path;
    return file.FullPath(path) && TimeOfFile(path) != written;
}

bool RsvrClip::GetTimeRange(ClipSpan& range) const {
    if (!motion) return false;
    range = {GetMotionStartTime(*motion), GetMotionEndTime(*motion)};
    return true;
}

bool RsvrClip::FitsFigure(const SkeletonRecord& figure) const {
    constexpr float kTolerance = 0.001f;
    // IsSameFigure comes first, so the tails are compared only between figures that match.
    return motion && IsSameFigure(*motion, figure, kTolerance) && SwaysFor(figure, *motion);
}

}  // namespace kavel
