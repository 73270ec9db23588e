// volcorr.so corrects machine coordinates for the machine's geometric errors, by the map in
// "comp.dat" of the current directory. Until that is loaded, points stay as they are.
#pragma once

extern "C" {

int Trevam_Initialize_Volcomp();  // 0 loaded; 1 not, and the map in use stays
int Trevam_ReloadComp(const char* ignored);

void Trevam_CompensateFromCMM(const double* machine, const double* probe_offset, double* result);
void Trevam_CompensateToCMM(const double* point, const double* probe_offset, double* result);
// The probe offset with which the position becomes the target. 1 when there is no single one.
int Trevam_VolOffset(const double* position, const double* target, double* out);
void Trevam_ReportProbeOffset(double* out);

// Kept for the host; the correction uses none of them.
int Trevam_SetLimits(const double* lower, const double* upper);
void Trevam_PartCoefficient(double per_degree);
void Trevam_Temperature(const double* four_temperatures);
void Trevam_ReportTemperature(double* four_temperatures);
void Trevam_SetClamp(const double* values);
void Trevam_SetUnits(int unit);
}
