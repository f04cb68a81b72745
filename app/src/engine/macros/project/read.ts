// Reads a macro project: the texts of its modules, what kind each is, and the designs of its forms. Compiled code
// in the file is never looked at.

import { type CfbNode, cfbFind, readCfbTree } from '../../core/compound-file.ts'
import { isSameName } from '../../core/index.ts'
import { messageOf } from '../../core/texts.ts'
import type { Warnings } from '../../core/warnings.ts'
import type { MacroModule, MacroProject } from '../../workbook/macro-project.ts'
import type { Workbook } from '../../workbook/workbook.ts'
import { decodeText } from './code-pages.ts'
import { decompress } from './compression.ts'
import { type Directory, type DirectoryModule, parseDir } from './directory.ts'
import { readFormDesign } from './form-design.ts'
import { type ProjectProperties, parseProjectText } from './properties.ts'
import { splitSource } from './source.ts'

export type ReadProject = Pick<MacroProject, 'name' | 'id' | 'modules' | 'locked'> & { readonly codePage: number }

/** The parts of a project's compound file. */
export interface ProjectParts {
  readonly root: CfbNode
  readonly dir: Directory
  readonly properties: ProjectProperties
}

/** Takes a project's compound file apart. Throws with a sentence when it is none, or its directory is damaged. */
export function projectParts(bytes: Uint8Array, prefix = ''): ProjectParts {
  const root = cfbFind(readCfbTree(bytes), prefix)
  if (!root) throw new Error('This file has no VBA project.')
  const packed = cfbFind(root, 'VBA/dir')?.data
  if (!packed) throw new Error('The VBA project in this file is missing its directory.')
  const dir = parseDir(decompress(packed))
  const text = cfbFind(root, 'PROJECT')?.data ?? new Uint8Array()
  return { root, dir, properties: parseProjectText(decodeText(text, dir.codePage)) }
}

/** The stream of a module, which is named apart from the module. */
export const moduleStream = (root: CfbNode, { streamName, name }: DirectoryModule): Uint8Array | null =>
  cfbFind(root, `VBA/${streamName || name}`)?.data ?? null

/** Characters of code that a project may have. Endless blanks pack well. */
const MOST_CODE = 50_000_000

/** The text of a module; null when it is missing or damaged. */
function moduleText(root: CfbNode, module: DirectoryModule, codePage: number): string | null {
  const stream = moduleStream(root, module)
  try {
    // A last chunk that could not be packed is filled up with zeros.
    return stream && decodeText(decompress(stream, module.offset), codePage).replace(/\0+$/, '')
  } catch {
    return null
  }
}

function kindOf({ isProcedural, name }: DirectoryModule, { kinds }: ProjectProperties): MacroModule['kind'] {
  if (isProcedural) return 'std'
  const kind = kinds.get(name.toLowerCase())
  return kind === undefined || kind === 'std' ? 'document' : kind
}

/** The modules of a directory, without those that name a module or a stream again: files made to do harm do. */
function modulesIn({ modules }: Directory): DirectoryModule[] {
  const [names, streams] = [new Set<string>(), new Set<string>()]
  return modules.filter(({ name, streamName }) => {
    const [own, stream] = [name.toLowerCase(), (streamName || name).toLowerCase()]
    if (names.has(own) || streams.has(stream)) return false
    names.add(own)
    streams.add(stream)
    return true
  })
}

function readModule({ root, dir, properties }: ProjectParts, found: DirectoryModule, text: string | null): MacroModule {
  const { name, streamName, doc, readOnly } = found
  const kind = kindOf(found, properties)
  const warnings = new Set<string>()
  if (text === null) warnings.add(`The code of the module ${name} is damaged and couldn't be read.`)
  const module: MacroModule = {
    name,
    kind,
    ...splitSource(text ?? ''),
    stream: streamName || name,
    doc,
    readOnly,
    private: found.private,
    ...(text === null ? { isDamaged: true } : {}),
  }
  if (kind === 'form') {
    module.excelDesigner = true
    const storage = root.children?.find(child => child.type === 'storage' && isNamed(child, name))
    try {
      if (storage) module.form = readFormDesign(storage, name, warning => warnings.add(warning), dir.codePage)
    } catch {
      warnings.add(`The design of the UserForm ${name} couldn't be read.`)
    }
  }
  if (warnings.size > 0) module.formWarnings = [...warnings]
  return module
}

export const isNamed = (node: CfbNode, name: string): boolean => isSameName(node.name, name)

/** Reads a project from its compound file; `prefix` names a storage inside that holds it. */
export function readVbaProject(bytes: Uint8Array, prefix = ''): ReadProject {
  const parts = projectParts(bytes, prefix)
  const { root, dir, properties } = parts
  let room = MOST_CODE
  const textOf = (module: DirectoryModule): string | null => {
    const text = room > 0 ? moduleText(root, module, dir.codePage) : null
    room -= text?.length ?? 0
    return text
  }
  return {
    name: dir.projectName,
    id: properties.id,
    modules: modulesIn(dir).map(module => readModule(parts, module, textOf(module))),
    locked: properties.locked,
    codePage: dir.codePage,
  }
}

/** Gives the workbook the macro project of its file. One that can't be read is carried along as it is. */
export function takeMacros(wb: Workbook, raw: Uint8Array, warnings: Warnings): void {
  try {
    const { name, id, modules, locked } = readVbaProject(raw)
    wb.vba = { name, id, modules, locked, raw, dirty: false }
    for (const warning of modules.flatMap(module => module.formWarnings ?? [])) warnings.add(warning)
  } catch (failure) {
    const reason = messageOf(failure)
    warnings.add(`The macros in this file could not be read (${reason}).`, failure)
    wb.vba = { name: 'VBAProject', id: null, modules: [], locked: false, raw, dirty: false }
  }
}
