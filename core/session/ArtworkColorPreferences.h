#pragma once

#include <cstdint>
#include <memory>

#include "platform/session/Observation.h"
#include "platform/session/StoredPreferences.h"

namespace zerafin {

// How the user likes colours to be handled in all documents. For the main thread.
class ArtworkColorPreferences {
    Observation observation;

  public:
    explicit ArtworkColorPreferences(StoredPreferences);
    static std::shared_ptr<ArtworkColorPreferences> shared();  // of the user

    template <class T>
    using Observed = zerafin::Observed<T, ArtworkColorPreferences>;

    Observed<bool> paletteOnly{observation};
    Observed<std::uint64_t> revision{observation};  // counts the changes made here

    void setPaletteOnly(bool);

    [[nodiscard]] std::shared_ptr<Observation::Watch> track(const std::function<void()>& body,
                                                            std::function<void()> onChange) {
        return observation.track(body, std::move(onChange));
    }

  private:
    StoredPreferences preferences;
};

}  // namespace zerafin
