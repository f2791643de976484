// What the clips of all mixers in the scene play, shown in the editor or not.
#pragma once

#include <functional>
#include <map>
#include <memory>

namespace kavel {

class BaseMixer;
class MXclip;
struct BaseRsvrClip;

void ForEachSceneMixer(const std::function<void(BaseMixer& mixer)>& action);

std::map<const BaseRsvrClip*, int> CountSourceUses();  // by clips
void KnowSourceRanges(const BaseRsvrClip& source);     // of clips whose file was read again

// Each clip gets what the function answers. Null leaves it as it is. False: no clip changed.
using SourceOfClip = std::function<std::shared_ptr<BaseRsvrClip>(BaseMixer& mixer, MXclip& clip)>;
bool GiveSourcesToClips(const SourceOfClip& find);
void ReplaceSourceInAllMixers(const BaseRsvrClip& former, const std::shared_ptr<BaseRsvrClip>& source);
bool RemoveSourceFromAllMixers(const BaseRsvrClip& source);  // with its clips

}  // namespace kavel
