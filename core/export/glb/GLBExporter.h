#pragma once

#include <cstddef>
#include <filesystem>
#include <string>
#include <vector>

#include "core/export/ExportFileWriter.h"
#include "core/export/glb/GLBExportError.h"
#include "core/model/ArtboardArtwork.h"
#include "platform/base/Data.h"
#include "platform/files/Task.h"

namespace zerafin {

struct GLBExportOptions {
    double precision;  // in points, from 0.01 to 0.25

    bool operator==(const GLBExportOptions&) const = default;
};

struct GLBExportResult {
    Data data;                          // the whole file
    std::vector<std::string> warnings;  // sentences for the user, sorted
    std::size_t triangleCount = 0;
    std::size_t meshCount = 0;  // one for each object that shows something
};

// An artboard as a flat relief in binary glTF 2.0: a mesh for every object, lying on the ground,
// each a little higher than the one below it. A hundred points are a metre.
namespace GLBExporter {

constexpr std::size_t maximumBytes = 64 << 20;
constexpr std::size_t maximumVertices = 100'000;
constexpr std::size_t maximumTriangles = 200'000;

// On any thread. Throws GLBExportError and Cancelled. What a material can't show is refused; only
// reference images are left out.
GLBExportResult export_(const ArtboardArtwork&, const GLBExportOptions&, const Task&);

// In the place of any file that is there. Fails as ExportFileWriter does.
void write(const GLBExportResult&, const std::filesystem::path& destination,
           const ExportFileWriter::Paths& protecting);
// All of them or none; nothing that exists is replaced.
void writeBatch(const std::vector<ExportFileWriter::Output>&,
                const ExportFileWriter::Paths& protecting);

}  // namespace GLBExporter

}  // namespace zerafin
