/*
 * Pairs the rig's key lists with the track layouts that its structure asks for, in one walk that
 * creating and clearing share, so that both give a list the same layout. Creating drops the
 * records and makes new tracks, while clearing sets up again the tracks that are there. Link
 * counts and the like must therefore be set in the record first. The two changes of key times need
 * no layout and leave lists without a track alone.
 */
#include "kavel/engine/rig/key_track_setup.h"

#include "kavel/engine/rig/all_key_lists.h"
#include "kavel/engine/rig/link_tracks.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "platform/host/core/scene_time.h"

namespace kavel {

namespace {

struct TrackLayout {
    int links = 1;
    bool wholeTangents = false;
    int baseLinks = 0;
    int digits = 0;
    int linksPerDigit = 0;
};

TrackLayout ArmLayout(const SkeletonRecord& record, int part) {
    TrackLayout layout{.wholeTangents = true};
    layout.links = GetArmTrackLayout(record, part, &layout.baseLinks, &layout.digits, &layout.linksPerDigit);
    return layout;
}

template <typename Visit>
void ForEachListAndLayout(SkeletonRecord& record, const Visit& visit) {
    const auto visitChain = [&](ChainRecord& chain, bool wholeTangents = false) {
        // Three entries make one link, so a chain of 12 entries gets a track of 4 links.
        visit(chain.keys, TrackLayout{chain.entryCount / 3, wholeTangents});
    };
    visit(record.horizontalKeys, TrackLayout{});
    visit(record.turnKeys, TrackLayout{});
    visit(record.verticalKeys, TrackLayout{});
    visit(record.pelvisKeys, TrackLayout{});
    // Neck and head share a track: 6 neck entries give 2 links, and the head adds a third.
    visit(record.headKeys, TrackLayout{record.neck.entryCount / 3 + 1});
    visitChain(record.spine);
    visitChain(record.tail);
    for (ChainRecord& ponytail : record.ponytails) visitChain(ponytail);
    for (const auto& xtra : record.xtras) visitChain(*xtra, true);
    for (PropRecord& prop : record.props) visit(prop.keys, TrackLayout{});
    for (LimbRecord& leg : record.legs) visit(leg.keys, TrackLayout{leg.hasExtraLink ? 4 : 3, true});
    // Part numbers run against the sides here: side 0 is part 1, side 1 part 0.
    for (int side = 0; side < 2; ++side) visit(record.arms[side].keys, ArmLayout(record, side == 0 ? 1 : 0));
    visit(record.clipPath, TrackLayout{});
    visit(record.redirectedPath, TrackLayout{});
}

}  // namespace

void CreateAllKeyTracks(SkeletonRecord& record) {
    ForEachListAndLayout(record, [](auto& list, const TrackLayout& t) {
        list.records.clear();
        list.track = NewKeyTrack(t.links, t.wholeTangents, t.baseLinks, t.digits, t.linksPerDigit);
    });
    // Has to follow the loop, which has just replaced the tail's track.
    record.tail.keys.track->SetSeparateTracks(true);
    SyncLinkTrackCounts(record);
}

void ClearAllKeyLists(SkeletonRecord& record) {
    ForEachListAndLayout(record, [](auto& list, const TrackLayout& t) {
        list.Clear();
        if (list.track)
            list.track->Init(t.links, t.wholeTangents, false, t.baseLinks, t.digits, t.linksPerDigit);
    });
}

void SnapKeyTimesToFrames(SkeletonRecord& record) {
    ForEachKeyList(record, [](auto& list) {
        if (list.track) list.track->RoundTimesToFrames();
    });
}

// Reads timeBase but doesn't set it, so this has to run while timeBase still holds the rate of the
// keys.
void RescaleKeyTimesToTicksPerFrame(SkeletonRecord& record) {
    const int former = record.footsteps.timeBase;
    const int now = GetTicksPerFrame();
    if (former == now) return;
    ForEachKeyList(record, [&](auto& list) {
        if (list.track) list.track->RescaleTimes(now, former);
    });
}

}  // namespace kavel
