// CADMAN/WRITE: tables, then features, then blocks with their members.
#include <map>
#include <set>

#include "qt7/cad/commands/arguments.h"
#include "qt7/cad/model/shapes.h"
#include "qt7/cad/text/model_text.h"
#include "qt7/foundation/files/file_kinds.h"
#include "qt7/foundation/language/switch_db.h"
#include "qt7/foundation/safe_file.h"
#include "qt7/interpreter/text/model_files.h"
#include "qt7/ipc/segments/status_segment.h"
#include "qt7/store/features/feature_db.h"
#include "qt7/store/program/program_number.h"

namespace qt7::cad {
namespace {

constexpr int kLongestNumber = 24;
constexpr int kDecimalsOfDirection = 9;  // with 4 a large tilted plane would leave the part
constexpr int kDecimalsOfPoints = 6;
constexpr int kUnitWords = 21, kDegreesWord = 727;

struct Options {
  enum Selection { kNominals, kMeasured, kBothMarked };
  bool inch;
  int selection, decimals;
  bool only_displayed, without_directions;
};

// A quote would end the text, and a backslash at its end would hide the closing one.
std::string quoted(std::string_view text) {
  std::string safe(text);
  std::ranges::replace(safe, '"', '\'');
  std::ranges::replace_if(
      safe, [](unsigned char c) { return c < ' '; }, ' ');
  return '"' + safe + (safe.ends_with('\\') ? " \"" : "\"");
}

bool has_standard_name(std::string_view name) {
  return standard_feature_index(without_prefix(name)) >= 0;
}

class ModelWriter {
 public:
  ModelWriter(const Options& options, std::string path)
      : options_(options), path_(std::move(path)) {}
  const std::string& text() const { return text_; }
  const std::map<std::string, std::string>& point_files() const { return point_files_; }

  int write_model() {
    say_unit(options_.inch);
    for (const int32_t kind : {kCadLineTable, kCadTextTable, kCadLayerTable})
      if (const int error = DumpCadTables(kind)) return error;
    if (const int error = write_deleted_layers()) return error;
    const std::vector<std::string> names =
        names_in_time_order([](int32_t id) { return is_model_feature(id) || id == kCadNameLabel; });
    if (names.empty()) return kOk;
    text_ += '\n';
    const int result = visit_records<CadFeatureRec>(names, [&](const CadFeatureRec& record) {
      if (record.id == kCadPolyline && record.polyline.path == path_)
        return refuse_point_file(path_);
      if (!is_selected(record) || has_standard_name(record.name)) return kOk;
      if (exists(record.block))
        members_[record.block.str()].push_back(record);
      else if (!(options_.only_displayed || record.id == kCadNameLabel) ||
               tables_.IsCadFeatureDisplayed(record))
        DumpCadFeature(record);
      return kOk;
    });
    if (result != kOk) return result;
    const int error = DumpCadTables(kCadBlockTable);
    return error != kOk ? error : status_;
  }

 private:
  bool is_selected(const CadFeatureRec& record) const {
    if (options_.selection == Options::kNominals) return prefix_of(record) == kNominalPrefix;
    return options_.selection != Options::kMeasured || prefix_of(record) == kMeasuredPrefix;
  }

  // The model may have been turned or moved since the curve was defined. Its old file may serve
  // other models, so the points of now get one of their own.
  int put_points_in_place(CadFeatureRec& record) {
    if (record.id != kCadPolyline || counts_as_displayed(record.polyline)) return kOk;
    if (const int error = check_point_file(record.polyline.path.str())) return error;
    std::vector<Vec3> vertices;
    static_cast<void>(read_vertices(record, vertices));  // it would also refuse an empty last line
    std::string points;
    for (const Vec3& vertex : vertices) {
      for (const double part : MapToDisplayed(vertex, kAsPoint).v)
        points += number(options_.inch ? part / kMmPerInch : part, kDecimalsOfPoints) + ' ';
      points.back() = '\n';
    }
    const std::string path = free_name_for(points);
    record.polyline.file = path.substr(path.rfind('/') + 1);
    record.polyline.unit = options_.inch ? CadPolyline::kInch : CadPolyline::kMetric;
    if (!path.ends_with(record.polyline.file.view())) return kErrNameTooLong;
    point_files_[path] = points;
    return kOk;
  }

  // One that holds the same points already, after an earlier run, will do.
  std::string free_name_for(const std::string& points) {
    while (true) {
      std::string path = path_ + ".C" + std::to_string(++last_point_file_), there;
      const int error = read_file(path, there);
      if (error == kErrFileMissing || (error == kOk && there == points)) return path;
    }
  }

