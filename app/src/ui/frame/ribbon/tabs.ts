// The tabs that are always there, from left to right, with their groups.
import type { Pen } from '../../../engine/drawing/records.ts'
import type { App } from '../../app.ts'
import {
  big,
  check,
  column,
  iconOnly,
  opens,
  type RibbonGroup,
  type RibbonItem,
  type RibbonTab,
  row,
  small,
  split,
} from './items.ts'

/** The button of one of the user's pens; its command is made with it. */
function penItem(app: App, pen: Pen): RibbonItem {
  const { id, tool, color, width } = pen
  const command = `pen_${id}`
  app.ribbon.cmd(command, app.penLabel(pen), app.penIcon(pen), () => app.setDrawTool({ tool, penId: id }), {
    on: () => app.drawTool?.penId === id,
    tip: `Draw with this ${tool} (${(width * 0.265).toFixed(2)} mm). Click the arrow to change its color and thickness.`,
    keywords: `draw pen ink ${tool}`,
  })
  return big(command, { ...split(`pen:${id}`), swatchColor: color })
}

/** Makes the commands of the user's pens, which otherwise come with the Draw tab. */
export function definePens(app: App): void {
  for (const pen of app.pens()) penItem(app, pen)
}

/** The tools of the add-ins that are switched on. */
function analyzeGroup(app: App): RibbonGroup[] {
  const items = [
    ...(app.addinOn('toolpak') ? [big('dataAnalysis')] : []),
    ...(app.addinOn('solver') ? [big('solver')] : []),
  ]
  return items.length > 0 ? [{ label: 'Analyze', items }] : []
}

export const ARRANGE: RibbonGroup = {
  label: 'Arrange',
  items: [
    column(
      small('bringForward', split('bringFwdMenu')),
      small('sendBackward', split('sendBackMenu')),
      small('selectionPane'),
    ),
    column(
      small('align', opens('alignMenu')),
      small('groupObj', opens('groupMenu')),
      small('rotateObj', opens('rotateMenu')),
    ),
  ],
}

