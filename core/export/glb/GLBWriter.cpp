/*
 * Gathers meshes into one glTF document and one binary buffer and joins them into a GLB file. For
 * every primitive, addPrimitive converts points to metres, checks that floats can hold them and
 * appends positions, normals and indices; the caller then groups the primitives under a node with
 * addMesh. Indices into the document tie the parts together, so its lists only grow. glbData comes
 * last, as it records the final size of the buffer.
 */
#include "core/export/glb/GLBWriter.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdint>
#include <string_view>

#include "core/export/glb/GLBExporter.h"

namespace zerafin {

namespace {

// The lowest byte goes first whatever the machine's own order is, so 1 becomes 01 00 00 00.
void append(std::string& bytes, std::uint32_t value) {
    for (int shift = 0; shift < 32; shift += 8) bytes += char(value >> shift);
}

void append(std::string& bytes, const std::array<float, 3>& vector) {
    for (const float value : vector) append(bytes, std::bit_cast<std::uint32_t>(value));
}

void appendChunk(std::string& file, std::string_view type, const std::string& bytes, char filler) {
    // Unsigned arithmetic wraps, so 5 bytes get 3 more and 8 get none. The length that is written
    // includes the filler.
    const std::size_t padding = -bytes.size() % 4;
    append(file, std::uint32_t(bytes.size() + padding));
    file.append(type).append(bytes).append(padding, filler);
}

// What missed the range by noise alone is within it.
double colorComponent(double value) {
    constexpr double noise = 1e-5;
    // The negation also refuses NaN. A value of 1.000005 becomes 1, while 1.1 is refused.
    if (!(value >= -noise && value <= 1 + noise)) throw GLBExportError(GLBExportError::tooComplex);
    return std::clamp(value, 0.0, 1.0);
}

}  // namespace

gltf::Primitive GLBWriter::addPrimitive(const GLBPlanarMesh& mesh, const Look& look,
                                        double precision) {
    constexpr double metresPerPoint = 0.01;
    // These totals run over all primitives of the export and not just this one.
    triangles += mesh.indices.size() / 3;
    vertices += mesh.points.size();
    if (triangles > GLBExporter::maximumTriangles || vertices > GLBExporter::maximumVertices)
        throw GLBExportError(GLBExportError::tooComplex);

    const float height = float(look.height);
    const auto atPlace = [&](Point p) { return std::array{float(p.x), height, float(p.y)}; };
    std::vector<Point> stored;
    std::string positions, normals, indices;
    Point least{INFINITY, INFINITY}, greatest = -least;
    for (const Point point : mesh.points) {
        // Rounded to floats here, so that the limits and the triangle check below work with
        // exactly what the file will hold.
        const Point place{float(point.x * metresPerPoint), float(point.y * metresPerPoint)};
        const Point found{place.x / metresPerPoint, place.y / metresPerPoint};
        // The way back to points shows what the rounding cost: at a precision of 0.25 a point may
        // move by 0.0625.
        if (!(length(found - point) <= 0.25 * precision))
            throw GLBExportError(GLBExportError::precisionLoss);
        append(positions, atPlace(place));
        append(normals, {0, 1, 0});
        stored.push_back(place);
        least = {std::min(least.x, place.x), std::min(least.y, place.y)};
        greatest = {std::max(greatest.x, place.x), std::max(greatest.y, place.y)};
    }
    for (std::size_t i = 0; i < mesh.indices.size(); i += 3) {
        const std::uint32_t* corners = &mesh.indices[i];
        const Point a = stored[corners[0]], b = stored[corners[1]], c = stored[corners[2]];
        // Rounding can flatten or flip a thin triangle that was sound before, so the stored
        // corners are tested again.
        if (!(cross(b - a, c - a) > 0)) throw GLBExportError(GLBExportError::precisionLoss);
        // The page's y becomes z, so the other way round faces up.
        for (const int k : {0, 2, 1}) append(indices, corners[k]);
    }

    using gltf::Accessor, gltf::BufferView;
    const auto extreme = [&](Point p) { return std::vector<double>{p.x, height, p.y}; };
    const Accessor vectors{
        .count = mesh.points.size(), .componentType = Accessor::float32, .type = "VEC3"};
    Accessor places = vectors;
    places.min = extreme(least);
    places.max = extreme(greatest);
    gltf::Primitive primitive;
    // Everything appended consists of 4-byte values, so each part starts at a multiple of 4
    // without padding.
    primitive.attributes.position = addAccessor(positions, places, BufferView::vertexAttributes);
    primitive.attributes.normal = addAccessor(normals, vectors, BufferView::vertexAttributes);
    primitive.indices = addAccessor(
        indices,
        {.count = mesh.indices.size(), .componentType = Accessor::unsigned32, .type = "SCALAR"},
        BufferView::vertexIndices);
    primitive.material = addMaterial(look);
    if (buffer.size() > GLBExporter::maximumBytes) throw GLBExportError(GLBExportError::tooComplex);
    return primitive;
}

std::size_t GLBWriter::addAccessor(const std::string& bytes, gltf::Accessor accessor,
                                   gltf::BufferView::Target target) {
    // The index and the offset are taken before anything is appended; afterwards they would point
    // past the new part.
    accessor.bufferView = document.bufferViews.size();
    document.bufferViews.push_back(
        {.byteOffset = buffer.size(), .byteLength = bytes.size(), .target = target});
    document.accessors.push_back(std::move(accessor));
    buffer += bytes;
    return document.accessors.size() - 1;
}

std::size_t GLBWriter::addMaterial(const Look& look) {
    std::vector<double> color;
    for (const double component : look.color) color.push_back(colorComponent(component));
    // The alpha has been clamped by now, so one that is above 1 by noise alone still counts as
    // opaque.
    document.materials.push_back({.name = look.name,
                                  .alphaMode = color[3] < 1 ? "BLEND" : "OPAQUE",
                                  .surface = {.baseColorFactor = color}});
    return document.materials.size() - 1;
}

void GLBWriter::addMesh(const std::string& name, std::vector<gltf::Primitive> primitives) {
    // The node and the mesh are numbered by the sizes of their lists before they are added.
    document.scenes[0].nodes.push_back(document.nodes.size());
    document.nodes.push_back({name, document.meshes.size()});
    document.meshes.push_back({name, std::move(primitives)});
}

Data GLBWriter::glbData() {
    // Without meshes there is neither a buffer entry nor a binary chunk.
    if (!buffer.empty()) document.buffers = {{buffer.size()}};
    constexpr std::size_t headerSize = 12;
    std::string chunks;
    appendChunk(chunks, "JSON", json::write(document, json::Layout::compactSorted), ' ');
    if (!buffer.empty()) appendChunk(chunks, {"BIN\0", 4}, buffer, '\0');
    // addPrimitive limits the buffer alone; this counts the JSON and the headers as well.
    if (headerSize + chunks.size() > GLBExporter::maximumBytes)
        throw GLBExportError(GLBExportError::tooComplex);

    std::string file = "glTF";
    append(file, 2);  // the format's version
    // The total includes these 12 bytes themselves: the mark, the version and this length.
    append(file, std::uint32_t(headerSize + chunks.size()));
    return Data(file + chunks);
}

}  // namespace zerafin
