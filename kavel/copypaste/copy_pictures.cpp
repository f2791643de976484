#include "kavel/copypaste/copy_pictures.h"

#include "kavel/copypaste/copy_collection.h"
#include "kavel/files/motion_file_info.h"
#include "kavel/files/section_io.h"
#include "kavel/files/stream_pictures.h"

namespace kavel {

void WriteThumbnail(const CopyInfo& copy) {
    const TemporaryPicture picture;
    Bitmap* frame = copy.thumbnail.get();
    const BitmapInfo info =
        DescribePicture(picture.Path(), frame ? frame->Width() : 0, frame ? frame->Height() : 0);
    const bool isSaved = SaveFrame(frame, info);
    FileStream.WriteInt(isSaved);
    if (isSaved && !FileStream.WriteFileContents(info.Name())) FileStream.SetFailed();
}

void ReadThumbnail(CopyInfo& copy) {
    copy.thumbnail = nullptr;
    if (!ReadInt()) return;
    const TemporaryPicture picture;
    const BitmapInfo info = DescribePicture(picture.Path(), 1, 1);
    if (!FileStream.ReadFileContents(info.Name())) return;
    std::shared_ptr<Bitmap> frame(TheManager.Create(info), BitmapDeleter());
    if (frame && frame->Load(info)) copy.thumbnail = std::move(frame);
}

}  // namespace kavel
