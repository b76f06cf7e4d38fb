#pragma once

#include <functional>
#include <optional>

#include "platform/draw/Image.h"

// The decoded pictures of all open documents, as many as there is room for. Where they are shown
// small, halved ones are enough, so that hundreds in view take no more memory than a few seen
// closely. Safe on any thread.
namespace zerafin::keptPictures {

struct Key {
    const void* owner;     // who removes them
    std::size_t part = 0;  // tells the owner's pictures apart
    bool operator==(const Key&) const = default;
};

// For a worker process, before it draws anything. It has little memory and never zooms: it keeps
// few pictures, and takes no time for halving them.
void limitForWorker();
// In a worker, which draws the same page from several documents: a picture that they share is
// decoded once, and has no owner.
bool areShared();

// How often a picture can be halved and still have at least two pixels for each that it is drawn
// on. The map leads from the unit square, which it fills, to those.
int halvings(Size pixels, const AffineTransform& placement);

// The picture halved so often, whose pixels `decode` gives when they are needed.
std::optional<Image> find(const Key&, int halvings,
                          const std::function<std::optional<Image>()>& decode);
// Drawing makes a picture grow.
void countAgain(const Key&, int halvings);
bool holds(const Key&, int halvings);
void removeAll(const void* owner);

}  // namespace zerafin::keptPictures
