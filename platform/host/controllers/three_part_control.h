// Controllers made of three others, which are both their references and their sub-animations 0 to 2.
#pragma once

#include <array>

#include "platform/host/controllers/composite_control.h"

// Shares the reference and sub-animation bookkeeping; a derived class supplies the Kind and the
// evaluation.
class ThreePartControl : public CompositeControl {
  public:
    struct Part {
        const char* name;
        unsigned superClass;
    };
    struct Kind {
        const char* name;
        unsigned superClass;
        Class_ID id;
        std::array<Part, 3> parts;
    };

    explicit ThreePartControl(const Kind& kind) : kind_(kind) {}
    // Released here because a base destructor could no longer reach this class's overrides or
    // parts_.
    ~ThreePartControl() override { DeleteAllRefsFromMe(); }

    unsigned SuperClassID() override { return kind_.superClass; }
    Class_ID ClassID() override { return kind_.id; }
    void GetClassName(CStr& name) override { name = kind_.name; }

    int NumRefs() override { return 3; }
    ReferenceTarget* GetReference(int i) override { return PartAt(i); }
    void SetReference(int i, ReferenceTarget* target) override;
    int NumSubs() override { return 3; }
    Animatable* SubAnim(int i) override { return PartAt(i); }
    CStr SubAnimName(int i) override { return i >= 0 && i < 3 ? kind_.parts[i].name : ""; }

  protected:
    // Any index outside 0 to 2 answers null, so callers may probe freely; an empty slot looks the
    // same.
    Control* PartAt(int i) { return i >= 0 && i < 3 ? parts_[i] : nullptr; }
    void CloneParts(ThreePartControl* clone, RemapDir& remap);

    // Held by reference, so the Kind must outlive every controller made from it.
    const Kind& kind_;
    std::array<Control*, 3> parts_{};
};
