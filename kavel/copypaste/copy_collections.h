// The copy collections of the scene.
#pragma once

#include <memory>
#include <vector>

namespace kavel {

class CopyCollection;

struct CopyCollections {
    CopyCollections();
    ~CopyCollections();

    std::vector<std::unique_ptr<CopyCollection>> copyCollections;
    int activeCollection = 0;
    int currentCopyType = 0;  // 0 posture, 1 pose, 2 track
    bool collectionsRenamed = false;
};

CopyCollections& GetCopyCollections();  // made on first use

void ClearCopyCollections();
void ClearThumbnailImages();

}  // namespace kavel
