/*
 * Draws named XObjects and shadings that the content paints directly. drawXObject settles layer
 * visibility first, then drawForm swaps in a content state for the form, and drawFormContent runs
 * the form's stream through the same scan as the page, so nested forms come back through here. A
 * form with a transparency group goes another way: beginShadingForm opens shadingForm,
 * importShading parks its object there, and finishShadingForm appends it with the group's blend
 * mode and opacity. Shading failures are thrown as PDFAppearanceFailure and turned into records by
 * paintShading, while forms report theirs through refuseForm.
 */
#include <cmath>

#include "core/color/GradientSampler.h"
#include "core/import/ImportedGeometry.h"
#include "core/import/PDFAppearanceFailure.h"
#include "core/import/PDFImportScanner.h"
#include "core/import/PDFImportShading.h"
#include "inspection/ContentInspection.h"

// Forms, which are pages within the page, and shadings.
namespace zerafin {

namespace {

// Counts the forms that are open at once, not those on a page: with 16 open, a form inside the
// innermost one is refused.
constexpr std::size_t maximumNestedForms = 16;

}  // namespace

void PDFImportScanner::drawXObject(std::string_view) {
    if (!currentMarkedContent().canImport) return;
    const auto name = scanner->popName();
    const PDFObject stream = name ? scanner->content().resource("XObject", *name) : PDFObject();
    if (!stream.isStream()) return addIssue("Unresolved XObject.");

    // Putting this copy back at the end closes the scope pushed for the XObject's layer, along
    // with scopes that a form left open. The returns before the push have changed nothing and need
    // no restoring.
    const auto outerContent = markedContent;
    const PDFObject dictionary = stream.streamDictionary(), layer = dictionary["OC"];
    if (!layer.isNull()) {
        if (!layer.isDictionary())
            return addIssue(
                "The XObject was omitted because its layer visibility could not be resolved.");
        // Starts from the scope around the XObject, so its layer joins the groups that are already
        // open. If applyOptionalContent clears canImport, it has also told why.
        MarkedContent scope = currentMarkedContent();
        applyOptionalContent(layer, scope);
        if (!scope.canImport) return;
        markedContent.push_back(std::move(scope));
    }
    if (dictionary["Subtype"].name() == "Form") {
        drawForm(stream);
    } else {
        // Whatever is not a Form ends up here, a missing subtype included.
        addIssue("Image/XObject paint is not imported as editable artwork.");
        recordOutcome("images", CoverageStatus::unsupported,
                      "Image pixels/soft masks are kept only in whole-page fallback; no "
                      "editable/raster object is invented.");
    }
    markedContent = outerContent;
}

// Changes that the form makes to transform, clip or colours must not reach its caller, so the
// content state is exchanged for the duration. The stream stays in forms only while it is being
// drawn: a page may draw the same form many times in a row, but a form that draws itself is found
// and refused.
void PDFImportScanner::drawForm(const PDFObject& stream) {
    if (forms.size() >= maximumNestedForms || forms.contains(stream))
        return refuseForm("Cyclic or excessively nested Form XObject.");
    // The form inherits the caller's graphics state. Its base depth is the present number of
    // scopes, so that an end operator within the form can't close a scope of the caller.
    PDFContentState form{.state = state, .markedBaseDepth = markedContent.size()};
    PDFContentState& current = *this;
    // Only the PDFContentState part of the scanner is exchanged. drawFormContent returns from
    // several places, which is why the way back is here and not there.
    std::swap(current, form);
    forms.insert(stream);
    drawFormContent(stream);
    forms.erase(stream);
    std::swap(current, form);
}

void PDFImportScanner::drawFormContent(const PDFObject& stream) {
    const PDFObject dictionary = stream.streamDictionary(), group = dictionary["Group"];
    // Comes before beginShadingForm, so a form with a bad matrix or box leaves no shadingForm
    // open.
    if (!enterForm(dictionary)) return;
    // A form with a Group entry goes on only if beginShadingForm accepts it, which it doesn't
    // under the normal blend mode. The content of a refused form isn't scanned here, so it is
    // handed to PDFInspector.
    if (!group.isNull() && !beginShadingForm(group)) {
        PDFInspector::scanForm(stream, scanner->content(), omitted);
        recordCoverage("transparency-group", false);
        return refuseForm("Form transparency group requires preserved appearance.");
    }

    const auto data = stream.streamData(remainingBytes() + 1);
    if (!data) {
        // finishShadingForm won't be reached. Left open, shadingForm would catch the next shading
        // that the page paints.
        shadingForm.reset();
        return refuseForm("Unreadable Form stream.");
    }
    decodedBytes += static_cast<std::int64_t>(data->size());

    // A stopped scan doesn't return: what was painted until then stays, and the checks below still
    // run. The issue marks an open shadingForm as invalid, so finishShadingForm will turn it down.
    if (!scan(ContentStream(*data, dictionary["Resources"], &scanner->content())))
        refuseForm("Content scan stopped; later artwork may be omitted.");

    if (textPosition.active || markedContent.size() != markedBaseDepth) {
        addIssue("Unterminated Form text or marked-content scope prevents complete text coverage.");
        recordCoverage("text", false);
    }
    // finishShadingForm records coverage of its own. For other forms, the success recorded here
    // doesn't hide a failure recorded above, since recordCoverage lets a false win.
    if (shadingForm) {
        if (!finishShadingForm()) PDFInspector::scanForm(stream, scanner->content(), omitted);
    } else {
        recordCoverage("form-xobjects", true);
    }
}

void PDFImportScanner::refuseForm(std::string_view issue) {
    recordCoverage("form-xobjects", false);
    addIssue(issue);
}

// Takes over the form's own coordinates and its box as a clip.
bool PDFImportScanner::enterForm(const PDFObject& dictionary) {
    // Reports and yields false, so that one return statement does both.
    const auto refuse = [this](const char* issue) { return refuseForm(issue), false; };
    // Without a matrix array, the form uses the coordinates of its caller.
    if (const PDFObject matrix = dictionary["Matrix"]; matrix.isArray()) {
        if (matrix.size() != 6) return refuse("Invalid Form matrix.");
        const auto n = pdfNumberArray(dictionary, "Matrix", 6);
        if (!n) return refuse("Invalid Form transform.");
        // The form's matrix applies first, then the caller's transform. With the matrix [2 0 0 2
        // 10 0] inside a shift by 5 to the right, the point (1, 1) goes to (12, 2) and then to
        // (17, 2).
        state.transform =
            AffineTransform{(*n)[0], (*n)[1], (*n)[2], (*n)[3], (*n)[4], (*n)[5]}.concatenating(
                state.transform);
    }
    // Strokes and shadings invert this transform later. Written as a negation, the test also
    // refuses a determinant that isn't a number.
    if (!(std::abs(state.transform.determinant()) > 1e-12))
        return refuse("Singular Form transform.");

    const PDFObject box = dictionary["BBox"];
    if (!box.isArray() || box.size() != 4) return refuse("Missing Form bounding box.");
    const auto edges = pdfNumberArray(dictionary, "BBox", 4);
    if (!edges) return refuse("Invalid Form bounding box.");
    const Path outline =
        Path::rectangle(Rect::fromEdges((*edges)[0], (*edges)[1], (*edges)[2], (*edges)[3]));
    try {
        // The clip is kept in page coordinates, so the box has to be transformed before the two
        // are cut. A box that can't be transformed counts as empty and leaves nothing to paint on.
        // The result is read by the even-odd rule, as state.clip is elsewhere.
        state.clip = outline.transformed(state.transform)
                         .value_or(Path())
                         .normalized(FillRule::nonZero)
                         .intersection(state.clip, FillRule::evenOdd);
    } catch (const PathTooComplex&) {
        return refuse("Invalid Form bounding box.");
    }
    return true;
}

// A group that is blended as a whole can be kept if it turns out to be a single gradient.
bool PDFImportScanner::beginShadingForm(const PDFObject& group) {
    const auto isOff = [&](const char* key) {
        return group[key].isNull() || group[key].boolean() == false;
    };
    // shadingForm has room for one form, so a second group within an open one is refused.
    if (state.blendMode == ArtworkBlendMode::normal || state.unavailable || shadingForm ||
        !pageBlendSpace)
        return false;
    // Groups with a colour space of their own, and isolated or knockout groups, are turned down.
    if (group["S"].name() != "Transparency" || !group["CS"].isNull() || !isOff("I") || !isOff("K"))
        return false;
    // Reads mode and alpha before the lines below reset them.
    shadingForm = ShadingForm{.artwork = {}, .mode = state.blendMode, .opacity = state.fill.alpha};
    state.blendMode = ArtworkBlendMode::normal;
    state.fill.alpha = state.stroke.alpha = 1;
    return true;
}

// False tells drawFormContent to have the form inspected as omitted. True means that the form is
// dealt with, even if appendObject had no room for its object.
bool PDFImportScanner::finishShadingForm() {
    ShadingForm form = std::move(*shadingForm);
    // Closed before anything is reported or appended, so that later issues and shadings no longer
    // count towards this form.
    shadingForm.reset();
    // invalid is set by addIssue, so a single issue inside the form is enough to give it up. The
    // artwork is missing when importShading parked nothing, as happens when the clip leaves
    // nothing visible.
    if (form.invalid || !stack.empty() || !form.artwork || objects.size() >= maximumObjects) {
        addIssue("The blended Form could not be represented as a single editable shading.");
        recordCoverage("blend-modes", false);
        return false;
    }
    form.artwork->appearance.setBlendMode(form.mode);
    form.artwork->appearance.opacity = form.opacity;
    if (!appendObject(std::move(*form.artwork))) return true;  // which has told of it
    recordOutcome("Blended gradient", CoverageStatus::supported,
                  "Live " + displayWords(form.mode) +
                      " shading with editable source stops and group opacity.");
    for (const char* feature : {"blend-modes", "shadings", "form-xobjects"})
        recordCoverage(feature, true);
    if (form.opacity != 1) recordCoverage("transparency", true);
    return true;
}

// A shading that can't be kept costs only itself: the failure is caught here, and the scan goes on
// with the next operator.
void PDFImportScanner::paintShading(std::string_view) {
    if (!currentMarkedContent().canImport) return;
    try {
        importShading();
    } catch (const PDFAppearanceFailure& failure) {
        addIssue(failure.what());
        recordCoverage("shadings", false);
        recordOutcome("unsupported shading", CoverageStatus::unsupported, failure.what());
    }
}

// The area of the page filled with the shading, as an object with the given transform. Nothing when
// its path or its gradient can't be had in those coordinates.
std::optional<DrawingObject> PDFImportScanner::shadedObject(
    const Path& area, const PDFImportShading& shading, const AffineTransform& transform) const {
    // Outline and gradient are both taken from the page into the object's coordinates, and
    // object.transform brings them back. If the transform doubles, the page point (20, 10) is
    // stored as (10, 5). With the identity, the object's coordinates are the page's.
    const AffineTransform toObject = transform.inverted();
    auto region =
        CompoundPath::fromPath(snappedToWholeNumbers(area.transformed(toObject).value_or(Path())));
    if (!region) return std::nullopt;
    // Leads from the shading's coordinates to the page and on to the object. When the object uses
    // state.transform itself, the two cancel out but for rounding, and the gradient keeps its own
    // shape.
    const auto gradient = shading.gradient(region->integralBounds(), state.fill.alpha,
                                           state.transform.concatenating(toObject));
    if (!gradient || !GradientSampler::make(*gradient)) return std::nullopt;
    DrawingObject object = importedObject(std::move(*region), *gradient, state.blendMode);
    object.transform = ObjectTransform::from(transform);
    return object;
}

void PDFImportScanner::importShading() {
    if (state.unavailable)
        throw PDFAppearanceFailure("Shading depends on unsupported compositing or graphics state.");
    const auto name = scanner->popName();
    PDFObject resource = name ? scanner->content().resource("Shading", *name) : PDFObject();
    if (resource.isNull()) throw PDFAppearanceFailure("Unresolved shading resource.");
    // A shading may come as a stream. From here on only its dictionary is used.
    if (resource.isStream()) resource = resource.streamDictionary();
    if (!resource.isDictionary()) throw PDFAppearanceFailure("Invalid shading resource.");

    PDFImportShading shading = PDFImportShading::parse(resource, scanner->content(), colors);
    const PDFImportColorSpace& space = shading.colorSpace;
    if (!checkPaintContext(space.space, space.profile, state.fill.alpha))
        return recordCoverage("shadings", false);
    for (auto& stop : shading.stops) stop.color.previewEncoding = groupPreview;

    std::optional<DrawingObject> object;
    try {
        Path visible = state.clip;
        // The shading's box is given in its own coordinates and the clip in those of the page.
        if (shading.bounds) {
            const auto box = Path::rectangle(*shading.bounds).transformed(state.transform);
            if (!box) throw PDFAppearanceFailure("Invalid shading clip transform.");
            visible = box->intersection(visible, FillRule::evenOdd);
        }
        // A shading that is cut away completely loses nothing, so it counts as kept.
        if (visible.isEmpty()) return recordCoverage("shadings", true);
        // At the object limit no object is made, and the check below reports it, just as it does
        // for paths that are too complex.
        if (objects.size() < maximumObjects) {
            object = shadedObject(visible, shading, {});
            // Ellipses that lie aslant on the page need the shading's own coordinates.
            if (!object) object = shadedObject(visible, shading, state.transform);
        }
    } catch (const PathTooComplex&) {
    }
    if (!object)
        throw PDFAppearanceFailure("Shading geometry/stops exceed editable path/gradient limits.");
    if (!object->isValid())
        throw PDFAppearanceFailure("Shading cannot be represented as valid editable artwork.");
    // Inside a blended form the object is parked, and finishShadingForm records its coverage. A
    // second shading, or one with a blend mode of its own, is thrown out, and the issue this
    // causes spoils the whole form.
    if (shadingForm) {
        if (shadingForm->artwork || state.blendMode != ArtworkBlendMode::normal)
            throw PDFAppearanceFailure(
                "A multi-paint or internally blended Form needs preserved appearance.");
        shadingForm->artwork = std::move(*object);
        return;
    }
    if (!appendObject(std::move(*object))) return recordCoverage("shadings", false);
    recordShading(shading);
}

void PDFImportScanner::recordShading(const PDFImportShading& shading) {
    if (state.blendMode != ArtworkBlendMode::normal) recordCoverage("blend-modes", true);
    recordCoverage("shadings", true);
    recordCoverage("color-spaces", true);
    if (shading.colorSpace.note) addNote(*shading.colorSpace.note);
    addNote(
        "Imported gradients interpolate PDF source components, with managed display/export "
        "conversion. The inspector can switch explicitly to OKLab; original stop colors stay "
        "editable.");
    recordOutcome(shading.kind == GradientPaint::Kind::radial ? "concentric radial gradient"
                                                              : "axial gradient",
                  CoverageStatus::supported,
                  "Linear/type-3 stitched source-component functions retained as editable stops, "
                  "clipped contours and gradient geometry.");
}

}  // namespace zerafin
