// A list whose copies share its values until one of them writes. A copy of a long list costs next to nothing,
// and an edit after it copies only the values around those that it changes.
//
// It reads like a constant vector. Whoever writes says so with Edit, which gives the list values of its own.
// Use what Edit returns at once: after a copy of the list it would change that, too. Builds with assertions
// stop there. And what was read before an Edit may afterwards be the copies' value, no longer the list's.
#pragma once

#include <algorithm>
#include <bit>
#include <cassert>
#include <cstddef>
#include <functional>
#include <iterator>
#include <memory>
#include <string_view>
#include <type_traits>
#include <utility>
#include <vector>

namespace kavel {

template <typename T>
class SharedList {
    template <typename Value>
    class Place;

  public:
    using value_type = T;

    SharedList() = default;
    SharedList(const SharedList& from) : table(from.table), firsts(from.firsts), count(from.count) {
        assert(Seal());
    }
    SharedList(SharedList&& from) noexcept { Swap(from); }
    ~SharedList() { assert(IsIntact()); }
    SharedList& operator=(SharedList from) noexcept {
        Swap(from);
        return *this;
    }

    std::size_t size() const { return count; }
    bool empty() const { return count == 0; }
    const T& operator[](std::size_t i) const {
        assert(i < count);
        return firsts[i / kRowLength][i % kRowLength];
    }
    const T& front() const { return (*this)[0]; }
    const T& back() const { return (*this)[count - 1]; }
    Place<const T> begin() const { return {this, 0}; }
    Place<const T> end() const { return {this, count}; }

    T& Edit(std::size_t i) {
        assert(i < count);
        std::vector<T>& values = Own(i / kRowLength);
        table->rows[i / kRowLength].aligned = 0;
        return values[i % kRowLength];
    }
    // Writes one field. Costs nothing where it has that value already.
    template <typename Field>
    void Set(std::size_t i, Field T::*field, std::type_identity_t<Field> value) {
        if ((*this)[i].*field != value) Edit(i).*field = value;
    }
    // for (T& value : list.EditAll()): where most of them change.
    auto EditAll() {
        struct {
            Place<T> first, behind;
            Place<T> begin() const { return first; }
            Place<T> end() const { return behind; }
        } all{{this, 0}, {this, count}};
        return all;
    }

    template <typename... Value>
    T& emplace_back(const Value&... value) {
        const std::size_t r = count / kRowLength;
        if (count % kRowLength == 0) {
            OwnTable().rows.emplace_back();
            table->firsts.push_back(nullptr);
        }
        std::vector<T>& values = Own(r);
        values.emplace_back(value...);
        table->firsts[r] = values.data();
        table->rows[r].aligned = 0;
        ++count;
        return values.back();
    }
    void push_back(const T& value) { emplace_back(value); }
    void resize(std::size_t size) {
        if (size == 0) {
            *this = {};
        } else if (size < count) {
            const std::size_t length = (size - 1) / kRowLength + 1;
            OwnTable().rows.resize(length);
            table->firsts.resize(length);
            Own(length - 1).resize(size - (length - 1) * kRowLength);
            count = size;
        }
        while (count < size) emplace_back();
    }
    void clear() { resize(0); }

    // The values behind it are moved by assignment: what that leaves out stays in its place. They agree with
    // their neighbours as before.
    void Insert(std::size_t i, const T& value) {
        const T copy = value;  // may lie in the list
        emplace_back();
        const std::size_t first = i / kRowLength;
        for (std::size_t r = (count - 1) / kRowLength; r > first; --r) {
            std::vector<T>&values = Own(r), &former = Own(r - 1);
            std::move_backward(values.begin(), values.end() - 1, values.end());
            values.front() = std::move(former.back());
            table->rows[r].aligned &= table->rows[r - 1].aligned;
        }
        std::vector<T>& values = Own(first);
        std::move_backward(values.begin() + i % kRowLength, values.end() - 1, values.end());
        Edit(i) = copy;
        if (i + 1 < count) Edit(i + 1);  // has another neighbour, too
    }
    void Erase(std::size_t i) {
        const auto close = [this](std::size_t r, std::size_t at) {
            std::vector<T>& values = Own(r);
            std::move(values.begin() + at + 1, values.end(), values.begin() + at);
        };
        const std::size_t first = i / kRowLength, last = (count - 1) / kRowLength;
        close(first, i % kRowLength);
        for (std::size_t r = first; r < last; ++r) {
            Own(r).back() = std::move(Own(r + 1).front());
            table->rows[r].aligned &= table->rows[r + 1].aligned;
            close(r + 1, 0);
        }
        Edit(i);  // has another neighbour
        resize(count - 1);
    }

    // How many values from this place on are the same in both lists without a look at them: copies share them
    // until one of the lists writes there. 0 says nothing.
    std::size_t CountShared(const SharedList& other, std::size_t i) const {
        const std::size_t both = std::min(count, other.count);
        if (i >= both) return 0;
        if (firsts == other.firsts) return both - i;
        const std::size_t r = i / kRowLength;
        return firsts[r] == other.firsts[r] ? std::min((r + 1) * kRowLength, both) - i : 0;
    }

