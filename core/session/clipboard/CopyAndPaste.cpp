/*
 * Turns the selection into a payload, and a payload into new objects of the session. Pasting
 * decodes the bytes, puts each object on the current artboard and layer, settles its paints and
 * commits everything as one edit that selects the pasted objects. Nothing is added before that
 * commit, so one forbidden paint refuses the whole paste.
 */
#include "core/session/DocumentSession.h"
#include "core/session/appearance/AppearanceEdit.h"
#include "core/session/clipboard/ClipboardPayload.h"

namespace zerafin {

namespace {

// Pictures have paints that are never seen, lines a fill.
bool isPainted(const DrawingObject& object, PaintChannel channel) {
    return object.supportsPaintEditing() &&
           !(channel == PaintChannel::fill && object.geometry.is<LineGeometry>());
}

}  // namespace

std::optional<Data> DocumentSession::copySelection() {
    const Attempt attempt(*this);
    const auto copied = selectedIn(stackingOrdered(objects()));
    // These cases give nothing without a message; only a payload that cannot be encoded sets one.
    if (pointEditing() || copied.empty()) return std::nullopt;
    auto payload = ClipboardPayload::encode(copied);
    if (!payload) refuse("This is too large to copy: the clipboard takes artwork of up to 2 MiB.");
    return payload;
}

bool DocumentSession::paste(Data data) {
    const Command command(*this);
    cancelGesture();
    if (!takesNewObjects()) return false;
    auto pasted = ClipboardPayload::decode(data.span());
    if (!pasted)
        return refuse(
            data.size() > ClipboardPayload::maximumBytes
                ? "This is too large to paste: the clipboard takes artwork of up to 2 MiB."
                : "The clipboard has no artwork that this version can paste.");
    for (std::size_t i = 0; i < pasted->size(); ++i) {
        DrawingObject& object = pasted->edit(i);
        object.artboardID = artboard().id;
        object.layerID = layer().id;
        for (const auto channel : {PaintChannel::fill, PaintChannel::stroke}) {
            Paint& paint = paintOn(object.appearance, channel);
            // The link is settled before permitsPaint() judges the paint, so a foreign swatch
            // counts by its colour alone. Paints without a link, such as gradients, must pass as
            // valid, since std::get throws for them.
            if (!paint.hasValidSwatchLink(palette().swatches))
                std::get<SolidPaint>(paint).swatchID.reset();
            if (isPainted(object, channel) && !permitsPaint(paint))
                return refuse("Palette Only · pasted paint must be in the active palette");
        }
    }
    DrawingObjects edited = objects();
    edited.append(*pasted);
    return commitEdit(std::move(edited), IDSet::of(*pasted), "Paste");
}

}  // namespace zerafin
