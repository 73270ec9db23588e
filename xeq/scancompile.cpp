// Compiles scan program texts, and writes stored scan programs as text, as its script files say.
#include "xeq/scan_compiler.h"

int main(int argc, char** argv) { return qt7::run_tool(qt7::scan_compiler, argc, argv); }
