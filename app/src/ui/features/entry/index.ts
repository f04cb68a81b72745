// Typed entries: from the text that the cell editor hands over to the changed cell, through everything that
// may refuse it, as one step that can be undone.

import { addr, KEY, parseInput } from '../../../engine/core/index.ts'
import { holdsCell } from '../../../engine/core/rects.ts'
import { totalOfColumn } from '../../../engine/edit/blocks/tables.ts'
import { isTextBeside, meantAmong, showSeconds } from '../../../engine/edit/entries/beside.ts'
import { wrapLines } from '../../../engine/edit/entries/lines.ts'
import { isListedName } from '../../../engine/edit/entries/listed.ts'
import { continuingRules } from '../../../engine/edit/lists/continued-rules.ts'
import { listAt } from '../../../engine/edit/lists/list.ts'
import {
  areasOfPassing,
  goOnFromNew,
  type PassingRecord,
  recordsPassing,
} from '../../../engine/edit/lists/passed-over.ts'
import { isLocked } from '../../../engine/edit/locked.ts'
import { keepingTaken, showingCents } from '../../../engine/edit/readers/taken-formats.ts'
import { continueFormats } from '../../../engine/edit/tables/calculated.ts'
import { ruleToCome, type Taking, tableTaking, takeWritten } from '../../../engine/edit/tables/growing.ts'
import type { TableEditPlan } from '../../../engine/edit/tables/typing.ts'
import { keepWords } from '../../../engine/edit/words.ts'
import { TEXT_FORMAT } from '../../../engine/format/index.ts'
import { parse, print, shiftAst } from '../../../engine/parser/index.ts'
import { tableHabits } from '../../../engine/review/autocorrect.ts'
import { accepts, type EntryRule, type ListItem, offeredItems } from '../../../engine/rules/validation.ts'
import { bindTableNames, dataR2, tableAt } from '../../../engine/tables/index.ts'
import type { CellValue, Node, Rect } from '../../../engine/types.ts'
import { formatAt, hidesDecimals, showsDecimals } from '../../../engine/workbook/formats-of-cells.ts'
import { isFormulaText } from '../../../engine/workbook/input.ts'
import { mistakenCircle } from '../../../engine/workbook/recalc.ts'
import { adoptFormat, formatKept, resultFormat } from '../../../engine/workbook/result-format.ts'
import type { CellAt, CellPos } from '../../../engine/workbook/selection.ts'
import type { Sheet } from '../../../engine/workbook/sheet.ts'
import { foldedCols, unseenRows } from '../../../engine/workbook/shown.ts'
import type { App } from '../../app.ts'
import { extend } from '../../compose.ts'
import type { CommitOptions } from '../../sheet/editor/index.ts'
import { widenColumns, widenForNumbers } from '../../sheet/fitting/columns.ts'
import { toast } from '../../widgets/index.ts'
import { cellsOf, type Scope, WORKBOOK } from '../../window/undo/index.ts'
import { tellFilled, tellKeptText, tellLeftOut, tellReading, tellUnlisted, watchColumn } from '../notices/index.ts'
import { clearLinks } from './clear.ts'
import { linkFor, meantText, mistakeIn } from './typed-text.ts'

export type { EntryRule }

const NO_FORMULA =
  "Not trying to type a formula? When the first character is an equal (=) or minus (-) sign, Quintabel thinks it's a formula. To get around this, type an apostrophe (') first."
const PROTECTED =
  "The cell or chart you're trying to change is on a protected sheet. To make a change, unprotect the sheet (Review > Unprotect Sheet)."
const NOT_VALID = "This value doesn't match the data validation restrictions defined for this cell."

const WITHOUT_RECALC = { recalc: false }

/** Whether a cell of a sheet takes every text as it is. */
const keepsText = (sheet: Sheet, r: number, c: number): boolean => sheet.getStyle(r, c).numFmt === TEXT_FORMAT

/** The rule that the sheet keeps for a cell. */
const ruleAt = ({ validations }: Sheet, r: number, c: number): EntryRule | undefined =>
  validations.find(({ range }) => holdsCell(range, r, c))

