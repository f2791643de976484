/*
 * Draws into small pictures in memory and compares them with pictures written as text, so that a
 * wrong pixel shows at its place. A test draws through the context of a Canvas, and Rows then
 * reads the selected bitmap back as letters. The image list test draws the same way, with strips
 * taken from a library written as text. The window test instead reads its result back from a PNG
 * file.
 */
#include "platform/windows/drawing.h"

#include <gtest/gtest.h>
#include <png.h>

#include "platform/windows/image_list.h"
#include "platform/windows/runtime.h"
#include "platform/windows/user.h"
#include "platform/windows/window.h"
#include "tests/platform/windows/resource_library.h"

namespace {

constexpr COLORREF white = RGB(255, 255, 255), black = 0, red = RGB(255, 0, 0);

// A white picture in memory and its context.
class Canvas {
  public:
    Canvas(int width, int height)
        : dc(CreateCompatibleDC(nullptr)), bitmap(CreateCompatibleBitmap(dc, width, height)) {
        SelectObject(dc, bitmap);
        // PATCOPY paints with the selected brush. No brush has been chosen yet, so this is the
        // white one a new context starts with.
        PatBlt(dc, 0, 0, width, height, PATCOPY);
    }
    ~Canvas() {
        // The context goes first, so that the bitmap is no longer selected when it is deleted.
        DeleteDC(dc);
        DeleteObject(bitmap);
    }
    // One letter for each pixel: . white, # black, r red, ? other.
    std::string Rows() const {
        const Picture& picture = *BitmapPicture(bitmap);
        std::string text;
        for (std::size_t i = 0; i < picture.pixels.size(); ++i) {
            const COLORREF pixel = picture.pixels[i];
            text += pixel == white ? '.' : pixel == black ? '#' : pixel == red ? 'r' : '?';
            // The pixels lie row after row from the top, so a row ends where i + 1 is a multiple
            // of the width.
            if ((i + 1) % picture.width == 0) text += '\n';
        }
        return text;
    }

    // Stands before bitmap because members are initialised in this order and the bitmap is made
    // from the context.
    HDC dc;
    HBITMAP bitmap;
};

}  // namespace

// The first line paints x 0 to 2 and the second starts at its end point, painting (3,0) and (3,1)
// but not (3,2). The rectangle 4,1,8,5 covers columns 4 to 7 and rows 1 to 4, which leaves 2 by 2
// pixels for the red brush inside the black border.
TEST(Drawing, LastPointAndFarEdgesAreLeftOut) {
    Canvas canvas(8, 5);
    MoveToEx(canvas.dc, 0, 0, nullptr);
    LineTo(canvas.dc, 3, 0);
    LineTo(canvas.dc, 3, 2);
    SelectObject(canvas.dc, CreateSolidBrush(red));
    Rectangle(canvas.dc, 4, 1, 8, 5);
    EXPECT_EQ(canvas.Rows(),
              "####....\n"
              "...#####\n"
              "....#rr#\n"
              "....#rr#\n"
              "....####\n");
}

// A pixel p becomes p ^ c in the first pass and p again in the second, provided both passes touch
// the same pixels equally often. Wide joints, the ends of lines and clipped parts must therefore
// come out the same each time.
TEST(Drawing, ExclusiveOrTwiceLeavesNoTrace) {
    Canvas canvas(40, 40);
    // Gives the picture some content, so that restoring it differs from merely whitening it.
    TextOut(canvas.dc, 2, 2, "Kavel", -1);
    const std::string before = canvas.Rows();
    SelectObject(canvas.dc, CreatePen(PS_SOLID, 5, RGB(12, 200, 99)));
    SetROP2(canvas.dc, R2_XORPEN);
    // Points outside the 40x40 picture, one of them very far, check that clipping neither
    // overflows nor depends on the pass.
    const POINT corners[] = {{-5, 3}, {30, 70}, {20, 4}, {1000000000, -7}};
    for (int pass = 0; pass < 2; ++pass) {
        Polyline(canvas.dc, corners, 4);
        Polygon(canvas.dc, corners, 4);
        Rectangle(canvas.dc, 5, 5, 6, 30);
        Ellipse(canvas.dc, -10, 0, 30, 39);
        // Without this check the test would also pass if nothing were drawn at all.
        if (pass == 0) {
            EXPECT_NE(canvas.Rows(), before);
        }
    }
    EXPECT_EQ(canvas.Rows(), before);
}

