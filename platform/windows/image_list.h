// Image lists: small pictures of one size, by index.
#pragma once

#include "platform/windows/handles.h"

constexpr unsigned ILC_MASK = 1, ILC_COLOR24 = 0x18;
// The count is a first size, not a limit.
HIMAGELIST ImageList_Create(int width, int height, unsigned flags, int count, int grow);
int ImageList_Destroy(HIMAGELIST list);
// Cuts the bitmap into images of the list's width and copies them. Answers the first new index, -1 on
// failure.
int ImageList_Add(HIMAGELIST list, HBITMAP bitmap, HBITMAP mask);
int ImageList_RemoveAll(HIMAGELIST list);
int ImageList_GetImageCount(HIMAGELIST list);
constexpr unsigned ILD_NORMAL = 0, ILD_BLEND50 = 4;  // the second one half as strong
int ImageList_Draw(HIMAGELIST list, int index, HDC dc, int x, int y, unsigned style);
