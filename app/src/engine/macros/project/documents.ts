// The modules behind the workbook and its sheets: they are found by code names, which stay when a sheet is renamed.
import { randomBytes } from '../../encryption/bytes.ts'
import type { MacroModule, MacroProject } from '../../workbook/macro-project.ts'
import { newModule } from '../../workbook/macro-project.ts'
import { copyOf } from '../../workbook/plain-data.ts'
import type { Sheet } from '../../workbook/sheet.ts'
import type { Workbook } from '../../workbook/workbook.ts'
import { belongsToWorkbook } from './source.ts'

const THIS_WORKBOOK = 'ThisWorkbook'

/** A new id for a project. */
export function newProjectId(): string {
  const digits = randomBytes(16).toHex().toUpperCase()
  const [, ...groups] = /^(.{8})(.{4})(.{4})(.{4})(.{12})$/.exec(digits)!
  return `{${groups.join('-')}}`
}

const newDocument = (name: string, isWorkbook: boolean): MacroModule => ({
  ...newModule(name, 'document'),
  ...(isWorkbook ? { isWorkbook } : {}),
})

/**
 * Files of some programs name no sheet's module. Then the workbook and the sheets take the modules in their order, so
 * that their code isn't taken for that of deleted sheets.
 */
function adopt(wb: Workbook, sheets: readonly Sheet[], documents: readonly MacroModule[]): void {
  if (sheets.some(sheet => sheet.codeName)) return
  wb.codeName ??= documents.find(belongsToWorkbook)?.name
  const own = wb.codeName?.toLowerCase()
  const left = documents.filter(module => !belongsToWorkbook(module) && module.name.toLowerCase() !== own)
  for (const [i, sheet] of sheets.entries()) {
    const module = left[i]
    if (module) sheet.codeName = module.name
  }
}

/** Modules of deleted sheets, by their lower-case names: undo may bring a sheet back, and its code with it. */
const left = new WeakMap<MacroProject, Map<string, MacroModule>>()
function leftBy(project: MacroProject): Map<string, MacroModule> {
  const known = left.get(project) ?? new Map<string, MacroModule>()
  left.set(project, known)
  return known
}

function nameSheets(wb: Workbook, sheets: readonly Sheet[], project: MacroProject): void {
  const names = [...wb.sheets.map(sheet => sheet.codeName), wb.codeName, ...project.modules.map(module => module.name)]
  const used = new Set([...names.map(name => name?.toLowerCase()), ...leftBy(project).keys()])
  let n = 1
  for (const sheet of sheets) {
    if (sheet.codeName) continue
    while (used.has(`sheet${n}`)) n++
    sheet.codeName = `Sheet${n}`
    used.add(`sheet${n}`)
  }
}

/**
 * Brings the document modules into line with the workbook and its sheets, or those of them that are written. Returns
 * whether anything changed.
 */
export function reconcileVba(wb: Workbook, sheets: readonly Sheet[] = wb.sheets): boolean {
  const project = wb.vba
  // A project that couldn't be read has no modules, and is carried along as it is.
  if (!project || (project.raw && project.modules.length === 0)) return false
  const names = (): string => JSON.stringify([wb.codeName, sheets.map(sheet => sheet.codeName)])
  const before = names()
  const isDocument = ({ kind }: MacroModule): boolean => kind === 'document'
  adopt(wb, sheets, project.modules.filter(isDocument))
  wb.codeName ||= THIS_WORKBOOK
  nameSheets(wb, sheets, project)
  let changed = before !== names()

  const own = wb.codeName.toLowerCase()
  const wanted = [wb.codeName, ...sheets.map(sheet => sheet.codeName ?? '')]
  const found = new Set(wanted.map(name => name.toLowerCase()))
  const kept = project.modules.filter(module => !isDocument(module) || found.has(module.name.toLowerCase()))
  changed ||= kept.length < project.modules.length
  const lost = leftBy(project)
  for (const module of project.modules) if (!kept.includes(module)) lost.set(module.name.toLowerCase(), module)
  const there = new Set(kept.filter(isDocument).map(module => module.name.toLowerCase()))
  for (const name of wanted) {
    const low = name.toLowerCase()
    if (there.has(low)) continue
    there.add(low)
    if (low === own) kept.unshift(newDocument(name, true))
    else kept.push(lost.get(low) ?? newDocument(name, false))
    changed = true
  }
  for (const module of kept) if (isDocument(module) && module.name.toLowerCase() === own) module.isWorkbook = true
  project.modules = kept
  if (changed) project.dirty = true
  return changed
}

const moduleBehind = ({ vba }: Workbook, { codeName }: Sheet): MacroModule | undefined =>
  vba?.modules.find(({ kind, name }) => kind === 'document' && name.toLowerCase() === codeName?.toLowerCase())

/**
 * Gives the copy of a sheet the code of that sheet: its event procedures and those of its buttons. Returns the copy's
 * module, or null when there is no code. Call `codeChanged`, unless the program that runs takes the module itself.
 */
export function copySheetCode(wb: Workbook, sheet: Sheet, copy: Sheet): MacroModule | null {
  const source = moduleBehind(wb, sheet)
  if (!wb.vba || !source?.code.trim()) return null
  reconcileVba(wb)
  const module = moduleBehind(wb, copy)
  if (!module) return null
  const { code, header, procAttrs } = source
  Object.assign(module, { code, header: [...header], procAttrs: copyOf(procAttrs) })
  wb.vba.dirty = true
  return module
}

/** Gives a workbook that has none a project with the modules of its sheets. */
export function newVbaProject(wb: Workbook): MacroProject {
  const project: MacroProject = {
    name: 'VBAProject',
    id: newProjectId(),
    modules: [],
    locked: false,
    raw: null,
    dirty: true,
  }
  wb.vba = project
  reconcileVba(wb)
  return project
}