// Dots and gaps are three pixels each and count from the start of the line. From x 0 that gives
// 0-2 black, 3-5 gap, 6-8 black and 9 gap; from x 1 it gives 1-3, 4-6 and 7-9. An opaque gap takes
// the background colour red, a transparent one leaves the white below.
TEST(Drawing, DotsStartAtTheFirstPointAndGapsFollowTheMode) {
    Canvas canvas(10, 2);
    SelectObject(canvas.dc, CreatePen(PS_DOT, 0, black));
    SetBkColor(canvas.dc, red);
    MoveToEx(canvas.dc, 0, 0, nullptr);
    LineTo(canvas.dc, 10, 0);
    SetBkMode(canvas.dc, TRANSPARENT);
    MoveToEx(canvas.dc, 1, 1, nullptr);
    LineTo(canvas.dc, 10, 1);
    EXPECT_EQ(canvas.Rows(),
              "###rrr###r\n"
              ".###...###\n");
}

TEST(Drawing, BrushesFillWithHatchesAndPatterns) {
    Canvas canvas(9, 3);
    const RECT all = {0, 0, 9, 3};
    SetBkMode(canvas.dc, TRANSPARENT);
    // The hatch is black where x + y is a multiple of 8: (0,0), (8,0), (7,1) and (6,2).
    FillRect(canvas.dc, &all, CreateHatchBrush(HS_BDIAGONAL, black));
    EXPECT_EQ(canvas.Rows(),
              "#.......#\n"
              ".......#.\n"
              "......#..\n");
    Canvas tile(2, 2);
    SetPixel(tile.dc, 1, 0, red);
    // The tile repeats from the corner, so red falls on odd x and even y. Its white pixels cover
    // the old hatch, although the mode is still transparent.
    FillRect(canvas.dc, &all, CreatePatternBrush(tile.bitmap));
    EXPECT_EQ(canvas.Rows(),
              ".r.r.r.r.\n"
              ".........\n"
              ".r.r.r.r.\n");
    FrameRect(canvas.dc, &all, static_cast<HBRUSH>(GetStockObject(BLACK_BRUSH)));
    // Right and bottom of the rectangle are exclusive, so (8,2) is the last corner of the frame,
    // which is one pixel thick.
    EXPECT_EQ(GetPixel(canvas.dc, 8, 2), black);
    EXPECT_EQ(GetPixel(canvas.dc, 4, 1), white);
}

TEST(Drawing, TransfersCopyClipAndInvert) {
    Canvas from(3, 2), to(4, 3);
    SetPixel(from.dc, 0, 0, red);
    SetPixel(from.dc, 2, 1, black);
    // Column 2 of the source would land on column 4, outside the picture. The black pixel is thus
    // cut off and only the red one arrives at (2,1).
    EXPECT_TRUE(BitBlt(to.dc, 2, 1, 3, 2, from.dc, 0, 0, SRCCOPY));
    EXPECT_EQ(to.Rows(), "....\n..r.\n....\n");
    // Target column -1 is clipped and the source moves along with it: column 0 takes the red pixel
    // from column 2, and column 1 the white one from column 3.
    EXPECT_TRUE(BitBlt(to.dc, -1, 1, 3, 2, to.dc, 1, 1, SRCCOPY)) << "inside one picture";
    EXPECT_EQ(to.Rows(), "....\nr.r.\n....\n");
    // Each pixel is combined with itself, and x ^ x is 0, which is black.
    BitBlt(to.dc, 0, 0, 4, 3, to.dc, 0, 0, SRCINVERT);
    EXPECT_EQ(to.Rows(), "####\n####\n####\n");

    // A row of two pixels has 6 bytes and is padded to 8, hence the two zeros at the end of each.
    // The first row begins with 0, 0, 255, which is red.
    const unsigned char rows[] = {0, 0, 255, 255, 255, 255, 0, 0, 0, 0, 0, 255, 255, 255, 0, 0};
    const BITMAPINFO info = {{sizeof(BITMAPINFOHEADER), 2, 2, 1, 24, 0, 0, 0, 0, 0, 0}};
    Canvas image(2, 2);
    EXPECT_EQ(SetDIBits(image.dc, image.bitmap, 0, 2, rows, &info, 0), 2);
    EXPECT_EQ(image.Rows(), "#.\nr.\n") << "bottom row first, blue before red";
}

