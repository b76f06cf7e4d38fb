/*
 * Turns drawing content into JSON bytes and back, and refuses with a NativeDocumentError what
 * breaks the rules of the format. Reading checks size and nesting before it parses, then format
 * name and version, and only then decodes the stored form, holds it to its version and converts it
 * into validated content. Writing validates content and session state first and measures the size
 * of the finished text. Color profiles go through a table, which has to exist before a document is
 * decoded or put into its stored form.
 */
#include "core/document/NativeDocumentFormat.h"

#include <algorithm>
#include <cerrno>
#include <system_error>

#include "core/color/ColorProfileTable.h"
#include "core/document/DocumentProfiles.h"
#include "core/document/StoredDocument.h"
#include "core/model/ConcentricCorners.h"
#include "platform/files/Files.h"

namespace zerafin::NativeDocumentFormat {

namespace {

using enum NativeDocumentError::Reason;

constexpr int maximumDepth = 32;

// The condition is evaluated before the call, so a check for an absent value has to be part of it,
// as in !window || window->isValid().
void require(bool condition, NativeDocumentError::Reason reason = invalidContent) {
    if (!condition) throw NativeDocumentError(reason);
}

// Bounds the work of the parser and of all that decodes, before either begins.
void checkNesting(std::span<const std::uint8_t> text) {
    // One pass over the bytes without recursion. It doesn't match the kinds of brackets, so "[}"
    // passes here and is left to the parser.
    int depth = 0;
    bool inString = false;
    for (std::size_t i = 0; i < text.size(); ++i) {
        const std::uint8_t c = text[i];
        if (c == '"') {
            inString = !inString;
        } else if (inString) {
            // Skips the escaped character, so that \" doesn't end the string. After a backslash at
            // the very end the loop stops with the string still open, which is refused below.
            if (c == '\\') ++i;
        } else if (c == '[' || c == '{') {
            // Arrays and objects count alike: the 32nd level passes, the 33rd is refused.
            require(++depth <= maximumDepth, tooComplex);
        } else if (c == ']' || c == '}') {
            require(--depth >= 0, notZerafin);
        }
    }
    // Empty text passes this check and is refused by the parser.
    require(depth == 0 && !inString, notZerafin);
}

std::int64_t readVersion(const json::Value& document) {
    std::int64_t version;
    try {
        require(document.member("format").asString() == "com.zerafin.document", notZerafin);
        version = document.member("version").asInteger();
    } catch (const json::DecodingError&) {
        throw NativeDocumentError(notZerafin);
    }
    // The error carries the version that was found, such as 47 when 46 is the current one.
    if (version < 1 || version > currentVersion)
        throw NativeDocumentError(unsupportedVersion, version);
    return version;
}

ArtboardPreviews validatedArtboardPreviews(const std::map<std::string, ArtboardPreview>& stored,
                                           const NativeDocumentContent& content) {
    ArtboardPreviews previews;
    for (const auto& [key, preview] : stored) {
        const auto id = UUID::parse(key);
        // The id is tested first because the search dereferences it.
        require(id && std::ranges::any_of(content.artboards,
                                          [&](const auto& board) { return board.id == *id; }));
        require(previews.emplace(*id, preview).second);  // the same id may be written in two ways
    }
    return previews;
}

// A broken object counts before a document's size does.
void validate(const NativeDocumentContent& content) {
    // When content is refused as too complex but also has a broken object, the reason becomes
    // invalidContent. Other refusals pass through unchanged.
    try {
        content.validate();
    } catch (const NativeDocumentError& error) {
        const auto isBroken = [](const DrawingObject& object) {
            return !object.geometry.is<LineGeometry>() && !object.geometry.is<PolygonGeometry>() &&
                   !object.geometry.isValid();
        };
        require(error.reason() != tooComplex || std::ranges::none_of(content.objects, isBroken));
        throw;
    }
}

NativeDocumentContent restoredContent(const StoredDocument& stored,
                                      const ColorProfileTable& profiles) {
    NativeDocumentContent content = stored.content(profiles);
    // Before version 40, documents always snapped to pixels and had whole coordinates, so anything
    // else contradicts their version.
    if (stored.version < 40) {
        require(content.snapping.pixel);
        require(std::ranges::none_of(content.objects, [](const DrawingObject& object) {
            return object.geometry.hasFractionalCoordinates();
        }));
    }
    validate(content);
    require(stored.version >= 28 || concentricLinksAreValid(content.objects));
    return content;
}

ColorProfileTable profileTable(const NativeDocumentContent& content,
                               const std::optional<DrawingToolSettings>& toolSettings) {
    const auto profiles = colorProfiles(content);
    const ColorProfileTable table(
        toolSettings ? toolSettings->colors() : std::vector<SourceColor>(),
        std::vector(profiles.begin(), profiles.end()));
    // The limit covers the profiles of content and tool settings together, so the settings alone
    // can exceed it. The reason matters: encodeForSaving() tries again without them only if it
    // isn't invalidContent.
    require(table.profiles().size() <= ColorProfileTable::maximumCount, tooComplex);
    return table;
}

}  // namespace

Data read(const std::filesystem::path& file) {
    try {
        return readFile(file, maximumBytes, Links::refuse);
    } catch (const std::system_error& error) {
        const int code = error.code().value();
        // Only these codes say something about the kind or size of the file. Others, as for a
        // missing file, go on as std::system_error.
        require(code != EFBIG, tooLarge);
        require(code != EISDIR && code != EINVAL && code != ELOOP, notZerafin);
        throw;
    }
}

NativeDocumentFile decodeFile(std::span<const std::uint8_t> text) {
    require(text.size() <= maximumBytes, tooLarge);
    checkNesting(text);
    std::optional<json::Document> document;
    try {
        document.emplace(text);
    } catch (const json::DecodingError&) {
        throw NativeDocumentError(notZerafin);
    }
    const std::int64_t version = readVersion(document->root());

    try {
        const auto profiles = ColorProfileTable::fromDocument(document->root());
        // decode() takes from the context what the JSON alone doesn't tell it, so both entries are
        // set before it runs.
        document->context.set(profiles);
        document->context.set(AllowsPreviewEncoding{version >= 41});
        const json::Value root = document->root();
        StoredDocument stored;
        decode(root, stored);
        require(!stored.sessionWindow || stored.sessionWindow->isValid());
        require(!stored.sessionToolSettings || stored.sessionToolSettings->isValid());
        // Judged on the stored form and the raw JSON, before the conversion fills in what older
        // versions lacked.
        require(keepsToItsVersion(stored, root, profiles));

        NativeDocumentFile file{.content = restoredContent(stored, profiles),
                                .sessionWindow = stored.sessionWindow,
                                .sessionToolSettings = stored.sessionToolSettings};
        // Swatch links and previews refer to the palette and the artboards, so they can be checked
        // only once the content is restored.
        require(!file.sessionToolSettings ||
                file.sessionToolSettings->hasValidSwatchLinks(file.content.palette));
        if (stored.sessionArtboardPreviews)
            file.sessionArtboardPreviews =
                validatedArtboardPreviews(*stored.sessionArtboardPreviews, file.content);
        return file;
    } catch (const json::DecodingError&) {
        // Format and version are known to fit by now, so an error in decoding means a damaged
        // document and not a foreign file.
        throw NativeDocumentError(invalidContent);
    }
}

NativeDocumentContent decode(std::span<const std::uint8_t> text) {
    // Session state is decoded and checked here too, so a document is refused for a broken one
    // even though it is then dropped.
    return decodeFile(text).content;
}

Data encode(const NativeDocumentContent& content) {
    return encode(NativeDocumentFile{.content = content});
}

Data encode(const NativeDocumentFile& file) {
    // Bound by position, so the names have to follow the order of the members in
    // NativeDocumentFile.
    const auto& [content, window, previews, toolSettings] = file;
    content.validate();
    require(!toolSettings ||
            (toolSettings->isValid() && toolSettings->hasValidSwatchLinks(content.palette)));
    require(!window || window->isValid());
    std::map<std::string, ArtboardPreview> storedPreviews;
    for (const auto& [id, preview] : previews) storedPreviews.emplace(id.string(), preview);
    // Called only for its refusals: a preview for an artboard that the content doesn't have is an
    // error here as in reading.
    validatedArtboardPreviews(storedPreviews, content);

    const auto profiles = profileTable(content, toolSettings);
    StoredDocument stored = StoredDocument::from(content, profiles);
    stored.sessionWindow = window;
    stored.sessionToolSettings = toolSettings;
    if (!previews.empty()) stored.sessionArtboardPreviews = std::move(storedPreviews);

    const std::string text = profiles.write(stored, json::Layout::pretty);
    // The size is known only once the text is written. It has the same limit as in decodeFile(),
    // which would refuse anything larger.
    require(text.size() <= maximumBytes, tooLarge);
    return Data(std::string_view(text));
}

Data encodeForSaving(const NativeDocumentFile& file) {
    try {
        return encode(file);
    } catch (const NativeDocumentError& error) {
        // Invalid content or session state is an error to report, not a lack of room. If the
        // content alone exceeds a limit, the second attempt throws as well.
        if (error.reason() == invalidContent) throw;
        return encode(file.content);
    }
}

}  // namespace zerafin::NativeDocumentFormat
