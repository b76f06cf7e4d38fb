#pragma once

#include <cstdint>
#include <functional>
#include <limits>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <unordered_set>
#include <vector>

#include "core/import/PDFImportLayers.h"
#include "core/import/PDFOptionalContent.h"
#include "core/import/PDFPaintState.h"
#include "core/import/PDFTextInterpreter.h"
#include "core/model/Artboard.h"
#include "core/model/DrawingObject.h"
#include "core/model/PreservedPDF.h"
#include "inspection/FileReport.h"
#include "inspection/ScanState.h"
#include "platform/path/Path.h"
#include "platform/pdf/ContentScanner.h"

namespace zerafin {

struct PDFImportShading;

// Reads one page operator by operator and makes editable objects of what it paints. What cannot be
// kept exactly is omitted and reported; nothing here throws.
//
// The class is spread over files by subject: graphics state, paths, colours, marked content, forms,
// shadings, text, records.
class PDFImportScanner : PDFContentState {
  public:
    // The transform maps the page's user space to the artboard. What is known of the document must
    // live on.
    PDFImportScanner(const Artboard&, int page, Size pageSize, const AffineTransform& pageTransform,
                     const DocumentColors&, const PDFOptionalContent::Groups&);

    // Before the scan, for a page with a transparency group of its own. The candidate is the page's
    // preserved copy, if there is one.
    void analysePageGroup(const PDFObject& pageDictionary, const ContentStream&,
                          const std::optional<PreservedPDF>& candidate);
    // No paint of the page will be imported.
    void makeUnavailable() { state.unavailable = true; }

    // When the process has used so much processor time, the scan of the page ends.
    double latestProcessorSeconds = std::numeric_limits<double>::infinity();
    // False when the scan ended early.
    bool scan(const ContentStream&);
    bool isWhole = true;  // all of the page was looked at, and of the forms that it draws
    void finishScan();

    void addIssue(std::string_view);
    void addNote(std::string_view);

    // What the page gave.
    std::vector<DrawingObject> objects;
    std::vector<std::string> issues, notes;
    std::vector<ImportOutcome> outcomes;
    std::map<std::string, bool> coverage;     // by feature: whether all of it could be kept
    std::set<std::string> supportedCoverage;  // features of which something could be kept
    PDFImportLayers importedLayers;
    std::optional<Data> cmykBlendingProfile;  // of a page group whose preview is established

  private:
    struct Operator {
        std::string_view name;
        void (PDFImportScanner::*handle)(std::string_view name);
        bool allowedInShadingForm;
    };
    struct MarkedContent {
        bool actualText = false;  // the characters shown are not the text that is meant
        bool canImport = true;
        PDFOptionalContent::Chain groups;
    };
    // A form that may turn out to be one blended gradient and nothing else.
    struct ShadingForm {
        bool invalid = false;
        std::optional<DrawingObject> artwork;
        ArtworkBlendMode mode;
        double opacity;
    };

    static const Operator operators[];
    static const Operator* findOperator(std::string_view name);
    void handle(const Operator&);
    void stopScan() { stopped = true; }  // the one that runs; those around it go on
    void stopOverBudget();
    // An issue that the state can't recover from until an earlier one returns.
    void refuseState(std::string_view issue);
    std::int64_t remainingBytes() const;
    bool isOverBudget() const;

    // Graphics state.
    std::optional<std::vector<double>> popNumbers(int count);
    void saveState(std::string_view);
    void restoreState(std::string_view);
    void concatenate(std::string_view);
    void setRenderingIntent(std::string_view);
    void applyExtGState(std::string_view);
    std::string applyStateEntry(std::string_view key, const PDFObject&);
    std::string applyAlpha(double& alpha, const PDFObject&);
    std::string applyBlendMode(const PDFObject&);
    bool applyLineParameter(std::string_view key, const PDFObject&);
    void refuseInlineImage(std::string_view);

    // Paths.
    void buildPath(std::string_view);
    void setPendingClip(std::string_view);
    void paint(std::string_view);
    void paintPath(bool fill, bool stroke, bool evenOdd);
    // Whether all that shows of the paint was kept. What wasn't has been told as an issue.
    bool paintFill(const Path&, FillRule);
    bool paintStroke(const Path&);
    bool losesFlatContours(const Path&);
    void applyPendingClip(const Path&);
    // Area and colour are worked out only if the page admits the paint.
    bool appendPaintedPath(const std::function<Path()>& makeArea, SourceColor, double alpha);
    void setLineStyle(std::string_view);
    void setDash(std::string_view);

    // Colours.
    PDFPaintState::Channel& channel(std::string_view name);  // capital operators mean the stroke
    void setDeviceColor(std::string_view);
    void setColorSpace(std::string_view);
    void setColor(std::string_view);
    bool checkPaintContext(SourceColor::Space, const std::optional<Data>& profile, double alpha);

    // Marked content.
    MarkedContent currentMarkedContent() const;
    void beginMarkedContentWithProperties(std::string_view);
    void beginMarkedContent(std::string_view);
    void endMarkedContent(std::string_view);
    void applyOptionalContent(const PDFObject& group, MarkedContent& scope);
    void reportLayerLimit();
    bool appendObject(DrawingObject);

    // Forms and shadings.
    void drawXObject(std::string_view);
    void drawForm(const PDFObject& stream);
    void drawFormContent(const PDFObject& stream);
    void refuseForm(std::string_view issue);
    bool enterForm(const PDFObject& dictionary);
    bool beginShadingForm(const PDFObject& group);
    bool finishShadingForm();  // false when it was refused
    void paintShading(std::string_view);
    void importShading();  // throws PDFAppearanceFailure
    std::optional<DrawingObject> shadedObject(const Path& area, const PDFImportShading&,
                                              const AffineTransform&) const;
    void recordShading(const PDFImportShading&);

    // Text.
    void handleText(std::string_view);
    void importText(const PDFTextPaint&);  // throws PDFAppearanceFailure
    bool isInsideClip(const NativeText&, const AffineTransform&) const;
    void paintTextOutline(const Path&, const std::string& reason);
    void appendText(const PDFTextPaint&, const AffineTransform&);
    void reportTextFailure(std::string_view operatorName, const std::string& failure);

    void recordCoverage(std::string_view feature, bool supported);
    void recordOutcome(std::string_view feature, CoverageStatus, std::string_view detail);

    static constexpr std::size_t maximumObjects = 10'000;

    const Artboard board;
    const int page;
    const DocumentColors& colors;
    const PDFOptionalContent::Groups& visibility;

    ContentScanner* scanner = nullptr;  // the one that runs, of the page or of a form
    bool stopped = false;

    PDFTextInterpreter textInterpreter;
    std::vector<MarkedContent> markedContent;  // innermost last
    std::map<std::string, int> issueKinds;     // how many issues of each are listed
    bool reportedLayerLimit = false;
    bool hasNestedGroups = false;

    std::optional<PDFImportColorSpace> pageBlendSpace;
    std::optional<SourceColor::PreviewEncoding> groupPreview;
    std::unordered_set<PDFObject> forms;  // those being drawn, against cycles
    std::optional<ShadingForm> shadingForm;
    ScanState omitted{InspectionLimits()};  // what refused transparency groups hold

    // Budgets of the whole page.
    std::int64_t operation = 0;
    std::int64_t segments = 0;
    std::int64_t decodedBytes = 0;
    std::size_t vertices = 0;  // of all objects
};

}  // namespace zerafin
