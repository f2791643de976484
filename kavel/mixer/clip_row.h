// One line of clips on a track, and what is done to many of them at once. Drags start from the clips'
// snapshots, so that each step of a drag replaces the one before.
#pragma once

#include <memory>
#include <vector>

#include "platform/windows/handles.h"

namespace kavel {

class BaseMixer;
struct BaseRsvrClip;
class MXclip;

// By start: every edit ends with sorted rows. Clips may touch; a script may also lay one over another, where
// drags refuse to.
struct ClipRow : std::vector<std::unique_ptr<MXclip>> {
    RECT rect;  // in the editor's track pane
    RECT savedRect;
};

bool InsertInOrder(ClipRow& row, std::unique_ptr<MXclip>& clip);  // false: no room there
void SortByStart(ClipRow& row);
bool HasNewOverlap(const ClipRow& row);  // one that wasn't there at the snapshot

bool HasSelectedClip(const ClipRow& row);
bool RemoveSelectedClips(ClipRow& row);  // false: none was selected

// copying: the clips stay, and their copies move.
bool MoveSelectedClips(ClipRow& row, int offset, bool copying, bool snapToNeighbours);
// The selected clips move, and push all that come after them, or for a move back before them.
bool RippleMoveSelectedClips(ClipRow& row, int offset);
void RippleClipsAtTime(ClipRow& row, int time, int offset);  // as above, those that are left from a time on
void ScaleClips(ClipRow& row, int pivot, float factor, int offset);

// Fills the time after the selected clip with copies of it, up to the limit or the next clip. False: none
// fits.
bool FillWithCopies(ClipRow& row, int limit, bool apply);

// The selected clips of another row, or their copies where these were dragged, join this one. False when they
// don't fit, in time or because the target mixer can't play them; the rows may then be half done.
bool TakeSelectedClips(ClipRow& row, ClipRow& from, BaseMixer& target, bool copying);

// The clip's motion as the target mixer can play it. Null when it can't.
std::shared_ptr<BaseRsvrClip> SourceFor(const MXclip& clip, BaseMixer& target);
// Which objects go over in a way of their own is known only to the mixer that they are in.
void BindToMixer(MXclip& clip, BaseMixer& target, std::shared_ptr<BaseRsvrClip> source);

constexpr int kSnapFrames = 10;  // this near to a neighbour a dragged clip snaps to it

}  // namespace kavel
