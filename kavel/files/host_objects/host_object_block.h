// The host's own objects at the end of a motion file, through FileStream.
#pragma once

#include "kavel/files/section_result.h"

class INode;

namespace kavel {

class HostObjectAnims;

void WriteHostObjectBlock(HostObjectAnims& table);              // evaluates the rig at many times
void WriteHostObjectBlockAsRead(const HostObjectAnims& table);  // from another file, and not merged since
SectionResult ReadHostObjectBlockTag(HostObjectAnims& table, int tag);

// Before writing: takes the rig's own nodes out, and tells which objects the limbs and the head follow.
void NormaliseIKObjectRoles(HostObjectAnims& table);
INode* KavMasterCheck(const HostObjectAnims& table);  // the first object that depends on the rig

}  // namespace kavel
