// Builds, lists and takes apart subroutine libraries, as its script files say.
#include "xeq/library_builder.h"

int main(int argc, char** argv) { return qt7::run_tool(qt7::library_builder, argc, argv); }
