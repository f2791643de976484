// The form of paths: taken with \ and /, handed out with /. The folders that the host keeps for its users are
// Interface::Folder's.
#pragma once

#include <string>
#include <vector>

// Where the plug-in's settings live. Until somebody chooses a folder it is a temporary one, so that tests
// share nothing; the program chooses the user's before it opens the plug-in. False when the folder cannot be
// made.
bool ChooseSettingsFolder(const std::string& folder);

class IPathConfigMgr {
  public:
    static IPathConfigMgr& Get();

    std::string Normalise(const std::string& path) const;  // empty stays empty; twice gives the same
    std::string Absolute(const std::string& path) const;
};

// folder: without the last separator; extension: with its dot. Null outputs are skipped.
void SplitFilename(const std::string& path, std::string* folder, std::string* name, std::string* extension);
bool DoesFileExist(const char* path);
// Where a file lies that came to one of the folders, with those around it: "/former/clips/walk.kav" as
// "clips/walk.kav", or else as "walk.kav". Empty: nowhere.
std::string FindMovedFile(const std::vector<std::string>& folders, const std::string& path);
