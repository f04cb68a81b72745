// The defined names of an .xls file. Some are settings of sheets, some stand for functions; the others become names
// of the workbook.
import { ERR } from '../../core/index.ts'
import type { Warnings } from '../../core/warnings.ts'
import { keep, parseSaved, printSaved } from '../../parser/index.ts'
import type { Node } from '../../types.ts'
import type { SavedName, SheetData } from '../../workbook/record.ts'
import { fromExcelFormula, isIncalculable, mayBeArea, type NameLookup } from '../package/formula.ts'
import { firstArea, readPrintAreas, readTitles } from '../package/sheet/print.ts'
import type { BookName } from './formula.ts'
import { type Globals, nameText } from './globals.ts'

/** A name with its formula, as far as it can be had. */
interface ReadName {
  own: BookName
  /** Null when no text can say it. */
  text: string | null
  /** Null when the text can't be parsed. */
  tree: Node | null
}

function readFormula(globals: Globals, own: BookName): ReadName {
  const read: ReadName = { own, text: null, tree: null }
  try {
    read.text = nameText(globals, own)
    read.tree = parseSaved(`=${fromExcelFormula(read.text)}`)
  } catch {
    // What was had of it stays.
  }
  return read
}

const keysOf = (names: readonly ReadName[]): ReadonlySet<string> =>
  new Set(names.map(({ own }) => own.name.toLowerCase()))

/** What the names of the program itself set on their sheet, by their numbers. */
const SETTINGS: ReadonlyMap<number, (data: SheetData, formula: string) => unknown> = new Map([
  [0x06, readPrintAreas],
  [
    0x07,
    (data: SheetData, formula: string) => {
      data.pageSetup = { ...data.pageSetup, ...readTitles(formula) }
    },
  ],
  [
    0x0d,
    (data: SheetData, formula: string) => {
      const area = firstArea(formula)
      if (area && area.r2 > area.r1) data.filter = { ...area, criteria: {} }
    },
  ],
])

export class BookNames {
  private readonly settings: ReadName[]
  private readonly named: ReadName[]
  /** What formulas see of the names. */
  readonly lookup: NameLookup

  constructor(globals: Globals) {
    const all = globals.names.filter(({ isFunction }) => !isFunction).map(own => readFormula(globals, own))
    this.settings = all.filter(({ own }) => own.builtIn !== null)
    this.named = all.filter(({ own }) => own.builtIn === null)
    const defined = keysOf(this.named)
    const areas = keysOf(this.named.filter(({ tree }) => tree && mayBeArea(tree)))
    this.lookup = {
      isDefined: name => defined.has(name.toLowerCase()),
      isArea: name => areas.has(name.toLowerCase()),
    }
    // A name that uses a lost one is lost, too.
    for (let lost = keysOf(this.named.filter(({ tree }) => !tree)), before = -1; lost.size > before; ) {
      before = lost.size
      const known = lost
      if (known.size > 0) this.lookup.isLost = name => known.has(name.toLowerCase())
      lost = keysOf(this.named.filter(({ tree }) => !tree || isIncalculable(tree, this.lookup)))
    }
  }

  /**
   * Gives the sheets their settings and returns the names that people know as names. `sheets` has the sheets in the
   * order of the file, null for one that was not read.
   */
  read(sheets: readonly (SheetData | null)[], warnings: Warnings): SavedName[] {
    for (const { own, text } of this.settings) {
      const sheet = sheets[own.scope - 1]
      if (sheet && text !== null) SETTINGS.get(own.builtIn!)?.(sheet, text)
    }
    return this.named.flatMap(({ own: { name, scope, hidden }, text, tree }) => {
      const sheet = scope > 0 ? sheets[scope - 1] : null
      if (sheet === null && scope > 0) return []
      if (text === null) {
        warnings.add(
          `The name "${name}" uses a formula Quintabel can't read, so it was left out. Formulas that use it keep their last saved values.`,
        )
        return []
      }
      const formula = tree ? fromExcelFormula(text) : printSaved(keep(text, ERR.NAME))
      return [{ name, formula, sheet: sheet?.name ?? null, comment: '', ...(hidden && { hidden }) }]
    })
  }
}
