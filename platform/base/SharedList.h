#pragma once

#include <atomic>
#include <initializer_list>
#include <memory>
#include <span>
#include <utility>
#include <vector>

namespace zerafin {

// Whether what the pointer holds may be changed in place. Another thread may have given up its
// share a moment ago; what it read until then stays before our changes.
template <class T>
bool isOnlyOwner(const std::shared_ptr<T>& pointer) {
    if (pointer.use_count() != 1) return false;
    std::atomic_thread_fence(std::memory_order_acquire);
    return true;
}

// A list whose copies share their storage until one of them is changed. Copying costs nothing, and
// two copies that were never changed are known to be equal without looking at their elements.
template <class T>
class SharedList {
  public:
    using value_type = T;

    SharedList() = default;
    SharedList(std::vector<T> elements)
        : storage(elements.empty() ? nullptr
                                   : std::make_shared<std::vector<T>>(std::move(elements))) {}
    SharedList(std::initializer_list<T> elements) : SharedList(std::vector<T>(elements)) {}

    const std::vector<T>& vector() const {
        static const std::vector<T> none;
        return storage ? *storage : none;
    }
    std::size_t size() const { return vector().size(); }
    bool empty() const { return vector().empty(); }
    const T& operator[](std::size_t i) const { return (*storage)[i]; }
    const T& front() const { return vector().front(); }
    const T& back() const { return vector().back(); }
    auto begin() const { return vector().begin(); }
    auto end() const { return vector().end(); }
    operator std::span<const T>() const { return vector(); }

    // The elements for changing them, copied first when other lists share them. The reference ends
    // with the next copy of this list.
    std::vector<T>& edit() {
        if (!storage)
            storage = std::make_shared<std::vector<T>>();
        else if (!isOnlyOwner(storage))
            storage = std::make_shared<std::vector<T>>(*storage);
        return *storage;
    }
    void push_back(T element) { edit().push_back(std::move(element)); }

    bool sharesStorage(const SharedList& other) const { return storage == other.storage; }
    bool operator==(const SharedList& other) const {
        return sharesStorage(other) || vector() == other.vector();
    }

  private:
    std::shared_ptr<std::vector<T>> storage;
};

}  // namespace zerafin
