// Rig parts are turned about their own axes when the host's tool asks for local coordinates.
#pragma once

namespace kavel {

void ApplyLocalCoordsFlag();  // the host's coordinate system follows the flag

}  // namespace kavel
