// zerafin-import: the modes of zerafin-inspect that import files, continued here with the same
// words.

#include <unistd.h>

#include "core/corpus/IllustratorCorpus.h"
#include "core/import/IllustratorImporter.h"
#include "native/ProcessLimits.h"
#include "platform/draw/KeptPictures.h"
#include "tool/BatchCommand.h"

namespace zerafin {

namespace {

constexpr double assessmentWallSeconds = 30;

// Both workers call this before anything else, so the limits are in force before the file is
// opened.
void becomeWorker() {
    zi_limit_import_worker();
    keptPictures::limitForWorker();
}

// --corpus-worker FILE --result PATH
ExitStatus runCorpusWorker(Arguments arguments) {
    becomeWorker();
    // The count is checked first, because only then is there a third word to compare. The mode
    // itself is word 0.
    if (arguments.size() != 4 || arguments[2] != std::string_view("--result")) return wronglyUsed;
    try {
        writeFileAtomically(arguments[3],
                            json::write(IllustratorCorpusAssessment::prepare(arguments[1])));
        return finished;
    } catch (const std::exception&) {
        // Nothing is printed: the exit status is all that tells of the failure.
        return failed;
    }
}

// A file can hold a drawing that takes for ever. Its user gets an answer all the same.
void answerInTime(const char* file, const char* resultFile) {
    constexpr int seconds = 14;  // one less than the limit
    // The two pointers are copied into the callback; they point to the program's own words, which
    // last as long as the process. `_exit` leaves in the midst of the import, without running
    // destructors or exit handlers. The status is that of success, since the result file holds a
    // proper answer.
    zi_at_processor_seconds(seconds, [=] {
        try {
            writeFileAtomically(resultFile,
                                IllustratorImportResult::failed(
                                    file,
                                    "This file takes too much time to import. The original is "
                                    "unchanged.")
                                    .textForHost());
            ::_exit(finished);
        } catch (const std::exception&) {
            ::_exit(failed);
        }
    });
}

// --import-worker FILE --result PATH [--pad-artboards]
ExitStatus runImportWorker(Arguments arguments) {
    becomeWorker();
    // A fifth word is accepted only if it is this one; "--pad" gives status 64.
    const bool padArtboards =
        arguments.size() == 5 && arguments[4] == std::string_view("--pad-artboards");
    if ((arguments.size() != 4 && !padArtboards) || arguments[2] != std::string_view("--result"))
        return wronglyUsed;
    // Set up after the words are checked, as it needs the result path, and before the import
    // starts to use processor time.
    answerInTime(arguments[1], arguments[3]);
    try {
        writeFileAtomically(arguments[3],
                            IllustratorImporter::prepare(arguments[1], padArtboards).textForHost());
        return finished;
    } catch (const std::exception&) {
        return failed;
    }
}

ExitStatus runAssessment(const BatchOptions& options) {
    // A bad folder thus ends the run before the first file is assessed. `deliver` repeats this
    // step afterwards, which makes the folder anew if it vanished meanwhile.
    writeReports("corpus reports", [&] { makeReportFolder(options.output); });
    // The signal handlers are installed as the last argument is evaluated. Until then a signal has
    // the effect that this process inherited for it.
    const CorpusReport report =
        IllustratorCorpusService::assess(options.inputs, thisProgram, options.deduplicate, {},
                                         assessmentWallSeconds, interruptibleTask());
    writeReports("corpus reports", [&] {
        deliver(report, options.output, "corpus",
                "Assessed " + std::to_string(report.files.size()) + " record(s); " +
                    std::to_string(report.gaps.size()) + " suggested gap categories.");
    });
    // An incomplete report is delivered all the same; only the status differs.
    return report.isIncomplete() ? incomplete : finished;
}

ExitStatus run(Arguments arguments) {
    // The worker modes count only as the first word. Further back, the parser refuses them as
    // unknown options.
    const std::string_view mode = arguments.empty() ? "" : arguments[0];
    if (mode == "--corpus-worker") return runCorpusWorker(arguments);
    if (mode == "--import-worker") return runImportWorker(arguments);
    try {
        const auto options = BatchOptions::parse(arguments);
        // Whatever parses is assessed, whether or not --assess-imports is among the words.
        return options ? runAssessment(*options) : wronglyUsed;
    } catch (const std::exception& error) {
        // Failed writing arrives here as well as wrong usage, so both end with status 64.
        printError(error.what());
        return wronglyUsed;
    }
}

}  // namespace

}  // namespace zerafin

int main(int count, char** words) {
    return zerafin::run(zerafin::Arguments(words + 1, words + count));
}
