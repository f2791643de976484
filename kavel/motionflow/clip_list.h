// The clips of one motion flow, whether a rig's own or one that several rigs share. New ones stand in front.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "kavel/motionflow/snippet.h"

namespace kavel {

class Fingerprint;

class ClipList {
  public:
    int Count() const { return int(clips.size()); }
    Snippet* GetSnippet(int index) const;  // null outside the list
    Snippet* GetSnippetByName(const std::string& name) const;
    Snippet* GetSnippetById(int id) const;
    Transition* GetTransitionById(int id) const;  // of any clip
    int GetSnippetIndex(const Snippet* clip) const;

    Snippet& AddInFront(std::unique_ptr<Snippet> clip);
    void DeleteSnippet(int index);  // with all transitions that lead to it
    void DeleteAllSnippets() { clips.clear(); }

    // Names are unique, and tell upper and lower case apart.
    bool IsClipNameFree(const Snippet& clip, const std::string& name) const;
    void MakeClipNameUnique(Snippet& clip) const;  // appends a number
    std::string MakeNewClipName() const;           // for a clip without a file; empty when all are taken
    void NameClipFromFile(Snippet& clip) const;

    void ClearActiveTransitions();
    void ClearSelectedTransitions();
    void ClearRandomStartFlags();

    std::uint64_t GetFingerprint() const;  // of all that a path through the clips depends on

    // All at once, for who puts a list together.
    std::vector<std::unique_ptr<Snippet>> Release() { return std::exchange(clips, {}); }
    void Assign(std::vector<std::unique_ptr<Snippet>> list) { clips = std::move(list); }

    auto begin() const { return clips.begin(); }
    auto end() const { return clips.end(); }

  private:
    std::vector<std::unique_ptr<Snippet>> clips;
};

void AddWay(Fingerprint& print, const TranInfo& way);  // what a path takes of it

constexpr std::size_t kMaxClipNameLength = 259;

// The smallest number from 1 on that no name uses which begins with the base and goes on with a number; 0
// when all are taken. Upper and lower case don't matter.
int FirstFreeNumber(const std::string& base, const std::vector<std::string>& names);

}  // namespace kavel
