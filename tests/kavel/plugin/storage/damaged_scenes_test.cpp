// Scenes that were damaged, or put together wrongly, though their checksum is right: each rig of them opens
// whole, or the user is told.
#include <algorithm>
#include <cstring>
#include <deque>
#include <functional>
#include <random>
#include <utility>

#include "kavel/engine/rig/skeleton_record.h"
#include "kavel/footsteps/footprint_control.h"
#include "kavel/plugin/controllers/slave_control.h"
#include "kavel/plugin/extra_tracks/sub_anims.h"
#include "kavel/plugin/master/rig_lookup.h"
#include "kavel/plugin/modes/figure_mode.h"
#include "platform/host/controllers/control.h"
#include "tests/fixtures/damage.h"
#include "tests/kavel/plugin/master/rig_scene.h"

namespace kavel {
namespace {

using Data = std::vector<uint8_t>;

// The chunks of an object's data, headers included.
std::vector<Data> ChunksOf(std::span<const uint8_t> data) {
    // A chunk is two bytes of id, four bytes of length and then the content, and the length does
    // not count those six bytes: a length of 64 makes a chunk of 70. Chunks nested in another stay
    // inside it. The data has to be intact, as the length is taken at its word.
    std::vector<Data> chunks;
    // Fewer than six bytes can't hold a header and end the list.
    while (data.size() >= 6) {
        uint32_t length;
        std::memcpy(&length, data.data() + 2, sizeof length);
        const std::span<const uint8_t> chunk = data.first(6 + length);
        chunks.emplace_back(chunk.begin(), chunk.end());
        data = data.subspan(chunk.size());
    }
    return chunks;
}

// SaveRigs makes the good scene once, as bytes and as contents. A test then copies the contents,
// spoils the copy, by DamageScene or by hand, and passes it to Opens, which writes it as a file
// and opens it. The contents only view their data, so the bytes they point to are kept alive in
// members.
class DamagedScenes : public RigScene {
  protected:
    // Tells what it did.
    std::string DamageScene(SceneContents& scene, std::mt19937& random) {
        // Gives a random index, so what it picks from must not be empty.
        const auto pick = [&](auto& from) { return random() % from.size(); };
        // Each class as often as the others.
        std::map<uint32_t, std::vector<std::size_t>> classes;
        for (std::size_t i = 0; i < scene.objects.size(); ++i)
            classes[scene.objects[i].type.id.a ^ scene.objects[i].type.superClass].push_back(i);
        // The class is drawn first and one of its objects second. A class with a single object is
        // thus hit as often as one with fifty.
        const auto& places = std::next(classes.begin(), long(pick(classes)))->second;
        const std::size_t at = places[pick(places)];
        StoredObject& object = scene.objects[at];
        const std::string of =
            " of object " + std::to_string(at) + ", class " + std::to_string(object.type.id.a);
        // Of the eight kinds, 0 changes a reference, 1 and 2 exchange objects, 3 to 5 work on
        // chunks, and 6 and 7 both damage bytes. Kind 0 on an object without references falls
        // through to the chunks and exchanges two of them.
        const std::size_t kind = random() % 8;
        if (kind == 0 && !object.references.empty()) {
            object.references[pick(object.references)] = int32_t(pick(scene.objects));
            return "another reference" + of;
        }
        if (kind == 1) {
            // The other object may be the same one, and then nothing changes.
            StoredObject& other = scene.objects[pick(scene.objects)];
            // Type and data move while the references stay, so each object is left with the
            // references of the other.
            std::swap(object.type, other.type);
            std::swap(object.data, other.data);
            return "data in each other's place" + of + " and class " + std::to_string(other.type.id.a);
        }
        if (kind == 2) {
            StoredObject& other = scene.objects[pick(scene.objects)];
            // References are numbers of places in this list. After the exchange, whoever referred
            // to one of the objects finds the other.
            std::swap(object, other);
            return "in each other's place" + of + " and class " + std::to_string(other.type.id.a);
        }
        if (kind < 6) {
            std::vector<Data> chunks = ChunksOf(object.data);
            if (chunks.empty()) return "nothing";
            const std::size_t from = pick(chunks), to = pick(chunks);
            std::string what = "chunk " + std::to_string(chunks[from][0] + 256 * chunks[from][1]);
            if (kind == 3) {
                chunks.erase(chunks.begin() + long(from));
                what += " missing";
            } else if (kind == 4) {
                // The copy is made before the insertion shifts the chunks. It ends up in front of
                // the chunk that was at that place.
                chunks.insert(chunks.begin() + long(to), Data(chunks[from]));
                what += " again at " + std::to_string(to);
            } else {
                std::swap(chunks[from], chunks[to]);
                what += " exchanged for the one at " + std::to_string(to);
            }
            // The object only points to its data, so the new bytes go into a member that outlives
            // this call.
            Data& data = kept.emplace_back();
            for (const Data& chunk : chunks) data.insert(data.end(), chunk.begin(), chunk.end());
            object.data = data;
            return what + of;
        }
        if (object.data.size() < 8) return "nothing";
        Data& data = kept.emplace_back(object.data.begin(), object.data.end());
        const std::string what = Damage(data, random);
        object.data = data;
        return what + of;
    }

