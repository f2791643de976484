/*
 * Keeps a fixed set of masters in a static array and makes each when its index is first asked for.
 */
#include "kavel/plugin/master/scratch_masters.h"

#include <array>
#include <memory>

#include "kavel/plugin/master/master.h"

namespace kavel {
namespace {

std::array<std::unique_ptr<KavMaster>, kScratchMasters>& Masters() {
    static std::array<std::unique_ptr<KavMaster>, kScratchMasters> masters;
    return masters;
}

}  // namespace

KavMaster& ScratchMaster(int i) {
    // An index outside 0 to 13 throws.
    std::unique_ptr<KavMaster>& master = Masters().at(i);
    if (!master) master = std::make_unique<KavMaster>(1);
    return *master;
}

void DeleteScratchMasters() {
    // References handed out earlier end here; a later request makes a new master.
    for (std::unique_ptr<KavMaster>& master : Masters()) master.reset();
}

}  // namespace kavel
