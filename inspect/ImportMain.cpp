// zerafin-import: the modes of zerafin-inspect that import files, continued here with the same
// words.

#include "core/import/IllustratorImporter.h"
#include "inspect/BatchCommand.h"
#include "native/ProcessLimits.h"

namespace zerafin {

namespace {

// --corpus-worker FILE --result PATH
ExitStatus runCorpusWorker(Arguments arguments) {
    zi_limit_import_worker();
    if (arguments.size() != 4 || arguments[2] != std::string_view("--result")) return wronglyUsed;
    return failed;  // not built yet
}

// --import-worker FILE --result PATH [--pad-artboards]
ExitStatus runImportWorker(Arguments arguments) {
    zi_limit_import_worker();
    const bool padArtboards =
        arguments.size() == 5 && arguments[4] == std::string_view("--pad-artboards");
    if ((arguments.size() != 4 && !padArtboards) || arguments[2] != std::string_view("--result"))
        return wronglyUsed;
    try {
        writeFileAtomically(arguments[3],
                            IllustratorImporter::prepare(arguments[1], padArtboards).textForHost());
        return finished;
    } catch (const std::exception&) {
        return failed;
    }
}

ExitStatus run(Arguments arguments) {
    const std::string_view mode = arguments.empty() ? "" : arguments[0];
    if (mode == "--corpus-worker") return runCorpusWorker(arguments);
    if (mode == "--import-worker") return runImportWorker(arguments);
    printError("Import assessment is not available in this version.");
    return failed;
}

}  // namespace

}  // namespace zerafin

int main(int count, char** words) {
    return zerafin::run(zerafin::Arguments(words + 1, words + count));
}
