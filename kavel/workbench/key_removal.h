// Takes out the keys around marks, so that the motion runs from the key before them to the one after.
#pragma once

#include "kavel/workbench/filters.h"

namespace kavel {

class RemoveKeysFixer : public BaseFixer {
  public:
    bool Fix(KavSlaveControl& track, const std::vector<int>& marks) override;

    int deleteKeys = 0;     // 1: they stay, with the motion that runs without them
    int intervalWidth = 0;  // in frames, around each mark; 0: keys at the marks alone
};

}  // namespace kavel
