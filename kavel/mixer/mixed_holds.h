#pragma once

namespace kavel {

class Mixer;

// How far a limb of the mix stays where its clips have it: 1 where their keys hold it, and for a leg on footsteps or on
// its way between two of them. unposed: what counts where no clip poses it.
float GetHoldOfMix(const Mixer& mixer, int part, int t, float unposed);

}  // namespace kavel
