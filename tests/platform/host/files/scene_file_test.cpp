/*
 * Saves a small scene, opens or merges the file again and compares what comes back, then feeds the
 * loader damaged and hostile content. The test classes stand in for plug-ins: their descriptors
 * register them with the class directory, the loader creates them from there, and their callbacks
 * write to the shared list steps, from which the order of a load is read. The fixture builds the
 * scene, describes it as text for comparison and empties the host afterwards. Some tests edit the
 * bytes directly and so depend on the layout: a header of 20 bytes, then nested chunks.
 */
#include "platform/host/files/scene_file.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <string>
#include <vector>

#include "platform/host/base/tab.h"
#include "platform/host/controllers/control.h"
#include "platform/host/controllers/keyed_controllers.h"
#include "platform/host/controllers/list_controller.h"
#include "platform/host/core/class_desc.h"
#include "platform/host/core/core_interface.h"
#include "platform/host/core/notify.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/edit/animate.h"
#include "platform/host/edit/hold.h"
#include "platform/host/files/assets.h"
#include "platform/host/files/scene_container.h"
#include "platform/host/files/scene_stream.h"
#include "platform/host/scene/node.h"
#include "platform/host/scene/node_monitor.h"
#include "platform/host/scene/object.h"
#include "platform/host/scene/param_block.h"
#include "platform/host/track_view/track_tree.h"
#include "platform/windows/runtime.h"

namespace {

// What happens during a load, in its order.
std::vector<std::string> steps;

// A rig in small: the system watches its node and holds a parameter block; the node's controller refers to
// the system and has a list for extra tracks.
class System : public ReferenceTarget {
  public:
    System();
    // Must happen here and not in a base destructor: by then the virtual reference methods would
    // no longer be the ones of this class.
    ~System() override { DeleteAllRefsFromMe(); }
    unsigned SuperClassID() override { return SUPER_CLASS_SYSTEM; }
    Class_ID ClassID() override { return {0x5157, 1}; }
    int NumRefs() override { return 2; }
    ReferenceTarget* GetReference(int i) override {
        if (i == 0) return block;
        return i == 1 ? monitor : nullptr;
    }
    // The casts turn a target of the wrong kind into null, so a file that names some other object
    // here leaves the member empty instead of mistyped.
    void SetReference(int i, ReferenceTarget* target) override {
        if (i == 0) block = dynamic_cast<IParamBlock2*>(target);
        if (i == 1) monitor = dynamic_cast<NodeMonitor*>(target);
    }
    // The monitor reports through this message. When it does so is no part of the order under
    // test, so that test removes the entry.
    int NotifyRefChanged(Interval, ReferenceTarget*, unsigned, int message) override {
        if (message == MESSAGE_MONITOR_NODE_SET) steps.push_back("node reported");
        return REFERENCE_SUCCEEDED;
    }
    IOResult Load(ILoad*) override {
        steps.push_back("load system");
        return IO_ERROR;  // the load goes on all the same
    }
    IParamBlock2* block = nullptr;
    NodeMonitor* monitor = nullptr;
};

// Carries the three kinds of link a file must restore: real references, a bare node pointer, and
// an asset. The host stores the first; Save and Load look after the other two.
class RigControl : public Control {
  public:
    ~RigControl() override { DeleteAllRefsFromMe(); }
    unsigned SuperClassID() override { return SUPER_CLASS_TRANSFORM; }
    Class_ID ClassID() override { return {0x5157, 2}; }
    int NumRefs() override { return 2; }
    ReferenceTarget* GetReference(int i) override {
        if (i == 0) return system;
        return i == 1 ? extra : nullptr;
    }
    // Noted only during a load, so the list shows that references arrive after Load has run, 0
    // before 1.
    void SetReference(int i, ReferenceTarget* target) override {
        if (i == 0) system = dynamic_cast<System*>(target);
        if (i == 1) extra = dynamic_cast<Control*>(target);
        if (SceneIsLoading()) steps.push_back("reference " + std::to_string(i));
    }
    IOResult Save(ISave* save) override {
        save->StartChunk(1);
        // A plain pointer can't be written, so the node's id in this file stands for it. A node
        // that isn't saved along has a negative id, which Load takes as no partner.
        save->Write(save->IdOf(partner));
        save->WriteText(clip.IdText());
        save->FinishChunk();
        return IO_OK;
    }
    IOResult Load(ILoad* load) override {
        steps.push_back("load control");
        int id = -1;
        std::string text;
        // The reads mirror Save: first the id, then the text of the asset.
        if (load->NextChunk() != IO_OK || load->Read(id) != IO_OK || load->ReadText(text) != IO_OK)
            return IO_ERROR;
        // The loader gets the address of the member, not the other way round, so it can fill in
        // the node later than this call. Until then partner must not be used.
        if (id >= 0) load->PatchNode(id, &partner);
        clip = IAssetManager::Get().AssetById(text.c_str());
        load->LeaveChunk();
        load->AddPostLoad(new Repair(this));
        return IO_OK;
    }
    // Called when the control arrives by merging; the order expected for plain opening has no such
    // step.
    void SetupCallback() override { steps.push_back("set up"); }

