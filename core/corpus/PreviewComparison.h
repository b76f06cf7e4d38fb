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

// Draws a source page and the artwork made of it small, on black and on white, and measures how far
// they differ. Throws PreviewFailure.
CorpusPreview compareBoundedPreview(const PDFPage&, const DrawingObjects&,
                                    const std::optional<Data>& cmykBlendingProfile,
                                    const std::string& mode, Size artboard, int pageNumber);

}  // namespace zerafin
