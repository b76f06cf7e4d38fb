#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>

#include "core/model/DrawingObject.h"
#include "platform/base/Data.h"

// The form in which copied objects travel to other documents and other versions of the program.
// Whoever carries the bytes needs to know nothing of them.
namespace zerafin::ClipboardPayload {

constexpr int currentVersion = 33;
constexpr std::size_t maximumBytes = 2 << 20;

// Nothing without objects, and for more than decode() takes.
std::optional<Data> encode(const DrawingObjects&);

// Valid objects with fresh ids, on no artboard yet. Groups and links among them are kept. Their
// colours may still follow swatches that the document lacks. Nothing for bytes that are no such
// payload, or hold what their version could not.
std::optional<DrawingObjects> decode(std::span<const std::uint8_t>);

}  // namespace zerafin::ClipboardPayload
