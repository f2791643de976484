// What stands behind the handles. For the layer's own sources.
#pragma once

#include <memory>
#include <unordered_map>

// A number that no other handle has or will have.
void* NewHandle();

// Records by handle. Tables are made on first use and never destroyed, since the plug-in may use its
// handles until its last static object is gone.
template <class Handle, class Record>
class HandleTable {
  public:
    Handle Add(std::shared_ptr<Record> record) {
        Handle handle = reinterpret_cast<Handle>(NewHandle());
        records.emplace(handle, std::move(record));
        return handle;
    }
    // The caller may keep the pointer over a call that could delete the record.
    std::shared_ptr<Record> Find(Handle handle) const {
        auto found = records.find(handle);
        return found == records.end() ? nullptr : found->second;
    }
    bool Remove(Handle handle) { return records.erase(handle) != 0; }

  private:
    std::unordered_map<Handle, std::shared_ptr<Record>> records;
};
