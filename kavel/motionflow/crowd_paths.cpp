/*
 * Keeps the list of explored ways through a flow, each a row of transition indices, and compares
 * them step by step. Paths are copied through NewPath before they are stored or extended.
 */
#include "kavel/motionflow/crowd_paths.h"

#include <algorithm>

namespace kavel {
namespace {

bool DoesCover(const crowd_script& longer, const crowd_script& path) {
    return path.n <= longer.n && std::equal(longer.ids, longer.ids + longer.n, path.ids);
}

// Copies just the used steps, so that the -1 that fills a script's path isn't carried along into
// comparisons that run past its end.
crowd_script NewPath(const crowd_script& steps) {
    crowd_script path;
    path.n = steps.n;
    std::copy_n(steps.ids, steps.n, path.ids);
    return path;
}

}  // namespace

crowd_script ExtendPath(const crowd_script& path, int transition) {
    crowd_script longer = NewPath(path);
    // A path that is already full comes back with the same steps.
    if (longer.n < crowd_script::kMaxIds) longer.ids[longer.n++] = transition;
    return longer;
}

bool CrowdPathList::Covers(const crowd_script& path) const {
    return std::any_of(paths.begin(), paths.end(), [&](const auto& known) { return DoesCover(known, path); });
}

void CrowdPathList::AddIfNew(const crowd_script& path) {
    if (paths.size() >= kMaxPaths) paths.pop_back();
    if (!Covers(path)) paths.push_back(NewPath(path));
}

void CrowdPathList::RemoveCovering(const crowd_script& path) {
    std::erase_if(paths, [wanted = NewPath(path)](const auto& known) { return DoesCover(known, wanted); });
}

// Needs path.options, which Choice sets: with 3 options and branches 0 and 2 covered, the count is
// 2.
void CrowdPathList::CountExploredBranches(crowd_script& path) const {
    path.explored = 0;
    for (int branch = 0; branch < path.options; ++branch) path.explored += Covers(ExtendPath(path, branch));
}

}  // namespace kavel
