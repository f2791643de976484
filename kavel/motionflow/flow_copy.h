// Copies of a whole flow. What is in both places keeps its object there, so that pointers and editors stay
// good; everything is known by its id, wherever it stands.
#pragma once

#include <memory>
#include <vector>

#include "kavel/motionflow/clip_list.h"
#include "kavel/motionflow/script.h"

namespace kavel {

enum class ClipMotions { Leave, Copy };

// Makes the list the same as the source. Clips that it loses are returned, with their motion. Leave: clips
// that it has keep their motion, new ones have none.
std::vector<std::unique_ptr<Snippet>> CopyClips(ClipList& destination, const ClipList& source,
                                                ClipMotions motions);

void CopyClipMotion(Snippet& destination, const Snippet& source);  // where the source has one

// The items play the clips of the list with the same ids.
void CopyScripts(std::vector<std::unique_ptr<Script>>& destination,
                 const std::vector<std::unique_ptr<Script>>& source, const ClipList& clips);

}  // namespace kavel
