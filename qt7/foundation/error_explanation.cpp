#include "qt7/foundation/error_explanation.h"

#include <utility>

#include "qt7/foundation/errors.h"

namespace qt7 {
namespace {

struct Explanation {
  ErrorSubject subject;
  int code = 0;
  std::string text;
};
Explanation latest;

}  // namespace

ErrorSubject& error_subject() { return latest.subject; }

int error_about(int code, std::string_view name) {
  latest.subject.name = name;
  return latest.subject.code = code;
}

void set_explanation(int code, std::string text) {
  latest.code = code;
  latest.text = std::move(text);
}

bool is_explained(int code) { return code != 0 && code == latest.code; }

void forget_explanation() { latest.code = latest.subject.code = 0; }

std::string explained_error(int code) { return is_explained(code) ? latest.text : GetError(code); }

KeptExplanation::KeptExplanation()
    : subject_(latest.subject), code_(latest.code), text_(latest.text) {}
KeptExplanation::~KeptExplanation() { latest = {std::move(subject_), code_, std::move(text_)}; }

}  // namespace qt7
