// The text that lists a project's modules by kind and says how it is protected.
import type { MacroModule } from '../../workbook/macro-project.ts'
import { decryptData, encryptData } from './protection.ts'

export interface ProjectProperties {
  id: string | null
  /** Names of modules in lower case, by their kind. */
  kinds: Map<string, MacroModule['kind']>
  /** Whether the project may not be seen or changed. */
  locked: boolean
  /** Every line by its key in lower case, as it was. */
  lines: Map<string, string[]>
}

const KINDS: ReadonlyMap<string, MacroModule['kind']> = new Map([
  ['document', 'document'],
  ['module', 'std'],
  ['class', 'class'],
  ['baseclass', 'form'],
])

const unquoted = (text: string): string => text.replaceAll('"', '')

export function parseProjectText(text: string): ProjectProperties {
  const found: ProjectProperties = { id: null, kinds: new Map(), locked: false, lines: new Map() }
  for (const line of text.split(/\r\n|\n|\r/)) {
    if (line.startsWith('[')) break
    const [, key, value] = /^(\w+)=(.*)$/.exec(line) ?? []
    if (key === undefined || value === undefined) continue
    const low = key.toLowerCase()
    found.lines.set(low, [...(found.lines.get(low) ?? []), line])
    const kind = KINDS.get(low)
    if (kind) found.kinds.set(value.replace(/\/&H[0-9a-f]+$/i, '').toLowerCase(), kind)
    else if (low === 'id') found.id = unquoted(value)
  }
  found.locked = isLocked(found)
  return found
}

function isLocked({ lines }: ProjectProperties): boolean {
  const flags = decryptData(scrambledIn(lines, 'cmg'))
  const password = decryptData(scrambledIn(lines, 'dpb'))
  const visible = decryptData(scrambledIn(lines, 'gc'))
  return (
    (flags !== null && flags.length >= 4 && (flags[0]! & 1) === 1) ||
    (password !== null && password.length > 1) ||
    (visible?.length === 1 && visible[0] === 0)
  )
}
const scrambledIn = (lines: ProjectProperties['lines'], key: string): string =>
  unquoted(lines.get(key)?.[0]?.slice(key.length + 1) ?? '')

const LINE_OF: Readonly<Record<MacroModule['kind'], (name: string) => string>> = {
  document: name => `Document=${name}/&H00000000`,
  std: name => `Module=${name}`,
  class: name => `Class=${name}`,
  form: name => `BaseClass=${name}`,
}

/** The text for a project; lines of the one it was read from stay as they were. */
export function projectText(
  id: string,
  name: string,
  modules: readonly MacroModule[],
  old: ProjectProperties | null,
): string {
  const kept = (key: string, otherwise?: string): string[] =>
    old?.lines.get(key.toLowerCase()) ?? (otherwise === undefined ? [] : [`${key}="${otherwise}"`])
  const scrambled = (key: string, ...data: number[]): string => {
    const value = old?.id === id ? scrambledIn(old.lines, key.toLowerCase()) : ''
    return `${key}="${value || encryptData(id, Uint8Array.from(data))}"`
  }
  return [
    `ID="${id}"`,
    ...modules.map(module => LINE_OF[module.kind](module.name)),
    ...kept('Package'),
    ...kept('HelpFile'),
    ...kept('ExeName32'),
    ...kept('Name', name),
    ...kept('HelpContextID', '0'),
    ...kept('Description'),
    ...kept('VersionCompatible32', '393222000'),
    scrambled('CMG', 0, 0, 0, 0),
    scrambled('DPB', 0),
    scrambled('GC', 0xff),
    '',
    '[Host Extender Info]',
    '&H00000001={3832D640-CF90-11CF-8E43-00A0C911005A};VBE;&H00000000',
    '',
    '[Workspace]',
    ...modules.map(module => `${module.name}=0, 0, 0, 0, C`),
    '',
  ].join('\r\n')
}
