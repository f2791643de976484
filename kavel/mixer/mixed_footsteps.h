#pragma once

namespace kavel {

class Mixer;

// How far a leg of the mix is on the footsteps of its clips, or on its way between two of them: 0 to 1.
float GetWeightOnFootsteps(const Mixer& mixer, int leg, int t);

}  // namespace kavel
