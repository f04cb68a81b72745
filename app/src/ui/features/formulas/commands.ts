// Commands on formulas: functions, names, auditing and calculation.

import { CATEGORIES, fnsIn } from '../../../engine/functions/catalog/index.ts'
import { nameSeenFrom, shownNames } from '../../../engine/workbook/names.ts'
import type { App } from '../../app.ts'
import { call, dialog } from '../../window/calls.ts'
import { type CommandRow, type MenuLine, type MenuRow, menu, type Offer } from '../../window/commands.ts'
import { recentFunctions } from '../entry/insert-into-formula.ts'

const CATEGORY_ICONS = new Map([
  ['Financial', 'financial'],
  ['Logical', 'logical'],
  ['Text', 'textF'],
  ['Date & Time', 'dateF'],
  ['Lookup & Reference', 'lookupF'],
  ['Math & Trig', 'mathF'],
])

/** What people look for whose answer is one of these functions. */
const JOBS = new Map([
  [
    'Text',
    'change case uppercase lowercase capital letters join text concatenate trim spaces count words text to number',
  ],
  ['Date & Time', "insert date today's date current time"],
])

const functionEntry = (name: string): Offer => ({ label: name, does: call('insertFunctionByName', name) })
const functionsOf = (category: string): Offer[] => fnsIn(category).toSorted().map(functionEntry)

function nameEntries({ wb, sheet }: App): MenuLine[] {
  const names = shownNames(wb).map(defined => nameSeenFrom(sheet, defined))
  if (names.length === 0) return [{ label: '(No names defined)', disabled: true }]
  return names.map(name => ({ label: name, does: call('insertText', name) }))
}

export const commands: readonly CommandRow[] = [
  {
    id: 'insertFunction',
    label: 'Insert Function',
    icon: 'fx',
    kbd: 'Shift+F3',
    does: dialog('insertFunction'),
    keywords: 'formula fx function wizard vlookup xlookup sumif countif if index match',
  },
  { id: 'recentFns', label: 'Recently Used', icon: 'recent', does: menu('recentFns') },
  { id: 'moreFns', label: 'More Functions', icon: 'moreF', does: menu('moreFns') },
  {
    id: 'nameManager',
    label: 'Name Manager',
    icon: 'nameMgr',
    kbd: 'Ctrl+F3',
    does: dialog('nameManager'),
    keywords: 'named ranges range names names',
  },
  {
    id: 'defineName',
    label: 'Define Name',
    icon: 'defineName',
    does: dialog('defineName'),
    keywords: 'name a range named range name cells',
  },
  { id: 'useInFormula', label: 'Use in Formula', icon: 'useFormula', does: menu('useInFormula') },
  {
    id: 'createFromSel',
    label: 'Create from Selection',
    icon: 'fromSel',
    kbd: 'Ctrl+Shift+F3',
    does: dialog('createNamesFromSelection'),
    keywords: 'create names',
  },
  {
    id: 'tracePrec',
    label: 'Trace Precedents',
    icon: 'tracePrec',
    does: call('traceArrows', 'prec'),
    keywords: 'arrows trace arrows where from',
  },
  {
    id: 'traceDep',
    label: 'Trace Dependents',
    icon: 'traceDep',
    does: call('traceArrows', 'dep'),
    keywords: 'arrows trace arrows used by',
  },
  { id: 'removeArrows', label: 'Remove Arrows', icon: 'removeArrows', does: call('traceArrows') },
  {
    id: 'showFormulas',
    label: 'Show Formulas',
    icon: 'showFormulas',
    kbd: 'Ctrl+`',
    does: call('toggleShowFormulas'),
    on: app => app.showFormulas,
    keywords: 'see formulas display formulas',
  },
  {
    id: 'errorCheck',
    label: 'Error Checking',
    icon: 'errorCheck',
    does: call('errorCheck'),
    keywords: 'find errors #value #ref #div formula errors',
  },
  {
    id: 'evaluateFormula',
    label: 'Evaluate Formula',
    icon: 'evaluate',
    does: call('evaluateFormulaDialog'),
    tip: 'Watch a formula work out one step at a time.',
    keywords: 'evaluate formula step debug audit explain how a formula works',
  },
  {
    id: 'watchWindow',
    label: 'Watch Window',
    icon: 'watch',
    does: call('watchWindow'),
    tip: 'Keep an eye on cells while you work somewhere else.',
    keywords: 'watch window monitor cells',
  },
  {
    id: 'calcOptions',
    label: 'Calculation Options',
    icon: 'calcOptions',
    does: menu('calcOptions'),
    keywords: 'manual calculation automatic calculation stop calculating',
  },
  {
    id: 'calcAuto',
    label: 'Automatic',
    fullName: 'Automatic Calculation',
    icon: 'calcOptions',
    does: call('setCalcMode', 'auto'),
    on: ({ wb }) => wb.calcMode === 'auto' && wb.calcModeDetail !== 'semi',
  },
  {
    id: 'calcSemi',
    label: 'Automatic Except for Data Tables',
    icon: 'calcOptions',
    does: call('setCalcMode', 'semi'),
    on: ({ wb }) => wb.calcModeDetail === 'semi',
  },
  {
    id: 'calcManual',
    label: 'Manual',
    fullName: 'Manual Calculation',
    icon: 'calcOptions',
    does: call('setCalcMode', 'manual'),
    on: ({ wb }) => wb.calcMode === 'manual',
  },
  {
    id: 'calcNow',
    label: 'Calculate Now',
    icon: 'calcNow',
    kbd: 'F9',
    does: call('calcNow'),
    keywords: 'recalculate update formulas f9',
  },
  { id: 'calcSheet', label: 'Calculate Sheet', icon: 'calcSheet', kbd: 'Shift+F9', does: call('calcSheet') },
  ...CATEGORIES.map(category => ({
    id: `fncat${category.replace(/\W/g, '')}`,
    label: category,
    fullName: `${category} Functions`,
    icon: CATEGORY_ICONS.get(category) ?? 'moreF',
    does: menu(`fncat:${category}`),
    keywords: JOBS.get(category) ?? '',
  })),
]

export const menus: { readonly [id: string]: MenuRow } = {
  recentFns: {
    lines: app => [...recentFunctions(app).map(functionEntry), '-', 'insertFunction'],
  },
  'fncat:': {
    lines: (app, category) => [...functionsOf(category), '-', 'insertFunction'],
  },
  moreFns: {
    lines: () =>
      ['Statistical', 'Engineering', 'Information', 'Compatibility', 'Web'].map(category => ({
        label: category,
        offers: () => functionsOf(category),
      })),
  },
  useInFormula: {
    lines: app => [...nameEntries(app), '-', { label: 'Paste Names...', does: dialog('pasteNames') }],
  },
  calcOptions: ['calcAuto', 'calcSemi', 'calcManual'],
}
