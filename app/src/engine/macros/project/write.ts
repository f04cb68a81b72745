// Writes a macro project as text only: other programs compile it when they open it. References, protection and the
// designs of forms are taken over from the project that was read.

import type { CfbNode } from '../../core/compound-file.ts'
import { writeCfb } from '../../core/compound-file-write.ts'
import { concat, utf16le } from '../../encryption/bytes.ts'
import type { MacroModule, MacroProject } from '../../workbook/macro-project.ts'
import { codePageFor, encodeText, WESTERN } from './code-pages.ts'
import { compress } from './compression.ts'
import { directoryBytes, newInfo, patchCodePage } from './directory.ts'
import { newProjectId } from './documents.ts'
import { projectText } from './properties.ts'
import { isNamed, moduleStream, type ProjectParts, projectParts } from './read.ts'
import { joinSource } from './source.ts'

/** Says that the project holds no compiled code. */
const NO_CACHE = Uint8Array.of(0xcc, 0x61, 0xff, 0xff, 0, 0, 0)
/** Lines that only forms with a design of their own kind may have. */
const FORM_LINES = /VB_(?:Base|PredeclaredId|Customizable|TemplateDerived)/i
const LOST = 'Some characters in the macros fit into no code page and were saved as question marks.'

function oldParts(bytes: Uint8Array | null): ProjectParts | null {
  try {
    return bytes && projectParts(bytes)
  } catch {
    return null
  }
}

/** The storage with a form's design in the old project, also when the form got another name since. */
function designOf({ root, dir }: ProjectParts, module: MacroModule): CfbNode | null {
  const storages = (root.children ?? []).filter(({ type, name }) => type === 'storage' && name.toLowerCase() !== 'vba')
  const before = dir.modules.find(({ streamName, name }) => (streamName || name) === module.stream)?.name
  const found =
    storages.find(child => isNamed(child, module.name)) ??
    storages.find(child => before !== undefined && isNamed(child, before))
  return found ? renamed(found, module.name) : null
}

/** A form's storage under the form's name, which stands in its description, too. */
function renamed(storage: CfbNode, name: string): CfbNode {
  if (storage.name === name) return storage
  const children = storage.children?.map(child => {
    if (!child.name.endsWith('VBFrame') || !child.data) return child
    const text = Array.from(child.data, byte => String.fromCharCode(byte)).join('')
    const changed = text.replace(/^(Begin \{[^}]*\} )\S+/im, (_, begin: string) => begin + name)
    return { ...child, data: Uint8Array.from(changed, c => c.charCodeAt(0)) }
  })
  return { ...storage, name, ...(children && { children }) }
}

/** A module as it is written: forms without a design that other programs know are classes there. */
function writtenModule(module: MacroModule, hasDesign: boolean): MacroModule {
  const stream = /^\w+$/.test(module.stream) ? module.stream : module.name
  if (module.kind !== 'form' || hasDesign) return { ...module, stream }
  return { ...module, stream, kind: 'class', header: module.header.filter(line => !FORM_LINES.test(line)) }
}

/**
 * The compound file of a project. `raw` is the one that it was read from, if there is one. `onLoss` gets a
 * sentence when characters are lost.
 */
export function writeVbaProject(
  project: MacroProject,
  raw: Uint8Array | null = project.raw,
  onLoss?: (sentence: string) => void,
): Uint8Array {
  const old = oldParts(raw)
  const id = project.id ?? old?.properties.id ?? newProjectId()
  const name = project.name || 'VBAProject'
  const designs = project.modules.map(module => (module.kind === 'form' && old ? designOf(old, module) : null))
  const modules = project.modules.map((module, i) => writtenModule(module, !!designs[i]))
  const texts = modules.map(joinSource)
  const properties = projectText(id, name, modules, old?.properties ?? null)

  const codePage = chosenPage([name, properties, ...texts, ...modules.map(m => m.doc)].join('\n'), old, onLoss)
  const info = old?.dir.info ? patchCodePage(old.dir.info, codePage) : newInfo(name, codePage)
  const streams = modules.map((module, i) => streamOf(module, texts[i]!, old, codePage))
  const directory = directoryBytes(
    info,
    modules.map((module, i) => ({ module, offset: streams[i]!.offset })),
    codePage,
  )

  const stream = (name: string, data: Uint8Array): CfbNode => ({ name, type: 'stream', data })
  const classId = (node: CfbNode | undefined): Pick<CfbNode, 'clsid'> => (node?.clsid ? { clsid: node.clsid } : {})
  const vba: CfbNode = {
    name: 'VBA',
    type: 'storage',
    ...classId(old?.root.children?.find(child => isNamed(child, 'VBA'))),
    children: [
      stream('_VBA_PROJECT', NO_CACHE),
      stream('dir', compress(directory)),
      ...modules.map((module, i) => stream(module.stream, streams[i]!.data)),
    ],
  }
  return writeCfb({
    name: 'Root Entry',
    type: 'root',
    ...classId(old?.root),
    children: [
      stream('PROJECT', encodeText(properties, codePage)),
      stream('PROJECTwm', nameMap(modules, codePage)),
      vba,
      ...designs.filter(design => design !== null),
    ],
  })
}

/** The code page for everything in the project. Names that are kept as bytes decide, if they need one. */
function chosenPage(text: string, old: ProjectParts | null, onLoss?: (sentence: string) => void): number {
  const before = old?.dir.codePage ?? WESTERN
  const isBound = old?.dir.info?.some(byte => byte > 127) ?? false
  const found = codePageFor(text, isBound ? [before, WESTERN] : [WESTERN, before])
  if (found === null) onLoss?.(LOST)
  return found ?? before
}

/** A module's stream; one whose text was damaged and never replaced stays as it was. */
function streamOf(
  module: MacroModule,
  text: string,
  old: ProjectParts | null,
  codePage: number,
): { data: Uint8Array; offset: number } {
  const before = old?.dir.modules.find(({ streamName, name }) => (streamName || name) === module.stream)
  const damaged = module.isDamaged && module.code === '' && old && before ? moduleStream(old.root, before) : null
  if (damaged) return { data: damaged, offset: before!.offset }
  return { data: compress(encodeText(text, codePage)), offset: 0 }
}

/** Each module's name in both kinds of characters. */
const nameMap = (modules: readonly MacroModule[], codePage: number): Uint8Array => {
  const zero = Uint8Array.of(0)
  const pairs = modules.flatMap(({ name }) => [encodeText(name, codePage), zero, utf16le(name), zero, zero])
  return concat(...pairs, zero, zero)
}
