// Small pictures that are drawn from text, so that the resource library needs no picture files.
//
// A shape lies in a square of 16 by 16, x to the right and y down, and is a row of commands, each drawn over
// those before:
//
//     #c30                    the colour from here on, red, green and blue from 0 to f; #- takes away what
//     lies below fill 1,14 8,2 15,14     the area between points line 1,14 8,2           along points; bold
//     draws a wider one disc 8,8,5              around a middle, with this radius; ring draws its edge
#pragma once

#include <map>
#include <string>

#include "platform/windows/drawing.h"

using Shapes = std::map<std::string, std::string>;

struct IconPicture {
    Picture colours;
    Picture mask;  // black where the icon covers, white where it doesn't, grey along its edges
};

// Draws shapes over each other, as large as the picture allows. The text names them; < before a name mirrors
// it. A greyed icon stands on a disabled button.
IconPicture DrawIcon(int width, int height, const std::string& names, const Shapes& shapes, bool isGreyed);

// What is wrong with the text of a shape, or with the names of an icon; empty when all is well.
std::string CheckShape(const std::string& commands);
std::string CheckIcon(const std::string& names, const Shapes& shapes);
