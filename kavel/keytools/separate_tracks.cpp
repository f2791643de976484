// Links with keys of their own. Both sides of the body share a group's setting. Splitting copies every key to
// all links; joined links have a key wherever one of them had.
#include <array>
#include <cmath>
#include <vector>

#include "kavel/engine/editing/changed_keys.h"
#include "kavel/engine/keying/part_rekeying.h"
#include "kavel/engine/rig/link_tracks.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/engine/structure/key_tangents.h"
#include "kavel/engine/structure/object_space_keys.h"
#include "kavel/keytools/resources.h"
#include "kavel/keytools/selected_part.h"
#include "kavel/keytools/separate_tracks.h"
#include "kavel/plugin/keying/limb_key_reset.h"
#include "kavel/plugin/master/change_notification.h"
#include "kavel/plugin/master/master.h"
#include "kavel/plugin/resource_texts.h"
#include "kavel/plugin/resources.h"
#include "kavel/plugin/transforms/shown_pose.h"
#include "kavel/plugin/undo/rig_undo.h"
#include "platform/windows/dialog.h"

namespace kavel {
namespace {

// Limb and digits share one key track. Link tracks from 0 up to the limb's link count belong to
// the limb, those from there on to its digits; the masks and copies below rely on this order.
struct LimbSide {
    int limb;
    int digits;
    LimbRecord* record;

