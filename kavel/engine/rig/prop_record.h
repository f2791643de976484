// A thing that the rig carries.
#pragma once

#include "kavel/engine/keys/key_lists.h"
#include "kavel/engine/keys/key_records.h"
#include "platform/host/base/matrix3.h"

namespace kavel {

struct PropRecord {
    float size[3] = {0, 0, 0};  // length, depth, width
    Matrix3 node;
    PropKeyRecord current;
    PropKeyRecord second;  // figure pose
    PropKeyList keys;
};

}  // namespace kavel
