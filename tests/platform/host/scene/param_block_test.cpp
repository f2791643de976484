/*
 * Checks a parameter block as its owner meets it: defaults, limits, messages, undo, deleted nodes
 * and copies. Building an Owner lets the class descriptor make the block from the global settings
 * and store it as the owner's reference 0. Changes then reach the owner as messages, and it notes
 * each message together with the parameter's id. Descriptor, accessor and settings are shared by
 * the tests, while owner and block are new for each one.
 */
#include "platform/host/scene/param_block.h"

#include <gtest/gtest.h>

#include "platform/host/core/class_desc.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/edit/hold.h"
#include "platform/host/files/scene_stream.h"
#include "platform/host/scene/cloning.h"
#include "platform/host/scene/node.h"
#include "platform/host/scene/object.h"

namespace {

// Parameters are found by these ids and not by their position in the settings, which list SPEED,
// number 5, first.
enum Id { LENGTH, NAME, PICKED, RIGS, PARTS, SPEED, KEEPER };

struct OwnerDesc : ClassDesc2 {
    // Nothing is created through the descriptor; the tests build their Owner directly.
    ReferenceTarget* Create(int) override { return nullptr; }
    const char* ClassName() override { return "Owner"; }
    unsigned SuperClassID() override { return SUPER_CLASS_REFERENCE_TARGET; }
    Class_ID ClassID() override { return {0x10, 0x20}; }
};

struct Accessor : PBAccessor {
    // Gets the value after the limits have been applied: 5000 written to LENGTH arrives as 1000.
    // The argument owner hides the field, hence this->.
    void Set(Value& value, ReferenceMaker* owner, int id, int) override {
        seen = value.number;
        this->owner = owner;
    }
    int seen = 0;
    ReferenceMaker* owner = nullptr;
};

OwnerDesc ownerDesc;
Accessor accessor;
// Has to follow ownerDesc and accessor, whose addresses it takes, as globals of one file are built
// from top to bottom. The 3 is what BlockId() returns. LENGTH names no type and relies on the
// default, which is read with Int().
ParamBlockDesc2 settings(
    3, "Settings", 0, &ownerDesc, ParamBlockDesc2::AUTO_CONSTRUCT, 0,
    {{.id = SPEED, .name = "speed", .type = ParamType::Float, .value = 1.5},
     {.id = LENGTH, .name = "length", .value = 500, .minimum = 1, .maximum = 1000, .accessor = &accessor},
     {.id = NAME, .name = "", .type = ParamType::Text, .text = "rand"},
     {.id = PICKED, .name = "", .type = ParamType::Node},
     {.id = RIGS, .name = "rigs", .type = ParamType::NodeTable, .flags = ParamDef::VARIABLE_SIZE},
     {.id = PARTS, .name = "parts", .type = ParamType::TargetTable, .flags = ParamDef::VARIABLE_SIZE},
     {.id = KEEPER, .name = "keeper", .type = ParamType::Target}});

// Counts living parts in an int that belongs to the test. The int has to outlive them, so the
// fixture's block, which lives longer than the test body, must have let go of its parts by the end
// of the body.
struct Part : ReferenceTarget {
    explicit Part(int* alive) : alive(alive) { ++*alive; }
    ~Part() override { --*alive; }
    int* alive;
};

// Writes down which parameter each message tells of.
struct Owner : ReferenceTarget {
    Owner() { ownerDesc.MakeAutoParamBlocks(this); }
    ~Owner() override { DeleteAllRefsFromMe(); }
    int NumRefs() override { return 1; }
    ReferenceTarget* GetReference(int i) override { return i == 0 ? block : nullptr; }
    void SetReference(int i, ReferenceTarget* target) override {
        if (i == 0) block = static_cast<IParamBlock2*>(target);
    }
    int NotifyRefChanged(Interval, ReferenceTarget*, unsigned, int message) override {
        // Asks for the id while the message is being handled, because LastChanged() moves on with
        // the next change. Without a block the entry gets -1.
        told.emplace_back(message, block ? block->LastChanged() : -1);
        return REFERENCE_SUCCEEDED;
    }
    IParamBlock2* block = nullptr;
    std::vector<std::pair<int, int>> told;
};

class ParamBlock : public testing::Test {
  protected:
    // Runs before the members are destroyed, so the undo records go while their owner still
    // exists.
    ~ParamBlock() override {
        theHold.End();
        theHold.ClearUndo();
    }
    static INode* NewNode() {
        return GetCOREInterface()->NewNode(
            static_cast<Object*>(ClassDirectory::Get().NewObject(SUPER_CLASS_DUMMY, {0x876234, 0})));
    }
    // Has to stand before block, which is bound to what this constructor has made.
    Owner owner;
    IParamBlock2& block = *owner.block;
};

TEST_F(ParamBlock, ComesWithItsOwnerAndHasItsDefaults) {
    ASSERT_NE(owner.block, nullptr);
    EXPECT_EQ(block.BlockId(), 3);
    EXPECT_EQ(block.Int(LENGTH), 500);
    EXPECT_EQ(block.Float(SPEED), 1.5f);
    EXPECT_STREQ(block.Text(NAME), "rand");
    EXPECT_EQ(block.Node(PICKED), nullptr);
    EXPECT_EQ(block.Count(RIGS), 0);
    // What does not exist reads as nothing, and writing it does nothing.
    block.Set(99, 5);
    block.Set(NAME, 5);
    EXPECT_EQ(block.Int(99), 0);
    EXPECT_STREQ(block.Text(99), "");
    EXPECT_EQ(block.Node(RIGS, 0), nullptr);
    EXPECT_TRUE(owner.told.empty());
    IParamBlock2* first = owner.block;
    // A second call finds the block in place and keeps it instead of making another.
    ownerDesc.MakeAutoParamBlocks(&owner);
    EXPECT_EQ(owner.block, first);
}

TEST_F(ParamBlock, TellsAccessorAndOwnerOfEachChange) {
    block.Set(LENGTH, 5000);
    EXPECT_EQ(block.Int(LENGTH), 1000);  // kept in its range
    EXPECT_EQ(accessor.seen, 1000);
    EXPECT_EQ(accessor.owner, &owner);
    // The new text lies in the storage it is to replace, so it must be copied before that is
    // freed. Writing an equal text still counts as a change and is told.
    block.Set(NAME, block.Text(NAME));  // its own text
    EXPECT_STREQ(block.Text(NAME), "rand");
    using Told = std::vector<std::pair<int, int>>;
    EXPECT_EQ(owner.told, (Told{{MESSAGE_CHANGED, LENGTH}, {MESSAGE_CHANGED, NAME}}));
}

TEST_F(ParamBlock, KeepsTargetsAliveThroughUndo) {
    int alive = 0;
    ReferenceTarget* parts[] = {new Part(&alive), new Part(&alive), new Part(&alive)};
    block.Append(PARTS, 3, parts);
    block.Set(KEEPER, parts[2]);

    theHold.Begin();
    // Takes out entries 0 and 1, which leaves parts[2]. The insertion puts the same target in
    // front of it, so the table holds it twice.
    block.Remove(PARTS, 0, 2);
    block.Insert(PARTS, 0, 1, &parts[2]);
    theHold.Accept("edit");
    EXPECT_EQ(block.Count(PARTS), 2);
    EXPECT_EQ(block.Target(PARTS, 0), parts[2]);
    // The undo step holds the two parts that were taken out.
    EXPECT_EQ(alive, 3);

    ASSERT_TRUE(theHold.Undo());
    ASSERT_EQ(block.Count(PARTS), 3);
    for (int i = 0; i < 3; ++i) EXPECT_EQ(block.Target(PARTS, i), parts[i]) << i;
    ASSERT_TRUE(theHold.Redo());
    EXPECT_EQ(block.Count(PARTS), 2);
    theHold.ClearUndo();
    // With the step gone nobody holds the first two parts. The third survives the clearing of the
    // table below because KEEPER still refers to it.
    EXPECT_EQ(alive, 1);
    block.Clear(PARTS);
    EXPECT_EQ(alive, 1);
    // The cast chooses the overload for targets; a bare nullptr would fit more than one pointer
    // type.
    block.Set(KEEPER, static_cast<ReferenceTarget*>(nullptr));
    EXPECT_EQ(alive, 0);
}

// A deleted node empties its entry but doesn't shorten the table, so the indices of the others
// stay valid until the owner removes the entry itself.
TEST_F(ParamBlock, DeletedNodesLeaveEmptyEntriesUntilUndo) {
    INode* nodes[] = {NewNode(), NewNode()};
    block.Append(RIGS, 2, nodes);
    block.Set(PICKED, nodes[1]);
    owner.told.clear();

    theHold.Begin();
    nodes[1]->Delete(0, false);
    // The casts make a pair of two ints, the type that told holds.
    EXPECT_EQ(owner.told.back(), std::pair(int(MESSAGE_NODE_ENTRY_EMPTIED), int(PICKED)));
    EXPECT_EQ(block.Count(RIGS), 2);
    EXPECT_EQ(block.Node(RIGS, 1), nullptr);
    EXPECT_EQ(block.Node(PICKED), nullptr);
    // Lies in the same step as the deletion, so one undo has to bring back both the entry and the
    // node in it.
    block.Remove(RIGS, 1, 1);  // as owners do
    theHold.Accept("delete");

    ASSERT_TRUE(theHold.Undo());
    ASSERT_EQ(block.Count(RIGS), 2);
    EXPECT_EQ(block.Node(RIGS, 1), nodes[1]);
    EXPECT_EQ(block.Node(PICKED), nodes[1]);
    ASSERT_TRUE(theHold.Redo());
    EXPECT_EQ(block.Count(RIGS), 1);
    EXPECT_EQ(block.Node(PICKED), nullptr);
}

TEST_F(ParamBlock, CopiesAreIndependent) {
    int alive = 0;
    ReferenceTarget* part = new Part(&alive);
    INode* node = NewNode();
    block.Set(LENGTH, 7);
    block.Set(NAME, "walk");
    block.Set(PICKED, node);
    block.Append(PARTS, 1, &part);
    DefaultRemapDir remap;
    // Maps the part to itself, so the copied block refers to the same part and not to a copy of
    // it.
    remap.AddClone(part, part);  // parts are shared
    Owner other;
    // Takes the place of the block that other got when it was built.
    other.ReplaceReference(0, remap.CloneRef(&block));
    block.Set(LENGTH, 8);
    block.Set(NAME, "run");
    // Leaves other as the part's last keeper. As a local declared after alive, other is destroyed
    // first, so the part can still count itself out.
    block.Clear(PARTS);
    EXPECT_EQ(other.block->Int(LENGTH), 7);
    EXPECT_STREQ(other.block->Text(NAME), "walk");
    EXPECT_EQ(other.block->Node(PICKED), node);
    EXPECT_EQ(other.block->Target(PARTS, 0), part);
}

}  // namespace
