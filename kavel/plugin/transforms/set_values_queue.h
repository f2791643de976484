// Transforms that another plug-in sets in one go: kept while its batch is open, replayed in time order when
// it closes, so that the limbs are solved against the final body.
#pragma once

#include <map>
#include <vector>

#include "platform/host/base/quat.h"
#include "platform/host/controllers/part_transform_record.h"

namespace kavel {

class KavMaster;

// One saved request. Its controller is looked up again at the replay, since it may be gone by then.
struct SavedSetValues {
    int part = 0;
    int link = 0;
    bool isRotation = false;
    Quat rotation;               // of a rotation request
    PartTransformRecord record;  // of all others
};

struct SetValuesQueue {
    std::map<int, std::vector<SavedSetValues>> requests;  // by time, in the order of their arrival

    void AddTransform(int t, const PartTransformRecord& record, int part, int link);
    void AddRotation(int t, const Quat& rotation, int part, int link);
    void Replay(KavMaster& master);  // and empties the queue
};

}  // namespace kavel
