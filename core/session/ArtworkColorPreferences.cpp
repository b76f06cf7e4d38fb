/*
 * Keeps a colour preference in memory for observers and writes each change through to the stored
 * preferences.
 */
#include "core/session/ArtworkColorPreferences.h"

namespace zerafin {

namespace {
constexpr char paletteOnlyKey[] = "artwork.paletteOnly";
}

ArtworkColorPreferences::ArtworkColorPreferences(StoredPreferences stored)
    : preferences(std::move(stored)) {
    paletteOnly = preferences.boolean(paletteOnlyKey).value_or(false);
}

std::shared_ptr<ArtworkColorPreferences> ArtworkColorPreferences::shared() {
    static const auto instance =
        std::make_shared<ArtworkColorPreferences>(StoredPreferences::ofUser());
    return instance;
}

void ArtworkColorPreferences::setPaletteOnly(bool value) {
    // Setting the same value again neither raises the revision nor writes to the store.
    if (value == paletteOnly()) return;
    paletteOnly = value;
    revision = revision() + 1;
    preferences.setBoolean(paletteOnlyKey, value);
}

}  // namespace zerafin
