#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <stdexcept>

#include "core/session/palette/PaletteCommands.h"
#include "platform/session/Observation.h"
#include "platform/session/UndoManager.h"

namespace zerafin {

class DocumentSession;

// `what()` is the sentence for the user.
class PaletteColorImportError : public std::runtime_error {
  public:
    enum Reason { readOnly, tooManySwatches };

    explicit PaletteColorImportError(Reason);
    Reason reason() const { return cause; }

  private:
    Reason cause;
};

// Edits a copy of a document's palette, with a history of its own. The document shows the edits;
// commit() makes them one step of its history. For the main thread.
class PaletteEditingSession : public PaletteCommands {
    Observation observation;
    template <class T>
    using Observed = zerafin::Observed<T, PaletteEditingSession>;

  public:
    explicit PaletteEditingSession(std::shared_ptr<DocumentSession>);
    ~PaletteEditingSession() override;  // the document shows its own palette again

    std::function<void()> onChange;
    [[nodiscard]] std::shared_ptr<Observation::Watch> track(const std::function<void()>& body,
                                                            std::function<void()> changed) {
        return observation.track(body, std::move(changed));
    }

    Observed<DocumentPalette> palette;
    Observed<DocumentPalette> initialPalette;  // what the edits started from
    Observed<std::uint64_t> revision{observation};
    Observed<bool> canUndo{observation}, canRedo{observation};
    bool hasChanges() const { return palette() != initialPalette(); }

    bool applyPaletteMutation(const PaletteMutation&) override;
    // The colours of another document that this palette lacks. Returns how many came. Throws
    // PaletteColorImportError or NativeDocumentError, and imports nothing then.
    int importColors(std::span<const std::uint8_t> nativeDocument);

    void undo();
    void redo();
    // False when the document's palette was changed elsewhere meanwhile, be it by undoing the last
    // commit there. The edits stay then; go on with a new session.
    bool commit();
    void cancel();

  protected:
    const DocumentPalette& editedPalette() const override { return palette(); }

  private:
    class Telling;
    void apply(const PaletteMutation::Result&);
    void change(DocumentPalette, const std::string& actionName);
    void step(void (UndoManager::*)());
    void startFrom(DocumentPalette);
    void finishChange();

    const std::shared_ptr<DocumentSession> document;
    UndoManager history{200};
};

}  // namespace zerafin
