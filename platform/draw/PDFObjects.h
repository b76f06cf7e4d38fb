#pragma once

#include <qpdf/QPDF.hh>
#include <qpdf/QPDFObjectHandle.hh>

#include <initializer_list>
#include <map>
#include <string>
#include <utility>
#include <vector>

#include "platform/draw/DrawingContext.h"

namespace zerafin {

// A number as content streams take it: plain digits, and no more of them than count.
std::string pdfNumber(double);
QPDFObjectHandle pdfArray(std::initializer_list<double>);

// The objects that content refers to. Each is written once, however often it is used.
class PDFObjects {
  public:
    explicit PDFObjects(QPDF& file) : file(file) {}

    // Those spaces that PDF has no own name for, as profiles.
    QPDFObjectHandle colorSpace(const ColorSpace&);
    QPDFObjectHandle graphicsState(double alpha, BlendMode);
    // Lets through what the form covers, or as it is light.
    QPDFObjectHandle softMask(QPDFObjectHandle form, bool luminosity);
    QPDFObjectHandle image(const Image&, Interpolation);
    // Runs from x = 0 to x = 1, or from the origin to the circle of radius 1.
    QPDFObjectHandle shading(const ColorRamp&, bool isRadial);
    // The same with the stops' opacity as gray.
    QPDFObjectHandle opacityShading(const ColorRamp&, bool isRadial);

    // An isolated group.
    QPDFObjectHandle group(const std::string& content, QPDFObjectHandle resources, const Rect& box);

  private:
    QPDFObjectHandle shading(QPDFObjectHandle space, bool isRadial,
                             const std::vector<std::pair<double, std::vector<double>>>& samples);

    QPDF& file;
    std::vector<std::pair<ColorSpace, QPDFObjectHandle>> spaces;
    std::map<std::pair<double, BlendMode>, QPDFObjectHandle> states;
    std::vector<std::pair<Image, QPDFObjectHandle>> images;
};

// The space that a colour of the given one is written in.
ColorSpace writtenSpace(const ColorSpace&);

}  // namespace zerafin
