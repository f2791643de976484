// True-colour bitmaps in memory and in TGA files. Who makes a bitmap owns and deletes it; the manager only
// knows which exist.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

class Bitmap;

class BitmapInfo {
  public:
    enum { TRUE_COLOUR = 6, SINGLE_FRAME = -2000000 };

    const char* Name() const { return name.c_str(); }
    void SetName(const char* fileName) { name = fileName ? fileName : ""; }  // ends in ".tga"
    int Width() const { return width; }
    int Height() const { return height; }
    void SetWidth(int pixels) { width = static_cast<uint16_t>(pixels); }
    void SetHeight(int pixels) { height = static_cast<uint16_t>(pixels); }
    int Type() const { return type; }
    void SetType(int kind) { type = kind; }

  private:
    std::string name;
    uint16_t width = 0;
    uint16_t height = 0;
    int type = TRUE_COLOUR;
};

class BitmapManager {
  public:
    Bitmap* Create(const BitmapInfo& info);  // black; null without a size or for another type
    bool Holds(const Bitmap* bitmap);        // whether that bitmap still exists
};

extern BitmapManager TheManager;

class Bitmap {
  public:
    int Width() const { return width; }
    int Height() const { return height; }
    bool HasStorage() const { return !pixels.empty(); }
    uint32_t Pixel(int x, int y) const;  // 0x00RRGGBB, the top row first; black outside
    void SetPixel(int x, int y, uint32_t colour);

    bool Load(const BitmapInfo& info);  // reads the file and takes its size
    bool OpenOutput(const BitmapInfo& info);
    bool Write(const BitmapInfo& info, int frame = BitmapInfo::SINGLE_FRAME);
    bool Close(const BitmapInfo& info);  // the file is whole afterwards; without a write there is none
    bool CopyFrom(const Bitmap* other);  // scaled to this bitmap's size

    // Header, colour table and pixels in one block, which the caller frees with free(). 24 bits a pixel.
    void* ToDib(int bits = 24) const;
    void DeleteThis();

  private:
    friend class BitmapManager;
    Bitmap(int width, int height);
    ~Bitmap();

    int width = 0;
    int height = 0;
    std::vector<uint32_t> pixels;
    std::string output;  // the open output file
};
