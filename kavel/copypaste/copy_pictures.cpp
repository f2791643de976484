/*
 * Renders a small picture of the rig for a copy, carries it through streams and shows it in the
 * page's picture control. The image lists and the picture size live in one static
 * ThumbnailPicture. SetupThumbnailPicture has to run before ShowCopyThumbnail, since it creates
 * the one-image list that the latter fills, and it sets the size at which later pictures are
 * rendered. Saving and loading go through a temporary picture file, whose bytes are copied into or
 * out of FileStream.
 */
#include "kavel/copypaste/copy_pictures.h"

#include "kavel/copypaste/copy_collection.h"
#include "kavel/copypaste/copy_page.h"
#include "kavel/copypaste/copy_paste_options.h"
#include "kavel/copypaste/resources.h"
#include "kavel/files/section_io.h"
#include "kavel/files/stream_pictures.h"
#include "kavel/plugin/master/master.h"
#include "kavel/ui/held_control.h"
#include "kavel/ui/motion_page.h"
#include "kavel/ui/picture_images.h"
#include "kavel/ui/snapshots.h"
#include "platform/host/panels/command_panel.h"
#include "platform/host/panels/fields.h"
#include "platform/windows/image_list.h"
#include "platform/windows/window.h"

namespace kavel {
namespace {

// A copy made before SetupThumbnailPicture has measured the control is rendered at 148 by 113.
struct ThumbnailPicture {
    int thumbnailWidth = 148, thumbnailHeight = 113;  // until the page first opens
    HIMAGELIST shown = nullptr;                       // one image: that of the copy that is shown
    HIMAGELIST missing = nullptr;
};

ThumbnailPicture& GetThumbnailPicture() {
    static ThumbnailPicture picture;
    return picture;
}

// The host's manager creates the bitmap, so the last owner gives it up through BitmapDeleter
// instead of a plain delete.
std::shared_ptr<Bitmap> MakeBitmap(const BitmapInfo& info) {
    return {TheManager.Create(info), BitmapDeleter()};
}

}  // namespace

// Without a first Horizontal node the copy keeps the thumbnail it had.
void MakeCopyThumbnail(CopyInfo& copy, KavMaster& master, const std::vector<INode*>& nodes, int time) {
    constexpr float MARGIN = 1.15f;
    INode* root = master.GetNode(part::Horizontal, 0);
    if (!root) return;
    const ThumbnailPicture& picture = GetThumbnailPicture();
    copy.thumbnail = RenderRigSnapshot({.master = master,
                                        .root = *root,
                                        .nodes = nodes,
                                        .width = picture.thumbnailWidth,
                                        .height = picture.thumbnailHeight,
                                        .time = time,
                                        .margin = MARGIN,
                                        .highlight = copy.copyType != PoseCopy});
}

// Writes a flag and, if that is 1, the contents of the picture file; ReadThumbnail relies on this
// order.
void WriteThumbnail(const CopyInfo& copy) {
    const TemporaryPicture picture;
    Bitmap* frame = copy.thumbnail.get();
    const BitmapInfo info =
        DescribePicture(picture.Path(), frame ? frame->Width() : 0, frame ? frame->Height() : 0);
    const bool isSaved = SaveFrame(frame, info);
    FileStream.WriteInt(isSaved);
    // The flag has already promised a picture, so a failure here has to fail the whole stream.
    if (isSaved && !FileStream.WriteFileContents(info.Name())) FileStream.SetFailed();
}

// A picture that is absent or can't be loaded leaves the thumbnail null, and ShowCopyThumbnail
// then shows the substitute image.
void ReadThumbnail(CopyInfo& copy) {
    copy.thumbnail = nullptr;
    if (!ReadInt()) return;
    const TemporaryPicture picture;
    const BitmapInfo info = DescribePicture(picture.Path(), 1, 1);
    if (!FileStream.ReadFileContents(info.Name())) return;
    std::shared_ptr<Bitmap> frame = MakeBitmap(info);
    if (frame && frame->Load(info)) copy.thumbnail = std::move(frame);
}

// May run again for a new page: the substitute image is loaded once, but the other list is
// rebuilt, because an image list's image size is fixed when it is created.
void SetupThumbnailPicture(HWND page) {
    ThumbnailPicture& picture = GetThumbnailPicture();
    RECT area;
    const HWND control = GetDlgItem(page, copy_page::Picture);
    if (!control || !GetWindowRect(control, &area)) return;
    picture.thumbnailWidth = area.right - area.left;
    picture.thumbnailHeight = area.bottom - area.top;
    if (!picture.missing)
        picture.missing = LoadButtonImages(136, 112, 1, strip::NoPicture, strip::NoPictureMask);
    if (picture.shown) ImageList_Destroy(picture.shown);
    picture.shown = ImageList_Create(picture.thumbnailWidth, picture.thumbnailHeight, ILC_COLOR24, 1, 0);
}

void ShowCopyThumbnail(HWND page, const CopyInfo* copy) {
    ThumbnailPicture& picture = GetThumbnailPicture();
    const HWND control = GetDlgItem(page, copy_page::Picture);
    const HeldControl<ICustImage> image(control);
    if (!image) return;
    bool isMade = false;
    if (copy && copy->thumbnail) {
        // SetImage below asks for image 0, so the former picture must go before the new one is
        // added.
        ImageList_RemoveAll(picture.shown);
        isMade = AddPicture(picture.shown, control, *copy->thumbnail, picture.thumbnailWidth,
                            picture.thumbnailHeight);
    }
    if (copy)
        image->SetImage(isMade ? picture.shown : picture.missing, 0, picture.thumbnailWidth,
                        picture.thumbnailHeight);
    else
        image->ClearImage();
}

// Compares the page's present height with the full one, so calling it again with the same setting
// moves nothing.
void ApplyThumbnailLayout(HWND page) {
    constexpr int WITH_PICTURE = 452, PICTURE = 116;
    WINDOWPLACEMENT placement = {};
    GetWindowPlacement(page, &placement);
    const RECT& place = placement.rcNormalPosition;
    const int height = place.bottom - place.top;
    const bool shows = copyPasteOptions.showThumbnails;
    CopyPage::ShowPictureButton(page, shows);
    ShowWindow(GetDlgItem(page, copy_page::Picture), shows ? SW_SHOW : SW_HIDE);
    // With pictures on, a height of 336 gives 116 and the page grows to 452; the next call finds
    // 452 and gives 0. With pictures off, 452 gives -116 and 336 gives 0.
    const int way = shows && height != WITH_PICTURE    ? PICTURE
                    : !shows && height >= WITH_PICTURE ? -PICTURE
                                                       : 0;
    if (!way) return;
    CopyPage::MoveControlsBelowPicture(page, way);
    RollupPages* pages = GetCOREInterface()->RollupWindow();
    // A page in the host's rollup window is resized through that window; a page that isn't found
    // there is resized directly.
    if (const int index = pages ? pages->PageIndex(page) : -1; index >= 0)
        pages->SetPageHeight(index, height + way);
    else
        SetWindowPos(page, nullptr, 0, 0, place.right - place.left, height + way, SWP_NOMOVE | SWP_NOZORDER);
}

// Empties the list but keeps it, so ShowCopyThumbnail can fill it again without a new setup.
void ClearThumbnailImages() {
    if (HIMAGELIST images = GetThumbnailPicture().shown) ImageList_RemoveAll(images);
}

}  // namespace kavel
