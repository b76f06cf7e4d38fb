/*
 * Gathers from the pages which features the import kept, then rewrites the findings and warnings
 * of the inspection report to match. Pages are added first, features with uses not looked at are
 * excluded next, and update comes last, as it reads the collected state without changing it. A
 * feature is supported if all its uses were kept, partial if some were, and unsupported otherwise.
 */
#include "core/import/ImportCoverage.h"

namespace zerafin {

namespace {

// Resources are declared for fonts and colour spaces whether they are used or not, so that using
// them well never covers the finding as a whole.
constexpr std::pair<std::string_view, std::string_view> declaredFeatures[] = {
    {"fonts",
     "Used fonts are validated by text recovery; unused declarations remain unassessed. Missing "
     "fonts and embedded/local glyph differences appear in text outcomes."},
    {"color-spaces",
     "Used DeviceRGB/Gray/CMYK, ICC RGB/Gray/CMYK and supported D50 Lab paints are validated. "
     "Adopted DeviceCMYK profiles and preview conversions are disclosed; unused resource "
     "declarations remain unassessed."},
};

// Parts of warnings, searched for anywhere in their text.
constexpr std::string_view outdatedWarnings[] = {"no editable AI importer",
                                                 "embedded font programs"};
constexpr std::string_view importWarnings[] = {
    "Used embedded font programs are validated only for text recovery/outline fallback. Native "
    "ruler guides are recovered separately when recognizable. Other private Illustrator editing "
    "data, image internals and original paragraph/style semantics remain unrecovered.",
    "Editable import is limited to the artwork validated in this review; preserved pages are "
    "appearance-only. Supported gradients retain source-component interpolation. Unsupported text "
    "encodings/fonts/positioning and color/shading functions, masks, blends and images require "
    "explicit outlines, omission or preserved-page fallback.",
};

}  // namespace

void ImportCoverage::add(const std::map<std::string, bool>& pageFeatures,
                         const std::set<std::string>& pageSupported) {
    for (const auto& [feature, isCovered] : pageFeatures)
        features.emplace(feature, true).first->second &= isCovered;
    supported.insert(pageSupported.begin(), pageSupported.end());
}

void ImportCoverage::excludeUnseen(const std::vector<Finding>& findings) {
    for (const Finding& finding : findings)
        if (const auto known = features.find(finding.feature); known != features.end())
            known->second = false;
}

void ImportCoverage::update(FileReport& report) const {
    for (Finding& finding : report.findings) {
        const auto feature = features.find(finding.feature);
        if (feature == features.end()) continue;
        // The first guess; the cases below overwrite it, so their order matters.
        finding.status = supported.contains(finding.feature) ? CoverageStatus::partial
                                                             : CoverageStatus::unsupported;
        finding.consequence =
            "Only supported path operations were recovered. Review the page-specific omission list "
            "before importing.";
        if (feature->second) {
            finding.status = CoverageStatus::supported;
            finding.consequence =
                "Validated by this file's editable path import. Original Illustrator object intent "
                "is not recovered.";
        }
        // Comes last to take back a full "supported": fonts kept on every page still end as
        // partial.
        for (const auto& [name, consequence] : declaredFeatures) {
            if (finding.feature != name) continue;
            finding.status = supported.contains(finding.feature) ? CoverageStatus::partial
                                                                 : CoverageStatus::unsupported;
            finding.consequence = consequence;
        }
    }
    // Must run before the new warnings are appended, as the first of them contains "embedded font
    // programs" itself and would be removed again.
    std::erase_if(report.warnings, [](const std::string& warning) {
        for (const auto outdated : outdatedWarnings)
            if (warning.find(outdated) != warning.npos) return true;
        return false;
    });
    report.warnings.insert(report.warnings.end(), std::begin(importWarnings),
                           std::end(importWarnings));
}

}  // namespace zerafin
