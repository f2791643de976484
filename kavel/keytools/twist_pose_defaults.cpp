#include "kavel/keytools/twist_pose_defaults.h"

namespace kavel {

TwistPoseDefaults& GetTwistPoseDefaults() {
    static TwistPoseDefaults defaults;
    return defaults;
}

}  // namespace kavel
