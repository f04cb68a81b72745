// The macro project as part of the saved workbook. Its bytes, often megabytes, stay in a table of the
// window; snapshots carry only their number there.
import { copyOf, isRecord } from './plain-data.ts'
import type { ForeignRecord } from './records.ts'

/** A module of the project. */
export interface MacroModule {
  name: string
  /** Documents are the modules behind the workbook and its sheets, found by their code names. */
  kind: 'std' | 'class' | 'form' | 'document'
  /** The text as people see it, with line feeds. */
  code: string
  /** The lines above it that they don't see. */
  header: string[]
  /** Hidden lines under the headings of procedures, by the procedures' lower-case names. */
  procAttrs: { [procedure: string]: string[] }
  /** Name of its stream in the file. */
  stream: string
  doc: string
  readOnly: boolean
  private: boolean
  isWorkbook?: boolean
  /** Forms from files, whose own design stays in the file. */
  excelDesigner?: boolean
  /** The design of a form. */
  form?: ForeignRecord
  /** What could not be read of the module, in sentences. */
  formWarnings?: string[]
  /** The file's text was damaged; it is written back as long as there is no new one. */
  isDamaged?: boolean
}

/** A new module. */
export const newModule = (name: string, kind: MacroModule['kind'], code = ''): MacroModule => ({
  name,
  kind,
  code,
  header: [],
  procAttrs: {},
  stream: name,
  doc: '',
  readOnly: false,
  private: false,
})

export interface MacroProject {
  name: string
  id: string | null
  locked: boolean
  /** The modules no longer match `raw`: the project must be written again. */
  dirty: boolean
  modules: MacroModule[]
  /** The project as the workbook's file held it. */
  raw: Uint8Array | null
  /** Rises with every edit of the modules. It isn't saved. */
  version?: number
  /** Its number in the table of project bytes, once it was saved. */
  rawKey?: number
}

/** Notes that modules changed: the project is written again, and its macros are compiled again before they next run. */
export function codeChanged(project: MacroProject): void {
  project.dirty = true
  project.version = (project.version ?? 0) + 1
}

/** Has the module behind a sheet follow the sheet's new code name, by which it is found. */
export function renameDocument({ vba }: { vba: MacroProject | null }, from: string, to: string): void {
  const low = from.toLowerCase()
  const module = vba?.modules.find(({ kind, name }) => kind === 'document' && name.toLowerCase() === low)
  if (!vba || !module || from === to) return
  module.name = to
  module.stream = to
  codeChanged(vba)
}

/** Tells the numbers that this window gave out from those in records of another one. */
const WINDOW = Math.random()

export interface SavedMacroProject {
  name?: string
  id?: string | null
  locked?: boolean
  dirty?: boolean
  modules: MacroModule[]
  rawKey?: number
  rawWindow?: number
  /** The project's bytes as base64, in files. */
  rawB64?: string
}

/** Project bytes by number, for as long as a workbook of the window has them. */
const known = new Map<number, WeakRef<Uint8Array>>()

let lastKey = 0
function remember(raw: Uint8Array): number {
  known.set(++lastKey, new WeakRef(raw))
  return lastKey
}

/** The saved form of a macro project; with its bytes only for a file. */
export function vbaToData(project: MacroProject, withBytes = false): SavedMacroProject {
  const { name, id, locked, dirty, modules, raw } = project
  const data: SavedMacroProject = { name, id, locked: !!locked, dirty: !!dirty, modules: copyOf(modules) }
  if (!raw) return data
  project.rawKey ??= remember(raw)
  data.rawKey = project.rawKey
  data.rawWindow = WINDOW
  if (withBytes) data.rawB64 = raw.toBase64()
  return data
}

function savedBytes(saved: { [field: string]: unknown }): Uint8Array | null {
  const { rawKey, rawWindow, rawB64 } = saved
  const isOurs = rawWindow === undefined || rawWindow === WINDOW
  const held = isOurs && typeof rawKey === 'number' ? known.get(rawKey)?.deref() : undefined
  if (held) return held
  if (typeof rawB64 !== 'string') return null
  try {
    return Uint8Array.fromBase64(rawB64)
  } catch {
    return null
  }
}

const KINDS: ReadonlySet<unknown> = new Set<MacroModule['kind']>(['std', 'class', 'form', 'document'])
const isKind = (kind: unknown): kind is MacroModule['kind'] => KINDS.has(kind)
const textOf = (value: unknown): string => (typeof value === 'string' ? value : '')
const textsOf = (value: unknown): string[] => (Array.isArray(value) ? value.filter(v => typeof v === 'string') : [])

/** A module of a saved project, with everything that it must have. */
function moduleOf(saved: ForeignRecord): MacroModule[] {
  const { name, kind, procAttrs, isWorkbook, excelDesigner, form, formWarnings, isDamaged } = saved
  if (typeof name !== 'string' || !isKind(kind)) return []
  const attributes = isRecord(procAttrs) ? Object.entries(procAttrs) : []
  return [
    {
      name,
      kind,
      code: textOf(saved.code),
      header: textsOf(saved.header),
      procAttrs: Object.fromEntries(attributes.map(([procedure, lines]) => [procedure, textsOf(lines)])),
      stream: textOf(saved.stream) || name,
      doc: textOf(saved.doc),
      readOnly: !!saved.readOnly,
      private: !!saved.private,
      ...(isWorkbook ? { isWorkbook: true } : {}),
      ...(excelDesigner ? { excelDesigner: true } : {}),
      ...(isRecord(form) ? { form: copyOf(form) } : {}),
      ...(Array.isArray(formWarnings) ? { formWarnings: textsOf(formWarnings) } : {}),
      ...(isDamaged ? { isDamaged: true } : {}),
    },
  ]
}

/** The project of a saved form; null when there is none. */
export function vbaFromData(saved: unknown): MacroProject | null {
  if (!isRecord(saved) || !Array.isArray(saved.modules)) return null
  const { name, id, locked, dirty, modules, rawKey } = saved
  const raw = savedBytes(saved)
  const project: MacroProject = {
    name: typeof name === 'string' && name ? name : 'VBAProject',
    id: typeof id === 'string' ? id : null,
    locked: !!locked,
    dirty: !!dirty || !raw,
    modules: modules.filter(isRecord).flatMap(moduleOf),
    raw,
  }
  if (raw) project.rawKey = typeof rawKey === 'number' && known.get(rawKey)?.deref() === raw ? rawKey : remember(raw)
  return project
}
