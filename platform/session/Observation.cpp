/*
 * Running a body under `track` collects the properties it reads and files one shared watch under
 * each of them in `watches`. A later change takes the list of its property out of that map and
 * calls the watches that still live. The lists hold weak pointers, so the pointer handed to the
 * caller is what keeps a watch going.
 */
#include "platform/session/Observation.h"

namespace zerafin {

std::shared_ptr<Observation::Watch> Observation::track(const std::function<void()>& body,
                                                       std::function<void()> onChange) {
    std::unordered_set<Property> properties;
    struct Reading {
        Observation& self;
        std::unordered_set<Property>* outer;
        ~Reading() { self.reading = outer; }
    };
    {
        // Tracking can nest: reads of an inner body go to its own set, and the destructor puts the
        // outer one back, also when the body throws.
        const Reading reading{*this, std::exchange(this->reading, &properties)};
        body();
    }
    const std::shared_ptr<Watch> watch(new Watch);
    watch->onChange = std::move(onChange);
    for (const auto property : properties) {
        auto& list = watches[property];
        // Without this, a property that is tracked again and again but doesn't change would gather
        // dead entries.
        std::erase_if(list, [](const auto& other) { return other.expired(); });
        list.push_back(watch);
    }
    return watch;
}

void Observation::announcePending() noexcept {
    // The set is emptied before the first callback. By now the depth is 0, so what a callback
    // changes is announced at once.
    for (const auto property : std::exchange(pending, {})) announce(property);
}

void Observation::announce(Property property) noexcept {
    const auto found = watches.find(property);
    if (found == watches.end()) return;
    // Taken out before the callbacks run: one that tracks the same property again starts a new
    // list and isn't called in this round.
    const auto informed = std::move(found->second);
    watches.erase(found);
    for (const auto& entry : informed)
        if (const auto watch = entry.lock())
            // It may stand in the lists of other properties, too.
            if (const auto onChange = std::exchange(watch->onChange, nullptr)) onChange();
}

}  // namespace zerafin
