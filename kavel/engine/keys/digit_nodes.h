// Where the nodes of fingers and toes hang, and how they are numbered: link k of digit d is link
// d x links per digit + k of its part. The tip of digit d is entry d of the tips' id.
#pragma once

#include "kavel/engine/keys/part_ids.h"

namespace kavel {

struct DigitPart {
    int part;
    int tips;
    int limb;       // its last link is the hand or foot
    int limbIndex;  // 0 right, 1 left
};

inline constexpr DigitPart DIGIT_PARTS[] = {
    {part::LeftFingers, 23, part::LeftArm, 1},
    {part::RightFingers, 22, part::RightArm, 0},
    {part::LeftToes, 24, part::LeftLeg, 1},
    {part::RightToes, 25, part::RightLeg, 0},
};

constexpr const DigitPart* FindDigitPart(int part) {
    for (const DigitPart& digits : DIGIT_PARTS) {
        if (digits.part == part) return &digits;
    }
    return nullptr;
}

// A short thumb lacks its last link, whose place in the numbering stays empty.
constexpr int LinksOfDigit(int part, int digit, int digits, int linksPerDigit, bool shortThumb) {
    const bool isShort = IsFingersPartId(part) && digit == 0 && shortThumb && digits > 1 && linksPerDigit > 1;
    return isShort ? linksPerDigit - 1 : linksPerDigit;
}

}  // namespace kavel
