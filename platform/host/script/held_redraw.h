// A function that changes many things asks for a redraw after each. A script wants one at its end.
#pragma once

// As long as it lives, redraws wait. What was asked for is drawn when the top-level expression has ended.
class RedrawAfterScript {
  public:
    RedrawAfterScript();
    ~RedrawAfterScript();
    RedrawAfterScript(const RedrawAfterScript&) = delete;
    RedrawAfterScript& operator=(const RedrawAfterScript&) = delete;
};