    System* system = nullptr;
    Control* extra = nullptr;
    INode* partner = nullptr;
    AssetUser clip;

  private:
    // Deletes itself at the end of proc, so it must be made with new and run once.
    struct Repair : PostLoadCallback {
        explicit Repair(RigControl* control) : control(control) {}
        void proc(ILoad*) override {
            // The good entry needs two things at once: the system is already connected, and the
            // host no longer counts as loading. Either one missing changes the text and fails the
            // order test.
            steps.push_back(control->system && !SceneIsLoading() ? "post load"
                                                                 : "post load without a system");
            delete this;
        }
        RigControl* control;
    };
};

// One for the whole scene, below the root of the track view.
class Holder : public Control {
  public:
    Holder() { ++count; }
    ~Holder() override { --count; }
    unsigned SuperClassID() override { return SUPER_CLASS_FLOAT; }
    Class_ID ClassID() override { return {0x5157, 3}; }
    IOResult Save(ISave* save) override {
        save->StartChunk(1);
        save->WriteText(text.c_str());
        save->FinishChunk();
        return IO_OK;
    }
    IOResult Load(ILoad* load) override {
        steps.push_back("load holder");
        load->NextChunk();
        return load->ReadText(text);
    }
    std::string text;
    // Number of holders alive. It shows that resetting frees the holder and that merging doesn't
    // leave a second one behind.
    static inline int count = 0;
};

// Puts a test class into the class directory for as long as the descriptor lives, which is how the
// loader gets from a stored class id to an object.
template <class T>
struct Desc : ClassDesc2 {
    ReferenceTarget* Create(int loading) override {
        // Objects made by the tests themselves pass through here with loading at zero, or not at
        // all, and leave no entry.
        if (loading) steps.push_back(std::string("make ") + name);
        return new T;
    }
    const char* ClassName() override { return name; }
    unsigned SuperClassID() override { return superClass; }
    Class_ID ClassID() override { return id; }
    // Registering stands in the body, after the members are set, so the directory can already ask
    // for name and ids. The name is kept as a pointer and must outlive the descriptor, as a
    // literal does.
    Desc(const char* name, unsigned superClass, Class_ID id) : name(name), superClass(superClass), id(id) {
        ClassDirectory::Get().Add(this);
    }
    ~Desc() override { ClassDirectory::Get().Remove(this); }
    const char* name;
    unsigned superClass;
    Class_ID id;
};

// The ids must equal those the classes return from SuperClassID and ClassID. These objects come
// before settings, which takes the address of the first.
Desc<System> systemDesc("system", SUPER_CLASS_SYSTEM, {0x5157, 1});
Desc<RigControl> controlDesc("control", SUPER_CLASS_TRANSFORM, {0x5157, 2});
Desc<Holder> holderDesc("holder", SUPER_CLASS_FLOAT, {0x5157, 3});

enum { LENGTH, PICKED, NAME };
// MakeScene changes the length from 500 to 77, so a load that merely restored defaults would be
// noticed. The table needs its variable size because nodes are appended to it.
ParamBlockDesc2 settings(
    4, "Settings", 0, &systemDesc, ParamBlockDesc2::AUTO_CONSTRUCT, 0,
    {{.id = LENGTH, .name = "length", .value = 500},
     {.id = PICKED, .name = "picked", .type = ParamType::NodeTable, .flags = ParamDef::VARIABLE_SIZE},
     {.id = NAME, .name = "name", .type = ParamType::Text}});

// Defined down here because it needs systemDesc. It leaves block filled, so MakeScene can set
// parameters right after creating a system.
System::System() {
    systemDesc.MakeAutoParamBlocks(this);
}

constexpr Class_ID HOLDER_ENTRY(0x71, 0x45);

// The common reflected CRC-32, worked out bit by bit and apart from the code under test. The shift
// binds tighter than the exclusive or, so crc is shifted first. No bytes at all give 0.
uint32_t Crc32(const uint8_t* bytes, size_t size) {
    uint32_t crc = 0xFFFFFFFF;
    for (size_t i = 0; i < size; ++i) {
        crc ^= bytes[i];
        for (int bit = 0; bit < 8; ++bit) crc = crc >> 1 ^ (crc & 1 ? 0xEDB88320 : 0);
    }
    return ~crc;
}

// Makes length and checksum fit what follows the header.
void Correct(std::vector<uint8_t>& file) {
    // The header takes 20 bytes, with the length at 12 and the checksum at 16, and neither covers
    // the header itself. The file must have at least 20 bytes, or the subtraction wraps round.
    uint32_t length = static_cast<uint32_t>(file.size() - 20), crc = Crc32(file.data() + 20, length);
    std::memcpy(file.data() + 12, &length, 4);
    std::memcpy(file.data() + 16, &crc, 4);
}

class SceneFile : public testing::Test {
  protected:
    SceneFile() {
        steps.clear();
        RegisterNotification(NoteCode, this, NOTIFY_BEFORE_OPEN);
        RegisterNotification(NoteCode, this, NOTIFY_AFTER_OPEN);
    }
    // The host and the undo list outlive the test, so both are emptied for the next one.
    // Unregistering comes first, which keeps this clearing out of steps.
    ~SceneFile() override {
        UnRegisterNotification(NoteCode, this);
        host->NewScene();
        theHold.ClearUndo();
    }

