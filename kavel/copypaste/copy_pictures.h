// The small pictures of copies.
#pragma once

namespace kavel {

class CopyInfo;

// In files and scenes, through FileStream.
void WriteThumbnail(const CopyInfo& copy);
void ReadThumbnail(CopyInfo& copy);

void ClearThumbnailImages();

}  // namespace kavel
