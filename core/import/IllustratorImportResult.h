#pragma once

#include <filesystem>
#include <optional>
#include <stdexcept>
#include <string>
#include <vector>

#include "inspection/FileReport.h"
#include "platform/base/Data.h"
#include "platform/json/Coding.h"

namespace zerafin {

// Ends an import. The message is for the user.
struct ImportFailure : std::runtime_error {
    using std::runtime_error::runtime_error;
};

struct IllustratorImportPage {
    int number = 0;  // from 1
    int editableObjects = 0;
    std::vector<std::string> issues;                // what was omitted or differs
    std::optional<std::vector<std::string>> notes;  // how it was understood

    static constexpr auto fields() {
        using P = IllustratorImportPage;
        return std::tuple{json::field("number", &P::number),
                          json::field("editableObjects", &P::editableObjects),
                          json::field("issues", &P::issues), json::field("notes", &P::notes)};
    }
    bool operator==(const IllustratorImportPage&) const = default;
};

// What an import made of a file, as its worker hands it over.
struct IllustratorImportResult {
    FileReport report;
    std::vector<IllustratorImportPage> pages;
    std::optional<Data> editableDocument;   // native documents
    std::optional<Data> preservedDocument;  // each page one object that looks like the source
    std::optional<std::string> failure;     // a sentence for the user

    static constexpr std::size_t maximumBytes = 48 << 20;  // as JSON
    static constexpr const char* withoutPreservedPages =
        "Preserve PDF Pages is unavailable: annotations, payload limits or a visible difference in "
        "the regenerated page failed the fallback check. The original is unchanged.";

    // Whether the page is there as it looks.
    static ImportOutcome preservedPageOutcome(std::int64_t page, bool isAvailable);
    // When it is too large. Every page says so.
    void dropPreservedDocument();

    static IllustratorImportResult failed(const std::filesystem::path&, const char* reason);

    std::string summary() const;                      // for people who are about to import
    std::vector<std::string> importWarnings() const;  // the pages' issues for people
    bool hasOmissions() const;  // whether the editable document lacks or changes anything

    // The JSON for the host. What is too much for it is left out, preserved pages first, and the
    // result says so.
    std::string textForHost() const;

    static constexpr auto fields() {
        using R = IllustratorImportResult;
        return std::tuple{json::field("report", &R::report), json::field("pages", &R::pages),
                          json::field("editableDocument", &R::editableDocument),
                          json::field("preservedDocument", &R::preservedDocument),
                          json::field("failure", &R::failure)};
    }
    bool operator==(const IllustratorImportResult&) const = default;
};

}  // namespace zerafin
