/*
 * Writes each font of an exported document once into a style sheet, as a base64 @font-face rule,
 * and hands out the family name to use for it. The state carries the rules, the names and the byte
 * total from call to call, so one export must use the same state throughout. All refusals come
 * before the first change to it. Variation settings are not part of the rule; fontVariationCSS()
 * gives them separately.
 */
#include "core/text/FontEmbedding.h"

#include <algorithm>
#include <cmath>

#include "platform/base/NumberText.h"

namespace zerafin {

namespace {

std::string description(FontEmbeddingError::Reason reason, const std::string& font) {
    const std::string quoted = "“" + font + "”";
    switch (reason) {
        case FontEmbeddingError::restricted:
            return "The font " + quoted +
                   " does not permit embedding in editable artwork. Choose Outline Text or another "
                   "font.";
        case FontEmbeddingError::unsupported:
            return "The font " + quoted +
                   " could not be packaged for export. Choose Outline Text or another font.";
        case FontEmbeddingError::tooLarge:
            return "Embedding " + quoted +
                   " exceeds the font size limit. Choose Outline Text, another font or PNG export.";
    }
    return {};
}

// The tags come from the font's file and go into a style sheet.
bool isPlain(const std::string& tag) {
    return std::all_of(tag.begin(), tag.end(), [](char c) {
        return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') ||
               c == ' ';
    });
}

}  // namespace

FontEmbeddingError::FontEmbeddingError(Reason reason, const std::string& font)
    : std::runtime_error(description(reason, font)), reason(reason), font(font) {}

std::string embeddedFontFamily(const Font& font, FontEmbeddingState& state) {
    constexpr std::size_t maximumBytes = 48 << 20;
    const std::string& name = font.postScriptName();
    // A font already embedded skips the checks below and adds no bytes. The size of the Font plays
    // no part in the lookup.
    if (const auto known = state.families.find(name); known != state.families.end())
        return known->second;

    if (!font.permitsEditableEmbedding())
        throw FontEmbeddingError(FontEmbeddingError::restricted, name);
    const auto file = font.file();
    if (!file) throw FontEmbeddingError(FontEmbeddingError::unsupported, name);
    // The total stays within the maximum if the state starts empty, so the subtraction can't wrap.
    // Bytes count as in the file, before base64 makes them a third longer.
    if (file->data.size() > maximumBytes - state.embeddedBytes)
        throw FontEmbeddingError(FontEmbeddingError::tooLarge, name);

    const std::string family = "ZerafinFont" + std::to_string(state.families.size() + 1);
    state.rules += "@font-face{font-family:'" + family + "';src:url(data:font/" +
                   (file->isCFF ? "otf" : "ttf") + ";base64," + base64(file->data.span()) +
                   ") format('" + (file->isCFF ? "opentype" : "truetype") + "');}\n";
    state.families.emplace(name, family);
    state.embeddedBytes += file->data.size();
    return family;
}

std::string fontVariationCSS(const Font& font) {
    std::string settings;
    for (const auto& [tag, value] : font.variations())
        if (std::isfinite(value) && isPlain(tag))
            settings += (settings.empty() ? "'" : ",'") + tag + "' " + numberText(value);
    // The browser would otherwise set an optical size axis by itself and fake a missing bold or
    // italic.
    const std::string css = "font-optical-sizing:none;font-synthesis:none;";
    return settings.empty() ? css : css + "font-variation-settings:" + settings + ";";
}

}  // namespace zerafin
