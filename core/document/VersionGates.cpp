/*
 * Decides whether a decoded document holds what its declared version allows and demands. Three
 * tables pair versions with tests, one table each for the document, an artboard and an object;
 * admit runs a subject through a whole table, and a single refusing row refuses the subject. The
 * overload for documents checks the document first, then its artboards, then its objects, all
 * against the one version that the document declares. The tests read the decoded structures, and
 * the JSON source where it matters whether a key was written. The answer is a bare yes or no,
 * without the row that refused.
 */
#include <algorithm>

#include "core/document/StoredDocument.h"
#include "core/geometry/Coordinates.h"

// The format grew one feature at a time. Each row below is one of them.
namespace zerafin {

namespace {

enum class Presence {
    optional,
    required,  // in every document from that version on
};
using enum Presence;

// Documents before the version have no such thing.
template <class Subject>
struct Gate {
    int version;
    // A plain function pointer, so the lambdas in the tables cannot capture anything: whatever a
    // test needs must be reachable from its subject.
    bool (*has)(const Subject&);
    Presence presence = optional;

    bool admits(std::int64_t declared, const Subject& subject) const {
        // Too old a version must lack the thing, whatever the presence says. A required gate of
        // version 5 turns away a document of version 4 that has the thing, and one of version 5
        // that lacks it; an optional gate would turn away only the first.
        if (declared < version) return !has(subject);
        return presence == optional || has(subject);
    }
};

// Bundles what the document tests need, since a test takes one argument. It only refers to the
// three parts, so it must not outlive the call that it is made for.
struct Document {
    const StoredDocument& stored;
    const json::Value& source;
    const ColorProfileTable& profiles;

