// As long as this lives, the rig may be posed at any time. At the end it shows what it showed before, also an
// edited pose that has no key.
#pragma once

#include <memory>

namespace kavel {

class KavMaster;
struct PresentPose;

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
    std::shared_ptr<const PresentPose> edited;  // null: the keys say it
    std::shared_ptr<const PresentPose> presentPose;  // while a script edits at another time
};

}  // namespace kavel