/** Whether a text would become a number, a day or TRUE when it is typed. */
const readsOtherwise = (text: string): boolean => typeof parseInput(text).value !== 'string'

/** Whether a cell is covered by a merged area, so that its contents would not show. */
function isCovered(sheet: Sheet, r: number, c: number): boolean {
  const merged = sheet.mergeAt(r, c)
  return merged !== null && (merged.r1 !== r || merged.c1 !== c)
}

/** The cells of some rectangles that show what is written there, also the one in which that is typed. */
function* shownCells(sheet: Sheet, home: CellPos, targets: readonly Rect[]): Generator<CellPos> {
  const unseen = unseenRows(sheet)
  const folded = foldedCols(sheet)
  for (const { r1, c1, r2, c2 } of targets) {
    for (let r = r1; r <= r2; r++) {
      if (unseen.has(r) && r !== home.r) continue
      for (let c = c1; c <= c2; c++) {
        if ((!folded.has(c) || c === home.c) && !isCovered(sheet, r, c)) yield { r, c }
      }
    }
  }
}

/** Writes an entry into every cell of some rectangles; a formula's references move with it. */
function fill(sheet: Sheet, home: CellPos, text: string, targets: readonly Rect[]): void {
  const { wb } = sheet
  const tree: Node | null =
    isFormulaText(text) && !keepsText(sheet, home.r, home.c) ? bindTableNames(parse(text), wb, sheet) : null
  /** Formats of results by column, those of new formulas and of earlier ones: the first one is that of all below it. */
  const [formats, earlier] = [new Map<number, string | null>(), new Map<number, string | null>()]
  const formatIn = (known: typeof formats, r: number, c: number, formula: Node): string | null => {
    if (!known.has(c)) known.set(c, resultFormat(sheet, formula, { r, c }))
    return known.get(c)!
  }
  const writeFormula = (typed: Node, { r, c }: CellPos): void => {
    const formula = shiftAst(totalOfColumn(typed, sheet, home, { r, c }), r - home.r, c - home.c)
    const before = sheet.getCell(r, c)?.f
    const { numFmt = 'General' } = sheet.getStyle(r, c)
    const isOpen = numFmt === 'General' || (before && formatIn(earlier, r, c, before) === numFmt)
    wb.setFormulaAst(sheet, r, c, formula, WITHOUT_RECALC)
    const format = isOpen ? formatIn(formats, r, c, formula) : formatKept(sheet, formula, numFmt, { r, c })
    if ((format ?? 'General') !== numFmt) wb.setStyle(sheet, r, c, { numFmt: format })
  }
  for (const { r, c } of shownCells(sheet, home, targets)) {
    if (tree && !keepsText(sheet, r, c)) writeFormula(tree, { r, c })
    else if (isFormulaText(text)) wb.setValue(sheet, r, c, text, WITHOUT_RECALC)
    else wb.setInput(sheet, r, c, text, WITHOUT_RECALC)
    wrapLines(sheet, r, c, text)
  }
}

/** What an entry means for a table around or beside its cell. */
function planFor(app: App, sheet: Sheet, home: CellAt, text: string): TableEditPlan | null {
  const plan = app.tableEditPlan(home, text)
  const before = sheet.getCell(home.r, home.c)?.f
  if (plan?.kind !== 'calc' || !before) return plan
  const firstRow = plan.t.header ? plan.t.r1 + 1 : plan.t.r1
  return { ...plan, prev: print(shiftAst(before, firstRow - home.r, 0)) }
}

function scopeOf(sheet: Sheet, plan: TableEditPlan | null, { r, c }: CellPos, targets: readonly Rect[]): Scope {
  if (plan?.scope === 'workbook') return WORKBOOK
  if (!plan) return { type: 'cells', sheet, rects: targets }
  // A row of the table with those beside it, which may go on from it, or a column.
  const { r1, c1, r2, c2 } = plan.t
  const isRow = plan.kind === 'growRow' || plan.kind === 'record'
  const rect = isRow
    ? { r1: Math.max(r1, r - 1), c1, r2: Math.max(r, Math.min(r2, r + 1)), c2 }
    : { r1, c1: c, r2, c2: c }
  return { type: 'cells', sheet, rects: [rect] }
}