    // Writes the bare code: 9 before opening and 10 after it.
    static void NoteCode(void*, NotifyRecord* record) { steps.push_back(std::to_string(record->code)); }

    // The class asked for must be an object class, as the cast isn't checked. Without a parent the
    // node stays directly below the root.
    INode* NewNode(const char* name, INode* parent = nullptr, unsigned superClass = SUPER_CLASS_DUMMY,
                   Class_ID id = DUMMY_CLASS) {
        INode* node = host->NewNode(static_cast<Object*>(ClassDirectory::Get().NewObject(superClass, id)));
        node->SetName(name);
        if (parent) parent->Attach(node, false);
        return node;
    }

    // A rig of two nodes, an animated chain of host nodes, and a holder in the track view.
    void MakeScene() {
        auto* system = new System;
        auto* control = new RigControl;
        control->extra = nullptr;
        // References are set through ReplaceReference, which also registers the dependency;
        // assigning the member would skip that.
        control->ReplaceReference(0, system);
        control->ReplaceReference(1, CreatePositionList());
        INode* hip = NewNode("hip");
        hip->SetController(control);
        INode* foot = NewNode("foot", hip, SUPER_CLASS_GEOMETRY, BOX_CLASS);
        // A bare pointer, no reference, which is why the control has to save it itself.
        control->partner = foot;
        control->clip = IAssetManager::Get().AssetFor("clips/walk.kav");
        auto* monitor = new NodeMonitor;
        system->ReplaceReference(1, monitor);
        // This closes a ring: the hip's controller refers to the system, whose monitor watches the
        // hip. The file has to restore it without taking it for a loop of references.
        monitor->Watch(hip);
        system->block->Set(LENGTH, 77);
        system->block->Set(NAME, "walk");
        system->block->Append(PICKED, 1, &foot);

        INode* chain = nullptr;
        // Stays in force to the end of the method, so each placement below sets a key.
        AnimateScope keys(true);
        for (const char* name : {"a", "b", "c"}) {
            chain = NewNode(name, chain);
            for (int frame : {0, 10, 20}) {
                // World places, even for nodes with a parent: at frame 10 each of the chain stands
                // at x = 10. The handle gives a height from 0 to 6, which helps to tell the nodes
                // apart.
                Matrix3 place = TranslationMatrix({float(frame), float(chain->Handle() % 7), 0});
                chain->SetWorldMatrix(frame * GetTicksPerFrame(), place);
            }
        }
        chain->SetHidden(true);
        auto* holder = new Holder;
        holder->text = "shared";
        ITrackViewNode* node = CreateITrackViewNode(false);
        host->TrackViewRoot()->AddNode(node, "Kavel", HOLDER_ENTRY);
        node->AddItem(holder, "GlobMain", HOLDER_ENTRY);
        // Not zero, so the test can see that the time comes back from the file.
        host->SetTime(480);
        // Building the scene leaves entries of its own, which would stand before those of the
        // load.
        steps.clear();
    }

