// Track view: a row for each controller, its picture, hits and key drags. There is no window with tool bars; a test
// works on the rows through `HostUser`.
#pragma once

#include <string>

#include "platform/host/base/ids.h"
#include "platform/host/base/interval.h"
#include "platform/host/track_view/track_requests.h"

class Control;

// Keys of a time range, copied from a track and made by the controller that they come from.
class TrackClipObject {
  public:
    explicit TrackClipObject(Interval range) : range(range) {}
    virtual unsigned long SuperClassID() = 0;
    virtual Class_ID ClassID() = 0;
    virtual ~TrackClipObject() = default;
    virtual void DeleteThis() = 0;
    virtual int NumKeys() { return 0; }
    virtual int NumSubs() { return 0; }
    virtual int Flags() { return 0; }

    Interval range;
};

// Whether the first rectangle lies inside the second.
bool RectInRect(const RECT& inner, const RECT& outer);

inline constexpr int TRACK_LINE_HEIGHT = 14;  // pixels of one text line of a row

// The picture of a row, or of its curves, over a time range.
bool SaveTrackPicture(Control* track, Interval range, bool curves, const char* path);
