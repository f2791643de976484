/*
 * Keeps the list of makeable classes and equips new objects with their parameter blocks. Host
 * descriptors enter the directory when constructed and leave it when destroyed; lookups walk the
 * list in order of registration, so the first match wins. The directory does not own the
 * descriptors, so each must be removed before it goes away.
 */
#include "platform/host/core/class_desc.h"

#include <algorithm>

#include "platform/host/edit/hold.h"
#include "platform/host/panels/param_dialog.h"
#include "platform/host/scene/param_block.h"

void ClassDesc2::MakeAutoParamBlocks(ReferenceMaker* owner) {
    if (!owner) return;
    std::vector<ParamBlockDesc2*> descriptions = ParamBlockDesc2::Of(this);
    // Owners append a reference at their end, so the numbers must come in order.
    std::stable_sort(descriptions.begin(), descriptions.end(),
                     [](auto* a, auto* b) { return a->Reference() < b->Reference(); });
    SuspendedHold noEdit;  // a block comes and goes with its owner
    for (ParamBlockDesc2* description : descriptions) {
        if (!(description->Flags() & ParamBlockDesc2::AUTO_CONSTRUCT)) continue;
        auto* present = dynamic_cast<IParamBlock2*>(owner->GetReference(description->Reference()));
        // A block of the right description stays with its values, so running this again fills only
        // the gaps.
        if (present && present->Description() == description) continue;
        auto* block = new IParamBlock2(description);
        owner->ReplaceReference(description->Reference(), block);
        // An owner that did not take the block leaves it without a holder, so it is deleted here
        // instead of leaking.
        if (!owner->Holds(block)) block->DeleteThis();
    }
}

void ClassDesc2::InvalidateUI(ParamBlockDesc2* description, int parameter, bool allEntries) {
    // Redraws whole maps, whichever parameter is named.
    for (IParamMap2* map : OpenParamMaps()) {
        if (map->Block() && map->Block()->Description() == description) map->Redraw();
    }
}

ClassDirectory& ClassDirectory::Get() {
    static ClassDirectory* directory = new ClassDirectory;  // outlives every plug-in
    return *directory;
}

void ClassDirectory::Add(ClassDesc* description) {
    if (description && std::find(classes.begin(), classes.end(), description) == classes.end()) {
        classes.push_back(description);
    }
}

void ClassDirectory::Remove(ClassDesc* description) {
    std::erase(classes, description);
}

ClassDesc* ClassDirectory::Find(unsigned superClass, Class_ID id) const {
    for (ClassDesc* description : classes) {
        if (description->ClassID() == id && description->SuperClassID() == superClass) return description;
    }
    return nullptr;
}

ReferenceTarget* ClassDirectory::NewObject(unsigned superClass, Class_ID id) const {
    ClassDesc* description = Find(superClass, id);
    // The 0 tells the class that no scene file is loading.
    return description ? description->Create(0) : nullptr;
}

int ClassDirectory::PublicCount(unsigned superClass) const {
    return static_cast<int>(std::count_if(classes.begin(), classes.end(), [=](ClassDesc* description) {
        return description->SuperClassID() == superClass && description->Public();
    }));
}

ClassDesc* ClassDirectory::PublicClass(unsigned superClass, int i) const {
    for (ClassDesc* description : classes) {
        if (description->SuperClassID() != superClass || !description->Public()) continue;
        // Only listed classes count down: i of 1 passes the first and returns the second. A
        // negative i never reaches 0 and ends in null.
        if (i-- == 0) return description;
    }
    return nullptr;
}

// The name is kept as a pointer, so its text must outlive the descriptor.
HostClassDesc::HostClassDesc(const char* name, unsigned superClass, Class_ID id, Maker make, bool isPublic)
    : name(name), superClass(superClass), id(id), make(make), isPublic(isPublic) {
    ClassDirectory::Get().Add(this);
}

HostClassDesc::~HostClassDesc() {
    ClassDirectory::Get().Remove(this);
}
