// Tracks that drive the same parts of a rig, or the same host objects.
#pragma once

#include <algorithm>
#include <bitset>

#include "kavel/mixer/track.h"

namespace kavel {

// Which parts, by part id; of a mixer of host objects which of its nodes. Outside the list none.
class TrackgroupFilter {
  public:
    explicit TrackgroupFilter(int size = kParts) : on(size, 1) {}
    int Get(int i) const { return i >= 0 && i < Size() ? on[i] : 0; }
    void Set(int i, int value) {
        if (i >= 0 && i < Size()) on[i] = value;
    }
    int Size() const { return int(on.size()); }
    void GrowTo(int size) { on.resize(std::max(size, Size()), 1); }
    static constexpr int kParts = 400;
    using Parts = std::bitset<kParts>;
    Parts GetParts() const {
        Parts parts;
        for (int i = 0; i < std::min(Size(), kParts); ++i) parts.set(i, on[i] != 0);
        return parts;
    }

  private:
    std::vector<int> on;
};

class MXtrackgroup : public IMXtrackgroup8 {
  public:
    explicit MXtrackgroup(BaseMixer* mixer) : mixer(mixer) {}
    void Assign(const MXtrackgroup& other, bool keepIds);
    bool GetRange(Interval& range, bool includeSelected) const;

    int NumTracks() override { return int(tracks.size()); }
    IMXtrack* GetTrack(int i) override { return GetTrack8(i); }
    const char* GetName() override { return name.c_str(); }
    int SetName(const char* text) override;
    int GetFilter(int part) override { return filter.Get(part); }
    int SetFilter(int part, int on) override;
    void ClearTrackgroup() override;
    int InsertTrack(int i, int type) override;
    int DeleteTrack(int i) override;
    void GetTrackgroupInterval(Interval& range) override;
    int IsTavoTrackgroup() override;
    IMXtrack8* GetTrack8(int i) override;
    void GetTavoFilter(INodeTab& nodes) override;
    void SetTavoFilter(const INodeTab& nodes) override;

    int id = NewRecordId();
    BaseMixer* mixer;
    std::vector<std::unique_ptr<MXtrack>> tracks;  // the last on top
    TrackgroupFilter filter;
    std::string name;  // at most 255 bytes
    int minimized = 0;
    int selected = 0;

    // In the editor, since its last layout; the copy is from the start of a drag.
    struct Heights {
        int separatorY = 0;  // the lower one, where the next trackgroup begins
        int rangeBarY = 0;
    };
    Heights heights, savedHeights;
    RECT nameRect, expandRect;  // in the left pane
    Interval range;             // that the range bar shows
    RECT rangeBarRect;
};

}  // namespace kavel
