#pragma once

#include <any>
#include <typeinfo>
#include <utility>
#include <vector>

namespace zerafin::json {

// What a format hands down to the coders of the values inside it: one entry per type, so a type
// made for the purpose names each fact (a table of shared profiles, a permission).
class Context {
  public:
    template <class T>
    void set(T value) {
        for (auto& entry : entries)
            if (entry.type() == typeid(T)) return void(entry = std::move(value));
        entries.emplace_back(std::move(value));
    }

    template <class T>
    const T* find() const {
        for (const auto& entry : entries)
            if (const T* value = std::any_cast<T>(&entry)) return value;
        return nullptr;
    }

  private:
    std::vector<std::any> entries;
};

}  // namespace zerafin::json
