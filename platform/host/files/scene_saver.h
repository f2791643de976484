// Writing the scene, or some of its nodes, as a scene file.
#pragma once

#include <string>
#include <vector>

class INode;

// withScene: the track-view tree too. A failure leaves the file as it was; error then says why.
bool SaveSceneFile(const std::string& path, const std::vector<INode*>& nodes, bool withScene,
                   std::string& error);
