// "Make Color Opaque": the colour that is seen takes the place of one that is looked through.

#include "core/session/appearance/VisibleColorBake.h"

#include <algorithm>

#include "core/session/CanvasObjectIndex.h"
#include "core/session/DocumentSession.h"
#include "core/session/appearance/AppearanceEdit.h"
#include "core/session/appearance/VisibleColorSample.h"

namespace zerafin {

namespace {

// A line has no fill to show, so its stroke is the one paint that can be baked.
PaintChannel bakedChannel(const DrawingObject& object) {
    return object.geometry.is<LineGeometry>() ? PaintChannel::stroke : PaintChannel::fill;
}

// Why the colour of an object on this artboard can't be told. Nothing when it can.
std::optional<std::string> unclearColorReason(const DrawingObject& object, const Artboard& own,
                                              const SharedList<Artboard>& all) {
    const auto& appearance = object.appearance;
    if (object.geometry.is<NativeText>() || object.geometry.is<PreservedPDF>())
        return "Text and preserved PDF artwork cannot be baked yet.";
    const bool isLine = object.geometry.is<LineGeometry>();
    if (isLine && appearance.strokeStyle.isDashed) return "Dashed lines cannot be baked yet.";
    if (object.geometry.is<ReferenceImage>()) return "Reference images cannot be baked.";
    // A stroke beside the fill would show a second colour, and one replacement can't stand for
    // both. A line is exempt because its stroke is the paint being baked.
    if (!isLine && !appearance.stroke.isNone())
        return "Baking requires a solid fill with no stroke.";
    if (!paintOn(appearance, bakedChannel(object)).solid())
        return "Baking requires one uniform solid paint; gradients and empty paint are "
               "unsupported.";

    const Rect painted = object.visualBounds();
    // The visual bounds are used, not the bare geometry, so the width of a line's stroke has to
    // fit as well.
    if (!own.bounds.encloses(painted))
        return "Keep the entire painted object inside its artboard before baking.";
    // Bounds are relative to the artboard, frames are not. An object from x 10 to 60 on a board at
    // x 200 covers 210 to 260 here, which can be compared with the other frames.
    const Rect onCanvas = painted.translated(own.position.x, own.position.y);
    if (std::ranges::any_of(all, [&](const Artboard& other) {
            return other.id != own.id && other.frame().intersects(onCanvas);
        }))
        return "Another artboard overlaps this object. Separate the artboards before baking.";
    return std::nullopt;
}

bool isOpaqueSolid(const PaletteSwatch& swatch) {
    return swatch.color.isValid() && swatch.color.alpha == 1;
}

}  // namespace

// The selected objects and the visible ones that touch them, in stacking order.
DrawingObjects DocumentSession::bakeCandidates(const CanvasObjectIndex& index) const {
    // Touching is judged by visual bounds, not by outlines, so an object may count although its
    // shape misses the selected one. Hidden objects are left out even when they are selected.
    std::vector<Rect> selected;
    for (const auto& id : selectedIDs())
        if (const auto* object = index.find(id)) selected.push_back(object->visualBounds());

    std::vector<std::size_t> candidates;
    for (std::size_t i = 0; i < index.objects().size(); ++i) {
        const auto& object = index.objects()[i];
        const auto touches = [&](const Rect& box) { return index.visualBounds(i).intersects(box); };
        if (object.artboardID == activeArtboardID() &&
            (selectedIDs().contains(object.id) || std::ranges::any_of(selected, touches)) &&
            isVisible(object))
            candidates.push_back(i);
    }
    return stackingOrdered(index.objects().picking(candidates));
}

// The checks build on each other, so their order matters. Those on the selection come first and
// ensure that at least one candidate exists before the foreground is read. The caller chooses the
// index and thereby whether committed or displayed objects are judged.
std::optional<std::string> DocumentSession::bakeUnavailableReason(const CanvasObjectIndex& index,
                                                                  bool editsNewObjects) const {
    if (artworkView() != ArtworkView::preview)
        return "Switch to Preview view before baking a visible color.";
    if (isInteracting()) return "Finish the current edit before baking a color.";
    if (editsNewObjects) return "Switch Appearance to Selected before baking artwork.";

    const auto isHere = [&](const UUID& id) {
        const auto* object = index.find(id);
        return object && object->artboardID == activeArtboardID();
    };
    const std::size_t count = selectedIDs().size();
    if (count < 1 || count > 2 || !std::ranges::all_of(selectedIDs(), isHere))
        return "Select one solid object or two overlapping solid objects to bake.";
    // The lookup can't fail here, because isHere has just found every selected id in the same
    // index.
    if (!std::ranges::all_of(selectedIDs(), [&](auto& id) { return isVisible(*index.find(id)); }))
        return "Select visible artwork on the active artboard.";

    const auto candidates = bakeCandidates(index);
    // Unselected neighbours count too: one selected object that touches two visible others makes
    // three candidates and is refused.
    if (candidates.size() > 2)
        return "Overlapping artwork is supported only for two solid objects.";
    // Candidates are in stacking order, so the last one is in front. It is the object that gets
    // the new colour, even if only the one behind it is selected.
    const auto& foreground = candidates.back();
    // Two selected objects are both candidates wherever they lie, so it must still be checked that
    // they meet.
    if (candidates.size() == 2 &&
        !foreground.visualBounds().intersects(candidates.front().visualBounds()))
        return "Select two overlapping solid objects to bake.";
    for (const auto& object : candidates)
        if (auto reason = unclearColorReason(object, artboard(), artboards())) return reason;
    // Only the foreground is changed, so the object behind it may stay locked.
    if (!isEditable(foreground)) return "Unlock the foreground object before baking.";
    if (paletteOnly() && std::ranges::none_of(palette().swatches, isOpaqueSolid))
        return "Palette Only needs an opaque solid swatch. Add one in the Palette Editor.";
    return std::nullopt;
}

std::optional<std::string> DocumentSession::bakeVisibleColorUnavailableReason() const {
    return bakeUnavailableReason(committedObjectIndex(), false);
}

std::optional<std::string> DocumentSession::colorPickerBakeVisibleColorUnavailableReason() const {
    if (!isColorPicking()) return "Open the color popover before editing its draft.";
    // Judges the objects as displayed, not as last committed. With nothing selected the picker is
    // taken to edit the appearance of new objects, which can't be baked.
    return bakeUnavailableReason(displayedObjectIndex(), selectedIDs().empty());
}

// Works out the bake without changing the document; commitVisibleColorBake() writes it later.
// Whatever stands in the way is thrown as an error with its reason.
VisibleColorBake DocumentSession::prepareVisibleColorBake(const SourceColor& backdrop,
                                                          SourceColor::Space target,
                                                          bool matchPalette) const {
    if (const auto reason = bakeVisibleColorUnavailableReason())
        throw VisibleColorBakeError(*reason);
    // The backdrop must be opaque, or the colour seen would depend on something further behind it.
    if (!backdrop.isValid() || backdrop.alpha != 1 ||
        (target != SourceColor::Space::sRGB && target != SourceColor::Space::displayP3))
        throw VisibleColorBakeError("The preview backdrop or display profile is unavailable.");

    // Never empty, since the reasons checked above include a visible selection. The last candidate
    // is therefore there to be read below.
    const auto candidates = bakeCandidates(committedObjectIndex());
    const auto seen =
        sampleVisibleColor(candidates, backdrop, target, artboard().cmykBlendingProfile);
    std::optional<PaletteMatch> match;
    // Palette Only forces a match even when the caller didn't ask for one. The sampled colour is
    // kept beside the replacement, so the two can be compared.
    if (matchPalette || paletteOnly()) {
        match = PaletteMatcher::nearestOpaqueSolid(seen.color, palette());
        if (!match)
            throw VisibleColorBakeError(
                "No opaque solid palette swatch can represent this sample.");
    }
    // Besides the result this holds what it was worked out from: the object as it was, the
    // selection, the session, the revision, the backdrop and the target. The commit compares them
    // to see whether the result still holds.
    return {.object = candidates.back(),
            .channel = bakedChannel(candidates.back()),
            .referencePoint = seen.point,
            .backdrop = backdrop,
            .target = target,
            .sampledColor = seen.color,
            .replacement = match ? match->swatch.color : seen.color,
            .paletteMatch = match,
            .isOverlapSample = candidates.size() == 2,
            .selectionIDs = selectedIDs(),
            .sessionID = this,
            .revision = revision()};
}

bool DocumentSession::commitVisibleColorBake(const VisibleColorBake& bake, SourceColor backdrop,
                                             SourceColor::Space target) {
    const Attempt attempt(*this);
    const auto* object = committedObjectIndex().find(bake.object.id);
    // A bake is refused once anything it was based on has changed. The reasons are asked again
    // because they also depend on things the bake doesn't record, such as the artwork view. The
    // object is tested for null before it is compared.
    if (bake.sessionID != this || bake.revision != revision() ||
        bake.selectionIDs != selectedIDs() || !object || *object != bake.object ||
        bakeVisibleColorUnavailableReason() || bake.backdrop != backdrop || bake.target != target ||
        !permitsPaint(bake.replacement))
        return false;
    return commitObjects(
        {object->id},
        [&](DrawingObject& edited) {
            // The replacement already contains the effect of opacity and blending, so both are
            // reset or they would apply twice. Black at opacity 0.5 over white is seen as a grey
            // of about 0.5; with the opacity kept, that grey would be mixed with white again and
            // come out near 0.75.
            paintOn(edited.appearance, bake.channel) = bake.replacement;
            edited.appearance.opacity = 1;
            edited.appearance.setBlendMode(ArtworkBlendMode::normal);
        },
        "Make Color Opaque");
}

}  // namespace zerafin
