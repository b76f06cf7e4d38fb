/*
 * Turns the chain of PDF layers that content stands in into native layers and lists them from the
 * bottom up. layerID finds a chain's newest entry, adds one, or continues it in another, and
 * layers() sorts them by the sequence number at which each was made or first painted. Painting A,
 * B and A again gives A, B and "A (continued)".
 */
#include "core/import/PDFImportLayers.h"

#include <algorithm>

namespace zerafin {

namespace {

constexpr std::size_t maximumNameBytes = 4096;

std::string layerName(const PDFOptionalContent::Chain& chain, bool isContinuation) {
    const std::string suffix = isContinuation ? " (continued)" : "";
    std::string name = chain.empty() ? "Imported PDF paths" : chain.front().name;
    for (std::size_t i = 1; i < chain.size(); ++i) name += " / " + chain[i].name;
    return (name.size() + suffix.size() > maximumNameBytes ? "PDF Layer" : name) + suffix;
}

}  // namespace

std::optional<UUID> PDFImportLayers::layerID(const PDFOptionalContent::Chain& chain, bool painted) {
    ++sequence;
    const auto known = std::ranges::find(indices, chain,
                                         &std::pair<PDFOptionalContent::Chain, std::size_t>::first);
    const bool isKnown = known != indices.end();
    if (isKnown) {
        Entry& entry = entries[known->second];
        if (!painted || lastPaintedIndex == known->second) return entry.layer.id;
        // A layer entered but not yet painted moves up to its first paint, since others may have
        // been painted meanwhile.
        if (!entry.hasPaint) {
            entry.order = sequence;
            entry.hasPaint = true;
            lastPaintedIndex = known->second;
            return entry.layer.id;
        }
    }
    if (entries.size() >= DrawingLayer::maximumCount) return std::nullopt;

    const std::size_t index = entries.size();
    // An empty chain counts as visible, while a nested one needs each of its groups visible.
    const bool isVisible = std::ranges::all_of(chain, &PDFOptionalContent::Group::isVisible);
    entries.push_back({{UUID::random(), layerName(chain, isKnown), isVisible}, sequence, painted});
    if (isKnown) {
        continues = true;
        // Later calls for this chain find the continuation.
        known->second = index;
    } else {
        indices.emplace_back(chain, index);
    }
    if (painted) lastPaintedIndex = index;
    return entries[index].layer.id;
}

std::vector<DrawingLayer> PDFImportLayers::layers() const {
    auto sorted = entries;
    std::ranges::stable_sort(sorted, {}, &Entry::order);
    std::vector<DrawingLayer> result;
    for (auto& entry : sorted) result.push_back(std::move(entry.layer));
    return result;
}

}  // namespace zerafin
