/*
 * Builds PDF objects through QPDF and writes numbers in PDF syntax. Profiled colour spaces,
 * graphics states, pictures and shadings are looked up in tables first and made only when absent,
 * so that repeated use leads to one object; soft masks, groups and page contents are made anew on
 * every call. Pictures and shadings fetch their colour space from colorSpace(), and a ramp's
 * colours are first converted to what writtenSpace() names. The objects belong to the one QPDF
 * given to the constructor, which is held by reference and must outlive them.
 */
#include "platform/draw/PDFObjects.h"

#include <zlib.h>

#include <charconv>
#include <cmath>
#include <new>

#include "platform/base/Parallel.h"

namespace zerafin {
namespace {

// Modes without a case here come out as /Normal. The slash is part of what QPDF expects of a name.
const char* modeName(BlendMode mode) {
    switch (mode) {
        case BlendMode::darken:
            return "/Darken";
        case BlendMode::multiply:
            return "/Multiply";
        case BlendMode::colorBurn:
            return "/ColorBurn";
        case BlendMode::lighten:
            return "/Lighten";
        case BlendMode::screen:
            return "/Screen";
        case BlendMode::colorDodge:
            return "/ColorDodge";
        case BlendMode::overlay:
            return "/Overlay";
        case BlendMode::softLight:
            return "/SoftLight";
        case BlendMode::hardLight:
            return "/HardLight";
        case BlendMode::difference:
            return "/Difference";
        case BlendMode::exclusion:
            return "/Exclusion";
        case BlendMode::hue:
            return "/Hue";
        case BlendMode::saturation:
            return "/Saturation";
        case BlendMode::color:
            return "/Color";
        case BlendMode::luminosity:
            return "/Luminosity";
        default:
            return "/Normal";
    }
}

QPDFObjectHandle dictionary(
    std::initializer_list<std::pair<const char*, QPDFObjectHandle>> entries) {
    QPDFObjectHandle result = QPDFObjectHandle::newDictionary();
    for (const auto& [key, value] : entries) result.replaceKey(key, value);
    return result;
}
QPDFObjectHandle name(const char* text) {
    return QPDFObjectHandle::newName(text);
}
QPDFObjectHandle integer(long long value) {
    return QPDFObjectHandle::newInteger(value);
}
// Goes through pdfNumber() because PDF knows no notation with exponents, so 1e-7 has to be written
// as 0.0000001.
QPDFObjectHandle real(double value) {
    return QPDFObjectHandle::newReal(pdfNumber(value));
}

QPDFObjectHandle array(const std::vector<double>& values) {
    QPDFObjectHandle result = QPDFObjectHandle::newArray();
    for (const double value : values) result.appendItem(real(value));
    return result;
}

// The colours as they are written, or the opacity as gray.
ColorRamp writtenRamp(const ColorRamp& ramp, PDFObjects::Shown shown) {
    // A PDF shading carries no opacity, so a ramp with transparent stops takes two shadings, one
    // of its colours and one of its alpha as gray. Either way the stops made here get an alpha of
    // 1.
    const bool isOpacity = shown == PDFObjects::Shown::opacity;
    const ColorSpace space = isOpacity ? ColorSpace::genericGray() : writtenSpace(ramp.space());
    std::vector<ColorRamp::Stop> stops;
    for (const ColorRamp::Stop& stop : ramp.stops()) {
        const Color color{ramp.space(), stop.components, 1};
        stops.push_back(
            {stop.location,
             isOpacity ? std::array<double, 4>{stop.alpha} : color.converted(space).components, 1});
    }
    return ColorRamp(space, std::move(stops)).thinned();
}

// Makes one complete zlib stream. It touches nothing but its own data, which lets pageContent()
// run it on several threads at once.
std::string deflated(std::string_view text) {
    // The most that the result can take; compress2() then sets size to what it did take, and the
    // string is cut to that. With this much room and a valid level, only memory can be lacking,
    // hence the bad_alloc.
    uLongf size = compressBound(text.size());
    std::string data(size, '\0');
    if (compress2(reinterpret_cast<Bytef*>(data.data()), &size,
                  reinterpret_cast<const Bytef*>(text.data()), text.size(),
                  PDFObjects::compressionLevel) != Z_OK)
        throw std::bad_alloc();
    data.resize(size);
    return data;
}

}  // namespace

std::string pdfNumber(double value) {
    constexpr int significantDigits = 12, maximumDecimals = 30;
    // Infinities and NaN have no form in PDF and become 0. Zero must go too, as its logarithm is
    // infinite.
    if (!std::isfinite(value) || value == 0) return "0";
    // The digits before the point: 4 for 1234.5, which leaves 8 decimals, and -2 for 0.00123,
    // which asks for 14. Large numbers get no decimals, but all their whole digits.
    const int whole = static_cast<int>(std::floor(std::log10(std::abs(value)))) + 1;
    // Holds the longest double, of 309 whole digits and a sign.
    char text[400];
    const int decimals = std::clamp(significantDigits - whole, 0, maximumDecimals);
    const auto end =
        std::to_chars(text, std::end(text), value, std::chars_format::fixed, decimals).ptr;
    std::string result(text, end);
    // Only zeros behind a point may go: 1234.50000000 becomes 1234.5, and 3.00000000000 loses its
    // point as well. Without decimals the zeros at the end are part of the number.
    if (decimals > 0) {
        result.erase(result.find_last_not_of('0') + 1);
        if (result.back() == '.') result.pop_back();
    }
    // A tiny negative number rounds to zeros and would keep its sign.
    return result == "-0" || result.empty() ? "0" : result;
}

// Counts in whole hundred-thousandths, so that integer arithmetic does the rest. 12.34 is 1234000
// units: 12 whole points and a rest of 34000, written as "12.34 ".
void appendPDFCoordinate(std::string& text, double value) {
    constexpr int decimals = 5;
    constexpr long long unitsPerPoint = 100'000;
    constexpr double farthest = 1e10;  // the product is inexact beyond
    // Written as a negation so that NaN, for which every comparison fails, also takes the slow way
    // and becomes 0. Below the limit the product stays under 1e15, which a double still holds to
    // the unit.
    if (!(std::abs(value) < farthest)) {
        text.append(pdfNumber(value)).push_back(' ');
        return;
    }
    const long long units = std::llround(value * unitsPerPoint), size = std::abs(units);
    char digits[24];
    // Asked of the rounded units, not of the value: -0.000001 rounds to 0 units and gets no sign.
    if (units < 0) text.push_back('-');
    text.append(digits, std::to_chars(digits, std::end(digits), size / unitsPerPoint).ptr);
    if (long long rest = size % unitsPerPoint) {
        // The buffer is free again, since the whole part has been appended. The rest fills exactly
        // five places from the right, so that 500 becomes 00500 and keeps its leading zeros; then
        // the zeros at the end go, leaving 005. As the rest isn't 0, that loop meets another digit
        // before the start.
        char* end = digits + decimals;
        for (char* digit = end; digit != digits; rest /= 10) *--digit = char('0' + rest % 10);
        while (end[-1] == '0') end--;
        text.append(".").append(digits, end);
    }
    text.push_back(' ');
}

QPDFObjectHandle pdfArray(std::initializer_list<double> values) {
    return array(std::vector<double>(values));
}

// Extended spaces hold components outside 0 to 1, and Lab is no RGB space, so ramps in these are
// converted to plain sRGB. Other spaces stay and are written with their profile.
ColorSpace writtenSpace(const ColorSpace& space) {
    const bool isPlain = space == ColorSpace::extendedSRGB() ||
                         space == ColorSpace::extendedLinearSRGB() ||
                         space.model() == ColorModel::lab;
    return isPlain ? ColorSpace::sRGB() : space;
}

QPDFObjectHandle PDFObjects::colorSpace(const ColorSpace& space) {
    if (space == ColorSpace::sRGB()) return name("/DeviceRGB");
    // A plain search, by equality of the spaces.
    for (const auto& [known, object] : spaces)
        if (known == space) return object;
    QPDFObjectHandle profile = file.newStream(std::string(space.iccProfile().view()));
    const char* alternate = space.model() == ColorModel::gray   ? "/DeviceGray"
                            : space.model() == ColorModel::cmyk ? "/DeviceCMYK"
                                                                : "/DeviceRGB";
    // The count of components has to match the profile. The alternate is for readers that can't
    // use the profile, and must have as many components.
    profile.getDict().replaceKey("/N", integer(space.componentCount()));
    profile.getDict().replaceKey("/Alternate", name(alternate));
    QPDFObjectHandle object = QPDFObjectHandle::newArray();
    object.appendItem(name("/ICCBased"));
    object.appendItem(profile);
    // Made indirect so that the users hold references to it, not copies of the array.
    object = file.makeIndirectObject(object);
    spaces.emplace_back(space, object);
    return object;
}

// The opacity counts for everything but strokes, for which PDF reads /CA. States are found by the
// exact value of alpha, so values that differ only in the last bit get a state each.
QPDFObjectHandle PDFObjects::graphicsState(double alpha, BlendMode mode) {
    // Looking up a new key puts an uninitialized handle in the table, and the reference lets it be
    // filled in place.
    QPDFObjectHandle& state = states[{alpha, mode}];
    if (!state.isInitialized())
        state = file.makeIndirectObject(
            dictionary({{"/ca", real(alpha)}, {"/BM", name(modeName(mode))}}));
    return state;
}

// Returns a graphics state, not the mask alone, so content selects it like one from
// graphicsState(). PDF asks that the form be a transparency group, as group() makes them.
QPDFObjectHandle PDFObjects::softMask(QPDFObjectHandle form, bool luminosity) {
    const auto mask =
        dictionary({{"/S", name(luminosity ? "/Luminosity" : "/Alpha")}, {"/G", form}});
    return file.makeIndirectObject(dictionary({{"/SMask", mask}}));
}

// Equal pictures are one, also where each was decoded by itself, as letters that are pictures are.
QPDFObjectHandle PDFObjects::image(const Image& image, Interpolation quality) {
    // The digest takes at most 64 bytes, spread over the picture: of 40,000 bytes it reads every
    // 626th. The 1 added to the step keeps the loop moving for pictures under 64 bytes, which are
    // read whole.
    std::size_t digest = image.byteCount();
    const std::size_t step = image.byteCount() / 64 + 1;
    for (std::size_t at = 0; at < image.byteCount(); at += step)
        digest = digest * 31 + image.pixels()[at];
    const auto [first, last] = images.equal_range(digest);
    // Different pictures may share a digest, so the comparison of the pictures decides. The
    // quality isn't part of the digest either: one picture in two qualities has two entries under
    // the same number.
    for (auto known = first; known != last; ++known)
        if (known->second.quality == quality && known->second.image == image)
            return known->second.object;

    QPDFObjectHandle object = makeImage(image, quality);
    images.emplace(digest, WrittenImage{image, quality, object});
    return object;
}

QPDFObjectHandle PDFObjects::makeImage(const Image& image, Interpolation quality) {
    const auto stream = [&](const std::string& samples, int width, int height,
                            QPDFObjectHandle space) {
        // The dictionary is replaced as a whole, so entries of a particular picture, such as
        // /Filter or /SMask, have to be added after this has returned.
        QPDFObjectHandle object = file.newStream(samples);
        object.replaceDict(dictionary({{"/Type", name("/XObject")},
                                       {"/Subtype", name("/Image")},
                                       {"/Width", integer(width)},
                                       {"/Height", integer(height)},
                                       {"/BitsPerComponent", integer(8)},
                                       {"/ColorSpace", space}}));
        if (quality == Interpolation::high)
            object.getDict().replaceKey("/Interpolate", QPDFObjectHandle::newBool(true));
        return object;
    };
    if (const auto& jpeg = image.jpeg()) {
        // The size is that of the JPEG data, which needn't be that of the upright picture.
        QPDFObjectHandle object = stream(std::string(jpeg->bytes.view()), jpeg->width, jpeg->height,
                                         colorSpace(image.colorSpace()));
        // Tells that the bytes are encoded already; without it they would be taken for plain
        // samples.
        object.getDict().replaceKey("/Filter", name("/DCTDecode"));
        object.getDict().replaceKey(
            "/DecodeParms", dictionary({{"/ColorTransform", integer(jpeg->hasLumaAndChroma)}}));
        // Maps the full range backwards, from 1 to 0, for each of the four inks.
        if (jpeg->hasInvertedInks)
            object.getDict().replaceKey("/Decode", pdfArray({1, 0, 1, 0, 1, 0, 1, 0}));
        return object;
    }

    // In memory alpha follows the components of each pixel, and these are multiplied by it. PDF
    // wants the colours undivided by opacity in one stream and the alpha in another, so the bytes
    // are parted here: four bytes of an RGB pixel give three and one.
    const std::size_t components = image.colorSpace().componentCount();
    std::string colors, opacity;
    bool isOpaque = true;
    colors.reserve(image.byteCount());
    for (std::size_t at = 0; at < image.byteCount(); at += components + 1) {
        const std::uint8_t* pixel = image.pixels().data() + at;
        const int alpha = pixel[components];
        for (std::size_t c = 0; c < components; c++)
            colors.push_back(static_cast<char>(unpremultiplied(pixel[c], alpha)));
        opacity.push_back(static_cast<char>(alpha));
        isOpaque = isOpaque && alpha == 255;
    }
    QPDFObjectHandle object =
        stream(colors, image.width(), image.height(), colorSpace(image.colorSpace()));
    // Opaque pictures go without a mask, which would only cost space and time.
    if (!isOpaque)
        object.getDict().replaceKey(
            "/SMask", stream(opacity, image.width(), image.height(), name("/DeviceGray")));
    return object;
}

QPDFObjectHandle PDFObjects::shading(const ColorRamp& ramp, bool isRadial, Shown shown) {
    // The key holds the address of the stops, not their values, so equal ramps with stops of their
    // own get a shading each.
    const ShadingKey key{ramp.stops().data(), isRadial, shown};
    const auto known = shadings.find(key);
    if (known != shadings.end()) return known->second.second;
    QPDFObjectHandle object = makeShading(ramp, isRadial, shown);
    // The ramp stays in the entry because the key points to its stops: were they freed, another
    // ramp might come to lie at the same address and be given this shading.
    shadings.emplace(key, std::pair(ramp, object));
    return object;
}

// Turns the stops into a function of t from 0 to 1, made of one linear piece between each two
// neighbours. For a linear ramp with stops at 0, 0 and 1 the axis starts at -1, which moves the
// stops to 0.5, 0.5 and 1. The first colour then fills t from 0 to 0.5, the jump takes no piece,
// and the rest runs to 1. That gives two pieces with one bound, 0.5. A ramp needs at least one
// stop.
QPDFObjectHandle PDFObjects::makeShading(const ColorRamp& ramp, bool isRadial, Shown shown) {
    const ColorRamp written = writtenRamp(ramp, shown);
    std::vector<ColorRamp::Stop> stops(written.stops().begin(), written.stops().end());
    // Beyond a jump at an end goes on what lies behind it: the axis has to reach that far.
    const double start = !isRadial && stops.size() > 1 && stops[1].location <= 0 ? -1 : 0;
    // Likewise at the other end: stops at 0, 1 and 1 move to 0, 0.5 and 0.5, and the last colour
    // fills the rest. A radial ramp can grow outwards too, but not start below radius 0.
    const double end = stops.size() > 1 && stops[stops.size() - 2].location >= 1 ? 2 : 1;
    for (auto& stop : stops) stop.location = (stop.location - start) / (end - start);

    QPDFObjectHandle functions = QPDFObjectHandle::newArray();
    std::vector<double> bounds, ranges;
    const auto color = [&](const ColorRamp::Stop& stop) {
        const auto first = stop.components.begin();
        // Stops have room for four components, of which the space may use fewer.
        return array({first, first + written.space().componentCount()});
    };
    const auto add = [&](const ColorRamp::Stop& from, const ColorRamp::Stop& to) {
        functions.appendItem(dictionary({{"/FunctionType", integer(2)},
                                         {"/Domain", pdfArray({0, 1})},
                                         {"/C0", color(from)},
                                         {"/C1", color(to)},
                                         {"/N", integer(1)}}));
        ranges.insert(ranges.end(), {0, 1});
    };
    // Before the first stop its colour holds.
    if (stops.front().location > 0) {
        add(stops.front(), stops.front());
        bounds.push_back(stops.front().location);
    }
    for (std::size_t i = 1; i < stops.size(); i++) {
        if (stops[i].location <= stops[i - 1].location) continue;  // a jump
        add(stops[i - 1], stops[i]);
        bounds.push_back(stops[i].location);
    }
    // Each earlier piece has pushed its end as a bound, so bounds is empty only when there are no
    // pieces, and the order of the two tests keeps back() from an empty vector. The function takes
    // one bound fewer than pieces: either a flat piece is added up to 1, or the bound at 1 goes.
    if (functions.getArrayNItems() == 0 || bounds.back() < 1)
        add(stops.back(), stops.back());
    else
        bounds.pop_back();

    // A single piece already runs from 0 to 1 and needs no function around it to join pieces.
    const auto function = functions.getArrayNItems() == 1
                              ? functions.getArrayItem(0)
                              : dictionary({{"/FunctionType", integer(3)},
                                            {"/Domain", pdfArray({0, 1})},
                                            {"/Functions", functions},
                                            {"/Bounds", array(bounds)},
                                            {"/Encode", array(ranges)}});
    // Both ends go on beyond the axis or circle with their last colour.
    QPDFObjectHandle extend = QPDFObjectHandle::newArray();
    for (int i = 0; i < 2; i++) extend.appendItem(QPDFObjectHandle::newBool(true));
    return file.makeIndirectObject(dictionary(
        {{"/ShadingType", integer(isRadial ? 3 : 2)},
         {"/ColorSpace",
          shown == Shown::opacity ? name("/DeviceGray") : colorSpace(written.space())},
         {"/Coords", isRadial ? pdfArray({0, 0, 0, 0, 0, end}) : pdfArray({start, 0, end, 0})},
         {"/Extend", extend},
         {"/Function", function}}));
}

// Content outside the box is clipped. A stream is always an indirect object, so unlike the
// dictionaries above the form needs no makeIndirectObject().
QPDFObjectHandle PDFObjects::group(const std::string& content, QPDFObjectHandle resources,
                                   const Rect& box) {
    QPDFObjectHandle form = file.newStream(content);
    form.replaceDict(dictionary(
        {{"/Type", name("/XObject")},
         {"/Subtype", name("/Form")},
         {"/BBox", pdfArray({box.minX(), box.minY(), box.maxX(), box.maxY()})},
         {"/Resources", resources},
         {"/Group",
          dictionary({{"/S", name("/Transparency")}, {"/I", QPDFObjectHandle::newBool(true)}})}}));
    return form;
}

QPDFObjectHandle PDFObjects::pageContent(std::string_view text) {
    constexpr std::size_t pieceSize = 1 << 19;
    std::vector<std::string_view> pieces;
    // Runs at least once, so that an empty text still gives one stream.
    do {
        const bool isLast = text.size() <= pieceSize;
        // Pieces end behind the first newline at or after the limit, since no number or operator
        // may be split between streams. With lines of 20 bytes, a text of 1,200,000 becomes two
        // pieces of 524,300 and one of 151,400. If no newline were found, npos + 1 would be 0, the
        // piece empty and the loop endless.
        pieces.push_back(text.substr(0, isLast ? text.size() : text.find('\n', pieceSize) + 1));
        text.remove_prefix(pieces.back().size());
    } while (!text.empty());
    std::vector<std::string> compressed(pieces.size());
    // Each call writes only its own element, so no lock is needed. The QPDF isn't made for use by
    // several threads, so the streams are created afterwards, on this one and in the order of the
    // text.
    inParallel(pieces.size(), 1, [&](std::size_t i) { compressed[i] = deflated(pieces[i]); });

    QPDFObjectHandle streams = QPDFObjectHandle::newArray();
    for (const std::string& data : compressed) {
        QPDFObjectHandle stream = file.newStream();
        // Names the filter because the data is compressed already.
        stream.replaceStreamData(data, name("/FlateDecode"), QPDFObjectHandle::newNull());
        streams.appendItem(stream);
    }
    return pieces.size() == 1 ? streams.getArrayItem(0) : streams;
}

}  // namespace zerafin
