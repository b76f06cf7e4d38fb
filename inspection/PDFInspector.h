#pragma once

#include <filesystem>
#include <string>

#include "inspection/FileReport.h"
#include "inspection/InspectionLimits.h"
#include "platform/base/Data.h"

namespace zerafin::PDFInspector {

// Lists what a PDF or Illustrator file declares and draws, without drawing it. Nothing is thrown:
// every failure is a report as well.
FileReport inspect(const std::filesystem::path& file, const InspectionLimits&);
// The same for bytes already read, under the name that the report shows.
FileReport inspect(const Data& data, const std::string& name, const InspectionLimits&);

}  // namespace zerafin::PDFInspector
