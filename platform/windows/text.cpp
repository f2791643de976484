// Text in the one font, drawn by FreeType.
#include <ft2build.h>
#include FT_FREETYPE_H

#include <cstdio>
#include <cstring>
#include <map>
#include <string_view>

#include "platform/windows/drawing_record.h"

namespace {

constexpr int textSize = 12, baseline = 9;  // pixels, from the top of a line
constexpr int boldWeight = 700;
constexpr int defaultTabStop = 48;

struct Glyph {
    int left = 0, top = 0, advance = 0;  // from the place on the baseline; top is up
    int width = 0, height = 0;
    // One byte for each pixel, row after row without padding, from 0 for untouched to 255 for
    // covered.
    std::vector<unsigned char> coverage;
};

class Font {
  public:
    // The FreeType library is started once, for the first font. If the file does not open, face
    // stays null and Find answers empty glyphs, so text takes no width and the program goes on.
    explicit Font(const char* file) {
        static FT_Library library = [] {
            FT_Library made = nullptr;
            FT_Init_FreeType(&made);
            return made;
        }();
        if (FT_New_Face(library, file, 0, &face) == 0)
            FT_Set_Pixel_Sizes(face, 0, textSize);
        else
            std::fprintf(stderr, "no such font: %s\n", file);
    }

    const Glyph& Find(char32_t character) {
        const auto [found, isNew] = glyphs.try_emplace(character);
        Glyph& glyph = found->second;
        // An entry is made before loading, so a character that fails is remembered as an empty
        // glyph and not tried again. References stay valid, as a map does not move its elements.
        if (!isNew || !face || FT_Load_Char(face, character, FT_LOAD_RENDER | FT_LOAD_TARGET_LIGHT) != 0)
            return glyph;
        const FT_GlyphSlot drawn = face->glyph;
        // FreeType gives the advance in 64ths of a pixel; adding 32 rounds it. 430 becomes 462 >>
        // 6 = 7, and 410 becomes 6.
        glyph = {drawn->bitmap_left,       drawn->bitmap_top,       int(drawn->advance.x + 32) >> 6,
                 int(drawn->bitmap.width), int(drawn->bitmap.rows), {}};
        for (int row = 0; row < glyph.height; ++row) {
            // The pitch is the distance between rows in FreeType's buffer and may be more than the
            // width, so rows are copied one by one.
            const unsigned char* first = drawn->bitmap.buffer + row * drawn->bitmap.pitch;
            glyph.coverage.insert(glyph.coverage.end(), first, first + glyph.width);
        }
        return glyph;
    }

  private:
    FT_Face face = nullptr;
    std::map<char32_t, Glyph> glyphs;
};

Font& FontOf(const DeviceContext& context) {
    // Both fonts load at the first call and are never destroyed, so they still serve drawing while
    // the process ends.
    static Font& plain = *new Font(FONTS "/LiberationSans-Regular.ttf");
    static Font& bold = *new Font(FONTS "/LiberationSans-Bold.ttf");
    return context.Selected(DrawingObject::Font).description.lfWeight >= boldWeight ? bold : plain;
}

std::string_view Text(const char* text, int length) {
    if (!text) return {};
    // A negative length means that the text ends at its zero.
    return length < 0 ? std::string_view(text) : std::string_view(text, length);
}

// Takes the first character off a text in UTF-8.
char32_t TakeCharacter(std::string_view& text) {
    // The text must not be empty here; the callers' loops test that.
    const unsigned char lead = static_cast<unsigned char>(text.front());
    text.remove_prefix(1);
    // Keeps the payload bits of the lead byte, to which each following byte adds six. E2 82 AC
    // gives 2, then 0x82, then 0x20AC.
    char32_t character = lead < 0xC0   ? lead
                         : lead < 0xE0 ? lead & 0x1F
                         : lead < 0xF0 ? lead & 0x0F
                                       : lead & 7;
    // Takes however many continuation bytes follow, so the next call starts on a new character
    // even after a damaged one.
    while (!text.empty() && (text.front() & 0xC0) == 0x80) {
        character = character << 6 | (text.front() & 0x3F);
        text.remove_prefix(1);
    }
    return character;
}

void Draw(Picture& picture, const Glyph& glyph, int x, int y, COLORREF colour) {
    // y is the top of the line, and glyph.top counts upwards from the baseline: a glyph with top 9
    // starts at y itself.
    const int left = x + glyph.left, top = y + baseline - glyph.top;
    const RECT area = Within(picture, {left, top, left + glyph.width, top + glyph.height});
    for (int row = area.top; row < area.bottom; ++row)
        for (int column = area.left; column < area.right; ++column) {
            // Counts from the unclipped corner, so a glyph cut off at the left or top still shows
            // its right part.
            const int coverage = glyph.coverage[std::size_t(row - top) * glyph.width + (column - left)];
            COLORREF& pixel = picture.pixels[std::size_t(row) * picture.width + column];
            pixel = Blend(pixel, colour, coverage);
        }
}

}  // namespace

int TextOut(HDC dc, int x, int y, const char* text, int length) {
    auto context = FindContext(dc);
    Picture* picture = context ? context->Target() : nullptr;
    if (!picture) return 0;
    Font& font = FontOf(*context);
    SIZE size;
    GetTextExtentPoint32(dc, text, length, &size);
    // The background goes down first, over the whole extent, because the glyphs blend with what
    // lies beneath.
    if (context->backMode == OPAQUE)
        FillPixels(*picture, Within(*picture, {x, y, x + size.cx, y + size.cy}), context->backColour);
    // Stops at the right border, as later characters would start beyond it.
    for (std::string_view left = Text(text, length); !left.empty() && x < picture->width;) {
        const Glyph& glyph = font.Find(TakeCharacter(left));
        Draw(*picture, glyph, x, y, context->textColour);
        x += glyph.advance;
    }
    return 1;
}

int GetTextExtentPoint32(HDC dc, const char* text, int length, SIZE* size) {
    if (!size) return 0;
    *size = {};
    const auto context = FindContext(dc);
    if (!context) return 0;
    // Set for an empty text too, so its height is that of a line.
    size->cy = textHeight;
    for (std::string_view left = Text(text, length); !left.empty();)
        size->cx += FontOf(*context).Find(TakeCharacter(left)).advance;
    return 1;
}

unsigned GetTabbedTextExtent(HDC dc, const char* text, int length, int stopCount, const int* stops) {
    const auto context = FindContext(dc);
    if (!context) return 0;
    int width = 0;
    for (std::string_view left = Text(text, length); !left.empty();) {
        const char32_t character = TakeCharacter(left);
        if (character != '\t') {
            width += FontOf(*context).Find(character).advance;
            continue;
        }
        // One stop counts for all; after the last of several the default distance follows.
        const int distance = stops && stopCount == 1 && stops[0] > 0 ? stops[0] : defaultTabStop;
        // The next multiple beyond the width, even when the text ends exactly on a stop: with
        // distance 48, widths 48 and 50 both go to 96.
        int next = (width / distance + 1) * distance;
        for (int i = 0; stops && stopCount > 1 && i < stopCount; ++i) {
            // The first stop beyond the width wins, so stops must rise. With 20 and 60, width 30
            // goes to 60, while 70 is past both and goes to 96.
            if (stops[i] <= width) continue;
            next = stops[i];
            break;
        }
        width = next;
    }
    // The width is in the low 16 bits and the height above them.
    return static_cast<unsigned>(width & 0xFFFF) | static_cast<unsigned>(textHeight) << 16;
}
