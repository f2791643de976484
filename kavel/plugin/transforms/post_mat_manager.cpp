/*
 * Keeps two separate sets of values for the links of a rig: the dimensions and base offsets last
 * stored, and extra scales with one flag bit per link. StoreLinkDimensions copies the first set
 * out of a record, and RestoreLinkDimensions later writes it into each layer of one.
 * ApplyPostScale puts an extra scale on a link's world matrix where its bit is set. Storing has to
 * come first, as a part that was never stored has a link count of zero and is passed over.
 */
#include "kavel/plugin/transforms/post_mat_manager.h"

#include <algorithm>
#include <utility>

#include "kavel/engine/posture/link_dimensions.h"
#include "kavel/engine/rig/all_links.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/rig_layers.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/motionflow/moflow.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/transforms/link_resizing.h"
#include "kavel/plugin/transforms/shown_pose.h"
#include "platform/host/base/matrix3.h"
#include "platform/host/core/core_interface.h"

namespace kavel {
namespace {

// The cap keeps every loop over this count inside the fixed links array.
int CountLinks(const SkeletonRecord& record, int part) {
    return std::min(CountAllLinks(record, part), kMaxLinks);
}

}  // namespace

const PostMatManager::PartValues* PostMatManager::Find(int part) const {
    if (IsStandardPartId(part)) return &parts_[part];
    const int xtra = IsXtraId(part) ? XtraIdToIndex(part) : -1;
    return xtra >= 0 && xtra < static_cast<int>(xtras_.size()) ? &xtras_[xtra] : nullptr;
}

// Unlike Find, this makes room for an Xtra beyond the end of the list. Growing the vector can move
// its elements, so pointers to other Xtras got earlier must not be used afterwards.
PostMatManager::PartValues* PostMatManager::Part(int part) {
    if (!IsStandardPartId(part) && !IsXtraId(part)) return nullptr;
    if (IsXtraId(part) && XtraIdToIndex(part) >= static_cast<int>(xtras_.size()))
        xtras_.resize(XtraIdToIndex(part) + 1);
    return const_cast<PartValues*>(Find(part));
}

void PostMatManager::SetXtraCount(int count) {
    xtras_.resize(std::clamp(count, 0, kMaxXtras));
}

// Each entry names the former index for that place, and an index out of range gives default
// values. An order of {2, 0, -1} puts the third Xtra first, the first one second and a fresh one
// last.
void PostMatManager::ArrangeXtras(const std::vector<int>& order) {
    const std::vector<PartValues> former = std::exchange(xtras_, {});
    for (const int index : order)
        xtras_.push_back(index >= 0 && index < std::ssize(former) ? former[index] : PartValues());
}

void PostMatManager::ClearSubAnimFlags() {
    // Only the bits are cleared. The old scales stay in place, but ApplyPostScale ignores them
    // without their bit.
    for (PartValues& values : parts_) values.scaledLinks = values.movedLinks = 0;
    for (PartValues& values : xtras_) values.scaledLinks = values.movedLinks = 0;
}

void PostMatManager::TakeExtraScales(const PostMatManager& other) {
    const auto take = [](PartValues& values, const PartValues& from) {
        values.scaledLinks = from.scaledLinks;
        for (int link = 0; link < kMaxLinks; ++link)
            values.links[link].extraScale = from.links[link].extraScale;
    };
    for (std::size_t i = 0; i < std::size(parts_); ++i) take(parts_[i], other.parts_[i]);
    // Where the lists differ in length, the surplus Xtras of this manager keep what they have.
    for (std::size_t i = 0; i < std::min(xtras_.size(), other.xtras_.size()); ++i)
        take(xtras_[i], other.xtras_[i]);
}

unsigned PostMatManager::HasSubAnimFlag(int part, int link) const {
    const PartValues* values = Find(part);
    // Gives the bit itself, not 1: link 3 yields 8. The mask keeps the shift defined, but link 33
    // would test bit 1, so the range has to be checked by the caller, as ApplyPostScale does.
    return values ? values->scaledLinks & 1u << (link & 31) : 0;
}

void PostMatManager::ApplyPostScale(const Matrix3& parent, Matrix3& value, int part, int link) const {
    if (link < 0 || link >= kMaxLinks || !HasSubAnimFlag(part, link)) return;
    const Point3 place = value.Translation();
    Matrix3 frame = parent;
    // The parent's own scale is taken out so that it has no part in the way to the local frame and
    // back. The place is restored at the end, so the link grows from its joint.
    frame.NoScale();
    Matrix3 local = value * Inverse(frame);
    local.PreScale(Find(part)->links[link].extraScale);
    value = local * frame;
    value.SetTranslation(place);
}

void StoreLinkDimensions(PostMatManager& manager, const SkeletonRecord& record) {
    manager.SetXtraCount(GetXtraCount(record));
    for (int id = -1; NextPartId(record, id);) {
        PostMatManager::PartValues& values = *manager.Part(id);
        values.storedLinks = CountLinks(record, id);
        for (int link = 0; link < values.storedLinks; ++link) {
            values.links[link].dimensions = GetLinkDimensions(record, id, link);
            values.links[link].offset = GetPartBaseOffset(record, id, link);
        }
    }
}

void RestoreLinkDimensions(PostMatManager& manager, SkeletonRecord& record, KavMaster& master) {
    const int now = GetCOREInterface()->GetTime();
    const auto forEachStored = [&](auto restore) {
        for (int id = -1; NextPartId(record, id);) {
            if (id == part::Footprints) continue;
            const PostMatManager::PartValues& values = *manager.Part(id);
            // The record may have gained or lost links since. With five stored and three there
            // now, three are restored.
            for (int link = 0; link < std::min(values.storedLinks, CountLinks(record, id)); ++link)
                restore(id, link, values.links[link]);
        }
    };
    forEachStored([&](int id, int link, const PostMatManager::LinkValues& values) {
        PartTransformRecord request;
        request.InitKind2(Matrix3(), Matrix3(), values.dimensions, 1);
        for (SkeletonRecord& layer : LayersOf(record))
            SetLinkSize(layer, id, link, now, request, false, &master);
    });
    // Offsets have followed the sizes of what carries them.
    forEachStored([&](int id, int link, const PostMatManager::LinkValues& values) {
        for (SkeletonRecord& layer : LayersOf(record)) SetLinkBaseOffset(layer, id, link, now, values.offset);
    });
}

PostMatManager& GetOwnLinkDimensions(KavMaster& master) {
    const std::shared_ptr<PostMatManager>& own = master.sources.moflow->formerSizes;
    return own ? *own : *master.evaluation.postMatrices;
}

void UpdatePostMatrices(KavMaster& rig, SkeletonRecord& record) {
    // The record is recognised by its address, so a copy of the rig's own record counts as another
    // one.
    const bool isOwn = &record == rig.records.ownRecord;
    RestoreLinkDimensions(isOwn ? GetOwnLinkDimensions(rig) : *rig.evaluation.postMatrices, record, rig);
    // The remembered pose belongs to the former sizes, so it is dropped before the dependents are
    // told to ask again.
    ForgetPose(rig);
    rig.NotifyDependents(Interval::AllTime(), PART_ALL, MESSAGE_CHANGED);
}

}  // namespace kavel
