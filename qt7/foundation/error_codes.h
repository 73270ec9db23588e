// Every result code of the system. 0 is success; the operator's text for a code is GetError(code),
// from data/texts/errors.txt. A code has this one name, wherever it is used.
#pragma once

namespace qt7 {

inline constexpr int kOk = 0;

// The language
inline constexpr int kErrGeneral = -1;  // nothing more is known
inline constexpr int kErrAwaitsMoreLines = -2;
inline constexpr int kErrSyntax = -3;
inline constexpr int kErrNoSuchSwitch = -5;
inline constexpr int kErrLabelCharacter = -6;
inline constexpr int kErrNoCommand = -7;
inline constexpr int kErrNoOption = -8;
inline constexpr int kErrTooManyArguments = -24;
inline constexpr int kErrTextForNumber = -26;
inline constexpr int kErrNoLabel = -27;
inline constexpr int kErrExtension = -30;  // no such value behind the point
inline constexpr int kErrLabelMissing = -32;
inline constexpr int kErrNoEqualsSign = -34;
inline constexpr int kErrArgumentNotGiven = -41;
inline constexpr int kErrRelation = -42;
inline constexpr int kErrIndexExpression = -44;
inline constexpr int kErrStandardFeature = -45;  // also for reserved and function names
inline constexpr int kErrNoHandler = -46;
inline constexpr int kErrArgumentEmpty = -47;  // left to be supplied by the operator
inline constexpr int kErrAutoArgumentEmpty = -48;
inline constexpr int kErrBelowRange = -76;
inline constexpr int kErrAboveRange = -77;
inline constexpr int kErrNoSuchArgument = -78;
inline constexpr int kErrNameReference = -79;  // to an argument of a subroutine
inline constexpr int kErrTextTooLongForVariable = -89;
inline constexpr int kErrBadRequest = -110;
inline constexpr int kErrAutoArgumentMark = -114;
inline constexpr int kErrNoSuchValue = -130;  // also: it can't be written, or isn't valid here
inline constexpr int kErrArgumentsNeeded = -154;
inline constexpr int kErrNotAText = -164;
inline constexpr int kErrQuotedText = -166;
inline constexpr int kErrTooLong = -170;
inline constexpr int kErrReservedFound = -216;  // the "yes" of the name checks
inline constexpr int kErrNotReserved = -217;
inline constexpr int kErrSubscript = -224;  // of a name or of a memory cell
inline constexpr int kErrIndirection = -278;
inline constexpr int kErrIndexRange = -313;
inline constexpr int kErrBrackets = -315;
inline constexpr int kErrTextTooLong = -333;
inline constexpr int kErrConditionInCondition = -380;
inline constexpr int kErrPromptInCondition = -381;
inline constexpr int kErrIsVariable = -387;  // a plain numeric variable has this name
inline constexpr int kErrOnlyVariables = -389;

// Calculations
inline constexpr int kErrDivision = -61;
inline constexpr int kErrPower = -62;
inline constexpr int kErrSine = -63;
inline constexpr int kErrCosine = -64;
inline constexpr int kErrTangent = -65;
inline constexpr int kErrArcCosine = -66;
inline constexpr int kErrArcSine = -67;
inline constexpr int kErrArcTangent = -68;
inline constexpr int kErrRootArgument = -69;
inline constexpr int kErrRoot = -70;
inline constexpr int kErrLog = -71;
inline constexpr int kErrLog10 = -72;
inline constexpr int kErrExponential = -73;
inline constexpr int kErrExpression = -74;

// Where a command may stand
inline constexpr int kErrNoScanProgram = -39;  // the end of a scan in another kind of program
inline constexpr int kErrNotAllowedHere = -49;
inline constexpr int kErrOnlyElsewhere = -75;
inline constexpr int kErrOtherName = -80;  // the start command's label isn't the program's name
inline constexpr int kErrScanNotOpened = -81;
inline constexpr int kErrAfterEnd = -134;
inline constexpr int kErrNoEnd = -135;
inline constexpr int kErrNoStart = -136;
inline constexpr int kErrSecondEnd = -211;
inline constexpr int kErrSecondStart = -212;
inline constexpr int kErrLateStart = -213;
inline constexpr int kErrNoSubroutine = -214;
inline constexpr int kErrNoPartProgram = -215;
inline constexpr int kErrNoAlignmentProgram = -354;

// The command databases
inline constexpr int kErrCommandNumber = -176;
inline constexpr int kErrOptionNumber = -177;
inline constexpr int kErrArgumentNumber = -178;
inline constexpr int kErrSwitchNumber = -179;
inline constexpr int kErrRangeNumber = -180;
inline constexpr int kErrTextNumber = -187;
inline constexpr int kErrWordTooShort = -189;

// Memory, files and records
inline constexpr int kErrNothingThere = -20;  // no hit, unread command, open loop or error label
inline constexpr int kErrNoMemory = -22;
inline constexpr int kErrEndOfFile = -23;
inline constexpr int kErrSeek = -28;
inline constexpr int kErrNoFeature = -29;
inline constexpr int kErrFeatureWrite = -33;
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
inline constexpr int kErrFileLine = -105;  // a line of a text file can't be understood
inline constexpr int kErrSystem = -113;    // the text comes from the saved system error number
inline constexpr int kErrRead = -131;
inline constexpr int kErrOpen = -163;
inline constexpr int kErrNameTooLong = -230;
inline constexpr int kErrPathNotAllowed = -231;
inline constexpr int kErrNotAbsolute = -232;
inline constexpr int kErrNameCharacter = -239;
inline constexpr int kErrNoConfiguration = -240;
inline constexpr int kErrFileExtension = -260;
inline constexpr int kErrRefused = -297;      // the operator said no
inline constexpr int kErrWithOwnText = -357;  // the text was put together where the error arose

// Devices and ports
inline constexpr int kErrNotOpen = -160;  // device, plot or library
inline constexpr int kErrOpenAlready = -161;
inline constexpr int kErrTooManyOpen = -162;
inline constexpr int kErrWrongDirection = -169;  // reading what is open for writing, or the reverse
inline constexpr int kErrFixedDevice = -238;
inline constexpr int kErrDisplay = -319;
inline constexpr int kErrPortClosed = -350;
inline constexpr int kErrPortWrite = -351;
inline constexpr int kErrPortRead = -352;
inline constexpr int kErrInputNoNumber = -390;
inline constexpr int kErrInputTooShort = -391;
inline constexpr int kErrPlotBeingWritten = -392;
inline constexpr int kErrNoPlotMenu = -399;

// Stored programs and libraries
inline constexpr int kErrNoRecordThere = -11;
inline constexpr int kErrCommandFile = -12;  // also: a head or library can't be written
inline constexpr int kErrLabelFile = -16;
inline constexpr int kErrTextFile = -35;
inline constexpr int kErrTooManyLevels = -38;
inline constexpr int kErrBlockFile = -198;  // also: the tool rack is unknown
inline constexpr int kErrBlockText = -199;
inline constexpr int kErrNoSuchLine = -218;
inline constexpr int kErrBlockIncomplete = -225;
inline constexpr int kErrSection = -242;
inline constexpr int kErrLibraryOpen = -243;
inline constexpr int kErrLibraryWrite = -244;
inline constexpr int kErrLibraryHead = -245;
inline constexpr int kErrLibraryTable = -246;
inline constexpr int kErrLibraryPut = -247;
inline constexpr int kErrLibraryGet = -248;
inline constexpr int kErrInLibrary = -249;  // can't be written
inline constexpr int kErrNoProgram = -250;
inline constexpr int kErrNoProgramName = -256;

// Scripts of the tools
inline constexpr int kErrNoScript = -251;
inline constexpr int kErrNoDirectoryCode = -252;
inline constexpr int kErrDirectoryCode = -253;
inline constexpr int kErrNoDirectory = -254;  // or no part
inline constexpr int kErrNoLibraryName = -255;
inline constexpr int kErrNothingReady = -257;

// Hits and fits
inline constexpr int kErrLevelsTooClose = -4;  // for the tip, in a pattern of hits
inline constexpr int kErrDegenerate = -18;
inline constexpr int kErrHitBufferLock = -40;
inline constexpr int kErrTooFewHits = -50;
inline constexpr int kErrLineFit = -52;  // also: two points give no direction
inline constexpr int kErrPlaneFit = -53;
inline constexpr int kErrCircleFit = -54;
inline constexpr int kErrSphereFit = -55;
inline constexpr int kErrConeFit = -56;
inline constexpr int kErrCylinderFit = -57;
inline constexpr int kErrFileCollectsHits = -101;
inline constexpr int kErrBeyondLastHit = -102;
inline constexpr int kErrTooManyHits = -103;
inline constexpr int kErrNoHits = -104;
inline constexpr int kErrSlotFit = -259;
inline constexpr int kErrFeatureIsInner = -347;
inline constexpr int kErrFeatureIsOuter = -348;
inline constexpr int kErrCornerOrder = -353;
inline constexpr int kErrNoHoleDirection = -372;
inline constexpr int kErrHitNeedsTouchProbe = -374;
inline constexpr int kErrNotGenerated = -377;  // for this kind of feature
inline constexpr int kErrPlaneNeeded = -378;
inline constexpr int kErrFirstDirection = -379;
inline constexpr int kErrCornersTooClose = -382;
inline constexpr int kErrSlotArguments = -386;
inline constexpr int kErrMissingHits = -388;    // the move has ended
inline constexpr int kErrProbeTooLarge = -393;  // for the inner feature
inline constexpr int kErrNoPlaneDirection = -401;
inline constexpr int kErrDirectionNeeded = -405;
inline constexpr int kErrNotMeasured = -430;  // in this run; its text follows the name

// Constructions and alignments
inline constexpr int kErrSymmetryLine = -58;
inline constexpr int kErrSymmetryPlane = -59;
inline constexpr int kErrNoDirection = -86;
inline constexpr int kErrNoPosition = -87;
inline constexpr int kErrFeatureKind = -106;  // the named record can't be used here
inline constexpr int kErrLinesMeet = -140;
inline constexpr int kErrLineCircle = -141;
inline constexpr int kErrLinePlane = -142;
inline constexpr int kErrCircles = -143;
inline constexpr int kErrCirclePlane = -144;
inline constexpr int kErrPlaneCone = -145;
inline constexpr int kErrPlaneSphere = -146;
inline constexpr int kErrPlanes = -147;
inline constexpr int kErrPlaneCylinder = -148;
inline constexpr int kErrAxesParallel = -149;
inline constexpr int kErrAngle = -150;
inline constexpr int kErrPerpendicular = -151;
inline constexpr int kErrPointOnLine = -152;
inline constexpr int kErrFeaturesDontFit = -153;
inline constexpr int kErrFrame = -157;
inline constexpr int kErrAxisCompleted = -158;
inline constexpr int kErrAxisTwice = -159;
inline constexpr int kErrLineDirection = -287;
inline constexpr int kErrPlaneNormal = -288;
inline constexpr int kErrProjectLine = -289;
inline constexpr int kErrGauge = -290;
inline constexpr int kErrDistancePoints = -291;
inline constexpr int kErrDistancePointAxis = -292;
inline constexpr int kErrDistancePointPlane = -293;
inline constexpr int kErrDistanceAxisPlane = -294;
inline constexpr int kErrDistanceAxes = -295;
inline constexpr int kErrDistancePlanes = -296;

// Alignment programs and their nominal points
inline constexpr int kErrAlignmentActive = -190;
inline constexpr int kErrFeatureMissing = -193;  // its text is followed by the name
inline constexpr int kErrNoAlignmentCommand = -355;
inline constexpr int kErrNominalItem = -358;
inline constexpr int kErrNominalGroup = -359;
inline constexpr int kErrNominalFeature = -360;
inline constexpr int kErrNominalField = -361;
inline constexpr int kErrNominalHeader = -362;
inline constexpr int kErrNominalLetter = -363;
inline constexpr int kErrNominalColumn = -364;
inline constexpr int kErrNominalTooFew = -365;
inline constexpr int kErrNoNominals = -366;
inline constexpr int kErrNominalEmptyLine = -367;
inline constexpr int kErrNominalValue = -368;
inline constexpr int kErrNominalSameAxis = -369;
inline constexpr int kErrAlignmentNeedsDcc = -370;
inline constexpr int kErrAlignmentLostLine = -371;

// Tips and tools
inline constexpr int kErrNoTouchProbe = -25;
inline constexpr int kErrOtherProbe = -36;  // the tip was qualified for another one
inline constexpr int kErrOtherWrist = -37;
inline constexpr int kErrReferenceDiameter = -107;  // hasn't been entered
inline constexpr int kErrReferenceOffset = -108;
inline constexpr int kErrNoTip = -109;
inline constexpr int kErrNoRack = -201;
inline constexpr int kErrRackCancelled = -202;
inline constexpr int kErrRackAnswer = -203;
inline constexpr int kErrRackStuck = -204;  // the door or slide didn't arrive
inline constexpr int kErrNotInRack = -206;
inline constexpr int kErrNoReference = -298;    // neither diameter nor offset
inline constexpr int kErrSphereLocated = -375;  // already
inline constexpr int kErrTipRecord = -423;

// The machine
inline constexpr int kErrRewind = -9;  // of the ring of commands
inline constexpr int kErrNoDcc = -14;  // the machine can't move by itself
inline constexpr int kErrRingFull = -19;
inline constexpr int kErrRingLock = -21;
inline constexpr int kErrTimeOut = -82;
inline constexpr int kErrCompensation = -83;
inline constexpr int kErrCompensationData = -111;
inline constexpr int kErrBeyondX = -120;  // outside the machine's travel
inline constexpr int kErrBeyondY = -121;
inline constexpr int kErrBeyondZ = -122;
inline constexpr int kErrWristA = -123;  // beyond what the head can reach
inline constexpr int kErrWristB = -124;
inline constexpr int kErrMissedTouch = -125;
inline constexpr int kErrDeadZone = -126;  // of the rotary table
inline constexpr int kErrMessagesGone = -127;
inline constexpr int kErrServo = -128;       // recoverable; the text is the current servo error
inline constexpr int kErrNotOffered = -129;  // by this controller
inline constexpr int kErrTableAxis = -132;
inline constexpr int kErrServoFatal = -139;
inline constexpr int kErrLearnRelativeTurn = -156;
inline constexpr int kErrNotHomed = -310;
inline constexpr int kErrNoWrist = -311;
inline constexpr int kErrNoTable = -312;
inline constexpr int kErrNotReached = -314;
inline constexpr int kErrCompensationReload = -342;
inline constexpr int kErrTableByHand = -406;
inline constexpr int kErrTableAngleNeeded = -407;

// Scans and contours
inline constexpr int kErrNoScanName = -210;
inline constexpr int kErrNoScanOpen = -316;  // also: the scan's file is full
inline constexpr int kErrSameScanName = -317;
inline constexpr int kErrScanNotInStep = -318;
inline constexpr int kErrNoContourProgram = -320;
inline constexpr int kErrContourOutput = -321;
inline constexpr int kErrContourRead = -322;
inline constexpr int kErrContourPoints = -323;
inline constexpr int kErrContourScans = -324;
inline constexpr int kErrContourResult = -325;
inline constexpr int kErrContourWrite = -326;
inline constexpr int kErrContourTask = -327;
inline constexpr int kErrContourDrawing = -328;
inline constexpr int kErrContourUnknown = -329;
inline constexpr int kErrNoEarlierValue = -330;
inline constexpr int kErrScanNameTooLong = -332;
inline constexpr int kErrSpacing = -334;
inline constexpr int kErrAllSpacings = -335;
inline constexpr int kErrContourLicence = -394;
inline constexpr int kErrNoContinuousScan = -422;

// Drawings
inline constexpr int kErrDrawingRead = -383;
inline constexpr int kErrDrawingTranslation = -384;
inline constexpr int kErrDrawingEmpty = -385;
inline constexpr int kErrDrawingCycle = -418;

// Reports, statistics and sorting
inline constexpr int kErrOutOfTolerance = -88;
inline constexpr int kErrStatisticsChart = -137;
inline constexpr int kErrStatisticsNotOpen = -138;
inline constexpr int kErrNoStatistics = -258;
inline constexpr int kErrNewPartMode = -373;
inline constexpr int kErrStatisticsVersion = -402;
inline constexpr int kErrStatisticsExceptions = -403;
inline constexpr int kErrStatisticsValues = -404;
inline constexpr int kErrTooFewToSort = -408;
inline constexpr int kErrSortOrder = -409;
inline constexpr int kErrStartAboveEnd = -410;
inline constexpr int kErrStartBelowEnd = -411;

// Memory cells and other stations
inline constexpr int kErrCellBank = -220;
inline constexpr int kErrCellFunction = -221;
inline constexpr int kErrCellOperation = -222;
inline constexpr int kErrCellValue = -223;
inline constexpr int kErrCellLock = -226;
inline constexpr int kErrStationTable = -396;

// Running
inline constexpr int kErrAttach = -84;       // a segment, semaphore or queue of the instance
inline constexpr int kJumped = -168;         // execution goes on elsewhere: success for the caller
inline constexpr int kErrOtherLevel = -172;  // the error label belongs to a calling program
inline constexpr int kErrProgramChanging = -196;
inline constexpr int kErrAborted = -197;
inline constexpr int kErrFatal = -200;  // the text is the latest entry of the error history
inline constexpr int kPassEnds = -219;  // ends an execution pass quietly
inline constexpr int kErrPaused = -308;
inline constexpr int kScanEnded = -331;  // by the operator
inline constexpr int kErrProgramChanged = -343;
inline constexpr int kErrSubroutineExit = -349;  // it ended with a text for its caller

// The message server
inline constexpr int kErrWrongReply = -227;
inline constexpr int kErrNoMessage = -228;
inline constexpr int kErrServerKey = -229;
inline constexpr int kErrAlreadyRunning = -299;
inline constexpr int kErrNoReceiver = -300;
inline constexpr int kErrCannotStart = -301;
inline constexpr int kErrUnknownRequest = -302;
inline constexpr int kErrRequestRefused = -303;
inline constexpr int kErrPrintQueue = -304;
inline constexpr int kErrNotOwner = -305;
inline constexpr int kErrProcessEnded = -306;
inline constexpr int kErrServerBusy = -344;
inline constexpr int kErrSenderRefused = -345;

// Windows and their lists
inline constexpr int kErrTooManyNames = -155;
inline constexpr int kErrDirectoryListFull = -234;
inline constexpr int kErrListFull = -235;
inline constexpr int kErrDirectoryRead = -236;
inline constexpr int kErrFeatureListFull = -237;
inline constexpr int kErrListFile = -241;
inline constexpr int kErrInterface = -266;  // a window part or interface file is missing
inline constexpr int kErrNoSuchList = -273;
inline constexpr int kErrIcon = -274;
inline constexpr int kErrListEmpty = -279;
inline constexpr int kErrTooManyScreens = -280;
inline constexpr int kErrBaseScreen = -281;  // it can't be left
inline constexpr int kErrTooManyPalettes = -282;

// Menus and macros
inline constexpr int kErrMenuColour = -261;
inline constexpr int kErrMenuFull = -262;
inline constexpr int kErrTooManyMenus = -263;
inline constexpr int kErrMenuStillOpen = -264;
inline constexpr int kErrNoMenuOpen = -265;
inline constexpr int kErrNoVariable = -267;
inline constexpr int kErrVariableReadOnly = -268;
inline constexpr int kErrInputNotOffered = -270;
inline constexpr int kErrSelectFull = -271;
inline constexpr int kErrMultiFull = -272;
inline constexpr int kErrNoEndIf = -275;
inline constexpr int kErrNoEndSwitch = -276;
inline constexpr int kErrNoCase = -277;
inline constexpr int kErrVariableUnreadable = -283;
inline constexpr int kErrNoMultipleChoice = -284;
inline constexpr int kErrFeatureOpen = -285;
inline constexpr int kErrNoProgramCommand = -286;
inline constexpr int kErrGlobalVariable = -336;
inline constexpr int kErrNoClosingBrace = -337;
inline constexpr int kErrNothingTyped = -338;
inline constexpr int kErrNotKeyed = -339;
inline constexpr int kErrNotForMenu = -340;
inline constexpr int kErrMacroStuck = -341;

// Codes below this are warnings; their text is that of code + 1000.
inline constexpr int kLowestError = -999;
constexpr bool is_warning(int code) { return code < kLowestError; }
constexpr int as_warning(int error) { return error - 1000; }
constexpr int as_error(int code) { return is_warning(code) ? code + 1000 : code; }

// Events, which reach those who wait in the same way as results.
inline constexpr int kShowLastStatus = -346;
inline constexpr int kNoEvent = -1307;
inline constexpr int kAskPause = as_warning(kErrPaused);
inline constexpr int kAskContinue = -1309;
inline constexpr int kStopAndAbort = -1310;
inline constexpr int kAbortFromPause = as_warning(kErrAborted);
inline constexpr int kScanDone = as_warning(kScanEnded);

}  // namespace qt7
