// Dragging curves: what the curve editor does with the requests of `CurveRequests`.
#pragma once

#include "platform/host/track_view/track_requests.h"

// Shows stored values as they are.
ParamDimension* PlainDimension();

// Shows radians as degrees.
ParamDimension* AngleDimension();
