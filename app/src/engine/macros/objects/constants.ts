// The named constants of the object model, such as xlUp, with the values that macros everywhere count on. A family
// stands on a line; where two names of a line have one value, both are written.
import type { MacroValue } from '../language/index.ts'

const TABLE = `
xlUp -4162 xlDown -4121 xlToLeft -4159 xlToRight -4161
xlLeft -4131 xlCenter -4108 xlRight -4152 xlGeneral 1 xlJustify -4130 xlTop -4160 xlBottom -4107 xlDistributed -4117 xlCenterAcrossSelection 7 xlFill 5
xlHAlignLeft -4131 xlHAlignCenter -4108 xlHAlignRight -4152 xlHAlignGeneral 1 xlHAlignJustify -4130 xlHAlignDistributed -4117 xlHAlignCenterAcrossSelection 7 xlHAlignFill 5
xlVAlignTop -4160 xlVAlignCenter -4108 xlVAlignBottom -4107 xlVAlignJustify -4130 xlVAlignDistributed -4117
xlContext -5002 xlLTR -5003 xlRTL -5004
xlContinuous 1 xlDash -4115 xlDot -4118 xlDouble -4119 xlLineStyleNone -4142 xlNone -4142 xlDashDot 4 xlDashDotDot 5 xlSlantDashDot 13
xlHairline 1 xlThin 2 xlMedium -4138 xlThick 4
xlDiagonalDown 5 xlDiagonalUp 6 xlEdgeLeft 7 xlEdgeTop 8 xlEdgeBottom 9 xlEdgeRight 10 xlInsideVertical 11 xlInsideHorizontal 12
xlSolid 1 xlAutomatic -4105 xlColorIndexNone -4142 xlColorIndexAutomatic -4105
xlGray50 -4125 xlGray75 -4126 xlGray25 -4124 xlGray16 17 xlGray8 18 xlChecker 9 xlCrissCross 16 xlGrid 15 xlSemiGray75 10 xlLightDown 13 xlLightHorizontal 11 xlLightUp 14 xlLightVertical 12
xlPatternSolid 1 xlPatternNone -4142 xlPatternAutomatic -4105 xlPatternGray50 -4125 xlPatternGray75 -4126 xlPatternGray25 -4124 xlPatternGray16 17 xlPatternGray8 18 xlPatternLinearGradient 4000 xlPatternRectangularGradient 4001
xlPatternChecker 9 xlPatternCrissCross 16 xlPatternGrid 15 xlPatternSemiGray75 10 xlPatternLightDown 13 xlPatternLightHorizontal 11 xlPatternLightUp 14 xlPatternLightVertical 12 xlPatternDown -4121 xlPatternUp -4162 xlPatternHorizontal -4128 xlPatternVertical -4166
xlShiftDown -4121 xlShiftUp -4162 xlShiftToRight -4161 xlShiftToLeft -4159 xlFormatFromLeftOrAbove 0 xlFormatFromRightOrBelow 1
xlInsertDeleteCells 1 xlInsertEntireRows 2 xlOverwriteCells 0
xlPasteAll -4104 xlPasteValues -4163 xlPasteFormats -4122 xlPasteFormulas -4123 xlPasteColumnWidths 8 xlPasteValuesAndNumberFormats 12 xlPasteFormulasAndNumberFormats 11 xlPasteAllExceptBorders 7
xlPasteComments -4144 xlPasteValidation 6 xlPasteAllUsingSourceTheme 13 xlPasteAllMergingConditionalFormats 14
xlPasteSpecialOperationNone -4142 xlPasteSpecialOperationAdd 2 xlPasteSpecialOperationSubtract 3 xlPasteSpecialOperationMultiply 4 xlPasteSpecialOperationDivide 5
xlAdd 2 xlSubtract 3 xlMultiply 4 xlDivide 5
xlAscending 1 xlDescending 2 xlYes 1 xlNo 2 xlGuess 0 xlSortOnValues 0 xlSortOnCellColor 1 xlSortOnFontColor 2 xlSortOnIcon 3 xlSortNormal 0 xlSortTextAsNumbers 1 xlSortColumns 1 xlSortRows 2 xlSortLabels 2 xlSortValues 1
xlTopToBottom 1 xlLeftToRight 2 xlPinYin 1 xlStroke 2
xlAnd 1 xlOr 2 xlTop10Items 3 xlBottom10Items 4 xlTop10Percent 5 xlBottom10Percent 6 xlFilterValues 7 xlFilterCellColor 8 xlFilterFontColor 9 xlFilterIcon 10 xlFilterDynamic 11 xlFilterNoFill 12 xlFilterAutomaticFontColor 13 xlFilterNoIcon 14
xlFilterInPlace 1 xlFilterCopy 2
xlFilterToday 1 xlFilterYesterday 2 xlFilterTomorrow 3 xlFilterThisWeek 4 xlFilterLastWeek 5 xlFilterNextWeek 6 xlFilterThisMonth 7 xlFilterLastMonth 8 xlFilterNextMonth 9 xlFilterThisQuarter 10 xlFilterLastQuarter 11 xlFilterNextQuarter 12
xlFilterThisYear 13 xlFilterLastYear 14 xlFilterNextYear 15 xlFilterYearToDate 16 xlFilterAboveAverage 33 xlFilterBelowAverage 34
xlValues -4163 xlFormulas -4123 xlFormulas2 -4185 xlComments -4144 xlCommentsThreaded -4184 xlWhole 1 xlPart 2 xlByRows 1 xlByColumns 2 xlNext 1 xlPrevious 2 xlReplaceFormula 0 xlReplaceFormula2 1
xlCellTypeBlanks 4 xlCellTypeConstants 2 xlCellTypeFormulas -4123 xlCellTypeLastCell 11 xlCellTypeVisible 12 xlCellTypeComments -4144 xlCellTypeAllFormatConditions -4172 xlCellTypeSameFormatConditions -4173 xlCellTypeAllValidation -4174 xlCellTypeSameValidation -4175
xlLastCell 11 xlVisible 12 xlBlanks 4 xlConstants 2 xlNumbers 1 xlTextValues 2 xlLogical 4 xlErrors 16
xlCalculationAutomatic -4105 xlCalculationManual -4135 xlCalculationSemiautomatic 2 xlManual -4135 xlSemiautomatic 2 xlDone 0 xlCalculating 1 xlPending 2
xlA1 1 xlR1C1 -4150 xlAbsolute 1 xlAbsRowRelColumn 2 xlRelRowAbsColumn 3 xlRelative 4
xlSheetVisible -1 xlSheetHidden 0 xlSheetVeryHidden 2 xlWorksheet -4167 xlWBATWorksheet -4167 xlChart -4109 xlWBATChart -4109 xlDialogSheet -4116
xlFillDefault 0 xlFillCopy 1 xlFillSeries 2 xlFillFormats 3 xlFillValues 4 xlFillDays 5 xlFillWeekdays 6 xlFillMonths 7 xlFillYears 8 xlLinearTrend 9 xlGrowthTrend 10 xlFlashFill 11
xlRows 1 xlColumns 2 xlLinear -4132 xlGrowth 2 xlChronological 3 xlAutoFill 4 xlDay 1 xlWeekday 2 xlMonth 3 xlYear 4
xlUnderlineStyleNone -4142 xlUnderlineStyleSingle 2 xlUnderlineStyleDouble -4119 xlUnderlineStyleSingleAccounting 4 xlUnderlineStyleDoubleAccounting 5
xlThemeColorDark1 1 xlThemeColorLight1 2 xlThemeColorDark2 3 xlThemeColorLight2 4 xlThemeColorAccent1 5 xlThemeColorAccent2 6 xlThemeColorAccent3 7 xlThemeColorAccent4 8 xlThemeColorAccent5 9 xlThemeColorAccent6 10 xlThemeColorHyperlink 11 xlThemeColorFollowedHyperlink 12
xlThemeFontNone 0 xlThemeFontMajor 1 xlThemeFontMinor 2
xlValidateInputOnly 0 xlValidateWholeNumber 1 xlValidateDecimal 2 xlValidateList 3 xlValidateDate 4 xlValidateTime 5 xlValidateTextLength 6 xlValidateCustom 7
xlValidAlertStop 1 xlValidAlertWarning 2 xlValidAlertInformation 3 xlIMEModeNoControl 0
xlBetween 1 xlNotBetween 2 xlEqual 3 xlNotEqual 4 xlGreater 5 xlLess 6 xlGreaterEqual 7 xlLessEqual 8
xlCellValue 1 xlExpression 2 xlColorScale 3 xlDatabar 4 xlTop10 5 xlIconSets 6 xlUniqueValues 8 xlTextString 9 xlBlanksCondition 10 xlTimePeriod 11 xlAboveAverageCondition 12 xlNoBlanksCondition 13 xlErrorsCondition 16 xlNoErrorsCondition 17
xlContains 0 xlDoesNotContain 1 xlBeginsWith 2 xlEndsWith 3 xlUnique 0 xlDuplicate 1 xlTop10Top 1 xlTop10Bottom 0
xlAboveAverage 0 xlBelowAverage 1 xlEqualAboveAverage 2 xlEqualBelowAverage 3 xlAboveStdDev 4 xlBelowStdDev 5
xlToday 0 xlYesterday 1 xlLast7Days 2 xlThisWeek 3 xlLastWeek 4 xlLastMonth 5 xlTomorrow 6 xlNextWeek 7 xlNextMonth 8 xlThisMonth 9
xlConditionValueNone -1 xlConditionValueNumber 0 xlConditionValueLowestValue 1 xlConditionValueHighestValue 2 xlConditionValuePercent 3 xlConditionValueFormula 4 xlConditionValuePercentile 5 xlConditionValueAutomaticMin 6 xlConditionValueAutomaticMax 7
xlDataBarFillSolid 0 xlDataBarFillGradient 1 xlDataBarBorderNone 0 xlDataBarBorderSolid 1 xlDataBarAxisAutomatic 0 xlDataBarAxisMidpoint 1 xlDataBarAxisNone 2 xlDataBarColor 0 xlDataBarSameAsPositive 1
xl3Arrows 1 xl3ArrowsGray 2 xl3Flags 3 xl3TrafficLights1 4 xl3TrafficLights2 5 xl3Signs 6 xl3Symbols 7 xl3Symbols2 8 xl4Arrows 9 xl4ArrowsGray 10 xl4RedToBlack 11 xl4CRV 12 xl4TrafficLights 13 xl5Arrows 14 xl5ArrowsGray 15 xl5CRV 16 xl5Quarters 17 xl3Stars 18 xl3Triangles 19 xl5Boxes 20
xlErrDiv0 2007 xlErrNA 2042 xlErrName 2029 xlErrNull 2000 xlErrNum 2036 xlErrRef 2023 xlErrValue 2015
xlUpward -4171 xlDownward -4170 xlHorizontal -4128 xlVertical -4166
xlLandscape 2 xlPortrait 1 xlDownThenOver 1 xlOverThenDown 2 xlPrintNoComments -4142 xlPrintSheetEnd 1 xlPrintInPlace 16 xlPrintErrorsDisplayed 0 xlPrintErrorsBlank 1 xlPrintErrorsDash 2 xlPrintErrorsNA 3
xlPaperLetter 1 xlPaperLetterSmall 2 xlPaperTabloid 3 xlPaperLedger 4 xlPaperLegal 5 xlPaperStatement 6 xlPaperExecutive 7 xlPaperA3 8 xlPaperA4 9 xlPaperA4Small 10 xlPaperA5 11 xlPaperB4 12 xlPaperB5 13 xlPaperFolio 14 xlPaperUser 256
xlNormalView 1 xlPageBreakPreview 2 xlPageLayoutView 3 xlPageBreakAutomatic -4105 xlPageBreakManual -4135 xlPageBreakNone -4142 xlPageBreakFull 1 xlPageBreakPartial 2
xlNormal -4143 xlMaximized -4137 xlMinimized -4140
xlOpenXMLWorkbook 51 xlOpenXMLWorkbookMacroEnabled 52 xlWorkbookDefault 51 xlCSV 6 xlExcel8 56 xlExcel12 50 xlOpenXMLTemplate 54 xlOpenXMLTemplateMacroEnabled 53 xlOpenXMLAddIn 55 xlOpenXMLStrictWorkbook 61 xlOpenDocumentSpreadsheet 60
xlWorkbookNormal -4143 xlCSVUTF8 62 xlCSVWindows 23 xlCSVMSDOS 24 xlCSVMac 22 xlTextWindows 20 xlTextMSDOS 21 xlTextMac 19 xlTextPrinter 36 xlCurrentPlatformText -4158 xlUnicodeText 42 xlHtml 44 xlWebArchive 45 xlXMLSpreadsheet 46 xlAddIn 18 xlAddIn8 18 xlTemplate 17 xlTemplate8 17
xlTypePDF 0 xlTypeXPS 1 xlQualityStandard 0 xlQualityMinimum 1 xlNoChange 1 xlShared 2 xlExclusive 3 xlLocalSessionChanges 2 xlUserResolution 1 xlOtherSessionChanges 3
xlSrcExternal 0 xlSrcRange 1 xlSrcXml 2 xlSrcQuery 3 xlSrcModel 4 xlRangeValueDefault 10 xlRangeValueXMLSpreadsheet 11
xlTotalsCalculationNone 0 xlTotalsCalculationSum 1 xlTotalsCalculationAverage 2 xlTotalsCalculationCount 3 xlTotalsCalculationCountNums 4 xlTotalsCalculationMin 5 xlTotalsCalculationMax 6 xlTotalsCalculationStdDev 7 xlTotalsCalculationVar 8 xlTotalsCalculationCustom 9
xlDelimited 1 xlFixedWidth 2 xlDoubleQuote 1 xlSingleQuote 2 xlTextQualifierDoubleQuote 1 xlTextQualifierSingleQuote 2 xlTextQualifierNone -4142
xlGeneralFormat 1 xlTextFormat 2 xlMDYFormat 3 xlDMYFormat 4 xlYMDFormat 5 xlMYDFormat 6 xlDYMFormat 7 xlYDMFormat 8 xlSkipColumn 9 xlEMDFormat 10 xlMSDOS 3 xlMacintosh 1 xlWindows 2
xlSum -4157 xlCount -4112 xlCountNums -4113 xlAverage -4106 xlMax -4136 xlMin -4139 xlProduct -4149 xlStDev -4155 xlStDevP -4156 xlVar -4164 xlVarP -4165 xlUnknown 1000 xlDistinctCount 11
xlDatabase 1 xlExternal 2 xlConsolidation 3 xlScenario 4 xlPivotTable -4148
xlHidden 0 xlRowField 1 xlColumnField 2 xlPageField 3 xlDataField 4 xlCompactRow 0 xlTabularRow 1 xlOutlineRow 2 xlRepeatLabels 2 xlDoNotRepeatLabels 1 xlAtTop 1 xlAtBottom 2
xlPivotTableVersion10 1 xlPivotTableVersion11 2 xlPivotTableVersion12 3 xlPivotTableVersion14 4 xlPivotTableVersion15 5 xlPivotTableVersionCurrent -1 xlMissingItemsDefault -1 xlMissingItemsNone 0
xlPercentOf 3 xlPercentOfColumn 7 xlPercentOfRow 6 xlPercentOfTotal 8 xlNoAdditionalCalculation -4143 xlRunningTotal 5 xlDifferenceFrom 2 xlPercentDifferenceFrom 4 xlIndex 9
xlScreen 1 xlPrinter 2 xlPicture -4147 xlBitmap 2 xlMoveAndSize 1 xlMove 2 xlFreeFloating 3
xlCopy 1 xlCut 2 xlDefault -4143 xlWait 2 xlIBeam 3 xlNorthwestArrow 1 xlInterrupt 1 xlDisabled 0 xlErrorHandler 2
xlNoSelection -4142 xlNoRestrictions 0 xlUnlockedCells 1 xlSummaryAbove 0 xlSummaryBelow 1 xlSummaryOnLeft -4131 xlSummaryOnRight -4152
xlCountryCode 1 xlCountrySetting 2 xlDecimalSeparator 3 xlThousandsSeparator 4 xlListSeparator 5 xlDateSeparator 17 xlTimeSeparator 18 xlDateOrder 32 xl24HourClock 33 xlCurrencyCode 25
xlYearCode 19 xlMonthCode 20 xlDayCode 21 xlHourCode 22 xlMinuteCode 23 xlSecondCode 24 xlMonthLeadingZero 41 xlDayLeadingZero 42 xl4DigitYears 43 xlMDY 44 xlMetric 35
xlAbove 0 xlBelow 1 xlReadWrite 2 xlReadOnly 3 xlPlaceholders 2 xlHide 3 xlDisplayShapes -4104 xlNoIndicator 0 xlCommentAndIndicator 1 xlCommentIndicatorOnly -1
xlFilterAllDatesInPeriodQuarter1 17 xlFilterAllDatesInPeriodQuarter2 18 xlFilterAllDatesInPeriodQuarter3 19 xlFilterAllDatesInPeriodQuarter4 20 xlFilterAllDatesInPeriodJanuary 21 xlFilterAllDatesInPeriodFebruray 22 xlFilterAllDatesInPeriodMarch 23 xlFilterAllDatesInPeriodApril 24
xlFilterAllDatesInPeriodMay 25 xlFilterAllDatesInPeriodJune 26 xlFilterAllDatesInPeriodJuly 27 xlFilterAllDatesInPeriodAugust 28 xlFilterAllDatesInPeriodSeptember 29 xlFilterAllDatesInPeriodOctober 30 xlFilterAllDatesInPeriodNovember 31 xlFilterAllDatesInPeriodDecember 32
xlText -4158 xlSYLK 2 xlDIF 9 xlExcel5 39 xlExcel7 39 xlExcel9795 43 xlExcel4 33 xlDBF3 8 xlDBF4 11
xlEntirePage 1 xlAllTables 2 xlSpecifiedTables 3 xlWebFormattingAll 1 xlWebFormattingRTF 2 xlWebFormattingNone 3 xlPrompt 0 xlConstant 1 xlRange 2 xlODBCQuery 1 xlWebQuery 4 xlOLEDBQuery 5 xlTextImport 6
xlSourceWorkbook 0 xlSourceSheet 1 xlSourcePrintArea 2 xlSourceAutoFilter 3 xlSourceRange 4 xlSourceChart 5 xlSourcePivotTable 6 xlSourceQuery 7 xlHtmlStatic 0
xlCmdCube 1 xlCmdSql 2 xlCmdTable 3 xlCmdDefault 4 xlCmdList 5 xlExcelLinks 1 xlLinkTypeExcelLinks 1 xlUpdateLinksNever 2 xlUpdateLinksAlways 3
xlCategory 1 xlValue 2 xlSeriesAxis 3 xlPrimary 1 xlSecondary 2 xlMaximum 2 xlMinimum 4 xlCross 4 xlInside 2 xlOutside 3
xlLegendPositionTop -4160 xlLegendPositionBottom -4107 xlLegendPositionLeft -4131 xlLegendPositionRight -4152 xlLegendPositionCorner 2
xlTickMarkNone -4142 xlTickMarkInside 2 xlTickMarkOutside 3 xlTickMarkCross 4 xlAxisCrossesAutomatic -4105 xlAxisCrossesMinimum 4 xlAxisCrossesMaximum 2 xlAxisCrossesCustom -4114
xlLocationAsNewSheet 1 xlLocationAsObject 2 xlLocationAutomatic 3 xlNotPlotted 1 xlZero 2 xlInterpolated 3 xlDataLabelsShowNone -4142 xlDataLabelsShowValue 2 xlDataLabelsShowPercent 3 xlDataLabelsShowLabel 4 xlDataLabelsShowLabelAndPercent 5
xlBoth 1 xlPlusValues 2 xlMinusValues 3 xlCap 1 xlNoCap 2 xlErrorBarTypeCustom -4114 xlErrorBarTypeFixedValue 1 xlErrorBarTypePercent 2 xlErrorBarTypeStDev -4155 xlErrorBarTypeStError 4
xlTickLabelPositionNone -4142 xlTickLabelPositionLow -4134 xlTickLabelPositionHigh -4127 xlTickLabelPositionNextToAxis 4 xlLow -4134 xlHigh -4127 xlNextToAxis 4
xlArea 1 xlLine 4 xlPie 5 xlColumnClustered 51 xlColumnStacked 52 xlColumnStacked100 53 xl3DColumn -4100 xl3DColumnClustered 54 xl3DColumnStacked 55 xlBarClustered 57 xlBarStacked 58 xlBarStacked100 59 xl3DBarClustered 60
xlLineStacked 63 xlLineStacked100 64 xlLineMarkers 65 xlLineMarkersStacked 66 xl3DLine -4101 xlPieExploded 69 xl3DPie -4102 xlPieOfPie 68 xlBarOfPie 71 xlDoughnut -4120 xlDoughnutExploded 80 xlAreaStacked 76 xlAreaStacked100 77 xl3DArea -4098
xlXYScatter -4169 xlXYScatterLines 74 xlXYScatterLinesNoMarkers 75 xlXYScatterSmooth 72 xlXYScatterSmoothNoMarkers 73 xlRadar -4151 xlRadarMarkers 81 xlRadarFilled 82 xlBubble 15 xlSurface 83 xlStockHLC 88 xlStockOHLC 89
xlMarkerStyleNone -4142 xlMarkerStyleAutomatic -4105 xlMarkerStyleCircle 8 xlMarkerStyleSquare 1 xlMarkerStyleDiamond 2 xlMarkerStyleTriangle 3 xlMarkerStyleX -4168 xlMarkerStyleStar 5 xlMarkerStylePlus 9 xlMarkerStyleDash -4115 xlMarkerStyleDot -4118
xlLabelPositionCenter -4108 xlLabelPositionAbove 0 xlLabelPositionBelow 1 xlLabelPositionLeft -4131 xlLabelPositionRight -4152 xlLabelPositionOutsideEnd 2 xlLabelPositionInsideEnd 3 xlLabelPositionInsideBase 4 xlLabelPositionBestFit 5
xlPolynomial 3 xlExponential 5 xlLogarithmic -4133 xlPower 4 xlMovingAvg 6 xlScaleLinear -4132 xlScaleLogarithmic -4133 xlDays 0 xlMonths 1 xlYears 2
xlButtonControl 0 xlCheckBox 1 xlDropDown 2 xlEditBox 3 xlGroupBox 4 xlLabel 5 xlListBox 6 xlOptionButton 7 xlScrollBar 8 xlSpinner 9 xlOn 1 xlOff -4146 xlMixed 2 xlExtended 3 xlSimple -4154
xlFunction 1 xlCommand 2 xlOpenSource 3 xlAll -4104 xlFormats -4122 xlNotes -4144 xlDialogOpen 1 xlDialogSaveAs 5 xlDialogPrint 8 xlDialogPrinterSetup 9 xlDialogPrintPreview 222 xlDialogPageSetup 7 xlDialogFont 26 xlDialogFormatNumber 42 xlDialogActivate 103 xlDialogEditColor 223

msoTrue -1 msoFalse 0 msoCTrue 1 msoTriStateToggle -3 msoTriStateMixed -2
msoShapeRectangle 1 msoShapeParallelogram 2 msoShapeTrapezoid 3 msoShapeDiamond 4 msoShapeRoundedRectangle 5 msoShapeOctagon 6 msoShapeIsoscelesTriangle 7 msoShapeRightTriangle 8 msoShapeOval 9 msoShapeHexagon 10 msoShapeCross 11
msoShapeRegularPentagon 12 msoShapeCan 13 msoShapeCube 14 msoShapeBevel 15 msoShapeFoldedCorner 16 msoShapeSmileyFace 17 msoShapeDonut 18 msoShapeHeart 21 msoShapeLightningBolt 22 msoShapeSun 23 msoShapeMoon 24
msoShapeRightArrow 33 msoShapeLeftArrow 34 msoShapeUpArrow 35 msoShapeDownArrow 36 msoShapeLeftRightArrow 37 msoShapeUpDownArrow 38 msoShapePentagon 51 msoShapeChevron 52 msoShape5pointStar 92 msoShapeRectangularCallout 105 msoShapeRoundedRectangularCallout 106 msoShapeOvalCallout 107 msoShapeCloudCallout 108
msoTextOrientationHorizontal 1 msoTextOrientationUpward 2 msoTextOrientationDownward 3 msoTextOrientationVertical 5
msoAlignLeft 1 msoAlignCenter 2 msoAlignRight 3 msoAlignJustify 4 msoAnchorTop 1 msoAnchorTopBaseline 2 msoAnchorMiddle 3 msoAnchorBottom 4 msoAnchorNone 1 msoAnchorCenter 2
msoAlignLefts 0 msoAlignCenters 1 msoAlignRights 2 msoAlignTops 3 msoAlignMiddles 4 msoAlignBottoms 5
msoAutoShape 1 msoCallout 2 msoChart 3 msoComment 4 msoFreeform 5 msoGroup 6 msoEmbeddedOLEObject 7 msoFormControl 8 msoLine 9 msoLinkedOLEObject 10 msoLinkedPicture 11 msoOLEControlObject 12 msoPicture 13 msoPlaceholder 14 msoTextEffect 15 msoTextBox 17 msoTable 19 msoInk 22 msoSmartArt 24 msoSlicer 25 msoGraphic 28 msoPropertyTypeNumber 1 msoPropertyTypeBoolean 2 msoPropertyTypeDate 3 msoPropertyTypeString 4 msoPropertyTypeFloat 5
msoScaleFromTopLeft 0 msoScaleFromMiddle 1 msoScaleFromBottomRight 2 msoBringToFront 0 msoSendToBack 1 msoBringForward 2 msoSendBackward 3 msoFlipHorizontal 0 msoFlipVertical 1
msoThemeColorDark1 1 msoThemeColorLight1 2 msoThemeColorDark2 3 msoThemeColorLight2 4 msoThemeColorAccent1 5 msoThemeColorAccent2 6 msoThemeColorAccent3 7 msoThemeColorAccent4 8 msoThemeColorAccent5 9 msoThemeColorAccent6 10 msoThemeColorHyperlink 11 msoThemeColorFollowedHyperlink 12
msoThemeColorText1 13 msoThemeColorBackground1 14 msoThemeColorText2 15 msoThemeColorBackground2 16
msoLineSolid 1 msoLineSquareDot 2 msoLineRoundDot 3 msoLineDash 4 msoLineDashDot 5 msoLineDashDotDot 6 msoLineLongDash 7 msoLineLongDashDot 8 msoLineSingle 1 msoConnectorStraight 1 msoConnectorElbow 2 msoConnectorCurve 3 msoArrowheadNone 1 msoArrowheadTriangle 2 msoArrowheadOpen 3
msoGradientHorizontal 1 msoGradientVertical 2 msoBevelNone 1 msoBevelRelaxedInset 2 msoBevelCircle 3 msoBevelSlope 4 msoBevelCross 5 msoBevelAngle 6 msoBevelSoftRound 7 msoBevelConvex 8 msoAutoSizeNone 0 msoAutoSizeShapeToFitText 1 msoAutoSizeTextToFitShape 2
msoFileDialogOpen 1 msoFileDialogSaveAs 2 msoFileDialogFilePicker 3 msoFileDialogFolderPicker 4 msoFileDialogViewList 1 msoFileDialogViewDetails 2 msoFileDialogViewLargeIcons 6 msoFileDialogViewSmallIcons 7
msoControlButton 1 msoControlEdit 2 msoControlDropdown 3 msoControlComboBox 4 msoControlPopup 10 msoBarLeft 0 msoBarTop 1 msoBarRight 2 msoBarBottom 3 msoBarFloating 4 msoBarPopup 5 msoButtonAutomatic 0 msoButtonIcon 1 msoButtonCaption 2 msoButtonIconAndCaption 3
msoElementChartTitleNone 0 msoElementChartTitleCenteredOverlay 1 msoElementChartTitleAboveChart 2 msoElementLegendNone 100 msoElementLegendRight 101 msoElementLegendTop 102 msoElementLegendLeft 103 msoElementLegendBottom 104 msoElementDataLabelNone 200 msoElementDataLabelShow 201
msoAutomationSecurityLow 1 msoAutomationSecurityByUI 2 msoAutomationSecurityForceDisable 3 msoEncodingUTF8 65001

vbModal 1 vbModeless 0 vbFormControlMenu 0 vbFormCode 1 vbAppWindows 2 vbAppTaskManager 3
fmTextAlignLeft 1 fmTextAlignCenter 2 fmTextAlignRight 3 fmBackStyleTransparent 0 fmBackStyleOpaque 1 fmBorderStyleNone 0 fmBorderStyleSingle 1 fmAlignmentLeft 0 fmAlignmentRight 1
fmSpecialEffectFlat 0 fmSpecialEffectRaised 1 fmSpecialEffectSunken 2 fmSpecialEffectEtched 3 fmSpecialEffectBump 6 fmButtonEffectFlat 0 fmButtonEffectSunken 2
fmStyleDropDownCombo 0 fmStyleDropDownList 2 fmListStylePlain 0 fmListStyleOption 1 fmMultiSelectSingle 0 fmMultiSelectMulti 1 fmMultiSelectExtended 2 fmShowDropButtonWhenNever 0 fmShowDropButtonWhenFocus 1 fmShowDropButtonWhenAlways 2
fmMatchEntryFirstLetter 0 fmMatchEntryComplete 1 fmMatchEntryNone 2 fmEnterFieldBehaviorSelectAll 0 fmEnterFieldBehaviorRecallSelection 1 fmDragBehaviorDisabled 0 fmDragBehaviorEnabled 1
fmScrollBarsNone 0 fmScrollBarsHorizontal 1 fmScrollBarsVertical 2 fmScrollBarsBoth 3 fmScrollActionNoChange 0 fmOrientationAuto -1 fmOrientationVertical 0 fmOrientationHorizontal 1 fmCycleAllForms 0 fmCycleCurrentForm 2
fmPictureAlignmentTopLeft 0 fmPictureAlignmentTopRight 1 fmPictureAlignmentCenter 2 fmPictureAlignmentBottomLeft 3 fmPictureAlignmentBottomRight 4 fmPictureSizeModeClip 0 fmPictureSizeModeStretch 1 fmPictureSizeModeZoom 3
fmMousePointerDefault 0 fmMousePointerArrow 1 fmMousePointerCross 2 fmMousePointerIBeam 3 fmMousePointerHourGlass 11 fmTabOrientationTop 0 fmTabOrientationBottom 1 fmTabOrientationLeft 2 fmTabOrientationRight 3

TextCompare 1 BinaryCompare 0 DatabaseCompare 2 ForReading 1 ForWriting 2 ForAppending 8 TristateFalse 0 TristateTrue -1 TristateUseDefault -2 TristateMixed -2
`

/** Shape styles are numbered alone. */
const MOST_STYLES = 77

function read(table: string): ReadonlyMap<string, MacroValue> {
  const words = table.trim().split(/\s+/)
  const constants = new Map<string, MacroValue>()
  for (let i = 0; i < words.length; i += 2) constants.set(words[i]!.toLowerCase(), Number(words[i + 1]))
  for (let i = 1; i <= MOST_STYLES; i++) constants.set(`msoshapestylepreset${i}`, i)
  return constants
}

/** Constants by their lower-case names. */
export const XL: ReadonlyMap<string, MacroValue> = read(TABLE)
