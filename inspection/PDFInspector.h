#pragma once

#include <filesystem>

#include "inspection/FileReport.h"
#include "inspection/InspectionLimits.h"

namespace zerafin::PDFInspector {

// Lists what a PDF or Illustrator file declares and draws, without drawing it. Nothing is thrown:
// every failure is a report as well.
FileReport inspect(const std::filesystem::path& file, const InspectionLimits&);

}  // namespace zerafin::PDFInspector
