// Spines of body styles 0 to 2: a vertebra for each link, or a torso cut into its links. Both are modelled
// for spines of one to five links.
#include <array>
#include <cmath>
#include <cstdint>
#include <span>
#include <utility>

#include "kavel/engine/math/scalars.h"
#include "kavel/geometry/model_tables.h"
#include "kavel/geometry/skel_object.h"

namespace kavel {
namespace {

// Up to this length each link has an entry of its own, so PlaceInTable gives 0 to 14, for 1 + 2 +
// 3 + 4 + 5 entries. For longer spines styles 0 and 1 repeat one link, while style 2 leaves the
// mesh empty.
constexpr int MOST_LINKS = 5;

// Tables hold the link of a spine of one, then the two links of a spine of two, and so on. -1: no such link.
int PlaceInTable(int link, int links) {
    // The link number is ignored here, and has to be: a new SkelObject has linkIndex 1 and
    // linkCount 1, which the range check below would turn away.
    if (links == 1) return 0;
    // Links count from 0, so link 3 of a spine of three is already outside. Callers must test for
    // -1 before they index a table.
    if (links < 1 || links > MOST_LINKS || link < 0 || link >= links) return -1;
    // All shorter spines together take links * (links - 1) / 2 entries. Link 2 of a spine of four
    // is at 6 + 2 = 8, and the last link of a spine of five at 10 + 4 = 14.
    return links * (links - 1) / 2 + link;
}

// A vertebra: a ball around the joint, a neck that widens from it, and a body with two wings.
//
// One ring of ten corners goes round the neck and three round the body. Each begins at the ridge on the back
// and runs over the right wing (corners 2 and 3), the front (5) and the left wing (7 and 8). Then follow
// three rings of eight corners around the ball, and the ball's lowest point.
constexpr size_t RINGS = 4, RING_CORNERS = 10, BALL_CORNERS = 8;

// y runs from back to front and z to the side. The third coordinate, x along the link, is the same
// for a whole ring and comes from Vertebra::rings.
struct Corner {
    float y, z;
};
using Outline = Corner[RINGS][6];  // corners 0 to 5 with z turned over; the others mirror them

// clang-format off

constexpr Outline PLAIN = {
    {{-0.05863f, 0}, {-0.037392f, 0.011162f}, {-0.01852f, 0.050884f},
     {0.018421f, 0.051549f}, {0.040362f, 0.020965f}, {0.030849f, 0}},
    {{-0.133488f, 0}, {-0.107446f, 0.028618f}, {-0.035569f, 0.174655f},
     {0.030604f, 0.176937f}, {0.107045f, 0.053724f}, {0.080804f, 0}},
    {{-0.133489f, 0}, {-0.107447f, 0.028618f}, {-0.035569f, 0.174655f},
     {0.030604f, 0.176937f}, {0.107044f, 0.053724f}, {0.080803f, 0}},
    {{-0.110063f, 0}, {-0.073237f, 0.028603f}, {-0.035569f, 0.117203f},
     {0.030604f, 0.118735f}, {0.073674f, 0.053708f}, {0.055701f, 0}},
};
// Serves the first two links of a spine of four. Entry 7 is among them, so every long spine of
// style 0 has this outline too.
constexpr Outline NARROW = {
    {{-0.262026f, 0}, {-0.171304f, 0.049554f}, {-0.093142f, 0.192903f},
     {0.059858f, 0.195423f}, {0.15073f, 0.069771f}, {0.111332f, 0}},
    {{-0.538724f, 0}, {-0.429782f, 0.114467f}, {-0.142272f, 0.597106f},
     {0.122419f, 0.604906f}, {0.428183f, 0.161167f}, {0.323219f, 0}},
    {{-0.538724f, 0}, {-0.429783f, 0.114467f}, {-0.142273f, 0.597106f},
     {0.122419f, 0.604906f}, {0.428183f, 0.161167f}, {0.323218f, 0}},
    {{-0.445024f, 0}, {-0.292946f, 0.114467f}, {-0.142273f, 0.480891f},
     {0.122419f, 0.487173f}, {0.294701f, 0.161167f}, {0.222808f, 0}},
};
// Serves the last two links of a spine of four and all links of a spine of five. Its wings reach
// further than those of NARROW, 0.84 against 0.6 before scaling.
constexpr Outline WIDE = {
    {{-0.20264f, 0}, {-0.133403f, 0.042397f}, {-0.067762f, 0.227066f},
     {0.060729f, 0.230032f}, {0.137044f, 0.101828f}, {0.103957f, 0}},
    {{-0.524402f, 0}, {-0.429782f, 0.114467f}, {-0.142271f, 0.767773f},
     {0.12242f, 0.777803f}, {0.428183f, 0.27493f}, {0.323219f, 0}},
    {{-0.524403f, 0}, {-0.429782f, 0.114467f}, {-0.142272f, 0.829194f},
     {0.122419f, 0.840027f}, {0.428182f, 0.27493f}, {0.323218f, 0}},
    {{-0.430702f, 0}, {-0.292946f, 0.114467f}, {-0.142272f, 0.595463f},
     {0.122419f, 0.603242f}, {0.294701f, 0.274931f}, {0.222808f, 0}},
};

// The first three numbers of a face are vertices: ring r of the neck and body begins at 10 * r,
// the rings of the ball at 40, 48 and 56, and 64 is the lowest point. The fourth is the smoothing
// group: 8 and 9 on the neck, 6 and 7 up to the first body ring, 4 and 5 and then 2 and 3 between
// the body rings. ReplacedFace and the swap in BuildVertebra refer to faces by their position, so
// a face put in or taken out here shifts them.
constexpr ModelledFace VERTEBRA_FACES[] = {
    {0, 1, 11, 7, 3}, {0, 11, 10, 7, 6}, {1, 2, 12, 6, 3}, {1, 12, 11, 6, 6}, {2, 3, 13, 7, 3},
    {2, 13, 12, 7, 6}, {3, 4, 14, 6, 3}, {3, 14, 13, 6, 6}, {4, 5, 15, 7, 3}, {4, 15, 14, 7, 6},
    {5, 6, 16, 6, 3}, {5, 16, 15, 6, 6}, {6, 7, 17, 7, 3}, {6, 17, 16, 7, 6}, {7, 8, 18, 6, 3},
    {7, 18, 17, 6, 6}, {8, 9, 19, 7, 3}, {8, 19, 18, 7, 6}, {9, 0, 10, 6, 3}, {9, 10, 19, 6, 6},
    {10, 11, 21, 5, 3}, {10, 21, 20, 5, 6}, {11, 12, 22, 4, 3}, {11, 22, 21, 4, 6}, {12, 13, 23, 5, 3},
    {12, 23, 22, 5, 6}, {13, 14, 24, 4, 3}, {13, 24, 23, 4, 6}, {14, 15, 25, 5, 3}, {14, 25, 24, 5, 6},
    {15, 16, 26, 4, 3}, {15, 26, 25, 4, 6}, {16, 17, 27, 5, 3}, {16, 27, 26, 5, 6}, {17, 18, 28, 4, 3},
    {17, 28, 27, 4, 6}, {18, 19, 29, 5, 3}, {18, 29, 28, 5, 6}, {19, 10, 20, 4, 3}, {19, 20, 29, 4, 6},
    {20, 21, 31, 3, 3}, {20, 31, 30, 3, 6}, {21, 22, 32, 2, 3}, {21, 32, 31, 2, 6}, {22, 23, 33, 3, 3},
    {22, 33, 32, 3, 6}, {23, 24, 34, 2, 3}, {23, 34, 33, 2, 6}, {24, 25, 35, 3, 3}, {24, 35, 34, 3, 6},
    {25, 26, 36, 2, 3}, {25, 36, 35, 2, 6}, {26, 27, 37, 3, 3}, {26, 37, 36, 3, 6}, {27, 28, 38, 2, 3},
    {27, 38, 37, 2, 6}, {28, 29, 39, 3, 3}, {28, 39, 38, 3, 6}, {29, 20, 30, 2, 3}, {29, 30, 39, 2, 6},
    {35, 39, 30, -1, 2}, {35, 31, 32, -1, 2}, {35, 32, 33, -1, 2}, {35, 33, 34, -1, 6}, {30, 31, 35, -1, 1},
    {38, 39, 35, -1, 1}, {37, 38, 35, -1, 1}, {36, 37, 35, -1, 5}, {1, 0, 40, 9, 7}, {2, 1, 40, 8, 3},
    {40, 41, 2, 8, 3}, {3, 2, 41, 9, 3}, {41, 42, 3, 9, 3}, {46, 3, 42, 8, 6}, {46, 43, 4, 8, 3},
    {5, 4, 43, 9, 7}, {6, 5, 43, 8, 7}, {47, 6, 43, 9, 6}, {47, 44, 7, 9, 3}, {8, 7, 44, 8, 3},
    {44, 45, 8, 8, 3}, {9, 8, 45, 9, 3}, {45, 40, 9, 9, 3}, {0, 9, 40, 8, 7}, {40, 48, 49, -1, 3},
    {40, 49, 41, -1, 6}, {41, 49, 50, -1, 3}, {41, 50, 42, -1, 6}, {42, 50, 51, -1, 3}, {42, 51, 46, -1, 6},
    {46, 51, 52, -1, 3}, {46, 52, 43, -1, 6}, {43, 52, 53, -1, 3}, {43, 53, 47, -1, 6}, {47, 53, 54, -1, 3},
    {47, 54, 44, -1, 6}, {44, 54, 55, -1, 3}, {44, 55, 45, -1, 6}, {45, 55, 48, -1, 3}, {45, 48, 40, -1, 6},
    {48, 56, 57, -1, 3}, {48, 57, 49, -1, 6}, {49, 57, 58, -1, 3}, {49, 58, 50, -1, 6}, {50, 58, 59, -1, 3},
    {50, 59, 51, -1, 6}, {51, 59, 60, -1, 3}, {51, 60, 52, -1, 6}, {52, 60, 61, -1, 3}, {52, 61, 53, -1, 6},
    {53, 61, 62, -1, 3}, {53, 62, 54, -1, 6}, {54, 62, 63, -1, 3}, {54, 63, 55, -1, 6}, {55, 63, 56, -1, 3},
    {55, 56, 48, -1, 6}, {64, 57, 56, -1, 7}, {64, 58, 57, -1, 7}, {64, 59, 58, -1, 7}, {64, 60, 59, -1, 7},
    {64, 61, 60, -1, 7}, {64, 62, 61, -1, 7}, {64, 63, 62, -1, 7}, {64, 56, 63, -1, 7}, {3, 46, 4, 8, 4},
    {6, 47, 7, 9, 4},
};

// Some vertebrae have a few faces of their own.
struct ReplacedFace {
    // Position in VERTEBRA_FACES, counted before BuildVertebra swaps the last two faces.
    uint8_t index;
    ModelledFace face;
};
// Mostly pairs that cut a four-cornered patch along its other diagonal. Faces 20 and 21 cover
// corners 10, 11, 21 and 20: the common table cuts them from 10 to 21, these from 11 to 20. Both
// faces of such a pair must be replaced together, or the patch would overlap itself and leave a
// gap.
constexpr ReplacedFace FIRST_OF_FIVE[] = {
    {20, {20, 11, 21, 4, 6}}, {21, {10, 11, 20, 4, 5}}, {40, {30, 21, 31, 3, 6}}, {41, {20, 21, 30, 3, 5}},
    {56, {38, 29, 39, 3, 6}}, {57, {28, 29, 38, 3, 5}}, {62, {34, 32, 33, FLAT, 6}},
    {63, {35, 32, 34, FLAT, 4}}, {76, {47, 6, 43, 9, 6}}, {77, {43, 6, 5, FLAT, 7}},
};
// Faces 40 and 41 are cut as in the first vertebra. Faces 71 and 72, on the neck, are cut from 2
// to 42 instead of from 3 to 41.
constexpr ReplacedFace SECOND_OF_FIVE[] = {
    {40, {30, 21, 31, 3, 6}}, {41, {20, 21, 30, 3, 5}}, {71, {42, 2, 41, 9, 6}}, {72, {2, 42, 3, 9, 6}},
};

// Neighbouring strips of faces take turns with two smoothing groups. Some vertebrae exchange them: on the body
// between its first two rings, on the neck, or everywhere.
constexpr int BODY_PAIR = 3 << 4, NECK_PAIR = 3 << 8, ALL_PAIRS = 0x3FF;

// One shared outline stretched to the size of one vertebra. PlaceRings uses the measures,
// BuildVertebra the exchanged pairs and replaced faces.
struct Vertebra {
    const Outline& outline;
    // x of each ring as a fraction of the link, whose length is 1. They rise from the neck to the
    // far end of the body.
    float rings[RINGS];      // where they stand on the link
    // Factors for y and for z. The wing corners of the body take their z factor from the next line
    // instead.
    float depth, width;      // of the outline
    float wings, lastWings;  // width of the wings on the body, and on its last ring
    int exchangedPairs = 0;
    std::span<const ReplacedFace> replaced = {};
    float leftWing = 0;  // z of corner 7 of the third ring, where it isn't the mirror image of corner 3
};
// In the order of PlaceInTable, with a blank line between spines of different length. An entry in
// another place would give its shape to another link.
constexpr Vertebra VERTEBRAE[] = {
    {PLAIN, {0.419839f, 0.780956f, 0.843237f, 0.926977f}, 1, 1, 1, 1},

    {PLAIN, {0.414583f, 0.750559f, 0.875121f, 0.961827f}, 2, 2, 2, 2},
    {PLAIN, {0.372945f, 0.671757f, 0.796319f, 0.883025f}, 2, 2, 2.41994f, 2.41816f},

    {PLAIN, {0.399285f, 0.616331f, 0.835257f, 0.939305f}, 3, 2.463f, 2.2798f, 2.2796f, NECK_PAIR},
    {PLAIN, {0.397962f, 0.616331f, 0.835258f, 0.939305f}, 3, 2.857f, 2.645f, 2.6455f},
    {PLAIN, {0.397962f, 0.616331f, 0.835258f, 0.939305f}, 3, 2.857f, 2.645f, 2.6455f, ALL_PAIRS},

    {NARROW, {0.476924f, 0.595113f, 0.825646f, 0.928552f}, 1, 1, 1, 1},
    {NARROW, {0.476924f, 0.595113f, 0.825646f, 0.928552f}, 1, 1, 1, 1},
    {WIDE, {0.407439f, 0.525628f, 0.821617f, 0.933183f}, 1, 1, 1, 1, NECK_PAIR},
    {WIDE, {0.259074f, 0.377263f, 0.673253f, 0.84499f}, 1, 1, 1, 1, NECK_PAIR},

    {WIDE, {0.383936f, 0.470338f, 0.79843f, 0.894784f}, 1.25f, 0.84047f, 0.84047f, 0.84047f,
     BODY_PAIR, FIRST_OF_FIVE},
    {WIDE, {0.383936f, 0.470338f, 0.79843f, 0.894784f}, 1.25f, 0.98923f, 0.98923f, 0.98923f, 0, SECOND_OF_FIVE},
    {WIDE, {0.383936f, 0.470338f, 0.79843f, 0.894784f}, 1.25f, 1.06837f, 1.06837f, 1.06837f},
    {WIDE, {0.383936f, 0.470338f, 0.79843f, 0.894784f}, 1.25f, 1.16822f, 1.16822f, 1.16822f, 0, {}, 0.983987f},
    {WIDE, {0.284742f, 0.371143f, 0.584002f, 0.680355f}, 1.25f, 1.25f, 1.25f, 1.25f},
};

// Corners that were measured on the model. The outlines and the ball leave out how uneven it is.
struct MeasuredCorner {
    // The entry holds for links firstLink to lastLink, both included, of a spine with exactly this
    // many links.
    int links, firstLink, lastLink;
    size_t vertex;
    Point3 place;
};
// These are final places, with the tilt already in them. Links may share an entry: in a spine of
// three, corner 40 has one place for links 0 to 2, but corner 10 has one for link 0 and another
// for links 1 and 2.
constexpr MeasuredCorner MEASURED_CORNERS[] = {
    {1, 0, 0, 0, {0.419792f, -0.058964f, 0.000013f}}, {1, 0, 0, 35, {0.927021f, 0.054964f, 0.000013f}},
    {2, 0, 0, 0, {0.414489f, -0.117589f, 0.000027f}}, {2, 0, 0, 13, {0.750607f, 0.060613f, -0.353873f}},
    {2, 0, 0, 35, {0.961916f, 0.110639f, 0.000027f}}, {2, 0, 0, 48, {-0.000044f, -0.055865f, 0}},
    {2, 1, 1, 0, {0.372851f, -0.117556f, 0}}, {2, 1, 1, 13, {0.671806f, 0.060676f, -0.428172f}},
    {2, 1, 1, 35, {0.883113f, 0.110701f, -0.000156f}}, {2, 1, 1, 64, {-0.055865f, 0.000044f, 0}},
    {3, 0, 0, 0, {0.399144f, -0.176206f, 0.00001f}}, {3, 0, 0, 10, {0.616012f, -0.400953f, 0.000023f}},
    {3, 0, 0, 11, {0.616074f, -0.322827f, -0.07046f}}, {3, 0, 0, 12, {0.616246f, -0.107194f, -0.398181f}},
    {3, 0, 0, 13, {0.616404f, 0.091324f, -0.403384f}}, {3, 0, 0, 14, {0.616587f, 0.320647f, -0.132295f}},
    {3, 0, 0, 15, {0.616524f, 0.241924f, 0.000024f}}, {3, 0, 0, 16, {0.616587f, 0.320647f, 0.132343f}},
    {3, 0, 0, 17, {0.616404f, 0.091323f, 0.403377f}}, {3, 0, 0, 18, {0.616246f, -0.107195f, 0.398172f}},
    {3, 0, 0, 19, {0.616074f, -0.322827f, 0.070505f}}, {3, 0, 0, 35, {0.939438f, 0.166359f, 0.00001f}},
    {3, 0, 2, 40, {0.059207f, -0.059301f, 0}}, {3, 0, 2, 48, {-0.000066f, -0.083798f, 0}},
    {3, 0, 2, 50, {0, 0, -0.083798f}}, {3, 0, 2, 64, {-0.083798f, 0.000067f, 0}},
    {3, 1, 1, 0, {0.397821f, -0.176205f, 0.000026f}}, {3, 1, 1, 35, {0.939438f, 0.166359f, 0.000027f}},
    {3, 1, 1, 36, {0.93948f, 0.220275f, 0.153545f}}, {3, 1, 2, 10, {0.616012f, -0.400953f, 0.000006f}},
    {3, 1, 2, 11, {0.616074f, -0.322827f, -0.081754f}}, {3, 1, 2, 12, {0.616246f, -0.107194f, -0.461921f}},
    {3, 1, 2, 13, {0.616404f, 0.091324f, -0.467957f}}, {3, 1, 2, 14, {0.616587f, 0.320647f, -0.153483f}},
    {3, 1, 2, 15, {0.616524f, 0.241924f, 0.000007f}}, {3, 1, 2, 16, {0.616587f, 0.320647f, 0.153497f}},
    {3, 1, 2, 17, {0.616404f, 0.091323f, 0.468044f}}, {3, 1, 2, 18, {0.616246f, -0.107195f, 0.462007f}},
    {3, 1, 2, 19, {0.616074f, -0.322827f, 0.081766f}}, {3, 2, 2, 36, {0.93948f, 0.220275f, 0.153517f}},
    {4, 0, 1, 0, {0.476715f, -0.262405f, -0.000003f}}, {4, 0, 1, 10, {0.594684f, -0.539197f, -0.000003f}},
    {4, 0, 1, 11, {0.59477f, -0.430255f, -0.114467f}}, {4, 0, 1, 12, {0.594999f, -0.142745f, -0.597106f}},
    {4, 0, 1, 14, {0.595454f, 0.42771f, -0.161167f}}, {4, 0, 1, 15, {0.59537f, 0.322746f, -0.000002f}},
    {4, 0, 1, 16, {0.595454f, 0.427709f, 0.161163f}}, {4, 0, 1, 17, {0.59521f, 0.121945f, 0.604901f}},
    {4, 0, 1, 18, {0.594999f, -0.142747f, 0.5971f}}, {4, 0, 1, 19, {0.59477f, -0.430255f, 0.11446f}},
    {4, 0, 1, 35, {0.928729f, 0.22207f, -0.000002f}}, {4, 0, 3, 40, {0.078943f, -0.079068f, 0.000001f}},
    {4, 0, 3, 43, {0.079068f, 0.078943f, 0.000001f}}, {4, 0, 3, 48, {-0.000089f, -0.111731f, 0.000001f}},
    {4, 0, 3, 50, {0, 0, -0.11173f}}, {4, 0, 3, 64, {-0.111731f, 0.000089f, 0.000001f}},
    {4, 2, 2, 0, {0.407277f, -0.202964f, -0.000003f}}, {4, 2, 2, 35, {0.93336f, 0.222066f, -0.000002f}},
    {4, 3, 3, 0, {0.258913f, -0.202845f, -0.000003f}}, {4, 3, 3, 35, {0.845167f, 0.222136f, -0.000002f}},
    {5, 0, 0, 0, {0.383734f, -0.253605f, -0.000006f}}, {5, 0, 0, 5, {0.384039f, 0.129641f, -0.000005f}},
    {5, 0, 0, 10, {0.469816f, -0.655877f, -0.000006f}}, {5, 0, 0, 13, {0.470459f, 0.152651f, -0.653726f}},
    {5, 0, 0, 20, {0.797908f, -0.656138f, -0.000006f}}, {5, 0, 0, 23, {0.798552f, 0.152389f, -0.706024f}},
    {5, 0, 0, 30, {0.894355f, -0.539089f, -0.000006f}}, {5, 0, 0, 35, {0.895005f, 0.277799f, -0.000005f}},
    {5, 0, 4, 40, {0.098678f, -0.098836f, -0.000001f}}, {5, 0, 4, 43, {0.098836f, 0.098678f, -0.000001f}},
    {5, 0, 4, 48, {-0.000111f, -0.139663f, -0.000001f}}, {5, 0, 4, 50, {0, 0, -0.139664f}},
    {5, 0, 4, 54, {0, 0, 0.139663f}}, {5, 0, 4, 64, {-0.139664f, 0.000111f, -0.000001f}},
    {5, 4, 4, 0, {0.28454f, -0.253526f, -0.000006f}}, {5, 4, 4, 13, {0.371265f, 0.15273f, -0.972256f}},
    {5, 4, 4, 23, {0.584123f, 0.152561f, -1.050036f}}, {5, 4, 4, 35, {0.680577f, 0.27797f, -0.000005f}},
};

// clang-format on

void PlaceRings(std::span<Point3> vertices, const Vertebra& vertebra) {
    // Fills the first 40 vertices, ring after ring, in the numbering that the face table relies
    // on.
    for (size_t ring = 0; ring < RINGS; ++ring) {
        for (size_t corner = 0; corner < RING_CORNERS; ++corner) {
            const bool isLeft = corner > 5;
            // Corners 6 to 9 take the outline of corners 4 to 1, so 7 is the mirror image of 3.
            // Corners 0 and 5 lie in the middle plane, where z is 0, and have no partner.
            const size_t mirrored = isLeft ? RING_CORNERS - corner : corner;
            float width = vertebra.width;
            // Only the wing corners of the body rings have a width of their own; the neck, ring 0,
            // keeps the plain width even there. In the second vertebra of three, corner 3 of the
            // last ring gets 0.118735 * 2.6455, about 0.314, to the side, while corner 4 is scaled
            // by 2.857.
            if (ring > 0 && (mirrored == 2 || mirrored == 3))
                width = ring + 1 < RINGS ? vertebra.wings : vertebra.lastWings;
            const Corner& place = vertebra.outline[ring][mirrored];
            // The outlines hold z without a sign. The right side is negative, so corners 0 to 5
            // are turned over and 6 to 9 are not.
            vertices[ring * RING_CORNERS + corner] =
                Point3(vertebra.rings[ring], place.y * vertebra.depth, place.z * (isLeft ? width : -width));
        }
    }
    // Vertex 27, set after the loop so that it isn't overwritten. Only the fourth vertebra of five
    // uses it: mirroring would give 0.840027 * 1.16822, about 0.9813, instead of 0.983987. Zero
    // means that the mirror image stays.
    if (vertebra.leftWing != 0) vertices[2 * RING_CORNERS + 7].z = vertebra.leftWing;
}

// Writes 25 vertices: three rings around the x axis at 45 degrees above the middle, at the middle
// and 45 degrees below it, then the lowest point. There is no top point, since the neck begins at
// the upper ring.
void PlaceBall(std::span<Point3> vertices, float radius) {
    // In eighths of a turn. The ring that the neck joins has an order of its own.
    constexpr int TURNS[3][BALL_CORNERS] = {
        {0, 1, 2, 4, 6, 7, 3, 5}, {0, 1, 2, 3, 4, 5, 6, 7}, {0, 1, 2, 3, 4, 5, 6, 7}};
    // At 45 degrees the height of a ring and its radius are equal. For a ball of radius 0.055866,
    // as in a spine of two, both are about 0.0395.
    const float diagonal = radius * std::sqrt(0.5f);
    const float heights[] = {diagonal, 0, -diagonal}, radii[] = {diagonal, radius, diagonal};
    for (size_t ring = 0; ring < 3; ++ring) {
        for (size_t corner = 0; corner < BALL_CORNERS; ++corner) {
            // Angle 0 is the back and a quarter turn is the right side. In the first ring vertex
            // 46 has number 3, which is 135 degrees, and so stands between 42 on the right and 43
            // in front. The faces around the neck count on this order.
            const float angle = static_cast<float>(TURNS[ring][corner]) * kHalfPi / 2;
            vertices[ring * BALL_CORNERS + corner] =
                Point3(heights[ring], -radii[ring] * std::cos(angle), -radii[ring] * std::sin(angle));
        }
    }
    vertices[3 * BALL_CORNERS] = Point3(-radius, 0, 0);
}

// Works in a fixed order: shape, tilt, measured corners, then the faces. The mesh is touched only
// at the end, so a link without an entry leaves it as it was.
void BuildVertebra(Mesh& mesh, int link, int links) {
    const int place = PlaceInTable(link, links);
    if (place < 0) return;
    const Vertebra& vertebra = VERTEBRAE[place];

    std::array<Point3, RINGS * RING_CORNERS + 3 * BALL_CORNERS + 1> vertices;
    PlaceRings(vertices, vertebra);
    constexpr float BALL_RADIUS = 0.027933f;
    // The radius is in link lengths and grows with the number of links: 0.027933 for a spine of
    // one, 0.139665 for a spine of five.
    PlaceBall(std::span(vertices).subspan(RINGS * RING_CORNERS), BALL_RADIUS * static_cast<float>(links));
    constexpr float TILT = 0.000795f;  // radians, forward; all vertebrae have it
    const float cosine = std::cos(TILT), sine = std::sin(TILT);
    // Turns around the z axis, so z stays. For a spine of five this moves the lowest point from y
    // = 0 to 0.139665 * 0.000795, about 0.000111, as its measured corner has it too.
    for (Point3& vertex : vertices)
        vertex = Point3(vertex.x * cosine + vertex.y * sine, vertex.y * cosine - vertex.x * sine, vertex.z);
    // Must come after the tilt, or these corners would be tilted twice.
    for (const MeasuredCorner& corner : MEASURED_CORNERS) {
        // A spine of one may come with any link number, as in PlaceInTable, so its range isn't
        // looked at.
        if (corner.links == links && (links == 1 || (link >= corner.firstLink && link <= corner.lastLink)))
            vertices[corner.vertex] = corner.place;
    }

    // A copy, because the steps below change groups and faces for this vertebra alone.
    std::array faces = std::to_array(VERTEBRA_FACES);
    // Bit n of exchangedPairs stands for group n, and flipping the lowest bit swaps an even group
    // with the odd one above it: with NECK_PAIR 8 becomes 9 and 9 becomes 8. Flat faces have no
    // group to exchange.
    for (ModelledFace& face : faces)
        if (face.group != FLAT && (vertebra.exchangedPairs >> face.group) & 1) face.group ^= 1;
    // Comes after the exchange, since replaced faces already carry their final group. Face 20 of
    // the first vertebra of five is written with 4, which the exchange would turn back to 5.
    for (const ReplacedFace& replaced : vertebra.replaced) faces[replaced.index] = replaced.face;
    // The two triangles that close the neck at vertices 46 and 47 trade places in spines of four
    // and five. Only the numbering of the faces changes, not the shape.
    if (links > 3) std::swap(faces[124], faces[125]);
    BuildModelledMesh(mesh, {vertices, faces});
}

}  // namespace

// Long spines ignore linkIndex. They take entry 7, with the ball and the measured corners of a
// spine of four.
void SkelObject::BuildStyle0SpineMesh() {
    if (linkCount > MOST_LINKS) {
        BuildVertebra(mesh, 1, 4);  // a long spine has the same vertebra all along
    } else {
        BuildVertebra(mesh, linkIndex, linkCount);
    }
}

void SkelObject::BuildSpineMeshStyle1() {
    const bool isLong = linkCount > MOST_LINKS;  // then all links look like the first of five
    // Entry 10 for every link of a spine of six or more; otherwise the link's own entry, or -1 for
    // a link outside the spine.
    const int place = isLong ? PlaceInTable(0, MOST_LINKS) : PlaceInTable(linkIndex, linkCount);
    if (place >= 0) BuildModelledMesh(mesh, rounded::STOCKY_SPINE[place]);
}

void SkelObject::BuildSpineMeshStyle2() {
    const int place = PlaceInTable(linkIndex, linkCount);
    if (place >= 0) BuildModelledMesh(mesh, rounded::SLIM_SPINE[place]);
}

}  // namespace kavel
