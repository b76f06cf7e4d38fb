/*
 * Holds the state that the steps of one export share: the growing texts, the finished files, the
 * warnings and the embedded fonts. add() takes the artboards in page order, splits each into
 * elements and writes these one by one; finish() turns the texts into files and hands everything
 * over. A run serves a single export, as its counters are never reset.
 */
#pragma once

#include <cstddef>
#include <set>
#include <string>

#include "core/export/html/HTMLExporter.h"
#include "core/text/FontEmbedding.h"

namespace zerafin {

// One HTML export while it runs. All ids in the page are made of letters, digits and hyphens.
class HTMLExportRun {
  public:
    // Keeps references to both, so they must outlive the run.
    HTMLExportRun(const HTMLExportOptions&, const Task&);

    void add(const HTMLExportArtboard&);
    HTMLExportResult finish();

  private:
    // What is being written.
    struct Element {
        const DrawingObject& object;
        const ArtboardArtwork& artwork;
        std::size_t artboardNumber, number;  // from 1

        // Also names the asset: object 2 of artboard 1 has the id artboard-1-object-2 and, as a
        // vector image, assets/artboard-1-object-2.svg.
        std::string id() const {
            return "artboard-" + std::to_string(artboardNumber) + "-object-" +
                   std::to_string(number);
        }
        std::string label() const {
            return "Artboard " + std::to_string(artboardNumber) + ", object " +
                   std::to_string(number);
        }
    };
    // Why an element becomes a PNG.
    struct Fallback {
        std::string warning, report;
    };

    void checkArtboard(const HTMLExportArtboard&) const;

    void add(const Element&);
    void addTextNotes(const Element&, const NativeText&);
    void addBlendMode(const Element&);
    void addBox(const Element&);
    void addText(const Element&, const NativeText&);
    std::string installedFontFamily(const Font&);
    void addVectorImage(const Element&);
    void addPixelImage(const Element&, const ArtboardArtwork& alone, const Fallback&);
    void addImage(const Element&, const std::string& extension, const Data&);

    void addRule(const std::string& selector, const std::string& declarations);
    void reportObject(const Element&, const std::string& text);
    void addFile(const std::string& path, const Data&);
    void checkSize() const;

    const HTMLExportOptions& options;
    const Task& task;
    std::map<std::string, Data> files;
    // The sum of the sizes in files, kept by addFile().
    std::size_t fileBytes = 0;
    // A set, so that a warning which applies to many objects appears once.
    std::set<std::string> warnings;
    FontEmbeddingState fonts;
    std::string styleRules, body, report;
    std::size_t artboardCount = 0;
    double pageHeight = 0;
};

}  // namespace zerafin
