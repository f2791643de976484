// Copies of objects that refer to each other. One directory spans one clone operation: whatever is copied in
// it is copied once, and the copies refer to each other as the originals do.
#pragma once

#include <unordered_map>
#include <vector>

class ReferenceTarget;

class RemapDir {
  public:
    virtual ~RemapDir() = default;

    // The copy of a target, the same on every call. Null for null; a node that is not being cloned answers
    // itself.
    virtual ReferenceTarget* CloneRef(ReferenceTarget* target) = 0;

    // Writes the copy of the original there, now or as soon as it exists. Without a copy the place keeps what
    // it holds. It lies in the new object or its tables, which must not move until the operation ends.
    virtual void PatchPointer(void** place, ReferenceTarget* original) = 0;

    // Told by BaseClone about each finished copy.
    virtual void AddClone(ReferenceTarget* original, ReferenceTarget* clone) = 0;
    virtual ReferenceTarget* FindClone(ReferenceTarget* original) = 0;  // null when there is none yet
};

class DefaultRemapDir : public RemapDir {
  public:
    ReferenceTarget* CloneRef(ReferenceTarget* target) override;
    void PatchPointer(void** place, ReferenceTarget* original) override;
    void AddClone(ReferenceTarget* original, ReferenceTarget* clone) override;
    ReferenceTarget* FindClone(ReferenceTarget* original) override;

  private:
    std::unordered_map<ReferenceTarget*, ReferenceTarget*> clones_;
    std::unordered_map<ReferenceTarget*, std::vector<void**>> waiting_;
};