// The measured size must be the area that the text covers with its background: the last pixel
// inside is painted, the first ones to the right and below are not. The canvas has to be larger
// than the text for these probes to hit the picture.
TEST(Drawing, TextIsAsWideAsItsMeasure) {
    Canvas canvas(60, 14);
    const std::string text = "\xC3\xA9M\xE2\x82\xAC";  // three characters in six bytes
    SIZE size;
    ASSERT_TRUE(GetTextExtentPoint32(canvas.dc, text.c_str(), static_cast<int>(text.size()), &size));
    SetBkColor(canvas.dc, red);
    TextOut(canvas.dc, 0, 0, text.c_str(), static_cast<int>(text.size()));
    EXPECT_NE(GetPixel(canvas.dc, size.cx - 1, size.cy - 1), white);
    EXPECT_EQ(GetPixel(canvas.dc, size.cx, 0), white);
    EXPECT_EQ(GetPixel(canvas.dc, 0, size.cy), white);
    // Widths simply add up, so a character of several bytes must be measured as one and not byte
    // by byte.
    SIZE one, sum = {};
    for (const char* character : {"\xC3\xA9", "M", "\xE2\x82\xAC"}) {
        GetTextExtentPoint32(canvas.dc, character, -1, &one);
        sum.cx += one.cx;
    }
    EXPECT_EQ(size.cx, sum.cx);
    GetTextExtentPoint32(canvas.dc, "c", 1, &one);
    // With a single tab stop at 50 the "c" begins there, however wide "ab" is, as long as it ends
    // before the stop.
    const int stop = 50;
    EXPECT_EQ(LOWORD(GetTabbedTextExtent(canvas.dc, "ab\tc", 4, 1, &stop)), 50 + one.cx);
}

TEST(Drawing, ObjectsSurviveWhileSelectedAndStockObjectsAlways) {
    Canvas canvas(2, 1);
    HPEN pen = CreatePen(PS_SOLID, 1, red);
    HGDIOBJ before = SelectObject(canvas.dc, pen);
    // The deleted pen stays usable in this context while it is selected, which the red pixel below
    // proves. The black pen it replaced is a stock object, whose deletion is refused.
    EXPECT_TRUE(DeleteObject(pen));
    EXPECT_FALSE(DeleteObject(before));
    MoveToEx(canvas.dc, 0, 0, nullptr);
    LineTo(canvas.dc, 1, 0);
    EXPECT_EQ(canvas.Rows(), "r.\n");
    // A deleted pen cannot be selected again, yet it is still handed back as the former one when
    // another takes its place.
    EXPECT_FALSE(SelectObject(canvas.dc, pen));
    EXPECT_EQ(SelectObject(canvas.dc, before), pen);
    PALETTEENTRY entries[20];
    EXPECT_EQ(GetPaletteEntries(static_cast<HPALETTE>(GetStockObject(DEFAULT_PALETTE)), 0, 20, entries), 20);
    EXPECT_EQ(entries[13].peRed, 255);
    EXPECT_EQ(entries[16].peBlue, 255);
}

