#include "core/session/palette/PaletteEditingSession.h"

#include "core/session/DocumentSession.h"

namespace zerafin {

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
    if (!result) return false;
    if (result->palette != palette()) change(result->palette, result->actionName);
    showInDocument();
    finishChange();
    return true;
}

void PaletteEditingSession::change(DocumentPalette next, const std::string& actionName) {
    history.registerStep(actionName, [this, old = palette(), actionName] {
        change(old, actionName);
        showInDocument();
    });
    palette = std::move(next);
    ++revision.edit();
}

int PaletteEditingSession::importColors(std::span<const std::uint8_t> nativeDocument) {
    if (palette().isReadOnly()) throw PaletteColorImportError(PaletteColorImportError::readOnly);
    const auto count = [&] {
        return static_cast<int>(palette().swatches.size() + palette().gradientSwatches.size());
    };
    const auto file = NativeDocumentFormat::decodeFile(nativeDocument);
    const int before = count();
    if (!applyPaletteMutation({PaletteMutation::ImportColors{file.content.palette}}))
        throw PaletteColorImportError(PaletteColorImportError::tooManySwatches);
    return count() - before;
}

void PaletteEditingSession::step(void (UndoManager::*step)()) {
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
    const DocumentPalette current = document->palette();
    if (hasChanges() && current != palette() &&
        (current != initialPalette() || !document->commitPalette(palette())))
        return false;
    startFrom(document->palette());
    return true;
}

void PaletteEditingSession::cancel() {
    startFrom(initialPalette());
}

void PaletteEditingSession::startFrom(DocumentPalette start) {
    initialPalette = start;
    palette = std::move(start);
    history.removeAllActions();
    ++revision.edit();
    showInDocument();
    finishChange();
}

void PaletteEditingSession::showInDocument() {
    document->setPalettePreview(hasChanges() ? std::optional(palette()) : std::nullopt,
                                initialPalette());
}

void PaletteEditingSession::finishChange() {
    canUndo = history.canUndo();
    canRedo = history.canRedo();
    if (onChange) onChange();
}

}  // namespace zerafin
