// Connects the measuring program with the brand controller.
#include "ctl/brand_link.h"

int main(int argc, char** argv) { return qt7::ctl::BrandLink().run(argc, argv); }
