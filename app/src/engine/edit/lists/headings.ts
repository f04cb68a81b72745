// Which rows on top of a list are its headings, and no records. People write titles above them, put headings into
// several rows, and keep there what all records are measured by, such as the points of a test.
import { numbersFrom } from '../../core/index.ts'
import { showsDays } from '../../format/index.ts'
import { someNode } from '../../parser/index.ts'
import type { Node, Rect } from '../../types.ts'
import { cellsMeant } from '../../workbook/formula-references.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import { partsNamed } from '../readers/totals-between.ts'
import { comesAgain, filledColumns, goesOnAbove, isOverNamed, isPeriod, isTextHeader, verdict } from './header-row.ts'
import { numbersMeant } from './numbers-meant.ts'
import { repeats } from './totals.ts'

/** Rows on top of a list that are looked at. */
const MOST_ROWS = 12
/** Rows of a title above the headers at most; more where these stand over numbers, as in letters with an address. */
const MOST_TITLES = 4
const WEEK = 7

/** The rows on top of some cells that aren't records. */
export interface Headings {
  /** The first record. */
  first: number
  /** Whether the row above it names the columns. */
  hasHeader: boolean
  /** The row with the names, which may have their units below it; that of the first record without any. */
  names: number
}

/** The first rows of some cells, as far as they may be headings. */
class Top {
  private readonly sheet: Sheet
  private readonly area: Rect
  private readonly columns: readonly number[]

  constructor(sheet: Sheet, area: Rect) {
    this.sheet = sheet
    this.area = area
    this.columns = filledColumns(sheet, area)
  }

  private from(r: number): Rect {
    return { ...this.area, r1: r }
  }
  /** The columns in which a row holds something. */
  private filled(r: number): number[] {
    return this.columns.filter(c => this.sheet.getValue(r, c) !== null)
  }
  private hasFormulas(r: number): boolean {
    return this.columns.some(c => this.sheet.getCell(r, c)?.isFormula)
  }
  /** Whether a row holds typed texts and nothing else but years and dates. */
  private isOfWords(r: number): boolean {
    const { sheet, columns } = this
    const isWord = (c: number): boolean => {
      const value = sheet.getValue(r, c)
      return value === null || typeof value === 'string' || isPeriod(sheet, r, c)
    }
    return !this.hasFormulas(r) && columns.every(isWord)
  }

  /**
   * The last of these rows that records read with "$", or by a name; -1 without any. Their formulas
   * would read another row if it moved.
   */
  private lastMeasure(): number {
    const { sheet, area, columns } = this
    const { r1, c1, r2, c2 } = area
    let last = -1
    /** Between subtotals, sums name the records group by group: a group of one is no measure. */
    const parts = new Set<Node>()
    const note = (node: Node, top: number): boolean => {
      for (const part of partsNamed(node)) parts.add(part)
      if (parts.has(node)) return false
      const ref = node.t === 'name' ? sheet.wb.getName(node.name, sheet)?.ast : node
      if (ref?.t !== 'ref' || !ref.ar1 || !ref.ar2 || ref.r1 !== ref.r2) return false
      const read = cellsMeant(ref, sheet)
      if (read?.sheet === sheet && read.c1 >= c1 && read.c2 <= c2 && read.r1 >= r1 && read.r1 < top) {
        last = Math.max(last, read.r1)
      }
      return false
    }
    for (const c of columns) {
      /** The first row of the formulas that are filled down. */
      let top = r1
      sheet.cells.eachDown(c, r1, Math.min(r2, r1 + MOST_ROWS), cell => {
        if (!repeats(cell, -1)) top = cell.r
        const isFilled = top < cell.r || repeats(cell, 1) || r2 - r1 < 3
        if (cell.f && isFilled) someNode(cell.f, node => note(node, top))
      })
    }
    return last
  }

  /** The last of these rows with cells that are merged over others, and otherwise than in records; -1 without any. */
  private lastMerged(): number {
    const { r1, c1, r2, c2 } = this.area
    const { merges } = this.sheet
    let last = r1 - 1
    for (let r = r1; r <= last + 1 && r < Math.min(r2, r1 + MOST_ROWS); r++) {
      const here = merges.filter(area => area.r1 === r && area.c1 <= c2 && area.c2 >= c1 && area.r2 < r2)
      const isApart = ({ r2: end, ...own }: Rect): boolean =>
        !merges.some(area => area.r1 === end + 1 && area.c1 === own.c1 && area.c2 === own.c2)
      for (const area of here.filter(isApart)) {
        const rows = numbersFrom(r, area.r2)
        if (rows.every(row => this.isOfWords(row))) last = Math.max(last, area.r2)
      }
    }
    return last >= r1 ? last : -1
  }

