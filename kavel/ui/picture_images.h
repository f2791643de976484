// Pictures in image lists, from where dialogs show them.
#pragma once

#include "platform/windows/handles.h"

class Bitmap;

namespace kavel {

// Fitted to the size of the list's images. False: the list stays as it is.
bool AddPicture(HIMAGELIST images, HWND control, const Bitmap& picture, int width, int height);

}  // namespace kavel
