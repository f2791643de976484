// Collections of copies come back from files and scenes as they were.
#include <random>
#include <string>
#include <vector>

#include "kavel/copypaste/copy_collection.h"
#include "kavel/copypaste/copy_collections.h"
#include "kavel/copypaste/copy_paste_options.h"
#include "kavel/copypaste/copying.h"
#include "kavel/copypaste/pasting.h"
#include "kavel/engine/keys/part_ids.h"
#include "kavel/engine/rig/part_accessors.h"
#include "kavel/engine/rig/skeleton_record.h"
#include "platform/host/edit/animate.h"
#include "platform/host/scene/node.h"
#include "platform/windows/runtime.h"
#include "tests/fixtures/damage.h"
#include "tests/fixtures/rig_test.h"
#include "tests/kavel/files/whole_file.h"

namespace kavel {
namespace {

// Sends collections through copy files and scenes and checks that they come back the same in two
// ways. ExpectSameCopies() compares stored fields, while PasteEach() pastes the copies to new rigs
// and ExpectSamePlaces() compares where the limbs end up. CopyAll() fills the active collection,
// so a collection has to be created before it is called. The list of collections is shared by the
// whole program, which is why tests count it or clear it.
constexpr int kSnapNone = 2;

class CopyFiles : public RigTest {
  protected:
    // Makes six copies, a posture, a pose and a track of the left arm and then the same three of
    // the whole rig, so that both partial and full copies go through the file.
    void CopyAll(KavMaster& rig) {
        CopyCollection& collection = *GetActiveCollection();
        INodeTab arm;
        for (int link = 0; link < 4; ++link) {
            INode* node = rig.GetNode(part::LeftArm, link);
            arm.Append(1, &node);
        }
        INodeTab all;
        // NextPartId() moves part on by reference and returns false after the last one, so the
        // walk has to start at -1. Links that a part doesn't have give null and are left out.
        for (int part = -1; NextPartId(*rig.records.record, part);)
            for (int link = 0; link < kMaxLinks; ++link)
                if (INode* node = rig.GetNode(part, link)) all.Append(1, &node);
        // Half a second into the movement, so that postures and poses aren't those of the first
        // frame.
        core->SetTime(TicksPerSecond / 2);
        for (const INodeTab* nodes : {&arm, &all})
            for (int type : {PostureCopy, PoseCopy, TrackCopy})
                EXPECT_TRUE(CopyToCollection(rig, collection, type, nodes, kSnapNone, false));
    }

    // What a collection is good for: where its copies put a rig that has done nothing yet.
    std::vector<Point3> PasteEach(CopyCollection& collection, const RigStructure& structure) {
        // Places are gathered in a fixed order: by type, copy, side, time and part. Two results
        // can be compared entry by entry only if both calls were given the same structure, since
        // parts that a rig lacks add no entry.
        std::vector<Point3> places;
        for (const CopyList& copies : collection.copies) {
            for (const auto& copy : copies) {
                // Each copy gets a new rig, so no copy builds on the keys of another. The opposite
                // paste does go onto the rig that already has the straight one.
                KavMaster& rig = MakeRig(structure);
                const AnimateScope animate(true);
                for (bool opposite : {false, true}) {
                    EXPECT_TRUE(PasteCopy(rig, copy.get(),
                                          {.oppositeMode = opposite,
                                           .pasteMode = CopiedKeys,
                                           .horizontal = true,
                                           .vertical = true,
                                           .turn = true},
                                          false));
                    for (int time = 0; time <= TicksPerSecond; time += TicksPerSecond / 4)
                        for (int part : {part::LeftArm, part::RightArm, part::LeftLeg, part::RightLeg,
                                         part::Head, part::Prop1})
                            if (INode* node = rig.GetNode(part, 0))
                                places.push_back(node->WorldMatrix(time).Translation());
                }
            }
        }
        return places;
    }
    static void ExpectSamePlaces(const std::vector<Point3>& a, const std::vector<Point3>& b) {
        // Stops here if the counts differ, as the loop below indexes both lists by the size of the
        // first.
        ASSERT_EQ(a.size(), b.size());
        for (size_t i = 0; i < a.size(); ++i) EXPECT_LT(Length(a[i] - b[i]), 0.02f) << i;
    }
    // Pairs copies by their position, which works because both lists are in the same order. The
    // parts are walked by the record of the first copy and looked up in both.
    static void ExpectSameCopies(const CopyCollection& a, const CopyCollection& b) {
        EXPECT_EQ(a.name, b.name);
        for (int type = 0; type < CopyTypeCount; ++type) {
            ASSERT_EQ(a.copies[type].size(), b.copies[type].size());
            for (size_t i = 0; i < a.copies[type].size(); ++i) {
                const CopyInfo &x = *a.copies[type][i], &y = *b.copies[type][i];
                EXPECT_EQ(x.name, y.name);
                EXPECT_EQ(x.figureMode, y.figureMode);
                ASSERT_EQ(x.xtras.size(), y.xtras.size());
                for (int part = -1; NextPartId(*x.rigRecord, part);) {
                    EXPECT_EQ(x.Part(part)->linkMask, y.Part(part)->linkMask) << x.name << " " << part;
                    EXPECT_EQ(x.Part(part)->tcb[0].tension, y.Part(part)->tcb[0].tension);
                }
            }
        }
    }

