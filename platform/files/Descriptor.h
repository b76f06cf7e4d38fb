/*
 * Closes a file descriptor when its owner goes out of scope. Ownership can be moved but not
 * copied, and a negative number means that there is nothing to close.
 */
#pragma once

#include <unistd.h>

#include <utility>

namespace zerafin {

// An open file descriptor and its owner.
class Descriptor {
  public:
    Descriptor() = default;
    explicit Descriptor(int number) : number(number) {}
    Descriptor(Descriptor&& other) noexcept : number(std::exchange(other.number, -1)) {}
    Descriptor& operator=(Descriptor&& other) noexcept {
        // The former descriptor passes to `other`, whose destructor closes it.
        std::swap(number, other.number);
        return *this;
    }
    ~Descriptor() {
        if (isOpen()) ::close(number);
    }

    bool isOpen() const { return number >= 0; }
    int get() const { return number; }

  private:
    int number = -1;
};

}  // namespace zerafin