export const MAIN_TABS: readonly RibbonTab[] = [
  {
    id: 'home',
    label: 'Home',
    groups: [
      {
        label: 'Clipboard',
        launch: 'clipboardPane',
        items: [big('paste', split('paste')), column(small('cut'), small('copy', split('copy')), small('painter'))],
      },
      {
        label: 'Font',
        launch: 'formatFont',
        items: [
          column(
            row(
              { t: 'select', kind: 'font', w: 130 },
              { t: 'select', kind: 'size', w: 48 },
              iconOnly('growFont'),
              iconOnly('shrinkFont'),
            ),
            row(
              iconOnly('bold'),
              iconOnly('italic'),
              iconOnly('underline', split('underline')),
              iconOnly('borders', split('borders')),
              iconOnly('fillColor', { ...split('fillColor'), swatch: true }),
              iconOnly('fontColor', { ...split('fontColor'), swatch: true }),
            ),
            row(iconOnly('strike'), iconOnly('subscript'), iconOnly('superscript')),
          ),
        ],
      },
      {
        label: 'Alignment',
        launch: 'formatAlignment',
        items: [
          column(
            row(
              iconOnly('alignTop'),
              iconOnly('alignMiddle'),
              iconOnly('alignBottom'),
              iconOnly('rotNone', { ...split('orientation'), title: 'Orientation', icon: 'orientation' }),
            ),
            row(
              iconOnly('alignLeft'),
              iconOnly('alignCenter'),
              iconOnly('alignRight'),
              iconOnly('indentDec'),
              iconOnly('indentInc'),
            ),
          ),
          column(small('wrap'), small('mergeCenter', split('merge'))),
        ],
      },
      {
        label: 'Number',
        launch: 'formatNumber',
        items: [
          column(
            row({ t: 'select', kind: 'numfmt', w: 130 }),
            row(
              iconOnly('accounting', split('accounting')),
              iconOnly('percent'),
              iconOnly('comma'),
              iconOnly('decInc'),
              iconOnly('decDec'),
            ),
          ),
        ],
      },
      {
        label: 'Styles',
        items: [big('cfMenu', opens('cfMenu')), big('formatTable'), big('cellStyles', opens('cellStyles'))],
      },
      {
        label: 'Cells',
        items: [
          big('insertRows', { ...split('insertMenu'), label: 'Insert', icon: 'insertCells' }),
          big('deleteRows', { ...split('deleteMenu'), label: 'Delete', icon: 'deleteCells' }),
          big('formatCells', { ...opens('formatMenu'), label: 'Format', icon: 'formatCells' }),
        ],
      },
      {
        label: 'Editing',
        items: [
          column(
            small('autosum', split('autosum')),
            small('fillDown', { ...opens('fill'), label: 'Fill' }),
            small('clearAll', { ...opens('clear'), label: 'Clear' }),
          ),
          big('sortAZ', { ...opens('sortFilter'), label: 'Sort & Filter', icon: 'sortFilter' }),
          big('find', { ...opens('findSelect'), label: 'Find & Select', icon: 'find' }),
        ],
      },
      { label: 'Analysis', items: [big('analyzeData')] },
      { label: 'Sensitivity', items: [big('sensitivity', opens('sensitivityMenu'))] },
      { label: 'Voice', items: [big('dictate')] },
    ],
  },
  {
    id: 'insert',
    label: 'Insert',
    groups: [
      { label: 'Tables', items: [big('pivotTable'), big('recPivot'), big('table')] },
      {
        label: 'Illustrations',
        items: [
          big('pictures', opens('picturesMenu')),
          column(small('shapes', opens('shapesGallery')), small('icons'), small('models3d')),
          column(small('smartArt'), small('screenshot')),
        ],
      },
      { label: 'Add-ins', items: [column(small('getAddins'), small('myAddins'))] },
      {
        label: 'Charts',
        items: [
          big('recCharts'),
          column(
            row(
              iconOnly('chartColumn', opens('chartColumn')),
              iconOnly('chartHierarchy', opens('chartHierarchy')),
              iconOnly('chartWaterfall', opens('chartWaterfall')),
            ),
            row(
              iconOnly('chartLine', opens('chartLine')),
              iconOnly('chartStats', opens('chartStats')),
              iconOnly('chartCombo', opens('chartCombo')),
            ),
            row(
              iconOnly('chartPie', opens('chartPie')),
              iconOnly('chartScatter', opens('chartScatter')),
              iconOnly('chartMap'),
            ),
          ),
          big('pivotChart'),
        ],
      },
      {
        label: 'Sparklines',
        items: [column(small('sparkLine'), small('sparkColumn'), small('sparkWinLoss')), column(small('sparkClear'))],
      },
      { label: 'Filters', items: [column(small('slicer'), small('timeline'))] },
      { label: 'Links', items: [big('link')] },
      { label: 'Comments', items: [big('newComment', { label: 'Comment' })] },
      {
        label: 'Text',
        items: [
          big('textBox'),
          big('headerFooter'),
          column(small('wordArt', opens('wordArtGallery')), small('signatureLine'), small('object')),
        ],
      },
      { label: 'Symbols', items: [column(small('equation'), small('symbol'))] },
    ],
  },
  {
    id: 'draw',
    label: 'Draw',
    groups: app => [
      {
        label: 'Drawing Tools',
        items: [
          big('drawSelect'),
          big('drawLasso'),
          big('drawEraser', split('drawEraserMenu')),
          ...app.pens().map(pen => penItem(app, pen)),
          big('addPenMenu', opens('addPen')),
        ],
      },
      { label: 'Stencils', items: [big('drawRuler')] },
      { label: 'Convert', items: [big('inkToShape')] },
      { label: 'Replay', items: [big('inkReplay')] },
    ],
  },
  {
    id: 'pageLayout',
    label: 'Page Layout',
    groups: [
      {
        label: 'Themes',
        items: [
          big('themes', opens('themesGallery')),
          column(
            small('themeColors', opens('themeColorsGallery')),
            small('themeFonts', opens('themeFontsGallery')),
            small('themeEffects'),
          ),
        ],
      },
      {
        label: 'Page Setup',
        launch: 'pageSetup',
        items: [
          big('margins', opens('margins')),
          big('pageOrientation', opens('pageOrient')),
          big('pageSize', opens('pageSize')),
          big('printArea', opens('printArea')),
          big('breaks', opens('breaks')),
          big('background'),
          big('printTitles'),
        ],
      },
      { label: 'Scale to Fit', launch: 'pageSetup', items: [{ t: 'fit', icon: 'pageSize' }] },
      { label: 'Sheet Options', launch: 'pageSetup', items: [{ t: 'sheetOptions', icon: 'gridlines' }] },
      ARRANGE,
    ],
  },
  {
    id: 'formulas',
    label: 'Formulas',
    groups: [
      {
        label: 'Function Library',
        items: [
          big('insertFunction'),
          big('autosum', split('autosum')),
          big('recentFns', opens('recentFns')),
          big('fncatFinancial', opens('fncat:Financial')),
          big('fncatLogical', opens('fncat:Logical')),
          big('fncatText', opens('fncat:Text')),
          big('fncatDateTime', opens('fncat:Date & Time')),
          big('fncatLookupReference', opens('fncat:Lookup & Reference')),
          big('fncatMathTrig', opens('fncat:Math & Trig')),
          big('moreFns', opens('moreFns')),
        ],
      },
      {
        label: 'Defined Names',
        items: [
          big('nameManager'),
          column(small('defineName'), small('useInFormula', opens('useInFormula')), small('createFromSel')),
        ],
      },
      {
        label: 'Formula Auditing',
        items: [
          column(small('tracePrec'), small('traceDep'), small('removeArrows')),
          column(small('showFormulas'), small('errorCheck'), small('evaluateFormula')),
          big('watchWindow'),
        ],
      },
      {
        label: 'Calculation',
        items: [big('calcOptions', opens('calcOptions')), column(small('calcNow'), small('calcSheet'))],
      },
    ],
  },
  {
    id: 'data',
    label: 'Data',
    groups: app => [
      {
        label: 'Get & Transform Data',
        items: [
          big('getData', opens('getData')),
          column(small('fromText'), small('fromWeb'), small('fromTable')),
          column(small('recentSources', opens('recentSources')), small('existingConn')),
        ],
      },
      {
        label: 'Queries & Connections',
        items: [big('refreshAll'), column(small('queriesPane'), small('connProps'), small('editLinks'))],
      },
      {
        label: 'Sort & Filter',
        items: [
          column(iconOnly('sortAZ'), iconOnly('sortZA')),
          big('sortDialog'),
          big('filter'),
          column(small('clearFilter'), small('reapply'), small('advancedFilter')),
        ],
      },
      {
        label: 'Data Tools',
        items: [
          big('textToCols'),
          column(
            row(iconOnly('flashFill'), iconOnly('removeDup'), iconOnly('dataValidation', split('validation'))),
            row(iconOnly('consolidate'), iconOnly('relationships'), iconOnly('dataModel')),
          ),
        ],
      },
      { label: 'Forecast', items: [big('whatIf', opens('whatIf')), big('forecastSheet')] },
      {
        label: 'Outline',
        items: [
          big('group'),
          big('ungroup'),
          big('subtotal'),
          column(small('showDetail'), small('hideDetail'), small('clearOutline')),
        ],
      },
      ...analyzeGroup(app),
    ],
  },
  {
    id: 'review',
    label: 'Review',
    groups: [
      { label: 'Proofing', items: [big('spelling'), column(small('thesaurus'))] },
      { label: 'Accessibility', items: [big('checkAccess')] },
      { label: 'Insights', items: [big('smartLookup')] },
      { label: 'Language', items: [big('translate'), column(small('language'))] },
      {
        label: 'Comments',
        items: [
          big('newComment'),
          big('deleteComment'),
          column(small('prevComment'), small('nextComment')),
          big('showComments'),
        ],
      },
      { label: 'Notes', items: [column(small('newNote'), small('showAllNotes'))] },
      {
        label: 'Protect',
        items: [
          big('protectSheet'),
          big('protectWorkbook'),
          big('allowEdit'),
          column(small('trackChanges'), small('shareWorkbook'), small('protectShare')),
        ],
      },
    ],
  },
  {
    id: 'view',
    label: 'View',
    groups: [
      {
        label: 'Workbook Views',
        items: [big('viewNormal'), big('viewPageBreak'), big('viewPageLayout'), big('customViews'), big('fullScreen')],
      },
      {
        label: 'Show',
        items: [column(check('showRuler'), check('showGrid')), column(check('showFormulaBar'), check('showHeadings'))],
      },
      { label: 'Zoom', items: [big('zoom'), big('zoom100'), big('zoomSel')] },
      {
        label: 'Window',
        items: [
          big('newWindow'),
          big('arrangeAll'),
          big('freezeMenu', opens('freezeMenu')),
          column(small('split'), small('hideWindow'), small('unhideWindow')),
          column(small('sideBySide'), small('syncScroll'), small('resetWindow')),
          big('switchWindows'),
        ],
      },
      { label: 'Macros', items: [big('viewMacros'), column(small('recordMacro'), small('relRefs'))] },
    ],
  },
  {
    id: 'powerPivot',
    label: 'Power Pivot',
    hidden: app => !app.addinOn('powerpivot'),
    groups: [
      { label: 'Data Model', items: [big('ppManage')] },
      { label: 'Calculations', items: [big('ppMeasures', opens('ppMeasures')), big('ppCalcCol')] },
      { label: 'Tables', items: [big('ppAddTable')] },
      { label: 'Relationships', items: [big('relationships'), big('ppDetect')] },
      { label: 'Insert', items: [big('ppPivot')] },
    ],
  },
  {
    id: 'developer',
    label: 'Developer',
    hidden: app => !app.options.showDeveloper,
    groups: [
      {
        label: 'Code',
        items: [big('vba'), big('devMacros'), column(small('recordMacro'), small('relRefs'), small('macroSecurity'))],
      },
      { label: 'Add-ins', items: [big('excelAddins'), big('comAddins')] },
      {
        label: 'Controls',
        items: [
          big('insertControls', opens('insertControls')),
          big('designMode'),
          column(small('devProps'), small('viewCode'), small('runDialog')),
        ],
      },
      {
        label: 'XML',
        items: [big('xmlSource'), column(small('xmlMap'), small('xmlImport'), small('xmlExport')), small('docPanel')],
      },
    ],
  },
]

export const HELP_TAB: RibbonTab = {
  id: 'help',
  label: 'Help',
  groups: [
    {
      label: 'Help',
      items: [
        big('help'),
        big('tellMe'),
        big('shortcuts'),
        big('training'),
        big('contactSupport'),
        big('feedback'),
        big('checkUpdates'),
        big('terms'),
        big('privacy'),
        big('about'),
      ],
    },
  ],
}
