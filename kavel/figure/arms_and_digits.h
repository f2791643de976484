#pragma once

#include "kavel/plugin/master/master.h"

namespace kavel {

// Digits, arms and twist links.
void SetArms(KavMaster& rig, int on, bool changeRecord);
void SetDigitStructure(KavMaster& rig, int part, int digits, int linksPerDigit, bool changeRecord,
                       bool shortThumb, bool handsNew);
void SetTwistLinks(KavMaster& rig, bool on);

}  // namespace kavel
