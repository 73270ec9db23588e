// ctlparmed shows and changes the parameters of the machine's controller:
//   ctlparmed [-R] [-KERROW | -MORLIX | -VAREL]
#include <algorithm>
#include <cstdio>
#include <span>

#include "ctlparmed/model.h"
#include "qt7/foundation/language/command_db.h"
#include "qt7/foundation/settings/config.h"
#include "qt7/foundation/text/format_text.h"
#include "qt7/gui/editor/frame.h"

namespace qt7::editor {
namespace {

constexpr const char* kHelpFiles[] = {"/u/qt7/doc/Ctlparmed", "/u/qt7/doc/Ctlparmed.morlix",
                                      "/u/qt7/doc/Ctlparmed.varel"};
constexpr int kTitleLine = 3, kRowsOfPage = 10, kTop = 27, kLine = 34, kValueLeft = 475;

class ParametersWindow {
 public:
  ParametersWindow(Frame& frame, ParametersModel& model, const Options& options)
      : frame_(frame),
        model_(model),
        word_(options.CONTROL == kBrandController ? "VAREL" : "KERROW") {
    std::vector<int> shown;
    for (int row = 0; row < model.rows(); ++row)
      if (model.type(row) != 'H') shown.push_back(row);
    for (std::size_t first = 0; first < shown.size(); first += kRowsOfPage)
      add_page(std::span(shown).subspan(first,
                                        std::min<std::size_t>(kRowsOfPage, shown.size() - first)));
    frame.add_ways_out(options.read_only, [this] { return save(); });
    frame.add_help_file(kHelpFiles[options.CONTROL - 1]);
    frame.add_tool(Tool::kFirstPage, [this] { show_page(0); });
    frame.add_tool(Tool::kPageUp, [this] { show_page(frame_.page() - 1); });
    frame.add_tool(Tool::kPageDown, [this] { show_page(frame_.page() + 1); });
    frame.add_tool(Tool::kLastPage, [this] { show_page(-1); });
    frame.add_tool(Tool::kPrint, [this] {
      if (collect()) print_or_tell("/u/tmp/ctlparmed.dump", model_.printout());
    });
    show_page(0);
  }

  std::string warning() const {
    return !model_.fits()        ? message(kConstantsDontFit, model_.path())
           : model_.unreadable() ? message(kUnreadable, model_.path())
                                 : "";
  }

 private:
  int lines_of(int row) const { return std::max<int>(1, (model_.choices(row).size() + 1) / 2); }

  void add_page(std::span<const int> rows) {
    Widget page = frame_.add_page();
    int lines = 0, y = kTop;
    for (const int row : rows) lines += lines_of(row);
    const int step = std::clamp((kPageHeight - kTop) / lines, 8, kLine);
    for (const int row : rows) {
      const std::string name = "parameter" + std::to_string(row);
      add_label(page, {25, y, 440, step - 5}, model_.label(row));
      if (model_.type(row) == 'T')
        add_choices(page, name, {kValueLeft, y, 140, step}, 2, model_.choices(row),
                    model_.choice(row), [this, row](int choice) { model_.choice(row) = choice; });
      else
        add_field(page, name, {kValueLeft, y, model_.type(row) == 'A' ? 40 : 277, step - 5},
                  model_.text(row), model_.type(row) == 'A' ? 2 : 20);
      y += step * lines_of(row);
    }
  }

  // The last page is followed by the first.
  void show_page(int page) {
    const int pages = std::max(1, frame_.pages());
    frame_.show_page((page + pages) % pages);
    frame_.set_title(format_text("%s SYSTEM PARAMETERS   %d/%d", word_, frame_.page() + 1, pages));
  }

  bool collect() {
    const std::string fault = model_.collect();
    return fault.empty() || (tell(fault), false);
  }

  bool save() {
    if (!model_.fits()) return tell(warning()), false;
    return collect() &&
           save_file(model_.path(), model_.unreadable(), [this] { return model_.save(); });
  }

  Frame& frame_;
  ParametersModel& model_;
  const char* word_;
};

int edit_parameters(int argc, char** argv) {
  const Options options = read_options(argc, argv);
  std::printf("CTLPARMED: CONTROL=%d, READONLY=%d\n", options.CONTROL, options.read_only);
  ParametersModel model;
  const int language = InitConfigure() == 0 ? IntConf(setting::kLanguage) : 0;
  const std::string fault = model.InitCtlparmed(options.CONTROL, language);
  if (!fault.empty()) std::fputs("ctlparmed: InitCtlparmed() error - exiting ! ! !\n", stderr);
  if (OpenDb()) return std::fputs("ctlparmed: OpenDb() error - exiting ! ! !\n", stderr), 0;
  Frame frame(argc, argv, "ctlparmed", kTitleLine);
  if (!fault.empty()) return frame.give_up(fault);
  ParametersWindow window(frame, model, options);
  return frame.run(window.warning());
}

}  // namespace
}  // namespace qt7::editor

int main(int argc, char** argv) { return qt7::editor::edit_parameters(argc, argv); }
