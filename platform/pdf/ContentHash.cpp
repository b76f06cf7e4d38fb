/*
 * Walks an object and all it refers to, depth first, and mixes what it finds into one hash. Any
 * exception on the way, from the limit or from reading, ends as no hash at all.
 */
#include "platform/pdf/ContentHash.h"

#include <qpdf/Buffer.hh>
#include <qpdf/QPDFObjectHandle.hh>
#include <stdexcept>

#include "platform/base/HashMixer.h"

namespace zerafin {
namespace {

class ContentHasher {
  public:
    void add(QPDFObjectHandle object) {
        constexpr int mostObjects = 1000;  // they may refer to each other in circles
        if (++count > mostObjects) throw std::length_error("too many objects");
        if (object.isStream()) {
            addStream(object);
        } else if (object.isDictionary()) {
            const auto entries = object.getDictAsMap();
            // The count goes in first to keep nesting apart: [[1] 2] feeds 2, 1, 1, 2 but [[1 2]]
            // feeds 1, 2, 1, 2.
            hash.add(entries.size());
            for (const auto& [key, value] : entries) hash.add(key), add(value);
        } else if (object.isArray()) {
            hash.add(object.getArrayNItems());
            for (const QPDFObjectHandle& item : object.getArrayAsVector()) add(item);
        } else {
            hash.add(object.unparseResolved());
        }
    }
    std::size_t result() const { return hash.result(); }

  private:
    // Palettes and the like may be packed in another way in each document.
    void addStream(QPDFObjectHandle stream) {
        constexpr std::size_t mostUnpacked = 1 << 16;
        // The keys are removed from a copy, so the document keeps them. The length depends on the
        // packing and never counts.
        QPDFObjectHandle dictionary = stream.getDict().shallowCopy();
        dictionary.removeKey("/Length");
        // Asks for one byte more than allowed, which tells 65536 bytes from a longer stream. Only
        // unpacked bytes drop the filters; packed ones mean nothing without them.
        const auto bytes = PDFObject(stream.getObj()).streamData(mostUnpacked + 1);
        if (bytes && bytes->size() <= mostUnpacked) {
            for (const char* key : {"/Filter", "/DecodeParms"}) dictionary.removeKey(key);
            hash.add(*bytes);
        } else {
            const auto packed = stream.getRawStreamData();
            hash.add(std::string_view(reinterpret_cast<const char*>(packed->getBuffer()),
                                      packed->getSize()));
        }
        add(dictionary);
    }

    HashMixer hash;
    int count = 0;
};

}  // namespace

std::optional<std::size_t> contentHash(const PDFObject& object) try {
    ContentHasher hasher;
    hasher.add(QPDFObjectHandle(object.qpdfObject()));
    return hasher.result();
} catch (const std::exception&) {
    return std::nullopt;
}

}  // namespace zerafin
