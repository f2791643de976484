// A line of a table of random edits. It is taken the oftener the more it weighs.
#pragma once

struct EditRow {
    int weight;
    const char* text;
};
