// The compensation server's client: positions corrected for the machine's errors and for
// temperature, and the settings of both.
#pragma once
#include <cstdint>

namespace qt7 {

// All answer 0 or kErrCompensation unless stated otherwise. They wait at most 15 s for the request
// to be taken and 5 s for the answer.

int GetAttachedCompData(int wait_ms = 3000);  // for the server's queue, which may just be starting
int InitCompData();                           // loads the error table; -1 without an answer
bool has_compensation();                      // a server was found; never at a desk
bool has_error_table();                       // found by InitCompData, whether or not it is in use
int KillComp();
inline int RemoveCompData() { return 0; }
inline int RemoveComp() { return 0; }

// direction 0: from the machine's own coordinates into those of the head alignment; 1: the way
// back.
int dovolcomp(const double in[3], double table_angle, const double probe[3], int direction,
              double out[3], double& table_angle_out);
int dovoloffset(const double a[3], const double b[3], double out[3]);
int comp_offsets(double out[3]);

// Volumetric compensation on and off; it can only be on when the error table was loaded.
int comp_toggle(int on, int& before);
int comp_force(int on);

int loadcomp();    // 0 loaded, above 0 no table
int reloadcomp();  // likewise

int TCLimits(const double lower[3], const double upper[3]);
int TCOnOff(int16_t on);
// The place of the part that the correction leaves where it is, in coordinates of the head
// alignment; null: the rotary table's centre, or the machine's zero.
void set_place_at_rest(const double place[3]);
// Only for temperature, and the same place without it.
int correct_for_temperature(double place[3], int direction);
int TCCoeff(double per_degree);
int TCTemps(const double part_x_y_z[4]);
int TCClamp(const double clamp[3]);
int TCUnits(int16_t unit);
struct TemperatureReport {
  int kind = 0;  // to ask: 0 only the coefficient, in temperatures[0][0]
  int word2 = 0;
  double temperatures[4][4] = {};
};
int TCReport(TemperatureReport& report);
int TCService(int16_t selector, int16_t value, int16_t value2);
int TCPartSensor(int16_t sensor);

}  // namespace qt7
