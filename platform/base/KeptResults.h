#pragma once

#include <atomic>
#include <memory>

namespace zerafin {

// A member for what was worked out of an object's other members. Copies share it, comparisons pass
// it over, and any thread may use it. The results themselves know what they belong to, since nobody
// tells when that changes.
template <class Results>
class KeptResults {
  public:
    KeptResults() = default;
    KeptResults(const KeptResults& other) noexcept : results(other.results.load()) {}
    KeptResults& operator=(const KeptResults& other) noexcept {
        results = other.results.load();
        return *this;
    }
    bool operator==(const KeptResults&) const { return true; }

    // Those at hand if they belong to the object, otherwise new ones made from it.
    template <class Object>
    std::shared_ptr<Results> find(const Object& object) const {
        std::shared_ptr<Results> found = results.load();
        if (found && found->belongTo(object)) return found;
        found = std::make_shared<Results>(object);
        results = found;
        return found;
    }

  private:
    mutable std::atomic<std::shared_ptr<Results>> results;
};

}  // namespace zerafin
