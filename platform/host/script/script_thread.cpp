/*
 * Keeps account of the values made with `new` and frees those that nothing reaches. Operator new
 * notes the memory, the constructor of Value links the object into the heap's list, and its
 * destructor unlinks it. Collect marks what can be reached from globals, the output, the last
 * result and the value frames, then deletes the rest, unless a Pause lives. The heap, the thread
 * and the standard output are made on first use and never deleted.
 */
#include "platform/host/script/script_thread.h"

#include <cstdio>

#include "platform/host/core/core_interface.h"
#include "platform/host/script/global_table.h"
#include "platform/host/script/parser.h"
#include "platform/host/script/running.h"
#include "platform/host/script/wrapper.h"

namespace {

class StandardOutput : public CharStream {
  public:
    bool at_end() override { return true; }
    void write(const char* text) override {
        std::fputs(text, stdout);
        std::fflush(stdout);  // in order with what the host writes to standard error
    }

  protected:
    int read() override { return -1; }
};

// Memory that a `new` of a value class has got and whose constructor has not begun yet. By this a value knows
// whether it lies there itself, and so belongs to the collector, or is static or part of another object.
struct Allocation {
    char* memory;
    std::size_t size;
};

struct Heap {
    std::vector<Allocation> begun;
    Value* first = nullptr;
    int count = 0;
    int pauses = 0;
    unsigned collection = 0;
    ValueFrame* frames = nullptr;
};

Heap& heap() {
    static auto* one = new Heap;  // outlives every plug-in
    return *one;
}

CharStream* standard_output() {
    // The global `new` passes by Value's own, so the stream is not adopted and no collection
    // deletes it.
    static auto* stream = ::new StandardOutput;
    return stream;
}

}  // namespace

ScriptThread::ScriptThread() : output(standard_output()) {}

ScriptThread& script_thread() {
    static auto* thread = new ScriptThread;
    return *thread;
}

int script_time() {
    const std::optional<int>& time = running().time;
    return time ? *time : GetCOREInterface()->GetTime();
}

ValueFrame::ValueFrame(int count) : slots(new Value*[count]()), size(count), outer(heap().frames) {
    heap().frames = this;
}

ValueFrame::~ValueFrame() {
    // Frames form a stack and must end in the reverse order of their making.
    heap().frames = outer;
}

void* Value::operator new(std::size_t size) {
    auto* memory = static_cast<char*>(::operator new(size));
    heap().begun.push_back({memory, size});
    return memory;
}

void Value::operator delete(void* memory) {
    // An entry is still there if an exception came before Value's constructor ran. Left behind, it
    // could claim a later value at the same address.
    std::erase_if(heap().begun, [&](const Allocation& allocation) { return allocation.memory == memory; });
    ::operator delete(memory);
}

Value::Value() : class_tag(&Value_class) {
    Collector::Adopt(this);
}

Value::~Value() {
    Collector::Forget(this);
}

void Collector::Adopt(Value* value) {
    Heap& h = heap();
    auto* place = reinterpret_cast<char*>(value);
    // Searched from the newest: in `new A(new B)` the memory of A is noted first, but B is
    // constructed first. The range is tested because the Value part need not lie at the start. An
    // object's base takes the entry, so values among its members find none and stay unlinked.
    for (size_t i = h.begun.size(); i-- > 0;) {
        if (place < h.begun[i].memory || place >= h.begun[i].memory + h.begun[i].size) continue;
        h.begun.erase(h.begun.begin() + i);
        value->next = h.first;
        if (h.first) h.first->previous = value;
        h.first = value;
        ++h.count;
        return;
    }
}

void Collector::Forget(Value* value) {
    Heap& h = heap();
    // Not in the list: a static value or a part of another object.
    if (!value->previous && h.first != value) return;
    if (value->previous) value->previous->next = value->next;
    if (value->next) value->next->previous = value->previous;
    if (h.first == value) h.first = value->next;
    value->previous = value->next = nullptr;
    --h.count;
}

int Collector::Count() {
    return heap().count;
}

bool Collector::IsPaused() {
    return heap().pauses > 0;
}

Collector::Pause::Pause() {
    ++heap().pauses;
}

Collector::Pause::~Pause() {
    --heap().pauses;
}

void Collector::Collect() {
    Heap& h = heap();
    if (h.pauses > 0) return;
    const unsigned now = ++h.collection;

    std::vector<Value*> reached;
    GlobalTable::instance().list_held(reached);
    reached.push_back(script_thread().output);
    reached.push_back(running().lastResult);
    for (ValueFrame* frame = h.frames; frame; frame = frame->outer) {
        reached.insert(reached.end(), frame->values(), frame->values() + frame->count());
    }
    while (!reached.empty()) {
        Value* value = reached.back();
        reached.pop_back();
        // Values already marked in this round are skipped, so cycles end.
        if (!value || value->reachedBy == now) continue;
        value->reachedBy = now;
        value->list_held(reached);
    }

    // The cache doesn't keep wrappers alive; its pointers must go before the objects do.
    for (TAVOWrapper*& wrapper : wrapper_cache) {
        if (wrapper && wrapper->reachedBy != now) wrapper = nullptr;
    }
    // Collected first, because each deletion changes the list that is walked here.
    std::vector<Value*> unreached;
    for (Value* value = h.first; value; value = value->next) {
        if (value->reachedBy != now) unreached.push_back(value);
    }
    for (Value* value : unreached) delete value;
}

void Collector::ReleaseAll() {
    GlobalTable::instance().drop_script_globals();
    for (TAVOWrapper*& wrapper : wrapper_cache) wrapper = nullptr;
    running() = Running();
    // Before the loop, which may free a stream that was put there.
    script_thread().output = standard_output();
    while (Value* value = heap().first) delete value;
}