    // Makes each value agree with the one before. align(former, value) tells whether it changed the value,
    // and is asked only where something was edited since the last time. Each align has a purpose, a bit of
    // its own.
    template <typename Align>
    void AlignNeighbours(unsigned purpose, Align align) {
        bool isFormerNew = false;
        for (std::size_t r = 0; r * kRowLength < count; ++r) {
            const bool isNew = !(table->rows[r].aligned & purpose);
            if (!isNew && !isFormerNew) continue;
            bool isChanged = true;
            const std::size_t first = r * kRowLength, end = std::min(first + kRowLength, count);
            for (std::size_t i = std::max<std::size_t>(first, 1); i < end && (isNew || isChanged); ++i) {
                T trial = (*this)[i];
                isChanged = align((*this)[i - 1], trial);
                if (isChanged) align((*this)[i - 1], Own(r)[i - first]);
            }
            isFormerNew = isNew || isChanged;
            table->rows[r].aligned |= purpose;  // which is true for copies that share the row
        }
    }

  private:
    // Copies share the table until one of them writes, and then all rows but those that it writes to. Only
    // the last row may be shorter.
    static constexpr std::size_t kRowLength = std::bit_floor(32768 / sizeof(T));
    struct Values : std::vector<T> {
        std::size_t seal = 0;  // with assertions: what they add up to while they are shared
    };
    struct Row {
        std::shared_ptr<Values> values;
        unsigned aligned = 0;  // purposes for which nothing was edited since
    };
    struct Table {
        std::vector<Row> rows;
        std::vector<T*> firsts;  // of each row: all that readers need, close together
    };

    Table& OwnTable() {
        if (table.use_count() != 1)
            table = table ? std::make_shared<Table>(*table) : std::make_shared<Table>();
        return *table;
    }
    std::vector<T>& Own(std::size_t r) {
        std::shared_ptr<Values>& values = OwnTable().rows[r].values;
        if (values.use_count() != 1)
            values = values ? std::make_shared<Values>(*values) : std::make_shared<Values>();
        values->seal = 0;
        table->firsts[r] = values->data();
        firsts = table->firsts.data();
        return *values;
    }
    void Swap(SharedList& other) {
        table.swap(other.table);
        std::swap(firsts, other.firsts);
        std::swap(count, other.count);
    }

    static std::size_t Sum(const std::vector<T>& values) {
        return std::hash<std::string_view>()(
            {reinterpret_cast<const char*>(values.data()), values.size() * sizeof(T)});
    }
    bool Seal() const {
        if (!IsIntact()) return false;
        for (std::size_t r = 0; r * kRowLength < count; ++r)
            table->rows[r].values->seal = Sum(*table->rows[r].values);
        return true;
    }
    // Nobody has written to shared values.
    bool IsIntact() const {
        for (std::size_t r = 0; r * kRowLength < count; ++r) {
            const std::shared_ptr<Values>& values = table->rows[r].values;
            const bool isShared = table.use_count() > 1 || values.use_count() > 1;
            if (isShared && values->seal && values->seal != Sum(*values)) return false;
        }
        return true;
    }

    std::shared_ptr<Table> table;
    T* const* firsts = nullptr;  // the table's
    std::size_t count = 0;
};

// An iterator. Value is constant for those who only read.
template <typename T>
template <typename Value>
class SharedList<T>::Place {
    using List = std::conditional_t<std::is_const_v<Value>, const SharedList, SharedList>;

  public:
    using iterator_category = std::random_access_iterator_tag;
    using value_type = T;
    using difference_type = std::ptrdiff_t;
    using pointer = Value*;
    using reference = Value&;

    Place() = default;
    Place(List* list, std::size_t i) : list(list), i(i) {}

    Value& operator*() const {
        if constexpr (std::is_const_v<Value>)
            return (*list)[i];
        else
            return list->Edit(i);
    }
    Value* operator->() const { return &**this; }
    Value& operator[](difference_type way) const { return *(*this + way); }

    Place& operator+=(difference_type way) {
        i += way;
        return *this;
    }
    Place& operator-=(difference_type way) { return *this += -way; }
    Place& operator++() { return *this += 1; }
    Place& operator--() { return *this += -1; }
    Place operator++(int) { return std::exchange(*this, *this + 1); }
    Place operator--(int) { return std::exchange(*this, *this - 1); }
    friend Place operator+(Place place, difference_type way) { return place += way; }
    friend Place operator+(difference_type way, Place place) { return place += way; }
    friend Place operator-(Place place, difference_type way) { return place -= way; }
    friend difference_type operator-(const Place& a, const Place& b) { return difference_type(a.i - b.i); }
    friend bool operator==(const Place& a, const Place& b) { return a.i == b.i; }
    friend auto operator<=>(const Place& a, const Place& b) { return a.i <=> b.i; }

  private:
    List* list = nullptr;
    std::size_t i = 0;
};

}  // namespace kavel
