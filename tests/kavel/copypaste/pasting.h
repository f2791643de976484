// Rigs are copied, and the copies pasted onto them and others.
#pragma once

#include <algorithm>
#include <vector>

#include "kavel/copypaste/copy_collection.h"
#include "kavel/copypaste/copy_collections.h"
#include "kavel/copypaste/copying.h"
#include "kavel/copypaste/pasted_part.h"
#include "kavel/copypaste/pasting.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "platform/host/scene/node.h"
#include "tests/fixtures/rig_test.h"

namespace kavel {

inline constexpr int kSnapNone = 2;
// Paste hands this on as oppositeMode. That field also takes OntoXtras, so it is more than a
// switch.
inline constexpr bool kOpposite = true;

// Copies go into the active collection and from there onto a rig; what came of it is judged by the
// places of the nodes. Places and Motion list them in a fixed order, which lets FarthestApart
// compare two lists entry by entry.
class Pasting : public RigTest {
  protected:
    // If clearing leaves no active collection, one is created through a new rig, so the first call
    // can add a rig to the scene.
    CopyCollection& Collection() {
        if (!GetActiveCollection()) ClearCopyCollections();
        if (!GetActiveCollection()) MakeRig().CreateCopyCollection("Copies");
        return *GetActiveCollection();
    }
    static INodeTab AllNodes(KavMaster& rig, int linksOfEach) {
        INodeTab nodes;
        // NextPartId moves the part on from -1 until there is none left. Links that a part lacks
        // give null and are left out.
        for (int part = -1; NextPartId(*rig.records.record, part);)
            for (int link = 0; link < linksOfEach; ++link)
                if (INode* node = rig.GetNode(part, link)) nodes.Append(1, &node);
        return nodes;
    }
    CopyInfo& Copy(KavMaster& rig, int type, int linksOfEach = kMaxLinks) {
        const INodeTab nodes = AllNodes(rig, linksOfEach);
        CopyInfo* copy = CopyToCollection(rig, Collection(), type, &nodes, kSnapNone, false);
        EXPECT_NE(copy, nullptr);
        return *copy;
    }
    // Brings the whole body along. Tests that need the speed, a part of the body or a list of
    // targets call PasteCopy directly.
    bool Paste(KavMaster& rig, CopyInfo& copy, bool opposite = false, int mode = InterpolatedKeys) {
        return PasteCopy(
            rig, &copy,
            {.oppositeMode = opposite, .pasteMode = mode, .horizontal = true, .vertical = true, .turn = true},
            true);
    }

    // Of every node that both sides have; with opposite each at the place of its partner.
    static std::vector<Point3> Places(KavMaster& rig, int time, bool opposite = false) {
        std::vector<Point3> places;
        const SkeletonRecord& record = *rig.records.record;
        for (int part = -1; NextPartId(record, part);) {
            const int shown = opposite ? GetMirrorPart(record, part, -1) : part;
            if (part == part::Footprints || IsBodyTrackPartId(part)) continue;
            const int digits = IsDigitPartId(part) ? GetDigitCount(record, part) : 1;
            // Fingers and toes number their links through: three fingers of two links run from 0
            // to 5.
            for (int link = 0; link < GetLinkCount(record, part) * digits; ++link)
                if (INode* node = rig.GetNode(shown, link))
                    places.push_back(node->WorldMatrix(time).Translation());
        }
        return places;
    }
    static std::vector<Point3> Motion(KavMaster& rig) {
        std::vector<Point3> places;
        for (int time = 0; time <= 2 * TicksPerSecond; time += TicksPerSecond / 8)
            for (const Point3& place : Places(rig, time)) places.push_back(place);
        return places;
    }
    static float FarthestApart(const std::vector<Point3>& a, const std::vector<Point3>& b) {
        // Lists of different length count as far apart, so a missing node fails instead of being
        // passed over.
        float farthest = a.size() == b.size() ? 0 : 1e9f;
        for (size_t i = 0; i < std::min(a.size(), b.size()); ++i)
            farthest = std::max(farthest, Length(a[i] - b[i]));
        return farthest;
    }
};

inline constexpr RigStructure kStructures[] = {
    {},
    {.arms = 0, .spineLinks = 2, .tailLinks = 5},
    {.neckLinks = 3,
     .spineLinks = 5,
     .legLinks = 4,
     .tailLinks = 2,
     .ponytailLinks = {2, 2},
     .props = {1, 0, 0}},
};

}  // namespace kavel
