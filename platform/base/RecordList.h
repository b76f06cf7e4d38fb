#pragma once

#include <algorithm>
#include <compare>
#include <cstddef>
#include <initializer_list>
#include <iterator>
#include <memory>
#include <span>
#include <utility>
#include <vector>

#include "platform/base/SharedList.h"

namespace zerafin {

// A list of large records. Copies share everything; changing a record copies that one and none of
// the others, so snapshots and previews of long lists stay cheap in time and memory.
template <class T>
class RecordList {
    using Record = std::shared_ptr<const T>;

  public:
    using value_type = T;
    class const_iterator;
    using iterator = const_iterator;

    RecordList() = default;
    RecordList(std::vector<T> elements) {
        std::vector<Record> made;
        made.reserve(elements.size());
        for (auto& element : elements) made.push_back(std::make_shared<T>(std::move(element)));
        records = std::move(made);
    }
    RecordList(std::initializer_list<T> elements) : RecordList(std::vector<T>(elements)) {}

    std::size_t size() const { return records.size(); }
    bool empty() const { return records.empty(); }
    const T& operator[](std::size_t i) const { return *records[i]; }
    const T& front() const { return *records.front(); }
    const T& back() const { return *records.back(); }
    const_iterator begin() const { return {records.vector().data()}; }
    const_iterator end() const { return {records.vector().data() + size()}; }

    // The record for changing it. The reference ends with the next copy of this list.
    T& edit(std::size_t i) {
        Record& record = records.edit()[i];
        if (!isOnlyOwner(record)) record = std::make_shared<T>(*record);
        return const_cast<T&>(*record);  // made above or in the constructor, never const
    }
    void push_back(T element) { records.push_back(std::make_shared<T>(std::move(element))); }
    void append(const RecordList& other) { insert(size(), other); }
    void insert(std::size_t position, const RecordList& other) {
        const auto added = other.records;  // may be this list
        auto& all = records.edit();
        all.insert(all.begin() + position, added.begin(), added.end());
    }

    // Those records that the test accepts, in their order.
    template <class Test>
    RecordList filtered(Test accepts) const {
        std::vector<Record> kept;
        for (const auto& record : records)
            if (accepts(*record)) kept.push_back(record);
        return kept.size() == size() ? *this : RecordList(Records(std::move(kept)));
    }
    // The records at these positions, in the order given.
    RecordList picking(std::span<const std::size_t> positions) const {
        std::vector<Record> picked;
        picked.reserve(positions.size());
        for (const auto position : positions) picked.push_back(records[position]);
        return RecordList(Records(std::move(picked)));
    }

    bool sharesStorage(const RecordList& other) const {
        return records.sharesStorage(other.records);
    }
    // Whether a record is known to equal one of another list without looking at it.
    bool sharesRecord(std::size_t i, const RecordList& other, std::size_t j) const {
        return records[i] == other.records[j];
    }
    bool operator==(const RecordList& other) const {
        return sharesStorage(other) ||
               std::equal(records.begin(), records.end(), other.records.begin(),
                          other.records.end(),
                          [](const Record& a, const Record& b) { return a == b || *a == *b; });
    }

  private:
    using Records = SharedList<Record>;
    explicit RecordList(Records records) : records(std::move(records)) {}

    Records records;
};

template <class T>
class RecordList<T>::const_iterator {
  public:
    using value_type = T;
    using difference_type = std::ptrdiff_t;
    using reference = const T&;
    using pointer = const T*;
    using iterator_category = std::random_access_iterator_tag;

    const_iterator(const Record* record = nullptr) : record(record) {}

    reference operator*() const { return **record; }
    pointer operator->() const { return record->get(); }
    reference operator[](difference_type n) const { return *record[n]; }

    const_iterator& operator++() { return ++record, *this; }
    const_iterator& operator--() { return --record, *this; }
    const_iterator operator++(int) { return record++; }
    const_iterator operator--(int) { return record--; }
    const_iterator& operator+=(difference_type n) { return record += n, *this; }
    const_iterator& operator-=(difference_type n) { return record -= n, *this; }
    friend const_iterator operator+(const_iterator a, difference_type n) { return a.record + n; }
    friend const_iterator operator+(difference_type n, const_iterator a) { return a.record + n; }
    friend const_iterator operator-(const_iterator a, difference_type n) { return a.record - n; }
    friend difference_type operator-(const_iterator a, const_iterator b) {
        return a.record - b.record;
    }
    auto operator<=>(const const_iterator&) const = default;

  private:
    const Record* record;
};

}  // namespace zerafin
