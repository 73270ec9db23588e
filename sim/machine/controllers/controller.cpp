#include "sim/machine/controllers/controller.h"

#include <algorithm>

#include "sim/machine/part/words.h"

namespace qt7::sim {

void Controller::receive(std::string_view bytes, double now) {
  advance(now);
  for (const char byte : bytes) {
    take(byte, now);
    advance(now);
  }
}

void Controller::advance(double now) {
  for (double next; (next = std::min(machine_.arrival(), alarm_time())) <= now;) {
    if (next == machine_.arrival())
      move_ended(machine_.finish(), next);
    else
      alarm(next);
  }
}

double Controller::next_due() const {
  return std::min(
      {machine_.arrival(), alarm_time(), replies_.empty() ? kNever : replies_.front().due});
}

void Controller::send(std::string text, double now) {
  if (silent_) return;
  std::erase_if(noise_, [&text](const Noise& noise) {
    const std::size_t found = noise.after.empty() ? 0 : text.rfind(noise.after);
    if (found == std::string::npos) return false;
    const std::size_t place = found + noise.after.size() + noise.place - 1;
    if (place >= text.size()) return false;
    text.replace(place, 1, noise.loses ? "" : "?");
    return true;
  });
  replies_.push_back({now + delay_s_, std::move(text)});
}

std::string Controller::take_output(double now) {
  std::string output;
  for (; !replies_.empty() && replies_.front().due <= now; replies_.pop_front())
    output += replies_.front().text;
  return output;
}

std::string Controller::add_noise(bool loses, std::string_view where) {
  constexpr double kFirstDigit = 2;  // behind a keyword and its blank
  const std::string_view after = take_word(where);
  const std::optional<Numbers> place = Numbers::read(where, "[PLACE]");
  if (!place || (place->size() > 0 && (*place)[0] < 1)) return "say: damage|lose [TEXT [PLACE]]";
  noise_.push_back({std::string(after),
                    static_cast<std::size_t>(place->size() > 0 ? (*place)[0] : kFirstDigit),
                    loses});
  return {};
}

std::string Controller::play(std::string_view event, double now) {
  advance(now);
  std::string_view rest = event = trimmed(event);
  const std::string_view word = take_word(rest);
  if (word == "damage" || word == "lose") return add_noise(word == "lose", rest);
  if (event == "xoff" || event == "xon") {
    send(event == "xoff" ? "\x13" : "\x11", now);
  } else if (event == "silence" || event == "speak") {
    silent_ = event == "silence";
  } else if (word == "delay") {
    const std::optional<Numbers> delay_ms = Numbers::read(rest, "MILLISECONDS");
    if (!delay_ms) return "say: delay MILLISECONDS";
    delay_s_ = (*delay_ms)[0] / 1000;
  } else if (!play_own(event, now)) {
    if (std::string wrong = machine_.play(event, now); !wrong.empty()) return wrong;
    for (const Happening& happening : machine_.take_happenings()) report(happening, now);
  }
  return {};
}

}  // namespace qt7::sim
