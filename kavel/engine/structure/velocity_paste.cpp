#include "kavel/engine/structure/velocity_paste.h"

#include <cmath>

#include "kavel/engine/keys/key_record_operations.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/matrices.h"
#include "kavel/engine/math/quaternions.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {
namespace {

// The last two keys of a list, and how far behind them a time is, in steps from one to the other.
template <class Record>
struct LastKeys {
    LastKeys(const KeyList<Record>& list, int time) {
        const int last = int(list.records.size()) - 1;
        if (last < 1 || !list.track || list.track->keys[last].time > time) return;
        before = &list.records[last - 1];
        end = &list.records[last];
        const int start = list.track->keys[last - 1].time, step = list.track->keys[last].time - start;
        steps = step > 0 ? float(time - start - step) / float(step) : 0;
    }
    explicit operator bool() const { return end != nullptr; }
    float Continue(float from, float to) const { return to + (to - from) * steps; }

    const Record* before = nullptr;
    const Record* end = nullptr;
    float steps = 0;
};

// The part of a turn that takes a share of its time, which may be more than all of it.
void ScaleTurn(Rotation& turn, float share) {
    turn = Aligned(turn, Rotation());
    const double sine =
        std::sqrt(double(turn.x) * turn.x + double(turn.y) * turn.y + double(turn.z) * turn.z);
    const double half = std::atan2(sine, double(turn.w)) * share;
    for (int i = 0; i < 3 && sine > 0; ++i) turn[i] = float(turn[i] / sine * std::sin(half));
    turn.w = float(std::cos(half));
}

// Keys of a layer hold what it adds to the body below.
Vec PlaceBelow(const SkeletonRecord& record) {
    return record.layerBelow ? Vec(record.layerBelow->comMatrix.origin) : Vec();
}

void ContinueTurn(SkeletonRecord& record, int time) {
    const LastKeys last(record.turnKeys, time);
    if (!last) return;
    Rotation turn = last.end->rotation * Inverse(last.before->rotation);
    ScaleTurn(turn, last.steps);
    turn = turn * last.end->rotation;
    const SkeletonRecord* below = record.layerBelow;
    record.turnCurrent.rotation = below ? AddKeyRotation(below->turnCurrent.rotation, turn) : turn;
    SetTurn(record.comMatrix, QuatToMatrix(record.turnCurrent.rotation));
}

}  // namespace

void PasteWithVelocity(SkeletonRecord& record, int track, int time) {
    if (track == part::Vertical) {
        if (const LastKeys last(record.verticalKeys, time); last)
            record.comMatrix.origin.y =
                PlaceBelow(record).y + last.Continue(last.before->comHeight, last.end->comHeight);
    } else if (track == part::Horizontal) {
        const LastKeys last(record.horizontalKeys, time);
        for (int axis : {0, 2})
            if (last)
                record.comMatrix[12 + axis] =
                    PlaceBelow(record)[axis] +
                    last.Continue(last.before->position[axis], last.end->position[axis]);
    } else {
        ContinueTurn(record, time);
    }
}

}  // namespace kavel
