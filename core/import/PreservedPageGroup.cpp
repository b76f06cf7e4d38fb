/*
 * Decides from a preserved page's content and resources whether the page consists of one isolated
 * transparency group in a given CMYK profile. The content is first read under size limits and
 * reduced to the name of a single drawn object. Only then is that name looked up and the group's
 * entries and colour space compared. Doubtful input gives false.
 */
#include "core/import/PreservedPageGroup.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <string_view>

#include "core/import/PDFImportColorSpace.h"
#include "platform/base/Text.h"
#include "platform/pdf/DocumentTurn.h"

namespace zerafin {

namespace {

constexpr std::int64_t maximumStoredBytes = 4096;
constexpr std::size_t maximumBytes = 8192;

// Whether the token can stand before the page without changing how the page looks in itself.
bool placesOnly(std::string_view token) {
    constexpr std::string_view operators[] = {"q", "Q", "cm", "re", "W", "W*", "n"};
    if (std::ranges::count(operators, token) > 0) return true;
    double number;
    // std::from_chars accepts a leading minus but no plus, which PDF numbers may have.
    if (token.starts_with('+')) token.remove_prefix(1);
    const auto [end, error] = std::from_chars(token.data(), token.data() + token.size(), number);
    return error == std::errc() && end == token.data() + token.size() && std::isfinite(number);
}

// The name of the one thing that the content draws, if it draws nothing else.
std::optional<std::string_view> onlyDrawnObject(std::string_view content) {
    const auto tokens = words(content);
    const auto draw = std::ranges::find(tokens, "Do");
    if (draw == tokens.end() || draw == tokens.begin() || !draw[-1].starts_with('/'))
        return std::nullopt;
    // Only placing tokens may precede the name, and only Q may follow the first Do. "q 1 0 0 1 0 0
    // cm /X Do Q" gives X, while a second Do or a colour operator gives nothing.
    if (!std::all_of(tokens.begin(), draw - 1, placesOnly) ||
        std::count(draw + 1, tokens.end(), "Q") != tokens.end() - draw - 1)
        return std::nullopt;
    return draw[-1].substr(1);
}

}  // namespace

bool preservedPageHasMatchingCMYKGroup(const PreservedPDF& preserved, const Data& profile) {
    const auto page = preserved.loadPage();
    if (!page) return false;
    const DocumentTurn turn(page->document());
    const PDFObject stream = page->dictionary()["Contents"];
    const auto length = stream.streamDictionary()["Length"].integer();
    if (!length || *length < 1 || *length > maximumStoredBytes) return false;
    // Asks for one byte more than is allowed, so that content over the limit shows up as too large
    // instead of passing as cut off.
    const auto content = stream.streamData(maximumBytes + 1);
    if (!content || content->size() > maximumBytes ||
        std::ranges::any_of(*content, [](std::uint8_t byte) { return byte > 127; }))
        return false;
    const auto name = onlyDrawnObject(content->view());
    if (!name) return false;

    const PDFObject form = page->resources()["XObject"][*name].streamDictionary();
    const PDFObject group = form["Group"];
    if (form["Subtype"].name() != "Form" || group["S"].name() != "Transparency" ||
        group["I"].boolean() != true)
        return false;
    const auto space = PDFImportColorSpace::parse(
        group["CS"], ContentStream(Data(), page->resources()), DocumentColors());
    // The profiles are compared as data, so one changed byte is enough for a mismatch.
    return space && space->space == SourceColor::Space::iccCMYK && space->profile == profile;
}

}  // namespace zerafin
