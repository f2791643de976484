// Scenes with rigs that go into a file and come back.
#pragma once

#include <cstdio>
#include <map>
#include <span>
#include <string>
#include <vector>

#include "platform/host/core/core_interface.h"
#include "platform/host/core/scene_time.h"
#include "platform/host/files/scene_container.h"
#include "platform/host/files/scene_file.h"
#include "platform/host/scene/node.h"
#include "platform/windows/runtime.h"
#include "tests/fixtures/rig_test.h"

// Base for tests that save a scene, perhaps change the file, and open it again. A test takes
// WherePlaced before and after and compares the two. To alter the file, it passes Bytes to
// ContentsOf, edits the contents and hands them to Write.
class RigScene : public RigTest {
  protected:
    const std::string path = core->Folder(Interface::FOLDER_TEMPORARY) + "/rigs.tavo";

    // Where every node of the scene is, by name, every five frames.
    using Places = std::map<std::string, std::vector<Matrix3>>;
    // Samples frames 0 to 60 in steps of 5, which gives 13 matrices for a node. Nodes of the same
    // name would share one list, so names have to be unique for the frame numbers in the failure
    // message to be right.
    Places WherePlaced() {
        Places places;
        const int frame = GetTicksPerFrame();
        for (int t = 0; t <= 60 * frame; t += 5 * frame)
            for (INode* node : core->Root()->Subtree())
                if (!node->IsRoot()) places[node->Name()].push_back(node->WorldMatrix(t));
        return places;
    }

    // Equal counts plus every expected name being found mean that neither scene has a node the
    // other lacks.
    static void ExpectSamePlaces(const Places& expected, const Places& found, float tolerance = 1e-2f) {
        ASSERT_EQ(expected.size(), found.size());
        for (const auto& [name, matrices] : expected) {
            ASSERT_TRUE(found.contains(name)) << name;
            for (size_t i = 0; i < matrices.size(); ++i)
                EXPECT_TRUE(matrices[i].Equals(found.at(name)[i], tolerance))
                    << Length(matrices[i].Translation() - found.at(name)[i].Translation()) << " apart "
                    << name << " at frame " << 5 * i;
        }
    }

    // Gives an empty string if the file cannot be opened. The file is read in binary mode, so that
    // no byte is translated.
    std::string Bytes() const {
        std::string bytes;
        std::FILE* file = OpenFile(path.c_str(), "rb");
        // The character is an int because EOF has to differ from every byte, 0xFF included.
        for (int c; file && (c = std::getc(file)) != EOF;) bytes.push_back(char(c));
        if (file) std::fclose(file);
        return bytes;
    }

    // What the file consists of. The bytes must outlive it.
    static SceneContents ContentsOf(const std::string& bytes) {
        SceneContents contents;
        std::string error;
        // The span only views the string and copies nothing.
        const std::span span(reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size());
        EXPECT_TRUE(ReadContainer(span, contents, error)) << error;
        return contents;
    }
    void Write(const SceneContents& contents) const { Write(WriteContainer(contents)); }
    void Write(const std::vector<uint8_t>& bytes) const {
        std::FILE* file = OpenFile(path.c_str(), "wb");
        std::fwrite(bytes.data(), 1, bytes.size(), file);
        std::fclose(file);
    }

    // Returns the bytes of the saved file after the scene was opened from it. Places go by name,
    // so those taken before this call can be compared with those taken after it.
    std::string SaveAndOpen() {
        EXPECT_TRUE(core->SaveScene(path.c_str())) << SceneFileError();
        EXPECT_TRUE(core->OpenScene(path.c_str())) << SceneFileError();
        return Bytes();
    }
};
