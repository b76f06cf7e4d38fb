#pragma once

#include <qpdf/QPDF.hh>
#include <qpdf/QPDFObjectHandle.hh>

#include <initializer_list>
#include <map>
#include <string>
#include <string_view>
#include <tuple>
#include <unordered_map>
#include <utility>
#include <vector>

#include "platform/draw/DrawingContext.h"

namespace zerafin {

// A number as content streams take it: plain digits, and no more of them than count.
std::string pdfNumber(double);
// To a hundred-thousandth of a point, whatever the place on the page, and a space after it.
// Drawings consist of coordinates, so these have a faster way than other numbers.
void appendPDFCoordinate(std::string& text, double);
QPDFObjectHandle pdfArray(std::initializer_list<double>);

// The objects that content refers to. Each is written once, however often it is used.
class PDFObjects {
  public:
    // Twice as fast as the usual level, and a twentieth larger.
    static constexpr int compressionLevel = 4;

    explicit PDFObjects(QPDF& file) : file(file) {}

    // Those spaces that PDF has no own name for, as profiles.
    QPDFObjectHandle colorSpace(const ColorSpace&);
    QPDFObjectHandle graphicsState(double alpha, BlendMode);
    // Lets through what the form covers, or as it is light.
    QPDFObjectHandle softMask(QPDFObjectHandle form, bool luminosity);
    // A picture from a JPEG file keeps its bytes, and has to be turned upright by whoever draws it.
    QPDFObjectHandle image(const Image&, Interpolation);
    // Runs from x = 0 to x = 1, or from the origin to the circle of radius 1. Shows the colours or
    // their opacity as gray.
    enum class Shown { colors, opacity };
    QPDFObjectHandle shading(const ColorRamp&, bool isRadial, Shown = Shown::colors);

    // Compressed. A long text becomes several streams, made on all processors; its last line must
    // have its end.
    QPDFObjectHandle pageContent(std::string_view text);
    // An isolated group.
    QPDFObjectHandle group(const std::string& content, QPDFObjectHandle resources, const Rect& box);

  private:
    QPDFObjectHandle makeImage(const Image&, Interpolation);
    QPDFObjectHandle makeShading(const ColorRamp&, bool isRadial, Shown);

    QPDF& file;
    std::vector<std::pair<ColorSpace, QPDFObjectHandle>> spaces;
    std::map<std::pair<double, BlendMode>, QPDFObjectHandle> states;
    struct WrittenImage {
        Image image;
        Interpolation quality;
        QPDFObjectHandle object;
    };
    std::unordered_multimap<std::size_t, WrittenImage> images;  // by a digest of some pixels
    // By where the stops are kept, which the ramps see to.
    using ShadingKey = std::tuple<const ColorRamp::Stop*, bool, Shown>;
    std::map<ShadingKey, std::pair<ColorRamp, QPDFObjectHandle>> shadings;
};

// The space that a colour of the given one is written in.
ColorSpace writtenSpace(const ColorSpace&);

}  // namespace zerafin
