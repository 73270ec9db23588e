// Draws the pictures of buttons from their descriptions: draw_icons FOLDER DESCRIPTIONS... writes
// an X bitmap file NAME.ICN for each, and in FOLDER/fine the same at four times the size, from
// which windows make smooth pictures of any size.
#include <algorithm>
#include <cmath>
#include <cstdio>
#include <fstream>
#include <iostream>
#include <map>
#include <sstream>
#include <string>
#include <vector>

namespace {

constexpr int kFine = 4;

struct Point {
  double x, y;
};

struct Shape {
  std::string kind;
  std::vector<double> values;
  std::vector<Point> corners;  // of an area or a line
  bool erase = false;
  std::string used;  // another picture, moved and scaled
};

struct Picture {
  int width = 40, height = 40;
  std::vector<Shape> shapes;
};
using Pictures = std::map<std::string, Picture>;

double distance_to_line(Point p, Point a, Point b) {
  const double dx = b.x - a.x, dy = b.y - a.y, length = dx * dx + dy * dy;
  const double along = length == 0 ? 0 : ((p.x - a.x) * dx + (p.y - a.y) * dy) / length;
  const double t = std::clamp(along, 0.0, 1.0);
  return std::hypot(p.x - a.x - t * dx, p.y - a.y - t * dy);
}

std::vector<Point> corners(const std::vector<double>& values, std::size_t from) {
  std::vector<Point> points;
  for (std::size_t i = from; i + 1 < values.size(); i += 2)
    points.push_back({values[i], values[i + 1]});
  return points;
}

bool in_polygon(Point p, const std::vector<Point>& c) {
  bool inside = false;
  for (std::size_t i = 0, j = c.size() - 1; i < c.size(); j = i++)
    if ((c[i].y > p.y) != (c[j].y > p.y) &&
        p.x < (c[j].x - c[i].x) * (p.y - c[i].y) / (c[j].y - c[i].y) + c[i].x)
      inside = !inside;
  return inside;
}

bool covers(const Pictures&, const Shape&, Point);

bool black(const Pictures& pictures, const Picture& picture, Point p) {
  bool on = false;
  for (const Shape& shape : picture.shapes)
    if (covers(pictures, shape, p)) on = !shape.erase;
  return on;
}

bool covers(const Pictures& pictures, const Shape& shape, Point p) {
  const std::vector<double>& v = shape.values;
  if (shape.kind == "disc") return std::hypot(p.x - v[0], p.y - v[1]) <= v[2];
  if (shape.kind == "ring") return std::abs(std::hypot(p.x - v[0], p.y - v[1]) - v[2]) <= v[3] / 2;
  if (shape.kind == "box") return p.x >= v[0] && p.x <= v[2] && p.y >= v[1] && p.y <= v[3];
  if (shape.kind == "area") return in_polygon(p, shape.corners);
  if (shape.kind == "line") {  // width, then the corners
    const std::vector<Point>& c = shape.corners;
    for (std::size_t i = 0; i + 1 < c.size(); ++i)
      if (distance_to_line(p, c[i], c[i + 1]) <= v[0] / 2) return true;
    return false;
  }
  // use NAME dx dy scale
  return black(pictures, pictures.at(shape.used), {(p.x - v[0]) / v[2], (p.y - v[1]) / v[2]});
}

const std::map<std::string, std::size_t> kFewestValues = {{"disc", 3}, {"ring", 4}, {"box", 4},
                                                          {"area", 6}, {"line", 5}, {"use", 3}};

bool read_pictures(std::istream& in, Pictures& pictures, std::vector<std::string>& files) {
  std::string line;
  Picture* picture = nullptr;
  for (int number = 1; std::getline(in, line); ++number) {
    if (line.empty() || line[0] == '!') continue;
    std::istringstream words(line);
    std::string word;
    words >> word;
    if (line[0] != ' ') {
      if (pictures.contains(word)) return std::cerr << "draw_icons: " << word << " twice\n", false;
      picture = &pictures[word];
      if (int size; words >> size) picture->width = picture->height = size;
      if (int size; words >> size) picture->height = size;
      if (word[0] != '_') files.push_back(word);  // the others are only parts
      continue;
    }
    Shape shape;
    shape.erase = word == "no";
    if (shape.erase) words >> word;
    shape.kind = word;
    if (word == "use") words >> shape.used;
    for (double value; words >> value;) shape.values.push_back(value);
    if (word == "use" && shape.values.empty()) shape.values = {0, 0, 1};
    const auto fewest = kFewestValues.find(word);
    if (!picture || fewest == kFewestValues.end() || shape.values.size() < fewest->second ||
        (word == "use" && !pictures.contains(shape.used))) {
      std::cerr << "draw_icons: line " << number << ": " << line << "\n";
      return false;
    }
    shape.corners = corners(shape.values, word == "line" ? 1 : 0);
    picture->shapes.push_back(shape);
  }
  return true;
}

bool write_bitmap(const Pictures& pictures, const std::string& name, const std::string& folder,
                  int scale) {
  const Picture& picture = pictures.at(name);
  const int width = picture.width * scale, height = picture.height * scale;
  std::ofstream out(folder + "/" + name + (name.find('.') == name.npos ? ".ICN" : ""));
  out << "#define icon_width " << width << "\n#define icon_height " << height
      << "\nstatic unsigned char icon_bits[] = {";
  for (int y = 0, count = 0; y < height; ++y)
    for (int x = 0; x < width; x += 8, ++count) {
      unsigned bits = 0;
      for (int i = 0; i < 8 && x + i < width; ++i)
        if (black(pictures, picture, {(x + i + 0.5) / scale, (y + 0.5) / scale})) bits |= 1u << i;
      char text[16];
      std::snprintf(text, sizeof text, "0x%02x", bits);
      out << (count == 0 ? "\n " : count % 12 == 0 ? ",\n " : ", ") << text;
    }
  out << "};\n";
  return out.good();
}

}  // namespace

int main(int argc, char** argv) {
  if (argc < 3) return std::cerr << "usage: draw_icons FOLDER DESCRIPTIONS...\n", 2;
  Pictures pictures;
  std::vector<std::string> files;
  for (int i = 2; i < argc; ++i)
    if (std::ifstream in(argv[i]); !in || !read_pictures(in, pictures, files))
      return std::cerr << "draw_icons: in " << argv[i] << "\n", 1;
  const std::string folder = argv[1];
  for (const std::string& name : files)
    if (!write_bitmap(pictures, name, folder, 1) ||
        !write_bitmap(pictures, name, folder + "/fine", kFine))
      return 1;
}
