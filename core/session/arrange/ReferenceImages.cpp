/*
 * Turns image data into a drawing object on the active artboard and layer, then selects it and
 * switches to the selection tool.
 */
#include "core/session/DocumentSession.h"

namespace zerafin {

bool DocumentSession::importReferenceImage(Data data) {
    const Command command(*this);
    cancelGesture();
    if (!takesNewObjects()) return false;
    // The picture is decoded before anything is built, so data that can't be decoded is refused
    // with its reason and the objects stay as they were.
    const auto picture = ReferenceImage::cachedImage(data);  // headers promise more than files hold
    if (!picture) return refuse(ReferenceImage::refusalReason(data));
    const Size pixels{double(picture->width()), double(picture->height())};
    const Rect place = ReferenceImage::placement(pixels, artboard().bounds.size());
    const DrawingObject image{.id = UUID::random(),
                              .geometry = ReferenceImage{place, data},
                              .artboardID = artboard().id,
                              .layerID = layer().id};
    DrawingObjects edited = objects();
    edited.push_back(image);
    // The tool changes after the commit has succeeded; a failed one leaves the current tool alone.
    if (!commitEdit(std::move(edited), {image.id}, "Import Image")) return false;
    setTool(EditorTool::selection);
    return true;
}

}  // namespace zerafin
