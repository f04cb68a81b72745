// The defined names of an .xls file. Some are settings of sheets, some stand for functions; the others become names
// of the workbook, if their formulas can be read.
import type { SavedName, SheetData } from '../../workbook/record.ts'
import { fromExcelFormula, mayBeArea, type NameLookup, parseFileFormula } from '../package/formula.ts'
import { firstArea, readTitles } from '../package/sheet/print.ts'
import type { BookName } from './formula.ts'
import { type Globals, nameText } from './globals.ts'

/** Names that use lost names are lost themselves: this often they are looked through again. */
const MOST_PASSES = 20

/** A name that people gave to a formula. */
const isOwn = ({ builtIn, isFunction }: BookName): boolean => builtIn === null && !isFunction

/** Marks the names whose formulas can't be read, and tells what formulas see of the others. */
export function sortNames(globals: Globals): NameLookup {
  const areas = new Set<string>()
  const isReadable = (name: BookName): boolean => {
    try {
      if (mayBeArea(parseFileFormula(nameText(globals, name)))) areas.add(name.name.toLowerCase())
      return true
    } catch {
      return false
    }
  }
  const own = globals.names.filter(isOwn)
  let waiting = own
  for (let pass = 0; pass < MOST_PASSES; pass++) {
    for (const name of waiting) name.isLost = !isReadable(name)
    const readable = waiting.filter(({ isLost }) => !isLost)
    if (readable.length === waiting.length) break
    waiting = readable
  }
  const defined = new Set(own.map(({ name }) => name.toLowerCase()))
  return {
    isDefined: name => defined.has(name.toLowerCase()),
    isArea: name => areas.has(name.toLowerCase()),
  }
}

/** What the names of the program itself set on their sheet, by their numbers. */
const SETTINGS: ReadonlyMap<number, (data: SheetData, formula: string) => void> = new Map([
  [
    0x06,
    (data: SheetData, formula: string) => {
      const area = firstArea(formula)
      if (area) data.printArea = area
    },
  ],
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

/**
 * Gives the sheets their settings and returns the names that people know as names. `sheets` has the sheets in the
 * order of the file, null for one that was not read. To be called once all formulas are decoded: they tell which
 * hidden names are needed.
 */
export function readNames(globals: Globals, sheets: readonly (SheetData | null)[]): SavedName[] {
  const names: SavedName[] = []
  for (const name of globals.names) {
    const sheet = name.scope > 0 ? sheets[name.scope - 1] : undefined
    if (name.builtIn !== null) {
      const set = SETTINGS.get(name.builtIn)
      try {
        if (sheet && set) set(sheet, nameText(globals, name))
      } catch {
        // A setting that can't be read is none.
      }
    } else if (isOwn(name) && (!name.hidden || name.isUsed) && (name.scope === 0 || sheet)) {
      if (name.isLost) {
        globals.warnings.add(
          `The name "${name.name}" uses a formula Quintabel can't read, so it was left out. Formulas that use it keep their last saved values.`,
        )
        continue
      }
      const formula = fromExcelFormula(nameText(globals, name))
      names.push({ name: name.name, formula, sheet: sheet?.name ?? null, comment: '' })
    }
  }
  return names
}
