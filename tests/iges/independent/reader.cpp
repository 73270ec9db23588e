// Prints what an independent reader finds in an IGES file, in millimetres: the number of entities
// and of those it finds fault with, the box around everything, and start, middle and end of each
// edge.
#include <BRepAdaptor_Curve.hxx>
#include <BRepBndLib.hxx>
#include <Bnd_Box.hxx>
#include <IGESControl_Reader.hxx>
#include <Interface_InterfaceModel.hxx>
#include <Message.hxx>
#include <Message_Messenger.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <cmath>
#include <cstdio>
#include <ctime>

namespace {

void print(const gp_Pnt& point) {
  const auto rounded = [](double value) { return std::round(value * 1000) / 1000 + 0.0; };
  std::printf(" (%g %g %g)", rounded(point.X()), rounded(point.Y()), rounded(point.Z()));
}

}  // namespace

int main(int argc, char** argv) {
  Message::DefaultMessenger()->ChangePrinters().Clear();
  IGESControl_Reader reader;
  const std::clock_t start = std::clock();
  if (argc < 2 || reader.ReadFile(argv[1]) != IFSelect_RetDone) return 1;
  if (argc > 2) {  // only the time is wanted
    std::printf("%.1f ms\n", 1000.0 * static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC);
    return 0;
  }

  int faulty = 0;
  for (int i = 1; i <= reader.Model()->NbEntities(); ++i)
    faulty += reader.Model()->IsErrorEntity(i);
  std::printf("%d entities, %d faulty\n", reader.Model()->NbEntities(), faulty);
  if (reader.TransferRoots() == 0) return 0;

  Bnd_Box box;
  BRepBndLib::Add(reader.OneShape(), box);
  std::printf("box");
  print(box.CornerMin());
  print(box.CornerMax());
  for (TopExp_Explorer edges(reader.OneShape(), TopAbs_EDGE); edges.More(); edges.Next()) {
    const BRepAdaptor_Curve curve(TopoDS::Edge(edges.Current()));
    const double first = curve.FirstParameter(), last = curve.LastParameter();
    std::printf("\nedge");
    for (const double at : {first, (first + last) / 2, last}) print(curve.Value(at));
  }
  std::printf("\n");
}
