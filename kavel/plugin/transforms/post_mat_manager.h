// The sizes and offsets that a rig's links have without their extra tracks, and what these tracks add now.
#pragma once

#include <optional>
#include <vector>

#include "kavel/engine/keys/part_ids.h"
#include "platform/host/base/points.h"

class Matrix3;

namespace kavel {

class KavMaster;
struct SkeletonRecord;

class PostMatManager {
  public:
    struct LinkValues {
        Point3 dimensions{0, 0, 0};  // length, width, depth as last stored
        Point3 offset{0, 0, 0};      // of the part's base
        Point3 extraScale{1, 1, 1};  // what its extra track makes of the dimensions
    };
    struct PartValues {
        LinkValues links[kMaxLinks];
        int storedLinks = 0;       // those whose dimensions and offset were stored
        unsigned scaledLinks = 0;  // one bit for each link with an extra scale,
        unsigned movedLinks = 0;   // and with an extra rotation or position to apply
    };

    // The count of list changes at which no extra track had anything to add, and the sizes and offsets were
    // those stored. While the rig just plays, it stays so.
    std::optional<unsigned> plainAt;
    // The count at which no extra track had an entry, whatever the sizes were.
    std::optional<unsigned> emptyAt;

    // Of a standard part or an Xtra, which is made on first use; null for every other id.
    PartValues* Part(int part);
    void SetXtraCount(int count);
    void ArrangeXtras(const std::vector<int>& order);  // by their former numbers

    void ClearSubAnimFlags();
    void TakeExtraScales(const PostMatManager& other);  // of the same rig at another time
    unsigned HasSubAnimFlag(int part, int link) const;  // an extra scale

    // Scales a link's world matrix by its extra scale, within its parent.
    void ApplyPostScale(const Matrix3& parent, Matrix3& value, int part, int link) const;

  private:
    const PartValues* Find(int part) const;

    PartValues parts_[part::StandardCount];
    std::vector<PartValues> xtras_;
};

// Takes the sizes and offsets from a record, and puts them back.
void StoreLinkDimensions(PostMatManager& manager, const SkeletonRecord& record);
void RestoreLinkDimensions(PostMatManager& manager, SkeletonRecord& record, KavMaster& master);
// Of the rig's own figure. While it edits a clip in place, it has that of the clip.
PostMatManager& GetOwnLinkDimensions(KavMaster& master);

// What the rig follows: IK objects, head target, the parent of its centre of mass.
void UpdatePostMatrices(KavMaster& rig, SkeletonRecord& record);  // puts its stored sizes and offsets back

}  // namespace kavel