TEST(ImageList, CutsStripsAndDrawsThroughTheMask) {
    HMODULE library =
        LibraryOf("shape left \"fill 0,0 8,0 8,16 0,16\"\nstrip 1 2 8x8 4\n  image 2 \"<left\"\n");
    HIMAGELIST list = ImageList_Create(8, 8, ILC_COLOR24 | ILC_MASK, 1, 1);
    HBITMAP images = LoadBitmap(library, 1), mask = LoadBitmap(library, 2);
    // Add returns the index of the first new image. The strip holds four, so the second call
    // returns 4 and the count becomes 8.
    EXPECT_EQ(ImageList_Add(list, images, mask), 0);
    EXPECT_EQ(ImageList_Add(list, images, nullptr), 4);
    // The list keeps pictures of its own, so drawing still works after both bitmaps are gone.
    DeleteObject(images);
    DeleteObject(mask);
    EXPECT_EQ(ImageList_GetImageCount(list), 8);
    Canvas canvas(8, 8);
    EXPECT_TRUE(ImageList_Draw(list, 2, canvas.dc, 0, 0, ILD_NORMAL));
    EXPECT_EQ(canvas.Rows().substr(0, 9), "....####\n");
    EXPECT_TRUE(ImageList_Draw(list, 3, canvas.dc, 0, 0, ILD_NORMAL)) << "the greyed one";
    // The previous image left this pixel black, so another colour shows that image 3 was painted
    // over it.
    EXPECT_NE(GetPixel(canvas.dc, 7, 0), 0u);
    // Indices run from 0 to 7 here.
    EXPECT_FALSE(ImageList_Draw(list, 8, canvas.dc, 0, 0, ILD_NORMAL));
    ImageList_RemoveAll(list);
    // After emptying the list, counting starts at 0 again.
    EXPECT_EQ(ImageList_Add(list, canvas.bitmap, nullptr), 0);
}

TEST(User, SavesAWindowWithItsShownChildren) {
    HWND window = CreateWindow("Static", "", WS_VISIBLE, 0, 0, 30, 20, nullptr, 0, nullptr);
    // This child covers the whole window but lacks WS_VISIBLE.
    CreateWindow("Static", "", WS_CHILD, 0, 0, 30, 20, window, 1, nullptr);
    // Reaches from x 10 to 60 and so beyond the window, yet the saved picture must stay 30 wide.
    HWND child = CreateWindow("Static", "", WS_CHILD | WS_VISIBLE, 10, 5, 50, 5, window, 2, nullptr);
    // Pending painting is done now, so that it does not cover the pixel set below.
    UpdateWindow(window);
    HDC dc = GetDC(child);
    SetPixel(dc, 0, 0, RGB(1, 2, 3));
    ReleaseDC(child, dc);
    const std::string path = TemporaryFolder() + "/window.png";
    ASSERT_TRUE(User::SavePicture(window, path));

    png_image image = {};
    // libpng wants the version before it reads the header, and the output format between the
    // header and the pixels.
    image.version = PNG_IMAGE_VERSION;
    ASSERT_TRUE(png_image_begin_read_from_file(&image, path.c_str()));
    ASSERT_EQ(image.width, 30u);
    ASSERT_EQ(image.height, 20u);
    image.format = PNG_FORMAT_RGB;
    std::vector<unsigned char> pixels(PNG_IMAGE_SIZE(image));
    ASSERT_TRUE(png_image_finish_read(&image, nullptr, pixels.data(), 0, nullptr));
    // Pixel (0,0) of the child is (10,5) in the window: five rows of 30 pixels plus 10, with three
    // bytes each, gives byte 480.
    const unsigned char* pixel = &pixels[(5 * 30 + 10) * 3];
    EXPECT_EQ(std::vector<int>(pixel, pixel + 3), (std::vector<int>{1, 2, 3}));
}
