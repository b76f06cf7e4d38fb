/*
 * Keeps a working copy of a document's palette beside the one it started from, and previews the
 * edits on the document as long as the two differ. An edit goes from applyPaletteMutation() or
 * importColors() through apply() to change(), which records the way back in the session's own
 * history. Edits, undo, redo, cancel and a successful commit all end in finishChange(), which
 * refreshes the undo flags and the preview and then calls `onChange`. The document's own palette
 * is written by commit() alone.
 */
#include "core/session/palette/PaletteEditingSession.h"

#include "core/session/DocumentSession.h"

namespace zerafin {

// Stands first in every command: the document's host is told when all is done, for it may end this
// session.
class PaletteEditingSession::Telling {
  public:
    explicit Telling(std::shared_ptr<DocumentSession> session)
        : document(std::move(session)), command(*document) {}

  private:
    // Declared before `command`, so destroyed after it: the command ends on a living document even
    // if the session, with its own pointer, is gone by then.
    const std::shared_ptr<DocumentSession> document;
    const DocumentSession::Command command;
};

PaletteColorImportError::PaletteColorImportError(Reason reason)
    : std::runtime_error(
          reason == readOnly
              ? "Duplicate this read-only palette before importing colors."
              : "The palette can hold 256 colors and 256 gradients. Nothing was imported."),
      cause(reason) {}

PaletteEditingSession::PaletteEditingSession(std::shared_ptr<DocumentSession> session)
    : palette(observation, session->palette()),
      initialPalette(observation, session->palette()),
      document(std::move(session)) {}

PaletteEditingSession::~PaletteEditingSession() {
    if (hasChanges()) document->setPalettePreview(std::nullopt, initialPalette());
}

bool PaletteEditingSession::applyPaletteMutation(const PaletteMutation& mutation) {
    const auto result = mutation.applying(palette());
    if (result) apply(*result);
    return result.has_value();
}

void PaletteEditingSession::apply(const PaletteMutation::Result& result) {
    const Telling telling(document);
    // An edit that changes nothing leaves no undo step, yet `onChange` is still called.
    if (result.palette != palette()) change(result.palette, result.actionName);
    finishChange();
}

void PaletteEditingSession::change(DocumentPalette next, const std::string& actionName) {
    // Registered before `palette` is overwritten, since the step captures the old value. Undoing
    // runs change() again, which registers the opposite step, and redo lives on that.
    history.registerStep(actionName,
                         [this, old = palette(), actionName] { change(old, actionName); });
    palette = std::move(next);
    ++revision.edit();
}

int PaletteEditingSession::importColors(std::span<const std::uint8_t> nativeDocument) {
    if (palette().isReadOnly()) throw PaletteColorImportError(PaletteColorImportError::readOnly);
    const auto count = [](const DocumentPalette& colors) {
        return static_cast<int>(colors.swatches.size() + colors.gradientSwatches.size());
    };
    const auto file = NativeDocumentFormat::decodeFile(nativeDocument);
    const auto imported =
        PaletteMutation{PaletteMutation::ImportColors{file.content.palette}}.applying(palette());
    if (!imported) throw PaletteColorImportError(PaletteColorImportError::tooManySwatches);
    // Counted before apply(), which makes palette() the imported one. From 3 swatches and 1
    // gradient to 5 and 1, this gives 2.
    const int added = count(imported->palette) - count(palette());
    apply(*imported);
    return added;
}

void PaletteEditingSession::step(void (UndoManager::*step)()) {
    const Telling telling(document);
    (history.*step)();
    finishChange();
}

void PaletteEditingSession::undo() {
    step(&UndoManager::undo);
}

void PaletteEditingSession::redo() {
    step(&UndoManager::redo);
}

bool PaletteEditingSession::commit() {
    const Telling telling(document);
    const DocumentPalette current = document->palette();
    // Without changes the session just takes up the document's present palette. With changes, that
    // palette must already equal the edited one, or still be the initial one and accept the
    // commit. Returning here skips startFrom(), so edits and history stay.
    if (hasChanges() && current != palette() &&
        (current != initialPalette() || !document->commitPalette(palette())))
        return false;
    startFrom(document->palette());
    return true;
}

void PaletteEditingSession::cancel() {
    const Telling telling(document);
    startFrom(initialPalette());
}

void PaletteEditingSession::startFrom(DocumentPalette start) {
    initialPalette = start;
    palette = std::move(start);
    history.removeAllActions();
    ++revision.edit();
    finishChange();
}

// Stands last: `onChange` may end this session.
void PaletteEditingSession::finishChange() {
    canUndo = history.canUndo();
    canRedo = history.canRedo();
    document->setPalettePreview(hasChanges() ? std::optional(palette()) : std::nullopt,
                                initialPalette());
    // Called through a copy, as ending the session would destroy `onChange` while it runs.
    if (const auto told = onChange) told();
}

}  // namespace zerafin
