// A growable array whose elements are moved and copied as plain bytes: no constructor, destructor or
// assignment of an element ever runs, and what pointers in it point to is never freed. Growth moves the
// storage. New elements that nobody gave a value are zero.
#pragma once

#include <cstdlib>
#include <cstring>
#include <limits>
#include <new>
#include <utility>

class INode;

template <class T>
class Tab {
  public:
    Tab() = default;
    Tab(const Tab& from) { Append(from.count_, from.data_); }
    Tab(Tab&& from) noexcept { Swap(from); }
    Tab& operator=(Tab from) noexcept {
        Swap(from);
        return *this;
    }
    ~Tab() { std::free(data_); }

    int Count() const { return count_; }
    T& operator[](int i) { return data_[i]; }
    const T& operator[](int i) const { return data_[i]; }
    T* Data() { return data_; }  // null while nothing was ever stored
    const T* Data() const { return data_; }
    T* begin() { return data_; }
    T* end() { return data_ + count_; }
    const T* begin() const { return data_; }
    const T* end() const { return data_ + count_; }

    // Answers the index of the first new element. spare asks for room for more to come.
    int Append(int n, const T* items, int spare = 0) {
        int at = count_;
        InsertAt(at, n, items, spare);
        return at;
    }
    void InsertAt(int i, int n, const T* items, int spare = 0) {
        if (n <= 0 || i < 0 || i > count_) return;
        Tab copy;  // the items may lie in this table, which moves
        if (items && data_ && items >= data_ && items < data_ + count_) {
            copy.Append(n, items);
            items = copy.data_;
        }
        if (n > std::numeric_limits<int>::max() - count_) throw std::bad_alloc();
        int needed = count_ + n;
        if (needed > capacity_) {
            long long room = (long long)needed + (spare > 0 ? spare : needed / 2);
            SetCapacity(room > std::numeric_limits<int>::max() ? needed : int(room));
        }
        Move(i + n, i, count_ - i);
        if (items) {
            std::memcpy(static_cast<void*>(data_ + i), static_cast<const void*>(items), Bytes(n));
        } else {
            std::memset(static_cast<void*>(data_ + i), 0, Bytes(n));
        }
        count_ = needed;
    }
    void RemoveAt(int i, int n) {
        if (i < 0 || i >= count_ || n <= 0) return;
        if (n > count_ - i) n = count_ - i;
        Move(i, i + n, count_ - i - n);
        count_ -= n;
    }

    void SetCount(int n) {  // a smaller count keeps the storage
        if (n > count_) {
            InsertAt(count_, n - count_, nullptr);
        } else if (n >= 0) {
            count_ = n;
        }
    }
    // Storage and count exactly n, to be filled in place.
    void TBMakeSize(int n) {
        SetCount(n);
        Trim();
    }
    void TBSetCount(int n) { TBMakeSize(n); }
    void Trim() {
        if (count_ == 0) {
            Free();
        } else if (capacity_ > count_) {
            SetCapacity(count_);
        }
    }
    void Free() { Tab().Swap(*this); }

    void Sort(int (*compare)(const void*, const void*)) {
        if (count_ > 1) std::qsort(static_cast<void*>(data_), count_, sizeof(T), compare);
    }

  private:
    static size_t Bytes(int n) { return size_t(n) * sizeof(T); }
    void Move(int to, int from, int n) {
        if (n > 0)
            std::memmove(static_cast<void*>(data_ + to), static_cast<const void*>(data_ + from), Bytes(n));
    }
    void SetCapacity(int capacity) {
        void* moved = std::realloc(static_cast<void*>(data_), Bytes(capacity));
        if (!moved) throw std::bad_alloc();
        data_ = static_cast<T*>(moved);
        capacity_ = capacity;
    }
    void Swap(Tab& b) noexcept {
        std::swap(data_, b.data_);
        std::swap(count_, b.count_);
        std::swap(capacity_, b.capacity_);
    }

    T* data_ = nullptr;
    int count_ = 0, capacity_ = 0;
};

// Borrowed nodes. As an out argument it is emptied first, then appended to.
using INodeTab = Tab<INode*>;
