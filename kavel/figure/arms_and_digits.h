// Arms, fingers, toes and twist links come and go, with their nodes. changeRecord: the record is reshaped
// too, else it is already.
#pragma once

namespace kavel {

class KavMaster;

void SetArms(KavMaster& rig, int on, bool changeRecord);
void SetDigitStructure(KavMaster& rig, int part, int digits, int linksPerDigit, bool changeRecord,
                       bool shortThumb, bool handsNew);
void SetTwistLinks(KavMaster& rig, bool on);

}  // namespace kavel
