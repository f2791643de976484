/*
 * Checks how a file name becomes an asset with a stable id, and how that asset is traced to a file
 * on disk. Ids come from the one asset manager and must survive the way through text, whichever
 * separator the path uses. The lookups create empty files in the host's temporary and clips
 * folders, because existence alone decides whether a path is found. The last tests call the
 * underlying search for moved files and the splitting of paths directly.
 */
#include "platform/host/files/assets.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <filesystem>
#include <string>

#include "platform/host/core/core_interface.h"
#include "platform/host/files/folders.h"
#include "platform/windows/runtime.h"

namespace {

TEST(Assets, TheSameFileHasTheSameIdHoweverItIsWritten) {
    IAssetManager& manager = IAssetManager::Get();
    AssetUser clip = manager.AssetFor("clips\\walk.kav");
    EXPECT_EQ(clip.Id(), manager.AssetFor("clips/walk.kav").Id());
    EXPECT_NE(clip.Id(), manager.AssetFor("clips/run.kav").Id());
    // The name keeps the spelling with which the asset was first requested, even after a request
    // with the other separator.
    EXPECT_STREQ(clip.FileName(), "clips\\walk.kav");
    EXPECT_TRUE(manager.AssetFor("").Id().IsNone());

    ASSERT_TRUE(manager.IsAssetId(clip.IdText()));
    EXPECT_EQ(manager.AssetById(clip.IdText()).Id(), clip.Id());
    // Neither nothing, a path, a short id nor one of full length with a G among its hex digits
    // counts as an id; looking one up gives an empty asset.
    for (const char* text : {"", "clips/walk.kav", "{12}", "{00000000-0000-0000-0000-00000000000G}"}) {
        EXPECT_FALSE(manager.IsAssetId(text)) << text;
        EXPECT_FALSE(manager.AssetById(text)) << text;
    }
}

TEST(Assets, FullPathNeedsAFileThatExists) {
    std::string path = GetCOREInterface()->Folder(Interface::FOLDER_TEMPORARY) + "/clip.kav";
    AssetUser asset = IAssetManager::Get().AssetFor(path.c_str());
    std::string found = "before";
    EXPECT_FALSE(asset.FullPath(found));
    // A failed lookup must leave the caller's string alone.
    EXPECT_EQ(found, "before");
    std::fclose(OpenFile(path.c_str(), "wb"));
    EXPECT_TRUE(asset.FullPath(found));
    EXPECT_EQ(found, path);
    EXPECT_FALSE(IAssetManager::Get().AssetFor("no such clip.kav").FullPath(found));
}

TEST(Assets, FullPathFindsAFileThatWasMovedToTheClips) {
    const std::string path = GetCOREInterface()->Folder(Interface::FOLDER_CLIPS) + "/moved clip.kav";
    std::fclose(OpenFile(path.c_str(), "wb"));
    for (const char* former : {"/no/such/folder/moved clip.kav", "folder/moved clip.kav"}) {
        std::string found;
        EXPECT_TRUE(IAssetManager::Get().AssetFor(former).FullPath(found)) << former;
        EXPECT_EQ(found, path);
    }
    // The clips folder is searched by bare file name, so a file left there would answer later
    // requests for it.
    RemoveFile(path.c_str());
}

// The longest tail of the old path that exists wins: fast/walk.kav is preferred to walk.kav,
// though both are there. No slow folder exists, so that path falls back to walk.kav.
TEST(Folders, AMovedFileIsFoundWithThoseAroundIt) {
    const std::string folder = GetCOREInterface()->Folder(Interface::FOLDER_TEMPORARY);
    std::filesystem::create_directories(folder + "/fast");
    for (const char* file : {"/fast/walk.kav", "/walk.kav"})
        std::fclose(OpenFile((folder + file).c_str(), "wb"));
    for (const auto& [path, place] : {std::pair("/former/fast/walk.kav", "/fast/walk.kav"),
                                      std::pair("C:\\former\\slow\\walk.kav", "/walk.kav")})
        EXPECT_EQ(FindMovedFile({"/no/such/folder", folder}, path), folder + place);
    EXPECT_EQ(FindMovedFile({folder}, "/former/fast/run.kav"), "");
}

// The extension starts at the last dot of the name and includes it, so walk.run.kav splits into
// walk.run and .kav. Dots in the folder don't count, and backslashes in it come back as slashes.
TEST(Folders, SplitFilenameTakesBothSeparators) {
    struct Case {
        const char *path, *folder, *name, *extension;
    };
    for (const Case& c :
         {Case{"C:\\clips/walk.run.kav", "C:/clips", "walk.run", ".kav"}, Case{"walk", "", "walk", ""},
          Case{"a.b/walk", "a.b", "walk", ""}, Case{"/walk.", "", "walk", "."}}) {
        std::string folder, name, extension;
        SplitFilename(c.path, &folder, &name, &extension);
        EXPECT_EQ(folder, c.folder) << c.path;
        EXPECT_EQ(name, c.name) << c.path;
        EXPECT_EQ(extension, c.extension) << c.path;
    }
}

}  // namespace