    void SaveRigs() {
        // Both rigs are made before the loop begins, so each gets its Xtra in a scene that has the
        // two of them.
        for (KavMaster* rig : {&MakeMovingRig({.fingers = 1, .toes = 1, .props = {1}}),
                               &MakeWalkingRig(2, {.fingers = 1, .toes = 1})}) {
            EnterFigureMode(*rig);
            ASSERT_TRUE(rig->CreateXtra(2, "Horn"));
            ExitFigureMode(*rig, true);
        }
        ASSERT_TRUE(core->SaveScene(path.c_str()));
        // The contents read on the next line point into this string, so it is a member and must
        // not be changed while they are in use.
        bytes = Bytes();
        whole = ContentsOf(bytes);
    }

    // Afterwards it can be shown and saved, whatever is in it. False: the host refuses the file, and tells
    // why.
    bool Opens(const SceneContents& scene) {
        Write(scene);
        // Empties the log, so that isTold speaks of this opening alone.
        User::Reset();
        if (!core->OpenScene(path.c_str())) return false;
        // Read before redrawing and saving, whose messages would otherwise count as well. If the
        // host refuses the file it keeps its former value, so it is to be read only after a true
        // result.
        isTold = !User::log.empty();
        core->RedrawAll();
        EXPECT_TRUE(core->SaveScene(path.c_str())) << SceneFileError();
        return true;
    }

    std::string bytes;
    SceneContents whole;
    // A deque, because adding to it leaves the elements already in it where they are, and scene
    // objects point to their bytes.
    std::deque<Data> kept;
    bool isTold = false;
};

// False as soon as one node of a rig has no master, or a master without a record. Other nodes
// don't count, so a scene without rigs passes.
bool IsEveryNodeMoved() {
    for (INode* node : GetCOREInterface()->Root()->Subtree()) {
        const KavMaster* master = GetNodeMaster(node);
        if (IsRigNode(node) && (!master || !master->records.record)) return false;
    }
    return true;
}

TEST_F(DamagedScenes, OpenWithWholeRigsOrAWord) {
    constexpr int FIRST = 1100, SCENES = 40;
    SaveRigs();
    // Each seed, 1100 to 1139, is one scene. The seed is in the trace, so a failing scene can be
    // made again by itself.
    for (int seed = FIRST; seed < FIRST + SCENES; ++seed) {
        std::mt19937 random(seed);
        SceneContents scene = whole;
        // The damage is done inside this expression: without the trace the scene would be opened
        // whole.
        SCOPED_TRACE(std::to_string(seed) + ": " + DamageScene(scene, random));
        if (Opens(scene)) {
            EXPECT_TRUE(IsEveryNodeMoved() || isTold);
        }
    }
}

TEST_F(DamagedScenes, TakeOnlyWhatFits) {
    SaveRigs();
    // The class has to be in the scene, as the result of the search is used without a check.
    const auto first = [](SceneContents& scene, Class_ID id) -> StoredObject& {
        return *std::ranges::find(scene.objects, id,
                                  [](const StoredObject& object) { return object.type.id; });
    };
    // Looked up in the whole scene. The number is also right for its copies, since these cases
    // don't reorder the objects.
    const auto placeOf = [&](Class_ID id) {
        return int32_t(std::ranges::find(whole.objects, id, [](auto& object) { return object.type.id; }) -
                       whole.objects.begin());
    };
    const Class_ID master = CollectSceneRigs()[0]->ClassID();
    // Appends a second copy of the chunk to the data of each rig, behind all the others.
    const auto repeatChunk = [&](SceneContents& scene, int id) {
        for (StoredObject& object : scene.objects) {
            if (!(object.type.id == master)) continue;
            Data& data = kept.emplace_back(object.data.begin(), object.data.end());
            for (const Data& chunk : ChunksOf(object.data))
                if (chunk[0] + 256 * chunk[1] == id) data.insert(data.end(), chunk.begin(), chunk.end());
            // Shows that the rig had such a chunk. If it had none, the case would test an
            // undamaged scene.
            EXPECT_GT(data.size(), object.data.size());
            object.data = data;
        }
    };
    // Besides the damage, each case says whether the user has to hear of it. Some misfits are
    // dropped without a word.
    struct {
        const char* what;
        bool isTold;
        std::function<void(SceneContents&)> damage;
    } const cases[] = {
        {"a track of the centre of mass without its master", true,
         [&](SceneContents& scene) { first(scene, SLAVE_CONTROL_CLASS_ID).references[0] = -1; }},
        {"steps without their master", true,
         [&](SceneContents& scene) { first(scene, FOOTPRINT_CONTROL_CLASS_ID).references[0] = -1; }},
        {"a transform as an extra position", false,
         [&](SceneContents& scene) {
             first(scene, SUB_ANIMS_CLASS_ID).references[3] = placeOf(FOOTPRINT_CONTROL_CLASS_ID);
         }},
        {"the nodes of Xtras twice", true, [&](SceneContents& scene) { repeatChunk(scene, 0x205); }},
        {"keys of an arm behind the last layer", false,
         [&](SceneContents& scene) { repeatChunk(scene, 308); }},
    };
    for (const auto& damaged : cases) {
        SCOPED_TRACE(damaged.what);
        SceneContents scene = whole;
        damaged.damage(scene);
        ASSERT_TRUE(Opens(scene)) << SceneFileError();
        EXPECT_EQ(isTold, damaged.isTold);
        // The good scene is opened after each damaged one and must give no message, so nothing of
        // the damage may linger in the plugin.
        ASSERT_TRUE(Opens(whole));
        EXPECT_FALSE(isTold);
    }
}

}  // namespace
}  // namespace kavel
