// Copies of postures, poses and tracks, and the named collections that hold them. A copy has a rig of its
// own, so it outlives the one that it was taken from.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "kavel/engine/keys/key_track.h"
#include "kavel/engine/keys/part_ids.h"

class Bitmap;

namespace kavel {

struct SkeletonRecord;

enum CopyType : int { PostureCopy, PoseCopy, TrackCopy, CopyTypeCount };
constexpr bool IsCopyType(int type) {
    return type >= 0 && type < CopyTypeCount;
}

constexpr std::size_t kLongestCopyName = 255;

// As other plug-ins see a copy.
class IKavelCopy {
  public:
    virtual ~IKavelCopy() = default;
    virtual const char* GetName() = 0;           // holds until the next copy is asked
    virtual bool SetName(const char* name) = 0;  // false: longer than 255 characters
    virtual int GetCopyType() = 0;
};

class ICopyCollection {
  public:
    virtual ~ICopyCollection() = default;
    virtual const char* GetName() = 0;  // holds until the next collection is asked
    virtual bool SetName(const char* name) = 0;
    virtual int NumCopies(int type) = 0;
    virtual IKavelCopy* FindCopy(int type, const char* name, int& index) = 0;
    virtual IKavelCopy* GetCopy(int type, int index) = 0;
    virtual bool DeleteCopy(int type, int index) = 0;
    virtual void DeleteAllCopies(int type) = 0;
};

// Each copy and collection has its own number. Later ones have larger numbers.
int TakeCopyId();

// What a copy holds of one part of the rig.
struct CopiedPart {
    LinkSet linkMask;  // the links in the copy. A pose holds everything and has no masks
    int trackType = 0;
    int linkTrackCount = 0;         // 0: all links had their keys together
    TCBParams tcb[kMaxLinkTracks];  // how they moved: by link track, or all at first
};

// An extra track of a node at a time. The time of a posture or pose is 0.
struct SampleRecord {
    float x = 0;
    float y = 0;
    float z = 0;
    int time = 0;
};
using ExtraTrackSamples = std::map<std::pair<int, int>, std::vector<SampleRecord>>;  // by part and link

// Clones keep the number of the original: undo finds a copy by it.
class CopyInfo : public IKavelCopy {
  public:
    explicit CopyInfo(int copyType) : copyType(copyType) {}
    std::unique_ptr<CopyInfo> Clone() const { return std::make_unique<CopyInfo>(*this); }

    const char* GetName() override;
    bool SetName(const char* newName) override;
    int GetCopyType() override { return copyType; }

    bool GetLinkFlag(int part, int link) const;
    void SetLinkFlag(int part, int link, bool on);  // Xtras that the copy doesn't know are left out
    bool HoldsSingleXtraOnly() const;

    std::unique_ptr<SkeletonRecord> CloneRig() const;  // to be changed: the copy's own never is
    // The same copy with the Xtras of a rig, which may have got other numbers since.
    std::shared_ptr<const CopyInfo> WithXtrasOf(const SkeletonRecord& rig) const;

    CopiedPart* Part(int part);  // null for a part that copies don't hold
    const CopiedPart* Part(int part) const { return const_cast<CopyInfo*>(this)->Part(part); }

    // How the part's keys move at a time, for the keys that a paste sets.
    void TakeKeyParams(const SkeletonRecord& record, int part, int time);

    int id = TakeCopyId();
    std::string name;
    int copyType;
    bool figureMode = false;   // the rig was in figure mode: its clavicle angles are absolute
    bool isOfLayer = false;    // a track that is added to the motion below it
    bool nameChanged = false;  // its list is to be sorted

    // Structure and posture, of a track also keys and footsteps.
    std::shared_ptr<const SkeletonRecord> rigRecord;
    CopiedPart parts[part::StandardCount];
    std::vector<CopiedPart> xtras;  // as many as the rig had
    struct ExtraTracks {
        ExtraTrackSamples scale;
        ExtraTrackSamples position;
    } extraTracks;

    std::shared_ptr<Bitmap> thumbnail;  // null: none
};

using CopyList = std::vector<std::unique_ptr<CopyInfo>>;

class CopyCollection : public ICopyCollection {
  public:
    explicit CopyCollection(std::string name) : name(std::move(name)) {}
    CopyCollection(const CopyCollection& other);
    CopyCollection& operator=(const CopyCollection& other);  // copies that both have stay the same objects
    std::unique_ptr<CopyCollection> Clone() const { return std::make_unique<CopyCollection>(*this); }

    const char* GetName() override;
    bool SetName(const char* newName) override;
    int NumCopies(int type) override;
    IKavelCopy* FindCopy(int type, const char* copyName, int& index) override;
    CopyInfo* GetCopy(int type, int index) override;
    bool DeleteCopy(int type, int index) override { return RemoveCopy(type, index, false); }
    void DeleteAllCopies(int type) override;

    // withUndo: as an undo step of its own.
    bool RemoveCopy(int type, int index, bool withUndo);
    void RemoveAllCopies(int type, bool withUndo);
    CopyInfo* GetCurrentCopy(int type);

    int id = TakeCopyId();
    std::string name;
    int current[CopyTypeCount] = {};  // the chosen copy of each type
    CopyList copies[CopyTypeCount];
};

// Makes a list of copies or collections equal to a saved one. What is still there stays the same object, so
// that pointers to it remain good.
template <class Item>
void RestoreList(std::vector<std::unique_ptr<Item>>& list, const std::vector<std::unique_ptr<Item>>& saved) {
    std::vector<std::unique_ptr<Item>> former = std::exchange(list, {});
    for (const auto& item : saved) {
        std::unique_ptr<Item> same;
        for (auto& candidate : former)
            if (candidate && candidate->id == item->id) same = std::move(candidate);
        if (same)
            *same = *item;
        else
            same = item->Clone();
        list.push_back(std::move(same));
    }
}

}  // namespace kavel
