#pragma once

#include <Object.h>

#include <cstdint>
#include <unordered_map>
#include <unordered_set>

class Page;

namespace zerafin {

// Poppler reads fonts whole, and believes what a mesh says of its size. So a small file could fill
// the memory, or end the process. Before a page is drawn, we look at all that it refers to, and by
// Poppler's own eyes: other readers may understand a damaged file in another way.
class ResourceCheck {
  public:
    explicit ResourceCheck(XRef& file) : file(file) {}

    // False for what is too much, and from then on for every page of the document.
    bool passes(Page&);

  private:
    void look(const Dict&);
    void countStream(const Dict&, const char* key);

    XRef& file;
    std::unordered_set<int> pages;  // by their numbers
    std::unordered_set<Ref> objects;
    std::unordered_map<Ref, std::int64_t> sizes;  // of unpacked streams
    std::int64_t room = 128 << 20;  // for all fonts together: real ones hardly shrink when packed
    std::int64_t roomForCopies = 1 << 30;  // fonts that share a stream read it once each
    bool isSound = true;
};

}  // namespace zerafin
