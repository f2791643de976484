// The ground on which the clips of a script lie. Who climbs stairs in one of them goes on at their height.
#pragma once

#include <vector>

namespace kavel {

struct Script;
struct ScriptItem;
struct ScriptMoment;
struct TranInfo;

void LayItemsOnGround(Script& script);
void LayNextItemOnGround(const Script& script, const ScriptItem& item, const TranInfo& way, ScriptItem& next);

// What a transition has risen once the next clip counts for so much.
struct GroundRise {
    float weight = 0, height = 0;
};

// How high the ground lies at one time of a script after another.
class GroundOfScript {
  public:
    explicit GroundOfScript(const Script& script) : script(script) {}
    float At(const ScriptMoment& at);

  private:
    const Script& script;
    int item = -1;                  // behind which the last transition was
    std::vector<GroundRise> rises;  // in its frames
};

bool StaysOnStairs(const Script& script);  // a clip goes on at the height that one before it climbed to

}  // namespace kavel
