// The order of the commands. Search shows commands that fit a text equally well in this order.

const ORDER = `
  paste pasteValues pasteFormulas pasteFormatting pasteTranspose pasteNoBorders pasteColWidths pasteFormulasNum
  pasteValuesNum pasteValuesSrc pasteLink pastePicture pasteSpecial cut copy copyPicture painter clipboardPane bold
  italic underline doubleUnderline strike subscript superscript growFont shrinkFont borders noBorder allBorders
  outsideBorders thickBorders fillColor fontColor formatFont alignTop alignMiddle alignBottom alignLeft alignCenter alignRight indentDec indentInc wrap mergeCenter
  mergeAcross mergeCells unmerge rotCCW rotCW rotVertical rotUp rotDown rotNone formatAlignment accounting percent
  comma decInc decDec formatNumber fmtGeneral fmtNumber fmtCurrency fmtAccounting fmtShortDate fmtLongDate fmtTime
  fmtPercentage fmtFraction fmtScientific fmtText cfMenu cfManage cfNewRule cfClearSel cfClearSheet formatTable
  cellStyles insertCells insertRows insertCols insertSheet deleteCells deleteRows deleteCols deleteSheet rowHeight
  autofitRows colWidth autofitCols defaultWidth hideRows hideCols hideSheet unhideRows unhideCols unhideSheet
  renameSheet moveCopySheet tabColor protectSheet lockCell formatCells autosum sumAvg sumCount sumMax sumMin
  moreFunctions fillDown fillRight fillUp fillLeft fillSeries fillJustify flashFill fillAcross clearAll clearFormats
  clearContents clearComments clearLinks sortAZ sortZA customSort filter clearFilter reapply advancedFilter find
  replace goto gotoSpecial selFormulas selNotes selCF selConstants selValidation selObjects selPane analyzeData
  sensitivity dictate pivotTable recPivot pvRefresh pvSlicer pvTimeline pvSource pvFieldList pvClear pvDelete
  pvSettings pvSubtotals pvGrand pvLayout pvStyles table tblStyles tblInsertRows tblDeleteRows tblResize tblConvert tblRemoveDup tblSlicer
  tblHeader tblTotals tblBandRows tblFirstCol tblLastCol tblBandCols tblFilterBtn pictures shapes icons models3d
  smartArt screenshot getAddins myAddins solver dataAnalysis recCharts chartColumn chartLine chartPie chartChangeType
  chartSwitch chartSelectData chartElements chartColors chartFormat chartTrendline chartErrorBars chartAxes chartAxisTitles chartDelete chartPicture chartHierarchy
  chartWaterfall chartStats chartScatter chartMap pivotChart chartCombo sparkLine sparkColumn sparkWinLoss sparkClear
  slicer timeline slicerSettings slicerStyle timelineStyle timelineLevel slicerClear link newComment newNote textBox
  headerFooter wordArt signatureLine object equation symbol themes themeColors themeFonts themeEffects margins
  pageOrientation pageSize printArea setPrintArea clearPrintArea breaks insertBreak removeBreak resetBreaks background
  printTitles pageSetup gridView gridPrint headView headPrint bringForward sendBackward selectionPane align groupObj
  rotateObj fmtShapeStyles shapeFill shapeOutline shapeEffects textFill textOptions fmtWordArt editObjText objAlt
  objFormat objSize picStyles cropPic changePic picBorder objDelete insertFunction recentFns fncatFinancial fncatLogical
  fncatText fncatDateTime fncatLookupReference fncatMathTrig fncatStatistical fncatEngineering fncatInformation
  fncatWeb fncatCompatibility moreFns nameManager defineName useInFormula createFromSel tracePrec traceDep
  removeArrows showFormulas errorCheck evaluateFormula watchWindow calcOptions calcAuto calcSemi calcManual calcNow
  calcSheet getData fromText fromWeb fromTable fromWorkbook fromJson fromDatabase enterData combineMerge combineAppend
  fromTextLegacy recentSources existingConn powerQuery refreshAll queriesPane connProps editLinks qEdit qProps qDelete
  qRefresh qLoadTo qDuplicate qReference qMerge qAppend tblQRefresh tblUnlink sortDialog textToCols removeDup
  dataValidation circleInvalid clearCircles consolidate relationships dataModel drawSelect drawLasso drawEraser
  addPenMenu drawRuler inkToShape inkReplay ppManage ppMeasures ppNewMeasure ppManageMeasures ppCalcCol ppAddTable
  ppDetect ppPivot whatIf scenarioMgr goalSeek dataTable forecastSheet group ungroup clearOutline subtotal showDetail
  hideDetail spelling thesaurus checkAccess smartLookup translate language deleteComment prevComment nextComment
  showComments showAllNotes protectWorkbook allowEdit trackChanges shareWorkbook protectShare viewNormal viewPageBreak
  viewPageLayout customViews fullScreen showRuler showGrid showFormulaBar showHeadings zoom zoom100 zoomSel newWindow
  arrangeAll freezeMenu freezePanes freezeRow freezeCol unfreeze split hideWindow unhideWindow sideBySide syncScroll
  resetWindow switchWindows viewMacros recordMacro relRefs vba devMacros macroSecurity comAddins excelAddins
  insertControls insertButton designMode devProps viewCode runDialog xmlSource xmlMap docPanel xmlImport xmlExport
  help tellMe training contactSupport terms privacy feedback about checkUpdates shortcuts fileNew fileOpen fileSave
  fileSaveAs filePrint exportPdf fileTemplates fileInfo fileShare fileExport fileClose account autoSave undo redo options
  ribbonToggle
`

/** Ids of all commands in their order. */
export const COMMAND_ORDER: readonly string[] = ORDER.trim().split(/\s+/)
