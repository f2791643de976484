// The small pictures of copies.
#pragma once

namespace kavel {

void ClearThumbnailImages();

}  // namespace kavel
