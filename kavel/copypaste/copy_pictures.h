// The small pictures of copies: they are taken when the copy is made, and the copy and paste page shows the
// one of the current copy.
#pragma once

#include <vector>

#include "platform/windows/handles.h"

class INode;

namespace kavel {

class CopyInfo;
class KavMaster;

// Of the whole rig, with the copied nodes in red; or none, as the page's snapshot mode says.
void MakeCopyThumbnail(CopyInfo& copy, KavMaster& master, const std::vector<INode*>& nodes, int time);

// In files and scenes, through FileStream.
void WriteThumbnail(const CopyInfo& copy);
void ReadThumbnail(CopyInfo& copy);

// The page's picture. New pictures get its size.
void SetupThumbnailPicture(HWND page);
void ShowCopyThumbnail(HWND page, const CopyInfo* copy);  // null: none
void ApplyThumbnailLayout(HWND page);                     // the page is shorter without pictures

void ClearThumbnailImages();  // when the host gives its tools up

}  // namespace kavel
