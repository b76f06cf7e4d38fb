#include "platform/fonts/Shaping.h"

// Fonts embedded in foreign documents: whatever opens must shape, measure and draw.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* bytes, std::size_t size) {
    using namespace zerafin;
    const auto font = Font::fromData(Data(std::span(bytes, size)), 1000);
    if (!font) return 0;
    shapeLine(u"Hamburg fi\u0301 \u0633\u0644\u0627 \u0915\u094D\u0937 \uF041", {*font});
    for (GlyphID glyph = 0; glyph < 20; ++glyph) {
        font->outline(glyph);
        font->advance(glyph);
    }
    font->glyph("A");
    font->variations();
    font->file();
    return 0;
}
