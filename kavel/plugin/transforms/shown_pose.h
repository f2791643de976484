// What a rig shows now, and who borrows it.
#pragma once

#include <memory>
#include <vector>

namespace kavel {

class KavMaster;
struct PresentPose;

// The rig is posed anew for who asks next. For who has posed it for a purpose of his own, and in the midst of
// an edit: when that is whole, it is told (change_notification.h).
void ForgetPose(KavMaster& rig);
// The same when the keys, or what the rig follows, say another pose. An edited one stays.
void ForgetPoseOfKeys(KavMaster& rig);

// As long as this lives, the rig may be posed at any time. At the end it shows what it showed before, also an
// edited pose that has no key.
class ShownPose {
  public:
    explicit ShownPose(KavMaster& master);
    ~ShownPose();
    ShownPose(const ShownPose&) = delete;
    ShownPose& operator=(const ShownPose&) = delete;

    void PoseByKeys();  // from now on, also at the time that it shows

  private:
    KavMaster& master;
    int time;
    std::shared_ptr<const PresentPose> edited;       // null: the keys say it
    std::shared_ptr<const PresentPose> presentPose;  // else, or with other extra tracks
};

// For who samples a rig's motion. All rigs are posed by their keys alone as long as this lives: the sampled
// one may hang from others, hold on to them or be measured from them.
class MotionByKeys {
  public:
    explicit MotionByKeys(KavMaster& sampled);
    ~MotionByKeys();
    MotionByKeys(const MotionByKeys&) = delete;
    MotionByKeys& operator=(const MotionByKeys&) = delete;

  private:
    KavMaster& sampled;
    ShownPose shown;
    std::vector<std::unique_ptr<ShownPose>> others;
};

}  // namespace kavel
