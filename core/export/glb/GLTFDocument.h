/*
 * Plain structs that mirror the objects of the JSON part, each with a static fields() that ties a
 * JSON key to a member. A node names a mesh, whose primitives name a material and accessors; an
 * accessor names a buffer view, which is a range of bytes in a buffer. These names are positions
 * in the lists of Document, so an element must keep its place once its index has been given out.
 * Nothing here checks that an index is in range.
 */
#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <tuple>
#include <vector>

#include "platform/json/Coding.h"

// The JSON part of a glTF 2.0 file, as far as we write it. Things refer to each other by their
// index.
namespace zerafin::gltf {

struct BufferView {
    // Constants that the format prescribes. They go into the file as numbers, so they can't be
    // renumbered.
    enum Target { vertexAttributes = 34962, vertexIndices = 34963 };

    int buffer = 0;
    // Without an initialiser, so `BufferView view;` leaves them undefined. Set both before
    // comparing or writing.
    std::size_t byteOffset, byteLength;
    int target;

    static constexpr auto fields() {
        return std::tuple{json::field("buffer", &BufferView::buffer),
                          json::field("byteOffset", &BufferView::byteOffset),
                          json::field("byteLength", &BufferView::byteLength),
                          json::field("target", &BufferView::target)};
    }
    bool operator==(const BufferView&) const = default;
};

struct Accessor {
    enum ComponentType { unsigned32 = 5125, float32 = 5126 };

    // The count is in elements, not in bytes or single numbers: four VEC3 of float32 count as 4
    // and take 4 × 3 × 4 = 48 bytes.
    std::size_t bufferView, count;
    int componentType;
    // A name from the format, such as SCALAR for indices or VEC3 for positions and normals.
    std::string type;
    // One number per component, so three for a VEC3. The format requires both for positions and
    // leaves them optional elsewhere.
    std::optional<std::vector<double>> min, max;

    static constexpr auto fields() {
        return std::tuple{json::field("bufferView", &Accessor::bufferView),
                          json::field("count", &Accessor::count),
                          json::field("componentType", &Accessor::componentType),
                          json::field("type", &Accessor::type),
                          json::field("min", &Accessor::min),
                          json::field("max", &Accessor::max)};
    }
    bool operator==(const Accessor&) const = default;
};

struct Surface {
    // The format wants exactly four numbers, red, green, blue and alpha, which the vector doesn't
    // enforce.
    std::vector<double> baseColorFactor;  // linear
    // A reader takes 1 for a factor that isn't in the file, so without these keys the surface
    // would turn into rough metal.
    double metallicFactor = 0, roughnessFactor = 0.8;

    static constexpr auto fields() {
        return std::tuple{json::field("baseColorFactor", &Surface::baseColorFactor),
                          json::field("metallicFactor", &Surface::metallicFactor),
                          json::field("roughnessFactor", &Surface::roughnessFactor)};
    }
    bool operator==(const Surface&) const = default;
};

struct Material {
    std::string name;
    // Readers take false when the key is absent, and may then hide a face seen from behind.
    bool doubleSided = true;
    // OPAQUE, MASK or BLEND. It has to be set, as an empty text is no mode; with OPAQUE readers
    // ignore the alpha of the colour.
    std::string alphaMode;
    Surface surface;

    static constexpr auto fields() {
        return std::tuple{json::field("name", &Material::name),
                          json::field("doubleSided", &Material::doubleSided),
                          json::field("alphaMode", &Material::alphaMode),
                          json::field("pbrMetallicRoughness", &Material::surface)};
    }
    bool operator==(const Material&) const = default;
};

struct Attributes {
    // Both accessors must have the same count, since a vertex takes its position and its normal
    // from the same place in each.
    std::size_t position, normal;  // accessors

    static constexpr auto fields() {
        return std::tuple{json::field("POSITION", &Attributes::position),
                          json::field("NORMAL", &Attributes::normal)};
    }
    bool operator==(const Attributes&) const = default;
};

struct Primitive {
    Attributes attributes;
    // Three indices make a triangle in mode 4, so the count of this accessor must be a multiple of
    // 3.
    std::size_t indices;  // an accessor
    std::size_t material;
    int mode = 4;  // triangles

    static constexpr auto fields() {
        return std::tuple{json::field("attributes", &Primitive::attributes),
                          json::field("indices", &Primitive::indices),
                          json::field("material", &Primitive::material),
                          json::field("mode", &Primitive::mode)};
    }
    bool operator==(const Primitive&) const = default;
};

struct Mesh {
    std::string name;
    // Must not be empty: the format asks for at least one primitive.
    std::vector<Primitive> primitives;

    static constexpr auto fields() {
        return std::tuple{json::field("name", &Mesh::name),
                          json::field("primitives", &Mesh::primitives)};
    }
    bool operator==(const Mesh&) const = default;
};

struct Node {
    std::string name;
    std::size_t mesh;

    static constexpr auto fields() {
        return std::tuple{json::field("name", &Node::name), json::field("mesh", &Node::mesh)};
    }
    bool operator==(const Node&) const = default;
};

struct Scene {
    // The root nodes. A node that is only in Document::nodes, and not reachable from here, isn't
    // part of the scene.
    std::vector<std::size_t> nodes;

    static constexpr auto fields() {
        return std::tuple{json::fieldWithDefault("nodes", &Scene::nodes)};
    }
    bool operator==(const Scene&) const = default;
};

struct Buffer {
    // In a binary file, the first buffer without a URI stands for the binary chunk. That chunk may
    // be up to 3 bytes longer, as it is padded to a multiple of 4.
    std::size_t byteLength;

    static constexpr auto fields() {
        return std::tuple{json::field("byteLength", &Buffer::byteLength)};
    }
    bool operator==(const Buffer&) const = default;
};

struct Asset {
    // The version is that of the format, not of the program.
    std::string version = "2.0", generator = "Zerafin";

    static constexpr auto fields() {
        return std::tuple{json::field("version", &Asset::version),
                          json::field("generator", &Asset::generator)};
    }
    bool operator==(const Asset&) const = default;
};

// Lists without an element are left out, as the format wants it.
struct Document {
    Asset asset;
    int scene = 0;
    // Starts with one scene without nodes, so that the index 0 above is valid from the beginning.
    std::vector<Scene> scenes{{}};
    std::vector<Node> nodes;
    std::vector<Mesh> meshes;
    std::vector<Material> materials;
    std::vector<Accessor> accessors;
    std::vector<BufferView> bufferViews;
    std::vector<Buffer> buffers;

    static constexpr auto fields() {
        return std::tuple{json::field("asset", &Document::asset),
                          json::field("scene", &Document::scene),
                          json::field("scenes", &Document::scenes),
                          json::fieldWithDefault("nodes", &Document::nodes),
                          json::fieldWithDefault("meshes", &Document::meshes),
                          json::fieldWithDefault("materials", &Document::materials),
                          json::fieldWithDefault("accessors", &Document::accessors),
                          json::fieldWithDefault("bufferViews", &Document::bufferViews),
                          json::fieldWithDefault("buffers", &Document::buffers)};
    }
};

}  // namespace zerafin::gltf
