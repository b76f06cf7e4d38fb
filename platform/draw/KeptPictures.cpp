#include "platform/draw/KeptPictures.h"

#include <cmath>

#include "platform/base/Cache.h"
#include "platform/base/HashMixer.h"
#include "platform/draw/ReducedImage.h"

namespace zerafin {
namespace {

struct Entry {
    keptPictures::Key key;
    int halvings;
    bool operator==(const Entry&) const = default;

    struct Hash {
        std::size_t operator()(const Entry& entry) const {
            HashMixer hash;
            hash.add(entry.key.owner);
            hash.add(entry.key.part);
            hash.add(entry.halvings);
            return hash.result();
        }
    };
};

bool isWorker = false;

// Thirty of 12 megapixels; five in a worker.
std::size_t maximumBytes() {
    return isWorker ? 256 << 20 : 1536 << 20;
}

// Never destroyed: pictures may outlive statics.
auto& pictures() {
    static auto& all = *new Cache<Entry, Image, Entry::Hash>(SIZE_MAX, maximumBytes());
    return all;
}

}  // namespace

void keptPictures::limitForWorker() {
    isWorker = true;
}

bool keptPictures::areShared() {
    return isWorker;
}

int keptPictures::halvings(Size pixels, const AffineTransform& placement) {
    if (isWorker) return 0;
    const AffineTransform toPicture =
        placement.inverted().concatenating(AffineTransform::scale(pixels.width, pixels.height));
    const double step =
        std::min(std::hypot(toPicture.a, toPicture.c), std::hypot(toPicture.b, toPicture.d));
    constexpr int most = 16;  // leaves next to nothing of any picture
    return step >= 4 ? std::min(std::ilogb(step) - 1, most) : 0;
}

std::optional<Image> keptPictures::find(const Key& key, int halvings,
                                        const std::function<std::optional<Image>()>& decode) {
    std::optional<Image> image;
    int done = halvings + 1;
    while (!image && done > 0) image = pictures().find({key, --done});  // or a finer one
    if (!image) {
        image = decode();
        if (!image) return std::nullopt;
    }
    for (; done < halvings; done++) {
        // Whoever zooms in needs the finer ones: first the next one, of all pictures in view, and
        // the others of fewer and fewer.
        const std::size_t room = maximumBytes() >> (halvings - done - 1);
        pictures().storeIfRoom({key, done}, *image, heldBytes(*image), room);
        image = image->halved();
    }
    // Also what was known: it has grown since, when it was drawn.
    pictures().store({key, halvings}, *image, heldBytes(*image));
    return image;
}

void keptPictures::countAgain(const Key& key, int halvings) {
    if (const auto image = pictures().find({key, halvings}))
        pictures().store({key, halvings}, *image, heldBytes(*image));
}

bool keptPictures::holds(const Key& key, int halvings) {
    return pictures().find({key, halvings}).has_value();
}

void keptPictures::removeAll(const void* owner) {
    pictures().removeIf([&](const Entry& entry) { return entry.key.owner == owner; });
}

}  // namespace zerafin
