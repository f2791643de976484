/*
 * Copies a trackgroup, edits its tracks and filter, and works out the time they cover. The methods
 * that edit on a caller's request hold a MixEdit from before their first change until they return,
 * while Assign opens none itself. A bad track index or type is refused with 0 before an edit is
 * opened.
 */
#include "kavel/mixer/trackgroup.h"

#include <algorithm>
#include <cstring>

#include "kavel/mixer/mix_edit.h"
#include "kavel/mixer/mix_ids.h"
#include "kavel/mixer/mixer.h"
#include "kavel/mixer/resources.h"
#include "kavel/motionflow/resources.h"
#include "platform/host/base/tab.h"
#include "platform/host/scene/node.h"

namespace kavel {
namespace {

constexpr std::size_t kLongestName = 255;

}  // namespace

void MXtrackgroup::Assign(const MXtrackgroup& other, bool keepIds) {
    filter = other.filter;
    name = other.name;
    minimized = other.minimized;
    selected = other.selected;
    // keepIds is passed on to each track; this group's own id, mixer and editor layout stay as
    // they are.
    CopyList(tracks, other.tracks, keepIds, mixer,
             [&](MXtrack& to, const MXtrack& from) { to.Assign(from, keepIds); });
}

bool MXtrackgroup::GetRange(Interval& range, bool includeSelected) const {
    bool found = false;
    // The track is asked before the ||, so a hit in one track doesn't skip the rest.
    for (const auto& track : tracks) found = track->GetRange(range, includeSelected) || found;
    return found;
}

int MXtrackgroup::SetName(const char* text) {
    const MixEdit edit(*mixer, text::ChangeTrackgroup);
    name.assign(text, strnlen(text, kLongestName));
    return 1;
}

int MXtrackgroup::SetFilter(int part, int on) {
    const MixEdit edit(*mixer, text::ChangeTrackgroup);
    filter.Set(part, on);
    return 1;
}

void MXtrackgroup::ClearTrackgroup() {
    const MixEdit edit(*mixer, text::Delete);
    for (const auto& track : tracks) track->ClearClips();
}

int MXtrackgroup::InsertTrack(int i, int type) {
    // An i equal to the number of tracks is allowed and puts the new track on top.
    if (i < 0 || i > NumTracks() || (type != kTransitionTrack && type != kLayerTrack)) return 0;
    const MixEdit edit(*mixer, text::InsertTrack);
    tracks.insert(tracks.begin() + i, std::make_unique<MXtrack>(mixer));
    tracks[i]->tracktype = type;
    return 1;
}

int MXtrackgroup::DeleteTrack(int i) {
    // A group's only track can't be deleted.
    if (i < 0 || i >= NumTracks() || NumTracks() < 2) return 0;
    const MixEdit edit(*mixer, text::DeleteMixerTrack);
    tracks.erase(tracks.begin() + i);
    return 1;
}

void MXtrackgroup::GetTrackgroupInterval(Interval& range) {
    // The result of GetRange is dropped, so the range must not start with the caller's old values.
    range.SetEmpty();
    GetRange(range, true);
}

int MXtrackgroup::IsTavoTrackgroup() {
    return mixer->IsTavoMixer();
}

IMXtrack8* MXtrackgroup::GetTrack8(int i) {
    return i >= 0 && i < NumTracks() ? tracks[i].get() : nullptr;
}

void MXtrackgroup::GetTavoFilter(INodeTab& nodes) {
    INodeTab all;
    mixer->GetNodes(all);
    nodes.SetCount(0);
    for (int i = 0; i < all.Count(); ++i)
        if (filter.Get(i)) nodes.Append(1, &all[i]);
}

void MXtrackgroup::SetTavoFilter(const INodeTab& nodes) {
    INodeTab all;
    mixer->GetNodes(all);
    if (all.Count() == 0) return;
    const MixEdit edit(*mixer, text::ChangeTrackgroup);
    // Filter indices are positions in the mixer's node list. With mixer nodes A, B, C and a given
    // list of C, X the flags become 0, 0, 1: what isn't listed is switched off, and X is ignored.
    for (int i = 0; i < all.Count(); ++i)
        filter.Set(i, std::find(nodes.begin(), nodes.end(), all[i]) != nodes.end());
}

}  // namespace kavel
