#include "kavel/copypaste/copy_collections.h"

#include "kavel/copypaste/copy_collection.h"

namespace kavel {

CopyCollections::CopyCollections() = default;

CopyCollections::~CopyCollections() = default;

CopyCollections& GetCopyCollections() {
    static CopyCollections collections;
    return collections;
}

}  // namespace kavel
