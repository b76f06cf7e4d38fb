#pragma once

#include <functional>
#include <stdexcept>

namespace zerafin {

struct PageDrawingStopped : std::runtime_error {
    PageDrawingStopped() : std::runtime_error("The page takes too much time to draw.") {}
};

// Some pages take for ever. While this lives, drawing one on the same thread throws
// PageDrawingStopped as soon as the condition holds. Every stop loses a little memory: it is for
// processes that end soon.
class PageDrawingLimit {
  public:
    explicit PageDrawingLimit(std::function<bool()> isReached);
    ~PageDrawingLimit();
    PageDrawingLimit(const PageDrawingLimit&) = delete;

    // For the renderer.
    static void check();

  private:
    const std::function<bool()> isReached;
    const PageDrawingLimit* const outer;
};

}  // namespace zerafin
