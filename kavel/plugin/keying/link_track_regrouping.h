// Keys of single links that belong together become one key.
#pragma once

namespace kavel {

class KavMaster;

void RegroupLinkTrackKeys(KavMaster& rig, bool selectedOnly);

}  // namespace kavel
