/*
 * Writes the scripting reference as Markdown, from what is registered at the moment of the call.
 * Chapters enter a shared list when constructed and leave it when destroyed; write_reference()
 * combines them with the published interfaces and the global structs. Each group is sorted by
 * name, so the order of registration does not show in the text.
 */
#include "platform/host/script/reference.h"

#include <algorithm>
#include <cstring>

#include "platform/host/core/published.h"
#include "platform/host/script/global_table.h"

// Outlives every plug-in.
static std::vector<const ReferenceChapter*>& chapters() {
    // Created at first use, because chapters in other libraries may be constructed before the
    // statics of this file. It is never deleted, so destructors running at exit can still remove
    // themselves.
    static auto* all = new std::vector<const ReferenceChapter*>;
    return *all;
}

ReferenceChapter::ReferenceChapter(const char* title) : title(title) {
    // The list keeps the bare address, so a chapter must stay where it was constructed.
    chapters().push_back(this);
}

ReferenceChapter::~ReferenceChapter() {
    std::erase(chapters(), this);
}

static std::string entry(const std::string& term, const std::string& text) {
    return "- `" + term + "`: " + text + "\n";
}

std::string write_reference() {
    // Their order depends on how the libraries were linked.
    std::vector<const ReferenceChapter*> sorted = chapters();
    std::ranges::sort(sorted, [](auto* a, auto* b) { return std::strcmp(a->title, b->title) < 0; });
    const auto heading = [](const std::string& title) { return "\n### " + title + "\n\n"; };

    std::string text = "## Functions\n";
    for (const ReferenceChapter* chapter : sorted) {
        if (chapter->functions.empty()) continue;
        text += heading(chapter->title);
        for (const Function* function : chapter->functions)
            text += entry(function->usage(), function->purpose());
    }
    std::vector<const FPStaticInterface*> published(PublishedInterfaces().begin(),
                                                    PublishedInterfaces().end());
    // Sorts by std::string, since comparing C string pointers would order them by address.
    std::ranges::sort(published, {}, [](auto* interface) { return std::string(interface->InternalName()); });
    for (const FPStaticInterface* interface : published) {
        text += heading(interface->InternalName());
        for (const FPFunction& function : interface->Functions())
            text += entry(usage_of(*interface, function), function.purpose);
    }

    text += "\n## Settings for everything\n";
    std::vector<StructValue*> structs = GlobalTable::instance().all_structs();
    std::ranges::sort(structs, {}, [](auto* owner) { return std::string(owner->text()); });
    for (const StructValue* owner : structs) {
        // Collected before the heading is written: a struct whose members are all functions gets
        // no heading.
        std::string settings;
        for (const auto& [name, member] : owner->sorted_members()) {
            if (!member.function)
                settings += entry(std::string(owner->text()) + "." + name->as_text(), member.purpose);
        }
        if (!settings.empty()) text += heading(owner->text()) + settings;
    }

    text += "\n## Properties\n";
    for (const ReferenceChapter* chapter : sorted) {
        // Properties are produced by a call made only now, and chapters without such a callback
        // are skipped.
        if (!chapter->properties) continue;
        text += heading(chapter->title);
        for (const PropertyHelp& property : chapter->properties())
            text += "- `" + property.name + "` (" + property.type + "): " + property.purpose + "\n";
    }
    return text;
}
