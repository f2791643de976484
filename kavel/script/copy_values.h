// Script values for the scene's collections of copies, and for single copies:
//
//     row = kavel.createCopyCollection com "Walk"
//     getCopy row #pose 1
//
// They know what they stand for by its number, so a copy that undo brings back is the same one.
#pragma once

#include "kavel/script/generics.h"

class Control;

namespace kavel {

class CopyCollection;
class CopyInfo;

extern ValueMetaClass TSCopyCollectionClass;
extern ValueMetaClass TSKavelCopyClass;

// The kind of copy that a name of scripts stands for; -1 for every other value.
int CopyTypeOf(Value* name);

class TSCopyCollection : public TSKavelRootClass {
  public:
    static Value* intern(Control* controller, const CopyCollection& collection);
    TSCopyCollection(Control* controller, int id);

    CopyCollection& Collection();  // an error when it is gone

    const char* error_class_name() override { return "CopyCollection"; }
    void sprin1(CharStream* stream) override;
    Value* get_property(Value** args, int count) override;
    Value* set_property(Value** args, int count) override;

    Value* numCopies(Value** args, int count) override;
    Value* getCopy(Value** args, int count) override;
    Value* deleteCopy(Value** args, int count) override;
    Value* deleteAllCopies(Value** args, int count) override;

    const int id;

  protected:
    std::vector<ShownProperty> ListProperties() override;
};

class TSKavelCopy : public TSKavelRootClass {
  public:
    static Value* intern(Control* controller, const CopyInfo& copy);
    TSKavelCopy(Control* controller, int id);

    CopyInfo& Copy();  // an error when it is gone

    const char* error_class_name() override { return "KavelCopy"; }
    void sprin1(CharStream* stream) override;
    Value* get_property(Value** args, int count) override;
    Value* set_property(Value** args, int count) override;

    const int id;

  protected:
    std::vector<ShownProperty> ListProperties() override;
};

}  // namespace kavel
