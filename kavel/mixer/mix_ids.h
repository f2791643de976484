// Copies of the lists that a mix is made of. For undo, what is known by the same id stays the same object, so
// that pointers and windows stay good; copies that the user makes are new ones.
#pragma once

#include <memory>
#include <utility>
#include <vector>

namespace kavel {

class BaseMixer;

template <class T, class Assign>
void CopyList(std::vector<std::unique_ptr<T>>& to, const std::vector<std::unique_ptr<T>>& from, bool keepIds,
              BaseMixer* mixer, Assign assign) {
    std::vector<std::unique_ptr<T>> former = std::exchange(to, {});
    for (const auto& source : from) {
        std::unique_ptr<T> copy;
        for (auto& own : former)
            if (keepIds && own && own->id == source->id) copy = std::move(own);
        if (!copy) copy = std::make_unique<T>(mixer);
        if (keepIds) copy->id = source->id;
        assign(*copy, *source);
        to.push_back(std::move(copy));
    }
}

}  // namespace kavel
