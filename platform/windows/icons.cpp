/*
 * Draws icons from text into a colour picture and a mask. ReadShape turns the words of one shape
 * into commands, ReadIcon strings together those of the named shapes, and DrawIcon tests sample
 * points in each pixel against them from the topmost down. Drawing passes over unknown names and
 * unreadable words in silence; CheckShape and CheckIcon use the same rules to report them.
 */
#include "platform/windows/icons.h"

#include <algorithm>
#include <cmath>
#include <sstream>
#include <vector>

namespace {

constexpr float side = 16;  // of the square that shapes are drawn in
constexpr int samples = 4;  // along each side of a pixel
constexpr float lineWidth = 1.3f, boldWidth = 2.2f;
// RGB leaves the top byte 0, so no colour read from text can equal this.
constexpr COLORREF nothing = 0xFF000000;  // no colour

struct Spot {
    float x = 0, y = 0;
};

// A disc or ring keeps its middle in the first point, which Covers reads without a test.
struct Command {
    enum Kind { Fill, Line, Disc, Ring } kind = Fill;
    std::vector<Spot> points;
    float size = 0;  // half the width of a line, or a radius
    COLORREF colour = 0;
};

float DistanceToLine(Spot p, Spot a, Spot b) {
    const float dx = b.x - a.x, dy = b.y - a.y, length = dx * dx + dy * dy;
    const float t = length > 0 ? std::clamp(((p.x - a.x) * dx + (p.y - a.y) * dy) / length, 0.0f, 1.0f) : 0;
    return std::hypot(p.x - a.x - t * dx, p.y - a.y - t * dy);
}

bool Covers(const Command& command, Spot p) {
    const std::vector<Spot>& points = command.points;
    switch (command.kind) {
        case Command::Disc: return std::hypot(p.x - points[0].x, p.y - points[0].y) <= command.size;
        case Command::Ring:
            // The edge lies half inside and half outside the radius: radius 5 covers 4.35 to 5.65.
            return std::abs(std::hypot(p.x - points[0].x, p.y - points[0].y) - command.size) <= lineWidth / 2;
        case Command::Line:
            for (std::size_t i = 0; i + 1 < points.size(); ++i)
                if (DistanceToLine(p, points[i], points[i + 1]) <= command.size) return true;
            return false;
        case Command::Fill: break;
    }
    // Counts the edges to the right of the point; an odd number means inside. The last point joins
    // the first, so outlines close themselves. Level edges fail the first test, which keeps the
    // division from meeting zero. For 1,14 8,2 15,14 and the point 8,10 the edges lie at x 3.33
    // and 12.67: one to the right, so inside.
    bool isInside = false;
    for (std::size_t i = 0, before = points.size() - 1; i < points.size(); before = i++) {
        const Spot a = points[i], b = points[before];
        if ((a.y > p.y) != (b.y > p.y) && p.x < (b.x - a.x) * (p.y - a.y) / (b.y - a.y) + a.x)
            isInside = !isInside;
    }
    return isInside;
}

// Answers the first word that isn't understood.
std::string ReadShape(const std::string& text, std::vector<Command>& commands) {
    std::istringstream words(text);
    COLORREF colour = 0;
    bool isOpen = false;  // points may follow
    for (std::string word; words >> word;) {
        if (word[0] == '#') {
            unsigned value = 0;
            if (word != "#-" && (word.size() != 4 || std::sscanf(word.c_str(), "#%x", &value) != 1))
                return word;
            // Times 17 doubles a hex digit, so f reaches 255: #c30 becomes 204, 51, 0.
            colour = word == "#-"
                         ? nothing
                         : RGB(int(value >> 8 & 15) * 17, int(value >> 4 & 15) * 17, int(value & 15) * 17);
            // A command takes its colour when it begins, so a colour ends the one before and
            // points may not follow directly.
            isOpen = false;
        } else if (Spot point; std::sscanf(word.c_str(), "%f,%f", &point.x, &point.y) == 2) {
            // Also keeps back() from being called before there is any command.
            if (!isOpen) return word;
            Command& command = commands.back();
            command.points.push_back(point);
            if (command.kind != Command::Disc && command.kind != Command::Ring) continue;
            // The third number is the radius, replacing the line width set at the start. A disc or
            // ring takes just this one point.
            if (std::sscanf(word.c_str(), "%*f,%*f,%f", &command.size) != 1) return word;
            isOpen = false;
        } else {
            Command command;
            command.colour = colour;
            command.size = (word == "bold" ? boldWidth : lineWidth) / 2;
            if (word == "line" || word == "bold")
                command.kind = Command::Line;
            else if (word == "disc" || word == "ring")
                command.kind = word == "disc" ? Command::Disc : Command::Ring;
            else if (word != "fill")
                return word;
            commands.push_back(command);
            isOpen = true;
        }
    }
    const auto isEmpty = [](const Command& command) { return command.points.empty(); };
    // A line with a single point passes this test but covers nothing.
    return std::any_of(commands.begin(), commands.end(), isEmpty) ? "a command without points" : "";
}

std::vector<Command> ReadIcon(const std::string& names, const Shapes& shapes) {
    std::vector<Command> all;
    std::istringstream words(names);
    for (std::string name; words >> name;) {
        const bool isMirrored = name[0] == '<';
        // The flag counts as 1 or 0 here and so skips the "<".
        const auto shape = shapes.find(name.substr(isMirrored));
        if (shape == shapes.end()) continue;
        std::vector<Command> commands;
        // Each shape is read into its own list, so it starts in black again and mirroring touches
        // only its own points.
        ReadShape(shape->second, commands);
        for (Command& command : commands) {
            for (Spot& point : command.points)
                if (isMirrored) point.x = side - point.x;
            all.push_back(std::move(command));
        }
    }
    return all;
}

// Squeezes brightness into 120 to 183. For 204, 51, 0 light is 91 and the grey 120 + 22 = 142.
COLORREF Greyed(COLORREF colour) {
    const int light = (GetRValue(colour) * 3 + GetGValue(colour) * 6 + GetBValue(colour)) / 10;
    const int grey = 120 + light / 4;
    return RGB(grey, grey, grey);
}

}  // namespace

