// Copies of postures, poses and tracks, and the named collections that hold them.
#pragma once

#include <memory>

namespace kavel {

// As other plug-ins see a copy. Types: 0 posture, 1 pose, 2 track.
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

class CopyInfo : public IKavelCopy {};

class CopyCollection : public ICopyCollection {
  public:
    std::unique_ptr<CopyCollection> Clone() const;
};

}  // namespace kavel
