// The other processes of a measuring station: message server, compensation and controller link.
#pragma once

namespace qt7 {

class Station {
 public:
  virtual ~Station() = default;

  virtual int InitSys() = 0;
  virtual void CloseDalvo() = 0;
  virtual void MessageState(bool on) = 0;
  // Lets operator and server act: 0 go on, kJumped, else stop.
  virtual int CheckForAction(const char* caller) = 0;
  virtual void SetCanDoAPause(bool allowed) = 0;
  virtual int CheckCtllinkError() = 0;

  virtual int GetAttachedCompData() = 0;
  virtual int InitCompData() = 0;
  virtual void KillComp() = 0;
  virtual void comp_force(int on) = 0;
  // The probe offset that the compensation applies; already 0 when it is called.
  virtual int comp_offsets(double offsets[3]) = 0;
  // Corrects a position that was read with a probe offset; towards_machine: one to move to.
  virtual int dovolcomp(const double point[3], double table_angle, const double probe_offset[3],
                        int towards_machine, double corrected[3]) = 0;
  // a - b as the compensated machine sees it.
  virtual int dovoloffset(const double a[3], const double b[3], double offset[3]) = 0;
};
Station& the_station();  // defined in each program's wiring.cpp

}  // namespace qt7