IconPicture DrawIcon(int width, int height, const std::string& names, const Shapes& shapes, bool isGreyed) {
    const std::vector<Command> commands = ReadIcon(names, shapes);
    // Shape units per pixel, by the shorter side so that the whole square fits; the corner centres
    // it. At 32 by 16 the scale is 1 and the corner -8, so the square starts at pixel 8.
    const float scale = side / float(std::min(width, height));
    const Spot corner{(side - float(width) * scale) / 2, (side - float(height) * scale) / 2};
    IconPicture icon;
    icon.colours.Resize(width, height, 0);
    // White means uncovered; pixels that no sample hits stay this way.
    icon.mask.Resize(width, height, RGB(255, 255, 255));
    for (int i = 0; i < width * height; ++i) {
        int sum[3] = {}, covered = 0;
        for (int s = 0; s < samples * samples; ++s) {
            const Spot p{corner.x + (float(i % width) + (float(s % samples) + 0.5f) / samples) * scale,
                         corner.y + (float(i / width) + (float(s / samples) + 0.5f) / samples) * scale};
            // Searching backwards finds the command drawn last. If that one has no colour, the
            // sample counts as uncovered, whatever lies below.
            const auto top = std::find_if(commands.rbegin(), commands.rend(),
                                          [p](const Command& command) { return Covers(command, p); });
            if (top == commands.rend() || top->colour == nothing) continue;
            ++covered;
            sum[0] += GetRValue(top->colour), sum[1] += GetGValue(top->colour),
                sum[2] += GetBValue(top->colour);
        }
        if (!covered) continue;
        // Averages the covered samples only, so edges keep their full colour and the mask alone
        // carries the partial cover.
        const COLORREF colour = RGB(sum[0] / covered, sum[1] / covered, sum[2] / covered);
        // With 8 of 16 samples covered this is 255 - 127 = 128, a middle grey.
        const int clear = 255 - covered * 255 / (samples * samples);
        icon.colours.pixels[std::size_t(i)] = isGreyed ? Greyed(colour) : colour;
        icon.mask.pixels[std::size_t(i)] = RGB(clear, clear, clear);
    }
    return icon;
}

std::string CheckShape(const std::string& text) {
    std::vector<Command> commands;
    return ReadShape(text, commands);
}

// Looks up names only; the text of the shapes is left to CheckShape.
std::string CheckIcon(const std::string& names, const Shapes& shapes) {
    std::istringstream words(names);
    for (std::string name; words >> name;)
        if (!shapes.count(name.substr(name[0] == '<'))) return "no such shape: " + name;
    return "";
}
