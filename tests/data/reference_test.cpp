// The printed reference of the language.
#include "xeq/dbrefdoc/reference.h"

#include <gmock/gmock.h>

#include "qt7/foundation/language/command_db.h"
#include "tests/support/vocabulary.h"

namespace qt7 {
namespace {

using testing::HasSubstr;
using testing::Not;

class ReferenceTest : public testing::Test {
 protected:
  ReferenceTest() {
    test::copy_vocabulary(tree);
    EXPECT_EQ(OpenDb(), 0);
  }
  ~ReferenceTest() override { CloseDb(); }
  static std::string file(const dbrefdoc::Reference& reference, const std::string& name) {
    const auto at = reference.files.find("/u/qt7/doc/dbdump/" + name);
    return at == reference.files.end() ? "" : at->second;
  }
  test::PrivateTree tree;
};

TEST_F(ReferenceTest, DescribesEachCommandOnce) {
  const auto reference = dbrefdoc::write_reference({});
  EXPECT_THAT(reference.text,
              HasSubstr("\f\nPROGRAM/DELAY;\n\n Name: Delay\n Does: Waits for some seconds\n"));
  EXPECT_THAT(reference.text, HasSubstr("  1) Seconds (must be given)\n     Type: whole number\n"
                                        "     Values: [ 0 .. any ]\n"));
  EXPECT_THAT(reference.text, HasSubstr("\f\nNAME = GEOM/CIRCLE;\n"));
  EXPECT_THAT(reference.text, Not(HasSubstr("\nCADMAN/")));
  EXPECT_THAT(reference.text, Not(HasSubstr("\nDXF/TOMODEL;")));
  EXPECT_THAT(reference.text, Not(HasSubstr("NOMINAL/SLOT")));

  // Nothing is left without a text, and every list names its commands.
  EXPECT_FALSE(reference.files.contains("/u/qt7/doc/dbdump/MISShints"));
  EXPECT_THAT(file(reference, "RefMan.Single"),
              HasSubstr("\n  MOVE/RELA; Distance in X, Distance in Y, Distance in Z\n"));
  EXPECT_THAT(file(reference, "RefMan.Single"), HasSubstr("\n  DONE/;\n"));
  EXPECT_THAT(file(reference, "CanLearn"), HasSubstr("GEOM/CIRCLE;\n"));
  EXPECT_THAT(file(reference, "CreateFeature"), HasSubstr("CIR = GEOM/CIRCLE;  "));
  EXPECT_THAT(file(reference, "CmdOpt.SM"), HasSubstr("\nSHEET_METAL\n   EDGE\n"));
}

TEST_F(ReferenceTest, OtherReferencesShowTheRest) {
  const auto cad = dbrefdoc::write_reference({.cad_only = true, .appendix = true});
  EXPECT_THAT(cad.text, HasSubstr("\nCADMAN/REDRAW;"));
  EXPECT_THAT(cad.text, HasSubstr("\nDXF/TOMODEL;"));
  EXPECT_THAT(cad.text, HasSubstr("Many Pretty Colors"));
  EXPECT_THAT(cad.text, Not(HasSubstr("GEOM/CIRCLE")));
  EXPECT_THAT(cad.files.at("/u/qt7/doc/CadAppendix.txt"),
              HasSubstr("CADMAN/PAN; <arg 1> ... <arg 3>\n"));
  EXPECT_THAT(dbrefdoc::write_reference({.older = true}).text, HasSubstr("NOMINAL/SLOT;"));
  EXPECT_THAT(dbrefdoc::write_reference({.numbers = true}).text,
              HasSubstr(" Name:{C   1} Delay\n Does:{C   2} "));
}

}  // namespace
}  // namespace qt7
