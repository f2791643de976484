/*
 * Checks that merging a layer into the figure below it leaves the visible motion as it was. The
 * fixture keys random postures on the figure at three times; the test adds small random turns on a
 * layer, records the combined poses, merges, and compares the figure alone with them. The poses
 * have to be recorded before the merge, because the layer is gone from the comparison afterwards.
 */
#include "kavel/engine/layer_collapse.h"

#include <gtest/gtest.h>

#include <random>

#include "kavel/core/key_record_operations.h"
#include "kavel/core/part_ids.h"
#include "kavel/engine/key_setting.h"
#include "kavel/engine/layers.h"
#include "kavel/engine/part_accessors.h"
#include "kavel/engine/posture_evaluation.h"
#include "kavel/engine/skeleton_record.h"
#include "tests/fixtures/figure.h"

namespace kavel {
namespace {

constexpr int kFrame = 160;

class LayerCollapse : public testing::Test {
  protected:
    LayerCollapse() {
        for (const int time : {0, 10 * kFrame, 20 * kFrame}) {
            PoseAtRandom(*figure, random);
            KeyAllParts(*figure, time);
        }
    }
    ~LayerCollapse() { DeleteOtherLayers(*figure); }

    // Keys small turns of every part on a layer.
    void KeyOffsets(SkeletonRecord& layer, int time) {
        // Evaluating first fills the layer's current records for this time; the lines below then
        // overwrite the parts that get offsets.
        EvaluatePosture(layer, time, 1);
        for (int id = -1; NextPartId(layer, id);) {
            if (ChainRecord* chain = IsChainPartId(id) ? GetChainRecord(layer, id) : nullptr) {
                ResetChainKeyRecord(chain->current);
                for (Rotation& link : chain->current.rotations) link = RandomTurn(random, 0.1f);
            }
        }
        layer.headCurrent = HeadKeyRecord();
        layer.headCurrent.rotation = RandomTurn(random, 0.2f);
        // Follows the loop over the chains, so the head's key takes the neck as that loop left it.
        layer.headCurrent.neck = layer.neck.current;
        layer.pelvisCurrent.rotation = RandomTurn(random, 0.1f);
        for (int id : {part::Spine, part::Tail, part::Head, part::Pelvis})
            SetPartKeyAtTime(layer, id, time, SetKeyOnly, GetPartAllLinkTracksMask(layer, id));
    }

    std::mt19937 random{21};
    std::unique_ptr<SkeletonRecord> figure = KeylessFigure();
};

TEST_F(LayerCollapse, TheLayerBelowShowsWhatBothShowed) {
    SetLayerCount(*figure, 2);
    SkeletonRecord& layer = *figure->layerAbove;
    KeyOffsets(layer, 0);
    KeyOffsets(layer, 15 * kFrame);
    // Frames 0, 10 and 20 are keyed below, 0 and 15 on the layer: four different times, hence four
    // spine keys after the merge. At 15 the figure is interpolated, at 10 the layer.
    const std::vector<int> times = {0, 10 * kFrame, 15 * kFrame, 20 * kFrame};
    std::vector<std::vector<Matrix3>> poses;
    for (const int time : times) {
        EvaluatePosture(layer, time, 1);
        poses.push_back(Snapshot(layer));
    }
    KeyLayeredPostureOntoScratch(layer, nullptr);
    SetLayerCount(*figure, 1);
    EXPECT_EQ(figure->spine.keys.records.size(), 4);
    for (std::size_t i = 0; i < times.size(); ++i) {
        SCOPED_TRACE(times[i] / kFrame);
        ExpectSame(SnapshotAt(*figure, times[i]), poses[i]);
    }
}

}  // namespace
}  // namespace kavel
