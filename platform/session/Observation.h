#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

namespace zerafin {

// Tells a host which of the properties that it has read are about to change. For the main thread.
class Observation {
  public:
    using Property = const void*;  // the property itself

    // Keeps a host informed for as long as it lives, or until it has been informed.
    class Watch {
      public:
        Watch(const Watch&) = delete;

      private:
        friend class Observation;
        Watch() = default;

        std::function<void()> onChange;
    };

    Observation() = default;
    Observation(const Observation&) = delete;

    // Runs the body and calls `onChange` once, before the first change of anything that it read.
    // What `onChange` throws ends the program: the change that it hears of can't be called off.
    [[nodiscard]] std::shared_ptr<Watch> track(const std::function<void()>& body,
                                               std::function<void()> onChange);

    // Holds announcements back until the outermost batch ends, then makes each one once; also when
    // the body throws.
    template <class Body>
    void batch(Body&& body) {
        struct Level {
            Observation& self;
            explicit Level(Observation& self) : self(self) { ++self.depth; }
            ~Level() {
                if (--self.depth == 0) self.announcePending();
            }
        } level(*this);
        body();
    }

    void read(Property property) {
        if (reading) reading->insert(property);
    }
    void willChange(Property property) {
        ++changes;
        if (depth > 0)
            pending.insert(property);
        else
            announce(property);
    }

    std::uint64_t changeCount() const { return changes; }  // those in batches, too

  private:
    void announcePending() noexcept;
    void announce(Property) noexcept;

    std::unordered_set<Property>* reading = nullptr;  // what the tracked body has read so far
    std::unordered_set<Property> pending;
    std::unordered_map<Property, std::vector<std::weak_ptr<Watch>>> watches;
    int depth = 0;
    std::uint64_t changes = 0;
};

// A property of an observable object. Everybody reads it by calling it, `session.zoom()`; only its
// owner writes it. An equal value is stored but not announced.
template <class T, class Owner>
class Observed {
  public:
    explicit Observed(Observation& observation, T initial = {})
        : observation(observation), value(std::move(initial)) {}
    Observed(const Observed&) = delete;

    const T& operator()() const {
        observation.read(this);
        return value;
    }

  protected:
    friend Owner;

    Observed& operator=(T next) {
        if (!(next == value)) observation.willChange(this);
        value = std::move(next);
        return *this;
    }
    // For changing it in place. Always announced.
    T& edit() {
        observation.willChange(this);
        return value;
    }

    Observation& observation;
    T value;
};

// One that the host may write, too.
template <class T, class Owner>
class Settable : public Observed<T, Owner> {
  public:
    using Observed<T, Owner>::Observed;
    using Observed<T, Owner>::operator=;
};

}  // namespace zerafin
