/*
 * Walks what a page's resources and contents refer to, and adds up the unpacked sizes of the
 * streams that fonts name. The verdict, both budgets and the sets of visited pages and objects
 * last from call to call, so a page adds to what earlier ones used. Once the verdict is false, the
 * walk stops, and later pages fail without one.
 */
#include "platform/pages/ResourceCheck.h"

#include <Page.h>
#include <Stream.h>
#include <zlib.h>

#include <optional>
#include <utility>
#include <vector>

namespace zerafin {
namespace {

// What comes out of a stream, as far as it matters.
std::int64_t readAll(Stream& stream, std::int64_t enough) {
    unsigned char bytes[1 << 14];
    std::int64_t size = 0;
    stream.reset();
    // `count` starts at 1 only to enter the loop. The size may pass `enough` by up to one buffer,
    // which still shows that the limit is broken.
    for (int count = 1; count > 0 && size <= enough; size += count)
        count = stream.doGetChars(sizeof bytes, bytes);
    stream.close();
    return size;
}

// The same for bytes packed by zlib, and far sooner. Nothing for damaged ones, of which Poppler may
// make something else.
std::optional<std::int64_t> inflatedSize(Stream& packed, std::int64_t enough) {
    z_stream state{};
    if (inflateInit(&state) != Z_OK) return std::nullopt;
    unsigned char from[1 << 12], to[1 << 16];
    std::int64_t size = 0;
    int status = Z_OK;
    packed.reset();
    while (status == Z_OK && size <= enough) {
        if (state.avail_in == 0) {
            state.avail_in = packed.doGetChars(sizeof from, from);
            state.next_in = from;
        }
        state.next_out = to;
        state.avail_out = sizeof to;
        // When the input ends too early, inflate gets no bytes and returns Z_BUF_ERROR, which ends
        // the loop.
        status = inflate(&state, Z_NO_FLUSH);
        size += sizeof to - state.avail_out;
    }
    inflateEnd(&state);
    packed.close();
    return status == Z_STREAM_END || size > enough ? std::optional(size) : std::nullopt;
}

std::int64_t unpackedSize(Stream& stream, std::int64_t enough) {
    Stream* const packed = stream.getUndecodedStream();
    // The short way holds only where Flate is the sole layer over the raw bytes.
    if (stream.getKind() == strFlate && stream.getNextStream() == packed)
        if (const auto size = inflatedSize(*packed, enough)) return *size;
    return readAll(stream, enough);
}

}  // namespace

bool ResourceCheck::passes(Page& page) {
    if (!pages.insert(page.getNum()).second) return isSound;
    std::vector<Object> pending;
    pending.push_back(page.getResourceDictObject()->copy());
    pending.push_back(page.getContents());
    while (isSound && !pending.empty()) {
        Object object = std::exchange(pending.back(), Object());
        pending.pop_back();
        if (object.isRef()) {
            // A reference is followed once per document, so cycles end.
            if (!objects.insert(object.getRef()).second) continue;
            object = object.fetch(&file);
        }
        // Elements are taken unresolved, so that the set above sees their references.
        if (object.isArray())
            for (int i = 0; i < object.arrayGetLength(); i++)
                pending.push_back(object.arrayGetNF(i).copy());
        const Dict* const dictionary = object.isDict()     ? object.getDict()
                                       : object.isStream() ? object.streamGetDict()
                                                           : nullptr;
        if (!dictionary) continue;
        look(*dictionary);
        for (int i = 0; i < dictionary->getLength(); i++)
            pending.push_back(dictionary->getValNF(i).copy());
    }
    return isSound;
}

void ResourceCheck::look(const Dict& dictionary) {
    constexpr int longestRow = 1 << 20;
    const Object row = dictionary.lookup("VerticesPerRow");
    if (row.isInt() && row.getInt() > longestRow) isSound = false;

    for (const char* key : {"ToUnicode", "Encoding", "UseCMap", "CIDToGIDMap"})
        countStream(dictionary, key);
    // Reached from the font's dictionary, so fonts that share a descriptor count its file once
    // each.
    const Object descriptor = dictionary.lookup("FontDescriptor");
    if (!descriptor.isDict()) return;
    for (const char* key : {"FontFile", "FontFile2", "FontFile3"})
        countStream(*descriptor.getDict(), key);
}

void ResourceCheck::countStream(const Dict& dictionary, const char* key) {
    const Object& place = dictionary.lookupNF(key);
    if (!place.isRef()) return;  // then it is no stream
    // A new entry starts at 0 and stays so for what is no stream. The first use pays from `room`,
    // every use from `roomForCopies`: a font file of 100 MiB leaves 28 MiB of `room`, and its
    // eleventh use makes 1100 MiB of copies, more than the 1024 allowed.
    const auto [size, isNew] = sizes.try_emplace(place.getRef());
    if (isNew) {
        const Object object = place.fetch(&file);
        if (object.isStream()) size->second = unpackedSize(*object.getStream(), room);
        room -= size->second;
    }
    roomForCopies -= size->second;
    if (room < 0 || roomForCopies < 0) isSound = false;
}

}  // namespace zerafin
