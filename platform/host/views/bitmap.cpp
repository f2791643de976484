/*
 * Keeps pictures as rows of 0x00RRGGBB pixels, top row first, and turns them into TGA files and
 * DIB blocks and back from TGA. Each bitmap enters itself in a common set when it is made and
 * leaves it when destroyed, which is how Holds can judge a pointer without following it. Output
 * goes in the order OpenOutput, Write, Close: the first only remembers the name, and Write makes
 * the whole file at once.
 */
#include "platform/host/views/bitmap.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <iterator>
#include <set>

#include "platform/windows/drawing.h"
#include "platform/windows/new_file.h"

BitmapManager TheManager;

namespace {

// The set is never destroyed, so a bitmap deleted while the program ends can still take itself
// out.
std::set<const Bitmap*>& Existing() {
    static auto* bitmaps = new std::set<const Bitmap*>;
    return *bitmaps;
}

constexpr size_t TGA_HEADER = 18;
constexpr uint8_t TGA_TRUE_COLOUR = 2, TGA_TRUE_COLOUR_PACKED = 10;
constexpr uint8_t TGA_TOP_FIRST = 0x20;

// Reads the pixels of a TGA file of 24 or 32 bits; false when it is broken or of another kind.
bool ReadTga(const std::vector<uint8_t>& file, int& width, int& height, std::vector<uint32_t>& pixels) {
    if (file.size() < TGA_HEADER) return false;
    const uint8_t kind = file[2];
    if (file[1] != 0 || (kind != TGA_TRUE_COLOUR && kind != TGA_TRUE_COLOUR_PACKED)) return false;
    const size_t pixelSize = file[16] / 8u;
    if (file[16] != 24 && file[16] != 32) return false;
    // The size is written before the remaining checks, so it means nothing when false is returned.
    // Load therefore passes variables of its own.
    width = file[12] | file[13] << 8;
    height = file[14] | file[15] << 8;
    const size_t count = static_cast<size_t>(width) * static_cast<size_t>(height);
    // The first byte is the length of an identification field between the header and the pixels.
    size_t at = TGA_HEADER + file[0];
    // A packet of at most 128 pixels takes at least one byte and one pixel.
    if (count == 0 || at > file.size() || count > (file.size() - at) * 128) return false;

    std::vector<uint32_t> read;
    // Reserved only after the check above: with 100 bytes left, a header that claims more than
    // 12800 pixels is refused before it can ask for memory.
    read.reserve(count);
    auto pixel = [&](size_t from) {
        // The file stores blue, green, red; the fourth byte of a 32-bit pixel is dropped.
        return static_cast<uint32_t>(file[from] | file[from + 1] << 8 | file[from + 2] << 16);
    };
    while (read.size() < count) {
        // A file that is not packed is read as one run of all its pixels.
        size_t run = count;
        bool repeated = false;
        if (kind == TGA_TRUE_COLOUR_PACKED) {
            if (at >= file.size()) return false;
            // The low seven bits hold the length less one and the top bit marks a repeated pixel:
            // 0x83 is four pixels from one stored colour. A packet that runs past the picture is
            // cut.
            run = std::min<size_t>((file[at] & 0x7Fu) + 1, count - read.size());
            repeated = (file[at++] & 0x80) != 0;
        }
        const size_t stored = repeated ? 1 : run;
        // at is never beyond the end here, so the subtraction cannot wrap around. Dividing by the
        // pixel size counts only whole pixels.
        if ((file.size() - at) / pixelSize < stored) return false;
        for (size_t i = 0; i < run; ++i) read.push_back(pixel(at + (repeated ? 0 : i * pixelSize)));
        at += stored * pixelSize;
    }
    pixels.resize(count);
    const auto columns = static_cast<size_t>(width), rows = static_cast<size_t>(height);
    for (size_t y = 0; y < rows; ++y) {
        // Without the flag the file has its bottom row first: with 3 rows, row 0 is taken from row
        // 2 of the file.
        const size_t from = file[17] & TGA_TOP_FIRST ? y : rows - 1 - y;
        std::copy_n(read.begin() + static_cast<std::ptrdiff_t>(from * columns), columns,
                    pixels.begin() + static_cast<std::ptrdiff_t>(y * columns));
    }
    return true;
}

}  // namespace

Bitmap* BitmapManager::Create(const BitmapInfo& info) {
    if (info.Width() == 0 || info.Height() == 0 || info.Type() != BitmapInfo::TRUE_COLOUR) return nullptr;
    return new Bitmap(info.Width(), info.Height());
}

// Compares addresses only, so a pointer to a deleted bitmap may be passed.
bool BitmapManager::Holds(const Bitmap* bitmap) {
    return Existing().contains(bitmap);
}