    // Names, links, settings and places of all nodes.
    std::string Describe() {
        std::string text;
        // One line per node in scene order, such as "c<b hidden" and then its places, so a changed
        // order shows as well. Nodes below the root have nothing after the bracket.
        for (INode* node : SceneTree::Nodes()) {
            text += node->Name() + std::string("<") +
                    (node->Parent()->IsRoot() ? "" : node->Parent()->Name()) +
                    (node->Hidden() ? " hidden" : "");
            // At 160 ticks a frame, 700 lies between frames 4 and 5 and tests interpolation, while
            // 3200 is the last key at frame 20.
            for (int t : {0, 700, 3200}) {
                Point3 place = node->WorldMatrix(t).Translation();
                char numbers[100];
                // Three decimals hide rounding noise. Altered files can hold huge numbers: three
                // like 3e38, with 39 digits each before the point, exceed the buffer, and snprintf
                // then cuts the text.
                std::snprintf(numbers, sizeof numbers, " %.3f,%.3f,%.3f", place.x, place.y, place.z);
                text += numbers;
            }
            text += "\n";
        }
        return text;
    }

    std::vector<uint8_t> ReadFile() {
        std::FILE* file = OpenFile(path.c_str(), "rb");
        // Room for 1 MiB; the vector then shrinks to what was read, and a longer file would be cut
        // there.
        std::vector<uint8_t> bytes(1 << 20);
        bytes.resize(std::fread(bytes.data(), 1, bytes.size(), file));
        std::fclose(file);
        return bytes;
    }
    bool Open(const std::vector<uint8_t>& bytes) {
        std::FILE* file = OpenFile(path.c_str(), "wb");
        // An empty vector may have a null data pointer, so nothing is written and the file stays
        // empty. Closing it before OpenScene puts the bytes on disk.
        if (!bytes.empty()) std::fwrite(bytes.data(), 1, bytes.size(), file);
        std::fclose(file);
        return host->OpenScene(path.c_str());
    }

