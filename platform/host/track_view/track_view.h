// Track view: what it asks of a controller when the user works on the controller's row or curve. There is no
// window with tool bars; a test works on the rows through `HostUser`.
#pragma once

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
    virtual void DeleteThis() { delete this; }
    virtual int NumKeys() { return 0; }
    virtual int NumSubs() { return 0; }
    virtual int Flags() { return 0; }

    Interval range;
};

// Whether the first rectangle lies inside the second.
bool RectInRect(const RECT& inner, const RECT& outer);

// Shows values as they are stored.
ParamDimension* PlainDimension();

inline constexpr int TRACK_LINE_HEIGHT = 14;  // pixels of one text line of a row