/** Whether a formula has a mistake; the user is told. */
function refusesMistake(app: App, text: string): boolean {
  const mistake = isFormulaText(text) ? mistakeIn(text) : null
  if (mistake === null) return false
  void app.dialogs.alert(`There's a problem with this formula.\n\n${mistake}\n\n${NO_FORMULA}`)
  return true
}

/** An entry that nothing refuses, on its way into the sheet. */
interface Entry {
  sheet: Sheet
  home: CellAt
  text: string
  targets: readonly Rect[]
  options: CommitOptions
  /** Formulas below or beside it that may go on from it then. */
  below: readonly PassingRecord[]
  /** What tables take in of cells that all get it. */
  takings: readonly Taking[]
}

/** Writes an entry with everything that follows from it. */
function store(
  app: App,
  { sheet, home, text, targets, options, below, takings }: Entry,
  plan: TableEditPlan | null,
): void {
  const { wb } = sheet
  const { r, c } = home
  const words = app.editor.active ? app.editor.words : null
  const before = sheet.getCell(r, c)?.f
  const write = (): void => {
    if (plan?.kind === 'growRow') continueFormats(sheet, plan.t)
    for (const { table, rows } of takings) if (rows > 0) continueFormats(sheet, table, rows)
    if (options.fillSelection || options.array) fill(sheet, home, text, targets)
    else {
      const { numFmt = 'General' } = sheet.getStyle(r, c)
      if (options.numFmt && numFmt === 'General') wb.setStyle(sheet, r, c, { numFmt: options.numFmt })
      // Behind an apostrophe the "=" of a picked text is a sign like any other.
      wb.setInput(sheet, r, c, options.picked && isFormulaText(text) ? `'${text}` : text, WITHOUT_RECALC)
      if (numFmt === 'General' && !isFormulaText(text)) showSeconds(sheet, r, c)
    }
    keepWords(sheet, r, c, words)
    const link = app.autoCorrectOptions().links === false ? null : linkFor(text)
    if (link) sheet.links.set(KEY(r, c), link)
    else if (text === '') for (const area of targets) clearLinks(sheet, area)
    wrapLines(sheet, r, c, text)
    adoptFormat(sheet, r, c, before)
    goOnFromNew(sheet, below)
  }
  const area = targets.length === 1 ? targets[0]! : { r1: r, c1: c, r2: r, c2: c }
  wb.batch(() => (plan ? write() : continuingRules(sheet, area, write)))
  if (plan) wb.batch(() => app.tableAfterEdit(plan, home, text))
  else if (takings.length > 0) {
    wb.batch(() => {
      for (const { area } of takings) takeWritten(sheet, area)
    })
  } else if (sheet.tables.length > 0) app.syncTableHeaders(sheet)
  for (const target of targets) widenColumns(app, sheet, target)
  const results = sheet.spills.get(KEY(r, c))
  if (results) widenForNumbers(app, sheet, results)
}

/** What a typed text comes to in its cell. */
interface Meaning {
  /** As it is stored: behind an apostrophe where it stays a text. */
  text: string
  rule: EntryRule | undefined
  /** The cell takes every text as it is. */
  isAsIs: boolean
}

/** Reads a typed text, or one that was picked from a list, in the place of the `original` one. */
function meaningOf(sheet: Sheet, home: CellPos, typed: string, original: string | null, isPicked: boolean): Meaning {
  const { r, c } = home
  const isText = keepsText(sheet, r, c)
  const isAsIs = isText || isPicked
  const rule = ruleAt(sheet, r, c) ?? ruleToCome(sheet, r, c)
  if (typed === original) return { text: typed, rule, isAsIs }
  const meant = isAsIs ? typed : meantAmong(sheet, r, c, meantText(typed))
  const isBeside = !isAsIs && !rule && isTextBeside(sheet, r, c, meant)
  // Without a rule, only texts are offered.
  const isListed = !isText && (rule ? isListedName(sheet, rule, meant, home) : isPicked && readsOtherwise(meant))
  return { text: isBeside || isListed ? `'${meant}` : meant, rule, isAsIs }
}