    KeyTrack& Track() const { return *record->keys.track; }
};

// Both sides of the group that a part belongs to.
std::array<LimbSide, 2> SidesOf(SkeletonRecord& record, int part) {
    // Element 0 is the side of the given part, element 1 the opposite one. The callers take link
    // counts and settings from element 0 for both.
    std::array<LimbSide, 2> sides = {};
    for (int i = 0; i < 2; ++i) {
        GetLimbGroupParts(i ? GetOppositePartId(part) : part, &sides[i].limb, &sides[i].digits);
        sides[i].record = GetLimbRecordOfPart(record, sides[i].limb);
    }
    return sides;
}

// Adds each key to the link tracks that `wanted` names for it.
template <typename Wanted>
void JoinLinkTracks(SkeletonRecord& record, const LimbSide& side, Wanted wanted) {
    // Rekeying comes before any key gets new link tracks. It asks `wanted` too, so `wanted` must
    // give the same answer for a key here and in the loop below.
    RekeyPartAtOwnKeys(record, side.limb, wanted);
    KeyTrack& track = side.Track();
    std::vector<LinkTrackSet> added(track.keys.size());
    for (int i = 0; i < track.GetNumKeys(); ++i) {
        const LinkTrackSet mask = wanted(i);
        // Taken before the mask is added, or nothing would be left over: a key on {0} with {0, 1,
        // 2} wanted gives {1, 2}.
        added[i] = mask - track.keys[i].linkTracks;
        track.AddKeyLinkTracks(i, mask);
    }
    // Tangents wait until all keys have their link tracks, so that they are computed from the
    // finished track. Keys that gained nothing are skipped.
    for (int i = 0; i < track.GetNumKeys(); ++i) {
        if (!added[i]) continue;
        for (int part : {side.limb, side.digits})
            RecomputeLinkKeyTangentsAtTime(record, part, added[i], i, true);
    }
}

// The link tracks from first on get the keys of the first one.
void SpreadLinkTrack(KeyTrack& track, int first, int end) {
    for (int linkTrack = first + 1; linkTrack < end; ++linkTrack)
        track.CopyLinkTrack(first, linkTrack, false);
}

void SplitTrack(KeyTrack& track, int linkTracks) {
    track.SetNumLinkTracks(linkTracks);
    track.SetSeparateTracks(true);
}

// A digit with keys of its own can't carry the limb.
void ReleaseDigitPivots(KavMaster& rig, SkeletonRecord& record, const LimbSide& side) {
    // The changed keys are remembered because the reset runs once for the whole limb, and
    // afterwards just those that hold their place are stored again. Without a digit pivot the limb
    // is left as it was.
    std::vector<int> released;
    LimbKeyList& keys = side.record->keys;
    for (int i = 0; i < int(keys.records.size()); ++i) {
        if (!keys.records[i].digitPivot) continue;
        LimbKeyRecord& key = keys.records.Edit(i);
        key.digitPivot = 0;
        key.solePivot = kBallPivot;
        released.push_back(i);
    }
    if (released.empty()) return;
    ResetLimbKeys(&rig, record, *side.record, true);
    for (int key : released)
        if (HoldsPlace(keys.records[key])) StoreEditedLimbKey(record, *side.record, key);
}

// Asks only if there are pivots to lose. Anything but Yes stops the split.
bool AllowsPivotsToGo(const SkeletonRecord& record, int limb) {
    if (!LimbHasPivotObjectKeys(record, limb)) return true;
    const int question = IsArmGroupPartId(limb) ? text::FingerPivotsGo : text::ToePivotsGo;
    return MessageBox(GetCOREInterface()->MainWindow(), LoadResourceCStr(question).Data(),
                      LoadResourceCStr(text::Title).Data(), MB_YESNO | MB_ICONEXCLAMATION) == IDYES;
}

// Link track counts are synced first, because the mask of all links is taken from the track.
// Joining rekeys while the track is still marked separate, before the setting changes.
void SetChainSeparateTracks(SkeletonRecord& record, int part, bool on) {
    KeyTrack* track = GetPartKeyTrack(record, part);
    if (!track) return;
    SyncLinkTrackCounts(record);
    if (!on && track->separateTracks)
        RekeyPartAtOwnKeys(record, part, [=](int) { return track->GetAllLinkTracksMask(); });
    SetSeparateTracks(record, part, on);
    track->SetSeparateTracks(on &&
                             track->linkTrackCount > 0);  // a chain without links gets them when it grows
}

// The setting covers both sides, so both tracks change before it is stored. Whether the digits are
// separate decides how much of the shared track is touched.
void SetLimbSeparateTracks(SkeletonRecord& record, int limb, bool on) {
    if (!GetPartKeyTrack(record, limb)) return;
    const auto sides = SidesOf(record, limb);
    const int links = GetLinkCount(record, sides[0].limb);
    const bool digitsSeparate = kavel::GetSeparateTracks(record, sides[0].digits);
    if (on != kavel::GetSeparateTracks(record, limb)) {
        for (const LimbSide& side : sides) {
            KeyTrack& track = side.Track();
            if (on && digitsSeparate) {
                // The track is already split for the digits, so only the limb's part gets the keys
                // of link 0.
                SpreadLinkTrack(track, 0, links);
            } else if (on) {
                // One track more than the limb has links: with 4 links, 0 to 3 are the limb's and
                // 4 serves all digits together.
                SplitTrack(track, links + 1);
            } else {
                // With separate digits, only the limb's own tracks join. For 4 links, a key on {1,
                // 6} gains {0, 2, 3}, while a key on {6} alone gets an empty set and stays as it
                // is. With joined digits, every key goes to all tracks.
                const LinkTrackSet joined =
                    digitsSeparate ? LinkTrackSet::First(links) : track.GetAllLinkTracksMask();
                JoinLinkTracks(record, side, [&](int i) {
                    return track.keys[i].linkTracks.Meets(joined) ? joined : LinkTrackSet();
                });
            }
        }
    }
    kavel::SetSeparateTracks(record, limb, on);
    // The track has one flag for limb and digits, so it stays separate as long as either of them
    // is.
    for (const LimbSide& side : sides) side.Track().SetSeparateTracks(on || digitsSeparate);
    kavel::SyncLinkTrackCounts(record);
}

void SetDigitSeparateTracks(KavMaster& rig, SkeletonRecord& record, int digits, bool on, bool quiet) {
    if (!GetPartKeyTrack(record, digits)) return;
    const auto sides = SidesOf(record, digits);
    const int links = GetLinkCount(record, sides[0].limb);
    const bool limbSeparate = kavel::GetSeparateTracks(record, sides[0].limb);
    const bool changes = on != kavel::GetSeparateTracks(record, digits);
    if (changes && on) {
        // Asked before anything is altered, so a refusal leaves keys and setting as they were.
        if (!quiet && !AllowsPivotsToGo(record, sides[0].limb)) return;
        for (const LimbSide& side : sides) ReleaseDigitPivots(rig, record, side);
        for (const LimbSide& side : sides) {
            // With 4 links and 5 digits the track gets 9 link tracks, 4 to 8 for the digits. If
            // the limb was separate already, track 4 held the keys of all digits and is copied to
            // 5 to 8.
            const int linkTracks = links + side.record->hand.digitCount;
            SplitTrack(side.Track(), linkTracks);
            if (limbSeparate) SpreadLinkTrack(side.Track(), links, linkTracks);
        }
    } else if (changes) {
        for (const LimbSide& side : sides) {
            const KeyTrack& track = side.Track();
            const LinkTrackSet all = track.GetAllLinkTracksMask(),
                               ofDigits = all - LinkTrackSet::First(links);
            // Take 4 links, 5 digits and a separate limb. A key on {5} gets {4 to 8} when its
            // ikBlend is 0, and {0 to 8} when it is 1. A key on {2} gets an empty set and keeps
            // its tracks. With a joined limb, every key goes to all tracks.
            JoinLinkTracks(record, side, [&](int i) {
                if (!limbSeparate) return all;
                if (!track.keys[i].linkTracks.Meets(ofDigits)) return LinkTrackSet();
                // A held limb is keyed as a whole.
                return std::fabs(side.record->keys.records[i].ikBlend) > 0.0001f ? all : ofDigits;
            });
        }
    }
    kavel::SetSeparateTracks(record, digits, on);
    for (const LimbSide& side : sides) side.Track().SetSeparateTracks(on || limbSeparate);
    kavel::SyncLinkTrackCounts(record);
}

}  // namespace

// A limb group has two settings, and the part id picks one: the limb itself or its digits. Parts
// that are neither in a limb group nor a chain or the neck are left alone.
void ChangeSeparateTracks(KavMaster& rig, SkeletonRecord& record, int part, bool on, bool quiet) {
    int limb = 0, digits = 0;
    if (GetLimbGroupParts(part, &limb, &digits))
        part == limb ? SetLimbSeparateTracks(record, part, on)
                     : SetDigitSeparateTracks(rig, record, part, on, quiet);
    else if (IsChainPartId(part) || part == part::Neck)
        SetChainSeparateTracks(record, part, on);
}

// Needs a rig with a record. The selection is read again because which link track the pages show,
// if any, depends on the new setting.
void ChangeShownSeparateTracks(KavMaster& rig, int part, bool on, bool quiet) {
    ChangeSeparateTracks(rig, *rig.records.record, part, on, quiet);
    ForgetPose(rig);
    UpdateSelectedPart(rig);
    NotifyControllersStructureChanged(rig);
}

// On an upper layer only separating is refused; joining goes through. Undo is saved before the
// first change, and not while the rig is being created.
void SwitchSeparateTracks(KavMaster& rig, int part, bool on, bool quiet) {
    if ((rig.IsUpperLayerActive() && on) || rig.IsBaseWithLayersAndSwitches() || !rig.records.record) return;
    if (!rig.life.beingCreated) SaveUndo(rig, 0);
    ChangeShownSeparateTracks(rig, part, on, quiet);
}

// Leaves quiet at its default, so pivots go without a question.
void KavMaster::SetSeparateTracks(int part, int on) {
    SwitchSeparateTracks(*this, part, on != 0);
}

// Gaps in the xtra numbering are skipped. States 1 and 1 give 1, and 1 and 0 give -1; a rig
// without xtras also gives -1, so the caller can't tell that from mixed.
int GetXtrasSeparateTracksState(KavMaster& rig) {
    int common = -1;
    const int count = rig.records.record ? GetXtraCount(*rig.records.record) : 0;
    for (int i = 0; i < count; ++i) {
        if (!HasXtra(*rig.records.record, i)) continue;
        const int state = rig.GetSeparateTracks(XtraIndexToId(i));
        if (common >= 0 && state != common) return -1;
        common = state;
    }
    return common;
}

}  // namespace kavel
