#pragma once

#include <any>
#include <map>
#include <optional>
#include <string_view>
#include <type_traits>

#include "core/model/Artboard.h"
#include "core/model/DrawingObject.h"
#include "core/session/points/PointEditingState.h"
#include "platform/base/IDSet.h"

namespace zerafin {

// Answers to questions about the selected artwork that take a while to find out. A host asks them
// whenever it shows a menu; each is answered once, until the artwork or the selection changes.
class KeptAnswers {
  public:
    // All that an answer may depend on.
    struct Subject {
        DrawingObjects objects;
        SharedList<Artboard> artboards;
        IDSet selection;
        std::optional<PointEditingState> pointEditing;

        bool operator==(const Subject&) const = default;
    };

    // `question` tells the answers apart and has to outlive them, as literals do.
    template <class Answer>
    std::invoke_result_t<Answer> find(const Subject& current, std::string_view question,
                                      Answer answer) {
        if (current != subject) {
            answers.clear();
            subject = current;
        }
        std::any& kept = answers[question];
        if (!kept.has_value()) kept = answer();
        return std::any_cast<std::invoke_result_t<Answer>>(kept);
    }

  private:
    Subject subject;
    std::map<std::string_view, std::any> answers;
};

}  // namespace zerafin