    std::string path = TemporaryFolder() + "/moves.cpy";
    const RigStructure dancer = {
        .neckLinks = 2, .spineLinks = 5, .legLinks = 4, .tailLinks = 4, .props = {1, 0, 0}};
};

TEST_F(CopyFiles, GiveACollectionBack) {
    for (const bool walks : {false, true}) {
        // Without this the second round would find the two collections of the first, and the count
        // below would be four.
        ClearCopyCollections();
        KavMaster& rig = walks ? MakeWalkingRig(4, dancer) : MakeMovingRig(dancer);
        rig.CreateCopyCollection("Moves");
        CopyAll(rig);
        ASSERT_EQ(rig.SaveCopyPasteFile(path.c_str()), 1);
        ASSERT_EQ(rig.LoadCopyPasteFile(path.c_str()), 1);
        const auto& collections = GetCopyCollections().copyCollections;
        // Loading adds a collection even if one of that name is there, so the saved one and the
        // loaded one stand side by side for the comparison.
        ASSERT_EQ(collections.size(), 2u);
        ExpectSameCopies(*collections[0], *collections[1]);
        // The copies are pasted to a rig built like their source and to a default one, so that
        // fitting them to other links is compared too.
        for (const RigStructure& structure : {dancer, RigStructure()})
            ExpectSamePlaces(PasteEach(*collections[0], structure), PasteEach(*collections[1], structure));
    }
}

TEST_F(CopyFiles, AnEmptyCollectionToo) {
    KavMaster& rig = MakeRig();
    rig.CreateCopyCollection("Nothing yet");
    EXPECT_EQ(rig.SaveCopyPasteFile(path.c_str()), 1);
    EXPECT_EQ(rig.LoadCopyPasteFile(path.c_str()), 1);
    EXPECT_EQ(GetActiveCollection()->name, "Nothing yet");
    // A missing file and a folder that doesn't exist are reported by 0.
    EXPECT_EQ(rig.LoadCopyPasteFile((path + "x").c_str()), 0);
    EXPECT_EQ(rig.SaveCopyPasteFile("/no/such/folder/a.cpy"), 0);
}

TEST_F(CopyFiles, ThatAreDamagedChangeNothing) {
    KavMaster& rig = MakeMovingRig();
    rig.CreateCopyCollection("Moves");
    CopyAll(rig);
    rig.SaveCopyPasteFile(path.c_str());
    const std::string whole = ReadAll(path);
    // The seed is fixed, so each run damages the same bytes.
    std::mt19937 random(1);
    int refused = 0;
    for (int i = 0; i < 60; ++i) {
        // Each round starts from the whole file, so damage doesn't add up.
        std::string bytes = whole;
        SCOPED_TRACE(Damage(bytes, random));
        WriteAll(path, bytes);
        const size_t before = GetCopyCollections().copyCollections.size();
        const bool isLoaded = rig.LoadCopyPasteFile(path.c_str());
        // The bool counts as 0 or 1: a refused file adds nothing and an accepted one adds exactly
        // one collection. Damage that goes unnoticed is allowed.
        EXPECT_EQ(GetCopyCollections().copyCollections.size(), before + isLoaded);
        refused += !isLoaded;
    }
    // Shows that the damage really reaches what the loader checks; at least 11 of the 60 files
    // have to be refused.
    EXPECT_GT(refused, 10);
}

TEST_F(CopyFiles, ScenesKeepAllCollectionsOnce) {
    KavMaster& rig = MakeMovingRig(dancer);
    // With a second rig in the scene, collections stored once for each rig would come back as four
    // instead of two.
    MakeRig();
    rig.CreateCopyCollection("Moves");
    CopyAll(rig);
    rig.CreateCopyCollection("Nothing yet");
    // Opening a scene replaces the collections, so the comparison needs a clone that outlives
    // them.
    const auto before = GetCopyCollections().copyCollections[0]->Clone();
    const std::string scene = TemporaryFolder() + "/moves.scene";
    ASSERT_TRUE(core->SaveScene(scene.c_str()));
    ASSERT_TRUE(core->OpenScene(scene.c_str()));
    // This refers to the live list and is read again after the second opening.
    const auto& collections = GetCopyCollections().copyCollections;
    ASSERT_EQ(collections.size(), 2u);
    EXPECT_EQ(collections[1]->name, "Nothing yet");
    ExpectSameCopies(*before, *collections[0]);
    ExpectSamePlaces(PasteEach(*before, dancer), PasteEach(*collections[0], dancer));

    copyPasteOptions.loadSceneCollections = false;
    copyPasteOptions.keepCollectionsOnOpen = true;
    ASSERT_TRUE(core->OpenScene(scene.c_str()));
    EXPECT_EQ(collections.size(), 2u) << "those that were there stay, those of the scene don't come";
    // The options are global and would otherwise carry over to later tests.
    copyPasteOptions = {};
}

}  // namespace
}  // namespace kavel
