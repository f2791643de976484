#include "kavel/figure/creation_manager.h"

#include <algorithm>

#include "kavel/core/chain_keys.h"
#include "kavel/engine/part_accessors.h"
#include "kavel/engine/skeleton_record.h"
#include "kavel/plugin/master.h"

namespace kavel {

KavMasterCreationManager& GetCreationManager() {
    static KavMasterCreationManager manager;
    return manager;
}

void KavMasterCreationManager::SetPartLinkCount(int part, int count) {
    if (!master || !attached || !master->records.record) return;
    SkeletonRecord& record = *master->records.record;
    master->SetPartLinkCount(part, count, true);
    if (part >= part::Prop1 && part <= part::Prop3) {
        PropRecord& prop = record.props[part - part::Prop1];
        prop.second = prop.current;
        return;
    }
    ChainRecord* chain = IsChainPartId(part) ? GetChainRecord(record, part) : nullptr;
    if (!chain) return;
    chain->second = chain->current;
    if (part != part::Spine && part != part::Neck) return;
    std::fill(std::begin(chain->current.eulers), std::end(chain->current.eulers), 0.0f);
    ChainKeyEulerToQuats(chain->current, false, 0);
}

}  // namespace kavel
