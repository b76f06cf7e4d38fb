#pragma once

#include <array>
#include <cstddef>
#include <string>
#include <vector>

#include "core/export/glb/GLBPlanarMesh.h"
#include "core/export/glb/GLTFDocument.h"
#include "platform/base/Data.h"

namespace zerafin {

// Collects flat areas and writes them as one binary glTF 2.0 file. Lengths are in metres there, a
// hundred points each.
class GLBWriter {
  public:
    struct Look {
        std::string name;             // of the material
        std::array<double, 4> color;  // linear sRGB and alpha
        double height = 0;            // in metres
    };

    // The area is in points, y down, and comes to lie on the ground with its face up. Throws
    // GLBExportError for more than a file may hold, and when single precision can't keep the
    // vertices in their places.
    gltf::Primitive addPrimitive(const GLBPlanarMesh&, const Look&, double precision);
    void addMesh(const std::string& name, std::vector<gltf::Primitive>);

    std::size_t triangleCount() const { return triangles; }
    std::size_t meshCount() const { return document.meshes.size(); }
    Data glbData();  // the whole file; the writer is done

  private:
    // Each gives the index of what it added.
    std::size_t addAccessor(const std::string& bytes, gltf::Accessor, gltf::BufferView::Target);
    std::size_t addMaterial(const Look&);

    gltf::Document document;
    std::string buffer;
    std::size_t triangles = 0, vertices = 0;
};

}  // namespace zerafin
