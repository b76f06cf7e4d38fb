#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "core/color/SourceColor.h"

// The rules behind the text fields of a colour picker. A field shows RGB components as 0…255 and
// all others as they are stored. An edit that gives nothing is refused: the field shows the old
// colour.
namespace zerafin::SourceColorInput {

bool usesRGBByteUnits(SourceColor::Space);

std::optional<double> componentValue(const SourceColor&, int index);
std::optional<std::string> componentText(const SourceColor&, int index);

// A value that the field already shows leaves the colour as it is, digits that it doesn't show
// included.
std::optional<SourceColor> settingComponent(const SourceColor&, int index, double value);
// The same for typed arithmetic, kept within the component's range.
std::optional<SourceColor> editingComponent(const SourceColor&, int index,
                                            std::string_view expression);

// The colour in sRGB, without "#".
std::optional<std::string> hexText(const SourceColor&);
// What the hex field takes of a text typed or pasted between its prefix and suffix.
std::string hexInsertion(std::string_view inserted, std::string_view prefix,
                         std::string_view suffix);
// The typed colour in the space of the old one. Six digits keep the alpha.
std::optional<SourceColor> settingHex(const SourceColor&, std::string_view text);

}  // namespace zerafin::SourceColorInput
