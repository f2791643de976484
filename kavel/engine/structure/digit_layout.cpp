/*
 * Lays out fingers and toes: how many there are, where each starts and how big its links are.
 * SetupHandFoot renews a hand or foot from its own counts, through LayoutDigits or LayoutToes,
 * which reset each digit's pose before they set base and link sizes. Places and sizes derive from
 * the size array, which has to be filled before.
 */
#include "kavel/engine/structure/digit_layout.h"

#include <algorithm>

#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/scalars.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/posture/forward_kinematics.h"
#include "kavel/engine/posture/limbs/hand_foot_pose.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {
namespace {

void SetDigitCount(HandFootRecord& hand, int digits) {
    hand.digitCount = std::clamp(digits, 0, kMaxDigits);
}

DigitChain& RenewDigit(const SkeletonRecord& record, HandFootRecord& hand, int d, int links) {
    DigitChain& digit = hand.digits[d];
    digit.linkCount = std::clamp(links, 0, kMaxDigitLinks);
    digit.ResetPose(record.scaledDisplay);
    return digit;
}

void SetLinkSize(DigitLink& link, float length, float width, bool scaledDisplay) {
    link.length = length;
    link.width = link.depth = width;
    UpdateLinkBoxMatrix(link, scaledDisplay);
}

// Fingers lie side by side across the hand, in the middle of it.
float PlaceAcross(const SkeletonRecord& record, const HandFootRecord& hand, int d) {
    if (hand.digitCount < 2) return 0;
    // With knuckles or fore feet the digits reach both ends of three quarters of the width: four
    // on a width of 8 lie at -3, -1, 1 and 3. Otherwise the last stays a step short of the edge:
    // -4, -2, 0 and 2.
    if (record.knuckles || record.foreFeet) {
        const float width = 0.75f * hand.size[FrontWidth];
        return d * width / (hand.digitCount - 1) - width / 2;
    }
    return d * hand.size[FrontWidth] / hand.digitCount - hand.size[FrontWidth] / 2;
}

void PlaceFinger(const SkeletonRecord& record, const HandFootRecord& hand, int d, Matrix& base) {
    // Only the first of at least two digits can be a thumb; it sits further back, at 0.7 of the
    // length.
    const bool isThumb = d == 0 && hand.digitCount >= 2 && !record.knuckles && !record.foreFeet;
    if (isThumb)
        SetTurn(base, EulerToMatrix(0.3f, 0, -0.62831855f));
    else
        SetTurn(base, EulerToMatrix(0, 0, -kHalfPi));
    base.origin.x = isThumb ? 0.7f * hand.size[FrontLength] : hand.size[FrontLength];
    base.origin.y = PlaceAcross(record, hand, d);
    base.origin.z = record.foreFeet ? -hand.size[AnkleHeight] / 9 : 0;
}

}  // namespace

void SetupHandFoot(const SkeletonRecord& record, HandFootRecord& hand, HandFootKind kind) {
    // Read first, because the layout rewrites linkCount; all digits get the count of digit 0.
    const int links = hand.digits[0].linkCount;
    UpdateHandFootBaseMatrix(hand, record.scaledDisplay);
    if (kind == HandFootKind::RightFoot || kind == HandFootKind::LeftFoot)
        LayoutToes(record, hand, hand.digitCount, links, kind == HandFootKind::LeftFoot);
    else
        LayoutDigits(record, hand, hand.digitCount, links);
}

void LayoutDigits(const SkeletonRecord& record, HandFootRecord& hand, int digits, int linksPerDigit) {
    // Has to come before the loop: GetDigitLinkSizeFactors reads the count from the record's arm.
    SetDigitCount(hand, digits);
    // The arm is told by address, so hand must be one of the record's own; a copy would pass for
    // arm 0.
    const int arm = &hand == &record.arms[1].hand ? 1 : 0;
    const float unit = hand.size[FrontWidth] / (record.knuckles ? 10 : 20);
    for (int d = 0; d < hand.digitCount; ++d) {
        DigitChain& digit = RenewDigit(record, hand, d, linksPerDigit);
        PlaceFinger(record, hand, d, digit.base);
        for (int k = 0; k < digit.linkCount; ++k) {
            float length, width;
            GetDigitLinkSizeFactors(record, arm, d, k, &length, &width);
            SetLinkSize(digit.links[k], unit * length, unit * width, record.scaledDisplay);
        }
    }
    // The factors for four digits are 5, 6, 6, 5, so digit 1 drops from 6 to 5. With knuckles link
    // 0 is left out, as its length is the same in both.
    if (hand.digitCount != 4) return;
    // Without a little finger the first one behind the thumb is no longer than the last.
    for (int k = record.knuckles ? 1 : 0; k < hand.digits[1].linkCount; ++k) {
        const DigitLink& last = hand.digits[3].links[k];
        SetLinkSize(hand.digits[1].links[k], last.length, last.width, record.scaledDisplay);
    }
}

void LayoutToes(const SkeletonRecord& record, HandFootRecord& foot, int digits, int linksPerDigit,
                bool isLeft) {
    SetDigitCount(foot, digits);
    const float* size = foot.size;
    for (int d = 0; d < foot.digitCount; ++d) {
        DigitChain& toe = RenewDigit(record, foot, d, linksPerDigit);
        SetTurn(toe.base, EulerToMatrix(kHalfPi, kHalfPi, kHalfPi));
        if (isLeft) toe.base.z *= -1;
        toe.base.origin.x = size[AnkleHeight];
        toe.base.origin.y = size[FrontLength];
        // Toes count in opposite directions on the two feet, which mirrors them: of five, toe 0
        // lies at +width / 2 on the right foot and at -width / 2 on the left.
        const int place = isLeft ? d : foot.digitCount - d - 1;
        if (foot.digitCount > 1)
            toe.base.origin.z = place * size[FrontWidth] / (foot.digitCount - 1) - size[FrontWidth] / 2;
        const float linkSize = size[FrontWidth] * (0.2f * d + 3) / 19;
        for (int k = 0; k < toe.linkCount; ++k)
            SetLinkSize(toe.links[k], linkSize, linkSize, record.scaledDisplay);
    }
}

// The factors are ratios to the present size, for places already laid out. Along x, y, z a foot
// has height, length, width, a hand length, width, height. Link sizes stay.
void ScaleDigitPlaces(LimbRecord& limb, float frontLength, float height, float width) {
    const bool isFoot = IsLegLimb(limb);
    for (DigitChain& digit : limb.hand.digits) {
        Vec& place = digit.base.origin;
        place.x *= isFoot ? height : frontLength;
        place.y *= isFoot ? frontLength : width;
        place.z *= isFoot ? width : height;
    }
}

void GetDigitLinkSizeFactors(const SkeletonRecord& record, int arm, int digit, int link, float* length,
                             float* width) {
    const int fingers = record.arms[arm].hand.digitCount;
    // Steps from the nearer end, plus 5: five fingers get 5, 6, 7, 6, 5.
    const float middle = fingers * 0.5f - 0.5f;
    *length = *width = 5 + (middle > digit ? digit : 2 * middle - digit);
    if (!record.knuckles) return;
    if (digit == 0 && fingers >= 2)
        *length = link == 0 ? 12.5f : 0.8f * *length;
    else if (link == 0)
        *length = 15;
}

}  // namespace kavel
