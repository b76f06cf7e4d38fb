#pragma once

#include <optional>
#include <stdexcept>
#include <string>

#include "core/corpus/CorpusReport.h"
#include "core/model/DrawingObject.h"
#include "platform/base/Data.h"
#include "platform/pdf/PDFDocument.h"

namespace zerafin {

struct PreviewFailure : std::runtime_error {
    PreviewFailure()
        : std::runtime_error("A bounded source/native preview could not be compared.") {}
};

// How a source page looks, to be compared with whatever was made of it. Throws PreviewFailure.
Image sourcePreview(const PDFPage&, Size artboard);

// Draws the artwork made of a page as small, and measures how far they differ on black and on
// white. Throws PreviewFailure.
CorpusPreview compareBoundedPreview(const Image& source, const DrawingObjects&,
                                    const std::optional<Data>& cmykBlendingProfile,
                                    const std::string& mode, Size artboard, int pageNumber);

}  // namespace zerafin
