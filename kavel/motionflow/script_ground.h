// The ground on which the clips of a script lie. Who climbs stairs in one of them goes on at their height.
#pragma once

namespace kavel {

struct Script;
struct ScriptItem;
struct ScriptMoment;
struct TranInfo;

void LayItemsOnGround(Script& script);
void LayNextItemOnGround(const Script& script, const ScriptItem& item, const TranInfo& way, ScriptItem& next);
float GetGroundAt(const Script& script, const ScriptMoment& at);  // once they lie there

bool StaysOnStairs(const Script& script);  // a clip goes on at the height that one before it climbed to

}  // namespace kavel
