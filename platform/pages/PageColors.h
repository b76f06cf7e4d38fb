#pragma once

#include <GfxState.h>

#include <map>
#include <optional>

#include "platform/color/Color.h"
#include "platform/pdf/PDFDocument.h"

class QPDF;

namespace zerafin {

// What the colour numbers of a document mean, in our own terms: nothing is converted here that we
// have a space for.
class PageColors {
  public:
    explicit PageColors(const PDFDocument&);  // which must live on

    // For plain CMYK: the document's output intent, or the generic profile.
    const ColorSpace& documentCMYK() const { return cmyk; }

    // Of masks only the light counts. Until this is off again, grays and inks are plain sRGB grays,
    // by PDF's formula.
    bool measuresLight = false;

    // The space in which a page's group blends, if it says so in a way known here.
    std::optional<ColorSpace> blendingSpace(const PDFPage&);

    // Whose components are the PDF space's own, from 0 to 1.
    std::optional<ColorSpace> sameSpace(GfxColorSpace&);
    Color color(GfxColorSpace&, const GfxColor&);

  private:
    std::optional<ColorSpace> profileSpace(Ref);

    QPDF& file;
    ColorSpace cmyk;
    std::map<int, std::optional<ColorSpace>> profileSpaces;  // by the number of the stream
};

}  // namespace zerafin
