// Bends a clip's time: its frame at one time is shown at another. Between the points the clip speeds up and
// slows down along a smooth curve.
//
// Times are ticks from the clip's start. The first point is the start, the last one the end of the clip.
#pragma once

#include <vector>

namespace kavel {

struct WarpPoint {
    int org = 0;   // where the frame lies in the clip
    int warp = 0;  // when it is shown
    int savedOrg = 0;
    int savedWarp = 0;
    int orgSelected = 0;
    int warpSelected = 0;
};

class TimeWarp {
  public:
    void Initialize(int length);
    bool IsUsable() const { return points.size() > 1; }

    // From when a frame is shown to where it lies, and back. Outside the clip nothing is written. The first
    // or last frame is held where its point was moved away from the clip's end.
    bool ToOrg(int warped, int& org) const;
    bool ToWarped(int org, int& warped) const;

    int InsertAt(int warped);  // at a frame, when edits snap. Its index; -1: no room there

    // Edits that start from a snapshot.
    void Snapshot();
    void ShiftFromSnapshot(int offset);
    void ScaleFromSnapshot(float factor);
    void ScaleAbout(int origin, float factor, int newEnd);
    void Trim(int offset, int start, int end);  // fits the points to another range of the clip

    int CountSelected() const;
    void ClearSelection();
    bool DeleteSelected();  // but for the ends

    // Each point has two markers, one for each of its times; that of the org time is missing at the ends.
    using Time = int WarpPoint::*;
    struct Marker {
        Time time, saved, selected;
    };
    static constexpr Marker kOrg = {&WarpPoint::org, &WarpPoint::savedOrg, &WarpPoint::orgSelected};
    static constexpr Marker kWarp = {&WarpPoint::warp, &WarpPoint::savedWarp, &WarpPoint::warpSelected};
    void SelectUpTo(int point, const Marker& marker);  // as a click with the shift key

    // Drags of the selected markers. The clamp shortens the change until all can follow it.
    void ClampDelta(int length, int& delta) const;
    bool MoveSelected(int delta, int length);

    std::vector<WarpPoint> points;

  private:
    bool Map(int time, Time from, Time to, int& result) const;
};

}  // namespace kavel
