# CTest reads this after it has found the tests. The longest ones start first.
set_tests_properties(station.WorkingDay.FromSwitchingOnToSwitchingOff
                     station.WorkingDayInInches.OnTheOwnController
                     PROPERTIES TIMEOUT 900 COST 1000)
