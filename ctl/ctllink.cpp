// Connects the measuring program with the controller that speaks the maker's own protocol.
#include "ctl/own_link.h"

int main(int argc, char** argv) { return qt7::ctl::OwnLink().run(argc, argv); }
