// Numbers that bound the arguments of commands. Argument records name them by their place here.
#pragma once

namespace qt7 {

// The large whole numbers are kinds of feature, the small negative ones groups of kinds.
inline constexpr double kArgumentLimits[88] = {
    0,          100,        360,        -360,       90,         -90,        9999999,    -9999999,
    20,         60,         1,          -1,         360,        3,          30,         999.5,
    -999.5,     2147483647, -2147483648.0, 5,       180,        6,          10,         36,
    1,          255,        255,        127,        9,          5,          24,         100,
    100,        4,          50,         6,          671219712,  1,          5,          9,
    687996928,  13,         14,         15,         704774144,  262144,     131072,     -2,
    -3,         -4,         -5,         -6,         738328576,  -7,         -1,         -180,
    105,        -8,         0.001,      755105792,  -9,         771883008,  1006895104, 1023672320,
    1040449536, 1057226752, 1074003968, 1090781184, 1107558400, 1124335616, 1141112832, 1174667264,
    1191444480, 721551360,  1157890048, -11,        -12,        -13,        6,          2,
    3,          5,          2000,       -14,        -15,        -16,        -17,        65536};

}  // namespace qt7
