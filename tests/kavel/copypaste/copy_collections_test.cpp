// The scene's collections: what copies and collections are called, in which order they stand, and undo.
#include <string>
#include <vector>

#include "kavel/copypaste/copy_collection.h"
#include "kavel/copypaste/copy_collections.h"
#include "kavel/copypaste/copy_names.h"
#include "kavel/copypaste/copying.h"
#include "kavel/engine/keys/part_ids.h"
#include "tests/fixtures/rig_test.h"

namespace kavel {
namespace {

// Makes, renames, deletes and undoes copies and collections, then reads back the names in the
// order in which the lists hold them. The fixture has one rig and keeps no collection of its own:
// Active() asks for the active collection at each call, so the helpers follow when another one
// becomes active. A collection must therefore exist before CopyNode() or Names() is used. The
// indices in these tests count along lists ordered by name, so a new name can change what an index
// means.
class CopyCollectionsOfScene : public RigTest {
  protected:
    // As a user reads the list.
    std::vector<std::string> Names(int type = PostureCopy) {
        std::vector<std::string> names;
        for (const auto& copy : Active().copies[type]) names.push_back(copy->name);
        return names;
    }
    std::vector<std::string> CollectionNames() {
        std::vector<std::string> names;
        for (const auto& collection : GetCopyCollections().copyCollections) names.push_back(collection->name);
        return names;
    }
    CopyCollection& Active() { return *GetActiveCollection(); }
    // Wraps the one node in a tab and dereferences the result, so it is only for nodes that the
    // rig can copy. For a foreign node CopyToCollection() gives null, which is why that case calls
    // it directly.
    CopyInfo& CopyNode(INode* node, int type = PostureCopy) {
        INodeTab nodes;
        nodes.Append(1, &node);
        return *CopyToCollection(rig, Active(), type, &nodes, 2, true);
    }
    void Name(int index, const char* name) { rig.SetCopyName(PostureCopy, index, name); }

