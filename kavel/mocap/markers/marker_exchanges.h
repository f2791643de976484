// Markers that are taken for each other for a while: where they meet, or where one comes back into sight.
#pragma once

namespace kavel {

struct Capture;

void TakeBackMarkerExchanges(Capture& capture);

}  // namespace kavel
