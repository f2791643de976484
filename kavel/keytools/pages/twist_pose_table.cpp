/*
 * Keeps the table of twist poses: adding, filling, naming and deleting them, with current
 * following along and new names made unique by a number.
 */
#include <algorithm>
#include <bitset>
#include <cstdlib>
#include <cstring>

#include "kavel/engine/math/vectors.h"
#include "kavel/engine/rig/twist_pose.h"
#include "kavel/keytools/resources.h"
#include "kavel/plugin/resource_texts.h"
#include "platform/host/base/cstr.h"

namespace kavel {
namespace {

constexpr std::size_t NAME_SIZE = sizeof(TwistPose::name);
constexpr std::size_t LONGEST_NUMBER = 4;

}  // namespace

bool TwistPoseTable::Add() {
    const std::string name = MakeUniqueName();
    if (name.empty()) return false;
    poses.emplace_back();
    current = static_cast<int>(poses.size()) - 1;
    return SetName(current, name.c_str());
}

bool TwistPoseTable::SetPoseData(int index, const Rotation& limbRotation, const Vec& axis,
                                 const Vec& direction, float bias) {
    if (!Has(index)) return false;
    TwistPose& pose = poses[index];
    pose.limbRotation = limbRotation;
    pose.axis = axis;
    pose.direction = direction;
    pose.bias = bias;
    return true;
}

bool TwistPoseTable::Delete(int index) {
    if (!Has(index)) return false;
    poses.erase(poses.begin() + index);
    // Keeps current inside the table: deleting the last of three poses while it is current moves
    // it from 2 to 1, and an emptied table gives -1.
    current = std::min(current, static_cast<int>(poses.size()) - 1);
    return true;
}

bool TwistPoseTable::SetName(int index, const char* name) {
    // A name of NAME_SIZE characters is already too long, as strcpy also writes the closing null.
    if (!Has(index) || !name || std::strlen(name) >= NAME_SIZE) return false;
    std::strcpy(poses[index].name, name);
    return true;
}

std::string TwistPoseTable::MakeUniqueName() const {
    constexpr int NUMBERS = 10000;
    std::string base = LoadResourceCStr(text::Pose).Data();
    // Leaves room for four digits and the null, so any name made here passes SetName.
    base.resize(std::min(base.size(), NAME_SIZE - 1 - LONGEST_NUMBER));

    std::bitset<NUMBERS> used;
    for (const TwistPose& pose : poses) {
        if (strncasecmp(pose.name, base.c_str(), base.size()) != 0) continue;
        // With the base "Pose", "pose07" marks 7, and a name without digits marks 0, which the
        // search below skips.
        const long number = std::strtol(pose.name + base.size(), nullptr, 10);
        if (number >= 0 && number < NUMBERS) used.set(number);
    }
    for (int number = 1; number < NUMBERS; ++number) {
        // The lowest free number wins, so a deleted pose's number is used again: 7 gives "07", 12
        // gives "12".
        if (!used[number]) return base + (number < 10 ? "0" : "") + std::to_string(number);
    }
    return "";
}

}  // namespace kavel