  /** How many columns the rows above one name: what is merged over several names none of them. */
  private namedAbove(first: number): number {
    const { sheet, area, columns } = this
    const isName = (r: number, c: number): boolean => {
      const merged = sheet.mergeAt(r, c)
      return sheet.getValue(r, c) !== null && (!merged || merged.c1 === merged.c2)
    }
    return columns.filter(c => numbersFrom(area.r1, first - 1).some(r => isName(r, c))).length
  }

  /**
   * The row from one on that names the columns, below titles and the names of groups of columns; null without one. A
   * single text over numbers is the name of their column when no other row names any.
   */
  private headerFrom(first: number): number | null {
    const { sheet, area } = this
    const isPart = goesOnAbove(sheet, area)
    let lone: number | null = null
    for (let r = first; r < Math.min(area.r2, first + MOST_ROWS); r++) {
      const isFar = r > first + MOST_TITLES && this.overNumbers(r) === 0
      const looksLikeNames = !isFar && (verdict(sheet, this.from(r)) ?? (!isPart && isTextHeader(sheet, this.from(r))))
      const below = isPart || (looksLikeNames && this.isOfTexts(r)) ? null : this.namesBelow(r)
      if (below !== null) return below

      const [isTitle, isOfGroups] = [this.isTitle(r), this.isOfGroups(r)]
      const areNamesNext = isOfGroups && verdict(sheet, this.from(r + 1)) === true
      if (looksLikeNames && !isTitle && !areNamesNext) return r
      // A record: the names are above it, or there are none.
      if (!isTitle && !isOfGroups && !this.isBoldWithNext(r)) return lone
      lone = isTitle && looksLikeNames ? r : null
    }
    return lone
  }

  /** Whether a row holds a single entry at most, over several columns. */
  private isTitle(r: number): boolean {
    return this.columns.length > 1 && this.filled(r).length <= 1
  }
  /** Whether a row may name groups of columns: it has few words, and the next row more, or names over numbers. */
  private isOfGroups(r: number): boolean {
    const { length } = this.filled(r)
    const areNamesNext = this.overNumbers(r + 1) > 1 && isTextHeader(this.sheet, this.from(r + 1))
    const areFew = length * 2 <= this.columns.length || areNamesNext
    return length < this.filled(r + 1).length && ((areFew && this.isOfWords(r)) || this.isOverDays(r))
  }
  /** Whether all that a row says stands over days that follow each other, as weekdays do over the dates of a plan. */
  private isOverDays(r: number): boolean {
    const { sheet } = this
    const over = this.filled(r)
    const days = over.map(c => sheet.getValue(r + 1, c))
    const steps = days.slice(1).map((day, i) => Number(day) - Number(days[i]))
    const areFollowing = steps.length > 1 && steps.every(step => step > 0 && step <= WEEK)
    const areDates = over.every(c => showsDays(sheet.getStyle(r + 1, c).numFmt))
    // A record may hold a few numbers that follow each other.
    return areFollowing && (areDates || over.length > WEEK) && verdict(sheet, this.from(r + 1)) === true
  }
  /** Several bold rows on top are headings together, unless records are bold, too. */
  private isBoldWithNext(r: number): boolean {
    return this.isBold(r) && this.isBold(r + 1) && !this.isBold(this.area.r2)
  }
  private isOfTexts(r: number): boolean {
    return this.columns.every(c => typeof (this.sheet.getValue(r, c) ?? '') === 'string')
  }

  /** How many texts of a row stand over numbers; the first record may leave them out. */
  private overNumbers(r: number): number {
    const { sheet, columns } = this
    const below = (c: number): unknown => sheet.getValue(r + 1, c) ?? sheet.getValue(r + 2, c)
    return columns.filter(c => typeof sheet.getValue(r, c) === 'string' && typeof below(c) === 'number').length
  }

  /**
   * The names of all columns below a row, if all from that one on say something of the list as a whole; null otherwise.
   */
  private namesBelow(r: number): number | null {
    const { sheet, area, columns } = this
    if (this.filled(r).length === columns.length && this.isOfWords(r)) return null
    for (let names = r + 1; names < Math.min(area.r2, r + MOST_ROWS); names++) {
      if (!this.isOfWords(names) || this.overNumbers(names) === 0 || !verdict(sheet, this.from(names))) continue
      if (!isTextHeader(sheet, this.from(names))) continue
      return numbersFrom(r, names - 1).every(row => this.isOfWhole(row, names)) ? names : null
    }
    return null
  }

