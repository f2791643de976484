// What the block of host objects in a motion file is made of. Everything goes through FileStream.
#pragma once

#include <string>

namespace kavel {

struct HostObjectRecord;
struct SubAnimRecord;

void WriteHostObjectElement(const std::string& name, const HostObjectRecord& record);
void WriteCarrierElement(const std::string& name, const SubAnimRecord& record);
void WriteSceneElement(float figureHeight, const std::string& path);  // a scene file

}  // namespace kavel
