// Several nodes show the keys of one track: the links of a part, an arm and its fingers, head and neck. What
// is done through one of them concerns the others.
#include "kavel/plugin/keying/key_selection.h"
#include "kavel/curves/curve_handler.h"
#include "kavel/engine/keys/key_track.h"
#include "kavel/engine/rig/link_tracks.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/plugin/controllers/part_controls.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/keying/selected_links.h"
#include "kavel/plugin/master/node_tables.h"
#include "platform/host/base/bit_array.h"

namespace kavel {
namespace {

// Keeps nodes that show the same keys in step. One group of functions tells whether keys were
// already re-timed through another link, going by timesEdited, so that a caller doesn't move a
// shared track twice. The other passes selecting, deselecting and moving of curve keys on to the
// curves of the part and its partner. For arms and legs, the separate-track settings of limb and
// digits decide how far either reaches. ANY_LINK equals no real link, so a search with it leaves
// none out.
constexpr int ANY_LINK = -1;

// Another link from first up to end through which keys were re-timed.
bool WereKeysRetimed(KavMaster& rig, int part, int link, int first, int end) {
    // The link asked about is skipped, since its own re-timing is no obstacle to itself; end isn't
    // included.
    for (int other = first; other < end; ++other) {
        auto* control = GetPartController(rig, part, other);
        if (other != link && control && control->timesEdited) return true;
    }
    return false;
}

template <typename Action>
void ForCurves(KavMaster& rig, int part, int first, int end, Action action) {
    for (int link = first; link < end; ++link) {
        KavSlaveControl* control = GetTrackControl(rig, part, link);
        if (control && control->curveHandler) action(*control->curveHandler);
    }
}

template <typename Action>
void ForCurvesOfPart(KavMaster& rig, int part, Action action) {
    ForCurves(rig, part, 0, CountAllLinks(rig, part), action);
}

bool OtherPartLinkHasKeySelection(KavMaster& rig, int part, int link) {
    return WereKeysRetimed(rig, part, link, 0, GetPartLinkCount(rig, part));
}

bool OtherDigitLinkHasKeySelection(KavMaster& rig, int part, int link) {
    const int links = GetPartLinkCount(rig, part);
    // Keeps the division below from a zero count, and ANY_LINK from being taken for a digit's
    // link.
    if (links <= 0 || link < 0) return false;
    // Rounds down to the first link of the same digit: with 3 links each, link 7 gives 7 / 3 * 3 =
    // 6, so 6 to 8 are searched.
    const int first = link / links * links;
    return WereKeysRetimed(rig, part, link, first, first + links);
}

bool OtherDigitsLinkHasKeySelection(KavMaster& rig, int part, int link) {
    return WereKeysRetimed(rig, part, link, 0, CountAllLinks(rig, part));
}

// A mode of 100 clears the selection of whole curves, whatever t is. Any other value but 0 selects
// the key at t, and 0 deselects it.
void SetCurveKeySelection(KavMaster& rig, int part, int t, int mode) {
    constexpr int WHOLE_CURVE = 100;
    ForCurvesOfPart(rig, part, [&](TVCurveHandler& curves) {
        if (mode == WHOLE_CURVE) {
            curves.ClearCurveKeySelection();
        } else if (mode) {
            curves.SelectCurveKey(t);
        } else {
            curves.DeselectCurveKey(t);
        }
    });
}

}  // namespace

bool OtherLinkHasKeySelection(KavMaster& rig, int part, int link, int flag) {
    if (!rig.records.record) return false;
    int limb = 0, digits = 0;
    if (!GetLimbGroupParts(part, &limb, &digits)) {
        // The flag counts only for parts outside an arm or leg, where separate tracks mean that no
        // other link stands in the way. Limbs and digits read their settings from the record
        // instead.
        if (flag) return false;
        const int partner = PartnerOf(part);
        return OtherPartLinkHasKeySelection(rig, part, link) ||
               (partner >= 0 && OtherPartLinkHasKeySelection(rig, partner, ANY_LINK));
    }
    const bool isLimbSeparate = kavel::GetSeparateTracks(*rig.records.record, limb);
    const bool areDigitsSeparate = kavel::GetSeparateTracks(*rig.records.record, digits);
    if (part == digits) {
        // Separate digits look no further than their own digit. Joined ones look at all digits,
        // and at the limb too unless that has separate tracks.
        if (areDigitsSeparate) return OtherDigitLinkHasKeySelection(rig, digits, link);
        return OtherDigitsLinkHasKeySelection(rig, digits, link) ||
               (!isLimbSeparate && OtherPartLinkHasKeySelection(rig, limb, ANY_LINK));
    }
    // A limb with separate tracks is never held up by another link. A joined one looks at its
    // other links, and at the digits unless these are separate.
    if (isLimbSeparate) return false;
    return OtherPartLinkHasKeySelection(rig, limb, link) ||
           (!areDigitsSeparate && OtherDigitsLinkHasKeySelection(rig, digits, ANY_LINK));
}

void PropagateCurveKeySelection(KavMaster& rig, int part, int t, int operation) {
    SetCurveKeySelection(rig, part, t, operation);
    if (const int partner = PartnerOf(part); partner >= 0) SetCurveKeySelection(rig, partner, t, operation);
}

void LeaveKeyOnOtherCurves(KavMaster& rig, int part, int t) {
    // PartnerOf is negative for a part without a partner, which the test below leaves out.
    for (int shown : {part, PartnerOf(part)})
        if (shown >= 0) ForCurvesOfPart(rig, shown, [t](TVCurveHandler& curves) { curves.LeaveCurveKey(t); });
}

void ForwardCurveKeyTimes(KavMaster& rig, int part, int a, int b) {
    for (int shown : {part, PartnerOf(part)}) {
        if (shown < 0) continue;
        // Here a is the time before the move and b the one after it.
        ForCurvesOfPart(rig, shown, [&](TVCurveHandler& curves) { curves.OnKeysMoved(a, b); });
    }
}

void SetCurveKeySelectionForKey(KavMaster& rig, int key, int part, int link, bool select) {
    const KeyTrack* track = rig.records.record ? GetPartKeyTrack(*rig.records.record, part) : nullptr;
    if (!track || key < 0 || key >= track->GetNumKeys()) return;
    const int t = track->keys[key].time;
    const auto set = [&](TVCurveHandler& curves) {
        select ? curves.SelectCurveKey(t) : curves.DeselectCurveKey(t);
    };

    const int shared =
        GetLinkKeySyncLimit(*rig.records.record, key, part, GetLinkTrackIndex(rig, part, link, 0));
    // From 0 up, the curves of the whole part follow. From the part's link count up, those of the
    // other half of the limb group do as well: for a part of 4 links, 4 takes them in and 3
    // doesn't.
    if (shared >= 0) {
        ForCurvesOfPart(rig, part, set);
        int limb = 0, digits = 0;
        if (shared >= GetPartLinkCount(rig, part) && GetLimbGroupParts(part, &limb, &digits)) {
            ForCurvesOfPart(rig, part == limb ? digits : limb, set);
        }
    } else if (IsDigitPartId(part) && link >= 0) {
        // Even below 0 the links of one digit go together. For other parts no curve is touched
        // here.
        const int links = GetPartLinkCount(rig, part);
        if (links <= 0) return;
        const int first = link / links * links;
        ForCurves(rig, part, first, first + links, set);
    }
}

int GetLinkTrackIndex(KavMaster& rig, int part, int link, int mode) {
    return rig.records.record ? kavel::GetLinkTrackIndex(*rig.records.record, part, link, mode != 0) : 0;
}

LinkTrackSet GetLinkTrackMask(KavMaster& rig, int part, int link) {
    // Without a record the index is 0, so this gives the bit of track 0 and not an empty set.
    return LinkTrackBit(GetLinkTrackIndex(rig, part, link, 0));
}

bool IsSelectionUnmixed(KavMaster& rig) {
    if (!rig.records.record) return true;
    const SkeletonRecord& record = *rig.records.record;
    int first = 0, last = 0;
    // Without selected footsteps there is nothing to mix, so the keys needn't be searched.
    if (!record.footsteps.GetSelectedRange(&first, &last)) return true;
    bool keysSelected = false;
    ForEachLink(rig, [&](int part, int link) {
        const KeyTrack* track = GetPartKeyTrack(record, part);
        // The action can't stop ForEachLink, so once a selected key is found the remaining links
        // return at once.
        if (!track || keysSelected) return;
        const int linkTrack = GetLinkTrackIndex(rig, part, link, 0);
        for (int i = 0; i < track->GetNumKeys(); ++i) {
            if (track->IsKeySelected(i, linkTrack)) keysSelected = true;
        }
    });
    return !keysSelected;
}

bool HaveSameBits(const BitArray& a, const BitArray& b) {
    // Sets of different sizes differ even if the surplus bits are all clear; two empty ones are
    // equal.
    if (a.Size() != b.Size()) return false;
    for (int i = 0; i < a.Size(); ++i)
        if (a.Test(i) != b.Test(i)) return false;
    return true;
}

}  // namespace kavel
