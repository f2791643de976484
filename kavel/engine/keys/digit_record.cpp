/*
 * Resets and turns the links of one finger or toe: channels 0 to 2 turn the first link about one
 * axis each, and the channels after them bend one later link each.
 */
#include "kavel/engine/keys/key_records.h"
#include "kavel/engine/math/matrices.h"

namespace kavel {

void DigitRecord::ResetRotations() {
    for (Link& link : links) link.rotation = link.derivedRotation = Rotation();
}

void DigitRecord::ResetAngles() {
    for (Link& link : links) link.angles = EulerAngles();
}

void DigitRecord::RotateLink(int axis, int link, float angle) {
    if (axis < 0 || axis > 2) return;
    EulerAngles turn;
    turn[axis] = angle;
    links[link].rotation = QuatRotateByEuler(links[link].rotation, turn);
}

void DigitRecord::AddToChannel(int channel, float angle) {
    constexpr int kFirstBend = 3;
    if (channel < 0 || channel >= kFirstBend + kMaxDigitLinks - 1) return;
    if (channel < kFirstBend) return RotateLink(channel, 0, angle);
    // Channel 3 bends link 1, channel 4 link 2; link 0 has no bend channel.
    const int link = channel - kFirstBend + 1;
    SetBendAngle(link, GetBendAngle(link) + angle);
}

}  // namespace kavel
