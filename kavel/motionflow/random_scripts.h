// Scripts that are put together by chance: a start clip that the user marked, then one transition after the
// other, each as likely as the user made it.
#pragma once

#include <string>

namespace kavel {

class MoFlow;
struct Snippet;
struct Script;

Script* FindScriptByName(const MoFlow& flow, const std::string& name);  // null: there is none

enum class RandomMotionStatus { Ready, NoContinuation, NoStartClip, StartClipsNotLoaded };
RandomMotionStatus CheckRandomMotionReady(MoFlow& flow, bool append, const std::string& name);

// Null when there is nothing to choose from.
Snippet* PickRandomStartClip(MoFlow& flow);
Snippet* PickRandomTransition(const Snippet& clip, int& alternative);

// The script of that name, which becomes the active one, is made anew or goes on. The length is in frames.
bool CreateRandomScript(MoFlow& flow, const std::string& name, int startTime, int length, bool append);

}  // namespace kavel