  // Of the lines that follow. A point file keeps the unit that it was made in.
  void say_unit(bool inch) {
    if (std::exchange(said_inch_, inch) == inch) return;
    begin("", "CADMAN", "UNITS");
    add_word(kUnitWords, 2, inch);
    add(GetSwitch(kDegreesWord));
    end();
  }

  void begin(std::string_view label, std::string_view command, std::string_view option) {
    if (!label.empty()) text_.append(label) += " = ";
    text_.append(command).append("/").append(option) += "; ";
  }
  void add(std::string_view argument) { text_.append(argument) += ", "; }
  void end() {
    text_.erase(text_.find_last_not_of(", ") + 1);
    text_ += '\n';
  }

  void Dou2Str(double value) { Dou2Str(value, options_.decimals); }
  void Dou2Str(double value, int decimals) { add(number(value, decimals)); }
  static std::string number(double value, int decimals) {
    std::string text;
    StripTrail0s(text, decimals, value, kLongestNumber);
    if (text.starts_with('-') && text.find_first_not_of("-0.") == text.npos) text.erase(0, 1);
    return text;
  }
  void add_length(double mm) { Dou2Str(options_.inch ? mm / kMmPerInch : mm); }
  void add_point(const Vec3& stored) {
    const Vec3 point = MapToDisplayed(stored, kAsPoint);
    for (const double part : point.v) add_length(part);
  }
  void add_direction(const Vec3& stored) {
    const Vec3 direction = MapToDisplayed(stored, kAsDirection);
    for (const double part : direction.v)
      Dou2Str(part, std::max(options_.decimals, kDecimalsOfDirection));
  }
  void add_word(int first, int count, int index) {
    add(index >= 0 && index < count ? GetSwitch(first + index) : "");
  }
  void add_colour(int colour) { add_word(kColourWords + 1, plot_color_count() - 1, colour - 1); }

  void write_comment(std::string_view comment) {
    if (comment.empty()) return;
    begin("", "CADMAN", "COMMENT");
    add(quoted(comment));
    end();
  }

  int DumpCadTables(int32_t kind) {
    text_ += '\n';
    return visit_tables(kind, [&](const CadTableRec& entry) {
      if (has_standard_name(entry.name)) return kOk;
      say_unit(options_.inch);
      write_comment(entry.comment);
      write_entry(entry);
      if (kind == kCadBlockTable) write_members(entry.name.str());
      return kOk;
    });
  }

  static bool exists(std::string_view table) {
    CadTableRec entry;
    return !table.empty() && load(table, entry) == kOk;
  }

  // A block is read only when its layer is known.
  int write_deleted_layers() {
    std::set<std::string> written;
    return visit_tables(kCadBlockTable, [&](const CadTableRec& entry) {
      const std::string layer = entry.block.layer.str();
      if (exists(layer) || !written.insert(layer).second) return kOk;
      begin(without_prefix(layer), "CADTABLE", "LAYER");
      end();
      return kOk;
    });
  }

  void write_entry(const CadTableRec& entry) {
    const std::string_view name = without_prefix(entry.name);
    if (entry.id == kCadLineTable) {
      begin(name, "CADTABLE", "LINE");
      add_word(kLineTypeWords, 3, entry.line.type);
      add(std::to_string(entry.line.width));
      add_word(kSymbolWords, 4, entry.line.symbol);
      add_word(kNoYesWords, 2, entry.line.scales);
      add_length(entry.line.size);
    } else if (entry.id == kCadTextTable) {
      begin(name, "CADTABLE", "TEXT");
      add(quoted(entry.font));
    } else if (entry.id == kCadLayerTable) {
      begin(name, "CADTABLE", "LAYER");
      add(without_prefix(entry.layer.line_table));
      add(without_prefix(entry.layer.text_table));
      add_colour(entry.layer.colour);
    } else {
      begin(name, "CADTABLE", "BLOCK");
      add(without_prefix(entry.block.layer));
      add_point(entry.block.base);
    }
    end();
  }

  void write_members(const std::string& block_name) {
    for (const CadFeatureRec& member : members_[block_name]) {
      if (!DumpCadFeature(member)) continue;
      begin("", "CAD", "LINK");
      add(without_prefix(block_name));
      add(marked_name(member));
      end();
    }
  }

