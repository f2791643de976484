// The key-info page: keys of the body, its height and its balance.
#pragma once

namespace kavel {

class KavMaster;

void UpdateHorizontalKeySection(KavMaster& rig);
void UpdateVerticalKeySection(KavMaster& rig);

}  // namespace kavel
