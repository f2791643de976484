#include "kavel/engine/gait/legs/foot_contact_search.h"

#include <algorithm>

#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/rig/limb_record.h"

namespace kavel {
namespace {

constexpr int kFirstHeelCorner = -1;
constexpr int kSecondHeelCorner = -2;

// In the foot's own frame, whose x axis points down to the sole and whose y axis points to the toes.
Point HeelCorner(const HandFootRecord& foot, int corner) {
    const float side = corner == kFirstHeelCorner ? -0.5f : 0.5f;
    return {foot.size[AnkleHeight], -foot.size[HeelLength], side * foot.size[FrontWidth], 1};
}

// The lowest point of the foot, whose world matrix is set. A point wins over those before it only when it is
// lower.
struct LowestPoint {
    explicit LowestPoint(LimbRecord& leg) {
        constexpr float kAnyHeight = 1e7f;
        HandFootRecord& foot = leg.hand;
        position.y = kAnyHeight;
        for (int d = 0; d < std::min(foot.digitCount, kMaxDigits); ++d) {
            DigitChain& digit = foot.digits[d];
            if (digit.linkCount == 0) continue;
            digit.worldBase = foot.worldMatrix * digit.base;
            const DigitChain::Lowest lowest =
                digit.UpdateTransformsFindLowest(leg.current.pose.digits[d], foot.kind);
            if (lowest.position.y >= position.y) continue;
            pivot = d;
            toeLink = lowest.link;
            position = lowest.position;
            inFoot = digit.base * lowest.chainPosition;
        }
        for (int corner : {kFirstHeelCorner, kSecondHeelCorner}) {
            const Point local = HeelCorner(foot, corner);
            const Point world = foot.worldMatrix * local;
            if (world.y >= position.y) continue;
            pivot = corner;
            toeLink = 0;
            position = world;
            inFoot = local;
        }
    }

    int pivot = kFirstHeelCorner;
    int toeLink = 0;
    Point position;  // in the world
    Point inFoot;
};

// Where the point of a contact lies now.
Point ContactPosition(const HandFootRecord& foot, const FootContact& contact) {
    const int digits = std::min(foot.digitCount, kMaxDigits);
    Point position;
    if (contact.pivot < 0 || digits == 0) {
        position = foot.worldMatrix * HeelCorner(foot, contact.pivot);
    } else {
        const DigitChain& digit = foot.digits[std::min(contact.pivot, digits - 1)];
        const int link = std::clamp(contact.toeLink, 0, std::max(digit.linkCount - 1, 0));
        position = Vec(digit.links[link].node.origin);
    }
    return position;
}

void Store(FootContact& contact, const LowestPoint& lowest, int time) {
    contact.time = time;
    contact.pivot = lowest.pivot;
    contact.toeLink = lowest.toeLink;
}

}  // namespace

void FindFootContactPoint(LimbRecord& leg, Point& ankleOffset, Point& contactOffset, FootContact& contact,
                          int time) {
    const HandFootPose& pose = leg.current.pose;
    leg.hand.worldMatrix = Matrix();
    SetTurn(leg.hand.worldMatrix, QuatToMatrix(pose.orientation));
    const LowestPoint lowest(leg);

    // The same point of a level foot with the same heading tells where it belongs on the footstep.
    Rotation level = {0, 0, 0.70710678f, 0.70710678f};
    const EulerAngles heading = {pose.angles[0], 0, 0};
    level = QuatRotateByEuler(level, heading);
    const Matrix levelFoot = QuatToMatrix(level);
    contactOffset = levelFoot * lowest.inFoot;
    contactOffset.y = 0;
    contactOffset.w = 1;
    Store(contact, lowest, time);
    contact.position = contactOffset;
    ankleOffset = contactOffset - lowest.position;
    ankleOffset.w = 1;
}

bool TrackFootContactPoint(LimbRecord& leg, FootContact& contact, int time) {
    Matrix& foot = leg.hand.worldMatrix;
    SetTurn(foot, QuatToMatrix(leg.current.pose.orientation));
    foot.origin.y = 0;
    const LowestPoint lowest(leg);
    const bool stays = lowest.pivot == contact.pivot && lowest.toeLink == contact.toeLink;
    if (!stays) {
        // The foot rolls on over the ground as far as its two points are apart.
        Vec roll = lowest.position - ContactPosition(leg.hand, contact);
        const double length = Length(roll);
        roll.y = 0;
        roll = Unit(roll);
        roll *= float(length);
        contact.position += roll;
    }
    Store(contact, lowest, time);
    const Vec toAnkle = foot.origin - lowest.position;
    foot.origin = contact.position + toAnkle;
    return stays;
}

}  // namespace kavel
