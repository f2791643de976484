// While this lives, curves hear nothing of the changes that they make themselves.
#pragma once

#include <utility>

#include "kavel/plugin/master/notification_state.h"

namespace kavel {

class QuietEdit {
  public:
    QuietEdit() : before(std::exchange(notificationState.notifying, 1)) {}
    ~QuietEdit() { notificationState.notifying = before; }
    QuietEdit(const QuietEdit&) = delete;
    QuietEdit& operator=(const QuietEdit&) = delete;

  private:
    int before;
};

}  // namespace kavel
