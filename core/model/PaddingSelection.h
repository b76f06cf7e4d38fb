#pragma once

#include <optional>
#include <string_view>

#include "core/model/EditingContext.h"
#include "core/model/ObjectPadding.h"

namespace zerafin {

// Why the padding of the selected rectangles can't be edited: a sentence for the user, or nothing.
std::optional<std::string_view> paddingUnavailableReason(const EditingContext&);
// The same, whether a gesture is running or not.
std::optional<std::string_view> paddingSelectionUnavailableReason(const EditingContext&);

// What a field shows for the selection. Nothing when its boxes differ.
std::optional<double> commonPaddingValue(const EditingContext&, PaddingField);

}  // namespace zerafin
