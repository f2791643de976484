// Upkeep of vertical keys. A key holds its height, and where that lies between the ground and the height that
// the legs support, so that it can follow when legs or footsteps change.
#pragma once

#include <climits>
#include <vector>

#include "kavel/engine/keys/footstep_timing.h"

namespace kavel {

struct SkeletonRecord;
struct VerticalKeyRecord;
struct VerticalKeyList;

// How fast a body that was posed freely goes over to where its footsteps have it, in leg lengths.
constexpr float kPaceFromPose = 0.06f / kGaitFrame;

// The shorter leg with its foot, by which heights are scaled.
float StandingLength(const SkeletonRecord& record);

// Stores the places from heights that are new: somebody chose them, or the generator.
void StoreVerticalKeyHeights(SkeletonRecord& record, int firstKey = 0, int lastKey = INT_MAX);
// The same after any other change. A body that came down to where its legs reach keeps the height to which it
// may rise again.
void UpdateVerticalKeyHeights(SkeletonRecord& record, int firstKey = 0, int lastKey = INT_MAX);
// These heights of all keys, in leg lengths, for a change that needs the present ones.
std::vector<float> GetWantedHeights(const SkeletonRecord& record);
void KeepWantedHeights(SkeletonRecord& record, const std::vector<float>& wanted);
// The same for the keys of a time range, with the reach of the legs and what depends on the heights.
void UpdateVerticalKeysAndLegReach(SkeletonRecord& record, int from, int to);
// Each key's height from that in leg lengths over the ground. Within reach, a body that its legs supported
// comes down where a foot would hang above its footstep.
enum class HeightOf { LegLengths, LegLengthsWithinReach };
void ReapplyVerticalKeyHeights(SkeletonRecord& record, int from, int to, HeightOf heightOf);

// How much lower the body is at a time than it would be over nearer footsteps, in leg lengths. It comes down
// to where its legs reach, and rises again, at a pace.
float GetLoweringAt(const SkeletonRecord& record, int time);
// How high a new key would have the body over nearer footsteps, in leg lengths over the ground: one that
// leaves it as it is on its way down goes along with that.
enum class BodyIs { AsBefore, Posed };
float GetWantedHeight(const SkeletonRecord& record, int time, float height, BodyIs body);

// Deletes keys close to another that add nothing to it.
void RemoveRedundantVerticalKeys(SkeletonRecord& record);

// The body's height in each frame from the first vertical key to the last and at each key, which may lie
// between frames, and keys that give it these heights by themselves. So a motion keeps its flights when the
// dynamics that shape them end. Before the first footstep and behind the last one nobody is shown moving:
// there the keys alone tell the height.
struct ComHeights {
    std::vector<float> atFrames, atKeys;
};
ComHeights SampleComHeights(SkeletonRecord& record);
void KeyComHeights(SkeletonRecord& record, const ComHeights& heights);

// The range with the keys of the centre of mass around it, which shape the motion inside.
void GetWidenedKeyRange(const SkeletonRecord& record, int from, int to, int* first, int* last);
bool IsInFlight(const VerticalKeyRecord& key);  // both feet are in the air

}  // namespace kavel
