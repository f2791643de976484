// Open, merge, save and reset: what stands behind the scene operations of the core interface.
#pragma once

#include <map>
#include <string>

#include "platform/host/base/ids.h"
#include "platform/host/core/published.h"

class INode;

// While objects come in and their references are made, the host evaluates nothing, redraws nothing and sends
// no messages of its own. False again before the post-load callbacks run, which may merge another file.
bool SceneIsLoading();

// Why the last scene operation answered false, in one line without the file's name.
const std::string& SceneFileError();

// Deletes everything that belongs to the scene. The undo stack goes first.
void ClearScene();

// Where the scene was last opened from or saved to; empty for a new one.
const std::string& SceneFolder();

// External references between scenes.
constexpr Interface_ID XREF_MANAGER_INTERFACE(0x38575E56, 0x3B852A63);

struct XRefRecord {
    static constexpr unsigned MERGE_TRANSFORMS = 1u << 6;
    unsigned flags = 0;
};

class IXRefManager : public BaseInterface {
  public:
    Interface_ID GetID() override { return XREF_MANAGER_INTERFACE; }
    bool MergeTransforms() { return false; }
    XRefRecord* Record(INode* node);  // null when the node is not referenced
    // The node comes from another scene from now on. Its record lives as long as the node.
    XRefRecord& MarkReferenced(INode& node);

  private:
    std::map<int, XRefRecord> records;  // by the node's handle, which no other node ever has
};

// Answered by a rig's centre-of-mass controller under this id.
constexpr unsigned long SYSTEM_XREF_INTERFACE = 0x1066;

class ISystemXRef {
  public:
    virtual void PrepareForXRef() = 0;
    virtual void ClearXRefState() = 0;
    virtual void TakeXRefFigure(INode* other) = 0;  // null: none

  protected:
    ~ISystemXRef() = default;
};