  // A label is read back as a text, whose name must differ from its feature's.
  std::string marked_name(const CadFeatureRec& record) const {
    const std::string_view name = without_prefix(record.name);
    if (record.id == kCadNameLabel) return with_prefix('N', name).substr(0, kLongestName);
    const bool marked =
        options_.selection == Options::kBothMarked && prefix_of(record) != kNominalPrefix;
    return marked ? with_prefix('`', name) : std::string(name);
  }

  const Statement* statement_for(const CadFeatureRec& record) const {
    if (record.id == kCadNameLabel) return statement_of(op::kCadText);
    if (record.comm_opt_num == op::kCadPointv && options_.without_directions)
      return statement_of(op::kCadPoint);
    // Two equal ends have no axis.
    if (record.id == kCadCylinder && length(block(record, kSecond) - block(record, kFirst)) == 0)
      return statement_of(op::kCadCylv);
    const Statement* defining = statement_of(record.comm_opt_num);
    return defining ? statement_of(defining->written_as) : nullptr;
  }

  // False for a kind that has no statement in a model text.
  bool DumpCadFeature(CadFeatureRec record) {
    const Statement* statement = statement_for(record);
    if (!statement) return false;
    // Its angles will be read as those around the axis from end to end.
    if (statement->fields.find(kSecondPoint) != std::string_view::npos) follow_ends(record);
    if (statement->code == op::kCadCylv) record.shape.D2 = 0;  // its length
    if (const int error = put_points_in_place(record)) return status_ = error, false;
    say_unit(record.id == kCadPolyline ? is_in_inches(record.polyline) : options_.inch);
    CadFeatureRec comment;
    if (load(with_prefix(kCommentPrefix, without_prefix(record.name)), comment) == kOk)
      write_comment(comment.comment);
    begin(marked_name(record), "CAD", statement->word);
    add_word(kDisplayWords, 3,
             record.display == kCadHidden   ? Appearance::kHidden
             : record.display < kCadByLayer ? Appearance::kShown
                                            : Appearance::kByLayer);
    add(without_prefix(record.layer));
    add(without_prefix(record.table));
    add_colour(record.colour);
    for (const char field : statement->fields) add_field(static_cast<Field>(field), record);
    end();
    return true;
  }

  void add_angles(CadFeatureRec record) {
    angles_to_displayed(record);
    const CadShape& shape = record.shape;
    Dou2Str(shape.SA);
    record.id == kCadArc || shape.EA != shape.SA ? Dou2Str(shape.EA) : add("");
    add_word(kNoYesWords, 2, shape.fill);
  }

  void add_field(Field field, const CadFeatureRec& record) {
    const CadShape& shape = record.shape;
    switch (field) {
      case kFirstPoint:
        return add_point(block(record, kFirst));
      case kSecondPoint:
        return add_point(block(record, kSecond));
      case kDirection:
        return add_direction(block(record, kAxis));
      case kFirstSize:
        return add_length(shape.D1);
      case kSecondSize:
        return add_length(shape.D2);
      case kConeAngle:
        return Dou2Str(shape.D1);
      case kAnglesAndFill:
        return add_angles(record);
      case kPlacedText:
        add_point(record.text.position);
        return add(quoted(record.text.text));
      case kPointFile:
        return add(record.polyline.file);
      case kOwnArgument:
        return;
    }
  }

  Options options_;
  std::string path_;
  std::map<std::string, std::string> point_files_;  // to be written before the model
  int last_point_file_ = 0;
  int status_ = kOk;
  std::optional<bool> said_inch_;
  Tables tables_;
  std::map<std::string, std::vector<CadFeatureRec>> members_;  // by block
  std::string text_;
};

}  // namespace

int N_1913(Co& co, int) {
  std::string path;
  if (const int error = f_MakeName(word(co, 0), kCadFile, path)) return set_status(co, 0, error);
  SafeFile file;
  if (file.open(path) != kOk) return set_status(co, 0, kErrOpen);
  const Changed inch(cv()->inch, choice(co, 1) != 0);  // which decides how many decimals are enough
  ModelWriter writer({choice(co, 1) != 0, choice(co, 3), choice(co, 4, -1), choice(co, 5) == 1,
                      choice(co, 6) == 1},
                     path);
  if (const int error = writer.write_model()) return error;
  for (const auto& [points_path, points] : writer.point_files())
    if (const int error = replace_file(points_path, points)) return error;
  if (const int error = file.write(writer.text())) return error;
  return file.commit();
}

}  // namespace qt7::cad
