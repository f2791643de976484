/*
 * Keeps the two lists of a script: items, which are clips in playing order, and layers, which
 * stand sorted by start time. An item holds no transition, only the number of a way; the
 * transition itself is looked up from the clips of two neighbours, so GetTransitionFrom is what
 * the queries about ways, crowds and entry times build on. After the items change, MakeTransitions
 * has to fill in what new neighbours lack. After a layer's time changes, SortLayer has to restore
 * the order.
 */
#include "kavel/motionflow/script.h"

#include <algorithm>

#include "kavel/motionflow/snippet.h"
#include "platform/host/core/scene_time.h"
#include "platform/windows/runtime.h"

namespace kavel {
namespace {

// A layer may have no script, and the comparison by name still needs a string.
const char* LayerName(const Layer& layer) {
    return layer.script ? layer.script->name.c_str() : "";
}

bool ComesBefore(const Layer& a, const Layer& b) {
    if (a.startTime != b.startTime) return a.startTime < b.startTime;
    return _mbscmp(LayerName(a), LayerName(b)) < 0;
}

auto FindLayer(std::vector<std::unique_ptr<Layer>>& layers, const Layer* layer) {
    return std::find_if(layers.begin(), layers.end(), [&](const auto& own) { return own.get() == layer; });
}

}  // namespace

// Assigning to itself has to end early, as clearing the layers would empty the source too. Each
// script owns its layers, so they are copied one by one; the clips, the held feet and the scripts
// that the layers point to are shared.
Script& Script::operator=(const Script& other) {
    if (this == &other) return *this;
    name = other.name;
    startPos = other.startPos;
    startRot = other.startRot;
    startFrame = other.startFrame;
    items = other.items;
    pathSource = other.pathSource;
    heldFeet = other.heldFeet;
    layers.clear();
    for (const auto& layer : other.layers) layers.push_back(std::make_unique<Layer>(*layer));
    return *this;
}

int Script::InsertSnippet(int position, Snippet* clip) {
    ScriptItem item;
    item.snippet = clip;
    return InsertScriptItem(position, &item);
}

// The place may equal the size, which appends. The copy is made before the list moves its
// elements, so the item may be one of this same list.
int Script::InsertScriptItem(int position, const ScriptItem* item) {
    if (position < 0 || position > int(items.size())) return -1;
    items.insert(items.begin() + position, ScriptItem(*item));
    return position;
}

int Script::DeleteSnippet(int position) {
    if (position < 0 || position >= int(items.size())) return 0;
    items.erase(items.begin() + position);
    return 1;
}

int Script::GetScriptItemIndex(const ScriptItem* item) const {
    for (std::size_t i = 0; i < items.size(); ++i)
        if (&items[i] == item) return int(i);
    return -1;
}

// An item without a clip is joined on neither side, and a transition that exists already is left
// as it is.
void Script::MakeTransitions() {
    for (std::size_t i = 0; i + 1 < items.size(); ++i) {
        Snippet *clip = items[i].snippet, *next = items[i + 1].snippet;
        if (clip && next && !clip->IsChild(next)) clip->AddTransition(next, 0);
    }
}

Transition* Script::GetTransitionFrom(int position) const {
    if (position < 0 || position + 1 >= int(items.size())) return nullptr;
    const Snippet* clip = items[position].snippet;
    const Snippet* next = items[position + 1].snippet;
    return clip && next ? clip->GetTransitionTo(next) : nullptr;
}

// A number outside the list falls back to the first way: 3 with two ways gives way 0.
const TranInfo* Script::GetTranInfoFrom(int position) const {
    const Transition* transition = GetTransitionFrom(position);
    if (!transition) return nullptr;
    const int index = items[position].tranIndex;
    return &transition->tranInfos[index >= 0 && index < int(transition->tranInfos.size()) ? index : 0];
}

int Script::GetLastTransitionIndex() const {
    if (items.size() < 2) return 0;
    // The last item but one, whose transition leads into the last: with four items, place 2.
    const int position = int(items.size()) - 2;
    const Transition* transition = GetTransitionFrom(position);
    return transition ? items[position].snippet->GetTransitionIndex(transition) : -1;
}

int Script::IncludesSnippet(const Snippet* clip) const {
    return std::any_of(items.begin(), items.end(), [&](const auto& item) { return item.snippet == clip; });
}

// Only the pair of neighbouring clips counts, whichever way the item takes.
int Script::IncludesTransition(const Transition* transition) const {
    for (std::size_t i = 0; i + 1 < items.size(); ++i)
        if (items[i].snippet == transition->fromSnippet && items[i + 1].snippet == transition->toSnippet)
            return 1;
    return 0;
}

Layer* Script::GetLayer(int index) const {
    return index >= 0 && index < int(layers.size()) ? layers[index].get() : nullptr;
}

int Script::GetLayerIndex(const Layer* layer) const {
    for (std::size_t i = 0; i < layers.size(); ++i)
        if (layers[i].get() == layer) return int(i);
    return 0;
}

// The new layer goes in front of the first one that it strictly precedes, so equals keep their
// order of arrival: another 10 among 0, 10, 20 with the same name gets place 2. The index is taken
// first because inserting invalidates the iterator.
int Script::InsertLayer(Layer* layer) {
    const auto place = std::find_if(layers.begin(), layers.end(),
                                    [&](const auto& other) { return ComesBefore(*layer, *other); });
    const int index = int(place - layers.begin());
    layers.emplace(place, layer);
    return index;
}

int Script::AddLayer(Script* script, int startTime) {
    auto layer = std::make_unique<Layer>();
    layer->script = script;
    layer->startTime = startTime;
    return InsertLayer(layer.release());
}

int Script::CloneLayer(const Layer* layer, int startTime) {
    auto copy = std::make_unique<Layer>();
    copy->script = layer->script;
    copy->startTime = startTime;
    copy->secondTime = layer->secondTime;
    copy->settings[0] = layer->settings[0];
    copy->settings[1] = layer->settings[1];
    return InsertLayer(copy.release());
}

void Script::SortLayer(Layer* layer) {
    const auto place = FindLayer(layers, layer);
    const bool sorted = std::is_sorted(layers.begin(), layers.end(),
                                       [](const auto& a, const auto& b) { return ComesBefore(*a, *b); });
    if (place == layers.end() || sorted) return;
    // Let go before the entry is erased, or erasing would delete the layer that is put in again.
    place->release();
    layers.erase(place);
    InsertLayer(layer);
}

void Script::DeleteLayer(Layer* layer) {
    const auto place = FindLayer(layers, layer);
    if (place != layers.end()) layers.erase(place);
}

void Script::Set_crowd_script(crowd_script* crowd) const {
    crowd->n = 0;
    std::fill(std::begin(crowd->ids), std::end(crowd->ids), -1);
    for (int i = 0; i + 1 < int(items.size()) && crowd->n < crowd_script::kMaxIds; ++i) {
        const Transition* transition = GetTransitionFrom(i);
        // A missing transition still takes its place as -1, so ids[i] belongs to item i. What goes
        // beyond kMaxIds is dropped.
        crowd->ids[crowd->n++] = transition ? items[i].snippet->GetTransitionIndex(transition) : -1;
        const Snippet* last = items.back().snippet;
        crowd->options = last ? int(last->transitions.size()) : 0;
    }
}

int Script::Get_Backtrackframe() const {
    if (items.size() < 2) return GetTicksPerFrame();
    const int position = int(items.size()) - 2;
    const Transition* transition = GetTransitionFrom(position);
    // An item that starts at 800 with a transition that leaves it at 320 gives 1120.
    return items[position].startTime + (transition ? transition->sourceStart : 0);
}

}  // namespace kavel
