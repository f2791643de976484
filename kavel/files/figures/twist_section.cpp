/*
 * Writes and reads the twist biases and the two tables of twist poses, for arms and for legs. The
 * section has no end tag: the leg poses close it, so they must be written last. Reading without a
 * record still takes every value from the stream but drops it, which keeps the place in the file.
 */
#include <algorithm>

#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/files/figures/figure_sections.h"
#include "kavel/files/section_io.h"

namespace kavel {
namespace {

// The pose tags are consecutive, so tag - kArmPoses gives the table: 0 for arms, 1 for legs.
enum TwistTag : std::uint16_t { kBiases = 27, kArmPoses = 28, kLegPoses = 29 };

// Those of the upper arms and thighs have none of their own in files.
constexpr int kBiasedParts[] = {part::LeftForearmTwist, part::RightForearmTwist, part::LeftCalfTwist,
                                part::RightCalfTwist,   part::RightHorseTwist,   part::LeftHorseTwist};

}  // namespace

void WriteTwistPoseTable(const TwistPoseTable& table) {
    FileStream.WriteInt(int(table.poses.size()));
    FileStream.WriteInt(table.current);
    for (const TwistPose& pose : table.poses) {
        WriteFloats({pose.limbRotation.Floats(), 4});
        FileStream.WriteString(pose.name);
        FileStream.WritePoint3(pose.axis.Floats());
        FileStream.WritePoint3(pose.direction.Floats());
        FileStream.WriteFloat(pose.twist);
        FileStream.WriteFloat(pose.bias);
    }
}

int ReadTwistPoseTable(TwistPoseTable& table) {
    // The initializers run from left to right, so the count is read before the current index, as
    // written.
    const int count = ReadInt(), current = ReadInt();
    if (count < 0) FileStream.SetFailed();
    table.poses.clear();
    // Only as many poses come to life as the file holds, whatever its count says.
    for (int i = 0; i < count && FileStream.IsGood(); ++i) {
        TwistPose& pose = table.poses.emplace_back();
        ReadFloats({pose.limbRotation.Floats(), 4});
        FileStream.ReadString(pose.name, sizeof pose.name);
        FileStream.ReadPoint3(pose.axis.Floats());
        FileStream.ReadPoint3(pose.direction.Floats());
        FileStream.ReadFloat(&pose.twist);
        FileStream.ReadFloat(&pose.bias);
    }
    // A table that breaks off is dropped as a whole, including the poses that were read in full.
    if (!FileStream.IsGood()) table.poses.clear();
    // -1 means no current pose. With 3 poses an index of 5 becomes 2, and an empty table always
    // gives -1.
    table.current = std::clamp(current, -1, int(table.poses.size()) - 1);
    return int(table.poses.size());
}

void WriteTwistSection(const SkeletonRecord& record) {
    WriteTagged(kBiases, [&] {
        for (int id : kBiasedParts) FileStream.WriteFloat(GetTwistBias(record, id));
    });
    WriteTagged(kArmPoses, [&] { WriteTwistPoseTable(record.twistPoses[0]); });
    WriteTagged(kLegPoses, [&] { WriteTwistPoseTable(record.twistPoses[1]); });
}

SectionResult ReadTwistSection(SkeletonRecord* record, int tag) {
    if (tag == kBiases) {
        for (int id : kBiasedParts) {
            float bias = 0;
            FileStream.ReadFloat(&bias);
            // Checked for each bias, so a failed read leaves the record's remaining biases as they
            // were.
            if (record && FileStream.IsGood()) SetTwistBias(*record, id, bias);
        }
        return SectionGoesOn;
    }
    if (tag != kArmPoses && tag != kLegPoses) return NotOfThisSection;
    TwistPoseTable dropped;
    ReadTwistPoseTable(record ? record->twistPoses[tag - kArmPoses] : dropped);
    return tag == kLegPoses ? SectionEnded : SectionGoesOn;
}

}  // namespace kavel
