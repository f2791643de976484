// Operations of this folder that are not built yet. Each disappears from here when it is.
#include "platform/windows/unbuilt.h"

#include "kavel/engine/posture/twist_links.h"
#include "kavel/keytools/key_info_dialog.h"
#include "kavel/keytools/key_info_sections.h"
#include "kavel/keytools/key_pages.h"
#include "kavel/keytools/key_working_set.h"
#include "kavel/keytools/local_coordinates.h"
#include "kavel/keytools/motion_baking.h"
#include "kavel/keytools/twist_pose_defaults.h"
#include "kavel/plugin/master/master.h"

namespace kavel {

void TVKeyInfo::UpdateDialog() {
    Unbuilt("TVKeyInfo::UpdateDialog");
}

}  // namespace kavel