  /**
   * Whether a row above the names is none like those below them: it sums these up, leaves all but a label and a value
   * blank, isn't bold as the names are, or has a date over one of them, as in "valid from 1/1/2027".
   */
  private isOfWhole(r: number, names: number): boolean {
    const { sheet, area, columns } = this
    const readsRecords = (node: Node): boolean => {
      const ref = node.t === 'name' ? sheet.wb.getName(node.name, sheet)?.ast : node
      const read = ref?.t === 'ref' ? cellsMeant(ref, sheet) : null
      if (read?.sheet !== sheet || read.r1 === read.r2) return false
      return read.r2 > names && read.c1 <= area.c2 && read.c2 >= area.c1
    }
    const filled = this.filled(r)
    if (filled.length <= 2 && columns.length > 2) return true
    if (filled.length < columns.length && filled.some(c => isPeriod(sheet, r, c))) return true
    if (this.isBold(names) && !filled.some(c => sheet.getStyle(r, c).bold)) return true
    return filled.some(c => {
      const tree = sheet.getCell(r, c)?.f
      return !!tree && someNode(tree, readsRecords)
    })
  }

  /** Whether a row has words, all of them bold. */
  private isBold(r: number): boolean {
    const filled = this.filled(r)
    return filled.length > 0 && this.isOfWords(r) && filled.every(c => this.sheet.getStyle(r, c).bold)
  }

  /** Whether a row below others that name the columns says how they are measured, kg or hours, or for which years. */
  private isOfUnits(r: number): boolean {
    const { sheet, columns, area } = this
    const [corner, ...others] = this.filled(r)
    const areAmounts = others.every(c => numbersMeant(String(sheet.getValue(r, c)), false) === 'amounts')
    // It may also name the column of labels, where the row above has left that blank; Zoe, who was ill all week, is a
    // record.
    const isCornerNamed = corner === columns[0] && sheet.getValue(r - 1, corner!) === null && areAmounts
    const filled = isCornerNamed && others.length > 1 ? others : this.filled(r)
    const units = filled.filter(c => typeof sheet.getValue(r + 1, c) === 'number')
    // Without a name of its own, a row may also say "yes/no" over texts.
    const areUnits = units.length === filled.length || (units.length > 0 && filled[0] !== columns[0])
    if (r >= area.r2 || !areUnits || filled.length === 0 || !this.isOfWords(r)) return false
    // Records hold years, too. Several that name columns leave the column of labels blank.
    if (filled.some(c => isPeriod(sheet, r, c))) {
      const areNames = filled.length > 1 && filled[0] !== columns[0]
      return areNames && filled.every(c => isOverNamed(sheet, r, c))
    }
    const isLabelled = filled.length < columns.length || filled.length > 1
    const own = filled.map(c => ({ c, text: String(sheet.getValue(r, c)) }))
    return isLabelled && !own.some(({ c, text }) => comesAgain(sheet, text, { r1: r + 1, c1: c, r2: area.r2, c2: c }))
  }

  /** The first row below the names of the columns, from one on that follows a row which records read. */
  private belowMeasures(r: number): number {
    const { r2 } = this.area
    let first = r
    // Records have formulas where a row of texts has none.
    while (first < r2 && this.isOfWords(first) && this.hasFormulas(first + 1)) first++
    // Of several values above the names, records may read the first ones only.
    return first < r2 ? (this.namesBelow(first) ?? first - 1) + 1 : first
  }
  /** The last bold row that belongs to one with names; that row without any. */
  private lastOfNames(r: number): number {
    let names = r
    while (names + 1 < this.area.r2 && this.isBoldWithNext(names)) names++
    return names
  }

  find(): Headings {
    const { r1, r2 } = this.area
    const measure = this.lastMeasure()
    const top = Math.min(r2, Math.max(r1 - 1, measure, this.lastMerged()) + 1)
    const below = measure < 0 ? top : this.belowMeasures(top)
    const [named, count] = [this.namedAbove(below), this.columns.length]
    const isNamed = below > r1 && (measure >= 0 || named === count)
    // A column that was added later may have no name.
    const lastAbove = named * 2 > count ? below - 1 : null
    const header = isNamed ? below - 1 : (this.headerFrom(below) ?? lastAbove)
    if (header === null) return { first: below, hasHeader: false, names: below }
    const names = this.lastOfNames(header)
    let first = names + 1
    while (this.isOfUnits(first)) first++
    return { first, hasHeader: true, names }
  }
}

/** Finds the headings on top of some cells, of which at least the last row is a record. */
export const headingsIn = (sheet: Sheet, area: Rect): Headings => new Top(sheet, area).find()
