/*
 * Checks that a bitmap survives the way through a TGA file, that packed files are read and broken
 * ones refused, and that the pixels can be had as one DIB block. The bitmaps come from the shared
 * TheManager and go back through DeleteThis, which the owning pointer calls when a test ends. The
 * file tests write into the temporary folder, read with Load and remove the file last.
 */
#include "platform/host/views/bitmap.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <memory>

#include "platform/windows/drawing.h"

namespace {

BitmapInfo Info(const char* name, int width, int height) {
    BitmapInfo info;
    info.SetName(name);
    info.SetWidth(width);
    info.SetHeight(height);
    return info;
}

struct Deleter {
    void operator()(Bitmap* bitmap) const { bitmap->DeleteThis(); }
};
using Owned = std::unique_ptr<Bitmap, Deleter>;

void WriteFile(const std::string& path, const std::vector<uint8_t>& bytes) {
    // The temporary stream is flushed and closed at the end of this statement, so a Load that
    // follows finds the whole file.
    std::ofstream(path, std::ios::binary)
        .write(reinterpret_cast<const char*>(bytes.data()), static_cast<std::streamsize>(bytes.size()));
}

}  // namespace

TEST(Bitmaps, ComeBackFromTheirFile) {
    const std::string path = testing::TempDir() + "bitmap_test.tga";
    const BitmapInfo info = Info(path.c_str(), 3, 2);
    Owned bitmap(TheManager.Create(info));
    // Every pixel gets a value of its own without a carry between the bytes: x = 2, y = 1 gives
    // 0x306090 + 1 = 0x306091, so a pixel that lands elsewhere shows.
    for (int y = 0; y < 2; ++y)
        for (int x = 0; x < 3; ++x) bitmap->SetPixel(x, y, static_cast<uint32_t>(0x102030 * (x + 1) + y));
    ASSERT_TRUE(bitmap->OpenOutput(info));
    EXPECT_TRUE(bitmap->Write(info));
    EXPECT_TRUE(bitmap->Close(info));

    Owned loaded(TheManager.Create(Info("", 1, 1)));
    ASSERT_TRUE(loaded->Load(info));
    ASSERT_EQ(loaded->Width(), 3);
    for (int y = 0; y < 2; ++y)
        for (int x = 0; x < 3; ++x) EXPECT_EQ(loaded->Pixel(x, y), bitmap->Pixel(x, y));
    EXPECT_FALSE(bitmap->OpenOutput(Info("picture.png", 3, 2)));
    std::remove(path.c_str());
}

TEST(Bitmaps, ReadPackedFilesFromTheTopAndRefuseBrokenOnes) {
    const std::string path = testing::TempDir() + "packed_test.tga";
    const BitmapInfo info = Info(path.c_str(), 1, 1);
    // Packed, 3 x 2 pixels, top row first: a run of four, then two single pixels.
    const std::vector<uint8_t> whole = {0, 0,  10,   0,    0, 0, 0, 0,    0, 0, 0, 0, 3, 0, 2,
                                        0, 24, 0x20, 0x83, 1, 2, 3, 0x01, 4, 5, 6, 7, 8, 9};
    Owned bitmap(TheManager.Create(info));
    WriteFile(path, whole);
    ASSERT_TRUE(bitmap->Load(info));
    EXPECT_EQ(bitmap->Pixel(2, 0), 0x030201u);
    // 0x83 is a run of (0x83 & 0x7F) + 1 = 4 pixels, one more than a row holds, so its last pixel
    // begins the second row.
    EXPECT_EQ(bitmap->Pixel(0, 1), 0x030201u);
    EXPECT_EQ(bitmap->Pixel(2, 1), 0x090807u);

    for (size_t length = 0; length < whole.size(); ++length) {
        WriteFile(path, {whole.begin(), whole.begin() + static_cast<std::ptrdiff_t>(length)});
        EXPECT_FALSE(bitmap->Load(info)) << length;
    }
    // Offsets in the header with a bad value for each: another image type, 8 bits a pixel, a width
    // of 3 + 255 * 256 = 65283 that the data cannot fill, and a width of 0.
    for (auto [place, value] : {std::pair{2, 1}, {16, 8}, {13, 255}, {12, 0}}) {
        std::vector<uint8_t> broken = whole;
        broken[static_cast<size_t>(place)] = static_cast<uint8_t>(value);
        WriteFile(path, broken);
        EXPECT_FALSE(bitmap->Load(info)) << place;
    }
    EXPECT_EQ(bitmap->Width(), 3);  // a refused file leaves the picture
    std::remove(path.c_str());
}

TEST(Bitmaps, GiveTheirPixelsAsOneBlock) {
    Owned bitmap(TheManager.Create(Info("", 3, 2)));
    bitmap->SetPixel(0, 1, 0x112233);
    // The block belongs to the caller, who releases it with free.
    void* block = bitmap->ToDib();
    BITMAPINFOHEADER header;
    std::memcpy(&header, block, sizeof header);
    EXPECT_EQ(header.biWidth, 3);
    EXPECT_EQ(header.biBitCount, 24);
    EXPECT_EQ(header.biSizeImage, 24u);  // rows of 9 bytes filled up to 12
    const auto* pixels = static_cast<uint8_t*>(block) + sizeof header;
    EXPECT_EQ(pixels[0], 0x33);  // bottom row first: blue, green, red
    EXPECT_EQ(pixels[2], 0x11);
    std::free(block);
    EXPECT_EQ(TheManager.Create(Info("", 0, 5)), nullptr);
}