/** What a number with decimals has. */
const DECIMALS = /[.,]\d/

/** Whether a cell may show decimals after an entry, and shows none yet: among whole amounts 7.50 is as whole as they are. */
function mayBringCents({ sheet, home: { r, c }, text, options }: Entry): boolean {
  if (!DECIMALS.test(text)) return false
  if (isFormulaText(text) || options.fillSelection) return true
  const format = parseInput(text).fmt ?? formatAt(sheet, r, c)
  return !showsDecimals(sheet, r, c) && !hidesDecimals(format ?? '')
}

/** Stores an entry as one step, and what can be calculated at once. */
function runEntry(app: App, entry: Entry, plan: TableEditPlan | null): void {
  const { sheet, home, text, targets, options, below, takings } = entry
  const { wb } = sheet
  const touched = [...targets, ...areasOfPassing(below)]
  const scope = takings.length > 0 ? WORKBOOK : scopeOf(sheet, plan, home, touched)
  const areas = scope.type === 'cells' ? scope.rects : []
  const change = (): void => keepingTaken(sheet, areas, () => store(app, entry, plan))
  const write = (): void => (mayBringCents(entry) ? showingCents(sheet, areas, change) : change())
  const run = (): void => app.undo.run('Typing', scope, write)
  const isPlain = !options.fillSelection && !options.array
  if (isPlain && !plan && !isFormulaText(text) && below.length === 0) wb.enter(sheet, home.r, home.c, run)
  else wb.soon(run)
  app.computeRest()
}

/** Tells when the formulas around a list pass over a new entry of it, in the place of a value `before`. */
function tellOfPlace(app: App, { sheet, home }: Entry, wasBlank: boolean, before: CellValue): void {
  const { r, c } = home
  // A number in place of a mistyped one, or of "?", is as new to its list as one in a blank cell. A heading is none.
  const isNumberNow = typeof before === 'string' && typeof sheet.getValue(r, c) === 'number'
  if (wasBlank || (isNumberNow && listAt(sheet, r, c)?.r1 !== r))
    tellLeftOut(app, sheet, { r1: r, c1: c, r2: r, c2: c })
  if (wasBlank) tellUnlisted(sheet.wb, home, app.groupSheets())
}

/** Warns of an entry; it is stored after all when its user says so. */
async function askToKeep({ dialogs, editor }: App, warning: string, title?: string): Promise<void> {
  const question = `${warning}\n\nDo you want to keep this entry?`
  if ((await dialogs.choice(question, ['Yes', 'No'], title || undefined, 'No')) === 'Yes') editor.commitAnyway()
}

