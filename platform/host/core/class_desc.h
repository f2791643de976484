// Class descriptors: how the host learns which scene objects exist, finds them by id and makes them.
#pragma once

#include <vector>

#include "platform/host/base/ids.h"
#include "platform/windows/handles.h"

class ActionTable;
class Interface;
class ParamBlockDesc2;
class ReferenceMaker;
class ReferenceTarget;

constexpr unsigned SUPER_CLASS_NODE = 1;
constexpr unsigned SUPER_CLASS_DERIVED_OBJECT = 2;
constexpr unsigned SUPER_CLASS_GEOMETRY = 0x10;
constexpr unsigned SUPER_CLASS_DUMMY = 0x50;
constexpr unsigned SUPER_CLASS_SYSTEM = 0x60;
constexpr unsigned SUPER_CLASS_REFERENCE_MAKER = 0x100;
constexpr unsigned SUPER_CLASS_REFERENCE_TARGET = 0x200;

// One static object per class, owned by whoever defines the class. Super class id and class id find a class,
// also from scene files. Texts may be empty but never null; only InternalName and HInstance may be null.
class ClassDesc {
  public:
    virtual ~ClassDesc() = default;

    virtual int Public() { return 0; }  // 0: not listed in panels and pickers, made by id only
    // loading is 1 when a scene file asks. May answer an object that exists already: the file's data then go
    // into that one.
    virtual ReferenceTarget* Create(int loading = 0) = 0;
    virtual const char* ClassName() = 0;
    virtual unsigned SuperClassID() = 0;
    virtual Class_ID ClassID() = 0;
    virtual const char* Category() { return ""; }
    virtual const char* InternalName() { return nullptr; }
    virtual HMODULE HInstance() { return nullptr; }  // the module that holds the class's dialog templates

    virtual int ActionTableCount() { return 0; }
    virtual ActionTable* ActionTableAt(int i) { return nullptr; }

    // The create panel takes up and leaves the class.
    virtual int BeginCreate(Interface* host) { return 0; }
    virtual int EndCreate(Interface* host) { return 0; }

    // Only at a scene reset, between its two notifications.
    virtual void ResetClassParams(int flag) {}
};

// A class whose objects own parameter blocks.
class ClassDesc2 : public ClassDesc {
  public:
    // Gives the owner each automatic block that it lacks, with default values, through its SetReference. Runs
    // in the owner's constructor, and again when a block is missing.
    void MakeAutoParamBlocks(ReferenceMaker* owner);
    // Marks open dialogs of the block for refresh; -1 stands for every parameter.
    void InvalidateUI(ParamBlockDesc2* description, int parameter = -1, bool allEntries = true);
};

// All classes that the host can make: its own and those of the plug-in, in order of registration.
class ClassDirectory {
  public:
    static ClassDirectory& Get();  // made on first use, there to the very end

    void Add(ClassDesc* description);     // adding one twice leaves one entry
    void Remove(ClassDesc* description);  // unknown ones are ignored

    ClassDesc* Find(unsigned superClass, Class_ID id) const;
    ReferenceTarget* NewObject(unsigned superClass, Class_ID id) const;  // null when unknown

    // The classes that panels and pickers list, in a fixed order.
    int PublicCount(unsigned superClass) const;
    ClassDesc* PublicClass(unsigned superClass, int i) const;  // null out of range

    const std::vector<ClassDesc*>& All() const { return classes; }

  private:
    std::vector<ClassDesc*> classes;
};

// Descriptor of a class of the host itself. A static object of this type puts the class into the directory.
class HostClassDesc : public ClassDesc {
  public:
    using Maker = ReferenceTarget* (*)();

    HostClassDesc(const char* name, unsigned superClass, Class_ID id, Maker make, bool isPublic = false);
    ~HostClassDesc() override;

    int Public() override { return isPublic ? 1 : 0; }
    ReferenceTarget* Create(int) override { return make(); }
    const char* ClassName() override { return name; }
    unsigned SuperClassID() override { return superClass; }
    Class_ID ClassID() override { return id; }
    const char* InternalName() override { return name; }

  private:
    const char* name;
    unsigned superClass;
    Class_ID id;
    Maker make;
    bool isPublic;
};
