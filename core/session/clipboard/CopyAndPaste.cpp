#include "core/session/DocumentSession.h"
#include "core/session/clipboard/ClipboardPayload.h"

namespace zerafin {

std::optional<Data> DocumentSession::copySelection() const {
    if (pointEditing()) return std::nullopt;
    return ClipboardPayload::encode(selectedIn(stackingOrdered(objects())));
}

bool DocumentSession::paste(Data data) {
    const Command command(*this);
    cancelGesture();
    if (pointEditing() || !canDraw()) return false;
    auto pasted = ClipboardPayload::decode(data.span());
    if (!pasted) return false;
    for (std::size_t i = 0; i < pasted->size(); ++i) {
        DrawingObject& object = pasted->edit(i);
        object.artboardID = artboard().id;
        object.layerID = layer().id;
        for (Paint* paint : {&object.appearance.fill, &object.appearance.stroke}) {
            if (!paint->hasValidSwatchLink(palette().swatches))
                std::get<SolidPaint>(*paint).swatchID.reset();
            if (!permitsPaint(*paint)) return false;
        }
    }
    DrawingObjects edited = objects();
    edited.append(*pasted);
    return commitEdit(std::move(edited), IDSet::of(*pasted), "Paste");
}

}  // namespace zerafin
