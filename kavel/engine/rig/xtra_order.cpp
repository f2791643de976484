/*
 * Pairs the Xtras of two figures and renumbers those of a record to suit. The functions share one
 * kind of list: the position is the new number, the value the former one. OrderXtrasLike makes
 * such a list, AreXtrasInOrder tells whether numbers would change, and ArrangeXtras applies it,
 * using FindXtraInOrder to translate the references between Xtras.
 */
#include "kavel/engine/rig/xtra_order.h"

#include <algorithm>
#include <cstring>
#include <memory>
#include <numeric>
#include <utility>

#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/math/vectors.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"

namespace kavel {

std::vector<int> OrderXtrasLike(const SkeletonRecord& figure, const SkeletonRecord& other) {
    std::vector<int> order(figure.xtras.size(), kNoXtra), left(other.xtras.size());
    std::iota(left.begin(), left.end(), 0);
    // Each unmatched Xtra takes the nearest alike one still in left and removes it there, so no
    // counterpart is given out twice. At equal distance the lower number wins.
    const auto match = [&](const auto& isAlike) {
        for (std::size_t i = 0; i < order.size(); ++i) {
            if (order[i] != kNoXtra) continue;
            const XtraRecord& xtra = *figure.xtras[i];
            const auto distance = [&](int index) {
                return Distance(Vec(other.xtras[index]->baseOffset.origin), Vec(xtra.baseOffset.origin));
            };
            auto found = left.end();
            for (auto it = left.begin(); it != left.end(); ++it)
                if (isAlike(xtra, *other.xtras[*it]) &&
                    (found == left.end() || distance(*it) < distance(*found)))
                    found = it;
            if (found == left.end()) continue;
            order[i] = *found;
            left.erase(found);
        }
    };
    match([](const XtraRecord& a, const XtraRecord& b) { return std::strcmp(a.name, b.name) == 0; });
    // Parents come before what hangs from them.
    const auto inOther = [&order](int part) {
        // Parent ids of the two figures compare only after this: with order[1] = 4, FirstXtra + 1
        // becomes FirstXtra + 4. Other parts keep their id.
        const int first = IsXtraBaseId(part) ? part::FirstXtraBase : part::FirstXtra;
        const bool isXtra = IsXtraId(part) || IsXtraBaseId(part);
        return isXtra && part - first < std::ssize(order) ? first + order[part - first] : part;
    };
    match([&](const XtraRecord& a, const XtraRecord& b) {
        return inOther(a.parentPart) == b.parentPart && a.parentLink == b.parentLink;
    });
    order.insert(order.end(), left.begin(), left.end());
    return order;
}

bool AreXtrasInOrder(const std::vector<int>& order) {
    // {0, 1, kNoXtra} passes, {0, kNoXtra, 1} doesn't: gaps may stand only at the end.
    const auto end = std::find(order.begin(), order.end(), kNoXtra);  // behind it there are none
    for (auto i = order.begin(); i != end; ++i)
        if (*i != i - order.begin()) return false;
    return std::all_of(end, order.end(), [](int index) { return index == kNoXtra; });
}

int FindXtraInOrder(const std::vector<int>& order, int former) {
    const auto found = std::find(order.begin(), order.end(), former);
    // A negative former must not match the kNoXtra gaps in the list.
    return found == order.end() || former < 0 ? kNoXtra : int(found - order.begin());
}

void ArrangeXtras(SkeletonRecord& record, const std::vector<int>& order) {
    auto former = std::exchange(record.xtras, {});
    // Parts are moved out, so a former number may occur only once in the order.
    for (const int index : order)
        record.xtras.push_back(index >= 0 && index < std::ssize(former) ? std::move(former[index])
                                                                        : std::make_unique<XtraRecord>());
    for (const auto& xtra : record.xtras) {
        const int first = IsXtraBaseId(xtra->parentPart) ? part::FirstXtraBase : part::FirstXtra;
        if (IsXtraId(xtra->parentPart) || IsXtraBaseId(xtra->parentPart)) {
            // References still hold former numbers: with the order {2, 0}, parent 2 becomes 0.
            // Where the parent went, the Xtra hangs from part::Horizontal, link 0.
            const int parent = FindXtraInOrder(order, xtra->parentPart - first);
            xtra->parentPart = parent == kNoXtra ? int(part::Horizontal) : first + parent;
            if (parent == kNoXtra) xtra->parentLink = 0;
        }
        const int partner = xtra->side ? FindXtraInOrder(order, xtra->oppositeIndex) : kNoXtra;
        if (partner == kNoXtra) xtra->side = 0;
        xtra->oppositeIndex = std::max(partner, 0);
    }
}

}  // namespace kavel