Bitmap::Bitmap(int width, int height)
    : width(width), height(height), pixels(static_cast<size_t>(width) * static_cast<size_t>(height)) {
    Existing().insert(this);
}

Bitmap::~Bitmap() {
    Existing().erase(this);
}
void Bitmap::DeleteThis() {
    delete this;
}

uint32_t Bitmap::Pixel(int x, int y) const {
    if (x < 0 || y < 0 || x >= width || y >= height) return 0;
    return pixels[static_cast<size_t>(y) * static_cast<size_t>(width) + static_cast<size_t>(x)];
}

void Bitmap::SetPixel(int x, int y, uint32_t colour) {
    if (x < 0 || y < 0 || x >= width || y >= height) return;
    // The top byte is cut off, which keeps pixels in the form 0x00RRGGBB.
    pixels[static_cast<size_t>(y) * static_cast<size_t>(width) + static_cast<size_t>(x)] = colour & 0xFFFFFF;
}

bool Bitmap::Load(const BitmapInfo& info) {
    std::ifstream in(info.Name(), std::ios::binary);
    if (!in) return false;
    const std::vector<uint8_t> file((std::istreambuf_iterator<char>(in)), std::istreambuf_iterator<char>());
    int newWidth = 0, newHeight = 0;
    std::vector<uint32_t> read;
    // The members change only after the whole file was read, so a failed load leaves the old
    // picture as it was.
    if (!ReadTga(file, newWidth, newHeight, read)) return false;
    width = newWidth;
    height = newHeight;
    pixels = std::move(read);
    return true;
}

bool Bitmap::OpenOutput(const BitmapInfo& info) {
    std::string name = info.Name();
    // Shorter names would make the start of the ending wrap below zero.
    if (name.size() < 4) return false;
    std::string ending = name.substr(name.size() - 4);
    for (char& letter : ending) letter = static_cast<char>(std::tolower(static_cast<unsigned char>(letter)));
    if (ending != ".tga") return false;
    output = name;
    return true;
}

bool Bitmap::Write(const BitmapInfo&, int) {
    if (output.empty()) return false;
    // The header starts as zeros: no identification field and no flag for top row first. The rows
    // below must therefore be written from the bottom up.
    std::vector<uint8_t> file(TGA_HEADER);
    file[2] = TGA_TRUE_COLOUR;
    file[12] = static_cast<uint8_t>(width);
    file[13] = static_cast<uint8_t>(width >> 8);
    file[14] = static_cast<uint8_t>(height);
    file[15] = static_cast<uint8_t>(height >> 8);
    file[16] = 24;
    for (int y = height - 1; y >= 0; --y)
        for (int x = 0; x < width; ++x)
            for (int shift : {0, 8, 16}) file.push_back(static_cast<uint8_t>(Pixel(x, y) >> shift));
    return WriteWholeFile(output.c_str(), file.data(), file.size());
}

bool Bitmap::Close(const BitmapInfo&) {
    output.clear();
    return true;
}

bool Bitmap::CopyFrom(const Bitmap* other) {
    // Holds must come first, since HasStorage already reads from the other bitmap.
    if (!TheManager.Holds(other) || !other->HasStorage()) return false;
    if (other == this) return true;
    // Takes one source pixel for each target pixel, without a mean: from 4 columns to 2, column 1
    // reads column 2.
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            SetPixel(x, y, other->Pixel(x * other->width / width, y * other->height / height));
    return true;
}

void* Bitmap::ToDib(int bits) const {
    if (bits != 24) return nullptr;
    // Rows of a DIB are padded to a multiple of four bytes: 5 pixels take 15 bytes, stored as 16.
    // calloc leaves the padding zero.
    const size_t row = (static_cast<size_t>(width) * 3 + 3) & ~size_t{3};
    BITMAPINFOHEADER header{};
    header.biSize = sizeof header;
    header.biWidth = width;
    header.biHeight = height;
    header.biPlanes = 1;
    header.biBitCount = 24;
    header.biSizeImage = static_cast<uint32_t>(row * static_cast<size_t>(height));
    auto* block = static_cast<uint8_t*>(std::calloc(1, sizeof header + header.biSizeImage));
    if (!block) return nullptr;
    std::memcpy(block, &header, sizeof header);
    for (int y = 0; y < height; ++y) {
        // A positive height in the header means bottom row first, so row 0 goes to the end of the
        // block.
        uint8_t* to = block + sizeof header + row * static_cast<size_t>(height - 1 - y);
        for (int x = 0; x < width; ++x)
            for (int shift : {0, 8, 16}) *to++ = static_cast<uint8_t>(Pixel(x, y) >> shift);
    }
    return block;
}