    // Must stay above path, whose initializer uses it.
    Interface* host = GetCOREInterface();
    std::string path = host->Folder(Interface::FOLDER_TEMPORARY) + "/scene.tavo";
};

TEST_F(SceneFile, ComesBackAsItWas) {
    MakeScene();
    std::string before = Describe();
    ASSERT_TRUE(host->SaveScene(path.c_str())) << SceneFileError();
    host->ResetScene();
    // Proves that the old scene is gone, so whatever is found below was made by the load.
    EXPECT_EQ(Describe(), "");
    EXPECT_EQ(Holder::count, 0);
    host->SetTime(0);

    ASSERT_TRUE(host->OpenScene(path.c_str())) << SceneFileError();
    EXPECT_EQ(Describe(), before);
    EXPECT_EQ(host->GetTime(), 480);
    auto* control = dynamic_cast<RigControl*>(host->FindNode("hip")->Controller());
    ASSERT_NE(control, nullptr);
    EXPECT_EQ(control->partner, host->FindNode("foot"));
    EXPECT_STREQ(control->clip.FileName(), "clips/walk.kav");
    EXPECT_EQ(control->extra->ClassID(), POSITION_LIST_CLASS_ID);
    ASSERT_NE(control->system, nullptr);
    EXPECT_EQ(control->system->monitor->Watched(), host->FindNode("hip"));
    EXPECT_EQ(control->system->block->Int(LENGTH), 77);
    EXPECT_STREQ(control->system->block->Text(NAME), "walk");
    EXPECT_EQ(control->system->block->Node(PICKED, 0), host->FindNode("foot"));
    ITrackViewNode* node = host->TrackViewRoot()->FindNode(HOLDER_ENTRY);
    ASSERT_TRUE(node && node->ItemCount() == 1);
    EXPECT_STREQ(node->ItemName(0), "GlobMain");
    EXPECT_EQ(dynamic_cast<Holder*>(node->Item(0))->text, "shared");
    // Opening leaves nothing to undo; an undo would otherwise reach into the scene that was
    // replaced.
    EXPECT_FALSE(theHold.Undo());

    std::vector<uint8_t> first = ReadFile();
    ASSERT_TRUE(host->SaveScene(path.c_str()));
    // Saving the loaded scene gives the same bytes, so neither ids nor order drift from one save
    // to the next.
    EXPECT_EQ(ReadFile(), first);
}

// Rigs rely on this order: see the loader.
TEST_F(SceneFile, LoadsInTheOrderThatRigsRelyOn) {
    MakeScene();
    ASSERT_TRUE(host->SaveScene(path.c_str()));
    steps.clear();
    ASSERT_TRUE(host->OpenScene(path.c_str()));
    std::erase(steps, "node reported");
    // All objects are made before the first one loads, so Load may already meet the others. The
    // control's references follow its own data, and post-load work waits until both are in place
    // but still precedes the closing notification.
    EXPECT_EQ(steps, (std::vector<std::string>{"9", "make holder", "make system", "make control",
                                               "load holder", "load system", "load control", "reference 0",
                                               "reference 1", "post load", "10"}));
}

TEST_F(SceneFile, MergesBesideTheSceneOrSkipsWhatItHas) {
    MakeScene();
    ASSERT_TRUE(host->SaveScene(path.c_str()));
    INode* own = host->FindNode("hip");

    ASSERT_TRUE(host->MergeScene(path.c_str(), Interface::MERGE_ALONGSIDE));
    // The five nodes of the scene and five from the file. The newcomers become the selection,
    // while looking up a name still finds the scene's own node.
    EXPECT_EQ(SceneTree::Nodes().size(), 10u);
    EXPECT_EQ(host->SelectedCount(), 5);
    EXPECT_EQ(host->FindNode("hip"), own);
    EXPECT_EQ(std::ranges::count(steps, "set up"), 1);
    EXPECT_EQ(Holder::count, 1);  // one for the scene

    // Twice, because after the merge there are two nodes of this name.
    host->FindNode("c")->Delete(0, false);
    host->FindNode("c")->Delete(0, false);
    // The scene still has hip, foot, a and b, so just c comes in, and it is hung below the b
    // already there.
    ASSERT_TRUE(host->MergeScene(path.c_str(), Interface::MERGE_SKIP));
    ASSERT_EQ(host->SelectedCount(), 1);
    EXPECT_STREQ(host->SelectedNode(0)->Name(), "c");
    EXPECT_EQ(host->SelectedNode(0)->Parent(), host->FindNode("b"));
}

TEST_F(SceneFile, SavesTheSelectionAlone) {
    MakeScene();
    INodeTab nodes;
    // The child c comes before its parent b on purpose: the link has to survive any order of
    // selection. The foot is left out, so pointers to it must come back null.
    for (const char* name : {"hip", "c", "b"}) {
        INode* node = host->FindNode(name);
        nodes.Append(1, &node);
    }
    host->SelectNodes(nodes, true);
    ASSERT_TRUE(host->SaveSelected(path.c_str()));
    host->ResetScene();
    ASSERT_TRUE(host->OpenScene(path.c_str()));
    ASSERT_EQ(SceneTree::Nodes().size(), 3u);
    EXPECT_EQ(host->FindNode("c")->Parent(), host->FindNode("b"));
    auto* control = dynamic_cast<RigControl*>(host->FindNode("hip")->Controller());
    EXPECT_EQ(control->partner, nullptr);
    EXPECT_EQ(control->system->block->Node(PICKED, 0), nullptr);
    EXPECT_EQ(host->TrackViewRoot()->NodeCount(), 0);

    EXPECT_FALSE(host->SaveSelected("/no such folder/scene"));
}

TEST_F(SceneFile, ARefusedFileLeavesTheSceneUntouched) {
    MakeScene();
    std::string before = Describe();
    ASSERT_TRUE(host->SaveScene(path.c_str()));
    const std::vector<uint8_t> good = ReadFile();
    // A refused file must fail for opening and merging alike. An empty list of steps means that no
    // object was made and not even the notification before opening was sent.
    auto refused = [&](const std::vector<uint8_t>& bytes, const char* why) {
        steps.clear();
        EXPECT_FALSE(Open(bytes)) << why;
        EXPECT_FALSE(host->MergeScene(path.c_str(), Interface::MERGE_ALONGSIDE)) << why;
        EXPECT_NE(SceneFileError(), "");
        EXPECT_TRUE(steps.empty()) << why;
        EXPECT_EQ(Describe(), before) << why;
    };
    refused({}, "empty");
    // One byte short of the header. The cases after it damage one thing each: byte 0 is in the
    // signature, byte 8 in the version, and the last byte is covered by the checksum.
    refused({good.begin(), good.begin() + 19}, "less than a header");
    refused({good.begin(), good.end() - 1}, "cut short");
    std::vector<uint8_t> bytes = good;
    bytes[0] ^= 1;
    refused(bytes, "signature");
    bytes = good;
    bytes[8] = 2;
    refused(bytes, "version");
    bytes = good;
    bytes.back() ^= 1;
    refused(bytes, "checksum");
    EXPECT_FALSE(host->OpenScene("no such file"));
}

TEST_F(SceneFile, RefusesWhatWouldExhaustTheStack) {
    // Deep enough that a reader calling itself once per level would run out of stack.
    constexpr int MANY = 200000;
    StoredObject list;
    list.type = {SUPER_CLASS_POSITION, POSITION_LIST_CLASS_ID};
    SceneContents nested;
    nested.ticksPerFrame = 160;
    nested.objects.assign(MANY, list);
    // Each object refers to the next, giving a single chain as deep as the file has objects.
    // WriteContainer supplies the header, so the contents get as far as the check of their
    // structure.
    for (int i = 0; i + 1 < MANY; ++i) nested.objects[i].references = {i + 1};
    EXPECT_FALSE(Open(WriteContainer(nested)));

    SceneContents tree;
    tree.ticksPerFrame = 160;
    // Entry i names i - 1 as its parent and the first has -1, for none, so the tree is one long
    // branch.
    for (int i = 0; i < MANY; ++i) tree.trackView.push_back({i - 1, "", {1, 2}, false, -1});
    EXPECT_FALSE(Open(WriteContainer(tree)));

    // The last object now points back to the first. The exact message shows that the loop is
    // recognised as such.
    nested.objects.back().references = {0};
    EXPECT_FALSE(Open(WriteContainer(nested)));
    EXPECT_EQ(SceneFileError(), "references form a loop");
}

// Every byte changed in turn, and the file cut at many places, with length and checksum put right: the
// readers behind the checksum must refuse or bear it.
TEST_F(SceneFile, BearsAnyContent) {
    MakeScene();
    ASSERT_TRUE(host->SaveScene(path.c_str()));
    const std::vector<uint8_t> good = ReadFile();
    host->HoldRedraw();
    // What the scene should read like at present: a refused file must not alter it, and an
    // accepted one replaces it.
    std::string now = Describe();
    int opened = 0, refused = 0;
    auto play = [&](std::vector<uint8_t> bytes) {
        Correct(bytes);
        if (!Open(bytes)) {
            ++refused;
            ASSERT_EQ(Describe(), now);
            return;
        }
        now = Describe();
        // Every twentieth file that opens is saved and opened again, as whatever the loader
        // accepts must also be fit to save and come back the same.
        if (++opened % 20 != 0) return;
        ASSERT_TRUE(host->SaveScene(path.c_str()));
        ASSERT_TRUE(host->OpenScene(path.c_str())) << "what it saved itself";
        ASSERT_EQ(Describe(), now);
    };
    // Begins behind the header, since Correct rewrites length and checksum anyway. A fatal failure
    // inside the lambda only leaves the lambda, so the loop has to ask for it.
    for (size_t i = 20; i < good.size() && !HasFatalFailure(); ++i) {
        SCOPED_TRACE(i);
        std::vector<uint8_t> changed = good;
        // Each differs from the original byte: 0x41 becomes 0x42, 0xC1 or 0xBE, depending on the
        // position.
        const uint8_t values[] = {uint8_t(good[i] + 1), uint8_t(good[i] ^ 0x80), uint8_t(~good[i])};
        changed[i] = values[i % 3];
        play(changed);
        // Keeps what stands before i; the first cut, at 20, leaves a bare header with a length of
        // zero.
        if (i % 4 == 0) play({good.begin(), good.begin() + i});
    }
    host->ReleaseRedraw();
    // Guards the test itself: if nearly all files went one way, the other path would hardly be
    // tried.
    EXPECT_GT(opened, 1000);
    EXPECT_GT(refused, 1000);
}

// References may name any object of the file: whoever gets one of the wrong kind does not take it.
TEST_F(SceneFile, BearsReferencesToAnyObject) {
    MakeScene();
    ASSERT_TRUE(host->SaveScene(path.c_str()));
    const std::vector<uint8_t> good = ReadFile();
    // Copies the four bytes because numbers in the file needn't be aligned.
    auto number = [&](const std::vector<uint8_t>& bytes, size_t at) {
        uint32_t value;
        std::memcpy(&value, bytes.data() + at, 4);
        return value;
    };
    std::vector<size_t> references;  // where they stand
    uint32_t objects = 0;
    // A chunk is a two-byte id, a four-byte length and the contents, so the next one starts 6
    // bytes plus that length further on. Chunks with id 4 are the objects, numbered from 0 as they
    // come.
    for (size_t at = 20; at < good.size(); at += 6 + number(good, at + 2)) {
        if (good[at] != 4) continue;
        ++objects;
        size_t end = at + 6 + number(good, at + 2);
        for (size_t part = at + 6; part < end; part += 6 + number(good, part + 2)) {
            if (good[part] != 7) continue;
            // The part holds a count at 6 and then four-byte object ids from 10 on: the second
            // reference stands at part + 14.
            for (uint32_t i = 0; i < number(good, part + 6); ++i) references.push_back(part + 10 + 4 * i);
        }
    }
    // Makes sure the walk found references; with none the loops below would pass without testing
    // anything.
    ASSERT_GT(references.size(), 20u);
    for (size_t at : references) {
        for (uint32_t id = 0; id < objects; ++id) {
            std::vector<uint8_t> bytes = good;
            std::memcpy(bytes.data() + at, &id, 4);
            Correct(bytes);
            // Either outcome is fine, so nothing is expected of the result. Describing an opened
            // scene visits its nodes and transforms, where a wrongly typed link would do harm.
            if (Open(bytes)) Describe();
        }
    }
}

}  // namespace
