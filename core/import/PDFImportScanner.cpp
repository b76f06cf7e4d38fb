/*
 * Drives a page's content stream: scan takes one operator name after another, findOperator looks
 * it up in a static table, and handle calls the member function listed there, which pops its
 * operands from the running scanner. The handlers share one graphics state, which q copies to a
 * stack and Q brings back, so a refusal noted in the state ends with the Q that closes it. Scans
 * can nest, each with its own scanner and stop flag, while the counts of work run on. finishScan
 * comes last and turns what was left open into issues and missing coverage.
 */
#include "core/import/PDFImportScanner.h"

#include <cmath>
#include <unordered_map>

#include "core/document/NativeDocumentContent.h"
#include "native/ProcessLimits.h"

namespace zerafin {

namespace {

// handle counts an operation before it tests for more than the limit, so the 100,000th known
// operator still runs and the next ends the scan. Operators absent from the table aren't counted.
constexpr std::int64_t maximumOperations = 100'000;
constexpr std::int64_t maximumSegments = 20'000;
constexpr std::int64_t maximumDecodedBytes = 8 << 20;
constexpr std::size_t maximumSavedStates = 128;
constexpr double maximumOperand = 1e7;

}  // namespace

// The flag admits what prepares a lone gradient, such as a path for W and n, and sh itself. Other
// painting operators and Do are barred, as they would make the form more than one object. A
// handler that serves several operators tells them apart by the name passed to it.
const PDFImportScanner::Operator PDFImportScanner::operators[] = {
    // name  handler                            allowed in a shading form
    {"q", &PDFImportScanner::saveState, true},
    {"Q", &PDFImportScanner::restoreState, true},
    {"cm", &PDFImportScanner::concatenate, true},
    {"gs", &PDFImportScanner::applyExtGState, true},
    {"ri", &PDFImportScanner::setRenderingIntent, false},
    {"m", &PDFImportScanner::buildPath, true},
    {"l", &PDFImportScanner::buildPath, true},
    {"c", &PDFImportScanner::buildPath, true},
    {"v", &PDFImportScanner::buildPath, true},
    {"y", &PDFImportScanner::buildPath, true},
    {"h", &PDFImportScanner::buildPath, true},
    {"re", &PDFImportScanner::buildPath, true},
    {"W", &PDFImportScanner::setPendingClip, true},
    {"W*", &PDFImportScanner::setPendingClip, true},
    {"n", &PDFImportScanner::paint, true},
    {"f", &PDFImportScanner::paint, false},
    {"F", &PDFImportScanner::paint, false},
    {"f*", &PDFImportScanner::paint, false},
    {"S", &PDFImportScanner::paint, false},
    {"s", &PDFImportScanner::paint, false},
    {"B", &PDFImportScanner::paint, false},
    {"B*", &PDFImportScanner::paint, false},
    {"b", &PDFImportScanner::paint, false},
    {"b*", &PDFImportScanner::paint, false},
    {"w", &PDFImportScanner::setLineStyle, false},
    {"J", &PDFImportScanner::setLineStyle, false},
    {"j", &PDFImportScanner::setLineStyle, false},
    {"M", &PDFImportScanner::setLineStyle, false},
    {"d", &PDFImportScanner::setDash, false},
    {"g", &PDFImportScanner::setDeviceColor, true},
    {"G", &PDFImportScanner::setDeviceColor, false},
    {"rg", &PDFImportScanner::setDeviceColor, false},
    {"RG", &PDFImportScanner::setDeviceColor, false},
    {"k", &PDFImportScanner::setDeviceColor, false},
    {"K", &PDFImportScanner::setDeviceColor, false},
    {"cs", &PDFImportScanner::setColorSpace, false},
    {"CS", &PDFImportScanner::setColorSpace, false},
    {"sc", &PDFImportScanner::setColor, false},
    {"scn", &PDFImportScanner::setColor, false},
    {"SC", &PDFImportScanner::setColor, false},
    {"SCN", &PDFImportScanner::setColor, false},
    {"Do", &PDFImportScanner::drawXObject, false},
    {"sh", &PDFImportScanner::paintShading, true},
    {"BDC", &PDFImportScanner::beginMarkedContentWithProperties, false},
    {"BMC", &PDFImportScanner::beginMarkedContent, false},
    {"EMC", &PDFImportScanner::endMarkedContent, false},
    {"BT", &PDFImportScanner::handleText, false},
    {"ET", &PDFImportScanner::handleText, false},
    {"Tf", &PDFImportScanner::handleText, false},
    {"Tm", &PDFImportScanner::handleText, false},
    {"Td", &PDFImportScanner::handleText, false},
    {"TD", &PDFImportScanner::handleText, false},
    {"T*", &PDFImportScanner::handleText, false},
    {"Tc", &PDFImportScanner::handleText, false},
    {"Tw", &PDFImportScanner::handleText, false},
    {"Tz", &PDFImportScanner::handleText, false},
    {"TL", &PDFImportScanner::handleText, false},
    {"Ts", &PDFImportScanner::handleText, false},
    {"Tr", &PDFImportScanner::handleText, false},
    {"Tj", &PDFImportScanner::handleText, false},
    {"TJ", &PDFImportScanner::handleText, false},
    {"'", &PDFImportScanner::handleText, false},
    {"\"", &PDFImportScanner::handleText, false},
    {"BI", &PDFImportScanner::refuseInlineImage, false},
    {"ID", &PDFImportScanner::refuseInlineImage, false},
};

const PDFImportScanner::Operator* PDFImportScanner::findOperator(std::string_view name) {
    // Built on the first call. The keys are views of the table's literals, which outlive the map;
    // emplace keeps the earlier row if a name is listed twice.
    static const auto byName = [] {
        std::unordered_map<std::string_view, const Operator*> map;
        for (const auto& each : operators) map.emplace(each.name, &each);
        return map;
    }();
    const auto found = byName.find(name);
    return found == byName.end() ? nullptr : found->second;
}

PDFImportScanner::PDFImportScanner(const Artboard& board, int page, Size pageSize,
                                   const AffineTransform& pageTransform,
                                   const DocumentColors& colors,
                                   const PDFOptionalContent::Groups& visibility)
    : board(board), page(page), colors(colors), visibility(visibility) {
    state.transform = pageTransform;
    state.clip = Path::rectangle({0, 0, pageSize.width, pageSize.height});
}

bool PDFImportScanner::scan(const ContentStream& content) {
    ContentScanner current(content);
    // scanner points to a local object, so it has to be put back before the return; the outer
    // stream's handlers then pop from their own scanner again.
    ContentScanner* const outerScanner = std::exchange(scanner, &current);
    const bool outerStopped = std::exchange(stopped, false);
    while (!stopped) {
        const auto name = current.next();
        if (!name) break;
        if (const Operator* known = findOperator(*name)) handle(*known);
    }
    const bool isComplete = !stopped && current.isComplete();
    if (!shadingForm) isWhole &= isComplete;  // a refused one is looked at in whole
    scanner = outerScanner;
    stopped = outerStopped;
    return isComplete;
}

// One allowance of 8 MiB covers both counters. If they reach 5 MiB and 4 MiB, the result is -1
// MiB, which isOverBudget takes as the end.
std::int64_t PDFImportScanner::remainingBytes() const {
    return maximumDecodedBytes - decodedBytes - textInterpreter.decodedBytes();
}

// Once true, it stays so: every enclosing scan ends at its next operator, and with it the page.
bool PDFImportScanner::isOverBudget() const {
    return operation > maximumOperations || segments > maximumSegments || remainingBytes() < 0 ||
           vertices > NativeDocumentContent::maximumVertices ||
           zi_processor_seconds() > latestProcessorSeconds;
}

void PDFImportScanner::stopOverBudget() {
    addIssue("Editable import complexity limit reached.");
    stopScan();
}

void PDFImportScanner::handle(const Operator& known) {
    ++operation;
    if (isOverBudget()) return stopOverBudget();
    // The form is marked before a handler runs, so a barred operator such as f paints nothing
    // while the form is still being tried as a gradient.
    if (shadingForm && (shadingForm->invalid || !known.allowedInShadingForm)) {
        shadingForm->invalid = true;
        return stopScan();
    }
    (this->*known.handle)(known.name);
}

// Operands come off the scanner last one first, so the vector is filled from its end and reads in
// written order: for 1 0 0 1 50 20 cm, the first pop gives 20 and goes to index 5. On nullopt the
// state has already been refused.
std::optional<std::vector<double>> PDFImportScanner::popNumbers(int count) {
    std::vector<double> numbers(count);
    for (int i = count; i-- > 0;) {
        const auto number = scanner->popNumber();
        // The comparison is negated so that NaN, which fails it, is refused along with values
        // beyond 1e7.
        if (!number || !(std::abs(*number) <= maximumOperand)) {
            refuseState("Invalid or excessive numeric operand.");
            return std::nullopt;
        }
        numbers[i] = *number;
    }
    return numbers;
}

void PDFImportScanner::refuseState(std::string_view issue) {
    state.unavailable = true;
    addIssue(issue);
}

void PDFImportScanner::saveState(std::string_view) {
    if (stack.size() >= maximumSavedStates) {
        addIssue("Graphics-state depth limit reached.");
        return stopScan();
    }
    stack.push_back(state);
}

void PDFImportScanner::restoreState(std::string_view) {
    // With no earlier state to return to, the current one stays in force, marked unavailable. A q
    // after it copies the mark, so its Q doesn't lift it.
    if (stack.empty()) return refuseState("Unbalanced graphics-state restore.");
    state = std::move(stack.back());
    stack.pop_back();
}

void PDFImportScanner::concatenate(std::string_view) {
    const auto n = popNumbers(6);
    if (!n) return;
    // The new matrix acts first and the transform in force second. Under a scale of 2, 1 0 0 1 10
    // 0 cm shifts by 20, not 10.
    const auto next =
        AffineTransform{(*n)[0], (*n)[1], (*n)[2], (*n)[3], (*n)[4], (*n)[5]}.concatenating(
            state.transform);
    const auto isUsable = [](double value) { return std::abs(value) <= 1e10; };
    // The limits apply to the product, since operands that pass one by one can build up: two
    // scales of 1e7 give 1e14, above 1e10. A scale of 1e-7 both ways has determinant 1e-14 and
    // counts as singular. After a refusal the old transform stays.
    if (std::abs(next.determinant()) < 1e-12 || !isUsable(next.a) || !isUsable(next.b) ||
        !isUsable(next.c) || !isUsable(next.d) || !isUsable(next.tx) || !isUsable(next.ty)) {
        recordCoverage("transforms", false);
        return refuseState("Singular or excessive transform.");
    }
    state.transform = next;
    recordCoverage("transforms", true);
}

void PDFImportScanner::setRenderingIntent(std::string_view) {
    // A missing name is refused as well, since an empty optional differs from the string. A later
    // ri with the accepted name doesn't lift the refusal.
    if (scanner->popName() != "RelativeColorimetric")
        refuseState("A non-default rendering intent requires preserved appearance.");
}

void PDFImportScanner::refuseInlineImage(std::string_view) {
    addIssue("Inline image content requires preserved PDF appearance.");
    stopScan();
}

void PDFImportScanner::finishScan() {
    if (hasNestedGroups)
        addIssue(
            "Nested PDF layers use combined Zerafin layers. Each combined layer has its own "
            "visibility control.");
    if (importedLayers.hasContinuations())
        addIssue(
            "Interleaved PDF layers were split to preserve paint order. Toggle each part "
            "separately.");
    if (textPosition.active || !markedContent.empty()) {
        addIssue(
            "Unterminated text or marked-content scope; recovered shows do not establish complete "
            "text coverage.");
        recordCoverage("text", false);
    }
    if (!stack.empty()) addIssue("An unbalanced graphics-state stack was encountered.");
    // What the refused transparency groups hold was not imported, so each feature found there
    // counts against the page's coverage.
    for (const Finding& finding : omitted.reportFindings()) recordCoverage(finding.feature, false);
}

}  // namespace zerafin