    // A key with null counts as missing here.
    bool carries(std::string_view key) const {
        const auto value = source.find(key);
        return value && !value->isNull();
    }
    // Whether a member's own object has the key, even with null.
    bool has(std::string_view member, std::string_view key) const {
        return carries(member) && source.find(member)->find(key).has_value();
    }
    // Stricter than has. With "glyph": null in "snapping", version 14 is refused because has sees
    // the key, and version 15 because the required row with carries does not accept null.
    bool carries(std::string_view member, std::string_view key) const {
        return has(member, key) && !source.find(member)->find(key)->isNull();
    }
};

// The comparison is exact: a gradient whose midpoints are all 0.5 passes as one that never had
// any, in versions before 37 too.
bool hasMovedMidpoint(const GradientPaint& gradient) {
    return std::ranges::any_of(gradient.stops,
                               [](const GradientStop& stop) { return stop.midpoint != 0.5; });
}

// A negated test retires something: as !artboard is required from 5 on, older versions must have
// the single artboard and later ones must not. Required rows of version 1 are rules for all later
// versions as well. One of them tests true for anything below 15, so a declared version of 0 or
// less is refused.
const Gate<Document> documentGates[] = {
    {1, [](auto& d) { return !d.carries("layers"); }, required},
    {1, [](auto& d) { return !d.stored.artboards || !d.stored.artboards->empty(); }, required},
    {5, [](auto& d) { return !d.stored.artboard; }, required},
    {5, [](auto& d) { return d.stored.artboards.has_value(); }, required},
    {1,
     [](auto& d) {
         // Reversed from the layers of an artboard: here neither flag may test as true, there both
         // must.
         return !d.stored.layer || !(d.stored.layer->isVisible || d.stored.layer->isLocked);
     },
     required},
    {6, [](auto& d) { return !d.stored.layer; }, required},
    {11, [](auto& d) { return d.stored.snapping.has_value(); }, required},
    {15, [](auto& d) { return d.has("snapping", "glyph"); }},
    {1, [](auto& d) { return d.stored.version < 15 || d.carries("snapping", "glyph"); }, required},
    {16, [](auto& d) { return !d.profiles.profiles().empty(); }},
    {19, [](auto& d) { return d.stored.palette.has_value(); }, required},
    {23, [](auto& d) { return d.has("palette", "gradientSwatches"); }, required},
    {26, [](auto& d) { return d.stored.defaultArtboardSize.has_value(); }, required},
    {31, [](auto& d) { return d.has("palette", "bundledID"); }},
    {37,
     [](auto& d) {
         // The palette's gradients follow the same rule, from the same version, as those that
         // paint objects.
         return d.stored.palette &&
                std::ranges::any_of(d.stored.palette->gradientSwatches,
                                    [](auto& swatch) { return hasMovedMidpoint(swatch.gradient); });
     }},
    {42,
     [](auto& d) {
         // A size has no position, so it is tested as a rectangle at the origin. Before 42 it must
         // pass rectIsValid; from 42 on this row accepts it either way.
         const auto& size = d.stored.defaultArtboardSize;
         return size && !rectIsValid({0, 0, size->width, size->height}, true);
     }},
    {45,
     [](auto& d) {
         return d.stored.sessionToolSettings && d.stored.sessionToolSettings->font.targetXHeight;
     }},
};

// The single artboard of versions before 5 goes through this table too, and must therefore lack a
// position and a preview color.
const Gate<StoredArtboard> artboardGates[] = {
    {5, [](auto& a) { return a.position.has_value(); }, required},
    {5, [](auto& a) { return a.previewColor.has_value(); }, required},
    {6, [](auto& a) { return a.layers.has_value(); }, required},
    {1,
     [](auto& a) {
         // Missing layers pass, because the row of version 6 decides whether they must exist. The
         // check for an empty list is needed since all_of is true for one.
         return !a.layers ||
                (!a.layers->empty() && std::ranges::all_of(*a.layers, [](const StoredLayer& layer) {
                    return layer.isVisible && layer.isLocked;
                }));
     },
     required},
    {10, [](auto& a) { return a.layout.has_value(); }, required},
    {16, [](auto& a) { return a.previewColor && !a.previewColor->source.isLegacy(); }},
    {17, [](auto& a) { return a.previewColor && isPerceptual(a.previewColor->source.space); }},
    {27, [](auto& a) { return a.isVisible.has_value(); }, required},
    {27, [](auto& a) { return a.isLocked.has_value(); }, required},
    {34, [](auto& a) { return a.paletteOnly.has_value(); }, required},
    {42, [](auto& a) { return a.cmykBlendingProfileID.has_value(); }},
    {42, [](auto& a) { return !rectIsValid(a.bounds.rect(), true); }},
    {43,
     [](auto& a) {
         // A guide at 10.5 needs version 43; one at 10 does not.
         return a.layout && std::ranges::any_of(a.layout->guides, [](auto& guide) {
                    return !isWhole(guide.position);
                });
     }},
};

// Tries the fill and the stroke. An object without an appearance has no paint, so the answer is
// false and old versions accept it. The helpers for solids and gradients build on this and pass
// over paints of the other sort.
template <class Test>
bool anyPaint(const StoredObject& object, Test test) {
    return object.appearance && (test(object.appearance->fill) || test(object.appearance->stroke));
}

template <class Test>
bool anySolid(const StoredObject& object, Test test) {
    return anyPaint(object,
                    [&](const Paint& paint) { return paint.solid() && test(*paint.solid()); });
}

template <class Test>
bool anyGradient(const StoredObject& object, Test test) {
    return anyPaint(
        object, [&](const Paint& paint) { return paint.gradient() && test(*paint.gradient()); });
}

template <class Test>
bool anyRun(const StoredObject& object, Test test) {
    return object.geometry.text && std::ranges::any_of(object.geometry.text->runs, test);
}

// Looks for the presence of the flag, not its value, so a node that says false counts as well.
// Nodes can be in three places: one contour in nodes, and lists of contours in contours and
// openContours.
bool hasSmoothFlag(const StoredGeometry& geometry) {
    const auto inContour = [](const StoredContour& contour) {
        return std::ranges::any_of(
            contour, [](const StoredCurveNode& node) { return node.smooth.has_value(); });
    };
    const auto inAny = [&](const auto& contours) {
        return contours && std::ranges::any_of(*contours, inContour);
    };
    return (geometry.nodes && inContour(*geometry.nodes)) || inAny(geometry.contours) ||
           inAny(geometry.openContours);
}

// Goes by the signs of a and d alone: a = -1 with d = 1 counts, zero does not, and neither does an
// image without a transform.
bool isFlippedImage(const StoredObject& object) {
    return object.geometry.kind == StoredKind::image && object.transform &&
           (object.transform->a < 0 || object.transform->d < 0);
}

// Rows add up, and their order does not change the answer. A curve at version 2 gets past the
// first row but is refused by the next, which wants 3.
const Gate<StoredObject> objectGates[] = {
    {2,
     [](auto& o) {
         return o.geometry.kind != StoredKind::rectangle && o.geometry.kind != StoredKind::polygon;
     }},
    {3, [](auto& o) { return o.geometry.kind == StoredKind::curve; }},
    {4, [](auto& o) { return o.transform.has_value(); }},
    {7, [](auto& o) { return o.appearance.has_value(); }, required},
    {8, [](auto& o) { return o.appearance && o.appearance->strokeStyle; }, required},
    {9,
     [](auto& o) {
         // Kind and payload are tested separately, so a cornerRadius on an object of another kind
         // needs version 9 as well. The rows for text, contours, pdf and image work alike.
         return o.geometry.kind == StoredKind::roundedRectangle || o.geometry.cornerRadius;
     }},
    {12, [](auto& o) { return o.geometry.kind == StoredKind::text || o.geometry.text; }},
    {13,
     [](auto& o) { return anyRun(o, [](const TextRun& run) { return run.spacing.has_value(); }); }},
    {14,
     [](auto& o) {
         return anyRun(o, [](const TextRun& run) {
             return run.spacing &&
                    (run.spacing->kerning == TextKerning::optical || run.spacing->opticalPolicy);
         });
     }},
    {16,
     [](auto& o) {
         return anySolid(o, [](const SolidPaint& paint) { return !paint.color.isLegacy(); });
     }},
    {17,
     [](auto& o) {
         return anySolid(o,
                         [](const SolidPaint& paint) { return isPerceptual(paint.color.space); });
     }},
    {18, [](auto& o) { return anyGradient(o, [](const GradientPaint&) { return true; }); }},
    {20, [](auto& o) { return o.geometry.kind == StoredKind::compound || o.geometry.contours; }},
    {21, [](auto& o) { return o.geometry.kind == StoredKind::pdf || o.geometry.pdf; }},
    {22,
     [](auto& o) {
         // Only departures from these values need version 22. A gradient with okLab, an aspect of
         // 1 and no sourceLabRange is accepted from 18 on, but an aspect of 2 is refused at 21.
         return anyGradient(o, [](const GradientPaint& gradient) {
             return gradient.interpolation != GradientPaint::Interpolation::okLab ||
                    gradient.radialAspect != 1 || gradient.sourceLabRange;
         });
     }},
    {24, [](auto& o) { return o.padding.has_value(); }},
    {25, [](auto& o) { return o.concentricOuterID.has_value(); }},
    {29, [](auto& o) { return o.geometry.openContours || o.geometry.lines; }},
    {30, [](auto& o) { return o.appearance && o.appearance->hasLinePlacement; }, required},
    {32, [](auto& o) { return o.geometry.welds.has_value(); }},
    {33, [](auto& o) { return hasSmoothFlag(o.geometry); }},
    {35, [](auto& o) { return o.geometry.kind == StoredKind::image || o.geometry.image; }},
    {36, [](auto& o) { return o.frameBasis.has_value(); }},
    {37, [](auto& o) { return anyGradient(o, hasMovedMidpoint); }},
    {38, [](auto& o) { return o.isLocked.has_value(); }},
    {39,
     [](auto& o) {
         return anySolid(o, [](const SolidPaint& paint) { return paint.swatchID.has_value(); });
     }},
    {42, [](auto& o) { return o.appearance && o.appearance->blendMode; }},
    {44, [](auto& o) { return o.circularRepeat.has_value(); }},
    {45,
     [](auto& o) {
         return anyRun(o, [](const TextRun& run) { return run.font.targetXHeight.has_value(); });
     }},
    {46, [](auto& o) { return o.groupPath.has_value(); }},
    {46, isFlippedImage},
};

template <class Gates, class Subject>
bool admit(const Gates& gates, std::int64_t version, const Subject& subject) {
    return std::ranges::all_of(gates,
                               [&](const auto& gate) { return gate.admits(version, subject); });
}

}  // namespace

bool keepsToItsVersion(const StoredObject& object, std::int64_t version) {
    return admit(objectGates, version, object);
}

bool keepsToItsVersion(const StoredDocument& stored, const json::Value& source,
                       const ColorProfileTable& profiles) {
    if (!admit(documentGates, stored.version, Document{stored, source, profiles})) return false;

    const auto admitArtboard = [&](const StoredArtboard& artboard) {
        // Beyond the gates, a blending profile that an artboard names must be found in the
        // document's own table, in any version.
        const auto& profileID = artboard.cmykBlendingProfileID;
        return admit(artboardGates, stored.version, artboard) &&
               (!profileID || profiles.profile(*profileID));
    };
    if (stored.artboard && !admitArtboard(*stored.artboard)) return false;
    if (stored.artboards && !std::ranges::all_of(*stored.artboards, admitArtboard)) return false;
    return std::ranges::all_of(stored.objects, [&](const StoredObject& object) {
        return keepsToItsVersion(object, stored.version);
    });
}

}  // namespace zerafin
