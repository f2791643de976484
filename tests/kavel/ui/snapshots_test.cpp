// Small pictures of a rig show all that they are about, and leave the scene alone.
#include "kavel/ui/snapshots.h"

#include <algorithm>

#include "platform/host/scene/node.h"
#include "platform/host/views/bitmap.h"
#include "tests/fixtures/rig_test.h"

namespace {

using namespace kavel;
using Snapshots = RigTest;

// Takes highlighted pictures of a whole body, a head and an arm, and scans them for red pixels to
// find the box that the nodes fill. The box must be large but keep clear of the edges, and the
// node's own wire colour must be unchanged.
TEST_F(Snapshots, AreFilledByTheirNodes) {
    KavMaster& rig = MakeRig({.props = {1, 0, 0}});
    INode& root = *rig.GetNode(part::Horizontal, 0);
    const struct {
        const char* what;
        std::vector<INode*> nodes;
    } CASES[] = {{"body", root.Subtree()},
                 {"head", {rig.GetNode(part::Head, 0)}},
                 {"arm", rig.GetNode(part::LeftArm, 1)->Subtree()}};
    for (const auto& [what, nodes] : CASES) {
        SCOPED_TRACE(what);
        constexpr int SIZE = 100;
        const std::uint32_t colour = nodes[0]->WireColour();
        const auto picture = RenderRigSnapshot({.master = rig,
                                                .root = root,
                                                .nodes = nodes,
                                                .width = SIZE,
                                                .height = SIZE,
                                                .margin = 1.15f,
                                                .highlight = true});
        ASSERT_TRUE(picture);
        EXPECT_EQ(nodes[0]->WireColour(), colour);
        // The box starts inside out, so the first red pixel sets all four sides. With no red at
        // all, right - left stays at -100 and the last check fails.
        int left = SIZE, right = 0, top = SIZE, bottom = 0;
        for (int y = 0; y < SIZE; ++y) {
            for (int x = 0; x < SIZE; ++x) {
                const std::uint32_t pixel = picture->Pixel(x, y);
                // The low 16 bits hold the other two colours: 0xFF0000 counts as red, while white
                // and grey don't, nor does black, which is 0.
                if ((pixel & 0xFFFF) || !pixel) continue;  // not red
                left = std::min(left, x), right = std::max(right, x);
                top = std::min(top, y), bottom = std::max(bottom, y);
            }
        }
        EXPECT_GT(std::min(left, top), 1);
        EXPECT_LT(std::max(right, bottom), SIZE - 2);
        EXPECT_GT(std::max(right - left, bottom - top), SIZE / 2);
    }
}

}  // namespace
