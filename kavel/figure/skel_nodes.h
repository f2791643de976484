// From a node to the body mesh that it shows.
#pragma once

class INode;

namespace kavel {

class SkelObject;

SkelObject* GetSkelObject(INode* node);  // null without a node or with another object

}  // namespace kavel
