// As long as this lives, the rig may be posed at any time. At the end it shows what it showed before, also an
// edited pose that has no key.
#pragma once

#include <memory>

namespace kavel {

class KavMaster;
struct SkeletonRecord;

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
    std::unique_ptr<SkeletonRecord> edited;  // null: the keys say it
};

}  // namespace kavel
