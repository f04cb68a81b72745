// Event procedures: which ones a workbook has for what happened, found by name in the modules of its sheets and its
// own.
import type { Sheet } from '../../workbook/sheet.ts'
import type { Workbook } from '../../workbook/workbook.ts'
import type { ArgumentItem, Coroutine, FoundProcedure, MacroValue, VbaProgram } from '../language/index.ts'
import type { ExcelOM } from '../objects/index.ts'

/** An event under its names in the module of a sheet and in that of the workbook. */
export interface EventNames {
  readonly sheet?: string
  readonly workbook?: string
}

/** An event procedure. */
export interface Handler extends FoundProcedure {
  readonly program: VbaProgram
  /** It is the workbook's, for an event of a sheet: that sheet comes before the other arguments. */
  readonly sheetArg: boolean
}

/** The names of the event procedures that a program has in its document modules, in lower case. */
const names = new WeakMap<VbaProgram, ReadonlySet<string>>()

function handlerNames(program: VbaProgram): ReadonlySet<string> {
  let found = names.get(program)
  if (!found) {
    const documents = program.modules.filter(({ kind }) => kind === 'document')
    found = new Set(documents.flatMap(({ code }) => code.ast.procs.map(({ low }) => low)))
    names.set(program, found)
  }
  return found
}

/** Whether any sheet, or the workbook, has a procedure for an event. */
export const handlesEvent = (program: VbaProgram, { sheet = '', workbook = '' }: EventNames): boolean => {
  const found = handlerNames(program)
  return found.has(sheet.toLowerCase()) || found.has(workbook.toLowerCase())
}

const codeNameOf = (wb: Workbook): string => (wb.codeName || 'ThisWorkbook').toLowerCase()

function procedureOf(
  program: VbaProgram,
  codeName: string | undefined,
  name: string | undefined,
): FoundProcedure | null {
  if (!name || !codeName || !handlerNames(program).has(name.toLowerCase())) return null
  const low = codeName.toLowerCase()
  const mod = program.modules.find(module => module.kind === 'document' && module.low === low)
  const proc = mod && program.procOf(mod, name)
  return proc && proc.kind !== 'property' ? { mod, proc } : null
}

/** The procedures for an event: the sheet's first, then the workbook's. */
export function handlersOf(program: VbaProgram, wb: Workbook, sheet: Sheet | null, event: EventNames): Handler[] {
  const own = sheet && procedureOf(program, sheet.codeName, event.sheet)
  const general = procedureOf(program, codeNameOf(wb), event.workbook)
  return [
    ...(own ? [{ ...own, program, sheetArg: false }] : []),
    ...(general ? [{ ...general, program, sheetArg: sheet !== null }] : []),
  ]
}

/** Runs event procedures one after the other. */
export function* runHandlers(
  om: ExcelOM,
  handlers: readonly Handler[],
  sheet: Sheet | null,
  args: readonly ArgumentItem[] = [],
): Coroutine<MacroValue | undefined> {
  for (const { program, mod, proc, sheetArg } of handlers) {
    const first = sheetArg && sheet ? [{ v: om.sheetObj(sheet) }] : []
    yield* program.callProc(mod, proc, [...first, ...args])
  }
  return undefined
}
