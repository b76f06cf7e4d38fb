#pragma once

#include "core/model/Paint.h"

namespace zerafin {

// The paint that the colour picker last worked on, so that every session opens on it. For the main
// thread.
class ColorPickerMemory {
  public:
    static ColorPickerMemory& shared() {
        static ColorPickerMemory memory;
        return memory;
    }

    PaintChannel channel() const { return last; }
    void remember(PaintChannel channel) { last = channel; }

  private:
    PaintChannel last = PaintChannel::fill;
};

}  // namespace zerafin
