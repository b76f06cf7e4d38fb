/*
 * Writes colours as JSON objects and reads them back. The space decides the form: sRGB has the
 * keys red, green and blue, any other space a list of components, and an ICC space a profile
 * besides, as an identifier or in full. Reading therefore takes the space first, checks which keys
 * may stand beside it, and judges the finished colour last. Contradictions and invalid colours end
 * in invalidContent through one helper.
 */
#include "core/base/NativeDocumentError.h"
#include "core/color/ColorProfileTable.h"
#include "core/color/SourceColor.h"
#include "platform/json/Coding.h"

namespace zerafin {

namespace {

void require(bool condition) {
    if (!condition) throw NativeDocumentError(NativeDocumentError::invalidContent);
}

}  // namespace

void encode(json::Writer& out, const SourceColor& color) {
    // Comes before the first output, so that an invalid colour leaves no half-written object.
    require(color.isValid());
    out.beginObject();
    json::encodeMember(out, "previewEncoding", color.previewEncoding);
    json::encodeMember(out, "space", color.space);
    json::encodeMember(out, "alpha", color.alpha);
    if (color.space == SourceColor::Space::sRGB) {
        json::encodeMember(out, "red", color.red());
        json::encodeMember(out, "green", color.green());
        json::encodeMember(out, "blue", color.blue());
    } else {
        out.key("components");
        out.beginArray();
        for (const double component : color.components) out.number(component);
        out.endArray();
    }
    if (color.iccProfile) {
        if (const auto* table = out.context().find<ColorProfileTable>()) {
            const std::string* id = table->id(*color.iccProfile);
            // The identifier is null for a profile that the table doesn't hold. Such a colour
            // can't be written.
            require(id);
            json::encodeMember(out, "iccProfileID", *id);
        } else {
            json::encodeMember(out, "iccProfile", *color.iccProfile);
        }
    }
    out.endObject();
}

void decode(const json::Value& in, SourceColor& color) {
    // A key counts as present even if its value is null, so a null profile in sRGB is refused too.
    const auto has = [&](std::string_view key) { return in.find(key).has_value(); };

    // Drops what the caller passed in. The default has three components, which the sRGB branch
    // fills by index.
    color = {};
    json::decodeMember(in, "space", color.space);
    if (has("previewEncoding")) {
        const auto* allowed = in.context().find<AllowsPreviewEncoding>();
        require(color.space == SourceColor::Space::iccCMYK && (!allowed || allowed->value));
        json::decodeMember(in, "previewEncoding", color.previewEncoding.emplace());
    }
    json::decodeMember(in, "alpha", color.alpha);

    const bool hasID = has("iccProfileID"), hasProfile = has("iccProfile");
    if (color.space == SourceColor::Space::sRGB) {
        require(!has("components") && !hasID && !hasProfile);
        json::decodeMember(in, "red", color.components[0]);
        json::decodeMember(in, "green", color.components[1]);
        json::decodeMember(in, "blue", color.components[2]);
    } else {
        require(!has("red") && !has("green") && !has("blue"));
        // An ICC space needs exactly one of the two forms, the other spaces neither.
        require(usesICC(color.space) ? hasID != hasProfile : !hasID && !hasProfile);
        // Emptied because push_back appends: the gray [0.25] would otherwise become 0, 0, 0, 0.25
        // and be invalid.
        color.components = {};
        const json::Value components = in.member("components");
        json::decodeWithin(
            [] { return "components"; },
            [&] {
                components.forEachElement([&](std::size_t, const json::Value& number) {
                    color.components.push_back(number.asDouble());
                });
            });

        const auto* table = in.context().find<ColorProfileTable>();
        if (hasID) {
            std::string id;
            json::decodeMember(in, "iccProfileID", id);
            const Data* profile = table ? table->profile(id) : nullptr;
            require(profile);
            color.iccProfile = *profile;
        } else if (hasProfile) {
            require(!table);
            json::decodeMember(in, "iccProfile", color.iccProfile.emplace());
        }
    }

    // Only the whole colour shows a number out of range, a wrong count or a profile that doesn't
    // fit the space.
    const auto space = color.isValid() ? color.colorSpace() : std::nullopt;
    require(space.has_value());
    if (color.iccProfile)
        color.iccProfile = space->iccProfile();  // the same bytes, held once for all colours
}

}  // namespace zerafin