    KavMaster& rig = MakeRig({.ponytailLinks = {1, 0}});
    using Texts = std::vector<std::string>;
};

TEST_F(CopyCollectionsOfScene, NewNamesTakeTheFirstFreeNumber) {
    // The number is compared, not its spelling: Arm01, ARM02 and Arm7 take 1, 2 and 7, so 3 is
    // free. In the third case nothing counts as 1, neither the bare Arm nor Arm-1. In the last one
    // Arm 9 takes 9 despite the space, which leaves 10.
    const struct {
        Texts taken;
        const char* next;
    } cases[] = {
        {{}, "Arm01"},
        {{"Arm01", "ARM02", "Arm7"}, "Arm03"},
        {{"Arm", "Arms", "Arm x", "Arm-1", "Arm99999"}, "Arm01"},
        {{"Arm1", "Arm2", "Arm3", "Arm4", "Arm5", "Arm6", "Arm7", "Arm8", "Arm 9"}, "Arm10"},
    };
    for (const auto& [taken, next] : cases) {
        CopyList others;
        for (const std::string& name : taken)
            others.emplace_back(std::make_unique<CopyInfo>(PostureCopy))->name = name;
        EXPECT_EQ(MakeUniqueName(others, "Arm"), next);
    }
    // A base that is too long is cut before the number is added, so the result stays within the
    // limit.
    EXPECT_EQ(MakeUniqueName({}, std::string(300, 'a')).size(), kLongestCopyName - 2);
}

TEST_F(CopyCollectionsOfScene, ACopyIsNamedAfterItsParts) {
    rig.CreateCopyCollection("Copies");
    EXPECT_EQ(CopyNode(rig.GetNode(part::LeftArm, 1)).name, "LeftArm01");
    // Links 1 and 2 both give the name of their part, so the second copy takes the next number.
    EXPECT_EQ(CopyNode(rig.GetNode(part::LeftArm, 2)).name, "LeftArm02");
    EXPECT_EQ(CopyNode(rig.GetNode(part::Horizontal, 0)).name, "HorizontalVerticalTurn01");
    EXPECT_EQ(CopyNode(rig.GetNode(part::Pony1, 0), TrackCopy).name, "LeftPonytail01");
    INode* foreign = AddBox("Box", {0, 0, 0});
    INodeTab nodes;
    nodes.Append(1, &foreign);
    EXPECT_EQ(CopyToCollection(rig, Active(), PostureCopy, &nodes, 2, true), nullptr);
    // The ponytail is missing here because it was copied as a track, and each type has its own
    // list.
    EXPECT_EQ(Names(), (Texts{"HorizontalVerticalTurn01", "LeftArm01", "LeftArm02"}));
}

TEST_F(CopyCollectionsOfScene, EveryCommandIsUndoneWhateverTheOrderOfTheLists) {
    ICopyCollection* walks = NewCopyCollection(rig, "Walks", true);
    CopyNode(rig.GetNode(part::Head, 0));
    CopyNode(rig.GetNode(part::Pelvis, 0));
    // Index 1 is Pelvis01, as Head01 stands before it.
    Active().RemoveCopy(PostureCopy, 1, true);
    EXPECT_EQ(Names(), Texts{"Head01"});

    // Renamed, the collection moves behind the one that the next command makes.
    walks->SetName("Zebras");
    NewCopyCollection(rig, "Ants", true);
    EXPECT_EQ(CollectionNames(), (Texts{"Ants", "Zebras"}));
    // Zebras was made first but stands at index 1, behind Ants.
    DeleteCopyCollection(rig, 1, true);
    EXPECT_EQ(CollectionNames(), Texts{"Ants"});

    // Six commands made steps: Walks, two copies, the removal, Ants and the deletion. Renaming
    // through SetName() made none, so the second undo leaves Zebras under its new name.
    theHold.Undo();
    EXPECT_EQ(CollectionNames(), (Texts{"Ants", "Zebras"}));
    theHold.Undo();
    EXPECT_EQ(CollectionNames(), Texts{"Zebras"});
    theHold.Undo();
    EXPECT_EQ(Names(), (Texts{"Head01", "Pelvis01"})) << "the deleted copy is back";
    EXPECT_TRUE(Active().GetCopy(PostureCopy, 1)->rigRecord);
    theHold.Undo();
    theHold.Undo();
    EXPECT_EQ(Names(), Texts{});
    // Four redos bring back both copies, the removal of Pelvis01 and the making of Ants. The fifth
    // deletes Zebras again.
    for (int i = 0; i < 4; ++i) theHold.Redo();
    EXPECT_EQ(CollectionNames(), (Texts{"Ants", "Zebras"}));
    EXPECT_EQ(GetCopyCollections().copyCollections.back()->NumCopies(PostureCopy), 1);
    theHold.Redo();
    EXPECT_EQ(CollectionNames(), Texts{"Ants"});
}

TEST_F(CopyCollectionsOfScene, TheChosenCopyStaysWithTheUser) {
    rig.CreateCopyCollection("Copies");
    for (int link = 0; link < 3; ++link) CopyNode(rig.GetNode(part::Spine, link));
    EXPECT_EQ(Active().GetCurrentCopy(PostureCopy)->name, "Spine03");
    Name(0, "Zoo");
    EXPECT_EQ(rig.DeleteCopy(PostureCopy, "no such copy"), -1);
    EXPECT_EQ(Names(), (Texts{"Spine02", "Spine03", "Zoo"})) << "looking for a name puts the list in order";
    // The choice belongs to the copy, not to its index: sorting moved Spine03 from 2 to 1.
    EXPECT_EQ(Active().GetCurrentCopy(PostureCopy)->name, "Spine03");
    EXPECT_EQ(rig.DeleteCopy(PostureCopy, "Zoo"), 1);
    EXPECT_EQ(rig.DeleteCopy(PostureCopy, "Spine03"), 1);
    EXPECT_EQ(Active().GetCurrentCopy(PostureCopy)->name, "Spine02");
    // A name of 256 letters is refused and the old one stays.
    Name(0, std::string(256, 'a').c_str());
    EXPECT_EQ(Names(), Texts{"Spine02"});
    for (int i = 0; i < 2; ++i) CopyNode(rig.GetNode(part::Spine, 0));
    // The two new copies fill the gaps as Spine01 and Spine03, so index 1 is Spine02. Deleting
    // Spine01 moves it to 0, and the choice has to follow.
    Active().current[PostureCopy] = 1;
    EXPECT_EQ(rig.DeleteCopy(PostureCopy, "Spine01"), 1);
    EXPECT_EQ(Active().GetCurrentCopy(PostureCopy)->name, "Spine02");
}

// Scripts give the same name to several.
TEST_F(CopyCollectionsOfScene, NewOnesAreChosenAndStayChosen) {
    auto* first = static_cast<CopyCollection*>(rig.CreateCopyCollection("Copies"));
    rig.CreateCopyCollection("Copies");
    EXPECT_EQ(&Active(), first);
    rig.CreateCopyCollection("Ants");
    // Ants stands at 0, so index 1 is the first of the collections called Copies. Deleting index 0
    // shifts it without changing the choice.
    SetActiveCopyCollection(rig, 1);
    rig.DeleteCopyCollection(0);
    EXPECT_EQ(&Active(), first);

    // A copy's name is new where the copy lies, whichever collection is shown.
    for (const char* name : {"Pose01", "Pose02"}) {
        EXPECT_STREQ(rig.CopyKavPose(first, 2)->GetName(), name);
        EXPECT_EQ(first->GetCurrentCopy(PoseCopy)->name, name);
    }
}

}  // namespace
}  // namespace kavel
