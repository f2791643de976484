// Map files as they are read.
#pragma once

#include <string>
#include <utility>
#include <vector>

using TrackMap = std::vector<std::pair<std::string, std::string>>;  // name in the file, name in the scene

bool ReadTrackMap(const char* path, TrackMap& map);  // false: no such file, or no map
bool ReadFileBytes(const char* path, std::string& bytes);