const operations = {
  /** Stores an edited text; false when it was refused and the editor must stay open. */
  commitEdit(this: App, home: CellAt, typed: string, options: CommitOptions = {}): boolean {
    const { wb, editor } = this
    const { r, c, uid } = home
    const sheet = wb.sheetByUid(uid)
    if (!sheet) return true
    const original = editor.originalOf(home)
    const { text, rule, isAsIs } = meaningOf(sheet, home, typed, original, options.picked === true)
    const isPlain = !options.fillSelection && !options.array
    // What came from a file may be more than people can type.
    const isAsBefore = editor.isUnchanged(home, text, options)
    if (!isAsIs && !isAsBefore && refusesMistake(this, text)) return false
    const cell = { r1: r, c1: c, r2: r, c2: c }
    const targets = options.fillSelection ? this.sel.ranges.map(range => this.clipRange(range)) : [cell]
    if (!isAsBefore && this.refusesChange(cellsOf(sheet, targets))) return false
    if (rule && text !== '' && !this.checkValidation(rule, text, home, options.isAgreed)) return false
    if (isAsBefore) return true

    const plan = isPlain ? planFor(this, sheet, home, text) : null
    const below = options.array || plan || text === '' ? [] : targets.flatMap(area => recordsPassing(sheet, area))
    const mayGrow = options.fillSelection && text !== '' && tableHabits(this.autoCorrectOptions()).grow
    const takings = mayGrow ? targets.flatMap(area => tableTaking(sheet, area) ?? []).filter(({ moves }) => !moves) : []
    const entry = { sheet, home, text, targets, options, below, takings }
    const tellColumn = plan?.kind === 'calc' ? watchColumn(this, sheet, plan, home) : null
    const { circular } = wb
    const before = sheet.getValue(r, c)
    try {
      runEntry(this, entry, plan)
    } catch (failure) {
      // An entry that is repeated on grouped sheets fails as a whole.
      if (this.inGroup) throw failure
      this.dialogs.alertFailure(failure)
      return false
    }
    const mistake = mistakenCircle(wb)
    const isCircular = mistake !== null && mistake !== circular
    if (isCircular) this.tellCircular(mistake)
    if (isPlain) tellOfPlace(this, entry, original === '', before)
    if (isPlain && isAsIs) tellKeptText(this, home, text)
    // Of a formula one thing is told at a time.
    const isTold = isCircular || tellColumn?.() || (isPlain && !isAsIs && tellReading(this, home, text))
    const table = !isTold && plan && isFormulaText(text) ? tableAt(sheet, r, c) : null
    if (table) tellFilled(this, sheet, { ...cell, r2: dataR2(table) })
    // The editor brings the window up to date when it closes.
    if (!editor.active) this.refreshUI()
    return true
  },
  /** Whether a typed text is a formula that can't be stored as it is written. */
  hasMistake(typed: string): boolean {
    const text = meantText(typed)
    return isFormulaText(text) && mistakeIn(text) !== null
  },
  /** Says that a formula depends on itself. */
  tellCircular(cell: { sheet: Sheet; r: number; c: number }): void {
    toast(`Circular reference: ${cell.sheet.name}!${addr(cell.r, cell.c)} refers to itself directly or indirectly.`)
  },

  /** Whether a cell of the active sheet, the active one unless given, is locked by protection. */
  isReadOnlyCell(this: App, r?: number, c?: number): boolean {
    const { active } = this.sel
    return isLocked(this.sheet, r ?? active.r, c ?? active.c)
  },
  /** Says that a locked cell cannot be changed; `isTyped` tells that the user has begun to type there. */
  protectedWarning(this: App, isTyped = false): void {
    if (isTyped) this.dialogs.refuseTyping(PROTECTED)
    else void this.dialogs.alert(PROTECTED)
  },

  /** The rule for what may be typed into a cell of the active sheet, or the list that the cell offers. */
  validationFor(this: App, r: number, c: number): EntryRule | null {
    const rule = ruleAt(this.sheet, r, c)
    if (rule) return rule
    const pivotFilter = this.pivotFilterCell(r, c)
    if (pivotFilter) return { type: 'list', pivotFilter }
    const totalsOf = this.totalsMenuFor(r, c)
    return totalsOf && { type: 'list', totalsOf }
  },
  /**
   * Whether a text may be stored in a cell under a rule; the user is told what the rule says. One that the rule only
   * warns of is stored when its user agrees.
   */
  checkValidation(this: App, rule: EntryRule, text: string, home: CellAt, isAgreed = false): boolean {
    const { errorStyle = 'stop', errorMessage, errorTitle } = rule
    const sheet = this.wb.sheetByUid(home.uid) ?? this.sheet
    if (accepts(sheet, rule, text, home) || rule.showError === false) return true
    if (errorStyle === 'warning') {
      if (!isAgreed) void askToKeep(this, errorMessage || NOT_VALID, errorTitle)
      return isAgreed
    }
    void this.dialogs.alert(errorMessage || NOT_VALID, errorTitle || undefined)
    return errorStyle === 'information'
  },
  /** What the list of a rule offers at the active cell. */
  validationItems(this: App, rule: EntryRule): ListItem[] {
    return offeredItems(this.sheet, rule, this.sel.active)
  },
}
type EntryOperations = typeof operations
declare module '../../app.ts' {
  interface App extends EntryOperations {}
}

export function installEntry(app: typeof App): void {
  extend(app, operations)
}
