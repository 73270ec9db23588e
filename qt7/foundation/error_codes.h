// Names of the result codes. 0 is success; the operator's text for a code is GetError(code).
#pragma once

namespace qt7 {

inline constexpr int kOk = 0;

// The language
inline constexpr int kErrAwaitsMoreLines = -2;
inline constexpr int kErrSyntax = -3;
inline constexpr int kErrNoCommand = -7;
inline constexpr int kErrNoOption = -8;
inline constexpr int kErrTooManyArguments = -24;
inline constexpr int kErrTextForNumber = -26;
inline constexpr int kErrNoLabel = -27;
inline constexpr int kErrExtension = -30;
inline constexpr int kErrArgumentNotGiven = -41;
inline constexpr int kErrNoHandler = -46;
inline constexpr int kErrArgumentEmpty = -47;  // left to be supplied by the operator
inline constexpr int kErrAutoArgumentEmpty = -48;
inline constexpr int kErrExpression = -74;
inline constexpr int kErrAutoArgumentMark = -114;
inline constexpr int kErrArgumentsNeeded = -154;
inline constexpr int kErrQuotedText = -166;
inline constexpr int kErrTooLong = -170;
inline constexpr int kErrIndirection = -278;

// The command databases
inline constexpr int kErrCommandNumber = -176;
inline constexpr int kErrOptionNumber = -177;
inline constexpr int kErrArgumentNumber = -178;
inline constexpr int kErrSwitchNumber = -179;
inline constexpr int kErrRangeNumber = -180;
inline constexpr int kErrTextNumber = -187;
inline constexpr int kErrWordTooShort = -189;

// Memory, files and records
inline constexpr int kErrNoMemory = -22;
inline constexpr int kErrEndOfFile = -23;
inline constexpr int kErrSeek = -28;
inline constexpr int kErrNoFeature = -29;
inline constexpr int kErrFileMissing = -90;  // or empty
inline constexpr int kErrHeadUnreadable = -91;
inline constexpr int kErrFileVersion = -92;
inline constexpr int kErrOnlyHead = -93;
inline constexpr int kErrNoRecord = -94;
inline constexpr int kErrCreate = -95;
inline constexpr int kErrWriteHead = -96;
inline constexpr int kErrOffset = -97;
inline constexpr int kErrWrite = -98;
inline constexpr int kErrRemove = -99;
inline constexpr int kErrBadRequest = -110;
inline constexpr int kErrSystem = -113;  // the text comes from the saved system error number
inline constexpr int kErrRead = -131;
inline constexpr int kErrOpen = -163;
inline constexpr int kErrNameTooLong = -230;
inline constexpr int kErrNotAbsolute = -232;
inline constexpr int kErrNameCharacter = -239;
inline constexpr int kErrNoConfiguration = -240;
inline constexpr int kErrFileExtension = -260;
inline constexpr int kErrInterface = -266;  // a window part or interface file is missing
inline constexpr int kErrIcon = -274;
inline constexpr int kErrRefused = -297;  // the operator said no
inline constexpr int kErrTextTooLong = -333;

// Stored programs and libraries
inline constexpr int kErrNoRecordThere = -11;
inline constexpr int kErrCommandFile = -12;  // also: a head or library can't be written
inline constexpr int kErrLabelFile = -16;
inline constexpr int kErrTextFile = -35;
inline constexpr int kErrTooManyLevels = -38;
inline constexpr int kErrNameReference = -79;
inline constexpr int kErrTooManyNames = -155;
inline constexpr int kErrNotOpen = -160;
inline constexpr int kErrBlockFile = -198;
inline constexpr int kErrBlockText = -199;
inline constexpr int kErrNoSuchLine = -218;
inline constexpr int kErrTooManyPrograms = -235;
inline constexpr int kErrSection = -242;
inline constexpr int kErrLibraryOpen = -243;
inline constexpr int kErrLibraryHead = -245;
inline constexpr int kErrLibraryTable = -246;
inline constexpr int kErrInLibrary = -249;  // can't be written
inline constexpr int kErrNoProgram = -250;
inline constexpr int kErrNoProgramName = -256;
inline constexpr int kErrScanNameTooLong = -332;

// Geometry and hits
inline constexpr int kErrDegenerate = -18;
inline constexpr int kErrNoHit = -20;
inline constexpr int kErrTooManyHits = -103;
inline constexpr int kErrNoHits = -104;

// Running
inline constexpr int kErrTimeOut = -82;
inline constexpr int kErrCompensation = -83;
inline constexpr int kErrAttach = -84;       // a segment, semaphore or queue of the instance
inline constexpr int kErrServo = -128;       // recoverable; the text is the current servo error
inline constexpr int kErrNotOffered = -129;  // by this controller
inline constexpr int kErrServoFatal = -139;
inline constexpr int kJumped = -168;  // execution goes on elsewhere: success for the caller
inline constexpr int kErrAborted = -197;
inline constexpr int kErrFatal = -200;  // the text is the latest entry of the error history
inline constexpr int kErrWrongReply = -227;
inline constexpr int kErrNoMessage = -228;
inline constexpr int kErrServerKey = -229;
inline constexpr int kPassEnds = -219;  // ends an execution pass quietly

// Codes below this are warnings; their text is that of code + 1000.
inline constexpr int kLowestError = -999;

}  // namespace qt7
