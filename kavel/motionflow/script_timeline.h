// How the clips of a script follow each other in time.
#pragma once

#include "kavel/motionflow/script.h"

namespace kavel {

// What an item plays alone, in its clip's time, and how it goes over into the next one.
struct ScriptSegment {
    int item = 0;
    Snippet* clip = nullptr;
    int start = 0;
    int end = 0;                     // of the last item: one frame behind the clip's end
    const TranInfo* next = nullptr;  // null: it holds its end for the rest of the script
    int sceneTime = 0;               // at which start lies
    int Length() const { return end - start; }
};

// Goes on to the next item; false behind the last one, and before a clip that can't be played.
class ScriptWalk {
  public:
    explicit ScriptWalk(const Script& script) : script(script) {}
    bool Next();
    const ScriptSegment& Segment() const { return segment; }

  private:
    const Script& script;
    ScriptSegment segment;
    int next = 0;
};

// Where a script is at a time of the scene.
struct ScriptMoment {
    int item = -1;      // -1: nothing to play
    int sceneTime = 0;  // goes no further than the last clip
    int nextItem = -1;  // within a transition
    Snippet* from = nullptr;
    Snippet* to = nullptr;  // the same clip outside transitions
    int fromTime = 0;
    int toTime = 0;
    const TranInfo* transition = nullptr;
    int elapsed = 0;     // of the transition
    bool plays = false;  // alone, and not holding its end
};
ScriptMoment FindScriptMoment(const Script& script, int t);

// What of the clip is shown so long after the transition from it, or into it, began.
int GetOutgoingTime(const TranInfo& transition, int elapsed);
int GetIncomingTime(const TranInfo& transition, int elapsed);

}  // namespace kavel
