// The names that a capture studio uses for markers and joints.
#pragma once

#include <array>
#include <string>
#include <string_view>

#include "kavel/mocap/markers/marker_table.h"

namespace kavel {

struct UserNames {
    // The standard name that a user's one stands for, or the name itself.
    std::string_view StandardMarkerName(std::string_view name) const;
    std::string_view StandardJointName(std::string_view name) const;

    std::array<std::string, kMarkerCount> markers;  // by id; empty: none
    std::array<std::string, kStandardJointCount> joints;
};

UserNames& GetUserNames();

}  // namespace kavel
